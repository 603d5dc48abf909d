// A project of three drawings in several folders, through a design file and back, as the program converts it: what was
// shown is shown afterwards, and what covered something covers it still, also when the whole project was moved.
#include "platform/host/annotation/db_attribute.h"
#include "platform/host/database/db_dictionary.h"
#include "platform/host/entities/db_face.h"
#include "tests/app/references_fixture.h"
#include "tests/support/images.h"
#include "tests/support/shown_drawing.h"

namespace {

// A road is one way through the program: export to version 7 or 8, options for either half, and
// whether the folder is renamed in between. The name also names the test, and its beginning
// decides which checks kFlattened can excuse, so a further road through version 7 has to begin
// with V7.
struct Road {
  const char* name;
  bool isV8;
  const char* exportOptions;
  const char* importOptions;
  bool isMoved;
};
// GoogleTest finds this by the type of the parameter and prints the name instead of the bytes of
// the struct.
void PrintTo(const Road& road, std::ostream* out) { *out << road.name; }

// A check is a rectangle of the model or of the paper, edges included, and compare() charges it
// with the differences inside. Differences outside the rectangles go unnoticed, so whatever is
// added to the drawings needs a rectangle around it. The rectangles of one space do not overlap,
// so a mark counts against one check at most.
struct Check {
  const char* name;
  bool isOnPaper;
  double left, bottom, right, top;
};
constexpr Check kChecks[] = {
    {"a building below the grass", false, -1, -1, 15, 15},
    {"a building on a lawn and below a path, turned, scaled and clipped", false, 18, -5, 45, 25},
    {"a building with other layers frozen", false, 48, -1, 65, 15},
    {"attributes that a clip hides", false, -1, 28, 40, 45},
    {"a view below the legend", true, -1, -1, 27, 22},
    {"a view on a background", true, 28, -1, 59, 22},
    {"a title block with a logo on its field", true, -1, 24, 27, 41},
    {"what the paper freezes", true, 28, 24, 59, 41},
};

using Cases = std::vector<std::pair<std::string_view, std::string_view>>;  // the beginning of a road; a check

// Version 7 draws the elements of a file at one go, so that references lie below or above all of them. This is told.
const Cases kFlattened = {
    {"V7", "a building on a lawn and below a path, turned, scaled and clipped"},
    {"V7", "a view below the legend"},
};
// The road is matched by its beginning, the check by its whole name: V7BoundByImport falls under
// "V7", V8Bound does not.
bool isAmong(const Cases& cases, std::string_view road, std::string_view check) {
  return std::ranges::any_of(cases,
                             [&](const auto& one) { return road.starts_with(one.first) && check == one.second; });
}

// A test builds the project with saveProject(), sends it through run() and compares the marks from
// before and after. The fields at the end connect these steps: addLayout() sets m_logo for the
// last lines of saveProject(), run() gathers in notes what the program says, and compare() files
// the differences in wrong, which the test reads last.
class SiteProject : public HostFixture, public testing::WithParamInterface<Road> {
 protected:
  SiteProject() { loadImageModule(); }

