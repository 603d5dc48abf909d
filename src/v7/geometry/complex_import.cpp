// Complex chains and shapes on their way into a drawing.
#include <deque>

#include "common/curves/lines.h"
#include "common/curves/outlines.h"
#include "common/curves/polylines.h"
#include "common/drawing/symbol_tables.h"
#include "core/geometry/geometry.h"
#include "core/session/options.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_polyline.h"
#include "v7/file/database.h"
#include "v7/geometry/arc.h"
#include "v7/geometry/complex_element.h"
#include "v7/geometry/coordinates.h"
#include "v7/geometry/curve.h"
#include "v7/geometry/ellipse.h"
#include "v7/geometry/line_string.h"
#include "v7/geometry/shape.h"
#include "v7/geometry/widths.h"
#include "v7/translate/import.h"

namespace {

// Whether OutlineBuilder can make vertices of a component; one that doesn't fit sends the whole
// element into a block. An arc fits only when circular, as the bulges of a polyline can't follow
// an elliptic one. Point has to match the dimension of the element, since the casts here and below
// go unchecked.
template <class Point>
bool fitsPolyline(const MsV7GrElement& component) {
  switch (component.getType()) {
    case v7::type::kLine:
    case v7::type::kLineString:
    case v7::type::kCurve:
      return true;
    case v7::type::kArc:
      return static_cast<const MsV7Arc<Point>&>(component).geometry().isCircular();
    case v7::type::kBSplineCurve:
    case v7::type::kComplexChain:
    case v7::type::kEllipse:
      return false;
    default: {  // a curve that the builder below doesn't know; what is none has no place in a chain
      KyGePoint3d start;
      return !component.getStartPoint(start);
    }
  }
}

// In UORs; also of components that have no ends.
template <class Point>
bool findPoint(const MsV7GrElement& component, KyGePoint3d& point) {
  if (component.getStartPoint(point)) return true;
  if (component.getType() == v7::type::kShape) {
    const std::span<const Point> points = static_cast<const MsV7Shape<Point>&>(component).points();
    if (!points.empty()) point = inSpace(points.front());
    return !points.empty();
  }
  if (component.getType() == v7::type::kEllipse) {
    point = inSpace(static_cast<const MsV7Ellipse<Point>&>(component).getOrigin());
    return true;
  }
  for (std::size_t i = 0; i < component.getChildCount(); ++i) {
    const MsV7GrElement* child = MsV7GrElement::cast(component.getChild(i));
    if (child && findPoint<Point>(*child, point)) return true;
  }
  return false;
}

// The widths along a component; one with many segments needs a start width to have any.
MsWidths widthsAlong(const MsV7GrElement& component) {
  const MsWidths widths = getDwgWidths(component).value_or(MsWidths());
  const std::uint8_t type = component.getType();
  if (type == v7::type::kLine || type == v7::type::kArc) return widths;
  double width;
  // The value itself is not used, only whether there is one: the widths come from getDwgWidths.
  // Without an end width the start width goes on, so a start of 2 alone gives {2, 2}.
  if (!component.getStartWidth(width)) return {};
  return {widths.start, component.getEndWidth(width) ? widths.end : widths.start};
}

// Turns the components into vertices of one polyline. Lines and line strings add their points
// without the last, and build() adds the end of a component only where the next one doesn't start
// there, so that shared points come once.
template <class Point>
class OutlineBuilder {
 public:
  OutlineBuilder(const MsV7ComplexGraphBase& element, KyDbPolyline& polyline)
      : m_element(element), m_polyline(polyline), m_outline(polyline) {}

