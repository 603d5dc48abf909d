#include "text/text_styles.h"

#include "core/session/trans_context.h"
#include "platform/host/annotation/text_codes.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_tables.h"

namespace {

constexpr std::uint8_t kUsualFont = 3;
constexpr std::wstring_view kFontStylePrefix = L"dgn";

}  // namespace

KyDbObjectId findStandardDwgTextStyle() {
  KyDbObjectId style;
  KyDbDatabase* drawing = currentDwgDatabase();
  if (!drawing) return style;
  KyDbOpened<KyDbTextStyleTable> table(drawing->symbolTableId(SymbolTable::TextStyle), OpenMode::Read);
  if (table) (void)table->getAt(L"Standard", style);  // stays null without one
  return style;
}

Status loadTextStyle(const KyDbObjectId& textStyle, KyGiTextStyle& style) {
  return style.fromKyDbTextStyle(textStyle.isNull() ? findStandardDwgTextStyle() : textStyle);
}

bool isDgnFontStyle(const KyGiTextStyle& style) {
  return style.styleName().length() >= kFontStylePrefix.size() + 3 && style.styleName().startsWith(kFontStylePrefix);
}

std::uint8_t getDgnFontNumberFromDwgStyle(const KyGiTextStyle& style) {
  if (!isDgnFontStyle(style)) return kUsualFont;
  const KyString& name = style.styleName();
  unsigned number = 0;
  for (std::size_t i = kFontStylePrefix.size(); i < kFontStylePrefix.size() + 3; ++i) {
    if (name[i] < L'0' || name[i] > L'9') break;
    number = 10 * number + static_cast<unsigned>(name[i] - L'0');
  }
  return static_cast<std::uint8_t>(number);
}

KyGePoint2d measureGiText(const KyString& text, const KyGiTextStyle& style) {
  const double height = style.textSize();
  if (!style.isVertical()) return {style.extents(text, true, -1, true).x, height};
  const double letters = static_cast<double>(text.length());
  return {height * style.xScale(), letters * 1.5 * height - height};
}

Status measureDwgText(KyGePoint2d& size, double height, double widthFactor, const KyString& text,
                      const KyDbObjectId& textStyle) {
  KyGiTextStyle style;
  if (Status status = style.fromKyDbTextStyle(textStyle); failed(status)) return status;
  style.setTextSize(height);
  style.setXScale(widthFactor);
  if (Status status = style.loadStyleRec(); failed(status)) return status;
  size = measureGiText(text, style);
  return Status::Ok;
}

KyGePoint2d measureDwgFragment(const KyDbMTextFragment& fragment, bool isVertical) {
  const KyGiTextStyle style(fragment.fontName, fragment.bigFontName, fragment.height, fragment.widthFactor,
                            fragment.obliqueAngle, fragment.trackingFactor, isVertical, false, false, false, false);
  if (!fragment.text.contains(L"%%")) return measureGiText(fragment.text, style);
  std::size_t letters = 0;
  for (std::size_t at = 0; at < fragment.text.length();) {
    const bool canBeCode = fragment.text.view().substr(at).starts_with(L"%%");
    const TextCode code = canBeCode ? textCodeAt(fragment.text, at) : TextCode{};
    letters += code.length ? code.shown : 1;
    at += code.length ? code.length : 1;
  }
  return measureGiText(KyString(letters, L'0'), style);
}
