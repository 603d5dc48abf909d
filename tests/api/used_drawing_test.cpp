// Imports into the drawing that the host's user works on: all that is his stays as it was, with its handle. Only the
// extents, the next free handle, and the units with their readout follow the design.
#include <set>
#include <sstream>

#include "common/blocks/block_references.h"
#include "common/drawing/symbol_tables.h"
#include "core/session/reference_files.h"
#include "platform/host/annotation/db_dimension.h"
#include "platform/host/database/db_xref.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_mline.h"
#include "platform/host/runtime/services.h"
#include "tests/support/attached_plans.h"
#include "tests/support/conversion_fixture.h"
#include "tests/support/line_style_translator.h"
#include "tests/support/mapping_setups.h"
#include "tests/support/notes.h"
#include "tests/support/own_support_folder.h"
#include "tests/support/rich_drawing.h"
#include "tests/support/shown_drawing.h"
#include "tests/support/table_records.h"

namespace {

// Writes a design to site.dgn, converts it into a drawing that already has content, and compares
// that drawing before and after. The inherited member drawing is the user's; makeUsersDrawing
// fills it and makes it the host's working database. The parameter goes to DGNExport as its last
// argument: true writes version 8, false version 7. convertItem, in both overloads, opens
// site.dgn, so a test has to write that file first, with makeDesign or an export of its own.
class UsedDrawing : public ConversionFixture, public testing::WithParamInterface<bool> {
 protected:
  // Done in the constructor, hence before a test body runs; the test of dashes relies on it when
  // it copies linetype files below the same folder.
  UsedDrawing() { useOwnSupportFolder(folder()); }

