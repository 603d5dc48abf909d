// What stands within a block or a cell fares as it does in the model.
#include "common/blocks/block_references.h"
#include "core/session/module_state.h"
#include "platform/dgn/element/tags.h"
#include "platform/dgn/file/dgn_file.h"
#include "platform/host/annotation/db_leader.h"
#include "platform/host/database/db_dictionary.h"
#include "platform/host/database/db_filter.h"
#include "platform/host/entities/db_face.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_mline.h"
#include "tests/support/hatch_area.h"
#include "tests/support/images.h"
#include "tests/support/notes.h"
#include "tests/support/table_records.h"
#include "tests/v8/cells/cell_fixture.h"

namespace {

// Checks that clips, attributes, tags, fills, tables and arrays inside blocks and cells come
// through as they would in the model. Some tests fill the inherited drawing and call comeBack();
// the others add elements to the design and import it. contentsOf() goes from a reference to the
// entities of its block, and calling it on its own result reaches deeper levels. tag() and
// region() refer to other elements by id, so several tests rely on ids being given out in
// sequence, a cell's header first and its components right after it.
class V8Nested : public V8CellFixture {
 protected:
  static KyDbExtents extentsOf(const KyDbEntity& entity) {
    KyDbExtents extents;
    EXPECT_EQ(entity.getGeomExtents(extents), Status::Ok);
    return extents;
  }
  static std::vector<const KyDbEntity*> contentsOf(const KyDbEntity* reference) {
    return entitiesOf(dynamic_cast<const KyDbBlockReference&>(*reference).block());
  }
  static std::vector<KyGePoint3d> clipOf(const KyDbEntity* reference, const KyGeMatrix3d& around) {
    std::vector<KyGePoint3d> polygon;
    bool found = false;
    EXPECT_EQ(getClipPolygonOfBlockReference(KyDbBlockReference::cast(reference), around, found, polygon), Status::Ok);
    return polygon;
  }
  static void clip(KyDbObjectId reference) {
    const KyArray<KyGePoint2d> corners({{12, 20}, {15, 20}, {14, 25}});
    ASSERT_EQ(addClipFilterToBlockReference(corners, {}, KyGeVector3d::kUnitZ, reference, kNoClipDistance,
                                            kNoClipDistance, false),
              Status::Ok);
  }
  static std::unique_ptr<KyDbHatch> twoSquares(HatchStyle style) {
    auto hatch = std::make_unique<KyDbHatch>();
    hatch->setHatchStyle(style);
    // The squares lie side by side, not one in the other, so the style cannot leave one out: the
    // area is 4 + 4 = 8 for all three styles.
    for (const double x : {0., 5.}) {
      EXPECT_EQ(hatch->appendLoop(hatchloop::kExternal, {{x, 0}, {x + 2, 0}, {x + 2, 2}, {x, 2}}, {0, 0, 0, 0}),
                Status::Ok);
    }
    return hatch;
  }

  EditElementHandle tag(const std::string& value, DgnElementId target) {  // one metre to the right of its target
    // The first tag of a design makes the set, and later ones find it by name. It has to be in the
    // model before a tag can refer to it.
    if (!TagSetHandler::GetByName(L"DOORS", design.file()).IsValid()) {
      const DgnTagDefinition name[] = {{.name = L"NAME", .prompt = {}, .value = {DgnTagValue::kText, {}}}};
      EditElementHandle set;
      EXPECT_TRUE(succeeded(TagSetHandler::Create(set, name, L"DOORS", design.file())) && succeeded(set.AddToModel()));
    }
    const auto style = DgnTextStyle::GetSettings(design.file());
    style->SetDouble(TextStyleProperty::Width, 2000);
    style->SetDouble(TextStyleProperty::Height, 2000);
    auto data = ITagCreateData::Create(L"NAME", L"DOORS", *style, design.file());
    data->SetAttributeValue({DgnTagValue::kText, value});
    // Must outlive the call below, which gets its address.
    const ElementHandle on(target, design.model());
    EditElementHandle made;
    EXPECT_TRUE(succeeded(
        TagElementHandler::Create(made, *data, design.model(), false, metres(1, 0), {}, target ? &on : nullptr)));
    return made;
  }
  EditElementHandle triangle() const { return design.shape({metres(10, 10), metres(14, 10), metres(14, 14)}); }
  // Takes the root's id and not the element, so a region can name a boundary that is added after
  // it. Its own copy of the outline is the same triangle in each case.
  EditElementHandle region(DgnElementId root) const {
    ElementAgenda boundary{triangle()};
    const dependencyRoot roots[] = {{root}};
    EditElementHandle made;
    EXPECT_TRUE(succeeded(AssocRegionCellHeaderHandler::CreateAssocRegionElement(made, boundary, roots, {}, {})));
    EXPECT_TRUE(IAreaFillPropertiesEdit::AddSolidFill(made, 3));
    return made;
  }

