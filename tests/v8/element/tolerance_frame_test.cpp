#include "platform/host/annotation/db_leader.h"
#include "tests/support/v8_design.h"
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
  ASSERT_GE(lineColors.size(), 5u);
  EXPECT_EQ(lineColors, std::vector(lineColors.size(), lineColors.front()));
  EXPECT_NE(textColors.front(), lineColors.front());
}

}  // namespace
