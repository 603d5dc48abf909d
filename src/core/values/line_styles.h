// Linetypes for the line styles of design files, also for the named ones that files use without defining them.
#pragma once

#include "platform/host/database/db_object.h"

class KyDbLinetypeTableRecord;

// In the extension dictionary of a linetype that was a line style of a design.
inline constexpr const wchar_t* kLineStyleMark = L"DGNLSDEF";

enum class DgnFileKind : int { V7 = 0, V8 = 1 };

[[nodiscard]] Status findLinetype(const KyDbDatabase& drawing, const KyString& name, KyDbObjectId& linetype);
// In the drawing, then in the host's linetype file; "Continuous" when that file does not know it either.
[[nodiscard]] Status findOrLoadLinetype(KyDbDatabase& drawing, const KyString& name, DgnFileKind kind,
                                        KyDbObjectId& linetype);
// A new linetype from the definition that the design file itself holds. None when the translator cannot read it.
[[nodiscard]] Status translateDefinition(KyDbDatabase& drawing, const KyString& dgnName, const KyString& linetypeName,
                                         const KyString& comments, KyDbObjectId& linetype, bool& translated);

// 1 to 26, or 0 for a name that is not built in.
int getBuiltInIndex(const KyString& dgnName);
// A linetype, beside the one that an import into a drawing in master units finds under that name.
struct MsKnownDashes {
  double scale = 1.0;        // how many times as long its dashes are
  bool followsUnit = false;  // an import into another unit converts the scale
  bool hasOtherPattern = true;
};
MsKnownDashes compareWithKnownDashes(const KyDbLinetypeTableRecord& linetype, const KyString& name, bool isMetric,
                                     double unitsPerMaster);
// Pattern and description; number 0 is a solid line. The unit tells how long a master unit is in the drawing.
[[nodiscard]] Status fillBuiltInLinetype(KyDbLinetypeTableRecord& record, int number, DgnFileKind kind, double& unit);
[[nodiscard]] Status createBuiltInLinetype(const KyString& dgnName, const KyString& linetypeName,
                                           KyDbObjectId& linetype, DgnFileKind kind);

// The linetype of a standard line style, "DGN1" to "DGN7"; any other number is a solid line. The unit scales the dashes
// of one that has to be made.
[[nodiscard]] Status generateStandardLinetype(double dashUnit, std::uint32_t lineStyle, KyDbObjectId& linetype);
[[nodiscard]] Status generateStandardLinetype(double dashUnit, std::uint32_t lineStyle, const KyString& name,
                                              KyDbObjectId& linetype);
// The dashes are fractions of the model's width, here in UORs.
double standardDashUnit(double modelWidth);

// A style whose definition lies elsewhere becomes a solid linetype of its name.
enum class LinetypeSearch : bool { CreateWhenMissing, LookUpOnly };
// The definition is the name of the file's own table entry for the style, or null without one.
[[nodiscard]] Status convertLineStyleDgn2Dwg(const KyString& dgnName, const KyString& linetypeName,
                                             KyDbObjectId& linetype, DgnFileKind kind, const KyString* definition,
                                             LinetypeSearch search);
