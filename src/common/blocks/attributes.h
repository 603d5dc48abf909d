// Attributes and their definitions as the tags of all generations see them: line by line, and through nested blocks.
#pragma once

#include <functional>
#include <unordered_map>
#include <unordered_set>

#include "common/blocks/block_nesting.h"
#include "core/values/colors.h"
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

std::unique_ptr<KyDbText> textOfAttribute(const KyDbTaggedText& text);  // a plain text that shows the same line

KyString showTagNumber(double value);  // without needless zeros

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

// Finds what a reference and the references within its block show. What a frozen layer of a nested reference hides is
// handed over as a copy that lies on that layer. One walk serves many references: it looks into each
// block once, and follows only those that lead to something.
class MsAttributeWalk {
 public:
  enum class Finds { Values, ValuesAndConstants, Definitions };  // the last: those that are not constant
  struct Place {
    std::vector<const KyDbEntity*> references;  // from the outermost to the one that shows the text
    std::vector<KyGeMatrix3d> owners;           // of each of them, to the owner of the outermost
    KyGeMatrix3d transform;                     // from the text to there
    int index = 0;                              // of an attribute among those of its reference
    bool isHidden = false;                      // with one of the references, or beyond the clip of one around it
  };
  using Follows = std::function<bool(const KyDbBlockReference&)>;  // asked about nested references
  using Visit = std::function<void(const KyDbTaggedText&, const Place&)>;

  explicit MsAttributeWalk(Finds finds) : m_finds(finds) {}
  // Blocks that each place the next twice show more than any file can hold, so the walk within them has an end.
  [[nodiscard]] Status run(const KyDbBlockReference& reference, const Follows& follows, const Visit& visit);

 private:
  struct Contents {  // what of a block matters here
    std::vector<KyDbObjectId> definitions;
    std::vector<KyDbObjectId> references;
    MsNesting nesting;
  };
  [[nodiscard]] Status contentsOf(KyDbObjectId block, const Contents*& contents);
  bool isWanted(const KyDbAttributeDefinition& definition) const;
  bool leadsToSomething(const KyDbBlockReference& reference);
  void show(const KyDbTaggedText& text, Place& place, const Visit& visit) const;
  // The offset is that of the place in an array.
  [[nodiscard]] Status walk(const KyDbBlockReference& reference, const KyGeVector3d& offset, Place place,
                            const Follows& follows, const Visit& visit);
  void walkNested(const KyDbBlockReference& nested, const Place& place, const Follows& follows, const Visit& visit);

  Finds m_finds;
  std::unordered_map<KyDbObjectId, Contents> m_contents;  // by block
  std::ptrdiff_t m_stepsLeft = 0;
};
