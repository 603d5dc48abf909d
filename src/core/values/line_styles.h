// Linetypes for the line styles of design files, also for the named ones that files use without defining them.
#pragma once

#include "platform/host/database/db_object.h"

enum class DgnFileKind : int { V7 = 0, V8 = 1 };

// 1 to 26, or 0 for a name that is not built in.
int getBuiltInIndex(const KyString& dgnName);
[[nodiscard]] Status createBuiltInLinetype(const KyString& dgnName, const KyString& linetypeName,
                                           KyDbObjectId& linetype, DgnFileKind kind);

// The linetype of a standard line style, "DGN1" to "DGN7"; any other number is a solid line. The unit scales the dashes
// of one that has to be made.
[[nodiscard]] Status generateStandardLinetype(double dashUnit, std::uint32_t lineStyle, KyDbObjectId& linetype);

enum class LinetypeSearch : bool { CreateWhenMissing, LookUpOnly };
// The definition is the name of the file's own table entry for the style, or null without one.
[[nodiscard]] Status convertLineStyleDgn2Dwg(const KyString& dgnName, const KyString& linetypeName,
                                             KyDbObjectId& linetype, DgnFileKind kind, const KyString* definition,
                                             LinetypeSearch search);
