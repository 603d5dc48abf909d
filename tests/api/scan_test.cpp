// Looking into designs and drawings before they are converted.
#include "platform/host/database/db_layout.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_parts.h"
#include "platform/host/entities/db_spline.h"
#include "tests/support/v7_import.h"

namespace {

// findings() and scanDrawing() expect the call itself to succeed, so a test of a failing scan
// calls DGNScanDgn directly.
class Scan : public V7Import {
 protected:
  KyString save(const KyString& name, const V7Design& design) {
    design.save(path(name));
    return path(name);
  }
  static std::uint32_t findings(const KyString& design, const KyString& model = KyString()) {
    std::uint32_t found = 0;
    EXPECT_EQ(DGNScanDgn(design, nullptr, model, 1, found), Status::Ok);
    return found;
  }
  DwgScanResult scanDrawing(std::uint32_t flags = 0) {
    DwgScanResult result{};
    EXPECT_EQ(DGNScanDwg(&drawing.database, flags, result), Status::Ok);
    return result;
  }
};

}  // namespace

TEST_F(Scan, ADesignTellsWhetherItHoldsAnything) {
  EXPECT_EQ(findings(save(L"empty.dgn", V7Design())), 0u);
  const KyString plan = save(L"plan.dgn", V7Design().add(v7words::line({}, {0, 0, 0}, {9, 9, 0})));
  EXPECT_EQ(findings(plan), dgnscan::kConvertible);
  EXPECT_EQ(findings(plan, L"DEFAULT"), dgnscan::kConvertible);
  // A missing model is a finding, not a failure: the call still returns Ok.
  EXPECT_EQ(findings(plan, L"Cellar"), dgnscan::kModelMissing);

  writeFile(L"letter.txt", "no design");
  std::uint32_t found = 0;
  EXPECT_EQ(DGNScanDgn(path(L"letter.txt"), nullptr, KyString(), 1, found), Status::InvalidInput);
  // The finding is set even though the call fails.
  EXPECT_EQ(found, dgnscan::kUnreadable);
}

TEST_F(Scan, ADrawingTellsHowMuchOfItConverts) {
  EXPECT_EQ(scanDrawing(), DwgScanResult::NothingToExport);
  // The drawing is kept from scan to scan, so each result covers all that was added before: a
  // region alone converts to nothing, and the line then makes it some.
  drawing.add(std::make_unique<KyDbRegion>());
  EXPECT_EQ(scanDrawing(), DwgScanResult::NothingConverts);
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0}));
  EXPECT_EQ(scanDrawing(), DwgScanResult::SomeConverts);
}

TEST_F(Scan, WhatOneVersionTakesConverts) {
  drawing.add(std::make_unique<KyDbHelix>());
  EXPECT_EQ(scanDrawing(), DwgScanResult::AllConverts);
}

TEST_F(Scan, BlocksAndPaperCountWhenTheyAreUsedAndAReferenceMayShowItself) {
  const KyDbObjectId block = drawing.addBlock(L"Tank"), outside = drawing.addBlock(L"Site");
  // The region lies in a block that nothing refers to yet, so it doesn't count until the reference
  // is added.
  drawing.add(std::make_unique<KyDbRegion>(), block);
  EXPECT_EQ(scanDrawing(), DwgScanResult::NothingToExport);
  drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), block));
  EXPECT_EQ(scanDrawing(), DwgScanResult::NothingConverts);

  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0}), outside);
  // The block refers to itself, so a scan that follows references must not go round forever.
  drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), outside), outside);
  drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), outside));
  // The path makes this block an external reference. Its line is then left out with flags 0 and
  // counted with 1.
  ASSERT_EQ(Drawing::write<KyDbBlockTableRecord>(outside)->setPathName(L"site.dwg"), Status::Ok);
  EXPECT_EQ(scanDrawing(), DwgScanResult::NothingConverts);
  EXPECT_EQ(scanDrawing(1), DwgScanResult::SomeConverts);

  const KyDbObjectId paper = record<KyDbBlockTableRecord>(SymbolTable::Block, L"*Paper_Space")->objectId();
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0}), paper);
  // Gives both sides of the sheet one size. With 0 the line on the paper isn't counted, with 297
  // it is.
  const auto setPaper = [&](double size) {
    return kydbSetPaperSize(Drawing::write<KyDbLayout>(kydbPeek<KyDbBlockTableRecord>(paper)->layout()).get(), size,
                            size);
  };
  ASSERT_EQ(setPaper(0), Status::Ok);
  EXPECT_EQ(scanDrawing(), DwgScanResult::NothingConverts);
  ASSERT_EQ(setPaper(297), Status::Ok);
  EXPECT_EQ(scanDrawing(), DwgScanResult::SomeConverts);
}

TEST_F(Scan, AReferenceIsFollowedWhenAllOfItIsThere) {
  save(L"model.dgn", V7Design().add(v7words::plainElement(19, 1, {1, 2, 3, 4})));  // a solid
  // The length is stored apart from the name, which has nine letters. With 9000 it runs past the
  // element, so the solid in model.dgn isn't found, but the attachment still counts as
  // convertible.
  const auto site = [](std::uint16_t nameBytes) {
    const v7words::Words body = v7words::join({{nameBytes}, v7words::ansi("model.dgn", 9)});
    return V7Design().add(v7words::element(5, {.level = 9}, body));
  };
  EXPECT_EQ(findings(save(L"site.dgn", site(9))), dgnscan::kConvertible | dgnscan::kSolids);
  EXPECT_EQ(findings(save(L"site.dgn", site(9000))), dgnscan::kConvertible);
  std::vector<std::uint8_t> cut = site(9).bytes();
  cut.resize(cut.size() - 6);  // within the name
  writeFile(L"site.dgn", std::string(cut.begin(), cut.end()));
  // The cut leaves the only element incomplete, so the design counts as empty and the scan still
  // succeeds.
  EXPECT_EQ(findings(path(L"site.dgn")), 0u);
}
