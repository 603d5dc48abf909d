// Extended data of host objects: its groups, the applications with a fixed role, and what an import adds of its own.
#pragma once

#include <span>

#include "core/values/xdata_value.h"
#include "platform/host/database/db_object.h"

struct MsLineStyleModifiers;

inline constexpr const wchar_t* kBookkeepingApplication = L"DWG_XDATUM";  // never exported
inline constexpr const wchar_t* kDgnApplication = L"DGN_XDATUM";          // what the translation keeps in design files
inline constexpr const wchar_t* kAnonymousApplication = L"ANONYM";        // stands in for one without a name
inline constexpr const wchar_t* kHostApplication = L"PEXO";
inline constexpr const wchar_t* kModifierApplication = L"PEXO_DGNLS";  // what a linetype cannot say of a line style
// What the host makes itself for annotative objects; copied from another drawing it would only mislead.
inline constexpr const wchar_t* kAnnotationApplication = L"PexoAnnotative";

// Each group begins with the item of its application. Items that do not begin with one are no extended data.
template <class Item>
std::vector<std::span<const Item>> splitXDataGroups(std::span<const Item> items) {
  std::vector<std::span<const Item>> groups;
  if (items.empty() || items.front().code != xdatacode::kApplication) return groups;
  for (std::size_t start = 0, end = 1; start < items.size(); ++end) {
    if (end < items.size() && items[end].code != xdatacode::kApplication) continue;
    groups.push_back(items.subspan(start, end - start));
    start = end;
  }
  return groups;
}

bool isPlainXDataCode(int code);  // a value that means the same in every file: no application, brace or handle
bool hasMatchingBraces(const KyDbXData& group);

// Extended data can only stand under an application that the drawing knows. UnusableName: the current one refuses it.
[[nodiscard]] Status registerApplication(const KyString& name);

// So that an export of the drawing finds what a linetype cannot say. The widths are those of the record as DGN lengths.
// An entity that has such data keeps it.
[[nodiscard]] Status keepModifiersAsXData(const MsLineStyleModifiers& record, double startWidth, double endWidth,
                                          KyDbObject& entity);
KyDbXData keptModifiers(const KyDbObject& entity);
void restoreModifiers(const KyDbXData& kept, MsLineStyleModifiers& record);  // without scale and widths of the entity
