// A dimension style of a design file becomes one of the drawing.
#include "v8/dimstyle/dim_style_import.h"

#include "common/dimensions/dimension_geometry.h"
#include "core/session/trans_context.h"
#include "core/values/tolerance.h"
#include "platform/host/database/db_tables.h"
#include "v8/dimstyle/arrowhead_cells.h"
#include "v8/dimstyle/dim_style.h"
#include "v8/file/database.h"
#include "v8/file/dictionary.h"
#include "v8/file/file_header.h"
#include "v8/tables/line_style.h"
#include "v8/text/font.h"
#include "v8/text/text_style.h"

namespace {

// The comparison is absolute, so sizes count as equal only when they lie within kTiny of each
// other, however large they are.
bool differ(double a, double b) { return std::abs(a - b) > kTiny; }

}  // namespace

// Colour, line type and weight are written only where the style overrides them; otherwise the host
// keeps what it has. A failed conversion returns at once, with the settings before it already
// written.
Status MsDimStyleImport::applyDimensionLine() const {
  if (m_style.dimLineColorOverride) {
    KyCmColor color;
    if (Status status = convertColorDgn2Dwg(m_style.dimLineColor, color); failed(status)) return status;
    m_host.setDimclrd(color);
  }
  if (m_style.dimLineStyleOverride) {
    KyDbObjectId linetype;
    if (Status status = getDwgLinetypeId(m_style.dimLineStyle, linetype); failed(status)) return status;
    m_host.setDimltype(linetype);
  }
  if (m_style.dimLineWeightOverride) m_host.setDimlwd(convertLineWeightDgn2Dwg(m_style.dimLineWeight));
  m_host.setDimsd1(false);
  m_host.setDimsd2(false);
  // A stack offset of zero means that none is set, and the lines of a stack then stand 2.5 text
  // heights apart: 6250 UORs for a text of 2500, before conversion. The sign of an offset is
  // dropped.
  const bool hasOffset = std::abs(m_style.stackOffset) >= kTiny;
  m_host.setDimdli(hasOffset ? std::abs(convertLengthDgn2Dwg(m_style.stackOffset)) : sizeOf(2.5));
  return m_host.setDimdle(0.0);
}

Status MsDimStyleImport::applyExtensionLines() const {
  if (m_style.extensionLineColorOverride) {
    KyCmColor color;
    if (Status status = convertColorDgn2Dwg(m_style.extensionLineColor, color); failed(status)) return status;
    m_host.setDimclre(color);
  }
  if (m_style.extensionLineStyleOverride) {
    KyDbObjectId linetype;
    if (Status status = getDwgLinetypeId(m_style.extensionLineStyle, linetype); failed(status)) return status;
    // The record has one line style for both extension lines, the host a line type for each.
    m_host.setDimltex1(linetype);
    m_host.setDimltex2(linetype);
  }
  if (m_style.extensionLineWeightOverride) m_host.setDimlwe(convertLineWeightDgn2Dwg(m_style.extensionLineWeight));
  const auto [isFirstHidden, isSecondHidden] = m_style.areExtensionLinesHidden();
  m_host.setDimse1(isFirstHidden);
  m_host.setDimse2(isSecondHidden);
  m_host.setDimtofl(m_style.joinWhenTextOutside);
  m_host.setDimexe(sizeOf(m_style.extensionExtend));
  // sizeOf returns an absolute value, so copysign puts the sign back, which marks lines of a fixed
  // length. An offset of -0.5 with a text height of 2500 arrives as the converted length of 1250
  // UORs, negative. The last argument is the text height itself.
  applyExtensionOffset(m_host, std::copysign(sizeOf(m_style.extensionOffset), m_style.extensionOffset), sizeOf(1.0));
  return Status::Ok;
}

