// The attributes of block references on their way into a V7 file: tags that name the cell which the reference became.
#pragma once

#include "core/values/colors.h"
#include "platform/host/geometry/ge.h"
#include "v7/file/database.h"

class KyDbTaggedText;

class MsV7AttributeExport {
 public:
  explicit MsV7AttributeExport(MsV7Database& file) : m_file(file) {}
  // Also those of the references within the block: their tags belong to the outermost cell, since a shared cell
  // definition serves many instances.
  [[nodiscard]] Status add(const KyDbBlockReference& reference, MsV7Element& element);

 private:
  struct Place {  // of a reference within the one that stands in the layout
    MsV7Element* outermost = nullptr;
    std::vector<const KyDbEntity*> references;
    KyGeMatrix3d transform;
  };
  struct Contents {  // what of a block matters here
    std::vector<KyDbObjectId> constants;
    std::vector<KyDbObjectId> references;
  };
  [[nodiscard]] Status contentsOf(KyDbObjectId block, const Contents*& contents);
  [[nodiscard]] Status add(const KyDbBlockReference& reference, MsV7Element& element, const Place& outer);
  void addTags(const KyDbTaggedText& attribute, const Place& place);
  void addNested(KyDbObjectId reference, const Place& place);

  MsV7Database& m_file;
  std::unordered_map<KyDbObjectId, Contents> m_contents;  // by block
};
