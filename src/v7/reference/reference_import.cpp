// An attachment as an external reference or an underlay.
#include "common/drawing/symbol_tables.h"
#include "common/references/attached_files.h"
#include "common/references/clips.h"
#include "common/references/reference_modes.h"
#include "common/references/underlays.h"
#include "common/references/xref_import.h"
#include "core/geometry/geometry.h"
#include "core/session/name_maps.h"
#include "core/session/support_files.h"
#include "core/session/trans_context.h"
#include "core/values/text_helpers.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/system/files.h"
#include "v7/file/database.h"
#include "v7/reference/reference.h"
#include "v7/reference/reference_path.h"

namespace {

// A closed square has five points. All must lie exactly on corners of the plane, and the first and
// third must be opposite in both x and y, which rules out a ring that collapses onto one edge.
bool isFullPlane(const MsClipRing& ring) {
  const auto isCorner = [](const KyGePoint2d& point) {
    return std::abs(point.x) == MsV7Reference::kPlaneEdge && std::abs(point.y) == MsV7Reference::kPlaneEdge;
  };
  return ring.size() == 5 && std::ranges::all_of(ring, isCorner) && ring[0].x != ring[2].x && ring[0].y != ring[2].y;
}

MsReferenceClip splitClip(const std::vector<KyGePoint2d>& points) {
  MsReferenceClip clip;
  // Points go to the boundary until a separator opens the first mask, and each further separator
  // opens another: A B C A, separator, D E F D gives one boundary and one mask. The pointer is set
  // anew whenever the masks grow, so it does not dangle when they are moved in memory.
  MsClipRing* ring = &clip.boundary;
  for (const KyGePoint2d& point : points) {
    if (point.x == MsV7Reference::kSeparator && point.y == MsV7Reference::kSeparator) {
      ring = &clip.masks.emplace_back();
    } else {
      ring->push_back(point);
    }
  }
  // An empty boundary means no outer limit, and the masks still apply.
  if (isFullPlane(clip.boundary)) clip.boundary.clear();
  return clip;
}

bool hidesLevel(const MsV7Reference& reference, std::uint32_t level) {
  // The range is tested first, so isLevelOn is not asked about a level outside 1 to 63; such a
  // level counts as shown.
  return level >= 1 && level <= 63 && !reference.isLevelOn(level);
}

// The levels are known by their layers once the attached file is converted. Those that share one hide it only together;
// tells of those that show again. All others show, also where the file itself hides them.
MsAttachedLayers findHiddenLayers(const MsV7Reference& reference, MsDatabaseBase* attached) {
  // Without an attached file or a record of its levels, no layer is reported as hidden.
  const MsFileRecord* record = attached ? getReferenceFileLevels(attached->getFileName()) : nullptr;
  if (!record) return {};
  MsAttachedLayers hidden;
  // Each layer starts as hidden and stays so only while all its levels are off. If levels 5 and 6
  // share a layer and only 5 is off, the layer shows.
  for (const auto& [level, layer] : record->levelNames)
    hidden.try_emplace(layer, true).first->second &= hidesLevel(reference, level);
  if (MsModelBase* model = findModelByName(attached, {})) {
    recordShownLevels(*model, [&](const MsLevelbase& level) {
      const auto layer = record->levelNames.find(level.getLevelCode());
      // True for a level that is off in the reference while its layer shows because of another
      // level. The lookup with at() cannot fail, as the loop above has entered every layer of the
      // record.
      return layer != record->levelNames.end() && hidesLevel(reference, layer->first) && !hidden.at(layer->second);
    });
  }
  return hidden;
}

}  // namespace

KyString MsV7Reference::findFile(const MsV7Database& file) const {
  // Three places in turn: relative to the design, then the host's own search, then the path where
  // the file was expected. The last need not exist, so a caller can still name the missing file.
  // The host's answer counts only if it differs from the name asked for and exists.
  KyString name = m_fileName, path;
  trimBlanks(name, TrimSide::Trailing);
  if (resolveV7ReferencePath(file.getFileName(), name, path)) return path;
  path = findHostFile(name, 1);
  return path != name && fileExists(path) ? path : expectedReferencePath(name, file.getFileName());
}

