// The program at the command line: what it prints, its exit code, and that it leaves a target alone when it fails.
#include <cstdio>

#include "api/dgnio.h"
#include "data/drawing.h"
#include "data/v7_design.h"
#include "platform/host/database/db_layout.h"
#include "platform/host/entities/db_parts.h"
#include "platform/system/storage.h"
#include "tests/support/dgnio_program.h"
#include "tests/support/drawing_picture.h"
#include "tests/support/host_fixture.h"
#include "tests/support/images.h"
#include "tests/support/picture.h"
#include "tests/support/rich_drawing.h"

namespace {

class Dgnio : public HostFixture {
 protected:
  Dgnio() { V7Design().add(v7words::line({}, {0, 0, 0}, {1000000, 0, 0})).save(path(L"plan.dgn")); }

  // Exit code and everything printed; names of files are those in the test's folder.
  std::pair<int, std::string> run(const std::string& arguments) const { return runDgnio(folder(), arguments); }
};

}  // namespace

TEST_F(Dgnio, TakesADesignToADrawingAndBack) {
  EXPECT_EQ(run("import plan.dgn plan.dwg"), std::pair(0, std::string()));
  EXPECT_NE(readFile(L"plan.dwg").find("  endPoint 1 0 0\n"), std::string::npos);
  EXPECT_EQ(run("export plan.dwg copy.dgn"), std::pair(0, std::string()));
  const auto [code, text] = run("info copy.dgn");
  EXPECT_EQ(code, 0);
  EXPECT_NE(text.find("master unit 1 m, metres"), std::string::npos) << text;
  EXPECT_EQ(run("scan copy.dgn").second.find("elements to convert: yes"), 0u);
}

TEST_F(Dgnio, SaysInOneLineWhatIsWrong) {
  writeFile(L"picture.png", std::string(4000, 'p'));
  writeFile(L"empty.dgn", "");
  writeFile(L"old.dwg", "kept");
  ASSERT_TRUE(IStorage::create()->save(path(L"other.dgn")));
  const std::pair<const char*, const char*> kCases[] = {
      {"import none.dgn old.dwg", "none.dgn: there is no such file (status 72)"},
      {"import picture.png old.dwg", "picture.png: it is no design file, or a damaged one (status -2)"},
      {"import other.dgn old.dwg",
       "other.dgn: it is a version 8 file of another program, which cannot be read (status -6)"},
      {"import plan.dgn old.dwg --mapping Mine", "--mapping Mine: the settings file has no such mapping setup"},
      {"import . old.dwg", ".: it is a folder (status 72)"},
      {"import empty.dgn old.dwg", "empty.dgn: it is empty (status 72)"},
      {"import plan.dgn old.dwg --model Cellar", "plan.dgn: there is no model Cellar"},
      {"import plan.dgn old.dwg --set DGNIMPORTMAX=1",
       "plan.dgn: the limit of elements (DGNIMPORTMAX) was reached (status 180)"},
      {"import plan.dgn none/new.dwg", "none/new.dwg: its folder does not exist (status 1012)"},
      {"export old.dwg plan.dgn", "old.dwg: it is no drawing (status 1013)"}};
  const std::string design = readFile(L"plan.dgn");
  for (const auto& [arguments, message] : kCases) {
    EXPECT_EQ(run(arguments), std::pair(1, "dgnio: " + std::string(message) + "\n")) << arguments;
  }
  EXPECT_EQ(readFile(L"old.dwg"), "kept");
  EXPECT_EQ(readFile(L"plan.dgn"), design);
  EXPECT_EQ(run("import plan.dgn").first, 2);
  EXPECT_EQ(run("--help").first, 0);
}

