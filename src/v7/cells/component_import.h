// Fills a block with the components of a cell or of a shared cell definition. The current global origin must be the
// point that becomes the block's origin.
#pragma once

#include <variant>

#include "core/session/posting.h"
#include "platform/host/annotation/db_attribute.h"
#include "v7/annotation/placed_tags.h"
#include "v7/element/graphic_element.h"

class KyDbBlockTableRecord;
class MsV7SharedCellDef;
class MsV7Tag;

// A definition that a block got, and what the reference of a cell shows for it.
struct MsV7BlockAttribute {
  std::unique_ptr<KyDbAttributeDefinition> definition;  // a copy
  KyString value;
};

class MsV7ComponentImport {
 public:
  MsV7ComponentImport(const MsV7GrElement& owner, KyDbBlockTableRecord& block, MsV7Database& file);
  void setTransform(const KyGeMatrix3d& transform) { m_transform = transform; }
  void setSymbologyFlags(std::uint16_t flags) { m_inherited = flags; }  // what the components take from the reference
  [[nodiscard]] Status convertChildrenToDwg();
  bool foundTags() const { return !m_attributes.empty(); }
  std::vector<MsV7BlockAttribute> takeAttributes() { return std::move(m_attributes); }

 private:
  [[nodiscard]] Status convertChildrenOf(const MsV7GrElement& parent);
  [[nodiscard]] Status convert(MsV7GrElement& component);
  [[nodiscard]] Status convertTag(MsV7Tag& tag);
  [[nodiscard]] Status convertDefinition(MsV7SharedCellDef& definition);
  const MsV7SharedCellDef* definitionOf(const MsV7GrElement& component) const;  // null for what is no instance
  [[nodiscard]] Status collectNestedTags(KyDbObjectId instance);
  MsPostTarget target() const;
  bool noteAttributeDefinition(const KyDbAttributeDefinition& definition, const KyString& value);

  const MsV7GrElement& m_owner;
  KyDbBlockTableRecord& m_block;
  MsV7Database& m_file;
  KyGeMatrix3d m_transform;
  std::uint16_t m_inherited = 0;
  std::vector<MsV7BlockAttribute> m_attributes;
  MsV7PlacedTags<std::monostate> m_placedTags;
  KyDbObjectIdArray m_drawn;     // the lowest first
  std::size_t m_nestedTags = 0;  // that were looked at
  double m_nestedScale = 1.0;    // the largest, which enlarges what was rounded in a nested block
};
