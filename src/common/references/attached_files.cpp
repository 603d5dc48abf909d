#include "common/references/attached_files.h"

#include "core/design/database_base.h"
#include "core/design/open_files.h"
#include "core/session/session.h"
#include "core/session/support_files.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"

std::uint32_t referencemode::of(const MsDgnImportOptions& options) { return options.translationOption & 0xF; }

Status openAttachedFile(const KyString& path, MsDatabaseBase*& file) {
  file = nullptr;
  if (!openFiles() || !fileExists(path)) return Status::Ok;
  const Status status = openFiles()->openForReading(path, file);
  if (failed(status)) file = nullptr;
  registerOpenedDgnFile(file);
  return status == Status::LimitReached ? status : Status::Ok;
}

MsUnitsInfo* findReferenceModelRecord(MsModelBase& model) {
  MsDatabaseBase& file = *model.getDatabase();
  MsFileRecord* record = getReferenceFileLevels(file.getFileName());
  const MsModelSettingsBase* settings = model.getSettings();
  if (!record || !settings) return nullptr;
  MsTransNameMaps::fillUnitsRecords(file, *record);
  const auto found = std::ranges::find(record->units, settings->getName(), &MsUnitsInfo::modelName);
  return found == record->units.end() ? nullptr : &*found;
}

KyString referenceBaseName(const KyString& path) {
  const KyString name = splitPath(path).name;
  return name.mid(name.findLast(L":") + 1);
}

KyString expectedReferencePath(const KyString& name, const KyString& masterPath) {
  if (!isRelativePath(name)) return name;
  const PathParts parts = splitPath(name);
  return resolveRelativePath(parts.folder + referenceBaseName(name) + parts.extension, masterPath);
}

bool hasExtension(const KyString& path, const wchar_t* extension) {
  return splitPath(path).extension.equalsNoCase(extension);
}

void reportMissingReference(const KyString& path) { reportMessageOnce(path + L": the referenced file was not found."); }

void reportUnreadableReference(const KyString& path) {
  reportMessageOnce(path + L": the referenced file cannot be read.");
}

void reportMissingModel(const KyString& path, const KyString& modelName) {
  reportMessageOnce(path + L": the referenced file has no model " + modelName + L".");
}

void reportSkippedReference(const KyString& path) { reportMessageOnce(path + L": the reference was left out."); }
