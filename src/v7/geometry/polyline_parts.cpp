/*
 * Breaks a host polyline into arcs, lines and line strings and hangs them into a complex element
 * as children. The element comes first: its dimension, closedness and looks decide how the outline
 * is cut and what the parts are like.
 */
#include "v7/geometry/polyline_parts.h"

#include "v7/file/database.h"
#include "v7/geometry/arc.h"
#include "v7/geometry/coordinates.h"
#include "v7/geometry/line.h"
#include "v7/geometry/line_string.h"
#include "v7/geometry/widths.h"

namespace {

// A line must come with two points. Whatever is neither arc nor line becomes a line string.
template <class Point>
std::unique_ptr<MsV7GrElement> createPart(const MsComponent& component) {
  if (component.kind == MsComponent::Kind::Arc) {
    auto arc = std::make_unique<MsV7Arc<Point>>();
    arc->setGeometry(component.arc);
    return arc;
  }
  if (component.kind == MsComponent::Kind::Line) {
    auto line = std::make_unique<std::conditional_t<kAxes<Point> == 3, MsV7Line3D, MsV7Line2D>>();
    line->setStartPoint(fromSpace<Point>(component.points[0]));
    line->setEndPoint(fromSpace<Point>(component.points[1]));
    return line;
  }
  auto lineString = std::make_unique<MsV7LineString<Point>>();
  for (const KyGePoint3d& point : component.points) lineString->appendVertex(fromSpace<Point>(point));
  return lineString;
}

}  // namespace

MsV7GrElement& addPart(MsV7ComplexGraphBase& element, const MsComponent& component) {
  std::unique_ptr<MsV7GrElement> part =
      element.is3D() ? createPart<KyGePoint3d>(component) : createPart<KyGePoint2d>(component);
  part->takeLooks(element);
  if (component.widths) setDgnWidths(*part, *component.widths);
  // Comes after the geometry is complete, because adding vertices does not update the range.
  part->computeRange();
  // Taken before the move empties part. It is valid as long as the element keeps the child.
  MsV7GrElement& added = *part;
  element.addChild(std::move(part));
  return added;
}

void buildFromPolyline(MsV7ComplexGraphBase& element, const MsPolylineOutline& outline) {
  if (outline.evenWidth > 0.0) setDgnWidths(element, {outline.evenWidth, outline.evenWidth});
  if (outline.hasPlinegen) element.setModifierMode(false);
  MsV7Database* file = currentV7Database();
  // Of a flatter arc, the rounded angles would move the ends further than its bow reaches.
  constexpr double kFlattestBulge = 2.5e-6;
  // The line strings made here keep fractions, so the cut uses that lower limit, 65 or 97
  // vertices, and not 101.
  const MsComponentRules rules{element.is3D(), element.isClosed(), v7::vertexLimit(element.is3D()), kFlattestBulge};
  for (const MsComponent& component : cutIntoComponents(outline, rules)) {
    MsV7GrElement& part = addPart(element, component);
    // Without a current file there are no sequence numbers, and the parts go without this linkage.
    if (file) part.setLinkage7D2F(MsV7IdState::InMemory, file->nextSequenceNumber());
  }
}

Status buildFromPolyline(MsV7ComplexGraphBase& element, const KyDbEntity& polyline) {
  MsPolylineOutline outline;
  // The outline is read completely before the element is touched, so a failure leaves it
  // unchanged.
  if (Status status = outline.read(polyline); failed(status)) return status;
  buildFromPolyline(element, outline);
  return Status::Ok;
}