TEST_F(Dgnio, TakesUnitsAndAMappingSetupOfTheUsersSettings) {
  ASSERT_EQ(run("import plan.dgn fine.dwg --sub-units").first, 0);
  EXPECT_NE(readFile(L"fine.dwg").find("  endPoint 1000 0 0\n"), std::string::npos);
  for (const std::string version : {" --v7", " --v8"}) {
    ASSERT_EQ(run("export fine.dwg copy.dgn --sub-units" + version), std::pair(0, std::string()));
    EXPECT_EQ(run("scan copy.dgn").second.find("elements to convert: yes"), 0u) << version;
    ASSERT_EQ(run("import copy.dgn back.dwg"), std::pair(0, std::string()));
    EXPECT_NE(readFile(L"back.dwg").find("  endPoint 1 0 0\n"), std::string::npos) << version;
  }

  const DgnOwned<IDgnTransSetup> settings(DGNCreateTransSetup());
  DgnOwned<IDgnMappingSetup> mine = settings->createMappingSetup();
  DgnOwned<IDgnMappingItemLayer> item = settings->createMappingItemLayer();
  item->setDgnName(L"1");
  item->setDwgName(L"Mapped");
  mine->setName(L"Mine");
  mine->addLayerItem(std::move(item));
  ASSERT_TRUE(settings->getMappingSetups().add(mine) && settings->save(path(L"DgnSetups.ini")));
  const std::string before = readFile(L"DgnSetups.ini");
  ASSERT_EQ(run("import plan.dgn plan.dwg --mapping mine --set DGNMAPPINGPATH=."), std::pair(0, std::string()));
  EXPECT_NE(readFile(L"plan.dwg").find("\"Mapped\""), std::string::npos);
  EXPECT_EQ(readFile(L"DgnSetups.ini"), before);
}

TEST_F(Dgnio, APlanInANationalGridKeepsItsPlaceOrIsToldOf) {
  Drawing plan;
  plan.add(std::make_unique<KyDbLine>(KyGePoint3d{500000, 5400000, 0}, KyGePoint3d{500020, 5400010, 0}));
  ASSERT_EQ(plan.database.saveAs(path(L"grid.dwg")), Status::Ok);
  const auto [code, note] = run("export grid.dwg grid.dgn");
  EXPECT_EQ(code, 0);
  EXPECT_EQ(note,
            "The drawing does not fit the design plane of the seed: it was moved by -500010, -5400005, 0 and scaled by "
            "0.01. It keeps its place in version 8, or with a seed of a coarser resolution.\n");

  V7Design(false, {.subPerMaster = 100, .uorPerSub = 1}).save(path(L"coarse.dgn"));
  for (const std::string way : {"--v8", "--seed coarse.dgn"}) {
    ASSERT_EQ(run("export grid.dwg grid.dgn " + way), std::pair(0, std::string())) << way;
    ASSERT_EQ(run("import grid.dgn back.dwg").first, 0);
    KyDbDatabase back(KyDbDatabase::Contents::Empty);
    ASSERT_EQ(back.readDwgFile(path(L"back.dwg")), Status::Ok);
    const std::vector<ShownLine> lines = shownLines(back);
    ASSERT_EQ(lines.size(), 1u) << way;
    EXPECT_LT(lines[0].end.distanceTo({500020, 5400010, 0}), 1e-6) << way;
  }
}

TEST_F(Dgnio, CarriesImagesAndTellsWhatItLeavesOut) {
  writeFile(L"images.ini", "[ImageManager]\nImages=\nheading\n1,scan.bmp,1,0,\n");
  const v7words::Words list = v7words::join({{22082}, v7words::Words(6), v7words::ansi("images.ini", 12)});
  V7Design().add(v7words::element(66, {.level = 20}, list)).save(path(L"scans.dgn"));
  ASSERT_EQ(run("import scans.dgn scans.dwg"), std::pair(0, std::string()));
  EXPECT_NE(readFile(L"scans.dwg").find("\nKyDbRasterImage "), std::string::npos);

  Drawing tank;
  tank.add(std::make_unique<KyDbRegion>());
  ASSERT_EQ(tank.database.saveAs(path(L"tank.dwg")), Status::Ok);
  for (const std::string version : {" --v7", " --v8"}) {
    EXPECT_NE(run("export tank.dwg tank.dgn" + version).second.find("left out"), std::string::npos) << version;
  }
}

