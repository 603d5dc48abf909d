/*
 * Sorts entities for the export: which of them can become cells, which blocks may become shared
 * cells, and what is reported about those left behind. Whether a version takes an entity is a
 * function that callers pass in, so nothing here depends on a version. Blocks are judged by a
 * scanner that walks their records and can follow external references. The name of a failing
 * entity is kept in the outermost session, where nested conversions fill it from the inside out.
 * Paragraph texts with columns or a frame are taken apart into pieces, which a visitor can get one
 * by one.
 */
#include "common/drawing/entity_filters.h"

#include <unordered_set>

#include "common/blocks/block_references.h"
#include "core/session/losses.h"
#include "core/session/session.h"
#include "core/values/design_plane.h"
#include "core/values/units.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_layout.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_face.h"
#include "platform/host/entities/db_image.h"
#include "platform/host/entities/db_spline.h"
#include "platform/host/entities/db_underlay.h"

namespace {

// The records that a block reference or the walk itself opens, and what was found in them.
class BlockScanner {
 public:
  BlockScanner(std::uint32_t flags, MsTakesEntity takes) : m_flags(flags), m_takes(takes) {}

  // Goes through the entities of a block and, by way of look(), through external references within
  // it. A record entered before is passed over with Ok, which ends the recursion for blocks that
  // contain themselves. An entity that cannot be opened ends the whole scan.
  [[nodiscard]] Status scan(const KyDbBlockTableRecord& block) {
    if (!m_entered.insert(&block).second) return Status::Ok;
    for (auto it = block.newIterator(); !it->done(); it->step()) {
      const KyDbOpened<KyDbEntity> entity(it->entityId(), OpenMode::Read);
      if (!entity) return entity.status();
      if (Status status = look(*entity); failed(status)) return status;
      // Both flags are shared by all levels, so each enclosing walk stops here too.
      if (m_converts && m_skips) break;  // there is nothing left to learn
    }
    return Status::Ok;
  }

  // Nothing found gives {true, false, false}, only skipped entities give {false, true, true}, and
  // one of each kind gives {false, false, true}.
  MsBlockScan result() const {
    const bool empty = !m_converts && !m_skips;
    return {empty, !empty && !m_converts, m_skips};
  }

 private:
  // References to ordinary blocks set neither flag, so a block that holds nothing else scans as
  // empty. External ones are entered only when the flags ask for it, and then their contents count
  // like those of the block itself.
  Status look(const KyDbEntity& entity) {
    if (const auto* reference = KyDbBlockReference::cast(&entity)) {
      if (!(m_flags & kScanExternalReferences)) return Status::Ok;
      const KyDbOpened<KyDbBlockTableRecord> block(reference->block(), OpenMode::Read);
      if (!block) return block.status();
      return block->isFromExternalReference() ? scan(*block) : Status::Ok;
    }
    // Without its flag a DGN underlay leaves no trace in the result, neither as converted nor as
    // skipped.
    if (entity.isA() == KyDbDgnReference::desc() && !(m_flags & kScanDgnReferences)) return Status::Ok;
    (m_takes(entity) ? m_converts : m_skips) = true;
    return Status::Ok;
  }

  std::uint32_t m_flags;
  MsTakesEntity m_takes;
  std::unordered_set<const KyDbBlockTableRecord*> m_entered;  // a block may show itself, and tells nothing new twice
  bool m_converts = false;
  bool m_skips = false;
};

// "KyDbText 2F in block Door"
KyString describePlace(KyDbObjectId id) {
  // An entity that cannot be opened gives an empty text, and one whose owner is no block record is
  // named without a place.
  const KyDbOpened<KyDbEntity> entity(id, OpenMode::Read);
  if (!entity) return {};
  const std::string_view kind = entity->isA()->name();
  KyString text = KyString(std::wstring(kind.begin(), kind.end())) + L" " + entity->handleText();
  const KyDbOpened<KyDbBlockTableRecord> block(entity->ownerId(), OpenMode::Read);
  if (!block) return text;
  const KyDbOpened<KyDbLayout> layout(block->layout(), OpenMode::Read);
  return text + (layout ? L" in layout " + layout->name() : L" in block " + block->name());
}

}  // namespace