  V8Design design;
};

}  // namespace

TEST_F(V8Nested, ABlockWithABasePointKeepsEveryKindWhereItWas) {
  const KyGeVector3d tilted = KyGeVector3d{0, -1, 1}.normal();
  std::unique_ptr<KyDbEntity> kinds[] = {
      std::make_unique<KyDbLine>(KyGePoint3d{1, 2, 3}, KyGePoint3d{4, 6, 8}),
      std::make_unique<KyDbCircle>(KyGePoint3d{1, 2, 3}, tilted, 2.0),
      std::make_unique<KyDbPoint>(KyGePoint3d{1, 2, 3}),
      std::make_unique<KyDbAttributeDefinition>(KyGePoint3d{1, 2, 3}, L"oak", L"KIND", L""),
      std::make_unique<KyDbFcf>(L"A%%v0.5", KyGePoint3d{4, 5, 0}, KyGeVector3d::kUnitZ, KyGeVector3d::kUnitX),
      twoSquares(HatchStyle::Normal),
      twoSquares(HatchStyle::Outer),
      twoSquares(HatchStyle::Ignore)};
  (void)static_cast<KyDbAttributeDefinition&>(*kinds[3]).setConstant(true);
  for (auto& kind : kinds) {
    // The base point is off the origin so that a kind whose points are not all shifted by it ends
    // up with other extents. The name carries the index, B0 to B7.
    const KyDbObjectId block = drawing.addBlock(L"B" + std::to_wstring(&kind - kinds), {10, 20, 0});
    drawing.add(std::move(kind), block);
    placeBlock(drawing, block, moved(100, 50));
  }
  // Twice, because an error that the first trip hides, such as a shift left in the block, can add
  // up in the second. The third dimension is needed for the heights and the tilted circle.
  const auto all = comeBackTwice(Dimension::In3D);
  // More may come back, such as the line that makes a file a 3D one; the loop compares by position
  // and looks at the first eight.
  ASSERT_GE(all.size(), std::size(kinds));
  for (std::size_t i = 0; i < std::size(kinds); ++i) {
    const KyDbExtents was = extentsOf(*entities()[i]), is = extentsOf(*all[i]);
    EXPECT_TRUE(isNear(is.minPoint(), was.minPoint(), 1e-3) && isNear(is.maxPoint(), was.maxPoint(), 1e-3)) << i;
    if (const auto* hatch = KyDbHatch::cast(contentsOf(all[i]).at(0))) {
      // Extents alone would not notice a hatch that had lost its fill between the outermost
      // points.
      EXPECT_NEAR(hatchArea(*hatch), 8, 0.1) << i;
    }
  }
}

TEST_F(V8Nested, AReferenceWithinABlockWithABasePointKeepsItsClip) {
  const KyDbObjectId map = drawing.addBlock(L"MAP"), sheet = drawing.addBlock(L"SHEET", {10, 20, 0});
  addLine({}, {10, 0, 0}, map);
  clip(placeBlock(drawing, map, moved(11, 21), {}, sheet));
  placeBlock(drawing, sheet, moved(10, 20));
  // The content comes back shifted by the base point, the clip's corner (14,25) as (4,5). The
  // matrix given here adds (10,20) again, so the polygon is compared with the corners as they were
  // drawn.
  const std::vector<KyGePoint3d> polygon = clipOf(contentsOf(comeBack().at(0)).at(0), moved(10, 20));
  // The polygon is closed: three corners and the first one again.
  ASSERT_EQ(polygon.size(), 4u);
  EXPECT_TRUE(std::ranges::any_of(polygon, [](const KyGePoint3d& at) { return at.distanceTo({14, 25, at.z}) < 1e-4; }));
}

