/*
 * Exports a drawing into a new design file. The entry point collects the layouts, settles between
 * flat and 3D, has the file made and runs a FileExport on the drawing or on a bound copy of it.
 * That gives every layout its model first, then writes tables and blocks, then the entities, and
 * saves the file last; m_layouts carries the pairs of layout and model through these steps. An
 * error returned by a step ends the run before the save. The seed is kept in the outermost
 * session, where the exports of references find it.
 */
#include "v8/translate/export.h"

#include "common/drawing/flatness.h"
#include "common/drawing/readout.h"
#include "common/drawing/symbol_tables.h"
#include "common/references/attached_files.h"
#include "common/references/bound_copy.h"
#include "common/references/reference_modes.h"
#include "common/references/sources.h"
#include "core/design/open_files.h"
#include "core/session/guarded.h"
#include "core/session/losses.h"
#include "core/values/units.h"
#include "platform/dgn/file/model.h"
#include "platform/host/annotation/db_dimension.h"
#include "platform/host/annotation/db_leader.h"
#include "platform/host/database/db_layout.h"
#include "v8/element/factories.h"
#include "v8/file/dictionary.h"
#include "v8/file/file_header.h"
#include "v8/file/known_design.h"
#include "v8/translate/conversion.h"
#include "v8/translate/export_entities.h"
#include "v8/translate/export_tables.h"
#include "v8/translate/view_steps.h"

namespace {

// Model space, then the sheets in the order of their tabs.
Status collectV8ExportLayouts(const KyDbDatabase& drawing, MsDrawingLayouts& found) {
  const auto hasEntities = [](const KyDbLayout&, const KyDbBlockTableRecord& block) {
    return !block.newIterator()->done();
  };
  if (Status status = collectExportLayouts(drawing, hasEntities, found); failed(status)) return status;
  // At least one layout is needed from here on: the sort starts behind the first one, and later
  // steps call front() on the list.
  if (found.layouts.empty()) return Status::InvalidInput;
  const auto tabOf = [](KyDbObjectId id) { return kydbPeek<KyDbLayout>(id)->tabOrder(); };
  std::ranges::stable_sort(found.layouts.begin() + 1, found.layouts.end(), {}, tabOf);
  return Status::Ok;
}

Status needs3d(const KyDbDatabase& drawing, KyDbObjectId layout, FollowReferences follow, bool& is3d) {
  // The viewports are asked only when the layout itself can do without 3D.
  if (Status status = layoutNeeds3d(layout, follow, v8::takes, is3d); failed(status) || is3d) return status;
  return viewportsNeed3d(&drawing, follow, is3d);
}

// The seed of the settings decides, for the references that are exported on the way too. Without one a design that lies
// in space stays there, and else the drawing decides.
Status chooseDimension(const MsTransSession& session, const KyDbDatabase& drawing, KyDbObjectId modelLayout,
                       const KyString& path, const MsDgnExportOptions& options, bool& is3d) {
  MsTransSession& outermost = *MsTransSession::outermost();
  const MsTransSetupBase* setup = currentTransSetup();
  // The seed is looked up once and kept in the outermost session, so that a nested export finds
  // the same name and dimension there.
  if (outermost.exportSeedName.isEmpty() && setup && !setup->getSeedFileName().isEmpty()) {
    outermost.exportSeedName = setup->getSeedFileName();
    outermost.exportSeedIs3d = isSeedFile3d(outermost.exportSeedName);
  }
  if (outermost.exportSeedName.isEmpty()) {
    is3d = isSeedFile3d(path);
    return is3d ? Status::Ok : needs3d(drawing, modelLayout, FollowReferences::No, is3d);
  }
  is3d = outermost.exportSeedIs3d;
  // A nested export takes a flat seed as it is; the outermost one goes on to check that the
  // drawing fits into it.
  if (is3d || !session.isOutermost()) return Status::Ok;

  // References count here unless they are skipped, since their own exports do not repeat the
  // check.
  const FollowReferences follow =
      options.translationOption != exportmode::kSkip ? FollowReferences::Yes : FollowReferences::No;
  if (Status status = needs3d(drawing, modelLayout, follow, is3d); failed(status) || !is3d) return status;
  // A flat seed cannot take a drawing that needs 3D, so the export ends here, before a file is
  // made.
  setDgnError(DgnError::UnsupportedForm);
  return Status::InvalidInput;
}

// They can be tied to what another layout shows.
bool holdsDimensions(const MsLayoutModel& layout) {
  const auto* block = kydbPeek<KyDbBlockTableRecord>(layout.block);
  return block && std::ranges::any_of(block->entityIds(), [](KyDbObjectId id) {
           return kydbPeek<KyDbDimension>(id) || kydbPeek<KyDbLeader>(id);
         });
}

double metresPerUnitOf(const ModelInfo& model) {
  // The numerator counts units and the denominator metres, which is why the quotient is turned
  // round.
  const UnitDefinition& unit = usesMasterUnits() ? model.masterUnit : model.subUnit;
  return unit.denominator / unit.numerator;
}

// A drawing into a file that was just made from its seed.
class FileExport {
 public:
  // Keeps references to drawing, file and request, which have to outlive it. The default model can
  // be null at this point; exportLayoutsToV8 tests it before use.
  FileExport(KyDbDatabase& drawing, MsDatabase& file, const MsExportRequest& request)
      : m_drawing(drawing),
        m_file(file),
        m_known(file.conversionData<MsKnownDesign>()),
        m_request(request),
        m_context(&drawing, &file, TransDirection::Export, nullptr),
        m_defaultModel(file.getModels().getAt(HiddenModels::Skipped, 0)) {}

