/*
 * Turns one attachment of a design model or a drawing into a block reference in the running
 * drawing. convertReferenceToXref builds a short-lived XrefImport, whose run sorts the request
 * into a drawing, a model or something missing. A model first gets a drawing file, kept or newly
 * converted, and the path goes into its shared record, so later attachments reuse it. Then a block
 * on that path is found or made, layers are hidden in a new block, and the reference is inserted.
 * The path is recorded before the conversion starts, which is what lets designs attach each other
 * without endless recursion.
 */
#include "common/references/xref_import.h"

#include <algorithm>
#include <unordered_set>

#include "common/drawing/import_frame.h"
#include "common/drawing/symbol_tables.h"
#include "common/references/attached_files.h"
#include "common/references/file_choice.h"
#include "common/references/missing_designs.h"
#include "common/references/reference_modes.h"
#include "core/session/drawing_symbols.h"
#include "core/session/drivers.h"
#include "core/session/losses.h"
#include "core/session/options.h"
#include "core/session/posting.h"
#include "core/session/support_files.h"
#include "core/session/temporary_folder.h"
#include "core/session/trans_context.h"
#include "core/values/symbol_mapping.h"
#include "core/values/text_helpers.h"
#include "platform/host/database/db_xref.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/system/files.h"
#include "platform/system/folders.h"
#include "platform/system/paths.h"

namespace {

constexpr wchar_t kDrawingExtension[] = L".dwg";

// Names from a design file must not lead out of the folder.
KyString drawingName(const KyString& name) {
  // The loop takes mixed runs of blanks and dots at the end: "Plan. ." becomes "Plan". Callers add
  // the extension afterwards, so it is not touched here.
  KyString safe = safeFileName(name);
  while (safe.endsWith(L" ") || safe.endsWith(L".")) safe = safe.left(safe.length() - 1);
  return safe;
}

// An empty path stays empty and does not become a lone backslash, which would name the root of the
// drive. makeDrawing relies on this to skip a folder that is not given.
KyString asFolder(const KyString& path) {
  return path.isEmpty() || path.endsWith(L"\\") || path.endsWith(L"/") ? path : path + L"\\";
}

// Compares addresses along the whole stack of contexts, from the running conversion out to the
// outermost one.
bool isBeingConverted(const MsModelBase& model) {
  for (const MsTransContext* context = MsTransContext::current(); context; context = context->previous()) {
    if (context->dgnModel() == &model) return true;
  }
  return false;
}

// Each level is a conversion on the stack, and the host reads all the drawings below it anew.
bool isNestedTooDeep() {
  // The count includes the outermost context, so 100 contexts still allow one more and 101 do not.
  // attachModel asks only when a model has no drawing yet, as attaching one that exists adds no
  // level.
  constexpr int kDeepestReferences = 100;  // what the usual nest depth of 99 lets through
  int depth = 0;
  for (const MsTransContext* context = MsTransContext::current(); context; context = context->previous()) ++depth;
  return depth > kDeepestReferences;
}

// Whether all that the design attaches shows where it is attached now, however deep.
bool showsAllReferences(MsDatabaseBase& design) {
  // Limits below 0 or from 99 up count as none. The others are reduced by their distance from the
  // running conversion, and the tightest wins: a limit of 5 here and 3 one level further out leave
  // min(5, 3 - 1) = 2.
  constexpr std::int32_t kNoLimit = 99;
  std::int32_t depth = kNoLimit, levels = 0;
  for (const MsTransContext* context = MsTransContext::current(); context; context = context->previous(), ++levels) {
    const std::int32_t limit = context->getNestDepth();
    if (limit >= 0 && limit < kNoLimit) depth = std::min(depth, limit - levels);
  }
  if (depth == kNoLimit) return true;
  // Goes down one level of attachments per round, with each file once in a level. With a depth of
  // 1 the design may attach files, but if one of those attaches anything the answer is false.
  // Files that attach each other need no list of visited ones, because the depth falls with every
  // round and ends the walk.
  std::unordered_set<MsDatabaseBase*> files{&design};
  for (; !files.empty(); --depth) {
    std::unordered_set<MsDatabaseBase*> attachedFiles;
    for (MsDatabaseBase* file : files) {
      for (const MsAttachedFile& attached : file->getAttachedFiles()) {
        // Tested before the file is opened, so an attachment beyond the limit counts even if its
        // file is missing.
        if (depth <= 0) return false;
        MsDatabaseBase* next = nullptr;
        if (succeeded(openAttachedFile(attached.path, next)) && next) attachedFiles.insert(next);
      }
    }
    files = std::move(attachedFiles);
  }
  return true;
}

// A drawing that is kept was not seen in the making: its layers are taken to bear the names that the levels would get
// now.
void guessLayerNames(MsDatabaseBase& file) {
  MsFileRecord& record = *getReferenceFileLevels(file.getFileName());
  // The colour table is copied only where the record has none yet.
  if (const MsColorTableBase* colors = record.colorTable ? nullptr : file.getColorTable()) {
    record.colorTable = colors->clone();
  }
  const MsToldLossesScope told;  // when it was made
  std::vector<KyString> levels;
  for (std::uint32_t i = 0; i < file.getLevelCount(); ++i) levels.push_back(file.getLevel(i)->getLevelName());
  MsNameRegistry names;
  const MsNameMap layers = buildImportLayerMapping(levels, layerEntries(TransDirection::Import), names);
  for (std::uint32_t i = 0; i < file.getLevelCount(); ++i) {
    const MsLevelbase& level = *file.getLevel(i);
    const auto found = layers.find(level.getLevelName());
    // A level that the mapping does not mention keeps its own name as the layer name.
    const KyString& layer = found == layers.end() ? level.getLevelName() : found->second;
    // try_emplace leaves what the record already holds, so names from a real conversion in this
    // run win over guesses. In the map by lower-case name, the first of two levels that differ
    // only in case wins.
    record.levelNames.try_emplace(level.getLevelCode(), layer);
    record.levelNameMap.try_emplace(level.getLevelName().toLower(), layer);
    record.levelLineStyles.try_emplace(level.getLevelCode(), level.getLineStyle());
  }
}

class XrefImport {
 public:
  // The owner must already belong to a database, since that database is taken here as the drawing
  // to attach to.
  XrefImport(KyDbBlockTableRecord& owner, const MsXrefRequest& request, MsXrefResult& result, MsTransNameMaps& maps,
             MsModelBase& master)
      : m_owner(owner),
        m_drawing(*owner.database()),
        m_request(request),
        m_result(result),
        m_maps(maps),
        m_master(master) {}

