/*
 * Keeps the contexts of running conversions as a chain and gives the rest of the code access to
 * the innermost one. Constructing a context links it into the module state, sets its unit scale
 * and, for a V7 export, its place in the design plane; destroying it undoes the links and hands
 * the file's state back. Contexts therefore have to end in reverse order of their making. The free
 * functions at the end read the current context and fall back to null or a default without one.
 * Coordinate scales are cached and recomputed after the placement, unit scale or active model
 * changes.
 */
#include "core/session/trans_context.h"

#include <algorithm>

#include "core/session/name_maps.h"
#include "core/session/options.h"
#include "core/session/placement_note.h"
#include "core/session/session.h"
#include "core/values/hatch_patterns.h"
#include "core/values/placement.h"
#include "core/values/units.h"
#include "platform/host/database/db_database.h"
#include "platform/host/runtime/services.h"

// Links the context first: when a later step of the public constructor throws, the destructor takes everything back.
MsTransContext::MsTransContext(KyDbDatabase* drawing, MsDatabaseBase* file, TransDirection direction)
    : m_drawing(drawing),
      m_file(file),
      m_previous(moduleState().currentContext),
      m_isImport(direction == TransDirection::Import) {
  ModuleState& state = moduleState();
  // An import that reuses a file of an enclosing context would mix its state with the outer one.
  // The outer context keeps a snapshot meanwhile, and the destructor puts it back. Without a file
  // no enclosing context is found, so the pointer is not used here.
  if (MsTransContext* outer = m_isImport ? enclosingContextOnSameFile(state.newestContext) : nullptr) {
    outer->m_snapshot = file->snapshotTransState();
    file->resetTransState();
  }
  if (!state.rootContext) state.rootContext = this;
  state.currentContext = state.newestContext = this;
}

MsTransContext::MsTransContext(KyDbDatabase* drawing, MsDatabaseBase* file, TransDirection direction,
                               MsModelBase* model, KyDbLayout* layout)
    : MsTransContext(drawing, file, direction) {
  if (model && !model->isSheet()) m_model = model;
  (void)initUnitScale(model);  // without usable units the scale stays at 1
  if (!m_isImport && m_file && m_file->isV7()) placeInDesignPlane(layout);
}

MsTransContext::~MsTransContext() {
  // While an enclosing context still uses the file, its state must survive: an import restores the
  // snapshot, an export leaves the state alone. The last context on the file clears it.
  if (MsTransContext* outer = enclosingContextOnSameFile(m_previous)) {
    if (m_isImport && outer->m_snapshot) m_file->restoreTransState(std::move(outer->m_snapshot));
  } else if (m_file) {
    m_file->resetTransState();
  }
  ModuleState& state = moduleState();
  state.currentContext = m_previous;
  if (state.rootContext == this) state.rootContext = nullptr;
  if (state.newestContext == this) state.newestContext = m_previous;
  if (m_unlockedLayers) relockLayers(*m_unlockedLayers);
}

MsTransContext* MsTransContext::enclosingContextOnSameFile(MsTransContext* from) const {
  // Without this test, contexts that have no file would match each other.
  if (!m_file) return nullptr;
  while (from && from->m_file != m_file) from = from->m_previous;
  return from;
}

// An import starts from the ratio of the model's master or sub units, an export from the scale it
// has. Linear units counted in inches then override either, except for sheets.
Status MsTransContext::initUnitScale(MsModelBase* model, LinearUnits units) {
  if (!model) return Status::Ok;
  int lunits = m_drawing ? m_drawing->lunits() : 2;
  if (m_isImport) {
    MsModelSettingsBase* settings = model->getSettings();
    if (settings && currentTransSetup())
      m_unitScale = usesMasterUnits() ? settings->getMasterUnitRatio() : settings->getSubUnitRatio();
    // A sheet keeps the ratio just read and skips the rule for inches.
    if (model->isSheet()) return Status::Ok;
    if (units == LinearUnits::OfModel)
      if (Status status = computeLunitsForModel(settings, lunits); failed(status)) return status;
  }
  if (!model->isSheet() && countsInInches(lunits)) m_unitScale = kMetresPerInch;
  return Status::Ok;
}

