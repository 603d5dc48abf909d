// Shared cell definitions: they hold, once for each name and in coordinates of their own, the components that instances
// place. They are the blocks of a drawing, and live in the file's dictionary.
#pragma once

#include "common/blocks/block_nesting.h"
#include "v8/element/graphic_element.h"

class MsDatabase;

class MsSharedCellDef final : public MsGrElement {
 public:
  static constexpr wchar_t kPointDisplay[] = L"POINT_DISPLAY";  // the figure that marks points; it makes no block

  explicit MsSharedCellDef(bool is3d = false);
  static MsSharedCellDef* cast(MsElement* element) {
    return element && element->getType() == dgntype::kSharedCellDef ? static_cast<MsSharedCellDef*>(element) : nullptr;
  }

  const KyString& getName() const { return m_name; }
  const KyString& getDescription() const { return m_description; }
  const MsNesting& nesting() const { return m_nesting; }
  bool isEmpty() const override { return allChildrenEmpty(); }

  [[nodiscard]] Status fromElement(const ElementHandle& handle) override;

  // ---- To a drawing. The block table must be closed.
  // The block of the definition, made, counted and recorded when it is first needed. Null, with Ok, for an empty one
  // and for the point display, which goes into the drawing's header.
  [[nodiscard]] Status findOrMakeBlock(KyDbObjectId& block);
  // A further block, whose entities take from their reference what the overrides say.
  [[nodiscard]] Status makeVariantBlock(std::uint16_t overrides, KyDbObjectId& block);
  // Converts the components into a block that is open for write, and moves them by the matrix.
  [[nodiscard]] Status insertBlock(KyDbBlockTableRecord& block, const KyGeMatrix3d& matrix = {});

  // ---- From a drawing: a block table record, or the drawing's point display mode and size.
  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;
  [[nodiscard]] Status buildPointDisplay(std::uint16_t mode, double size);
  [[nodiscard]] Status createElement(EditElementHandle& handle, DgnModelRef& model) override;
  [[nodiscard]] Status toElement(EditElementHandle& handle) override;

 private:
  struct Source;
  [[nodiscard]] Status applyPointDisplay(const MsDatabase& file) const;
  [[nodiscard]] Status fillBlock(std::uint16_t overrides, KyDbBlockTableRecord& block);
  [[nodiscard]] Status addEntity(KyDbEntity& entity, Source& source);
  [[nodiscard]] Status addComponent(const KyDbEntity& part, KyDbObjectId id, const Source& source);
  void takeComponent(std::unique_ptr<MsElement> component, KyDbObjectId id, MsDatabase& file);

  KyString m_name;
  KyString m_description;
  MsNesting m_nesting;
};

// A new definition in the file's dictionary, recorded for the block and written into the file. Incomplete when the
// block yields none, as one does that is being exported right now.
[[nodiscard]] Status exportBlockAsSharedCellDef(const KyDbBlockTableRecord& block, MsSharedCellDef*& definition,
                                                MsDatabase& file);
// The same for the current file, but the caller has it written (MsDgnDictionary::addToDictionaryModel).
[[nodiscard]] Status exportBlockIdAsSharedCellDef(KyDbObjectId block, MsSharedCellDef*& definition);
MsSharedCellDef* findSharedCellDefOfBlock(KyDbObjectId block, const MsDatabase& file);  // null when it has none yet
