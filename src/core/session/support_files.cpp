/*
 * Works out where the files around a conversion lie and what they are called. The linetype and
 * pattern files share one helper, which builds the name from the host program's name and an ending
 * and chooses between the host's two root folders. Other functions turn paths relative, resolve
 * them again, and pick names for the output. The pattern lookup, the decision about references and
 * the resource texts also depend on session state: a current drawing, a conversion mode, an
 * attached module. Failure shows as a status, false, an empty string or the unchanged input,
 * depending on the function.
 */
#include "core/session/support_files.h"

#include <algorithm>

#include "core/session/module_state.h"
#include "core/session/name_maps.h"
#include "core/session/report.h"
#include "core/session/trans_context.h"
#include "platform/host/database/db_database.h"
#include "platform/host/runtime/services.h"
#include "platform/system/files.h"
#include "platform/system/folders.h"
#include "platform/system/paths.h"
#include "util/util.h"

namespace {

constexpr wchar_t kSeparators[] = L"\\/";

KyString supportFolder(const KyString& root) { return root + (root.endsWith(L"\\") ? L"support\\" : L"\\support\\"); }

// In the first root folder, unless only the second one has it.
Status placeOfSupportFile(const wchar_t* ending, KyString& folder, KyString& fileName) {
  const KyDbHostApplicationServices* services = kydbHostApplicationServices();
  if (!services) return Status::NothingMade;
  // Both root folders have to be known, even if the first one holds the file. When neither holds
  // it, the result still names the place in the first.
  KyString first, second;
  if (Status status = services->rootFolder(first); failed(status)) return status;
  if (Status status = services->secondRootFolder(second); failed(status)) return status;
  fileName = services->programName() + ending;
  const auto hasFile = [&](const KyString& root) { return fileExists(supportFolder(root) + fileName); };
  folder = supportFolder(hasFile(first) || !hasFile(second) ? first : second);
  return Status::Ok;
}

// Takes the prefix off in either spelling of the separator.
bool dropPrefix(KyString& path, const wchar_t* dots) {
  for (const wchar_t separator : {L'\\', L'/'}) {
    KyString prefix = dots;
    prefix += separator;
    if (!path.startsWith(prefix)) continue;
    path.erase(0, prefix.length());
    return true;
  }
  return false;
}

}  // namespace

KyString findLinFile(bool metric) {
  // For a program named "host" this looks for "hostiso.lin" when metric, else "host.lin".
  KyString folder, name;
  return succeeded(placeOfSupportFile(metric ? L"iso.lin" : L".lin", folder, name)) ? folder + name : KyString();
}

// Measurement comes from the drawing of the current context, so this fails outside a conversion.
// With FileNotFound the folder and name are filled in all the same and tell where the file was
// expected.
Status findPatFile(KyString& folder, KyString& fileName) {
  const KyDbDatabase* drawing = currentDwgDatabase();
  if (!drawing) return Status::NothingMade;
  const wchar_t* ending = drawing->measurement() == 1 ? L"iso.pat" : L".pat";
  if (Status status = placeOfSupportFile(ending, folder, fileName); failed(status)) return status;
  return fileExists(folder + fileName) ? Status::Ok : Status::FileNotFound;
}

KyString getSettingsFilePath() {
  const KyDbHostApplicationServices* services = kydbHostApplicationServices();
  if (!services) return {};
  KyString folder;
  KyDbSystemVariable variable;
  // A variable that is unknown, empty or not a text leads to the support folder of the first root
  // folder.
  if (services->systemVariable(L"DGNMAPPINGPATH", variable) == kSystemVariableFound) {
    if (const KyString* text = std::get_if<KyString>(&variable.value)) folder = *text;
  }
  if (folder.isEmpty()) {
    if (failed(services->rootFolder(folder))) return {};
    folder = supportFolder(folder);
  } else if (!folder.endsWith(L"\\")) {
    folder += L'\\';
  }
  const KyString path = folder + L"DgnSetups.ini";
  if (!fileExists(path)) (void)createEmptyFile(path);  // without it the defaults hold
  return path;
}

// The name comes back unchanged when nothing is found, so the result alone does not prove that the
// file exists.
KyString findHostFile(const KyString& name, int searchOption) {
  const KyDbHostApplicationServices* services = kydbHostApplicationServices();
  KyString path;
  const bool found = services && succeeded(services->findFile(name, searchOption, path)) && !path.isEmpty();
  return found ? path : name;
}

bool isLinetypeInHostLinFile(const KyString& linetype, bool metric) {
  const KyString path = findLinFile(metric);
  if (path.isEmpty()) return false;
  // Loading into a database of its own keeps the linetype out of the drawing being converted. The
  // table is declared after it and is therefore closed before the database goes away.
  KyDbDatabase scratch;
  (void)scratch.loadLineTypeFile(linetype, path);  // the table tells whether it worked
  const KyDbOpened<KyDbLinetypeTable> table(scratch.symbolTableId(SymbolTable::Linetype), OpenMode::Read);
  return table && table->has(linetype);
}

// Leading spaces are ignored; an empty or blank path is not relative. Web addresses, network paths
// and paths with a drive are not relative either.
bool isRelativePath(const KyString& path) {
  const std::size_t first = path.view().find_first_not_of(L' ');
  if (first == std::wstring_view::npos) return false;
  const KyString text = path.mid(first).toLower();
  for (const wchar_t* scheme : {L"http://", L"https://", L"ftp://", L"file:///"}) {
    if (text.contains(scheme)) return false;
  }
  return !text.startsWith(L"\\\\") && splitPath(text).drive.isEmpty();
}

