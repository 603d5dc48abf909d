/*
 * Finds out whether a drawing fits a 2D design, by searching for anything that leaves the plane z
 * = 0 or is tilted against it. Views and contents are separate questions: one walk goes through
 * the viewport table, the other through the entities of a block and, recursively, the blocks
 * inserted there. Both stop at the first thing that needs 3D and can follow external references
 * into other drawings. Within one test of contents the answers for blocks are shared, so a block
 * inserted many times is walked once. Failures to open records come back as a status, apart from
 * the answer.
 */
#include "common/drawing/flatness.h"

#include <algorithm>
#include <optional>
#include <unordered_map>

#include "common/drawing/entity_filters.h"
#include "core/design/database_base.h"
#include "core/design/open_files.h"
#include "core/session/options.h"
#include "core/session/reference_files.h"
#include "core/session/session.h"
#include "core/session/trans_setup.h"
#include "core/values/nesting.h"
#include "core/values/text_helpers.h"
#include "core/values/tolerance.h"
#include "platform/host/annotation/db_dimension.h"
#include "platform/host/annotation/db_leader.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_layout.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_face.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_mline.h"
#include "platform/host/entities/db_polyline.h"
#include "platform/host/entities/db_spline.h"
#include "platform/host/entities/db_underlay.h"

namespace {

// Depth below the plane counts as well: z = -5 is as high as z = 5.
bool isHigh(double z) { return std::abs(z) > kTiny; }
bool looksUp(const KyGeVector3d& direction) { return direction.hasSameDirectionAs(KyGeVector3d::kUnitZ); }
// Enough where only the plane matters, since a normal of -Z leaves it level. looksUp() is for
// cases where being seen from below makes a difference.
bool looksUpOrDown(const KyGeVector3d& direction) { return direction.isParallelTo(KyGeVector3d::kUnitZ); }

// The first of these classes that the entity is of answers.
template <class Answer>
struct ByClass {
  const KyDbEntity& entity;
  std::optional<Answer> answer;

  template <class T, class Ask>
  ByClass& on(Ask ask) {
    // Once there is an answer the object stays null and later classes are not asked, so the order
    // of the calls decides for an entity that is of several of them. A cast accepts derived
    // classes too.
    const T* object = answer ? nullptr : T::cast(&entity);
    if (object) answer = ask(*object);
    return *this;
  }
};

// +Z for the classes whose plane tells all.
KyGeVector3d normalOf(const KyDbEntity& entity, bool withUnderlays) {
  const auto normal = [](const auto& object) { return KyGeVector3d(object.normal()); };
  ByClass<KyGeVector3d> asked{entity, {}};
  asked.on<KyDbLine>(normal)
      .on<KyDbPolyline>(normal)
      .on<KyDbText>(normal)
      .on<KyDbRoundCurve>(normal)
      .on<KyDb2dPolyline>(normal)
      .on<KyDbMText>(normal)
      .on<KyDbHatch>(normal)
      .on<KyDbPoint>(normal)
      .on<KyDbDimension>(normal)
      .on<KyDbFcf>(normal)
      .on<KyDbLeader>(normal)
      .on<KyDbMline>(normal)
      .on<KyDbFilledCorners>(normal)
      .on<KyDbViewport>([](const KyDbViewport& viewport) { return viewport.viewDirection(); });
  if (withUnderlays) asked.on<KyDbUnderlayReference>(normal);
  // With +Z an unlisted class passes the check of the normal, and its plane is left to decide.
  return asked.answer.value_or(KyGeVector3d::kUnitZ);
}

// Classes without an entry count as having no thickness.
double thicknessOf(const KyDbEntity& entity) {
  const auto thickness = [](const auto& object) { return object.thickness(); };
  ByClass<double> asked{entity, {}};
  asked.on<KyDbLine>(thickness)
      .on<KyDbPolyline>(thickness)
      .on<KyDbText>(thickness)
      .on<KyDbCircle>(thickness)
      .on<KyDbArc>(thickness)
      .on<KyDb2dPolyline>(thickness)
      .on<KyDbPoint>(thickness)
      .on<KyDbFilledCorners>(thickness);
  return asked.answer.value_or(0.0);
}

bool isHigh(const KyDbMText& text) { return isHigh(text.location().z) || !looksUp(text.normal()); }

bool isHigh(const KyDbExtents& extents) { return isHigh(extents.minPoint().z) || isHigh(extents.maxPoint().z); }

// Looks into the file behind an underlay for the model that it shows. A definition, file or model
// that cannot be found answers false, so a broken link does not force a 3D design.
bool shows3dModel(const KyDbDgnReference& underlay) {
  const KyDbOpened<KyDbDgnDefinition> definition(underlay.definition(), OpenMode::Read);
  if (!definition || !openFiles()) return false;
  const KyString& named = definition->sourceFileName();
  const KyString own = getDatabaseFileName(*definition->database());
  const KyString found = resolveReferenceFilePath(named, named, own, HostSearch::Yes);
  MsDatabaseBase* file = nullptr;
  if (failed(openFiles()->openForReading(found, file))) {
    return false;  // a missing file tells nothing
  }
  registerOpenedDgnFile(file);  // the export needs it again
  MsModelBase* model = findModelByName(file, definition->itemName());
  const MsModelSettingsBase* settings = model ? model->getSettings() : nullptr;
  return settings && settings->is3D();
}

// One question about a drawing. Blocks are looked into once, however often they are inserted.
class FlatnessTest {
 public:
  FlatnessTest(FollowReferences follow, MsTakesEntity takes) : m_follow(follow), m_takes(takes) {
    const MsTransSetupBase* setup = currentTransSetup();
    // Underlays that the setup leaves out of the export must not make the design 3D; without a
    // setup they count.
    m_withUnderlays = !setup || setup->getExportDgnUnderlay();
  }

