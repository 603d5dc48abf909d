// Where the lines of a text node stand, as a paragraph text says it. Only its texts tell: other programs move them
// without their node, and the node without them.
#pragma once

#include <optional>
#include <vector>

#include "platform/host/annotation/db_text.h"
#include "platform/host/geometry/ge.h"

// Lengths are in UORs, from the origin of the node, as a reader sees them: x along the lines, y upwards. Of vertical
// text, x runs down the columns and y back to the first.
struct MsNodeText {
  KyGePoint2d start;
  double advance;                  // from one letter to the next
  double width;                    // as its letters count
  std::optional<double> measured;  // in the font of the program that wrote it, where that tells
};

struct MsNodeParagraph {
  std::vector<MsNodeText> texts;
  double letterHeight;
  double letterWidth;
  double lineSpacing;         // between the letters of two lines, as the node says
  TextAttachment attachment;  // of the point that it hangs from
  KyGePoint2d hook;           // that point, as the node says
  bool isVertical = false;
};

struct MsParagraphLayout {
  struct Gap {  // before a text
    int lines = 0;
    int blanks = 0;
    double indent = 0.0;  // of its line, in letter heights
  };
  double lineSpacingFactor;
  KyGeVector2d shift;     // from where the node says that it hangs to where it does
  std::vector<Gap> gaps;  // one for each text
};

// None when no paragraph text could show the texts where they are.
std::optional<MsParagraphLayout> layOutParagraph(const MsNodeParagraph& node);
