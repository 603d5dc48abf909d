/*
 * Carries elements made of components between file and memory, and gives their outline to hatches.
 * Reading settles the word count and the zero words before the components come; writing leaves the
 * count at zero, so fixWordCounts has to fill it in afterwards. An element too long for the format
 * is dealt out to several chains. The outline work rests on getComponentGap, whose gaps become
 * straight segments between the components.
 */
#include "v7/geometry/complex_element.h"

#include "core/values/byte_stream.h"
#include "core/values/tolerance.h"
#include "platform/host/entities/db_hatch.h"
#include "v7/fills/hatch_loops.h"
#include "v7/geometry/complex_chain.h"
#include "v7/geometry/coordinates.h"

namespace {

// Behind the words that count words and components stand four zero words, which some programs leave out. When linkages
// follow, the attribute index names the zero words, which belong to no linkage.
constexpr std::uint32_t kZeroWords = 4;

}  // namespace

Status MsV7ComplexGraphBase::read(MsByteStream& stream) {
  const std::uint32_t start = stream.tell();
  if (Status status = MsV7GrElement::read(stream); failed(status)) return status;
  std::uint16_t words;
  if (Status status = stream.readUInt16(words); failed(status)) return status;
  // The word read counts what stands behind it, so the words before it and the word itself are
  // added; fixWordCounts subtracts the same.
  setWordCount(v7::kCountWord + 1 + words);
  return passOverZeroWords(stream, start);
}

Status MsV7ComplexGraphBase::passOverZeroWords(MsByteStream& stream, std::uint32_t start) {
  stream.seek(start + 2 * getLinkageStart());
  if (getAttributeIndex() == 0 || stream.remaining() < 2 * kZeroWords) return Status::Ok;
  std::uint64_t words;
  if (Status status = stream.readUInt64(words); failed(status)) return status;
  // The index moves only when all eight bytes are zero: an index of 50 then becomes 54, while
  // other content leaves it at 50.
  if (words == 0) setAttributeIndex(static_cast<std::uint16_t>(getAttributeIndex() + kZeroWords));
  return Status::Ok;
}

Status MsV7ComplexGraphBase::readChild(MsByteStream& stream, bool is3D, MsV7Element*& child) {
  if (Status status = MsV7GrElement::readChild(stream, is3D, child); failed(status)) return status;
  MsV7GrElement* component = cast(child);
  // All four have to be zero: a component with nothing but a colour set keeps its level, weight
  // and style of 0.
  if (component && component->getLevel() == 0 && component->getColor() == 0 && component->getWeight() == 0 &&
      component->getLineStyle() == 0) {
    component->takeLooks(*this);
  }
  return Status::Ok;
}

Status MsV7ComplexGraphBase::write(MsByteStream& stream) {
  if (Status status = MsV7GrElement::write(stream); failed(status)) return status;
  // The first word is a placeholder for the word count, then come the number of components and the
  // zero words: the six words that estimateWords adds.
  const std::uint16_t words[] = {0, static_cast<std::uint16_t>(getComponentCount()), 0, 0, 0, 0};
  return stream.writeBytes(words, sizeof words);
}

Status MsV7ComplexGraphBase::fixWordCounts(MsByteStream& stream, std::uint32_t ownBytes, std::uint32_t linkageBytes,
                                           std::uint32_t componentBytes) {
  const std::uint32_t start = stream.tell();
  // The attribute index has to lead to the zero words, so the base class is told of linkages that
  // are eight bytes longer. Without linkages there is nothing to lead to.
  if (linkageBytes) linkageBytes += 2 * kZeroWords;
  if (Status status = MsV7GrElement::fixWordCounts(stream, ownBytes, linkageBytes, componentBytes); failed(status)) {
    return status;
  }
  stream.seek(start + 2 * v7::kCountWord);
  return stream.writeUInt16(static_cast<std::uint16_t>((ownBytes + componentBytes) / 2 - v7::kCountWord - 1));
}

