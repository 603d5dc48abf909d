#include "common/blocks/alike_blocks.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <complex>
#include <optional>
#include <string_view>

#include "core/values/names.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/annotation/db_attribute.h"
#include "platform/host/annotation/text_frame.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_polyline.h"

namespace {

constexpr double kMatrixStep = 5e-6;  // to which version 7 rounds the matrix of a cell

// A symbol that was turned by 30 degrees gets 30, and not what the matrix of the design made of it.
double asItWasMeant(double value, double unit, double step) {
  const double neat = std::round(value / unit) * unit;
  return std::abs(value - neat) <= step ? neat : value;
}

// How the matrix turns, mirrors and scales a flat symbol. The identity for one that stretches or tilts it.
KyGeMatrix3d turnOf(const KyGeMatrix3d& matrix) {
  const double scale = std::hypot(matrix(0, 0), matrix(1, 0));
  const double mirror = matrix(0, 0) * matrix(1, 1) < matrix(0, 1) * matrix(1, 0) ? -1.0 : 1.0;
  const auto isNear = [&](double a, double b) { return std::abs(a - b) <= 2.0 * kMatrixStep * std::max(scale, 1.0); };
  if (scale < 1e-3 || !isNear(matrix(0, 1), -mirror * matrix(1, 0)) || !isNear(matrix(1, 1), mirror * matrix(0, 0)))
    return {};
  KyGeMatrix3d mirroring;
  mirroring(1, 1) = mirror;
  const double angle = std::atan2(matrix(1, 0), matrix(0, 0));
  return KyGeMatrix3d::rotation(asItWasMeant(angle, 0.01 * kDegree, kMatrixStep / std::min(scale, 1.0)),
                                KyGeVector3d::kUnitZ) *
         KyGeMatrix3d::scaling(asItWasMeant(scale, 0.001, kMatrixStep)) * mirroring;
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

// Measures the parts of a symbol. Only those that are listed here are sure to show the same when they are turned back.
class SymbolReader {
 public:
  SymbolReader(std::unordered_map<KyDbObjectId, double>& reaches, MsSymbolMeasures& measures)
      : m_reaches(reaches), m_measures(measures) {}

  bool add(KyDbEntity& part) {
    return addAs<KyDbLine, KyDbPolyline, KyDbCircle, KyDbArc, KyDbEllipse, KyDbPoint, KyDbText, KyDbMText,
                 KyDbAttributeDefinition, KyDbHatch, KyDbBlockReference>(part);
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
  void addPoint(const KyGePoint3d& point) {
    m_measures.points.push_back(point);
    m_measures.reach = std::max(m_measures.reach, point.toVector().length());
  }
  void addPointOf(const KyDbCurve& curve, double parameter) {
    KyGePoint3d point;
    if (succeeded(curve.getPointAtParam(parameter, point))) addPoint(point);
  }
  void addLength(double length) {
    m_measures.lengths.push_back(length);
    m_measures.reach = std::max(m_measures.reach, length);
  }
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
    const bool hasCodes = text.contentsText().view().find(L'\\') != std::wstring_view::npos;  // they can hold lengths
    return !hasCodes && !text.backgroundFillOn() && text.normal().isParallelTo(KyGeVector3d::kUnitZ);
  }
  bool measure(const KyDbAttributeDefinition& definition) {
    return !definition.isMultiLine() && measure(static_cast<const KyDbText&>(definition));
  }
  static bool measure(const KyDbHatch& fill) {  // it follows its outlines, which are measured
    KyDbObjectIdArray outlines;
    return fill.isSolidFill() && !fill.isGradient() && succeeded(fill.getAssocObjIds(outlines)) && !outlines.isEmpty();
  }
  // By where it puts points that lie as far out as its block reaches.
  bool measure(KyDbBlockReference& reference) {
    bool hasParts = false;  // attributes or a clip
    reference.visitParts([&](KyDbPart&) { hasParts = true; });
    const double reach = hasParts ? -1.0 : reachOf(reference.block());
    const KyGeMatrix3d place = reference.blockTransform();
    for (const KyGePoint3d& point : {KyGePoint3d(), KyGePoint3d{reach, 0, 0}, KyGePoint3d{0, reach, 0}})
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
  return block && readSymbol(*block, m_reaches, measures) ? m_reaches[id] = measures.reach : -1.0;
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
  void field(const char*, KyGePoint2d& value) override { takePoint({value.x, value.y, 0.0}); }
  void field(const char*, KyGePoint3d& value) override { takePoint(value); }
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
  void takePoint(const KyGePoint3d& point) {
    for (const double value : {point.x, point.y, point.z}) takeRounded(value, m_step);
  }
  void takeRounded(double value, double step) {
    if (m_takesNumbers) take(std::bit_cast<std::uint64_t>(std::round(value / step) + 0.0));  // no negative zero
  }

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

// By which the points of the known symbol are turned and scaled to lie on the others as well as they can.
std::complex<double> fit(const std::vector<KyGePoint3d>& known, const std::vector<KyGePoint3d>& points) {
  std::complex<double> sum;
  double squares = 0.0;
  for (std::size_t i = 0; i < std::min(known.size(), points.size()); ++i) {
    const std::complex from(known[i].x, known[i].y);
    sum += std::conj(from) * std::complex(points[i].x, points[i].y);
    squares += std::norm(from);
  }
  return squares > 0.0 ? sum / squares : 1.0;
}

// How far two symbols that are alike can be apart.
struct Slack {
  double place;  // of a point
  double size;   // of a length
  double share;  // of any measure
};

bool areAlike(const MsSymbolMeasures& known, const KyGeMatrix3d& turn, const MsSymbolMeasures& measures,
              const Slack& slack) {
  const auto isNear = [&](KyGePoint3d a, const KyGePoint3d& b) {
    return a.transformBy(turn).distanceTo(b) <= slack.place;
  };
  const auto isSame = [&](double a, double b) { return std::abs(a - b) <= slack.size + slack.share * std::abs(a); };
  return std::ranges::equal(known.points, measures.points, isNear) &&
         std::ranges::equal(known.lengths, measures.lengths, isSame);
}

// How the known symbol is turned on to show this one, whose matrix can be a little off. Nothing when it is another.
std::optional<KyGeMatrix3d> findTurn(const MsSymbolMeasures& known, const MsSymbolMeasures& measures, double scale,
                                     const Slack& slack) {
  KyGeMatrix3d turn;
  if (areAlike(known, turn, measures, slack)) return turn;
  if (!areAlike(known, turn, measures, {slack.place + slack.share * measures.reach, slack.size, slack.share}))
    return {};
  const std::complex<double> factor = fit(known.points, measures.points);
  turn = KyGeMatrix3d::rotation(std::arg(factor), KyGeVector3d::kUnitZ) *
         KyGeMatrix3d::scaling(asItWasMeant(scale * std::abs(factor), 0.001, kMatrixStep) / scale);
  return areAlike(known, turn, measures, slack) ? std::optional(turn) : std::nullopt;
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

}  // namespace

KyDbObjectId MsBlocksOfCells::findOrAdd(const KyString& name, const KyDbBlockTableRecord& block,
                                        const KyGeMatrix3d& matrix, double rounding, KyGeMatrix3d& turn) {
  MsSymbolMeasures measures;
  const bool isSymbol = readSymbol(block, m_reaches, measures);
  turn = isSymbol ? turnOf(matrix) : KyGeMatrix3d();
  if (!turn.isIdentity()) {
    turnBack(block, turn.inverse());
    (void)readSymbol(block, m_reaches, measures);  // they are as flat as before
  }

  // What stands as it was drawn is exact. A turn is rounded, and so is the matrix that says it.
  const double scale = turn.scale(), step = std::abs(convertLengthDgn2Dwg(1.0)) / scale;
  const double ofMatrix = isExact(turn) ? 0.0 : 4.0 * kMatrixStep / std::min(scale, 1.0);
  if (isExact(turn)) rounding = 0.0;

  constexpr int kMostCompared = 1000;  // thousands that are nearly alike are no symbols
  auto& others = m_blocks[toLowerCase(name) + L"#" + kindOf(block, isSymbol)];
  const double sum = sumOf(measures);
  const double spread =
      1.5 * std::sqrt(static_cast<double>(measures.points.size())) * (step + ofMatrix * measures.reach);
  auto found = others.lower_bound(sum - spread);
  for (int i = 0; i < kMostCompared && found != others.end() && found->first <= sum + spread; ++i, ++found) {
    const Known& known = found->second;
    const bool isRounded = rounding > 0.0 && !turn.isEqualTo(known.turn);  // what was turned alike was rounded alike
    const double place = isRounded ? (rounding + known.rounding) / scale : 0.02 * step;
    const auto more = findTurn(known.measures, measures, scale, {place, 0.02 * step, ofMatrix});
    if (!more) continue;
    turn = turn * *more;
    return known.block;
  }
  others.emplace(sum, Known{std::move(measures), turn, rounding, block.objectId()});
  return block.objectId();
}
