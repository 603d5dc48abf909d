// Designs that attach each other and drawings with external references, as dgnio converts them from file to file.
#pragma once

#include <filesystem>
#include <numbers>
#include <set>

#include "data/drawing.h"
#include "data/v8_design.h"
#include "platform/dgn/file/attachment.h"
#include "platform/host/database/db_filter.h"
#include "platform/host/database/db_layout.h"
#include "platform/host/database/db_xref.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_underlay.h"
#include "tests/support/attached_plans.h"
#include "tests/support/dgnio_program.h"
#include "tests/support/host_fixture.h"

using Lines = std::vector<ShownLine>;
using Names = std::set<std::string>;
inline constexpr double kQuarter = std::numbers::pi / 2;

// The corners run counterclockwise from the lower left, and the first is not repeated at the end:
// box(-1, -1, 4, 4) gives (-1,-1), (4,-1), (4,4), (-1,4).
inline std::vector<KyGePoint2d> box(double left, double bottom, double right, double top) {
  return {{left, bottom}, {right, bottom}, {right, top}, {left, top}};
}

// The ring is given in the plane across normal. A failed ASSERT leaves just this helper, and the
// test that called it goes on.
inline void clip(KyDbObjectId reference, const std::vector<KyGePoint2d>& ring, bool isInverted = false,
                 const KyGeVector3d& normal = {0, 0, 1}) {
  KyArray<KyGePoint2d> points;
  points.items() = ring;
  auto filter = std::make_unique<KyDbSpatialFilter>();
  ASSERT_EQ(filter->setDefinition(points, normal, 0, 1e300, 1e300, true), Status::Ok);
  ASSERT_EQ(filter->setInverted(isInverted), Status::Ok);
  ASSERT_EQ(KyDbIndexFilterManager::addFilter(Drawing::write<KyDbBlockReference>(reference).get(), filter.get()),
            Status::Ok);
  // The unique_ptr owns the filter until addFilter has succeeded, so an early return through
  // ASSERT frees it. From here on the opened handle holds it.
  const KyDbOpened<KyDbSpatialFilter> closes(filter.release());
}

// The first layout gets this size. -> the block of its paper
inline KyDbObjectId layOutPaper(Drawing& drawing, double width, double height) {
  KyDbObjectId paper;
  const KyDbObjectId blocks = drawing.database.symbolTableId(SymbolTable::Block);
  EXPECT_EQ(kydbPeek<KyDbBlockTable>(blocks)->getAt(L"*Paper_Space", paper), Status::Ok);
  const auto layout = Drawing::write<KyDbLayout>(kydbPeek<KyDbBlockTableRecord>(paper)->layout());
  EXPECT_EQ(layout->initialize(), Status::Ok);
  EXPECT_EQ(kydbSetPaperSize(layout.get(), width, height), Status::Ok);
  return paper;
}

inline KyDbObjectId addUnderlay(Drawing& drawing, const KyString& file) {
  KyDbOpened<KyDbDictionary> named(drawing.database.namedObjectsId(), OpenMode::Write);
  const KyString key = KyDbUnderlayDefinition::dictionaryKey(KyDbDgnDefinition::desc());
  KyDbObjectId dictionary;
  // The first underlay of a drawing finds no dictionary and makes it; later ones add to that one.
  // A test may name a file that does not exist yet.
  if (failed(named->getAt(key, dictionary))) {
    dictionary = named->setAt(key, std::make_unique<KyDbDictionary>())->objectId();
  }
  auto definition = std::make_unique<KyDbDgnDefinition>();
  definition->setSourceFileName(file), definition->setUseMasterUnits(true);
  // The number of entries is the next free key: "0", then "1", as long as none is removed. The
  // temporary that reads the dictionary ends with this statement, before the next one opens it for
  // writing.
  const KyString name = std::to_wstring(KyDbOpened<KyDbDictionary>(dictionary, OpenMode::Read)->entries().size());
  const KyDbObjectId id =
      KyDbOpened<KyDbDictionary>(dictionary, OpenMode::Write)->setAt(name, std::move(definition))->objectId();
  auto underlay = std::make_unique<KyDbDgnReference>();
  underlay->setDefinition(id), underlay->setIsOn(true);
  return drawing.add(std::move(underlay));
}

// The parameter picks the version of the designs: true for V8, false for V7. The steps of a test
// hand their results on as files in one folder, so the checks see what the program left on disk.
class References : public HostFixture, public testing::WithParamInterface<bool> {
 protected:
  bool isV8() const { return GetParam(); }
  void save(const Plan& plan, const KyString& name) const { plan.save(path(name), isV8()); }

  // What the program prints; it must end with that code.
  std::string run(const std::string& arguments, int code = 0) const {
    auto [exitCode, text] = runDgnio(folder(), arguments);
    EXPECT_EQ(exitCode, code) << arguments << ": " << text;
    return text;
  }
  // Into the folder "out", and from there into "out/back.dwg".
  std::string exportAndImport(const std::string& name, const std::string& options = "") const {
    // Nothing happens when the folder is there, so a test can call this repeatedly. The options
    // reach the export alone. An empty result means that neither run had anything to tell.
    std::filesystem::create_directory(folder() + "/out");
    const std::string notes = run("export " + name + " out/main.dgn " + (isV8() ? "--v8 " : "--v7 ") + options);
    return notes + run("import out/main.dgn out/back.dwg");
  }

