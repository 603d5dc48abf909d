// The models of a V8 file: their list, their settings, and the walk over their elements.
#include <cstring>
#include <numbers>

#include "core/session/report.h"
#include "core/session/scopes.h"
#include "platform/host/database/db_layout.h"
#include "platform/host/entities/db_entity.h"
#include "tests/v8/file/file_fixture.h"
#include "v8/file/file_header.h"
#include "v8/reference/attachment_places.h"
#include "v8/translate/import_space.h"

namespace {

using Fate = MsElementFate;

// Checks how the models of a V8 file are listed, how their settings are read and written, and how
// their elements are walked. Designs with unusual content are opened to test reading; for writing,
// a model or layout is exported, saved, and read back from the target. The helper walk() runs one
// pass with a chosen fate for the elements and returns the ids it met, so that several passes over
// one model can be compared. The layout tests convert between paper, drawing units and UORs, and
// compare the results with values worked out by hand.
class V8Models : public V8FileFixture {
 protected:
  // -> the DGN ids of the elements that the callback met.
  static std::vector<DgnElementId> walk(MsModel& model, Fate fate, Status answer = Status::Ok) {
    std::vector<DgnElementId> met;
    // The call runs the walk before it returns, so met is complete afterwards. An answer other
    // than Ok ends the walk at that element and becomes the result of the call.
    const Status status = model.setElementCallback([&](MsElement& element, MsWalkSource, std::uint64_t, Fate& chosen) {
      met.push_back(element.getDgnElementId());
      // For Pending the callback itself hands the element to the file, which takes ownership; the
      // fate then tells the walk what became of it.
      if (fate == Fate::Pending) model.file().addPendingElement(element, MsDatabase::Ownership::Taken);
      chosen = fate;
      return answer;
    });
    EXPECT_EQ(status, answer);
    return met;
  }
  V8Design design;
};

// A definition has an id among those of the lines, as one has that another program deleted.
TEST_F(V8Models, AttachmentsStayBelowTheNextElementWhenTheirOwnIsDeleted) {
  const auto addLine = [&] { return design.add(design.line({}, {1, 0, 0})); };
  addLine();
  const DgnElementId deleted = design.addDefinition(L"Door", {});
  const DgnElementId last = addLine();
  const DgnElementId deletedLast = design.addDefinition(L"Window", {});
  // Each pair names an attachment and the element it stays below. The second number is an element
  // id here, but reading turns it into the count of lines that lie before that place.
  ASSERT_EQ(writeAttachmentPlaces({{101, deleted}, {102, last}, {103, deletedLast}, {104, 0}}, *design.model()),
            Status::Ok);
  using Places = std::unordered_map<DgnElementId, std::uint64_t>;
  // Door lies between the two lines, so one line comes before it; the same holds for the place at
  // the last line. Window comes after both and gives 2, and so does 0, which names no element.
  EXPECT_EQ(readAttachmentPlaces(*design.model()), (Places{{101, 1}, {102, 1}, {103, 2}, {104, 2}}));
}

TEST_F(V8Models, HiddenOnesAreSkippedAndThoseWithoutSettingsLeftOut) {
  changeInfo(*design.model(), [](ModelInfo& info) { info.hidden = true; });
  // Still a sheet by type but without its sheet settings, so this model appears in neither count.
  changeInfo(design.addModel(L"No paper", DgnModelType::Sheet), [](ModelInfo& info) { info.sheet.reset(); });
  design.addModel(L"Plan");
  const auto file = open(design);
  MsModels& models = file->getModels();
  EXPECT_EQ(models.getCount(HiddenModels::Included), 2u);
  ASSERT_EQ(models.getCount(HiddenModels::Skipped), 1u);
  // An index is not a position in the list: Plan keeps index 2 although the model before it was
  // left out and it is the first visible one.
  EXPECT_EQ(models.getAt(HiddenModels::Skipped, 0), models.findByIndex(2));
  // The search by name ignores case and finds hidden models too.
  EXPECT_EQ(file->findModelByName(L"DEFAULT"), models.getAt(HiddenModels::Included, 0));
  // The new index follows the highest one in use. Taking the count of listed models, 2, would
  // collide with Plan.
  EXPECT_EQ(models.add(std::make_unique<MsModel>(*file))->getIndex(), 3);
}

TEST_F(V8Models, EveryWalkMeetsEveryElementWhateverBecameOfThemBefore) {
  std::vector<DgnElementId> ids;
  for (double y : {0, 1, 2}) ids.push_back(design.add(design.line({0, y, 0}, {9, y, 0})));
  const auto file = open(design);
  MsModel& model = *file->getModels().getAt(HiddenModels::Skipped, 0);

  EXPECT_EQ(model.getElementCount(), 0u);  // nobody asked to keep one
  // Stopped at the first element. The walks that follow must begin at the start again, and the
  // count of 0 after them shows that nothing of this one was kept.
  EXPECT_EQ(walk(model, Fate::Keep, Status::LimitReached), std::vector{ids[0]});
  for (Fate fate : {Fate::Pending, Fate::Release}) {
    EXPECT_EQ(walk(model, fate), ids);
    EXPECT_EQ(model.getElementCount(), 0u);
  }
  EXPECT_EQ(walk(model, Fate::Keep), ids);
  const MsElement* kept = model.getElementAt(2);
  // Goes from the DGN id to the id the file gave the element, and from there to the wrapper; it
  // must be the very object in the model's list.
  EXPECT_EQ(file->findElement(file->findDependencyTarget(ids[2])), kept);
  EXPECT_EQ(walk(model, Fate::Release), ids);  // from the model's own list now
  // Release concerns elements that the walk made for itself. One that the model already keeps
  // survives it, and the pointer from before stays good.
  EXPECT_EQ(model.getElementAt(2), kept);
}

TEST_F(V8Models, ElementsThatCannotBeReadAreToldOf) {
  EditElementHandle surface = design.line({0, 0, 0}, {9, 0, 0}), damaged = design.line({0, 1, 0}, {9, 1, 0});
  surface.GetElementDataP()->type = 18;
  // A linkage that is too short for its record. Appending it succeeds, so the damage is noticed
  // only when the element is read.
  const std::uint8_t halfARecord[4] = {};
  ASSERT_FALSE(failed(damaged.AppendElementLinkage(0x1003, dgnlinkage::kDatabase, halfARecord)));
  for (const auto& element : {surface, damaged, design.line({0, 2, 0}, {9, 2, 0})}) design.add(element);
  std::vector<KyString> notes;
  {
    // The callback is a plain function pointer and cannot capture anything, so the list of notes
    // travels through the data pointer.
    const MsReportScope scope(
        [](MsReportRecord* record, void* data) -> std::uint8_t {
          return static_cast<std::vector<KyString>*>(data)->push_back(record->text), 1;
        },
        &notes);
    // The opened file is a temporary that lives to the end of this full expression, so the walk
    // still has it. Of the three elements only the last intact line is met.
    EXPECT_EQ(walk(*open(design)->getModels().getAt(HiddenModels::Skipped, 0), Fate::Release).size(), 1u);
  }
  // One note with the total, not one for each element.
  EXPECT_EQ(notes, std::vector<KyString>{L"Elements that cannot be read were left out: 2."});
}

TEST_F(V8Models, UnitsWithoutASizeGiveFiniteScales) {
  // Each setting here would lead to a division by zero, a NaN or an infinity if it were used as it
  // stands. The master unit alone is sound: 254/10000 is 0.0254 metres.
  changeInfo(*design.model(), [](ModelInfo& info) {
    info.masterUnit = {1, 1, 10000, 254, L"in"};
    info.subUnit = {1, 3, 0, 0, L""};
    info.storageUnit.numerator = std::nan("");
    info.uorPerStorage = 0;
    info.globalOrigin.x = INFINITY;
  });
  changeInfo(design.addModel(L"Other"), [](ModelInfo& info) { info.uorPerStorage = -1; });
  // A resolution in the file header for models whose own cannot be used. The model Other, with -1,
  // takes this 250, while the first model ends at 10000.
  const double inHeader = 250;
  // Copied as bytes, because the buffer promises neither the type nor the alignment of a double.
  std::memcpy(&(*design.file().GetPersistentTcb())[48], &inHeader, sizeof inHeader);
  const auto file = open(design);

  const MsModelSettings& settings = *file->findModelByName(L"Default")->getSettings();
  EXPECT_DOUBLE_EQ(settings.getMasterUnitRatio(), 0.0254);
  EXPECT_EQ(settings.getMasterUnitCode(), unitsystem::kEnglish);
  EXPECT_EQ(settings.getSubUnitCode(), 0u);
  // 0/0 gives no size, so the sub unit falls back to a ratio of 1 and the code 0. The storage unit
  // with its NaN also gets the ratio 1.
  EXPECT_EQ(settings.getSubUnitRatio(), 1);
  EXPECT_EQ(settings.getStorageUnitRatio(), 1);
  EXPECT_EQ(settings.getUorPerStorage(), 10000);
  EXPECT_EQ(settings.getGlobalOrigin().x, 0);
  EXPECT_EQ(file->findModelByName(L"Other")->getSettings()->getUorPerStorage(), 250);
}

// Without a translation setup a drawing unit is a metre, 10000 UORs, and the sheet counts in sub units.
TEST_F(V8Models, APaperLayoutBecomesASheetThatTurnsAboutItsCorner) {
  KyDbObjectId layoutId, block;
  ASSERT_EQ(KyDbLayoutManager().createLayout(L"A3", layoutId, block, &drawing.database), Status::Ok);
  const auto layout = Drawing::write<KyDbLayout>(layoutId);
  ASSERT_EQ(kydbSetPaperSize(layout.get(), 420, 297), Status::Ok);
  // The order is left, bottom, right, top, as the expected values show: the printable width is 420
  // - 3 - 1 = 416 and the height 297 - 2 - 4 = 291.
  ASSERT_EQ(kydbSetPaperMargins(layout.get(), 3, 2, 1, 4), Status::Ok);
  layout->setPrintScaleDenominator(2);
  layout->setLimitsMin({-1, -2});
  constexpr double kUors = 10000, kOfPaper = 2 * kUors;
  // The paper corner, in paper units, at which the sheet starts for each quarter turn. One turn
  // gives x = 2 + 291 = 293, so the origin lies at -10000 + 293 * 20000 = 5850000 UORs.
  const KyGePoint2d corners[] = {{3, 2}, {2 + 291, 3}, {3 + 416, 2 + 291}, {2, 3 + 416}};

  for (int turns = 0; turns < 4; ++turns) {
    layout->setPlotRotation(turns);
    {
      const auto file = create();
      const MsTransContext context(&drawing.database, file.get(), TransDirection::Export, nullptr);
      MsModel& first = *file->getActiveModel();
      auto model = std::make_unique<MsModel>(*file);
      // Made three-dimensional on purpose, although its settings are then copied from a flat
      // model: initFrom() must not overwrite that property.
      DgnModel* made = file->getDgnFile()->CreateNewModel(L"Sheet", DgnModelType::Sheet, true, first.getDgnModel());
      ASSERT_EQ(model->fillSections(*made, MsModel::Origin::New), Status::Ok);
      model->getSettings()->initFrom(*first.getSettings());
      EXPECT_TRUE(model->getSettings()->is3D());  // not flat like the first
      ASSERT_EQ(model->getSettings()->fromLayout(layout.get()), Status::Ok);
      EXPECT_EQ(model->saveToDgnModel(MsModel::Wrappers::Keep), 0u);
      ASSERT_EQ(file->save(), Status::Ok);
    }
    const auto file = open(target());
    const MsModelSettings& settings = *file->findModelByName(L"Sheet")->getSettings();
    const MsSheet& sheet = settings.getSheet();
    EXPECT_DOUBLE_EQ(settings.getAnnotationScale(), 2);
    EXPECT_DOUBLE_EQ(sheet.width, 416 * kUors);
    EXPECT_DOUBLE_EQ(sheet.height, 291 * kUors);
    // The sheet keeps its margins in another order than the layout: bottom, left, top, right, here
    // 2, 3, 4, 1.
    for (int i = 0; i < 4; ++i) EXPECT_DOUBLE_EQ(sheet.margins[i], ((i + 1) % 4 + 1) * kUors);
    EXPECT_DOUBLE_EQ(sheet.rotation, turns * std::numbers::pi / 2);
    EXPECT_NEAR(sheet.origin.x, -1 * kUors + corners[turns].x * kOfPaper, 1e-6);
    EXPECT_NEAR(sheet.origin.y, -2 * kUors + corners[turns].y * kOfPaper, 1e-6);
    EXPECT_EQ(sheet.formName, L"CUSTOM");
  }
}

TEST_F(V8Models, AModelThatBecomesASheetHasAPaper) {
  const auto file = create();
  MsModelSettings& settings = *file->getActiveModel()->getSettings();
  // Changing the type alone has to supply a paper, since no layout is given from which to take a
  // size.
  settings.setModelType(DgnModelType::Sheet);
  EXPECT_TRUE(settings.isSheet());
  EXPECT_EQ(file->getActiveModel()->saveToDgnModel(MsModel::Wrappers::Keep), 0u);
  ASSERT_EQ(file->save(), Status::Ok);
  const auto written = open(target());
  const MsSheet& sheet = written->getModels().getAt(HiddenModels::Skipped, 0)->getSettings()->getSheet();
  // At 10000 units to the metre an inch is 254, so the paper is 11 by 8.5 inches.
  EXPECT_EQ(sheet.width, 2794);
  EXPECT_EQ(sheet.height, 2159);

  using enum MsModelSettings::Measurement;
  for (const auto& [measurement, metres] : {std::pair{English, 0.0254}, {Metric, 0.001}}) {
    settings.setUnitsFromMeasurement(measurement);
    EXPECT_DOUBLE_EQ(settings.getMasterUnitRatio(), metres);
  }
}

TEST_F(V8Models, TheScaleOfNewLinesComesBack) {
  ASSERT_EQ(drawing.database.setCeltscale(2.5), Status::Ok);
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d(1, 1, 0)));
  goAndComeBack(Version::V8, false, drawing);
  EXPECT_EQ(back->database.celtscale(), 2.5);
}