  Status run() {
    const KyString& path = m_request.path;
    MsDatabaseBase* file = nullptr;
    if (Status status = openAttachedFile(path, file); failed(status)) return status;
    // The extension decides only when no design came of the path; a file that did open as a design
    // goes on to the search for its model.
    if (!file && hasExtension(path, kDrawingExtension)) return attachDrawing();
    MsModelBase* model = findModelByName(file, m_request.modelName);
    if (model) return attachModel(*model);

    if (file) {
      reportMissingModel(path, m_request.modelName);
    } else {
      (fileExists(path) ? reportUnreadableReference : reportMissingReference)(path);
    }
    // An extension other than .dgn stays in the name, so designs that differ in nothing else get
    // different placeholders. Without a model name the end is "-Default".
    const KyString extension = hasExtension(path, L".dgn") ? KyString() : splitPath(path).extension;
    const KyString name = makeDefinitionBaseName(path) + extension + L"-" +
                          (m_request.modelName.isEmpty() ? KyString(L"Default") : m_request.modelName);
    // The missing design cannot tell its units, so those of the master are noted with the block.
    const MsMissingDesign design{path, m_request.modelName, unitsOfMaster()};
    return insertPlaceholder(name, splitPath(path).folderPath() + drawingName(name) + kDrawingExtension, &design);
  }

 private:
  Status attachDrawing() {
    const KyString& path = m_request.path;
    // An existing drawing is attached where it lies, without a conversion or a copy.
    if (fileExists(path)) return attachAndInsert(makeDefinitionBaseName(path), path);
    reportMissingReference(path);
    return insertPlaceholder(makeDefinitionBaseName(path), path);
  }

