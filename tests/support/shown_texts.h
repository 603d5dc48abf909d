// The words that a drawing shows, whatever stands for them, and references with attributes to show them.
#pragma once

#include <gtest/gtest.h>

#include <map>

#include "data/drawing.h"
#include "platform/host/entities/db_block_reference.h"
#include "tests/support/geometry.h"

using Shown = std::vector<std::pair<std::string, KyGePoint3d>>;  // each line, and where it begins

// Appends what one entity shows. A multi-line text is exploded and each piece goes through here
// again with the same placement, so only single lines end up in the list. An entity that is no
// text adds nothing.
inline void addShownText(const KyDbEntity& entity, const KyGeMatrix3d& placement, Shown& shown) {
  const auto* tagged = KyDbTaggedText::cast(&entity);
  // Checked before the explosion, so that the lines of an invisible text are not counted either.
  if (entity.visibility() == Visibility::Invisible || (tagged && tagged->isInvisible())) return;
  if (KyDbMText::cast(&entity) || (tagged && tagged->isMultiLine())) {
    std::vector<std::unique_ptr<KyDbObject>> lines;
    EXPECT_EQ(entity.explode(lines), Status::Ok);
    // The cast is unchecked and relies on an explosion yielding entities only.
    for (const auto& line : lines) addShownText(static_cast<const KyDbEntity&>(*line), placement, shown);
  } else if (const auto* text = KyDbText::cast(&entity); text && !text->textString().isEmpty()) {
    // The position is relative to the block that holds the text; the placement takes it to the
    // outermost space.
    shown.emplace_back(text->textString().toUtf8(), KyGePoint3d(text->position()).transformBy(placement));
  }
}

// Goes through a block and, by recursion, through the blocks that its references show. The id has
// to be that of a block, as the record is used unchecked, and the descent ends only where no block
// contains itself.
inline void addShownBlock(KyDbObjectId block, const KyGeMatrix3d& placement, Shown& shown) {
  for (KyDbObjectId id : kydbPeek<KyDbBlockTableRecord>(block)->entityIds()) {
    const auto* entity = kydbPeek<KyDbEntity>(id);
    const auto* definition = KyDbAttributeDefinition::cast(entity);
    // A definition that is not constant is just a pattern: its text shows through the attributes
    // of each reference. With a default of "1" and an attribute of "7", only "7" is listed.
    if (entity && (!definition || definition->isConstant())) addShownText(*entity, placement, shown);
    const auto* reference = KyDbBlockReference::cast(entity);
    if (!reference) continue;
    // Attributes already lie in the space where the reference stands, so they take the placement
    // alone, without the block transform.
    for (KyDbObjectId value : reference->attributeIds())
      addShownText(*kydbPeek<KyDbAttribute>(value), placement, shown);
    // The inner transform applies first, then the outer one. In a reference moved by 10 within a
    // block moved by 5, a text at x = 1 comes out at x = 16.
    addShownBlock(reference->block(), placement * reference->blockTransform(), shown);
  }
}

// Starts from model space with the identity as placement. The list is sorted because expectSame
// compares by index, and two drawings may hold the same words in a different order.
inline Shown shownTexts(const Drawing& drawing) {
  Shown shown;
  addShownBlock(drawing.database.modelSpaceId(), {}, shown);
  const auto key = [](const auto& word) {
    // Equal words are told apart by x in steps of 1/97 and only then by y. Without the rounding,
    // tiny differences in x would decide the order: 1.9999999 and 2.0000001 both give 194, which
    // leaves it to y.
    return std::tuple(word.first, std::round(word.second.x * 97), word.second.y);
  };
  std::sort(shown.begin(), shown.end(), [&](const auto& a, const auto& b) { return key(a) < key(b); });
  return shown;
}

