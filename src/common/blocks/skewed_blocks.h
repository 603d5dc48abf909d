// No block reference can be skewed, as a cell can that was turned and then scaled unevenly. Two can be together: one
// turns the block within a block of its own, which the other scales along its axes.
#pragma once

#include <functional>
#include <unordered_map>

#include "platform/host/database/db_tables.h"

class KyDbBlockReference;
class MsDatabaseBase;

class MsSkewedBlocks {  // of one conversion
 public:
  using AddBlock = std::function<KyDbOpened<KyDbBlockTableRecord>()>;  // empty, with a name of its own

  // The reference names the block that the transform places. It keeps only its place when the transform is flat.
  [[nodiscard]] Status place(const KyGeMatrix3d& transform, MsDatabaseBase& file, const AddBlock& addBlock,
                             KyDbBlockReference& reference);

 private:
  std::unordered_map<KyString, KyDbObjectId> m_blocks;  // by the block within and how it is turned
};
