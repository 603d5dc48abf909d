// Views and coordinate systems of a design, and the viewports of a drawing.
#include <numbers>

#include "core/session/trans_context.h"
#include "tests/support/geometry.h"
#include "tests/support/v7_export.h"
#include "tests/support/v7_words.h"
#include "v7/element/acs.h"
#include "v7/element/application.h"
#include "v7/file/database.h"
#include "v7/views/view.h"
#include "v7/views/viewports.h"

using v7words::integer;
using v7words::join;
using v7words::vax;
using v7words::Words;

namespace {

// Radix 50 puts three characters into a word, so the 9 words hold 27. A shorter text is filled up
// with zero words.
Words described(const std::string& text) {
  Words words = v7words::radix50(text);
  words.resize(9);
  return words;
}

// Lengths and points are in UORs, the rotation as the file has it.
struct View {
  KyGePoint3d origin;
  double width, height;
  std::vector<double> rotation;
  int flags = 0xB2DC;  // on
  int value = 0;
};

// Makes the 59 words of a view. The caller chooses how whole numbers are written, as the header
// and a saved view differ in that: setView passes integer, savedView plainInteger. Values missing
// from the rotation become 0, so a flat one can be given by four.
Words viewBlock(const View& view, Words (*number)(std::int64_t)) {
  auto rounded = [&](double value) { return number(static_cast<std::int64_t>(value)); };
  Words words = join({{static_cast<std::uint16_t>(view.flags), 0xFFFF, 0xFFFF, 0xFFFF, 0xFFFF},
                      rounded(view.origin.x),
                      rounded(view.origin.y),
                      rounded(view.origin.z),
                      rounded(view.width),
                      rounded(view.height),
                      rounded(0)});
  for (std::size_t i = 0; i < 9; ++i) words = join({words, vax(i < view.rotation.size() ? view.rotation[i] : 0)});
  return join({words, vax(0), integer(view.value)});
}

Words savedView(const View& view, const std::string& name) {
  std::vector<Words> linkages;
  // A view without a name has no linkage at all, not an empty one.
  if (!name.empty()) linkages.push_back(v7words::linkage(22, v7words::radix50(name)));
  return v7words::element(5, {.level = 3}, join({described("NORTH WING"), {0}, viewBlock(view, v7words::plainInteger)}),
                          linkages);
}

// The body does not hold the origin; it is given as the range of the element, whose low and high
// are the same point. Two words leave room for a name of six characters.
Words acs(const KyGePoint3d& origin, const std::vector<double>& axes, const std::string& name) {
  Words body = described("SITE GRID");
  for (std::size_t i = 0; i < 9; ++i) body = join({body, vax(i < axes.size() ? axes[i] : 0)});
  Words linked = v7words::radix50(name);
  linked.resize(2);
  return v7words::element(5, {.level = 3, .style = 1, .low = origin, .high = origin}, body,
                          {v7words::linkage(22, linked)});
}

const std::vector<double> kPlan{1, 0, 0, 1};

class V7Views : public V7Export {
 protected:
  // Gives them in the order of the table, since active viewports share the name *Active and cannot
  // be told apart by it.
  static std::vector<const KyDbViewportTableRecord*> viewports(const Drawing& drawing) {
    std::vector<const KyDbViewportTableRecord*> found;
    const auto* table = kydbPeek<KyDbSymbolTable>(drawing.database.symbolTableId(SymbolTable::Viewport));
    for (KyDbObjectId id : table->recordIds()) found.push_back(kydbPeek<KyDbViewportTableRecord>(id));
    return found;
  }
};

}  // namespace

TEST_F(V7Views, ElementsComeBackWordForWord) {
  for (bool is3D : {false, true}) {
    const View view{{1, -2, 3}, 400, 300, {0, -1, 1, 0}, 0x1234, 77};
    Words words = savedView(view, "PLAN A");
    MsV7View read(is3D);
    readWords(words, read);
    EXPECT_EQ(read.getName(), L"PLAN A");
    EXPECT_EQ(read.getDescription(), L"NORTH WING");
    EXPECT_EQ(writeWords(read), words);

    words = acs({-1000, 250, 0}, {0, 1, -1, 0}, "GRID");
    MsV7Acs system(is3D);
    readWords(words, system);
    EXPECT_EQ(system.getOrigin().x, -1000);
    EXPECT_EQ(writeWords(system), words);
  }
}

