// Tag sets with their definitions, and tags: values that show as a text and may belong to another element.
#pragma once

#include <optional>
#include <string>

#include "platform/dgn/tables/text_style.h"
#include "platform/dgn/text/text_element.h"

struct DgnTagValue {
  enum Type : std::uint16_t { kNone, kText, kShort, kInteger, kDouble, kList };
  std::uint16_t type = kNone;
  std::string text;  // in the system's code page
  std::int32_t integer = 0;
  double real = 0.0;
  DGN_FIELDS(type, text, integer, real)
};

struct DgnTagDefinition {
  KyString name;
  std::uint16_t id = 0;  // from 1, by its place in the set
  KyString prompt;
  DgnTagValue value;
  DGN_FIELDS(name, id, prompt, value)
};

struct DgnTagSpec {
  KyString setName;
  KyString tagName;
};

struct TagSetHandler : Handler {
  // The handle is for the file's dictionary model.
  static DgnLibraryStatus Create(EditElementHandle& out, std::span<const DgnTagDefinition> definitions,
                                 const KyString& setName, DgnFile& file);
  static ElementHandle GetByName(const KyString& setName, DgnFile& file);  // invalid when there is none
  [[nodiscard]] static DgnLibraryStatus ExtractTagDefs(const ElementHandle& handle,
                                                       std::vector<DgnTagDefinition>& definitions);
  [[nodiscard]] static DgnLibraryStatus GetSetName(const ElementHandle& handle, KyString& name);
};

class ITagCreateData {
 public:
  // None when the file has no such definition. The text takes the size that the style has now.
  static std::optional<ITagCreateData> Create(const KyString& definitionName, const KyString& setName,
                                              const DgnTextStyle& style, DgnFile& file);
  void SetTagVisibility(bool visible) { m_visible = visible; }
  void SetAttributeValue(const DgnTagValue& value) { m_definition.value = value; }

 private:
  friend struct TagElementHandler;
  DgnElementId m_setId = 0;
  DgnTagDefinition m_definition;
  DgnTextStyle m_style;
  bool m_visible = true;
};

struct TagElementHandler : DisplayHandler, ITextEdit {
  // With a target, which must have its id, the point is an offset from the target's origin, and the tag gets the
  // dependency linkage that names the target. Its text part shows the value.
  static DgnLibraryStatus Create(EditElementHandle& out, const ITagCreateData& data, DgnModelRef* model, bool is3d,
                                 const KyGePoint3d& point, const rotMatrix& matrix, const ElementHandle* target);
  [[nodiscard]] static DgnLibraryStatus Extract(const ElementHandle& handle, DgnTagSpec& spec);
  // The definition comes with the tag's own value.
  [[nodiscard]] static DgnLibraryStatus Extract(const ElementHandle& handle, DgnTagDefinition& definition);
  static DgnElementId GetSetDefinitionID(const ElementHandle& handle);
  static bool GetTargetElement(const ElementHandle& handle, ElementHandle& target);
};
