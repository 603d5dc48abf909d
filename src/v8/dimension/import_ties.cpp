// Ties host dimensions and leaders to the objects that were made from the elements they measured.
#include "common/dimensions/snaps.h"
#include "platform/host/annotation/db_leader.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_hatch.h"
#include "v8/dimension/dimension_import.h"

namespace {

using Root = MsAttrDepGenericEntryIDValue;
using Reference = std::unique_ptr<KyDbOsnapPointRef>;

struct Target {  // by DGN ids
  std::uint64_t element;
  std::uint64_t outer;  // the shared cell or the attachment that shows it; 0 for none
};
Target firstTarget(const Root& root) {
  return {root.assocElementId, root.assocType == dimassoc::kIntersection ? root.assocParameter : root.assocElementId2};
}
Target secondTarget(const Root& root) { return {root.assocElementId2, root.assocReferenceId2}; }

std::vector<const Root*> rootsOf(const MsDimension& element) {
  std::vector<const Root*> roots;
  const MsAttrDependencyBase* ties = element.dependencies().findGenericByAppValue(dimassoc::kPoints);
  for (std::size_t i = 0; ties && i < ties->getRootCount(); ++i) {
    if (const Root* root = ties->getRoot(i)) roots.push_back(root);
  }
  return roots;
}

// The block that the path has led into; null while it is in the space, or at another entity.
KyDbObjectId blockAtEnd(const KyDbObjectPath& path) {
  if (path.ids.empty()) return {};
  const KyDbOpened<KyDbBlockReference> reference(path.ids.back(), OpenMode::Read);
  return reference ? reference->block() : KyDbObjectId();
}

KyDbObjectId blockOf(KyDbObjectId id) {
  const KyDbOpened<KyDbEntity> entity(id, OpenMode::Read);
  return entity ? entity->blockId() : KyDbObjectId();
}

class PathFinder {
 public:
  explicit PathFinder(const MsDatabase& file) : m_file(file) {}

  // From the outermost block reference to the object that was made from the element. False when it ends before that.
  // Of a component of a polyline, the edge tells how many segments come before it.
  bool resolveTarget(const Target& target, KyDbObjectPath& path) const {
    if (target.outer != 0) {
      const std::uint64_t outer = m_file.findDependencyTarget(target.outer);
      if (typeOf(outer) == dgntype::kReference || !follow(outer, path)) return path = {}, false;
    }
    return follow(m_file.findDependencyTarget(target.element), path);
  }

  std::uint32_t typeOf(std::uint64_t id) const {
    std::uint32_t type = 0;
    return m_file.findElementType(id, type) ? type : 0;
  }

 private:
  bool follow(std::uint64_t id, KyDbObjectPath& path) const {
    std::vector<std::uint64_t> owners;
    for (std::uint64_t owner = id; m_file.findLinkedId(owner, owner);) owners.push_back(owner);
    for (; !owners.empty(); owners.pop_back()) {
      if (typeOf(owners.back()) == dgntype::kCell && !appendObject(owners.back(), path)) return false;
    }
    KyDbObjectId whole;
    std::uint32_t segment = 0;
    if (m_file.findChainComponent(id, whole, segment) && liesAtEnd(whole, path)) {
      path.ids.push_back(whole);
      path.edge = static_cast<int>(segment);
      if (blockAtEnd(path).isNull()) return true;
    }
    return appendObject(id, path);
  }

  // The outline, not its fill.
  bool appendObject(std::uint64_t id, KyDbObjectPath& path) const {
    KyDbObjectIdArray made;
    (void)m_file.findDwgIdsForElement(id, made);  // none leaves it empty
    for (KyDbObjectId object : made) {
      if (!liesAtEnd(object, path) || KyDbOpened<KyDbHatch>(object, OpenMode::Read)) continue;
      return path.ids.push_back(object), true;
    }
    return false;
  }

  static bool liesAtEnd(KyDbObjectId id, const KyDbObjectPath& path) {
    return !blockOf(id).isNull() && (path.ids.empty() || blockOf(id) == blockAtEnd(path));
  }