Status MsV7Reference::appendToDwg(KyDbBlockTableRecord& owner, KyDbObjectIdArray& ids) {
  MsV7Database* file = currentV7Database();
  if (!file) return Status::NothingMade;
  // The path is sought before any decision, because a skipped reference is reported by it too.
  const KyString path = findFile(*file);
  if (referencemode::of(file->getSettingsRecord()) == referencemode::kDrawingsWithoutSheets) {
    return reportSkippedReference(path), Status::Ok;  // only version 8 has that choice
  }
  if (!m_fileName.isEmpty())
    reportOtherFile(expectedReferencePath(m_fileName, file->getFileName()), path, file->getFileName());
  // The choice depends on the settings, on whether the file is something other than a DWG drawing,
  // and on whether it differs from the design being read. A reference that is left out is reported
  // and counts as success.
  switch (chooseReferenceRoad(file->getSettingsRecord(), !hasExtension(path, L".dwg"), isOtherFile(path))) {
    case ReferenceRoad::Drawing:
      return importAsXref(owner, path, *file, ids);
    case ReferenceRoad::Underlay:
      return importAsUnderlay(owner, path, *file, ids);
    case ReferenceRoad::LeftOut:
      reportSkippedReference(path);
      return Status::Ok;
  }
  return Status::Ok;
}

bool MsV7Reference::isOtherFile(const KyString& path) {
  const MsDatabaseBase* file = currentDgnDatabase();
  // An empty path is not another file. Without a current design there is nothing to be the same
  // as, so any path counts as other.
  return !path.isEmpty() && (!file || !isSameFile(path, file->getFileName()));
}

KyGeMatrix3d MsV7Reference::getMatrix() const {
  const int size = m_is3D ? 3 : 2;
  KyGeMatrix3d matrix;
  // Reads what place has stored. In 2D only the upper left 2 by 2 part is filled, and the rest
  // stays as in the default matrix.
  for (int i = 0; i < size * size; ++i) matrix(i / size, i % size) = m_matrix[i];
  return matrix;
}

MsReferencePlacement MsV7Reference::computeTransform(const MsReferenceUnits& attached) const {
  KyGeMatrix3d matrix = getMatrix();
  // A matrix that cannot be inverted, as one full of zeros, gives way to the default one, and a
  // scale near zero counts as 1, so the reference keeps a usable placement.
  if (!std::isnormal(matrix.determinant())) matrix = {};
  const double scale = (std::abs(m_scale) < kTiny ? 1.0 : m_scale) * computeReferenceScale(attached, ScaleMode::Uors);
  matrix.postMultBy(KyGeMatrix3d::scaling(scale));

  KyGePoint3d from = attached.toDrawing(m_referenceOrigin), to = convertPointDgn2Dwg(m_masterOrigin);
  if (!m_is3D) from.z = to.z = 0.0;
  // Chosen so that the reference origin lands on the master origin. With scale 2, no rotation and
  // origins at x 10 and 100, the shift is 100 - 20 = 80.
  const KyGeVector3d shift = to - from.transformBy(matrix);
  return {matrix.setTranslationPart(shift), scale};
}

// The references of an attached file do not show in the file that attaches it: they become overlays.
Status MsV7Reference::importAsXref(KyDbBlockTableRecord& owner, const KyString& path, MsV7Database& file,
                                   KyDbObjectIdArray& ids) {
  MsDatabaseBase* attached = nullptr;
  if (Status status = openAttachedFile(path, attached); failed(status)) return status;
  // The master's units serve when opening succeeds without yielding a file.
  MsReferenceUnits units = unitsOfMaster();
  if (attached) units = computeReferenceUnits(findModelByName(attached, {}));
  // The functions in the request refer to locals of this call and to this element, so it must not
  // outlive them.
  const MsXrefRequest request{
      .path = path,
      .modelName = {},
      .options = file.getSettingsRecord(),
      .optionWord = file.getOptionWord(),
      .placement = computeTransform(units),
      .layer = file.getLayerZeroId(),
      .isDisplayed = isDisplayed(),
      .isOverlay = MsTransContext::current() != MsTransContext::root(),
      .labels = {m_logicalName, m_description, -1},
      .makeBlockName = [&](const KyString& name) { return file.makeV7Name(name, MsV7Database::NameSide::Host); },
      .findHiddenLayers = [&] { return findHiddenLayers(*this, attached); }};
  MsXrefResult result;
  if (Status status = convertReferenceToXref(owner, request, result); failed(status)) return status;
  // Success without a reference means that nothing was made, so there is nothing to clip or
  // register.
  if (result.reference.isNull()) return Status::Ok;
  if (result.isPlaceholder) file.setReferencesAttached();
  return finishImport(result.reference, file, ids);
}

