#include "common/blocks/alike_blocks.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <complex>
#include <span>
#include <string_view>

#include "core/values/names.h"
#include "core/values/tolerance.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/entities/db_entity.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_polyline.h"

namespace {

constexpr double kRounded = 3e-5;  // what is left of a design's rounding in factors and angles

double roundTo(double value, double step) { return std::round(value / step) * step; }

// A symbol that was turned by 30 degrees gets 30, and not what the matrix of the design made of it.
double asItWasMeant(double value, double unit, double step) {
  const double neat = roundTo(value, unit);
  return std::abs(value - neat) <= step ? neat : value;
}

enum class Measure : std::uint8_t { Length, Factor, Angle };

// By the last word of the property's name, which can begin with a capital. Extended data has none: who knows what it
// is.
Measure measureOf(std::string_view property) {
  const auto endsWith = [&](std::string_view end) { return property.ends_with(end); };
  constexpr std::string_view kAngles[] = {"ngle", "otation", "blique"};
  constexpr std::string_view kFactors[] = {"actor", "actors", "cale",     "atio",   "ulge",
                                           "ulges", "aram",   "arameter", "ormal",  "irection",
                                           "Dir",   "angent", "eference", "eights", "nots"};
  if (std::ranges::any_of(kAngles, endsWith)) return Measure::Angle;
  return property.empty() || std::ranges::any_of(kFactors, endsWith) ? Measure::Factor : Measure::Length;
}

// What is seen from behind, as curves are that were turned back from a mirrored cell, shows the same from above.
template <class Curve>
bool isSeenFromBehind(const Curve& curve) {
  return curve.normal().z < -1.0 + kTiny;
}

template <class Curve>
void setFaceUp(Curve& curve) {
  curve.setNormal(KyGeVector3d::kUnitZ);
  curve.setThickness(-curve.thickness());
}

void turnFaceUp(KyDbArc& arc) {
  const double start = kPi - arc.endAngle(), end = kPi - arc.startAngle();
  setFaceUp(arc);
  (void)arc.setStartAngle(start);  // these take any angle
  (void)arc.setEndAngle(end);
}

void turnFaceUp(KyDbEllipse& ellipse) {
  double start = ellipse.startAngle(), end = ellipse.endAngle();
  if (!ellipse.isClosed()) start = -std::exchange(end, -start);
  (void)ellipse.set(ellipse.center(), KyGeVector3d::kUnitZ, ellipse.majorAxis(), ellipse.radiusRatio(), start, end);
}

void turnFaceUp(KyDbPolyline& line) {
  for (int i = 0; i < line.numVerts(); ++i) {
    KyGePoint2d point;
    double bulge = 0.0;
    (void)line.getPointAt(i, point);  // the vertex is there
    (void)line.getBulgeAt(i, bulge);
    (void)line.setPointAt(i, {-point.x, point.y});
    if (bulge != 0.0) (void)line.setBulgeAt(i, -bulge);
  }
  line.setElevation(-line.elevation());
  setFaceUp(line);
}

void turnFaceUp(KyDbEntity& entity) {
  if (auto* circle = KyDbCircle::cast(&entity); circle && isSeenFromBehind(*circle)) setFaceUp(*circle);
  if (auto* arc = KyDbArc::cast(&entity); arc && isSeenFromBehind(*arc)) turnFaceUp(*arc);
  if (auto* ellipse = KyDbEllipse::cast(&entity); ellipse && isSeenFromBehind(*ellipse)) turnFaceUp(*ellipse);
  if (auto* line = KyDbPolyline::cast(&entity); line && isSeenFromBehind(*line)) turnFaceUp(*line);
}

// What an object has, but doesn't show: the pattern of a solid fill, and where a whole circle begins.
std::span<const std::string_view> unseenOf(const KyDbObject& object) {
  static constexpr std::string_view kOfPattern[] = {"patternAngle", "patternScale", "patternSpace", "originPoint",
                                                    "gradientAngle"};
  static constexpr std::string_view kOfArc[] = {"startAngle", "endAngle"};
  const auto* hatch = KyDbHatch::cast(&object);
  if (hatch && hatch->isSolidFill() && !hatch->isGradient()) return kOfPattern;
  const auto* arc = KyDbArc::cast(&object);
  return arc && arc->isClosed() ? std::span<const std::string_view>(kOfArc) : std::span<const std::string_view>();
}

// Takes in everything that saving an entity keeps.
class ContentsReader final : public KyDbFields {
 public:
  explicit ContentsReader(const KyDbBlockTableRecord& block) {
    for (const KyDbObjectId id : block.entityIds()) m_places.emplace(id, m_places.size());
  }
  void add(KyDbObject& object) {
    takeText(std::string_view(object.isA()->name()));
    m_unseen = unseenOf(object);
    m_isText = KyDbText::cast(&object) || KyDbMText::cast(&object);
    object.visitFields(*this);
  }
  MsBlockContents contents() {
    for (const std::uint64_t half : m_halves) {
      for (int shift = 60; shift >= 0; shift -= 4) m_contents.kind += L"0123456789abcdef"[half >> shift & 0xF];
    }
    return std::move(m_contents);
  }

