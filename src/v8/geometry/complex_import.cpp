// Complex chains and shapes on their way into a drawing: as one polyline, as a block, or one by one.
#include <algorithm>

#include "common/curves/lines.h"
#include "common/curves/outlines.h"
#include "common/drawing/symbol_tables.h"
#include "core/geometry/geometry.h"
#include "core/session/posting.h"
#include "platform/host/database/db_database.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_polyline.h"
#include "v8/file/database.h"
#include "v8/geometry/complex_element.h"
#include "v8/translate/dispatch.h"

// A 2D element lies in the plane Z = 0 without a look at its points. In 3D the points must tell
// the plane, and an empty result sends the caller to converting the components one by one.
std::optional<MsComplexElement::Plane> MsComplexElement::findPlane() const {
  Plane plane;
  std::vector<KyGePoint3d> points;
  if (!is3d()) return plane;
  if (!collectComponentPoints(*this, points) || points.empty()) return std::nullopt;
  if (!computePointsPlane(points, plane.normal)) {
    constexpr double kOffPlane = 1e-6;
    // Points on one line fit many planes, so a normal is chosen for them here. Points that lie in
    // no plane get one too, which is why they are checked against it below.
    plane.normal = normalOfLine(points);
    const auto isHeld = [&](const KyGePoint3d& point) {
      return std::abs(plane.normal.dotProduct(point - points[0])) <= kOffPlane;
    };
    // Each point must lie within kOffPlane of the plane through the first one. A straight run
    // without widths is turned down even if it passes.
    if (!hasWidths() || !std::ranges::all_of(points, isHeld)) return std::nullopt;
  }
  // The distance of the plane from the origin along its normal: for a normal of (0, 0, 1) and a
  // first point of (2, 3, 5) it is 5.
  plane.elevation = plane.normal.dotProduct(points[0].toVector());
  return plane;
}

bool MsComplexElement::hasWidths() const {
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    // A child that is no path element gives null here and counts as having no widths.
    const MsPathElement* component = cast(getChild(i));
    if (component && component->getComponentWidths(isClosed()).isVisible()) return true;
  }
  return false;
}

// One component is enough to rule out a single polyline. In an open chain an invisible component
// or a closed shape does so too, while a complex shape lets both pass.
bool MsComplexElement::needsBlock() const {
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    const MsPathElement* component = cast(getChild(i));
    if (!component || !component->fitsPolyline()) return true;
    if (!isClosed() && (component->isInvisible() || component->getType() == dgntype::kShape)) return true;
  }
  return false;
}

// Adds the vertices of the component and then, where needed, the one at its end. Both steps use
// the same widths, so the piece up to the end vertex keeps those of its component.
Status MsComplexElement::appendComponent(std::size_t index, MsOutlineBuilder& outline) const {
  const MsPathElement* component = cast(getChild(index));
  if (!component) return Status::WrongObjectType;
  const MsWidths widths = component->getComponentWidths(isClosed());
  const Status status = component->appendPolylineVertices(outline, widths);
  return failed(status) ? status : addGapVertex(index, widths, outline);
}

// On the end of a component, unless the next one starts there.
Status MsComplexElement::addGapVertex(std::size_t index, MsWidths widths, MsOutlineBuilder& outline) const {
  // Not null here: appendComponent has already turned away a child that is no path element.
  const MsPathElement* component = cast(getChild(index));
  // Wraps round, so the last of three components (index 2) has component 0 as its next. For an
  // open chain that only marks the end, as the test below shows.
  const std::size_t next = (index + 1) % getChildCount();
  KyGePoint3d point;
  if (next == 0 && !isClosed()) {
    if (component->getType() == dgntype::kCurve) return Status::Ok;  // its own vertices reach its end
    // Nothing follows the last vertex of an open chain, so it takes the width with which the line
    // string ends.
    if (component->getType() == dgntype::kLineString) widths.start = widths.end;
  } else if (const MsGrElement* following = MsGrElement::cast(getChild(next))) {
    // The next component will put its own first vertex on this point, and another here would
    // double it. If it can't tell where it starts, the end vertex is added after all.
    if (following->getStartPoint(point) && !getComponentGap(*this, next)) return Status::Ok;
  }
  // A component without an end point adds nothing, and that is no failure.
  return component->getEndPoint(point) ? outline.addVertex(toDwg(point), widths) : Status::Ok;
}

