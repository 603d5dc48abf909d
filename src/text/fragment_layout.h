// Stacked fractions for texts that cannot stack: numerator and denominator become one piece of text, "1/2", and what
// follows on the line moves along.
#pragma once

#include <vector>

#include "platform/host/db_text.h"
#include "text/text_stacks.h"

using MsTextFragments = std::vector<KyDbMTextFragment>;

// True when the fragments hold fractions, and every one of them is a whole pair with a bar.
bool needsFragmentLayout(const MsTextFragments& fragments, const MsTextStackTable& stacks);

// The fragments lie in a plane parallel to the world's; the text runs along the x axis turned by the rotation, and z is
// where they come to lie. The first serves vertical texts, whose other fragments keep their places.
void layoutFragmentsHorizontal(MsTextFragments& fragments, double rotation, double z);
void layoutFragmentsVertical(MsTextFragments& fragments, double rotation, MsTextStackTable::Alignment alignment,
                             double z);