// Computes a scale for any model without storing it. Unlike the initial scale, an export also
// reads the model's own units here. A sheet of an import keeps the context's scale, and so does a
// model without settings unless inches apply.
double MsTransContext::unitScaleFor(MsModelBase& model) const {
  if (m_isImport && model.isSheet()) return m_unitScale;
  MsModelSettingsBase* settings = model.getSettings();
  double scale = m_unitScale;
  if (settings && currentTransSetup()) {  // units that belong to no known system count as metres
    bool master = usesMasterUnits();
    bool isKnown = unitsystem::isKnown(master ? settings->getMasterUnitCode() : settings->getSubUnitCode());
    scale = !isKnown ? 1.0 : master ? settings->getMasterUnitRatio() : settings->getSubUnitRatio();
  }
  int lunits = 2;
  if (m_isImport) {
    // If the linear units cannot be told, the ratio found so far holds.
    if (failed(computeLunitsForModel(settings, lunits))) return scale;
  } else if (m_drawing) {
    lunits = m_drawing->lunits();
  }
  return countsInInches(lunits) ? kMetresPerInch : scale;
}

void MsTransContext::activateModel(MsModelBase* model) {
  // Zero marks the scale as not computed, so the next request reads it from the new active model.
  // The context must have a file.
  m_uorScale = 0.0;
  m_file->setActiveModel(model);
}

void MsTransContext::setUnitScaleFromModel(MsModelBase* model) {
  // A model of another file must not become active here. Past this test the model is activated
  // even if it has no settings to take a scale from.
  if (m_isImport || !currentTransSetup() || !model || !m_file || model->getDatabase() != currentDgnDatabase()) return;
  activateModel(model);
  if (model->getSettings()) m_unitScale = unitScaleFor(*model);
}

double MsTransContext::computeUorScale() {
  MsModelBase* model = m_file ? m_file->getActiveModel() : nullptr;
  MsModelSettingsBase* settings = model ? model->getSettings() : nullptr;
  // The fallback is not stored, so a later call tries again once there is a model with settings.
  if (!settings) return 1.0;
  return m_uorScale = settings->getUorRatio();
}

// The design plane of a V7 file is small: its global origin takes up the way to the drawing.
void MsTransContext::placeInDesignPlane(const KyDbLayout* layout) {
  MsModelBase* model = m_file->getActiveModel();
  if (!m_drawing || !model || !model->getSettings()) return;
  const KyDbOpened<KyDbBlockTableRecord> block(layout ? layout->blockRecord() : m_drawing->modelSpaceId(),
                                               OpenMode::Read);
  if (!block) return;
  const bool isModelSpace = !layout || layout->modelType();
  const MsDgnExportOrigin* asked = getExportOriginOption();
  // Dropping the option makes a nested context use the automatic fit below.
  if (m_previous && asked && asked->moveToOrigin) asked = nullptr;  // the point lies in the attaching drawing
  MsPlaceInPlane place;
  // With neither automatic fit nor a move to the origin, the default place is used. A base point
  // applies to model space only; other layouts pass null.
  if (!asked || asked->automaticFit) {
    place = findPlaceInPlane(*block, usesMasterUnits(), *model->getSettings());
    reportPlacement(place.placement, *block);
    m_file->conversionData<MsLeftOutOfPlane>().entities = std::move(place.leftOut);
  } else if (asked->moveToOrigin) {
    const KyGePoint3d* base = asked->basePoint && isModelSpace ? &*asked->basePoint : nullptr;
    place = placeAroundPoint(*block, base, usesMasterUnits(), *model->getSettings());
  }
  setPlacement(place.placement);
  model->getSettings()->setGlobalOrigin(place.globalOrigin);
  // The entry goes by the drawing's file name alone, so another layout's placement would share the
  // key with model space.
  if (isModelSpace) setPlacementMatrix(getDatabaseFileName(*m_drawing), m_placement);
}

void MsTransContext::unlockHostLayers() {
  // A second run would find nothing locked and replace the list with an empty one, and the layers
  // would never be locked again.
  if (m_unlockedLayers) return;
  // An enclosing context on the same drawing is in charge of its layers. Unlocking here would lock
  // them again too early, when this inner context ends.
  for (const MsTransContext* outer = m_previous; outer; outer = outer->m_previous)
    if (outer->m_drawing == m_drawing) return;
  m_unlockedLayers = unlockLockedLayers(m_drawing);
}

void MsTransContext::addUnlockedLayer(KyDbObjectId layer) {
  if (m_unlockedLayers) m_unlockedLayers->push_back(layer);
}

