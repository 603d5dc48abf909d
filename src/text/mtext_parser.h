// A paragraph text of the drawing taken apart for a text node: its plain text, what stands at which place of it, and
// the runs that the node is written from.
#pragma once

#include <map>
#include <optional>
#include <vector>

#include "platform/host/annotation/db_text.h"
#include "text/format_codes.h"

class KyDbField;

struct MsParagraphFormat {
  enum class Alignment : std::uint8_t { None, Left, Center, Right, Justified, Distributed };
  std::optional<Alignment> alignment;
  bool hasLineSpacing = false;
  bool isAtLeast = false;        // lines may stand further apart
  std::optional<double> factor;  // of the line spacing
};

// Indents and tab stops as the drawing writes them: "pi-1.5,l2,t4,6"; "px..." counts in text heights.
struct MsIndentCode {
  double textHeight = 0.0;
  KyString code;
  std::vector<double> valuesOf(wchar_t letter) const;  // the numbers behind it, in drawing units
};

struct MsTextRun {
  KyDbMTextFragment fragment;  // the run's own text and origin
  KyString fieldCode;          // of the field that it shows, or shows a part of
  bool startsField = false;
  bool endsField = false;
  std::optional<MsIndentCode> indentCode;  // these three: of the place where the run ends
  std::vector<MsTextBreak> breaks;
  std::optional<MsParagraphFormat> paragraphFormat;
  std::uint32_t trailingSpaces = 0;  // at the end of the text; the drawing's layout had dropped them

  KyString ownText() const { return fragment.text.left(fragment.text.length() - trailingSpaces); }
};

struct MsTextField {
  std::size_t start = 0;  // in the plain text
  std::size_t length = 0;
  KyString code;
};

class MsTextRunRecord {
 public:
  enum class FieldOf : std::uint8_t { MText, Text };  // the contents of a single-line text hold no format codes
  // MissingObject without a text, and when the field has none.
  [[nodiscard]] Status parseDwgMText(const KyDbField* field, const KyDbMText* text, FieldOf owner = FieldOf::MText);
  // Makes runs of the next fragment that the text is laid out in.
  void addFragment(const KyDbMTextFragment& fragment);
  void collectDwgFragments(const KyDbMText& text);  // all of them

  bool isVertical = false;

  const KyString& plainText() const { return m_plainText; }
  const std::vector<MsTextRun>& runs() const { return m_runs; }
  const std::vector<MsTextField>& fields() const { return m_fields; }

  // What stands at that place of the plain text; null when nothing does.
  const MsTextField* getFieldAt(std::size_t index) const;
  const MsIndentCode* getIndentCode(std::size_t index) const { return at(m_indentCodes, index); }
  const std::vector<MsTextBreak>* getBreaks(std::size_t index) const { return at(m_breaks, index); }
  const MsParagraphFormat* getParagraphFormat(std::size_t index) const { return at(m_paragraphFormats, index); }

 private:
  friend class MsMTextContentsParser;

  template <class T>
  static const T* at(const std::map<std::size_t, T>& entries, std::size_t index) {
    const auto found = entries.find(index);
    return found == entries.end() ? nullptr : &found->second;
  }
  void setParagraphIndentCode(std::size_t index, const MsIndentCode& code);      // merged with one that is there
  void setParagraphFormat(std::size_t index, const MsParagraphFormat& format) {  // the first at a place wins
    m_paragraphFormats.try_emplace(index, format);
  }
  void appendBreaks(std::size_t index, const std::vector<MsTextBreak>& breaks);
  void moveBreaksBack(std::size_t index);  // the plain text was cut there
  void takeMarks(MsTextRun& run, std::size_t index) const;
  void takeBackBlanks(const KyDbMTextFragment& next);
  void addDroppedBlanks(const KyDbMTextFragment& next);
  void addRun(const KyDbMTextFragment& fragment, std::size_t start, std::size_t end);
  void appendTrailingBlanks();

  KyString m_plainText;
  std::size_t m_position = 0;  // characters that the runs hold
  std::vector<MsTextField> m_fields;
  std::map<std::size_t, MsIndentCode> m_indentCodes;
  std::map<std::size_t, std::vector<MsTextBreak>> m_breaks;
  std::map<std::size_t, MsParagraphFormat> m_paragraphFormats;
  std::vector<MsTextRun> m_runs;
};
