#include "v7/translate/export.h"

#include <algorithm>
#include <map>
#include <optional>

#include "common/drawing/flatness.h"
#include "common/drawing/symbol_tables.h"
#include "common/references/attached_files.h"
#include "common/references/bound_copy.h"
#include "common/references/reference_modes.h"
#include "common/references/sources.h"
#include "core/design/open_files.h"
#include "core/session/guarded.h"
#include "core/session/losses.h"
#include "core/session/options.h"
#include "core/session/report.h"
#include "core/session/support_files.h"
#include "core/session/trans_context.h"
#include "core/values/name_rules.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_layout.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "v7/element/factories.h"
#include "v7/file/database.h"
#include "v7/file/known_design.h"
#include "v7/reference/reference.h"

namespace {

struct LayoutFile {
  KyDbObjectId layout;
  KyString path;
};

struct ExportLayouts {
  std::vector<LayoutFile> files;  // the model layout first
  std::vector<KyString> unsized;  // paper layouts that show something, but on no paper
  KyString modelLayoutName;
  bool hasReferences = false;
};

// Layouts may have names that one file name cannot tell apart.
KyString layoutPath(const KyString& target, const KyString& layoutName, FileSet& used) {
  const PathParts parts = splitPath(makeLayoutFileName(target, layoutName, false));
  const KyString path = makeUniqueFileName(parts.folderPath(), parts.name, parts.extension, used);
  used.add(path);
  return path;
}

bool hasPaperSize(const KyDbLayout& layout) {
  double width = 0.0, height = 0.0;
  return succeeded(layout.getPaperSize(width, height)) && width > 0.0 && height > 0.0;
}

// The first viewport is the sheet itself.
bool showsSomething(const KyDbBlockTableRecord& block) {
  int viewports = 0;
  for (const KyDbObjectId id : block.entityIds()) {
    const KyDbOpened<KyDbEntity> entity(id, OpenMode::Read);
    if (entity && (entity->isA() != KyDbViewport::desc() || ++viewports > 1)) return true;
  }
  return false;
}

Status collectV7ExportLayouts(const KyDbDatabase& drawing, const KyString& target, const FileSet& readFiles,
                              ExportLayouts& layouts) {
  layouts = {};
  FileSet used = readFiles;
  used.add(target);
  MsDrawingLayouts found;
  const auto isWanted = [&layouts](const KyDbLayout& layout, const KyDbBlockTableRecord& block) {
    if (hasPaperSize(layout)) return true;
    if (showsSomething(block)) layouts.unsized.push_back(layout.name());
    return false;
  };
  if (Status status = collectExportLayouts(drawing, isWanted, found); failed(status)) return status;
  layouts.hasReferences = found.hasReferences;
  for (KyDbObjectId id : found.layouts) {
    const KyDbOpened<KyDbLayout> layout(id, OpenMode::Read);
    if (!layout) return layout.status();
    if (layout->modelType()) {
      layouts.modelLayoutName = layout->name();
      layouts.files.push_back({id, target});
    } else {
      if (layout->name().isEmpty()) return Status::InvalidInput;
      layouts.files.push_back({id, layoutPath(target, layout->name(), used)});
    }
  }
  return Status::Ok;
}

bool haveSheetsContents(const ExportLayouts& layouts) {
  return std::any_of(layouts.files.begin() + 1, layouts.files.end(), [](const LayoutFile& file) {
    const auto* layout = kydbPeek<KyDbLayout>(file.layout);
    const auto* block = layout ? kydbPeek<KyDbBlockTableRecord>(layout->blockRecord()) : nullptr;
    return block && showsSomething(*block);
  });
}

// One dimension serves all files. A test that fails decides nothing.
bool needs3d(const KyDbDatabase& drawing, const ExportLayouts& layouts, FollowReferences follow) {
  bool found = false;
  if (succeeded(viewportsNeed3d(&drawing, FollowReferences::No, found)) && found) return true;
  for (const LayoutFile& file : layouts.files) {
    if (failed(layoutNeeds3d(file.layout, follow, v7::takes, found)) || found) break;
  }
  return found;
}

// The file of a layout on paper is made only where it replaces none, or one that the host gives up.
void keepOldFiles(std::vector<LayoutFile>& files, std::uint32_t existingFileOperation) {
  const auto isKept = [&](const LayoutFile& file) {
    bool writes = true;
    return fileExists(file.path) && !(shouldReconvertReference(file.path, existingFileOperation, writes) && writes);
  };
  files.erase(std::remove_if(files.begin() + 1, files.end(), isKept), files.end());
}

// What the files of an export replace comes back when one of them cannot be written.
class ReplacedFiles {
 public:
  ReplacedFiles() = default;
  ReplacedFiles(const ReplacedFiles&) = delete;
  ReplacedFiles& operator=(const ReplacedFiles&) = delete;
  ~ReplacedFiles() {
    cleanUp([this] {
      for (const auto& [path, copy] : m_copies) (void)replaceFile(copy, path);  // or the copy lies beside it
    });
  }

