

/*
 * Adds texts, block references, dimensions and leaders in many variants to a drawing, as one share
 * of what fillWithEveryKind puts there. Block contents go straight into their block by the second
 * argument of Filler::add, and what shows them goes in without it. A block is therefore filled
 * before something refers to it. Where a variant needs more work after it is in the drawing, the
 * id that add returns is used to open it again.
 */
#include "platform/host/annotation/db_attribute.h"
#include "platform/host/annotation/db_dimension.h"
#include "platform/host/annotation/db_leader.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/database/db_filter.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_polyline.h"
#include "platform/host/geometry/ge.h"
#include "tests/support/rich_filler.h"

namespace {

const KyGeVector3d kUp{0, 0, 1};

// The block holds a circle and two attribute definitions, one of a single line and one of several.
// The reference then gets an attribute made from each of them.
void addTaggedBlock(Drawing& drawing, Filler& filler) {
  const KyDbObjectId lamp = drawing.addBlock(L"Lamp");
  filler.add(std::make_unique<KyDbCircle>(KyGePoint3d{0, 0, 0}, kUp, 1), lamp);
  const KyDbObjectId definition = filler.add(
      std::make_unique<KyDbAttributeDefinition>(KyGePoint3d{1, 1, 0}, L"60 W", L"POWER", L"How strong"), lamp);
  // The paragraph only lends its text to the definition and is never added itself. \P in it starts
  // a new line, so it reads "dim" and "warm".
  auto lines = std::make_unique<KyDbAttributeDefinition>(KyGePoint3d{1, 6, 0}, L"", L"NOTE", L"What else");
  KyDbMText paragraph;
  paragraph.setLocation({1, 6, 0});
  paragraph.setContents(L"dim\\Pwarm");
  lines->setMultiLineText(&paragraph);
  const KyDbObjectId note = filler.add(std::move(lines), lamp);
  const KyDbObjectId id = filler.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{5, 5, 0}, lamp));
  // Opened only after it is in the drawing, and kept open for writing while the attributes are
  // appended.
  const auto reference = Drawing::write<KyDbBlockReference>(id);
  for (const auto& [from, value] : {std::pair(definition, L"75 W"), {note, L""}}) {
    auto attribute = std::make_unique<KyDbAttribute>();
    (void)attribute->setAttributeFromBlock(Drawing::read<KyDbAttributeDefinition>(from).get(),
                                           reference->blockTransform());
    // Only a value with a first character replaces the text; otherwise the attribute keeps what
    // setAttributeFromBlock gave it.
    if (*value) attribute->setTextString(value);
    KyDbObjectId added;
    // appendAttribute takes a bare pointer, so ownership is given up only once it has succeeded,
    // and the attribute is then closed. After a failure the unique_ptr still deletes it.
    if (succeeded(reference->appendAttribute(attribute.get(), added))) (void)attribute.release()->close();
  }
}

// Only what lies in the left half of the clip shows.
void clip(KyDbObjectId id) {
  const auto reference = Drawing::write<KyDbBlockReference>(id);
  auto filter = std::make_unique<KyDbSpatialFilter>();
  // The filter stays with the unique_ptr until it is added; from then on the drawing has it, and
  // the opened pointer below takes over the access. On failure the reference just stays without a
  // clip.
  if (failed(KyDbIndexFilterManager::addFilter(reference.get(), filter.get()))) return;
  const KyDbOpened<KyDbSpatialFilter> added(filter.release());
  // The corners are given in the block's coordinates but the ring is built from transformed ones.
  // For a reference at (5, 5) that is neither turned nor scaled, (2, 3) becomes (7, 8).
  const KyGeMatrix3d toWorld = reference->blockTransform();
  KyArray<KyGePoint2d> ring;
  for (const KyGePoint3d& corner : {KyGePoint3d{-1, -1, 0}, {2, -1, 0}, {2, 3, 0}, {-1, 5, 0}}) {
    const KyGePoint3d point = KyGePoint3d(corner).transformBy(toWorld);
    ring.append({point.x, point.y});
  }
  (void)added->setDefinition(ring, kUp, 0, KyDbSpatialFilter::kNoDistance, KyDbSpatialFilter::kNoDistance, true);
}

// A table shows the block that it is given, so the cells are drawn here by hand: three rules at 0,
// 3 and 6 make two rows.
void addTable(Drawing& drawing, Filler& filler) {
  const KyDbObjectId cells = drawing.addBlock(L"*T1");
  for (const double y : {0.0, 3.0, 6.0}) {
    filler.add(std::make_unique<KyDbLine>(KyGePoint3d{0, y, 0}, KyGePoint3d{12, y, 0}), cells);
    // Each rule above the lowest has a row below it, whose text starts 2 under the rule, at 1 and
    // 4.
    if (y > 0) filler.add(std::make_unique<KyDbText>(KyGePoint3d{1, y - 2, 0}, L"Room", KyDbObjectId(), 1.0), cells);
  }
  auto table = std::make_unique<KyDbTable>();
  table->setBlock(cells);
  table->setPosition({1, 1, 0});
  filler.add(std::move(table));
}

}  // namespace

