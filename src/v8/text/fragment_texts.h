// Makes the runs of a text node from the fragments that the drawing lays a paragraph text out in. Each has its look and
// its place in the design, so that it can stand in a text block as well as alone.
#pragma once

#include "text/mtext_parser.h"
#include "v8/text/text.h"

class MsFonts;
class MsTextNode;

using MsTextRuns = std::vector<std::unique_ptr<MsText>>;

KyString fontNameOf(const KyDbMTextFragment& fragment);  // as fonts are resolved by

class MsFragmentTexts {
 public:
  // Alone, a run is only what stands at its place: no part of a field, no half of a fraction without the other.
  enum class Use : bool { InBlock, Alone };
  MsFragmentTexts(const MsTextNode& node, MsFonts& fonts, const KyString& contents, Use use);

  // The paragraph is that of the whole text, and comes back as its first.
  MsTextRuns convert(const MsTextRunRecord& record, MsTextParagraph& paragraph);

 private:
  MsText& makeTextFromFragment(const KyDbMTextFragment& fragment, KyString text);
  void takeFonts(const KyDbMTextFragment& fragment, MsText& text) const;
  void addField(const MsTextRun& run);
  void addStack(const MsTextStackTable::Stack& stack, const MsTextRun& top, const MsTextRun& bottom);
  void addTrailingBlanks(const MsTextRun& run);
  void appendRunBreaks(const std::vector<MsTextBreak>& breaks);
  void changeParagraph(const MsIndentCode* indents, const MsParagraphFormat* format);

  const MsTextNode& m_node;
  MsFonts& m_fonts;
  Use m_use;
  MsTextStackTable m_stacks;
  MsTextParagraph m_paragraph;
  MsTextRuns m_runs;
};
