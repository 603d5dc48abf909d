// Plans go out to a partner and come back, month after month. The first trip changes what a design file can't hold, the
// second may change a name once more; the further ones have nothing left to change.
#include <algorithm>
#include <map>
#include <sstream>

#include "data/v7_design.h"
#include "platform/host/annotation/db_dimension.h"
#include "platform/host/database/db_xref.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_polyline.h"
#include "tests/support/dgnio_program.h"
#include "tests/support/host_fixture.h"
#include "tests/support/images.h"
#include "tests/support/rich_drawing.h"
#include "tests/support/shown_drawing.h"
#include "tests/support/shown_texts.h"

namespace {

using Inventory = std::map<std::string, int>;  // how many objects of each kind and name

// Four rooms, 5.2 wide and set 5.5 apart, share two named blocks. Desk and door are placed four
// times each, so a trip that splits, renames or drops a shared block changes the inventory.
void fillWithRooms(Drawing& drawing) {
  const KyDbObjectId desk = drawing.addBlock(L"Desk", {0.8, 0.4, 0});
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d{0, 0, 0}, KyGePoint3d{1.6, 0, 0}), desk);
  drawing.add(std::make_unique<KyDbPoint>(KyGePoint3d{0.8, 0.4, 0}), desk);
  addAttributeDefinition(drawing, desk, L"NO", L"", {0.2, 0.3, 0});
  const KyDbObjectId door = drawing.addBlock(L"Door single 900");
  drawing.add(std::make_unique<KyDbArc>(KyGePoint3d(), KyGeVector3d{0, 0, 1}, 0.9, 0, 1.5), door);
  // Colour 0 takes the colour of the reference, which alternates between 1 and 2 from room to
  // room. The leaf thus shows in two colours out of one definition.
  const KyDbObjectId leaf = drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{0, 0.9, 0}), door);
  (void)Drawing::write<KyDbLine>(leaf)->setColorIndex(0);  // by block
  for (int room = 0; room < 4; ++room) {
    const double left = 5.5 * room;
    auto wall = std::make_unique<KyDbPolyline>();
    for (const KyGePoint2d& corner : {KyGePoint2d{left, 0}, {left + 5.2, 0}, {left + 5.2, 4.1}, {left, 4.1}})
      (void)wall->addVertexAt(wall->numVerts(), corner);
    wall->setClosed(true);
    drawing.add(std::move(wall));
    const KyGeMatrix3d turn = KyGeMatrix3d::rotation(0.3 * room, {0, 0, 1});
    // The right-hand matrix acts first: the desk is turned by 0, 0.3, 0.6 or 0.9 radians and then
    // moved to its room. The other way round it would swing about the origin.
    placeBlock(drawing, desk, KyGeMatrix3d::translation({left + 2, 2, 0}) * turn, {{L"NO", L"D1"}});
    (void)Drawing::write<KyDbEntity>(placeBlock(drawing, door, KyGeMatrix3d::translation({left + 4, 0, 0})))
        ->setColorIndex(static_cast<std::uint16_t>(1 + room % 2));
    drawing.add(std::make_unique<KyDbText>(KyGePoint3d{left + 1, 3, 0}, L"Office", KyDbObjectId(), 0.3));
    drawing.add(std::make_unique<KyDbAlignedDimension>(KyGePoint3d{left, 0, 0}, KyGePoint3d{left + 5.2, 0, 0},
                                                       KyGePoint3d{left, -1, 0}));
  }
  // The column fills the gap of 0.3 between the first two rooms, just above their walls.
  auto column = std::make_unique<KyDbHatch>();
  (void)column->setPattern(HatchPatternType::PreDefined, L"SOLID");
  (void)column->appendLoop(hatchloop::kExternal, {{5.2, 4.1}, {5.5, 4.1}, {5.5, 4.4}, {5.2, 4.4}}, {});
  drawing.add(std::move(column));
}

