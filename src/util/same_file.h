// Whether two paths name the same file: by their texts, else by what the file system knows of the two files, and where
// one of them cannot be opened by their canonical spellings. Files of a computer that does not answer are left alone.
#pragma once

#include "util/zl_string.h"

bool isSameFileW(const wchar_t* first, const wchar_t* second);  // an empty path, or null, names no file

// Expanded, full and spelled as on the disk; a drive path for a file of this computer, a UNC path for others.
ZlString canonicalPath(const ZlString& path);