TEST_F(Dgnio, AnImportedImageIsReadAndExportedAgain) {
  loadImageModule();
  writeBitmap(path(L"plan.bmp"), 200, 100);
  Drawing source;
  const KyArray<KyGePoint2d> triangle(std::vector<KyGePoint2d>{{20, 10}, {150, 10}, {150, 90}, {20, 10}});
  ASSERT_EQ(addImage(source, path(L"plan.bmp"))->setClipPolygon(KyDbRasterImage::kPolygon, triangle), Status::Ok);
  ASSERT_EQ(source.database.saveAs(path(L"scan.dwg")), Status::Ok);
  for (const std::string version : {" --v8", " --v7", " --v8", " --v8"}) {
    SCOPED_TRACE(version);
    ASSERT_EQ(run("export scan.dwg scan.dgn" + version), std::pair(0, std::string()));
    ASSERT_EQ(run("import scan.dgn scan.dwg"), std::pair(0, std::string()));
    KyDbDatabase arrived(KyDbDatabase::Contents::Empty);
    ASSERT_EQ(arrived.readDwgFile(path(L"scan.dwg")), Status::Ok);
    const auto first = kydbPeek<KyDbBlockTableRecord>(arrived.modelSpaceId())->newIterator();
    const auto* image = first->done() ? nullptr : kydbPeek<KyDbRasterImage>(first->entityId());
    ASSERT_TRUE(image);
    expectInPlace(*image);
    EXPECT_TRUE(image->displayOption(ImageOption::Show));
    EXPECT_EQ(image->clipPolygon().items(), triangle.items());
  }

  std::string withoutWidth = readFile(L"scan.dwg");
  const std::size_t width = withoutWidth.find("\n  u ") + 1;
  writeFile(L"scan.dwg", withoutWidth.replace(width, withoutWidth.find('\n', width) - width, "  u 0 0 0"));
  for (const std::string version : {" --v7", " --v8"}) {
    EXPECT_NE(run("export scan.dwg scan.dgn" + version).second.find("left out"), std::string::npos) << version;
  }
}

