#include "common/blocks/alike_blocks.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <string_view>

#include "common/drawing/host_xdata.h"
#include "common/drawing/map_xdata.h"
#include "core/session/losses.h"
#include "core/values/names.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/annotation/db_attribute.h"
#include "platform/host/annotation/text_frame.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_image.h"
#include "platform/host/entities/db_polyline.h"

namespace {

// A symbol that was turned by 30 degrees gets 30, and not what the matrix of the design made of it.
double asItWasMeant(double value, double unit, double step) {
  const double neat = std::round(value / unit) * unit;
  return std::abs(value - neat) <= step ? neat : value;
}

// How the matrix turns, mirrors and scales a flat symbol. The identity for one that stretches or tilts it.
KyGeMatrix3d turnOf(const KyGeMatrix3d& matrix, bool isInSteps) {
  const double slack = isInSteps ? 7e-6 : kTiny;  // version 7 cuts the matrix of a cell to steps of 4.7e-6 each way
  const double scale = std::hypot(matrix(0, 0), matrix(1, 0));
  const double mirror = matrix(0, 0) * matrix(1, 1) < matrix(0, 1) * matrix(1, 0) ? -1.0 : 1.0;
  const auto isNear = [&](double a, double b) { return std::abs(a - b) <= slack * std::max(scale, 1.0); };
  if (scale < 1e-3 || !isNear(matrix(0, 1), -mirror * matrix(1, 0)) || !isNear(matrix(1, 1), mirror * matrix(0, 0)))
    return {};
  KyGeMatrix3d mirroring;
  mirroring(1, 1) = mirror;
  const double angle = std::atan2(matrix(1, 0), matrix(0, 0));
  return KyGeMatrix3d::rotation(asItWasMeant(angle, 0.01 * kDegree, slack / std::min(scale, 1.0)),
                                KyGeVector3d::kUnitZ) *
         KyGeMatrix3d::scaling(asItWasMeant(scale, 0.001, slack)) * mirroring;
}

// Such a turn leaves whole steps of the design whole.
bool isExact(const KyGeMatrix3d& turn) {
  const auto isWhole = [](double value) { return std::abs(value - std::round(value)) <= kTiny; };
  return isWhole(turn(0, 0)) && isWhole(turn(1, 0));
}

// A mirror turns round curves over. From above they show the same.
void turnFaceUp(KyDbEntity& part) {
  const KyGeVector3d& up = KyGeVector3d::kUnitZ;
  if (auto* circle = KyDbCircle::cast(&part)) circle->setNormal(up);
  if (auto* arc = KyDbArc::cast(&part); arc && arc->normal().z < 0.0) {
    const double start = kPi - arc->endAngle(), end = kPi - arc->startAngle();
    arc->setNormal(up);
    arc->setStartAngle(start);
    arc->setEndAngle(end);
  }
  if (auto* ellipse = KyDbEllipse::cast(&part); ellipse && ellipse->normal().z < 0.0) {
    (void)ellipse->set(ellipse->center(), up, ellipse->majorAxis(), ellipse->radiusRatio(), -ellipse->endAngle(),
                       -ellipse->startAngle());  // the sizes are its own
  }
}

// Of paragraphs: breaks, fonts, colours, and what counts in letters. Other codes, such as indents, can hold lengths.
bool holdsLengths(std::wstring_view text) {
  constexpr std::wstring_view kWithout = L"PWTQACcFfLlOoKkSU~{}\\";
  for (std::size_t code = text.find(L'\\'); code != text.npos; code = text.find(L'\\', code + 2)) {
    if (code + 1 == text.size() || kWithout.find(text[code + 1]) == text.npos) return true;
  }
  return false;
}

// Measures the parts of a symbol. Only those that are listed here are sure to show the same when they are turned back.
class SymbolReader {
 public:
  SymbolReader(std::unordered_map<KyDbObjectId, double>& reaches, MsSymbolMeasures& measures)
      : m_reaches(reaches), m_measures(measures) {}

