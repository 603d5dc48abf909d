#include "settings.h"

#include <unistd.h>

#include "host.h"
#include "platform/host/runtime/services.h"
#include "platform/system/files.h"

namespace fs = std::filesystem;

namespace {

constexpr const wchar_t* kFolderVariable = L"DGNMAPPINGPATH";
constexpr const wchar_t* kFileName = L"\\DgnSetups.ini";

// That of the system variable, else dgnio's among the user's settings; empty without a home.
KyString usersFolder() {
  KyDbSystemVariable variable;
  if (hostServices().systemVariable(kFolderVariable, variable) == kSystemVariableFound) {
    if (const KyString* folder = std::get_if<KyString>(&variable.value); folder && !folder->isEmpty()) {
      return windowsPath(folder->toUtf8());
    }
  }
  const char* config = std::getenv("XDG_CONFIG_HOME");
  const char* home = std::getenv("HOME");
  if (!config && !home) return {};
  return windowsPath(((config ? fs::path(config) : fs::path(home) / ".config") / "dgnio").string());
}

// The numbers of "TranslationOption". An import converts what it is to bind.
std::uint32_t translationOption(References references, TransDirection direction) {
  switch (references) {
    case References::Skip:
      return 0;
    case References::Bind:
      return direction == TransDirection::Export ? 1 : 2;
    case References::Underlay:
      if (direction == TransDirection::Import) return 1;
      throw Failure("--references underlay: only an import makes underlays");
    default:
      return 2;
  }
}

}  // namespace

Settings::TemporaryFolder::TemporaryFolder() {
  std::string name = (fs::temp_directory_path() / "dgnio-XXXXXX").string();
  if (!::mkdtemp(name.data())) throw Failure(name + ": no folder can be made for the settings");
  path = name;
}

Settings::TemporaryFolder::~TemporaryFolder() {
  std::error_code ignored;
  fs::remove_all(path, ignored);
}

Settings::Settings(const Arguments& arguments, TransDirection direction) : m_setup(DGN(DGNCreateTransSetup)()) {
  loadUsersFile();
  apply(arguments, direction);
  const KyString folder = temporaryFolder();
  if (!m_setup->save(folder + kFileName)) throw Failure(m_folder.path.string() + ": the settings cannot be written");
  hostServices().setSystemVariable(kFolderVariable, folder);
}

KyString Settings::temporaryFolder() const { return windowsPath(m_folder.path.string()); }

void Settings::loadUsersFile() {
  const KyString folder = usersFolder();
  if (folder.isEmpty() || !fileExists(folder + kFileName)) return;
  if (!m_setup->load(folder + kFileName)) throw Failure((folder + kFileName).toUtf8() + ": it cannot be read");
}

void Settings::apply(const Arguments& arguments, TransDirection direction) {
  if (!arguments.mapping.isEmpty() && !m_setup->getMappingSetups().findByName(arguments.mapping)) {
    throw Failure("--mapping " + arguments.mapping.toUtf8() + ": the settings file has no such mapping setup");
  }
  const auto choose = [&](auto options) {
    constexpr std::uint32_t kReplace = 1, kAsk = 2;
    options.conversionMode = arguments.overwrite ? kReplace : kAsk;
    if (arguments.references) options.translationOption = translationOption(*arguments.references, direction);
    if (!arguments.mapping.isEmpty()) options.mappingSetupName = arguments.mapping;
    return options;
  };
  if (direction == TransDirection::Import) {
    MsDgnImportOptions options = choose(m_setup->getImportOptions());
    if (arguments.explodeText) options.explodeTextNode = 1;
    m_setup->setImportOptions(options);
  } else {
    m_setup->setExportOptions(choose(m_setup->getExportOptions()));
  }
  if (arguments.subUnits) m_setup->setMasterUnits(direction, false);
}
