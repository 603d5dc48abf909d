// A design as a partner makes it goes into a drawing, gets a layer and a wall, and returns over itself: what a drawing
// can't say is then as it was, since others rely on it.
#include "data/v8_design.h"
#include "platform/dgn/tables/color_map.h"
#include "platform/dgn/tables/levels.h"
#include "platform/dgn/tables/line_styles.h"
#include "platform/dgn/views/views.h"
#include "tests/support/line_style_translator.h"
#include "tests/support/notes.h"
#include "tests/support/table_records.h"
#include "tests/support/v8_round_trip.h"
#include "v8/element/element_types.h"

namespace {

// The numbers have gaps and don't start at 1, so levels that were counted anew on the way back
// would be noticed.
constexpr DgnLevelId kWalls = 101, kFurniture = 104, kPipes = 112, kDoors = 230;
constexpr std::int32_t kGas = 17;

// Sums up an element without its id, since the elements of two files are compared by this text.
// Whatever is left out here may change on the trip without a test failing.
std::string describe(const ElementHandle& element) {
  const DgnElementData& data = *element.GetElementData();
  const DgnDisplayHeader& shown = data.display;
  std::string text = std::to_string(data.type) + (data.is3d() ? " 3D" : " 2D") + " level " +
                     std::to_string(data.level) + " color " + std::to_string(shown.color) + " style " +
                     std::to_string(shown.lineStyle) + " from";
  // Dropping the last digit hides a difference of one unit: 40000 and 40001 both become 4000.
  for (const std::int64_t bound : shown.rangeLow) text += " " + std::to_string((bound + 5) / 10);  // it is rounded up
  text += " to";
  for (const std::int64_t bound : shown.rangeHigh) text += " " + std::to_string((bound + 5) / 10);
  return text;
}

std::vector<std::string> elementsOf(const V8Design& design) {
  std::vector<std::string> elements;
  for (const ElementHandle& element : design.elements()) elements.push_back(describe(element));
  std::ranges::sort(elements);  // they return in the order of drawing
  return elements;
}

// The constructor builds the whole design, and each test then imports it, changes the drawing or
// the file, and calls returned(). Fatal assertions can't stand in a constructor, so the steps that
// need them are functions of their own. If one fails, it ends that function but not the
// constructor.
class PartnersDesign : public V8RoundTrip {
 protected:
  PartnersDesign() {
    ModelInfo info = design.model()->GetModelInfo();
    info.description = L"Ground floor";
    info.useAnnotationScale = true;
    info.annotationScaleFactor = 50;
    info.masterUnit = {1, 2, 1000.0, 1.0, L"mm"};
    info.subUnit = {1, 2, 1000.0, 1.0, L"mm"};
    info.uorPerStorage = 2e6;
    info.globalOrigin = {3000, -7000, 0};
    design.model()->SetModelInfo(info);

    DgnColorMap colors = DgnColorMap::GetForFile(design.file());
    // Red carries the index, so that a colour taken from the wrong place shows. None of these
    // entries is white, which the drawing's new layer will need.
    for (int i = 0; i < 255; ++i) colors.GetColor(static_cast<std::uint8_t>(i)) = {static_cast<std::uint8_t>(i), 7, 90};
    DgnColorMap::SetForFile(colors, design.file());
    addLineStyle();
    for (const auto& [id, name] :
         {std::pair{kWalls, L"A.110 Walls"}, {kFurniture, L"Furniture, new"}, {kPipes, L"M&E"}, {kDoors, L"Doors"}}) {
      LevelDefinition& level = design.addLevel(id, name);
      // Codes and priorities are derived from the number, to be told apart from it: level 101 gets
      // the code 1101 and the priority 3. Furniture and doors share the priority 6, so it needn't
      // be unique.
      level.SetLevelCode(id + 1000);
      level.SetDisplayPriority(static_cast<std::int32_t>(id % 7));
    }
    // This level exists already, unlike the four above, so it is just given a name.
    design.file().GetLevelCacheR().GetLevel(v8::kDefaultLevel)->name = L"Default";
    double x = 0;
    // Each line is 40000 wide and starts 50000 after the last, so no two have the same range. The
    // descriptions are therefore unique, even for the two lines on the level of the pipes, and the
    // test can match elements by them.
    for (const DgnLevelId level : {kWalls, kDoors, kPipes, kFurniture, kPipes, v8::kDefaultLevel}) {
      EditElementHandle line = design.line({x, 0, 0}, {x + 40000, 90000, 0});
      // This gives 36 for the walls, 65 for the doors, 47 for the pipes and 39 for the furniture,
      // so these are colours of the elements themselves and not of their levels.
      line.GetElementDataP()->display.color = 35 + level % 50;
      line.GetElementDataP()->display.lineStyle = level == kPipes ? kGas : v8::kStyleByLevel;
      design.add(std::move(line), level);
      x += 50000;
    }
    addViews();
  }

