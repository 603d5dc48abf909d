// Looks through a V8 file for what would convert, without making wrappers of its elements.
#pragma once

class DgnFile;
struct MsScanFileRecord;

// Counts the elements of every model and lists its references to files that exist.
void scanV8File(DgnFile& file, MsScanFileRecord& record);
