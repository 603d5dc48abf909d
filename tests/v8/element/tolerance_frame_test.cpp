/*
 * Exports tolerance frames to V8 and checks what they turn into. One test reads the parts of the
 * resulting cell straight from the exported file; the other takes a frame and its leader through
 * the round trip and finds the frame as a block reference. The frame is added first in both, so it
 * is the first result looked at.
 */
#include "data/v8_design.h"
#include "platform/host/annotation/db_leader.h"
#include "platform/host/entities/db_block_reference.h"
#include "tests/support/geometry.h"
#include "tests/support/v8_round_trip.h"
#include "v8/element/element_types.h"

namespace {

class ToleranceFrames : public V8RoundTrip {};

TEST_F(ToleranceFrames, BecomeCellsOfLinesAndTextsEachInTheirColour) {
  auto frame = std::make_unique<KyDbFcf>();
  frame->setText(L"0.05%%vA");
  frame->setDimclrd(KyCmColor::fromIndex(1));
  frame->setDimclrt(KyCmColor::fromIndex(3));
  drawing.add(std::move(frame));
  ASSERT_EQ(exportDrawing(), Status::Ok);

  const V8Design design = V8Design::open(target());
  ASSERT_EQ(design.elements().size(), 1u);
  std::vector<std::uint32_t> textColors, lineColors;
  for (const ElementHandle part : ChildElemIter(design.elements().front())) {
    (part.GetElementType() == dgntype::kText ? textColors : lineColors).push_back(part.GetElementData()->display.color);
  }
  ASSERT_EQ(textColors.size(), 2u);
  // %%v divides the frame into two boxes, hence two texts; four sides and one divider make at
  // least five lines.
  ASSERT_GE(lineColors.size(), 5u);
  EXPECT_EQ(lineColors, std::vector(lineColors.size(), lineColors.front()));
  EXPECT_NE(textColors.front(), lineColors.front());
}

TEST_F(ToleranceFrames, TakeTheHookOfTheirLeaderAlong) {
  auto made = std::make_unique<KyDbFcf>();
  made->setText(L"0.05%%vA");
  made->setLocation({20, 10, 0});
  const KyDbObjectId frame = drawing.add(std::move(made));
  auto pointer = std::make_unique<KyDbLeader>();
  pointer->appendVertex({0, 0, 0});
  pointer->appendVertex({18, 10, 0});
  pointer->setDimasz(3);  // the length of the hook
  const KyDbObjectId leader = drawing.add(std::move(pointer));
  // Attaching works with the frame's id, so the frame must be in the drawing first.
  ASSERT_EQ(Drawing::write<KyDbLeader>(leader)->attachAnnotation(frame), Status::Ok);
  ASSERT_TRUE(kydbPeek<KyDbLeader>(leader)->hasHookLine());

  const auto* cell = KyDbBlockReference::cast(comeBack().at(0));
  ASSERT_TRUE(cell);
  const auto* joint = KyDbLine::cast(entitiesOf(cell->block()).back());
  ASSERT_TRUE(joint);
  const KyGeVector3d shift = cell->position().toVector();
  // The hook runs back from the leader's last vertex by the arrow size, 18 - 3 = 15. Points in the
  // block are relative to its insertion, hence the shift.
  EXPECT_TRUE(isNear(joint->startPoint() + shift, KyGePoint3d(15, 10, 0), 1e-6));
  EXPECT_TRUE(isNear(joint->endPoint() + shift, KyGePoint3d(18, 10, 0), 1e-6));
}

}  // namespace
