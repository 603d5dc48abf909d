/*
 * Turns the primitives that an entity draws into new entities held in memory. The geometry builds
 * one or more entities for a primitive and passes them through add, which gives them the traits in
 * force at that moment and appends them to the captured list; only nested drawables go round it.
 * Traits therefore have to be seeded before the entity draws, while changes during drawing affect
 * what follows. Every primitive returns false whether or not it captured something, so the result
 * says nothing about success. Taking the entities empties the list but keeps the text styles,
 * which are stored by entity address.
 */
#include "common/drawing/graphics_capture.h"

#include "common/drawing/symbol_tables.h"
#include "core/geometry/geometry.h"
#include "core/session/posting.h"
#include "core/session/trans_context.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/annotation/text_frame.h"
#include "platform/host/database/db_database.h"
#include "platform/host/entities/db_polyline.h"
#include "platform/host/geometry/ge.h"

namespace {

struct CircleThroughPoints {
  KyGePoint3d center;
  KyGeVector3d normal;  // the points run round it counter-clockwise
};

// Solves for the centre relative to a. With a = (0,0,0), b = (2,0,0) and c = (0,2,0), n is
// (0,0,4), the cross product below gives (32,32,0), and dividing by 2 * 16 leaves the centre
// (1,1,0). Points on one line, or two equal ones, make n zero and have no circle.
std::optional<CircleThroughPoints> circleThrough(const KyGePoint3d& a, const KyGePoint3d& b, const KyGePoint3d& c) {
  const KyGeVector3d u = b - a;
  const KyGeVector3d v = c - a;
  const KyGeVector3d n = u.crossProduct(v);
  if (n.isZeroLength()) return std::nullopt;
  const double uu = u.dotProduct(u);
  const double vv = v.dotProduct(v);
  const KyGeVector3d toCenter = (v * uu - u * vv).crossProduct(n) / (2.0 * n.dotProduct(n));
  return CircleThroughPoints{a + toCenter, n.normal()};
}

}  // namespace

// Colour indexes from 257 up select the true colour, lower ones are set as an index.
void MsGiSubEntityTraits::applyTo(KyDbEntity& entity) const {
  // What the entity refuses stays as a new entity has it.
  if (m_colorIndex >= kUseTrueColor) {
    KyCmColor color;
    color.setPacked(m_trueColor.packed());
    entity.setColor(color);
  } else {
    (void)entity.setColorIndex(m_colorIndex);
  }
  (void)entity.setLinetype(m_linetype);
  (void)entity.setLineWeight(m_lineWeight);
  // Zero is the initial value of the trait and means that no scale was given, so the entity keeps
  // its own.
  if (m_linetypeScale > 0.0) (void)entity.setLinetypeScale(m_linetypeScale);
  (void)entity.setLayer(m_layer);
}

MsGiWorldGeometry::~MsGiWorldGeometry() = default;

// The reference stays good while the list grows, since the vector moves only the pointers and not
// the entities.
KyDbEntity& MsGiWorldGeometry::add(std::unique_ptr<KyDbEntity> entity) {
  m_traits.applyTo(*entity);
  return *m_captured.emplace_back(std::move(entity));
}

bool MsGiWorldGeometry::circle3Points(const KyGePoint3d& a, const KyGePoint3d& b, const KyGePoint3d& c) {
  if (const auto found = circleThrough(a, b, c)) circle(found->center, found->center.distanceTo(a), found->normal);
  return false;
}

bool MsGiWorldGeometry::circle(const KyGePoint3d& center, double radius, const KyGeVector3d& normal) {
  add(std::make_unique<KyDbCircle>(center, normal, radius));
  return false;
}

bool MsGiWorldGeometry::arc3Points(const KyGePoint3d& start, const KyGePoint3d& middle, const KyGePoint3d& end,
                                   GiArcType type) {
  const auto found = circleThrough(start, middle, end);
  if (!found) return false;
  const auto& [center, normal] = *found;
  // circleThrough picks the normal about which start, middle and end run counter-clockwise, so the
  // angles go in as start, then end, even if the caller saw the arc run clockwise.
  add(std::make_unique<KyDbArc>(center, normal, center.distanceTo(start), angleInPlane(start - center, normal),
                                angleInPlane(end - center, normal)));
  if (type == GiArcType::Sector) {
    add(std::make_unique<KyDbLine>(center, start));
    add(std::make_unique<KyDbLine>(center, end));
  } else if (type == GiArcType::Chord) {
    add(std::make_unique<KyDbLine>(start, end));
  }
  return false;
}

