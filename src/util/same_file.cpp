#include "util/same_file.h"

#include "platform/system/files.h"
#include "util/path_text.h"
#include "util/util_state.h"

namespace {

ZlString expandedFullPath(const ZlString& path) {
  const ZlString normal = normalizePath(path);
  ZlString expanded = normal;
  expanded.expandEnvironment();
  return makeFullPath(isUsablePath(normalizePath(expanded)) ? expanded : normal);
}

bool mayOpen(const ZlString& path) { return !isUncPath(path) || utilState().computers.isReachable(path); }

std::optional<FileIdentity> identityOf(const ZlString& path) {
  FileIdentity identity;
  if (mayOpen(path) && fileIdentity(path.text(), identity)) return identity;
  return std::nullopt;
}

ZlString bestSpelling(const ZlString& path) { return mayOpen(path) ? canonicalPath(path) : path; }

}  // namespace

bool isSameFileW(const wchar_t* first, const wchar_t* second) {
  ZlString a = first, b = second;
  if (a.isEmpty() || b.isEmpty()) return false;
  if (a.collateNoCase(b) == 0) return true;

  a = expandedFullPath(a);
  b = expandedFullPath(b);
  if (a.collateNoCase(b) == 0) return true;

  const std::optional<FileIdentity> fileA = identityOf(a), fileB = identityOf(b);
  if (fileA && fileB) return fileA == fileB;
  return bestSpelling(a).collateNoCase(bestSpelling(b)) == 0;
}

ZlString canonicalPath(const ZlString& path) {
  ZlString full = expandedFullPath(path);
  utilState().longPaths.getLongPath(full);
  if (full.isEmpty()) return full;
  ZlString converted;
  const PathResult result = isLocalPath(full) ? toLocalPath(full, converted) : toUncPath(full, converted);
  return result == PathResult::Ok ? converted : full;
}
