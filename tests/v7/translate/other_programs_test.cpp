// Designs as other programs write them show what they show when this project has written them.
#include <map>

#include "tests/support/rich_drawing.h"
#include "tests/support/shown_drawing.h"
#include "tests/support/v7_import.h"

namespace {

class OtherPrograms : public V7Import {
 protected:
  Drawing& shownBy(const V7Design& design, Drawing& drawing) {
    EXPECT_EQ(import(design, drawing), Status::Ok);
    return drawing;
  }
};

// Imports one design twice, as the export wrote it and as likeOtherPrograms gives it, and compares
// what the two drawings show. Differences are gathered by kind, so a kind fails once for each
// place.
TEST_F(OtherPrograms, EveryKindShowsTheSameFlatAndOnASlope) {
  const KyGeMatrix3d slope = KyGeMatrix3d::rotation(0.7, KyGeVector3d{3, 1, 0.4}.normal());
  for (const KyGeMatrix3d& place : {KyGeMatrix3d(), slope}) {
    Drawing source, own, foreign;
    const std::vector<std::string> kinds = fillWithEveryKind(source, place);
    ASSERT_EQ(DGNExport(target().c_str(), {}, &source.database, nullptr, false), Status::Ok);
    V7Design design = V7Design::read(target());
    const ShownDrawing before(shownBy(design, own).database);
    const ShownDrawing after(shownBy(design.likeOtherPrograms(), foreign).database);

    std::map<std::string, std::string> wrong;
    const auto note = [&](const std::string& how, const std::vector<ShownDrawing::Mark>& marks) {
      for (const auto& [at, what] : marks) {
        // Kinds are known by where they lie on the flat, so a mark from the slope is turned back
        // first. Each kind keeps the first mark lost and the first one new.
        std::string& text = wrong[richKindAt(kinds, KyGePoint3d(at).transformBy(place.inverse()))];
        if (text.find(how) == std::string::npos) text += how + what + "; ";
      }
    };
    // missingFrom looks one way, hence both directions.
    note("lost ", before.missingFrom(after));
    note("new ", after.missingFrom(before));
    for (const auto& [kind, what] : wrong) ADD_FAILURE() << kind << ": " << what;
  }
}

}  // namespace