  // Stops at the first entity that needs 3D. Since nested blocks come through here again, the
  // innermost entity that fails is the one remembered.
  Status test(const KyDbBlockTableRecord& block, bool& needs3d) {
    needs3d = false;
    for (auto it = block.newIterator(); !it->done() && !needs3d; it->step()) {
      const KyDbOpened<KyDbEntity> entity(it->entityId(), OpenMode::Read);
      if (!entity) return entity.status();
      const Status status = rememberFailedEntity(it->entityId(), entityNeeds3d(*entity, needs3d));
      if (failed(status)) return status;
    }
    return Status::Ok;
  }

 private:
  Status entityNeeds3d(const KyDbEntity& entity, bool& needs3d) {
    needs3d = false;
    // What the version does not take will not be in the design as itself, so its height does not
    // matter.
    if (!m_takes(entity)) return Status::Ok;
    if (const auto* reference = KyDbBlockReference::cast(&entity)) return test(*reference, needs3d);
    if (const auto* underlay = KyDbDgnReference::cast(&entity)) {
      // Position and normal are asked first, so the underlay's file is opened only when they leave
      // the question open.
      needs3d = m_withUnderlays &&
                (isHigh(underlay->position().z) || !looksUp(underlay->normal()) || shows3dModel(*underlay));
      return Status::Ok;
    }
    if (const auto* text = KyDbMText::cast(&entity); text && isHigh(*text)) {
      needs3d = true;
      return Status::Ok;
    }
    // A paragraph text that lies flat gets here too and is tested like any other entity.
    return entity.isPlanar() ? testPlanar(entity, needs3d) : testOther(entity, needs3d);
  }

