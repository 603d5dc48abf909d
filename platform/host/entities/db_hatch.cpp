/*
 * Keeps boundary loops as plane coordinates and fills them with pattern lines computed on request.
 * setPattern stores the lines as loaded; shownPattern applies angle, scale and origin to a copy,
 * and getHatchLines cuts that copy to the loops by hatch style. Counting, exporting, exploding and
 * drawing all start from getHatchLines, so a changed property shows at the next call without
 * reloading. planeMatrix lifts the flat results into world coordinates. The normal should be set
 * before loops are taken from entities, since it is used to flatten them.
 */
#include "platform/host/entities/db_hatch.h"

#include "platform/host/database/db_database.h"
#include "platform/host/geometry/ge.h"
#include "platform/host/geometry/plane_move.h"

namespace {

// A loop stands for its edges only when each edge is of the kind that it is said to be.
bool isOfType(const KyGeCurve2d& curve, HatchEdgeType type) {
  switch (type) {
    case HatchEdgeType::Line:
      return dynamic_cast<const KyGeLineSeg2d*>(&curve);
    case HatchEdgeType::CircularArc:
      return dynamic_cast<const KyGeCircArc2d*>(&curve);
    case HatchEdgeType::EllipticalArc:
      return dynamic_cast<const KyGeEllipArc2d*>(&curve);
    case HatchEdgeType::Spline:
      return dynamic_cast<const KyGeNurbCurve2d*>(&curve);
  }
  // Reached by a value outside the four kinds, for instance one cast from an integer, which is
  // refused.
  return false;
}

}  // namespace

Status KyDbHatch::setPatternScale(double scale) {
  // Written as a negated comparison so that NaN is refused too; space is tested the same way.
  if (!(scale > 0.0)) return Status::InvalidInput;
  m_patternScale = scale;
  return Status::Ok;
}

Status KyDbHatch::setPatternSpace(double space) {
  if (!(space > 0.0)) return Status::InvalidInput;
  m_patternSpace = space;
  return Status::Ok;
}

Status KyDbHatch::setPattern(HatchPatternType type, const KyString& name) {
  // Loading goes into a local list, and members change only after it succeeds. SOLID and
  // user-defined patterns need no file and leave the list empty.
  std::vector<HatchPatternLine> lines;
  if (type != HatchPatternType::UserDefined && !name.equalsNoCase(L"SOLID")) {
    // A hatch that is not in a database yet counts as metric.
    const bool isMetric = !database() || database()->measurement() == 1;
    if (Status status = loadHatchPattern(type, name, isMetric, lines); failed(status)) return status;
  }
  m_patternType = type;
  m_patternName = name;
  m_patternLines = std::move(lines);
  return Status::Ok;
}

bool KyDbHatch::isSolidFill() const {
  // A gradient hatch keeps its pattern name, which is SOLID by default, so the gradient flag has
  // to be ruled out first.
  return !m_isGradient && m_patternType != HatchPatternType::UserDefined && m_patternName.equalsNoCase(L"SOLID");
}

Status KyDbHatch::setGradientName(const KyString& name) {
  m_gradientName = name;
  m_isGradient = true;
  return Status::Ok;
}

Status KyDbHatch::getGradientColors(std::vector<KyCmColor>& colors, std::vector<float>& values) const {
  // Appends to what the caller's lists already hold; the two stay in step if they start at equal
  // length.
  for (const GradientColor& color : m_gradientColors) {
    colors.push_back(color.color);
    values.push_back(color.value);
  }
  return Status::Ok;
}

Status KyDbHatch::setGradientColors(const std::vector<KyCmColor>& colors, const std::vector<float>& values) {
  if (colors.size() != values.size()) return Status::InvalidInput;
  m_gradientColors.clear();
  for (std::size_t i = 0; i < colors.size(); ++i) m_gradientColors.push_back({colors[i], values[i]});
  return Status::Ok;
}

Status KyDbHatch::appendLoop(int type, const KyDbObjectIdArray& ids) {
  HatchLoop loop;
  if (!outlineOf(ids.items(), m_normal, loop)) return Status::InvalidInput;
  // The polyline bit follows what outlineOf produced, whatever the caller passed: set when the
  // loop has points, cleared when it has edges. Other bits pass through.
  loop.type = (type & ~hatchloop::kPolyline) | (loop.points.empty() ? 0 : hatchloop::kPolyline);
  loop.sources = ids.items();
  m_loops.push_back(std::move(loop));
  return Status::Ok;
}

