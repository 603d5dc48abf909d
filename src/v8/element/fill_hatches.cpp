// The host hatches that stand for an area fill: one for a colour or a gradient, and one for a pattern.

#include "common/drawing/host_xdata.h"
#include "common/fills/hatch_setup.h"
#include "common/images/masks.h"
#include "core/geometry/geometry.h"
#include "core/values/colors.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/geometry/ge.h"
#include "v8/element/area_fill.h"
#include "v8/element/factories.h"
#include "v8/element/graphic_element.h"
#include "v8/element/xdata.h"
#include "v8/file/database.h"
#include "v8/tables/reg_app.h"

namespace {

// ---- Properties

// The host keeps the origin of a hatch in extended data of its own.
const KyGePoint3d* findKeptOrigin(const MsElement& element, const MsDatabase& file) {
  // Stands in for the application's id when the table of registered applications answers 0 for the
  // name.
  constexpr std::uint64_t kUsualId = 18;
  const std::span<const MsXDataValue> items = element.getXDataItems();
  if (items.empty() || !file.getRegAppHeader()) return nullptr;
  const std::uint64_t named = file.getRegAppHeader()->findElementIdByName(kHostApplication);
  for (const std::span<const MsXDataValue> group : splitXDataGroups(items)) {
    // A group counts when its first value is the id of the host application and a point follows
    // directly. Groups of other applications are passed over, even if they hold points.
    const auto* application = std::get_if<std::uint64_t>(&group.front().value);
    if (application && *application == (named ? named : kUsualId) && group.size() > 1 &&
        group[1].code == xdatacode::kPoint) {
      // Points into the element's own extended data, so it must be used before those items change.
      return std::get_if<KyGePoint3d>(&group[1].value);
    }
  }
  return nullptr;
}

// Takes the origin from the first source there is: the point kept in extended data, then the hatch
// lines, then the base of the place plus the fill's offset. The normal must be set before, because
// the first and the last are projected onto the plane of the hatch.
Status setHatchOrigin(KyDbHatch& hatch, const MsAreaFill& fill, const MsElement& element, const KyGePoint3d& base,
                      const MsDatabase& file) {
  const KyGePoint3d* kept = findKeptOrigin(element, file);
  // Hatch lines say themselves where they run, so any origin draws them alike. With the one that they were made for,
  // a pattern of the host is recognised.
  if (!kept && !fill.hatchLines.empty()) {
    const MsHatchPatternLine& first = fill.hatchLines.front();
    const bool hasOwn = fill.hasPatternFlag(MsAreaFill::kOrigin);
    // These points are in the plane already, so they are converted without the base and without a
    // projection.
    return hatch.setOriginPoint(convertPoint2dDgn2Dwg(hasOwn ? KyGePoint2d(fill.origin.x, fill.origin.y)
                                                             : KyGePoint2d(first.baseX, first.baseY)));
  }
  KyGePoint2d origin;
  // The fill's origin is an offset: the global origin is in the base already.
  const KyGePoint3d inSpace = kept ? *kept : base + fill.origin.toVector() * convertLengthDgn2Dwg(1.0);
  // With a base of (10, 10, 0), an offset of (2, 4, 0) and 0.5 drawing units to a resolution unit,
  // the point projected here is (11, 12, 0).
  if (Status status = wcsToEcsPoint2d(inSpace, origin, hatch.normal()); failed(status)) return status;
  return hatch.setOriginPoint(origin);
}

// The fill colour serves a plain solid fill alone. A gradient also runs in the solid pass but
// falls through to the pattern colour, if the flag says there is one, then to the element's
// colour, and for an element that is not graphic to the level's.
std::uint32_t colorOfHatch(const MsAreaFill& fill, const MsGrElement* graphic, MsFillPass pass) {
  if (pass == MsFillPass::Solid && fill.isSolid) return fill.fillColor;
  if (fill.hasPatternFlag(MsAreaFill::kColor)) return fill.color;
  return graphic ? graphic->getColor() : kDgnByLevel;
}

// A cell has no level of its own.
Status setHatchLayer(KyDbHatch& hatch, const MsElement& element) {
  // Goes down through first children until it meets something that is not a cell. A cell without
  // children ends the walk, and its own level id is used.
  const MsElement* first = &element;
  while (first->getType() == dgntype::kCell && first->getChild(0)) first = first->getChild(0);
  const MsGrElement* graphic = MsGrElement::cast(&element);
  // The class is that of the element itself, not of the component that lent its level.
  return setEntityLayerForLevel(hatch, first->getLevelId(),
                                graphic && graphic->getElementClass() == v8::kConstructionClass);
}

Status setGradientColors(KyDbHatch& hatch, const MsGradient& gradient) {
  if (gradient.keys.empty()) return Status::Ok;
  std::vector<KyCmColor> colors;
  // Two colours are passed on, the first key and the last; keys between them are dropped. With a
  // single key both are the same colour, and the one-colour mode below takes the variation from
  // the tint instead.
  for (const MsGradientKey& key : {gradient.keys.front(), gradient.keys.back()}) {
    setDwgTrueColor(key.red, key.green, key.blue, colors.emplace_back());
  }
  if (gradient.keys.size() == 1) {
    hatch.setGradientOneColorMode(true);
    hatch.setShadeTintValue(static_cast<float>(gradient.tint));
  }
  return hatch.setGradientColors(colors, {0.0f, 1.0f});
}

// ---- Loops

bool isHole(const MsElement& element) {
  const MsGrElement* graphic = MsGrElement::cast(&element);
  return graphic && graphic->isHole();
}

// A pattern passes over the holes of a plain cell, but for one that follows its first component.
bool boundsPattern(const MsElement& element, std::size_t index) {
  const MsElement& component = *element.getChild(index);
  // In a plain cell with a solid and two holes, components 0 and 1 bound the pattern and component
  // 2 is skipped. If the holes come first, as in hole, hole, solid, only component 2 does. Nested
  // cells count whatever they are, and in a cell that is itself a hole everything counts.
  return isHole(element) || !isHole(component) || component.getType() == dgntype::kCell ||
         (index == 1 && !isHole(*element.getChild(0)));
}

// Looks into nested cells, so one closed curve at any depth is enough for appendOutline to fill
// the cell with a colour.
bool holdsClosedCurve(const MsElement& element) {
  for (std::size_t i = 0; i < element.getChildCount(); ++i) {
    const MsElement& component = *element.getChild(i);
    if (isClosedCurve(component) || (component.getType() == dgntype::kCell && holdsClosedCurve(component))) return true;
  }
  return false;
}

Status appendClosedCurves(KyDbHatch& hatch, const MsElement& component, MsHatchLoop& loop) {
  // An open curve would add edges that enclose nothing, so a colour leaves it out. Cells are
  // opened up at every depth, and the first failure ends the walk.
  if (isOpenCurve(component)) return Status::Ok;
  if (component.getType() != dgntype::kCell) return component.getHatchLoopCurves(hatch, loop);
  for (std::size_t i = 0; i < component.getChildCount(); ++i) {
    if (Status status = appendClosedCurves(hatch, *component.getChild(i), loop); failed(status)) return status;
  }
  return Status::Ok;
}

// There are three ways to an outline. An element that is one gives its own curves, a coloured cell
// gives what is closed within it, and everything else gives the curves of its direct children,
// gathered in one loop.
Status appendOutline(KyDbHatch& hatch, const MsElement& element, MsFillPass pass) {
  // Splines bound a fill themselves, open ones too.
  const bool isOutline = isClosedCurve(element) || element.getType() == dgntype::kBSplineCurve;
  // A colour fills what is closed, whatever curves lie beside it or in cells within.
  const bool isColored = pass == MsFillPass::Solid && element.getType() == dgntype::kCell && holdsClosedCurve(element);
  MsHatchLoop loop;
  int loopType = isHole(element) ? hatchloop::kDefault : hatchloop::kExternal;
  if (isOutline || isColored) {
    const Status status =
        isOutline ? element.getHatchLoopCurves(hatch, loop) : appendClosedCurves(hatch, element, loop);
    if (failed(status)) return status;
  }
  for (std::size_t i = 0; !isOutline && !isColored && i < element.getChildCount(); ++i) {
    const MsElement* component = element.getChild(i);
    if (!component) return Status::MissingObject;
    // One open component marks the whole loop as not closed, and replaces the type chosen for a
    // hole. This comes before the pattern test below, so a component that is then skipped would
    // mark it too. In the solid pass setUpHatch drops a hatch with such a loop.
    if (isOpenCurve(*component)) loopType = hatchloop::kExternal | hatchloop::kNotClosed;
    if (pass == MsFillPass::Pattern && !boundsPattern(element, i)) continue;
    if (Status status = component->getHatchLoopCurves(hatch, loop); failed(status)) return status;
  }
  // An empty loop is no failure, since closed components append loops of their own to the hatch.
  // Whether there are any at all is checked in appendLoops.
  return loop.isEmpty() ? Status::Ok : hatch.appendLoop(loopType, loop.curves(), loop.edgeTypes());
}

// InvalidInput, and no loops: one of them has no outline.
Status appendBoundaryObjects(KyDbHatch& hatch, const KyDbObjectIdArray& boundary) {
  hatch.setAssociative(true);
  for (KyDbObjectId id : boundary) {
    KyDbObjectIdArray one;
    one.append(id);
    // Each boundary object becomes a loop by itself. If one fails, those before it are removed
    // again, so that appendOutline starts from a hatch without loops.
    const Status status = hatch.appendLoop(hatchloop::kExternal, one);
    if (succeeded(status)) continue;
    while (hatch.numLoops() > 0 && succeeded(hatch.removeLoopAt(0))) continue;
    return status;
  }
  return Status::Ok;
}

Status appendLoops(KyDbHatch& hatch, const MsElement& element, const KyDbObjectIdArray& boundary, MsFillPass pass) {
  // An empty boundary is treated like one that cannot be used: the loops then come from the
  // element's own curves, and the hatch follows no objects. A failure of another kind is returned
  // without that second attempt.
  Status status = boundary.isEmpty() ? Status::InvalidInput : appendBoundaryObjects(hatch, boundary);
  if (status == Status::InvalidInput) {
    hatch.setAssociative(false);
    status = appendOutline(hatch, element, pass);
  }
  if (failed(status)) return status;
  return hatch.numLoops() > 0 ? evaluateHatch(hatch) : Status::NothingMade;
}

Status setSeedPoints(KyDbHatch& hatch, const MsAreaFill& fill) {
  if (fill.seedPoints.empty()) return Status::Ok;
  std::vector<KyGePoint3d> inSpace;
  // Seeds are in file units. They go to host space first and then into the plane of the hatch,
  // which needs its normal by now.
  for (const KyGePoint3d& seed : fill.seedPoints) inSpace.push_back(convertPointDgn2Dwg(seed));
  std::vector<KyGePoint2d> inPlane;
  if (Status status = wcsToEcsPoints2d(inSpace, inPlane, hatch.normal()); failed(status)) return status;
  return kydbSetHatchSeedPoints(&hatch, inPlane);
}

// NothingMade: the hatch would show nothing.
Status setUpHatch(KyDbHatch& hatch, const MsAreaFill& fill, const MsElement& element, const MsFillPlace& place,
                  MsFillPass pass) {
  const bool isSolid = pass == MsFillPass::Solid;
  if (Status status = setHatchLayer(hatch, element); failed(status)) return status;
  // Comes before the loops and seed points, since it sets the normal and elevation of the plane in
  // which they are expressed.
  if (Status status = setHatchProperties(hatch, fill, element, place, pass); failed(status)) return status;
  const Status filled = isSolid ? setHatchSolidOrGradient(hatch, fill) : setHatchPattern(hatch, fill);
  if (failed(filled)) return filled;
  if (Status status = appendLoops(hatch, element, place.boundary, pass); failed(status)) return status;
  if (Status status = setSeedPoints(hatch, fill); failed(status)) return status;
  // A colour cannot fill an open loop. A pattern hatch is kept with an open loop, and is dropped
  // when it is not solid, has no pattern definitions and all its loops are closed.
  const bool showsNothing =
      isSolid ? hasOpenLoop(hatch) : !hatch.isSolidFill() && hatch.numPatternDefinitions() == 0 && !hasOpenLoop(hatch);
  if (showsNothing) return Status::NothingMade;
  // Left to the end, so that boundary objects are not tied to a hatch that the caller erases.
  if (hatch.associative()) followBoundaryObjects(hatch);
  return Status::Ok;
}

}  // namespace

