// Exported functions that open design files and tell what they hold: models, levels, line styles, colours.
#include <unordered_set>

#include "api/database_list.h"
#include "api/dgnio.h"
#include "api/module.h"
#include "api/reference_listing.h"
#include "core/session/guarded.h"
#include "core/values/standard_linetypes.h"
#include "core/values/units.h"
#include "platform/system/clock.h"
#include "v7/file/database.h"
#include "v7/file/referenced_files.h"
#include "v8/file/database.h"

namespace {

constexpr std::uint32_t kColorCount = 256;
constexpr std::uint32_t kNoColor = 0xFFFFFF;

// The address is looked up among the open files before it is cast, so a null, all ones or closed
// handle comes back as null and is never read through.
MsDatabaseBase* openFile(DgnFileHandle file) {
  return isListedDatabase(file) ? static_cast<MsDatabaseBase*>(file) : nullptr;
}

MsModelBase* openItem(DgnItemHandle item) { return isOpenModel(item) ? static_cast<MsModelBase*>(item) : nullptr; }

bool isNoHandle(void* handle) { return !handle || handle == kInvalidDgnHandle; }

// The models that can be converted: in order, neither hidden ones nor sheets.
template <class Visit>
void forEachItem(MsDatabaseBase& file, Visit visit) {
  MsModelsBase& models = file.getModels();
  for (std::uint32_t i = 0; i < models.getCount(HiddenModels::Skipped); ++i) {
    MsModelBase* model = models.getAt(HiddenModels::Skipped, i);
    // Null models and sheets are passed over without a visit, so an index counted by a visitor
    // runs over convertible models alone: in the order design, sheet, design the second design is
    // number 1. A visitor that returns false ends the walk.
    if (model && !model->isSheet() && !visit(*model)) return;
  }
}

// A host lists levels in their order, so the search begins where the last one ended.
bool isOpenLevel(DgnLevelHandle level) {
  // One starting point serves all files, which is harmless because the modulo brings it into
  // range.
  static std::uint32_t lastFound = 0;
  const MsDatabaseList* list = getDatabaseList();
  for (std::uint32_t i = 0; list && i < list->getCount(); ++i) {
    MsDatabaseBase* file = list->getAt(i);
    for (std::uint32_t k = 0, count = file->getLevelCount(); k < count; ++k) {
      // Every index comes up once, wherever the search starts: with lastFound 7 and count 5 the
      // order is 2, 3, 4, 0, 1. A file without levels never gets here, so there is no division by
      // zero.
      const std::uint32_t index = (lastFound + k) % count;
      // Only addresses are compared. The handle may be stale and must not be read through before
      // it has been found.
      if (file->getLevel(index) != level) continue;
      lastFound = index;
      return true;
    }
  }
  return false;
}

// The styles of a V8 file's table, once per name whatever its case, then the standard ones that it does not name.
void appendV8LineStyles(const MsDatabaseBase& file, KyArray<KyString>& names) {
  std::unordered_set<KyString, KyStringNoCaseHash, KyStringNoCaseEqual> met;
  // The file's own styles go in first, so their spelling and order win over the standard names
  // added below.
  for (const MsLineStyleNumber& style : file.getLineStyleNumbers())
    if (met.insert(style.name).second) names.append(style.name);
  // The standard styles are named by their numbers, "0", "1" and so on. A file that has a style
  // named "3" of its own keeps that one, and the standard 3 is not added again.
  for (std::uint32_t number = 0; number < kStandardLineStyles; ++number) {
    KyString name = std::to_wstring(number);
    if (met.insert(name).second) names.append(name);
  }
}

}  // namespace

bool DGNIsDgnFile(const KyString& path) {
  const MsDatabaseList* list = getDatabaseList();
  bool isV8 = false, isDesign = false;
  (void)guarded([&] { return isDesign = list && list->probe(path, isV8), Status::Ok; });
  // The answer leaves the lambda through the captured variable, not through the status. It stays
  // false when there is no list or when the probe never gets as far as the assignment.
  return isDesign;
}

DgnFileHandle DGNLoadFile(const KyString& path, const KyString& secondPath, std::uint32_t access, std::uint32_t share) {
  MsDatabaseBase* file = nullptr;
  Status status = guarded([&] {
    MsDatabaseList* list = getDatabaseList();
    return list ? list->openDatabase(path, secondPath, access, share, file) : Status::InvalidInput;
  });
  if (status == Status::OutOfMemory) setDgnError(DgnError::OutOfMemory);
  setLastError(getLastErrorCode());
  if (failed(status)) return kInvalidDgnHandle;
  // This counts the handles given to the host, beside the use that openDatabase has added to the
  // file. DGNCloseFile takes back one of each, so a file loaded twice has to be closed twice.
  ++file->hostUses;
  return file;
}

