// Blocks, block references and entities without an element of their own, from a drawing to a design file and back.
#include <filesystem>
#include <numbers>

#include "common/blocks/block_references.h"
#include "common/blocks/cell_contents.h"
#include "common/fills/hatch_loop.h"
#include "core/session/module_state.h"
#include "platform/host/annotation/db_dimension.h"
#include "platform/host/database/db_dictionary.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_image.h"
#include "platform/host/entities/db_spline.h"
#include "tests/support/attached_plans.h"
#include "tests/support/geometry.h"
#include "tests/support/hatch_area.h"
#include "tests/support/images.h"
#include "tests/support/notes.h"
#include "tests/support/picture.h"
#include "tests/support/shown_drawing.h"
#include "tests/support/shown_texts.h"
#include "tests/support/table_records.h"
#include "tests/support/v7_cells.h"
#include "tests/support/v7_export.h"
#include "v7/cells/cell.h"
#include "v7/cells/shared_cell.h"
#include "v7/geometry/line.h"

namespace {

KyGeMatrix3d moved(double x, double y, double z = 0) { return KyGeMatrix3d::translation({x, y, z}); }
// In a product the right factor applies first: moved(100, 0) * turned(a) turns about the origin
// and then moves. With the factors swapped, the turn would also carry the block around the origin.
KyGeMatrix3d turned(double angle) { return KyGeMatrix3d::rotation(angle, KyGeVector3d::kUnitZ); }

// Tests build blocks and references in the drawing, then either look at the elements that
// exportDrawing wrote or import the file again and compare what both drawings show. Comparing
// shown lines instead of entities lets arrays, tables and nested references change their form on
// the way as long as the picture stays.
class V7CellExport : public V7Export {
 protected:
  KyDbObjectId addLine(const KyGePoint3d& start, const KyGePoint3d& end, KyDbObjectId block = {}) {
    return drawing.add(std::make_unique<KyDbLine>(start, end), block);
  }
  KyDbObjectId place(KyDbObjectId block, const KyGeMatrix3d& transform, KyDbObjectId owner = {}) {
    // The reference starts at the origin and takes position, turn and scale from the transform.
    // The transform applies to the block's own coordinates, and the base point is not subtracted
    // from them. Without an owner the reference goes into the model.
    auto reference = std::make_unique<KyDbBlockReference>(KyGePoint3d{}, block);
    // EXPECT and not ASSERT, since ASSERT leaves with a plain return and this method has a result.
    EXPECT_EQ(reference->setBlockTransform(transform), Status::Ok);
    return drawing.add(std::move(reference), owner);
  }
  // The drawing must show the same after the way into a design file and back.
  void expectSamePicture(std::size_t lineCount) {
    ASSERT_EQ(exportDrawing(), Status::Ok);
    ASSERT_EQ(importFile(target(), imported), Status::Ok);
    expectSamePicture(lineCount, imported);
  }
  void expectSamePicture(std::size_t lineCount, const Drawing& other, double tolerance = 1e-5) {
    const std::vector<ShownLine> before = shownLines(drawing.database), after = shownLines(other.database);
    // The count of the source guards against a test that draws less than it means to. With both
    // counts equal, it is enough to look for each line of the source in the result, in any order.
    EXPECT_EQ(before.size(), lineCount);
    ASSERT_EQ(after.size(), lineCount);
    for (const ShownLine& line : before) {
      EXPECT_TRUE(shows(after, line.start, line.end, tolerance))
          << line.start.x << " " << line.start.y << " " << line.start.z;
    }
  }

  Drawing imported;
};

}  // namespace

TEST_F(V7CellExport, ReferencesShowTheSameAfterTheWayThereAndBack) {
  const KyDbObjectId inner = drawing.addBlock(L"Inner", {1, 1, 0});
  addLine({1, 1, 0}, {2, 3, 0}, inner);
  const KyDbObjectId outer = drawing.addBlock(L"Outer", {10, 20, 0});
  addLine({10, 20, 0}, {11, 20, 0}, outer);
  KyGeMatrix3d wide;
  // The rest of the matrix stays the identity, so this doubles the width and mirrors it at once.
  wide(0, 0) = -2;
  place(inner, moved(12, 21) * turned(0.5), outer);
  place(outer, moved(100, 50));
  place(outer, turned(1.0) * wide);
  place(outer, moved(-7, 0) * KyGeMatrix3d::scaling(0.25));
  // Three references to Outer, each showing its own line and the one of Inner. The nested
  // reference is part of a definition, so it is not among the three shared cells counted next.
  expectSamePicture(6);
  EXPECT_EQ(elements(v7::type::kSharedCell).size(), 3u);
  EXPECT_TRUE(design->findSharedCellDef(L"INNER"));
}

TEST_F(V7CellExport, APlanOfCellsLooksTheSameHoweverOftenItTravels) {
  constexpr double kMetre = 1e6;
  auto line = [](double x1, double y1, double x2, double y2) {
    return v7words::line({}, {x1 * kMetre, y1 * kMetre, 0}, {x2 * kMetre, y2 * kMetre, 0});
  };
  V7Design plan;
  plan.setHeaderWords(1240, v7words::join({v7words::vax(3 * kMetre), v7words::vax(-kMetre), v7words::vax(0)}));
  plan.add(v7words::sharedCellDef({}, {"CHAIR"}, {line(0, 0, 1, 0), line(0, 0, 0, 2)}));
  KyGeMatrix3d mirrored;
  mirrored(1, 1) = -1;
  for (int i = 0; i < 100; ++i) {
    const KyGeMatrix3d transform =
        turned(0.1 * i) * KyGeMatrix3d::scaling(1 + 0.01 * i) * (i % 2 ? mirrored : moved(0, 0));
    plan.add(v7words::sharedCell({}, {"CHAIR", {5 * i * kMetre, 9 * kMetre, 0}, transform}, i % 3 ? 0 : 0x08));
  }
  for (int i = 0; i < 5; ++i) {
    const double x = 10 * i;
    const v7words::Words door = v7words::cell({}, {"DOOR", {x * kMetre, 0, 0}}, {line(x, 0, x + 1, 0)});
    // Cells of one name need not be alike: walls 0, 2 and 4 are 3 long, walls 1 and 3 are 4 long.
    // One block for everything called WALL would show some of them wrong.
    plan.add(v7words::cell({}, {"WALL", {x * kMetre, kMetre, 0}}, {line(x, 0, x, 3 + i % 2), door}));
  }
  ASSERT_EQ(import(plan), Status::Ok);
  // 100 chairs of two lines make 200, and 5 walls of one line, each with a door of one line, make
  // 10. The plan has been imported once by now, so this is a further trip out and back.
  expectSamePicture(210);
}

TEST_F(V7CellExport, ReferencesStandUprightInSpace) {
  const KyDbObjectId block = drawing.addBlock(L"Wall", {0, 0, 5});
  addLine({0, 0, 5}, {2, 3, 7}, block);
  // The turn by 0.3 happens within the plane of the block; the quarter turn about x then stands
  // that plane upright, and the move comes last.
  place(block, moved(1, 2, 3) * KyGeMatrix3d::rotation(std::numbers::pi / 2, KyGeVector3d::kUnitX) * turned(0.3));
  expectSamePicture(1);
  // No dimension is asked for here: the export has to find out for itself that 2D has no room for
  // this reference.
  EXPECT_TRUE(design->is3D());
}

// Blocks that are too large for the design plane are scaled on their own.
TEST_F(V7CellExport, LargeBlocksFitTheDesignPlane) {
  const KyDbObjectId block = drawing.addBlock(L"Land");
  // These coordinates exceed a 32-bit integer even at one unit each, while the reference shows
  // them at an ordinary 400 to 410. So only the definition needs a scale, which the reference has
  // to take back.
  addLine({4e9, 0, 0}, {4.1e9, 1e8, 0}, block);
  place(block, KyGeMatrix3d::scaling(1e-7));
  expectSamePicture(1);
}