  const MsDatabase& m_file;
};

// Texts are tied by their insertion point or, by the key, by a corner.
DimSnap originSnap(const Root& root, const KyDbEntity* entity) {
  constexpr int kNodeOfKey[] = {0, 3, 4, 2};
  if (KyDbMText::cast(entity) && root.assocKey >= 1 && root.assocKey <= 3) {
    return {DimSnap::Kind::Node, kNodeOfKey[root.assocKey]};
  }
  const KyDbText* text = KyDbText::cast(entity);
  return {text && root.assocKey == 1 && !text->hasDefaultAlignment() ? DimSnap::Kind::Node : DimSnap::Kind::Insertion};
}

DimSnap snapOf(const Root& root, const KyDbObjectPath& path) {
  using enum DimSnap::Kind;
  constexpr double kNoFraction = -1.0;
  const int firstEdge = path.edge + 1;
  switch (root.assocType) {
    case dimassoc::kLinear: {
      const double fraction = root.assocWord2 ? 1.0 * root.assocWord1 / root.assocWord2 : kNoFraction;
      return {Segment, firstEdge + root.assocKey, root.assocWord1 ? fraction : 0.0};
    }
    case dimassoc::kProjection:
    case dimassoc::kBSpline:
      return {OnCurve, firstEdge + root.assocKey, std::isfinite(root.parameter()) ? root.parameter() : 0.0};
    case dimassoc::kArc:
      return {root.assocKey == dimassoc::kCentre ? Centre : OnCurve, firstEdge};
    case dimassoc::kIntersection:
      return {Intersection, firstEdge + root.assocWord1};
    case dimassoc::kOrigin:
      return originSnap(root, KyDbOpened<KyDbEntity>(path.ids.back(), OpenMode::Read).get());
    default:
      return {Segment, path.edge, kNoFraction};
  }
}

// Cells that look alike share a block, and a shared cell can show a variant: the object is then known by its point.
Reference findInBlock(const Root& root, const KyGePoint3d& point, KyDbObjectPath path) {
  const KyDbOpened<KyDbBlockTableRecord> block(blockAtEnd(path), OpenMode::Read);
  if (!block) return nullptr;
  path.ids.emplace_back();
  for (KyDbObjectId id : block->entityIds()) {
    path.ids.back() = id;
    Reference reference = makePointReference(point, snapOf(root, path), path);
    if (KyGePoint3d place; reference && succeeded(reference->findPoint(place))) return reference;
  }
  return nullptr;
}

Reference setPointRefPaths(const Root& root, const KyGePoint3d& point, const MsDatabase& file) {
  const PathFinder finder(file);
  KyDbObjectPath path, crossing;
  if (!finder.resolveTarget(firstTarget(root), path)) return findInBlock(root, point, std::move(path));
  if (root.assocType == dimassoc::kIntersection) {
    if (!finder.resolveTarget(secondTarget(root), crossing)) return nullptr;
    crossing.edge += root.assocWord2 + 1;
  }
  return makePointReference(point, snapOf(root, path), path, std::move(crossing));
}

// The text of a note that is an element of its own.
void attachAnnotation(KyDbObjectId id, const Root& root, const MsDatabase& file) {
  const KyDbOpened<KyDbLeader> leader(id, OpenMode::Write);
  const std::uint64_t element =
      file.findDependencyTarget(root.assocElementId2 ? root.assocElementId2 : root.assocElementId);
  KyDbObjectId annotation;
  if (!leader || !leader->annotation().isNull() || !file.findDwgIdForElement(element, annotation)) return;
  if (annotation != id) (void)leader->attachAnnotation(annotation);  // else the two just stand side by side
}

}  // namespace

bool areDimensionTargetsConverted(const MsDimension& element, const MsDatabase& file) {
  const PathFinder finder(file);
  return std::ranges::all_of(rootsOf(element), [&](const Root* root) {
    KyDbObjectPath path, crossing;
    return finder.resolveTarget(firstTarget(*root), path) &&
           (root->assocType != dimassoc::kIntersection || finder.resolveTarget(secondTarget(*root), crossing));
  });
}

void associateDimension(const MsDimension& element, const MsDatabase& file, const KyDbObjectIdArray& made) {
  const DimRecord& record = element.record();
  std::map<std::uint64_t, const Root*> rootOfPoint;
  for (const Root* root : rootsOf(element)) rootOfPoint.emplace(root->assocPointIndex, root);
  if (rootOfPoint.empty()) return;

  const auto referenceAt = [&](const Root& root, std::size_t point) {
    const KyGePoint3d& at = record.points[point].point;
    return setPointRefPaths(root, element.is3d() ? convertPointDgn2Dwg(at) : convertPoint2dTo3dDgn2Dwg({at.x, at.y}),
                            file);
  };
  const auto makeReference = [&](std::size_t point) -> Reference {
    const auto root = rootOfPoint.find(point);
    if (root == rootOfPoint.end()) return nullptr;
    const bool isArm = dimkind::isAngular(record.kind) && point > 0;
    if (isArm && record.points[point].point.isEqualTo(record.points[0].point)) return nullptr;
    Reference reference = referenceAt(*root->second, point);
    // The one root of a radius names its circle, by the centre or by the point on it.
    const bool isOnCircle = dimkind::isRound(record.kind) && root->second->assocKey != dimassoc::kCentre;
    return isOnCircle ? referenceAt(*root->second, 1) : std::move(reference);
  };
  for (KyDbObjectId id : made) {
    if (!KyDbOpened<KyDbDimension>(id, OpenMode::Read) && !KyDbOpened<KyDbLeader>(id, OpenMode::Read)) continue;
    std::uint32_t segment = 0;
    if (!file.findDimensionSegment(id, segment) || segment >= record.points.size()) segment = 0;
    tieDimension(id, findDimTies(record.kind, segment, record.style.isStacked, false), [&](std::size_t point) {
      Reference reference = makeReference(point);
      // The host would take the point of an object outside the dimension's block for one within it.
      return reference && blockOf(reference->mainPath().ids.front()) == blockOf(id) ? std::move(reference) : nullptr;
    });
    const auto& [lastPoint, lastRoot] = *rootOfPoint.rbegin();
    if (record.kind == dimkind::kNote && lastPoint > 0) attachAnnotation(id, *lastRoot, file);
  }
}
