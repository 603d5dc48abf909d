// Every kind of entity in every setting: from a drawing on disk through a design file into a drawing on disk, by the
// program, as a user does it. Each kind must show the same afterwards, or its loss must be told.
#include <map>

#include "data/v7_design.h"
#include "data/v8_design.h"
#include "platform/host/database/db_layout.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_face.h"
#include "tests/support/dgnio_program.h"
#include "tests/support/host_fixture.h"
#include "tests/support/images.h"
#include "tests/support/rich_drawing.h"
#include "tests/support/shown_drawing.h"

namespace {

// The values index kSettings, so a new one must stand at the same place in both lists. It also has
// to join the test values at the end of the file, or no test runs it.
enum class Setting {
  Plain,
  InBlock,
  InNestedBlock,
  InRaisedBlock,
  BesideThickSolid,
  OnLayout,
  GlobalOrigin,
  UsedSeed,
  SubUnits,
  Renamed,
  AfterOtherVersion
};
constexpr const char* kSettings[] = {
    "Plain",        "InBlock",  "InNestedBlock", "InRaisedBlock", "BesideThickSolid", "OnLayout",
    "GlobalOrigin", "UsedSeed", "SubUnits",      "Renamed",       "AfterOtherVersion"};

// The kind is compared as a whole with the name that richKindAt() gives for a place, so it must be
// spelled exactly as there.
struct Exception {
  const char* version;
  const char* kind;
  std::vector<Setting> settings;  // none: all
};
// What a design file has no place for, and what is made of it there.
const std::vector<Exception> kChangedByDesign = {
    {"--v7", "a mask between a line and a circle", {}},  // an area in the colour of the background
    {"--v7", "a gradient", {}},                          // a fill of its first colour, and told
    {"--v8", "a wide dashed polyline", {}},              // the standard dashes have no width
};

class EveryKind : public HostFixture, public testing::WithParamInterface<std::tuple<const char*, Setting>> {
 protected:
  EveryKind() { loadImageModule(); }
  std::string version() const { return std::get<0>(GetParam()); }
  bool isV8() const { return version() == "--v8"; }
  bool is(Setting setting) const { return std::get<1>(GetParam()) == setting; }

  // Prints notes only.
  void run(const std::string& arguments) {
    // The texts of successive runs gather in notes, because a loss may be told by the export, by
    // the import or on the detour through the other version.
    const auto [code, text] = runDgnio(folder(), arguments);
    ASSERT_EQ(code, 0) << arguments << ": " << text;
    notes += text;
  }