bool isOpenCurve(const MsElement& element) {
  if (element.getType() != dgntype::kBSplineCurve) return v8::is(element.getType(), MsElementTrait::OpenCurve);
  const MsGrElement* spline = MsGrElement::cast(&element);
  KyGePoint3d start, end;
  // A spline is open when its ends lie more than kTiny apart. One that cannot tell its ends counts
  // as not open, and therefore as closed in isClosedCurve.
  return spline && spline->getStartPoint(start) && spline->getEndPoint(end) && start.distanceTo(end) > kTiny;
}

// For a spline this is the exact opposite of isOpenCurve. For other types both can be false, as
// for a cell or a text.
bool isClosedCurve(const MsElement& element) {
  if (element.getType() == dgntype::kBSplineCurve) return !isOpenCurve(element);
  return v8::is(element.getType(), MsElementTrait::ClosedCurve);
}

Status setHatchProperties(KyDbHatch& hatch, const MsAreaFill& fill, const MsElement& element, const MsFillPlace& place,
                          MsFillPass pass) {
  MsDatabase* file = currentV8Database();
  if (!file) return Status::MissingObject;
  // A place without a direction means the XY plane; a vector of zero length could not serve as a
  // normal.
  if (Status status = hatch.setNormal(place.normal.isZeroLength() ? KyGeVector3d::kUnitZ : place.normal);
      failed(status)) {
    return status;
  }
  if (Status status = hatch.setElevation(place.elevation); failed(status)) return status;
  const MsGrElement* graphic = MsGrElement::cast(&element);
  hatch.setVisibility(graphic && graphic->isInvisible() ? Visibility::Invisible : Visibility::Visible);

  KyCmColor color;
  if (Status status = convertColorDgn2Dwg(colorOfHatch(fill, graphic, pass), color); failed(status)) return status;
  if (Status status = hatch.setColor(color); failed(status)) return status;
  KyDbObjectId linetype;
  if (!file->findDwgLinetypeForLineStyle(static_cast<std::uint32_t>(fill.style), linetype)) {
    linetype = file->getContinuousLinetypeId();
  }
  // The solid pass ends here, with or without a failure. Line weight and origin concern the lines
  // of a pattern.
  if (Status status = hatch.setLinetype(linetype); failed(status) || pass == MsFillPass::Solid) return status;
  const auto weight = static_cast<std::int16_t>(convertLineWeightDgn2Dwg(fill.weight));
  if (Status status = hatch.setLineWeight(weight); failed(status)) return status;
  return setHatchOrigin(hatch, fill, element, place.origin, *file);
}

