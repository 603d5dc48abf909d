// Tag sets: the definitions that tags get their names, prompts and defaults from.
#pragma once

#include "v7/element/graphic_element.h"

class KyDbAttributeDefinition;

enum class MsTagType : std::uint16_t { Text = 1, Integer = 3, Double = 4, List = 5 };

constexpr std::size_t kLongestTagName = 32;  // bytes
constexpr std::size_t kTagNameStem = 28;     // what stays of it in the name of a set, before a number

struct MsV7TagDefinition {
  KyString name;
  KyString prompt;
  MsTagType type = MsTagType::Text;
  KyString defaultText;
  std::int32_t defaultInteger = 0;
  double defaultDouble = 0.0;
  bool isInvisible = false;
  bool isPreset = false;
  bool isVerifiable = false;
  bool isConstant = false;
  std::uint16_t id = 0;  // from 1, with gaps where definitions were taken out

  std::uint16_t getId() const { return id; }
  KyString showDefault() const;           // as the values of tags show
  void setDefault(const KyString& text);  // what says no number counts as 0 where the type is one

  template <class Io>
  void fields(Io& io);
};

class MsV7TagSet final : public MsV7GrElement {
 public:
  MsV7TagSet();
  static MsV7TagSet* cast(MsV7Element* element) {
    const bool is =
        element && element->getType() == v7::type::kApplication && element->getLevel() == v7::application::kTagSet;
    return is ? static_cast<MsV7TagSet*>(element) : nullptr;
  }

  const KyString& getName() const { return m_name; }
  void setName(const KyString& name) { m_name = name; }
  // What tags name the set by. It is the set's element id too.
  std::uint32_t getSetId() const { return m_setId; }
  void setSetId(std::uint32_t id);

  const std::vector<MsV7TagDefinition>& getDefinitions() const { return m_definitions; }
  const MsV7TagDefinition* findDefinition(std::uint16_t id) const;  // null when the set has none of that id
  // The one of the set when there is one of that name; otherwise the definition is added and gets an id.
  const MsV7TagDefinition& addDefinition(const MsV7TagDefinition& definition);
  // Of a definition that was made of one of this set. A set that is called like its only tag needs no record: an export
  // makes it anew.
  [[nodiscard]] Status keepOrigin(const MsV7TagDefinition& from, KyDbAttributeDefinition& made) const;
  // Null for an id without a definition, and for a definition without a name.
  std::unique_ptr<KyDbAttributeDefinition> makeDwgAttributeDefinition(std::uint16_t id) const;

  [[nodiscard]] Status read(MsByteStream& stream) override;
  [[nodiscard]] Status write(MsByteStream& stream) override;

 private:
  KyString m_name;
  std::uint32_t m_setId = 0;
  std::vector<MsV7TagDefinition> m_definitions;
};