  // Meant for one call per object, since m_layouts only grows. The models of all layouts are made
  // before the first definition is written, because the tables are exported for the whole list.
  Status exportLayoutsToV8(const std::vector<KyDbObjectId>& layouts) {
    if (!m_defaultModel || !m_defaultModel->getSettings() || !m_file.getFileHeader()) return Status::InvalidInput;
    // Has to come before the unit scale is set, as it can replace the units of the default model.
    if (Status status = goOnWithModel(); failed(status)) return status;
    m_context.setUnitScaleFromModel(m_defaultModel);
    recordSeedContents();
    for (KyDbObjectId layout : layouts) {
      if (Status status = addModel(layout); failed(status)) return status;
    }
    if (Status status = exportDefinitions(); failed(status)) return status;
    for (const MsLayoutModel& layout : m_layouts) {
      if (Status status = exportEntities(layout); failed(status)) return status;
    }
    // Unwritten view groups are recorded as a loss and the export goes on.
    if (failed(m_file.getDictionary().saveViewGroups())) recordLossOf(MsLoss::UnwrittenTable, L"view groups");
    if (Status status = exportXrefLayersToV8(); failed(status)) return status;
    if (Status status = exportGroupsToV8(m_layouts); failed(status)) return status;
    if (Status status = exportActiveLayout(); failed(status)) return status;
    m_file.getDictionary().saveReferenceLevels();
    return m_file.save();
  }

 private:
  // Units, origin, description and scale, unless the user has a seed for them.
  Status goOnWithModel() {
    const DgnModel* known = m_known.getDesignModel();
    DgnModel& model = *m_defaultModel->getDgnModel();
    // Elements in the default model count as a seed as well, even when no seed name is set.
    const bool hasSeed =
        !MsTransSession::outermost()->exportSeedName.isEmpty() || !model.GetGraphicElementsP()->empty();
    if (!known || hasSeed) return Status::Ok;
    ModelInfo info = known->GetModelInfo();
    if (!countsInUnit(m_drawing, metresPerUnitOf(info), metresPerUnitOf(model.GetModelInfo()))) return Status::Ok;
    // Name and dimension stay those of the new model: the dimension was settled before the file
    // was made, and addModel chooses the name.
    info.name = model.GetModelInfo().name;
    info.is3d = model.Is3d();
    MsDgnFileHeader header;
    // A negative scale is replaced by the one in the header of the known file. If the header
    // cannot be read, the value stays negative.
    if (info.uorPerStorage < 0.0 && succeeded(header.readFromFile(*m_known.getFile())))
      info.uorPerStorage = header.getUorScale();
    // The settings are loaded again after the change, because addSheet starts every sheet from
    // them.
    return succeeded(model.SetModelInfo(info)) ? m_defaultModel->getSettings()->load() : Status::DgnLibraryFailed;
  }

  // A seed that was meant to give its settings can be a whole design.
  void recordSeedContents() const {
    for (const DgnModelIndexEntry& entry : m_file.getDgnFile()->GetModelIndexCollection()) {
      const DgnModel* model = m_file.getDgnFile()->FindLoadedModelById(entry.id);
      // A model that is not loaded is recorded with a count of 0.
      const auto count = model ? model->GetGraphicElementsP()->size() : 0;
      recordLoss(MsLoss::SeedContents, {}, static_cast<std::uint32_t>(count));
    }
  }

