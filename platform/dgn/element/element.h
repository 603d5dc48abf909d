// Elements and the handles that reach them. An element is its raw header, a typed body, linkages and children; what a
// body holds is read and set through the element's handler.
#pragma once

#include <cstdint>
#include <iterator>
#include <memory>
#include <span>
#include <utility>
#include <vector>

#include "platform/dgn/base/status.h"
#include "platform/system/memory.h"

class DgnElementBody;
class DgnFile;
class DgnModelRef;
class ElementRefBase;
class Handler;
struct ITextQuery;
struct DgnElementExtras;

// Bytes 32 to 103 of an element.
struct DgnDisplayHeader {
  enum Property : std::uint16_t {
    kClassMask = 0x000F,
    kInvisible = 0x0080,
    k3d = 0x0800,
    kComponentsByBlock = 0x1000,
    kHole = 0x8000,  // of a point string: not continuous
  };
  std::uint32_t graphicGroup = 0;
  std::int32_t priority = 0;
  std::uint16_t properties = 0;
  std::uint16_t reserved = 0;
  std::int32_t lineStyle = 0;
  std::uint32_t weight = 0;
  std::uint32_t color = 0;
  std::int64_t rangeLow[3] = {};
  std::int64_t rangeHigh[3] = {};
};

// The first 104 bytes of an element, as they stand in a file.
struct DgnElementData {
  enum Flag : std::uint16_t {  // bits 16 to 31 of the first 32-bit word
    kFlag26 = 0x0400,
    kGraphic = 0x1000,
    kHasComponents = 0x2000,
    kComponent = 0x4000,
    kDeleted = 0x8000,
  };
  std::uint16_t type = 0;
  std::uint16_t flags = kFlag26;
  std::uint32_t size = 52;  // in 16-bit words, with the linkages
  std::uint32_t attributeOffset = 52;
  DgnLevelId level = 64;
  DgnElementId id = 0;
  double lastModified = 0.0;  // milliseconds since 1970
  DgnDisplayHeader display;

  bool isGraphic() const { return flags & kGraphic; }
  bool is3d() const { return display.properties & DgnDisplayHeader::k3d; }
  std::span<const std::uint8_t> bytes() const { return {reinterpret_cast<const std::uint8_t*>(this), sizeof *this}; }
};
static_assert(sizeof(DgnElementData) == 104);

// Counts its uses in the element: there are millions of them.
class ElementRefPtr {
 public:
  ElementRefPtr() = default;
  ElementRefPtr(ElementRefBase* element);
  ElementRefPtr(const ElementRefPtr& other) : ElementRefPtr(other.m_element) {}
  ElementRefPtr(ElementRefPtr&& other) noexcept : m_element(std::exchange(other.m_element, nullptr)) {}
  ElementRefPtr& operator=(ElementRefPtr other) noexcept {
    std::swap(m_element, other.m_element);
    return *this;
  }
  ~ElementRefPtr();

  ElementRefBase* get() const { return m_element; }
  ElementRefBase* operator->() const { return m_element; }
  ElementRefBase& operator*() const { return *m_element; }
  explicit operator bool() const { return m_element != nullptr; }

 private:
  ElementRefBase* m_element = nullptr;
};

// The element itself. It is free-standing until it is added to a model, which gives it its id.
class ElementRefBase final : public Pooled {
 public:
  ElementRefBase();
  ~ElementRefBase();

  bool IsGraphics() const { return data.isGraphic(); }
  DgnElementId GetElementId() const { return data.id; }
  std::span<const ElementRefPtr> GetComponents() const;
  DgnElementExtras& ensureExtras();

  DgnElementData data;
  std::unique_ptr<DgnElementBody> body;      // none for types that the library doesn't know
  std::unique_ptr<DgnElementExtras> extras;  // what most elements lack
  DgnModelRef* model = nullptr;              // once it is added
  std::uint32_t lineStyleModifiers = 0;      // their values stand in the extras unless they are the defaults

 private:
  friend ElementRefPtr;
  std::uint32_t m_uses = 0;
};

inline ElementRefPtr::ElementRefPtr(ElementRefBase* element) : m_element(element) {
  if (m_element) ++m_element->m_uses;
}
inline ElementRefPtr::~ElementRefPtr() {
  if (m_element && --m_element->m_uses == 0) delete m_element;
}

