// Tags: named values that belong to another element and are shown as texts.
#pragma once

#include "core/quaternion.h"
#include "v7/annotation/tag_set.h"
#include "v7/annotation/text_attributes.h"
#include "v7/file/graphic_element.h"

class KyDbAttribute;
class KyDbAttributeDefinition;
class KyDbBlockReference;
class KyDbText;
class KyGiTextStyle;
class MsV7Tag;

using MsV7Tags = std::vector<std::unique_ptr<MsV7Tag>>;

class MsV7Tag final : public MsV7GrElement {
 public:
  explicit MsV7Tag(bool is3D = false);
  static MsV7Tag* cast(MsV7Element* element) {
    return element && element->getType() == v7::type::kTag ? static_cast<MsV7Tag*>(element) : nullptr;
  }

  std::uint32_t getTargetElementId() const { return m_targetElementId; }
  void setTargetElementId(std::uint32_t id) { m_targetElementId = id; }
  std::uint32_t getSetId() const { return m_setId; }
  void setSetId(std::uint32_t id) { m_setId = id; }
  std::uint16_t getDefinitionId() const { return m_definitionId; }
  void setDefinitionId(std::uint16_t id) { m_definitionId = id; }
  std::uint32_t getSequenceNumber() const { return m_sequenceNumber; }
  void setSequenceNumber(std::uint32_t number) { m_sequenceNumber = number; }
  const KyString& getTagName() const { return m_tagName; }  // of the attribute that it was made from
  bool isInvisible() const { return m_isInvisible; }

  MsTagType getValueType() const { return m_valueType; }
  const KyString& getValueText() const { return m_valueText; }
  std::int32_t getIntegerValue() const { return m_integerValue; }
  double getDoubleValue() const { return m_doubleValue; }
  // Extended data that a drawing's entity had and no element can say.
  bool hasEntryListValue() const { return m_valueType == MsTagType::List; }
  const KyDbXData& getEntryList() const { return m_entryList; }
  void setEntryList(KyDbXData list) { m_valueType = MsTagType::List, m_entryList = std::move(list); }

  const KyGePoint3d& getOrigin() const { return m_origin; }  // UORs, from the target's anchor point
  void setOrigin(const KyGePoint3d& origin) { m_origin = origin; }
  void setRelativeToOrigin(bool relative) { m_isRelativeToOrigin = relative; }
  void setOffsetForm(bool offsetForm) { m_isOffsetForm = offsetForm; }  // placed by an offset instead of a target
  void scaleSize(double x, double y);
  void transformBy(const KyGeMatrix3d& matrix, const KyGePoint3d& offset);  // a drawing's matrix, an offset in UORs

  void computeRange() override;
  [[nodiscard]] Status read(MsByteStream& stream) override;
  [[nodiscard]] Status write(MsByteStream& stream) override;
  [[nodiscard]] Status readLinkage(std::uint32_t size, std::uint8_t header, std::uint16_t id,
                                   MsByteStream& stream) override;
  std::uint32_t estimateWords() const override;
  [[nodiscard]] Status registerWith(MsV7Database& file) override;

  // ---- From a drawing. A text of several lines becomes several tags, each with a new sequence number.
  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled, MsBlockStack blocks = {}) override;
  // A definition inside a block. The owner is the shared cell definition or instance made of the block.
  [[nodiscard]] static Status fromDwgAttributeDefinition(const KyDbAttributeDefinition& definition,
                                                         const MsV7Element& owner, bool is3D, MsBlockStack blocks,
                                                         MsV7Tags& tags);
  // An attribute of a block reference that becomes a cell.
  [[nodiscard]] static Status fromDwgAttributeInCell(const KyDbAttribute& attribute, bool is3D, MsBlockStack blocks,
                                                     MsV7Tags& tags);
  // An attribute of a block reference that became a shared cell. Inner is the instance within it that the attribute
  // belongs to, or null; scale and transform are those that the references up to it add up to.
  struct BlockPlacement {
    const MsV7Element* reference = nullptr;
    const MsV7Element* inner = nullptr;
    KyGePoint2d scale{1.0, 1.0};
    KyGeMatrix3d transform;
  };
  [[nodiscard]] static Status exportBlockAttributes(const KyDbAttribute& attribute, const BlockPlacement& placement,
                                                    bool is3D, MsBlockStack blocks, MsV7Tags& tags);
  // One value of the object data of a map entity.
  [[nodiscard]] Status fromMapXDataItem(const KyDbEntity* entity, const MsV7Element* target, std::uint32_t setId,
                                        std::uint16_t definitionId, MsTagType definitionType,
                                        const KyDbXDataItem* value);

  // ---- To a drawing.
  [[nodiscard]] Status applyToDwgEntity(std::unique_ptr<KyDbObject>& object) override;
  // Of a tag within a cell or a shared cell definition. Null, with Ok, when the file has no definition for the tag.
  [[nodiscard]] Status toDwgAttributeDefinition(const MsV7Element& owner, const KyGePoint3d& basePoint,
                                                std::unique_ptr<KyDbAttributeDefinition>& definition);

 private:
  bool m_is3D;
  bool m_isInvisible = false;
  bool m_isDefinitionInvisible = false;
  bool m_isOffsetForm = false;
  bool m_isRelativeToOrigin = false;
  bool m_isPlain = true;  // a value that can be shown
  std::uint8_t m_font = 1;
  std::uint8_t m_justification = 7;
  MsTagType m_valueType = MsTagType::Text;
  std::uint16_t m_definitionId = 0;
  std::uint32_t m_sequenceNumber = 0;
  std::uint32_t m_targetElementId = 0;
  std::uint32_t m_setId = 0;
  std::int32_t m_integerValue = 0;
  double m_doubleValue = 0.0;
  KyString m_valueText;
  KyString m_displayText;
  KyString m_tagName;
  KyDbXData m_entryList;

  KyGePoint3d m_origin;
  KyGePoint3d m_position;  // UORs, in the design; for the range
  KyGePoint3d m_offset;
  MsQuaternion m_orientation{1.0, 0.0, 0.0, 0.0};
  double m_angle = 0.0;
  double m_lengthMultiplier = 0.0;
  double m_heightMultiplier = 0.0;
  double m_height = 0.0;  // UORs; for the range
  double m_length = 0.0;
  MsV7TextAttributes m_attributes;
};