// A host text style with a fixed height would overrule that of the dimension, whatever the scale. One without takes it.
bool MsDimStyleImport::needsOwnTextStyle(const MsTextStyle* entry) const {
  const bool isFixed = entry && std::abs(entry->getHeight()) >= kTiny;
  // Only a scale that the style sets itself counts here; the scale of the model is looked at
  // separately below.
  const double scale = m_style.extras && m_style.extras->useScale ? std::abs(m_style.extras->scale) : 1.0;
  // A fixed height is compared as it is before the scale: 5000 in the text style at a scale of 2
  // gives 2500 and agrees with a text height of 2500. An entry without a height takes the style's
  // own and cannot differ. A missing entry gives 0, so that any overridden height of real size
  // differs. The lower bound keeps a scale of 0 from dividing.
  const double height = isFixed ? entry->getHeight() / std::max(scale, kTiny) : entry ? m_style.textHeight : 0.0;
  const double width = entry ? height * entry->getWidthFactor() : 0.0;
  const bool isScaledByModel = m_model.getUseAnnotationScale() && m_style.extras && !m_style.extras->useScale &&
                               differ(std::abs(m_model.getAnnotationScale()), 1.0);
  // Style number 0 names no text style that could be shared. A fixed height also rules out sharing
  // when the model's annotation scale is at work, because the text would not follow that scale.
  return m_style.textStyleNumber == 0 || (m_style.textHeightOverride && differ(m_style.textHeight, height)) ||
         (m_style.textWidthOverride && differ(m_style.textWidth, width)) || (isScaledByModel && isFixed);
}

// Arial, under the number that the file has for it.
std::uint32_t MsDimStyleImport::defaultFont() const {
  std::uint32_t number = 1025;
  MsFonts* fonts = m_file.getFontHeader();
  // The name is looked up only when the file finds no font under the number. A failed lookup is
  // not reported, and the caller gets whatever the number then holds.
  if (fonts && !fonts->findOrCreateByNumber(number)) (void)fonts->resolveFontName(L"Arial", number);
  return number;
}

Status MsDimStyleImport::applyTextStyle() const {
  const MsTextStyles* textStyles = m_file.getTextStyleHeader();
  const MsTextStyle* entry = textStyles ? textStyles->findByStyleNumber(m_style.textStyleNumber) : nullptr;
  std::uint32_t font = entry ? entry->getFontNumber() : 0;
  if (m_style.textStyleNumber == 0) font = m_style.textFont ? m_style.textFont : defaultFont();
  // Stays true in the first two branches below, where the font is chosen apart from the text
  // style's entry. Only when the font of the entry stands do height, width and scale decide.
  bool needsOwn = true;
  if (!m_style.textFontOverride && m_style.textFont == 0) {
    font = defaultFont();
  } else if (m_style.textFontOverride && m_style.textFont != font) {
    font = m_style.textFont;
  } else {
    needsOwn = needsOwnTextStyle(entry);
  }

  KyDbObjectId textStyle;
  if (needsOwn) {
    if (Status status = dimensionTextStyleForFont(font, textStyle); failed(status)) return status;
  } else if (entry) {
    m_file.findDwgIdForElement(entry->getElementId(), textStyle);
  }
  // A null id is no error: the host's style keeps the text style that it has.
  return textStyle.isNull() ? Status::Ok : m_host.setDimtxsty(textStyle);
}

