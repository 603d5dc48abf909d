/*
 * Draws lines, curves, points and multilines into a spot, in metres from its corner. Each function
 * takes its numbers from spot.chance, builds the entity and hands it to Spot::put, which dresses
 * it, moves it to its place and adds it to the drawing; entities with a thickness go through
 * putThick first. Where one call needs several draws, they are taken beforehand or stand in
 * braces, because C++ leaves the order of a call's arguments open and a seed has to give the same
 * drawing everywhere.
 */
#include "platform/host/database/db_dictionary.h"
#include "platform/host/entities/db_mline.h"
#include "platform/host/entities/db_polyline.h"
#include "platform/host/entities/db_spline.h"
#include "tests/support/chance/ingredients.h"

namespace {

const KyGeVector3d kUp{0, 0, 1};

KyGePoint3d anywhere(Spot& spot) {
  // Taken whether it is used or not, so that the switch for heights alters z alone.
  const double height = spot.chance.between(-3, 9);
  KyGePoint3d point{spot.chance.between(0, 10), spot.chance.between(0, 10), 0};
  if (spot.may("heights", 0.1)) point.z = height;
  return point;
}

template <class T>
void putThick(Spot& spot, std::unique_ptr<T> entity) {
  const double thickness = spot.chance.between(0.2, 3);
  if (spot.may("thickness", 0.2)) entity->setThickness(thickness);
  spot.put(std::move(entity));
}

// The step of 10 / count has to exceed the 0.6 of chance, which holds up to 16 points: 15 give
// steps of 0.67, but with 17 the step is 0.59 and x could fall back. Only y comes from anywhere,
// so z stays 0 even when heights are on.
std::vector<KyGePoint3d> wayThrough(Spot& spot, int count) {  // without turning back
  std::vector<KyGePoint3d> points;
  for (int i = 0; i < count; ++i)
    points.push_back({10.0 * i / count + spot.chance.between(0, 0.6), anywhere(spot).y, 0});
  return points;
}

}  // namespace

void addLine(Spot& spot) {
  const KyGePoint3d start = anywhere(spot), end = anywhere(spot);
  putThick(spot, std::make_unique<KyDbLine>(start, end));
}

void addCircle(Spot& spot) {
  const KyGePoint3d center = anywhere(spot);
  putThick(spot, std::make_unique<KyDbCircle>(center, kUp, spot.chance.between(0.1, 5)));
}

void addArc(Spot& spot) {
  const KyGePoint3d center = anywhere(spot);
  const double radius = spot.chance.between(0.1, 5), start = spot.chance.between(0, 6.2);
  // The sweep stays below 6, less than a full turn of 6.28, so the arc never closes. The end may
  // lie beyond one turn: 5 and a sweep of 4 give 9.
  const double end = start + spot.chance.between(0.1, 6);
  putThick(spot, std::make_unique<KyDbArc>(center, kUp, radius, start, end));
}

void addEllipse(Spot& spot) {
  const KyGePoint3d center = anywhere(spot);
  // At least 0.5 each way, so the axis never has a length of zero.
  const KyGeVector3d axis{spot.chance.between(0.5, 4), spot.chance.between(0.5, 4), 0};
  // A ratio below 1 keeps the given axis the longer one. The end lies at least 0.2 after the
  // start, and both are drawn even for a full ellipse.
  const double ratio = spot.chance.between(0.1, 0.95), start = spot.chance.between(0, 3),
               end = spot.chance.between(3.2, 6);
  spot.put(spot.chance.happens(0.5) ? std::make_unique<KyDbEllipse>(center, kUp, axis, ratio)
                                    : std::make_unique<KyDbEllipse>(center, kUp, axis, ratio, start, end));
}