TEST_F(V8Nested, AFramedTextAtALeaderKeepsItsFrameInABlockWithABasePoint) {
  const KyDbObjectId block = drawing.addBlock(L"NOTE", {5, 7, 0});
  auto words = std::make_unique<KyDbMText>();
  words->setLocation({20, 10, 0});
  words->setContents(L"note");
  const KyDbObjectId text = drawing.add(std::move(words), block);
  auto leader = std::make_unique<KyDbLeader>();
  leader->appendVertex({0, 0, 0});
  leader->appendVertex({18, 9, 0});
  // A negative gap asks for a frame, here 0.5 away from the text.
  leader->setDimgap(-0.5);
  // The leader joins the drawing before it is tied to the text, which goes by the text's id; both
  // therefore have to be added first.
  ASSERT_EQ(Drawing::write<KyDbLeader>(drawing.add(std::move(leader), block))->attachAnnotation(text), Status::Ok);
  placeBlock(drawing, block, moved(5, 7));
  // The 5 undoes the shift by the base point. On the other side the frame adds 0.5 to the right
  // edge of the text.
  EXPECT_NEAR(extentsOf(*contentsOf(comeBack().at(0)).at(0)).maxPoint().x + 5,
              extentsOf(*kydbPeek<KyDbEntity>(text)).maxPoint().x + 0.5, 1e-3);
}

TEST_F(V8Nested, AttributesKeepTheirTagsWhateverStandsBeforeThemInTheBlock) {
  // With 37 letters the tag is longer than 31; cut there, it would end in "ONE_L" and the search
  // for "ONE_LETTERS" below would fail.
  const KyString longTag = L"A_TAG_OF_MORE_THAN_THIRTY_ONE_LETTERS";
  for (const wchar_t* name : {L"DOOR", L"WINDOW"}) {
    const KyDbObjectId block = drawing.addBlock(name);
    // A constant attribute has no value at the reference. As it stands first, matching values to
    // definitions by their position would be off by one.
    addAttributeDefinition(drawing, block, L"KIND", L"oak", {1, 4, 0}, Attribute::Constant);
    addAttributeDefinition(drawing, block, L"NOTE", L"a\\Pb", {1, 9, 0}, Attribute::MultiLine);
    addAttributeDefinition(drawing, block, longTag, L"", {2, 2, 0});
    placeBlock(drawing, block, {}, {{L"NOTE", L"opens"}, {longTag, L"7"}});
  }
  for (const KyDbEntity* placed : comeBack()) {
    EXPECT_TRUE(attributesOf(placed).starts_with("NOTE=opens ") &&
                attributesOf(placed).find("ONE_LETTERS") != std::string::npos)
        << attributesOf(placed);
  }
}

TEST_F(V8Nested, ATagOnAComponentOfACellStandsBesideIt) {
  design.addDefinition(L"DOOR", {design.line({}, metres(1, 0))});
  const DgnElementId room =
      design.add(design.cell(L"ROOM", metres(30, 40), {design.sharedCell(L"DOOR", metres(32, 41))}));
  // The id after the room's is that of its first component, the instance of DOOR.
  design.add(tag("D1", room + 1));
  ASSERT_EQ(import(design), Status::Ok);
  EXPECT_EQ(attributesOf(contentsOf(entities().at(0)).at(0)), "NAME=D1");
  const auto& attribute =
      *kydbPeek<KyDbAttribute>(KyDbBlockReference::cast(contentsOf(entities()[0])[0])->attributeIds().at(0));
  // Relative to the room: the door stands at (32,41) - (30,40) = (2,1), and the tag one metre to
  // its right.
  EXPECT_TRUE(isNear(attribute.alignmentPoint(), {3, 1, 0}));
}

