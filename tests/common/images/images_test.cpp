// Images of both versions in a drawing.
#include <filesystem>
#include <set>

#include "core/session/module_state.h"
#include "tests/support/conversion_fixture.h"
#include "tests/support/images.h"

class Images : public ConversionFixture {};

// The logo on each sheet: who moves the file has one path to mend.
TEST_F(Images, OfOneFileHaveOneDefinition) {
  loadImageModule();
  setImageModuleLoaded(true);
  // Both files are called logo.bmp, so definitions must be told apart by the whole path and not by
  // the name.
  for (const KyString office : {L"ours", L"theirs"}) {
    std::filesystem::create_directory(folder() + "/" + office.toUtf8());
    const KyString logo = path(office + L"/logo.bmp");
    writeBitmap(logo, 200, 100);
    for (int sheet = 0; sheet < 3; ++sheet) (void)addImage(drawing, logo);
  }
  for (const Version version : {Version::V7, Version::V8}) {
    std::map<KyString, std::set<KyDbObjectId>> definitions;
    for (const KyDbEntity* entity : goAndComeBack(version, false, drawing)) {
      // The cast to a reference throws if anything but an image comes back.
      const KyDbObjectId id = dynamic_cast<const KyDbRasterImage&>(*entity).definition();
      definitions[kydbPeek<KyDbRasterImageDef>(id)->sourceFileName()].insert(id);
    }
    ASSERT_EQ(definitions.size(), 2u);
    // The set swallows repeated ids, so a size of 1 means that the three sheets share one
    // definition.
    for (const auto& [file, ids] : definitions) EXPECT_EQ(ids.size(), 1u) << file.toUtf8();
  }
}