// A label, a table, a dimension and a hatch, none of which has a name of its own.
void fillWithUnnamed(Drawing& drawing, double left, const KyString& room) {
  // The parameters make two such drawings differ in content: left shifts everything and also sets
  // the measured width and the hatch spacing, room goes into the texts. If one drawing's content
  // took the place of the other's, it would show.
  auto label = std::make_unique<KyDbMText>();
  // In the contents of such a text \P starts a new paragraph, so the area stands below the room's
  // name.
  label->setContents(room + L"\\P12 m2"), label->setLocation({left + 2, 3, 0}), label->setTextHeight(0.2);
  label->setAttachment(TextAttachment::MiddleCenter);
  drawing.add(std::move(label));
  // Each drawing made here has a block *T1, but with its own text in it, so the names collide when
  // two of them are joined.
  const KyDbObjectId cells = drawing.addBlock(L"*T1");
  drawing.add(std::make_unique<KyDbText>(KyGePoint3d{0.1, 0.1, 0}, room + L" doors", KyDbObjectId(), 0.2), cells);
  auto table = std::make_unique<KyDbTable>();
  table->setBlock(cells), table->setPosition({left, 4, 0});
  drawing.add(std::move(table));
  // At 0 the dimension measures 1, at 10 about 2.43, so their generated blocks cannot stand in for
  // each other.
  const KyDbObjectId width = drawing.add(std::make_unique<KyDbAlignedDimension>(
      KyGePoint3d{left, 0, 0}, KyGePoint3d{left + 1 + left / 7, 0, 0}, KyGePoint3d{left, -1, 0}));
  (void)Drawing::write<KyDbDimension>(width)->setDimblk(L"_OBLIQUE");
  if (left == 0) (void)Drawing::write<KyDbDimension>(width)->setDimblk(L"");  // its block stays, and nothing shows it
  auto floor = std::make_unique<KyDbHatch>();
  (void)floor->setPattern(HatchPatternType::UserDefined, L"");
  (void)floor->setPatternSpace(0.1 + left / 100);
  (void)floor->appendLoop(hatchloop::kExternal, {{left, 1}, {left + 1, 1}, {left + 1, 2}, {left, 2}}, {});
  drawing.add(std::move(floor));
}

class Trips : public HostFixture, public testing::WithParamInterface<std::tuple<const char*, bool>> {
 protected:
  Trips() { loadImageModule(); }

  // -> what the user is told
  std::string run(const std::string& arguments) {
    const auto [code, text] = runDgnio(folder(), arguments);
    EXPECT_EQ(code, 0) << arguments << ": " << text;
    return text;
  }

  // Of a drawing on disk, but for the names of anonymous blocks.
  Inventory inventoryOf(const KyString& file) const {
    // Reads the file as text in which a line without indent opens an object, its first word being
    // the kind, and an indented "name" line below gives the name. Other indented lines are passed
    // over.
    Inventory found;
    std::istringstream lines(readFile(file));
    std::string kind, name;
    // Names that begin with an asterisk are counted together as " *", since their numbers may
    // change on a trip without any loss.
    const auto add = [&] { ++found[kind + (name.find("\"*") == std::string::npos ? name : " *")]; };
    for (std::string line; std::getline(lines, line);) {
      // The prefix has seven characters and six are cut, so the space before the name stays and
      // separates it from the kind in the key.
      if (line.starts_with("  name ")) name = line.substr(6);
      if (line.starts_with(' ')) continue;
      if (!kind.empty()) add();
      kind = line.substr(0, line.find(' '));
      name.clear();
    }
    // An object is counted when the next one begins, so the last one needs this call.
    return add(), found;
  }
};

// Returns an empty text if both are equal. A key found on one side only counts as 0 on the other,
// so a lost door reads "4 became 3" and a new name "0 became 1".
std::string differences(const Inventory& before, const Inventory& after) {
  std::ostringstream text;
  std::map<std::string, std::pair<int, int>> counts;
  for (const auto& [what, count] : before) counts[what].first = count;
  for (const auto& [what, count] : after) counts[what].second = count;
  for (const auto& [what, count] : counts) {
    if (count.first != count.second) text << what << ": " << count.first << " became " << count.second << "\n";
  }
  return text.str();
}

}  // namespace

