/*
 * Converts text elements of design files to drawing texts and back, stores them, and splits those
 * that are too long. In memory the letters are wide, in the file they are bytes of a code page, so
 * limits count bytes and sizes count letters. The place holds the corner where the letters begin;
 * the alignment offset leads from there to the point that the justification names. Whatever
 * changes the size or the letters therefore moves the place to keep that point. The range does not
 * follow by itself: computeRange must run last.
 */
#include "v7/annotation/text.h"

#include "core/session/first_failure.h"
#include "core/session/losses.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/annotation/db_attribute.h"
#include "platform/host/geometry/ge.h"
#include "platform/system/code_pages.h"
#include "text/format_codes.h"
#include "text/text_placement.h"
#include "text/text_styles.h"
#include "v7/element/fields.h"
#include "v7/file/database.h"
#include "v7/fills/hatch_loops.h"

namespace {

constexpr std::size_t kLongestText = 255;  // bytes that an element holds

// Stands for the plus-minus sign 0xB1 in design files, where the code page has this letter.
constexpr std::wstring_view kPlusMinus = L"\xC8";

// Fonts of design files have symbols in the place of these letters.
struct Symbol {
  std::wstring_view dwg;
  std::wstring_view dgn;
};
constexpr Symbol kSymbols[] = {{L"%%c", L"~"},      {L"%%C", L"~"},      {L"\x2205", L"~"}, {L"\x2300", L"~"},
                               {L"\\U+2205", L"~"}, {L"\\U+2300", L"~"}, {L"%%d", L"^"},    {L"%%D", L"^"},
                               {L"\xB0", L"^"},     {L"%%p", L"\xB1"},   {L"%%P", L"\xB1"}, {L"%%%", L"%"}};

// Replacements go to a new string and are not scanned again: "%%%%c" gives "%%c", not a diameter
// sign, because "%%%" is used up as one percent sign first. "45%%d" gives "45^".
KyString withSymbols(const KyString& text) {
  KyString shown;
  for (std::wstring_view rest = text.view(); !rest.empty();) {
    const auto symbol = std::ranges::find_if(kSymbols, [rest](const Symbol& one) { return rest.starts_with(one.dwg); });
    const bool isPlain = symbol == std::end(kSymbols);
    shown += isPlain ? rest.substr(0, 1) : symbol->dgn;
    rest.remove_prefix(isPlain ? 1 : symbol->dwg.size());
  }
  return shown;
}

std::string encodeText(const KyString& text, std::size_t limit = std::string::npos) {
  std::string bytes = wideToBytes(text, kProcessPage, limit);
  // Two of these letters mean the sign as well. In a double-byte page they are one letter of another kind, as they are
  // in one without the letter that stands for the sign.
  constexpr std::string_view kTwice = "\xA8\xA8";
  // As many bytes as letters means that each letter took one byte, so a pair found here cannot be
  // half of a longer letter.
  const bool hasSign = bytes.find(kTwice) != std::string::npos && bytes.size() == std::min(text.length(), limit) &&
                       fitsCodePage(kPlusMinus);
  for (std::size_t at = 0; hasSign && (at = bytes.find(kTwice, at)) != std::string::npos;) {
    bytes.replace(at, 2, "\xC8");
  }
  return bytes;
}

}  // namespace

std::unique_ptr<MsV7Text> MsV7Text::create(bool is3D) {
  if (is3D) return std::make_unique<MsV7Text3D>();
  return std::make_unique<MsV7Text2D>();
}

void MsV7Text::convertSpecialCharacters(const KyString& text) {
  m_text = text;
  // Plain ASCII without the two letters that begin codes needs no conversion.
  const auto isPlain = [](wchar_t letter) { return letter < 0x80 && letter != L'%' && letter != L'\\'; };
  if (std::all_of(text.begin(), text.end(), isPlain)) return;
  m_text = withSymbols(convertDwgFormatCodes(convertLetterCodes(text, kProcessPage)).text);
  // A page without the letter that stands for this sign has the sign itself.
  if (m_text.contains(L"\xB1") && fitsCodePage(kPlusMinus)) m_text.replace(L"\xB1", kPlusMinus);
  if (!fitsCodePage(m_text)) recordTextLoss(MsLoss::LostLetters, text);  // as the drawing has it
}

