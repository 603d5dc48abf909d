// Reads the contents of a paragraph text, code by code.
#pragma once

#include "text/mtext_parser.h"

class MsMTextContentsParser {
 public:
  // The text height is what indents of a paragraph are measured in.
  MsMTextContentsParser(MsTextRunRecord& record, double textHeight) : m_record(record), m_textHeight(textHeight) {}
  // The field codes belong to the fields in the contents, in order.
  KyString parse(const KyString& contents, const std::vector<KyString>& fieldCodes);

 private:
  // Each is called at the character that says what follows, and answers where the contents go on.
  std::size_t field(std::size_t at, const std::vector<KyString>& fieldCodes);
  std::size_t controlCode(std::size_t at);
  std::size_t tabs(std::size_t at);
  std::size_t paragraphs(std::size_t at);
  std::size_t stack(std::size_t at);
  std::size_t paragraphFormat(std::size_t at);
  std::size_t asText(std::size_t at);  // an unknown or unfinished code

  void takeIndents(std::wstring_view code);
  void takeAlignment(std::wstring_view code);
  void takeLineSpacing(std::wstring_view code);

  MsTextRunRecord& m_record;
  double m_textHeight;
  std::wstring_view m_contents;
  std::wstring m_out;
  std::size_t m_stackEnd = 0;  // in the plain text: blanks inside a fraction stay at the end of a paragraph
  std::size_t m_nextFieldCode = 0;
  bool m_hasExtendedIndents = false;  // since the first code that measures in text heights
};