void addPolyline(Spot& spot) {
  auto polyline = std::make_unique<KyDbPolyline>();
  const bool isWide = spot.may("widths", 0.3), isTapered = spot.chance.happens(0.3);
  const double width = spot.chance.between(0.05, 0.6);
  for (const KyGePoint3d& point : wayThrough(spot, 2 + spot.chance.below(6))) {
    // A bulge is the tangent of a quarter of the arc's angle, so 0.9 makes about 168 degrees, just
    // short of a half circle.
    const double bulge = spot.chance.between(-0.9, 0.9);
    (void)polyline->addVertexAt(polyline->numVerts(), {point.x, point.y}, spot.chance.happens(0.4) ? bulge : 0,
                                isWide ? width : 0,
                                !isWide     ? 0
                                : isTapered ? width / 3
                                            : width);
  }
  // The number is drawn before the vertices are counted, so it is used up for two vertices as
  // well, which always stay open.
  polyline->setClosed(spot.chance.happens(0.3) && polyline->numVerts() > 2);
  putThick(spot, std::move(polyline));
}

void addVertexPolyline(Spot& spot) {
  const std::vector<KyGePoint3d> points = wayThrough(spot, 3 + spot.chance.below(5));
  const bool isClosed = spot.chance.happens(0.3);
  if (spot.chance.happens(0.5)) {
    // Goes straight to put, as a 3D polyline has no thickness.
    spot.put(std::make_unique<KyDb3dPolyline>(Polyline3dType::Simple, points, isClosed));
    return;
  }
  auto polyline = std::make_unique<KyDb2dPolyline>();
  polyline->setClosed(isClosed);
  for (const KyGePoint3d& point : points) {
    auto vertex = std::make_unique<KyDb2dVertex>(point);
    (void)polyline->appendVertex(vertex);
  }
  putThick(spot, std::move(polyline));
}

void addSpline(Spot& spot) { spot.put(std::make_unique<KyDbSpline>(wayThrough(spot, 4 + spot.chance.below(12)))); }

// The direction's x is at least 0.1, so it can never be the zero vector.
void addConstructionLine(Spot& spot) {
  const bool isRay = spot.chance.happens(0.5);
  std::unique_ptr<KyDbUnboundedLine> line;
  if (isRay)
    line = std::make_unique<KyDbRay>();
  else
    line = std::make_unique<KyDbXline>();
  line->setBasePoint(anywhere(spot));
  (void)line->setUnitDir({spot.chance.between(0.1, 1), spot.chance.between(-1, 1), 0});
  spot.put(std::move(line));
}

void addPoint(Spot& spot) { spot.put(std::make_unique<KyDbPoint>(anywhere(spot))); }

void addMultiline(Spot& spot) {
  // The plan's counter makes the name new, so setAt replaces no style that an earlier multiline
  // uses.
  const KyString name = spot.plan.newName(L"Wall");
  KyDbObjectId id;
  {
    // Open for writing only within these braces; the multiline below needs no more than the
    // style's id.
    const KyDbOpened<KyDbDictionary> styles(spot.plan.drawing.database.mlineStyleDictionaryId(), OpenMode::Write);
    auto style = std::make_unique<KyDbMlineStyle>();
    style->setName(name);
    const int count = 2 + spot.chance.below(3);
    for (int i = 0; i < count; ++i) {
      // A 0 takes a default KyCmColor instead of index 0, which would mean by block.
      const auto color = static_cast<std::uint16_t>(spot.chance.below(7));
      (void)style->addElement(0.2 * i, color ? KyCmColor::fromIndex(color) : KyCmColor(),
                              spot.plan.drawing.database.continuousLinetypeId());
    }
    style->setStartSquareCap(spot.chance.happens(0.5));
    style->setEndRoundCap(spot.chance.happens(0.5));
    style->setShowMiters(spot.chance.happens(0.3));
    id = styles->setAt(name, std::move(style))->objectId();
  }
  auto multiline = std::make_unique<KyDbMline>();
  multiline->setStyle(id);
  multiline->setJustification(static_cast<MlineJustification>(spot.chance.below(3)));
  for (const KyGePoint3d& point : wayThrough(spot, 2 + spot.chance.below(3))) (void)multiline->appendSeg(point);
  spot.put(std::move(multiline));
}
