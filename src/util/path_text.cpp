#include "util/path_text.h"

namespace {

constexpr wchar_t kFileUrl[] = L"file:///";

// How much of the path is its folder.
int folderLength(const ZlString& path) {
  if (path == L"." || path == L".." || endsWith(path, {L"\\", L"\\.", L"\\..", L":", L":.", L":.."}))
    return path.length();
  const int separator = path.findLastOf(L"\\/:");
  if (separator == ZlString::kNotFound) return 0;
  return path[separator] == L':' ? separator + 1 : separator;
}

}  // namespace

void toBackslashes(ZlString& path) {
  ZlString start = path.left(ZlString::kBufferLength);
  start.makeLower();
  if (!start.contains(kFileUrl) && !start.contains(L"http://")) path.replace(L"/", L"\\");
}

void stripFileUrl(ZlString& path) {
  if (!path.contains(kFileUrl)) return;
  path.replace(kFileUrl, {}, LetterCase::Exact, 1);
  path.replace(L"/", L"\\");
}

ZlString normalizePath(ZlString folder, ZlString file) {
  toBackslashes(folder);
  toBackslashes(file);
  const bool needsSeparator = !folder.isEmpty() && !file.isEmpty() && !folder.endsWith(L"\\");
  ZlString path = folder + (needsSeparator ? L"\\" : L"") + file;
  stripFileUrl(path);
  const bool isDriveRoot = path.length() == 3 && path.endsWith(L":\\");
  return path.endsWith(L"\\") && !isDriveRoot ? path.left(path.length() - 1) : path;
}

ZlString getPathRoot(const ZlString& path) {
  if (path.length() >= 2 && path[1] == L':') return path.left(2);
  if (path.length() < 3 || !isUncPath(path)) return {};
  const int serverEnd = path.find(L"\\", 2);
  const int shareEnd = serverEnd == ZlString::kNotFound ? serverEnd : path.find(L"\\", serverEnd + 1);
  return shareEnd == ZlString::kNotFound ? path : path.left(shareEnd);
}

ZlString getParentFolder(const ZlString& path) {
  const int length = folderLength(path);
  const ZlString folder = path.left(length);
  return length < path.length() && folder.endsWith(L":") ? folder + L"\\" : folder;
}

ZlString getFileNamePart(const ZlString& path) {
  const int start = path.findFirstNotOf(L"\\/", folderLength(path));
  return start == ZlString::kNotFound ? ZlString() : path.mid(start);
}

ZlString getBaseName(const ZlString& path) {
  const ZlString name = getFileNamePart(path);
  const int dot = name.reverseFind(L".");
  return dot == ZlString::kNotFound ? name : name.left(dot);
}

bool endsWith(const ZlString& path, std::initializer_list<const wchar_t*> endings) {
  return std::ranges::any_of(endings, [&](const wchar_t* ending) { return path.endsWith(ending); });
}

bool isDrivePath(const ZlString& path) { return path.matchesAny(L"[a-z]:*,[A-Z]:*"); }

PathSyntax checkPathSyntax(const ZlString& path) {
  if (path.length() >= kLongestPlainPath) return PathSyntax::TooLong;
  if (path.findFirstOf(L"*?<>|\"") != ZlString::kNotFound) return PathSyntax::ForbiddenCharacter;
  const bool hasStrayColon = path.startsWith(L":") || path.mid(2).contains(L":");
  return hasStrayColon || path.mid(1).contains(kUncPrefix) ? PathSyntax::MisplacedSeparator : PathSyntax::Ok;
}
