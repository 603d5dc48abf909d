/*
 * Loads the module that does the conversions and checks paths before they are handed to it. A
 * LoadedModule has to exist before the first DGN(...) call, as those find their functions through
 * the pointer that its constructor sets. Paths are turned by windowsPath into the form that the
 * module takes, and the require functions throw a Failure that names the path and the reason.
 */
#include "host.h"

#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <fstream>

#include "platform/dgn/companion/line_style_translator.h"
#include "platform/host/files/drawing_writer.h"
#include "platform/host/runtime/rx.h"
#include "platform/host/runtime/utf8.h"
#include "platform/system/compound_file.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"

namespace fs = std::filesystem;

namespace {

// Null until a LoadedModule is complete. It isn't reset, so that object has to outlive every
// DGN(...) call, those in destructors included.
const LoadedModule* s_module = nullptr;

// The module asks for its companions when it starts.
std::string offerCompanionsAndFindModule() {
  setModuleAvailable(L"kyismobj21.qmx", true);
  // The lambda itself goes through DGN(...), so it may run only once s_module is set, not while
  // the module is still loading.
  offerLineStyleTranslator(
      [](double length, bool inMasterUnits) { return DGN(DGNConvertLengthDgn2Dwg)(length, inMasterUnits); });
  // The link leads to the running program, so the module is found beside it whatever the current
  // folder is.
  return (fs::read_symlink("/proc/self/exe").parent_path() / DGNIO_MODULE).string();
}

// A path where nothing lies counts as not protected, so that a new target passes.
bool isWriteProtected(const std::string& path) {
  std::error_code error;
  return fs::exists(path, error) && isReadOnlyFile(windowsPath(path));
}

// The module finds names in any letter case, and would replace that file.
bool isOtherLetterCase(const std::string& path) {
  return fs::path(toLinuxPath(windowsPath(path))).filename() != fs::path(path).filename();
}

}  // namespace

// The companions are offered while the argument for m_loader is worked out, and so before the
// module starts. m_folder is declared ahead of m_loader, so it is made first and goes last.
LoadedModule::LoadedModule() : m_loader(offerCompanionsAndFindModule()) {
  if (!m_loader.isLoaded()) throw Failure("the module cannot be loaded: " + m_loader.error());
  s_module = this;
}

const LoadedModule& LoadedModule::current() { return *s_module; }

KyString windowsPath(const std::string& path) {
  const fs::path name(path);
  std::error_code missing;
  const bool goesUp = std::ranges::count(name, "..") != 0;  // from where a link leads to, as everywhere in the system
  // Only the folder is resolved, so the file itself need not exist. If "link" leads to /data/x,
  // "link/../a.dgn" becomes /data/a.dgn. When the folder can't be resolved, the path is used as
  // given.
  const fs::path folder = goesUp ? fs::canonical(fs::absolute(name).parent_path(), missing) : fs::path();
  const KyString text = toWindowsPath(folder.empty() ? path : (folder / name.filename()).string());
  if (text.isEmpty()) throw Failure(path + ": its path has a backslash, or letters that are not UTF-8");
  return text;
}

void require(Status status, const std::string& what) {
  if (failed(status)) throw Failure(what + ": " + describe(status));
}

void requireFile(const std::string& path) {
  std::error_code error;
  const auto state = fs::status(path, error);
  // The first test that fits gives the reason, so the order counts: is_empty comes last because
  // for a folder it would ask about its entries.
  const char* wrong = !fs::exists(state)                  ? "there is no such file"
                      : fs::is_directory(state)           ? "it is a folder"
                      : ::access(path.c_str(), R_OK) != 0 ? "it may not be read"
                      : !fs::is_regular_file(state)       ? "it is no file"
                      : fs::is_empty(path)                ? "it is empty"
                                                          : nullptr;
  if (wrong)
    throw Failure(path + ": " + wrong + " (status " + std::to_string(statusNumber(Status::FileNotFound)) + ")");
}

void requireTarget(const std::string& path) {
  std::error_code error;
  // absolute gives a bare name such as "out.dgn" the current folder as its parent, which would
  // otherwise be empty. The folder is tested before the letter case, as a path in a missing folder
  // has no Linux name to compare.
  const fs::path folder = fs::absolute(path).parent_path();
  const char* wrong = fs::is_directory(path, error)      ? "it is a folder"
                      : !fs::is_directory(folder, error) ? "its folder does not exist"
                      : isWriteProtected(folder)         ? "its folder cannot be written"
                      : isWriteProtected(path)           ? "it is write-protected"
                      : isOtherLetterCase(path)          ? "a file of this name in other letter case is there"
                                                         : nullptr;
  if (wrong) refuseTarget(path, wrong);
}

void requireRoomFor(const KyString& folder) {
  if (!isWritableFolder(folder)) refuseTarget(toLinuxPath(folder), "no file can be made there");
}

void refuseTarget(const std::string& path, const std::string& why) {
  throw Failure(path + ": " + why + " (status " + std::to_string(statusNumber(Status::WriteFailed)) + ")");
}

std::string startOf(const std::string& path) {
  std::string start(1024, '\0');
  std::ifstream file(path, std::ios::binary);
  file.read(start.data(), static_cast<std::streamsize>(start.size()));
  // A shorter file gives what it has, and one that can't be opened gives an empty text; hence
  // isText is true of a missing file and isDrawing is false.
  start.resize(static_cast<std::size_t>(file.gcount()));
  return start;
}

bool isText(const std::string& path) { return startOf(path).find('\0') == std::string::npos; }

// The class name has to stand at the very start or right behind a UTF-8 mark. If it isn't found,
// find gives the largest number there is, which fails the comparison.
bool isDrawing(const std::string& path) { return startOf(path).find(drawing_form::kHeaderClass) <= kUtf8Mark.size(); }

bool isVersion8(const std::string& design) {
  const std::string start = startOf(design);
  return isCompoundFile(Bytes(start.begin(), start.end()));
}
