/*
 * Takes drawings through the module's exported functions and back, and collects what arrives. An
 * import loads the file, lets the test step in through `opened`, finds the model and converts it
 * into the target. A round trip exports a drawing, checks the dimension of the new file and
 * imports it into a fresh drawing, which the fixture keeps in `back`. The lists hold bare pointers
 * into a drawing, so they are good only as long as that drawing lives.
 */
#include "tests/support/conversion_fixture.h"

#include "core/design/database_base.h"
#include "platform/host/entities/db_entity.h"
#include "platform/host/runtime/services.h"
#include "platform/system/files.h"

namespace {

// The caller closes it.
DgnItemHandle findItem(DgnFileHandle file, const KyString& modelName) {
  // Items that don't match are closed before the next one is fetched; the match is returned open.
  // An item whose name can't be read is passed over, unless the name asked for is empty, which
  // accepts the first item.
  for (std::uint32_t i = 0; i < DGNGetItemCount(file); ++i) {
    DgnItemHandle item = DGNGetItem(file, static_cast<std::int32_t>(i));
    KyString name;
    if (modelName.isEmpty() || (succeeded(DGNGetItemName(item, name)) && name == modelName)) return item;
    EXPECT_EQ(DGNCloseItem(item), Status::Ok);
  }
  return nullptr;
}

DgnFileHandle load(const KyString& design) {
  DgnFileHandle file = DGNLoadFile(design, KyString(), 0x80000000, 1);
  return file == kInvalidDgnHandle ? nullptr : file;
}

void expectDimension(const KyString& design, bool is3d) {
  DgnFileHandle file = load(design);
  // A failure here ends only this function. The caller goes on with the failure recorded.
  ASSERT_TRUE(file);
  DgnItemHandle item = DGNGetItem(file, 0);
  MsDgnItemInfo info;
  EXPECT_EQ(DGNGetItemInfo(item, info), Status::Ok);
  EXPECT_EQ(info.is3d, is3d);
  EXPECT_EQ(DGNCloseItem(item), Status::Ok);
  EXPECT_EQ(DGNCloseFile(file), Status::Ok);
}

template <class Ids>
std::vector<const KyDbEntity*> peekAll(const Ids& ids) {
  std::vector<const KyDbEntity*> found;
  for (KyDbObjectId id : ids) {
    // Ids that don't lead to an entity are left out, so the result can be shorter than the list of
    // ids.
    if (const auto* entity = kydbPeek<KyDbEntity>(id)) found.push_back(entity);
  }
  return found;
}

}  // namespace

ConversionFixture::ConversionFixture() { hostServices().setSystemVariable(L"DGNMAPPINGPATH", path(KyString())); }

Status ConversionFixture::importFile(const KyString& design, Drawing& target, const MsDgnImportOptions& options,
                                     const KyString& modelName) {
  DgnFileHandle file = load(design);
  if (!file) return Status::NotADesignFile;
  opened(*static_cast<MsDatabaseBase*>(file));
  // This remains the result when no model has the name; the file is closed all the same.
  Status status = Status::InvalidIndex;
  if (DgnItemHandle item = findItem(file, modelName)) {
    status = DGNConvertItemEx(item, &options, &target.database);
    EXPECT_EQ(DGNCloseItem(item), Status::Ok);
  }
  EXPECT_EQ(DGNCloseFile(file), Status::Ok);
  return status;
}

std::vector<const KyDbEntity*> ConversionFixture::goAndComeBack(Version version, bool is3d, Drawing& from) {
  EXPECT_TRUE(deleteFile(target()));  // of an earlier trip, with which this one would go on
  KyDbObjectId upright;               // makes the design a 3D one
  if (is3d) upright = from.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{0, 0, 1}));
  deleteFile(target());  // what an export replaces has a say in the new design
  EXPECT_EQ(DGNExport(target().c_str(), {}, &from.database, nullptr, version == Version::V8), Status::Ok);
  expectDimension(target(), is3d);
  // The helper line was needed for the export only. Erasing it leaves the source drawing with the
  // entities that the test put in.
  if (!upright.isNull()) (void)Drawing::write<KyDbLine>(upright)->erase();

  auto fresh = std::make_unique<Drawing>();
  EXPECT_EQ(importFile(target(), *fresh), Status::Ok);
  std::vector<const KyDbEntity*> all = entitiesOf(fresh->database.modelSpaceId());
  if (!upright.isNull() && !all.empty()) {
    // It was written last, but some elements are converted behind all others.
    const auto line = std::find_if(all.rbegin(), all.rend(), [](const KyDbEntity* one) { return KyDbLine::cast(one); });
    // `base()` of a reverse iterator points one element behind, hence the step first. With three
    // entities and the line at index 1, `line.base()` is at index 2 and `std::next(line).base()`
    // at index 1, the one to erase.
    if (line != all.rend()) all.erase(std::next(line).base());
  }
  // Keeps the drawing alive that the returned pointers lead into. The drawing of an earlier trip
  // is destroyed here, and the pointers returned by that trip die with it.
  back = std::move(fresh);
  return all;
}

std::vector<const KyDbEntity*> ConversionFixture::entitiesOf(KyDbObjectId block) {
  return peekAll(kydbPeek<KyDbBlockTableRecord>(block)->entityIds());
}

std::vector<const KyDbEntity*> ConversionFixture::drawOrderOf(KyDbObjectId block) {
  KyDbSortentsTable* table = nullptr;
  // Without a table for the draw order, the order of appending stands in for it.
  if (failed(kydbPeek<KyDbBlockTableRecord>(block)->getSortentsTable(table, OpenMode::Read))) return entitiesOf(block);
  KyDbObjectIdArray ids;
  EXPECT_EQ(KyDbOpened<KyDbSortentsTable>(table)->getFullDrawOrder(ids), Status::Ok);
  return peekAll(ids);
}
