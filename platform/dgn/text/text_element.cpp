/*
 * Connects text blocks with the elements that hold them. Reading and writing both start at
 * carrierOf(), which finds the text body of an element or null. GetTextPart() hands out a copy, so
 * a changed block gets back into its element with ReplaceTextPart(); CreateElement() puts a copy
 * into a new body. Both writers number the fonts in the file of the block's model before they
 * store. The body works out the range of its text from the nominal range, and Process() passes the
 * text on one character at a time.
 */
#include "platform/dgn/text/text_element.h"

#include "platform/dgn/base/archive.h"
#include "platform/dgn/element/bodies.h"
#include "platform/dgn/file/model.h"
#include "platform/dgn/text/text_body.h"

namespace {

// Null for an invalid handle, an element without a body and a body without text, so callers need
// just one test.
DgnTextCarrier* carrierOf(const ElementHandle& handle) {
  DgnElementBody* body = handle.IsValid() ? handle.GetDescriptor()->body.get() : nullptr;
  const DgnBodyKind kind = body ? body->kind() : DgnBodyKind::None;
  const bool hasText = kind == DgnBodyKind::Text || kind == DgnBodyKind::Tag || kind == DgnBodyKind::Dimension;
  // The cast is not checked at run time. A kind may be added to the list above if its body derives
  // from DgnTextCarrier.
  return hasText ? static_cast<DgnTextCarrier*>(body) : nullptr;
}

// A tab or a closing paragraph break is a run too, so "abc" with a break after it is no longer
// single. Nor is an empty block, which has no paragraph.
bool isSingleText(const TextBlock& block) {
  const std::span<const DgnTextParagraph> paragraphs = ParagraphRange(block);
  return paragraphs.size() == 1 && paragraphs[0].runs.size() == 1 &&
         !paragraphs[0].properties.IsLineSpacingTypeOverridden();
}

// A file has a number for every font that its texts use.
void numberFonts(const TextBlock& block) {
  DgnFile* file = block.model ? block.model->GetDgnFileP() : nullptr;
  if (!file) return;
  // GetFontNumber() needs a place for its answer; the value is not used here.
  std::uint32_t number;
  for (const DgnTextParagraph& paragraph : ParagraphRange(block)) {
    for (const DgnTextRun& run : paragraph.runs) {
      for (const DgnFont* font : {&run.properties.GetFont(), run.properties.GetBigFontCP()}) {
        if (font) DgnFontManager::GetDgnFontMapP(*file)->GetFontNumber(number, *font, true);
      }
    }
  }
}

// Brings three levels together: the run gives fonts, size and flags, the block its direction and
// the paragraph its justification.
TextStringProperties propertiesOf(const TextBlock& block, const DgnTextParagraph& paragraph, const DgnTextRun& run,
                                  bool is3d) {
  TextStringProperties properties;
  // Assigns just the part that both types share; the members that TextStringProperties adds follow
  // below.
  static_cast<RunProperties&>(properties) = run.properties;
  properties.is3d = is3d;
  properties.vertical = block.properties.vertical;
  properties.backwards = block.properties.backwards;
  properties.upsideDown = block.properties.upsideDown;
  properties.justification = paragraph.properties.justification;
  return properties;
}

// From the lower left corner to the origin, as a part of the width and the height. Justifications 0 to 14 go through
// five columns, each with its top, middle and baseline; 16, 18 and so on are the lower edges of the same columns.
KyGeVector2d originWithin(std::uint32_t justification) {
  constexpr double kAlong[] = {0.0, 0.0, 0.5, 1.0, 1.0}, kUp[] = {1.0, 0.5, 0.0};
  // Justification 7 has 7 / 3 = 2 and 7 % 3 = 1, which is half the width and half the height.
  if (justification <= 14) return {kAlong[justification / 3], kUp[justification % 3]};
  // 20 gives (20 - 15) / 2 = 2, the middle column, and 24 gives 4, the last one. The limit keeps
  // larger numbers inside the table.
  return {kAlong[std::min((justification - 15) / 2, 4u)], 0.0};
}

}  // namespace

std::unique_ptr<DgnElementBody> makeTextBody() { return std::make_unique<DgnTextBody>(); }

void DgnTextBody::archive(DgnArchive& io) { io(block); }

