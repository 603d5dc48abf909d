/*
 * Splits a skewed transform into a turn and a scale along perpendicular axes, and shows them as
 * two nested references. The inner one carries the turn and stands in a block that place adds; the
 * outer one, which is the caller's, is redirected to that block and gets the scale. Added blocks
 * are kept by block and turn, so cells that differ only in their scale share one.
 */
#include "common/blocks/skewed_blocks.h"

#include "common/blocks/shared_cells.h"
#include "core/design/database_base.h"
#include "core/session/posting.h"
#include "platform/host/entities/db_block_reference.h"

namespace {

struct Steps {
  KyGeMatrix3d turn;   // the first one
  KyGeMatrix3d scale;  // along the axes, then everything else
};

// Turns pairs of columns until all are perpendicular.
Steps splitSkewed(const KyGeMatrix3d& transform) {
  constexpr int kMostSweeps = 30;  // a few suffice
  constexpr double kPerpendicular = 1e-14;
  KyGeMatrix3d scale = transform, turned;
  // Reads scale by reference, so each pair sees the columns as the pairs before it left them.
  const auto column = [&scale](int i) { return KyGeVector3d{scale(0, i), scale(1, i), scale(2, i)}; };
  bool isDone = false;
  for (int sweep = 0; sweep < kMostSweeps && !isDone; ++sweep) {
    isDone = true;
    for (const auto& [a, b] : {std::pair(0, 1), {0, 2}, {1, 2}}) {
      const KyGeVector3d first = column(a), second = column(b);
      const double product = first.dotProduct(second);
      // The bound is relative to the lengths, and equality counts: a column of zeros gives 0 <= 0
      // and passes as perpendicular.
      if (std::abs(product) <= kPerpendicular * first.length() * second.length()) continue;
      isDone = false;
      // The angle at which the two turned columns have a product of 0. Columns (1, 0, 0) and (1,
      // 1, 0) give half of atan2(2, 1), about 0.554, and become perpendicular with lengths of
      // about 0.618 and 1.618.
      const double angle = 0.5 * std::atan2(2.0 * product, second.dotProduct(second) - first.dotProduct(first));
      // Both matrices get the same turn, which keeps scale equal to transform * turned.
      for (KyGeMatrix3d* matrix : {&scale, &turned}) {
        for (int row = 0; row < 3; ++row) {
          const double x = (*matrix)(row, a), y = (*matrix)(row, b);
          (*matrix)(row, a) = std::cos(angle) * x - std::sin(angle) * y;
          (*matrix)(row, b) = std::sin(angle) * x + std::cos(angle) * y;
        }
      }
    }
  }
  // The transpose undoes a pure turn, so scale * turn gives the transform again.
  return {turned.transpose(), scale};
}

KyString describeTurn(KyDbObjectId block, const KyGeMatrix3d& turn) {
  KyString text = std::to_wstring(block.asU64());
  // Nine decimals let turns that differ by rounding alone share a block.
  for (int i = 0; i < 9; ++i) text += KyString().format(L" %.9f", turn(i / 3, i % 3));
  return text;
}

}  // namespace

Status MsSkewedBlocks::place(const KyGeMatrix3d& transform, MsDatabaseBase& file, const AddBlock& addBlock,
                             KyDbBlockReference& reference) {
  const Steps steps = splitSkewed(transform);
  // Tried on a temporary reference first, so that a scale the host refuses adds no block and
  // leaves the caller's reference as it was.
  if (failed(KyDbBlockReference(KyGePoint3d::kOrigin, reference.block()).setBlockTransform(steps.scale)))
    return Status::Ok;
  // A new entry is null and stays so until the block is complete, so after a failure the next call
  // tries again.
  KyDbObjectId& turned = m_blocks[describeTurn(reference.block(), steps.turn)];
  if (turned.isNull()) {
    const KyDbOpened<KyDbBlockTableRecord> added = addBlock();
    if (!added) return added.status();
    auto inner = std::make_unique<KyDbBlockReference>(KyGePoint3d::kOrigin, reference.block());
    if (Status status = inner->setBlockTransform(steps.turn); failed(status)) return status;
    const auto posted = appendCountedEntityWithId(added.get(), std::move(inner));
    if (!posted) return posted.status();
    // The inner reference passes on the looks of the outer one, which differ from cell to cell
    // while the block is shared.
    const Status status = inheritFromOwner(*posted, file.getLayerZeroId(), file.getByBlockLinetypeId(), true);
    if (failed(status)) return status;
    turned = added->objectId();
  }
  reference.setBlock(turned);
  return reference.setBlockTransform(steps.scale);
}