TEST_F(V7CellExport, TextsOfABlockInSmallUnitsKeepTheirSize) {
  const KyDbObjectId block = drawing.addBlock(L"Hall", {100, 0, 0});
  // A height of 2500, and of 40000 in the paragraph, is above the 1288.49 at which the text tests
  // see a text shrink. Shown at a scale of 0.001 they are only 2.5 and 40, so nothing has to
  // become smaller.
  drawing.add(std::make_unique<KyDbText>(KyGePoint3d{100, 20, 0}, L"Hall", KyDbObjectId(), 2500.0), block);
  auto paragraph = std::make_unique<KyDbMText>();
  paragraph->setContents(L"\\H40000;high\\P\\H1000;low"), paragraph->setTextHeight(1.0);
  drawing.add(std::move(paragraph), block);
  place(block, moved(3, 4) * turned(0.3) * KyGeMatrix3d::scaling(0.001));
  ASSERT_EQ(exportDrawing(), Status::Ok);
  ASSERT_EQ(importFile(target(), imported), Status::Ok);
  const ShownDrawing before(drawing.database), after(imported.database);
  // Compared from both sides: nothing may be lost, and nothing may be added.
  EXPECT_TRUE(before.missingFrom(after).empty());
  EXPECT_TRUE(after.missingFrom(before).empty());
}

// Other programs know whole units of resolution only.
TEST_F(V7CellExport, BlocksInUnitSizeKeepTheirInnerPlacesAndTheirSize) {
  const KyDbObjectId pane = drawing.addBlock(L"Pane", {0.5, 0, 0}), window = drawing.addBlock(L"Window");
  addLine({0.5, 0, 0}, {0.6123456, 0.4321098, 0}, pane);
  addLine({0.1234567, 0, 0}, {0.1234567, 1, 0}, window);
  // An offset like 0.7654321 lies between whole units of 0.0001. Rounding it could be off by
  // 0.00005, which the scale of 250 would enlarge to 0.0125, far beyond the tolerance of 0.00001.
  place(pane, moved(0.7654321, 0) * turned(0.3), window);
  place(window, moved(50, 20) * KyGeMatrix3d::scaling(20));
  place(window, moved(-500, 20) * KyGeMatrix3d::scaling(250));
  expectSamePicture(4);
  Drawing foreign;
  ASSERT_EQ(import(V7Design::read(target()).likeOtherPrograms(), foreign), Status::Ok);
  expectSamePicture(4, foreign, 3e-4);  // three units
  for (std::size_t i = 0; const KyDbEntity* placed : entitiesOf(imported.database.modelSpaceId())) {
    const KyGeScale3d& scale = static_cast<const KyDbBlockReference&>(*placed).scaleFactors();
    // The counter is 0 for the first window only, which has the scale 20; the second has 250.
    // Whatever the export does to gain precision in the definition must not remain in these
    // factors.
    EXPECT_NEAR(scale.x, i++ ? 250 : 20, 1e-6);
    EXPECT_NEAR(scale.z, scale.x, 1e-6);
  }
}

TEST_F(V7CellExport, OldBlocksThatShowChooseTheirNamesFirstAndArrowheadsHaveNone) {
  std::vector<KyDbObjectId> blocks;
  // Three of the names end in the same words and so compete for one short cell name. Old tree oak
  // comes first in the drawing but is not placed below, so it must not take that name from the
  // others.
  for (const wchar_t* name : {L"Old tree oak", L"Very big tree oak", L"Tick", L"Tree oak"}) {
    blocks.push_back(drawing.addBlock(name));
    addLine({}, {1, 0, 0}, blocks.back());
  }
  // The dimension style makes Tick an arrowhead, and that has to decide about its name even though
  // it is also placed like any other block.
  addRecord<KyDbDimStyleTableRecord>(drawing, SymbolTable::DimStyle, L"Office")->setDimblk1(blocks[2]);
  for (const std::size_t placed : {1, 2, 3}) place(blocks[placed], moved(50, 20));
  ASSERT_EQ(exportDrawing(), Status::Ok);
  const auto cells = elements(v7::type::kSharedCell);
  ASSERT_EQ(cells.size(), 3u);
  const auto nameOf = [&](std::size_t i) { return static_cast<const MsV7SharedCell&>(*cells[i]).getDefinitionName(); };
  // Cells come in the order of placing, so 0 is Very big tree oak. Its last five characters, in
  // capitals and with an underscore for the space, are E_OAK.
  EXPECT_EQ(nameOf(0), L"E_OAK");
  EXPECT_TRUE(MsV7Database::isAnonymousCellName(nameOf(1))) << nameOf(1).toUtf8();
}

TEST_F(V7CellExport, ABlockInSeveralColorsKeepsTheNumberInItsName) {
  for (const wchar_t* name : {L"DOOR$90", L"SURVEY$0$11"}) {
    const KyDbObjectId block = drawing.addBlock(name);
    (void)Drawing::write<KyDbEntity>(addLine({}, {1, 0, 0}, block))->setColorIndex(0);
    // This line keeps the color of its layer, while the one before it, with index 0, takes the
    // color of the reference. A shared cell passes its color to its components as a whole, so
    // references in two colors need two definitions.
    addLine({}, {0, 1, 0}, block);
    for (const std::uint16_t color : {1, 2}) (void)Drawing::write<KyDbEntity>(place(block, {}))->setColorIndex(color);
  }
  ASSERT_EQ(exportDrawing(), Status::Ok);
  std::vector<std::string> names;
  for (const MsV7Element* cell : elements(v7::type::kSharedCell))
    names.push_back(static_cast<const MsV7SharedCell&>(*cell).getDefinitionName().toUtf8());
  // The second definition gets a number behind the whole name. The $90 and $0$11 were there
  // before; they belong to the name and must not be taken for such a number.
  EXPECT_EQ(names, (std::vector<std::string>{"DOOR$90", "DOOR$90$1", "SURVEY$0$11", "SURVEY$0$11$1"}));
}

// Who places the tree by hand the next time takes the same scale.
TEST_F(V7CellExport, CellsInPaperSizeKeepTheirSizeAndScale) {
  using namespace v7words;
  const std::vector<Words> tree{ellipse({}, {3, -2, 0}, 17.4, 17.4), line({}, {-20, -2, 0}, {26, -2, 0}),
                                text({}, {30, 5, 0}, 25, "oak"), shape({}, {{0, 0, 0}, {7, 0, 0}, {3, 5, 0}}),
                                complex(12, {}, {line({}, {0, 0, 0}, {10, 0, 0}), arc({}, {10, 9, 0}, 9, 270, 75.5)})};
  V7Design source(false, {"m", "mm", 1000, 10});
  source.add(sharedCellDef({}, {"TREE"}, tree));
  source.add(sharedCell({}, {"TREE", {7000000, 9000000, 0}, KyGeMatrix3d::scaling(500)}));
  ASSERT_EQ(import(source), Status::Ok);
  ASSERT_EQ(exportDrawing(), Status::Ok);
  const auto& definition = only<MsV7SharedCellDef>(v7::type::kSharedCellDef);
  // The definition must not be scaled on its own here: child 1, the line of the tree, still ends
  // at 26 units, and the reference still has the scale 500.
  EXPECT_EQ(definition.getEnlargement(), 1.0);
  EXPECT_NEAR(static_cast<const MsV7Line2D&>(*definition.getChild(1)).end().x, 26, 1e-3);
  EXPECT_NEAR(only<MsV7SharedCell>(v7::type::kSharedCell).getTransform()(0, 0), 500, 1e-6);
}

