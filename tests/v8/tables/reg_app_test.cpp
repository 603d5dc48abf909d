/*
 * Sends registered applications and the extended data of a line through a V8 file and back, then
 * opens the file itself to count the names in it.
 */
#include "data/v8_design.h"
#include "platform/dgn/tables/registered_apps.h"
#include "tests/support/table_records.h"
#include "tests/support/v8_round_trip.h"

namespace {

class RegisteredApps : public V8RoundTrip {};

TEST_F(RegisteredApps, GoThereAndBackAndCarryTheirData) {
  addRecord<KyDbRegAppTableRecord>(drawing, SymbolTable::RegApp, L"UNUSED");
  // Registered before the line gets its data, as extended data has to name a registered
  // application.
  addRecord<KyDbRegAppTableRecord>(drawing, SymbolTable::RegApp, L"SURVEY");
  const KyDbXData data{{1001, KyString(L"SURVEY")}, {1000, KyString(L"point 12")}};
  const KyDbObjectId line = drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{10, 0, 0}));
  ASSERT_EQ(Drawing::write<KyDbLine>(line)->setExtendedData(data), Status::Ok);

  EXPECT_EQ(onlyOf<KyDbLine>(comeBack()).extendedData(L"SURVEY"), data);
  EXPECT_TRUE(recordOf<KyDbRegAppTableRecord>(*back, SymbolTable::RegApp, L"UNUSED"));
  const V8Design design = V8Design::open(target());
  std::vector<KyString> names;
  for (const auto& application : RegisteredAppCollection::Create(design.file()))
    names.push_back(application->GetName());
  // Counting instead of finding also catches a name written twice. The test does not register
  // DGN_XDATUM itself.
  for (const wchar_t* name : {L"SURVEY", L"DGN_XDATUM"}) EXPECT_EQ(std::ranges::count(names, name), 1);
}

}  // namespace
