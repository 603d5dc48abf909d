/*
 * Reads a pattern linkage whose flags say which fields follow, and turns it into a patterned host
 * hatch. The normal is settled first, because the origin is worked out in the plane of the hatch.
 * Colour, linetype and weight come next, then angle and origin, and last the pattern itself, from
 * a shared cell or from spaced lines. Whether the cell has a definition is decided along with the
 * normal, and the later steps rely on that.
 */
#include "v7/fills/patterned_hatch.h"

#include "common/fills/hatch_setup.h"
#include "core/geometry/geometry.h"
#include "core/session/losses.h"
#include "core/values/hatch_patterns.h"
#include "core/values/text_helpers.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/entities/db_hatch.h"
#include "v7/cells/shared_cell.h"
#include "v7/element/fields.h"
#include "v7/file/database.h"
#include "v7/geometry/line_style_converter.h"

namespace {

void readScaled(MsV7FieldReader& reader, double& value) {
  std::int32_t stored = 0;
  reader.plainInteger(stored);
  value = convertV7ScaledToDouble(stored);
}

}  // namespace

Status MsV7PatternedHatch::read(std::uint32_t size, MsByteStream& stream) {
  // Which fields there are is for the flags to say, but none lies behind the linkage.
  const std::span<const std::uint8_t> rest = stream.bytes().subspan(stream.tell());
  // Reading goes through a stream of its own, so the position of the outer one does not move; a
  // size beyond its end is cut to what is left.
  MsByteStream own(MsByteStream::Read, rest.first(std::min<std::size_t>(size, rest.size())));
  MsV7FieldReader reader(own);
  reader.plainInteger(m_flags);
  if (has(kSpacing)) reader.vax(m_spacing);
  if (has(kAngle)) reader.vax(m_angle);
  if (has(kSecondSpacing)) reader.vax(m_secondSpacing);
  if (has(kSecondAngle)) reader.vax(m_secondAngle);
  if (has(kScale)) reader.vax(m_scale);
  // A scale at or near zero, of either sign, counts as none given.
  if (std::abs(m_scale) < kTiny) m_scale = 1.0;
  if (has(kCellName)) {
    std::array<std::uint16_t, 2> words{};
    for (std::uint16_t& word : words) reader.word(word);
    m_cellName = decodeRadix50(words);
    trimBlanks(m_cellName, TrimSide::Trailing);
  }
  if (has(kCarried)) reader.zeros(4);
  // The mask holds three bits, and any one of them brings in the word. With 0x80 alone the colour
  // is read too, but applySymbology uses it only with 0x200.
  if (has(kSymbology)) {
    std::uint16_t symbology = 0;
    reader.word(symbology);
    unpackBits16(symbology, 3, &m_lineStyle, 5, &m_weight, 8, &m_color);
  }
  if (has(kRotation)) {
    for (int i = 0; i < 4; ++i) readScaled(reader, m_rotation[i]);
  }
  if (has(kOffset)) {
    reader.plainCoordinate(m_offset.x);
    reader.plainCoordinate(m_offset.y);
    reader.plainCoordinate(m_offset.z);
  }
  return reader.status();
}

bool MsV7PatternedHatch::getHatchNormal(KyGeVector3d& normal) const {
  const MsV7Database* file = currentV7Database();
  // A pattern cell without a definition leads to no hatch and a recorded loss. This is also what
  // lets setCellPattern use the definition without asking again.
  if (has(kCellName) && !(file && file->findSharedCellDef(m_cellName))) {
    recordLoss(MsLoss::UndefinedCell, m_cellName);
    return false;
  }
  if (has(kRotation)) return normal = m_rotation.rotateVector(KyGeVector3d::kUnitZ), true;
  // Seen from above, as its angle is; so is the pattern of an outline that lies in no plane.
  if (!getOwner()->getNormal(normal)) normal = KyGeVector3d::kUnitZ;
  if (facesAway(normal)) normal = -normal;
  return true;
}

Status MsV7PatternedHatch::fillHatch(KyDbHatch& hatch, const KyGePoint3d& reference) const {
  if (Status status = applySymbology(hatch); failed(status)) return status;
  if (Status status = hatch.setPatternAngle(m_angle); failed(status)) return status;
  KyGePoint2d origin;
  // Reference point and offset are added in UORs and converted together, then expressed in the 2D
  // coordinates of the plane, for which the hatch must have its normal already.
  const KyGePoint3d place = convertPointDgn2Dwg(reference + m_offset.toVector());
  if (Status status = wcsToEcsPoint2d(place, origin, hatch.normal()); failed(status)) return status;
  if (Status status = hatch.setOriginPoint(origin); failed(status)) return status;
  return has(kCellName) ? setCellPattern(hatch) : setLinePattern(hatch);
}

Status MsV7PatternedHatch::applySymbology(KyDbHatch& hatch) const {
  const MsV7GrElement& owner = *getOwner();
  if (Status status = owner.applyColor(hatch, has(kColor) ? m_color : owner.getColor()); failed(status)) return status;
  KyDbObjectId linetype;
  if (Status status = MsV7LineStyleConverter::getLinetypeId(m_lineStyle, linetype); failed(status)) return status;
  // A line style that yields no linetype is drawn continuous.
  if (linetype.isNull()) linetype = currentV7Database()->getContinuousLinetypeId();
  if (Status status = hatch.setLinetype(linetype); failed(status)) return status;
  return hatch.setLineWeight(static_cast<std::int16_t>(convertLineWeightDgn2Dwg(m_weight)));
}

Status MsV7PatternedHatch::setLinePattern(KyDbHatch& hatch) const {
  const MsSpacedLines second{m_secondSpacing, m_secondAngle};
  // The second direction depends on its spacing alone; a second angle without one has no effect.
  return setSpacedLinePattern(hatch, {m_spacing, m_angle}, has(kSecondSpacing) ? std::optional(second) : std::nullopt);
}

Status MsV7PatternedHatch::setCellPattern(KyDbHatch& hatch) const {
  if (Status status = hatch.setPatternScale(m_scale); failed(status)) return status;
  const MsV7SharedCellDef* cell = currentV7Database()->findSharedCellDef(m_cellName);
  const MsV7GrElement* first = MsV7GrElement::cast(cell->getChild(0));
  // The colour of the cell's first element replaces the one that applySymbology has set, unless
  // the cell is view independent, so this has to come after it.
  if (first && !cell->getViewIndependent()) {
    if (Status status = getOwner()->applyColor(hatch, first->getColor()); failed(status)) return status;
  }
  MsHatchPattern pattern;
  if (Status status = cell->toDwgHatchPattern(*this, hatch, pattern); failed(status)) return status;
  return setCustomPatternOrSolid(hatch, pattern);
}