Status MsV7Reference::importAsUnderlay(KyDbBlockTableRecord& owner, const KyString& path, MsV7Database& file,
                                       KyDbObjectIdArray& ids) {
  MsModelBase* model = nullptr;
  // A target without a model ends with the status of the opening, so a plain absence is no
  // failure.
  if (Status status = openReferenceTarget(path, {}, m_logicalName, -1, model); failed(status) || !model) return status;
  const MsUnderlayRequest request{
      .path = path,
      .modelName = model->getName(),
      .placement = computeTransform(computeUnderlayUnits(*model->getSettings(), usesMasterUnits())),
      .layer = file.getLayerZeroId(),
      .isOn = isDisplayed(),
      .makeDefinitionName = [&](const KyString& name) { return file.makeXrefBlockName(name); }};
  // The request carries no levels, so those that this reference turns off are told as showing
  // again.
  recordShownLevels(*model, [this](const MsLevelbase& level) { return hidesLevel(*this, level.getLevelCode()); });
  KyDbObjectId id;
  if (Status status = appendUnderlay(owner, request, id); failed(status)) return status;
  return finishImport(id, file, ids);
}

Status MsV7Reference::finishImport(KyDbObjectId id, MsV7Database& file, KyDbObjectIdArray& ids) {
  // The object is registered before the clip is tried, so it stays known even if clipping fails.
  ids.append(id);
  file.addObjectIdForElement(this, id);
  if (m_clipPoints.size() < 2) return Status::Ok;
  const KyDbOpened<KyDbEntity> reference(id, OpenMode::Write);
  if (!reference) return reference.status();

  const std::optional<MsReferenceClip> clip = computeClipBoundary(file);
  // A boundary without area does not leave the reference unclipped: it hides it.
  return clip ? setReferenceClip(*reference, *clip) : hideByClip(*reference);
}

// Nothing for a boundary without area, behind which nothing shows.
std::optional<MsReferenceClip> MsV7Reference::computeClipBoundary(const MsV7Database& file) const {
  MsReferenceClip clip = splitClip(m_clipPoints);
  // Only a boundary that exists and has all points in one spot counts here; an empty one stands
  // for no limit at all.
  const bool hasNoArea = !clip.boundary.empty() && std::ranges::all_of(clip.boundary, [&](const KyGePoint2d& point) {
    return isEqualPoint2d(point, clip.boundary.front());
  });
  if (hasNoArea) return std::nullopt;
  const KyGeMatrix3d toMaster = clipToMaster(file);
  const auto toDrawing = [&](MsClipRing& ring) {
    for (KyGePoint2d& point : ring) {
      // The points are offsets from the master origin, so they are turned and converted as
      // lengths. The origin itself enters only once, through toWorld.
      const KyGeVector3d offset = KyGeVector3d{point.x, point.y, 0.0}.transformBy(toMaster);
      point = {convertLengthDgn2Dwg(offset.x), convertLengthDgn2Dwg(offset.y)};
    }
  };
  toDrawing(clip.boundary);
  std::ranges::for_each(clip.masks, toDrawing);
  clip.toWorld = KyGeMatrix3d::translation(convertPoint2dTo3dDgn2Dwg({m_masterOrigin.x, m_masterOrigin.y}).toVector());
  return clip;
}
