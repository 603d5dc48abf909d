// What the text of a Windows path tells without asking the system. No path is cut to a buffer's length: two files far
// down in one tree would become one.
#pragma once

#include "util/zl_string.h"

inline constexpr wchar_t kUncPrefix[] = L"\\\\";
constexpr int kLongestPlainPath = 260;  // with the closing 0; also the limit of the names of shares

void toBackslashes(ZlString& path);  // URLs keep their slashes
void stripFileUrl(ZlString& path);
// Joined, with backslashes, and without a last one unless it is the root of a drive. Either part may be empty.
ZlString normalizePath(ZlString folder, ZlString file = {});

ZlString getPathRoot(const ZlString& path);  // "C:", "\\server\share" or nothing
ZlString getFileNamePart(const ZlString& path);

bool endsWith(const ZlString& path, std::initializer_list<const wchar_t*> endings);  // with one of them
bool isDrivePath(const ZlString& path);
inline bool isUncPath(const ZlString& path) { return path.startsWith(kUncPrefix); }

enum class PathSyntax : std::uint8_t { Ok = 0, ForbiddenCharacter = 2, MisplacedSeparator = 3, TooLong = 4 };
PathSyntax checkPathSyntax(const ZlString& path);
inline bool isUsablePath(const ZlString& path) { return !path.isEmpty() && checkPathSyntax(path) == PathSyntax::Ok; }

// ---- No conversion calls these.
ZlString getParentFolder(const ZlString& path);
ZlString getBaseName(const ZlString& path);  // the name without its extension
