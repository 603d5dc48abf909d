// make_data FOLDER writes the seeds that new design files begin with, the support files of the host, and a sample
// design.
#include <cstdio>
#include <exception>
#include <filesystem>

#include "data/site_plan.h"
#include "data/support_files.h"
#include "data/v8_design.h"
#include "platform/system/paths.h"

namespace {

// What whoever draws on in another program begins with: views of some size, scales of 1 and letters that can be seen.
// Digitizer and level settings stand in every design, here empty ones; an export keeps them.
V7Design v7Seed(bool is3D, const V7Design::Units& units) {
  using namespace v7words;
  constexpr int kDigitizer = 8, kLevelSymbology = 10;
  V7Design seed(is3D, units);
  for (std::size_t view = 0; view < 8; ++view)
    seed.setHeaderWords(46 + 118 * view + 22, join({integer(117715), integer(91206)}));
  const int master = units.subPerMaster * units.uorPerSub;
  const Words one = vax(1), size = integer(master), noSettings(754);
  seed.setHeaderWords(1108, integer((std::int64_t{1} << 32) / master));  // in the design plane
  seed.setHeaderWords(1124, join({vax(0), one, one, one, one, one}));    // an angle and scales
  seed.setHeaderWords(1172, join({size, size, integer(master / 2)}));    // of texts
  return seed.add(plainElement(kDigitizer, 0, noSettings)).add(plainElement(kLevelSymbology, 0, noSettings));
}

}  // namespace

int main(int count, char** texts) {
  if (count != 2) {
    std::fputs("make_data FOLDER\n", stderr);
    return 2;
  }
  try {
    std::filesystem::create_directories(std::string(texts[1]) + "/v7");  // seeds of other versions have the same names
    const KyString folder = toWindowsPath(texts[1]) + L"\\";
    const V7Design::Units fine{.uorPerSub = 10};  // so that the design plane spans 400 km
    const V7Design::Units coarse{.sub = "cm", .subPerMaster = 100, .uorPerSub = 4};  // 10,000 km
    const V7Design::Units millimetres{.master = "mm", .sub = "um", .uorPerSub = 1};  // 4 km
    const V7Design::Units inches{.master = "in", .sub = "th", .uorPerSub = 100};     // 1 km
    v7Seed(false, fine).save(folder + L"v7\\seed2d.dgn");
    v7Seed(true, fine).save(folder + L"v7\\seed3d.dgn");
    v7Seed(true, coarse).save(folder + L"v7\\coarse.dgn");
    v7Seed(true, millimetres).save(folder + L"v7\\parts-mm.dgn");
    v7Seed(true, inches).save(folder + L"v7\\parts-inch.dgn");
    V8Design(false).save(folder + L"seed2d.dgn");
    V8Design(true).save(folder + L"seed3d.dgn");
    makeSitePlan().save(folder + L"site-plan.dgn");
    writeSupportFiles(std::string(texts[1]) + "/support");
    return 0;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "make_data: %s: %s\n", texts[1], error.what());
    return 1;
  }
}