TEST_F(V7Views, SavedViewsBecomeNamedViews) {
  V7Design design;
  design.add(savedView({{1e6, 2e6, 0}, 4e6, 2e6, kPlan}, "PLAN"))
      .add(savedView({{1e6, 2e6, 0}, 4e6, 2e6, {0, -1, 1, 0}}, "TURNED"))
      .add(savedView({{0, 0, 0}, 0, 0, kPlan}, ""));
  ASSERT_EQ(import(design), Status::Ok);
  const auto* plan = record<KyDbViewTableRecord>(SymbolTable::View, L"PLAN");
  ASSERT_NE(plan, nullptr);
  EXPECT_EQ(plan->width(), 4);
  EXPECT_EQ(plan->height(), 2);
  // Half the size is added to the corner: (1 + 2, 2 + 1) = (3, 3), at 1e6 UORs to a unit.
  EXPECT_NEAR(plan->centerPoint().distanceTo({3, 3}), 0, 1e-9);
  const auto* turned = record<KyDbViewTableRecord>(SymbolTable::View, L"TURNED");
  ASSERT_NE(turned, nullptr);
  EXPECT_NEAR(turned->viewTwist(), std::numbers::pi / 2, 1e-9);
  // The rotation turns the corner (1, 2) into (-2, 1), and half the size, (2, 1), added to that
  // gives (0, 2).
  EXPECT_NEAR(turned->centerPoint().distanceTo({0, 2}), 0, 1e-9);  // as it shows, turned
  const auto* unnamed = record<KyDbViewTableRecord>(SymbolTable::View, L"AnonymousView");
  ASSERT_NE(unnamed, nullptr);
  // Its width of 0 in the file becomes 1.
  EXPECT_EQ(unnamed->width(), 1);
}

// Programs show nothing beyond the depth of a view, and set points at its active depth.
TEST_F(V7Views, ReachAsFarAsTheDrawing) {
  constexpr double kUors = 1e4;  // of the seed
  const KyGePoint3d low{30, 20, 54}, high{36, 20, 54.6};
  drawing.add(std::make_unique<KyDbLine>(low, high));
  const KyDbObjectId id = viewports(drawing).at(0)->objectId();
  for (const KyGeVector3d& direction : {KyGeVector3d{0, 0, 1}, {1, -1, 1}}) {
    Drawing::write<KyDbViewportTableRecord>(id)->setViewDirection(direction);
    ASSERT_EQ(exportDrawing(), Status::Ok);
    const MsV7ViewBlock& view = *design->getFileHeader()->getView(0);
    const KyGeMatrix3d toView = viewBlockToMatrix(view, true, MsV7ViewPart::Rotation);
    // The matrix only rotates, so the depth comes in the unit of the point. The ends of the line
    // are in drawing units and their depths are multiplied by kUors before they meet those of the
    // view, which are in UORs already.
    const auto depthOf = [&](KyGePoint3d point) { return point.transformBy(toView).z; };
    const double back = depthOf(view.origin);
    for (const KyGePoint3d& end : {low, high}) {
      EXPECT_GT(depthOf(end) * kUors, back);
      EXPECT_LT(depthOf(end) * kUors, back + view.extent.z);
    }
    // The active depth counts from the back of the view. The two together must give the depth of
    // the drawing's origin, to within 2 UORs for rounding.
    EXPECT_NEAR(back + view.activeDepth, 0, 2);
  }
}

// The model stands before the paper, as high as it is and in the scale of the viewport.
TEST_F(V7Views, OfSheetsReachAsFarAsTheModel) {
  constexpr double kUors = 1e4, kScale = 20;
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d{30, 20, 540}, KyGePoint3d{36, 20, 546}));
  KyDbObjectId layout, block;
  ASSERT_EQ(KyDbLayoutManager().createLayout(L"Sheet", layout, block, &drawing.database), Status::Ok);
  (void)kydbSetPaperSize(Drawing::write<KyDbLayout>(layout).get(), 420, 297);
  for (const double height : {297.0, 200.0}) {  // the paper itself, and a viewport
    auto viewport = std::make_unique<KyDbViewport>();
    viewport->setHeight(height);
    ASSERT_EQ(viewport->setCustomScale(kScale), Status::Ok);
    drawing.add(std::move(viewport), block);
  }
  ASSERT_EQ(exportDrawing(), Status::Ok);
  ASSERT_EQ(readDesign(path(L"out - Sheet.dgn")), Status::Ok);
  const MsV7ViewBlock& view = *design->getFileHeader()->getView(0);
  // The top of the model is 20 times as high on the paper: 546 * 20 * 1e4 = 1.092e8 UORs must lie
  // inside the view, while the active depth stays on the paper, at z = 0.
  EXPECT_GT(view.origin.z + view.extent.z, 546 * kScale * kUors);
  EXPECT_NEAR(view.origin.z + view.activeDepth, 0, 2);
}

TEST_F(V7Views, CoordinateSystemsNeedPerpendicularAxes) {
  V7Design design;
  // The values are the x axis followed by the y axis. GRID is turned by a right angle and stays;
  // FLAT has both axes along (1, 0), which span no plane, and is left out. The second has no name
  // and gets one.
  design.add(acs({-1000000, 250000, 0}, {0, 1, -1, 0}, "GRID"))
      .add(acs({}, {1, 0, 0, 1}, ""))
      .add(acs({}, {1, 0, 1, 0}, "FLAT"));
  ASSERT_EQ(import(design), Status::Ok);
  const auto* grid = record<KyDbUCSTableRecord>(SymbolTable::Ucs, L"GRID");
  ASSERT_NE(grid, nullptr);
  EXPECT_TRUE(isNear(grid->origin(), {-1, 0.25, 0}));
  EXPECT_TRUE(isNear(grid->xAxis(), {0, 1, 0}));
  EXPECT_TRUE(isNear(grid->yAxis(), {-1, 0, 0}));
  EXPECT_NE(record<KyDbUCSTableRecord>(SymbolTable::Ucs, L"AnonymousAcs"), nullptr);
  EXPECT_EQ(record<KyDbUCSTableRecord>(SymbolTable::Ucs, L"FLAT"), nullptr);
}

