// Dimensions of V8 design files. One element can hold a chain or a stack of them: every further point makes one more.
//
//   dimension.cpp          the element, through the DGN library; dimension_record.h what it holds
//   dimension_import.h     to dimensions, leaders, texts and lines of a drawing
//   dimension_export.h     from dimensions and leaders
//   association_entry.h    what an element notes of a snap
//   proxy_picture.h        whether its proxy cell still shows it
#pragma once

#include "v8/dimension/dimension_record.h"
#include "v8/element/dependency.h"
#include "v8/element/graphic_element.h"

class MsDatabase;
class MsTextNode;
class TextBlock;

class MsDimension final : public MsGrElement {
 public:
  explicit MsDimension(bool is3d);
  ~MsDimension() override;

  const DimRecord& record() const { return m_record; }
  // Read, they name elements by their DGN ids; exported, by the translator's.
  const MsAttrDependencyMgr& dependencies() const { return m_dependencies; }

  [[nodiscard]] Status fromElement(const ElementHandle& handle) override;
  [[nodiscard]] Status readExtraData(MsByteStream& stream, std::uint16_t linkageId) override;
  [[nodiscard]] Status appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) override;
  bool dependenciesResolvable() override;
  [[nodiscard]] Status postProcessDependencies() override;

  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;
  // From a copy that the matrix has moved, without what the host drew and without the annotation of a leader.
  [[nodiscard]] Status fromDwgCopy(const KyDbEntity& copy, const KyDbEntity& original, const KyGeMatrix3d& matrix,
                                   bool& handled);
  [[nodiscard]] Status resolveDependencies() override;
  [[nodiscard]] Status createElement(EditElementHandle& handle, DgnModelRef& model) override;
  [[nodiscard]] Status toElement(EditElementHandle& handle) override;
  void getRange() override;

 private:
  friend class MsDimensionImport;
  friend class MsDimensionExport;
  struct TextPart {
    std::size_t point;
    std::shared_ptr<TextBlock> block;
  };

  [[nodiscard]] Status readGeometry(const ElementHandle& handle);
  [[nodiscard]] Status readPoints(const ElementHandle& handle);
  [[nodiscard]] Status readSegments(const ElementHandle& handle);
  void readTextParts(const ElementHandle& handle);
  [[nodiscard]] Status writeGeometry(EditElementHandle& handle) const;
  [[nodiscard]] Status writeText(EditElementHandle& handle);

  DimRecord m_record;
  MsAttrDependencyMgr m_dependencies;
  std::vector<TextPart> m_textBlocks;  // as read, by their points
  bool m_waitsForTargets = false;

  KyDbObjectId m_source;                     // the exported entity
  std::unique_ptr<MsTextNode> m_exportText;  // in place of the value alone
};

// An element learns the ids of its proxy cell and of what it measures only when all of them are in the file.
[[nodiscard]] Status finishDimensionReferences(MsDatabase& file);