Status MsDimStyleImport::applyText() const {
  if (Status status = applyTextStyle(); failed(status)) return status;
  if (m_style.textColorOverride) {
    KyCmColor color;
    if (Status status = convertColorDgn2Dwg(m_style.textColor, color); failed(status)) return status;
    m_host.setDimclrt(color);
  }
  m_host.setDimtxt(sizeOf(1.0));
  // The host draws a box around the text when the gap is negative, so the sign carries textBoxed
  // and the size carries the margin.
  m_host.setDimgap(m_style.textBoxed ? -sizeOf(m_style.textMargin) : sizeOf(m_style.textMargin));
  m_host.setDimtih(m_style.textHorizontal);
  m_host.setDimtoh(m_style.textHorizontal);
  const DimNoteSettings* notes = m_style.findNoteSettings();
  // Without note settings the code is 0, which puts the text above the line if the style has
  // extras.
  const std::uint8_t aboveCode = notes ? notes->textAboveCode : 0;
  if (m_style.textInline) {
    m_host.setDimtad(0);
  } else if (m_style.extras && aboveCode <= 2) {
    // Code 0 becomes DIMTAD 1, codes 1 and 2 become DIMTAD 2. Without extras, or with a higher
    // code, DIMTAD stays as it was.
    m_host.setDimtad(aboveCode == 0 ? 1 : 2);
  }
  applyJustification(m_host, static_cast<DimJustification>(m_style.textJustification));
  // DIMTMOVE 1 draws a leader to a text that was moved, 2 moves it without one. For a text in its
  // usual place the setting is left alone.
  if (m_style.isTextMoved) m_host.setDimtmove(m_style.movedTextLeader ? 1 : 2);
  if (m_style.arrowOrientation == arrowplace::kTextInside) m_host.setDimtix(true);
  return Status::Ok;
}

void MsDimStyleImport::applyScale() const {
  // Without extras DIMSCALE is left alone. With them the style's own scale goes before the
  // model's, and a model that does not use its annotation scale counts as 1.
  if (!m_style.extras) return;
  const double ofModel = m_model.getUseAnnotationScale() ? m_model.getAnnotationScale() : 1.0;
  m_host.setDimscale(std::abs(m_style.extras->useScale ? m_style.extras->scale : ofModel));
}

namespace {

// The host makes its own arrowheads one arrow size long when they are first named. Those of the file have the size that
// they had in another drawing, and take the place of the host's when they come first.
void makeOwnArrowheads(KyDbDimSettings& host, const MsDatabase& file) {
  // Naming an arrowhead is what makes its block, but it changes DIMBLK too. The old block is put
  // back after each name, so that only the blocks remain.
  const KyDbObjectId present = host.dimblk();
  forEachArrowheadName([&](const wchar_t* name) {
    const MsSharedCellDef* cell = file.getDictionary().findSharedCellDefByName(name);
    if (!cell || !isOwnArrowhead(*cell, file)) return;
    host.setDimblk(name);
    host.setDimblk(present);
  });
}

DimArrowhead arrowheadOfCell(const KyString& cell, const MsTerminatorBlocks& blocks) {
  const auto found = blocks.find(cell);
  // A cell that has no block gives a default DimArrowhead and no error.
  return found == blocks.end() ? DimArrowhead() : found->second;
}

}  // namespace

// A terminator that is a cell is looked up among the blocks built for the file's cells. The
// others, and numbers that findTerminator does not know, get an arrowhead by number and form.
DimArrowhead MsDimStyleImport::findArrowhead(std::uint8_t terminator, const MsTerminatorBlocks& blocks) const {
  const DimSymbol* symbol = m_style.findTerminator(terminator);
  return symbol && symbol->isCell() ? arrowheadOfCell(symbol->cellName, blocks)
                                    : DimArrowhead{.name = arrowheadName(terminator, m_style.arrowheadForm)};
}

DimArrowhead MsDimStyleImport::findLeaderArrowhead(const MsTerminatorBlocks& blocks) const {
  const DimNoteSettings* notes = m_style.findNoteSettings();
  if (!notes) return findArrowhead(terminator::kArrow, blocks);
  // The number for a note's cell is 5, beyond the table of findTerminator, which ends at 4. It
  // must be caught here, or the cell would never be looked up.
  if (notes->noteTerminator != dimterminator::kNoteCell) return findArrowhead(notes->noteTerminator, blocks);
  // A cell without a name is the filled arrow, beside terminators that are something else.
  return notes->noteTerminatorMode == dimterminator::kKindCell ? arrowheadOfCell(m_style.noteTerminatorCellName, blocks)
                                                               : findArrowhead(terminator::kArrow, blocks);
}