  // Returns the insert, not the block that attachXref fills in; who needs the block asks the
  // insert for it. The insertion point (2, 0, 0) is fixed because gatesIn looks for a line that
  // starts there.
  KyDbObjectId attach(Drawing& to, const KyString& file, const KyString& name) const {
    KyDbObjectId block;
    EXPECT_EQ(attachXref(&to.database, path(file), name, block), Status::Ok);
    return to.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{2, 0, 0}, block));
  }
  // Takes the current multiline style of the drawing it is added to, so a change to that style, as
  // makeDesign makes one, has to come before the wall.
  static void addWall(Drawing& to) {
    auto wall = std::make_unique<KyDbMline>();
    wall->setStyle(to.database.cmlstyleID());
    for (const double x : {0.0, 7.0}) (void)wall->appendSeg({x, 3, 0});
    to.add(std::move(wall));
  }
  // The design is given picture 9 and the user's drawing 7, along with other texts, so that a
  // summary or preview taken over from the design differs from what was there.
  static void setTitle(Drawing& of, const KyString& title, std::uint8_t picture) {
    KyDbSummaryInfo info;
    info.setTitle(title);
    info.setAuthor(title + L"'s author");
    info.setComments(title + L"!");
    of.database.setSummaryInfo(info);
    std::vector<std::uint8_t> bitmap(44);  // one pixel without a palette
    // A bitmap header of 40 bytes, then the pixel: width, height and planes are 1, with 32 bits
    // for the pixel. The fields are little-endian and the rest is zero, so setting the low byte of
    // each is enough. The pixel begins at byte 40.
    bitmap[0] = 40, bitmap[4] = bitmap[8] = bitmap[12] = 1, bitmap[14] = 32, bitmap[40] = picture;
    (void)of.database.setThumbnailBitmap(bitmap);
  }

  // Every kind of entity with dashes, two views, and all settings otherwise than the user has them.
  void makeDesign() {
    Drawing gate, site;
    gate.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0}));
    addRecord<KyDbLayerTableRecord>(gate, SymbolTable::Layer, L"Leaf");
    ASSERT_EQ(gate.database.saveAs(path(L"gate.dwg")), Status::Ok);
    // gate.dwg has to be on the disk by now, as attachXref is given its path.
    const KyDbObjectId gateway = attach(site, L"gate.dwg", L"gate");
    // Clips the insert to x from 1 to 4 and y from -1 to 1. The gate's line shows from x 2 to 3
    // and so lies within: the design has a clip, and gatesIn still finds the line after an import.
    ASSERT_EQ(addClipFilterToBlockReference(KyArray<KyGePoint2d>({{1, -1}, {4, -1}, {4, 1}, {1, 1}}), {},
                                            KyGeVector3d::kUnitZ, gateway, kNoClipDistance, kNoClipDistance, false),
              Status::Ok);
    setTitle(site, L"Site", 9);
    // The user's drawing has 34 here and a point size of 1.5, so the point style of the design
    // would be noticed there.
    ASSERT_EQ(site.database.setPdmode(3), Status::Ok);
    site.add(std::make_unique<KyDbPoint>(KyGePoint3d{5, 5, 0}));
    // Gives the design's current multiline style one more element. The user's wall uses the style
    // of his own drawing, which has to keep its elements although the design brings its changed
    // one.
    const auto standard = Drawing::write<KyDbMlineStyle>(site.database.cmlstyleID());
    ASSERT_EQ(standard->addElement(2, KyCmColor::fromIndex(1), site.database.continuousLinetypeId()), Status::Ok);
    standard->close();
    fillWithEveryKind(site, {});
    addWall(site);
    const KyDbObjectId dashed = addLinetype(site, L"DGN2", {1, -1});
    // Goes by handle and not through model space, so that entities within blocks become dashed as
    // well. A handle that is free or belongs to something other than an entity does not open, and
    // is passed over. nextHandle is the first one not yet given out.
    for (std::uint64_t handle = 1; handle < site.database.nextHandle(); ++handle) {
      const KyDbOpened<KyDbEntity> entity(site.database.idOf(handle), OpenMode::Write);
      if (entity) (void)entity->setLinetype(dashed);
    }
    site.database.setLineWeightDisplay(true);
    ASSERT_EQ(site.database.setLtscale(2.5), Status::Ok);
    // Splits the screen: the tile that is there keeps the left half, up to x 0.5, and a second
    // record of the same name starts at 0.5. The user's drawing keeps one tile, so tiles that were
    // taken over would show.
    const auto* tiles = kydbPeek<KyDbViewportTable>(site.database.symbolTableId(SymbolTable::Viewport));
    Drawing::write<KyDbViewportTableRecord>(tiles->recordIds()[0])->setUpperRightCorner({0.5, 1});
    addRecord<KyDbViewportTableRecord>(site, SymbolTable::Viewport, L"*Active")->setLowerLeftCorner({0.5, 0});
    addRecord<KyDbViewTableRecord>(site, SymbolTable::View, L"Garden");
    ASSERT_EQ(DGNExport(path(L"site.dgn").c_str(), {}, &site.database, nullptr, GetParam()), Status::Ok);
  }

  // Gives the user's drawing values that differ from the defaults and from those of the design, so
  // that savedObjects betrays a setting, view, layout or style that an import has written over.
  void makeUsersDrawing() {
    KyDbDatabase& mine = drawing.database;
    // An empty drawing is enough: the tests ask whether the reference and its insert stay, not
    // what it shows.
    ASSERT_EQ(KyDbDatabase().saveAs(path(L"garden.dwg")), Status::Ok);
    attach(drawing, L"garden.dwg", L"garden");
    fillWithEveryKind(drawing, {});
    setTitle(drawing, L"House Miller", 7);
    ASSERT_TRUE(succeeded(mine.setPdmode(34)) && succeeded(mine.setPdsize(1.5)));
    drawing.add(std::make_unique<KyDbPoint>(KyGePoint3d{1, 1, 0}));
    addWall(drawing);
    ASSERT_EQ(hostServices().layoutManager()->renameLayout(L"Layout2", L"A1 quer", &mine), Status::Ok);
    // The layout is reached through its block, and its paper becomes 841 by 594, the size of an A1
    // sheet on its side.
    const KyDbObjectId sheet = kydbPeek<KyDbBlockTableRecord>(sheetBlock(drawing))->layout();
    ASSERT_EQ(kydbSetPaperSize(Drawing::write<KyDbLayout>(sheet).get(), 841, 594), Status::Ok);
    const auto* tiles = kydbPeek<KyDbViewportTable>(mine.symbolTableId(SymbolTable::Viewport));
    Drawing::write<KyDbViewportTableRecord>(tiles->recordIds()[0])->setCenterPoint({11, 12});
    addRecord<KyDbViewTableRecord>(drawing, SymbolTable::View, L"Kitchen")->setCenterPoint({3, 4});
    mine.setFillmode(false);
    mine.setSplframe(true);
    ASSERT_EQ(mine.setXclipFrame(1), Status::Ok);
    // Sets the name without saving. A test that needs house.dwg on the disk, as the one with a
    // design that shows it does, saves it itself.
    mine.setFilename(path(L"house.dwg"));
    hostServices().setWorkingDatabase(&mine);
  }
  static KyDbObjectId sheetBlock(const Drawing& in) {
    return recordOf<KyDbBlockTableRecord>(in, SymbolTable::Block, L"*Paper_Space0")->objectId();
  }

  // By class and handle; without what may follow the design.
  std::map<std::string, std::string> savedObjects() {
    // Lines are left out by their first word, in whatever object they stand. Besides the extents,
    // the next handle and the units, these are the words of lists that an import adds to, so that
    // their change does not count as damage.
    static const std::set<std::string> kFollowing{"nextHandle",
                                                  "extmin",
                                                  "extmax",
                                                  "lunits",
                                                  "luprec",
                                                  "aunits",
                                                  "auprec",
                                                  "insunits",
                                                  "measurement",
                                                  "entries",
                                                  "order",
                                                  "objects",
                                                  "extensionDictionary"};
    EXPECT_EQ(drawing.database.saveAs(path(L"saved.dwg")), Status::Ok);
    // The saved drawing is read as text: a line that starts with Ky opens an object and becomes
    // its key, and the indented lines below are its values. From "  extmin 0 0 0", for example,
    // the word extmin is cut out, found in kFollowing, and the line dropped.
    std::istringstream lines(readFile(L"saved.dwg"));
    std::map<std::string, std::string> objects;
    std::string* object = nullptr;
    for (std::string line; std::getline(lines, line);) {
      if (line.starts_with("Ky")) {
        // The pointer stays good while further objects are inserted, since a std::map does not
        // move its values.
        object = &objects[line];
      } else if (const std::size_t start = line.find_first_not_of(' ');
                 !kFollowing.contains(line.substr(start, line.find(' ', start) - start))) {
        *object += line + "\n";
      }
    }
    return objects;
  }

  // Dictionaries and the draw order grow; whatever else was there stays to the letter.
  void expectAllIsLeft(const std::map<std::string, std::string>& before) {
    // Walks over what was there before, so objects that the import has added are not looked at. An
    // object under another handle counts as gone, because the handle is part of the key.
    const auto after = savedObjects();
    for (const auto& [object, lines] : before) {
      const auto left = after.find(object);
      if (left == after.end()) {
        ADD_FAILURE() << object << " is gone:\n" << lines;
      } else {
        // For the two kinds that grow, the old text has to be the beginning of the new one. With
        // "a, b" before, "a, b, c" passes, while "a, c, b" fails: new entries may follow the old
        // ones but not come between them.
        const bool grows = object.starts_with("KyDbDictionary") || object.starts_with("KyDbSortentsTable");
        EXPECT_EQ(grows ? left->second.substr(0, lines.size()) : left->second, lines) << object;
      }
    }
  }

  // Adds up the inserts over the blocks. The ids have to come from the same drawing, as
  // referencesTo is asked of its database.
  static std::size_t insertsOf(const MsReferenceBlocks& blocks, const Drawing& in) {
    std::size_t count = 0;
    for (KyDbObjectId block : blocks) count += in.database.referencesTo(block).size();
    return count;
  }
  // Counts visible lines from (2, 0, 0) to (3, 0, 0). That is where a line of length 1 from the
  // origin of a referenced file shows under an insert at (2, 0, 0), be the file attached, bound or
  // overlaid.
  static std::ptrdiff_t gatesIn(const Drawing& in) {
    return std::ranges::count_if(visibleLines(in.database), [](const ShownLine& line) {
      return shows({line}, {2, 0, 0}, {3, 0, 0});
    });
  }

  // The other options keep their defaults. DGNConvertItem and DGNConvertItem2 take the same value
  // directly, as their option number.
  static MsDgnImportOptions intoUsedDrawing() {
    MsDgnImportOptions options;
    options.drawingUse = MsDgnImportOptions::kIntoUsedDrawing;
    return options;
  }
  using Convert = std::function<Status(DgnItemHandle, KyDbDatabase&)>;
  // Opens the first item of site.dgn for reading and leaves the conversion to the caller's
  // function. The status is kept until the item and then its file are closed, so a conversion that
  // fails does not leave them open for the next call.
  Status convertItem(const Convert& convert, Drawing& into) const {
    const DgnFileHandle file = DGNLoadFile(path(L"site.dgn"), {}, dgnaccess::kRead, 1);
    const DgnItemHandle item = DGNGetItem(file, 0);
    const Status status = convert(item, into.database);
    EXPECT_TRUE(succeeded(DGNCloseItem(item)) && succeeded(DGNCloseFile(file)));
    return status;
  }
  // Takes the entry that binds what the design refers to, whereas DGNConvertItemEx attaches it.
  Status convertItem(std::uint32_t option, Drawing& into) const {
    return convertItem([&](DgnItemHandle item, KyDbDatabase& target) { return DGNConvertItem(item, option, &target); },
                       into);
  }

  // The conversion happens within nextEntities, so the loop has nothing to do but call it until it
  // has no more. Without a filer the loop ends at once and the answer is Busy, which fails the
  // caller's check instead of passing as an empty import.
  static Status byFiler(DgnItemHandle item, const MsDgnImportOptions& options, KyDbDatabase* into) {
    DgnFiler* filer = InitializeDgnFiler(item, options, &into);
    KyArray<KyDbObjectId> ids;
    std::uint32_t level = 0;
    for (HSLAttributes* attributes = nullptr; filer && filer->nextEntities(ids, level, attributes);) continue;
    UninitializeDgnFiler(filer);
    return filer ? Status::Ok : Status::Busy;
  }

  // How long its linetype shows on each dashed entity from this handle on.
  static std::string dashScales(const KyDbDatabase& in, std::uint64_t from) {
    // The scale of an entity and that of its drawing multiply, so the product is what counts: 1
    // times 1 and 20 times 0.05 give the same text. Entities without dashes are left out. The
    // stream writes six digits, which keeps rounding noise out of the comparison.
    std::ostringstream scales;
    for (std::uint64_t handle = from; handle < in.nextHandle(); ++handle) {
      const auto* entity = kydbPeek<KyDbEntity>(in.idOf(handle));
      if (entity && !dashesOf(entity->linetype()).empty())
        scales << entity->isA()->name() << ' ' << entity->linetypeScale() * in.ltscale() << '\n';
    }
    return scales.str();
  }
};

}  // namespace