bool MsTransContext::wasLayerUnlocked(KyDbObjectId layer) const {
  return m_unlockedLayers && std::ranges::find(*m_unlockedLayers, layer) != m_unlockedLayers->end();
}

std::vector<KyDbObjectId> unlockLockedLayers(KyDbDatabase* drawing) {
  std::vector<KyDbObjectId> unlocked;
  if (!drawing) return unlocked;
  KyDbOpened<KyDbLayerTable> table(drawing->symbolTableId(SymbolTable::Layer), OpenMode::Read);
  if (!table) return unlocked;
  for (auto it = table->newIterator(); !it->done(); it->step()) {
    // A layer that cannot be opened for writing stays as it is and is not listed, so relocking
    // touches only layers that were changed here.
    KyDbOpened<KyDbLayerTableRecord> layer(it->recordId(), OpenMode::Write);
    if (!layer || !layer->isLocked()) continue;
    unlocked.push_back(it->recordId());
    layer->setIsLocked(false);
  }
  return unlocked;
}

void relockLayers(const std::vector<KyDbObjectId>& layers) {
  for (KyDbObjectId id : layers)
    if (KyDbOpened<KyDbLayerTableRecord> layer(id, OpenMode::Write); layer) layer->setIsLocked(true);
}

KyDbDatabase* currentDwgDatabase() {
  const MsTransContext* context = MsTransContext::current();
  return context ? context->dwgDatabase() : nullptr;
}

MsDatabaseBase* currentDgnDatabase() {
  const MsTransContext* context = MsTransContext::current();
  return context ? context->dgnDatabase() : nullptr;
}

MsDatabaseBase* currentDgnDatabase(DgnFormat format) {
  MsDatabaseBase* file = currentDgnDatabase();
  return file && file->getFormatVersion() == format ? file : nullptr;
}

MsModelBase* currentDgnModel() {
  const MsTransContext* context = MsTransContext::current();
  // Walks outwards past contexts without a design model and past those on other files. A sheet of
  // one file thus finds its design model even with a context on another file in between.
  const MsDatabaseBase* file = currentDgnDatabase();
  while (context && !(context->dgnModel() && context->dgnDatabase() == file)) context = context->previous();
  return context ? context->dgnModel() : nullptr;
}

bool isImporting() {
  // Outside a context the module's direction flag answers.
  const MsTransContext* context = MsTransContext::current();
  return context ? context->isImport() : getDirectionFlag() == TransDirection::Import;
}

IDgnMappingSetup* currentMappingSetup(TransDirection direction) {
  IDgnMappingSetup* uncached = nullptr;
  MsTransContext* context = MsTransContext::current();
  // The reference points at the context's slot, so a setup found below is remembered there.
  // Without a context it goes into the local variable and is looked up on each call, as is one
  // that came back null.
  IDgnMappingSetup*& setup = context ? context->mappingSetup(direction) : uncached;
  if (const MsTransSetupBase* settings = setup ? nullptr : currentTransSetup())
    setup = direction == TransDirection::Import ? settings->getImportMappingSetup() : settings->getExportMappingSetup();
  return setup;
}

KyGeMatrix3d exchangeCurrentTransform(const KyGeMatrix3d& matrix) {
  MsTransContext* context = MsTransContext::current();
  if (!context) return {};
  // This has to be a copy, because setting the new placement overwrites the matrix that the getter
  // refers to. Without a context the given matrix is dropped and a default one returned.
  KyGeMatrix3d old = context->placement();
  context->setPlacement(matrix);
  return old;
}

void setCurrentTransform(const KyGeMatrix3d& matrix) {
  if (MsTransContext* context = MsTransContext::current()) context->setPlacement(matrix);
}

void setCurrentContextName(const KyString& name) {
  if (MsTransContext* context = MsTransContext::current()) context->setReferenceName(name);
}

bool isDgnImportUnitConversionOn() {
  const KyDbHostApplicationServices* services = kydbHostApplicationServices();
  KyDbSystemVariable variable;
  if (!services || services->systemVariable(L"DGNIMPORTUNITCONVERSION", variable) != kSystemVariableFound) return false;
  // A value of another type than a 32-bit integer counts as off.
  const std::int32_t* value = std::get_if<std::int32_t>(&variable.value);
  return value && *value != 0;
}

bool checkUserBreak() {
  const KyDbHostApplicationServices* services = kydbHostApplicationServices();
  return services && services->userBreak(true) == 1;
}
