/*
 * Tells by flags what a model holds and, when asked, what the references below it hold. A scan
 * empties the map of file records and starts at scanModel, which has loadFile fill the record of a
 * file not met yet, finds the model in it and adds its flags. scanReference then takes the model's
 * references: a design file new to the map goes back through scanModel, while one already there
 * adds only its model's own counts, so rings of references come to an end. The exported functions
 * start from a path or from an open item and share one way in.
 */
#include "api/dgn_scanner.h"

#include "api/database_list.h"
#include "api/dgnio.h"
#include "core/design/database_base.h"
#include "core/session/guarded.h"
#include "core/values/names.h"
#include "v7/file/scan.h"
#include "v8/file/scan.h"

namespace {

constexpr const wchar_t* kDefaultModel = L"Default";

void addCounts(const MsScanModelRecord& model, std::uint32_t& findings) {
  if (model.solidCount) findings |= dgnscan::kSolids;
  if (model.convertibleCount) findings |= dgnscan::kConvertible;
}

// Judged by the ending of the name alone; the file is not looked at.
bool isDrawing(const KyString& path) { return path.right(4).equalsNoCase(L".DWG"); }

}  // namespace

Status MsDgnScanner::scan(const KyString& path, const KyString& modelName, Follow follow, std::uint32_t& findings) {
  m_files.clear();
  findings = 0;
  return scanModel(path, modelName.isEmpty() ? KyString(kDefaultModel) : modelName, follow, findings);
}

// A file that is being scanned stands in the map already, so references back to it end here.
Status MsDgnScanner::scanModel(const KyString& path, const KyString& modelName, Follow follow,
                               std::uint32_t& findings) {
  auto known = m_files.find(toLowerCase(path));
  if (known == m_files.end()) {
    if (Status status = loadFile(path); failed(status)) {
      findings |= dgnscan::kUnreadable;
      return status;
    }
    // loadFile has added the record, so the lookup is repeated to get a valid iterator.
    known = m_files.find(toLowerCase(path));
  }
  // This reference and the one to the model stay in use while scanReference adds more files to the
  // map. An unordered_map keeps references to its elements valid when it grows, but not its
  // iterators.
  const MsScanFileRecord& file = known->second;
  auto found = file.models.find(toLowerCase(modelName.isEmpty() ? file.defaultModelName : modelName));
  if (found == file.models.end()) {
    // The file itself could be read, so a missing model is reported as a finding and the status
    // stays Ok.
    findings |= dgnscan::kModelMissing;
    return Status::Ok;
  }
  const MsScanModelRecord& model = found->second;
  addCounts(model, findings);

  constexpr std::uint32_t kAll = dgnscan::kSolids | dgnscan::kConvertible;
  // With both flags set the references are not visited at all, so their missing models or
  // unreadable files go unreported. The test is made once, before the loop: findings of 0x0001
  // still visit all references, 0x0003 none.
  if (follow == Follow::References && (findings & kAll) != kAll)
    for (const MsScanReference& reference : model.references) scanReference(reference, findings);
  return Status::Ok;
}

void MsDgnScanner::scanReference(const MsScanReference& reference, std::uint32_t& findings) {
  auto known = m_files.find(toLowerCase(reference.path));
  if (known == m_files.end()) {
    // Testing first keeps a reference that is no design file, such as an image, from being flagged
    // as unreadable. A drawing counts as convertible without being read.
    if (DGNIsDgnFile(reference.path))
      (void)scanModel(reference.path, reference.modelName, Follow::References, findings);  // its flags tell enough
    else if (isDrawing(reference.path))
      findings |= dgnscan::kConvertible;
    return;
  }
  const MsScanFileRecord& file = known->second;
  auto model =
      file.models.find(toLowerCase(reference.modelName.isEmpty() ? file.defaultModelName : reference.modelName));
  if (model != file.models.end() && !model->second.isSheet) addCounts(model->second, findings);
}

Status MsDgnScanner::loadFile(const KyString& path) {
  bool isV8 = false;
  const std::shared_ptr<DgnFile> loaded = getDatabaseList() ? loadDesign(path, isV8) : nullptr;
  if (!loaded) return Status::InvalidInput;
  // The record is made only after the file has loaded, so a file that fails to load leaves no
  // empty record behind.
  MsScanFileRecord& file = m_files[toLowerCase(path)];
  if (isV8) return scanV8File(*loaded, file), Status::Ok;
  file.defaultModelName = kDefaultModel;  // a V7 file has one model, without a name
  // The one model is filed under the default name, so asking a V7 file for another name ends in
  // kModelMissing.
  MsScanModelRecord& model = file.models[toLowerCase(kDefaultModel)];
  model.name = kDefaultModel;
  return scanV7File(path, model);
}

Status DGNScanDgn(const KyString& path, const void*, const KyString& modelName, std::int32_t followReferences,
                  std::uint32_t& findings) {
  return guarded([&] {
    auto follow = followReferences ? MsDgnScanner::Follow::References : MsDgnScanner::Follow::ThisModelOnly;
    return MsDgnScanner().scan(path, modelName, follow, findings);
  });
}

Status DGNScanDgnEx(DgnItemHandle item, std::int32_t followReferences, std::uint32_t& findings) {
  if (!item || item == kInvalidDgnHandle) return Status::NullHandle;
  if (!isOpenModel(item)) return Status::InvalidInput;
  auto* model = static_cast<MsModelBase*>(item);
  const MsDatabaseBase* file = model->getDatabase();
  if (!file) return Status::Busy;
  // Only the file name and the model name go on from here; the scan does not look at the open
  // model object.
  return DGNScanDgn(file->getFileName(), nullptr, model->getName(), followReferences, findings);
}
