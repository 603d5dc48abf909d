/*
 * Carries a cell between its stored form and memory, keeps its extent relative to its origin, and
 * hands its components on as hatch loops or curve pieces. Reading and writing run through the same
 * field list, so both keep one order of fields. The base class does its share first in both
 * directions. The count of words behind the header goes out as zero, and fixWordCounts deals with
 * it once the sizes of linkages and components are known.
 */
#include "v7/cells/cell.h"

#include "core/values/tolerance.h"
#include "v7/element/factories.h"
#include "v7/element/fields.h"
#include "v7/fills/hatch_loops.h"

namespace {

// A B-spline curve is judged by its end points, other types by their trait. One gap above kTiny on
// a single axis makes it open; a curve that cannot give its end points counts as closed.
bool isOpen(const MsV7GrElement& element) {
  if (element.getType() != v7::type::kBSplineCurve) return v7::is(element.getType(), MsElementTrait::OpenCurve);
  KyGePoint3d start, end;
  if (!element.getStartPoint(start) || !element.getEndPoint(end)) return false;
  const KyGeVector3d gap = end - start;
  return std::max({std::abs(gap.x), std::abs(gap.y), std::abs(gap.z)}) > kTiny;
}

}  // namespace

std::unique_ptr<MsV7Cell> MsV7Cell::create(bool is3D) {
  if (is3D) return std::make_unique<MsV7Cell3D>();
  return std::make_unique<MsV7Cell2D>();
}

// The order of these calls is the order in the file. A 2D cell has two coordinates for a point and
// four matrix entries, a 3D cell three and nine; in 2D, reading leaves z and the third row and
// column as they were.
template <class Io>
void MsV7Cell::fields(Io& io) {
  auto point = [&](KyGePoint3d& p) {
    io.coordinate(p.x);
    io.coordinate(p.y);
    if (m_is3D) io.coordinate(p.z);
  };
  io.template radix50<2>(m_name);
  io.word(m_classMap);
  for (std::uint16_t& levels : m_levelMap) io.word(levels);
  point(m_localLow);
  point(m_localHigh);
  const int axes = m_is3D ? 3 : 2;
  for (int row = 0; row < axes; ++row) {
    for (int column = 0; column < axes; ++column) io.scaledAngle(m_transform(row, column));
  }
  point(m_origin);
}

Status MsV7Cell::read(MsByteStream& stream) {
  if (Status status = MsV7GrElement::read(stream); failed(status)) return status;
  MsV7FieldReader reader(stream);
  std::uint16_t wordsBehind = 0;
  reader.word(wordsBehind);
  fields(reader);
  // The stored number counts from behind its own word: 100 there gives kCountWord + 101 words for
  // the whole cell.
  if (!failed(reader.status())) setWordCount(v7::kCountWord + 1 + wordsBehind);
  return reader.status();
}

Status MsV7Cell::write(MsByteStream& stream) {
  if (Status status = MsV7GrElement::write(stream); failed(status)) return status;
  MsV7FieldWriter writer(stream);
  writer.word(0);  // the components are counted when they are written
  fields(writer);
  return writer.status();
}

Status MsV7Cell::readLinkage(std::uint32_t size, std::uint8_t header, std::uint16_t id, MsByteStream& stream) {
  if (id != v7::linkage::kOleObject) return MsV7GrElement::readLinkage(size, header, id, stream);
  m_isOleFrame = true;
  return stream.readUInt16(m_oleItem);
}

Status MsV7Cell::writeLinkages(MsByteStream& stream) {
  if (Status status = MsV7GrElement::writeLinkages(stream); failed(status) || !m_isOleFrame) return status;
  // Eight words, the same eight that estimateWords adds for an OLE frame.
  const std::uint16_t words[] = {0xB007, v7::linkage::kOleObject, m_oleItem, 0, 0, 0, 0, 0};
  return stream.writeBytes(words, sizeof words);
}

Status MsV7Cell::fixWordCounts(MsByteStream& stream, std::uint32_t ownBytes, std::uint32_t linkageBytes,
                               std::uint32_t componentBytes) {
  return fixCountsWithComponents(stream, ownBytes, linkageBytes, componentBytes);
}

std::uint32_t MsV7Cell::estimateWords() const {
  return MsV7GrElement::estimateWords() + (m_is3D ? 44 : 28) + (m_isOleFrame ? 8 : 0);
}

void MsV7Cell::computeRange() {
  MsV7GrElement::computeRange();
  // The origin has to be set before this runs: a low of 1000 with the origin at 400 gives 600.
  m_localLow = getRangeLow() - m_origin.toVector();
  m_localHigh = getRangeHigh() - m_origin.toVector();
}

// Open components that follow each other make one loop, every closed one has its own. Those of a hatch stand in groups.
Status MsV7Cell::collectHatchLoops(MsV7HatchLoops& loops, KyDbHatch& hatch) const {
  const bool hasGroups = isSolidHatch();
  MsV7HatchLoop loop;
  auto finishLoop = [&] {
    // The exchange leaves an empty loop behind, so the next component starts afresh.
    if (!loop.isEmpty()) loops.append(std::exchange(loop, {}));
  };
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    const MsV7GrElement* component = cast(getChild(i));
    if (!component) continue;
    if (hasGroups && component->getType() == v7::type::kCell) {
      if (Status status = component->collectHatchLoops(loops, hatch); failed(status)) return status;
      continue;
    }
    const bool isClosed = !isOpen(*component);
    // Open, open, closed, open gives three loops: the first two together, the closed one, and the
    // last.
    if (isClosed) finishLoop();
    if (Status status = component->appendHatchBoundary(loop, hatch); failed(status)) return status;
    if (component->isHole()) loop.setType(hatchloop::kDefault);  // or the next export would fill it
    if (isClosed) finishLoop();
  }
  finishLoop();
  return Status::Ok;
}

void MsV7Cell::appendCurvePieces2d(std::vector<KyGeLineSeg2d>& pieces, const KyGeVector3d& normal,
                                   double elevation) const {
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    if (const MsV7GrElement* component = cast(getChild(i))) component->appendCurvePieces2d(pieces, normal, elevation);
  }
}

bool MsV7Cell3D::getNormal(KyGeVector3d& normal) const {
  const MsV7GrElement* first = cast(getChild(0));
  return first && first->getNormal(normal);
}
