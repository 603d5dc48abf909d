/*
 * Brings attached designs into a drawing as underlays, and on export finds the model behind an
 * underlay again. On import openReferenceTarget finds the model and enters it into the tree, and
 * appendUnderlay places an entity that points to a definition in the named objects.
 * findUnderlaySource goes the other way, from the entity through its definition to the file and
 * its model. A reference that cannot be shown is reported and still gives Ok, so callers must look
 * at the result as well as the status.
 */
#include "common/references/underlays.h"

#include "common/drawing/import_frame.h"
#include "common/references/attached_files.h"
#include "core/geometry/geometry.h"
#include "core/session/drawing_symbols.h"
#include "core/session/first_failure.h"
#include "core/session/losses.h"
#include "core/session/options.h"
#include "core/session/posting.h"
#include "core/session/reference_files.h"
#include "core/session/support_files.h"
#include "core/session/trans_context.h"
#include "core/values/names.h"
#include "core/values/text_helpers.h"
#include "platform/host/database/db_database.h"
#include "platform/host/entities/db_underlay.h"
#include "platform/system/files.h"

namespace {

KyDbOpened<KyDbDictionary> openDefinitions(KyDbDatabase& drawing) {
  KyDbOpened<KyDbDictionary> named(drawing.namedObjectsId(), OpenMode::Write);
  if (!named) return named;
  const KyString key = KyDbUnderlayDefinition::dictionaryKey(KyDbDgnDefinition::desc());
  KyDbObjectId id;
  // The first underlay of a drawing finds no dictionary and makes it here.
  if (failed(named->getAt(key, id))) return named->setAt(key, std::make_unique<KyDbDictionary>());
  return KyDbOpened<KyDbDictionary>(id, OpenMode::Write);
}

Status findOrMakeDefinition(KyDbDatabase& drawing, const MsUnderlayRequest& request, KyDbObjectId& id) {
  const KyDbOpened<KyDbDictionary> definitions = openDefinitions(drawing);
  if (!definitions) return definitions.status();
  const KyString drawingPath = getDatabaseFileName(drawing);
  for (const KyDbDictionary::Entry& entry : definitions->entries()) {
    const KyDbOpened<KyDbDgnDefinition> known(entry.id, OpenMode::Read);
    if (!known || known->itemName() != request.modelName) continue;
    // The stored name may be a way from the drawing, so it is resolved before the two files are
    // compared.
    if (!isSameFile(expectedReferencePath(known->sourceFileName(), drawingPath), request.path)) continue;
    // A definition that is found keeps the units, raster setting and depth of the request that
    // made it.
    id = entry.id;
    return Status::Ok;
  }
  KyString wanted = makeDefinitionBaseName(request.path) + L" - " + request.modelName;
  cleanLayerName(wanted);
  // The callback has to give another name at each call for the same wish, or the loop below does
  // not end.
  KyString name = request.makeDefinitionName(wanted);
  while (definitions->has(name)) name = request.makeDefinitionName(wanted);

  auto made = std::make_unique<KyDbDgnDefinition>();
  // Every step runs even after one has failed. The status is looked at before the definition
  // enters the dictionary, so a failed one is dropped whole.
  FirstFailure steps;
  steps.add(made->setSourceFileName(request.path));  // to load it, since it isn't in the drawing yet
  steps.add(made->setItemName(request.modelName));
  steps.add(made->setUseMasterUnits(usesMasterUnits()));
  steps.add(made->setShowRaster(request.showsRasters));
  steps.add(made->setXrefDepth(MsTransContext::current()->getNestDepth()));
  steps.add(made->load({}));
  // Must follow load, which needs the plain path. The name set here is the one that is saved, and
  // the one that the search above resolves next time.
  steps.add(made->setSourceFileName(nameByTheWay(request.path, drawingPath, *currentDgnDatabase())));
  if (failed(steps.status())) return steps.status();
  const KyDbOpened<KyDbDgnDefinition> added = definitions->setAt(name, std::move(made));
  if (added) id = added->objectId();
  return added.status();
}

}  // namespace

Status openReferenceTarget(const KyString& path, const KyString& modelName, const KyString& logicalName,
                           std::int32_t nestDepth, MsModelBase*& model) {
  // Cleared first, so that each way out but the last leaves null.
  model = nullptr;
  MsDatabaseBase* file = nullptr;
  if (Status status = openAttachedFile(path, file); failed(status)) return status;
  MsModelBase* found = findModelByName(file, modelName);
  MsModelTree* tree = activeModelTree();
  // No file despite a good status means that it is missing or unreadable, and fileExists tells
  // which is reported.
  if (!file) {
    (fileExists(path) ? reportUnreadableReference : reportMissingReference)(path);
  } else if (!found) {
    reportMissingModel(path, modelName);
  } else if (found->isSheet() || !found->getSettings() || !tree) {
    reportSkippedReference(path, found->getName());
  } else {
    model = found;
    tree->registerReference(currentDgnDatabase()->getActiveModel(), model, nestDepth, model->getName(), logicalName);
  }
  return Status::Ok;
}

