// make_data FOLDER writes the seeds that new design files begin with, and a sample design.
#include <cstdio>
#include <exception>

#include "data/site_plan.h"
#include "platform/system/paths.h"

int main(int count, char** texts) {
  if (count != 2) {
    std::fputs("make_data FOLDER\n", stderr);
    return 2;
  }
  try {
    const KyString folder = toWindowsPath(texts[1]) + L"\\";
    V7Design(false).save(folder + L"seed2d.dgn");
    V7Design(true).save(folder + L"seed3d.dgn");
    makeSitePlan().save(folder + L"site-plan.dgn");
    return 0;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "make_data: %s: %s\n", texts[1], error.what());
    return 1;
  }
}
