// The figure that the drawing marks its points with, as a shared cell around the origin.
#include "core/session/trans_context.h"
#include "core/values/units.h"
#include "platform/host/database/db_database.h"
#include "v7/cells/shared_cell.h"
#include "v7/file/database.h"
#include "v7/geometry/ellipse.h"
#include "v7/geometry/line.h"
#include "v7/geometry/shape.h"

namespace {

// A display mode: one of these figures, with a circle and a square around it.
enum class Figure : std::uint16_t { Dot = 0, Nothing = 1, Cross = 2, DiagonalCross = 3, Tick = 4 };
constexpr std::uint16_t kCircle = 32;
constexpr std::uint16_t kSquare = 64;

template <class Point>
struct Elements;
template <>
struct Elements<KyGePoint2d> {
  using Line = MsV7Line2D;
  static KyGePoint2d point(double x, double y) { return {x, y}; }
};
template <>
struct Elements<KyGePoint3d> {
  using Line = MsV7Line3D;
  static KyGePoint3d point(double x, double y) { return {x, y, 0.0}; }
};

template <class Point>
class FigureMaker {
 public:
  explicit FigureMaker(MsV7SharedCellDef& definition) : m_definition(definition) {}

  void addFigure(Figure figure, double arm) {
    const double diagonal = arm * std::sqrt(0.5);
    switch (figure) {
      case Figure::Dot:
        return addLine(0, 0, 0, 0);
      case Figure::Nothing:
        return;
      case Figure::Cross:
        addLine(arm, 0, -arm, 0);
        return addLine(0, arm, 0, -arm);
      case Figure::DiagonalCross:
        addLine(-diagonal, diagonal, diagonal, -diagonal);
        return addLine(diagonal, diagonal, -diagonal, -diagonal);
      case Figure::Tick:
        return addLine(0, 0, 0, arm / 2);
    }
  }
  void addCircle(double radius) {
    auto circle = std::make_unique<MsV7Ellipse<Point>>();
    circle->setPrimaryAxis(radius);
    circle->setSecondaryAxis(radius);
    add(std::move(circle));
  }
  void addSquare(double half) {
    auto square = std::make_unique<MsV7Shape<Point>>();
    const double corners[][2] = {{-half, half}, {half, half}, {half, -half}, {-half, -half}, {-half, half}};
    for (const auto& [x, y] : corners) square->appendVertex(Elements<Point>::point(x, y));
    add(std::move(square));
  }

 private:
  void addLine(double x1, double y1, double x2, double y2) {
    auto line = std::make_unique<typename Elements<Point>::Line>();
    line->setStartPoint(Elements<Point>::point(x1, y1));
    line->setEndPoint(Elements<Point>::point(x2, y2));
    add(std::move(line));
  }
  void add(std::unique_ptr<MsV7GrElement> element) {
    element->computeRange();
    m_definition.addChild(std::move(element));
  }

  MsV7SharedCellDef& m_definition;
};

template <class Point>
void addDisplay(MsV7SharedCellDef& definition, std::uint16_t mode, double arm) {
  FigureMaker<Point> maker(definition);
  maker.addFigure(static_cast<Figure>(mode % kCircle), arm);
  if (mode & kCircle) maker.addCircle(arm / 2);
  if (mode & kSquare) maker.addSquare(arm / 2);
}

}  // namespace

Status MsV7SharedCellDef::buildPointDisplay(std::uint16_t mode, double size) {
  if (!currentV7Database()) return Status::InvalidInput;
  setDefinitionName(L"POINT");
  if (size <= 1e-7) {  // a share of the drawing's height, in per cent
    const KyDbDatabase* drawing = currentDwgDatabase();
    if (!drawing) return Status::InvalidInput;
    const double share = std::abs(size) <= 1e-7 ? 5.0 : std::abs(size);
    size = share / 100.0 * std::abs(drawing->extmax().y - drawing->extmin().y);
  }
  const bool isKnown = mode < 4 * kCircle && mode % kCircle <= static_cast<std::uint16_t>(Figure::Tick);
  if (isKnown) {
    const bool isHidden = mode == static_cast<std::uint16_t>(Figure::Nothing);
    const auto add = is3D() ? addDisplay<KyGePoint3d> : addDisplay<KyGePoint2d>;
    add(*this, isHidden ? 0 : mode, convertLengthDwg2Dgn(size));
    setDeleted(isHidden);  // a cell cannot be empty
  }
  computeRange();
  return Status::Ok;
}