TEST_F(V8Nested, ARegionStaysInPlaceWhereverItsBoundaryStands) {
  const KyGePoint3d origin = metres(30, 40);
  // The triangle is the cell's first component, so its id is one above that of the cell.
  const DgnElementId inCell = design.add(design.cell(L"ROOM", origin, {triangle()})) + 1;
  design.add(region(inCell));
  for (int i = 0; i < 2; ++i) {
    // The line is there to learn the last id given out. The cell gets the next one and its
    // triangle the one after, which the region has to name before either exists; the assertion
    // below confirms the guess.
    const DgnElementId next = design.add(design.line({}, origin)) + 1;
    ASSERT_EQ(design.add(design.cell(L"BOTH", origin, {triangle(), region(next + 1)})), next);
  }
  // Counted from the line: 1 for the cell, 2 for the region, 3 for the region's own outline and 4
  // for the triangle that is added last.
  const DgnElementId last = design.add(design.line({}, origin)) + 4;
  design.add(design.cell(L"BEFORE", origin, {region(last)}));
  ASSERT_EQ(design.add(triangle()), last);
  ASSERT_EQ(import(design), Status::Ok);
  for (const KyDbEntity* entity : entities()) {
    // The lines served to find the ids and lie elsewhere.
    if (KyDbLine::cast(entity)) continue;
    EXPECT_TRUE(isNear(extentsOf(*entity).minPoint(), {10, 10, 0}) &&
                isNear(extentsOf(*entity).maxPoint(), {14, 14, 0}))
        << entity->objectId().handle();
  }
  // BOTH appears once although two such cells were added, so they share a block even though their
  // regions name different roots.
  EXPECT_EQ(blockNames(drawing), (std::vector<std::string>{"BEFORE", "BOTH", "ROOM"}));
}

TEST_F(V8Nested, ADamagedComponentCostsOnlyItself) {
  // Nine zero bytes are no embedded object, yet the element itself can be made. It fails in the
  // import, not here.
  const auto noObject = [&] {
    const std::vector<KyGePoint3d> outline{{}, metres(1, 0), metres(1, 1), metres(0, 1), {}};
    EditElementHandle made;
    EXPECT_TRUE(
        succeeded(OleCellHeaderHandler::CreateOleElement(made, {}, L"", outline, Bytes(9), false, design.model())));
    return made;
  };
  // The damaged one comes first, so giving up at it would lose the line as well.
  design.addDefinition(L"ARM", {noObject(), design.line({}, metres(1, 0))});
  design.add(design.sharedCell(L"ARM", {}));
  design.add(design.cell(L"LEG", {}, {noObject(), design.line({}, metres(0, 2))}));
  ASSERT_EQ(import(design), Status::Ok);
  expectSameLines(shownLines(drawing.database), {{{}, {1, 0, 0}}, {{}, {0, 2, 0}}});
}

TEST_F(V8Nested, TheUserHearsOfWhatABlockLoses) {
  const KyDbObjectId block = drawing.addBlock(L"TANK");
  drawing.add(std::make_unique<KyDbFace>(), block);
  addLine({}, {1, 0, 0}, block);
  auto hatch = std::make_unique<KyDbHatch>();
  // Three equal points enclose nothing; the loop is accepted here and fails when the hatch is
  // converted.
  ASSERT_EQ(hatch->appendLoop(hatchloop::kExternal, {{1, 1}, {1, 1}, {1, 1}}, {0, 0, 0}), Status::Ok);
  drawing.add(std::move(hatch), block);
  const KyDbObjectId reference = placeBlock(drawing, block, {});
  clip(reference);
  KyDbFilter* filter = nullptr;
  ASSERT_EQ(KyDbIndexFilterManager::getFilter(kydbPeek<KyDbBlockReference>(reference), KyDbSpatialFilter::desc(),
                                              OpenMode::Write, filter),
            Status::Ok);
  KyDbOpened<KyDbSpatialFilter> clipped(KyDbSpatialFilter::cast(filter));
  // Sets the same triangle again with false at the end, which switches the clip off but leaves it
  // on the reference.
  ASSERT_EQ(clipped->setDefinition(KyArray<KyGePoint2d>({{12, 20}, {15, 20}, {14, 25}}), KyGeVector3d::kUnitZ, 0, 1e300,
                                   1e300, false),
            Status::Ok);
  // The filter is open for writing until here, and the export has to read it afterwards.
  clipped.close();
  // The trip runs inside the call so that its notes are caught. The clip that was off must come
  // back as no clip, not as one switched on.
  EXPECT_EQ(notesOf([&] { EXPECT_TRUE(clipOf(comeBack().at(0), {}).empty()); }),
            (std::vector<KyString>{
                L"Entities of a kind that design files lack were left out: 1 (face in block TANK).",
                L"Entities that could not be converted were left out of their blocks: 1 (hatch in block TANK).",
                L"Clips that were switched off were left out: 1."}));
}

