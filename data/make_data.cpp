// make_data FOLDER writes the seeds that new design files begin with, the support files of the host, and a sample
// design.
#include <cstdio>
#include <exception>
#include <filesystem>

#include "data/site_plan.h"
#include "data/support_files.h"
#include "data/v8_design.h"
#include "platform/system/paths.h"

int main(int count, char** texts) {
  if (count != 2) {
    std::fputs("make_data FOLDER\n", stderr);
    return 2;
  }
  try {
    std::filesystem::create_directories(std::string(texts[1]) + "/v7");  // seeds of other versions have the same names
    const KyString folder = toWindowsPath(texts[1]) + L"\\";
    const V7Design::Units units{.uorPerSub = 10};  // so that the design plane spans 400 km
    V7Design(false, units).save(folder + L"v7\\seed2d.dgn");
    V7Design(true, units).save(folder + L"v7\\seed3d.dgn");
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
