// The built-in rules between the symbology of design files and of drawings.
#pragma once

#include <memory>

#include "core/design/color_table.h"
#include "core/session/setup_interfaces.h"

class CDgnStdMappingSetupMgr final : public IDgnStdMappingSetupMgr {
 public:
  static CDgnStdMappingSetupMgr& instance();

  bool fillLevelLayerMap(const NameMap& existing, const NameMap& proposed, NameMap& out) const override;
  bool mapLayerName(const KyString& name, KyString& out) const override;
  bool mapLineTypeDgn2Dwg(const KyString& lineStyle, KyString& linetype) const override;
  bool mapLineTypeDwg2Dgn(const KyString& linetype, KyString& lineStyle) const override;
  bool mapLineWeightDgn2Dwg(IDgnMappingItemLineWeight& item) const override;
  bool mapLineWeightDwg2Dgn(IDgnMappingItemLineWeight& item) const override;
  bool mapColorDgn2Dwg(IDgnMappingItemColor& item) const override;
  bool mapColorDwg2Dgn(IDgnMappingItemColor& item) const override;
  const MsColorTableBase* selectColorTable(MsDatabaseBase* file, bool useBuiltIn) override;
  const MsColorTableBase* getExportColorTable() override;

  // Adds the standard line weights of a direction to a setup; false for the kind Standard.
  static bool fillSetup(IDgnMappingSetup& setup, MappingKind kind);

 private:
  std::unique_ptr<MsColorTableBase> m_selected;  // a copy: the file it came from may be closed at any time
};
