// Fills a block with the components of a cell or of a shared cell definition. The current global origin must be the
// point that becomes the block's origin.
#pragma once

#include "core/session/posting.h"
#include "v7/file/graphic_element.h"

class KyDbAttributeDefinition;
class KyDbBlockTableRecord;
class MsV7SharedCell;
class MsV7SharedCellDef;
class MsV7Tag;

class MsV7ComponentImport {
 public:
  MsV7ComponentImport(const MsV7GrElement& owner, KyDbBlockTableRecord& block, KyDbObjectId blockTable,
                      MsV7Database& file);
  void setTransform(const KyGeMatrix3d& transform) { m_transform = transform; }
  void setSymbologyFlags(std::uint16_t flags) { m_inherited = flags; }  // what the components take from the reference
  [[nodiscard]] Status convertAll();
  bool foundTags() const { return !m_attributeDefinitions.empty(); }

 private:
  [[nodiscard]] Status convert(MsV7GrElement& component);
  [[nodiscard]] Status convertDirectly(MsV7GrElement& component);
  [[nodiscard]] Status convertTag(MsV7Tag& tag);
  [[nodiscard]] Status convertDefinition(MsV7SharedCellDef& definition, std::unique_ptr<KyDbBlockTableRecord> record);
  [[nodiscard]] Status convertTagsWithin(const MsV7SharedCell& instance, const KyGeMatrix3d& transform);
  [[nodiscard]] Status post(MsV7GrElement& element, std::unique_ptr<KyDbEntity> entity, bool throughBlockTable = false);
  [[nodiscard]] Status postAttributeDefinition(MsV7Tag& tag, std::unique_ptr<KyDbAttributeDefinition> definition);
  bool holdsAttributeDefinition(const KyDbAttributeDefinition& definition) const;

  const MsV7GrElement& m_owner;
  KyDbBlockTableRecord& m_block;
  KyDbObjectId m_blockTable;
  MsV7Database& m_file;
  KyGeMatrix3d m_transform;
  std::uint16_t m_inherited = 0;
  std::vector<std::pair<KyString, KyGePoint3d>> m_attributeDefinitions;  // in the block: tag and place
  std::vector<const MsV7SharedCellDef*> m_inside;                        // whose tags are being looked for
};
