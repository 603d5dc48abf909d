// Base of the tests of V8 cells, which all go through files on disk. A metre has 10000 UORs.
#pragma once

#include "data/v8_design.h"
#include "platform/dgn/element/cells.h"
#include "platform/host/entities/db_block_reference.h"
#include "tests/support/picture.h"
#include "tests/support/shown_texts.h"
#include "tests/support/v8_round_trip.h"

// Gives the cell tests matrices, a conversion from metres to UORs and a fixture that compares
// lines, references and block names. A test either fills the inherited drawing and brings it back
// through a file, or builds a design and imports it. Points of a design go through metres(), while
// what the drawing shows is compared in plain metres.
inline KyGeMatrix3d moved(double x, double y, double z = 0) { return KyGeMatrix3d::translation({x, y, z}); }
inline KyGeMatrix3d turned(double angle) { return KyGeMatrix3d::rotation(angle, KyGeVector3d::kUnitZ); }
inline KyGeMatrix3d scaled(double x, double y) {
  KyGeMatrix3d matrix;
  matrix(0, 0) = x, matrix(1, 1) = y;
  return matrix;
}
inline KyGePoint3d metres(double x, double y, double z = 0) { return {x * 1e4, y * 1e4, z * 1e4}; }

class V8CellFixture : public V8RoundTrip {
 protected:
  static constexpr Dimension kBoth[] = {Dimension::In2D, Dimension::In3D};

  KyDbObjectId addLine(const KyGePoint3d& start, const KyGePoint3d& end, KyDbObjectId block = {}) {
    return drawing.add(std::make_unique<KyDbLine>(start, end), block);
  }
  bool shows(const KyGePoint3d& start, const KyGePoint3d& end) const {
    return ::shows(shownLines(drawing.database), start, end);
  }
  const KyDbBlockReference& reference(std::size_t index) const {
    return dynamic_cast<const KyDbBlockReference&>(*entities().at(index));
  }
  static void expectSameLines(std::vector<ShownLine> now, const std::vector<ShownLine>& before) {
    // Taken from the new list alone: a drawing that itself held this upright line at the origin
    // would fail the count below.
    std::erase_if(now, [](const ShownLine& line) { return ::shows({line}, {}, {0, 0, 1}); });  // made the file a 3D one
    // Surplus lines are caught here, since the loop asks for nothing but the expected ones.
    ASSERT_EQ(now.size(), before.size());
    for (const ShownLine& line : before) {
      ASSERT_TRUE(::shows(now, line.start, line.end)) << line.start.x << " " << line.start.y << " " << line.start.z;
    }
  }
  // -> what lies in model space after the second time.
  std::vector<const KyDbEntity*> comeBackTwice(Dimension dimension = Dimension::In2D) {
    comeBack(dimension);
    // Moved out because the second trip refills back while it still reads this drawing.
    const std::unique_ptr<Drawing> once = std::move(back);
    return comeBack(dimension, *once);
  }
  static std::vector<std::string> blockNames(const Drawing& in) {
    std::vector<std::string> names;
    const auto* table = kydbPeek<KyDbBlockTable>(in.database.symbolTableId(SymbolTable::Block));
    for (auto at = table->newIterator(); !at->done(); at->step()) {
      const auto* block = kydbPeek<KyDbBlockTableRecord>(at->recordId());
      if (!block->isLayout() && block->name() != L"_NONE") /* of dimension styles */
        names.push_back(block->name().toUtf8());
    }
    // Sorted so that expected lists need not know the table's order; "*" comes before letters and
    // capitals before small ones.
    std::ranges::sort(names);
    return names;
  }
};
