// Cells and shared cells of files that other programs wrote.
#include "common/blocks/block_references.h"
#include "core/values/byte_stream.h"
#include "platform/dgn/element/area_fill.h"
#include "platform/dgn/text/text_body.h"
#include "tests/v8/cells/cell_fixture.h"

namespace {

// Builds designs with cells, shared cell definitions and instances, imports them and checks which
// lines show and which blocks they share. A test fills the design completely before it calls
// import(), and then reads the drawing through shownLines(), reference() or blockNames().
// Components of a cell are given where they lie in the model, not relative to the cell's origin,
// while those of a definition are moved by the instance that places them. The flags of instance()
// choose which properties the components take from it, and with that the variant of the block.
class V8Cells : public V8CellFixture {
 protected:
  EditElementHandle line(double x1, double y1, double x2, double y2) const {
    return design.line(metres(x1, y1), metres(x2, y2));
  }
  EditElementHandle instance(const KyString& name, std::uint16_t flags, const KyGePoint3d& origin = {},
                             const rotMatrix& matrix = {}) const {
    EditElementHandle made = design.sharedCell(name, origin, matrix);
    SharedCellHandler::SetSharedCellOverrides(made, {flags});
    return made;
  }

  V8Design design;
};

}  // namespace

TEST_F(V8Cells, ShowTheirComponentsInPlaceWhateverTheGlobalOrigin) {
  // The global origin is subtracted from all that shows: the cell's line from (3,1) comes to
  // (1,0), the inner one from (5,5) to (3,4). The arm adds up its two instances first, (3,2) +
  // (1,0) = (4,2), and so starts at (2,1).
  design.setGlobalOrigin(metres(2, 1));
  design.addDefinition(L"OUTER", {design.sharedCell(L"ARM", metres(1, 0))});  // before the one that it places
  design.addDefinition(L"ARM", {line(0, 0, 1, 0)});
  const EditElementHandle inner = design.cell(L"", metres(5, 5), {line(5, 5, 5, 7)});
  design.add(design.cell(L"CELL", metres(3, 1), {line(3, 1, 4, 1), inner, design.sharedCell(L"OUTER", metres(3, 2))}));
  // An instance without a definition and a cell that holds just an empty cell must leave neither a
  // reference nor a block; the names below lack all three.
  design.add(design.sharedCell(L"MISSING", {}));
  design.add(design.cell(L"EMPTY", {}, {design.cell(L"IN", {}, {})}));
  ASSERT_EQ(import(design), Status::Ok);
  EXPECT_TRUE(isNear(only<KyDbBlockReference>().position(), {1, 0, 0}));
  expectSameLines(shownLines(drawing.database),
                  {{{1, 0, 0}, {2, 0, 0}}, {{3, 4, 0}, {3, 6, 0}}, {{2, 1, 0}, {3, 1, 0}}});
  const std::vector<std::string> names = blockNames(drawing);
  // The cell without a name gets an anonymous block, which sorts to the front because of its
  // asterisk.
  EXPECT_TRUE(names.at(0).starts_with("*U"));
  EXPECT_EQ(std::vector(names.begin() + 1, names.end()), (std::vector<std::string>{"ARM", "CELL", "OUTER"}));
}

TEST_F(V8Cells, ShareABlockHoweverTheyAreTurned) {
  const auto narrowText = [this](const KyGePoint3d& at, const KyGeMatrix3d& turn) {
    const auto words = TextBlock::Create(*DgnTextStyle::GetSettings(design.file()), design.model());
    words->SetUserOrigin(metres(at.x, at.y));
    // Division by the scale leaves axes of length one that carry turn and mirroring; the size goes
    // into the font instead. Without this split the scale could count twice.
    const KyGeVector3d x = KyGeVector3d{1, 0, 0}.transformBy(turn) / turn.scale(),
                       y = KyGeVector3d{0, 1, 0}.transformBy(turn) / turn.scale();
    words->SetOrientation(rotMatrix::FromColumns(x, y, x.crossProduct(y)));  // a mirrored one is seen from behind
    words->runForAdd.SetFontSize({700 * turn.scale(), 1000 * turn.scale()});
    words->AppendText(L"MH");
    EditElementHandle text;
    EXPECT_TRUE(succeeded(TextHandlerBase::CreateElement(text, *words)));
    return text;
  };
  std::vector<ShownLine> shown;
  for (const double angle : {0.3, 0.523605, 1.0, 2.77, 4.0}) {  // one is nearly 30 degrees
    // The last two angles are mirrored as well, and the copies grow by 1 + angle, from 1.3 to 5
    // times. One block has to serve turn, mirroring and size together.
    const KyGeMatrix3d turn = turned(angle) * scaled(1, angle > 2 ? -1 : 1) * KyGeMatrix3d::scaling(1 + angle);
    const KyGePoint3d origin{10 * angle, 3, 0};
    // The corner comes by value because transformBy changes the point it is called on.
    const auto place = [&](KyGePoint3d corner) { return origin + corner.transformBy(turn).toVector(); };
    const ShownLine lines[] = {{place({}), place({0.37, 0.05, 0})}, {place({0.37, 0.05, 0}), place({0.3, 0.21, 0})}};
    shown.insert(shown.end(), std::begin(lines), std::end(lines));
    const auto component = [&](const ShownLine& one) { return line(one.start.x, one.start.y, one.end.x, one.end.y); };
    // The components are already turned and scaled, and the matrix passed at the end tells the
    // import by how much. It has to undo that matrix to find that the five cells are alike.
    design.add(design.cell(L"Manhole", metres(origin.x, origin.y),
                           {component(lines[0]), component(lines[1]), narrowText(place({}), turn)},
                           rotMatrix::FromMatrix(turn)));
  }
  ASSERT_EQ(import(design), Status::Ok);
  expectSameLines(shownLines(drawing.database), shown);
  // A single name proves the sharing; the lines alone would also be right with five separate
  // blocks.
  EXPECT_EQ(blockNames(drawing), std::vector<std::string>{"Manhole"});
}