TEST_P(Trips, ChangeNothingAfterTheSecond) {
  const auto [version, isRich] = GetParam();
  {
    Drawing drawing;
    if (isRich) {
      (void)fillWithEveryKind(drawing, {});
    } else {
      fillWithRooms(drawing);
    }
    ASSERT_EQ(drawing.database.saveAs(path(L"0.dwg")), Status::Ok);
  }
  // The empty first entry makes the index equal to the number of the trip.
  std::vector<std::string> notes{""};
  // Trip n exports the drawing n-1 and imports the result as drawing n, so every stage stays on
  // disk for the comparison.
  for (int trip = 1; trip <= 4; ++trip) {
    const std::string file = std::to_string(trip);
    notes.push_back(run("export " + std::to_string(trip - 1) + ".dwg " + file + ".dgn " + version));
    notes.back() += run("import " + file + ".dgn " + file + ".dwg");
  }
  // Drawing 1 is left out, as the first two trips may still change things. From drawing 2 on, the
  // inventory and the marks have to agree.
  for (const auto& [earlier, later] : {std::pair(L"2.dwg", L"3.dwg"), {L"3.dwg", L"4.dwg"}}) {
    EXPECT_EQ(differences(inventoryOf(earlier), inventoryOf(later)), "") << KyString(later).toUtf8();
    KyDbDatabase before(KyDbDatabase::Contents::Empty), after(KyDbDatabase::Contents::Empty);
    ASSERT_EQ(before.readDwgFile(path(earlier)), Status::Ok);
    ASSERT_EQ(after.readDwgFile(path(later)), Status::Ok);
    const ShownDrawing shownBefore(before), shownAfter(after);
    // Two blank drawings would agree as well, so there has to be something to compare.
    ASSERT_FALSE(shownBefore.isEmpty());
    for (const auto& [at, what] : shownBefore.missingFrom(shownAfter)) ADD_FAILURE() << "lost " << what;
    for (const auto& [at, what] : shownAfter.missingFrom(shownBefore)) ADD_FAILURE() << "new " << what;
  }
  std::istringstream third(notes[3]);  // the file of one image is missing; everything else fits the design by now
  // Each line that the third trip prints has to be the note about images. The floor plan has none,
  // so there the trip has to be silent.
  for (std::string note; std::getline(third, note);) {
    EXPECT_TRUE(note.find(": Images are missing, as their files were not found or cannot be read") != std::string::npos)
        << note;
  }
}

// Two versions and two drawings make four tests. The dashes of the option are cut off, because a
// test name may not contain them: v7FloorPlan, v8RichDrawing.
INSTANTIATE_TEST_SUITE_P(Versions, Trips, testing::Combine(testing::Values("--v7", "--v8"), testing::Bool()),
                         [](const auto& info) {
                           return std::string(std::get<0>(info.param)).substr(2) +
                                  (std::get<1>(info.param) ? "RichDrawing" : "FloorPlan");
                         });