// The letters, justification, direction and place must be set before, since the alignment offset
// and the fit depend on them. Length and height come without signs; mirroring is given apart.
// Mirrored both ways is the same as turned by 180 degrees, so then the place turns and both
// multipliers stay positive.
void MsV7Text::setTextSize(double length, double height, Mirrored mirrored, Shrinks shrinks) {
  if (mirrored.inX && mirrored.inY) {
    m_place.turnAround();
    mirrored = {};
  }
  m_lengthMultiplier = (mirrored.inX ? -length : length) * v7::kTextSizeUnit;
  m_heightMultiplier = (mirrored.inY ? -height : height) * v7::kTextSizeUnit;
  // Moves the column back by half a letter, so that it is centered on the point: a length of 10
  // moves it by -5.
  if (m_attributes.isVertical) m_place.move({-0.5 * getLength(), 0.0, 0.0});
  if (const double fit = fitTextSize(length, height, m_text); fit < 1.0) {
    const KyGeVector3d before = getAlignmentOffset();
    m_lengthMultiplier *= fit;
    m_heightMultiplier *= fit;
    // Keeps the alignment point still. If the offset shrinks from (50, 10) to (40, 8), the start
    // moves by (10, 2); on the baseline the 2 is dropped, so that horizontal text stays on its
    // line.
    KyGeVector3d shift = before - getAlignmentOffset();
    if (shrinks == Shrinks::OnBaseline && !m_attributes.isVertical) shift.y = 0.0;
    m_place.move(shift);
  }
}

// Letters that the page lacks are replaced by way of bytes, which can change how many there are.
// The start then moves so that the alignment point stays.
void MsV7Text::replaceLostLetters() {
  if (fitsCodePage(m_text)) return;
  const KyGeVector3d before = getAlignmentOffset();
  m_text = bytesToWide(wideToBytes(m_text));
  m_place.move(before - getAlignmentOffset());
}

// ---- The file.

template <class Io>
void MsV7Text::fields(Io& io, std::uint8_t& byteCount) {
  io.byte(m_font);
  io.byte(m_justification);
  io.truncated(m_lengthMultiplier);
  io.truncated(m_heightMultiplier);
  m_place.fields(io);
  io.byte(byteCount);
  io.byte(m_enterDataCount);
}

Status MsV7Text::read(MsByteStream& stream) {
  if (Status status = MsV7GrElement::read(stream); failed(status)) return status;
  MsV7FieldReader reader(stream);
  std::uint8_t byteCount = 0;
  fields(reader, byteCount);
  return failed(reader.status()) ? reader.status() : readV7Letters(stream, byteCount, m_text);
}

Status MsV7Text::write(MsByteStream& stream) {
  if (Status status = MsV7GrElement::write(stream); failed(status)) return status;
  const std::string bytes = encodeText(m_text, kLongestText);
  // The limit of 255 makes the count fit in its byte. The count leaves out the filling: 5 bytes
  // are written as 6, and 4 as 4.
  auto byteCount = static_cast<std::uint8_t>(bytes.size());
  MsV7FieldWriter writer(stream);
  fields(writer, byteCount);
  if (failed(writer.status())) return writer.status();
  // The 0 at the end of the string fills the last word.
  return stream.writeBytes(bytes.c_str(), (byteCount + 1u) & ~1u);
}

Status MsV7Text::readLinkage(std::uint32_t size, std::uint8_t header, std::uint16_t id, MsByteStream& stream) {
  if (id == v7::linkage::kTextAttributes) return m_attributes.read(size, stream);
  return MsV7GrElement::readLinkage(size, header, id, stream);
}

Status MsV7Text::writeLinkages(MsByteStream& stream) {
  if (Status status = MsV7GrElement::writeLinkages(stream); failed(status)) return status;
  if (Status status = m_attributes.write(stream); failed(status) || m_oleItemNumber == 0) return status;
  for (int twice = 0; twice < 2; ++twice) {
    // The words that are not named here are 0, so each of the two copies takes 16 bytes.
    const std::uint16_t words[8] = {0xB007, v7::linkage::kOleObject, m_oleItemNumber};
    if (Status status = stream.writeBytes(words, sizeof words); failed(status)) return status;
  }
  return Status::Ok;
}

