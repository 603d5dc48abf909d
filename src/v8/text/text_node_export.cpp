// Paragraph texts become text nodes. Where a text block cannot put the words where the drawing has them, they become a
// cell of single lines, one for each piece of the drawing's layout.
#include "common/drawing/symbol_tables.h"
#include "common/fills/hatch_setup.h"
#include "core/geometry/geometry.h"
#include "core/session/first_failure.h"
#include "core/values/colors.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/dgn/element/cells.h"
#include "platform/dgn/text/text_element.h"
#include "platform/host/entities/db_hatch.h"
#include "text/justification.h"
#include "text/text_conversion.h"
#include "v8/cells/cell.h"
#include "v8/element/area_fill.h"
#include "v8/file/database.h"
#include "v8/file/link_tree.h"
#include "v8/geometry/shape.h"
#include "v8/text/field.h"
#include "v8/text/fragment_texts.h"
#include "v8/text/style_conversion.h"
#include "v8/text/text_node.h"

namespace {

// More than indents and tab stops: a right indent, an alignment, space after or before, a line spacing.
bool isParagraphFormatOther(std::wstring_view code) {
  // Looks no further than the semicolon that ends the code, or to the end of the text without one.
  // "pi0,l2,t4;" gives false, "pi0,qc;" gives true because of its q.
  return code.substr(0, code.find(L';')).find_first_of(L"rqabs") != code.npos;
}

bool hasCodesBeyondTextBlocks(std::wstring_view contents) {
  if (contents.find(L"\n\t") != contents.npos) return true;
  // Going on two places behind each backslash skips the letter that it escapes. In two backslashes
  // followed by S the second is thus not taken for the start of a code, and the S is plain text.
  for (std::size_t at = contents.find(L'\\'); at < contents.size(); at = contents.find(L'\\', at + 2)) {
    const std::wstring_view code = contents.substr(at + 1);
    // Stacked text, and a paragraph that begins with a tab; the plain line feed before a tab was
    // looked for above.
    if (code.starts_with(L'S') || code.starts_with(L"P\t")) return true;
    if (code.starts_with(L'p') && isParagraphFormatOther(code)) return true;
  }
  return false;
}

// In the height of the whole text: empty lines and tab stops have it, and no line is lower.
void appendInTextHeight(TextBlock& block, double textHeight, void (TextBlock::*append)()) {
  // The properties are saved and put back, so that text appended later keeps its own size.
  // buildTextBlock relies on this when it does not set those of the first text again.
  const RunProperties letters = block.GetRunPropertiesForAdd();
  RunProperties gap = letters;
  gap.SetFontSize({textHeight, textHeight});
  block.SetRunPropertiesForAdd(gap);
  (block.*append)();
  block.SetRunPropertiesForAdd(letters);
}

// Whoever reads a text without breaks takes its height from the smallest letters, and lines of these would move closer.
bool needsExactLines(const MsTextRuns& runs, double textHeight) {
  bool hasSmaller = false;
  for (const std::unique_ptr<MsText>& run : runs) {
    // A hard blank says nothing about the height of a line. Any other break, or a letter above the
    // text height, settles the answer as no: with a text height of 100, runs of 100 and 60 give
    // true, runs of 100, 60 and 120 give false.
    if (run->getRare().breakCode == MsTextBreak::HardBlank) continue;
    if (run->getRare().breakCode || run->getHeight() > textHeight + kTiny) return false;
    hasSmaller |= run->getHeight() < textHeight - kTiny;
  }
  return hasSmaller;
}

}  // namespace

// ---- From a drawing.

Status MsTextNode::fromDwgEntity(const KyDbObject* object, bool& handled) {
  if (!object) return Status::MissingObject;
  if (Status status = MsGrElement::fromDwgEntity(object, handled); failed(status)) return status;
  // Cleared whatever the base class has set. Ok with handled still false means that the text was
  // not taken; only the end of takeDwgMText sets it to true.
  handled = false;
  const KyDbText* line = KyDbText::cast(object);
  const KyDbMText* paragraph = KyDbMText::cast(object);
  if (!line && !paragraph) return Status::Ok;
  MsDwgStyleRecord style;
  if (Status status = getDgnTextParamsFromDwgStyle(line ? line->textStyle() : paragraph->textStyle(), style);
      failed(status)) {
    return status;
  }
  // The same object goes in twice on purpose: takeDwgMText compares the addresses to tell a
  // paragraph text from a converted line.
  if (paragraph) return takeDwgMText(*paragraph, *paragraph, style, handled);

  // Mirroring may come from the entity or from its style. Both flags have to be known before
  // takeDwgMText, which places the text with them.
  m_params.backwards = line->isMirroredInX() || style.backwards;
  m_params.upsideDown = line->isMirroredInY() || style.upsideDown;
  // A temporary that lives only for this call. The line goes along as the entity, because the
  // field is opened from it.
  KyDbMText mtext;
  if (Status status = convertDwgTextToMText(*line, mtext, m_params.upsideDown); failed(status)) return status;
  return takeDwgMText(mtext, *line, style, handled);
}

