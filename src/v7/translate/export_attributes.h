// The attributes of block references on their way into a V7 file: tags that name the cell which the reference became.
#pragma once

#include "common/blocks/attribute_walk.h"
#include "v7/file/database.h"

class MsV7AttributeExport {
 public:
  explicit MsV7AttributeExport(MsV7Database& file) : m_file(file) {}
  // Also those of the references within the block: their tags belong to the outermost cell, since a shared cell
  // definition serves many instances.
  [[nodiscard]] Status exportReferenceAttributesToV7(const KyDbBlockReference& reference, MsV7Element& element);

 private:
  MsV7Element* cellOf(const KyDbEntity& reference) const;  // null when it became something else, or nothing

  MsV7Database& m_file;
  MsAttributeWalk m_walk{MsAttributeWalk::kValuesAndConstants};
};
