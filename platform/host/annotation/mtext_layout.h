// Lays out a paragraph text: format codes become pieces of one font and size, pieces lines, lines a box.
#pragma once

#include "platform/host/annotation/db_text.h"

class MTextLayout {
 public:
  MTextLayout(const KyDbMText& text, std::wstring_view contents);

  struct Piece {
    KyDbMTextFragment fragment;  // without its place
    double x = 0.0;              // of the left end of its baseline: along the text's direction, from its location
    double y = 0.0;              // upwards
  };
  const std::vector<Piece>& pieces() const { return m_pieces; }  // in the order of the contents

  struct Box {
    double left = 0.0, right = 0.0, bottom = 0.0, top = 0.0;
  };
  const Box& box() const { return m_box; }

 private:
  struct Format {  // what codes change; a closing brace brings the outer one back
    double height = 1.0;
    double widthFactor = 1.0;
    double tracking = 1.0;
    double oblique = 0.0;
    KyCmEntityColor color;
    KyString fontName;
    KyString bigFontName;
    KyString typeface;
    bool isBold = false;
    bool isItalic = false;
    bool isUnderlined = false;
    bool isOverlined = false;
    int stackAlignment = 0;  // 0 bottom, 1 middle, 2 top
  };
  struct Paragraph {
    wchar_t alignment = 0;  // l, c, r; 0 = as the attachment says
    double firstIndent = 0.0;
    double indent = 0.0;
    std::vector<double> tabs;
    double spacing = 1.0;  // factor on the distance of lines
  };
  struct Line {
    std::size_t firstPiece = 0;
    double end = 0.0;
    double height = 0.0;  // of the tallest letters
    double spacing = 1.0;
    wchar_t alignment = 0;
  };

  void interpret(std::wstring_view contents);
  std::size_t interpretCode(std::wstring_view contents, std::size_t at);
  std::size_t interpretStack(std::wstring_view contents, std::size_t at);
  void setFormat(wchar_t letter, std::wstring_view value);
  void setFont(bool isFile, std::wstring_view value);
  void setParagraph(std::wstring_view value);

  double cellWidth() const;
  void show(std::wstring_view characters, std::size_t cells = 1);
  void showStackHalf(std::wstring_view text, bool isTop, double x, double lift);
  Piece& openPiece();
  void toNextTab();
  void endParagraph();
  void breakLine();
  void trimBlanks(std::size_t end);
  void endLine();
  double lineStart(bool isFirst) const { return m_paragraph.indent + (isFirst ? m_paragraph.firstIndent : 0.0); }
  void place(const KyDbMText& text);
  void placeColumns(const KyDbMText& text);

  double m_textHeight;
  double m_wrapWidth;
  bool m_isSpacingExact;
  bool m_isVertical = false;
  Format m_format;
  std::vector<Format> m_outerFormats;
  Paragraph m_paragraph;
  double m_indentUnit = 1.0;

  std::vector<Piece> m_pieces;
  std::vector<Line> m_lines;
  Line m_line;                 // the one being filled
  double m_x = 0.0;            // where its next character goes
  bool m_isPieceOpen = false;  // the last piece takes more characters
  struct Break {               // behind the last blank of the line
    std::size_t piece = 0;
    std::size_t character = 0;
    double x = 0.0;
    bool isPossible = false;
  } m_break;
  Box m_box;
};
