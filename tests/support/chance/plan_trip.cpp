/*
 * Saves an office plan into a folder, sends it through the program's export and import once or
 * twice, and lists what shows differently in the drawing that comes back. travel makes the trips,
 * and addDifferences matches the marks of two drawings both ways. With another program given, the
 * result of that one's trips takes the place of the plan as the measure. makePlan empties the
 * folder, so the files of one plan have to be compared before the next is made. reduce repeats all
 * this with fewer switches.
 */
#include "tests/support/chance/plan_trip.h"

#include <algorithm>
#include <fstream>
#include <map>

#include "core/values/units.h"
#include "platform/host/database/db_xref.h"
#include "platform/host/runtime/services.h"
#include "platform/system/paths.h"
#include "tests/support/chance/old_design.h"
#include "tests/support/dgnio_program.h"
#include "tests/support/shown_drawing.h"

namespace {

constexpr int kNestedReferences = 9;
constexpr const char* kOldDesign = "old design";  // lies where the plan is exported to
int tripsOf(std::uint64_t seed) { return 1 + static_cast<int>(seed % 2); }

// What the user is told of, by the beginning of the note, and the difference that it makes.
constexpr std::pair<const char*, const char*> kTold[] = {
    {"Sheets that show no model of the file were left out", "on the sheet"},
};

double metreOf(const KyDbDatabase& drawing) {  // of the design that was replaced, maybe
  double metres = 1;
  if (failed(kydbGetUnitsConversion(drawing.insunits(), insunits::kMetres, metres)))
    throw std::runtime_error("a drawing without a unit");
  return metres;
}

KyDbObjectId paperOf(const KyDbDatabase& drawing) {
  KyDbObjectId id;
  (void)kydbPeek<KyDbBlockTable>(drawing.symbolTableId(SymbolTable::Block))->getAt(L"*Paper_Space", id);
  return id;
}

// Marks alike in text become one Difference: three lost curves of the same description give a
// count of 3 and the place of the first. The prefix is part of the text, so lost and new stay
// apart.
void count(std::vector<Difference>& found, const std::string& how, const std::vector<ShownDrawing::Mark>& marks) {
  for (const auto& [at, what] : marks) {
    const auto known = std::ranges::find(found, how + what, &Difference::what);
    if (known != found.end())
      ++known->count;
    else
      found.push_back({how + what, at});
  }
}

std::string contentOf(const std::filesystem::path& folder) {  // of all drawings in it
  // Sorted by name, since the order of a directory_iterator is unspecified and equal folders have
  // to give equal strings.
  std::map<std::string, std::string> files;
  for (const auto& entry : std::filesystem::directory_iterator(folder)) {
    std::ifstream file(entry.path(), std::ios::binary);
    files[entry.path().filename()].assign(std::istreambuf_iterator<char>(file), {});
  }
  std::string all;
  for (const auto& [name, content] : files) all += name + content;
  return all;
}

}  // namespace

std::unique_ptr<KyDbDatabase> openDrawing(const std::filesystem::path& file) {
  auto drawing = std::make_unique<KyDbDatabase>(KyDbDatabase::Contents::Empty);
  if (failed(drawing->readDwgFile(toWindowsPath(file))) || failed(kydbResolveCurrentXRefs(drawing.get())))
    throw std::runtime_error(file.string() + " cannot be read");
  return drawing;
}

void addDifferences(std::vector<Difference>& found, const std::string& where, const ShownDrawing& before,
                    const ShownDrawing& after, double tolerance) {
  count(found, where + "lost ", before.missingFrom(after, tolerance));
  count(found, where + "new ", after.missingFrom(before, tolerance));
  if (std::abs(before.bottom() - after.bottom()) > tolerance || std::abs(before.top() - after.top()) > tolerance)
    found.push_back({where + "other heights", {0, 0, after.top()}});
}

bool PlanTrip::run(const std::string& program, const std::string& arguments) {
  const auto [code, text] = runDgnio(m_folder, arguments, {}, program);
  m_notes += text;
  return code == 0;
}

std::vector<Difference> PlanTrip::differences(std::uint64_t seed, const Switches& switches) {
  return compare(*makePlan(seed, switches), tripsOf(seed));
}

std::unique_ptr<OfficePlan> PlanTrip::makePlan(std::uint64_t seed, const Switches& switches) {
  std::filesystem::remove_all(m_folder);
  std::filesystem::create_directory(m_folder);
  auto plan = std::make_unique<OfficePlan>(seed, switches, toWindowsPath(m_folder));
  plan->save(L"plan.dwg");
  if (plan->has(kOldDesign)) {
    const bool hasColors = plan->has("colours of the old design");
    // Drawn from the seed and not from the plan, so that the old design stays the same when
    // switches other than its own are left out.
    saveOldDesign(m_isV8, Chance(seed).branch(kOldDesign), hasColors, toWindowsPath(m_folder / "old.dgn"));
  }
  return plan;
}