  // With a thick dash, which a linetype lacks.
  void addLineStyle() {
    const auto pattern = std::make_shared<LsStrokePatternComponent>();
    // The length comes first, then the widths at start and end: a dash of 300 that is 25 wide,
    // followed by a gap of 120.
    pattern->InsertStroke(300, 25, 25, 3, 0)->SetIsDash(true);
    pattern->InsertStroke(120, 0, 0, 3, 0);
    LsDefinition gas;
    gas.name = L"Gas: low";
    gas.SetComponent(pattern);
    // The entry has to bear the number that the lines on the level of the pipes refer to.
    ASSERT_TRUE(succeeded(design.file().GetLineStyleMapP()->AddEntry({kGas, gas.name, gas})));
  }

  // The second view lies left of the first. Each hides another level; the saved one hides two.
  void addViews() {
    // The groups that a new file brings along are removed one by one until none is left, as
    // levelsHiddenIn looks through every group of the file.
    ViewGroupCollection& groups = design.file().GetViewGroups();
    while (const ViewGroup* seeds = groups.at(0)) groups.remove(seeds);
    std::shared_ptr<ViewGroup> group;
    ASSERT_TRUE(succeeded(ViewGroup::Create(group, design.model(), L"Work")));
    for (const auto& [number, hidden] : {std::pair<std::size_t, DgnLevelId>{0, kFurniture}, {3, kWalls}}) {
      ViewInfo& view = group->GetViewInfoR(number);
      view.geometry.flags[0] = ViewGeomInfo::kOpen;
      view.geometry.delta = {400000, 400000, 400000};
      view.SetLevelDisplay(*design.model(), hidden, false);
      // View 0 takes the right half, from 50000 to 100000, and view 3 the left half, from 0 to
      // 50000. The first value is the one by which levelsHiddenIn finds a view again.
      group->windows[number].relative = {number ? 0 : 50000, 0, number ? 50000 : 100000, 100000};
    }
    ASSERT_TRUE(succeeded(group->SaveChanges()));
    const std::shared_ptr<NamedView> kitchen = NamedView::Create(design.file(), L"Kitchen");
    kitchen->SetDescription(L"For the plumber");
    kitchen->view.geometry.delta = {1000, 1000, 1000};
    for (const DgnLevelId hidden : {kFurniture, kDoors}) kitchen->view.SetLevelDisplay(*design.model(), hidden, false);
    ASSERT_TRUE(succeeded(kitchen->WriteToFile()));
  }

  // Throws where a test would assert, because a function that returns a value can't use a fatal
  // assertion.
  KyDbObjectId layer(const KyString& name) const {
    const auto* found = record<KyDbLayerTableRecord>(SymbolTable::Layer, name);
    if (!found) throw std::runtime_error("no layer " + name.toUtf8());
    return found->objectId();
  }
  // The new line lies on a layer that the design doesn't know, and has the colour 1 by number. So
  // the export must find a free level number and a place for a colour that isn't in the design's
  // table.
  void addWall() {
    const KyDbObjectId axes = addRecord<KyDbLayerTableRecord>(drawing, SymbolTable::Layer, L"Axes")->objectId();
    const KyDbObjectId wall = drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{10, 20, 0}));
    ASSERT_EQ(Drawing::write<KyDbLine>(wall)->setLayer(axes), Status::Ok);
    ASSERT_EQ(Drawing::write<KyDbLine>(wall)->setColor(KyCmColor::fromIndex(1)), Status::Ok);
  }
  // Writes to the same path each time, so what lies there beforehand matters: a second call goes
  // over the result of the first. A test that needs another file there saves it before calling
  // this.
  V8Design returned() {
    const KyString over = path(L"design.dgn");
    if (failed(DGNExport(over.c_str(), {}, &drawing.database, nullptr, true))) throw std::runtime_error("no export");
    return V8Design::open(over);
  }

  WithLineStyleTranslator translator;
  V8Design design{true};  // in space, though all of it lies flat
};