  bool add(KyDbEntity& part) {
    return addAs<KyDbLine, KyDbPolyline, KyDbCircle, KyDbArc, KyDbEllipse, KyDbPoint, KyDbText, KyDbMText,
                 KyDbAttributeDefinition, KyDbHatch, KyDbWipeout, KyDbBlockReference>(part);
  }

 private:
  template <class... Kinds>
  bool addAs(KyDbEntity& part) {
    return ((part.isA() == Kinds::desc() && measure(static_cast<Kinds&>(part))) || ...);
  }

  template <class Part>
  static bool isFlat(const Part& part) {
    return part.thickness() == 0.0 && part.normal().isParallelTo(KyGeVector3d::kUnitZ);
  }
  void addPoint(const KyGePoint3d& point) { m_measures.points.push_back(point); }
  void addPointOf(const KyDbCurve& curve, double parameter) {
    KyGePoint3d point;
    if (succeeded(curve.getPointAtParam(parameter, point))) addPoint(point);
  }
  void addLength(double length) { m_measures.lengths.push_back(length); }
  void addRound(const KyDbRoundCurve& curve, double radius) {
    addPoint(curve.center());
    addLength(radius);
    double start = 0.0, end = 0.0;
    if (curve.isClosed() || failed(curve.startParam(start)) || failed(curve.endParam(end))) return;
    addPointOf(curve, 0.5 * (start + end));
    addLength(radius * (end - start));
  }

  bool measure(const KyDbLine& line) {
    addPoint(line.startPoint());
    addPoint(line.endPoint());
    return line.thickness() == 0.0 && line.startPoint().z == line.endPoint().z;
  }
  bool measure(const KyDbPolyline& line) {
    for (int i = 0; i < line.numVerts(); ++i) {
      addPointOf(line, i);
      if (line.segType(i) == SegmentType::Arc) addPointOf(line, i + 0.5);
    }
    return isFlat(line) && !line.hasWidth();
  }
  bool measure(const KyDbCircle& circle) { return addRound(circle, circle.radius()), isFlat(circle); }
  bool measure(const KyDbArc& arc) { return addRound(arc, arc.radius()), isFlat(arc); }
  bool measure(const KyDbEllipse& ellipse) {
    const KyGeVector3d& major = ellipse.majorAxis();
    addRound(ellipse, major.length());
    addLength(ellipse.minorAxis().length());
    addPoint(ellipse.center() + major * (major.x + 0.42 * major.y < 0.0 ? -1.0 : 1.0));  // either end is as good
    return ellipse.normal().isParallelTo(KyGeVector3d::kUnitZ);
  }
  bool measure(const KyDbPoint& point) { return addPoint(point.position()), isFlat(point); }
  void addLetters(const KyGePoint3d& at, const KyGeVector3d& along, const KyGeVector3d& normal, double width,
                  double height) {
    addPoint(at);
    addPoint(at + along * width);
    addPoint(at + normal.crossProduct(along) * height);
    addLength(height);
  }
  bool measure(const KyDbText& text) {
    addLetters(text.position(), directionInPlane(text.normal(), text.rotation()), text.normal(), text.actualWidth(),
               text.height());
    if (!text.hasDefaultAlignment()) addPoint(text.alignmentPoint());
    addLength(text.height() * text.widthFactor());
    addLength(text.height() * text.oblique());
    return isFlat(text);
  }
  bool measure(const KyDbMText& text) {
    addLetters(text.location(), text.direction(), text.normal(), text.actualWidth(), text.textHeight());
    for (const double length : {text.width(), text.height(), text.textHeight() * text.lineSpacingFactor()})
      addLength(length);
    return !holdsLengths(text.contentsText().view()) && !text.backgroundFillOn() &&
           text.normal().isParallelTo(KyGeVector3d::kUnitZ);
  }
  bool measure(const KyDbAttributeDefinition& definition) {
    return !definition.isMultiLine() && measure(static_cast<const KyDbText&>(definition));
  }
  static bool measure(const KyDbHatch& fill) {  // it follows its outlines, which are measured
    KyDbObjectIdArray outlines;
    return fill.isSolidFill() && !fill.isGradient() && succeeded(fill.getAssocObjIds(outlines)) && !outlines.isEmpty();
  }
  bool measure(const KyDbWipeout& mask) {
    KyGePoint3d origin;
    KyGeVector3d u, v;
    mask.getOrientation(origin, u, v);
    KyArray<KyGePoint3d> outline;
    (void)mask.outline(outline);  // always answers
    for (const KyGePoint3d& point : outline) addPoint(point);
    return u.crossProduct(v).isParallelTo(KyGeVector3d::kUnitZ);
  }
  // By where it puts points that lie as far out as its block reaches.
  bool measure(KyDbBlockReference& reference) {
    bool hasParts = false;  // attributes or a clip
    reference.visitParts([&](KyDbPart&) { hasParts = true; });
    const double reach = hasParts ? -1.0 : reachOf(reference.block());
    const KyGeMatrix3d place = reference.blockTransform();
    for (const KyGePoint3d& point :
         {KyGePoint3d(), KyGePoint3d{reach, 0, 0}, KyGePoint3d{0, reach, 0}, KyGePoint3d{0, 0, reach}})
      addPoint(KyGePoint3d(point).transformBy(place));
    return reach >= 0.0 && reference.normal().isParallelTo(KyGeVector3d::kUnitZ);
  }
  double reachOf(KyDbObjectId block);  // less than nothing when it may not be turned