Status DGNCloseFile(DgnFileHandle file) {
  MsDatabaseBase* open = openFile(file);
  // The file may be open for other users though the host has closed all its handles. A surplus
  // close is therefore ignored, or it would give back a use that belongs to somebody else.
  if (!open || open->hostUses == 0) return Status::Ok;
  // The count goes down before the release, since the release may close the file, after which the
  // object must not be touched.
  --open->hostUses;
  getDatabaseList()->releaseDatabase(open);
  return Status::Ok;
}

Status DGNSaveDatabase(DgnFileHandle file) {
  MsDatabaseBase* open = openFile(file);
  if (!open) return Status::InvalidInput;
  Status status = getDatabaseList()->saveDatabase(open);
  if (failed(status)) setLastError(getLastErrorCode());
  return status;
}

DgnVersion DGNGetVersion(DgnFileHandle file) {
  const MsDatabaseBase* open = openFile(file);
  if (!open) return DgnVersion::NotOpen;
  return open->isV7() ? DgnVersion::V7 : DgnVersion::V8;
}

void DGNGetReferenceFiles(DgnFileHandle file, KyArray<MsDgnReferenceRecord*>& records) {
  // Emptied before the handle is checked, so a refused handle leaves an empty list and not the
  // records of an earlier call.
  records.setLength(0);
  MsDatabaseBase* open = openFile(file);
  if (!open) return;
  (void)guarded([&] {  // a listing that breaks off is a shorter one
    // The version decides which cast is valid. A V7 listing works from the file name, a V8 listing
    // from the open database.
    open->isV7() ? listV7ReferenceFiles(open->getFileName(), records)
                 : listV8ReferenceFiles(static_cast<MsDatabase&>(*open), records);
    return Status::Ok;
  });
}

Status DGNChangeRefFilePaths(DgnFileHandle file, const KyArray<std::uint64_t>& ids, const KyArray<KyString>& newPaths) {
  MsDatabaseBase* open = openFile(file);
  if (!open) return Status::InvalidInput;
  return guarded([&] {
    if (!open->isV7()) return changeV8ReferencePaths(static_cast<MsDatabase&>(*open), ids, newPaths);
    // The V7 change gets only the file name and not the open object, so the names which that
    // object holds must be read again afterwards. That is left out when the change failed or when
    // either list is empty.
    const Status changed = changeV7ReferencePaths(open->getFileName(), ids, newPaths);
    if (failed(changed) || ids.isEmpty() || newPaths.isEmpty()) return changed;
    return rereadReferencedNames(static_cast<MsV7Database&>(*open));
  });
}

std::uint32_t DGNGetItemCount(DgnFileHandle file) {
  std::uint32_t count = 0;
  // The count comes from the same walk that DGNGetItem uses, so the indexes 0 to count - 1 fit its
  // numbering. Both must keep to the same rule for what is an item.
  if (MsDatabaseBase* open = openFile(file)) forEachItem(*open, [&](MsModelBase&) { return ++count, true; });
  return count;
}

DgnItemHandle DGNGetItem(DgnFileHandle file, std::int32_t index) {
  MsDatabaseBase* open = openFile(file);
  if (!open) return kInvalidDgnHandle;
  MsModelBase* item = nullptr;
  forEachItem(*open, [&](MsModelBase& model) {
    // The index counts down with each convertible model: 2 passes two of them and takes the third.
    // A negative index is below 0 from the start and finds nothing.
    if (index-- == 0) item = &model;
    return !item;
  });
  if (!item) {
    setLastError(getLastErrorCode());
    return kInvalidDgnHandle;
  }
  // Each successful call adds a host use to the model, even for one that was handed out before,
  // and needs its own DGNCloseItem.
  item->addUse(MsModelBase::User::Host);
  return item;
}

Status DGNCloseItem(DgnItemHandle item) {
  MsModelBase* model = openItem(item);
  if (!model) return Status::InvalidInput;
  // Giving back the last use can close the whole file, so the model must not be used after this
  // call. An item without a host use left is answered with InvalidInput.
  return getDatabaseList()->releaseModel(*model, MsModelBase::User::Host) ? Status::Ok : Status::InvalidInput;
}

