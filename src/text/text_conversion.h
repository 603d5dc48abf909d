// Single-line texts of the drawing that a design file can only show as a text node, and copies of texts.
#pragma once

#include "core/quaternion.h"
#include "platform/host/db_text.h"

// A single line has one style, but its letters can come from several fonts.
bool dwgTextHasMultipleFonts(const KyDbText& text);

// Makes the paragraph text of a single-line text: contents, style, size and colour. The caller knows the place.
[[nodiscard]] Status convertDwgTextToMText(const KyDbText& text, TextAttachment attachment,
                                           const KyGePoint3d& location, const MsQuaternion& orientation,
                                           KyDbMText& mtext);

// All that a text shows, and how: the destination may be an attribute or a definition.
[[nodiscard]] Status copyTextProperties(const KyDbText& source, KyDbText& destination);
