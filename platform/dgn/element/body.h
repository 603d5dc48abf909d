// What an element holds beside its header. For the library's own sources: callers go through the handlers.
#pragma once

#include <optional>

#include "platform/dgn/base/geometry.h"
#include "platform/dgn/element/element.h"

class DgnArchive;
class ICurvePrimitive;

// The numbers stand in files, so a new kind goes to the end.
enum class DgnBodyKind : std::uint8_t {
  None,
  Points,
  Arc,
  Spline,
  Interpolation,
  Cell,
  Tag,
  TagSet,
  Text,
  Multiline,
  Dimension,
  Raster,
};

class DgnElementBody : public Pooled {
 public:
  virtual ~DgnElementBody() = default;
  virtual DgnBodyKind kind() const = 0;
  virtual void archive(DgnArchive& io) = 0;
  virtual const ICurvePrimitive* asCurve() const { return nullptr; }
  virtual void addToRange(KyDbExtents&) const {}
  virtual KyGePoint3d transformOrigin() const { return {}; }
  virtual rotMatrix orientation() const { return {}; }
};

template <class Body>
Body* bodyOf(const ElementRefBase* element) {
  return element && element->body && element->body->kind() == Body::kKind ? static_cast<Body*>(element->body.get())
                                                                          : nullptr;
}
template <class Body>
Body* bodyOf(const ElementHandle& handle) {
  return bodyOf<Body>(handle.GetDescriptor());
}

// A free-standing graphic element. The handle is empty after a failure.
DgnLibraryStatus createDgnElement(EditElementHandle& out, std::uint16_t type, std::unique_ptr<DgnElementBody> body,
                                  bool is3d, DgnModelRef* model);
