#include "v7/cells/block_placement.h"

#include "common/blocks/cell_contents.h"
#include "common/blocks/shown_scales.h"
#include "common/curves/components.h"
#include "common/curves/polylines.h"
#include "core/geometry/entity_geometry.h"
#include "core/values/placement.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/annotation/db_dimension.h"
#include "platform/host/annotation/db_leader.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_face.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_spline.h"
#include "v7/annotation/text_attributes.h"
#include "v7/file/database.h"

namespace {

using Points = std::vector<KyGePoint3d>;

// Of all texts that the entity shows: how high or wide a letter is at most.
double largestLetterOf(const KyDbEntity& entity) {
  if (const KyDbText* text = KyDbText::cast(&entity)) return text->height() * std::max(text->widthFactor(), 1.0);
  const bool hasTexts =
      KyDbMText::cast(&entity) || KyDbDimension::cast(&entity) || KyDbMLeader::cast(&entity) || KyDbFcf::cast(&entity);
  std::vector<std::unique_ptr<KyDbObject>> parts;
  if (!hasTexts || failed(entity.explode(parts))) return 0.0;
  double largest = 0.0;
  for (const auto& part : parts) {
    if (const KyDbEntity* shown = KyDbEntity::cast(part.get())) largest = std::max(largest, largestLetterOf(*shown));
  }
  return largest;
}

void addCorners(const KyDbHatch& hatch, Points& points) {
  KyGeMatrix3d toWorld;
  hatch.planeMatrix(toWorld);
  for (int i = 0; i < hatch.numLoops(); ++i) {
    int type;
    KyGeCurveArray edges;
    KyGeEdgeTypeArray types;
    (void)hatch.getLoopAt(i, type, edges, types);  // every loop has edges
    for (int edge = 0; edge < edges.length(); ++edge) {
      if (types[edge] != HatchEdgeType::Line) continue;
      const KyGePoint2d start = static_cast<const KyGeLineSeg2d&>(*edges[edge]).startPoint();
      points.push_back(KyGePoint3d{start.x, start.y, 0.0}.transformBy(toWorld));
    }
  }
}

// The ends of straight segments; arcs have theirs from their centre.
void addCorners(const MsPolylineOutline& outline, Points& points) {
  const auto& vertices = outline.vertices;
  const std::size_t segments = outline.isClosed ? vertices.size() : std::max<std::size_t>(vertices.size(), 1) - 1;
  for (std::size_t i = 0; i < segments; ++i) {
    if (std::abs(vertices[i].bulge) > kTiny) continue;
    points.push_back(vertices[i].point);
    points.push_back(vertices[(i + 1) % vertices.size()].point);
  }
}

// The points of an entity that a file has in whole units. Curves around a centre have none. False for what becomes
// other things on its way.
bool addWholePoints(const KyDbEntity& entity, Points& points) {
  if (KyDbCircle::cast(&entity) || KyDbArc::cast(&entity) || KyDbEllipse::cast(&entity)) return true;
  if (const auto* text = KyDbText::cast(&entity)) return points.push_back(text->position()), true;
  if (const auto* nested = KyDbBlockReference::cast(&entity)) return points.push_back(nested->position()), true;
  if (const auto* area = KyDbFilledCorners::cast(&entity)) return succeeded(getFilledOutline(*area, points));
  if (const auto* hatch = KyDbHatch::cast(&entity)) return hatch->isSolidFill() && (addCorners(*hatch, points), true);
  if (const auto* spline = KyDbSpline::cast(&entity)) {
    points.resize(static_cast<std::size_t>(spline->numControlPoints()));
    for (int i = 0; i < spline->numControlPoints(); ++i)
      (void)spline->getControlPointAt(i, points[static_cast<std::size_t>(i)]);
    return true;
  }
  KyGePoint3d start, end;
  if (succeeded(getLinearEntityEndPoints(&entity, start, end))) return points = {start, end}, true;
  MsPolylineOutline outline;
  return succeeded(outline.read(entity)) && (addCorners(outline, points), true);
}

constexpr double kHalf = 0.5;

// How far whole units take the contents of the block from their places, in such units.
double mostLostByRounding(const KyDbBlockTableRecord& block, bool is3D) {
  double most = 0.0;
  const KyGeVector3d toOrigin = KyGePoint3d::kOrigin - block.origin();
  (void)forEachEntity(block, [&](const KyDbEntity& entity) {  // those that cannot be read tell when they convert
    Points points;
    if (!addWholePoints(entity, points)) most = kHalf;
    for (const KyGePoint3d& point : points) {
      const KyGePoint3d place = convertPointDwg2Dgn(point + toOrigin, GlobalOrigin::LeaveOut);
      for (const double value : {place.x, place.y, is3D ? place.z : 0.0})
        most = std::max(most, std::abs(value - std::round(value)));
    }
    return Status::Ok;
  });
  return most;
}

// What shows enlarged is made larger in the file, so that its whole units are fine enough. Where it would leave the
// plane, it moves to the middle, and its references make up for that. If it wouldn't, what came from a design, or was
// drawn as evenly, stays as it is: who places it by hand takes the definition for what it is.
KyGeMatrix3d placementInUnits(const KyDbBlockTableRecord& block, MsV7Database& file) {
  constexpr double kMostLost = 1.5;  // units, as it shows
  const double shownScale = file.conversionData<MsShownScales>().of(block);
  const KyGeMatrix3d asDrawn = computeBlockV7PlacementTransform(block, &file.model());
  if (shownScale <= 1.0) return asDrawn;
  const KyGeMatrix3d enlarged = computeBlockV7PlacementTransform(block, &file.model(), shownScale);
  if (asDrawn.translationPart().isZeroLength() && !enlarged.translationPart().isZeroLength()) return enlarged;
  const MsV7BlockCoordinates ownCoordinates(asDrawn);
  const auto isFineWith = [=](double lost) { return shownScale * lost <= kMostLost; };
  if (isFineWith(kHalf) || isFineWith(mostLostByRounding(block, file.is3D()))) return asDrawn;
  return enlarged;
}

}  // namespace

MsV7BlockCoordinates::MsV7BlockCoordinates(const KyGeMatrix3d& placement)
    : m_context(*MsTransContext::current()),
      m_placement(exchangeCurrentTransform(placement)),
      m_noGlobalOrigin(std::exchange(m_context.noGlobalOrigin, true)) {}

MsV7BlockCoordinates::~MsV7BlockCoordinates() {
  setCurrentTransform(m_placement);
  m_context.noGlobalOrigin = m_noGlobalOrigin;
}

// A block in small units can have letters that are too large for the file, though its place is not: its cell is smaller
// then, and the references are larger.
KyGeMatrix3d placementOfBlock(const KyDbBlockTableRecord& block, MsV7Database& file) {
  KyGeMatrix3d placement = placementInUnits(block, file);
  double largest = 0.0;
  (void)forEachEntity(block, [&](const KyDbEntity& entity) {  // those that cannot be read tell when they convert
    return largest = std::max(largest, largestLetterOf(entity)), Status::Ok;
  });
  const MsV7BlockCoordinates ownCoordinates(placement);
  double size = convertLengthDwg2Dgn(largest);
  for (; std::isfinite(size) && size > v7::kLargestTextSize; size /= 10.0) {
    placement = KyGeMatrix3d::scaling(0.1) * placement;
  }
  return placement;
}