TEST_F(V8Nested, AFillLiesBelowItsOutlineInEveryBlock) {
  EditElementHandle filled = triangle();
  ASSERT_TRUE(IAreaFillPropertiesEdit::AddSolidFill(filled, 3));
  // The line stands before the filled shape, to show that the fill goes below its own outline and
  // not to the very bottom.
  design.addDefinition(L"SIGN", {design.line({}, metres(1, 0)), filled});
  design.add(design.sharedCell(L"SIGN", metres(30, 0)));
  design.add(design.cell(L"ROOM", {}, {design.line({}, metres(1, 0)), filled}));
  ASSERT_EQ(import(design), Status::Ok);
  const auto expectBelow = [](const std::vector<const KyDbEntity*>& references) {
    for (const KyDbEntity* reference : references) {
      const auto order = drawOrderOf(dynamic_cast<const KyDbBlockReference&>(*reference).block());
      // Two components make three entities, as the filled triangle becomes a hatch and an outline.
      ASSERT_EQ(order.size(), 3u);
      EXPECT_TRUE(KyDbLine::cast(order[0]) && KyDbHatch::cast(order[1]));
    }
  };
  expectBelow(entities());
  // The order has to survive the way out and back too, not just the import.
  expectBelow(comeBack());
}

TEST_F(V8Nested, EveryPlaceOfAnArrayHasItsLinetypeAndItsAttributes) {
  // With the base point at (1,1) a place of the array shows the block moved by its position less
  // (1,1).
  const KyDbObjectId door = drawing.addBlock(L"DOOR", {1, 1, 0});
  addLine({1, 1, 0}, {2, 1, 0}, door);
  addAttributeDefinition(drawing, door, L"NAME", L"?", {1, 2, 0});
  auto array = std::make_unique<KyDbMInsertBlock>();
  array->setBlock(door);
  array->setPosition({5, 5, 0});
  array->setColumns(3);
  array->setColumnSpacing(10);
  addAttributes(drawing.add(std::move(array)), {{L"NAME", L"D1"}});
  const KyDbEntity* cell = comeBack().at(0);
  // The array comes back as a cell around its places. The attribute belongs to the places and must
  // not be on the cell a second time.
  EXPECT_EQ(attributesOf(cell), "");
  const auto places = contentsOf(cell);
  ASSERT_EQ(places.size(), 3u);
  for (const KyDbEntity* place : places) {
    EXPECT_EQ(attributesOf(place), "NAME=D1");
    EXPECT_TRUE(place->linetypeName().equalsNoCase(L"ByLayer"));
    EXPECT_TRUE(contentsOf(place).at(0)->linetypeName().equalsNoCase(L"ByLayer"));
  }
  // The attribute at (1,2) lies (0,1) from the base point, hence at (5,6) in the first column; the
  // others follow at steps of 10.
  expectSame(shownTexts(*back), {{"D1", {5, 6, 0}}, {"D1", {15, 6, 0}}, {"D1", {25, 6, 0}}});
}