bool MsGiWorldGeometry::arc(const KyGePoint3d& center, double radius, const KyGeVector3d& normal,
                            const KyGeVector3d& startVector, double sweep, GiArcType type) {
  // A full turn has no three points that tell it.
  if (std::abs(sweep) >= kTwoPi - 1e-9) return circle(center, radius, normal);
  // Only the direction of startVector counts; its length is replaced by the radius.
  const KyGeVector3d toStart = startVector.normal() * radius;
  auto pointAt = [&](double angle) { return center + KyGeVector3d(toStart).rotateBy(angle, normal); };
  // The middle point decides which way round the arc goes. With radius 1, normal Z, a start along
  // X and a sweep of a quarter turn, the points lie at 0, 45 and 90 degrees. A negative sweep
  // yields the opposite normal, and a sweep of zero gives three equal points and so no arc.
  return arc3Points(center + toStart, pointAt(sweep / 2), pointAt(sweep), type);
}

// Two points become a plain line, more an open outline; a null pointer or fewer than two points
// draw nothing.
bool MsGiWorldGeometry::polyline(int count, const KyGePoint3d* points) {
  if (!points || count < 2) return false;
  if (count == 2) {
    add(std::make_unique<KyDbLine>(points[0], points[1]));
  } else {
    addOutline({points, points + count}, false);
  }
  return false;
}

bool MsGiWorldGeometry::polygon(int count, const KyGePoint3d* points) {
  if (points && count > 2) addOutline({points, points + count}, true);
  return false;
}

// In one plane, else in space.
void MsGiWorldGeometry::addOutline(const std::vector<KyGePoint3d>& corners, bool isClosed) {
  KyGeVector3d normal;
  if (!computePointsPlane(corners, normal)) {
    add(std::make_unique<KyDb3dPolyline>(Polyline3dType::Simple, corners, false));
    return;
  }
  // The elevation below is a dot product with the normal and is a true distance only if that has
  // unit length.
  normal.normalize();
  auto outline = std::make_unique<KyDbPolyline>(static_cast<int>(corners.size()));
  outline->setNormal(normal);
  // Signed distance of the plane from the origin: for corners at Z = 5 it is 5 with the normal
  // (0,0,1) and -5 with (0,0,-1).
  outline->setElevation(corners.front().toVector().dotProduct(normal));
  outline->setClosed(isClosed);
  for (const KyGePoint3d& corner : corners) {
    KyGePoint2d inPlane;
    // One corner that cannot be converted drops the whole outline, as it is added only after the
    // loop.
    if (failed(wcsToEcsPoint2d(corner, inPlane, normal))) return;
    (void)outline->addVertexAt(outline->numVerts(), inPlane);
  }
  add(std::move(outline));
}

bool MsGiWorldGeometry::styledText(const KyGePoint3d& position, const KyGeVector3d& normal,
                                   const KyGeVector3d& direction, const KyString& text, int length, bool,
                                   const KyGiTextStyle& style) {
  const KyString shown = length > 0 ? text.left(static_cast<std::size_t>(length)) : text;
  plainText(position, normal, direction, style.textSize(), 0.0, 0.0, shown);
  // plainText has just appended the text, so it is the last captured entity. An empty string adds
  // nothing, and back() would then be another entity or none at all.
  if (!shown.isEmpty()) m_textStyles.emplace(m_captured.back().get(), style);
  return false;
}

bool MsGiWorldGeometry::plainText(const KyGePoint3d& position, const KyGeVector3d& normal,
                                  const KyGeVector3d& direction, double height, double, double oblique,
                                  const KyString& text) {
  if (text.isEmpty()) return false;
  // The text gets a null style id; a style it was drawn with is found through
  // getCapturedTextStyle.
  auto line = std::make_unique<KyDbText>(position, text, KyDbObjectId(), height, angleInPlane(direction, normal));
  line->setNormal(normal);
  (void)line->setOblique(oblique);  // an angle that texts cannot have leaves them upright
  add(std::move(line));
  return false;
}