MsV7Split MsV7ComplexGraphBase::splitIfOversized(MsV7Database& database, MsV7Elements& replacements,
                                                 MsV7Elements& before) {
  splitChildren(database, before);
  const bool isPreceded = !before.empty();
  if (estimateWords() <= v7::kElementWordLimit) return isPreceded ? MsV7Split::Preceded : MsV7Split::Kept;

  std::uint32_t left = 0;
  for (std::unique_ptr<MsV7Element>& component : detachChildren()) {
    const std::uint32_t words = component->estimateWords();
    // With 100 words left, a component of 150 starts a new chain and one of 80 leaves 20. For a
    // component that alone exceeds the limit, min() below stops the unsigned remainder at 0
    // instead of letting it wrap, and the next component opens another chain.
    if (replacements.empty() || words > left) {
      auto chain = std::make_unique<MsV7ComplexChain>(m_is3D);
      chain->copyHeaderProperties(*this);
      if (const MsLineStyleModifiers* record = getModifiers()) chain->modifiers() = *record;  // widths too
      // Measured after the header and the modifiers are in, as they take words from the same
      // limit.
      left = v7::kElementWordLimit - chain->estimateWords();
      replacements.push_back(std::move(chain));
    }
    left -= std::min(words, left);
    replacements.back()->addChild(std::move(component));
  }
  for (const auto& chain : replacements) chain->computeRange();
  return isPreceded ? MsV7Split::PrecededAndReplaced : MsV7Split::Replaced;
}

std::optional<MsV7ComplexGraphBase::Gap> MsV7ComplexGraphBase::getComponentGap(std::size_t component) const {
  const std::size_t count = getChildCount();
  if (component >= count) return std::nullopt;
  // The first component is compared with the last, in open chains too, so a caller that wants no
  // closing gap has to start at 1. A single component is compared with itself.
  const MsV7GrElement* before = cast(getChild(component == 0 ? count - 1 : component - 1));
  const MsV7GrElement* behind = cast(getChild(component));
  Gap gap;
  if (!before || !behind || !before->getEndPoint(gap.start) || !behind->getStartPoint(gap.end)) return std::nullopt;
  const double width = gap.start.distanceTo(gap.end);
  // Two lines round a common end alike; between a line and an arc the rounding shows.
  const double ofBefore = before->getRounding(), ofBehind = behind->getRounding();
  const double rounding = ofBefore == ofBehind ? ofBefore : ofBefore + ofBehind;
  // With roundings of 0.5 on both sides a gap has to reach 0.5001 UORs to count; with 0.25 and 0.5
  // it has to reach 0.7501.
  if (width < v7::kSmallestGap + rounding || convertLengthDgn2Dwg(width) < kTiny) return std::nullopt;
  return gap;
}

std::optional<KyGeLineSeg2d> MsV7ComplexGraphBase::componentGapSegment(std::size_t component,
                                                                       const KyGeVector3d& normal) const {
  const std::optional<Gap> gap = getComponentGap(component);
  KyGeLineSeg2d edge;
  if (!gap || failed(createGapEdge(gap->start, gap->end, m_is3D, normal, edge))) return std::nullopt;
  return edge;
}

void MsV7ComplexGraphBase::appendCurvePieces2d(std::vector<KyGeLineSeg2d>& pieces, const KyGeVector3d& normal,
                                               double elevation) const {
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    const MsV7GrElement* component = cast(getChild(i));
    if (!component) continue;
    // The segment leads to this component, so it goes in ahead of it and the pieces stay in order.
    if (const auto segment = componentGapSegment(i, normal)) pieces.push_back(*segment);
    component->appendCurvePieces2d(pieces, normal, elevation);
  }
}

Status MsV7ComplexGraphBase::collectHatchLoops(MsV7HatchLoops& loops, KyDbHatch& hatch) const {
  MsV7HatchLoop loop;
  if (Status status = appendHatchBoundary(loop, hatch); failed(status)) return status;
  loops.append(std::move(loop));
  return Status::Ok;
}

Status MsV7ComplexGraphBase::appendHatchBoundary(MsV7HatchLoop& loop, KyDbHatch& hatch) const {
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    const MsV7GrElement* component = cast(getChild(i));
    if (!component) continue;
    if (const auto segment = componentGapSegment(i, hatch.normal())) {
      loop.appendSegment(hatchloop::kExternal, segment->startPoint(), segment->endPoint());
    }
    if (Status status = component->appendHatchBoundary(loop, hatch); failed(status)) {
      // Clears what the caller had in the loop as well, so that no half boundary is left.
      loop.clear();
      return status;
    }
  }
  return Status::Ok;
}