void recordShownLevels(MsModelBase& attached, const std::function<bool(const MsLevelbase&)>& isHidden) {
  const MsDatabaseBase& file = *attached.getDatabase();
  for (std::uint32_t i = 0; i < file.getLevelCount(); ++i) {
    const MsLevelbase& level = *file.getLevel(i);
    if (isHidden(level)) recordLoss(MsLoss::ShownLevel, level.getLevelName());
  }
}

Status appendUnderlay(KyDbBlockTableRecord& owner, const MsUnderlayRequest& request, KyDbObjectId& id) {
  KyDbObjectId definition;
  // A definition made here stays even if a later step fails, and the next request for the same
  // model finds it.
  if (Status status = findOrMakeDefinition(*owner.database(), request, definition); failed(status)) return status;
  const auto& [transform, scale] = request.placement;
  auto made = std::make_unique<KyDbDgnReference>();
  FirstFailure steps;
  steps.add(made->setDefinition(definition));
  steps.add(made->setIsOn(request.isOn));
  // The fallback keeps only the uniform scale and the position. The rotation is lost.
  if (failed(made->setTransform(transform))) {  // it shears
    steps.add(made->setScaleFactors({scale, scale, scale}));
    steps.add(made->setPosition(KyGePoint3d() + transform.translationPart()));
  }
  if (failed(steps.status())) return steps.status();
  const KyDbOpened<KyDbDgnReference> underlay = appendCountedEntityWithId(&owner, std::move(made));
  if (!underlay) return underlay.status();
  // Set before the layer, so the caller knows the entity even if setLayer fails.
  id = underlay->objectId();
  return underlay->setLayer(request.layer);
}

Status findUnderlaySource(const KyDbDgnReference& underlay, MsUnderlaySource& source) {
  const KyDbOpened<KyDbDgnDefinition> definition(underlay.definition(), OpenMode::Read);
  // An empty source together with Ok tells the caller to leave the underlay out.
  if (!definition) return source = {}, recordLoss(MsLoss::FailedEntity, underlay), Status::Ok;
  KyDbDatabase* drawing = currentDwgDatabase();
  if (!drawing) return Status::NullObject;
  const KyString& named = definition->sourceFileName();
  // A determinant of zero, infinity or NaN means that the underlay has no usable size.
  if (!std::isnormal(underlay.transform().determinant())) return source = {}, reportSkippedReference(named), Status::Ok;
  const KyString found = resolveReferenceFilePath(named, named, getDatabaseFileName(*drawing), HostSearch::Yes);
  // Filled in before the file is opened, so that every return from here on leaves a path to attach
  // and the master's units.
  source = {.path = found.isEmpty() ? named : found,
            .itemName = definition->itemName(),
            .modelName = definition->itemName(),
            .units = unitsOfMaster(),
            .nestDepth = definition->xrefDepth()};
  if (found.isEmpty()) return reportMissingReference(named), Status::Ok;

  MsDatabaseBase* file = nullptr;
  if (Status status = openAttachedFile(found, file); failed(status)) return status;
  if (!file) return reportUnreadableReference(found), Status::Ok;
  MsModelBase* model = findModelByName(file, source.itemName);
  // If the named model is gone, the one that an empty name finds stands in, and modelName below
  // takes its name while itemName keeps the old one.
  if (!model) model = findModelByName(file, {});
  const MsModelSettingsBase* settings = model ? model->getSettings() : nullptr;
  if (!settings) return Status::Ok;
  source.modelName = file->isV7() ? KyString() : model->getName();
  source.units = computeUnderlayUnits(*settings, definition->useMasterUnits());
  KyGePoint3d low, high;
  settings->getRange(low, high);
  source.middle = source.units.toDrawing(centreOf({low, high}));
  // The global origin falls out of the difference: with a UOR of 0.0001 m and a unit of 1 m, a
  // range of 30000 UORs in z gives a height of 3.
  source.height = source.units.toDrawing(high).z - source.units.toDrawing(low).z;
  source.isFlat = !settings->is3D();
  return Status::Ok;
}

bool showsUnderlay(const KyDbDgnReference& underlay) {
  return underlay.isOn() && underlay.visibility() == Visibility::Visible && !isOnHiddenLayer(underlay);
}