KyString resolveRelativePath(const KyString& path, const KyString& baseFile) {
  if (path.find(L":") == 1) return path;
  // For "..\x.dgn" against "C:\jobs\a\plan.dgn" the folder "C:\jobs\a\" first loses its closing
  // separator, then its last part, which gives "C:\jobs\x.dgn". The separator is taken off only
  // once, since later rounds start from a folder without one. The minimum keeps an empty folder
  // from making the unsigned length wrap around.
  KyString folder = splitPath(baseFile).folderPath(), rest = path;
  bool goesUp = false;
  while (dropPrefix(rest, L"..")) {
    if (!goesUp) folder = folder.left(folder.length() - std::min<std::size_t>(1, folder.length()));
    goesUp = true;
    const std::size_t end = folder.view().find_last_of(kSeparators);
    // More steps up than there are folders: the path is given back as it was.
    if (end == std::wstring_view::npos) return path;
    folder = folder.left(end);
  }
  if (goesUp) return folder + L"\\" + rest;
  dropPrefix(rest, L".");
  return folder + rest;
}

KyString makeRelativePath(const KyString& path, const KyString& baseFile) {
  if (path.isEmpty() || baseFile.isEmpty() || isRelativePath(path) || isRelativePath(baseFile)) return path;
  // Lower case serves the comparison only. The result is cut from the path as it was spelled,
  // which relies on both spellings having the same length.
  const KyString to = fullPath(path), from = fullPath(baseFile), toLowered = to.toLower(), fromLowered = from.toLower();
  const auto isSeparator = [](wchar_t letter) { return letter == L'\\'; };
  const std::wstring_view rest = fromLowered.view();
  // Going back to the last separator keeps "D:\jobs\a" and "D:\jobs\ab" from sharing half a folder
  // name.
  std::size_t common = std::ranges::mismatch(toLowered.view(), rest).in2 - rest.begin();
  while (common > 0 && !isSeparator(rest[common - 1])) --common;
  const std::ptrdiff_t ofRoot = to.startsWith(L"\\\\") ? 4 : 1;  // "\\server\share\" or "D:\"
  // A shared drive or network share alone is not enough. "D:\jobs\refs\x.dgn" against
  // "D:\jobs\a\plan.dgn" shares "D:\jobs\" with two separators; one more is left in the base, so
  // the result is "..\refs\x.dgn".
  if (std::ranges::count_if(rest.substr(0, common), isSeparator) <= ofRoot) return path;
  KyString relative;
  for (std::ptrdiff_t up = std::ranges::count_if(rest.substr(common), isSeparator); up > 0; --up) relative += L"..\\";
  return relative + to.mid(common);
}

bool isSameFile(const KyString& first, const KyString& second) { return isSameFileW(first.c_str(), second.c_str()); }

bool isReadOnlyLocation(const KyString& path) {
  constexpr std::size_t kLongestPath = 260;
  // Paths of this length or more are not tested and count as writable.
  if (path.length() >= kLongestPath) return false;
  return fileExists(path) ? isReadOnlyFile(path) : !isWritableFolder(path);
}

// The set alone decides, not the disk. The new name is not added to it, so the caller has to do
// that before asking for the next one.
KyString makeUniqueFileName(const KyString& prefix, const KyString& base, const KyString& suffix, const FileSet& used) {
  KyString name = prefix + base + suffix;
  for (int number = 1; used.contains(name); ++number) {
    name = prefix + base + KyString().format(L"%d", number) + suffix;
  }
  return name;
}

KyString makeLayoutFileName(const KyString& drawingPath, const KyString& layoutName, bool isModelSpace) {
  if (isModelSpace) return drawingPath;
  const PathParts parts = splitPath(drawingPath);
  // A layout name may hold characters that a file name must not, so it is converted first.
  return parts.folderPath() + parts.name + L" - " + safeFileName(layoutName) + L".dgn";
}

bool shouldReconvertReference(const KyString& path, std::uint32_t existingFileOperation, bool& reconvert) {
  const ConversionMode mode = activeConversionMode(), chosen = static_cast<ConversionMode>(existingFileOperation);
  // The caller's choice counts only in mode Ask. If that choice is Ask as well, the user decides,
  // and any answer but None means converting again.
  reconvert = mode == ConversionMode::All || (mode == ConversionMode::Ask && chosen == ConversionMode::All);
  if (mode == ConversionMode::Ask && chosen == ConversionMode::Ask) {
    ConversionMode answer = mode;
    // Leaves before the path is recorded as handled.
    if (!askConversionQuestion(path, answer)) return false;
    reconvert = answer != ConversionMode::None;
  }
  if (MsTransNameMaps* maps = activeNameMaps()) maps->addHandledReferencePath(path);
  return true;
}

// On false the text keeps its old value. A "%s" in a text is left for the caller to fill in.
bool loadResourceString(KyString& text, std::uint32_t id) {
  static constexpr std::pair<std::uint32_t, const wchar_t*> kTexts[] = {
      {105, L"internal stroke component"}, {108, L"DGN line style '%s' cannot be resolved.\n"}};
  const auto* found = std::ranges::find(kTexts, id, &std::pair<std::uint32_t, const wchar_t*>::first);
  if (!getModuleInstance() || found == std::end(kTexts)) return false;
  text = found->second;
  return true;
}