// A fill with neither part leaves the hatch as it is and still succeeds. If both are set, the
// solid colour wins and the gradient is ignored.
Status setHatchSolidOrGradient(KyDbHatch& hatch, const MsAreaFill& fill) {
  if (fill.isSolid) return setSolidPattern(hatch);
  if (!fill.hasGradient) return Status::Ok;
  const MsGradient& gradient = fill.gradient;
  // The inverted flag of a linear gradient becomes half a turn, so an angle of pi/2 is written as
  // 3 pi/2. In other modes the flag has no effect on the angle.
  const bool isTurnedRound = gradient.mode == MsGradient::kLinear && gradient.flags & MsGradient::kInverted;
  hatch.setIsGradient(true);
  hatch.setGradientAngle(gradient.angle + (isTurnedRound ? kPi : 0.0));
  if (Status status = setGradientColors(hatch, gradient); failed(status)) return status;
  hatch.setGradientShift(static_cast<float>(gradient.shift));
  const wchar_t* name = gradient.hostName();
  return name ? hatch.setGradientName(name) : Status::Ok;
}

// A failed evaluation is tried once more. Incomplete and too dense results pass as success,
// because setUpHatch would otherwise fail and the caller erase the hatch.
Status evaluateHatch(KyDbHatch& hatch) {
  Status status = hatch.evaluateHatch();
  if (failed(status)) status = hatch.evaluateHatch();
  return status == Status::Incomplete || status == kHatchTooDense ? Status::Ok : status;
}

