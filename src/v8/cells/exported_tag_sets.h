// Export: the tag sets that the attribute definitions of a drawing become. A block has a set of its own, but for the
// tags that came from a set of a design: these go back there, in whatever blocks they stand.
#pragma once

#include "v8/file/tag_set.h"

class KyDbBlockTableRecord;
class KyDbTaggedText;
class MsDatabase;

struct MsTagOfSet {
  const MsDgnStoreHeader* set = nullptr;  // null: none could be made
  std::uint16_t number = 0;               // of the first line; that of each further one is one higher
};

MsTagOfSet findTagOfDefinition(KyDbObjectId definition, const KyDbBlockTableRecord& block, MsDatabase& file);
// The definition in the reference's block whose name is the attribute's tag. An attribute that the block does not
// define gets a set of its own.
MsTagOfSet findTagOfAttribute(const KyDbTaggedText& attribute, KyDbObjectId block, MsDatabase& file);
const MsDgnStoreHeader* addTagSetOfOne(const KyString& tag, const KyString& prompt, const KyString& text,
                                       MsDatabase& file);