  // Must run before all(). Each call replaces the database before it, and the pointers that all()
  // gave out die with that one.
  const KyDbDatabase& open(const KyString& name) {
    opened = std::make_unique<KyDbDatabase>(KyDbDatabase::Contents::Empty);
    if (failed(opened->readDwgFile(path(name)))) throw std::runtime_error(name.toUtf8() + " cannot be read");
    EXPECT_EQ(kydbResolveCurrentXRefs(opened.get()), Status::Ok);
    return *opened;
  }
  template <class T>
  std::vector<const T*> all(KyDbObjectId block = {}) const {
    std::vector<const T*> found;
    for (KyDbObjectId id : kydbPeek<KyDbBlockTableRecord>(block.isNull() ? opened->modelSpaceId() : block)->entityIds())
      if (const T* entity = kydbPeek<T>(id)) found.push_back(entity);
    return found;
  }
  // Drawn coordinates times unit must give the expected ones: with 0.0254, a drawing in inches
  // that has 100 matches 2.54 metres. Start and end are not interchangeable. The drawing stays
  // open afterwards for all().
  void expectPicture(const KyString& name, const Lines& expected, double unit = 1.0) {
    const Lines lines = visibleLines(open(name));
    std::ostringstream text;
    for (const ShownLine& line : lines) {
      text << "\n" << line.start.x << " " << line.start.y << " - " << line.end.x << " " << line.end.y;
    }
    EXPECT_EQ(lines.size(), expected.size()) << name.toUtf8() << text.str();
    for (const ShownLine& wanted : expected) {
      const auto isIt = [&](const ShownLine& line) {
        return (line.start.toVector() * unit - wanted.start.toVector()).length() < 1e-3 &&
               (line.end.toVector() * unit - wanted.end.toVector()).length() < 1e-3;
      };
      EXPECT_TRUE(std::ranges::any_of(lines, isIt))
          << name.toUtf8() << " lacks " << wanted.start.x << " " << wanted.start.y << text.str();
    }
  }
  Names files(const std::string& below = "") const {
    Names names;
    for (const auto& entry : std::filesystem::directory_iterator(folder() + "/" + below)) {
      names.insert(entry.path().filename());
    }
    return names;
  }

  // The site, in feet, stands twice in the plan: twice as large and turned; and clipped, so that the tree is cut off.
  void savePlan() const {
    save({.lines = {{{0, 0, 0}, {0, 1, 0}}}}, L"tree.dgn");
    save({.lines = {{{1, 1, 0}, {3, 1, 0}}, {{1, 2, 0}, {3, 2, 0}, 2}, {{1, 3, 0}, {3, 3, 0}, 3}},
          .attachments = {{.file = "tree.dgn", .at = {8, 1, 0}}},
          .isInFeet = true},
         L"site.dgn");
    const PlanAttachment site{.file = "site.dgn", .from = {1, 1, 0}, .levelsOff = {2, 3}, .isInFeet = true};
    PlanAttachment turned = site, clipped = site;
    // A point p of the site lands at (20, 10) + 2 * turned(p - (1, 1)). The end (3, 1) is (2, 0)
    // away from the start, (0, 2) after the quarter turn, and so comes to (20, 14).
    turned.at = {20, 10, 0}, turned.angle = kQuarter, turned.scale = 2;
    // The clip counts from the point where the attachment stands, so it reaches from x = 39 to 44.
    // The tree would come at x = 47.
    clipped.at = {40, 0, 0}, clipped.clip = box(-1, -1, 4, 4);
    save({.lines = {{{0, 0, 0}, {5, 0, 0}}}, .attachments = {turned, clipped}}, L"plan.dgn");
  }
  // A V7 file does not show the references of its references.
  Lines planPicture() const {
    // The plan's own line comes first, and tests that skip references take it by its index. The
    // tree at (8, 1) - (8, 2) in the site becomes (20, 24) - (18, 24) in the turned copy.
    Lines lines{{{0, 0, 0}, {5, 0, 0}}, {{20, 10, 0}, {20, 14, 0}}, {{40, 0, 0}, {42, 0, 0}}};
    if (isV8()) lines.push_back({{20, 24, 0}, {18, 24, 0}});
    return lines;
  }

  // A drawing with one line, which the other one attaches as "part".
  KyDbObjectId attachPart(Drawing& to, const ShownLine& line, std::int16_t lunits = 2) const {
    Drawing part;
    (void)part.database.setLunits(lunits);
    part.add(std::make_unique<KyDbLine>(line.start, line.end));
    EXPECT_EQ(part.database.saveAs(path(L"part.dwg")), Status::Ok);
    KyDbObjectId block;
    // The block shows nothing until a reference to it is added. Each call writes part.dwg anew, so
    // a folder holds one part at a time.
    EXPECT_EQ(attachXref(&to.database, path(L"part.dwg"), L"part", block), Status::Ok);
    return block;
  }

  std::unique_ptr<KyDbDatabase> opened;
};

inline const Plan kOneLine{.lines = {{{0, 0, 0}, {1, 0, 0}}}};
