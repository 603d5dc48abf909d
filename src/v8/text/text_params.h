// How a run of text looks, and how its paragraph is laid out. Lengths are in UORs, angles in radians.
#pragma once

#include <optional>
#include <vector>

#include "text/text_stacks.h"

struct MsIndentCode;

// The value is a factor for AtLeast; else the space between the letters of two lines, or between their baselines.
enum class MsLineSpacingType : std::uint8_t { Gap = 0, Automatic = 1, Exact = 2, AtLeast = 3 };
enum class MsFractionBar : std::uint8_t { NoFraction = 0, WithoutBar = 1, Diagonal = 2, Horizontal = 3 };

inline constexpr double kLineOffset = 0.18;  // of the lines below and above letters, in letter heights

namespace dgnjustification {
constexpr std::uint16_t kLeftTop = 0, kLeftBaseline = 2, kLeftDescender = 16;
}

struct MsTextBackground {
  static constexpr std::uint32_t kOfTheView = 255;  // as a colour
  std::uint32_t color = 0;
  double scale = 1.0;  // of the letters' box: 1.5 leaves half a letter all around
};

struct MsTextParams {
  std::uint32_t textStyleId = 0;  // the file's id, 0 for none
  std::optional<std::uint32_t> bigFont;
  std::optional<double> slant;
  std::optional<double> underlineOffset;  // a text has the line when it has its distance
  std::optional<double> overlineOffset;
  std::optional<MsTextBackground> background;
  double characterSpacing = 0.0;  // from one letter to the next; 0: as the font has it
  bool bold = false;
  bool italic = false;
  bool vertical = false;
  bool backwards = false;
  bool upsideDown = false;
  MsFractionBar fractionBar = MsFractionBar::NoFraction;
  MsTextStackTable::Alignment fractionAlignment = MsTextStackTable::Alignment::Bottom;
};

struct MsTextIndentation {
  double firstLineIndent = 0.0;  // from the margin, like the others
  double paragraphIndent = 0.0;
  std::vector<double> tabStops;
  bool operator==(const MsTextIndentation&) const = default;

  // The drawing's code for the change from the paragraph before; empty when there is none. With a text height it counts
  // in that, as it must once a code with an "x" stands before it.
  KyString toDwgCode(const MsTextIndentation& before, std::optional<double> textHeight) const;
  void fromDwgCode(const MsIndentCode& code);  // what the code does not name stays
};

struct MsTextParagraph {
  MsLineSpacingType lineSpacingType = MsLineSpacingType::Gap;
  double lineSpacing = 0.0;
  bool hasOwnLineSpacing = false;
  MsTextIndentation indentation;

  // The drawing has a factor on its usual distance of lines, which either holds exactly or at least.
  void setLineSpacing(bool isAtLeast, double dwgFactor, double textHeight);
  double getDwgFactor(double textHeight) const;  // 1 in place of one that the drawing does not take
};