// Runs each test twice, for a design of version 7 and one of version 8.
INSTANTIATE_TEST_SUITE_P(Versions, UsedDrawing, testing::Bool());

TEST_P(UsedDrawing, KeepsAllThatWasThere) {
  makeDesign();
  makeUsersDrawing();
  const MsDgnImportOptions options = intoUsedDrawing();
  // Later rounds import into a drawing that has this design already. The comparison is with the
  // state right before, so what an earlier round brought has to stay as well.
  for (int time = 0; time < 3; ++time) {
    const auto before = savedObjects();
    ASSERT_EQ(importFile(path(L"site.dgn"), drawing, options), Status::Ok);
    expectAllIsLeft(before);
    (void)forEachRecord<KyDbLayerTable, KyDbLayerTableRecord>(
        drawing.database, [](auto& layer) { return layer.setColor(KyCmColor::fromIndex(5)), Status::Ok; },
        OpenMode::Write);
    // Taken after the layers have turned to color 5, those that the import has just brought
    // included. Bringing the same design again must not set them back to its own colors.
    const auto colored = savedObjects();
    ASSERT_EQ(convertItem(options.drawingUse, drawing), Status::Ok);
    expectAllIsLeft(colored);
  }
}

TEST_P(UsedDrawing, KeepsItsReferencesBesideTheDesignsThatAreBoundWhateverTheOption) {
  makeDesign();
  makeUsersDrawing();
  ASSERT_EQ(importFile(path(L"site.dgn"), drawing), Status::Ok);  // from now on it shows the gate that designs attach
  Drawing other;
  // This drawing has a reference of its own but no gate yet, while the user's already shows the
  // gate. The design's gate has to be bound in both cases, with nothing to reuse and with a
  // reference to the same file at hand.
  attach(other, L"garden.dwg", L"garden");
  for (Drawing* into : {&drawing, &other}) {
    const MsReferenceBlocks before = findReferenceBlocks(into->database);
    const std::size_t inserts = insertsOf(before, *into);
    const std::ptrdiff_t gates = gatesIn(*into);
    // Passes 0 and not kIntoUsedDrawing.
    EXPECT_EQ(convertItem(0, *into), Status::Ok);
    // An attached gate would add a block to those found here, or an insert to one of them. A bound
    // one does neither, so one more visible line is what tells that it has come.
    EXPECT_EQ(findReferenceBlocks(into->database), before);
    EXPECT_EQ(insertsOf(before, *into), inserts);
    EXPECT_EQ(gatesIn(*into), gates + 1);
  }
}

