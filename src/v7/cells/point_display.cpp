// The figure that the drawing marks its points with, as a shared cell around the origin.
#include "common/blocks/shared_cells.h"
#include "v7/cells/shared_cell.h"
#include "v7/file/database.h"
#include "v7/geometry/ellipse.h"
#include "v7/geometry/line.h"
#include "v7/geometry/shape.h"

namespace {

// Point and Line must agree in dimension, since the lambda hands its points to the line, the
// ellipse and the shape alike. The figure is flat: only x and y are copied.
template <class Point, class Line>
void addFigure(MsV7SharedCellDef& definition, const MsPointFigure& figure) {
  const auto at = [](const KyGePoint2d& flat) {
    Point point;
    point.x = flat.x, point.y = flat.y;
    return point;
  };
  const auto add = [&](std::unique_ptr<MsV7GrElement> element) {
    element->computeRange();
    definition.addChild(std::move(element));
  };
  for (const auto& [start, end] : figure.lines) {
    auto line = std::make_unique<Line>();
    line->setStartPoint(at(start));
    line->setEndPoint(at(end));
    add(std::move(line));
  }
  if (figure.circleRadius) {
    auto circle = std::make_unique<MsV7Ellipse<Point>>();
    // Equal axes make the ellipse a circle.
    circle->setPrimaryAxis(*figure.circleRadius);
    circle->setSecondaryAxis(*figure.circleRadius);
    add(std::move(circle));
  }
  if (!figure.square.empty()) {
    auto square = std::make_unique<MsV7Shape<Point>>();
    for (const KyGePoint2d& corner : figure.square) square->appendVertex(at(corner));
    add(std::move(square));
  }
}

}  // namespace

Status MsV7SharedCellDef::buildPointDisplay(std::uint16_t mode, double size) {
  // Tested first, so that without a current file the definition keeps its name and contents.
  if (!currentV7Database()) return Status::InvalidInput;
  setDefinitionName(kPointName);
  MsPointFigure figure;
  if (Status status = makePointFigure(mode, size, figure); failed(status)) return status;
  (is3D() ? addFigure<KyGePoint3d, MsV7Line3D> : addFigure<KyGePoint2d, MsV7Line2D>)(*this, figure);
  // A hidden figure is built like the others and only marked, so its name and components are there
  // all the same.
  setDeleted(figure.isHidden);
  computeRange();
  return Status::Ok;
}

bool MsV7SharedCellDef::isPointName(const KyString& name) { return name == kPointName || name == kOtherPointName; }

bool MsV7SharedCellDef::isDot() const {
  // The component is looked at only when it is the single one, so a figure of two crossing lines
  // is no dot. A dot is a line whose two ends are exactly equal, under one of the two point names.
  const MsV7GrElement* line = getChildCount() == 1 ? cast(getChild(0)) : nullptr;
  KyGePoint3d start, end;
  return isPointName(getDefinitionName()) && line && line->getType() == v7::type::kLine && line->getStartPoint(start) &&
         line->getEndPoint(end) && start == end;
}