struct DgnLinkage {
  std::uint16_t head = 0;  // bits 0-7 count, 8-11 exponent, 12 user data, 14 scaled
  std::uint16_t id = 0;
  std::span<const std::uint8_t> body;  // behind head and id, as long as the head says

  static std::size_t LengthOf(std::uint16_t head);  // in bytes, with head and id
};

// Ends at a linkage of no words and at one that runs past the element's linkage area.
class ConstElementLinkageIterator {
 public:
  explicit ConstElementLinkageIterator(std::span<const std::uint8_t> area = {});
  const DgnLinkage& operator*() const { return m_linkage; }
  const DgnLinkage* operator->() const { return &m_linkage; }
  ConstElementLinkageIterator& operator++();
  bool operator==(const ConstElementLinkageIterator& other) const { return m_rest.size() == other.m_rest.size(); }

  ConstElementLinkageIterator begin() const { return *this; }
  ConstElementLinkageIterator end() const { return ConstElementLinkageIterator(); }

 private:
  std::span<const std::uint8_t> m_rest;  // from the current linkage on
  DgnLinkage m_linkage;
};

class ElementHandle {
 public:
  ElementHandle() = default;
  ElementHandle(ElementRefPtr element, DgnModelRef* model) : m_element(std::move(element)), m_model(model) {}
  ElementHandle(DgnElementId id, DgnModelRef* model);  // of any element of the file; invalid when there is none
  void Init(ElementRefPtr element, DgnModelRef* model) { *this = {std::move(element), model}; }

  bool IsValid() const { return static_cast<bool>(m_element); }
  DgnElementId GetElementId() const { return m_element ? m_element->data.id : 0; }
  std::uint16_t GetElementType() const { return m_element ? m_element->data.type : 0; }
  const DgnElementData* GetElementData() const { return m_element ? &m_element->data : nullptr; }
  ElementRefBase* GetDescriptor() const { return m_element.get(); }
  ElementRefBase* GetElementRef() const { return GetElementId() ? m_element.get() : nullptr; }  // once it is added
  DgnModelRef* GetDgnModelP() const { return m_model; }
  DgnFile* GetDgnFileP() const;

  const Handler& GetHandler() const;  // a plain one for an invalid handle
  const ITextQuery* GetITextQuery() const;

  ConstElementLinkageIterator BeginElementLinkages() const;  // is a range too
  ConstElementLinkageIterator EndElementLinkages() const { return ConstElementLinkageIterator(); }

 protected:
  ElementRefPtr m_element;
  DgnModelRef* m_model = nullptr;
};

// Changes go to the element itself, which copies of a handle share.
class EditElementHandle : public ElementHandle {
 public:
  using ElementHandle::ElementHandle;
  void SetModel(DgnModelRef* model) { m_model = model; }

  DgnElementData* GetElementDataP() { return m_element ? &m_element->data : nullptr; }
  DgnDisplayHeader GetDisplayHeader() const { return m_element ? m_element->data.display : DgnDisplayHeader(); }
  void SetDisplayHeader(const DgnDisplayHeader& header);

  // Behind the others. A body shorter than the head says is filled up with zeros, a longer one is refused.
  [[nodiscard]] DgnLibraryStatus AppendElementLinkage(std::uint16_t head, std::uint16_t id,
                                                      std::span<const std::uint8_t> body);
  // Gives the element and its children their ids and ranges. Refuses an element that has an id.
  [[nodiscard]] DgnLibraryStatus AddToModel();
  [[nodiscard]] DgnLibraryStatus ReplaceInModel(ElementRefBase* old);  // under the old id; nothing for a null one
};

using ElementAgenda = std::vector<EditElementHandle>;

// The children of an element, in order: for (ElementHandle child : ChildElemIter(parent)).
class ChildElemIter {
 public:
  explicit ChildElemIter(const ElementHandle& parent);
  ElementHandle operator*() const { return {m_rest.front(), m_model}; }
  ChildElemIter& operator++() {
    m_rest = m_rest.subspan(1);
    return *this;
  }
  bool operator==(std::default_sentinel_t) const { return m_rest.empty(); }

  ChildElemIter begin() const { return *this; }
  std::default_sentinel_t end() const { return {}; }

 private:
  std::span<const ElementRefPtr> m_rest;
  DgnModelRef* m_model;
};
