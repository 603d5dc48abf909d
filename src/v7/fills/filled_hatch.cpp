/*
 * Stores a solid fill as a linkage of eight words and gives a host hatch its colour and the
 * predefined SOLID pattern. The colour index is all it keeps; normal and colour lookup come from
 * the owner, which must be set before these are asked for.
 */
#include "v7/fills/filled_hatch.h"

#include "core/session/losses.h"
#include "platform/host/entities/db_hatch.h"
#include "v7/element/fields.h"
#include "v7/element/graphic_element.h"

Status MsV7FilledHatch::read(std::uint32_t size, MsByteStream& stream) {
  if (size < 5) return Status::EndOfStream;
  MsV7FieldReader reader(stream);
  reader.zeros(4);
  reader.byte(m_color);
  return reader.status();
}

Status MsV7FilledHatch::write(MsByteStream& stream) {
  MsV7FieldWriter writer(stream);
  // Eight words, as getSizeInWords reports; the two must change together.
  for (std::uint16_t word : {0x1007, int{v7::linkage::kFill}, 0x0802, 0, int{m_color}, 0, 0, 0}) writer.word(word);
  return writer.status();
}

bool MsV7FilledHatch::getHatchNormal(KyGeVector3d& normal) const { return getOwner()->getNormal(normal); }

Status MsV7FilledHatch::fillHatch(KyDbHatch& hatch, const KyGePoint3d&) const {
  (void)getOwner()->applyColor(hatch, m_color);  // without a colour table the hatch stays by layer
  return hatch.setPattern(HatchPatternType::PreDefined, L"SOLID");
}

// A fill of the outline's own colour cannot hide it, but its pattern.
bool MsV7FilledHatch::goesBelowOutline() const {
  const MsV7GrElement& outline = getOutline();
  const auto isPattern = [](const auto& fill) { return !fill->isSolidFill(); };
  // With outline and fill both in colour 3 and no pattern among the fills, the hatch need not go
  // below.
  return outline.getColor() != m_color || std::ranges::any_of(outline.getFillLinkages(), isPattern);
}

void setSolidFill(MsV7GrElement& element, std::uint8_t color) {
  auto fill = std::make_unique<MsV7FilledHatch>(color);
  fill->setOwner(&element);
  element.fillLinkages().clear();
  element.fillLinkages().push_back(std::move(fill));
}

void replaceFillsBySolid(MsV7GrElement& element, std::uint8_t color) {
  setSolidFill(element, color);
  // Measured with the new fill in place; the fill stays on the element and only the loss is
  // recorded.
  if (element.estimateWords() > v7::kElementWordLimit) recordLoss(MsLoss::LongFill);
}
