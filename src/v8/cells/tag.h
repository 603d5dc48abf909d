// Tags: named values that belong to a tag set, mostly hang on another element, and show as one line of text. They are
// the attributes and attribute definitions of a drawing.
#pragma once

#include <optional>

#include "v8/element/graphic_element.h"
#include "v8/file/tag_set.h"
#include "v8/text/text_place.h"

class DgnFile;
class DgnTextStyle;
class KyDbAttributeDefinition;
class KyDbBlockReference;
class KyDbTaggedText;
class KyDbText;
class MsCell;
class MsDatabase;
class MsTag;
class MsTextStyle;
struct MsTagOfSet;
struct RunProperties;

using MsTags = std::vector<std::unique_ptr<MsTag>>;

class MsTag final : public MsGrElement {
 public:
  static constexpr std::uint16_t kListValue = 5;  // beside the types of MsTagDefinition; such a tag shows nothing

  explicit MsTag(bool is3d = false) : MsGrElement(dgntype::kTag, is3d) {}
  static MsTag* cast(MsElement* element) {
    return element && element->getType() == dgntype::kTag ? static_cast<MsTag*>(element) : nullptr;
  }

  // ---- Of a tag that was read. The ids are those of the file; the target's is 0 when it hangs on nothing.
  std::uint64_t getSetElementId() const { return m_setId; }
  std::uint64_t getTargetElementId() const { return m_targetId; }
  const MsTagDefinition& getDefinition() const { return m_definition; }  // id, name and prompt, with the tag's value
  std::uint16_t getValueType() const { return m_definition.type; }
  std::int32_t getIntegerValue() const { return m_definition.defaultInteger; }
  double getDoubleValue() const { return m_definition.defaultDouble; }
  KyString getDisplayText() const { return m_definition.showValue(); }
  KyGePoint3d getOrigin() const override { return m_place.origin; }  // the point that its justification names
  void getRange() override;

  [[nodiscard]] Status fromElement(const ElementHandle& handle) override;
  [[nodiscard]] Status readExtraData(MsByteStream& stream, std::uint16_t linkageId) override;

  // ---- To a drawing: an attribute of the reference that its target became, which leaves the object null, an attribute
  // definition that stood alone in a drawing before, or a text.
  [[nodiscard]] Status toDwgEntity(std::unique_ptr<KyDbObject>& object) override;
  [[nodiscard]] Status finishDwgObject(KyDbObject& object) override;
  // As a component of a cell: an attribute of the cell's own reference, when it is a value of the cell. Else an
  // attribute of the component that it hangs on, or a text with its value.
  bool isValueOf(const MsCell& cell, const MsDatabase& file) const;
  [[nodiscard]] Status toDwgCellAttribute(KyDbObjectId reference);
  [[nodiscard]] Status toDwgComponent(std::unique_ptr<KyDbText>& text);
  // As a component of a shared cell definition. Null, with Ok, when the file has no definition for the tag.
  [[nodiscard]] Status toDwgAttributeDefinition(const KyString& blockName,
                                                std::unique_ptr<KyDbAttributeDefinition>& definition) const;

  // ---- From a drawing. The ids are the translator's; definitions count from 1.
  void setDefinitionId(std::uint64_t setId, std::uint16_t number) { m_setId = setId, m_definition.id = number; }
  void setTargetId(std::uint64_t id) { m_targetId = id; }
  // An attribute definition outside of blocks. It shows its tag, and gets a set of its own.
  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;
  // These two make a tag for each line.
  [[nodiscard]] static Status fromDwgAttributeDefinition(const KyDbAttributeDefinition& definition, bool is3d,
                                                         MsTagOfSet tag, MsTags& tags);
  // The attribute is one of a reference to that block, and the transform takes it to where it shows.
  [[nodiscard]] static Status exportBlockAttributes(const KyDbTaggedText& attribute, KyDbObjectId block,
                                                    const KyGeMatrix3d& transform, bool is3d, MsTags& tags);
  // One value of the object data of a map entity; the index of its definition counts from 0.
  [[nodiscard]] Status fromMapXDataItem(const KyDbEntity& entity, const MsElement& target, std::uint64_t setId,
                                        std::uint16_t index, std::uint16_t definitionType, const KyDbXDataItem& value);

