/*
 * Turns the file names stored in a design into paths that exist, and cuts a path down to what a
 * design can store. A stored name is tried as it stands, then without its folder variable, then by
 * its bare file name beside the design. The two functions share no state; both report failure by
 * returning false.
 */
#include "v7/reference/reference_path.h"

#include "common/references/attached_files.h"
#include "core/session/support_files.h"
#include "platform/system/code_pages.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"

bool resolveV7ReferencePath(const KyString& designPath, const KyString& storedName, KyString& path) {
  if (storedName.isEmpty()) {
    path = designPath;
  } else {
    path = resolveRelativePath(storedName, designPath);
    if (fileExists(path)) return true;
    // What stands before a colon in the file name is the name of a folder variable of the program that wrote it.
    PathParts parts = splitPath(storedName);
    // Everything up to the last colon goes: "refs:plan.dgn" becomes "plan.dgn".
    if (std::size_t colon = parts.name.findLast(L":"); colon != KyString::npos) parts.name = parts.name.mid(colon + 1);
    const KyString bareName = parts.fileName(), name = parts.folderPath() + bareName;
    path = resolveRelativePath(name, designPath);
    if (!fileExists(path) && name != bareName)
      path = fileExists(name) ? name : resolveRelativePath(bareName, designPath);
  }
  if (fileExists(path) && !isMistakenForMaster(path, storedName, designPath)) return true;
  path.clear();
  return false;
}

bool fitFileName(KyString& path, std::size_t longest) {
  const auto fits = [longest](const KyString& name) {
    bool isLost = false;
    // The length counts in bytes of the code page, not in characters, and a name that loses a
    // character in conversion does not fit however short it is.
    return !name.isEmpty() && wideToBytes(name, kProcessPage, std::string::npos, &isLost).size() <= longest && !isLost;
  };
  if (fits(path)) return true;
  const std::size_t folderEnd = path.findLast(L"\\");
  if (folderEnd == KyString::npos || !fits(path.mid(folderEnd + 1))) return false;
  path = path.mid(folderEnd + 1);
  return true;
}