// Sets the polyline only when it is complete. Ok with a null polyline means that fewer than two
// vertices came together, so callers must test both.
Status MsComplexElement::buildPolylineEntity(const Plane& plane, std::unique_ptr<KyDbPolyline>& polyline) {
  auto made = std::make_unique<KyDbPolyline>();
  if (Status status = made->setNormal(plane.normal); failed(status)) return status;
  if (Status status = made->setElevation(plane.elevation); failed(status)) return status;
  if (const std::optional<double> thickness = getDwgThickness()) {
    made->setThickness(upwardThickness(*thickness, plane.normal));
  }
  MsOutlineBuilder outline(*made);
  m_firstVertices.clear();
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    // Taken before the component adds its vertices: if the first one leaves 4 behind, the entries
    // are 0 and 4. recordComponents uses them up later.
    m_firstVertices.push_back(static_cast<std::uint32_t>(made->numVerts()));
    if (Status status = appendComponent(i, outline); failed(status)) return status;
  }
  // Closing waits until all components are in, because it concerns the first and the last vertex
  // together.
  if (Status status = isClosed() ? outline.close() : Status::Ok; failed(status) || made->numVerts() < 2) return status;
  made->minimizeMemory();
  polyline = std::move(made);
  return Status::Ok;
}

Status MsComplexElement::createComplexBlock(const wchar_t* baseName, KyDbObjectId& block) {
  MsDatabase* file = currentV8Database();
  if (!file) return Status::MissingObject;
  const auto added = addBlock(file->legalizeBlockName(baseName, NameSide::Host));
  if (!added) return added.status();

  // Set before the block is filled, so the id is of use to a caller only if the whole call
  // succeeds.
  block = added->objectId();
  KyDbObjectIdArray contents;
  if (Status status = convertComponents(*added, contents); failed(status)) return status;
  return closeGaps(*added);
}

// With lines that look like the component behind them.
Status MsComplexElement::closeGaps(KyDbBlockTableRecord& block) {
  // The gap at index 0 runs from the last component to the first. Only a closed shape has to
  // bridge it, so a chain starts at 1.
  for (std::size_t i = isClosed() ? 0 : 1; i < getChildCount(); ++i) {
    const std::optional<MsComponentGap> gap = getComponentGap(*this, i);
    if (!gap) continue;
    MsGrElement& look = *MsGrElement::cast(getChild(i));
    auto line = std::make_unique<KyDbLine>(toDwg(gap->start), toDwg(gap->end));
    if (Status status = look.applySymbology(*line); failed(status)) return status;
    KyDbOpened<KyDbLine> added = appendCountedEntityWithId(&block, std::move(line));
    // The qualified call goes past any override in the component's class, so the line gets only
    // the common finish of a graphic element.
    if (Status status = added ? look.MsGrElement::finishDwgObject(*added) : added.status(); failed(status))
      return status;
  }
  return Status::Ok;
}

// Stops at the first failure. What was converted until then stays in the target and in ids.
Status MsComplexElement::convertComponents(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) {
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    const Status status = convertElementDgn2Dwg(getChild(i), &target, currentV8Database(), ids);
    if (failed(status)) return status;
  }
  return Status::Ok;
}

Status MsComplexElement::convertSeparately(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) {
  const int before = ids.length();
  // ids may already hold entities of other elements: with 4 in it before, the first one made here
  // is ids[4]. If none was added, there is nothing to finish.
  if (Status status = convertComponents(target, ids); failed(status) || ids.length() == before) return status;
  const KyDbOpened<KyDbObject> first(ids[before], OpenMode::Write);
  // Calls the base version on purpose: the override of a complex shape would record this one
  // entity for all components, though each was converted by itself.
  return first ? MsElement::finishDwgObject(*first) : first.status();
}

void MsComplexElement::recordComponents(const KyDbObject& object) {
  // Emptied as it is read, so the vertex numbers of one polyline can't be used for a later object.
  // Components without an entry are recorded with vertex 0.
  const PooledVector<std::uint32_t> firstVertices = std::exchange(m_firstVertices, {});
  MsDatabase* file = currentV8Database();
  for (std::size_t i = 0; file && i < getChildCount(); ++i) {
    const MsElement& component = *getChild(i);
    // A skipped child still counts in i, which keeps the index in step with m_firstVertices.
    if (!component.isGraphic()) continue;
    file->setChainComponent(component.getElementId(), object.objectId(),
                            i < firstVertices.size() ? firstVertices[i] : 0);
  }
}
