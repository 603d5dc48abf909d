/*
 * Plays some months of a project with six sheets in two houses. deliver writes the designs of a
 * month, import runs the program on them, and findWrong reads the drawings back and compares them
 * with what m_sheets says is attached. Lines are the marks: the height tells which sheet or hand
 * drew one, and the length tells the month, so a line that is missing, stale or out of place can
 * be named. play holds the order, and the methods share m_month, which deliver raises first, and
 * m_isReplacing.
 */
#include "tests/support/chance/project_play.h"

#include <algorithm>
#include <cmath>
#include <future>

#include "data/drawing.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/database/db_xref.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/system/paths.h"
#include "tests/support/attached_plans.h"
#include "tests/support/dgnio_program.h"

namespace fs = std::filesystem;

namespace {

constexpr int kWork = 100, kByHand = 200;  // heights of what the office draws

PlanLine lineAt(int height, int length) { return {{0, 1.0 * height, 0}, {1.0 * length, 1.0 * height, 0}}; }

// Sheets 0 to 5 have the heights 1 to 6, well below the 100 and 200 of the office; findWrong takes
// the 1 off again.
int heightOf(std::size_t sheet) { return static_cast<int>(sheet) + 1; }

}  // namespace

ProjectPlay::ProjectPlay(std::uint64_t seed, bool isV8, fs::path folder)
    : m_chance(seed),
      m_isV8(isV8),
      m_isForeign(m_chance.happens(0.5)),
      m_isNewFolder(m_chance.happens(0.5)),
      m_isFlat(m_chance.happens(0.5)),
      m_isAtOnce(m_chance.happens(0.3)),
      m_folder(std::move(folder)) {
  for (const std::string house : {"H1", "H2"}) {
    const std::size_t first = m_sheets.size();
    for (const std::string name : {"cellar", "ground", "site"}) {
      Sheet sheet{.house = house, .name = name, .attached = {}, .isByName = name == "site" || m_chance.happens(0.4)};
      // A sheet attaches none but earlier ones of its own house: the site of H2, sheet 5, may
      // attach 3 and 4. So there are no cycles, and reachOf comes to an end.
      for (std::size_t other = first; other < m_sheets.size(); ++other)
        if (m_chance.happens(0.7)) sheet.attached.push_back(other);
      m_sheets.push_back(sheet);
    }
  }
}

// Below the folder of the office's own plans, if they lie in one: from there the way to the owner's drawings leads to
// them.
std::string ProjectPlay::source(const Sheet& sheet) const {
  return (m_isFlat ? "office/" : "in/") + (m_isNewFolder ? std::to_string(m_month) + "/" : "") + sheet.house + "/" +
         sheet.name + ".dgn";
}

// In one folder the second house has its name before those of its plans.
std::string ProjectPlay::target(const Sheet& sheet) const {
  const std::string place = !m_isFlat ? sheet.house + "/" : sheet.house == "H1" ? "" : "H2-";
  return "office/" + place + sheet.name + ".dwg";
}

std::string ProjectPlay::plot(const Sheet& site) const {
  const fs::path drawing = target(site);
  return drawing.parent_path() / ("plot-" + drawing.filename().string());
}

void ProjectPlay::run(const std::string& arguments) {
  const auto [code, text] = runDgnio(m_folder, arguments);
  // Noted before the throw, so that calls() holds the failed run too.
  m_calls += "dgnio " + arguments + "\n" + text;
  if (code != 0) throw std::runtime_error("dgnio " + arguments + ": " + text);
}