// By their positions on the screen, as a drawing numbers its tiles anew.
std::vector<DgnLevelId> levelsHiddenIn(const V8Design& design, std::int32_t left) {
  std::vector<DgnLevelId> hidden;
  for (const auto& group : design.file().GetViewGroups().all()) {
    for (std::size_t i = 0; i < ViewGroup::kViews; ++i) {
      const ViewInfo& view = group->GetViewInfo(i);
      // A view that isn't open is skipped, and so is one whose window starts elsewhere.
      if (!(view.geometry.flags[0] & ViewGeomInfo::kOpen) || group->windows[i].relative[0] != left) continue;
      for (const LevelDefinition* level : design.file().GetLevelCacheR().GetLevels()) {
        // The status of the query is ignored, so a level counts as shown unless the view says
        // otherwise.
        bool isShown = true;
        (void)view.GetLevelDisplay(isShown, *design.model(), level->id);
        if (!isShown) hidden.push_back(level->id);
      }
    }
  }
  return hidden;
}

TEST_F(PartnersDesign, ReturnsOverItselfAsItWas) {
  // Taken before the import, so that it describes the design and nothing that the trip might have
  // altered.
  const std::vector<std::string> before = elementsOf(design);
  const std::vector<KyString> notes = notesOf([&] { ASSERT_EQ(import(design), Status::Ok); });
  ASSERT_EQ(notes.size(), 1u);
  // The comma becomes a space and stands next to the one that was there, hence two of them.
  EXPECT_TRUE(notes.front().contains(L"\"Furniture, new\" is \"Furniture  new\""));
  addWall();
  // The second trip goes over a file that was itself written by an export, and must find there all
  // that the first one kept.
  for (const char* trip : {"first", "second"}) {
    SCOPED_TRACE(trip);
    const V8Design back = returned();
    std::vector<std::string> after = elementsOf(back);
    ASSERT_EQ(after.size(), before.size() + 1);
    // Takes out what the design didn't have, which is the new wall. The rest stays sorted, so the
    // two lists can be compared directly.
    std::erase_if(after, [&](const std::string& element) { return !std::ranges::count(before, element); });
    EXPECT_EQ(after, before);

    const ModelInfo &info = back.model()->GetModelInfo(), &own = design.model()->GetModelInfo();
    EXPECT_EQ(info.name, L"Default");
    EXPECT_EQ(info.description, own.description);
    EXPECT_EQ(info.annotationScaleFactor, 50);
    EXPECT_EQ(info.masterUnit, own.masterUnit);
    EXPECT_EQ(info.uorPerStorage, own.uorPerStorage);
    EXPECT_EQ(info.globalOrigin, own.globalOrigin);

    LevelCache& levels = back.file().GetLevelCacheR();
    for (const DgnLevelId id : {kWalls, kFurniture, kPipes, kDoors}) {
      const LevelDefinition *level = levels.GetLevel(id), *was = design.file().GetLevelCacheR().GetLevel(id);
      ASSERT_TRUE(level) << id;
      EXPECT_EQ(level->name, was->name);
      EXPECT_EQ(level->GetLevelCode(), was->GetLevelCode());
      EXPECT_EQ(level->GetDisplayPriority(), was->GetDisplayPriority());
    }
    const LevelDefinition* axes = levels.GetLevelByName(L"Axes");
    ASSERT_TRUE(axes);
    EXPECT_GT(axes->id, kDoors);  // lower ones may have been used before, and be hidden by others
    // The wall is found by its level and not by its description, since its colour is what is
    // checked next.
    const auto isOfAxes = [&](const ElementHandle& element) { return element.GetElementData()->level == axes->id; };
    const auto elements = back.elements();
    const auto wall = std::ranges::find_if(elements, isOfAxes);
    ASSERT_NE(wall, elements.end());
    EXPECT_LT(wall->GetElementData()->display.color, 256u);  // which returns as a colour by number
    EXPECT_LT(axes->GetByLevelColor().color, 256u);          // white, which the design lacked

    const LsMapEntry* gas = back.file().GetLineStyleMapP()->Find(L"Gas: low");
    ASSERT_TRUE(gas && gas->definition);
    const auto pattern = std::get<std::shared_ptr<LsStrokePatternComponent>>(gas->definition->GetComponent());
    // A linetype can't supply this width, so it shows that the design's own style was left in
    // place.
    EXPECT_EQ(pattern->strokes.front().startWidth, 25);

    EXPECT_EQ(levelsHiddenIn(back, 50000), std::vector{kFurniture});
    EXPECT_EQ(levelsHiddenIn(back, 0), std::vector{kWalls});
    const NamedView* kitchen = back.file().GetNamedViews().find(KyString(L"Kitchen"));
    ASSERT_TRUE(kitchen);
    EXPECT_EQ(kitchen->GetDescription(), L"For the plumber");
    const std::map<DgnLevelId, bool> hidden{{kFurniture, false}, {kDoors, false}};
    // Compares the whole map, so a further level that became hidden, such as the new one, would
    // fail here too.
    EXPECT_EQ(kitchen->view.levels, (decltype(kitchen->view.levels){{0, hidden}}));
  }
}