  // Besides adding the entities, this sets kinds and toCells, by which count() finds the kind that
  // belongs to a place. toCells must undo exactly the placement chosen here, or a loss is laid to
  // the wrong kind.
  void fill(Drawing& drawing) {
    KyGeMatrix3d mirror;
    mirror(0, 0) = -1;
    const KyGeVector3d corner{40, 60, is(Setting::InRaisedBlock) ? 3.0 : 0.0};  // where all else is flat
    // Read it from right to left: x is flipped, then everything turns by 0.6 radians about z, then
    // it moves to the corner.
    const KyGeMatrix3d turn = KyGeMatrix3d::translation(corner) * KyGeMatrix3d::rotation(0.6, {0, 0, 1}) * mirror;
    if (is(Setting::InBlock) || is(Setting::InNestedBlock) || is(Setting::InRaisedBlock)) {
      const KyDbObjectId storey = drawing.addBlock(L"Storey", {7, 3, 0});
      kinds = fillWithEveryKind(drawing, {}, storey);
      KyDbObjectId owner;
      // The house has its base point (-5, 2) put at (1, 2), which shifts its contents by 1 + 5 = 6
      // in x and 2 - 2 = 0 in y. That shift is what toCells holds until the storey is placed.
      if (is(Setting::InNestedBlock)) {
        owner = drawing.addBlock(L"House", {-5, 2, 0});
        drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{1, 2, 0}, owner));
        toCells = KyGeMatrix3d::translation({6, 0, 0});
      }
      auto reference = std::make_unique<KyDbBlockReference>(KyGePoint3d(), storey);
      ASSERT_EQ(reference->setBlockTransform(turn), Status::Ok);
      // The shift of the house stands on the left because it is applied last. The inverse leads
      // from the drawing back into the storey, and it must be taken before the reference is moved
      // from.
      toCells = (toCells * reference->blockTransform()).inverse();
      drawing.add(std::move(reference), owner);
    } else if (is(Setting::OnLayout)) {
      KyDbObjectId id;
      ASSERT_EQ(KyDbLayoutManager().createLayout(L"Cover", id, layoutBlock, &drawing.database), Status::Ok);
      const auto layout = Drawing::write<KyDbLayout>(id);
      ASSERT_EQ(kydbSetPaperSize(layout.get(), 420, 594), Status::Ok);
      ASSERT_EQ(layout->initialize(), Status::Ok);
      drawing.add(std::make_unique<KyDbLine>(KyGePoint3d{0, 0, 0}, KyGePoint3d{15, 9, 0}));
      auto viewport = std::make_unique<KyDbViewport>();
      viewport->setCenterPoint({350, 500, 0});
      viewport->setWidth(40);
      viewport->setHeight(30);
      // At scale 1 the window of 40 by 30 around (8, 5) shows x from -12 to 28 and y from -10 to
      // 20, so the line from (0, 0) to (15, 9) lies wholly inside.
      viewport->setViewCenter({8, 5});
      (void)viewport->setCustomScale(1);
      drawing.add(std::move(viewport), layoutBlock);
      kinds = fillWithEveryKind(drawing, {}, layoutBlock);
    } else {
      const KyGeMatrix3d nationalGrid = KyGeMatrix3d::translation({457000, 5428000, 0});
      // With GlobalOrigin all entities lie millions of units from zero, and seedOption() supplies
      // a seed whose origin is shifted too.
      const KyGeMatrix3d place = is(Setting::GlobalOrigin) ? nationalGrid : KyGeMatrix3d();
      kinds = fillWithEveryKind(drawing, place);
      toCells = place.inverse();
    }
    if (!is(Setting::BesideThickSolid)) return;
    auto column = std::make_unique<KyDbSolid>(KyGePoint3d{-9, 0, 0}, KyGePoint3d{-5, 0, 0}, KyGePoint3d{-9, 4, 0},
                                              KyGePoint3d{-5, 4, 0});
    // The thickness gives the drawing a height, which the comparison of top() and bottom() at the
    // end of the test can check.
    column->setThickness(3);
    drawing.add(std::move(column));
  }

  // Writes seed.dgn and returns the option that names it, or nothing if the export needs no seed.
  // The call is part of the argument of run(), so the seed is on disk before the export starts.
  std::string seedOption() {
    if (is(Setting::GlobalOrigin)) {
      if (isV8()) {
        V8Design seed;
        seed.setGlobalOrigin({1000000, 2000000, 0});
        seed.save(path(L"seed.dgn"));
      } else {
        V7Design seed(false, {.uorPerSub = 10});
        // The two values are the shift from fill() times 10000, negated: 457000 becomes -4.57e9
        // and 5428000 becomes -5.428e10.
        seed.setHeaderWords(1240, v7words::join({v7words::vax(-4.57e9), v7words::vax(-5.428e10)}));
        seed.save(path(L"seed.dgn"));
      }
    } else if (is(Setting::UsedSeed)) {
      Drawing other;
      // The circles stand in block definitions that nothing in this drawing refers to. One that
      // shows up after the round trip points to a definition taken from the seed.
      for (const wchar_t* name : {L"Door", L"Handle", L"Lamp", L"Balloon"}) {
        other.add(std::make_unique<KyDbCircle>(KyGePoint3d{0, 0, 0}, KyGeVector3d{0, 0, 1}, 9), other.addBlock(name));
      }
      EXPECT_EQ(other.database.saveAs(path(L"other.dwg")), Status::Ok);
      run("export other.dwg seed.dgn " + version());
    } else {
      return "";
    }
    return " --seed seed.dgn";
  }

  // "KyDbFace" is told as "(face on layer Doors"
  bool isTold(const std::string& kind) const {
    std::string words;
    for (const char letter : kind.substr(std::string("KyDb").size())) {
      const bool isCapital = std::isupper(letter) != 0;
      // The words already hold small letters, so a capital after any letter starts a new word, but
      // one after a digit does not: "KyDbMText" gives "m text".
      if (isCapital && !words.empty() && std::islower(words.back())) words += ' ';
      words += static_cast<char>(std::tolower(letter));
    }
    // The bracket or comma in front keeps "line" from being found within "polyline", and the blank
    // behind keeps it from matching the start of a longer word.
    return notes.find("(" + words + " ") != std::string::npos || notes.find(", " + words + " ") != std::string::npos;
  }

  // A loss that the program tells, with its kind, is no fault.
  void count(const std::vector<ShownDrawing::Mark>& marks, const std::string& how) {
    for (const auto& [at, what] : marks) {
      // Marks are in coordinates of the drawing, while richKindAt() wants those in which the
      // entities were laid out.
      const std::string kind = richKindAt(kinds, KyGePoint3d(at).transformBy(toCells));
      if (isTold(kind)) continue;
      std::string& found = wrong[kind];
      // One example for each direction is enough, so a kind of which many marks are lost still
      // gives a short message.
      if (found.find(how) != std::string::npos) continue;
      found += how + what + " at " + std::to_string(at.x) + " " + std::to_string(at.y) + "; ";
    }
  }
  bool isChangedByDesign(const std::string& kind) const {
    return std::any_of(kChangedByDesign.begin(), kChangedByDesign.end(), [&](const Exception& one) {
      // On the detour the drawing passes through both versions, so an exception for either one
      // counts: a gradient may change in a --v8 test, since it went through --v7 first.
      const bool isOnTheWay = is(Setting::AfterOtherVersion) || version() == one.version;
      return isOnTheWay && kind == one.kind && (one.settings.empty() || is(one.settings.front()));
    });
  }

  KyDbObjectId layoutBlock;
  std::vector<std::string> kinds;
  // Stays the identity where the entities are added unmoved, as on a layout.
  KyGeMatrix3d toCells;
  std::string notes;
  std::map<std::string, std::string> wrong;
};