// The next house in the row has a plan of that name, too, and the user works on its site.
TEST_P(UsedDrawing, IsNoneToTakeReferencesOfOthersFrom) {
  for (const wchar_t* house : {L"seven", L"nine"}) {
    std::filesystem::create_directory(folder() + "/" + KyString(house).toUtf8());
    Drawing plan, site;
    // The line is 9 long in house nine and 7 in seven, so that its length tells whose plan was
    // read.
    plan.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{house == KyString(L"nine") ? 9.0 : 7.0, 0, 0}));
    ASSERT_EQ(plan.database.saveAs(path(house + KyString(L"\\plan.dwg"))), Status::Ok);
    const KyDbObjectId reference = attach(site, house + KyString(L"\\plan.dwg"), L"plan");
    const KyDbObjectId block = kydbPeek<KyDbBlockReference>(reference)->block();
    // Replaces the path that attach wrote by the bare file name. Both sites then name the same
    // plan.dwg, and just the folder of the drawing tells which one is meant.
    ASSERT_EQ(Drawing::write<KyDbBlockTableRecord>(block)->setPathName(L"plan.dwg"), Status::Ok);
    ASSERT_EQ(site.database.saveAs(path(house + KyString(L"\\site.dwg"))), Status::Ok);
  }
  // Made empty because readDwgFile fills it.
  KyDbDatabase other(KyDbDatabase::Contents::Empty);
  ASSERT_EQ(other.readDwgFile(path(L"nine\\site.dwg")), Status::Ok);
  // The working drawing claims to lie in seven while the exported one comes from nine. If the
  // export looked beside the working drawing, it would find a plan of the right name and the wrong
  // length.
  drawing.database.setFilename(path(L"seven\\site.dwg"));
  hostServices().setWorkingDatabase(&drawing.database);
  ASSERT_EQ(DGNExport(path(L"out.dgn").c_str(), {}, &other, nullptr, GetParam()), Status::Ok);
  Drawing plan;
  ASSERT_EQ(importFile(path(L"plan.dgn"), plan), Status::Ok);
  EXPECT_NEAR(onlyOf<KyDbLine>(entitiesOf(plan.database.modelSpaceId())).endPoint().x, 9, 1e-3);
}