  // Gives the vertex at which each component starts.
  Status build(std::vector<int>& firstVertices) {
    const std::size_t count = m_element.getChildCount();
    for (std::size_t i = 0; i < count; ++i) {
      const MsV7GrElement* component = MsV7GrElement::cast(m_element.getChild(i));
      if (!component) return Status::WrongObjectType;
      // Taken before the component adds anything. With one vertex for each point added, a line, a
      // line string of four points and an arc that meet give 0, 1 and 4.
      firstVertices.push_back(m_polyline.numVerts());
      const MsWidths widths = widthsAlong(*component);
      if (Status status = addComponent(*component, widths); failed(status)) return status;

      // Where it ends, unless the next component starts there.
      const bool isEnd = i + 1 == count && !m_element.isClosed();
      // In a closed element the first component follows the last. In an open one the last has no
      // next, so its end point is added below if it has one.
      const MsV7GrElement* next = isEnd ? nullptr : MsV7GrElement::cast(m_element.getChild((i + 1) % count));
      KyGePoint3d start, end;
      if (next && next->getStartPoint(start) && !m_element.getComponentGap((i + 1) % count)) continue;
      if (!component->getEndPoint(end)) continue;
      // The segment from this vertex bridges the gap, so it runs from the end width of this
      // component to the start width of the next: 2 and 5 taper from 2 to 5. At the end of a chain
      // both are the end width.
      const MsWidths across{widths.end, next ? widthsAlong(*next).start : widths.end};
      if (Status status = m_outline.addVertex(place(end), across); failed(status)) return status;
    }
    return m_element.isClosed() ? m_outline.close() : Status::Ok;
  }

 private:
  static KyGePoint3d place(const KyGePoint3d& point) { return toDwgPoint(fromSpace<Point>(point)); }

  Status addComponent(const MsV7GrElement& component, const MsWidths& widths) {
    switch (component.getType()) {
      case v7::type::kLine: {
        KyGePoint3d start;
        (void)component.getStartPoint(start);  // every line has one
        return m_outline.addVertex(place(start), widths);
      }
      case v7::type::kArc:
        return m_outline.addArc(static_cast<const MsV7Arc<Point>&>(component).geometry(), widths);
      case v7::type::kLineString: {
        std::vector<KyGePoint3d> points;
        component.appendVertices(points);
        if (!points.empty()) points.pop_back();  // the next component starts there
        return m_outline.addTaperedVertices(points, widths);
      }
      case v7::type::kShape: {
        std::vector<KyGePoint3d> points;
        appendDwgPoints<Point>(static_cast<const MsV7Shape<Point>&>(component).points(), points);
        return m_outline.addVertices(points, widths);
      }
      case v7::type::kCurve:
        return m_outline.addTaperedVertices(static_cast<const MsV7Curve<Point>&>(component).getDwgVertices(), widths);
      default:
        return Status::Ok;
    }
  }

  const MsV7ComplexGraphBase& m_element;
  KyDbPolyline& m_polyline;
  MsOutlineBuilder m_outline;
};

}  // namespace

// In 2D the plane is given. In 3D the vertices of the components decide, within the rounding of
// the element. findV7PlaneOfLines is used only for an open chain without widths whose components
// are all straight and meet; a single width or arc is enough for findV7Plane.
bool MsV7ComplexGraphBase::findPlane(KyGeVector3d& normal) const {
  normal = KyGeVector3d::kUnitZ;
  if (!m_is3D) return true;
  std::vector<KyGePoint3d> points;
  bool hasWidths = false;
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    const MsV7GrElement* component = cast(getChild(i));
    if (!component) continue;
    (void)component->appendVertices(points);  // those without vertices lie where the others do
    hasWidths |= getDwgWidths(*component).has_value();
  }
  std::vector<int> firstVertices;
  const bool areLines = !isClosed() && !hasWidths && !joinStraightComponents(firstVertices).empty();
  return (areLines ? findV7PlaneOfLines : findV7Plane)(points, normal, getRounding());
}