Status KyDbHatch::appendLoop(int type, const KyGeCurveArray& edges, const KyGeEdgeTypeArray& edgeTypes) {
  if (edges.length() != edgeTypes.length()) return Status::InvalidInput;
  HatchLoop loop;
  loop.type = type & ~hatchloop::kPolyline;
  for (int i = 0; i < edges.length(); ++i) {
    // A null or mismatched edge drops the local loop as a whole, so the hatch never gains part of
    // one.
    if (!edges[i] || !isOfType(*edges[i], edgeTypes[i])) return Status::InvalidInput;
    loop.edges.push_back({edgeTypes[i], edges[i]->clone()});
  }
  m_loops.push_back(std::move(loop));
  return Status::Ok;
}

Status KyDbHatch::appendLoop(int type, const std::vector<KyGePoint2d>& points, const std::vector<double>& bulges) {
  // An empty bulge list is accepted; otherwise there must be one bulge for each point.
  if (points.empty() || (!bulges.empty() && bulges.size() != points.size())) return Status::InvalidInput;
  HatchLoop loop;
  loop.type = type | hatchloop::kPolyline;
  loop.points = points;
  loop.bulges = bulges;
  // The closing vertex is not stored. Five points whose last equals the first become four, and the
  // fifth bulge goes with it. The size test keeps a lone point, which would equal itself.
  if (points.size() > 1 && points.front() == points.back()) {
    loop.points.pop_back();
    if (!bulges.empty()) loop.bulges.pop_back();
  }
  m_loops.push_back(std::move(loop));
  return Status::Ok;
}

int KyDbHatch::loopTypeAt(int index) const {
  // A bad index gives 0, which looks the same as a loop whose type is 0; check against numLoops()
  // where that matters.
  return index >= 0 && index < numLoops() ? m_loops[static_cast<std::size_t>(index)].type : 0;
}

Status KyDbHatch::removeLoopAt(int index) {
  if (index < 0 || index >= numLoops()) return Status::IndexOutOfRange;
  // Later loops move down by one, so remove several from the highest index down.
  m_loops.erase(m_loops.begin() + index);
  return Status::Ok;
}

Status KyDbHatch::getLoopAt(int index, int& type, KyGeCurveArray& edges, KyGeEdgeTypeArray& edgeTypes) const {
  if (index < 0 || index >= numLoops()) return Status::IndexOutOfRange;
  const HatchLoop& loop = m_loops[static_cast<std::size_t>(index)];
  type = loop.type;
  // allEdges() serves loops of points as well, so this overload has no NotApplicable case. Edges
  // are appended to the caller's arrays.
  for (const HatchEdge& edge : loop.allEdges()) {
    edges.append(edge.curve->clone());
    edgeTypes.append(edge.type);
  }
  return Status::Ok;
}

Status KyDbHatch::getLoopAt(int index, int& type, std::vector<KyGePoint2d>& points, std::vector<double>& bulges) const {
  if (index < 0 || index >= numLoops()) return Status::IndexOutOfRange;
  const HatchLoop& loop = m_loops[static_cast<std::size_t>(index)];
  if (loop.points.empty()) return Status::NotApplicable;
  type = loop.type;
  points = loop.points;
  // Undoes the trimming in appendLoop: four stored points come back as five. The added vertex
  // starts no segment, so its bulge is 0.0.
  points.push_back(points.front());
  bulges = loop.bulges;
  if (!bulges.empty()) bulges.push_back(0.0);
  return Status::Ok;
}

Status KyDbHatch::getAssocObjIds(KyDbObjectIdArray& ids) const {
  for (const HatchLoop& loop : m_loops)
    for (KyDbObjectId id : loop.sources) ids.append(id);
  return Status::Ok;
}

Status KyDbHatch::evaluateHatch(bool) {
  for (HatchLoop& loop : m_loops) {
    bool isClosed = false;
    (void)loop.rings(isClosed);
    loop.type = isClosed ? loop.type & ~hatchloop::kNotClosed : loop.type | hatchloop::kNotClosed;
  }
  return Status::Ok;
}

std::vector<HatchPatternLine> KyDbHatch::shownPattern() const {
  if (m_isGradient) return {};
  std::vector<HatchPatternLine> shown = m_patternLines;
  double scale = m_patternScale;
  if (m_patternType == HatchPatternType::UserDefined) {
    // User-defined lines are spaced by m_patternSpace alone, so the pattern scale must not act on
    // them as well.
    scale = 1.0;
    shown = {{0.0, {}, {0.0, m_patternSpace}, {}}};
    if (m_patternDouble) shown.push_back({0.5 * kPi, {}, {0.0, m_patternSpace}, {}});
  }
  for (HatchPatternLine& line : shown) {
    // The angle must be updated before the offset is turned, because the offset is relative to its
    // own line, while the base turns by the pattern angle only. With space 2 and a pattern angle
    // of 90 degrees, offset (0, 2) becomes (-2, 0), the step between upright lines.
    line.angle += m_patternAngle;
    line.base = m_originPoint + (line.base.toVector() * scale).rotateBy(m_patternAngle);
    line.offset = (line.offset * scale).rotateBy(line.angle);
    for (double& dash : line.dashes) dash *= scale;
  }
  return shown;
}

