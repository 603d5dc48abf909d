// Takes an office's drawing through design files and back, as a user does with the program, and tells what shows no
// longer, or anew.
#pragma once

#include <filesystem>

#include "tests/support/chance/office_plan.h"
#include "tests/support/shown_drawing.h"

struct Difference {
  std::string what;  // "lost a curve ... of colour ... on Walls"
  KyGePoint3d at;    // the first
  int count = 1;
};

std::unique_ptr<KyDbDatabase> openDrawing(const std::filesystem::path& file);  // with its references
constexpr double kShownTolerance = 4e-3;
void addDifferences(std::vector<Difference>& found, const std::string& where, const ShownDrawing& before,
                    const ShownDrawing& after, double tolerance = kShownTolerance);

class PlanTrip {
 public:
  // Against another build's program: what shows is compared with what that one makes of the drawing.
  PlanTrip(bool isV8, std::filesystem::path folder, std::string against = {})
      : m_isV8(isV8), m_folder(std::move(folder)), m_against(std::move(against)) {}

  // None when all shows as it did. Odd seeds make two trips. The folder then holds the drawing, "plan.dwg", and what
  // became of it, "1/plan.dgn" and "1/plan.dwg".
  std::vector<Difference> differences(std::uint64_t seed, const Switches& switches);
  const std::string& notes() const { return m_notes; }  // of the last one

  // The fewest switches that still show a difference.
  Switches reduce(std::uint64_t seed, Switches switches);

 private:
  bool isTold(const std::string& difference) const;
  std::unique_ptr<OfficePlan> makePlan(std::uint64_t seed, const Switches& switches);  // saved in the folder
  std::vector<Difference> compare(const OfficePlan& plan, int trips);
  // -> where the drawing that came back lies; empty when the program fails
  std::string travel(const OfficePlan& plan, int trips, const std::string& program, const std::string& folder);
  bool run(const std::string& program, const std::string& arguments);

  bool m_isV8;
  std::filesystem::path m_folder;
  std::string m_against, m_notes;
};
