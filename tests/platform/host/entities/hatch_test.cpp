#include "platform/host/entities/db_hatch.h"

#include <filesystem>

#include "data/drawing.h"
#include "platform/host/runtime/services.h"
#include "tests/support/host_fixture.h"

namespace {

using Hatch = HostFixture;

}  // namespace

TEST_F(Hatch, TakesItsPatternFromTheFileForTheMeasurementOfItsDrawing) {
  std::filesystem::create_directory(folder() + "/support");
  hostServices().setRootFolders(path(L""), path(L""));
  writeFile(L"support/default.pat", "*WALL\n0, 0,0, 0,0.5\n");
  writeFile(L"support/defaultiso.pat", "*WALL\n0, 0,0, 0,12.7\n");
  for (const auto& [measurement, spacing] : {std::pair{0, 0.5}, {1, 12.7}}) {
    Drawing drawing;
    ASSERT_EQ(drawing.database.setMeasurement(static_cast<std::int16_t>(measurement)), Status::Ok);
    const auto hatch = Drawing::write<KyDbHatch>(drawing.add(std::make_unique<KyDbHatch>()));
    ASSERT_EQ(hatch->setPattern(HatchPatternType::PreDefined, L"WALL"), Status::Ok);
    double angle, baseX, baseY, offsetX, offsetY;
    std::vector<double> dashes;
    ASSERT_EQ(hatch->getPatternDefinitionAt(0, angle, baseX, baseY, offsetX, offsetY, dashes), Status::Ok);
    EXPECT_EQ(offsetY, spacing);
  }
}