  using KyDbFields::field;
  bool isReading() const override { return false; }
  void field(const char*, bool& value) override { take(value); }
  void field(const char*, std::int64_t& value) override { take(static_cast<std::uint64_t>(value)); }
  void field(const char* name, double& value) override {
    if (isUnseen(name)) return;
    const Measure measure = measureOf(propertyOf(name));
    (measure == Measure::Length   ? m_contents.lengths
     : measure == Measure::Factor ? m_contents.factors
                                  : m_contents.angles)
        .push_back(value);
  }
  void field(const char*, KyString& value) override { takeText(value.view()); }
  void field(const char*, std::vector<std::uint8_t>& value) override { takeText(value); }
  void field(const char* name, KyGePoint2d& value) override {
    const std::string_view property = propertyOf(name);
    if (isUnseen(property)) return;
    takePoint({value.x, value.y, 0.0}, measureOf(property) == Measure::Factor || property.ends_with("Axis"));
  }
  void field(const char* name, KyGePoint3d& value) override {
    takePoint(value, measureOf(propertyOf(name)) == Measure::Factor);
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
  bool beginList(const char* name, std::size_t& count) override {
    m_list = name;
    take(count);
    return m_list != "seedPoints";  // by which a hatch found its area
  }
  void beginItem() override {}
  void endItem() override {}
  void endList() override {}

 private:
  // Plain values in a list are called by a dash.
  std::string_view propertyOf(const char* name) const { return std::string_view(name) == "-" ? m_list : name; }
  bool isUnseen(std::string_view property) const { return std::ranges::find(m_unseen, property) != m_unseen.end(); }
  void takePoint(const KyGePoint3d& point, bool isDirection) {
    if (isDirection)
      m_contents.factors.insert(m_contents.factors.end(), {point.x, point.y, point.z});
    else
      (m_isText ? m_contents.textPoints : m_contents.points).push_back(point);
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

  std::unordered_map<KyDbObjectId, std::uint64_t> m_places;
  std::string_view m_list;  // that is being visited
  std::span<const std::string_view> m_unseen;
  bool m_isText = false;
  std::array<std::uint64_t, 2> m_halves{1, 2};
  MsBlockContents m_contents;
};

MsBlockContents readContents(const KyDbBlockTableRecord& block) {
  ContentsReader reader(block);
  for (const KyDbObjectId id : block.entityIds()) {
    if (const KyDbOpened<KyDbObject> entity(id, OpenMode::Read); entity) reader.add(*entity);
  }
  return reader.contents();
}

bool areNear(const std::vector<double>& some, const std::vector<double>& others, double tolerance, double share) {
  return std::ranges::equal(some, others,
                            [&](double a, double b) { return std::abs(a - b) <= tolerance + share * std::abs(a); });
}

// By which the points of the known block are turned and scaled to lie on the others as well as they can.
std::complex<double> fit(const std::vector<KyGePoint3d>& known, const std::vector<KyGePoint3d>& points) {
  std::complex<double> sum = 0.0;
  double squares = 0.0;
  for (std::size_t i = 0; i < known.size(); ++i) {
    const std::complex<double> from(known[i].x, known[i].y);
    sum += std::conj(from) * std::complex(points[i].x, points[i].y);
    squares += std::norm(from);
  }
  return squares > 0.0 ? sum / squares : 1.0;
}

KyGeMatrix3d asMatrix(std::complex<double> factor) {
  return KyGeMatrix3d::rotation(std::arg(factor), KyGeVector3d::kUnitZ) * KyGeMatrix3d::scaling(std::abs(factor));
}

bool areNear(const std::vector<KyGePoint3d>& known, const std::vector<KyGePoint3d>& points, const KyGeMatrix3d& matrix,
             double tolerance) {
  return std::ranges::equal(known, points, [&](KyGePoint3d from, const KyGePoint3d& to) {
    return from.transformBy(matrix).distanceTo(to) <= tolerance;
  });
}

// Whether the block shows what the known one does. The matrix corrects it by as little as the design rounds.
bool isAlike(const MsBlockContents& known, const MsBlockContents& contents, double tolerance,
             KyGeMatrix3d& correction) {
  const auto isSameAngle = [](double a, double b) { return std::abs(std::remainder(a - b, 2.0 * kPi)) <= kRounded; };
  if (known.kind != contents.kind || known.points.size() != contents.points.size() ||
      !areNear(known.lengths, contents.lengths, tolerance, kRounded) ||
      !areNear(known.factors, contents.factors, kRounded, kRounded) ||
      !std::ranges::equal(known.angles, contents.angles, isSameAngle)) {
    return false;
  }
  const auto fits = [&] {  // the places of texts were rounded more than once
    return areNear(known.points, contents.points, correction, tolerance) &&
           areNear(known.textPoints, contents.textPoints, correction, 2.0 * tolerance);
  };
  correction.setToIdentity();
  if (fits()) return true;
  const std::complex<double> factor = fit(known.points, contents.points);
  if (!(std::abs(factor - 1.0) <= kRounded)) return false;
  correction = asMatrix(factor / std::abs(factor));  // most scales are exact
  if (fits()) return true;
  correction = asMatrix(factor);
  return fits();
}

// Symbols of one name can differ in nothing but their measures, as each line of a scale bar does. By their size most of
// them needn't be compared.
int sizeClass(double sum) {
  constexpr double kStep = 0.02;
  const double size = std::log1p(sum) / kStep;
  return size < 1e6 ? static_cast<int>(size) : 0;  // of a damaged design it can be anything
}

}  // namespace

KyGeMatrix3d turnOfCell(const KyGeMatrix3d& matrix, bool is3D, double step) {
  const double width = std::hypot(matrix(0, 0), matrix(1, 0)), height = std::hypot(matrix(0, 1), matrix(1, 1));
  const double mirror = matrix(0, 0) * matrix(1, 1) - matrix(0, 1) * matrix(1, 0) < 0.0 ? -1.0 : 1.0;
  const double slack = 4.0 * step * std::max({width, height, 1.0});
  const auto isNear = [&](int row, int column, double value) { return std::abs(matrix(row, column) - value) <= slack; };
  const bool isFlat =
      !is3D || (isNear(0, 2, 0.0) && isNear(1, 2, 0.0) && isNear(2, 0, 0.0) && isNear(2, 1, 0.0) && matrix(2, 2) > 0.0);
  const double upwards = mirror * height / width;
  const bool isSquare = isNear(0, 1, -upwards * matrix(1, 0)) && isNear(1, 1, upwards * matrix(0, 0));
  if (width < 1e-3 || !isFlat || !isSquare) return {};
  const bool isStretched = std::abs(height - width) > slack || (is3D && !isNear(2, 2, width));
  const double inStep = 2.0 * step / std::min(width, 1.0);
  const double angle = asItWasMeant(std::atan2(matrix(1, 0), matrix(0, 0)), 0.01 * kDegree, inStep);
  KyGeMatrix3d mirroring;
  mirroring(1, 1) = mirror;
  return KyGeMatrix3d::rotation(angle, KyGeVector3d::kUnitZ) *
         KyGeMatrix3d::scaling(isStretched ? 1.0 : asItWasMeant(width, 0.001, 2.0 * step)) * mirroring;
}

KyDbObjectId MsBlocksOfCells::findOrAdd(const KyString& name, const KyDbBlockTableRecord& block, double rounding,
                                        KyGeMatrix3d& turn) {
  for (const KyDbObjectId id : block.entityIds()) {
    if (const KyDbOpened<KyDbEntity> entity(id, OpenMode::Write); entity) turnFaceUp(*entity);
  }
  MsBlockContents contents = readContents(block);
  const double tolerance = rounding / turn.scale();
  double sum = 0.0;
  for (const KyGePoint3d& point : contents.points) sum += point.toVector().length() / rounding;
  const double slack = static_cast<double>(contents.points.size()) / turn.scale() + kRounded * sum;

  const KyString kind = toLowerCase(name) + L"#" + contents.kind + L"#";
  for (int size = sizeClass(std::max(0.0, sum - slack)); size <= sizeClass(sum + slack); ++size) {
    const auto found = m_blocks.find(kind + std::to_wstring(size));
    if (found == m_blocks.end()) continue;
    for (const Known& known : found->second) {
      KyGeMatrix3d correction;
      if (!isAlike(known.contents, contents, tolerance, correction)) continue;
      if (!correction.isIdentity()) turn = turn * correction;
      return known.block;
    }
  }
  m_blocks[kind + std::to_wstring(sizeClass(sum))].push_back({std::move(contents), block.objectId()});
  return block.objectId();
}