TEST_F(V7CellExport, ComponentsTakeWhatEveryOneOfThemTakesFromTheReference) {
  const KyDbObjectId block = drawing.addBlock(L"Door");
  const KyDbObjectId line = addLine({}, {1, 0, 0}, block);
  // Color index 0 takes the color of the reference. As long as the only component does so, the
  // flags are 0x3B; once the line has the color 3 of its own, 0x31 remains, or the reference would
  // recolor the line.
  ASSERT_EQ(Drawing::write<KyDbLine>(line)->setColorIndex(0), Status::Ok);
  place(block, {});
  ASSERT_EQ(exportDrawing(), Status::Ok);
  EXPECT_EQ(only<MsV7SharedCell>(v7::type::kSharedCell).getFlags(), 0x3B);
  ASSERT_EQ(Drawing::write<KyDbLine>(line)->setColorIndex(3), Status::Ok);
  ASSERT_EQ(exportDrawing(), Status::Ok);
  EXPECT_EQ(only<MsV7SharedCell>(v7::type::kSharedCell).getFlags(), 0x31);

  const KyDbObjectId sign = drawing.addBlock(L"Sign");
  auto text = std::make_unique<KyDbMText>();
  // The paragraph as a whole takes the color of the reference, but a code inside it makes the word
  // red. One such exception is enough to keep the color bit off.
  text->setContents(L"\\C1;red");
  ASSERT_EQ(text->setColorIndex(0), Status::Ok);
  drawing.add(std::move(text), sign);
  const KyDbObjectId placedSign = place(sign, {});
  ASSERT_EQ(exportDrawing(), Status::Ok);
  const auto signs = elements(v7::type::kSharedCell);
  ASSERT_EQ(signs.size(), 2u);
  EXPECT_EQ(static_cast<const MsV7SharedCell&>(*signs[1]).getFlags() & celloverride::kColor, 0);
  // The count below expects two shared cells, the door placed first and the one with a linetype,
  // so the sign has to go.
  ASSERT_EQ(Drawing::write<KyDbBlockReference>(placedSign)->erase(), Status::Ok);

  // A line by layer shows the layer's linetype, whatever that of the reference.
  const KyDbObjectId reference = place(block, {});
  ASSERT_EQ(Drawing::write<KyDbBlockReference>(reference)->setLinetype(addLinetype(drawing, L"WALL", {1, -1})),
            Status::Ok);
  ASSERT_EQ(exportDrawing(), Status::Ok);
  const auto cells = elements(v7::type::kSharedCell);
  ASSERT_EQ(cells.size(), 2u);
  std::uint32_t style = 0;
  EXPECT_FALSE(static_cast<const MsV7SharedCell&>(*cells[1]).getModifierStyle(style)) << style;
}

TEST_F(V7CellExport, AMaskInABlockStaysOne) {
  loadImageModule();
  // Masks depend on the image module, so it is loaded and made available before the first one is
  // created.
  setImageModuleAvailable(true);
  const KyDbObjectId block = drawing.addBlock(L"Sink", {2, 1, 0});
  for (bool hasFrame : {false, true}) {
    auto mask = std::make_unique<KyDbWipeout>();
    ASSERT_EQ(mask->setOrientation({3, 2, 0}, {6, 0, 0}, {0, 6, 0}), Status::Ok);
    ASSERT_EQ(mask->setFrame(hasFrame), Status::Ok);
    drawing.add(std::move(mask), block);
  }
  place(block, moved(100, 50));
  ASSERT_EQ(exportDrawing(), Status::Ok);
  ASSERT_EQ(importFile(target(), imported), Status::Ok);

  const auto model = Drawing::read<KyDbBlockTableRecord>(imported.database.modelSpaceId());
  std::vector<bool> frames;
  ASSERT_EQ(forEachEntity(*model,
                          [&](const KyDbEntity& entity) {
                            const KyDbBlockReference* reference = KyDbBlockReference::cast(&entity);
                            if (!reference) return Status::Ok;
                            // The opened block lives until this whole call is over, so its parts
                            // stay valid while they are visited. A mask that came back as
                            // something else would be missing from frames, and the order there is
                            // the order of adding.
                            return forEachEntity(*Drawing::read<KyDbBlockTableRecord>(reference->block()),
                                                 [&](const KyDbEntity& part) {
                                                   if (const auto* mask = KyDbWipeout::cast(&part))
                                                     frames.push_back(mask->frame());
                                                   return Status::Ok;
                                                 });
                          }),
            Status::Ok);
  EXPECT_EQ(frames, (std::vector{false, true}));
}

TEST_F(V7CellExport, TheFrameOfAMaskHasTheColorOfEachReference) {
  loadImageModule();
  setImageModuleAvailable(true);
  const KyDbObjectId block = drawing.addBlock(L"Tag");
  auto line = std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0});
  ASSERT_EQ(line->setColorIndex(2), Status::Ok);
  drawing.add(std::move(line), block);
  auto mask = std::make_unique<KyDbWipeout>();
  // The mask takes the color of its reference, while the line keeps 2. The references in colors 1
  // and 3 therefore need different contents, and the check below reads the color from the mask
  // inside each block, not from the reference.
  ASSERT_EQ(mask->setColorIndex(0), Status::Ok);
  drawing.add(std::move(mask), block);
  const std::vector<int> colors{1, 3};
  for (const int color : colors) {
    auto tag = std::make_unique<KyDbBlockReference>(KyGePoint3d{10.0 * color, 0, 0}, block);
    ASSERT_EQ(tag->setColorIndex(static_cast<std::uint16_t>(color)), Status::Ok);
    drawing.add(std::move(tag));
  }
  ASSERT_EQ(exportDrawing(), Status::Ok);
  ASSERT_EQ(importFile(target(), imported), Status::Ok);
  std::vector<int> frames;
  for (const KyDbEntity* tag : entitiesOf(imported.database.modelSpaceId())) {
    for (const KyDbEntity* part : entitiesOf(dynamic_cast<const KyDbBlockReference&>(*tag).block()))
      if (KyDbWipeout::cast(part)) frames.push_back(part->colorIndex());
  }
  EXPECT_EQ(frames, colors);
}

TEST_F(V7CellExport, ClipsComeBackWhereTheyWere) {
  const KyArray<KyGePoint2d> corners({{52, 20}, {55, 21}, {54, 25}});
  const struct {
    double size, scale;
    bool isInverted;
  } cases[] = {{1, 1, false}, {1, 1, true}, {1, 100, false}, {1e5, 1e-5, false}};  // the last exceeds the design plane
  for (const auto& [size, scale, isInverted] : cases) {
    SCOPED_TRACE(testing::Message() << size << " x " << scale << (isInverted ? ", inverted" : ""));
    Drawing source, returned;
    const KyDbObjectId block = source.addBlock(L"Map", {3 * size, 0, 0});
    source.add(std::make_unique<KyDbLine>(KyGePoint3d{3 * size, 0, 0}, KyGePoint3d{13 * size, 0, 0}), block);
    auto reference = std::make_unique<KyDbBlockReference>(KyGePoint3d{50, 20, 0}, block);
    reference->setRotation(0.5), reference->setScaleFactors({scale, scale, scale});
    // The clip is attached by the id of the reference, so the reference has to be in the drawing
    // first. With both distances switched off, only the outline clips.
    ASSERT_EQ(addClipFilterToBlockReference(corners, {}, KyGeVector3d::kUnitZ, source.add(std::move(reference)),
                                            kNoClipDistance, kNoClipDistance, isInverted),
              Status::Ok);
    ASSERT_EQ(takeOverTheRoad(source, returned), Status::Ok);
    const auto placed = entitiesOf(returned.database.modelSpaceId());
    ASSERT_EQ(placed.size(), 1u);
    std::vector<KyGePoint3d> polygon;
    bool found = false;
    ASSERT_EQ(getClipPolygonOfBlockReference(KyDbBlockReference::cast(placed[0]), {}, found, polygon), Status::Ok);
    ASSERT_TRUE(found);
    for (const KyGePoint2d& corner : corners) {
      // The height is taken from the point found, so only x and y are compared.
      EXPECT_TRUE(std::ranges::any_of(polygon, [&](const KyGePoint3d& point) {
        return point.distanceTo({corner.x, corner.y, point.z}) < 1e-4;
      })) << corner.x;
    }
    EXPECT_EQ(polygon.size() > 4, isInverted);  // a frame with the triangle as a hole
  }
}