Status MsTextNode::takeDwgMText(const KyDbMText& mtext, const KyDbEntity& entity, const MsDwgStyleRecord& style,
                                bool& handled) {
  MsDatabase* file = currentV8Database();
  if (!file || !file->getFontHeader()) return Status::MissingObject;
  const KyDbOpened<KyDbField> field = openTextField(entity);
  // With a field, its code takes the place of the contents, also for the decision whether a cell
  // is needed.
  const KyString contents = field ? KyString(field->getFieldCode(KyDbField::kValues)) : mtext.contentsText();
  if (contents.isEmpty() || !file->getActiveModel()) return Status::Ok;
  recordStruckOutWords(mtext);

  m_font = style.font;
  m_justification = convertAttachmentDwg2Dgn(mtext.attachment());
  // The height has to be converted before the line spacing is set, which is calculated with it.
  m_textHeight = convertLengthDwg2Dgn(mtext.textHeight());
  m_documentWidth = convertLengthDwg2Dgn(mtext.width());
  m_params.vertical =
      mtext.flowDirection() == TextFlow::ByStyle ? style.vertical : mtext.flowDirection() == TextFlow::TopToBottom;
  m_paragraph.setLineSpacing(mtext.lineSpacingStyle() == LineSpacing::AtLeast, mtext.lineSpacingFactor(), m_textHeight);
  m_place.setFromDwg(mtext.location(), mtext.normal(), mtext.direction(), is3d(), m_params.backwards);
  if (Status status = takeBackground(mtext); failed(status)) return status;

  const bool isLine = &entity != &mtext;
  MsTextRunRecord record;
  const auto owner = isLine ? MsTextRunRecord::FieldOf::Text : MsTextRunRecord::FieldOf::MText;
  if (failed(record.parseDwgMText(field.get(), &mtext, owner))) return Status::Ok;  // the text is not taken
  record.isVertical = m_params.vertical;
  record.collectDwgFragments(mtext);
  if (record.runs().empty()) return Status::Ok;

  // From here on the node counts as one from a drawing: createElement, toElement, toTextBlocks and
  // getRange all go by m_export. It is made only once there are runs.
  m_export = std::make_unique<Export>();
  m_export->style = style.dgnStyle;
  m_export->color = getColor();
  // A single line never becomes a cell, nor does a node whose user asked for one block.
  m_export->isCell = !isLine && !m_isForOneBlock && needsExportCell(contents, record);
  std::optional<MsTextBackground> background;
  // Taken out of the node before the runs are converted, since the converter is given this node.
  // maskCell then puts it behind all of them or gives it to the only text.
  if (m_export->isCell) background = std::exchange(m_params.background, std::nullopt);
  const auto use = m_export->isCell ? MsFragmentTexts::Use::Alone : MsFragmentTexts::Use::InBlock;
  m_export->runs = MsFragmentTexts(*this, *file->getFontHeader(), contents, use).convert(record, m_paragraph);
  if (background) {
    if (Status status = maskCell(mtext, *background); failed(status)) return status;
  }
  // Can be decided only now, because it compares the heights of the converted runs.
  if (m_paragraph.lineSpacingType == MsLineSpacingType::AtLeast && needsExactLines(m_export->runs, m_textHeight)) {
    m_paragraph.setLineSpacing(false, m_paragraph.lineSpacing, m_textHeight);
  }
  if (field && m_fieldLinks) linkFields(*file);
  getRange();
  handled = true;
  return Status::Ok;
}