// A pattern runs as its own angle says, however its cell is turned.
TEST_F(V8Cells, KeepTheirComponentsAsTheyLieUnlessTheyAreFlatSymbols) {
  EditElementHandle shape = design.shape({metres(30, 4), metres(31, 4), metres(31.3, 4.7)});
  PatternParams pattern;
  pattern.modifiers = PatternParams::kSpace1 | PatternParams::kAngle1;
  pattern.space1 = 1000;
  pattern.angle1 = 0.5;
  ASSERT_TRUE(IAreaFillPropertiesEdit::AddPattern(shape, pattern));
  design.add(design.cell(L"BED", metres(30, 4), {shape}, rotMatrix::FromMatrix(turned(0.3))));
  ASSERT_EQ(import(design), Status::Ok);
  // The reference is a mere move although the cell has a turn of 0.3. If the turn went into the
  // reference, the components would have to be turned back in the block, and the pattern's angle
  // of 0.5 with them.
  EXPECT_TRUE(reference(0).blockTransform().isEqualTo(moved(30, 4)));
  // The outline and its pattern.
  EXPECT_EQ(entitiesOf(reference(0).block()).size(), 2u);
}

// The axes of a plane follow its lean, so that its points say nothing of a turn.
TEST_F(V8Cells, StayApartWhenTheyAreTurnedAndLeanByAHair) {
  V8Design inSpace(true);
  std::vector<ShownLine> shown;
  for (const double angle : {0.0, 0.02}) {
    // The second origin lies at 1e5 * 0.02 = 2000, clear of the first triangle, which is 600 wide.
    const KyGePoint3d origin{1e5 * angle, 0, 0};
    // Over the 300 metres of the short side this lean rises by just 0.0024. The turn of 0.02 moves
    // the far corner of the long side by about 12 metres, so taking the two cells for one block
    // would show clearly.
    const KyGeMatrix3d lean = KyGeMatrix3d::rotation(8e-6, KyGeVector3d::kUnitX);
    std::vector<KyGePoint3d> corners{{0, 0, 0}, {600, 0, 0}, {600, 300, 0}};
    // The rightmost matrix acts first: the triangle leans, is turned and then moves to its origin.
    // Another order would lean the turned triangle about a different line.
    for (KyGePoint3d& corner : corners) corner.transformBy(moved(origin.x, 0) * turned(angle) * lean);
    // Must run before the next loop, which turns the corners into UORs; the expected lines are in
    // metres.
    for (std::size_t i = 0; i < 3; ++i) shown.push_back({corners[i], corners[(i + 1) % 3]});
    for (KyGePoint3d& corner : corners) corner = metres(corner.x, corner.y, corner.z);
    inSpace.add(inSpace.cell(L"", metres(origin.x, 0), {inSpace.shape(corners)}));
  }
  ASSERT_EQ(import(inSpace), Status::Ok);
  expectSameLines(shownLines(drawing.database), shown);
}

// Some programs leave the origin of all groups at 0,0, however far out they lie.
TEST_F(V8Cells, StayApartFarFromTheirOrigin) {
  std::vector<ShownLine> shown;
  for (int i = 0; i < 5; ++i) {
    // Neighbours lie 3 metres apart at 683000, about 4 parts in a million. A comparison with a
    // tolerance relative to the coordinates could take these groups for the same one, as all their
    // origins are equal.
    shown.push_back({{683000.0 + 3 * i, 247000, 0}, {683001.0 + 3 * i, 247000, 0}});
    const EditElementHandle inner = design.cell(L"", {}, {line(shown[i].start.x, 247000, shown[i].end.x, 247000)});
    // Nested once more, so that the outer group too has nothing but its content to tell it from
    // the others.
    design.add(design.cell(L"", {}, {inner}));
  }
  ASSERT_EQ(import(design), Status::Ok);
  expectSameLines(shownLines(drawing.database), shown);
}