// Gives the null id if no layout has more than five entities. That limit passes over layouts that
// hold little or nothing.
KyDbObjectId lastLayoutOf(const KyDbDatabase& database) {
  KyDbObjectId block;
  for (const KyDbObjectId id : kydbPeek<KyDbBlockTable>(database.symbolTableId(SymbolTable::Block))->recordIds()) {
    const auto* record = kydbPeek<KyDbBlockTableRecord>(id);
    if (record->isLayout() && id != database.modelSpaceId() && record->entityIds().size() > 5) block = id;
  }
  return block;
}

}  // namespace

TEST_P(EveryKind, ShowsTheSame) {
  Drawing drawing;
  fill(drawing);
  ASSERT_EQ(drawing.database.saveAs(path(L"plan.dwg")), Status::Ok);
  // The detour writes over plan.dwg, so the comparison needs a copy of the drawing as it was first
  // saved.
  ASSERT_TRUE(std::filesystem::copy_file(folder() + "/plan.dwg", folder() + "/first.dwg"));
  if (is(Setting::AfterOtherVersion)) {
    run(std::string("export plan.dwg other.dgn ") + (isV8() ? "--v7" : "--v8"));
    run("import other.dgn plan.dwg");
  }
  const std::string units = is(Setting::SubUnits) ? " --sub-units" : "";
  run("export plan.dwg plan.dgn " + version() + seedOption() + units);
  std::string design = "plan.dgn";
  // The assignment within the path also changes the name that the import below is given.
  if (is(Setting::Renamed)) std::filesystem::rename(folder() + "/plan.dgn", folder() + "/" + (design = "revised.dgn"));
  // For V7 the sheet is read from a design file of its own, so it comes back as the model and not
  // as a layout. The quotes hold the name with blanks together.
  if (is(Setting::OnLayout) && !isV8()) design = "'plan - Cover.dgn'";
  run("import " + design + " back.dwg" + units);

  KyDbDatabase source(KyDbDatabase::Contents::Empty), back(KyDbDatabase::Contents::Empty);
  ASSERT_EQ(source.readDwgFile(path(L"first.dwg")), Status::Ok);
  ASSERT_EQ(back.readDwgFile(path(L"back.dwg")), Status::Ok);
  const ShownDrawing before(source, is(Setting::OnLayout) ? lastLayoutOf(source) : KyDbObjectId());
  const ShownDrawing after(back, is(Setting::OnLayout) && isV8() ? lastLayoutOf(back) : KyDbObjectId());
  // Two empty pictures would agree, so an empty source must not pass.
  ASSERT_FALSE(before.isEmpty());
  const double tolerance = is(Setting::SubUnits) && !isV8() ? 0.2 : 4e-3;  // that of whole units of resolution
  count(before.missingFrom(after, tolerance), "lost ");
  // The second comparison finds what the round trip added or moved; the first alone would miss
  // additions.
  count(after.missingFrom(before, tolerance), "new ");
  // Once the program has told that thickness is lost, the heights may differ.
  if (notes.find("lost their thickness") == std::string::npos) {
    EXPECT_NEAR(after.bottom(), before.bottom(), tolerance);
    EXPECT_NEAR(after.top(), before.top(), tolerance);
  }
  std::erase_if(wrong, [&](const auto& one) { return isChangedByDesign(one.first); });
  for (const auto& [kind, what] : wrong) ADD_FAILURE() << kind << ": " << what;
}

INSTANTIATE_TEST_SUITE_P(Versions, EveryKind,
                         testing::Combine(testing::Values("--v7", "--v8"),
                                          testing::Values(Setting::Plain, Setting::InBlock, Setting::InNestedBlock,
                                                          Setting::InRaisedBlock, Setting::BesideThickSolid,
                                                          Setting::OnLayout, Setting::GlobalOrigin, Setting::UsedSeed,
                                                          Setting::SubUnits, Setting::Renamed,
                                                          Setting::AfterOtherVersion)),
                         [](const auto& info) {
                           // Cuts the two dashes off, since test names take no dashes: "--v7" and
                           // Plain give "v7Plain".
                           return std::string(std::get<0>(info.param)).substr(2) +
                                  kSettings[static_cast<std::size_t>(std::get<1>(info.param))];
                         });