TEST_F(Dgnio, ALayoutWithViewportsAndANamedViewGoesToV8AndComesBack) {
  Drawing source;
  source.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{100, 50, 0}));
  auto named = std::make_unique<KyDbViewTableRecord>();
  ASSERT_EQ(named->setName(L"Entrance"), Status::Ok);
  named->setCenterPoint({30, 40});
  ASSERT_TRUE(Drawing::write<KyDbViewTable>(source.database.symbolTableId(SymbolTable::View))->add(std::move(named)));
  auto layer = std::make_unique<KyDbLayerTableRecord>();
  ASSERT_EQ(layer->setName(L"Notes"), Status::Ok);
  KyDbObjectIdArray frozen;
  frozen.append(Drawing::write<KyDbLayerTable>(source.database.symbolTableId(SymbolTable::Layer))
                    ->add(std::move(layer))
                    ->objectId());
  KyDbObjectId layout, sheet;
  ASSERT_EQ(KyDbLayoutManager().createLayout(L"A3", layout, sheet, &source.database), Status::Ok);
  auto own = std::make_unique<KyDbViewport>();  // of the sheet itself
  own->setCenterPoint({210, 150, 0});
  own->setWidth(420);
  own->setHeight(300);
  source.add(std::move(own), sheet);
  const struct {
    KyGePoint3d onPaper;
    KyGePoint2d inModel;
    double scale, twist;
  } wanted[] = {{{100, 120, 0}, {50, 25}, 0.02, 0.0}, {{300, 120, 0}, {-10, 70}, 3.0, 0.5}};
  for (const auto& one : wanted) {
    const auto viewport = Drawing::write<KyDbViewport>(source.add(std::make_unique<KyDbViewport>(), sheet));
    viewport->setCenterPoint(one.onPaper);
    viewport->setWidth(160);
    viewport->setHeight(90);
    viewport->setViewCenter(one.inModel);
    viewport->setTwistAngle(one.twist);
    ASSERT_EQ(one.twist == 0 ? viewport->setStandardScale(12) : viewport->setCustomScale(one.scale), Status::Ok);
    if (one.twist == 0) continue;
    (void)viewport->freezeLayers(frozen);
    viewport->setClipEntityId(source.add(std::make_unique<KyDbCircle>(one.onPaper, KyGeVector3d::kUnitZ, 45.0), sheet));
    viewport->setClipEntityOn(true);
  }
  ASSERT_EQ(source.database.saveAs(path(L"sheets.dwg")), Status::Ok);

  for (int round = 0; round < 2; ++round) {
    SCOPED_TRACE(round);
    ASSERT_EQ(run("export sheets.dwg sheets.dgn --v8"), std::pair(0, std::string()));
    ASSERT_EQ(run("import sheets.dgn sheets.dwg"), std::pair(0, std::string()));
    KyDbDatabase arrived(KyDbDatabase::Contents::Empty);
    ASSERT_EQ(arrived.readDwgFile(path(L"sheets.dwg")), Status::Ok);
    KyDbObjectId id;
    ASSERT_EQ(kydbPeek<KyDbSymbolTable>(arrived.symbolTableId(SymbolTable::View))->getAt(L"Entrance", id), Status::Ok);
    EXPECT_LT(kydbPeek<KyDbViewTableRecord>(id)->centerPoint().distanceTo({30, 40}), 1e-6);
    ASSERT_EQ(kydbPeek<KyDbDictionary>(arrived.layoutDictionaryId())->getAt(L"A3", id), Status::Ok);
    std::vector<const KyDbViewport*> viewports;
    for (auto at = kydbPeek<KyDbBlockTableRecord>(kydbPeek<KyDbLayout>(id)->blockRecord())->newIterator(); !at->done();
         at->step()) {
      if (const auto* viewport = kydbPeek<KyDbViewport>(at->entityId())) viewports.push_back(viewport);
    }
    ASSERT_EQ(viewports.size(), 3u);
    EXPECT_TRUE(isNear(viewports[0]->centerPoint(), {210, 150, 0}, 1e-6));
    EXPECT_LT(viewports[0]->viewCenter().distanceTo({210, 150}), 1e-6);
    for (std::size_t i = 0; i < 2; ++i) {
      const KyDbViewport& viewport = *viewports[i + 1];
      EXPECT_TRUE(isNear(viewport.centerPoint(), wanted[i].onPaper, 1e-6));
      EXPECT_NEAR(viewport.width(), 160, 1e-6);
      EXPECT_NEAR(viewport.height(), 90, 1e-6);
      EXPECT_NEAR(viewport.customScale(), wanted[i].scale, 1e-9);
      EXPECT_NEAR(viewport.twistAngle(), wanted[i].twist, 1e-9);
      EXPECT_EQ(viewport.isClipEntityOn() && kydbPeek<KyDbCircle>(viewport.clipEntityId()), i == 1);
      ASSERT_EQ(viewport.getFrozenLayerList(frozen = {}), Status::Ok);
      ASSERT_EQ(frozen.length(), static_cast<int>(i));
      for (KyDbObjectId one : frozen) EXPECT_EQ(kydbPeek<KyDbLayerTableRecord>(one)->name(), L"Notes");
      const KyGePoint3d target =
          KyGePoint3d(viewport.viewTarget()).transformBy(KyGeMatrix3d::rotation(wanted[i].twist, KyGeVector3d::kUnitZ));
      EXPECT_LT((viewport.viewCenter() + KyGeVector2d{target.x, target.y}).distanceTo(wanted[i].inModel), 1e-6);
    }
  }
}

TEST_F(Dgnio, EveryKindShowsTheSameThroughBothVersions) {
  Drawing source;
  fillWithEveryKind(source, {});
  ASSERT_EQ(source.database.saveAs(path(L"first.dwg")), Status::Ok);
  const Picture before(source.database);
  for (const auto& road : {std::array{" --v7", " --v8", " --v7"}, std::array{" --v8", " --v7", " --v8"}}) {
    std::string from = "first.dwg";
    for (const std::string version : road) {
      SCOPED_TRACE(std::string("the road that begins with") + road[0] + ", at" + version + " from " + from);
      ASSERT_EQ(run("export " + std::exchange(from, "next.dwg") + " between.dgn" + version).first, 0);
      ASSERT_EQ(run("import between.dgn next.dwg").first, 0);
      KyDbDatabase arrived(KyDbDatabase::Contents::Empty);
      ASSERT_EQ(arrived.readDwgFile(path(L"next.dwg")), Status::Ok);
      EXPECT_TRUE(before.isPartOf(Picture(arrived), 2e-3));
    }
  }
}