// As another program writes them, or made of drawings into a folder below these, which the office doesn't get.
void ProjectPlay::deliver() {
  ++m_month;
  const auto windows = [&](const std::string& file) { return toWindowsPath((m_folder / file).string()); };
  for (std::size_t i = 0; i < m_sheets.size(); ++i) {
    const Sheet& sheet = m_sheets[i];
    fs::create_directories((m_folder / source(sheet)).parent_path());
    const PlanLine line = lineAt(heightOf(i), m_month);
    if (m_isForeign) {
      Plan plan{.lines = {line}};
      for (const std::size_t other : sheet.attached)
        plan.attachments.push_back({.file = m_sheets[other].name + ".dgn"});
      plan.save(windows(source(sheet)), m_isV8);
      continue;
    }
    fs::create_directories(m_folder / "owner" / sheet.house / "dgn");
    Drawing drawing;
    drawing.add(std::make_unique<KyDbLine>(line.start, line.end));
    // Attached sheets come earlier in m_sheets, so their drawings are saved by now.
    for (const std::size_t other : sheet.attached) {
      KyDbObjectId block;
      const std::string& name = m_sheets[other].name;
      (void)attachXref(&drawing.database, windows("owner/" + sheet.house + "/" + name + ".dwg"),
                       KyString::fromUtf8(name), block);
      drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), block));
    }
    const std::string file = "owner/" + sheet.house + "/" + sheet.name + ".dwg";
    (void)drawing.database.saveAs(windows(file));
    const std::string made = "owner/" + sheet.house + "/dgn/" + sheet.name + ".dgn";
    run("export " + file + " " + made + (m_isV8 ? " --v8" : " --v7") + " --overwrite");
  }
  // A foreign delivery made nothing here, so nothing is copied over what it saved.
  for (const Sheet& sheet : m_sheets) {
    const fs::path made = m_folder / "owner" / sheet.house / "dgn" / (sheet.name + ".dgn");
    if (fs::exists(made)) fs::copy_file(made, m_folder / source(sheet), fs::copy_options::overwrite_existing);
  }
  fs::remove_all(m_folder / "owner");
}

void ProjectPlay::import(bool onlySites) {
  std::vector<std::future<std::pair<int, std::string>>> runs;
  for (const Sheet& sheet : m_sheets) {
    if (!sheet.isByName || (onlySites && sheet.name != "site")) continue;
    const std::string arguments =
        "import " + source(sheet) + " " + target(sheet) + (m_isReplacing ? " --overwrite" : "");
    // In a flat project the targets share one folder, and the runs stay one after the other even
    // with m_isAtOnce.
    if (!m_isAtOnce || m_isFlat) {
      run(arguments);
    } else {
      m_calls += "dgnio " + arguments + " &\n";
      // The task works on a copy of the arguments and calls runDgnio, not run, so m_calls is
      // changed by the calling thread alone.
      runs.push_back(std::async(std::launch::async, [=, this] { return runDgnio(m_folder, arguments); }));
    }
  }
  for (auto& one : runs)
    if (const auto [code, text] = one.get(); code != 0) throw std::runtime_error("dgnio, at once: " + text);
}

void ProjectPlay::drawByHand(const std::string& file, const Height& line) const {
  const KyString path = toWindowsPath((m_folder / file).string());
  // An existing drawing is read into an empty database and gets one more line; a new one starts
  // with the default contents.
  KyDbDatabase drawing(fs::exists(m_folder / file) ? KyDbDatabase::Contents::Empty : KyDbDatabase::Contents::Default);
  if (fs::exists(m_folder / file)) (void)drawing.readDwgFile(path);
  const KyDbOpened<KyDbBlockTableRecord> model(drawing.modelSpaceId(), OpenMode::Write);
  const PlanLine drawn = lineAt(line.first, line.second);
  (void)model->append(std::make_unique<KyDbLine>(drawn.start, drawn.end));
  (void)drawing.saveAs(path);
}

void ProjectPlay::plotByHand(const Sheet& site) const {
  KyDbDatabase drawing(KyDbDatabase::Contents::Empty);
  (void)drawing.readDwgFile(toWindowsPath((m_folder / target(site)).string()));
  Drawing plotted;
  for (const KyDbObjectId id : kydbPeek<KyDbBlockTable>(drawing.symbolTableId(SymbolTable::Block))->recordIds()) {
    const auto* attached = kydbPeek<KyDbBlockTableRecord>(id);
    // A block without a path is no reference. The others are attached anew by the same path, and
    // since the plot lies in the site's folder, a relative one leads to the same place.
    if (attached->path().isEmpty()) continue;
    const KyDbObjectId block = plotted.addBlock(attached->name());
    (void)Drawing::write<KyDbBlockTableRecord>(block)->setPathName(attached->path());
    plotted.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), block));
  }
  (void)plotted.database.saveAs(toWindowsPath((m_folder / plot(site)).string()));
}

std::set<ProjectPlay::Height> ProjectPlay::shownBy(const std::string& file) const {
  KyDbDatabase drawing(KyDbDatabase::Contents::Empty);
  (void)drawing.readDwgFile(toWindowsPath((m_folder / file).string()));
  (void)kydbResolveCurrentXRefs(&drawing);
  std::set<Height> found;
  for (const auto& [start, end] : visibleLines(drawing))
    found.emplace(std::lround(start.y), std::lround(std::abs(end.x - start.x)));
  return found;
}

