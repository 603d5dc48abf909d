// Shared cell instances: each places a definition by its name, turned, scaled and perhaps clipped. They are the block
// references and the points of a drawing.
#pragma once

#include "platform/dgn/base/geometry.h"
#include "v8/element/graphic_element.h"

class KyDbBlockReference;
class KyDbPoint;
class MsDatabase;
class MsModel;
class MsSharedCellDef;
struct MsCellClip;

class MsSharedCell final : public MsGrElement {
 public:
  explicit MsSharedCell(bool is3d);
  ~MsSharedCell() override;
  static MsSharedCell* cast(MsElement* element) {
    return element && element->getType() == dgntype::kSharedCell ? static_cast<MsSharedCell*>(element) : nullptr;
  }

  KyGePoint3d getOrigin() const override { return m_origin; }
  KyGeMatrix3d getTransform() const;  // from the definition's block into the drawing
  const KyString& getDefinitionName() const { return m_definitionName; }
  MsSharedCellDef* findDefinition(const MsDatabase& file) const;  // null when the file has none
  void getRange() override;

  [[nodiscard]] Status fromElement(const ElementHandle& handle) override;
  [[nodiscard]] Status readExtraData(MsByteStream& stream, std::uint16_t linkageId) override;
  [[nodiscard]] Status appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) override;
  [[nodiscard]] Status finishDwgObject(KyDbObject& reference) override;  // gives it the clip

  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;
  // Images and references within the block go to the model when the owner is a layout; those above a fill of the block
  // wait for exportAttachmentsAbove. fromDwgEntity does this, except for a copy, which has no owner.
  [[nodiscard]] Status exportNestedAttachments(const KyDbBlockReference& reference, KyDbObjectId owner,
                                               MsDatabase& file) const;
  [[nodiscard]] Status createElement(EditElementHandle& handle, DgnModelRef& model) override;
  [[nodiscard]] Status toElement(EditElementHandle& handle) override;
  [[nodiscard]] Status writeExtraData(EditElementHandle& handle) override;

 private:
  [[nodiscard]] Status readClipData(MsByteStream& stream);
  [[nodiscard]] Status writeClipData(MsByteStream& stream) const;
  [[nodiscard]] Status toDwgPoint(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids);
  [[nodiscard]] Status findBlock(MsDatabase& file, KyDbObjectId& block, double& scale) const;
  void fromDwgPoint(const KyDbPoint& point);
  [[nodiscard]] Status fromDwgBlockReference(const KyDbBlockReference& reference, MsDatabase& file);

  std::uint16_t m_overrideFlags = 0;
  bool m_isClipInverted = false;     // export: that of the reference was
  std::uint64_t m_definitionId = 0;  // export; 0 for an instance that was read
  rotMatrix m_matrix;                // rotation times scale
  KyGePoint3d m_origin;
  KyString m_definitionName;
  KyString m_description;
  std::unique_ptr<MsCellClip> m_clip;  // null: all of it shows
};

void exportAttachmentsAbove(MsModel& model);  // once the instance is in the model
