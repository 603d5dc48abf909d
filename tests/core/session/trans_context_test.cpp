/*
 * Checks how translation contexts nest on the C++ stack. A new context becomes the current one,
 * and its end hands that place back to the one around it. An import inside another context on the
 * same file sets the file's working state and active model aside and restores them when it ends.
 * Most tests therefore open inner blocks and look at the shared state, that is the file, the
 * module state and the current context, inside the block and again behind it.
 */
#include "core/session/trans_context.h"

#include <gtest/gtest.h>

#include <stdexcept>

#include "core/session/scopes.h"
#include "core/session/session.h"
#include "platform/host/database/db_database.h"
#include "platform/host/runtime/services.h"
#include "tests/support/fake_design_file.h"
#include "tests/support/module_fixture.h"

namespace {

// The destructor runs when the locals of a test are gone, so it sees whether a context stayed
// registered or a database object stayed open.
struct TransContextTest : ModuleFixture {
  ~TransContextTest() override {
    EXPECT_EQ(MsTransContext::current(), nullptr);
    EXPECT_EQ(MsTransContext::root(), nullptr);
    EXPECT_TRUE(openObjects().empty());
  }
  KyDbDatabase drawing;
  FakeDesignFile file;
  FakeModel& model = file.addModel(L"Plan");
};

TEST_F(TransContextTest, NestedImportOfTheSameFileWorksOnAStateOfItsOwn) {
  MsTransContext outer(&drawing, &file, TransDirection::Import, &model);
  file.state.elementCount = 7;
  file.setActiveModel(&model);
  {
    // A context on another file lies between the two on the same file, so looking at the direct
    // neighbour alone would miss that the file is already in use further out.
    FakeDesignFile otherFile;
    MsTransContext between(&drawing, &otherFile, TransDirection::Import, nullptr);
    EXPECT_EQ(file.state.elementCount, 7u);
    {
      MsTransContext inner(&drawing, &file, TransDirection::Import, nullptr);
      EXPECT_EQ(file.state.elementCount, 0u);
      EXPECT_EQ(file.getActiveModel(), nullptr);
      file.state.elementCount = 100;
      {
        // This third level begins at 0 again and must give back 100, the value of the level around
        // it, not the 7 of the outermost one.
        MsTransContext innermost(&drawing, &file, TransDirection::Import, nullptr);
        EXPECT_EQ(file.state.elementCount, 0u);
      }
      EXPECT_EQ(file.state.elementCount, 100u);
    }
    EXPECT_EQ(file.state.elementCount, 7u);
    EXPECT_EQ(file.getActiveModel(), &model);
  }
  EXPECT_EQ(MsTransContext::current(), &outer);
}

TEST_F(TransContextTest, TheOutermostContextOnAFileLeavesNoStateBehind) {
  {
    MsTransContext context(&drawing, &file, TransDirection::Import, &model);
    file.state.elementCount = 7;
  }
  // No context was there before this one, so the count of 7 is cleared, not kept.
  EXPECT_EQ(file.state.elementCount, 0u);
}

// A nested export goes on counting in the same state and sees the 7. For the import it is its own
// direction that matters: it starts at 0 although the context around it exports.
TEST_F(TransContextTest, ExportTakesNoSnapshotButAnImportInsideItDoes) {
  MsTransContext outer(&drawing, &file, TransDirection::Export, nullptr);
  file.state.elementCount = 7;
  {
    MsTransContext nestedExport(&drawing, &file, TransDirection::Export, nullptr);
    EXPECT_EQ(file.state.elementCount, 7u);
  }
  EXPECT_EQ(file.state.elementCount, 7u);
  {
    MsTransContext import(&drawing, &file, TransDirection::Import, nullptr);
    EXPECT_EQ(file.state.elementCount, 0u);
  }
  EXPECT_EQ(file.state.elementCount, 7u);
}

TEST_F(TransContextTest, AnExceptionAnywhereLeavesEverythingAsItWas) {
  // Throws as soon as its settings are read. If that happens while a context is being constructed,
  // C++ runs no destructor for it, so the constructor has to undo its own steps.
  struct FailingModel : FakeModel {
    MsModelSettingsBase* getSettings() override { throw std::runtime_error("settings"); }
  } failing;
  failing.file = &file;
  MsTransContext outer(&drawing, &file, TransDirection::Import, &model);
  file.setActiveModel(&model);
  file.state.elementCount = 7;
  double unitScale = outer.unitScale();
  MsDgnImportOptions before = file.getSettingsRecord();
  MsDgnImportOptions options;
  options.translationOption = 11;

  // The exception unwinds the guards in reverse order of their construction, from the inner
  // context back to the session, and each has to restore what it replaced. With the first model
  // the inner context is complete when the throw comes; the second can fail earlier.
  auto convertReference = [&](MsModelBase* reference) {
    MsTransSession session;
    MsImportOptionsGuard optionsGuard(file, options, 5);
    MsGlobalOriginGuard originGuard({1, 2, 3});
    MsReentryGuard reentryGuard(reference);
    MsActiveModelScope modelScope(&model);
    EXPECT_TRUE(MsReentryGuard::isActive(reference));
    MsTransContext inner(&drawing, &file, TransDirection::Import, reference);
    throw std::runtime_error("element");
  };
  for (MsModelBase* reference : {static_cast<MsModelBase*>(&model), static_cast<MsModelBase*>(&failing)}) {
    EXPECT_THROW(convertReference(reference), std::runtime_error);
    EXPECT_EQ(MsTransContext::current(), &outer);
    EXPECT_EQ(MsTransContext::root(), &outer);
    EXPECT_EQ(moduleState().newestContext, &outer);
    EXPECT_EQ(MsTransSession::outermost(), nullptr);
    EXPECT_EQ(file.state.elementCount, 7u);
    EXPECT_EQ(file.getActiveModel(), &model);
    EXPECT_EQ(outer.unitScale(), unitScale);
    EXPECT_EQ(file.getSettingsRecord().translationOption, before.translationOption);
    // The guard had put 5 here.
    EXPECT_EQ(file.getOptionWord(), 1);
    EXPECT_EQ(moduleState().globalOrigin, KyGePoint3d());
    EXPECT_FALSE(MsReentryGuard::isActive(reference));
  }
}

TEST_F(TransContextTest, AContextWithoutAFileNeedsNone) {
  // Both contexts have the same file, namely null. That must not be treated as an import nested on
  // one file, as there is no state to set aside.
  MsTransContext outer(&drawing, nullptr, TransDirection::Import, nullptr);
  MsTransContext inner(&drawing, nullptr, TransDirection::Import, nullptr);
  EXPECT_EQ(currentDgnDatabase(), nullptr);
  EXPECT_EQ(inner.uorScale(), 1.0);
}

TEST_F(TransContextTest, ASheetModelIsAnsweredByTheDesignModelAroundIt) {
  FakeModel& sheet = file.addModel(L"Sheet");
  sheet.settings.sheet = true;
  MsTransContext outer(&drawing, &file, TransDirection::Import, &model);
  {
    MsTransContext inner(&drawing, &file, TransDirection::Import, &sheet);
    // The inner context does not offer the sheet as its own model. The free function goes on
    // outward and finds the plan, but it stops at a context on another file, as the last lines
    // show.
    EXPECT_EQ(inner.dgnModel(), nullptr);
    EXPECT_EQ(currentDgnModel(), &model);
  }
  FakeDesignFile other;
  MsTransContext elsewhere(&drawing, &other, TransDirection::Import, nullptr);
  EXPECT_EQ(currentDgnModel(), nullptr);
}

TEST_F(TransContextTest, AccessorsAnswerForTheVersionOfTheFileAndWithoutAnyContext) {
  EXPECT_EQ(currentDwgDatabase(), nullptr);
  EXPECT_EQ(currentDgnModel(), nullptr);
  EXPECT_TRUE(isImporting());
  setDirectionFlag(TransDirection::Export);
  EXPECT_FALSE(isImporting());
  EXPECT_TRUE(exchangeCurrentTransform(KyGeMatrix3d::scaling(2)).isIdentity());

  MsTransContext context(&drawing, &file, TransDirection::Import, nullptr);
  // The flag was last set to Export, so this answer comes from the new context.
  EXPECT_TRUE(isImporting());
  EXPECT_EQ(currentDgnDatabase(DgnFormat::V8), &file);
  EXPECT_EQ(currentDgnDatabase(DgnFormat::V7), nullptr);
}

// The scale is the inverse of the resolution: 10 units per storage unit give 0.1. It follows the
// active model within one living context, so a value worked out at construction must not be kept
// beyond a change of model.
TEST_F(TransContextTest, TheActiveModelDecidesTheResolutionForAsLongAsItIsActive) {
  FakeModel& coarse = file.addModel(L"Coarse");
  coarse.settings.uorPerStorage = 10;
  MsTransContext context(&drawing, &file, TransDirection::Import, &model);
  file.setActiveModel(&model);
  EXPECT_DOUBLE_EQ(context.uorScale(), 1e-6);
  {
    MsActiveModelScope scope(&coarse);
    EXPECT_DOUBLE_EQ(context.uorScale(), 0.1);
  }
  EXPECT_DOUBLE_EQ(context.uorScale(), 1e-6);
}

TEST_F(TransContextTest, LayersAreUnlockedOnceForEachDrawingAndLockedAgain) {
  auto layer = std::make_unique<KyDbLayerTableRecord>();
  (void)layer->setName(L"Walls");
  layer->setIsLocked(true);
  KyDbObjectId id;
  {
    KyDbOpened<KyDbLayerTable> table(drawing.symbolTableId(SymbolTable::Layer), OpenMode::Write);
    ASSERT_EQ(table->add(layer.get(), id), Status::Ok);
    // The unique pointer lets go after the table has accepted the record; until then a failed
    // assertion still frees it.
    layer.release()->close();
  }
  // The record is closed again at the end of the expression, so it is not in the way when the
  // contexts lock and unlock it.
  auto isLocked = [&] { return KyDbOpened<KyDbLayerTableRecord>(id, OpenMode::Read)->isLocked(); };
  {
    MsTransContext outer(&drawing, &file, TransDirection::Import, &model);
    outer.unlockHostLayers();
    EXPECT_FALSE(isLocked());
    {
      MsTransContext inner(&drawing, &file, TransDirection::Import, &model);
      inner.unlockHostLayers();
      // The layer was already unlocked when the inner context came, so that one does not note it.
      // Otherwise its end would lock the layer while the outer context still works.
      EXPECT_FALSE(inner.wasLayerUnlocked(id));
    }
    EXPECT_TRUE(outer.wasLayerUnlocked(id));
    EXPECT_FALSE(outer.wasLayerUnlocked(drawing.modelSpaceId()));
    EXPECT_FALSE(isLocked());
  }
  EXPECT_TRUE(isLocked());
}

}  // namespace