  std::unordered_map<KyDbObjectId, double>& m_reaches;
  MsSymbolMeasures& m_measures;
};

// False, and no measures, when a part may not be turned back.
bool readSymbol(const KyDbBlockTableRecord& block, std::unordered_map<KyDbObjectId, double>& reaches,
                MsSymbolMeasures& measures) {
  measures = {};
  SymbolReader reader(reaches, measures);
  for (const KyDbObjectId id : block.entityIds()) {
    const KyDbOpened<KyDbEntity> part(id, OpenMode::Read);
    if (part && !reader.add(*part)) return measures = {}, false;
  }
  return true;
}

double SymbolReader::reachOf(KyDbObjectId id) {
  const auto [known, isNew] = m_reaches.try_emplace(id, -1.0);
  if (!isNew) return known->second;
  const KyDbOpened<KyDbBlockTableRecord> block(id, OpenMode::Read);
  MsSymbolMeasures measures;
  if (!block || !readSymbol(*block, m_reaches, measures)) return -1.0;
  double reach = 0.0;
  for (const KyGePoint3d& point : measures.points) reach = std::max(reach, point.toVector().length());
  for (const double length : measures.lengths) reach = std::max(reach, length);
  return m_reaches[id] = reach;
}

// Takes in everything that saving an entity keeps, or all but the measures of a symbol.
class ContentsHash final : public KyDbFields {
 public:
  explicit ContentsHash(const KyDbBlockTableRecord& block) {
    for (const KyDbObjectId id : block.entityIds()) m_places.emplace(id, m_places.size());
  }
  void add(KyDbObject& object) {
    takeText(std::string_view(object.isA()->name()));
    object.visitFields(*this);
  }
  void addWithoutMeasures(KyDbEntity& part) {
    takeText(std::string_view(part.isA()->name()));
    part.KyDbEntity::visitFields(*this);
    if (const auto* fill = KyDbHatch::cast(&part)) return addOutlines(*fill);
    m_takesNumbers = false;
    part.visitFields(*this);
    m_takesNumbers = true;
  }
  KyString text() const {
    KyString text;
    for (const std::uint64_t half : m_halves) {
      for (int shift = 60; shift >= 0; shift -= 4) text += L"0123456789abcdef"[half >> shift & 0xF];
    }
    return text;
  }

