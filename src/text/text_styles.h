// Text styles of the drawing, and how large texts are in them.
#pragma once

#include "platform/host/annotation/db_text.h"
#include "platform/host/runtime/gi.h"

KyDbObjectId findStandardDwgTextStyle();  // of the current drawing; null when it has none

// The style of a text, the standard one for a text without.
[[nodiscard]] Status loadTextStyle(const KyDbObjectId& textStyle, KyGiTextStyle& style);

// Styles that stand for a font of a design file are named after its number: "dgn042". Others have font 3.
std::uint8_t getDgnFontNumberFromDwgStyle(const KyGiTextStyle& style);
bool isDgnFontStyle(const KyGiTextStyle& style);

// Width and height of a line. Vertical text is as wide as a letter and as high as its column.
KyGePoint2d measureGiText(const KyString& text, const KyGiTextStyle& style);
KyGePoint2d measureDwgFragment(const KyDbMTextFragment& fragment, bool isVertical);

// ---- No conversion calls these.
[[nodiscard]] Status measureDwgText(KyGePoint2d& size, double height, double widthFactor, const KyString& text,
                                    const KyDbObjectId& textStyle);
