/*
 * Puts together the settings of one run: the user's file, if there is one, is loaded into the
 * setup, the arguments are laid over it, and the result is saved in the run's folder.
 * DGNMAPPINGPATH is then pointed at that folder. The order counts, because the same variable may
 * name the user's folder before and is overwritten at the end. A LoadedModule must exist, as it
 * knows the run's folder.
 */
#include "settings.h"

#include <pwd.h>
#include <unistd.h>

#include "host.h"
#include "platform/host/runtime/services.h"
#include "platform/system/code_pages.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"

namespace fs = std::filesystem;

namespace {

constexpr const wchar_t* kFolderVariable = L"DGNMAPPINGPATH";
// It begins with the separator, so it is appended to a folder as it is.
constexpr const wchar_t* kFileName = L"\\DgnSetups.ini";

// A variable that is unknown or holds something other than text also gives an empty result.
KyString namedFolder() {  // with --set; empty without
  KyDbSystemVariable variable;
  if (hostServices().systemVariable(kFolderVariable, variable) != kSystemVariableFound) return {};
  const KyString* folder = std::get_if<KyString>(&variable.value);
  return folder ? *folder : KyString();
}

// The named one, else dgnio's among the user's settings; empty without a home.
KyString usersFolder() {
  if (const KyString folder = namedFolder(); !folder.isEmpty()) return windowsPath(folder.toUtf8());
  const auto folder = [](const char* variable) {
    const char* value = std::getenv(variable);
    return fs::path(value ? value : "");
  };
  fs::path home = folder("HOME");  // an empty one counts as none
  const fs::path config = folder("XDG_CONFIG_HOME");
  const passwd* user = home.empty() ? ::getpwuid(::geteuid()) : nullptr;  // timers of the system name no home
  if (user) home = user->pw_dir;
  if (config.empty() && home.empty()) return {};
  // With HOME=/home/a alone this is /home/a/.config/dgnio; with XDG_CONFIG_HOME=/home/a/conf it is
  // /home/a/conf/dgnio.
  return windowsPath(((config.empty() ? home / ".config" : config) / "dgnio").string());
}

// An import converts what it is to bind.
std::uint32_t translationOption(References references, TransDirection direction) {
  const bool isImport = direction == TransDirection::Import;
  switch (references) {
    case References::Skip:
      return isImport ? referencemode::kOwnFileOnly : exportmode::kSkip;
    case References::Bind:
      return isImport ? referencemode::kDrawings : exportmode::kBind;
    case References::Underlay:
      if (isImport) return referencemode::kUnderlays;
      throw Failure("--references underlay: only an import makes underlays");
    default:
      return isImport ? referencemode::kDrawings : exportmode::kAttach;
  }
}

// Editors write UTF-8, line ends without CR, and blanks around "=".
Bytes asModuleReadsIt(const Bytes& file) {
  // The byte order mark of UTF-16 with the low byte first, the order in which the loop at the end
  // writes each unit.
  constexpr std::uint8_t kUtf16[] = {0xFF, 0xFE};
  const KyString text = editedTextToWide(file);
  KyString lines;
  for (std::size_t start = 0; start < text.length();) {
    const std::size_t end = std::min(text.find(L"\n", start), text.length());
    const KyString line = text.mid(start, end - start);
    // Only the first "=" divides a line: "a = b = c" becomes "a=b = c". A line without one is
    // trimmed as a whole, and empty lines stay.
    const std::size_t equals = std::min(line.find(L"="), line.length());
    lines += line.left(equals).trimmed();
    if (equals < line.length()) lines += L"=" + line.mid(equals + 1).trimmed();
    lines += L"\r\n";
    start = end + 1;
  }
  Bytes bytes(std::begin(kUtf16), std::end(kUtf16));
  for (const char16_t unit : lines.toUtf16()) {
    bytes.push_back(static_cast<std::uint8_t>(unit));
    bytes.push_back(static_cast<std::uint8_t>(unit >> 8));
  }
  return bytes;
}

}  // namespace

Settings::Settings(const Arguments& arguments, TransDirection direction) : m_setup(DGN(DGNCreateTransSetup)()) {
  loadUsersFile();
  apply(arguments, direction);
  const KyString folder = LoadedModule::current().runFolder();
  // This replaces the copy that loadUsersFile may have written to the same place.
  if (!m_setup->save(folder + kFileName)) throw Failure(toLinuxPath(folder) + ": the settings cannot be written");
  hostServices().setSystemVariable(kFolderVariable, folder);
}

void Settings::loadUsersFile() {
  const KyString folder = usersFolder(), copy = LoadedModule::current().runFolder() + kFileName;
  const bool isThere = !folder.isEmpty() && fileExists(folder + kFileName);
  // A missing file is an error only in a folder that the user named. Otherwise the setup keeps the
  // values that it was created with.
  if (!isThere && !namedFolder().isEmpty())
    throw Failure(toLinuxPath(folder) + ": no settings file (DgnSetups.ini) lies there");
  if (!isThere) return;
  Bytes bytes;
  // The user's file is only read. The setup loads the rewritten copy, and a failure in any of the
  // three steps is told with the name of the user's file.
  if (!readWholeFile(folder + kFileName, bytes) || !writeWholeFile(copy, asModuleReadsIt(bytes)) ||
      !m_setup->load(copy)) {
    throw Failure(toLinuxPath(folder + kFileName) + ": it cannot be read");
  }
}

void Settings::apply(const Arguments& arguments, TransDirection direction) {
  // This has to follow the loading, since the names of mapping setups come from the file.
  if (!arguments.mapping.isEmpty() && !m_setup->getMappingSetups().findByName(arguments.mapping)) {
    throw Failure("--mapping " + arguments.mapping.toUtf8() + ": the settings file has no such mapping setup");
  }
  // Generic, because import and export have options of different types. It changes a copy and
  // returns it. What the command line leaves out keeps the file's value, except the conversion
  // mode, which is set each time.
  const auto choose = [&](auto options) {
    options.conversionMode =
        static_cast<std::uint32_t>(arguments.overwrite ? ConversionMode::All : ConversionMode::Ask);
    if (arguments.references) options.translationOption = translationOption(*arguments.references, direction);
    if (!arguments.mapping.isEmpty()) options.mappingSetupName = arguments.mapping;
    return options;
  };
  if (direction == TransDirection::Import) {
    MsDgnImportOptions options = choose(m_setup->getImportOptions());
    // The flag can only switch this on; without it the file's value stands.
    if (arguments.explodeText) options.explodeTextNode = 1;
    m_setup->setImportOptions(options);
  } else {
    m_setup->setExportOptions(choose(m_setup->getExportOptions()));
  }
  if (arguments.subUnits) m_setup->setMasterUnits(direction, false);
}
