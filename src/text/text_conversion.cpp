#include "text/text_conversion.h"

#include "core/session/first_failure.h"
#include "core/session/losses.h"
#include "platform/host/annotation/db_field.h"
#include "platform/host/geometry/ge.h"
#include "text/format_codes.h"
#include "text/text_placement.h"
#include "text/text_styles.h"

namespace {

KyString shownString(const KyDbText& text) {
  const KyDbOpened<KyDbField> field = openTextField(text);
  const wchar_t* values = field ? field->getFieldCode(KyDbField::kValues) : nullptr;
  return values ? KyString(values) : text.textString();
}

// The location is that of the text's position; the caller moves it.
Status takeLine(const KyDbText& text, TextAttachment attachment, KyDbMText& mtext) {
  // Only the style of a paragraph text says how wide its letters are and how they lean, unless its codes do.
  const KyString look = KyString().format(L"\\W%f;\\Q%f;", text.widthFactor(), text.oblique() * 180.0 / kPi);
  FirstFailure result;
  result.add(mtext.setNormal(text.normal()));
  result.add(mtext.setRotation(text.rotation()));
  result.add(mtext.setContents(look + convertLineToMTextContents(shownString(text))));
  result.add(mtext.setTextStyle(text.textStyle()));
  result.add(mtext.setFlowDirection(TextFlow::ByStyle));
  result.add(mtext.setHeight(text.height()));
  result.add(mtext.setTextHeight(text.height()));
  result.add(mtext.setColor(text.color()));
  result.add(mtext.setLineSpacingStyle(LineSpacing::AtLeast));
  result.add(mtext.setAttachment(attachment));
  result.add(mtext.setLocation(text.position()));
  return result.status();
}

// Where the first letter stands decides, not the alignment point: the two kinds of text measure from it differently.
KyGeVector3d fromFirstLetter(const KyDbMText& mtext) {
  KyGeVector3d way;
  mtext.explodeFragments(
      [&](const KyDbMTextFragment& first) { return way = mtext.location() - first.location, false; });
  return way;
}

KyString withoutFieldMarks(KyString values) {
  for (const wchar_t* mark : {L"%<", L">%"}) values.replace(mark, L"");
  return values;
}

}  // namespace

KyDbOpened<KyDbField> openTextField(const KyDbObject& text) {
  KyDbField* field = nullptr;
  if (text.hasFields()) (void)text.getField(L"TEXT", field, OpenMode::Read);  // stays null
  return KyDbOpened<KyDbField>(field);
}

bool dwgTextHasMultipleFonts(const KyDbText& text) {
  // Every font has the letters of ASCII. Only others, which can stand as codes too, may come from a second one.
  const auto isPlain = [](wchar_t letter) { return letter < 0x80 && letter != L'%'; };
  if (std::all_of(text.textString().begin(), text.textString().end(), isPlain)) return false;

  KyDbMText paragraph;
  if (failed(paragraph.setContents(escapeMTextContents(text.textString())))) return false;
  if (failed(paragraph.setTextStyle(text.textStyle()))) return false;
  KyString font;
  bool several = false;
  paragraph.explodeFragments([&](const KyDbMTextFragment& fragment) {
    const KyString& name = !fragment.fontName.isEmpty()      ? fragment.fontName
                           : !fragment.bigFontName.isEmpty() ? fragment.bigFontName
                                                             : fragment.typeface;
    several = !font.isEmpty() && name != font;
    if (font.isEmpty()) font = name;
    return !several;
  });
  return several;
}

bool needsTextNode(const KyDbText& text) {
  return text.hasFields() || isLinedInPart(text.textString()) || dwgTextHasMultipleFonts(text);
}

Status convertDwgTextToMText(const KyDbText& text, KyDbMText& mtext, bool isUpsideDown) {
  if (Status status = takeLine(text, TextAttachment::BottomLeft, mtext); failed(status)) return status;
  return mtext.setLocation(text.position() + fromFirstLetter(mtext) * (isUpsideDown ? -1.0 : 1.0));
}

Status convertDwgTextToMTextV7(const KyDbText& text, KyDbMText& mtext) {
  if (Status status = takeLine(text, convertTextModesToAttachment(textModesOf(text)), mtext); failed(status)) {
    return status;
  }
  KyGiTextStyle style;
  if (Status status = loadTextStyle(text.textStyle(), style); failed(status)) return status;
  const KyGeVector3d along = mtext.direction() * (text.isMirroredInX() || style.isBackward() ? -1.0 : 1.0);
  const KyGeVector3d up =
      mtext.normal().crossProduct(mtext.direction()) * (text.isMirroredInY() || style.isUpsideDown() ? -1.0 : 1.0);
  FirstFailure result;
  result.add(mtext.setNormal(along.crossProduct(up)));
  result.add(mtext.setDirection(along));
  result.add(mtext.setLocation(text.position() + fromFirstLetter(mtext)));
  return result.status();
}

void recordFixedField(const KyDbObject& text) {
  const KyDbOpened<KyDbField> field = openTextField(text);
  if (!field) return;
  KyString shown = withoutFieldMarks(field->getFieldCode(KyDbField::kValues));
  shown.replace(L"\\P", L" ");
  recordTextLoss(MsLoss::FixedField, shown);
}

void recordStruckOutWords(const KyDbMText& paragraph) {
  const KyDbOpened<KyDbField> field = openTextField(paragraph);
  const KyString contents = field ? KyString(field->getFieldCode(KyDbField::kValues)) : paragraph.contentsText();
  const std::wstring_view text = contents.view();
  for (std::size_t at = 0; at < text.size(); ++at) {
    const std::wstring_view code = text.substr(at, 2);
    if (code == L"%<") at = std::min(text.find(L">%", at), text.size());  // a value, which can hold "C:\Kitchen"
    if (!code.starts_with(L'\\')) continue;
    ++at;
    if (code != L"\\K") continue;
    const std::wstring_view words = text.substr(at + 1);
    recordTextLoss(MsLoss::StruckOutWords, withoutFieldMarks(KyString(words.substr(0, words.find_first_of(L"\\}")))));
  }
}