  using KyDbFields::field;
  bool isReading() const override { return false; }
  void field(const char*, bool& value) override { take(value); }
  void field(const char*, std::int64_t& value) override { take(static_cast<std::uint64_t>(value)); }
  void field(const char*, double& value) override { takeRounded(value, 1e-8); }
  void field(const char*, KyString& value) override { takeText(value.view()); }
  void field(const char*, std::vector<std::uint8_t>& value) override { takeText(value); }
  void field(const char*, KyGePoint2d& value) override { takePoint({value.x, value.y, 0.0}, m_step); }
  void field(const char* name, KyGePoint3d& value) override {
    if (std::string_view(name) != "normal") return takePoint(value, m_step);
    // What leans by a hair can have its axes anywhere in its plane.
    takePoint(value, kDirectionStep);
    takePoint(KyGePoint3d() + value.toVector().perpendicularVector(), kDirectionStep);
  }
  void field(const char*, KyDbObjectId& value) override {  // entities of the block itself count by their place
    const auto place = m_places.find(value);
    take(place == m_places.end() ? value.asU64() : place->second);
  }
  void field(const char*, KyCmColor& value) override {
    take(value.color());
    if (const KyString* name = value.colorName()) takeText(name->view());
  }
  void field(const char*, KyDbPart& part) override {
    if (KyDbObject* object = part.get()) add(*object);
  }
  bool present(const char*, bool isPresent) override { return take(isPresent), isPresent; }
  const char* groupCode(std::int16_t& code) override { return take(static_cast<std::uint64_t>(code)), ""; }
  void refuse(const char*) override {}

 protected:
  bool beginList(const char*, std::size_t& count) override { return take(count), true; }
  void beginItem() override {}
  void endItem() override {}
  void endList() override {}

 private:
  void addOutlines(const KyDbHatch& fill) {
    KyDbObjectIdArray outlines;
    (void)fill.getAssocObjIds(outlines);  // always answers
    for (KyDbObjectId id : outlines) field("", id);
    take(static_cast<std::uint64_t>(fill.numLoops()));
    take(static_cast<std::uint64_t>(fill.hatchStyle()));
  }
  void take(std::uint64_t value) {
    m_halves[0] = (m_halves[0] ^ value) * 0x9E3779B97F4A7C15u;
    m_halves[0] ^= m_halves[0] >> 32;
    m_halves[1] = std::rotl(m_halves[1] + value, 23) * 0xC2B2AE3D27D4EB4Fu;
  }
  template <class Text>
  void takeText(const Text& text) {
    for (const auto character : text) take(static_cast<std::uint64_t>(character));
    take(text.size());
  }
  void takePoint(const KyGePoint3d& point, double step) {
    for (const double value : {point.x, point.y, point.z}) takeRounded(value, step);
  }
  void takeRounded(double value, double step) {
    if (m_takesNumbers) take(std::bit_cast<std::uint64_t>(std::round(value / step) + 0.0));  // no negative zero
  }