// Version 7 has no room for all of its corners.
TEST_F(V7CellExport, ARoundClipStaysRound) {
  const auto onCircle = [](double radius, double degrees) {
    const double angle = degrees * std::numbers::pi / 180;
    return KyGePoint3d{50 + radius * std::cos(angle), 20 + radius * std::sin(angle), 0};
  };
  KyArray<KyGePoint2d> corners;
  for (int degrees = 0; degrees < 360; degrees += 10) corners.append({onCircle(5, degrees).x, onCircle(5, degrees).y});
  for (const bool isInverted : {false, true}) {
    Drawing source, returned;
    const KyDbObjectId block = source.addBlock(L"Plan");
    source.add(std::make_unique<KyDbLine>(KyGePoint3d{-9, 0, 0}, KyGePoint3d{9, 0, 0}), block);
    const KyDbObjectId detail = source.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{50, 20, 0}, block));
    ASSERT_EQ(addClipFilterToBlockReference(corners, {}, KyGeVector3d::kUnitZ, detail, kNoClipDistance, kNoClipDistance,
                                            isInverted),
              Status::Ok);
    // ASSERT within the lambda leaves only the lambda, and the notes are still compared. The
    // single note counts the clips concerned and names the block.
    EXPECT_EQ(notesOf([&] { ASSERT_EQ(takeOverTheRoad(source, returned), Status::Ok); }),
              std::vector<KyString>{L"Clips with too many points for version 7 lost some of them: 1 (Plan)."});
    const auto& placed = onlyOf<KyDbBlockReference>(entitiesOf(returned.database.modelSpaceId()));
    for (int degrees = 0; degrees < 360; degrees += 10) {
      // The edges between 36 corners come no nearer to the center than 5 x cos 5 = 4.98. Probing
      // at 4.6 and 5.2 leaves room for the corners that get lost, but a clip reduced to a square,
      // with edges at 5 x cos 45 = 3.54, would fail.
      EXPECT_EQ(clipShows(placed, onCircle(4.6, degrees)), !isInverted) << degrees;
      EXPECT_EQ(clipShows(placed, onCircle(5.2, degrees)), isInverted) << degrees;
    }
  }
}

// Design files attach images to the model only, so one in a block shows once for each reference.
TEST_F(V7CellExport, ImagesWithinBlocksStandWhereTheReferencePutsThem) {
  loadImageModule();
  setImageModuleAvailable(true);
  std::string bitmap(54, 0);
  // A bitmap of nothing but its headers, 14 + 40 bytes: the length of the second header stands at
  // 14, the width 100 at 18 and the height 50 at 22. loadImage has to succeed without any pixels.
  bitmap[0] = 'B', bitmap[1] = 'M', bitmap[14] = 40, bitmap[18] = 100, bitmap[22] = 50;
  writeFile(L"plan.bmp", bitmap);
  auto image = std::make_unique<KyDbRasterImage>();
  {
    // The inner block ends the access to the dictionary and the definition before the image is put
    // into a block and exported.
    KyDbObjectId dictionary;
    ASSERT_EQ(KyDbRasterImageDef::createImageDictionary(&drawing.database, dictionary), Status::Ok);
    auto definition = std::make_unique<KyDbRasterImageDef>();
    ASSERT_EQ(definition->setSourceFileName(path(L"plan.bmp")), Status::Ok);
    ASSERT_EQ(definition->loadImage(), Status::Ok);
    const KyDbOpened<KyDbDictionary> images(dictionary, OpenMode::Write);
    const KyDbOpened<KyDbRasterImageDef> added = images->setAt(L"plan", std::move(definition));
    ASSERT_EQ(image->setDefinition(added->objectId()), Status::Ok);
  }
  ASSERT_EQ(image->setOrientation({5, 5, 0}, {20, 0, 0}, {0, 10, 0}), Status::Ok);
  const KyDbObjectId inner = drawing.addBlock(L"Plan", {5, 0, 0}), outer = drawing.addBlock(L"Sheet");
  drawing.add(std::move(image), inner);
  place(inner, moved(1, 0), outer);
  // The corner (5, 5) of the image becomes (6, 5) in Sheet, turns to (-5, 6) and ends at (95, 6).
  // Its width of 20 then runs up along y and its height of 10 to the left, so it covers x from 85
  // to 95 and y from 6 to 26. The clip lies within that.
  const KyDbObjectId id = place(outer, moved(100, 0) * turned(std::numbers::pi / 2));
  const KyArray<KyGePoint2d> clip({{88, 8}, {94, 8}, {94, 20}, {88, 20}});
  ASSERT_EQ(addClipFilterToBlockReference(clip, {}, KyGeVector3d::kUnitZ, id, kNoClipDistance, kNoClipDistance, false),
            Status::Ok);
  ASSERT_EQ(exportDrawing(), Status::Ok);
  EXPECT_EQ(elements(v7::type::kRasterReference).size(), 1u);
  ASSERT_EQ(importFile(target(), imported), Status::Ok);
  const KyDbRasterImage* shown = nullptr;
  for (const KyDbEntity* entity : entitiesOf(imported.database.modelSpaceId())) {
    shown = shown ? shown : KyDbRasterImage::cast(entity);
  }
  ASSERT_TRUE(shown);
  KyGePoint3d origin;
  KyGeVector3d u, v;
  shown->getOrientation(origin, u, v);
  EXPECT_TRUE(isNear(origin, {95, 6, 0}, 1e-4));
  EXPECT_TRUE(isNear(u, {0, 20, 0}, 1e-4));
  KyArray<KyGePoint3d> outline;
  ASSERT_EQ(shown->outline(outline), Status::Ok);
  // The clip of the reference has to become the outline of the image itself, with its corners at
  // the same places in the model.
  for (const KyGePoint2d& corner : clip) {
    const bool isThere = std::any_of(outline.begin(), outline.end(), [&](const KyGePoint3d& point) {
      return point.distanceTo({corner.x, corner.y, 0}) < 1e-2;
    });
    EXPECT_TRUE(isThere) << corner.x << " " << corner.y;
  }

  Drawing returned;
  auto array = std::make_unique<KyDbMInsertBlock>();
  array->setBlock(inner);
  ASSERT_EQ(array->setBlockTransform(moved(200, 0)), Status::Ok);
  array->setColumns(3);
  array->setColumnSpacing(30);
  drawing.add(std::move(array));
  ASSERT_EQ(takeOverTheRoad(drawing, returned), Status::Ok);
  std::vector<double> places;
  for (const KyDbEntity* entity : entitiesOf(returned.database.modelSpaceId())) {
    if (!KyDbRasterImage::cast(entity)) continue;
    KyDbRasterImage::cast(entity)->getOrientation(origin, u, v);
    places.push_back(std::round(origin.x));
  }
  std::ranges::sort(places);
  // 95 is the image seen through Sheet. The array adds one for each column, the first at 200 + 5
  // and the others 30 further on each time. Sorting keeps the test free of the order in which
  // images are written.
  EXPECT_EQ(places, (std::vector<double>{95, 205, 235, 265}));
}

TEST_F(V7CellExport, ArraysPlaceTheirBlockInRowsAndColumns) {
  const KyDbObjectId block = drawing.addBlock(L"Chair", {1, 0, 0});
  addLine({1, 0, 0}, {2, 0, 0}, block);
  auto array = std::make_unique<KyDbMInsertBlock>();
  array->setBlock(block);
  // The right factor brings the base point (1, 0) to the origin, so the turn is about that point,
  // which ends at (10, 10). Three rows of two columns then make the six lines expected.
  ASSERT_EQ(array->setBlockTransform(moved(10, 10) * turned(0.7) * moved(-1, 0)), Status::Ok);
  array->setRows(3);
  array->setColumns(2);
  array->setRowSpacing(4);
  array->setColumnSpacing(5);
  drawing.add(std::move(array));
  expectSamePicture(6);
}