std::uint32_t MsV7Text::estimateWords() const {
  // Counted in bytes of the page, not letters, and rounded up to words: 5 bytes take 3 words.
  const auto bytes = static_cast<std::uint32_t>(encodeText(m_text).size());
  return MsV7GrElement::estimateWords() + (is3D() ? 20 : 12) + (bytes + 1) / 2 + m_attributes.getLinkageWords();
}

// Leads from the start to the opposite corner, in the axes of the text. Four letters of length 10
// and height 12 give (40, 12), or (10, -48) for a column, which runs down. Mirrored sizes turn the
// signs.
KyGeVector3d MsV7Text::getExtent() const {
  const auto letters = static_cast<double>(m_text.length());
  if (m_attributes.isVertical) return {getLength(), -letters * getHeight(), 0.0};
  return {letters * getLength(), getHeight(), 0.0};
}

// All four corners go through the place, because the box of rotated text is wider than its start
// and end show.
void MsV7Text::computeRange() {
  const KyGeVector3d extent = getExtent();
  KyDbExtents range;
  for (double x : {0.0, extent.x}) {
    for (double y : {0.0, extent.y}) range.addPoint(getOrigin() + m_place.toDesign({x, y, 0.0}));
  }
  KyGePoint3d low = range.minPoint();
  KyGePoint3d high = range.maxPoint();
  // A 2D text has no height in space, so its range covers all 32-bit values of z.
  if (!is3D()) low.z = -2147483648.0, high.z = 2147483647.0;
  setRange(low, high);
}

MsV7Split MsV7Text::splitIfOversized(MsV7Database&, MsV7Elements& replacements, MsV7Elements&) {
  constexpr std::size_t kMostBytesOfALetter = 4;
  // 255 / 4 is 63, and 63 letters of four bytes take 252, so shorter texts are kept without
  // encoding them.
  if (m_text.length() <= kLongestText / kMostBytesOfALetter || encodeText(m_text).size() <= kLongestText) {
    return MsV7Split::Kept;
  }
  const KyGeVector3d letter = m_attributes.isVertical ? KyGeVector3d{0.0, -getHeight(), 0.0}  //
                                                      : KyGeVector3d{getLength(), 0.0, 0.0};
  std::size_t start = 0;
  std::size_t bytes;
  do {  // behind a full piece always comes another
    std::size_t end = start;
    for (bytes = 0; end < m_text.length(); ++end) {
      const std::size_t more = encodeText(m_text.mid(end, 1)).size();
      // A letter is never cut in two: after 254 bytes a letter of two bytes goes to the next
      // piece, and this one does not count as full.
      if (bytes + more > kLongestText) break;
      bytes += more;
    }
    std::unique_ptr<MsV7Text> piece = copyWithText(m_text.mid(start, end - start));
    // Each copy begins at the place of the whole text, so it moves by all letters before it: the
    // piece from letter 255 moves by 510 if a letter is 2 long.
    piece->m_place.move(letter * static_cast<double>(start));
    piece->computeRange();
    replacements.push_back(std::move(piece));
    // 300 letters of one byte give pieces of 255 and 45. 510 letters give two full pieces and an
    // empty one, since the last full piece asks for another.
    start = end;
  } while (start < m_text.length() || bytes == kLongestText);
  return MsV7Split::Replaced;
}

// Gives the copy this text's looks, linkages, place and sizes but not a range for its new letters;
// the caller computes that.
std::unique_ptr<MsV7Text> MsV7Text::copyWithText(const KyString& text) const {
  std::unique_ptr<MsV7Text> copy = create(is3D());
  copy->takeLooks(*this);
  for (const MsV7DatabaseLinkage& linkage : getDatabaseLinkages()) copy->addDatabaseLinkage(linkage);
  if (const MsV7IdRecord* record = getIdRecord()) copy->setIdRecord(*record);
  copy->m_font = m_font;
  copy->m_justification = m_justification;
  copy->m_lengthMultiplier = m_lengthMultiplier;
  copy->m_heightMultiplier = m_heightMultiplier;
  copy->m_place = m_place;
  copy->m_attributes = m_attributes;
  copy->m_text = text;
  return copy;
}

