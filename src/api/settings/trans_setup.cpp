#include "api/settings/trans_setup.h"

#include "api/settings/ini_file.h"
#include "api/settings/std_mapping.h"
#include "core/session/support_files.h"

namespace {

struct SectionNames {
  const wchar_t* name;
  const wchar_t* older;  // where files of earlier versions keep the key; null: nowhere
};
constexpr SectionNames kImport{L"IMPORTSECTION", L"INSECTION"};
constexpr SectionNames kImportOnly{L"IMPORTSECTION", nullptr};
constexpr SectionNames kExport{L"EXPORTSECTION", L"OUTSECTION"};
constexpr SectionNames kExportOnly{L"EXPORTSECTION", nullptr};

struct KeyReader {
  const IniFile& file;

  template <class T>
  void number(const SectionNames& section, const wchar_t* key, T& value, int defaultValue) {
    int number = defaultValue;
    if (!file.getInt(section.name, key, defaultValue, number) && section.older)
      file.getInt(section.older, key, defaultValue, number);
    value = static_cast<T>(number);
  }
  template <class T>
  void flag(const SectionNames& section, const wchar_t* key, T& value, bool defaultValue) {
    int number = 0;
    this->number(section, key, number, defaultValue);
    value = number != 0;
  }
  // 0 to 2; anything else counts as 0.
  template <class T>
  void operation(const SectionNames& section, const wchar_t* key, T& value) {
    int number = 0;
    this->number(section, key, number, 2);
    value = number < 0 || number > 2 ? 0 : static_cast<T>(number);
  }
  void text(const SectionNames& section, const wchar_t* key, KyString& value) {
    if (!file.getString(section.name, key, value) && section.older) file.getString(section.older, key, value);
  }
};

struct KeyWriter {
  IniFile& file;

  template <class T>
  void number(const SectionNames& section, const wchar_t* key, T value, int) {
    file.setString(section.name, key, KyString().format(L"%d", static_cast<std::int32_t>(value)));
  }
  template <class T>
  void flag(const SectionNames& section, const wchar_t* key, T value, bool) {
    file.setString(section.name, key, value ? L"1" : L"0");
  }
  template <class T>
  void operation(const SectionNames& section, const wchar_t* key, T value) {
    number(section, key, value, 0);
  }
  void text(const SectionNames& section, const wchar_t* key, const KyString& value) {
    file.setString(section.name, key, value);
  }
};

}  // namespace

template <class Io>
void TransSetup::visitKeys(Io&& io) {
  io.number(kImport, L"TranslationOption", m_import.translationOption, 2);
  io.flag(kImport, L"ExplodeTextNode", m_import.explodeTextNode, false);
  io.flag(kImport, L"IsMasterUnits", m_importMasterUnits, true);
  io.operation(kImportOnly, L"ExistingXRefOperation", m_import.conversionMode);
  io.text(kImportOnly, L"MappingSetupName", m_import.mappingSetupName);

  io.number(kExport, L"TranslationOption", m_export.translationOption, 2);
  io.text(kExport, L"SeedFileName", m_seedFileName);
  io.flag(kExport, L"IsMasterUnits", m_exportMasterUnits, true);
  io.flag(kExport, L"ExportDgnUnderlay", m_exportDgnUnderlay, true);
  io.operation(kExportOnly, L"ExistingXRefOperation", m_export.conversionMode);
  io.text(kExportOnly, L"MappingSetupName", m_export.mappingSetupName);
}

bool TransSetup::load(const KyString& path) {
  IniFile file;
  if (path.isEmpty() || !file.read(path)) return false;
  visitKeys(KeyReader{file});
  m_mappingSetups.load(file);
  return true;
}

bool TransSetup::save(const KyString& path) {
  if (path.isEmpty()) return false;
  IniFile file;
  visitKeys(KeyWriter{file});
  m_mappingSetups.save(file);
  return file.write(path);
}

bool TransSetup::isMasterUnits(TransDirection direction) const {
  return direction == TransDirection::Import ? m_importMasterUnits : m_exportMasterUnits;
}

void TransSetup::setMasterUnits(TransDirection direction, bool masterUnits) {
  (direction == TransDirection::Import ? m_importMasterUnits : m_exportMasterUnits) = masterUnits;
}

std::uint32_t TransSetup::getExistingXRefOperation(TransDirection direction) const {
  return direction == TransDirection::Import ? static_cast<std::uint32_t>(m_import.conversionMode)
                                             : m_export.conversionMode;
}

void TransSetup::setExistingXRefOperation(std::uint32_t operation, TransDirection direction) {
  if (direction == TransDirection::Import)
    m_import.conversionMode = operation;
  else
    m_export.conversionMode = operation;
}

std::uint32_t TransSetup::idOf(const IDgnMappingSetup* setup) {
  return setup ? setup->getId() : CDgnMappingSetup::kNoId;
}

IDgnMappingSetup* TransSetup::findOrFirst(const KyString& name) const {
  IDgnMappingSetup* setup = m_mappingSetups.findByName(name);
  return setup ? setup : m_mappingSetups.getFirst();
}

void TransSetup::nameOfId(std::uint32_t id, KyString& name) const {
  if (const IDgnMappingSetup* setup = m_mappingSetups.getById(id)) name = setup->getName();
}

KyString TransSetup::findExportLevelName(const KyString& layerName) const {
  const IDgnMappingSetup* setup = m_mappingSetups.findByName(m_export.mappingSetupName);
  for (std::uint32_t i = 0; setup && i < setup->getLayerCount(); ++i)
    if (setup->getLayerItem(i)->getDwgName().equalsNoCase(layerName)) return setup->getLayerItem(i)->getDgnName();
  return {};
}

DgnOwned<IDgnMappingSetup> TransSetup::createMappingSetup() const {
  return DgnOwned<IDgnMappingSetup>(new CDgnMappingSetup);
}
DgnOwned<IDgnMappingItemColor> TransSetup::createMappingItemColor() const {
  return DgnOwned<IDgnMappingItemColor>(new CMappingItemColor);
}
DgnOwned<IDgnMappingItemLayer> TransSetup::createMappingItemLayer() const {
  return DgnOwned<IDgnMappingItemLayer>(new CMappingItemLayer);
}
DgnOwned<IDgnMappingItemLineType> TransSetup::createMappingItemLineType() const {
  return DgnOwned<IDgnMappingItemLineType>(new CMappingItemLineType);
}
DgnOwned<IDgnMappingItemLineWeight> TransSetup::createMappingItemLineWeight() const {
  return DgnOwned<IDgnMappingItemLineWeight>(new CMappingItemLineWeight);
}

IDgnStdMappingSetupMgr& TransSetup::getStdMappingSetupMgr() const { return CDgnStdMappingSetupMgr::instance(); }

KyString TransSetup::getMappingPath() const { return getSettingsFilePath(); }

std::unique_ptr<MsTransSetupBase> makeTransSetup() { return std::make_unique<TransSetup>(); }

LoadedSetupScope::LoadedSetupScope() {
  if (!m_setup.load(m_setup.getMappingPath())) return;
  m_previous = moduleState().currentSetup;
  moduleState().currentSetup = &m_setup;
  m_status = Status::Ok;
}

LoadedSetupScope::~LoadedSetupScope() {
  if (succeeded(m_status)) moduleState().currentSetup = m_previous;
}