// Runs through the ways to align a text, then through slants, then through paragraphs by
// attachment point.
void addTexts(Drawing& drawing, Filler& filler) {
  for (int horizontal = 0; horizontal < 6; ++horizontal) {
    // The first three horizontal modes combine with all four vertical ones and the other three
    // stand alone, which gives 12 + 3 = 15 texts.
    for (int vertical = 0; vertical < (horizontal < 3 ? 4 : 1); ++vertical) {
      auto text = std::make_unique<KyDbText>(KyGePoint3d{2, 2, 0}, L"Door 7", KyDbObjectId(), 1.5, 0.4);
      // Position and alignment point differ, so that a mode that uses the wrong one of them shows.
      // The text is in no drawing yet, which is why updateAlignment is given the database.
      text->setAlignmentPoint({9, 6, 0});
      text->setHorizontalMode(static_cast<TextHorizontalMode>(horizontal));
      text->setVerticalMode(static_cast<TextVerticalMode>(vertical));
      (void)text->setWidthFactor(0.8);
      (void)text->updateAlignment(&drawing.database);
      filler.add(std::move(text));
    }
  }
  for (const double lean : {0.3, -0.3}) {
    filler.beginCell(lean > 0 ? "letters that lean to the right" : "letters that lean to the left");
    auto text = std::make_unique<KyDbText>(KyGePoint3d{2, 2, 0}, L"Door 7", KyDbObjectId(), 1.5);
    (void)text->setOblique(lean);
    filler.add(std::move(text));
    filler.endCell();
  }
  // All nine share location and rotation and differ only in which of their points lies at (8, 8).
  for (int attachment = 1; attachment <= 9; ++attachment) {
    auto text = std::make_unique<KyDbMText>();
    // The escaped braces are shown as braces, and \P breaks the line.
    text->setContents(L"Door \\{7\\}\\Pnot wide");
    text->setTextHeight(1.25);
    text->setLocation({8, 8, 0});
    text->setRotation(0.3);
    text->setAttachment(static_cast<TextAttachment>(attachment));
    filler.add(std::move(text));
  }
}

// Builds a door with a handle as a block within a block, then places it plain, turned, mirrored,
// squeezed, enlarged, in rows, clipped and invisible.
void addBlocks(Drawing& drawing, Filler& filler) {
  const KyDbObjectId handle = drawing.addBlock(L"Handle", {1, 1, 0});
  filler.add(std::make_unique<KyDbCircle>(KyGePoint3d{1, 1, 0}, kUp, 0.3), handle);
  const KyDbObjectId door = drawing.addBlock(L"Door");
  filler.add(std::make_unique<KyDbLine>(KyGePoint3d{0, 0, 0}, KyGePoint3d{4, 0, 0}), door);
  filler.add(std::make_unique<KyDbArc>(KyGePoint3d{0, 0, 0}, kUp, 4, 0, kPi / 2), door);
  filler.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{3.5, 0.5, 0}, handle), door);
  const KyGeMatrix3d turn = KyGeMatrix3d::translation({6, 6, 0}) * KyGeMatrix3d::rotation(0.6, kUp);
  // Both start as the identity, so one changed element is enough: the first flips x, the second
  // halves y.
  KyGeMatrix3d mirror, narrow;
  mirror(0, 0) = -1;
  narrow(1, 1) = 0.5;
  const KyGeMatrix3d wide = KyGeMatrix3d::scaling(2);
  // The right factor acts first, in the block's own axes. With turn * mirror the door's end (4, 0)
  // becomes (-4, 0), is turned by 0.6 and moved by (6, 6), and lands near (2.70, 3.74).
  for (const KyGeMatrix3d& place : {KyGeMatrix3d(), turn, turn * mirror, turn * narrow, turn * wide}) {
    auto reference = std::make_unique<KyDbBlockReference>(KyGePoint3d{}, door);
    (void)reference->setBlockTransform(place);
    filler.add(std::move(reference));
  }
  // The outline of 0.01 by 0.004 comes out as 9 by 3.6, so a tolerance applied to the block's own
  // coordinates would show here.
  filler.beginCell("a block that is drawn small and placed large");
  const KyDbObjectId desk = drawing.addBlock(L"Desk");
  auto outline = std::make_unique<KyDbPolyline>();
  for (const KyGePoint2d& corner : {KyGePoint2d{0, 0}, {0.01, 0}, {0.01, 0.004}, {0, 0.004}})
    (void)outline->addVertexAt(outline->numVerts(), corner);
  outline->setClosed(true);
  filler.add(std::move(outline), desk);
  auto large = std::make_unique<KyDbBlockReference>(KyGePoint3d{2, 2, 0}, desk);
  (void)large->setScaleFactors({900, 900, 900});
  filler.add(std::move(large));
  filler.endCell();
  // Four doors in one entity, at (0, 0), (6, 0), (0, 5) and (6, 5) from the first.
  auto rows = std::make_unique<KyDbMInsertBlock>();
  rows->setBlock(door);
  rows->setRows(2);
  rows->setColumns(2);
  rows->setRowSpacing(5);
  rows->setColumnSpacing(6);
  filler.add(std::move(rows));
  filler.beginCell("a clipped reference");
  // clip opens the reference by its id, so it has to be in the drawing first.
  clip(filler.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{5, 5, 0}, door)));
  filler.beginCell("an invisible reference");
  auto hidden = std::make_unique<KyDbBlockReference>(KyGePoint3d{5, 5, 0}, door);
  hidden->setVisibility(Visibility::Invisible);
  filler.add(std::move(hidden));
  filler.endCell();
  addTable(drawing, filler);
  addTaggedBlock(drawing, filler);
}