// If sheet 2 attaches 1, and 1 attaches 0, the result for 2 is 1 and 2, or 0, 1 and 2 when deep.
std::set<std::size_t> ProjectPlay::reachOf(std::size_t sheet, bool isDeep) const {
  std::set<std::size_t> found{sheet};
  for (const std::size_t other : m_sheets[sheet].attached) {
    found.insert(other);
    if (isDeep) found.merge(reachOf(other, true));
  }
  return found;
}

// A design of version 7 shows only what it attaches itself, but the drawings that it becomes may show more.
std::string ProjectPlay::findWrong() const {
  for (std::size_t i = 0; i < m_sheets.size(); ++i) {
    if (!m_sheets[i].isByName) continue;
    const std::string where = "month " + std::to_string(m_month) + ": " + target(m_sheets[i]);
    const std::set<Height> shown = shownBy(target(m_sheets[i]));
    // What has to show: for version 8 the nested references too, for version 7 the direct ones.
    for (const std::size_t other : reachOf(i, m_isV8))
      if (!shown.contains({heightOf(other), m_month})) return where + " lacks " + source(m_sheets[other]);
    // What may show: lines of this month from a sheet within the deep reach, and the office's work
    // at heights from 100 to 199, of whatever month. Height 3 stands for sheet 2.
    for (const auto& [height, length] : shown) {
      const bool isKnown = height >= kWork && height < kByHand;
      if (!isKnown && (length != m_month || !reachOf(i, true).contains(static_cast<std::size_t>(height) - 1)))
        return where + " shows " + std::to_string(height) + " of month " + std::to_string(length);
    }
    // includes needs sorted ranges, which sets are. The plot may show less than the site, such as
    // none of the work drawn into it, but nothing beyond it.
    if (m_isReplacing && fs::exists(m_folder / plot(m_sheets[i])) &&
        !std::ranges::includes(shown, shownBy(plot(m_sheets[i]))))
      return where + " and " + plot(m_sheets[i]) + " show different plans";
  }
  return {};
}

std::string ProjectPlay::play() {
  const std::string own = m_isFlat ? "office/ground.dwg" : "office/H2/ground.dwg";
  // Sheet 1 is the ground of H1 and sheet 4 that of H2, whose target is own. If it isn't imported
  // by name, a drawing made by hand lies there before the first import and has to stay as it is.
  const Sheet& ground = m_sheets[m_isFlat ? 1 : 4];
  for (const char* house : {"H1", "H2"}) fs::create_directories(m_folder / "office" / house);
  if (!ground.isByName) drawByHand(own, {kByHand, 1});
  // What comes into the same folder replaces the last delivery only with leave; elsewhere it can be forgotten.
  Chance memory = m_chance.branch("memory");
  const bool isForgetful = m_isNewFolder && memory.happens(0.5);
  for (int delivery = 0; delivery < (isForgetful ? 4 : 3); ++delivery) {
    deliver();
    m_isReplacing = !isForgetful || memory.happens(0.5);
    import(false);
    if (std::string wrong = findWrong(); !wrong.empty()) return wrong;
    // The office draws into what came, then the sites are imported again. The other sheets have to
    // keep the line at height 100 with this month's length; the sites are left out of that check,
    // being imported a second time.
    for (const Sheet& sheet : m_sheets)
      if (sheet.isByName) drawByHand(target(sheet), {kWork, m_month});
    import(true);
    if (std::string wrong = findWrong(); !wrong.empty()) return wrong + ", after work";
    for (const Sheet& sheet : m_sheets)
      if (sheet.isByName && sheet.name != "site" && !shownBy(target(sheet)).contains({kWork, m_month}))
        return "month " + std::to_string(m_month) + ": the work in " + target(sheet) + " is lost";
    // Made once, in month 1, so that later months test whether an old plot still shows the present
    // plans.
    for (const Sheet& sheet : m_sheets)
      if (m_month == 1 && sheet.name == "site") plotByHand(sheet);
  }
  if (!ground.isByName && shownBy(own) != std::set<Height>{{kByHand, 1}}) return own + ", drawn by hand, is lost";
  return {};
}