Status KyDbHatch::getHatchLines(std::vector<HatchLine>& lines) const {
  lines.clear();
  const std::vector<HatchPatternLine> pattern = shownPattern();
  // Solid and gradient fills end here with Ok and no lines, which keeps them apart from a pattern
  // that is too dense.
  if (pattern.empty()) return Status::Ok;
  std::vector<std::vector<HatchRing>> loops;
  for (const HatchLoop& loop : m_loops) {
    if (m_hatchStyle == HatchStyle::Ignore && !(loop.type & hatchloop::kExternal)) continue;
    bool isClosed = false;
    loops.push_back(loop.rings(isClosed));
  }
  // The rule decides from the count that fillWithLines hands it. For three nested loops the counts
  // 1, 2, 3 run inwards: Normal fills 1 and 3, Outer fills 1, and Ignore would fill all three but
  // has already skipped loops not marked external.
  bool (*isFilled)(int around) = [](int around) { return around % 2 == 1; };
  if (m_hatchStyle == HatchStyle::Outer) isFilled = [](int around) { return around == 1; };
  if (m_hatchStyle == HatchStyle::Ignore) isFilled = [](int around) { return around > 0; };
  if (fillWithLines(pattern, loops, isFilled, lines)) return Status::Ok;
  // Callers such as worldDraw discard the status, so the list must be empty on failure.
  lines.clear();
  return kHatchTooDense;
}

int KyDbHatch::numHatchLines() const {
  std::vector<HatchLine> lines;
  (void)getHatchLines(lines);  // one that is too dense has none
  return static_cast<int>(lines.size());
}

Status KyDbHatch::getHatchLinesData(std::vector<KyGePoint2d>& starts, std::vector<KyGePoint2d>& ends) const {
  std::vector<HatchLine> lines;
  if (Status status = getHatchLines(lines); failed(status)) return status;
  for (const HatchLine& line : lines) {
    starts.push_back(line.start);
    ends.push_back(line.end);
  }
  return Status::Ok;
}

int KyDbHatch::numPatternDefinitions() const { return static_cast<int>(shownPattern().size()); }

Status KyDbHatch::getPatternDefinitionAt(int index, double& angle, double& baseX, double& baseY, double& offsetX,
                                         double& offsetY, std::vector<double>& dashes) const {
  // Definitions are built anew here, so indexes follow the current settings: a user-defined
  // pattern has index 1 only while patternDouble is on.
  const std::vector<HatchPatternLine> shown = shownPattern();
  if (index < 0 || index >= static_cast<int>(shown.size())) return Status::IndexOutOfRange;
  const HatchPatternLine& line = shown[static_cast<std::size_t>(index)];
  angle = line.angle;
  baseX = line.base.x;
  baseY = line.base.y;
  offsetX = line.offset.x;
  offsetY = line.offset.y;
  dashes = line.dashes;
  return Status::Ok;
}

Status KyDbHatch::transformBy(const KyGeMatrix3d& matrix) {
  const FlatMove move(m_normal, m_elevation, matrix);
  // Each refusal comes before the first member is changed, so a failed transform leaves the hatch
  // as it was.
  if (!move.isPossible(false)) return Status::CannotTransform;
  if (!move.plane.keepsShape) {  // a stretched circle is none, and no pattern can be stretched
    if (!m_isGradient && !isSolidFill()) return Status::CannotTransform;
    // Straightening works on a copy, since a later loop may fail after earlier ones have been
    // changed.
    std::vector<HatchLoop> straight = m_loops;
    for (HatchLoop& loop : straight)
      if (!loop.straighten()) return Status::CannotTransform;
    m_loops = std::move(straight);
  }
  auto turned = [&](double angle) {
    const KyGeVector2d along = KyGeVector2d{1.0, 0.0}.rotateBy(angle);
    // Subtracting the moved origin cancels the translation and leaves the direction. Mirrored over
    // the x axis, 30 degrees becomes -30.
    return (KyGePoint2d() + along).transformBy(move.matrix) - KyGePoint2d().transformBy(move.matrix);
  };
  m_patternAngle = turned(m_patternAngle).angle();
  m_gradientAngle = turned(m_gradientAngle).angle();
  m_patternScale *= move.plane.scale;
  m_patternSpace *= move.plane.scale;
  // shownPattern can only turn and scale the stored lines, so a mirror has to be put into them. A
  // 45 degree line under pattern angle 30 is drawn at 75; mirrored over x, the parts are -45 and
  // -30, giving the -75 wanted.
  if (move.isMirrored)
    for (HatchPatternLine& line : m_patternLines) {
      line.angle = -line.angle;
      line.base.y = -line.base.y;
      line.offset.y = -line.offset.y;
    }
  for (HatchLoop& loop : m_loops) loop.transformBy(move.matrix);
  for (KyGePoint2d& point : m_seedPoints) point.transformBy(move.matrix);
  // The origin moves with the loops, so the pattern keeps its place within the outline.
  m_originPoint.transformBy(move.matrix);
  m_normal = move.normal;
  m_elevation = move.elevation;
  return Status::Ok;
}