TEST_F(V7CellExport, DimensionsComeApart) {
  drawing.add(std::make_unique<KyDbRotatedDimension>(0.0, KyGePoint3d{}, KyGePoint3d{10, 0, 0}, KyGePoint3d{5, 4, 0}));
  ASSERT_EQ(exportDrawing(), Status::Ok);
  ASSERT_EQ(importFile(target(), imported), Status::Ok);
  const std::vector<ShownLine> before = shownLines(drawing.database), after = shownLines(imported.database);
  // Without lines the loop below would have nothing to check. It looks in one direction only: what
  // the dimension showed has to be there, and further lines do not fail the test.
  EXPECT_GT(before.size(), 2u);
  for (const ShownLine& line : before) EXPECT_TRUE(shows(after, line.start, line.end)) << line.start.x;
}

// The host fills by how many loops lie around a place, wherever they stand in the list and whatever their types say.
TEST_F(V7CellExport, SolidHatchesComeBackAsTheyWere) {
  constexpr int kOuter = hatchloop::kExternal, kPlain = hatchloop::kDefault;
  struct Square {
    int type;
    double low, high;
  };
  // Each group is a shape, false, followed by its holes, true. In the third case the island is
  // listed first and still has to become the hole. In the fourth the innermost square is filled
  // again and forms a group of its own. Outer leaves the innermost square out, and Ignore fills
  // the outermost alone.
  const struct {
    std::vector<Square> loops;
    HatchStyle style;
    std::vector<std::vector<bool>> groups;  // which shapes are holes
  } cases[] = {
      {{{kOuter, 0, 20}, {kPlain, 1, 5}, {kPlain, 7, 9}}, HatchStyle::Normal, {{false, true, true}}},
      {{{kOuter, 0, 20}, {kOuter, 30, 50}, {kPlain, 31, 36}, {kPlain, 1, 8}},
       HatchStyle::Normal,
       {{false, true}, {false, true}}},
      {{{kPlain, 1, 8}, {kOuter, 0, 20}}, HatchStyle::Normal, {{false, true}}},
      {{{kPlain, 0, 20}, {kPlain, 1, 8}, {kPlain, 2, 5}}, HatchStyle::Normal, {{false, true}, {false}}},
      {{{kOuter, 3, 20}, {kPlain, 5, 11}, {kPlain, 7, 9}}, HatchStyle::Outer, {{false, true}}},
      {{{kOuter, 3, 20}, {kOuter, 5, 11}, {kPlain, 12, 14}}, HatchStyle::Ignore, {{false}}},
  };
  for (const auto& one : cases) {
    auto hatch = std::make_unique<KyDbHatch>();
    ASSERT_EQ(hatch->setColorIndex(3), Status::Ok);
    ASSERT_EQ(hatch->setHatchStyle(one.style), Status::Ok);
    for (const auto& [type, low, high] : one.loops) {
      ASSERT_EQ(hatch->appendLoop(type, {{low, low}, {high, low}, {high, high}, {low, high}}, {}), Status::Ok);
    }
    // Measured now, because the next line gives the hatch away to the drawing.
    const double area = hatchArea(*hatch);
    const KyDbObjectId id = drawing.add(std::move(hatch));
    for (const bool is3d : {false, true}) {
      const auto& same = onlyOf<KyDbHatch>(goAndComeBack(Version::V7, is3d, drawing));
      EXPECT_NEAR(hatchArea(same), area, 0.01 * area);
      EXPECT_EQ(same.color().colorIndex(), 3);
      // The area alone cannot tell how the shapes are grouped, so the file that the trip left at
      // target() is read once more as a design.
      ASSERT_EQ(readDesign(target()), Status::Ok);
      const MsV7Cell& cell = only<MsV7Cell>(v7::type::kCell);
      std::vector<std::vector<bool>> groups(cell.getChildCount());
      for (std::size_t i = 0; i < groups.size(); ++i) {
        const MsV7Element& group = *cell.getChild(i);
        for (std::size_t k = 0; k < group.getChildCount(); ++k) {
          groups[i].push_back(MsV7GrElement::cast(group.getChild(k))->isHole());
        }
      }
      EXPECT_EQ(groups, one.groups);
    }
    // onlyOf and only expect a single hatch and a single cell, so each case clears its own away.
    ASSERT_EQ(Drawing::write<KyDbHatch>(id)->erase(), Status::Ok);
  }
}

TEST_F(V7CellExport, PatternsBecomeTheirLines) {
  auto hatch = std::make_unique<KyDbHatch>();
  ASSERT_EQ(hatch->setPatternSpace(1.0), Status::Ok);
  ASSERT_EQ(hatch->setPattern(HatchPatternType::UserDefined, L"_USER"), Status::Ok);
  ASSERT_EQ(hatch->appendLoop(hatchloop::kExternal | hatchloop::kPolyline, {{0, 0}, {4, 0}, {4, 4}, {0, 4}}, {}),
            Status::Ok);
  std::vector<KyGePoint2d> starts, ends;
  ASSERT_EQ(hatch->getHatchLinesData(starts, ends), Status::Ok);
  ASSERT_GT(starts.size(), 2u);
  drawing.add(std::move(hatch));
  ASSERT_EQ(exportDrawing(), Status::Ok);
  ASSERT_EQ(importFile(target(), imported), Status::Ok);
  const std::vector<ShownLine> lines = shownLines(imported.database);
  // The lines that the host itself computes are the measure. As the counts have to be equal too,
  // the edges of the square must not come along as further lines.
  ASSERT_EQ(lines.size(), starts.size());
  for (std::size_t i = 0; i < starts.size(); ++i) {
    EXPECT_TRUE(shows(lines, {starts[i].x, starts[i].y, 0}, {ends[i].x, ends[i].y, 0})) << i;
  }
}

// A lake with a shore of many edges, picked in any order. One that is longer than an element becomes several, and so
// does one of many islands.
TEST_F(V7CellExport, SolidHatchesCanHaveLongOutlines) {
  const auto addLake = [&](int edges, int islands) {
    MsHatchLoop shore;
    std::vector<KyGePoint2d> points;
    // One point more than there are edges, so that the last edge can end where the first began
    // without wrapping the index.
    for (int i = 0; i <= edges; ++i) {
      const double angle = 2 * std::numbers::pi * i / edges;
      points.emplace_back(60 * std::cos(angle), 60 * std::sin(angle));
    }
    // Every second edge runs backwards: edge 0 goes from point 0 to 1, edge 1 from point 2 to 1.
    // The export has to join edges whose ends do not follow one another.
    for (int i = 0; i < edges; ++i) shore.appendSegment(points[i + i % 2], points[i + (i + 1) % 2]);
    auto hatch = std::make_unique<KyDbHatch>();
    EXPECT_EQ(hatch->appendLoop(hatchloop::kExternal, shore.curves(), shore.edgeTypes()), Status::Ok);
    for (int i = 0; i < islands; ++i) {
      // Islands stand in rows of 40, one unit apart. Even the last of 1200, at (39, 29), is about
      // 49 from the center and so within the shore, whose radius is 60.
      const double x = i % 40, y = i / 40;
      EXPECT_EQ(hatch->appendLoop(hatchloop::kDefault, {{x, y}, {x + 0.5, y}, {x + 0.5, y + 0.5}}, {}), Status::Ok);
    }
    return drawing.add(std::move(hatch));
  };
  for (const auto& [edges, islands] : {std::pair(4000, 100), {12000, 0}, {100, 1200}}) {
    const KyDbObjectId lake = addLake(edges, islands);
    constexpr double kSpace = 0.13;
    const double area = hatchArea(*Drawing::read<KyDbHatch>(lake), kSpace);
    Drawing returned;
    std::vector<KyString> notes = notesOf([&] { EXPECT_EQ(takeOverTheRoad(drawing, returned), Status::Ok); });
    // The message is evaluated only on a failure, when there is a first note. On success the list
    // is empty, and notes[0] must not be touched.
    EXPECT_TRUE(notes.empty()) << notes[0].toUtf8();
    double back = 0.0;
    for (const KyDbEntity* part : entitiesOf(returned.database.modelSpaceId())) {
      ASSERT_TRUE(KyDbHatch::cast(part)) << part->isA()->name();
      // A lake may come back as several hatches, so their areas are added up. The cast relies on
      // the ASSERT just before it.
      back += hatchArea(static_cast<const KyDbHatch&>(*part), kSpace);
    }
    EXPECT_NEAR(back, area, 0.002 * area) << edges << " " << islands;
    ASSERT_EQ(Drawing::write<KyDbHatch>(lake)->erase(), Status::Ok);
  }
}