// A failure travels outwards through one call for each enclosing entity: the innermost finds the
// name empty and fills it, the outer ones leave it alone. The status comes back unchanged, with or
// without a session.
Status rememberFailedEntity(KyDbObjectId entity, Status status) {
  MsTransSession* session = MsTransSession::outermost();
  if (!session) return status;
  // No entity is to blame for these.
  const bool isOfExport =
      status == Status::LimitReached || status == Status::WriteFailed || status == Status::OutOfMemory;
  // Success clears the name, so that a failure which a caller got over is not blamed for a later
  // one.
  if (succeeded(status)) {
    session->failedEntity = {};
  } else if (session->failedEntity.isEmpty() && !isOfExport) {
    session->failedEntity = describePlace(entity);
  }
  return status;
}

namespace {
// Text of nothing but white space counts as empty, and its loss is not worth a report.
bool isEmptyText(const KyDbEntity& entity) {
  const auto* line = KyDbText::cast(&entity);
  const auto* paragraph = KyDbMText::cast(&entity);
  return (line && line->textString().trimmed().isEmpty()) ||
         (paragraph && paragraph->contentsText().trimmed().isEmpty());
}
}  // namespace

void recordLostEntity(const KyDbEntity& entity, MsTakesEntity takes) {
  const KyDbBlockReference* reference = KyDbBlockReference::cast(&entity);
  const bool tellsForItself = (reference && isExternalReferenceBlock(reference->block())) ||
                              KyDbRasterImage::cast(&entity) || KyDbDgnReference::cast(&entity) ||
                              entity.isA() == KyDbViewport::desc() || isEmptyText(entity);
  if (tellsForItself) return;
  // An entity that the version takes was expected to convert, so its loss is a failure; any other
  // has no place in the format.
  recordLoss(takes(entity) ? MsLoss::FailedEntity : MsLoss::NoCounterpart, entity);
}

// Transparency taken from the layer or the block does not count here, nor does an alpha of 255,
// which is opaque.
bool isSeenThrough(const KyDbEntity& entity) {
  const KyCmTransparency transparency = entity.transparency();
  return transparency.method() == TransparencyMethod::ByAlpha && transparency.alpha() != 255;
}

void recordLostTransparency(const KyDbObject& object) {
  const KyDbEntity* entity = KyDbEntity::cast(&object);
  if (entity && !KyDbRasterImage::cast(entity) && isSeenThrough(*entity)) recordLoss(MsLoss::Transparency, object);
}

// The exact class is looked up, not its bases, which is why the kinds of surfaces are listed
// beside KyDbSurface. A further derived class has to be added by itself, or it counts as one that
// can become a cell.
bool canBecomeCell(const KyDbEntity& entity) {
  static const std::unordered_set<const KyRxClass*> left{KyDb3dSolid::desc(),
                                                         KyDbSurface::desc(),
                                                         KyDbSweptSurface::desc(),
                                                         KyDbBody::desc(),
                                                         KyDbRevolvedSurface::desc(),
                                                         KyDbRegion::desc(),
                                                         KyDbPlaneSurface::desc(),
                                                         KyDbLoftedSurface::desc(),
                                                         KyDbPolyFaceMesh::desc(),
                                                         KyDbPolyFaceMeshVertex::desc(),
                                                         KyDbPolygonMesh::desc(),
                                                         KyDbPolygonMeshVertex::desc(),
                                                         KyDbFace::desc(),
                                                         KyDbFaceRecord::desc(),
                                                         KyDbExtrudedSurface::desc(),
                                                         KyDbHelix::desc(),
                                                         KyDbDwfReference::desc(),
                                                         KyDbLight::desc(),
                                                         KyDbCamera::desc()};
  return !left.contains(entity.isA());
}