TEST_F(V8Nested, TheFillOfATableLiesOnItsLayer) {
  const KyDbObjectId contents = drawing.addBlock(L"*T1");
  // The hatch is given no layer of its own, so "Tables" can reach it from the table alone.
  drawing.add(twoSquares(HatchStyle::Normal), contents);
  auto table = std::make_unique<KyDbTable>();
  table->setBlock(contents);
  (void)table->setLayer(addRecord<KyDbLayerTableRecord>(drawing, SymbolTable::Layer, L"Tables")->objectId());
  drawing.add(std::move(table));
  EXPECT_EQ(contentsOf(comeBack().at(0)).at(0)->layerName(), L"Tables");
}

TEST_F(V8Nested, AttributesOfAHiddenReferenceStayHidden) {
  const KyDbObjectId inner = drawing.addBlock(L"INNER"), outer = drawing.addBlock(L"OUTER");
  addAttributeDefinition(drawing, inner, L"NAME", L"?", {1, 2, 0});
  for (const bool isHidden : {false, true}) {
    // The two references lie at the same spot and differ in value and visibility, so the value
    // tells which is which.
    const KyDbObjectId placed = placeBlock(drawing, inner, moved(5, 0), {{L"NAME", isHidden ? L"b" : L"a"}}, outer);
    if (isHidden) (void)Drawing::write<KyDbEntity>(placed)->setVisibility(Visibility::Invisible);
  }
  placeBlock(drawing, outer, {});
  // Both attributes are found on the reference of OUTER, the hidden one in brackets.
  EXPECT_EQ(attributesOf(comeBack().at(0)), "NAME=a (NAME=b)");
}

TEST_F(V8Nested, ATagOfAnInstanceWithinADefinitionIsDefinedThere) {
  design.addDefinition(L"INNER", {design.line({}, metres(1, 0))});
  // The id after the definition's is that of the instance of INNER within it.
  const DgnElementId inner = design.addDefinition(L"OUTER", {design.sharedCell(L"INNER", metres(2, 0))}) + 1;
  // The tag hangs on the placed OUTER; the linkage added below says which instance inside the
  // definition it is meant for.
  EditElementHandle onInner = tag("D1", design.add(design.sharedCell(L"OUTER", metres(10, 0))));
  const std::array<std::uint16_t, 4> start{10000, 7, 0, 1};
  // Eight bytes of leading words and eight for the id of the inner instance. Together they are 8
  // words of 16 bits, and one more gives the 9 in the linkage's head.
  Bytes body(16);
  std::memcpy(body.data(), start.data(), 8);
  std::memcpy(body.data() + 8, &inner, 8);
  ASSERT_TRUE(succeeded(onInner.AppendElementLinkage(0x1009, 0x56D0, body)));
  design.add(onInner);
  ASSERT_EQ(import(design), Status::Ok);
  EXPECT_EQ(attributesOf(entities().at(0)), "NAME=D1");
  const auto placed = contentsOf(entities()[0]);
  ASSERT_EQ(placed.size(), 1u);
  // The definition follows the line, which stays the block's first entity.
  const auto* definition = KyDbAttributeDefinition::cast(contentsOf(placed[0]).at(1));
  ASSERT_TRUE(definition);
  // The tag lies at 10 + 1 = 11 and INNER is placed at 10 + 2 = 12, which leaves -1 in the
  // coordinates of INNER's block.
  EXPECT_TRUE(isNear(definition->alignmentPoint(), {-1, 0, 0}));
}

TEST_F(V8Nested, DefinitionsWhoseNamesDifferInCaseHaveVariantsOfTheirOwn) {
  design.addDefinition(L"arm", {design.line({}, metres(1, 0))});
  design.addDefinition(L"ARM", {design.line({}, metres(0, 2))});
  for (const wchar_t* name : {L"arm", L"ARM"}) {
    EditElementHandle instance = design.sharedCell(name, {});
    // Asks for a variant of either definition. A lookup that ignored case would hand the second
    // instance the variant of the first, and its line would show twice.
    SharedCellHandler::SetSharedCellOverrides(instance, {0x08});
    design.add(instance);
  }
  ASSERT_EQ(import(design), Status::Ok);
  expectSameLines(shownLines(drawing.database), {{{}, {1, 0, 0}}, {{}, {0, 2, 0}}});
}

