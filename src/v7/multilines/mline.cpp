/*
 * Reads and writes the body of a V7 multiline and works out where its lines run. The body is a
 * head with counts, then profiles, vertices, the gaps of all vertices in one list and, when
 * reading, patterns, which move to the fill linkages. One field walk serves the head in both
 * directions, so its order is the layout. The geometry starts from getVertexPoint, which resolves
 * vertices tied to other elements; joints, points on a line and the range build on it and on the
 * normal.
 */
#include "v7/multilines/mline.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/values/tolerance.h"
#include "platform/host/geometry/ge.h"
#include "v7/element/fields.h"
#include "v7/file/database.h"
#include "v7/multilines/mline_pattern.h"

namespace {
// Twelve bytes of place, then one each for flags, a zero, the number of gaps and the index of the
// first gap.
constexpr std::uint32_t kVertexBytes = 16;
constexpr std::size_t kMostRecords = 255;  // of each kind: their counts are bytes
constexpr std::uint8_t kAssociated = 0x01;
}  // namespace

// The order matters to write, which fills the members by position.
struct MsV7MLine::Counts {
  std::uint8_t profiles = 0, vertices = 0, patterns = 0, breaks = 0;
};

template <class Io>
void MsV7MLine::headFields(Io& io, Counts& counts) {
  std::uint8_t flags = m_look.isFilled ? MsV7MLineLook::kFilled : 0;
  std::uint32_t id = 0;
  // An id of zero stands for none in the body, and the reading branch below relies on that.
  if (getLinkage7D2F(id) == MsV7IdState::None) id = 0;
  io.vax(m_look.startAngle);
  io.vax(m_look.endAngle);
  io.zeros(2);
  io.byte(m_version);
  io.byte(counts.profiles);
  io.byte(counts.vertices);
  io.byte(counts.patterns);
  io.byte(counts.breaks);
  io.byte(m_look.fillColor);
  io.byte(flags);
  io.zeros(11);
  m_look.startCap.fields(io);
  m_look.endCap.fields(io);
  m_look.joints.fields(io);
  io.zeros(8);
  for (std::int32_t& component : m_normal) io.plainInteger(component);
  io.plainInteger(id);
  // Flags and id pass through locals, so only a reader has to carry them back into the element.
  if constexpr (Io::kReads) {
    m_look.isFilled = flags & MsV7MLineLook::kFilled;
    if (id) setLinkage7D2F(MsV7IdState::Stored, id);
  }
}

Status MsV7MLine::read(MsByteStream& stream) {
  if (Status status = MsV7GrElement::read(stream); failed(status)) return status;
  MsV7FieldReader reader(stream);
  Counts counts;
  headFields(reader, counts);
  m_look.profiles.assign(counts.profiles, {});
  for (MsV7MLineProfile& profile : m_look.profiles) profile.fields(reader);
  // The counts steer all that follows, so a failed head or profile stops here.
  if (failed(reader.status())) return reader.status();
  if (Status status = readVertices(stream, counts); failed(status)) return status;
  for (int i = 0; i < counts.patterns; ++i) {
    if (Status status = readPattern(stream); failed(status)) return status;
  }
  return Status::Ok;
}

// The gaps of all vertices stand in one list behind them. The last vertex has no segment.
Status MsV7MLine::readVertices(MsByteStream& stream, const Counts& counts) {
  std::span<const std::uint8_t> records;
  if (Status status = stream.readView(records, kVertexBytes * counts.vertices); failed(status)) return status;
  std::vector<MsV7MLineBreak> breaks(counts.breaks);
  MsV7FieldReader reader(stream);
  for (MsV7MLineBreak& gap : breaks) gap.fields(reader);

  m_vertices.assign(counts.vertices, {});
  for (std::size_t i = 0; i < m_vertices.size(); ++i) {
    MsV7MLineVertex& vertex = m_vertices[i];
    const std::span<const std::uint8_t> record = records.subspan(i * kVertexBytes, kVertexBytes);
    MsByteStream place(MsByteStream::Read, record);
    if (record[12] & kAssociated) {
      if (Status status = readV7AssocPoint(vertex.association.emplace(), place); failed(status)) return status;
    } else {
      MsV7FieldReader coordinates(place);
      for (double* value : {&vertex.point.x, &vertex.point.y, &vertex.point.z}) coordinates.plainCoordinate(*value);
    }
    // The range is cut to the list: with 4 gaps, a first index of 2 and a count of 3, the end
    // drops from 5 to 4 and gaps 2 and 3 are taken.
    const std::size_t first = record[15], end = std::min<std::size_t>(first + record[14], breaks.size());
    for (std::size_t k = first; k < end && i + 1 < m_vertices.size(); ++k) vertex.breaks.push_back(breaks[k]);
  }
  return reader.status();
}