  // The answer starts as true, and only a plane or line found to lie at z = 0 takes it back. A
  // circle drawn at z = 0 with a thickness of 5 keeps it, since it stands up as a cylinder.
  Status testPlanar(const KyDbEntity& entity, bool& needs3d) {
    needs3d = true;
    if (!looksUpOrDown(normalOf(entity, m_withUnderlays)) || isHigh(thicknessOf(entity))) return Status::Ok;
    KyGePlane plane;
    Planarity kind = Planarity::NonPlanar;
    if (Status status = entity.plane(plane, kind); failed(status)) return status;
    if (kind == Planarity::Planar) {
      // In a level plane every point has the same height, so one point tells the height of all.
      needs3d = !looksUpOrDown(plane.normal()) || isHigh(plane.pointOnPlane().z);
    } else if (kind == Planarity::Linear) {
      // A straight line lies in many planes, so its plane proves nothing and its own heights are
      // asked instead.
      needs3d = isHighLine(entity);
    }
    return Status::Ok;
  }

  // A line without extents may be endless: it is flat only if its base point lies at z = 0 and its
  // direction does not rise. Anything else without extents counts as flat.
  static bool isHighLine(const KyDbEntity& entity) {
    KyDbExtents extents;
    if (succeeded(entity.getGeomExtents(extents))) return isHigh(extents);
    const auto* unbounded = KyDbUnboundedLine::cast(&entity);
    return unbounded && (isHigh(unbounded->basePoint().z) || isHigh(unbounded->unitDir().z));
  }

  // If the extents reach from z = 0 to z = 0, all that the entity shows lies in the plane. Without
  // extents its pieces are tested one by one, each under the same rules as a whole entity, until
  // one needs 3D.
  Status testOther(const KyDbEntity& entity, bool& needs3d) {
    KyDbExtents extents;
    if (succeeded(entity.getGeomExtents(extents))) {
      needs3d = isHigh(extents);
      return Status::Ok;
    }
    std::vector<std::unique_ptr<KyDbObject>> parts;
    if (failed(entity.explode(parts))) return Status::Ok;  // it shows nothing
    for (const std::unique_ptr<KyDbObject>& part : parts) {
      const KyDbEntity* piece = KyDbEntity::cast(part.get());
      if (!piece) continue;
      if (Status status = entityNeeds3d(*piece, needs3d); failed(status) || needs3d) return status;
    }
    return Status::Ok;
  }

  // Takes the question in two halves. The placement belongs to this one reference and is tested
  // each time; the contents are tested in the block's own coordinates and their answer is kept for
  // further references.
  Status test(const KyDbBlockReference& reference, bool& needs3d) {
    const KyGeMatrix3d placement = reference.blockTransform();
    KyGePoint3d origin;
    KyGeVector3d x, y, z;
    placement.getAxes(origin, x, y, z);
    // A z axis that points down still passes, because a flat block turned over stays flat.
    needs3d = isHigh(origin.z) || !looksUpOrDown(z);
    if (needs3d || reference.block().isNull()) return Status::Ok;

    // The entry is made before the block is looked into. A block that contains itself then finds
    // false and returns, while the outer walk still finds whatever is high in it.
    const auto [known, isNew] = m_blocks.try_emplace(reference.block(), false);
    if (!isNew) {
      needs3d = known->second;
      return Status::Ok;
    }
    const KyDbOpened<KyDbBlockTableRecord> block(reference.block(), OpenMode::Read);
    if (!block) return block.status();
    const bool isExternal = block->isFromExternalReference() || block->isFromOverlayReference();
    // The entry stays false, so further references to this block are answered at once.
    if (isExternal && m_follow == FollowReferences::No) return Status::Ok;
    needs3d = ++m_depth > kDeepestNesting;  // a 3D file holds whatever lies down there
    // What an external reference shows stands in a drawing of its own.
    const KyDbDatabase* shown = isExternal ? block->xrefDatabase() : nullptr;
    // Without a drawing to look into, the null id opens nothing and the block's own record is
    // walked instead.
    const KyDbOpened<KyDbBlockTableRecord> external(shown ? shown->modelSpaceId() : KyDbObjectId(), OpenMode::Read);
    const Status status = needs3d ? Status::Ok : test(external ? *external : *block, needs3d);
    --m_depth;
    // Looked up anew, because blocks entered meanwhile may have made the map rehash, which
    // invalidates the iterator from above.
    m_blocks[reference.block()] = needs3d;
    return status;
  }