// A dash that begins where the area ends is no dot.
TEST_F(V7CellExport, PatternsEndWithNoDots) {
  std::filesystem::create_directory(folder() + "/support");
  // Both pattern files get the same contents, so the test does not depend on which of them the
  // host reads.
  for (const wchar_t* name : {L"support/default.pat", L"support/defaultiso.pat"}) {
    writeFile(name, "*WALL\n0, 0,0, 0,0.5, 0.5,-0.5\n");
  }
  hostServices().setRootFolders(path(L""), path(L""));
  auto hatch = std::make_unique<KyDbHatch>();
  ASSERT_EQ(hatch->setPattern(HatchPatternType::PreDefined, L"WALL"), Status::Ok);
  ASSERT_EQ(hatch->appendLoop(hatchloop::kExternal, {{0, 0}, {4, 0}, {4, 4}, {0, 4}}, {}), Status::Ok);
  drawing.add(std::move(hatch));
  ASSERT_EQ(exportDrawing(), Status::Ok);
  const auto& cell = only<MsV7Cell>(v7::type::kCell);
  // A row of width 4 has four dashes, beginning at 0, 1, 2 and 3. The seven rows strictly inside
  // the square make 28; those on its lower and upper edge may add to them.
  ASSERT_GE(cell.getChildCount(), 28u);
  for (std::size_t i = 0; i < cell.getChildCount(); ++i) {
    // A dash of 0.5 is 5000 units of the file. The pattern would begin another dash at x = 4,
    // right on the edge, and that one would have the width 0.
    EXPECT_NEAR(cell.getChild(i)->getRangeHigh().x - cell.getChild(i)->getRangeLow().x, 5000, 1);
  }
}

TEST_F(V7CellExport, PatternsOfDotsKeepThem) {
  std::filesystem::create_directory(folder() + "/support");
  for (const wchar_t* name : {L"support/default.pat", L"support/defaultiso.pat"})
    writeFile(name, "*SAND\n0, 0.25,0.25, 0,0.5, 0,-0.5\n");
  hostServices().setRootFolders(path(L""), path(L""));
  auto hatch = std::make_unique<KyDbHatch>();
  ASSERT_EQ(hatch->setPattern(HatchPatternType::PreDefined, L"SAND"), Status::Ok);
  ASSERT_EQ(hatch->appendLoop(hatchloop::kExternal, {{0, 0}, {4, 0}, {4, 4}, {0, 4}}, {}), Status::Ok);
  drawing.add(std::move(hatch));
  ASSERT_EQ(exportDrawing(), Status::Ok);
  // Dots stand at 0.25, 0.75 and so on up to 3.75, eight in each of eight rows.
  EXPECT_EQ(only<MsV7Cell>(v7::type::kCell).getChildCount(), 64u);
}

// As the host shows them.
TEST_F(V7CellExport, PatternsOfTooManyLinesLeaveTheirOutlines) {
  auto hatch = std::make_unique<KyDbHatch>();
  // At a spacing of a millionth, a square of 4 would need four million lines.
  ASSERT_EQ(hatch->setPatternSpace(1e-6), Status::Ok);
  ASSERT_EQ(hatch->setPattern(HatchPatternType::UserDefined, L"USER"), Status::Ok);
  for (const double low : {0.0, 1.0}) {
    const double high = 4 - low;
    const std::vector<KyGePoint2d> loop{{low, low}, {high, low}, {high, high}, {low, high}};
    ASSERT_EQ(hatch->appendLoop(hatchloop::kDefault, loop, {}), Status::Ok);
  }
  drawing.add(std::move(hatch));
  Drawing returned;
  ASSERT_EQ(takeOverTheRoad(drawing, returned), Status::Ok);
  const std::vector<ShownLine> lines = shownLines(returned.database);
  // Two squares of four sides each, and no line of the pattern.
  EXPECT_EQ(lines.size(), 8u);
  EXPECT_TRUE(shows(lines, {0, 0, 0}, {4, 0, 0}) && shows(lines, {1, 1, 0}, {3, 1, 0}));
}

TEST_F(V7CellExport, PointsShowTheFigureOfTheDrawing) {
  ASSERT_EQ(drawing.database.setPdmode(34), Status::Ok);  // a cross in a circle
  ASSERT_EQ(drawing.database.setPdsize(2), Status::Ok);
  const KyDbObjectId drawn = drawing.add(std::make_unique<KyDbPoint>(KyGePoint3d{7, 8, 0}));
  ASSERT_EQ(Drawing::write<KyDbPoint>(drawn)->setLineWeight(70), Status::Ok);
  ASSERT_EQ(exportDrawing(), Status::Ok);
  const auto& point = only<MsV7SharedCell>(v7::type::kSharedCell);
  const MsV7SharedCellDef* figure = design->findSharedCellDef(point.getDefinitionName());
  ASSERT_TRUE(figure);
  // The two lines of the cross and the circle.
  EXPECT_EQ(figure->getChildCount(), 3u);
  ASSERT_EQ(importFile(target(), imported), Status::Ok);
  // A size of 2 lets the cross reach 2 to each side of the point at 7, so its level line runs from
  // 5 to 9.
  EXPECT_TRUE(shows(shownLines(imported.database), {5, 8, 0}, {9, 8, 0}));
  const auto& returnedPoint = onlyOf<KyDbBlockReference>(entitiesOf(imported.database.modelSpaceId()));
  // Where it is put into another drawing, it keeps its figure.
  EXPECT_TRUE(kydbPeek<KyDbBlockTableRecord>(returnedPoint.block())->isAnonymous());
  EXPECT_EQ(returnedPoint.lineWeight(), 70);
  // The parts leave their line weight to the reference, so the 70 set on the point still shows.
  for (const KyDbEntity* part : entitiesOf(returnedPoint.block())) EXPECT_EQ(part->lineWeight(), lineweight::kByBlock);

  Drawing wide, returned;  // per cent count of its height
  ASSERT_EQ(wide.database.setPdmode(34), Status::Ok);
  // A negative size is a percentage: 10 per cent of the height 20, which the extents below state,
  // is 2. The figure therefore has the same lines as the one above.
  ASSERT_EQ(wide.database.setPdsize(-10), Status::Ok);
  wide.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{100, 20, 0}));
  wide.add(std::make_unique<KyDbPoint>(KyGePoint3d{7, 8, 0}));
  ASSERT_EQ(wide.database.setExtmin({0, 0, 0}), Status::Ok);
  ASSERT_EQ(wide.database.setExtmax({100, 20, 0}), Status::Ok);
  ASSERT_EQ(takeOverTheRoad(wide, returned), Status::Ok);
  EXPECT_TRUE(shows(shownLines(returned.database), {5, 8, 0}, {9, 8, 0}));
}