TEST_F(V7Views, OpenViewsBecomeViewportsAndViewsAgain) {
  const auto setView = [](V7Design& design, std::size_t number, const View& view) {
    design.setHeaderWords(46 + 118 * number, viewBlock(view, integer));
  };
  V7Design design;
  setView(design, 0, {{0, 0, 0}, 2e6, 1e6, kPlan, 0xB2DC | 0x0008});
  // The second view is not opened, so the third becomes the second viewport, and at the end goes
  // out as the second view.
  setView(design, 2, {{1e6, 1e6, 0}, 3e6, 3e6, {0, -1, 1, 0}});
  // The first window takes the left quarter of the screen, the third view the rest.
  Words windows(288);
  // Each rectangle gives one corner and then the opposite one. The border at 250 of 1000 becomes
  // the 0.25 of the viewports.
  const Words screen{0, 0, 1000, 800}, left{0, 0, 250, 800}, right{250, 0, 1000, 800};
  std::copy(screen.begin(), screen.end(), windows.begin() + 24);
  std::copy(left.begin(), left.end(), windows.begin() + 46);
  std::copy(right.begin(), right.end(), windows.begin() + 66);
  design.add(v7words::plainElement(66, 7, windows));
  ASSERT_EQ(import(design), Status::Ok);

  const auto made = viewports(drawing);
  ASSERT_EQ(made.size(), 2u);
  for (const auto* viewport : made) EXPECT_EQ(viewport->name(), L"*Active");
  EXPECT_EQ(made[0]->upperRightCorner().x, 0.25);
  EXPECT_EQ(made[1]->lowerLeftCorner().x, 0.25);
  EXPECT_EQ(made[0]->width(), 2);
  EXPECT_TRUE(drawing.database.lineWeightDisplay());
  EXPECT_EQ(made[0]->gridIncrements().x, 0.001);
  // Two different steps show that both go over the road. Further down the grid unit is 0.001 * 1e6
  // = 1000 UORs and the ratio 0.002 / 0.001 = 2.
  Drawing::write<KyDbViewportTableRecord>(made[0]->objectId())->setGridIncrements({0.001, 0.002});
  // Corners of viewports are shares of the screen, and a screen without a size leaves nothing to
  // divide by. The border at 0.25 must come through all the same.
  V7Design().add(v7words::plainElement(66, 7, Words(288))).save(target());  // its screen has no size
  Drawing back;
  ASSERT_EQ(takeOverTheRoad(drawing, back), Status::Ok);
  EXPECT_EQ(viewports(back).at(0)->gridIncrements(), (KyGePoint2d{0.001, 0.002}));
  EXPECT_EQ(viewports(back).at(1)->lowerLeftCorner().x, 0.25);

  MsV7Database file;
  auto header = std::make_unique<MsV7DgnFileHeader>();
  header->setMasterUnitName(L"m");
  header->setSubUnitsPerMaster(1000);
  file.addElement(std::move(header));
  ASSERT_TRUE(file.createApplicationTcb());
  ASSERT_TRUE(file.createApplicationViewport());
  // collect is handed neither the drawing nor the file, so the context that names both has to be
  // there before it and last until the export is done.
  MsTransContext context(&drawing.database, &file, TransDirection::Export, file.getActiveModel());
  MsV7ViewportBuilder builder;
  ASSERT_EQ(builder.collect(), Status::Ok);
  const KyDbOpened<KyDbViewportTable> table(drawing.database.symbolTableId(SymbolTable::Viewport), OpenMode::Read);
  // Switched off before the export, so that the flag for patterns has to be missing from the first
  // view below.
  drawing.database.setFillmode(false);
  ASSERT_EQ(builder.exportActiveViewports(*table), Status::Ok);
  const MsV7ViewBlock &first = *file.getFileHeader()->getView(0), &second = *file.getFileHeader()->getView(1);
  EXPECT_TRUE(first.isOn() && second.isOn());
  EXPECT_FALSE(first.flags & 0x0010);  // patterns, which it shows when the drawing shows fills
  EXPECT_NEAR(first.extent.x, 2e6, 1e-3);
  EXPECT_NEAR(second.origin.x, 1e6, 1e-3);
  EXPECT_NEAR(second.origin.y, 1e6, 1e-3);
  EXPECT_NEAR(second.rotation[1], -1, 1e-9);
  EXPECT_NEAR(file.getFileHeader()->getGridUnit(), 1000, 1e-6);
  EXPECT_NEAR(file.getApplicationTcb()->getGridRatio(), 2, 1e-9);
  EXPECT_NE(file.getFileSubHeader(), nullptr);
}