TEST_F(PartnersDesign, TakesWhatTheDrawingHasChanged) {
  ASSERT_EQ(import(design), Status::Ok);
  Drawing::write<KyDbLayerTableRecord>(layer(L"A.110 Walls"))->setIsOff(true);
  // The colon of "Gas: low" became a space on import, so the drawing knows the style by a name
  // with two spaces.
  const auto* style = record<KyDbLinetypeTableRecord>(SymbolTable::Linetype, L"Gas  low");
  ASSERT_TRUE(style);
  (void)Drawing::write<KyDbLinetypeTableRecord>(style->objectId())->setDashLengthAt(0, 480);
  // The line on this layer goes first, so that nothing in the model uses the layer when it is
  // erased.
  for (const KyDbEntity* entity : entities()) {
    if (nameOf(entity->layer()) != L"Doors") continue;
    ASSERT_EQ(Drawing::write<KyDbEntity>(entity->objectId())->erase(), Status::Ok);
  }
  ASSERT_EQ(Drawing::write<KyDbLayerTableRecord>(layer(L"Doors"))->erase(), Status::Ok);
  addWall();

  const V8Design back = returned();
  // This view hid just the furniture before. The other one hid the walls from the start and so
  // couldn't show the change.
  EXPECT_EQ(levelsHiddenIn(back, 50000), (std::vector{kWalls, kFurniture}));
  EXPECT_FALSE(back.file().GetLevelCacheR().GetLevel(kDoors));  // not even for the new layer
  // A style that was changed in the drawing comes under the drawing's name, and with the new
  // length of 480 instead of 300.
  const LsMapEntry* gas = back.file().GetLineStyleMapP()->Find(L"Gas  low");
  ASSERT_TRUE(gas && gas->definition);
  const auto pattern = std::get<std::shared_ptr<LsStrokePatternComponent>>(gas->definition->GetComponent());
  EXPECT_EQ(pattern->strokes.front().length, 480);
}

TEST_F(PartnersDesign, CountsAsItDidAlsoWithFurtherModels) {
  const DgnModel& plan = *design.model();
  ASSERT_EQ(import(design), Status::Ok);
  // The model is added after the import, so the export meets a file with two models of which the
  // drawing knows one. The units must still be those of the first.
  design.addModel(L"Details");
  design.save(path(L"design.dgn"));
  EXPECT_EQ(returned().model()->GetModelInfo().masterUnit, plan.GetModelInfo().masterUnit);
}

// The next number would mean "by level", and the one after it none.
TEST_F(PartnersDesign, ADamagedNumberOfALevelLeavesRoomForNewOnes) {
  constexpr DgnLevelId kLast = 0xFFFFFFFE;
  ASSERT_EQ(import(design), Status::Ok);
  // Made after the import too, so the drawing has no layer for this level and the export finds its
  // number just in the file.
  design.file().GetLevelCacheR().CreateLevel(L"Damaged", 0, kLast);
  design.save(path(L"design.dgn"));
  addWall();
  // With two new layers a single free number isn't enough. Counting on from the highest one would
  // run past the end, so both must land between the doors and the damaged level.
  addRecord<KyDbLayerTableRecord>(drawing, SymbolTable::Layer, L"Columns");
  const V8Design back = returned();
  for (const wchar_t* name : {L"Axes", L"Columns"}) {
    const LevelDefinition* level = back.file().GetLevelCacheR().GetLevelByName(name);
    ASSERT_TRUE(level) << KyString(name).toUtf8();
    EXPECT_GT(level->id, kDoors);
    EXPECT_LT(level->id, kLast);
  }
}

TEST_F(PartnersDesign, ItsScaleEnlargesNoDimensionStyleThatHasNone) {
  ASSERT_EQ(import(design), Status::Ok);
  // A scale of 0 must not take over the 50 of the model. It comes back as 1, which enlarges
  // nothing.
  addRecord<KyDbDimStyleTableRecord>(drawing, SymbolTable::DimStyle, L"Plan")->setDimscale(0);
  (void)returned();
  Drawing back;
  ASSERT_EQ(importFile(path(L"design.dgn"), back), Status::Ok);
  const auto* plan = recordOf<KyDbDimStyleTableRecord>(back, SymbolTable::DimStyle, L"Plan");
  ASSERT_TRUE(plan);
  EXPECT_EQ(plan->dimscale(), 1);
}

}  // namespace