  struct Plan : Drawing {
    // Finds the layer by name or makes it on first use, so callers can draw on a layer without
    // declaring it.
    KyDbObjectId layer(const KyString& name) {
      const KyDbOpened<KyDbLayerTable> layers(database.symbolTableId(SymbolTable::Layer), OpenMode::Write);
      KyDbObjectId id;
      if (succeeded(layers->getAt(name, id))) return id;
      auto made = std::make_unique<KyDbLayerTableRecord>();
      EXPECT_EQ(made->setName(name), Status::Ok);
      return layers->add(std::move(made))->objectId();
    }
    // Colour and line weight are set on the entity itself, so neither is left to its layer. A
    // weight of 30 stands for 0.30 mm. With a null block the choice of the space is left to add().
    template <class T>
    KyDbObjectId draw(std::unique_ptr<T> entity, const KyString& onLayer, int color, KyDbObjectId block = {}) {
      EXPECT_EQ(entity->setLayer(layer(onLayer)), Status::Ok);
      EXPECT_EQ(entity->setColor(KyCmColor::fromIndex(static_cast<std::int16_t>(color))), Status::Ok);
      EXPECT_EQ(entity->setLineWeight(30), Status::Ok);
      return add(std::move(entity), block);
    }
    KyDbObjectId fill(double left, double bottom, double right, double top, const KyString& onLayer, int color,
                      KyDbObjectId block = {}) {
      // A solid takes its corners in a zigzag: the two at the bottom, then the two at the top,
      // each pair from the left. Corners given around the rectangle would make a bow tie.
      return draw(std::make_unique<KyDbSolid>(KyGePoint3d{left, bottom, 0}, KyGePoint3d{right, bottom, 0},
                                              KyGePoint3d{left, top, 0}, KyGePoint3d{right, top, 0}),
                  onLayer, color, block);
    }
    // This name hides the template write() of Drawing inside Plan, which is why attach() has to
    // spell out Drawing::write.
    void write(const KyString& text, double x, double y, const KyString& onLayer, int color, KyDbObjectId block = {}) {
      auto made = std::make_unique<KyDbText>();
      made->setTextString(text), made->setPosition({x, y, 0}), made->setHeight(1);
      draw(std::move(made), onLayer, color, block);
    }
    // Layers of an attached file appear here as name|layer, such as building|Roof, and these are
    // frozen, not the ones in the file. A file attached under two names has two such sets, so
    // "building" can hide the roof while "bare" hides walls and floor. The layers are looked up at
    // once, so the file has to be saved before.
    KyDbObjectId attach(const KyString& path, const KyString& name, const std::vector<KyString>& frozen) {
      KyDbObjectId block;
      EXPECT_EQ(attachXref(&database, path, name, block), Status::Ok);
      for (const KyString& one : frozen) {
        KyDbObjectId id;
        EXPECT_EQ(kydbPeek<KyDbLayerTable>(database.symbolTableId(SymbolTable::Layer))->getAt(name + L"|" + one, id),
                  Status::Ok);
        EXPECT_EQ(Drawing::write<KyDbLayerTableRecord>(id)->setIsFrozen(true), Status::Ok);
      }
      return block;
    }
    KyDbObjectId insert(KyDbObjectId what, const KyGePoint3d& at, double angle = 0, double scale = 1,
                        KyDbObjectId block = {}) {
      auto made = std::make_unique<KyDbBlockReference>(at, what);
      made->setRotation(angle);
      EXPECT_EQ(made->setScaleFactors({scale, scale, scale}), Status::Ok);
      return draw(std::move(made), L"0", 7, block);
    }
    // The order runs from the lowest entity to the highest. One id moves to the front and the
    // others keep their order: in the building, walls, text, furniture, floor, roof become floor,
    // walls, text, furniture, roof. A block without such a table gets one.
    static void sendToBack(KyDbObjectId entity) {
      const KyDbOpened<KyDbBlockTableRecord> space(kydbPeek<KyDbEntity>(entity)->blockId(), OpenMode::Write);
      KyDbSortentsTable* table = nullptr;
      ASSERT_EQ(space->getSortentsTable(table, OpenMode::Write, true), Status::Ok);
      // The table is handed over open, and this handle closes it at the end of the function.
      const KyDbOpened<KyDbSortentsTable> order(table);
      KyDbObjectIdArray ids;
      ASSERT_EQ(order->getFullDrawOrder(ids), Status::Ok);
      std::ranges::stable_partition(ids, [&](KyDbObjectId id) { return id == entity; });
      ASSERT_EQ(order->setRelativeDrawOrder(ids), Status::Ok);
    }
  };