  [[nodiscard]] Status keep(const KyString& path) {
    if (!fileExists(path)) return Status::Ok;
    const KyString copy = temporaryFile(splitPath(path).folderPath(), L"DGN");
    if (copy.isEmpty()) return Status::WriteFailed;
    const Status status = guarded([&] {
      if (!copyFile(path, copy)) return Status::WriteFailed;  // with its date, by which others tell what has changed
      m_copies[path] = copy;
      return Status::Ok;
    });
    if (failed(status)) deleteFile(copy);
    return status;
  }
  Bytes contentsOf(const KyString& path) const {  // before it was replaced
    Bytes bytes;
    if (const auto copy = m_copies.find(path); copy != m_copies.end()) (void)readWholeFile(copy->second, bytes);
    return bytes;
  }
  void forget(const KyString& path) {
    if (const auto copy = m_copies.extract(path)) deleteFile(copy.mapped());
  }

 private:
  std::map<KyString, KyString> m_copies;  // by the path of the file
};

// Gives the file back to the list of open files.
struct CloseFile {
  void operator()(MsV7Database* file) const { file->close(); }
};

// What the sheets attach: the design of the model, or a copy of it when an attachment has no room for its name. The
// copy of the design that this one replaced gives way.
Status findAttachable(const KyString& design, const ReplacedFiles& replaced, const FileSet& taken, KyString& path) {
  path = design;
  const PathParts parts = splitPath(design);
  if (KyString name = parts.fileName(); fitReferenceFileName(name)) return Status::Ok;
  recordLoss(MsLoss::ChangedName, parts.name);
  Bytes contents, there;
  if (!readWholeFile(design, contents)) return Status::WriteFailed;
  const Bytes before = replaced.contentsOf(design);
  const auto isFree = [&](const KyString& place) {
    if (taken.contains(path) || fileExists(place + L".dwg")) return false;  // which takes that name for its own design
    return !fileExists(path) || (!before.empty() && readWholeFile(path, there) && there == before);
  };
  for (int i = 0;; ++i) {
    const KyString number = i > 0 ? KyString(std::to_wstring(i)) : KyString();
    const std::size_t room = kReferenceNameBytes - parts.extension.length() - number.length();
    const KyString place = parts.folderPath() + toCodePageLetters(parts.name, room) + number;
    path = place + parts.extension;
    if (isFree(place)) return writeWholeFile(path, contents) ? Status::Ok : Status::WriteFailed;
  }
}

class Exporter {
 public:
  Exporter(KyDbDatabase& source, const MsDgnExportOptions& options, const KyString& seedFolder,
           const MsExportRequest& request, bool is3d)
      : m_source(source), m_options(options), m_seedFolder(seedFolder), m_request(request), m_is3d(is3d) {}

  Status write(KyDbDatabase& drawing, const LayoutFile& target) {
    const bool replacesFile = fileExists(target.path);
    MsDatabaseBase* made = nullptr;
    if (Status status =
            openFiles()->createV7Database(&m_source, target.layout, target.path, m_seedFolder, m_is3d, made);
        failed(status)) {
      return status;
    }
    const std::unique_ptr<MsV7Database, CloseFile> file(static_cast<MsV7Database*>(made));
    file->setTransOptions(m_options);
    if (m_colors) file->conversionData<MsV7KnownDesign>().setColors(*m_colors);
    const Status converted = convert(drawing, target.layout, *file);
    m_colors = file->getColorTable()->getColors();
    nameSkippedInSource();
    // Half a layout is better than none, but not better than the file that was there, nor of use as a reference.
    const bool isOfUse = !replacesFile && !MsTransContext::current() && file->model().showsSomething();
    if (failed(converted) && !isOfUse) return converted;
    file->splitOversizedElements();
    tellSource(*file, m_source);
    const Status written = file->writeFile(target.path);
    return failed(converted) ? converted : written;
  }