Status MsV7Text::collectHatchLoops(MsV7HatchLoops& loops, KyDbHatch& hatch) const {
  return appendAsLoop(*this, hatch, loops);
}

Status MsV7Text::appendHatchBoundary(MsV7HatchLoop& loop, KyDbHatch& hatch) const {
  // A 3D text gives its own four corners, turned as it is. A 2D text gives its range, which is an
  // upright and larger box if the text is rotated, so the range must be up to date. Both outlines
  // repeat the first corner to close the loop.
  if (is3D()) {
    const KyGeVector3d extent = getExtent();
    std::vector<KyGePoint3d> outline;
    for (const KyGeVector3d& corner :
         {KyGeVector3d(), {extent.x, 0, 0}, {extent.x, extent.y, 0}, {0, extent.y, 0}, KyGeVector3d()}) {
      outline.push_back(getOrigin() + m_place.toDesign(corner));
    }
    return appendStraightEdges<KyGePoint3d>(loop, hatchloop::kExternal, outline, hatch);
  }
  const KyGePoint3d low = getRangeLow(), high = getRangeHigh();
  const KyGePoint2d outline[] = {{low.x, low.y}, {high.x, low.y}, {high.x, high.y}, {low.x, high.y}, {low.x, low.y}};
  return appendStraightEdges<KyGePoint2d>(loop, hatchloop::kExternal, outline, hatch);
}

// ---- From a drawing.

Status MsV7Text::fromDwgEntity(const KyDbObject* object, bool& handled) {
  handled = false;
  if (!object) return Status::MissingObject;
  if (Status status = MsV7GrElement::fromDwgEntity(object, handled); failed(status) || !handled) return status;
  // The base class has set this to true, but the text counts as handled only when takeDwgText gets
  // to its end. Ok with false means that nothing was taken.
  handled = false;
  const KyDbText* text = KyDbText::cast(object);
  if (!text) return Status::Ok;
  KyGiTextStyle style;
  if (Status status = loadTextStyle(text->textStyle(), style); failed(status)) return status;
  // An attribute definition becomes a text that shows its tag, not its default value.
  const KyDbAttributeDefinition* definition = KyDbAttributeDefinition::cast(text);
  const KyString& string = definition ? definition->tag() : text->textString();
  if (convertDwgFormatCodes(string).isUnderlined) style.setUnderlined(true);
  // Without this the angle of the style would win in takeDwgText over that of the text, as it does
  // for a style that comes through fromDwgTextWithStyle.
  style.setObliquingAngle(0.0);  // the text has its own
  return takeDwgText(*text, string, style, handled);
}

Status MsV7Text::fromDwgTextWithStyle(const KyDbText& text, const KyGiTextStyle& style, bool& handled) {
  if (Status status = MsV7GrElement::fromDwgEntity(&text, handled); failed(status) || !handled) return status;
  handled = false;
  return takeDwgText(text, text.textString(), style, handled);
}

Status MsV7Text::takeDwgText(const KyDbText& text, const KyString& string, const KyGiTextStyle& style, bool& handled) {
  if (text.height() < kTiny) return Status::Ok;
  KyString typeface;
  bool bold, italic;
  int charset, pitch, family;
  if (Status status = style.font(typeface, bold, italic, charset, pitch, family); failed(status)) return status;

  // Comes first, as the fit and the alignment in setTextSize count the converted letters.
  convertSpecialCharacters(string);
  if (m_text.isEmpty()) return Status::Ok;
  const double height = convertLengthDwg2Dgn(text.height());
  m_font = getDgnFontNumberFromDwgStyle(style);
  m_justification = convertTextJustDwg2Dgn(textModesOf(text));
  m_attributes.isVertical |= style.isVertical();
  if (std::abs(text.oblique()) > kTiny) m_attributes.setSlant(text.oblique());
  if (style.obliquingAngle() > kTiny) m_attributes.setSlant(style.obliquingAngle());
  if (style.isUnderlined()) m_attributes.setUnderlineSpacing(height);
  if (!isDgnFontStyle(style)) recordLostFont(typeface.isEmpty() ? style.fileName() : typeface);
  const bool isOverlined = style.isOverlined() || convertDwgFormatCodes(string).isOverlined;
  recordLostLooks({.bold = bold, .italic = italic, .overlined = isOverlined});

  const MsV7TextPlace::Seen seen = m_place.setFromDwg(text.position(), text.normal(), text.rotation());
  const bool upsideDown = text.isMirroredInY() || style.isUpsideDown();
  // Seen from behind, a text appears upside down, so the two cancel out: an upside-down text seen
  // from behind is not mirrored in y.
  setTextSize(height * text.widthFactor(), height,
              {.inX = text.isMirroredInX() || style.isBackward(),
               .inY = upsideDown != (seen == MsV7TextPlace::Seen::FromBehind)},
              Shrinks::AroundPoint);
  replaceLostLetters();
  computeRange();
  handled = true;
  return Status::Ok;
}