TEST_F(V7CellExport, PointsWithoutAFigureComeBackAsPoints) {
  const KyDbObjectId socket = drawing.addBlock(L"SOCKET", {1, 1, 0});
  drawing.add(std::make_unique<KyDbPoint>(KyGePoint3d{2, 1, 0}), socket);
  place(socket, moved(10, 0) * turned(0.5));
  drawing.add(std::make_unique<KyDbPoint>(KyGePoint3d{7, 8, 0}));
  const KyDbObjectId own = drawing.addBlock(L"POINT");  // keeps its name
  addLine({0, 0, 0}, {1, 0, 0}, own);
  place(own, moved(30, 0));
  for (const std::int16_t mode : {0, 1}) {  // a dot, or nothing at all
    SCOPED_TRACE(mode);
    ASSERT_EQ(drawing.database.setPdmode(mode), Status::Ok);
    ASSERT_EQ(exportDrawing(), Status::Ok);
    Drawing back;
    ASSERT_EQ(importFile(target(), back), Status::Ok);
    const auto all = entitiesOf(back.database.modelSpaceId());
    // The order is that of adding: the socket, the loose point, and the reference to the block
    // called POINT.
    ASSERT_EQ(all.size(), 3u);
    const KyDbObjectId named = dynamic_cast<const KyDbBlockReference&>(*all[2]).block();
    // A block that the drawing itself calls POINT must not be taken for the figure of a point,
    // even when points have no figure.
    EXPECT_EQ(kydbPeek<KyDbBlockTableRecord>(named)->name(), L"POINT");
    const auto* inBlock = KyDbPoint::cast(entitiesOf(dynamic_cast<const KyDbBlockReference&>(*all[0]).block()).at(0));
    ASSERT_TRUE(inBlock);
    EXPECT_TRUE(isNear(inBlock->position(), {1, 0, 0}));  // from the base point
    const auto* point = KyDbPoint::cast(all[1]);
    ASSERT_TRUE(point);
    EXPECT_TRUE(isNear(point->position(), {7, 8, 0}));
  }
}

TEST_F(V7CellExport, TablesShowWhatIsInTheirBlock) {
  const KyDbObjectId contents = drawing.addBlock(L"*T1");
  addLine({0, 0, 0}, {4, 0, 0}, contents);
  addLine({0, 0, 0}, {0, 2, 0}, contents);
  auto table = std::make_unique<KyDbTable>();
  table->setBlock(contents);
  ASSERT_EQ(table->setBlockTransform(moved(10, 5) * turned(0.4)), Status::Ok);
  drawing.add(std::move(table));
  expectSamePicture(2);
  // The table arrives as a plain cell, whose origin has to go with the table to (10, 5) instead of
  // staying at zero.
  EXPECT_TRUE(only<MsV7Cell>(v7::type::kCell).getOrigin().x > 0);
}

TEST_F(V7CellExport, TheTextOfALeaderHasItsFrameAndTheLayerOfTheLeader) {
  auto leader = std::make_unique<KyDbMLeader>();
  leader->appendLeaderLine({{0, 0, 0}, {5, 3, 0}});
  KyDbMText words;
  ASSERT_EQ(words.setContents(L"Oak"), Status::Ok);
  ASSERT_EQ(words.setShowsBorders(true), Status::Ok);
  ASSERT_EQ(leader->setText(&words), Status::Ok);
  (void)addRecord<KyDbLayerTableRecord>(drawing, SymbolTable::Layer, L"Doors");
  ASSERT_EQ(leader->setLayer(addRecord<KyDbLayerTableRecord>(drawing, SymbolTable::Layer, L"Notes")->objectId()),
            Status::Ok);
  drawing.add(std::move(leader));
  ASSERT_EQ(exportDrawing(), Status::Ok);

  const auto& cell = only<MsV7Cell>(v7::type::kCell);
  EXPECT_EQ(cell.getChildCount(), 3u);  // the line, the text and its frame
  // The text was made without a layer and its frame is no entity of the drawing, so both have to
  // get their level from the leader.
  for (std::size_t i = 0; i < cell.getChildCount(); ++i) EXPECT_EQ(cell.getChild(i)->getLevel(), cell.getLevel()) << i;
}

// What names no layer is on layer "0"; a copy outside of the drawing must not lose it and land on level 1.
TEST_F(V7CellExport, FillsOfTablesAndAttributesStayOnTheirLayer) {
  const KyDbObjectId contents = drawing.addBlock(L"*T1"), door = drawing.addBlock(L"DOOR");
  auto fill = std::make_unique<KyDbHatch>();
  (void)fill->setPattern(HatchPatternType::PreDefined, L"SOLID");
  (void)fill->appendLoop(hatchloop::kExternal, {{0, 0}, {4, 0}, {4, 2}}, {});
  drawing.add(std::move(fill), contents);
  auto table = std::make_unique<KyDbTable>();
  table->setBlock(contents);
  drawing.add(std::move(table));
  addLine({0, 0, 0}, {1, 0, 0}, door);
  const auto reference = Drawing::write<KyDbBlockReference>(place(door, moved(20, 0)));
  // appendAttribute hands the pointer over to the drawing, so the attribute is closed afterwards
  // and not deleted. The reference is closed as well before the export reads the drawing.
  auto* number = new KyDbAttribute(KyGePoint3d{21, 0, 0}, L"D1", L"NUMBER");
  ASSERT_EQ(reference->appendAttribute(number), Status::Ok);
  (void)number->close();  // the drawing's
  reference->close();
  ASSERT_EQ(exportDrawing(), Status::Ok);
  ASSERT_EQ(importFile(target(), imported), Status::Ok);
  // A fill or an attribute that landed on level 1 would bring a layer of this name into the
  // imported drawing.
  EXPECT_FALSE(Drawing::read<KyDbLayerTable>(imported.database.symbolTableId(SymbolTable::Layer))->has(L"1"));
}

// The block at the end of a leader has attributes, which become tags of the cell.
TEST_F(V7CellExport, LeadersShowTheirBlockAndItsAttributes) {
  const KyDbObjectId block = drawing.addBlock(L"Bubble");
  addLine({0, 0, 0}, {1, 0, 0}, block);
  // The leader keeps its values by the id of the definition, so the id is stored here for
  // setAttributeValue.
  const KyDbObjectId number =
      drawing.add(std::make_unique<KyDbAttributeDefinition>(KyGePoint3d{0, 1, 0}, L"?", L"NUMBER", L""), block);
  auto leader = std::make_unique<KyDbMLeader>();
  leader->appendLeaderLine({{0, 0, 0}, {5, 5, 0}});
  leader->setBlockContentId(block);
  leader->setBlockPosition({5, 5, 0});
  ASSERT_EQ(leader->setAttributeValue(number, L"17"), Status::Ok);
  const KyDbObjectId id = drawing.add(std::move(leader));
  ASSERT_EQ(exportDrawing(), Status::Ok);
  ASSERT_EQ(importFile(target(), imported), Status::Ok);
  const std::vector<ShownLine> lines = shownLines(imported.database);
  EXPECT_TRUE(shows(lines, {0, 0, 0}, {5, 5, 0}));
  EXPECT_TRUE(shows(lines, {5, 5, 0}, {6, 5, 0}));
  const auto placed = entitiesOf(imported.database.modelSpaceId());
  ASSERT_EQ(placed.size(), 1u);
  const std::vector<KyDbObjectId> attributes = KyDbBlockReference::cast(placed[0])->attributeIds();
  ASSERT_EQ(attributes.size(), 1u);
  const auto* shown = kydbPeek<KyDbAttribute>(attributes[0]);
  EXPECT_EQ(shown->textString(), L"17");
  // The definition stands at (0, 1) in the block and the leader puts the block at (5, 5), which
  // makes (5, 6).
  EXPECT_TRUE(isNear(shown->position(), {5, 6, 0}, 1e-5));

  Drawing withTexts;  // instead of attributes
  MsDgnImportOptions options;
  // With this option the tags of a cell become texts within the block, so the reference itself has
  // no attributes.
  options.cellOption = 1;
  ASSERT_EQ(importFile(target(), withTexts, options), Status::Ok);
  const auto* reference = KyDbBlockReference::cast(entitiesOf(withTexts.database.modelSpaceId()).at(0));
  EXPECT_TRUE(reference->attributeIds().empty());
  const auto parts = entitiesOf(reference->block());
  EXPECT_TRUE(std::any_of(parts.begin(), parts.end(), [](const KyDbEntity* part) {
    // The class itself is compared, so an entity of a class derived from KyDbText does not count
    // as a plain text.
    return part->isA() == KyDbText::desc() && static_cast<const KyDbText*>(part)->textString() == L"17";
  }));

  const KyDbObjectId plan = drawing.addBlock(L"Plan");
  // The same once more from within a block. The original is erased next, so that Plan is all there
  // is in the model, and the value has to arrive at the reference nested inside it.
  drawing.add(looseCopy(*Drawing::read<KyDbEntity>(id)), plan);
  ASSERT_EQ(Drawing::write<KyDbEntity>(id)->erase(), Status::Ok);
  place(plan, {});
  const auto& outer = onlyOf<KyDbBlockReference>(goAndComeBack(Version::V7, false, drawing));
  const auto& inner = onlyOf<KyDbBlockReference>(entitiesOf(outer.block()));
  ASSERT_EQ(inner.attributeIds().size(), 1u);
  EXPECT_EQ(kydbPeek<KyDbAttribute>(inner.attributeIds()[0])->textString(), L"17");
}

