// Tags: named values that belong to another element and are shown as texts.
#pragma once

#include "common/blocks/attributes.h"
#include "v7/annotation/tag_set.h"
#include "v7/annotation/text_place.h"

class KyDbAttribute;
class KyDbBlockReference;
class KyDbTaggedText;
class KyDbText;
class MsV7SharedCellDef;
class MsV7Tag;

using MsV7Tags = std::vector<std::unique_ptr<MsV7Tag>>;

class MsV7Tag final : public MsV7GrElement {
 public:
  explicit MsV7Tag(bool is3D = false) : MsV7GrElement(v7::type::kTag), m_place(is3D) {}
  static MsV7Tag* cast(MsV7Element* element) {
    return element && element->getType() == v7::type::kTag ? static_cast<MsV7Tag*>(element) : nullptr;
  }

  std::uint32_t getTargetElementId() const { return m_targetElementId; }
  void setTargetElementId(std::uint32_t id) { m_targetElementId = id; }
  void setTarget(const MsV7Element& target) { m_target = &target; }  // when reading; else whatever has the id
  std::uint32_t getSetId() const { return m_setId; }
  void setSetId(std::uint32_t id) { m_setId = id; }
  std::uint16_t getDefinitionId() const { return m_definitionId; }
  void setDefinitionId(std::uint16_t id) { m_definitionId = id; }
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

  void computeRange() override;
  [[nodiscard]] Status read(MsByteStream& stream) override;
  [[nodiscard]] Status write(MsByteStream& stream) override;
  // Tags are named by nobody: their linkages do not matter.
  [[nodiscard]] Status readLinkage(std::uint32_t, std::uint8_t, std::uint16_t, MsByteStream&) override {
    return Status::Ok;
  }
  std::uint32_t estimateWords() const override;
  [[nodiscard]] Status registerWith(MsV7Database& file) override;

  // ---- From a drawing. An attribute of several lines becomes several tags. All of them have new sequence numbers.
  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;
  // A definition inside a block, for the shared cell definition made of it.
  [[nodiscard]] static Status fromDwgAttributeDefinition(const KyDbAttributeDefinition& definition,
                                                         const MsV7SharedCellDef& owner, bool is3D, MsV7Tags& tags);
  // An attribute of a block reference that becomes a cell.
  [[nodiscard]] static Status fromDwgAttributeInCell(const KyDbAttribute& attribute, bool is3D, MsV7Tags& tags);
  // An attribute of a reference to the block, or a constant definition there, which every reference shows. The target
  // is the cell that the reference, or the one around it, became; the transform carries the text into the drawing.
  [[nodiscard]] static Status exportBlockAttributes(const KyDbTaggedText& attribute, KyDbObjectId block,
                                                    const MsV7Element& target, const KyGeMatrix3d& transform, bool is3D,
                                                    MsV7Tags& tags);
  // One value of the object data of a map entity.
  [[nodiscard]] Status fromMapXDataItem(const KyDbEntity* entity, const MsV7Element* target, std::uint32_t setId,
                                        std::uint16_t definitionId, MsTagType definitionType,
                                        const KyDbXDataItem* value);

  void setInvisible() { m_isInvisible = true; }

  // ---- To a drawing: an attribute of the target's block reference, else a text.
  [[nodiscard]] Status toDwgEntity(std::unique_ptr<KyDbObject>& object) override;
  // Of a tag within a cell or a shared cell definition. Null, with Ok, when the file has no definition for the tag.
  [[nodiscard]] Status toDwgAttributeDefinition(const MsV7Element& owner, const KyGePoint3d& basePoint,
                                                std::unique_ptr<KyDbAttributeDefinition>& definition);
  KyString showDefault(const MsV7Element& owner) const;  // what its set proposes; empty without a definition

 private:
  // The file.
  template <class Io>
  void fields(Io& io);
  [[nodiscard]] Status readValue(std::span<const std::uint8_t> value);
  [[nodiscard]] Status writeValue(MsByteStream& stream) const;

  // From a drawing.
  using Complete = std::function<void(MsV7Tag& tag, const KyDbText& line)>;  // what differs: where the tag belongs
  // The block is that of an attribute's reference, if it is known.
  [[nodiscard]] static Status makeTags(const KyDbTaggedText& source, KyDbObjectId block, bool is3D, MsV7Tags& tags,
                                       const Complete& complete);
  void takeDefinition(const KyDbTaggedText& source, const std::optional<MsTagOrigin>& origin, MsV7Database& file);
  void takeNumber(MsTagType type);
  [[nodiscard]] Status takeDwgText(const KyDbText& text);

  // To a drawing.
  static KyGePoint3d anchorOf(const MsV7Element& target, bool is3D);  // the point that the origin counts from
  bool isShown() const;
  [[nodiscard]] Status applyToDwgText(KyDbText& text, const KyGePoint3d& point) const;
  const MsV7Element* findTarget(const MsV7Database& file) const;  // null for a tag that hangs on nothing
  [[nodiscard]] Status toDwgAttribute(const MsV7Element& target, const KyGePoint3d& point, bool& isMade);
  [[nodiscard]] Status fillAttribute(KyDbAttribute& attribute, const KyGePoint3d& point);
  [[nodiscard]] Status addDwgDefinition(const MsV7TagSet* set, const MsV7TagDefinition& from, const KyGePoint3d& point,
                                        const KyDbBlockReference& reference);

  bool m_isInvisible = false;
  bool m_isDefinitionInvisible = false;
  bool m_isOffsetForm = false;
  bool m_isRelativeToOrigin = false;
  bool m_isPlain = true;  // the value is one that can be shown
  bool m_hasSpacing = false;
  bool m_isUnderlined = false;
  bool m_hasSlant = false;
  bool m_isVertical = false;
  std::uint8_t m_font = 1;
  std::uint8_t m_justification = 7;
  std::uint16_t m_definitionId = 0;
  MsTagType m_valueType = MsTagType::Text;
  std::uint32_t m_sequenceNumber = 0;
  std::uint32_t m_targetElementId = 0;
  const MsV7Element* m_target = nullptr;
  std::uint32_t m_setId = 0;

  std::int32_t m_integerValue = 0;
  double m_doubleValue = 0.0;
  KyString m_valueText;
  KyString m_displayText;
  KyDbXData m_entryList;

  KyGePoint3d m_origin;
  KyGePoint3d m_offset;   // absolute, of a tag without a target
  MsV7TextPlace m_place;  // where an exported tag stands in the design, and how every tag is turned
  double m_lengthMultiplier = 0.0;
  double m_heightMultiplier = 0.0;
  double m_slant = 0.0;
  double m_characterSpacing = 0.0;  // 0 is none, 1 a letter's width
  double m_underlineSpacing = 0.0;  // UORs
};