Status MsElement::createFillHatches(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids, const MsAreaFill& fill,
                                    const MsFillPlace& place) const {
  MsDatabase* file = currentV8Database();
  if (!file) return Status::MissingObject;
  const bool isHatch = m_type == dgntype::kCell;  // of an export; earlier ones had black in that colour
  // A fill with a colour and a pattern gives two hatches, the colour's id before the pattern's. A
  // pass for which the fill has nothing creates no entity.
  for (const MsFillPass pass : {MsFillPass::Solid, MsFillPass::Pattern}) {
    if (pass == MsFillPass::Solid ? !fill.isSolid && !fill.hasGradient : !fill.hasPattern) continue;
    const bool isMask = pass == MsFillPass::Solid && fill.isMask() && !isHatch;
    MsFillPlace own = place;
    // Without boundary objects the loops come from the element's outline, and the hatch that the
    // mask replaces is not associative.
    if (isMask) own.boundary = {};
    KyDbOpened<KyDbHatch> hatch = appendCountedEntityWithId(&target, std::make_unique<KyDbHatch>());
    if (!hatch) return hatch.status();
    if (Status status = setUpHatch(*hatch, fill, *this, own, pass); failed(status)) {
      (void)hatch->erase();  // half of one would only be in the way
      // A hatch that would show nothing is no error: it is erased, and the other pass still has
      // its turn. A real failure ends the whole conversion of the fill.
      if (status == Status::NothingMade) continue;
      return status;
    }
    KyDbObjectId id = hatch->objectId();
    // The id is listed only after this step, so a hatch whose replacement failed is not among the
    // results.
    if (Status status = isMask ? replaceByMask(*hatch, target, id) : Status::Ok; failed(status)) return status;
    ids.append(id);
    file->setDwgIdForElement(m_elementId, id);
    if (!isHatch) continue;
    if (Status status = applyXDataOrWait(*hatch); failed(status)) return status;  // a filled cell has no outline for it
  }
  return Status::Ok;
}