namespace {

// KyDbXline and KyDbRay are set up by the same calls, so one template serves both.
template <class T>
std::unique_ptr<T> unboundedLine(const KyGePoint3d& a, const KyGePoint3d& b) {
  auto line = std::make_unique<T>();
  line->setBasePoint(a);
  (void)line->setUnitDir(b - a);  // two equal points leave the direction of a new line
  return line;
}

}  // namespace

bool MsGiWorldGeometry::constructionLine(const KyGePoint3d& a, const KyGePoint3d& b) {
  add(unboundedLine<KyDbXline>(a, b));
  return false;
}

bool MsGiWorldGeometry::ray(const KyGePoint3d& a, const KyGePoint3d& b) {
  add(unboundedLine<KyDbRay>(a, b));
  return false;
}

// Rebuilt vertex by vertex, so that the copy gets the current traits from add and not those of the
// given polyline.
bool MsGiWorldGeometry::lightPolyline(const KyDbPolyline& polyline) {
  auto copy = std::make_unique<KyDbPolyline>(polyline.numVerts());
  copy->setNormal(polyline.normal());
  copy->setElevation(polyline.elevation());
  copy->setClosed(polyline.isClosed());
  for (int i = 0; i < polyline.numVerts(); ++i) {
    KyGePoint2d point;
    double bulge = 0.0, startWidth = -1.0, endWidth = -1.0;
    // A vertex without a readable point ends the copy; the vertices before it are still captured.
    if (failed(polyline.getPointAt(i, point))) break;
    (void)polyline.getBulgeAt(i, bulge);
    (void)polyline.getWidthsAt(i, startWidth, endWidth);
    (void)copy->addVertexAt(i, point, bulge, startWidth, endWidth);
  }
  add(std::move(copy));
  return false;
}

// Copies an entity as it is, with its own properties and without the current traits. Drawables
// that are no entities, or cannot be cloned, are passed over.
bool MsGiWorldGeometry::nested(const KyGiDrawable& drawable) {
  const KyDbEntity* entity = KyDbEntity::cast(&drawable);
  std::unique_ptr<KyDbObject> copy = entity && entity->isCloneable() ? entity->copy() : nullptr;
  if (copy) m_captured.push_back(takeAs<KyDbEntity>(std::move(copy)));
  return false;
}

bool MsGiWorldGeometry::line(const KyGePoint3d* twoPoints) { return polyline(2, twoPoints); }

bool MsGiWorldGeometry::points(int count, const KyGePoint3d* points, const KyGeVector3d*, const std::int64_t*) {
  // A point becomes a line of zero length, with both ends on it.
  for (int i = 0; points && i < count; ++i) add(std::make_unique<KyDbLine>(points[i], points[i]));
  return false;
}

KyDbDatabase* MsGiContext::database() const { return currentDwgDatabase(); }

void MsGiWorldDraw::seedTraitsFromEntity(const KyDbEntity* entity) {
  if (!entity) return;
  m_traits.setLayer(entity->layer());
  m_traits.setColorIndex(entity->colorIndex());
  m_traits.setLinetype(entity->linetype());
  m_traits.setLineWeight(entity->lineWeight());
  m_traits.setLinetypeScale(entity->linetypeScale());
}

// Moving the pointers leaves the entities at their addresses, so the keys of m_textStyles still
// match them afterwards.
MsCapturedEntities MsGiWorldDraw::takeCapturedEntities() { return std::exchange(m_geometry.m_captured, {}); }

const KyGiTextStyle* MsGiWorldDraw::getCapturedTextStyle(const KyDbEntity& text) const {
  const auto found = m_geometry.m_textStyles.find(&text);
  return found == m_geometry.m_textStyles.end() ? nullptr : &found->second;
}

std::uint32_t MsGiWorldDraw::isolineCount() const {
  const KyDbDatabase* drawing = currentDwgDatabase();
  return drawing ? static_cast<std::uint32_t>(drawing->isolines()) : 0;
}