void DgnTextBody::addToRange(KyDbExtents& range) const {
  // The origin counts even when there is no text to measure.
  range.addPoint(block.origin);
  const KyDbExtents nominal = block.GetNominalRange();
  if (nominal.isEmpty()) return;
  // Backwards text runs to the other side, so its width is taken against the direction of the
  // block.
  const double ahead = block.properties.backwards ? -1.0 : 1.0;
  const KyGeVector3d along = block.orientation.GetColumn(0) * (nominal.maxPoint().x * ahead);
  const KyGeVector3d up = block.orientation.GetColumn(1) * -nominal.minPoint().y;
  // A block without paragraphs has an empty range and has returned by now, so there is a first
  // one. Its justification places the whole block.
  const KyGeVector2d part = originWithin(ParagraphRange(block).front().properties.justification);
  const double down = block.properties.upsideDown ? 2.0 : 0.0;  // they hang from a baseline a letter below the origin
  // With a width of 8, a height of 6 and justification 7 the corner lies 4 back along the line and
  // 3 down. Upside down it is 2.5 heights, 15 down.
  const KyGePoint3d corner = block.origin - along * part.x - up * (part.y + down);
  // The text may be rotated, so two opposite corners would not be enough.
  for (const KyGeVector3d& way : {KyGeVector3d(), along, up, along + up}) range.addPoint(corner + way);
}

// A text has the one part, segment 0; for another id the block stays as it is and the answer is
// false.
bool DgnTextBody::setPart(DgnTextPartId id, const TextBlock& newBlock) {
  if (id.segment == 0) block = newBlock;
  return id.segment == 0;
}

std::vector<DgnTextPartId> ITextQuery::GetTextPartIds(const ElementHandle& handle) {
  const DgnTextCarrier* carrier = carrierOf(handle);
  return carrier ? carrier->partIds() : std::vector<DgnTextPartId>();
}

std::shared_ptr<TextBlock> ITextQuery::GetTextPart(const ElementHandle& handle, DgnTextPartId id) {
  const DgnTextCarrier* carrier = carrierOf(handle);
  const TextBlock* stored = carrier ? carrier->part(id) : nullptr;
  // The copy gets its model from the handle, so without one there is no answer either.
  if (!stored || !handle.GetDgnModelP()) return nullptr;
  auto block = std::make_shared<TextBlock>(*stored);
  block->model = handle.GetDgnModelP();
  return block;
}

DgnLibraryStatus ITextEdit::ReplaceTextPart(EditElementHandle& handle, DgnTextPartId id, const TextBlock& block) {
  DgnTextCarrier* carrier = carrierOf(handle);
  numberFonts(block);
  // Refused when the element holds no text, or when its body does not take the id.
  return refusedUnless(carrier && carrier->setPart(id, block));
}

DgnLibraryStatus TextHandlerBase::CreateElement(EditElementHandle& out, const TextBlock& block) {
  // Cleared first, so that a refused call does not leave an earlier element in the handle.
  out = {};
  if (!block.model) return DgnLibraryStatus::Refused;
  numberFonts(block);
  auto body = std::make_unique<DgnTextBody>();
  body->block = block;
  // The number of paragraphs and runs decides the type of the element; the body is the same for
  // both.
  return createDgnElement(out, isSingleText(block) ? dgnelement::kText : dgnelement::kTextNode, std::move(body),
                          block.model->Is3d(), block.model);
}

// Keeps the address of the font, which must outlive the properties.
TextStringProperties TextStringProperties::Create(const DgnFont& font, const DgnFont* bigFont, double width,
                                                  double height) {
  TextStringProperties properties;
  properties.font = &font;
  properties.bigFont = bigFont;
  properties.size = {width, height};
  return properties;
}

void ElementGraphicsOutput::Process(const ElementHandle& handle, IElementGraphicsProcessor& processor) {
  // The default id asks for the first part; an element without it draws nothing.
  const std::shared_ptr<TextBlock> block = ITextQuery::GetTextPart(handle, {});
  if (!block) return;
  KyGePoint3d origin = block->origin;
  for (const DgnTextParagraph& paragraph : ParagraphRange(*block)) {
    for (const DgnTextRun& run : paragraph.runs) {
      const CharStream* characters = run.as<CharStream>();
      if (!characters) continue;
      const TextStringProperties properties = propertiesOf(*block, paragraph, run, handle.GetElementData()->is3d());
      for (const wchar_t character : characters->text) {
        // Each character goes out as a string of its own, at a place moved on by the width in the
        // direction of the block. Unrotated, from x = 10 with a width of 2, "ab" puts a at 10 and
        // b at 12.
        processor.ProcessTextString({KyString(1, character), origin, block->orientation, properties});
        origin = origin + block->orientation.GetColumn(0) * properties.size.x;
      }
    }
  }
}