// In blocks, in what is bound, and in what the host draws itself, such as dimensions, as well.
TEST_P(UsedDrawing, KeepsItsLinetypeScaleAndTheDesignItsDashes) {
  makeDesign();
  using Road = std::function<Status(DgnItemHandle, const MsDgnImportOptions&, KyDbDatabase*)>;
  const std::pair<const char*, Road> kRoads[] = {
      {"attached", [](auto item, const auto& options, auto* into) { return DGNConvertItemEx(item, &options, into); }},
      {"bound",
       [](auto item, const auto& options, auto* into) { return DGNConvertItem(item, options.drawingUse, into); }},
      {"element by element", byFiler}};
  for (const auto& [name, road] : kRoads) {
    SCOPED_TRACE(name);
    std::string scales[2];
    // First into a new drawing as the measure, then into one in use whose scale is 0.05. The index
    // of scales is the flag itself.
    for (const bool isInUse : {false, true}) {
      constexpr double kUsers = 0.05;
      Drawing into;
      ASSERT_EQ(into.database.setLtscale(isInUse ? kUsers : 1), Status::Ok);
      // Taken before the conversion, so that dashScales leaves out what the drawing had from the
      // start.
      const std::uint64_t from = into.database.nextHandle();
      const MsDgnImportOptions options = isInUse ? intoUsedDrawing() : MsDgnImportOptions();
      ASSERT_EQ(convertItem([&](auto item, auto& drawing) { return road(item, options, &drawing); }, into), Status::Ok);
      // In use, the user's 0.05 has to stand; in the other run the scale may be anything else,
      // such as the design's.
      EXPECT_EQ(into.database.ltscale() == kUsers, isInUse);
      scales[isInUse] = dashScales(into.database, from);
    }
    // Entities are listed by handle, so their classes and order have to agree too. A dash that
    // shows with 2.5 in the new drawing needs a scale of 50 on its entity where the drawing has
    // 0.05.
    EXPECT_EQ(scales[0], scales[1]);
  }
}

TEST_P(UsedDrawing, ShowsDashesAsLongAsTheDesignHasThemBesideItsOwnOfTheSameName) {
  const WithLineStyleTranslator translator;
  // Copies the two linetype files of the module into the support folder that the constructor has
  // chosen for the test.
  for (const std::string name : {"/support/default.lin", "/support/defaultiso.lin"})
    std::filesystem::copy_file(toLinuxPath(moduleFolder()) + name, folder() + name);
  Drawing site;
  ASSERT_EQ(site.database.setLtscale(2), Status::Ok);
  const KyDbObjectId dashed = addLinetype(site, L"DASHED", {0.5, -0.25});
  auto line = std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{9, 1, 0});
  ASSERT_TRUE(succeeded(line->setLinetype(dashed)) && succeeded(line->setLinetypeScale(3)));
  site.add(std::move(line));
  ASSERT_EQ(DGNExport(path(L"site.dgn").c_str(), {}, &site.database, nullptr, GetParam()), Status::Ok);

  for (const bool isInMetres : {true, false}) {
    Drawing mine;
    ASSERT_EQ(mine.database.setLtscale(0.05), Status::Ok);
    // In this run the user has a DASHED of his own with dashes of 7. The design's has to get in
    // beside it, not be taken for it; in the other run the name is free.
    if (isInMetres) addLinetype(mine, L"DASHED", {7, -7});
    const MsDgnConvertItemOptions options{.masterUnits = isInMetres};
    const auto convert = [&](DgnItemHandle item, KyDbDatabase& into) {
      return DGNConvertItem2(item, MsDgnImportOptions::kIntoUsedDrawing, &into, &options, nullptr, nullptr);
    };
    // The second pass meets the linetype that the first has brought, and has to show the same
    // length with it.
    for (int time = 0; time < 2; ++time) ASSERT_EQ(convertItem(convert, mine), Status::Ok);
    const std::vector<const KyDbEntity*> lines = entitiesOf(mine.database.modelSpaceId());
    EXPECT_EQ(lines.size(), 2u);
    for (const KyDbEntity* one : lines) {
      // Ensures one dash and one gap before the first is read below.
      ASSERT_EQ(kydbPeek<KyDbLinetypeTableRecord>(one->linetype())->numDashes(), 2);
      const double length = dashesOf(one->linetype())[0] * one->linetypeScale() * mine.database.ltscale();
      // A dash of 0.5 at entity scale 3 and drawing scale 2 shows 3 long in the design. In master
      // units it stays 3, in sub units it becomes 3000, though the scale of the drawing is 0.05.
      EXPECT_NEAR(length, 0.5 * 3 * 2 * (isInMetres ? 1 : 1000), 1e-6) << isInMetres;
    }
  }
}

