// The translation settings of both directions, as "DgnSetups.ini" keeps them.
#pragma once

#include "api/settings/mapping_setup.h"
#include "core/session/trans_setup.h"

class TransSetup final : public MsTransSetupBase {
 public:
  bool load(const KyString& path) override;
  bool save(const KyString& path) override;

  MsDgnExportOptions getExportOptions() const override { return m_export; }
  void setExportOptions(const MsDgnExportOptions& options) override { m_export = options; }
  MsDgnImportOptions getImportOptions() const override { return m_import; }
  void setImportOptions(const MsDgnImportOptions& options) override { m_import = options; }
  bool isMasterUnits(TransDirection direction) const override;
  void setMasterUnits(TransDirection direction, bool masterUnits) override;
  const KyString& getSeedFileName() const override { return m_seedFileName; }
  void setSeedFileName(const KyString& name) override { m_seedFileName = name; }
  bool getExportDgnUnderlay() const override { return m_exportDgnUnderlay; }
  void setExportDgnUnderlay(bool exported) override { m_exportDgnUnderlay = exported; }
  CDgnMappingSetups& getMappingSetups() override { return m_mappingSetups; }
  std::uint32_t getExistingXRefOperation(TransDirection direction) const override;
  void setExistingXRefOperation(std::uint32_t operation, TransDirection direction) override;

  std::uint32_t getExportMappingSetupId() const override { return idOf(getExportMappingSetup()); }
  IDgnMappingSetup* getExportMappingSetup() const override { return findOrFirst(m_export.mappingSetupName); }
  void setExportMappingSetupById(std::uint32_t id) override { nameOfId(id, m_export.mappingSetupName); }
  std::uint32_t getImportMappingSetupId() const override { return idOf(getImportMappingSetup()); }
  IDgnMappingSetup* getImportMappingSetup() const override { return findOrFirst(m_import.mappingSetupName); }
  void setImportMappingSetupById(std::uint32_t id) override { nameOfId(id, m_import.mappingSetupName); }
  bool getExplodeTextNode() const override { return m_import.explodeTextNode != 0; }

  DgnOwned<IDgnMappingSetup> createMappingSetup() const override;
  DgnOwned<IDgnMappingItemColor> createMappingItemColor() const override;
  DgnOwned<IDgnMappingItemLayer> createMappingItemLayer() const override;
  DgnOwned<IDgnMappingItemLineType> createMappingItemLineType() const override;
  DgnOwned<IDgnMappingItemLineWeight> createMappingItemLineWeight() const override;
  IDgnStdMappingSetupMgr& getStdMappingSetupMgr() const override;
  KyString getMappingPath() const override;
  void release() override { delete this; }

  bool isMasterUnitsForCurrentDirection() const override { return isMasterUnits(getDirectionFlag()); }
  void setMasterUnitsForCurrentDirection(bool masterUnits) { setMasterUnits(getDirectionFlag(), masterUnits); }
  bool keepsHostLinearUnits() const override { return m_keepHostLinearUnits; }
  void setKeepHostLinearUnits(bool keep) { m_keepHostLinearUnits = keep; }
  const KyString& getExportSeedPath() const override { return m_exportSeedPath; }
  void setExportSeedPath(const KyString& path) override { m_exportSeedPath = path; }
  KyString findExportLevelName(const KyString& layerName) const override;

 private:
  static std::uint32_t idOf(const IDgnMappingSetup* setup);
  IDgnMappingSetup* findOrFirst(const KyString& name) const;
  void nameOfId(std::uint32_t id, KyString& name) const;
  template <class Io>
  void visitKeys(Io&& io);

  MsDgnImportOptions m_import;
  MsDgnExportOptions m_export;
  bool m_importMasterUnits = true;
  bool m_exportMasterUnits = true;
  bool m_exportDgnUnderlay = true;
  bool m_keepHostLinearUnits = false;  // this and the seed path are never in the file
  KyString m_exportSeedPath;
  KyString m_seedFileName;
  CDgnMappingSetups m_mappingSetups;
};

// Makes a translation setup current that is fresh from the settings file; the one before comes back at the end.
class LoadedSetupScope {
 public:
  LoadedSetupScope();
  ~LoadedSetupScope();
  LoadedSetupScope(const LoadedSetupScope&) = delete;
  LoadedSetupScope& operator=(const LoadedSetupScope&) = delete;

  // InvalidInput when the settings cannot be read: nothing has changed then.
  Status status() const { return m_status; }
  TransSetup& setup() { return m_setup; }

 private:
  TransSetup m_setup;
  MsTransSetupBase* m_previous = nullptr;
  Status m_status = Status::InvalidInput;
};