Status MsDimStyleImport::applyArrowheads(const MsTerminatorBlocks& blocks) const {
  // The default terminatorHeight of 0.5 gives an arrow of 1.5 text heights, or 3750 UORs for a
  // text of 2500.
  m_host.setDimasz(sizeOf(3.0 * m_style.terminatorHeight));
  // The centre size is a length in UORs and not in text heights, so it does not go through sizeOf.
  m_host.setDimcen(convertLengthDgn2Dwg(m_style.centerSize));
  // The host heeds separate blocks for the two ends only while DIMSAH is on.
  m_host.setDimsah(true);
  // Index 0 is template 1, whose pair of terminators stands for the whole style.
  const DimStyleTemplate linear = m_style.getTemplate(0);
  for (const auto& [end, head] : {std::pair{DimArrowEnd::First, findArrowhead(linear.firstTerminator, blocks)},
                                  {DimArrowEnd::Second, findArrowhead(linear.secondTerminator, blocks)},
                                  {DimArrowEnd::Leader, findLeaderArrowhead(blocks)}}) {
    if (Status status = setArrowhead(m_host, end, head); failed(status)) return status;
  }
  if (m_host.dimblk1() != m_host.dimblk2()) return Status::Ok;
  m_host.setDimsah(false);  // so that a user changes both by DIMBLK alone
  m_host.setDimblk(m_host.dimblk1());
  return Status::Ok;
}

Status MsDimStyle::toDwgEntity(std::unique_ptr<KyDbObject>& object) {
  MsDatabase* file = currentV8Database();
  if (!file) return Status::MissingObject;
  // Relative sizes are multiplied by the text height, so a height of zero would make them all
  // vanish. The record itself is changed, and finishDwgObject relies on it later.
  if (std::abs(textHeight) < kTiny) {
    const MsDgnFileHeader* header = file->getFileHeader();
    textHeight = header && header->getUorScale() > kTiny ? header->getUorScale() : kDefaultTextHeight;
  }
  auto style = std::make_unique<KyDbDimStyleTableRecord>();
  if (Status status = style->setName(file->legalizeDimStyleName(getName(), NameSide::Host)); failed(status)) {
    return status;
  }
  // The caller's pointer is set only once the name is accepted; after a failure it is as before.
  object = std::move(style);
  return Status::Ok;
}

Status MsDimStyle::finishDwgObject(KyDbObject& object) {
  auto* host = KyDbDimStyleTableRecord::cast(&object);
  MsDatabase* file = currentV8Database();
  MsModel* model = file ? file->getActiveModel() : nullptr;
  const MsModelSettings* settings = model ? model->getSettings() : nullptr;
  if (!host || !settings) return Status::MissingObject;

  // Has to come before applyArrowheads, since naming an arrowhead there would let the host make
  // its own block first.
  makeOwnArrowheads(*host, *file);
  MsTerminatorBlocks blocks;
  if (Status status = buildTerminatorBlocks(*this, blocks); failed(status)) return status;
  // A style without a name gets no restore record, which is filed under the host's name.
  if (!getName().isEmpty()) {
    if (Status status = writeRestoreRecord(host->name()); failed(status)) return status;
  }
  const MsDimStyleImport import(*this, *host, *file, *settings);
  if (Status status = import.applyDimensionLine(); failed(status)) return status;
  if (Status status = import.applyExtensionLines(); failed(status)) return status;
  if (Status status = import.applyText(); failed(status)) return status;
  import.applyScale();
  // Has to come before applyTolerance: both can set DIMTOLJ, and the value for tolerances must
  // win.
  if (Status status = import.applyUnits(); failed(status)) return status;
  import.applyAffixes();
  import.applyTolerance();
  return import.applyArrowheads(blocks);
}