  // A layout with modelType set takes over the default model; any other gets a sheet, and addSheet
  // points the variable to it. The entry in m_layouts is made after that, so a failure leaves none
  // without its model.
  Status addModel(KyDbObjectId id) {
    const KyDbOpened<KyDbLayout> layout(id, OpenMode::Read);
    if (!layout) return layout.status();
    MsModel* model = m_defaultModel;
    if (layout->modelType()) {
      // The model's own index goes along so that the name it has already does not count as taken.
      model->setName(modelNameFor(*layout, m_known.getDesignModel(), model->getIndex()));
      exportLineStyleScale(*model->getSettings());
    } else if (Status status = addSheet(*layout, model); failed(status)) {
      return status;
    }
    if (m_request.modelNames) (*m_request.modelNames)[layout->name()] = model->getName();
    m_layouts.push_back({id, layout->blockRecord(), model});
    return Status::Ok;
  }

  // Others attach a known model by its name. A seed may bring models of its own, which keep theirs.
  KyString modelNameFor(const KyDbLayout& layout, const DgnModel* known, DgnModelId own = -1) {
    // The list is read once, before any name is tried. Case is ignored, so Plan is taken when
    // another model is called PLAN.
    const std::vector<DgnModelIndexEntry> models = m_file.getDgnFile()->GetModelIndexCollection();
    const auto isFree = [&](const KyString& name) {
      return std::ranges::none_of(
          models, [&](const DgnModelIndexEntry& model) { return model.id != own && model.name.equalsNoCase(name); });
    };
    if (known && isFree(known->GetModelInfo().name)) return known->GetModelInfo().name;
    // The same layout name goes in on each round, so the loop relies on legalizeExportName to give
    // another name when it is asked again.
    for (;;) {
      const KyString name = m_file.legalizeExportName(layout.name(), NameSide::Dgn);
      if (isFree(name)) return name;
    }
  }

  Status addSheet(const KyDbLayout& layout, MsModel*& model) {
    const MsTransSession& outermost = *MsTransSession::outermost();
    const DgnModel* known = m_known.findSheet(layout.name());
    // Without a seed the known sheet decides, otherwise the seed does. A flat answer is still
    // checked against the layout, so even a flat seed can lead to a 3D sheet.
    bool is3d = outermost.exportSeedName.isEmpty() ? known && known->Is3d() : outermost.exportSeedIs3d;
    if (!is3d) {
      if (Status status = needs3d(m_drawing, layout.objectId(), FollowReferences::No, is3d); failed(status))
        return status;
    }
    const KyString name = modelNameFor(layout, known);
    DgnModel* made =
        m_file.getDgnFile()->CreateNewModel(name, DgnModelType::Sheet, is3d, m_defaultModel->getDgnModel());
    if (!made) return Status::DgnLibraryFailed;
    if (known) {
      ModelInfo info = made->GetModelInfo();
      info.description = known->GetModelInfo().description;
      made->SetModelInfo(info);
    }
    auto sheet = std::make_unique<MsModel>(m_file);
    if (Status status = sheet->fillSections(*made, MsModel::Origin::New); failed(status)) return status;
    // A sheet starts with the settings of the default model, which by now include what
    // goOnWithModel took over from the known design.
    sheet->getSettings()->initFrom(*m_defaultModel->getSettings());
    // The list of models takes ownership here; the caller gets a plain pointer, and gets it only
    // when all steps before have succeeded.
    model = m_file.getModels().add(std::move(sheet));
    return Status::Ok;
  }

  // That of the seed's model would go before the one in the file's header.
  void exportLineStyleScale(MsModelSettings& settings) const {
    settings.setLineStyleScaleToWrite(linetypeScaleOfModel(m_drawing));
  }

  // All that elements refer to.
  Status exportDefinitions() {
    // Tables are saved before the blocks are exported, since the contents of blocks refer to them
    // too. The shared cell definitions go into the file after the blocks.
    if (Status status = exportTablesToV8(m_layouts); failed(status)) return status;
    if (Status status = m_file.getDictionary().saveTables(); failed(status)) return status;
    exportActiveTextStyle();
    if (Status status = exportBlocksToV8(); failed(status)) return status;
    return m_file.getDictionary().addSharedCellDefsToFile();
  }

  Status exportEntities(const MsLayoutModel& one) {
    const KyDbOpened<KyDbLayout> layout(one.layout, OpenMode::Read);
    if (!layout) return layout.status();
    // Set anew for each layout, because the context still holds the scale of the model before.
    m_context.setUnitScaleFromModel(one.model);
    // The index is the distance from the start of m_layouts, so the argument must be an element of
    // that vector and not a copy. For the second of three layouts it is 1, and only the third is
    // left as later.
    const std::span later = std::span(m_layouts).subspan(static_cast<std::size_t>(&one - m_layouts.data()) + 1);
    // The wrappers of this model are kept as long as a later layout holds dimensions or leaders
    // that may need them, and released otherwise.
    const auto afterwards =
        std::ranges::any_of(later, holdsDimensions) ? MsModel::Wrappers::Keep : MsModel::Wrappers::Release;
    return guarded([&] { return exportLayoutEntitiesToV8(*layout, *one.model, m_request, afterwards); },
                   Status::ExceptionInExport);
  }