// Who counts by name counts the right ones. Each symbol has a line of its own length.
TEST_F(HostFixture, SymbolsKeepTheirNamesOnEachTrip) {
  // The "11" stands beside two cells named "1", so a number appended without a separator would run
  // into it. The first of equal names keeps its own and the later ones get $1 and $2, in the order
  // of the file.
  const std::string symbols[] = {"1", "1", "11", "SOCKET", "SOCKET", "SOCKET"};
  const std::map<long, KyString> expected{{1, L"1"},      {2, L"1$1"},      {3, L"11"},
                                          {4, L"SOCKET"}, {5, L"SOCKET$1"}, {6, L"SOCKET$2"}};
  V7Design design;
  double length = 0;
  for (const std::string& name : symbols) {
    // The length is raised here and used again in the next line: symbol n lies at n times 1e7 with
    // a line of n times 1e6. The longest, 6e6, ends before the next place, and in the drawing the
    // lines measure 1 to 6.
    const KyGePoint3d at{1e7 * ++length, 0, 0};
    design.add(v7words::cell({}, name, at, {v7words::line({}, at, at + KyGeVector3d{1e6 * length, 0, 0})}));
  }
  for (const std::string version : {"--v7", "--v8"}) {
    // The export below overwrites plan.dgn, so each version has to start from the original design
    // again.
    design.save(path(L"plan.dgn"));
    for (int trip = 1; trip <= 3; ++trip) {
      SCOPED_TRACE(version + " trip " + std::to_string(trip));
      ASSERT_EQ(runDgnio(folder(), "import plan.dgn plan.dwg").first, 0);
      KyDbDatabase plan(KyDbDatabase::Contents::Empty);
      ASSERT_EQ(plan.readDwgFile(path(L"plan.dwg")), Status::Ok);
      // The length tells which symbol a block came from, whatever it is called now. If a symbol
      // were lost or two were merged, a length would be missing and the maps would differ.
      std::map<long, KyString> names;
      for (KyDbObjectId id : kydbPeek<KyDbBlockTableRecord>(plan.modelSpaceId())->entityIds()) {
        const auto* block = kydbPeek<KyDbBlockTableRecord>(kydbPeek<KyDbBlockReference>(id)->block());
        const auto* line = kydbPeek<KyDbLine>(block->entityIds().at(0));
        names[std::lround(line->startPoint().distanceTo(line->endPoint()))] = block->name();
      }
      EXPECT_EQ(names, expected);
      ASSERT_EQ(runDgnio(folder(), "export plan.dwg plan.dgn " + version).first, 0);
    }
  }
}

// Who pastes a plan into another one gets the blocks of both, though a name that is there stays what it was.
TEST_F(HostFixture, PlansThatReturnedCanBePutTogether) {
  for (const std::string version : {"--v7", "--v8"}) {
    SCOPED_TRACE(version);
    // The two plans lie at 0 and at 10, so that neither covers the other once they are together.
    for (const auto& [name, left, room] :
         {std::tuple(std::string("flat"), 0.0, L"Kitchen"), {"annex", 10.0, L"Bath"}}) {
      Drawing drawing;
      fillWithUnnamed(drawing, left, room);
      ASSERT_EQ(drawing.database.saveAs(path(KyString::fromUtf8(name + ".dwg"))), Status::Ok);
      ASSERT_EQ(runDgnio(folder(), "export " + name + ".dwg " + name + ".dgn " + version).first, 0);
      ASSERT_EQ(runDgnio(folder(), "import " + name + ".dgn " + name + "-back.dwg").first, 0);
    }
    KyDbDatabase flat(KyDbDatabase::Contents::Empty), annex(KyDbDatabase::Contents::Empty);
    ASSERT_EQ(flat.readDwgFile(path(L"flat-back.dwg")), Status::Ok);
    ASSERT_EQ(annex.readDwgFile(path(L"annex-back.dwg")), Status::Ok);
    // The marks of the flat are taken before the annex is attached, so they hold the flat alone.
    const ShownDrawing shownFlat(flat), shownAnnex(annex);
    KyDbObjectId block;
    ASSERT_EQ(attachXref(&flat, path(L"annex-back.dwg"), L"annex", block), Status::Ok);
    // With merged names a definition that the flat already has wins over one of the same name from
    // the annex. If the import gave different blocks in both plans one name, the annex would now
    // show the flat's content.
    ASSERT_EQ(bindXrefs(&flat, KyDbObjectIdArray({block}), BindNames::Merged), Status::Ok);
    {
      // Placed at the origin without turn or scale, the annex keeps its own coordinates, so its
      // marks can be compared directly. The space is closed at the end of the braces, before the
      // drawing is looked at.
      const KyDbOpened<KyDbBlockTableRecord> space(flat.modelSpaceId(), OpenMode::Write);
      ASSERT_TRUE(space->append(std::make_unique<KyDbBlockReference>(KyGePoint3d(), block)));
    }
    const ShownDrawing together(flat);
    // Only losses count here. Seen from either plan, the marks of the other one are new in the
    // joined drawing, so a comparison in the other direction would always fail.
    for (const auto& [at, what] : shownFlat.missingFrom(together)) ADD_FAILURE() << "the flat lost " << what;
    for (const auto& [at, what] : shownAnnex.missingFrom(together)) ADD_FAILURE() << "the annex lost " << what;
  }
}