  Status attachModel(MsModelBase& model) {
    const bool isSelf = &model == &m_master;
    // A sheet that attaches a model of its own design gets no external reference. If that model is
    // the current one, the caller learns of it through isSheetView; otherwise it is left out.
    if (!isSelf && m_master.isSheet() && model.getDatabase() == m_master.getDatabase()) {
      m_result.isSheetView = &model == currentDgnModel();
      // Nobody misses it in the drawing of a reference, of which only model space shows.
      if (!m_result.isSheetView && MsTransContext::current() == MsTransContext::root()) reportLeftOut(model);
      return Status::Ok;
    }
    // convert sets this bit when the master attaches itself. Without the test the mirrored drawing
    // would attach itself again, level after level.
    if (isSelf && (m_request.options.translationOption & referencemode::kInsideSelfAttachment)) return Status::Ok;
    MsUnitsInfo* record = findReferenceModelRecord(model);
    if (model.isSheet() || !record) return reportLeftOut(model), Status::Ok;

    const KyString base = makeDefinitionBaseName(m_request.path);
    const KyString tail = model.getName() + (isSelf ? L"-Mirror" : L"");
    // A reference into the model's record, so what makeDrawing writes is seen at once by other
    // attachments, even by those met during the conversion. The self-attachment has a path of its
    // own, as its drawing differs from the ordinary one.
    KyString& drawingPath = isSelf ? record->mirrorPath : record->drawingPath;
    if (drawingPath.isEmpty() && isNestedTooDeep()) return reportLeftOut(model), Status::Ok;
    // Read before the model is registered for this attachment. If a conversion further up is still
    // at work on the same model, the index is put back below, whether or not the drawing
    // succeeded.
    const std::int32_t ownNode = model.getRefTreeIndex();
    const bool keepsNode = isBeingConverted(model);
    const std::int32_t node = m_maps.modelTree().registerReference(&m_master, &model, m_request.labels.nestDepth,
                                                                   model.getName(), base + L" - " + tail);
    const Status status = drawingPath.isEmpty() ? makeDrawing(model, tail, drawingPath) : Status::Ok;
    if (keepsNode) model.setRefTreeIndex(ownNode);
    // An empty path with a good status means that the drawing is to be left out: no reference is
    // made and nothing fails.
    if (failed(status) || drawingPath.isEmpty()) return status;

    m_maps.getReferenceDrawings().push_back(drawingPath);
    const Status inserted = attachAndInsert(base + L" - " + tail, drawingPath);
    // Has to follow attachAndInsert, which settles the block name, be it that of a shared block or
    // a new one.
    m_maps.modelTree().setLogicalName(node, m_result.blockName);
    return inserted;
  }

  void reportLeftOut(MsModelBase& model) const { reportSkippedReference(m_request.path, model.getName()); }

  // ---- The drawing of a model. Its path stays empty when the host does not want it.

  Status makeDrawing(MsModelBase& model, const KyString& name, KyString& drawingPath) {
    // The depth is compared first because showsAllReferences may open many files.
    const MsReferenceWish wish{
        .source = sourceOfImport(model, longPath(m_request.path), name),  // the attachment can spell it otherwise
        .existingFileOperation = static_cast<std::uint32_t>(m_request.options.conversionMode),
        .showsNested = m_request.labels.nestDepth > 0 && showsAllReferences(*model.getDatabase())};
    if (const KyString users = findUsersDrawing(wish); !users.isEmpty()) return use(users, model, drawingPath);
    const KyString namedFolder = asFolder(m_request.options.drawingFolder);
    // The folder from the options comes first, then that of the design, then the documents folder.
    // A later one is tried when an earlier one is empty, not writable, or holds a protected
    // drawing that was not asked for there.
    for (const KyString& folder : {namedFolder, splitPath(m_request.path).folderPath(), asFolder(documentsFolder())}) {
      if (folder.isEmpty()) continue;
      const auto [path, fileUse] = chooseFile(folder, wish, *findModelByName(model.getDatabase(), {}));
      if (fileUse == MsReferenceUse::LeaveOut) return Status::Ok;
      if (fileUse == MsReferenceUse::KeepProtected) {
        if (folder != namedFolder) continue;
        recordLoss(MsLoss::ProtectedReference, path);  // the host wants its drawings here and nowhere else
      }
      // Whether the folder is writable matters only for a new file, so a drawing that is kept can
      // also come from a read-only folder.
      if (fileUse != MsReferenceUse::Make) return use(path, model, drawingPath);
      if (!isWritableFolder(folder)) continue;
      if (isNameTooLong(path)) return reportUnwritten(path, L"the drawing of this reference"), Status::UnusableName;

      take(path, drawingPath);  // before the conversion, which can come back to this model
      const Status status = convert(model, path, wish.source);
      // Otherwise later attachments would take the path for a finished drawing. Once cleared, the
      // next attachment of this model tries again.
      if (failed(status)) drawingPath.clear();
      return status;
    }
    return Status::FileNotFound;
  }

