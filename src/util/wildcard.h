// Patterns for texts:
//
//   #  a digit                  ?  any character             [a-z_]  one of a class; [~a-z_] one outside it
//   @  a letter                 *  any run of characters     ~       in first place: whatever the rest does not match
//   .  neither of the two       a blank: a run of blanks     `       the next character as it stands
#pragma once

#include "util/zl_string.h"

constexpr wchar_t kWildcardEscape = L'`';

bool matchWildcard(const ZlString& text, const ZlString& pattern, LetterCase letterCase);