Status KyDbHatch::getGeomExtents(KyDbExtents& extents) const {
  KyGeMatrix3d toWorld;
  planeMatrix(toWorld);
  KyDbExtents box;
  for (const HatchLoop& loop : m_loops) {
    bool isClosed = false;
    for (const HatchRing& ring : loop.rings(isClosed))
      for (const KyGePoint2d& point : ring) box.addPoint(KyGePoint3d{point.x, point.y, 0.0}.transformBy(toWorld));
  }
  // The box is local, so the caller's extents stay untouched when no loop gives a point.
  if (box.isEmpty()) return Status::NoExtents;
  extents = box;
  return Status::Ok;
}

Status KyDbHatch::explode(std::vector<std::unique_ptr<KyDbObject>>& parts) const {
  KyGeMatrix3d toWorld;
  planeMatrix(toWorld);
  std::vector<HatchLine> lines;
  // A pattern that is too dense is passed on as a failure, with no parts added.
  if (Status status = getHatchLines(lines); failed(status)) return status;
  for (const HatchLine& hatchLine : lines) {
    auto line = std::make_unique<KyDbLine>(KyGePoint3d{hatchLine.start.x, hatchLine.start.y, 0.0}.transformBy(toWorld),
                                           KyGePoint3d{hatchLine.end.x, hatchLine.end.y, 0.0}.transformBy(toWorld));
    line->setNormal(m_normal);
    line->setPropertiesFrom(*this);
    parts.push_back(std::move(line));
  }
  return parts.empty() ? Status::NotApplicable : Status::Ok;
}

Status KyDbHatch::plane(KyGePlane& plane, Planarity& kind) const {
  plane = KyGePlane(KyGePoint3d() + m_normal * m_elevation, m_normal);
  kind = Planarity::Planar;
  return Status::Ok;
}

void KyDbHatch::planeMatrix(KyGeMatrix3d& matrix) const {
  matrix = KyGeMatrix3d::planeToWorld(m_normal);
  // The elevation enters as a translation along the normal, which is why callers lift points with
  // z at 0.
  matrix.setTranslationPart(m_normal * m_elevation);
}

bool KyDbHatch::worldDraw(KyGiWorldDraw* draw) const {
  KyGeMatrix3d toWorld;
  planeMatrix(toWorld);
  auto lift = [&](const KyGePoint2d& p) { return KyGePoint3d{p.x, p.y, 0.0}.transformBy(toWorld); };
  std::vector<HatchLine> lines;
  (void)getHatchLines(lines);  // one that is too dense shows as an area
  for (const HatchLine& line : lines) {
    const KyGePoint3d ends[] = {lift(line.start), lift(line.end)};
    // A true result stops the drawing at once and is handed on to the caller.
    if (draw->geometry().line(ends)) return true;
  }
  // Outlines follow only when no line came out: solid and gradient fills, patterns that are too
  // dense, and patterns with no line inside the loops.
  if (!lines.empty()) return false;
  for (const HatchLoop& loop : m_loops) {  // a filled area shows its outlines
    bool isClosed = false;
    for (const HatchRing& ring : loop.rings(isClosed)) {
      std::vector<KyGePoint3d> points;
      for (const KyGePoint2d& point : ring) points.push_back(lift(point));
      if (draw->geometry().polygon(static_cast<int>(points.size()), points.data())) return true;
    }
  }
  return false;
}

Status kydbSetHatchSeedPoints(KyDbHatch* hatch, const std::vector<KyGePoint2d>& points) {
  if (!hatch) return Status::NullObject;
  // Replaces the whole list. Points are in the hatch's plane, and transformBy moves them along
  // with the loops.
  hatch->m_seedPoints = points;
  return Status::Ok;
}

Status kydbHatchSeedPoints(const KyDbHatch* hatch, std::vector<KyGePoint2d>& points) {
  if (!hatch) return Status::NullObject;
  points = hatch->m_seedPoints;
  return Status::Ok;
}