  void take(const KyString& path, KyString& drawingPath) {
    drawingPath = path;
    m_maps.reserveFile(path);
    m_maps.setDrawingSourcePath(m_request.path, path);
  }

  // No conversion runs for a drawing that is kept, so the layer names that one would have recorded
  // are filled in here. findHiddenLayers is asked after this.
  Status use(const KyString& path, MsModelBase& model, KyString& drawingPath) {
    take(path, drawingPath);
    guessLayerNames(*model.getDatabase());
    return Status::Ok;
  }

  // The first model becomes the drawing that bears the design's name; also the one that says the model, where an
  // earlier import made that.
  MsReferenceFile chooseFile(const KyString& folder, const MsReferenceWish& wish, MsModelBase& first) const {
    // The file of the outermost drawing is reserved too, so that no reference is given its name.
    if (KyDbDatabase* target = MsTransContext::root()->dwgDatabase()) m_maps.reserveFile(getDatabaseFileName(*target));
    const KyString base = makeDefinitionBaseName(wish.source.path), design = folder + drawingName(base);
    const KyString withModel = folder + drawingName(base + L"-" + wish.source.model);
    const bool saysModel = first.getName() != wish.source.model || fileExists(withModel + kDrawingExtension);
    // The names come without extension. For the model "Plan" of "site", number 0 gives "site-Plan"
    // and number 1 gives "site" with furtherNumber(0), as i has been lowered by then. Where the
    // model need not be said, i is not lowered and number 0 starts with "site" itself.
    return chooseReferenceFile(wish, [&](int i) {
      if (saysModel && i-- == 0) return withModel;
      return design + furtherNumber(i);
    });
  }

  Status convert(MsModelBase& model, const KyString& path, const MsReferenceSource& source) {
    // A copy, so the bit for a self-attachment holds for this conversion and what it passes on,
    // but not for other attachments of the request.
    MsDgnImportOptions options = m_request.options;
    if (&model == &m_master) options.translationOption |= referencemode::kInsideSelfAttachment;
    KyDbDatabase drawing;
    (void)drawing.setMeasurement(m_drawing.measurement());  // it takes what a drawing had
    // The path is set now, but the file is written only at the end. If the conversion comes back
    // to this model and no older file lies there, attachAndInsert finds a path without a file and
    // takes attachEmpty.
    drawing.setFilename(path);
    MsTransSession session;
    const bool isOwnFile = isSameFile(source.path, MsTransContext::root()->dgnDatabase()->getFileName());
    const MsReferenceLossesScope losses(isOwnFile ? KyString() : source.path);
    Status status = convertModel(session, &model, options, m_request.optionWord, &drawing, BindReferences::No);
    if (succeeded(status)) {
      // Both steps change the drawing in memory and so must precede the save.
      tellSource(drawing, path, source);
      nameReferencesByTheWay(drawing, path, options);
      status = saveReferenceDrawing(drawing, path, source.path);
      if (failed(status)) reportUnwritten(path, L"the drawing of this reference");
    }
    return status;
  }

  // ---- Block and reference.