// The kinds share a few points, so their measures can be compared: from a to b it is 10 along x,
// from a to c the square root of 81 + 36, about 10.82.
void addDimensions(Filler& filler) {
  const KyGePoint3d a{1, 1, 0}, b{11, 1, 0}, c{10, 7, 0}, above{5, 5, 0};
  filler.add(std::make_unique<KyDbRotatedDimension>(0.0, a, b, above));
  // <> stands for the measured value, here and in the suffix below.
  filler.add(std::make_unique<KyDbAlignedDimension>(a, c, above, L"about <>"));
  filler.add(std::make_unique<KyDb3PointAngularDimension>(a, b, c, KyGePoint3d{8, 3, 0}));
  filler.add(std::make_unique<KyDb2LineAngularDimension>(a, b, a, c, KyGePoint3d{8, 3, 0}));
  filler.add(std::make_unique<KyDbArcDimension>(a, b, c, KyGePoint3d{9, 4, 0}));
  filler.add(std::make_unique<KyDbRadialDimension>(KyGePoint3d{}, KyGePoint3d{3, 4, 0}, 2.0));
  filler.add(std::make_unique<KyDbRadialDimensionLarge>(a, c, KyGePoint3d{4, 6, 0}, KyGePoint3d{7, 6, 0}));
  filler.add(std::make_unique<KyDbDiametricDimension>(a, c, 2.0));
  filler.add(std::make_unique<KyDbOrdinateDimension>(true, c, KyGePoint3d{10, 12, 0}));
  // Colour and suffix are set on this dimension itself and not on a style.
  auto red = std::make_unique<KyDbRotatedDimension>(0.0, a, b, above);
  red->setDimclrd(KyCmColor::fromIndex(1));
  red->setDimpost(L"<> m");
  filler.add(std::move(red));
}

// All three leaders with lines run through the same points and end at (8, 4).
void addLeaders(Drawing& drawing, Filler& filler) {
  const std::vector<KyGePoint3d> line{{0, 0, 0}, {3, 4, 0}, {8, 4, 0}};
  auto leader = std::make_unique<KyDbLeader>();
  for (const KyGePoint3d& point : line) leader->appendVertex(point);
  filler.add(std::move(leader));
  filler.add(std::make_unique<KyDbFcf>(L"{\\Fgdt;j}%%v0.1%%vA", KyGePoint3d{2, 5, 0}, kUp, KyGeVector3d{1, 0, 0}));
  KyDbMText words;
  words.setContents(L"Oak");
  words.setLocation({8, 5, 0});
  // The words are handed to the leader and never added to the drawing themselves, so they are
  // styled by hand.
  filler.style(words);
  auto lettered = std::make_unique<KyDbMLeader>();
  lettered->appendLeaderLine(line);
  lettered->setText(&words);
  filler.add(std::move(lettered));
  const KyDbObjectId balloon = drawing.addBlock(L"Balloon");
  // Colour 0, linetype and weight by block, and layer zero let the circle take its looks from the
  // leader that shows it.
  auto circle = Drawing::write<KyDbCircle>(
      filler.add(std::make_unique<KyDbCircle>(KyGePoint3d{0, 0, 0}, kUp, 1), balloon));  // a cell gives it these anyway
  (void)circle->setColorIndex(0);
  (void)circle->setLinetype(drawing.database.byBlockLinetypeId());
  (void)circle->setLineWeight(lineweight::kByBlock);
  (void)circle->setLayer(drawing.database.layerZeroId());
  // Closed by hand, as the variable would otherwise keep the circle open while the leader is made
  // from its block.
  circle.close();
  auto pointing = std::make_unique<KyDbMLeader>();
  pointing->appendLeaderLine(line);
  pointing->setBlockContentId(balloon);
  // At its drawn size the circle of radius 1 around (9, 4) just touches the end of the line at (8,
  // 4).
  pointing->setBlockPosition({9, 4, 0});
  filler.beginCell("a leader to a block");
  filler.add(std::move(pointing));
  filler.endCell();
}
