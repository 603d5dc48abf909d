// Multilines: parallel lines along a run of points. A closed one keeps its first point again as its last.
#pragma once

#include "platform/dgn/element/area_fill.h"
#include "platform/dgn/tables/multiline_style.h"

struct MultilineBreak {
  enum LengthType : std::uint16_t { kFromVertex = 0x8000, kToNextVertex = 0x4000 };
  static constexpr std::uint32_t kAllProfiles = 0xFFFF;

  static MultilineBreak Create(double offset, std::uint16_t lengthType, double length, std::uint32_t profileMask) {
    return {offset, lengthType, length, profileMask};
  }
  DGN_PROPERTY(double, GetOffset, SetOffset, offset)
  DGN_PROPERTY(std::uint16_t, GetLengthType, SetLengthType, lengthType)
  DGN_PROPERTY(double, GetLength, SetLength, length)
  DGN_PROPERTY(std::uint32_t, GetProfileMask, SetProfileMask, profileMask)
  DGN_FIELDS(offset, lengthType, length, profileMask)
};

// Pointers are null past the last, and for an element that is no multiline.
struct IMultilineQuery : IHandlerInterface {
  static bool IsClosedMline(const ElementHandle& handle);
  // The element's own angles, caps and profiles, under the id and the name of the style that it was made with.
  static const MultilineStyle* GetMlineStyle(const ElementHandle& handle);
  static const MultilineSymbology* GetMlineOrgCap(const ElementHandle& handle);
  static const MultilineSymbology* GetMlineMidCap(const ElementHandle& handle);
  static const MultilineSymbology* GetMlineEndCap(const ElementHandle& handle);
  static std::uint32_t GetMlineProfileCount(const ElementHandle& handle);
  static const MultilineProfile* GetMlineProfile(const ElementHandle& handle, std::uint32_t index);
  static std::uint32_t GetMlinePointCount(const ElementHandle& handle);
  [[nodiscard]] static DgnLibraryStatus ExtractMlinePoints(const ElementHandle& handle,
                                                           std::vector<KyGePoint3d>& points);
  static std::uint32_t GetOffsetMode(const ElementHandle& handle);       // 0, 1 work line, 2 first, 3 last profile
  static std::uint32_t GetMlineBreakCount(const ElementHandle& handle);  // of all vertices
  static const MultilineBreak* GetMlineBreak(const ElementHandle& handle, std::uint32_t vertex, std::uint32_t index);
};

struct IMultilineEdit : IMultilineQuery {
  static DgnLibraryStatus SetMlineClosed(EditElementHandle& handle, bool closed);
  static DgnLibraryStatus SetMlineOrgCap(EditElementHandle& handle, const MultilineSymbology& cap);
  static DgnLibraryStatus SetMlineMidCap(EditElementHandle& handle, const MultilineSymbology& cap);
  static DgnLibraryStatus SetMlineEndCap(EditElementHandle& handle, const MultilineSymbology& cap);
  // Adds one when the index is their count.
  static DgnLibraryStatus SetMlineProfile(EditElementHandle& handle, std::uint32_t index,
                                          const MultilineProfile& profile);
  static DgnLibraryStatus SetOffsetMode(EditElementHandle& handle, std::uint32_t mode);
  static DgnLibraryStatus InsertMlineBreak(EditElementHandle& handle, const MultilineBreak& gap, std::uint32_t segment);
};

struct MultilineHandler : DisplayHandler, IMultilineEdit, IAreaFillPropertiesEdit {
  // The third column of its orientation is the normal.
  static DgnLibraryStatus CreateMultilineElement(EditElementHandle& out, const MultilineStyle& style,
                                                 const KyGeVector3d& normal, std::span<const KyGePoint3d> points,
                                                 bool is3d, DgnModelRef* model);
};
