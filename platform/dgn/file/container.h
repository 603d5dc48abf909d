// What a compound file holds beside its design.
#pragma once

class DgnFile;
class IStorage;

// As it was when the file was loaded; null for a file that was not loaded from one.
const IStorage* containerOf(const DgnFile& file);