  // One that shows the drawing with the same layers hidden, here alone or also where this drawing is attached.
  KyDbObjectId findBlockOf(const KyString& drawingPath, const MsAttachedLayers& hidden) {
    // Besides the id this sets the block name in the result. The result is null when no block
    // agrees in path, kind of attachment and hidden layers.
    const KyDbOpened<KyDbBlockTable> table(m_drawing.symbolTableId(SymbolTable::Block), OpenMode::Read);
    if (!table) return {};
    for (auto it = table->newIterator(); !it->done(); it->step()) {
      if (!mayShareReference(it->recordId())) continue;
      const KyDbOpened<KyDbBlockTableRecord> block(it->recordId(), OpenMode::Read);
      if (!block || !block->path().equalsNoCase(drawingPath)) continue;
      if (block->isOverlay() != m_request.isOverlay || !hidesOnly(hidden, *block)) continue;
      m_result.blockName = block->name();
      return it->recordId();
    }
    return {};
  }

  bool hidesOnly(const MsAttachedLayers& hidden, const KyDbBlockTableRecord& block) const {
    bool isSame = true;
    const auto compare = [&](const KyDbLayerTableRecord& there, const KyDbLayerTableRecord* here) {
      const auto wanted = hidden.find(there.name());
      // A layer without a counterpart here has no say. One that is not in the map must be as it is
      // in its drawing: if only "Walls" is to be hidden, a block that also hides a shown "Doors"
      // does not fit.
      isSame &= !here || isHidden(*here) == (wanted == hidden.end() ? isHidden(there) : wanted->second);
    };
    return succeeded(forEachAttachedLayer(block, OpenMode::Read, compare)) && isSame;
  }

  // Now and as long as nobody shows it again; until then no level of it is missed.
  bool isWhollyHidden() const {
    const KyDbOpened<KyDbLayerTableRecord> layer(m_request.layer, OpenMode::Read);
    return !m_request.isDisplayed || (layer && layer->isFrozen());
  }

  MsAttachedLayers findHiddenLayers() const {
    // Optional, because the losses count as told only for an attachment that nobody sees; the
    // scope lasts until the layers are found.
    std::optional<MsToldLossesScope> untold;
    if (isWhollyHidden()) untold.emplace();
    return m_request.findHiddenLayers();
  }

  Status hideLayers(const MsAttachedLayers& hidden, KyDbObjectId blockId) const {
    const KyDbOpened<KyDbBlockTableRecord> block(blockId, OpenMode::Read);
    if (!block) return block.status();
    return forEachAttachedLayer(*block, OpenMode::Write, [&](const KyDbLayerTableRecord& there, auto* here) {
      const auto wanted = hidden.find(there.name());
      // A layer is left alone when nothing is wanted of it or its state is right already. Without
      // a counterpart here, the state in the attached drawing counts.
      if (wanted == hidden.end() || wanted->second == isHidden(here ? *here : there)) return;
      if (!here) {
        if (wanted->second && !isWhollyHidden()) recordLoss(MsLoss::ShownLevel, there.name());
        return;
      }
      // Hiding is done by switching off, and the freeze is lifted in either case: a layer that is
      // frozen there but wanted visible ends both on and thawed.
      here->setIsOff(wanted->second);
      (void)here->setIsFrozen(false);  // only the current layer refuses to be frozen
    });
  }

  Status attach(const KyString& drawingPath, KyDbObjectId& block) const {
    // The block name in the result must be set before, as the new block gets it.
    return (m_request.isOverlay ? overlayXref : attachXref)(&m_drawing, drawingPath, m_result.blockName, block);
  }

  // Files that attach each other: the drawing is still in the making further up. The empty one that stands for it lies
  // elsewhere, so that a run that is killed leaves none in its place.
  Status attachEmpty(const KyString& drawingPath, KyDbObjectId& blockId) const {
    // The folder must live until the empty drawing is attached. Only then is the block given its
    // real path, where the finished drawing will lie.
    const MsTemporaryFolder folder;
    if (folder.path().isEmpty()) return Status::FileNotFound;
    const KyString empty = folder.path() + L"empty.dwg";
    if (Status status = KyDbDatabase().saveAs(empty); failed(status)) return status;
    if (Status status = attach(empty, blockId); failed(status)) return status;
    const KyDbOpened<KyDbBlockTableRecord> block(blockId, OpenMode::Write);
    return block ? block->setPathName(drawingPath) : block.status();
  }