TEST_F(V8Models, PaperComesBackInItsSizeWhateverItsUnitsAndThoseOfTheDrawing) {
  constexpr int kDecimal = 2, kArchitectural = 4;
  // Four kinds of drawing times two paper units make eight rounds. The paper must have the same
  // size in each; only the place of its corner depends on the linear units.
  for (const auto& [measurement, lunits] :
       {std::pair{0, kDecimal}, {1, kDecimal}, {0, kArchitectural}, {1, kArchitectural}}) {
    for (const PaperUnits units : {PaperUnits::Inches, PaperUnits::Millimetres}) {
      SCOPED_TRACE(testing::Message() << measurement << " " << lunits << " " << static_cast<int>(units));
      Drawing sent, arrived;
      ASSERT_TRUE(succeeded(sent.database.setMeasurement(measurement)) && succeeded(sent.database.setLunits(lunits)));
      KyDbObjectId layoutId, block;
      ASSERT_EQ(KyDbLayoutManager().createLayout(L"A3", layoutId, block, &sent.database), Status::Ok);
      sent.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d(1, 1, 0)), block);
      {
        const auto layout = Drawing::write<KyDbLayout>(layoutId);
        ASSERT_EQ(kydbSetPaperSize(layout.get(), 420, 297), Status::Ok);
        ASSERT_EQ(kydbSetPaperMargins(layout.get(), 3, 2, 1, 4), Status::Ok);
        layout->setPaperUnits(units);
        layout->setLimitsMin({-1.5, -2.5});
      }
      ASSERT_EQ(DGNExport(target().c_str(), MsDgnExportOptions(), &sent.database, nullptr, true), Status::Ok);
      const auto file = open(target());
      MsModel* sheet = file->findModelByName(L"A3");
      ASSERT_TRUE(sheet);
      // The setup must exist before the context that uses it and outlive it, hence this order of
      // declaration.
      const MsTransSetupScope setup;
      MsTransContext context(&arrived.database, file.get(), TransDirection::Import, sheet);
      context.activateModel(sheet);
      const auto layout = Drawing::write<KyDbLayout>(
          recordOf<KyDbBlockTableRecord>(arrived, SymbolTable::Block, L"*Paper_Space")->layout());
      ASSERT_EQ(importPageSetup(*layout, *sheet->getSettings()), Status::Ok);
      // Still 420 by 297 when the paper units are inches: the units affect neither the stored size
      // nor the margins.
      EXPECT_NEAR(layout->paperWidth(), 420, 1e-6);
      EXPECT_NEAR(layout->paperHeight(), 297, 1e-6);
      EXPECT_NEAR(layout->margin1(), kydbPeek<KyDbLayout>(layoutId)->margin1(), 1e-6);
      // Where the next export looks for the corner of the paper. Feet and inches became metres.
      const double unit = lunits == kArchitectural ? 0.0254 : 1;
      // For architectural units the corner -1.5 arrives as -1.5 * 0.0254 = -0.0381, for decimal
      // ones unchanged.
      EXPECT_NEAR(layout->limitsMin().x, -1.5 * unit, 1e-6);
      EXPECT_NEAR(layout->limitsMin().y, -2.5 * unit, 1e-6);
    }
  }
}

}  // namespace