// The blocks of the host's arrowheads are there already, one arrow size long.
TEST_P(UsedDrawing, GetsTicksAsLongAsANewDrawingDoes) {
  // Returns nothing, as ASSERT_EQ needs in a lambda. The dimension is closed at its end, before
  // the drawing is exported or converted into.
  const auto addDimension = [](Drawing& to, double y, double tick) {
    const KyDbObjectId id = to.add(
        std::make_unique<KyDbAlignedDimension>(KyGePoint3d{0, y, 0}, KyGePoint3d{7, y, 0}, KyGePoint3d{0, y + 1, 0}));
    const auto dimension = Drawing::write<KyDbDimension>(id);
    ASSERT_EQ(dimension->setDimblk(L"_OBLIQUE"), Status::Ok);
    dimension->setDimasz(tick), dimension->setDimtxt(tick);
  };
  Drawing site, fresh;
  addDimension(site, 0, 0.3);
  ASSERT_EQ(DGNExport(path(L"site.dgn").c_str(), {}, &site.database, nullptr, GetParam()), Status::Ok);
  // Brings the arrowhead block into the user's drawing before the import. At y -9000 it stays
  // clear of the design's dimension, which starts at y 0 and has, with 1000 sub units to the unit,
  // ticks of 300 too.
  addDimension(drawing, -9000, 300);
  const MsDgnConvertItemOptions inSubUnits{.masterUnits = false};
  for (Drawing* into : {&fresh, &drawing, &drawing}) {  // twice: all of it lies in one place
    const auto convert = [&](DgnItemHandle item, KyDbDatabase& target) {
      return DGNConvertItem2(item, MsDgnImportOptions::kIntoUsedDrawing, &target, &inSubUnits, nullptr, nullptr);
    };
    ASSERT_EQ(convertItem(convert, *into), Status::Ok);
  }
  const ShownDrawing asNew(fresh.database), asUsed(drawing.database);
  // Two empty drawings would agree, so something has to show first.
  ASSERT_FALSE(asNew.isEmpty());
  for (const auto& [at, what] : asNew.missingFrom(asUsed)) ADD_FAILURE() << "lost " << what;
  // The fresh drawing now gets the user's dimension as well, and is looked at anew because asNew
  // was taken without it. What the used drawing still shows beyond that has come from the import.
  addDimension(fresh, -9000, 300);
  for (const auto& [at, what] : asUsed.missingFrom(ShownDrawing(fresh.database))) ADD_FAILURE() << "new " << what;
}

TEST_P(UsedDrawing, GetsTheOverlaysOfADesignOrANoteOfThem) {
  Drawing fence, site;
  fence.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0}));
  ASSERT_EQ(fence.database.saveAs(path(L"fence.dwg")), Status::Ok);
  KyDbObjectId block;
  ASSERT_EQ(overlayXref(&site.database, path(L"fence.dwg"), L"fence", block), Status::Ok);
  site.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{2, 0, 0}, block));
  ASSERT_EQ(DGNExport(path(L"site.dgn").c_str(), {}, &site.database, nullptr, GetParam()), Status::Ok);
  // Notes are gathered while the import runs. In version 8 the overlay is left out and named in a
  // note, as fence.dgn; in version 7 its line shows at the insert, and there is no note.
  const auto notes = notesOf([&] { EXPECT_EQ(importFile(path(L"site.dgn"), drawing, intoUsedDrawing()), Status::Ok); });
  EXPECT_EQ(gatesIn(drawing), GetParam() ? 0 : 1);
  EXPECT_EQ(notes, GetParam() ? std::vector{L"References were left out: 1 (" + path(L"fence.dgn") + L")."}
                              : std::vector<KyString>());
}

TEST_P(UsedDrawing, GetsNoLayersFromADesignThatShowsIt) {
  makeUsersDrawing();
  // The design names house.dwg as its attachment, so the file has to lie beside it.
  ASSERT_EQ(drawing.database.saveAs(path(L"house.dwg")), Status::Ok);
  Plan{.lines = {{{0, 0, 0}, {1, 0, 0}}}, .attachments = {{.file = "house.dwg"}}}.save(path(L"site.dgn"), GetParam());
  Drawing other;
  for (Drawing* into : {&drawing, &other}) {
    const std::size_t before = entitiesOf(into->database.modelSpaceId()).size();
    ASSERT_EQ(convertItem(MsDgnImportOptions::kIntoUsedDrawing, *into), Status::Ok);
    // The design's own line is the one entity that comes, into the drawing that it shows as well
    // as into another: there is no insert for the reference.
    EXPECT_EQ(entitiesOf(into->database.modelSpaceId()).size(), before + 1);
    (void)forEachRecord<KyDbLayerTable, KyDbLayerTableRecord>(into->database, [](const auto& layer) {
      // Layers of a referenced or bound drawing carry its name in front, so one that begins with
      // house would have come from the attachment.
      EXPECT_FALSE(layer.name().startsWith(L"house")) << layer.name().toUtf8();
      return Status::Ok;
    });
  }
}

