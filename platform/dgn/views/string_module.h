// The companion module for localised texts. This one hands back the library's own.
#pragma once

#include "platform/dgn/tables/line_styles.h"
#include "platform/dgn/views/views.h"

namespace KyDgnMsStr {

inline const KyString& getDgnLineStyleName(const LsMapEntry& entry) { return entry.name; }

// Null past the last.
inline ViewGroup* getViewGroup(const ViewGroupCollection& groups, std::size_t index) { return groups.at(index); }
inline NamedView* getNamedView(const NamedViewCollection& views, std::size_t index) { return views.at(index); }

inline const KyString& getGroupName(const ViewGroup& group) { return group.name; }
inline const KyString& getGroupDescription(const ViewGroup& group) { return group.description; }
inline const KyString& getNamedViewName(const NamedView& view) { return view.name; }
inline const KyString& getNamedViewDescription(const NamedView& view) { return view.description; }

}  // namespace KyDgnMsStr
