// Writes the runs of a text node as the contents of a paragraph text. It keeps the look that the codes so far have
// set, and writes a code wherever a run differs from it.
#pragma once

#include "v8/text/text_node.h"

class KyDbTextStyleTableRecord;
class MsFonts;

class MsMTextContents {
 public:
  // The style is that of the paragraph text, and its first run has a size.
  MsMTextContents(const MsTextNode& node, MsFonts& fonts, const KyDbTextStyleTableRecord* style);

  KyString text() const { return m_alignment + m_text; }
  bool hasFields() const { return m_hasFields; }
  bool hasFractions() const { return !m_alignment.isEmpty(); }
  double longestLine() const { return m_longestLine; }  // UORs
  static KyString codeOf(const KyCmColor& color);
  static KyString codeOfFont(const KyDbTextStyleTableRecord& style);  // up to the character set

 private:
  void addRun(const MsText& run, bool isLast);
  void addParagraph(const MsTextParagraph& paragraph);
  KyString codeOfFont(const MsText& run) const;
  void addFont(const MsText& run);
  void addSlant(const MsText& run);
  void addLines(const MsTextParams& params);
  void addColor(std::uint32_t color);
  void addSizes(const MsText& run);
  void addFraction(const MsText& run);
  bool addField(const MsFieldRecord& field);
  void addBreak(const MsText::Rare& run, bool isLast);
  void measure(const MsText& run, bool isLast);
  void addCode(const wchar_t* letter, const wchar_t* format, double value);

  const MsTextNode& m_node;
  MsFonts& m_fonts;
  KyString m_fontOfStyle;  // its code; none: the first letters say their own
  KyString m_text;
  KyString m_alignment;  // of the last fraction
  bool m_hasFields = false;
  double m_line = 0.0;
  double m_longestLine = 0.0;

  const MsText* m_before = nullptr;  // the last run that shows anything
  MsTextParagraph m_paragraph;
  bool m_countsInHeights = false;  // indents, from the first code with an "x" on
  double m_height;
  double m_widthFactor = 1.0;
  double m_slant = 0.0;
  double m_tracking = 1.0;
  bool m_isUnderlined = false;
  bool m_isOverlined = false;
};