  // The one that the drawing shows; that of model space when it shows one that is empty.
  Status exportActiveLayout() {
    const auto current = std::ranges::find(m_layouts, m_drawing.currentSpaceId(), &MsLayoutModel::block);
    // When the current space is not among the exported layouts, the first one takes its place;
    // collectV8ExportLayouts has put model space there.
    const MsLayoutModel& active = current == m_layouts.end() ? m_layouts.front() : *current;
    const KyDbOpened<KyDbLayout> layout(active.layout, OpenMode::Read);
    if (!layout) return layout.status();
    // The picture of the drawing is used when the layout has none, and also when the first layout
    // only stands in for the current one.
    const bool hasOwn = current != m_layouts.end() && !layout->thumbnail().empty();
    m_file.writeThumbnail(hasOwn ? layout->thumbnail() : m_drawing.thumbnailBitmap());
    // Group and model are set together: without a view group of that name the header keeps both as
    // they are.
    if (const std::uint64_t group = findViewGroupId(active.model->getName())) {
      m_file.getFileHeader()->setActiveViewGroupId(group);
      m_file.getFileHeader()->setActiveModelId(static_cast<std::uint32_t>(active.model->getIndex()));
    }
    return Status::Ok;
  }

  KyDbDatabase& m_drawing;
  MsDatabase& m_file;
  const MsKnownDesign& m_known;
  const MsExportRequest& m_request;
  MsTransContext m_context;
  MsModel* m_defaultModel;
  std::vector<MsLayoutModel> m_layouts;
};

Status exportBoundCopy(KyDbDatabase& drawing, MsDatabase& file, const MsExportRequest& request) {
  const auto convert = [&] {
    MsBoundCopy copy;
    if (Status status = copy.make(drawing); failed(status)) return status;
    MsDrawingLayouts found;
    // Collected anew from the copy, because the ids in the caller's list belong to the drawing it
    // was made from. The copy is a local of this lambda and so lasts until the export from it is
    // done.
    if (Status status = collectV8ExportLayouts(*copy.database(), found); failed(status)) return status;
    return FileExport(*copy.database(), file, request).exportLayoutsToV8(found.layouts);
  };
  return guarded(convert, Status::NothingMade);
}

// Gives the file back to the list of open files.
struct CloseFile {
  void operator()(MsDatabaseBase* file) const { file->close(); }
};

// The files that references became are of use also when the export was stopped or found no room for its own.
bool keepsReferenceFiles(Status status) {
  constexpr auto kStoppedByHost = static_cast<Status>(-5002);
  return succeeded(status) || status == Status::LimitReached || status == Status::FileNotFound ||
         status == kConvertedAnyway || status == kStoppedByHost;
}

}  // namespace

Status exportDwgToV8(MsTransSession& session, KyDbDatabase* drawing, const KyString& path,
                     const MsDgnExportOptions& options, const KyString& seedFolder, const MsExportRequest& request) {
  if (!drawing || path.isEmpty()) return Status::InvalidInput;
  // Tested here because chooseDimension and FileExport use the outermost session without a test of
  // their own.
  if (!openFiles() || !MsTransSession::outermost()) return Status::Busy;
  MsDrawingLayouts found;
  if (Status status = collectV8ExportLayouts(*drawing, found); failed(status)) return status;
  bool is3d = false;
  // Has to run before createDatabase, as it may ask for the dimension of a design that already
  // lies at the path.
  if (Status status = chooseDimension(session, *drawing, found.layouts.front(), path, options, is3d); failed(status))
    return status;

  MsDatabaseBase* made = nullptr;
  if (failed(openFiles()->createDatabase(path, seedFolder, is3d, made)) || !made) return Status::InvalidInput;
  // From here on every return closes the file, after a failure as well.
  const std::unique_ptr<MsDatabase, CloseFile> file(static_cast<MsDatabase*>(made));
  file->setTransOptions(options);
  tellSource(*file, *drawing);
  // Binding takes a copy only when there are references to bind; otherwise the drawing itself is
  // exported.
  const Status status = found.hasReferences && options.translationOption == exportmode::kBind
                            ? exportBoundCopy(*drawing, *file, request)
                            : FileExport(*drawing, *file, request).exportLayoutsToV8(found.layouts);
  // A nested export leaves this decision to the outermost one.
  if (session.isOutermost() && keepsReferenceFiles(status)) session.keepTemporaryFiles();
  return status;
}
