// Between texts and styles: which style of the drawing an imported text gets, and what a style of the drawing means for
// a text that is exported. All of it works on the current file and drawing.
#pragma once

#include "v8/text/text_style.h"

// The style that was made for the entry, else one for its font and direction that all such texts share. The id is null
// when there is none and none was to be made.
[[nodiscard]] Status deriveDwgTextStyle(MsTextStyle& entry, KyDbObjectId& style, bool create = true);
// By the translator id of a text style, or, with 0 and with an unknown one, by font and direction.
[[nodiscard]] Status findOrCreateDwgTextStyle(KyDbObjectId& style, std::uint64_t entryId, std::uint32_t font,
                                              bool isVertical = false);
// The same by the id that the text style has in the file.
[[nodiscard]] Status findDwgTextStyleForText(KyDbObjectId& style, std::uint64_t dgnStyleId, std::uint32_t font,
                                             bool isVertical);

struct MsDwgStyleRecord : MsDgnFonts {
  const MsTextStyle* dgnStyle = nullptr;  // the entry that the style was exported as, and that the values are from
  double slant = 0.0;                     // radians
  double widthFactor = 1.0;
  bool vertical = false;
  bool overline = false;
  bool underline = false;
  bool backwards = false;
  bool upsideDown = false;
};
// A null id leaves the record as it is.
[[nodiscard]] Status readDwgTextStyle(KyDbObjectId style, MsDwgStyleRecord& record);
[[nodiscard]] Status readGiTextStyle(const KyGiTextStyle& style, MsDwgStyleRecord& record);
// Of a text's style, "Standard" for a text without.
[[nodiscard]] Status getDgnTextParamsFromDwgStyle(KyDbObjectId textStyle, MsDwgStyleRecord& record);

// The library's style for the entry, else the first of the file, which only serves as a start. Null: the file has none.
std::shared_ptr<DgnTextStyle> findDgnTextStyle(const MsTextStyle* entry, DgnFile& file);
