// The definition of a tag set: the names, prompts and default values of its tags. In a drawing the attribute
// definitions of a block say the same.
#pragma once

#include "v8/element/element.h"

struct MsTagDefinition {
  enum Type : std::uint16_t { Text = 1, Short = 2, Integer = 3, Double = 4 };

  KyString name;
  std::uint16_t id = 0;      // 1, 2 ... when it was made from a block
  KyDbObjectId attribute{};  // the definition in the block whose first line it is; null for its further lines
  KyString prompt;
  std::uint16_t type = Text;
  KyString defaultText;
  std::int32_t defaultInteger = 0;
  double defaultDouble = 0.0;

  // The default, or the value of a tag.
  KyString showValue() const;
  void setValue(const KyString& text);  // whatever the type; what says no number counts as 0 there
};

class MsDgnStoreHeader final : public MsElement {
 public:
  static constexpr const wchar_t* kStemOfOne = L"DgnStrHdr";  // names sets for one tag, which no block defines

  MsDgnStoreHeader();

  const KyString& getSetName() const { return m_setName; }
  void setSetName(const KyString& name) { m_setName = name; }
  void addTagDefinition(MsTagDefinition definition);  // a name or prompt that is too long is shortened
  const std::vector<MsTagDefinition>& getTagDefinitions() const { return m_definitions; }
  const MsTagDefinition* getTagDefinition(std::uint16_t number) const;  // counted from 1; null for none

  [[nodiscard]] Status fromElement(const ElementHandle& element) override;
  [[nodiscard]] Status fromDwgEntity(const KyDbObject* block, bool& handled) override;
  // Unless its file has this very set. The name gets a number when the file has another set of that name.
  [[nodiscard]] Status addToModel(DgnModelRef& model);

 private:
  KyString m_setName;
  std::vector<MsTagDefinition> m_definitions;
};