  void saveProject() {
    // A folder is made one level at a time, so job has to come before what lies in it.
    for (const char* name : {"job", "job/site", "job/parts", "job/design"}) {
      std::filesystem::create_directory(folder() + "/" + name);
    }
    writeBitmap(path(L"job\\parts\\logo.bmp"), 200, 100);

    // The drawings are saved from the innermost outwards, because each one attaches a file that
    // must already exist.
    Plan furniture;
    furniture.fill(0, 0, 3, 1.5, L"Furn", 30);
    furniture.fill(0.5, 2, 1.5, 3, L"Lamps", 2);
    ASSERT_EQ(furniture.database.saveAs(path(L"job\\parts\\furniture.dwg")), Status::Ok);

    Plan building;
    for (const auto& [start, end] : {std::pair(KyGePoint3d{0, 0, 0}, KyGePoint3d{10, 0, 0}),
                                     {{10, 0, 0}, {10, 8, 0}},
                                     {{10, 8, 0}, {0, 8, 0}},
                                     {{0, 8, 0}, {0, 0, 0}}}) {
      building.draw(std::make_unique<KyDbLine>(start, end), L"Walls", 1);
    }
    building.write(L"Hall", 1, 6, L"Walls", 5);
    building.insert(building.attach(path(L"job\\parts\\furniture.dwg"), L"furniture", {L"Lamps"}), {2, 2, 0});
    // The floor is made after the walls and the furniture and only then sent to the back. A
    // conversion that went by the order of creation alone would bury them under it.
    const KyDbObjectId floor = building.fill(0, 0, 10, 8, L"Floor", 9);
    building.fill(4, 1, 9, 5, L"Roof", 12);
    building.sendToBack(floor);
    ASSERT_EQ(building.database.saveAs(path(L"job\\parts\\building.dwg")), Status::Ok);

    Plan site;
    const KyString file = path(L"job\\parts\\building.dwg");
    const KyDbObjectId open = site.attach(file, L"building", {L"Roof"});
    const KyDbObjectId bare = site.attach(file, L"bare", {L"Walls", L"Floor"});
    site.insert(open, {0, 0, 0});
    // From here the order of the calls decides what covers what. The grass starts at 6 and hides
    // the right part of the building, which ends at 10. The lawn comes before the second building
    // and the path after it.
    site.fill(6, -0.5, 12, 5, L"Grass", 3);
    site.fill(20, -4, 42, 20, L"Lawn", 92);
    // Scaled to 15 by 12 and turned by 0.4 radians, the building would reach from about 23.3 to
    // 41.8 and up to 16.9. The clip cuts it at 38 on the right and at 15 on top.
    clip(site.insert(open, {28, 0, 0}, 0.4, 1.5), box(21, 0, 38, 15));
    site.fill(30, -4, 33, 20, L"Path", 8);
    site.insert(bare, {50, 1, 0});
    addDoors(site);
    addLayout(site);
    // What is saved counts from job\site, so the way to the building is one folder up and into
    // parts.
    for (const KyDbObjectId block : {open, bare}) {
      ASSERT_EQ(Drawing::write<KyDbBlockTableRecord>(block)->setPathName(L"..\\parts\\building.dwg"), Status::Ok);
    }
    ASSERT_EQ(site.database.saveAs(path(L"job\\site\\site.dwg")), Status::Ok);
    KyDbDatabase saved(KyDbDatabase::Contents::Empty);  // where its logo is found
    ASSERT_EQ(saved.readDwgFile(path(L"job\\site\\site.dwg")), Status::Ok);
    // Object ids belong to one open database, while handles are kept in the file, so the handle
    // finds the same definition in the drawing read back. That drawing has a folder, from which
    // the relative name of the logo can be followed.
    const KyDbObjectId logo = saved.idOf(m_logo.handle());
    ASSERT_EQ(Drawing::write<KyDbRasterImageDef>(logo)->loadImage(), Status::Ok);
    ASSERT_EQ(saved.saveAs(path(L"job\\site\\site.dwg")), Status::Ok);
  }

  // Of three doors with their numbers the clip shows two.
  static void addDoors(Plan& site) {
    // The door's line begins at its base point, so with the row placed at 2,30 the doors begin at
    // 2, 12 and 22. The clip ends at 18 and hides the third, which still lies within the check
    // that reaches to 40. A lost clip is therefore noticed.
    const KyDbObjectId door = site.addBlock(L"door", {1, 0, 0}), row = site.addBlock(L"row");
    site.draw(std::make_unique<KyDbLine>(KyGePoint3d{1, 0, 0}, KyGePoint3d{4, 0, 0}), L"0", 7, door);
    for (const int i : {0, 1, 2}) {
      const KyDbObjectId placed = site.insert(door, {10.0 * i, 0, 0}, 0, 1, row);
      auto number = std::make_unique<KyDbAttribute>();
      number->setTag(L"NUMBER"), number->setTextString(L"D" + KyString(std::to_wstring(i)));
      // An attribute is placed in the coordinates of the block that holds the reference, here the
      // row, so the offset of the door is repeated.
      number->setPosition({10.0 * i, 1, 0}), number->setHeight(1);
      ASSERT_EQ(Drawing::write<KyDbBlockReference>(placed)->appendAttribute(number.get()), Status::Ok);
      // Once appended, the attribute belongs to the drawing. The pointer gives it up, and this
      // handle only closes it.
      const KyDbOpened<KyDbAttribute> closes(number.release());
    }
    clip(site.insert(row, {2, 30, 0}), box(0, 28, 18, 40));
  }

