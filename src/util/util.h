// Whether two paths name the same file, however they are spelled: with variables, as URLs, through a mapped drive or a
// share. The rest of the module asks isSameFile of core/session/support_files.h; this room knows nothing of
// conversions.
//
//   same_file.h     the test itself, and the one spelling of a path that it falls back on
//   path_text.h     what the text of a path tells without asking the system
//   shares.h        drives and shares: from a drive path to a UNC path and back
//   path_caches.h   which computers answer and how files are spelled, remembered for a while
//   ping.h          the echo request behind that
//   file_map.h      what is known of a file, however its path is spelled
//   util_state.h    all that the room remembers between calls
//   zl_string.h     the room's text type; wildcard.h: its patterns
#pragma once

#include "util/same_file.h"
