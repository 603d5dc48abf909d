// The attributes and definitions that a block reference shows through all nested blocks.
#pragma once

#include <functional>
#include <unordered_map>

#include "common/blocks/block_nesting.h"
#include "common/drawing/viewport_freezes.h"
#include "platform/host/database/db_object.h"
#include "platform/host/geometry/ge.h"

class KyDbAttributeDefinition;
class KyDbBlockReference;
class KyDbEntity;
class KyDbTaggedText;

// Finds what a reference and the references within its block show. What a frozen layer of a nested reference hides is
// handed over as a copy that lies on that layer. One walk serves many references: it looks into each
// block once, and follows only those that lead to something.
class MsAttributeWalk {
 public:
  struct Search {
    bool values;               // the attributes of references, where they show
    bool constants;            // definitions that show in their block themselves
    bool definitions;          // the others
    std::ptrdiff_t mostSteps;  // into nested blocks
  };
  static constexpr Search kValues{true, false, false, 100'000}, kValuesAndConstants{true, true, false, 100'000},
      // Definitions are only a convenience: an attribute can do without.
      kDefinitions{false, false, true, 200};
  struct Place {
    std::vector<const KyDbEntity*> references;  // from the outermost to the one that shows the text
    std::vector<KyGeMatrix3d> owners;           // of each of them, to the owner of the outermost
    KyGeMatrix3d transform;                     // from the text to there
    bool isHidden = false;                      // with one of the references, or beyond the clip of one around it
  };
  using Follows = std::function<bool(const KyDbBlockReference&)>;  // asked about nested references
  using Visit = std::function<void(const KyDbTaggedText&, const Place&)>;

  explicit MsAttributeWalk(const Search& search) : m_search(search) {}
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
  void show(const KyDbTaggedText& text, Place& place, const Visit& visit);
  // The offset is that of the place in an array.
  [[nodiscard]] Status walk(const KyDbBlockReference& reference, const KyGeVector3d& offset, Place place,
                            const Follows& follows, const Visit& visit);
  void walkNested(const KyDbBlockReference& nested, const Place& place, const Follows& follows, const Visit& visit);

  Search m_search;
  std::unordered_map<KyDbObjectId, Contents> m_contents;  // by block
  MsViewportFreezes m_freezes;
  std::ptrdiff_t m_stepsLeft = 0;
};