Status MsV7MLine::readPattern(MsByteStream& stream) {
  const std::uint32_t start = stream.tell();
  MsV7FieldReader reader(stream);
  std::uint8_t words = 0, firstLine = 0, secondLine = 0;
  reader.byte(words);
  reader.zeros(1);
  reader.byte(secondLine);
  reader.byte(firstLine);
  if (failed(reader.status())) return reader.status();
  // The length counts 16-bit words from the start of the record, including the 4 bytes just read:
  // 20 words make 40 bytes, of which 36 are left for the pattern.
  const std::uint32_t end = start + 2u * words;
  auto pattern = std::make_unique<MsV7MLinePattern>(firstLine, secondLine);
  pattern->setOwner(this);
  if (Status status = pattern->read(end - std::min(end, stream.tell()), stream); failed(status)) return status;
  fillLinkages().push_back(std::move(pattern));
  // Goes to the end by the stored length, however much the pattern has read, so that the next
  // record starts in the right place.
  stream.seek(end);
  return Status::Ok;
}

Status MsV7MLine::write(MsByteStream& stream) {
  if (Status status = MsV7GrElement::write(stream); failed(status)) return status;
  std::size_t breaks = 0;
  for (const MsV7MLineVertex& vertex : m_vertices) breaks += vertex.breaks.size();
  // Checked before the casts below, which would turn 256 into 0.
  if (std::max({getProfileCount(), getVertexCount(), breaks}) > kMostRecords) return Status::InvalidInput;
  // The pattern count is zero because patterns live among the fill linkages once read, not in the
  // body.
  Counts counts{static_cast<std::uint8_t>(getProfileCount()), static_cast<std::uint8_t>(getVertexCount()), 0,
                static_cast<std::uint8_t>(breaks)};
  MsV7FieldWriter writer(stream);
  headFields(writer, counts);
  for (MsV7MLineProfile& profile : m_look.profiles) profile.fields(writer);
  return failed(writer.status()) ? writer.status() : writeVertices(stream);
}

Status MsV7MLine::writeVertices(MsByteStream& stream) const {
  MsV7FieldWriter writer(stream);
  std::size_t firstBreak = 0;
  for (const MsV7MLineVertex& vertex : m_vertices) {
    // Both branches have to fill the same 12 bytes, since readVertices finds the flags by their
    // position.
    if (vertex.association) {
      if (Status status = writeV7AssocPoint(*vertex.association, stream); failed(status)) return status;
    } else {
      for (double value : {vertex.point.x, vertex.point.y, vertex.point.z}) writer.plainCoordinate(value);
    }
    writer.byte(vertex.association ? kAssociated : 0);
    writer.zeros(1);
    writer.byte(static_cast<std::uint8_t>(vertex.breaks.size()));
    // A running total: vertices with 2, 0 and 3 gaps store 0, 2 and 2. The loop below must write
    // the gaps in the same vertex order. The limit in write keeps the total within a byte.
    writer.byte(static_cast<std::uint8_t>(firstBreak));
    firstBreak += vertex.breaks.size();
  }
  for (const MsV7MLineVertex& vertex : m_vertices) {
    // Copied, because fields takes its values by reference to serve readers too and this method is
    // const.
    for (MsV7MLineBreak gap : vertex.breaks) gap.fields(writer);
  }
  return writer.status();
}

// The body holds the id.
Status MsV7MLine::writeLinkages(MsByteStream& stream) {
  std::uint32_t id = 0;
  const MsV7IdState state = getLinkage7D2F(id);
  // Hides the id from the base class while it writes, so that it is not stored twice. The state is
  // put back before the status is returned, also after a failure.
  setLinkage7D2FFlag(MsV7IdState::None);
  const Status status = MsV7GrElement::writeLinkages(stream);
  setLinkage7D2FFlag(state);
  return status;
}

std::uint32_t MsV7MLine::estimateWords() const {
  // In 16-bit words: 8 for a vertex are its 16 bytes, 6 for a gap its 12. Two profiles, three
  // vertices and one gap add 36 + 8 + 24 + 6 = 74 to the base.
  std::size_t words = MsV7GrElement::estimateWords() + 36 + 4 * getProfileCount() + 8 * getVertexCount();
  for (const MsV7MLineVertex& vertex : m_vertices) words += 6 * vertex.breaks.size();
  return static_cast<std::uint32_t>(words);
}

void MsV7MLine::collectLineStyles(MsV7LineStyleUse& used, MsV7LineStyleSettings* settings) const {
  MsV7GrElement::collectLineStyles(used, settings);
  m_look.collectLineStyles(used, nullptr);  // the settings are those of the file's own multiline style
}

