/*
 * Answers the questions about a host entity on which the choice of its element depends. Polylines
 * are surveyed in one pass over their vertices, which gathers all their traits together. The
 * elementTypeOf overloads decide by the entity alone or, for references, arrays and viewports,
 * also by the block record that they open.
 */
#include "common/drawing/entity_kinds.h"

#include "common/blocks/block_references.h"
#include "core/geometry/polyline_vertices.h"
#include "core/values/tolerance.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/database/db_layout.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_face.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_image.h"
#include "platform/host/geometry/ge.h"
#include "text/text_conversion.h"

namespace {

constexpr std::uint8_t kNoElement = 0;

bool isExternal(const KyDbBlockTableRecord& block) {
  return block.isFromExternalReference() || block.isFromOverlayReference();
}

}  // namespace

std::optional<MsPolylineSurvey> surveyPolyline(const KyDb2dPolyline& polyline) {
  MsPolylineSurvey survey;
  double lastWidth = 0.0;
  const Status status = visitVertices<KyDb2dVertex>(polyline, [&](const KyDb2dVertex& vertex) {
    survey.splineControls += vertex.vertexType() == VertexType::SplineControl;
    survey.hasBulges |= std::abs(vertex.bulge()) > kTiny;
    survey.hasTaper |= std::abs(vertex.startWidth() - vertex.endWidth()) > kTiny;
    // The first vertex has no segment before it to compare with. Widths 1 to 1 and then 2 to 2 are
    // a step without a taper; 1 to 2 and then 2 to 2 are a taper without a step.
    survey.hasWidthStep |= survey.vertices > 0 && std::abs(vertex.startWidth() - lastWidth) > kTiny;
    lastWidth = vertex.endWidth();
    ++survey.vertices;
  });
  return failed(status) ? std::nullopt : std::optional(survey);
}

// Only vertices and spline controls are counted here; the flags for bulges and widths stay false.
std::optional<MsPolylineSurvey> surveyPolyline(const KyDb3dPolyline& polyline) {
  MsPolylineSurvey survey;
  const Status status = visitVertices<KyDb3dPolylineVertex>(polyline, [&](const KyDb3dPolylineVertex& vertex) {
    survey.splineControls += vertex.vertexType() == VertexType::SplineControl;
    ++survey.vertices;
  });
  return failed(status) ? std::nullopt : std::optional(survey);
}

bool hasEvenWidth(const KyDbPolyline& polyline) {
  double width = 0.0;
  return !polyline.hasWidth() || succeeded(polyline.getConstantWidth(width));
}

bool isOutline(const KyDbCurve& polyline, bool hasBulges) {
  if (polyline.isClosed()) return true;
  double segments = 0.0;
  KyGePoint3d start, end;
  // The end parameter serves as the number of segments. Two arcs can enclose an area but straight
  // lines need three, and limits halfway between whole numbers keep rounding out of the decision.
  return succeeded(polyline.endParam(segments)) && segments > (hasBulges ? 1.5 : 2.5) &&
         succeeded(polyline.getStartPoint(start)) && succeeded(polyline.getEndPoint(end)) &&
         start.distanceTo(end) < kTiny;
}

bool hidesWhatLiesBelow(const KyDbEntity& entity) {
  // A hatch is answered here for good: one with a mere pattern lets things show between its lines.
  if (const auto* hatch = KyDbHatch::cast(&entity)) return hatch->isSolidFill() || hatch->isGradient();
  return KyDbFilledCorners::cast(&entity) || KyDbWipeout::cast(&entity);
}

std::uint8_t elementTypeOf(const KyDbEllipse& ellipse) {
  const double sweep = std::abs(ellipse.endAngle() - ellipse.startAngle());
  // A sweep of 6.2831 misses the full turn by about 0.000085, more than the tolerance, and so
  // gives an arc.
  return std::abs(sweep - kTwoPi) <= 1e-5 ? dgntype::kEllipse : dgntype::kArc;
}

std::uint8_t elementTypeOf(const KyDbText& text) { return needsTextNode(text) ? dgntype::kTextNode : dgntype::kText; }

std::uint8_t elementTypeOf(const KyDbBlockReference& reference) {
  if (!hasArea(reference)) return kNoElement;
  KyDbOpened<KyDbBlockTableRecord> block(reference.block(), OpenMode::Read);
  if (!block) return kNoElement;
  return isExternal(*block) ? dgntype::kReference : dgntype::kSharedCell;
}

std::uint8_t elementTypeOf(const KyDbMInsertBlock& array) {
  if (!hasArea(array)) return kNoElement;
  KyDbOpened<KyDbBlockTableRecord> block(array.block(), OpenMode::Read);
  // Unlike a single reference, an array whose block cannot be opened still becomes a cell.
  return block && isExternal(*block) ? dgntype::kReference : dgntype::kCell;
}

std::uint8_t elementTypeOf(const KyDbViewport& viewport) {
  KyDbOpened<KyDbBlockTableRecord> block(viewport.ownerId(), OpenMode::Read);
  // An owner that cannot be opened gives no element, just like the model space.
  return block && !block->name().equalsNoCase(L"*Model_Space") ? dgntype::kReference : kNoElement;
}