// Two characters of the name decide, whatever their case: *D12 and *t3 are held back, while *U5
// and Door pass.
bool isExportableBlock(const KyDbBlockTableRecord& block) {
  if (block.isLayout() || block.isFromExternalReference() || block.isFromOverlayReference()) return false;
  const KyString start = block.name().left(2);
  return !start.equalsNoCase(L"*D") && !start.equalsNoCase(L"*T");
}

// The result is reset first and filled only by a complete scan. After a failure it reads like that
// of an empty block, so callers have to look at the status before it.
Status scanBlockForExport(const KyDbBlockTableRecord* block, std::uint32_t flags, MsTakesEntity takes,
                          MsBlockScan& scan) {
  scan = {};
  if (!block) return Status::MissingObject;
  BlockScanner scanner(flags, takes);
  const Status status = scanner.scan(*block);
  if (!failed(status)) scan = scanner.result();
  return status;
}

// One coordinate beyond the limits is enough. An entity that has no extents counts as lying within
// them.
bool exceedsDgnRange(const KyDbEntity& entity) {
  KyDbExtents extents;
  if (failed(entity.getGeomExtents(extents))) return false;
  const KyGePoint3d low = convertPointDwg2Dgn(extents.minPoint(), GlobalOrigin::Add);
  const KyGePoint3d high = convertPointDwg2Dgn(extents.maxPoint(), GlobalOrigin::Add);
  return std::max({high.x, high.y, high.z}) > DesignPlane::kHighest ||
         std::min({low.x, low.y, low.z}) < DesignPlane::kLowest;
}

// A plain text is its own only part. Columns that explode into three pieces give those three
// without the text; if they give fewer than two, the text stays whole. A frame without columns
// gives the text first and then the pieces that are not KyDbText. The part for the text points at
// the caller's object, which has to outlive the list.
Status explodeMTextColumns(const KyDbMText* text, std::vector<MsTextPart>& parts) {
  parts.clear();
  if (!text) return Status::InvalidInput;
  const bool hasColumns = text->columnType() != 0 && text->columnCount() > 1;
  std::vector<std::unique_ptr<KyDbObject>> pieces;
  if (hasColumns || text->showsBorders()) {
    if (Status status = text->explode(pieces); failed(status)) return status;
  }
  const bool replaced = hasColumns && pieces.size() > 1;
  if (!replaced) parts.push_back({text, nullptr});
  if (hasColumns && !replaced) return Status::Ok;
  for (std::unique_ptr<KyDbObject>& piece : pieces) {
    KyDbEntity* entity = KyDbEntity::cast(piece.get());
    if (!entity || (!replaced && entity->isA() == KyDbText::desc())) continue;  // the frame stands beside the text
    // Ownership moves from the piece to the part; if both kept it, the entity would be deleted
    // twice.
    piece.release();
    parts.push_back({entity, std::unique_ptr<KyDbEntity>(entity)});
  }
  return Status::Ok;
}

// A text that fails to explode is recorded as lost and answered with Ok, so the caller's walk goes
// on, while a failure of the visitor ends it. New parts are deleted on return, so a visitor must
// not keep references to them.
Status forEachTextPart(const KyDbEntity& entity, const std::function<Status(const KyDbEntity&)>& visit) {
  if (entity.isA() != KyDbMText::desc()) return visit(entity);
  std::vector<MsTextPart> parts;
  if (failed(explodeMTextColumns(KyDbMText::cast(&entity), parts)))
    return recordLoss(MsLoss::FailedEntity, entity), Status::Ok;
  for (const MsTextPart& part : parts) {
    if (Status status = visit(*part.entity); failed(status)) return status;
  }
  return Status::Ok;
}