TEST_F(V8Cells, OfOneNameInTwoModelsStayApart) {
  design.add(design.cell(L"DOOR", {}, {line(0, 0, 1, 0)}));
  // What is added from here on goes into the second model.
  design.addModel(L"Second");
  design.add(design.cell(L"DOOR", {}, {line(0, 0, 0, 2)}));
  ASSERT_EQ(import(design), Status::Ok);
  // Reads the file that the first import left on disk, so it has to come second. The drawing
  // already holds a block DOOR by then, and the new cell must not be shown with its line.
  ASSERT_EQ(importFile(path(L"design.dgn"), drawing, {}, L"Second"), Status::Ok);
  expectSameLines(shownLines(drawing.database), {{{}, {1, 0, 0}}, {{}, {0, 2, 0}}});
}

TEST_F(V8Cells, NotesShowAndSolidsAndSignaturesDoNot) {
  for (const auto mark :
       {NoteCellHeaderHandler::Mark, BrepCellHeaderHandler::Mark, DigitalSignatureCellHeaderHandler::Mark}) {
    // The note's line is 1 long and the others 2, so a solid or signature that showed by mistake
    // could not pass for the note.
    EditElementHandle cell = design.cell(L"C", {}, {line(0, 0, mark == NoteCellHeaderHandler::Mark ? 1 : 2, 0)});
    mark(cell);
    design.add(cell);
  }
  ASSERT_EQ(import(design), Status::Ok);
  expectSameLines(shownLines(drawing.database), {{{}, {1, 0, 0}}});
}

TEST_F(V8Cells, ShrinkToPointsWhereReferencesAreBound) {
  design.addDefinition(L"ARM", {line(0, 0, 1, 0)});
  design.add(design.sharedCell(L"ARM", metres(5, 0)));
  design.add(design.cell(L"DOOR", metres(6, 0), {line(6, 0, 7, 0)}));
  MsDgnImportOptions options;
  // With this option the shared and the plain cell both arrive as points at their origins, x = 5
  // and x = 6, and not as references.
  options.optionWord = 2;
  ASSERT_EQ(import(design, options), Status::Ok);
  std::vector<double> places;
  // The cast to a reference throws on anything but a point, so a block reference left over fails
  // the test here.
  for (const KyDbEntity* entity : entities()) places.push_back(dynamic_cast<const KyDbPoint&>(*entity).position().x);
  std::ranges::sort(places);
  EXPECT_EQ(places, (std::vector<double>{5, 6}));
}

TEST_F(V8Cells, ASkewedInstanceKeepsItsShape) {
  design.addDefinition(L"ARM", {line(0, 0, 1, 0), line(0, 0, 0, 2)});
  // The y axis leans by 45 degrees, which no turn with scales along the axes can express. The
  // arm's end (0,2) becomes 2 * (1,1) = (2,2) and, moved by (5,6), shows at (7,8).
  design.add(design.sharedCell(L"ARM", metres(5, 6), rotMatrix::FromColumns({1, 0, 0}, {1, 1, 0}, {0, 0, 1})));
  ASSERT_EQ(import(design), Status::Ok);
  EXPECT_TRUE(shows({5, 6, 0}, {6, 6, 0}));
  EXPECT_TRUE(shows({5, 6, 0}, {7, 8, 0}));
}

// The variant holds what its key says, whatever else the first instance had set.
TEST_F(V8Cells, ComponentsTakeFromTheInstanceWhatItsFlagsSay) {
  design.addLevel(7, L"Walls");
  EditElementHandle arm = line(0, 0, 1, 0);
  arm.GetElementDataP()->level = 7;
  design.addDefinition(L"ARM", {arm});
  // The inner instance asks for nothing itself, so whatever its component takes over has to come
  // from the instance of BODY.
  design.addDefinition(L"BODY", {instance(L"ARM", 0)});
  const std::uint16_t flags[] = {0, 0x0A, 0x08, 0x2A, 0x01, 0x10, 0x02};
  for (const std::uint16_t flag : flags) design.add(instance(L"ARM", flag));
  design.add(instance(L"BODY", 0x20));
  ASSERT_EQ(import(design), Status::Ok);
  // 0x0A and 0x08 differ in the bit 0x02 alone, which makes no variant; neither does it for 0 and
  // 0x02 in the next line. A block for each value of the flags would fail both checks.
  EXPECT_EQ(reference(1).block(), reference(2).block());
  EXPECT_EQ(reference(0).block(), reference(6).block());
  // Tests one bit at a time, so 0x2A must give colour and linetype by block yet leave weight and
  // layer as the definition has them.
  const auto expectOverrides = [](const KyDbBlockReference& placed, int flag) {
    const KyDbEntity& part = *entitiesOf(placed.block()).at(0);
    EXPECT_EQ(part.color().isByBlock(), (flag & 0x08) != 0) << flag;
    EXPECT_EQ(part.lineWeight() == lineweight::kByBlock, (flag & 0x10) != 0) << flag;
    EXPECT_EQ(part.linetypeName().equalsNoCase(L"ByBlock"), (flag & 0x20) != 0) << flag;
    EXPECT_EQ(part.layerName(), (flag & 0x01) != 0 ? L"0" : L"Walls") << flag;
  };
  for (std::size_t i = 0; i < std::size(flags); ++i) expectOverrides(reference(i), flags[i]);
  // The flag reaches through BODY: the ARM placed inside its variant is a variant for 0x20 too.
  expectOverrides(onlyOf<KyDbBlockReference>(entitiesOf(reference(7).block())), 0x20);
}

