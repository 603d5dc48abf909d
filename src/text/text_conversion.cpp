#include "text/text_conversion.h"

#include "core/session/first_failure.h"
#include "platform/host/annotation/db_field.h"
#include "text/format_codes.h"
#include "text/text_placement.h"

namespace {

KyString shownString(const KyDbText& text) {
  KyDbField* field = nullptr;
  if (text.hasFields() && succeeded(text.getField(L"TEXT", field, OpenMode::Read))) {
    const KyDbOpened<KyDbField> opened(field);
    if (const wchar_t* values = opened->getFieldCode(KyDbField::kValues)) return values;
  }
  return text.textString();
}

}  // namespace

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

Status convertDwgTextToMText(const KyDbText& text, KyDbMText& mtext) {
  // Only the style of a paragraph text says how wide its letters are and how they lean, unless its codes do.
  const KyString look =
      KyString().format(L"\\W%f;\\Q%f;", text.widthFactor(), text.oblique() * 180.0 / std::numbers::pi);
  FirstFailure result;
  result.add(mtext.setNormal(text.normal()));
  result.add(mtext.setRotation(text.rotation()));
  result.add(mtext.setContents(look + escapeMTextContents(shownString(text))));
  result.add(mtext.setTextStyle(text.textStyle()));
  result.add(mtext.setFlowDirection(TextFlow::ByStyle));
  result.add(mtext.setHeight(text.height()));
  result.add(mtext.setTextHeight(text.height()));
  result.add(mtext.setColor(text.color()));
  result.add(mtext.setLineSpacingStyle(LineSpacing::AtLeast));
  if (failed(result.status())) return result.status();

  // Where the first letter stands decides, not the alignment point: the two kinds of text measure from it differently.
  result.add(mtext.setAttachment(convertTextModesToAttachment(textModesOf(text))));
  result.add(mtext.setLocation(text.position()));
  mtext.explodeFragments([&](const KyDbMTextFragment& first) {
    result.add(mtext.setLocation(text.position() + (text.position() - first.location)));
    return false;
  });
  return result.status();
}

Status copyTextProperties(const KyDbText& source, KyDbText& destination) {
  destination.copyTextFrom(source);
  return destination.setPropertiesFrom(source);
}