// Where a mapping setup names them; what has no entry gets its own.
TEST_P(UsedDrawing, TakesLevelsOnItsLayersAndLineStylesAsItsLinetypes) {
  // Two levels that show have entries, One for a layer of the user in other case and Two for its
  // own name; Three has none. Off and Frozen name the user's layer too, but the design hides them.
  useMappingSetup({{L"One", L"a-walls"}, {L"Two", L"Two"}, {L"Off", L"A-Walls"}, {L"Frozen", L"A-Walls"}},
                  {{L"3", L"Hidden edge"}});
  Drawing site;
  // The linetype DGN3 stands for line style 3, which the setup gives as Hidden edge.
  const KyDbObjectId dashed = addLinetype(site, L"DGN3", {1, -1});
  for (const KyString name : {L"One", L"Two", L"Three", L"Off", L"Frozen"}) {
    const auto record = addRecord<KyDbLayerTableRecord>(site, SymbolTable::Layer, name);
    record->setIsOff(name == L"Off");
    ASSERT_EQ(record->setIsFrozen(name == L"Frozen"), Status::Ok);
    const KyDbObjectId layer = record->objectId();
    const auto line =
        Drawing::write<KyDbLine>(site.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0})));
    ASSERT_TRUE(succeeded(line->setLayer(layer)) && succeeded(line->setLinetype(dashed)));
  }
  ASSERT_EQ(DGNExport(path(L"site.dgn").c_str(), {}, &site.database, nullptr, GetParam()), Status::Ok);

  for (const KyString name : {L"A-Walls", L"Two", L"Three"})
    addRecord<KyDbLayerTableRecord>(drawing, SymbolTable::Layer, name);
  const KyDbObjectId own = addLinetype(drawing, L"Hidden edge", {2, -2});
  MsDgnImportOptions options = intoUsedDrawing();
  options.mappingSetupName = L"Office";
  ASSERT_EQ(importFile(path(L"site.dgn"), drawing, options), Status::Ok);
  std::vector<KyString> layers;
  for (const KyDbEntity* line : entities()) {
    layers.push_back(line->layerName());
    // The user's linetype itself has to be used, not a copy beside it, whichever layer the line
    // came onto.
    EXPECT_EQ(line->linetype(), own) << line->linetypeName().toUtf8();
  }
  // One lands on A-Walls, found despite the case. Two and Three meet layers of their name and get
  // _1 beside them. Off and Frozen share A-Walls_1, since hiding them on A-Walls would hide the
  // user's own lines.
  EXPECT_EQ(layers, (std::vector<KyString>{L"A-Walls", L"Two_1", L"Three_1", L"A-Walls_1", L"A-Walls_1"}));
}

TEST_P(UsedDrawing, ShowsWhatComesOntoItsLayersWithTheDashesOfTheLayer) {
  if (!GetParam()) GTEST_SKIP() << "elements of version 7 have line styles of their own";
  useMappingSetup({{L"Walls", L"A-Walls"}});
  Drawing site;
  // The lines get no linetype of their own and so take Fence from their layers. Walls has an entry
  // in the setup, Doors has none.
  const KyDbObjectId dashed = addLinetype(site, L"Fence", {1, -1});
  for (const KyString name : {L"Walls", L"Doors"}) {
    const auto layer = addRecord<KyDbLayerTableRecord>(site, SymbolTable::Layer, name);
    ASSERT_EQ(layer->setLinetype(dashed), Status::Ok);
    const auto line =
        Drawing::write<KyDbLine>(site.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0})));
    ASSERT_EQ(line->setLayer(layer->objectId()), Status::Ok);
  }
  ASSERT_EQ(DGNExport(path(L"site.dgn").c_str(), {}, &site.database, nullptr, true), Status::Ok);

  MsDgnImportOptions options = intoUsedDrawing();
  options.mappingSetupName = L"Office";
  for (const bool isFiler : {false, true}) {
    Drawing mine;
    ASSERT_EQ(mine.database.setLtscale(0.05), Status::Ok);
    // The layer of the user is locked and has no dashes. The import has to put a line on it and
    // leave the lock.
    addRecord<KyDbLayerTableRecord>(mine, SymbolTable::Layer, L"A-Walls")->setIsLocked(true);
    const auto convert = [&](DgnItemHandle item, KyDbDatabase& into) {
      return isFiler ? byFiler(item, options, &into) : DGNConvertItemEx(item, &options, &into);
    };
    ASSERT_EQ(convertItem(convert, mine), Status::Ok);
    const std::vector<const KyDbEntity*> lines = entitiesOf(mine.database.modelSpaceId());
    ASSERT_EQ(lines.size(), 2u);
    EXPECT_EQ(std::pair(lines[0]->layerName(), lines[0]->linetypeScale()), std::pair(KyString(L"A-Walls"), 1.0));
    // Doors comes as a layer with the design's dashes, so its line needs 1 / 0.05 = 20 to show
    // them at their length. The line on A-Walls follows the user's layer and keeps 1.
    EXPECT_NEAR(lines[1]->linetypeScale(), 20, 1e-9) << isFiler;
    EXPECT_TRUE(kydbPeek<KyDbLayerTableRecord>(lines[0]->layer())->isLocked());
  }
}