Status MsTextNode::takeBackground(const KyDbMText& mtext) {
  if (!mtext.backgroundFillOn()) return Status::Ok;
  // The colour of the view is the preset and stays if the drawing uses its background colour;
  // otherwise the fill colour replaces it.
  MsTextBackground background{.color = MsTextBackground::kOfTheView};
  if (!mtext.useBackgroundColorOn()) {
    KyCmColor color;
    if (Status status = mtext.getBackgroundFillColor(color); failed(status)) return status;
    if (Status status = convertColorDwg2Dgn(color, background.color); failed(status)) return status;
  }
  const Status status = mtext.getBackgroundScaleFactor(background.scale);
  m_params.background = background;
  return status;
}

// One behind all texts of a cell: those of each would cover the letters of its neighbours. It has the form of a wipeout
// where it shows the background.
Status MsTextNode::maskCell(const KyDbMText& mtext, const MsTextBackground& background) {
  const auto isText = [](const std::unique_ptr<MsText>& run) { return !run->getRare().breakCode; };
  // A single text carries the background itself. With a mask there would be two children, and
  // exportAsCell could no longer write the text without a cell.
  if (std::ranges::count_if(m_export->runs, isText) == 1) {
    (*std::ranges::find_if(m_export->runs, isText))->params().background = background;
    return Status::Ok;
  }
  KyArray<KyGePoint3d> box;  // its upper corners, then the lower ones
  if (Status status = mtext.getBoundingPoints(box); failed(status)) return status;
  // What the scale adds on each side: a scale of 1.5 with a text height of 2 gives a gap of 1.
  const double gap = (background.scale - 1.0) * mtext.textHeight();
  const KyGeVector3d along = mtext.direction() * gap, up = mtext.normal().crossProduct(mtext.direction()) * gap;
  // The lower corners are swapped, so that the outline runs round the box instead of crossing
  // itself; the first corner is repeated to close it.
  const std::vector<KyGePoint3d> corners{box[0] - along + up, box[1] + along + up, box[3] + along - up,
                                         box[2] - along - up, box[0] - along + up};
  return background.color == MsTextBackground::kOfTheView ? wipeBehind(corners) : fillBehind(corners, mtext);
}

Status MsTextNode::wipeBehind(const std::vector<KyGePoint3d>& corners) {
  std::vector<KyGePoint3d> outline;
  // The corners come in units of the drawing and need the global origin added. fillBehind leaves
  // them as they are, since its hatch is converted as a whole.
  for (const KyGePoint3d& corner : corners) outline.push_back(convertPointDwg2Dgn(corner, GlobalOrigin::Add));
  auto shape = std::make_unique<MsShape>(is3d());
  shape->setPoints(outline);
  shape->setColor(MsTextBackground::kOfTheView);
  MsAreaFill& fill = shape->getOrCreateAreaFill();
  fill.isSolid = true;
  fill.fillColor = MsTextBackground::kOfTheView;
  shape->getRange();
  m_export->mask = std::move(shape);
  return Status::Ok;
}

// As a hatch of the drawing: a filled shape would come back with an outline of its own, which the hatch follows.
Status MsTextNode::fillBehind(const std::vector<KyGePoint3d>& corners, const KyDbMText& mtext) {
  KyDbHatch hatch;
  KyCmColor color;
  std::vector<KyGePoint2d> outline;
  FirstFailure result;
  // Comes first, so that the colour and normal set below replace those taken over from the text.
  result.add(hatch.setPropertiesFrom(mtext));
  result.add(mtext.getBackgroundFillColor(color));
  result.add(hatch.setColor(color));
  result.add(hatch.setNormal(mtext.normal()));
  // The distance of the text's plane from the origin, along the normal: with a normal of (0, 0, 1)
  // and corners at z = 5 it is 5.
  hatch.setElevation(mtext.normal().dotProduct(corners.front().toVector()));
  result.add(setSolidPattern(hatch));
  result.add(wcsToEcsPoints2d(corners, outline, mtext.normal()));
  // One zero bulge for each vertex, so all edges are straight. The outline has to be filled by
  // then, as it gives their number.
  result.add(hatch.appendLoop(hatchloop::kExternal, outline, std::vector<double>(outline.size())));
  if (failed(result.status())) return result.status();
  auto area = std::make_unique<MsCell>(is3d());
  bool handled = false;
  const Status status = area->fromDwgEntity(&hatch, handled);
  // A hatch that the cell does not take leaves the text without a mask, and that is no failure.
  if (succeeded(status) && handled) m_export->mask = std::move(area);
  return status;
}