// Splits the list in two and keeps the order within each part: line, hatch, text, mask becomes
// hatch, mask, line, text.
bool MsElement::putHatchesFirst(KyDbObjectIdArray& ids) {
  KyDbObjectIdArray hatches, others;
  for (KyDbObjectId id : ids) {
    KyDbOpened<KyDbObject> object(id, OpenMode::Read);
    // The list is replaced at the very end, so an object that cannot be opened leaves it as it
    // was.
    if (!object) return false;
    const bool isFill = object->isA() == KyDbHatch::desc() || KyDbWipeout::cast(object.get());
    (isFill ? hatches : others).append(id);
  }
  if (others.isEmpty()) return false;
  hatches.append(others);
  ids = std::move(hatches);
  return true;
}

Status MsGrElement::postFillHatches(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids,
                                    const MsFillPlace& place) const {
  const MsAreaFill* fill = getAreaFill();
  if (!fill) return Status::Ok;
  if (Status status = createFillHatches(target, ids, *fill, place); failed(status)) return status;
  // The fill's ids were appended behind those already in the list, so they are moved to the front
  // to lie below the outline. The answer can be ignored, because false means that the order is
  // unchanged.
  if (fill->goesBelowOutline()) putHatchesFirst(ids);
  return Status::Ok;
}