  FollowReferences m_follow;
  MsTakesEntity m_takes;
  bool m_withUnderlays = true;
  int m_depth = 0;
  std::unordered_map<KyDbObjectId, bool> m_blocks;  // false while a block is being looked into
};

// Tests each view of the drawing first and then, if references are followed, those of the drawings
// attached to it.
Status testViewports(const KyDbDatabase& drawing, FollowReferences follow, std::vector<const KyDbDatabase*>& visited,
                     bool& needs3d) {
  const KyDbOpened<KyDbViewportTable> table(drawing.symbolTableId(SymbolTable::Viewport), OpenMode::Read);
  if (!table) return table.status();
  for (auto it = table->newIterator(); !it->done(); it->step()) {
    const KyDbOpened<KyDbViewportTableRecord> view(it->recordId(), OpenMode::Read);
    if (!view) return view.status();
    KyGePoint3d origin;
    KyGeVector3d x, y;
    if (Status status = view->getUcs(origin, x, y); failed(status)) return status;
    // Both checks are strict, so a view from below needs 3D. So does a coordinate system with x =
    // (1, 0, 0) and y = (0, -1, 0), whose z axis is (0, 0, -1).
    needs3d = !looksUp(view->viewDirection()) || !looksUp(x.crossProduct(y));
    if (needs3d) return Status::Ok;
  }
  if (follow == FollowReferences::No) return Status::Ok;

  // Entered before its references are walked, so that drawings which refer to each other in a
  // circle do not recurse without end.
  visited.push_back(&drawing);
  const KyDbOpened<KyDbBlockTable> blocks(drawing.symbolTableId(SymbolTable::Block), OpenMode::Read);
  if (!blocks) return blocks.status();
  for (auto it = blocks->newIterator(); !it->done() && !needs3d; it->step()) {
    const KyDbOpened<KyDbBlockTableRecord> block(it->recordId(), OpenMode::Read);
    if (!block) return block.status();
    // Only a resolved reference has a drawing whose views can be asked; others are passed over
    // without an error.
    const KyDbDatabase* shown = block->xrefStatus() == XrefStatus::Resolved ? block->xrefDatabase() : nullptr;
    if (!shown || std::ranges::find(visited, shown) != visited.end()) continue;
    if (Status status = testViewports(*shown, follow, visited, needs3d); failed(status)) return status;
  }
  return Status::Ok;
}

}  // namespace

Status viewportsNeed3d(const KyDbDatabase* drawing, FollowReferences follow, bool& needs3d) {
  needs3d = false;
  if (!drawing) return Status::InvalidInput;
  std::vector<const KyDbDatabase*> visited;
  return testViewports(*drawing, follow, visited, needs3d);
}

Status layoutNeeds3d(KyDbObjectId layoutId, FollowReferences follow, MsTakesEntity takes, bool& needs3d) {
  needs3d = false;
  const KyDbOpened<KyDbLayout> layout(layoutId, OpenMode::Read);
  // An id of something other than a layout is the caller's mistake and is told apart from a layout
  // that fails to open.
  if (!layout) return layout.status() == Status::OtherClass ? Status::InvalidInput : layout.status();
  const KyDbOpened<KyDbBlockTableRecord> block(layout->blockRecord(), OpenMode::Read);
  return block ? blockNeeds3d(block.get(), follow, takes, needs3d) : block.status();
}

// Each call starts a test of its own, since the answers kept for blocks hold only for one choice
// of references and of entities taken.
Status blockNeeds3d(const KyDbBlockTableRecord* block, FollowReferences follow, MsTakesEntity takes, bool& needs3d) {
  needs3d = false;
  return block ? FlatnessTest(follow, takes).test(*block, needs3d) : Status::MissingObject;
}
