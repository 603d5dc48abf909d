/*
 * Adds random annotation to a drawing that is put together by chance: single lines of text,
 * paragraphs, and leaders that end in a block or in text. Each function draws its values from
 * `spot.chance`, builds one entity and gives it away through `spot.put`. What goes in beside that
 * entity, such as the block of a leader, is added to the plan's drawing first. `spot.may` decides
 * by name whether a special feature is used.
 */
#include "platform/host/annotation/db_leader.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/entities/db_block_reference.h"
#include "tests/support/chance/ingredients.h"

namespace {

KyString anyWords(Spot& spot, const std::vector<KyString>& withCodes) {
  // Both picks are made before the choice between them, so the draws made here are the same
  // whether codes are used or not.
  const KyString plain = spot.chance.pick(std::vector<KyString>{L"Hall", L"Room 12", L"h = 2.50", L"A-17/b"});
  const KyString coded = spot.chance.pick(withCodes);
  return spot.may("text codes") ? coded : plain;
}

}  // namespace

void addText(Spot& spot) {
  const KyString words = anyWords(spot, {L"%%c 12", L"45%%d", L"%%uNote%%u 3", L"%%p0.5", L"100%%%"});
  auto text = std::make_unique<KyDbText>(KyGePoint3d{4, 4, 0}, words, KyDbObjectId(), spot.chance.between(0.1, 1.2),
                                         spot.chance.happens(0.4) ? spot.chance.between(0, 6) : 0);
  text->setAlignmentPoint({spot.chance.between(6, 9), spot.chance.between(3, 7), 0});
  text->setHorizontalMode(static_cast<TextHorizontalMode>(spot.chance.below(6)));
  // Drawn even when the mode below leaves it unused, so that the draws after it don't depend on
  // the horizontal mode.
  const int vertical = spot.chance.below(4);
  if (text->horizontalMode() <= TextHorizontalMode::Right)
    text->setVerticalMode(static_cast<TextVerticalMode>(vertical));
  (void)text->setWidthFactor(spot.chance.between(0.6, 1.4));
  // Drawn ahead of the question for the same reason: a text that stays upright uses up this draw
  // as well.
  const double lean = spot.chance.between(-0.5, 0.5);
  if (spot.may("leaning letters", 0.3)) (void)text->setOblique(lean);
  (void)text->updateAlignment(&spot.plan.drawing.database);
  spot.put(std::move(text));
}

void addParagraph(Spot& spot) {
  auto text = std::make_unique<KyDbMText>();
  text->setContents(
      anyWords(spot, {L"Oak\\Pstained", L"{\\C1;red} and {\\H0.7x;small}", L"\\LNote\\l: 3", L"a\\~b\\P\\Pc",
                      L"\\W0.8;narrow", L"{\\Q15;leaning} not", L"one\\Ptwo words\\Pthree"}));
  text->setTextHeight(spot.chance.between(0.1, 0.8));
  text->setLocation({5, 5, 0});
  const double angle = spot.chance.between(0, 6);
  if (spot.chance.happens(0.4)) text->setRotation(angle);
  // The added 1 moves the draw up, so that a draw of 0 gives the enumerator with value 1 and the
  // value 0 is never cast.
  text->setAttachment(static_cast<TextAttachment>(1 + spot.chance.below(9)));
  (void)text->setLineSpacingFactor(spot.chance.pick({1.0, 1.0, 0.8, 1.5}));
  spot.put(std::move(text));
}

void addBlockLeader(Spot& spot) {
  // The block has to exist before the leader, which refers to it by this id.
  const KyDbObjectId balloon = spot.plan.drawing.addBlock(spot.plan.newName(L"Balloon"));
  auto circle = std::make_unique<KyDbCircle>(KyGePoint3d(), KyGeVector3d{0, 0, 1}, spot.scale());
  spot.dress(*circle);
  spot.plan.drawing.add(std::move(circle), balloon);
  auto leader = std::make_unique<KyDbMLeader>();
  leader->appendLeaderLine({{spot.chance.between(0, 2), 0, 0}, {3, 5, 0}, {7, 5, 0}});
  leader->setBlockContentId(balloon);
  leader->setBlockPosition({8, 5, 0});
  spot.put(std::move(leader));
}

void addTextLeader(Spot& spot) {
  KyDbMText words;
  words.setContents(anyWords(spot, {L"Oak\\Pstained", L"%%c 12"}));
  words.setLocation({8, 5, 0});
  words.setTextHeight(spot.chance.between(0.1, 0.6));
  spot.dress(words);
  auto leader = std::make_unique<KyDbMLeader>();
  leader->appendLeaderLine({{spot.chance.between(0, 2), 0, 0}, {3, spot.chance.between(3, 6), 0}, {7.8, 5, 0}});
  leader->setText(&words);
  spot.put(std::move(leader));
}
