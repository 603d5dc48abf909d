// Attributes and their definitions as the tags of all versions see them.
#pragma once

#include <functional>
#include <optional>
#include <unordered_map>
#include <unordered_set>

#include "platform/host/database/db_object.h"

class KyDbAttribute;
class KyDbAttributeDefinition;
class KyDbBlockReference;
class KyDbBlockTableRecord;
class KyDbTaggedText;
class KyDbText;

// A tag holds one line. Visits the text itself when it is no paragraph, until the visitor fails; an empty paragraph has
// one empty line.
[[nodiscard]] Status forEachLine(const KyDbTaggedText& text, const std::function<Status(const KyDbText&)>& visit);

// The point that a text's justification names; the start of the baseline for texts that fill a space.
KyGePoint3d justifiedPointOf(const KyDbText& text);

bool showsAttribute(const KyDbTaggedText& attribute);  // by itself, unless the drawing shows all or none

std::unique_ptr<KyDbText> textOfAttribute(const KyDbTaggedText& text);  // a plain text that shows the same line

KyString showTagNumber(double value);  // without needless zeros

// Where a definition came from that a design has in a set of its own: an export gives it back there.
struct MsTagOrigin {
  KyString setName;
  std::uint16_t type = 1;  // as files number them: of the values, that are texts, numbers
};
[[nodiscard]] Status keepTagOrigin(const MsTagOrigin& origin, KyDbAttributeDefinition& definition);
std::optional<MsTagOrigin> tagOriginOf(const KyDbAttributeDefinition& definition);

// The same for the attributes of references, by their block. Thousands of references can ask about one.
class MsTagOrigins {
 public:
  std::optional<MsTagOrigin> find(KyDbObjectId block, const KyString& tag);

 private:
  std::unordered_map<KyDbObjectId, std::unordered_map<KyString, MsTagOrigin>> m_origins;
};

// The tags that blocks have definitions for. Thousands of references can ask about one block.
class MsDefinedTags {
 public:
  bool add(const KyDbBlockTableRecord& block, const KyString& tag);  // false when the block has it already

 private:
  std::unordered_map<KyDbObjectId, std::unordered_set<KyString>> m_tags;  // by block
};
// Whether the block, or one within it, has a constant of that tag and text.
bool showsConstant(KyDbObjectId block, const KyString& tag, const KyString& text);

// The attribute goes to the reference, counted against the element limit. It comes back open for write.
[[nodiscard]] KyDbOpened<KyDbAttribute> appendCountedAttribute(KyDbBlockReference& reference,
                                                               std::unique_ptr<KyDbAttribute> attribute);
