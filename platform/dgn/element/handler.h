// Handlers: what can be asked of an element is told by the run-time class of its handler.
//
//   if (auto* fills = handlerAs<IAreaFillPropertiesQuery>(handle)) fills->GetSolidFill(handle, color);
//
// Handlers have no state, so their operations are static. Asked about an element of another kind, they fail.
#pragma once

#include "platform/dgn/base/geometry.h"
#include "platform/dgn/element/element.h"

class Handler {
 public:
  virtual ~Handler() = default;
  static bool ExposeChildren(const ElementHandle& handle);  // cells, chains, complex shapes, definitions

  // An element of any type without a body, and a child for any element: what no typed creator makes.
  static DgnLibraryStatus CreateElement(EditElementHandle& out, std::uint16_t type, bool is3d, DgnModelRef* model);
  [[nodiscard]] static DgnLibraryStatus AddChildElement(EditElementHandle& header, EditElementHandle& child);
  [[nodiscard]] static DgnLibraryStatus AddChildComplete(EditElementHandle& header);
};

class DisplayHandler : public Handler {
 public:
  // Of cells, shared cells and texts; the first point of lines and the like, the centre of arcs.
  static KyGePoint3d GetTransformOrigin(const ElementHandle& handle);
  static rotMatrix GetOrientation(const ElementHandle& handle);  // a pure rotation: cells, shared cells, multilines
};

// Base of the interfaces that handlers offer.
struct IHandlerInterface {
  virtual ~IHandlerInterface() = default;
};

template <class Interface>
const Interface* handlerAs(const ElementHandle& handle) {
  // A cast across is slow, and there are few handlers: each answer is kept.
  static std::vector<std::pair<const Handler*, const Interface*>> known;
  const Handler* handler = &handle.GetHandler();
  for (const auto& [asked, answer] : known) {
    if (asked == handler) return answer;
  }
  return known.emplace_back(handler, dynamic_cast<const Interface*>(handler)).second;
}
