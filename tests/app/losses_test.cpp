// What a conversion leaves out or changes, as the user of the program is told of it. A new kind of loss gets its line
// in the table here.
#include <filesystem>

#include "data/drawing.h"
#include "data/v8_design.h"
#include "platform/dgn/element/handler.h"
#include "platform/host/database/db_layout.h"
#include "platform/host/entities/db_parts.h"
#include "tests/support/dgnio_program.h"
#include "tests/support/host_fixture.h"

namespace {

class Losses : public HostFixture {
 protected:
  using Make = std::function<void()>;
  Make drawing(void (*fill)(Drawing& plan)) const {
    return [this, fill] {
      Drawing plan;
      fill(plan);
      ASSERT_EQ(plan.database.saveAs(path(L"plan.dwg")), Status::Ok);
    };
  }
  Make design(void (*fill)(V8Design& plan)) const {
    return [this, fill] {
      V8Design plan;
      fill(plan);
      plan.save(path(L"plan.dgn"));
    };
  }
};

void addRegion(Drawing& plan) { plan.add(std::make_unique<KyDbRegion>()); }

void addEmptyViewport(Drawing& plan) {
  KyDbObjectId layout, sheet;
  ASSERT_EQ(KyDbLayoutManager().createLayout(L"A3", layout, sheet, &plan.database), Status::Ok);
  for (const double size : {100.0, 100.0, 0.0}) {  // the first is the sheet's own
    auto viewport = std::make_unique<KyDbViewport>();
    (void)viewport->setWidth(size), (void)viewport->setHeight(size);
    plan.add(std::move(viewport), sheet);
  }
}

void addSurface(V8Design& plan) {
  EditElementHandle surface = plan.line({0, 0, 0}, {9, 0, 0});
  surface.GetElementDataP()->type = 18;
  plan.add(surface);
}

}  // namespace

TEST_F(Losses, AreToldWithTheirNumber) {
  const std::string noCounterpart = "Entities of a kind that design files lack were left out: 1 (KyDbRegion).\n";
  const struct {
    const char* command;
    Make make;
    std::string note;
  } kLosses[] = {
      {"export plan.dwg plan.dgn --v7", drawing(addRegion), noCounterpart},
      {"export plan.dwg plan.dgn --v8", drawing(addRegion), noCounterpart},
      {"export plan.dwg plan.dgn --v8", drawing(addEmptyViewport),
       "Viewports without size or scale were left out: 1.\n"},
      {"import plan.dgn plan.dwg", design(addSurface), "Elements that cannot be read were left out: 1.\n"},
  };
  for (const auto& [command, make, note] : kLosses) {
    make();
    EXPECT_EQ(runDgnio(folder(), command), std::pair(0, note)) << command;
  }
}

TEST_F(Losses, TheSitePlanHasNone) {
  const std::filesystem::path program = std::filesystem::read_symlink("/proc/self/exe").parent_path();
  std::filesystem::copy_file(program / "site-plan.dgn", folder() + "/site-plan.dgn");
  for (const char* command : {"import site-plan.dgn site.dwg", "export site.dwg site.dgn --v8",
                              "import site.dgn again.dwg", "export again.dwg again.dgn"}) {
    EXPECT_EQ(runDgnio(folder(), command), std::pair(0, std::string())) << command;
  }
}