 private:
  Status convert(KyDbDatabase& drawing, KyDbObjectId layout, MsV7Database& file) {
    return guarded([&] { return exportLayoutToV7(drawing, layout, file, m_request); }, Status::ExceptionInExport);
  }

  // A copy of the drawing has the same handles, but the caller knows the ids of the drawing.
  void nameSkippedInSource() {
    if (!m_request.skipped) return;
    for (MsDgnSkippedEntity& entity : *m_request.skipped) {
      entity.objectId = m_source.idOf(KyDbObjectId::fromU64(entity.objectId).handle()).asU64();
    }
  }

  KyDbDatabase& m_source;
  const MsDgnExportOptions& m_options;
  KyString m_seedFolder;
  const MsExportRequest& m_request;
  bool m_is3d;
  std::optional<MsRgbTable> m_colors;  // of the model: some programs show it in those of the sheet that attaches it
};

}  // namespace

Status exportDwgToV7(MsTransSession& session, KyDbDatabase* drawing, const KyString& path,
                     const MsDgnExportOptions& options, const KyString& seedFolder, const MsExportRequest& request) {
  if (!drawing || path.isEmpty() || !openFiles()) return Status::InvalidInput;
  if (Status status = drawing->updateExt(); failed(status)) return status;
  ExportLayouts layouts;
  MsTransNameMaps* maps = activeNameMaps();
  const FileSet readFiles = maps ? maps->getReservedFiles() : FileSet();
  if (Status status = collectV7ExportLayouts(*drawing, path, readFiles, layouts); failed(status)) return status;
  if (session.isOutermost()) {
    for (const LayoutFile& file : layouts.files) maps->reserveFile(file.path);
  }

  MsBoundCopy copy;
  KyDbDatabase* working = drawing;
  if (layouts.hasReferences && options.translationOption == exportmode::kBind) {
    if (Status status = copy.make(*drawing); failed(status)) return status;
    working = copy.database();
    if (Status status = collectV7ExportLayouts(*working, path, readFiles, layouts); failed(status)) return status;
  }

  const FollowReferences follow =
      options.translationOption != exportmode::kSkip ? FollowReferences::Yes : FollowReferences::No;
  Exporter exporter(*drawing, options, seedFolder, request, needs3d(*working, layouts, follow));
  if (MsTransContext::current() && layouts.files.size() > 1) layouts.files.resize(1);  // others see its model space
  const bool hasSheets = layouts.files.size() > 1, isAttached = hasSheets && haveSheetsContents(layouts);
  if (!MsTransContext::current()) {
    for (const KyString& name : layouts.unsized) recordLoss(MsLoss::UnsizedLayout, name);
    keepOldFiles(layouts.files, options.conversionMode);
  }
  ReplacedFiles replaced;
  for (const LayoutFile& file : layouts.files) {
    const bool isFirst = &file == &layouts.files.front();
    Status status = hasSheets ? replaced.keep(file.path) : Status::Ok;
    if (succeeded(status)) status = exporter.write(*working, file);
    if (failed(status)) {
      replaced.forget(file.path);  // it stays when no complete one takes its place
      if (!isFirst) reportUnwritten(file.path, L"the file of this layout");
      return status;
    }
    if (!isFirst) continue;
    if (request.modelNames) (*request.modelNames)[layouts.modelLayoutName] = L"Default";
    KyString attachable = path;
    if (isAttached) status = findAttachable(path, replaced, maps ? maps->getReservedFiles() : readFiles, attachable);
    if (failed(status)) return reportUnwritten(attachable, L"the copy for the sheets"), status;
    if (maps) maps->recordExportedReferenceFile(getDatabaseFileName(*working), attachable);
  }
  for (const LayoutFile& file : layouts.files) replaced.forget(file.path);
  return Status::Ok;
}