// Expects both lists in the order of shownTexts. Different sizes end the comparison, since the
// indices would no longer match; positions may differ by the tolerance of 1e-3.
inline void expectSame(const Shown& now, const Shown& before) {
  // Lists of 20 or more entries are printed as an empty one to keep the message short.
  ASSERT_EQ(now.size(), before.size()) << testing::PrintToString(now.size() < 20 ? now : Shown());
  for (std::size_t i = 0; i < now.size(); ++i) {
    EXPECT_EQ(now[i].first, before[i].first);
    EXPECT_TRUE(isNear(now[i].second, before[i].second, 1e-3)) << now[i].first;
  }
}

// "TAG=value" for each attribute, in brackets when it is invisible.
inline std::string attributesOf(const KyDbEntity* entity) {
  const auto* reference = KyDbBlockReference::cast(entity);
  // A reference without attributes gives an empty string instead, which keeps the two cases apart.
  if (!reference) return "no reference";
  std::string all;
  for (KyDbObjectId id : reference->attributeIds()) {
    const auto& attribute = *kydbPeek<KyDbAttribute>(id);
    const std::string one = attribute.tag().toUtf8() + "=" + attribute.textString().toUtf8();
    // A visible A of 1 followed by an invisible B of 2 gives "A=1 (B=2)".
    all += (all.empty() ? "" : " ") + (attribute.isInvisible() ? "(" + one + ")" : one);
  }
  return all;
}

// Exactly one of these applies to a definition made below; Visible sets none of the flags.
enum class Attribute { Visible, Invisible, Constant, MultiLine };

inline KyDbObjectId addAttributeDefinition(Drawing& drawing, KyDbObjectId block, const KyString& tag,
                                           const KyString& text, const KyGePoint3d& position,
                                           Attribute kind = Attribute::Visible) {
  auto definition = std::make_unique<KyDbAttributeDefinition>(position, text, tag, L"Which " + tag);
  definition->setInvisible(kind == Attribute::Invisible);
  definition->setConstant(kind == Attribute::Constant);
  if (kind == Attribute::MultiLine) {
    KyDbMText paragraph;
    paragraph.setLocation(position);
    paragraph.setContents(text);
    definition->setMultiLineText(&paragraph);
  }
  return drawing.add(std::move(definition), block);
}

// Gives the reference an attribute for each definition of its block that the values name.
inline void addAttributes(KyDbObjectId referenceId, const std::map<KyString, KyString>& values) {
  // Stays open for writing through the whole loop, as every attribute is appended to it.
  const auto reference = Drawing::write<KyDbBlockReference>(referenceId);
  for (KyDbObjectId id : kydbPeek<KyDbBlockTableRecord>(reference->block())->entityIds()) {
    const auto* definition = kydbPeek<KyDbAttributeDefinition>(id);
    // Tags in the values that no definition has are passed over without a failure.
    if (!definition || !values.contains(definition->tag())) continue;
    auto attribute = std::make_unique<KyDbAttribute>(KyGePoint3d(), values.at(definition->tag()), definition->tag());
    // The attribute is created at the origin and gets its place from the definition and the
    // transform, so the reference must have its final transform by now.
    ASSERT_EQ(attribute->setAttributeFromBlock(definition, reference->blockTransform()), Status::Ok);
    // Ownership is given up only after the append has succeeded; on a failure the assertion
    // returns and the unique_ptr still deletes the attribute.
    ASSERT_EQ(reference->appendAttribute(attribute.get()), Status::Ok);
    (void)attribute.release()->close();
  }
}

// Sets the transform before the attributes are added, because addAttributes reads it back from the
// reference.
inline KyDbObjectId placeBlock(Drawing& drawing, KyDbObjectId block, const KyGeMatrix3d& transform,
                               const std::map<KyString, KyString>& values = {}, KyDbObjectId owner = {}) {
  auto reference = std::make_unique<KyDbBlockReference>(KyGePoint3d(), block);
  EXPECT_EQ(reference->setBlockTransform(transform), Status::Ok);
  const KyDbObjectId id = drawing.add(std::move(reference), owner);
  addAttributes(id, values);
  return id;
}