  void addLayout(Plan& site) {
    const KyDbObjectId paper = layOutPaper(site, 60, 42);
    const auto freeze = [&](KyDbObjectId viewport, const KyString& layer) {
      ASSERT_EQ(Drawing::write<KyDbViewport>(viewport)->freezeLayers(KyDbObjectIdArray({site.layer(layer)})),
                Status::Ok);
    };
    // The first entity of the paper is its own viewport. A layer frozen there disappears from the
    // sheet itself, so of the two crossing lines below only the one on Sheet is shown.
    freeze(kydbPeek<KyDbBlockTableRecord>(paper)->entityIds().at(0), L"Notes");
    // A view is 24 by 18 on paper, and dividing by the scale gives the part of the model in it. At
    // 1.5 around 6,5 that is 16 by 12, from -2 to 14 and from -1 to 11, so the whole first
    // building fits.
    const auto addView = [&](const KyGePoint3d& at, const KyGePoint2d& middle, double scale, const KyString& frozen) {
      auto view = std::make_unique<KyDbViewport>();
      view->setCenterPoint(at), view->setWidth(24), view->setHeight(18);
      view->setViewCenter(middle), (void)view->setCustomScale(scale);
      const KyDbObjectId id = site.draw(std::move(view), L"0", 7, paper);
      return freeze(id, frozen), id;
    };
    site.fill(29, 0, 58, 21, L"Sheet", 4, paper);
    const KyDbObjectId lowest = addView({13, 10, 0}, {6, 5}, 1.5, L"Grass");
    addView({43, 10, 0}, {32, 8}, 0.7, L"Lawn");
    // This view is switched off and lies where the crossing lines are, so nothing of the model may
    // turn up there.
    Drawing::write<KyDbViewport>(addView({43, 33, 0}, {6, 5}, 1.5, L"Grass"))->setIsOn(false);
    site.fill(15, 2, 24, 8, L"Sheet", 50, paper);  // the legend
    site.write(L"Legend", 16, 4, L"Sheet", 5, paper);
    site.draw(std::make_unique<KyDbLine>(KyGePoint3d{30, 30, 0}, KyGePoint3d{50, 35, 0}), L"Notes", 1, paper);
    site.draw(std::make_unique<KyDbLine>(KyGePoint3d{30, 35, 0}, KyGePoint3d{50, 30, 0}), L"Sheet", 1, paper);

    // With its base point 1,2 put at 2,26 and a scale of 1.1, the field of 20 by 10 covers 2 to 24
    // and 26 to 37 on the paper.
    const KyDbObjectId title = site.addBlock(L"title", {1, 2, 0});
    site.fill(1, 2, 21, 12, L"Sheet", 40, title);
    const KyDbObjectId logo = addImage(site, path(L"job\\parts\\logo.bmp"))->objectId();
    // The logo belongs inside the title block, so a copy goes there and the first image is erased.
    // Both refer to one definition, whose id is read before the erasing.
    auto placed = std::unique_ptr<KyDbObject>(kydbPeek<KyDbRasterImage>(logo)->copy());
    // Counted from the drawing, which has no folder yet.
    m_logo = kydbPeek<KyDbRasterImage>(logo)->definition();
    (void)Drawing::write<KyDbRasterImageDef>(m_logo)->setSourceFileName(L"..\\parts\\logo.bmp");
    ASSERT_EQ(Drawing::write<KyDbRasterImage>(logo)->erase(), Status::Ok);
    auto* image = static_cast<KyDbRasterImage*>(placed.release());
    // 8 by 4 keeps the proportions of the bitmap of 200 by 100.
    ASSERT_EQ(image->setOrientation({12, 4, 0}, {8, 0, 0}, {0, 4, 0}), Status::Ok);
    site.draw(std::unique_ptr<KyDbRasterImage>(image), L"Sheet", 7, title);
    site.write(L"Site", 2, 5, L"Sheet", 5, title);
    site.insert(title, {2, 26, 0}, 0, 1.1, paper);
    Plan::sendToBack(lowest);
  }

  void run(const std::string& arguments) {
    const auto [code, text] = runDgnio(folder(), arguments);
    ASSERT_EQ(code, 0) << arguments << ": " << text;
    notes += text;
  }

  std::unique_ptr<KyDbDatabase> open(const KyString& name) const {
    auto drawing = std::make_unique<KyDbDatabase>(KyDbDatabase::Contents::Empty);
    EXPECT_EQ(drawing->readDwgFile(path(name)), Status::Ok) << name.toUtf8();
    EXPECT_EQ(kydbResolveCurrentXRefs(drawing.get()), Status::Ok);
    return drawing;
  }
  static KyDbObjectId paperOf(const KyDbDatabase& drawing) {
    KyDbObjectId id;
    (void)kydbPeek<KyDbBlockTable>(drawing.symbolTableId(SymbolTable::Block))->getAt(L"*Paper_Space", id);
    return id;
  }