void MsTextNode::linkFields(MsDatabase& file) {
  // The link is stored under the element's id, so a node without one gets the next id of the file
  // first.
  if (getElementId() == 0) setElementId(file.nextElementId());
  file.getActiveModel()->getLinkTreeCache().setFieldRecord(getElementId(),
                                                           std::make_shared<MsFieldLink>(getElementId()));
}

bool MsTextNode::needsExportCell(const KyString& contents, const MsTextRunRecord& record) const {
  if (hasCodesBeyondTextBlocks(contents)) return true;
  // Relies on the numbering: all justifications up to kLeftBaseline are on the left, and the left
  // descender is the one outside that range. Text that is not on the left stays in a block only if
  // it is a single run.
  const bool isLeft =
      m_justification <= dgnjustification::kLeftBaseline || m_justification == dgnjustification::kLeftDescender;
  return !isLeft && record.runs().size() != 1;
}

void MsTextNode::getRange() {
  if (!m_export) return;  // one that was read has the file's
  std::vector<KyGePoint3d> corners;
  for (const std::unique_ptr<MsText>& run : m_export->runs) {
    if (run->getRare().breakCode) continue;
    run->getRange();
    // Two opposite corners are enough for each run. If there are only breaks, the range stays as
    // it was.
    corners.insert(corners.end(), {run->range().lowPoint(), run->range().highPoint()});
  }
  if (!corners.empty()) setRange(MsElementRange::around(corners));
}

// ---- To a file.

// Whoever holds the node may have given it another colour since it was filled.
void MsTextNode::passOnColor() {
  for (const std::unique_ptr<MsText>& run : m_export->runs) {
    // If the entity had colour 3 and the node now has 5, runs of 3 become 5 and a run of 7 keeps
    // its own. The new colour is then remembered, so that a later call finds these runs again.
    if (run->getColor() == m_export->color) run->setColor(getColor());
  }
  m_export->color = getColor();
}

// Has to come before toElement, which finishes what is prepared here. As a cell it uses up the
// runs, so it works once for each node.
Status MsTextNode::createElement(EditElementHandle& handle, DgnModelRef& model) {
  if (!m_export) return Status::InvalidInput;
  return m_export->isCell ? exportAsCell(handle, model) : buildTextBlock(model, m_export->block);
}

void MsTextNode::addPiece(std::unique_ptr<MsGrElement> piece) {
  // takeLooks would replace the colour, and pieces may differ in it, so it is kept and put back.
  const std::uint32_t own = piece->getColor();
  piece->takeLooks(*this);
  piece->setColor(own);
  addChild(std::move(piece));
}

Status MsTextNode::exportAsCell(EditElementHandle& handle, DgnModelRef& model) {
  passOnColor();
  // The mask is added first, so that it precedes the texts that it has to lie behind.
  if (m_export->mask) addPiece(std::move(m_export->mask));
  for (std::unique_ptr<MsText>& run : std::exchange(m_export->runs, {})) {
    if (run->getRare().breakCode) continue;
    run->setTextStyle(m_export->style);
    addPiece(std::move(run));
  }
  if (getChildCount() == 1) {  // a cell would get another one around it on every further trip
    // The only child leaves the node and is kept as the piece; toElement finds it there and lets
    // it write itself.
    m_export->piece = releaseChildren();
    return m_export->piece.front()->createElement(handle, model);
  }
  for (std::size_t i = 0; i < getChildCount(); ++i) {  // so that the lines follow the colour of their block
    MsText* text = MsText::cast(getChild(i));
    // The mask is no MsText, so the cast gives null and it keeps its colour. Runs with a colour of
    // their own keep it too.
    if (text && text->getColor() == getColor()) text->setColor(kDgnByCell);
  }
  MstnCellHeaderHandler::CreateCellElement(handle, kAnonymousBlock, m_place.origin, {}, is3d(), &model);
  return handle.IsValid() ? Status::Ok : Status::InvalidInput;
}