// The place of a definition is rounded in its block, and again where an enlarged reference shows it.
TEST_F(V7CellExport, AttributesOfEnlargedBlocksWithinOthersComeBackOnce) {
  const KyDbObjectId pole = drawing.addBlock(L"Pole"), site = drawing.addBlock(L"Site");
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{0.4, 0, 0}), pole);
  // Neither coordinate is a whole number of units of 0.0001, so the stored place is slightly off,
  // and three times as much where a reference has the scale 3.
  addAttributeDefinition(drawing, pole, L"HEIGHT", L"", {0.123451, 0.234549, 0});
  for (int i = 0; i < 20; ++i) {
    const KyGeMatrix3d turn =
        KyGeMatrix3d::rotation(0.37 * i, KyGeVector3d::kUnitZ) * KyGeMatrix3d::scaling(i % 2 ? 3.0 : 1.0);
    placeBlock(drawing, pole, KyGeMatrix3d::translation({20.0 * i, 0, 0}) * turn, {{L"HEIGHT", L"4"}}, site);
  }
  place(site, {});
  const auto& placed = onlyOf<KyDbBlockReference>(goAndComeBack(Version::V7, false, drawing));
  // One for each reference. More would mean that rounding had kept a value from being matched with
  // its definition.
  EXPECT_EQ(placed.attributeIds().size(), 20u);
}

// A block that is too large for one element comes back whole, and no trip adds attributes to what is there.
TEST_F(V7CellExport, AttributesInNestedBlocksDoNotGrowInNumber) {
  const KyDbObjectId seat = drawing.addBlock(L"Seat"), hall = drawing.addBlock(L"Hall");
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{0.4, 0, 0}), seat);
  for (const wchar_t* tag : {L"ROW", L"NUMBER", L"PRICE"}) addAttributeDefinition(drawing, seat, tag, L"", {0, 0, 0});
  for (int i = 0; i < 250; ++i) {
    // 25 seats in a row and ten rows. The integer division comes before the product with 1.0, so
    // seats 0 to 24 all have the height 0.
    const KyGeMatrix3d at = KyGeMatrix3d::translation({i % 25 * 1.0, i / 25 * 1.0, 0});
    placeBlock(drawing, seat, at, {{L"ROW", L"A"}, {L"NUMBER", std::to_wstring(i)}, {L"PRICE", L"9"}}, hall);
  }
  auto array = std::make_unique<KyDbMInsertBlock>();
  array->setBlock(seat);
  array->setPosition({40, 0, 0});
  array->setRows(3);
  array->setColumns(4);
  array->setRowSpacing(1);
  array->setColumnSpacing(1);
  addAttributes(drawing.add(std::move(array), hall), {{L"ROW", L"B"}, {L"NUMBER", L"0"}, {L"PRICE", L"9"}});
  place(hall, {});

  struct Counts {
    std::size_t blocks = 0, entities = 0, attributes = 0;
    bool operator==(const Counts&) const = default;
  };
  // Goes through every block of the table, the model among them, so that doubled entities are
  // noticed wherever a trip puts them.
  const auto countIn = [](const KyDbDatabase& database) {
    Counts counts;
    const KyDbOpened<KyDbBlockTable> table(database.symbolTableId(SymbolTable::Block), OpenMode::Read);
    for (auto it = table->newIterator(); !it->done(); it->step()) {
      ++counts.blocks;
      for (const KyDbEntity* entity : entitiesOf(it->recordId())) {
        ++counts.entities;
        if (const auto* reference = KyDbBlockReference::cast(entity))
          counts.attributes += reference->attributeIds().size();
      }
    }
    return counts;
  };
  (void)goAndComeBack(Version::V7, false, drawing);
  Counts last;
  for (int trip = 1; trip <= 3; ++trip) {
    const Counts counts = countIn(back->database);
    // Three values for each of the 250 seats and three for each of the 3 x 4 places of the array:
    // 750 + 36 = 786. The array has a single set of values in the source, but each of its places
    // comes back with a set.
    EXPECT_EQ(counts.attributes, 3 * 250u + 3 * 12u) << trip;
    // The first trip may still change how the contents are divided into blocks and entities. From
    // the second to the third trip nothing may be added any more.
    EXPECT_TRUE(trip < 3 || counts == last) << counts.blocks << " " << counts.entities;
    last = counts;
    // goAndComeBack leaves its result in back, so the previous one is moved out first and stays
    // alive as the source of the next trip.
    const std::unique_ptr<Drawing> from = std::move(back);
    (void)goAndComeBack(Version::V7, false, *from);
  }
}

TEST_F(V7CellExport, WhatHasNoElementBecomesACellOfWhatItDraws) {
  std::vector<KyGePoint3d> points;
  for (int i = 0; i < 200; ++i) points.push_back({0.1 * i, std::sin(0.1 * i), 0});
  auto spline = std::make_unique<KyDbSpline>(points);
  ASSERT_EQ(spline->setColorIndex(3), Status::Ok);
  drawing.add(std::move(spline));
  ASSERT_EQ(exportDrawing(), Status::Ok);
  const MsV7Cell& cell = only<MsV7Cell>(v7::type::kCell);
  ASSERT_EQ(cell.getChildCount(), 1u);
  const MsV7GrElement& drawn = *MsV7GrElement::cast(cell.getChild(0));
  EXPECT_EQ(drawn.getColor(), cell.getColor());
  std::vector<KyGePoint3d> vertices;
  ASSERT_TRUE(drawn.appendVertices(vertices));
  // The points follow about three waves of a sine. Drawn as a single element with more than 100
  // vertices, the curve keeps its form instead of being cut down to a few chords.
  EXPECT_GT(vertices.size(), 100u);
}

TEST_F(V7CellExport, AShapeHasOneColor) {
  auto shape = std::make_unique<KyDbShape>();
  std::unique_ptr<KyDbEntity> part = std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0});
  ASSERT_EQ(shape->appendPart(part), Status::Ok);
  // Only the shape gets this color, while its part keeps the default one. The line written for the
  // part has to show the color of the shape.
  ASSERT_EQ(shape->setColorIndex(3), Status::Ok);
  drawing.add(std::move(shape));
  ASSERT_EQ(exportDrawing(), Status::Ok);
  EXPECT_EQ(MsV7GrElement::cast(only<MsV7Cell>(v7::type::kCell).getChild(0))->getColor(), 3);
}