// Of the entity, of its layer, or of its block's insert and the layer of that.
TEST_P(UsedDrawing, ShowsLineStylesInTheLinetypesThatTheUserChoseAsHisOwnLines) {
  useMappingSetup({}, {{L"Fence", L"Hidden edge"}, {L"3", L"Hidden edge"}});
  Drawing site;
  const KyDbObjectId fence = addLinetype(site, L"Fence", {1, -1}), other = addLinetype(site, L"DGN2", {1, -1}),
                     third = addLinetype(site, L"DGN3", {1, -1});
  const auto layer = addRecord<KyDbLayerTableRecord>(site, SymbolTable::Layer, L"Garden");
  ASSERT_EQ(layer->setLinetype(fence), Status::Ok);
  // In this order: dashed by its layer with Fence, dashed by itself with style 3, and with style
  // 2, which has no entry. The checks below go by that order.
  for (const KyDbObjectId linetype : {site.database.byLayerLinetypeId(), third, other}) {
    const auto line =
        Drawing::write<KyDbLine>(site.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0})));
    ASSERT_TRUE(succeeded(line->setLayer(layer->objectId())) && succeeded(line->setLinetype(linetype)));
  }
  const KyDbObjectId garden = layer->objectId();
  // Closed here and not at the end of the test, so that the layer is not open for writing during
  // the export. Its id has been kept for the insert.
  layer->close();
  const KyDbObjectId gate = site.addBlock(L"Gate"),
                     leaf = site.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0}), gate),
                     insert = site.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{5, 0, 0}, gate));
  // The leaf takes its linetype from the insert, which has style 3. The second line in the block
  // lies on layer 0 and so follows the insert's layer, Garden, with Fence. Both end in a linetype
  // that the user chose.
  ASSERT_EQ(Drawing::write<KyDbLine>(leaf)->setLinetype(site.database.byBlockLinetypeId()), Status::Ok);
  ASSERT_EQ(Drawing::write<KyDbBlockReference>(insert)->setLinetype(third), Status::Ok);
  ASSERT_EQ(Drawing::write<KyDbBlockReference>(insert)->setLayer(garden), Status::Ok);
  site.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{2, 0, 0}), gate);  // by layer, on "0"
  ASSERT_EQ(DGNExport(path(L"site.dgn").c_str(), {}, &site.database, nullptr, GetParam()), Status::Ok);

  ASSERT_EQ(drawing.database.setLtscale(0.05), Status::Ok);
  addLinetype(drawing, L"Hidden edge", {6.35, -3.175});
  MsDgnImportOptions options = intoUsedDrawing();
  options.mappingSetupName = L"Office";
  for (const auto& convert :
       std::initializer_list<Convert>{[&](auto item, auto&into) { return DGNConvertItemEx(item, &options, &into); },
                                      [&](auto item, auto&into) { return byFiler(item, options, &into); }}) {
    // The second conversion goes into the same drawing, so the new entities are counted from here:
    // three lines and the insert.
    const std::size_t before = entities().size();
    ASSERT_EQ(convertItem(convert, drawing), Status::Ok);
    const std::vector<const KyDbEntity*> lines = entities();
    ASSERT_EQ(lines.size(), before + 4);
    EXPECT_EQ(lines[before]->linetypeScale(), 1);
    EXPECT_EQ(lines[before + 1]->linetypeScale(), 1);
    // Style 2 keeps the design's length, 1 / 0.05 = 20. The two before it show in the user's
    // Hidden edge and have 1, as a line that he draws himself.
    EXPECT_NEAR(lines[before + 2]->linetypeScale(), 20, 1e-9);
    if (before != 0) continue;  // element by element blocks come before what shows them
    const KyDbObjectId block = onlyOf<KyDbBlockReference>({lines[before + 3]}).block();
    EXPECT_EQ(entitiesOf(block).size(), 2u);
    for (const KyDbEntity* line : entitiesOf(block)) EXPECT_EQ(line->linetypeScale(), 1);
  }
}

TEST_P(UsedDrawing, HidesOfTheLevelsOnOneLayerThoseThatTheDesignHides) {
  useMappingSetup({{L"Off", L"All"}, {L"Walls", L"All"}, {L"Frozen", L"All"}, {L"Old", L"Store"}});
  Drawing site;
  for (const KyString name : {L"Off", L"Walls", L"Frozen", L"Old"}) {
    const auto layer = addRecord<KyDbLayerTableRecord>(site, SymbolTable::Layer, name);
    // Off and Old are switched off and Frozen is frozen, so both ways to hide a level are tried.
    // Walls alone shows.
    layer->setIsOff(name == L"Off" || name == L"Old");
    ASSERT_EQ(layer->setIsFrozen(name == L"Frozen"), Status::Ok);
    const KyDbObjectId line = site.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0}));
    ASSERT_EQ(Drawing::write<KyDbLine>(line)->setLayer(layer->objectId()), Status::Ok);
  }
  ASSERT_EQ(DGNExport(path(L"site.dgn").c_str(), {}, &site.database, nullptr, GetParam()), Status::Ok);
  MsDgnImportOptions options;
  options.mappingSetupName = L"Office";
  ASSERT_EQ(importFile(path(L"site.dgn"), drawing, options), Status::Ok);
  std::vector<std::pair<KyString, bool>> layers;
  for (const KyDbEntity* line : entities()) {
    const auto* layer = kydbPeek<KyDbLayerTableRecord>(line->layer());
    layers.emplace_back(layer->name(), !layer->isOff() && !layer->isFrozen());
  }
  // All has to show for Walls, so Off and Frozen go to a hidden All_1 that they share. Old is the
  // sole level for Store, which can be hidden itself and needs no second layer.
  EXPECT_EQ(layers, (std::vector<std::pair<KyString, bool>>{
                        {L"All_1", false}, {L"All", true}, {L"All_1", false}, {L"Store", false}}));
}