std::string PlanTrip::travel(const OfficePlan& plan, int trips, const std::string& program, const std::string& folder) {
  m_notes.clear();
  const std::string units = plan.isInSubUnits() ? " --sub-units" : "";
  std::string file = "plan";
  // The first trip makes 1/plan.dgn and 1/plan.dwg of plan.dwg, and the second starts from
  // 1/plan.dwg. Another program's folders are against1 and against2, so both can travel in one
  // folder.
  for (int trip = 1; trip <= trips; ++trip) {
    const std::string place = folder + std::to_string(trip), next = place + "/plan";
    std::filesystem::create_directory(m_folder / place);
    if (plan.has(kOldDesign)) std::filesystem::copy_file(m_folder / "old.dgn", m_folder / (next + ".dgn"));
    const std::string version = m_isV8 ? " --v8 --overwrite" : " --v7 --overwrite";  // the old one may have more models
    if (!run(program, "export " + file + ".dwg " + next + ".dgn" + version + units) ||
        !run(program, "import " + next + ".dgn " + next + ".dwg" + units))
      return {};
    file = next;
  }
  return file;
}

std::vector<Difference> PlanTrip::compare(const OfficePlan& plan, int trips) {
  const bool isSource = m_against.empty();
  // The program under test travels last, so that m_notes, which travel clears, ends with what that
  // one told; isTold and the message of a failure need it.
  const std::string before = isSource ? "plan" : travel(plan, trips, m_against, "against"),
                    after = travel(plan, trips, dgnioProgram(), "");
  if (before.empty() && after.empty()) return {};
  if (after.empty()) return {{"failed: " + m_notes, {}}};
  if (before.empty()) return {{"failed there only", {}}};
  const std::unique_ptr<KyDbDatabase> source = openDrawing(m_folder / (before + ".dwg")),
                                      back = openDrawing(m_folder / (after + ".dwg"));
  // Metres for one unit of a drawing, by which both are brought to metres: 0.001 for a plan with
  // 1000 units to the metre. What came back may have another unit, so it is asked for its own.
  const double metre = 1 / plan.unitsPerMetre(), metreBefore = isSource ? metre : metreOf(*source),
               metreBack = metreOf(*back);
  std::vector<Difference> found;
  addDifferences(found, "", ShownDrawing(*source, {}, metreBefore, isSource && !m_isV8 ? 1 : kNestedReferences),
                 ShownDrawing(*back, {}, metreBack, kNestedReferences));
  // Paper is compared in units of the plan. If that has 1000 to the metre and came back in metres,
  // metreBack / metre is 1000, and the tolerance grows with it from 0.004 to 4.
  if (m_isV8 && plan.has("sheet")) {
    addDifferences(
        found, "on the sheet ", ShownDrawing(*source, paperOf(*source), metreBefore / metre, kNestedReferences),
        ShownDrawing(*back, paperOf(*back), metreBack / metre, kNestedReferences), kShownTolerance * metreBack / metre);
  }
  if (isSource) std::erase_if(found, [&](const Difference& one) { return isTold(one.what); });
  return found;
}

bool PlanTrip::isTold(const std::string& difference) const {
  return std::ranges::any_of(kTold, [&](const auto& one) {
    return m_notes.find(one.first) != std::string::npos && difference.find(one.second) != std::string::npos;
  });
}

// Leaves out halves, quarters and so on, as long as a difference stays, and at last each switch by itself. Many of them
// change nothing in this plan, and the drawing was tried before.
Switches PlanTrip::reduce(std::uint64_t seed, Switches switches) {
  std::map<std::string, bool> known;
  const auto isDifferent = [&](const Switches& fewer) {
    const std::unique_ptr<OfficePlan> plan = makePlan(seed, fewer);
    // The folder is read before compare adds its trips to it. Plans with the same files share one
    // answer, so the programs run once for them.
    const auto [result, isNew] = known.try_emplace(contentOf(m_folder));
    if (isNew) result->second = !compare(*plan, tripsOf(seed)).empty();
    return result->second;
  };
  // Ten switches are tried in blocks of 5, 3, 2 and 1; after 1 comes 0, which ends the loop.
  for (std::size_t size = switches.size() / 2; size > 0; size = size > 1 ? (size + 1) / 2 : 0) {
    // After a block is left out, first stays, because the next block has moved to that place;
    // otherwise it goes past the block that is needed.
    for (std::size_t first = 0; first < switches.size();) {
      const auto from = std::next(switches.begin(), static_cast<std::ptrdiff_t>(first));
      const auto to = std::next(from, static_cast<std::ptrdiff_t>(std::min(size, switches.size() - first)));
      Switches fewer(switches.begin(), from);
      fewer.insert(to, switches.end());
      if (isDifferent(fewer))
        switches = std::move(fewer);
      else
        first += size;
    }
  }
  return switches;
}