  [[nodiscard]] Status createElement(EditElementHandle& handle, DgnModelRef& model) override;
  [[nodiscard]] Status toElement(EditElementHandle& handle) override;
  [[nodiscard]] Status writeExtraData(EditElementHandle& handle) override;

 private:
  struct Look {
    std::uint32_t font = 1;
    std::uint32_t justification = 0;
    double width = 0.0;  // of a letter, UORs
    double height = 0.0;
    double slant = 0.0;
    bool isBold = false;
    bool isItalic = false;
    bool isUnderlined = false;
    bool isOverlined = false;
    bool isVertical = false;
    bool isBackwards = false;
    bool isUpsideDown = false;
    std::uint32_t dgnStyleId = 0;        // import; 0: none
    const MsTextStyle* style = nullptr;  // export
  };

  // ---- tag.cpp
  void readTextBlock(const TextBlock& block, DgnFile& file);
  void readRunProperties(const RunProperties& run, DgnFile& file);
  std::shared_ptr<DgnTextStyle> findDgnTextStyle(DgnFile& file) const;
  MsTagDefinition valueAs(std::uint16_t type) const;
  [[nodiscard]] Status writeTextBlock(EditElementHandle& handle) const;
  std::span<const MsXDataValue> findOwnXData(const KyString& name) const;
  bool hasMapXDataMarker() const;
  void keepDefinitionFlags(const KyDbAttributeDefinition& definition, bool seemsConstant);
  [[nodiscard]] Status restoreDefinitionFlags(KyDbAttributeDefinition& definition, bool seemsConstant) const;

  // ---- tag_import.cpp
  bool isShown() const;
  const MsDgnStoreHeader* findSet(const MsDatabase& file) const;
  const MsTagDefinition* findLoneDefinition(const MsDatabase& file) const;
  KyDbObjectId findDwgTarget(const MsDatabase& file) const;
  [[nodiscard]] Status applyToDwgText(KyDbText& text, const KyGeMatrix3d& moved = {}) const;
  [[nodiscard]] Status toDwgText(const KyString& shown, std::unique_ptr<KyDbText>& text) const;
  [[nodiscard]] Status makeDwgDefinition(const MsTagDefinition& definition, bool seemsConstant,
                                         std::unique_ptr<KyDbAttributeDefinition>& made) const;
  [[nodiscard]] Status toDwgAttribute(KyDbObjectId reference, const KyGeMatrix3d& moved, MsDatabase& file);
  [[nodiscard]] Status keepOrigin(const MsTagDefinition& from, const KyString& blockName, const MsDatabase& file,
                                  KyDbAttributeDefinition& made) const;
  [[nodiscard]] Status defineInBlock(const MsTagDefinition& definition, const KyDbBlockReference& reference,
                                     const KyGeMatrix3d& moved, MsDatabase& file) const;

  // ---- tag_export.cpp
  [[nodiscard]] static Status makeTags(const KyDbTaggedText& source, bool is3d, MsTags& tags);
  [[nodiscard]] Status fromDwgText(const KyDbText& text, const KyString& value);

  std::uint64_t m_setId = 0;
  std::uint64_t m_targetId = 0;
  std::uint64_t m_dependencyRootId = 0;  // import: the target, or an instance within its definition
  MsTagDefinition m_definition;
  MsTextPlace m_place;
  std::optional<KyGeVector3d> m_offset;  // export: from the target, in the place of the origin
  Look m_look;
};

// A tag beside its target in a cell can name it only now, when both have their ids.
[[nodiscard]] Status finishTagTargets(MsDatabase& file);

// The registered application under which the translation keeps data of its own; 0 when the file lacks it.
std::uint64_t findOwnApplicationId(const MsDatabase& file);
bool opensOwnXData(const MsXDataValue& item, const MsDatabase& file);