// The lines A-B and B-C give A, B, C with first vertices 0 and 1: the shared point is dropped
// before the next component brings it again. In a shape the last point comes back to the first.
// When the result is empty, firstVertices may still hold entries of the components before the one
// that failed, so callers have to look at the points first.
std::vector<KyGePoint3d> MsV7ComplexGraphBase::joinStraightComponents(std::vector<int>& firstVertices) const {
  std::vector<KyGePoint3d> points;
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    const MsV7GrElement* component = cast(getChild(i));
    const bool isStraight =
        component && (component->getType() == v7::type::kLine || component->getType() == v7::type::kLineString);
    // The gap before the first component counts only in a closed element; in an open chain it is
    // just the distance between the two ends.
    if (!isStraight || ((i > 0 || isClosed()) && getComponentGap(i))) return {};
    if (!points.empty()) points.pop_back();
    firstVertices.push_back(static_cast<int>(points.size()));
    component->appendVertices(points);
  }
  return points;
}

bool MsV7ComplexGraphBase::needsBlock() const {
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    const MsV7GrElement* component = cast(getChild(i));
    // A child that is no graphic element is left to OutlineBuilder, which fails with
    // WrongObjectType.
    if (!component) return false;
    if (!(m_is3D ? fitsPolyline<KyGePoint3d>(*component) : fitsPolyline<KyGePoint2d>(*component))) return true;
  }
  return false;
}

KyGePoint3d MsV7ComplexGraphBase::getFirstPoint() const {
  KyGePoint3d point;
  (void)(m_is3D ? findPoint<KyGePoint3d>(*this, point) : findPoint<KyGePoint2d>(*this, point));
  return point;
}

// Tries the ways in order: one by one if the option asks for it, in space without a plane, else as
// a block or a polyline. An element that doesn't show its outline skips only that last step, since
// its hatches are still to be made.
Status MsV7ComplexGraphBase::appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) {
  if (isEmpty()) return Status::Ok;
  KyGeVector3d normal;
  if (getChainImportOption()) return importComponents(target, ids, Part::OfDrawing);
  if (!findPlane(normal)) return toDwgInSpace(target, ids);
  const Status status = !showsOutline() ? Status::Ok
                        : needsBlock()  ? toDwgBlockReference(target, ids)
                                        : toDwgPolyline(normal, target, ids);
  return failed(status) ? status : createDwgHatches(target, ids, getFirstPoint());
}

// As a line string or shape of so many points, were there one.
Status MsV7ComplexGraphBase::toDwgInSpace(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) {
  std::vector<int> firstVertices;
  const std::vector<KyGePoint3d> points = joinStraightComponents(firstVertices);
  // No points means that a component is not straight or that two don't meet, which one entity of
  // straight segments can't show.
  if (points.empty() || lieOnOneLine(points)) return importComponents(target, ids, Part::OfDrawing);
  if (!isClosed()) return postWhole(createStraightSpline(points), firstVertices, target, ids);
  auto outline = std::make_unique<KyDb3dPolyline>(Polyline3dType::Simple, points, true);
  return postWhole(std::move(outline), firstVertices, target, ids);
}

Status MsV7ComplexGraphBase::toDwgPolyline(const KyGeVector3d& normal, KyDbBlockTableRecord& target,
                                           KyDbObjectIdArray& ids) {
  auto polyline = std::make_unique<KyDbPolyline>();
  if (Status status = polyline->setNormal(normal); failed(status)) return status;
  // The distance of the plane from the origin along its normal: a first point of (3, 4, 7) gives 7
  // with the normal (0, 0, 1) and -7 with (0, 0, -1).
  const double elevation = m_is3D ? normal.dotProduct(convertPointDgn2Dwg(getFirstPoint()).toVector()) : 0.0;
  if (Status status = polyline->setElevation(elevation); failed(status)) return status;
  std::vector<int> firstVertices;
  const Status status = m_is3D ? OutlineBuilder<KyGePoint3d>(*this, *polyline).build(firstVertices)
                               : OutlineBuilder<KyGePoint2d>(*this, *polyline).build(firstVertices);
  // A polyline of fewer than two vertices is dropped without an error, and appendToDwg goes on to
  // the hatches.
  if (failed(status) || polyline->numVerts() < 2) return status;
  polyline->minimizeMemory();
  return postWhole(std::move(polyline), firstVertices, target, ids);
}