TEST_F(V8Cells, AClipCountsOnlyWithAllItsPoints) {
  design.addDefinition(L"ARM", {line(0, 0, 4, 0)});
  // The body below holds ten coordinates, thus five points, with the first repeated at the end.
  // The other two counts claim more than there is, the last by far too many to reserve room for.
  for (const std::uint32_t count : {5u, 6u, 0xFFFFFFFFu}) {
    MsByteStream body(MsByteStream::Write);
    for (const double number : {1., 0., 0., 0., 1., 0., 0., 0., 1., 0., 0., 0., 1e300, 1e300})
      (void)body.writeRaw64(number);
    (void)body.writeUInt32(0);
    (void)body.writeUInt32(count);
    for (const double number : {0., 0., 1e4, 0., 1e4, 1e4, 0., 1e4, 0., 0.}) (void)body.writeRaw64(number);
    EditElementHandle clipped = instance(L"ARM", 0);
    // The low bits hold the length in words of 16 bits plus one: 14 doubles, two integers and 10
    // doubles are 200 bytes, so 200 / 2 + 1 = 101.
    const auto head = static_cast<std::uint16_t>(0x1000 | (body.length() / 2 + 1));
    ASSERT_TRUE(succeeded(clipped.AppendElementLinkage(head, 0x56DC, body.bytes())));
    design.add(clipped);
  }
  ASSERT_EQ(import(design), Status::Ok);
  for (const std::size_t i : {0, 1, 2}) {
    std::vector<KyGePoint3d> polygon;
    bool found = false;
    ASSERT_EQ(getClipPolygonOfBlockReference(&reference(i), {}, found, polygon), Status::Ok);
    // A count that the body cannot fill drops the clip as a whole; the instance still arrives and
    // the call still returns Ok.
    EXPECT_EQ(polygon.size(), i == 0 ? 5u : 0u);
  }
}

TEST_F(V8Cells, DefinitionsEndHoweverTheyNest) {
  // A holds itself and also B, which holds A again, each time under flags of their own. Building
  // variants has to stop at a combination that is already under way.
  design.addDefinition(L"A", {line(0, 0, 1, 0), instance(L"B", 0x10), instance(L"A", 0x08)});
  design.addDefinition(L"B", {line(0, 0, 0, 1), instance(L"A", 0x08)});
  design.add(instance(L"A", 0x08));
  design.add(instance(L"B", 0x20));
  const auto name = [](const wchar_t* stem, int number) { return KyString(stem + std::to_wstring(number)); };
  for (int i = 0; i < 2000; ++i) {
    // The chain is 2000 definitions deep and its last link, chain1999, places a chain2000 that is
    // not defined.
    design.addDefinition(name(L"chain", i), {line(0, 0, 1, 0), instance(name(L"chain", i + 1), 0)});
  }
  design.add(instance(L"chain0", 0x08));
  design.addDefinition(L"twice0", {line(0, 0, 1, 0)});
  // Each definition places the one before it twice, so twice39 stands for 2^39 copies of the line.
  // Work must grow with the definitions and not with the places.
  for (int i = 1; i < 40; ++i) {
    const KyString inner = name(L"twice", i - 1);
    design.addDefinition(name(L"twice", i),
                         {instance(inner, 0), instance(inner, 0, metres(1, 0), rotMatrix::FromAngle(0.1))});
  }
  design.add(instance(L"twice39", 0x10));
  ASSERT_EQ(import(design), Status::Ok);
  // One entity for each instance in the model: A, B, chain0 and twice39. The way out and back
  // below has to end as well.
  EXPECT_EQ(entities().size(), 4u);
  EXPECT_EQ(comeBack().size(), 4u);
}
