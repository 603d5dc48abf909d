// Single-line texts of the drawing that a design file can only show as a text node.
#pragma once

#include "platform/host/annotation/db_field.h"
#include "platform/host/annotation/db_text.h"

KyDbOpened<KyDbField> openTextField(const KyDbObject& text);  // for reading; empty when the text has none

// A single line has one style, but its letters can come from several fonts.
bool dwgTextHasMultipleFonts(const KyDbText& text);
// An element of one line cannot show it: it has fields, several fonts, or lines at some of its letters only.
bool needsTextNode(const KyDbText& text);

// Makes the paragraph text that shows the same at the same place, with the values of its fields. For V8 it hangs on its
// lower left corner, and the node that is made of it mirrors about that point; its letters run the usual way here. For
// V7 it keeps the text's alignment, and one that is mirrored is seen from behind.
[[nodiscard]] Status convertDwgTextToMText(const KyDbText& text, KyDbMText& mtext, bool isUpsideDown);
[[nodiscard]] Status convertDwgTextToMTextV7(const KyDbText& text, KyDbMText& mtext);

// What no design file has: fields that follow anything else than its own properties, and a line through words.
void recordFixedField(const KyDbObject& text);  // nothing for a text without one
void recordStruckOutWords(const KyDbMText& paragraph);
