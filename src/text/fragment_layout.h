// Stacked fractions for texts that cannot stack: numerator and denominator become one piece of text, "1/2", and what
// follows on the line moves along.
#pragma once

#include <vector>

#include "platform/host/annotation/db_text.h"
#include "text/text_stacks.h"

using MsTextFragments = std::vector<KyDbMTextFragment>;

// True when the fragments hold fractions, and every one of them is a whole pair with a bar. The other two are for such
// fragments only.
bool needsFragmentLayout(const MsTextFragments& fragments, const MsTextStackTable& stacks);

// The names tell how numerator and denominator lay, not how the text runs: above each other in a text that runs across,
// and side by side in a vertical one, where nothing else has to move.
void layoutFragmentsVertical(MsTextFragments& fragments, MsTextStackTable::Alignment alignment);
void layoutFragmentsHorizontal(MsTextFragments& fragments);