Status MsTextNode::toElement(EditElementHandle& handle) {
  if (!m_export) return Status::InvalidInput;
  // Three ways lead here: a single piece writes itself, a block is turned into an element now, and
  // a cell already has its header from createElement. All of them then get the common properties
  // of the base class.
  if (!m_export->piece.empty()) {
    if (Status status = m_export->piece.front()->toElement(handle); failed(status)) return status;
  } else if (!m_export->isCell) {
    // The block is given up here, so a second call, or one without createElement, ends as
    // InvalidInput.
    const std::shared_ptr<TextBlock> block = std::exchange(m_export->block, nullptr);
    if (!block) return Status::InvalidInput;
    if (failed(TextHandlerBase::CreateElement(handle, *block))) return Status::DgnLibraryFailed;
  }
  if (Status status = MsGrElement::toElement(handle); failed(status)) return status;
  DgnDisplayHeader header = handle.GetDisplayHeader();  // only the header: the runs keep their colours
  header.color = getColor();
  handle.SetDisplayHeader(header);
  return Status::Ok;
}

// A node that was read from a file adds nothing and still returns Ok. Otherwise a block is built
// whatever isCell says, so setForOneBlock belongs before fromDwgEntity.
Status MsTextNode::toTextBlocks(std::vector<std::shared_ptr<TextBlock>>& blocks, DgnModelRef& model) {
  if (!m_export) return Status::Ok;
  std::shared_ptr<TextBlock> block;
  if (Status status = buildTextBlock(model, block); failed(status)) return status;
  blocks.push_back(std::move(block));
  return Status::Ok;
}

Status MsTextNode::buildTextBlock(DgnModelRef& model, std::shared_ptr<TextBlock>& block) {
  if (Status status = createTextBlock(m_export->style, m_params, m_place, model, block); failed(status)) return status;
  // Without wrapping, the width is left as the new block has it.
  if (wrapsLines()) {
    TextBlockProperties properties = block->GetProperties();
    properties.SetDocumentWidth(m_documentWidth);
    block->SetProperties(properties);
  }
  // These properties hold for what is appended afterwards, so they have to be set before the first
  // run. The colours too are passed on before any run hands over its look.
  setParagraphProperties(*block, m_paragraph);
  passOnColor();

  // A break looks like the text before it; those at the start like the first.
  const auto isText = [](const std::unique_ptr<MsText>& run) { return !run->getRare().breakCode; };
  const auto first = std::ranges::find_if(m_export->runs, isText);
  // Without any text there is no look for the breaks, and the block is returned with nothing in
  // it.
  if (first == m_export->runs.end()) return Status::Ok;
  if (Status status = (*first)->setRunProperties(*block); failed(status)) return status;
  for (const std::unique_ptr<MsText>& run : m_export->runs) {
    const MsText::Rare& rare = run->getRare();
    if (isText(run)) {
      // The first text had its properties set before the loop, and they still hold, because breaks
      // put back what they change.
      if (Status status = run == *first ? Status::Ok : run->setRunProperties(*block); failed(status)) return status;
      run->appendFragment(*block);
    } else if (rare.breakCode == MsTextBreak::Paragraph) {
      // The break still belongs to the paragraph that it ends, so the properties of the next one
      // are set after it. Every paragraph break has to carry them: they are used without a check.
      appendInTextHeight(*block, m_textHeight, &TextBlock::AppendParagraphBreak);
      setParagraphProperties(*block, *rare.paragraph);
    } else if (rare.breakCode == MsTextBreak::Tab) {
      appendInTextHeight(*block, m_textHeight, &TextBlock::AppendTab);
    } else {
      // The remaining kind of break is the hard blank: a space at which no line wraps, in the look
      // of the text before it.
      block->AppendText(L"\u00A0");
    }
  }
  return Status::Ok;
}

void MsTextNode::setParagraphProperties(TextBlock& block, const MsTextParagraph& paragraph) const {
  IndentationData indents = IndentationData::Create();
  indents.SetFirstLineIndent(paragraph.indentation.firstLineIndent);
  indents.SetParagraphIndent(paragraph.indentation.paragraphIndent);
  indents.SetTabStops(paragraph.indentation.tabStops);
  // Starts from the block's current properties, so what is not set here is kept. The justification
  // is the node's and thus the same for all paragraphs; spacing and indents are those of each.
  ParagraphProperties properties = block.GetParagraphPropertiesForAdd();
  properties.SetJustification(m_justification);
  properties.SetLineSpacingType(static_cast<std::uint32_t>(paragraph.lineSpacingType));
  properties.SetLineSpacingValue(paragraph.lineSpacing);
  properties.SetIndentation(indents);
  block.SetParagraphPropertiesForAdd(properties);
}