// The vertices, with the offset of the outermost line in every direction, and the corners, which reach further where
// they are sharp. All lines may lie on one side.
void MsV7MLine::computeRange() {
  double reach = 0.0;
  // Offsets are signed, so 0 and -50 give a reach of 50.
  for (const MsV7MLineProfile& profile : m_look.profiles) reach = std::max(reach, std::abs(profile.offset));
  const KyGeVector3d aside{reach, reach, reach};
  KyDbExtents range;
  for (std::size_t i = 0; i < m_vertices.size(); ++i) {
    KyGePoint3d point;
    // Vertices that cannot be resolved are left out; if none can, the range stays as it was.
    if (!getVertexPoint(i, point)) continue;
    range.addPoint(point - aside);
    range.addPoint(point + aside);
    for (std::size_t line = 0; line < getProfileCount(); ++line)
      if (getJointPoint(line, i, point)) range.addPoint(point);
  }
  if (!range.isEmpty()) setRange(range.minPoint(), range.maxPoint());
}

KyGeVector3d MsV7MLine::normal() const {
  // Only the direction counts, so the stored integers need no scaling first. A zero vector falls
  // back to Z.
  const KyGeVector3d normal = KyGeVector3d{double(m_normal[0]), double(m_normal[1]), double(m_normal[2])}.normal();
  return normal.isZeroLength() ? KyGeVector3d::kUnitZ : normal;
}

bool MsV7MLine::getVertexPoint(std::size_t vertex, KyGePoint3d& point) const {
  if (vertex >= m_vertices.size()) return false;
  const std::optional<MsV7AssocPoint>& association = m_vertices[vertex].association;
  if (!association) return point = m_vertices[vertex].point, true;
  return resolveV7AssocPoint(*association, normal(), point);
}

// A vertex whose place is not known stays at the one before it, at the start at the first one that is known.
std::vector<KyGePoint3d> MsV7MLine::vertexPoints() const {
  std::vector<KyGePoint3d> points;
  std::size_t unknown = 0;
  for (std::size_t i = 0; i < m_vertices.size(); ++i) {
    KyGePoint3d point;
    if (getVertexPoint(i, point)) {
      // Fills the places of the unknown vertices before it as well, so that indexes match
      // m_vertices: unknown, unknown, A, unknown, B gives A, A, A, A, B.
      points.insert(points.end(), std::exchange(unknown, 0) + 1, point);
    } else if (points.empty()) {
      ++unknown;
    } else {
      points.push_back(points.back());
    }
  }
  return points;
}

bool MsV7MLine::getJointPoint(std::size_t line, std::size_t vertex, KyGePoint3d& point) const {
  KyGePoint3d before, after;
  // From here on point holds the bare vertex, even if a missing neighbour makes the result false;
  // callers must go by the result.
  if (line >= getProfileCount() || getVertexCount() < 2 || !getVertexPoint(vertex, point)) return false;
  const bool isFirst = vertex == 0, isLast = vertex + 1 == getVertexCount();
  if (!isFirst && !getVertexPoint(vertex - 1, before)) return false;
  if (!isLast && !getVertexPoint(vertex + 1, after)) return false;
  const KyGeVector3d axis = (isLast ? point - before : after - point).normal();
  double angle = isFirst ? m_look.startAngle : m_look.endAngle;
  // Half the corner between the segment ahead and the one behind. A straight run gives 90 degrees,
  // a right-angled corner 45.
  if (!isFirst && !isLast) angle = 0.5 * axis.angleTo(before - point, normal());
  const double sine = std::sin(angle);
  // Lengthens the offset along the miter so that the line keeps its distance from the axis: at 45
  // degrees an offset of 10 becomes about 14.1. A sine near zero or negative counts as 1, which
  // avoids dividing by almost nothing.
  const double distance = m_look.profiles[line].offset / (sine < kTiny ? 1.0 : sine);
  point = point + (axis * distance).rotateBy(angle, normal());
  return true;
}

bool MsV7MLine::getPointOnLine(std::size_t line, std::size_t vertex, double distance, KyGePoint3d& point) const {
  KyGePoint3d next;
  // The last vertex gives false, as it has no segment ahead.
  if (line >= getProfileCount() || !getVertexPoint(vertex, point) || !getVertexPoint(vertex + 1, next)) return false;
  const KyGeVector3d axis = (next - point).normal();
  // The distance counts from the vertex itself, not from the joint of the line. With the axis
  // along X, the normal along Z, offset 10 and distance 5, the point lies at (5, 10) from the
  // vertex; a negative offset goes to the other side.
  const KyGeVector3d side = (axis * m_look.profiles[line].offset).rotateBy(kPi / 2, normal());
  point = point + axis * distance + side;
  return true;
}