TEST_F(V8Nested, ADefinitionAmongComponentsShowsWhereItStands) {
  design.setGlobalOrigin(metres(2, 1));
  EditElementHandle inner, arm = design.line(metres(5, 5), metres(5, 7));
  SharedCellDefHandler::CreateSharedCellDefElement(inner, L"INNER", false, design.model());
  ASSERT_TRUE(succeeded(MstnCellHeaderHandler::AddChildElement(inner, arm)));
  // Nothing places INNER; its line must show because the definition itself stands among the
  // components. Less the global origin, (5,5) comes to (3,4).
  design.add(design.cell(L"CELL", metres(3, 1), {inner}));
  design.addDefinition(L"OUTER", {inner});
  // Here the instance's move is added: (5,5) + (10,0) - (2,1) = (13,4).
  design.add(design.sharedCell(L"OUTER", metres(10, 0)));
  ASSERT_EQ(import(design), Status::Ok);
  expectSameLines(shownLines(drawing.database), {{{3, 4, 0}, {3, 6, 0}}, {{13, 4, 0}, {13, 6, 0}}});
}

TEST_F(V8Nested, AMultilineOfManyLinesComesApart) {
  auto style = std::make_unique<KyDbMlineStyle>();
  // Offsets from 0 to 16, so that no two of the 17 lines coincide.
  for (int i = 0; i < 17; ++i) ASSERT_EQ(style->addElement(i, KyCmColor::fromIndex(1), {}, false), Status::Ok);
  auto mline = std::make_unique<KyDbMline>();
  // The multiline refers to its style by id, which the style gets by entering the dictionary.
  mline->setStyle(Drawing::write<KyDbDictionary>(drawing.database.mlineStyleDictionaryId())
                      ->setAt(L"Rails", std::move(style))
                      ->objectId());
  for (const double x : {1., 21.}) ASSERT_EQ(mline->appendSeg({x, 1, 0}), Status::Ok);
  drawing.add(std::move(mline));
  // One entity for each element of the style, gathered in a block.
  EXPECT_EQ(contentsOf(comeBack().at(0)).size(), 17u);
  expectSameLines(shownLines(back->database), shownLines(drawing.database));
}

TEST_F(V8Nested, ATableThatHoldsItselfTwiceEnds) {
  const KyDbObjectId contents = drawing.addBlock(L"*T1");
  addLine({}, {9, 0, 0}, contents);
  // The first two tables go into the very block that they show; the null id puts the third into
  // model space, where the export starts.
  for (const KyDbObjectId owner : {contents, contents, KyDbObjectId()}) {
    auto table = std::make_unique<KyDbTable>();
    table->setBlock(contents);
    drawing.add(std::move(table), owner);
  }
  ASSERT_EQ(exportDrawing(), Status::Ok);
  Drawing returned;
  ASSERT_EQ(importFile(target(), returned), Status::Ok);
  // The line shows once, through the table in the model; the tables inside add no further copies.
  expectSameLines(shownLines(returned.database), {{{}, {9, 0, 0}}});
}

TEST_F(V8Nested, AnImageShowsAtEveryPlaceOfAnArray) {
  // The image module has to be there before the drawing gets its image.
  loadImageModule();
  setImageModuleLoaded(true);
  writeBitmap(path(L"plan.bmp"), 200, 100);
  const KyDbObjectId block = drawing.addBlock(L"SCAN");
  // The lower edge within the block is the zero from which the rises are measured.
  const double low = extentsOf(*addImage(drawing, path(L"plan.bmp"), block)).minPoint().y;
  auto array = std::make_unique<KyDbMInsertBlock>();
  array->setBlock(block);
  array->setRows(2);
  array->setRowSpacing(100);
  drawing.add(std::move(array));
  std::vector<long> rises;
  for (const KyDbEntity* entity : comeBack()) {
    // The images are looked for in model space itself, one for each row: rows 100 apart give rises
    // of 0 and 100.
    if (KyDbRasterImage::cast(entity)) rises.push_back(std::lround(extentsOf(*entity).minPoint().y - low));
  }
  EXPECT_EQ(rises, (std::vector<long>{0, 100}));
}