Status MsV7ComplexGraphBase::toDwgBlockReference(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) {
  MsV7Database* file = currentV7Database();
  if (!file) return Status::MissingObject;
  auto block = addBlock(file->makeV7Name(L"DGN_COMPLEXSHAPE", MsV7Database::NameSide::Host));
  if (!block) return block.status();

  // The ids of the components stay apart from those of the caller, who gets only the reference.
  KyDbObjectIdArray contents;
  if (Status status = importComponents(*block, contents, Part::OfBlock); failed(status)) return status;
  // The components lie in the block with their drawing coordinates, so the reference stands at the
  // origin. It needs the id of the block, which is taken before the block is closed.
  auto reference = std::make_unique<KyDbBlockReference>(KyGePoint3d(), block->objectId());
  block.close();
  return postWhole(std::move(reference), {}, target, ids);
}

Status MsV7ComplexGraphBase::postWhole(std::unique_ptr<KyDbEntity> entity, const std::vector<int>& firstVertices,
                                       KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) {
  if (Status status = postDwgEntity(std::move(entity), target, ids); failed(status)) return status;
  if (!firstVertices.empty()) recordLostLinks();
  MsV7Database* file = currentV7Database();
  for (std::size_t i = 0; file && i < getChildCount(); ++i) {
    std::uint32_t id;
    if (getChild(i)->getLinkage7D2F(id) == MsV7IdState::None) continue;
    const int vertex = i < firstVertices.size() ? firstVertices[i] : 0;
    // The last id is that of the entity posted above, so this has to come after postDwgEntity.
    // With first vertices 0, 1 and 4 the third component is recorded at vertex 4; without a list,
    // as for a block, each one is recorded at 0.
    file->recordComponentEntity(id, ids[ids.length() - 1], static_cast<std::uint32_t>(vertex));
  }
  return Status::Ok;
}

Status MsV7ComplexGraphBase::importComponents(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids, Part part) {
  MsV7Database* file = currentV7Database();
  const std::size_t count = getChildCount();
  const int before = ids.length();
  // A deque doesn't move the scopes when more are added, as a vector would. They last until the
  // function returns, so the lines in the gaps are made under them as well.
  std::deque<MsV7SymbologyScope> inherited;  // what the whole takes from a reference, its components do too
  for (std::size_t i = 0; i < count; ++i) {
    MsV7GrElement* component = getSymbologyFlags() != 0 ? cast(getChild(i)) : nullptr;
    if (component) inherited.emplace_back(*component, getSymbologyFlags());
    const Status status = v7::importElement(getChild(i), &target, file, ids);
    if (failed(status)) return status;
  }
  if (part == Part::OfDrawing && ids.length() > before) {  // the first one stands for the whole
    // The array may hold ids from before this call: with 5 of them, the first one made here is
    // ids[5].
    const KyDbOpened<KyDbObject> first(ids[before], OpenMode::Write);
    if (Status status = first ? setDwgProperties(*first) : first.status(); failed(status)) return status;
  }
  // Lines where two components do not meet.
  const bool isRing = part == Part::OfBlock && isClosed();
  // Only the block of a closed element gets a line from the last component to the first.
  for (std::size_t i = isRing ? 0 : 1; i < count; ++i) {
    const std::optional<Gap> gap = getComponentGap(i);
    if (!gap) continue;
    auto line = std::make_unique<KyDbLine>(toDwgPoint(gap->start, m_is3D), toDwgPoint(gap->end, m_is3D));
    // In a block the line looks like the component it leads to, else like the whole. The cast
    // gives no null here, because getComponentGap finds gaps only between graphic elements.
    MsV7GrElement& look = part == Part::OfBlock ? *cast(getChild(i)) : *this;
    if (Status status = look.postDwgEntity(std::move(line), target, ids); failed(status)) return status;
  }
  return Status::Ok;
}