  // Differences are taken both ways: "lacks" for marks that are gone, "has" for marks that are
  // new, such as something that a clip or a frozen layer hid before.
  void compare(const ShownDrawing& before, const ShownDrawing& after, bool isOnPaper) {
    const auto count = [&](const std::vector<ShownDrawing::Mark>& marks, const std::string& how) {
      for (const auto& [at, what] : marks) {
        for (const Check& check : kChecks) {
          if (check.isOnPaper != isOnPaper || at.x < check.left || at.x > check.right || at.y < check.bottom ||
              at.y > check.top)
            continue;
          // Taking the entry also creates it, and its existence alone makes the check fail. Each
          // kind of difference is told once per check, with the first place where it was met.
          std::string& told = wrong[check.name];
          if (told.find(how + what) == std::string::npos)
            told += "\n  " + how + what + " at " + std::to_string(at.x) + " " + std::to_string(at.y);
        }
      }
    };
    count(before.missingFrom(after), "lacks ");
    count(after.missingFrom(before), "has ");
  }

  KyDbObjectId m_logo;
  std::string notes;
  std::map<std::string, std::string> wrong;  // by the check
};

}  // namespace

TEST_P(SiteProject, ShowsWhatItShowed) {
  const Road& road = GetParam();
  saveProject();
  // True for the roads V7Converted, V7BoundByImport and V7ConvertedMoved. For these the furniture,
  // which the building refers to, is left out of what is expected.
  const bool isFlat = !road.isV8 && !*road.exportOptions;  // version 7 does not show the references of references
  std::unique_ptr<KyDbDatabase> site = open(L"job\\site\\site.dwg");
  const ShownDrawing model(*site, {}, 1, isFlat ? 1 : 9), paper(*site, paperOf(*site), 1, isFlat ? 1 : 9);
  site.reset();

  run("export job/site/site.dwg job/design/site.dgn " + std::string(road.isV8 ? "--v8 " : "--v7 ") +
      road.exportOptions);
  // The move comes after the export and before the import, so the design files have to find each
  // other without the folder they were written in.
  if (road.isMoved) std::filesystem::rename(folder() + "/job", folder() + "/archive");
  const std::string place = road.isMoved ? "archive/design/" : "job/design/";
  const KyString result = road.isMoved ? L"archive\\design\\" : L"job\\design\\";
  run("import " + place + "site.dgn " + place + "back.dwg " + road.importOptions);
  std::unique_ptr<KyDbDatabase> back = open(result + L"back.dwg");
  compare(model, ShownDrawing(*back, {}, 1, 9), false);
  // Version 8 brings the layout back in the same drawing. Version 7 has it in a design file of its
  // own, whose content arrives in the model of sheet.dwg, hence the null block there.
  if (road.isV8) {
    compare(paper, ShownDrawing(*back, paperOf(*back), 1, 9), true);
  } else {
    run("import '" + place + "site - Layout1.dgn' " + place + "sheet.dwg --overwrite " + road.importOptions);
    back = open(result + L"sheet.dwg");
    compare(paper, ShownDrawing(*back, {}, 1, 9), true);
  }
  back.reset();
  // The excuse holds only if the program told of the changed order. Without that note the two
  // checks count for version 7 as well.
  const bool isFlattened = notes.find("came to cover what lay above") != std::string::npos;
  for (const Check& check : kChecks) {
    if (isFlattened && isAmong(kFlattened, road.name, check.name)) continue;
    // The text after the condition is evaluated only on failure, so wrong[] adds no entry for a
    // check that passed.
    EXPECT_FALSE(wrong.contains(check.name)) << check.name << wrong[check.name];
  }
  EXPECT_EQ(notes.find("not found"), std::string::npos);
  if (HasFailure()) std::printf("%s", notes.c_str());
}

// Binding is tried once on the way out and once on the way back, for both versions. GoogleTest
// takes the names into those of the tests, so they are limited to letters, digits and underscores.
INSTANTIATE_TEST_SUITE_P(Roads, SiteProject,
                         testing::Values(Road{"V7Converted", false, "", "", false},
                                         Road{"V8Converted", true, "", "", false},
                                         Road{"V7Bound", false, "--references bind", "", false},
                                         Road{"V8Bound", true, "--references bind", "", false},
                                         Road{"V7BoundByImport", false, "", "--references bind", false},
                                         Road{"V8BoundByImport", true, "", "--references bind", false},
                                         Road{"V7ConvertedMoved", false, "", "", true},
                                         Road{"V8ConvertedMoved", true, "", "", true}),
                         [](const auto& info) { return std::string(info.param.name); });
