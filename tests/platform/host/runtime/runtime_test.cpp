#include "platform/host/runtime/rx.h"

#include <gtest/gtest.h>

#include "platform/host/annotation/db_attribute.h"
#include "platform/host/annotation/db_dimension.h"

namespace {

struct RuntimeTest : testing::Test {
  RuntimeTest() {
    resetRuntime();
    // Messages are only collected, so the tests do not clutter the error output.
    setPrintToStandardError(false);
  }
  ~RuntimeTest() override { resetRuntime(); }

  KyRxDynamicLinker* linker() { return KyRxDynamicLinker::cast(kyrxSysRegistry()->at(L"DynamicLinker")); }
};

// Only its address matters, as something an exported name can lead to.
int symbol;

}  // namespace

TEST_F(RuntimeTest, CompanionModulesLoadOnlyWhenAvailableAndAreCounted) {
  EXPECT_FALSE(linker()->loadModule(L"tools.qmx", true, false));
  EXPECT_EQ(takePrintedMessages(), L"");  // reporting is the caller's affair
  setModuleAvailable(L"tools.qmx", true);
  setExportedSymbol(L"Tools.qmx", "Run", &symbol);
  // Being available is not being loaded: there is no handle before loadModule succeeds.
  EXPECT_EQ(moduleHandle(L"tools.qmx"), nullptr);

  EXPECT_TRUE(linker()->loadModule(L"tools.qmx", true, false));
  // The second load only raises the count, so the module stays until the second unload and a third
  // one fails.
  EXPECT_TRUE(linker()->loadModule(L"tools.qmx", true, false));
  void* handle = moduleHandle(L"TOOLS.QMX");
  EXPECT_EQ(exportedSymbol(handle, "Run"), &symbol);
  // Symbol names depend on case, module names do not.
  EXPECT_EQ(exportedSymbol(handle, "run"), nullptr);
  EXPECT_TRUE(linker()->unloadModule(L"tools.qmx"));
  EXPECT_TRUE(isModuleLoaded(L"tools.qmx"));
  EXPECT_TRUE(linker()->unloadModule(L"tools.qmx"));
  EXPECT_FALSE(linker()->unloadModule(L"tools.qmx"));

  resetRuntime();
  EXPECT_EQ(exportedSymbol(handle, "Run"), nullptr);  // a handle from before is no handle any more
}

TEST_F(RuntimeTest, ServicesAreEntriesOfTheRegistryAndTheirRemoverOwnsThem) {
  EXPECT_FALSE(kyrxServiceIsRegistered(L"Service"));
  kyrxRegisterService(L"Service");
  EXPECT_TRUE(kyrxServiceIsRegistered(L"service"));
  auto* services = KyRxDictionary::cast(kyrxSysRegistry()->at(L"ServiceDictionary"));
  // remove hands the entry over to the caller, who has to delete it.
  delete services->remove(L"Service");
  EXPECT_FALSE(kyrxServiceIsRegistered(L"Service"));

  delete kyrxSysRegistry()->remove(L"ServiceDictionary");
  kyrxRegisterService(L"Service");  // without a dictionary nothing happens
  EXPECT_FALSE(kyrxServiceIsRegistered(L"Service"));
}

TEST_F(RuntimeTest, PrintedMessagesAreKeptUntilTaken) {
  // The %s inside the argument is plain text and must not be expanded again.
  kyutPrintf(L"\nFail to load %s.", L"100%s.qmx");
  kyutPrintf(L"%d", 5);
  EXPECT_EQ(takePrintedMessages(), L"\nFail to load 100%s.qmx.5");
  EXPECT_EQ(takePrintedMessages(), L"");
}

TEST(RuntimeClasses, CastsTakeTheClassAndThoseDerivedFromIt) {
  KyDbAttribute attribute;
  KyDbRadialDimensionLarge large;
  KyRxObjectBase* nothing = nullptr;
  EXPECT_EQ(KyDbText::cast(&attribute), &attribute);
  EXPECT_EQ(KyDbDimension::cast(&large), &large);
  // The large radial dimension derives from KyDbDimension directly, so it is no
  // KyDbRadialDimension despite its name.
  EXPECT_EQ(KyDbRadialDimension::cast(&large), nullptr);
  EXPECT_EQ(KyDbText::cast(nothing), nullptr);
}
