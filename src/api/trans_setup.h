// The translation settings of both directions, as "DgnSetups.ini" keeps them.
#pragma once

#include "api/mapping_setup.h"
#include "core/trans_setup.h"

// Keeps one set of values for each direction, and the mapping setups for both. Options go in and
// out as whole copies: changing what getExportOptions() returns changes nothing here until
// setExportOptions() gets it back.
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
  // Refers to the member itself, so it shows the next setSeedFileName() and ends with this object.
  const KyString& getSeedFileName() const override { return m_seedFileName; }
  void setSeedFileName(const KyString& name) override { m_seedFileName = name; }
  bool getExportDgnUnderlay() const override { return m_exportDgnUnderlay; }
  void setExportDgnUnderlay(bool exported) override { m_exportDgnUnderlay = exported; }
  // Not a copy, unlike the options: what a caller changes here is changed in these settings at
  // once.
  CDgnMappingSetups& getMappingSetups() override { return m_mappingSetups; }
  std::uint32_t getExistingXRefOperation(TransDirection direction) const override;
  // The direction comes last here, but first in setMasterUnits().
  void setExistingXRefOperation(std::uint32_t operation, TransDirection direction) override;

  std::uint32_t getExportMappingSetupId() const override;
  IDgnMappingSetup* getExportMappingSetup() const override;
  void setExportMappingSetupById(std::uint32_t id) override;
  std::uint32_t getImportMappingSetupId() const override;
  IDgnMappingSetup* getImportMappingSetup() const override;
  void setImportMappingSetupById(std::uint32_t id) override;
  // Read from the import options, so setImportOptions() changes this answer too. Any value but 0
  // means yes.
  bool getExplodeTextNode() const override { return m_import.explodeTextNode != 0; }

  DgnOwned<IDgnMappingSetup> createMappingSetup() const override;
  DgnOwned<IDgnMappingItemColor> createMappingItemColor() const override;
  DgnOwned<IDgnMappingItemLayer> createMappingItemLayer() const override;
  DgnOwned<IDgnMappingItemLineType> createMappingItemLineType() const override;
  DgnOwned<IDgnMappingItemLineWeight> createMappingItemLineWeight() const override;
  IDgnStdMappingSetupMgr& getStdMappingSetupMgr() const override;
  KyString getMappingPath() const override;
  // Only for an object that was made with new. References from the getters, such as that to the
  // mapping setups, end here as well.
  void release() override { delete this; }

  bool isMasterUnitsForCurrentDirection() const override;
  void setMasterUnitsForCurrentDirection(bool masterUnits);

  bool keepsHostLinearUnits() const override { return m_keepHostLinearUnits; }
  void setKeepHostLinearUnits(bool keep) { m_keepHostLinearUnits = keep; }
  const KyString& getExportSeedPath() const override { return m_exportSeedPath; }
  void setExportSeedPath(const KyString& path) override { m_exportSeedPath = path; }

  KyString findExportLevelName(const KyString& layerName) const override;  // empty: the layer keeps its own name

 private:
  MsDgnImportOptions m_import;
  MsDgnExportOptions m_export;
  // Both directions start in master units, and each has a flag of its own, so changing one leaves
  // the other.
  bool m_importMasterUnits = true;
  bool m_exportMasterUnits = true;
  bool m_exportDgnUnderlay = true;
  bool m_keepHostLinearUnits = false;
  KyString m_seedFileName;
  KyString m_exportSeedPath;
  CDgnMappingSetups m_mappingSetups;
};