Status DGNGetItemName(DgnItemHandle item, KyString& name) {
  MsModelBase* model = openItem(item);
  if (!model) return Status::InvalidInput;
  return guarded([&] {
    const MsModelSettingsBase* settings = model->getSettings();
    // A model without settings gives InvalidInput here, while DGNGetItemInfo answers
    // NoModelInformation for the same case.
    if (!settings) return Status::InvalidInput;
    name = settings->getName();
    return Status::Ok;
  });
}

Status DGNGetItemInfo(DgnItemHandle item, MsDgnItemInfo& info) {
  // Null and all ones are told apart from a stale address, which gets InvalidInput below.
  if (isNoHandle(item)) return Status::NullHandle;
  MsModelBase* model = openItem(item);
  if (!model) return Status::InvalidInput;
  const MsModelSettingsBase* settings = model->getSettings();
  if (!settings) return Status::NoModelInformation;
  info.name = settings->getName();
  info.is3d = settings->is3D();
  info.isMasterUnitMetric = settings->isMasterUnitMetric();
  info.isSubUnitMetric = settings->isSubUnitMetric();
  info.isStorageUnitMetric = settings->isStorageUnitMetric();
  info.masterRatio = settings->getMasterUnitRatio();
  info.subRatio = settings->getSubUnitRatio();
  info.storageRatio = settings->getStorageUnitRatio();
  // Converting a double that does not fit the integer type is undefined, so the value is first
  // brought into 0 to 4294967295. The fraction is cut off: 1000.7 becomes 1000.
  info.uorPerStorage = static_cast<std::uint32_t>(std::clamp(settings->getUorPerStorage(), 0.0, 4294967295.0));
  return Status::Ok;
}

Status DGNGetItemUnits(DgnItemHandle item, bool masterUnits, std::uint32_t& unitCode) {
  if (isNoHandle(item)) return Status::NullHandle;
  MsModelBase* model = openItem(item);
  const MsModelSettingsBase* settings = model ? model->getSettings() : nullptr;
  if (!settings) return Status::InvalidInput;
  int unit = 0;
  double ratio = masterUnits ? settings->getMasterUnitRatio() : settings->getSubUnitRatio();
  // A ratio that matches no known unit is not an error: the code is 0, which INSUNITS uses for
  // unitless, and the status stays Ok.
  unitCode = findUnitByScale(ratio, unit) ? static_cast<std::uint32_t>(unit) : 0;
  return Status::Ok;
}

std::uint32_t DGNGetLevelCount(DgnFileHandle file) {
  const MsDatabaseBase* open = openFile(file);
  return open ? open->getLevelCount() : 0;
}

DgnLevelHandle DGNGetLevel(DgnFileHandle file, std::uint32_t index) {
  const MsDatabaseBase* open = openFile(file);
  if (!open) return kInvalidDgnHandle;
  // Past the end a V7 file answers null, which callers have always tested for it.
  if (index >= open->getLevelCount()) return open->isV7() ? nullptr : kInvalidDgnHandle;
  return open->getLevel(index);
}

Status DGNGetLevelName(DgnLevelHandle level, KyString& name) {
  if (isNoHandle(level)) return Status::NullHandle;
  // The cast and the read of the name have to wait until the level has been found in an open file.
  if (!isOpenLevel(level)) return Status::InvalidInput;
  name = static_cast<MsLevelbase*>(level)->getLevelName();
  return Status::Ok;
}

void DGNGetLineStyleNames(DgnFileHandle file, KyArray<KyString>& names) {
  const MsDatabaseBase* open = openFile(file);
  if (!open) return;
  // The V8 branch fills up with the standard styles. The V7 branch below passes on what the
  // database reports, with nothing added here.
  if (!open->isV7()) return appendV8LineStyles(*open, names);
  std::vector<KyString> found;
  static_cast<const MsV7Database*>(open)->getLineStyleNames(found);
  for (const KyString& name : found) names.append(name);
}

std::uint32_t DGNGetColorTableSize(DgnFileHandle file) { return openFile(file) ? kColorCount : 0; }

std::uint32_t DGNGetColorTableItem(DgnFileHandle file, std::uint32_t index) {
  MsDatabaseBase* open = openFile(file);
  // The index is checked before a table is asked for. A refused handle, an index from 256 on and a
  // missing table all end in kNoColor.
  const MsColorTableBase* table = open && index < kColorCount ? open->getColorTable() : nullptr;
  if (!table) return kNoColor;
  MsRgb color = table->getColor(index);
  // Red 255, green 128 and blue 0 give 255 + 32768 = 33023, or 0x0080FF.
  return color.red | color.green << 8 | color.blue << 16;
}
