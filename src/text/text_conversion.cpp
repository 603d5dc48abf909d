#include "text/text_conversion.h"

#include "core/first_failure.h"
#include "text/format_codes.h"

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

Status convertDwgTextToMText(const KyDbText& text, TextAttachment attachment, const KyGePoint3d& location,
                             const MsQuaternion& orientation, KyDbMText& mtext) {
  FirstFailure result;
  result.add(mtext.setAttachment(attachment));
  result.add(mtext.setLocation(location));
  result.add(mtext.setNormal(orientation.rotateVector(KyGeVector3d::kUnitZ)));
  result.add(mtext.setDirection(orientation.rotateVector(KyGeVector3d::kUnitX)));
  result.add(mtext.setContents(escapeMTextContents(text.textString())));
  result.add(mtext.setTextStyle(text.textStyle()));
  result.add(mtext.setHeight(text.height()));
  result.add(mtext.setTextHeight(text.height()));
  result.add(mtext.setColor(text.color()));
  result.add(mtext.setLineSpacingStyle(LineSpacing::AtLeast));
  return result.status();
}

Status copyTextProperties(const KyDbText& source, KyDbText& destination) {
  destination.copyTextFrom(source);
  return destination.setPropertiesFrom(source);
}