  static constexpr double kDirectionStep = 1e-9;
  // Coordinates with fractions lose their last bits on the way from the origin of the design to that of the cell.
  const double m_step = std::min(1e-6, std::abs(convertLengthDgn2Dwg(0.01)));
  std::unordered_map<KyDbObjectId, std::uint64_t> m_places;
  std::array<std::uint64_t, 2> m_halves{1, 2};
  bool m_takesNumbers = true;
};

void turnBack(const KyDbBlockTableRecord& block, const KyGeMatrix3d& turnedBack) {
  for (const KyDbObjectId id : block.entityIds()) {
    const KyDbOpened<KyDbEntity> part(id, OpenMode::Write);
    if (!part) continue;
    (void)part->transformBy(turnedBack);  // flat parts take any turn
    turnFaceUp(*part);
  }
}

KyString kindOf(const KyDbBlockTableRecord& block, bool isSymbol) {
  ContentsHash hash(block);
  for (const KyDbObjectId id : block.entityIds()) {
    const KyDbOpened<KyDbEntity> part(id, OpenMode::Read);
    if (!part) continue;
    if (isSymbol)
      hash.addWithoutMeasures(*part);
    else
      hash.add(*part);
  }
  return hash.text();
}

bool areAlike(const MsSymbolMeasures& one, const MsSymbolMeasures& other, double ofPoints, double ofLengths) {
  return std::ranges::equal(one.points, other.points,
                            [&](const auto& a, const auto& b) { return a.distanceTo(b) <= ofPoints; }) &&
         std::ranges::equal(one.lengths, other.lengths,
                            [&](double a, double b) { return std::abs(a - b) <= ofLengths; });
}

// Nearly the same for symbols that are alike, and another for most that aren't: they needn't be compared.
double sumOf(const MsSymbolMeasures& measures) {
  double sum = 0.0, weight = 0.0;
  const auto add = [&](double measure) {
    weight = std::remainder(weight + 0.618034, 1.0);  // from -0.5 to 0.5: what moves all parts alike hardly counts
    sum += weight * measure;
  };
  for (const KyGePoint3d& point : measures.points)
    for (const double measure : {point.x, point.y, point.z}) add(measure);
  for (const double length : measures.lengths) add(length);
  return std::isfinite(sum) ? sum : 0.0;  // of a damaged design it can be anything
}

// Each cell leads to rows of its own: with them, no two would be alike. Its reference keeps those of the cell itself.
void dropLinks(const KyDbBlockTableRecord& block) {
  const KyDbXData none{{xdatacode::kApplication, KyString(kMapApplication)}};
  for (const KyDbObjectId id : block.entityIds()) {
    const auto* linked = kydbPeek<KyDbEntity>(id);
    if (!linked || linked->extendedData(kMapApplication).empty()) continue;
    const KyDbOpened<KyDbEntity> part(id, OpenMode::Write);
    if (part && succeeded(part->setExtendedData(none))) recordLoss(MsLoss::DatabaseLink);
  }
}

}  // namespace

KyDbObjectId MsBlocksOfCells::findOrAdd(const KyString& name, const KyDbBlockTableRecord& block,
                                        const KyGeMatrix3d& matrix, bool isInSteps, KyGeMatrix3d& turn) {
  dropLinks(block);
  MsSymbolMeasures measures;
  const bool isSymbol = readSymbol(block, m_reaches, measures);
  turn = isSymbol ? turnOf(matrix, isInSteps) : KyGeMatrix3d();
  if (!turn.isIdentity()) {
    turnBack(block, turn.inverse());
    (void)readSymbol(block, m_reaches, measures);  // they are as flat as before
  }

  constexpr int kMostCompared = 1000;  // thousands that are nearly alike are no symbols
  auto& others = m_blocks[toLowerCase(name) + L"#" + kindOf(block, isSymbol)];
  const double step = std::abs(convertLengthDgn2Dwg(1.0)) / turn.scale(), exact = 0.02 * step;
  const double sum = sumOf(measures), spread = 1.5 * std::sqrt(static_cast<double>(measures.points.size())) * step;
  auto found = others.lower_bound(sum - spread);
  for (int i = 0; i < kMostCompared && found != others.end() && found->first <= sum + spread; ++i, ++found) {
    const Known& known = found->second;
    // What stands as it was drawn is exact, and what was turned alike was rounded alike.
    const bool isRounded = isInSteps && !isExact(turn) && !turn.isEqualTo(known.turn);
    if (areAlike(known.measures, measures, isRounded ? 2.0 * step : exact, exact)) return known.block;
  }
  others.emplace(sum, Known{std::move(measures), turn, block.objectId()});
  return block.objectId();
}