  Status attachAndInsert(const KyString& name, const KyString& drawingPath) {
    // Asked only now, when the model has been converted or its layer names guessed, since the
    // names must be those of the attached drawing.
    const MsAttachedLayers hidden = findHiddenLayers();
    KyDbObjectId block = findBlockOf(drawingPath, hidden);
    if (block.isNull()) {
      m_result.blockName = m_request.makeBlockName(name);
      // If the host cannot attach the file, a placeholder takes over under the block name already
      // chosen.
      if (failed(fileExists(drawingPath) ? attach(drawingPath, block) : attachEmpty(drawingPath, block))) {
        reportUnreadableReference(drawingPath);
        return insertPlaceholder(name, drawingPath);
      }
      if (Status status = hideLayers(hidden, block); failed(status)) return status;
    }
    return insert(block);
  }

  Status insertPlaceholder(const KyString& name, const KyString& drawingPath, const MsMissingDesign* design = nullptr) {
    // Set even when the next line returns without a block, so the caller can tell this from an
    // attachment that was simply left out.
    m_result.isPlaceholder = true;
    if (m_request.options.drawingUse == MsDgnImportOptions::kIntoUsedDrawing) return Status::Ok;
    // Several attachments of the same missing file share one placeholder. The empty map asks for a
    // block with no layer changed.
    KyDbObjectId block = findBlockOf(drawingPath, {});
    if (block.isNull()) {
      if (m_result.blockName.isEmpty()) m_result.blockName = m_request.makeBlockName(name);
      // Name and path are set while the record is still owned here; add takes it over, and an
      // earlier return discards it.
      auto record = std::make_unique<KyDbBlockTableRecord>();
      if (Status status = record->setName(m_result.blockName); failed(status)) return status;
      if (Status status = record->setPathName(drawingPath); failed(status)) return status;
      record->setIsOverlay(m_request.isOverlay);
      const KyDbOpened<KyDbBlockTable> table(m_drawing.symbolTableId(SymbolTable::Block), OpenMode::Write);
      if (!table) return table.status();
      const KyDbOpened<KyDbBlockTableRecord> added = table->add(std::move(record));
      if (!added) return added.status();
      if (design) tellMissingDesign(*added, *design);
      block = added->objectId();
    }
    return insert(block);
  }

  Status insert(KyDbObjectId block) {
    const auto& [transform, scale] = m_request.placement;
    auto made = std::make_unique<KyDbBlockReference>(KyGePoint3d() + transform.translationPart(), block);
    if (Status status = made->setScaleFactors({scale, scale, scale}); failed(status)) return status;
    (void)made->setBlockTransform(transform);  // one that shears leaves position and scale
    // Labels and layer are set after the append, when the reference has its place in the drawing.
    // The id goes into the result first, so it is known even if a later step fails.
    const KyDbOpened<KyDbBlockReference> reference = appendCountedEntityWithId(&m_owner, std::move(made));
    if (!reference) return reference.status();
    m_result.reference = reference->objectId();
    tellLabels(*reference, m_request.labels);
    if (Status status = reference->setLayer(m_request.layer); failed(status)) return status;
    return reference->setVisibility(m_request.isDisplayed ? Visibility::Visible : Visibility::Invisible);
  }

  // References only: the caller's objects must outlive run, which holds here because the import is
  // a temporary in convertReferenceToXref.
  KyDbBlockTableRecord& m_owner;
  KyDbDatabase& m_drawing;
  const MsXrefRequest& m_request;
  MsXrefResult& m_result;
  MsTransNameMaps& m_maps;
  MsModelBase& m_master;
};

}  // namespace

Status convertReferenceToXref(KyDbBlockTableRecord& owner, const MsXrefRequest& request, MsXrefResult& result) {
  // Cleared first, so every early return leaves a null reference and nothing from an earlier
  // attachment.
  result = {};
  MsDatabaseBase* file = currentDgnDatabase();
  MsModelBase* master = file ? file->getActiveModel() : nullptr;
  MsTransNameMaps* maps = activeNameMaps();
  // Without an active model or name maps, or when the options ask for no references, nothing is
  // attached, and that is no failure.
  if (!master || !maps || (request.options.translationOption & referencemode::kNone)) return Status::Ok;
  return XrefImport(owner, request, result, *maps, *master).run();
}
