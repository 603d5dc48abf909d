/*
 * Reads and writes the record of a reference attachment, builds its clip polygons and tells which
 * elements are attachments. As in other elements, the base class handles its part first and one
 * fields template then serves both directions, so a change of order or size there changes the file
 * format. The clip points come last because their number varies.
 */
#include "v7/reference/reference.h"

#include "core/values/tolerance.h"
#include "v7/element/fields.h"
#include "v7/file/database.h"
#include "v7/reference/reference_path.h"

namespace {

// What fields takes up before the clip points, their count included; the two have to change
// together.
constexpr std::uint32_t kFixedWords = 229;

// A count, and a field of N bytes whatever that says.
template <std::size_t N, class Io>
void countedText(Io& io, KyString& text, std::size_t longest = N) {
  // The longest text may not exceed N, or the copy below would run over the field. A limit of 21
  // in a field of 22 keeps a zero at the end.
  const std::string narrow = Io::kReads ? std::string() : wideToBytes(text, kProcessPage, longest);
  auto length = static_cast<std::uint16_t>(narrow.size());
  std::array<std::uint8_t, N> field{};
  std::ranges::copy(narrow, field.begin());
  io.word(length);
  io.bytes(field);
  if constexpr (Io::kReads) {
    // A length of 300 in a field of 65 bytes reads as 65.
    text = textOfField(std::span(field).first(std::min<std::size_t>(length, N)));
  }
}

template <class Io>
void fixedWords(Io& io, std::uint16_t value, int count) {
  for (int i = 0; i < count; ++i) {
    // A fresh copy each time, so that reading does not change the value.
    std::uint16_t word = value;
    io.word(word);
  }
}

template <class Io>
void point(Io& io, KyGePoint3d& point) {
  io.coordinate(point.x);
  io.coordinate(point.y);
  io.coordinate(point.z);
}

}  // namespace

template <class Io>
void MsV7Reference::fields(Io& io) {
  countedText<kReferenceNameBytes>(io, m_fileName);
  io.byte(m_number);
  io.word(m_fileFlags);
  io.word(m_displayFlags);
  fixedWords(io, 0xB2FC, 2);  // how each view shows it
  fixedWords(io, 0xB27C, 6);
  io.bytes(m_levelsOn.bytes);
  for (int otherView = 2; otherView <= 8; ++otherView) {  // hide the same
    // A copy, so that on reading the other views do not replace the levels of the first.
    MsV7LevelMask levels = m_levelsOn;
    io.bytes(levels.bytes);
  }
  point(io, m_referenceOrigin);
  for (double& value : m_matrix) io.vax(value);
  io.vax(m_scale);
  point(io, m_masterOrigin);
  countedText<22>(io, m_logicalName, 21);
  countedText<42>(io, m_description);
  io.zeros(128);
  io.integer(m_trailingValue);

  auto count = static_cast<std::uint16_t>(m_clipPoints.size());
  io.word(count);
  if constexpr (Io::kReads) m_clipPoints.clear();
  // Stops at the first failed read, so a count larger than the data does not go on adding points.
  for (std::size_t i = 0; i < count && succeeded(io.status()); ++i) {
    KyGePoint2d& corner = Io::kReads ? m_clipPoints.emplace_back() : m_clipPoints[i];
    io.coordinate(corner.x);
    io.coordinate(corner.y);
  }
}

Status MsV7Reference::read(MsByteStream& stream) {
  if (Status status = MsV7GrElement::read(stream); failed(status)) return status;
  MsV7FieldReader reader(stream);
  fields(reader);
  return reader.status();
}

Status MsV7Reference::write(MsByteStream& stream) {
  if (Status status = MsV7GrElement::write(stream); failed(status)) return status;
  MsV7FieldWriter writer(stream);
  fields(writer);
  return writer.status();
}

std::uint32_t MsV7Reference::estimateWords() const {
  return MsV7GrElement::estimateWords() + kFixedWords +
         wordsForPoints(static_cast<std::uint32_t>(m_clipPoints.size()), false);
}

void MsV7Reference::setFullPlaneClip() {
  constexpr double kEdge = kPlaneEdge;
  // Closed by repeating the first corner, hence five points.
  m_clipPoints = {{-kEdge, -kEdge}, {kEdge, -kEdge}, {kEdge, kEdge}, {-kEdge, kEdge}, {-kEdge, -kEdge}};
}

void MsV7Reference::convertClipToMask() {
  constexpr double kEdge = kPlaneEdge;
  // The plane runs the other way round than in setFullPlaneClip, and the old polygon follows the
  // separator as the mask. Five points become eleven. A second call would put another plane in
  // front.
  m_clipPoints.insert(
      m_clipPoints.begin(),
      {{-kEdge, -kEdge}, {-kEdge, kEdge}, {kEdge, kEdge}, {kEdge, -kEdge}, {-kEdge, -kEdge}, {kSeparator, kSeparator}});
}

// From clip points to offsets in the ground plane, by way of the plane of the first view. A view that looks along the
// ground has no such way, and counts as one from above.
KyGeMatrix3d MsV7Reference::clipToMaster(const MsV7Database& file) {
  const KyGeMatrix3d view = file.getActiveViewMatrix(), fromView = view.inverse();
  KyGePoint3d origin;
  KyGeVector3d x, y, normal;
  view.getAxes(origin, x, y, normal);
  if (!(std::abs(normal.z) > kTiny)) return {};
  // The step in the view that stays on the ground: for a normal of (0.6, 0, 0.8) it is (1, 0,
  // -0.75), which is at right angles to the normal.
  x = KyGeVector3d{1.0, 0.0, -normal.x / normal.z}.transformBy(fromView);
  y = KyGeVector3d{0.0, 1.0, -normal.y / normal.z}.transformBy(fromView);
  // Removes what rounding leaves of a height.
  x.z = y.z = 0.0;
  if (!(std::abs(x.crossProduct(y).z) > kTiny)) return {};
  return KyGeMatrix3d().setAxes({}, x, y, KyGeVector3d::kUnitZ);
}

namespace {
bool hasReferenceKind(std::uint8_t type, std::uint8_t level) {
  return type == v7::type::kApplication ? level == v7::application::kReference
                                        : type == v7::type::kSettings && level == v7::settings::kReference;
}
}  // namespace

bool v7::isReference(const MsV7ElementHeaderPeek& peek) {
  if (!hasReferenceKind(peek.type, peek.level)) return false;
  // The settings kind has to pass two more tests, for its length and for graphic group 0.
  return peek.type == type::kApplication || (peek.longEnough && peek.graphicGroup == 0);
}

bool v7::isReference(const MsV7Element& element) { return hasReferenceKind(element.getType(), element.getLevel()); }

bool fitReferenceFileName(KyString& path) { return fitFileName(path, kReferenceNameBytes); }
