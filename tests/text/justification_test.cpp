/*
 * Checks the tables between the justification numbers of a design, the horizontal and vertical
 * modes of a drawing's single texts, and the attachment points of paragraph texts. The conversions
 * are free functions without state. Several numbers share one mode or attachment, so only chosen
 * values are expected to survive a trip both ways.
 */
#include "text/justification.h"

#include <gtest/gtest.h>

using H = TextHorizontalMode;
using V = TextVerticalMode;
using A = TextAttachment;

TEST(Justification, ModesOfADrawingComeBack) {
  const std::pair<int, MsTextModes> cases[] = {
      {0, {H::Left, V::Top}},     {1, {H::Left, V::Middle}},    {2, {H::Left, V::Baseline}},
      {6, {H::Center, V::Top}},   {7, {H::Center, V::Middle}},  {8, {H::Center, V::Baseline}},
      {12, {H::Right, V::Top}},   {13, {H::Right, V::Middle}},  {14, {H::Right, V::Baseline}},
      {16, {H::Left, V::Bottom}}, {20, {H::Center, V::Bottom}}, {24, {H::Right, V::Bottom}}};
  for (const auto& [justification, modes] : cases) {
    EXPECT_EQ(convertTextJustDgn2Dwg(justification), modes) << justification;
    EXPECT_EQ(convertTextJustDwg2Dgn(modes), justification);
  }
  // These modes have no number of their own and do not come back: Middle gets that of Center and
  // Middle, while Aligned and Fit get those of Left.
  EXPECT_EQ(convertTextJustDwg2Dgn({H::Middle, V::Baseline}), 7);
  EXPECT_EQ(convertTextJustDwg2Dgn({H::Aligned, V::Baseline}), 2);
  EXPECT_EQ(convertTextJustDwg2Dgn({H::Fit, V::Top}), 0);
}

TEST(Justification, MarginsAndUnknownCodesFindAPlace) {
  // The margin codes 3, 5, 10 and 11 become plain Left or Right at the same height. Numbers
  // without a meaning, negative ones included, end at Left and Top.
  const std::pair<int, MsTextModes> cases[] = {
      {3, {H::Left, V::Top}},        {5, {H::Left, V::Baseline}}, {10, {H::Right, V::Middle}},
      {11, {H::Right, V::Baseline}}, {15, {H::Left, V::Top}},     {17, {H::Left, V::Top}},
      {18, {H::Left, V::Bottom}},    {22, {H::Right, V::Bottom}}, {21, {H::Left, V::Top}},
      {255, {H::Left, V::Top}},      {-1, {H::Left, V::Top}},     {-2147483647, {H::Left, V::Top}}};
  for (const auto& [justification, modes] : cases)
    EXPECT_EQ(convertTextJustDgn2Dwg(justification), modes) << justification;
  // Fitted overrules the number: 13 alone would be Right and Middle.
  EXPECT_EQ(convertTextJustDgn2Dwg(13, MsTextFill::Fitted), (MsTextModes{H::Fit, V::Baseline}));
}

TEST(Justification, TextNodesAreAttachedWhereTheyStand) {
  // Attachments know no baseline, so 8 and 20 both become BottomCenter. An unknown number such as
  // 17 ends at BottomLeft here, but at Left and Top for single texts.
  const std::pair<int, A> cases[] = {
      {0, A::TopLeft},      {4, A::MiddleLeft},   {6, A::TopCenter},    {7, A::MiddleCenter}, {8, A::BottomCenter},
      {9, A::TopRight},     {13, A::MiddleRight}, {14, A::BottomRight}, {2, A::BottomLeft},   {20, A::BottomCenter},
      {24, A::BottomRight}, {17, A::BottomLeft},  {-2, A::BottomLeft}};
  for (const auto& [justification, attachment] : cases) {
    EXPECT_EQ(convertTextJustDgn2Attachment(justification), attachment) << justification;
  }
  // The check starts from the attachment, because the way from a number and back could end at
  // another number.
  for (int attachment = 1; attachment <= 9; ++attachment) {
    const auto point = static_cast<A>(attachment);
    EXPECT_EQ(convertTextJustDgn2Attachment(convertAttachmentDwg2Dgn(point)), point);
  }
  EXPECT_EQ(convertTextModesToAttachment({H::Right, V::Middle}), A::MiddleRight);
  EXPECT_EQ(convertTextModesToAttachment({H::Middle, V::Baseline}), A::BottomCenter);
  EXPECT_EQ(convertTextModesToAttachment({H::Aligned, V::Top}), A::TopLeft);
}
