// The list of all classes that a drawing can hold. Classes enter themselves before main() starts.
#include <algorithm>
#include <cstring>

#include "platform/host/db_object.h"

namespace {

// Registering a class only appends it and marks the list unsorted; the next lookup sorts it by
// name once, so that a binary search can find it.
struct ClassList {
  std::vector<const KyRxClass*> classes;
  bool sorted = true;
};

// Built at the first call, so entries made by static objects in other source files find it ready,
// whatever order they start in.
ClassList& classList() {
  static ClassList list;
  return list;
}

}  // namespace

KyDbClassEntry::KyDbClassEntry(const KyRxClass* described) {
  classList().classes.push_back(described);
  classList().sorted = false;
}

const std::vector<const KyRxClass*>& kydbClasses() {
  ClassList& list = classList();
  if (!list.sorted) {
    std::ranges::sort(list.classes,
                      [](const KyRxClass* a, const KyRxClass* b) { return std::strcmp(a->name(), b->name()) < 0; });
    list.sorted = true;
  }
  return list.classes;
}

const KyRxClass* kydbFindClass(std::string_view name) {
  const std::vector<const KyRxClass*>& classes = kydbClasses();
  auto at = std::ranges::lower_bound(classes, name, {}, [](const KyRxClass* c) { return std::string_view(c->name()); });
  return at != classes.end() && (*at)->name() == name ? *at : nullptr;
}
