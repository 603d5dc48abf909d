// Where all that a block shows has its looks from, and whether it lets what lies below show. One walk through a block
// and those within answers everything, once.
#pragma once

#include <unordered_map>
#include <unordered_set>

#include "platform/host/database/db_object.h"

class KyDbBlockReference;
class KyDbDatabase;
class KyDbEntity;

// Several answers: the parts of the block mix them.
struct MsLookSources {
  bool own = false;
  bool byBlock = false;  // the reference that shows the block
  bool ofLayer = false;  // the layer of that reference, by layer on layer "0"

  bool isMixed() const { return own + byBlock + ofLayer > 1; }
  bool isHanded() const { return byBlock || ofLayer; }  // down by the reference, at least in part
  MsLookSources& operator|=(const MsLookSources& other);
};

struct MsBlockLooks {
  MsLookSources color, linetype, weight;
  MsLookSources level;                         // own, or that of the reference (ofLayer)
  std::unordered_set<KyDbObjectId> ownLayers;  // with level.own: where that lies; none where it isn't known
  bool hasFill = false;
};

class MsBlockTests {
 public:
  const MsBlockLooks& looksOf(KyDbObjectId block) { return looksOf(block, 0); }
  bool isBlockWithoutFills(KyDbObjectId block) { return !looksOf(block).hasFill; }

 private:
  struct Walk {  // through one block
    const KyDbDatabase& drawing;
    int depth;
    MsBlockLooks looks;
  };
  const MsBlockLooks& looksOf(KyDbObjectId block, int depth);
  void add(const KyDbEntity& entity, Walk& walk);
  void addReference(const KyDbBlockReference& reference, Walk& walk);

  std::unordered_map<KyDbObjectId, MsBlockLooks> m_looks;
};
