// Reader for settings files of other programs: sections and keys without regard to case, lines end in LF or CR LF.
#pragma once

#include <vector>

#include "platform/host/runtime/ky_string.h"

// Lines of the first section of that name: no blank lines, no comments (";"), no blanks at the ends and around "=".
std::vector<KyString> profileSection(const KyString& path, const KyString& section);
// Without one pair of quotes around it, at most 41 characters; empty when missing.
KyString profileString(const KyString& path, const KyString& section, const KyString& key);