// ---- To a drawing.

Status MsV7Text::toDwgEntity(std::unique_ptr<KyDbObject>& object) {
  // A text without height or length gives Ok and no object. A failure leaves the object null too,
  // since it is handed over only at the end.
  object.reset();
  const double height = std::abs(getHeight());
  const double length = std::abs(getLength());
  if (height < kTiny || length < kTiny) return Status::Ok;
  MsV7Database* file = currentV7Database();
  if (!file) return Status::Busy;
  KyDbObjectId style;
  if (Status status = file->createTextStyleForFont(m_font, m_attributes.isVertical, style); failed(status)) {
    return status;
  }

  auto text = std::make_unique<KyDbText>();
  FirstFailure result;
  result.add(text->setTextStyle(style));
  result.add(text->setHeight(convertLengthDgn2Dwg(height)));
  result.add(text->setWidthFactor(std::clamp(length / height, kLeastDwgWidthFactor, kMostDwgWidthFactor)));
  result.add(text->setOblique(m_attributes.hasSlant ? limitDwgOblique(m_attributes.slant) : 0.0));
  result.add(text->setTextString(applyUnderlineOverlineCodes(m_text, m_attributes.hasUnderline, false)));
  result.add(m_place.orientDwgText(*text));
  result.add(text->mirrorInX(m_lengthMultiplier < 0.0));
  result.add(text->mirrorInY(m_heightMultiplier < 0.0));
  result.add(alignDwgText(*text));
  if (failed(result.status())) return result.status();
  // The drawing text does not get the spacing, so it is recorded as a loss: 2 between letters of
  // height 10 gives a factor of 1.2.
  recordLostSpacing(m_text, 1.0 + m_attributes.spacing() / height);

  std::unique_ptr<KyDbObject> made = std::move(text);
  if (Status status = MsV7GrElement::toDwgEntity(made); failed(status)) return status;
  object = std::move(made);
  return Status::Ok;
}

KyGeVector3d MsV7Text::getAlignmentOffset() const {
  // As many letters as the drawing will show.
  const auto letters = static_cast<double>(hostShownCharacters(m_text));
  const bool isVertical = m_attributes.isVertical;
  // A line is one letter high and as long as all its letters; a column is one letter wide and as
  // high as all of them.
  const KyGeVector2d offset =
      computeAlignmentOffset(convertTextJustDgn2Dwg(m_justification), isVertical,
                             (isVertical ? 1.0 : letters) * getLength(), (isVertical ? letters : 1.0) * getHeight());
  return {offset.x, offset.y, 0.0};
}

Status MsV7Text::alignDwgText(KyDbText& text) const {
  const MsTextModes modes = convertTextJustDgn2Dwg(m_justification);
  const KyGePoint3d point = m_place.toDwg(getOrigin() + m_place.toDesign(getAlignmentOffset()));
  FirstFailure result;
  result.add(text.setHorizontalMode(modes.horizontal));
  result.add(text.setVerticalMode(modes.vertical));
  // Which point counts depends on the modes, so they are set before this question.
  result.add(text.hasDefaultAlignment() ? text.setPosition(point) : text.setAlignmentPoint(point));
  return result.status();
}
