// Saves and loads records by their one list of fields. Numbers are little-endian, texts UTF-8, counts 32 bits. A load
// measures every count against the bytes at hand; after the first fault it reads nothing more.
#pragma once

#include <array>
#include <bit>
#include <cstring>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <type_traits>
#include <variant>

#include "platform/host/geometry/ge.h"
#include "platform/system/files.h"

class DgnFile;
class DgnFont;
class DgnModelRef;
class ElementRefPtr;

static_assert(std::endian::native == std::endian::little);

class DgnArchive {
 public:
  explicit DgnArchive(Bytes& out) : m_out(&out) {}
  DgnArchive(std::span<const std::uint8_t> in, DgnFile* file) : m_in(in), m_file(file) {}

  // Is called between elements when the buffer has grown large, and empties it.
  using TakeOut = std::function<void(Bytes&)>;
  void setTakeOut(const TakeOut& takeOut) { m_takeOut = &takeOut; }

  bool isLoading() const { return !m_out; }
  bool hasFailed() const { return m_failed; }
  bool atEnd() const { return m_in.empty(); }
  void fail() {
    m_failed = true;
    m_in = {};
  }
  void setModel(DgnModelRef* model) { m_model = model; }  // of the elements that are loaded next

  template <class... Fields>
  void operator()(Fields&... fields) {
    (field(fields), ...);
  }

  void raw(void* data, std::size_t size) {
    auto* bytes = static_cast<std::uint8_t*>(data);
    if (m_out) {
      m_out->insert(m_out->end(), bytes, bytes + size);
    } else if (size > m_in.size()) {
      fail();
    } else if (size > 0) {
      std::memcpy(bytes, m_in.data(), size);
      m_in = m_in.subspan(size);
    }
  }

  // Of items that take at least so many bytes each.
  std::size_t count(std::size_t size, std::size_t leastBytes = 1) {
    auto stored = static_cast<std::uint32_t>(size);
    field(stored);
    if (isLoading() && stored > m_in.size() / leastBytes) fail();
    return m_failed ? 0 : stored;
  }

 private:
  template <class T>
  static constexpr bool kIsPlain =
      (std::is_arithmetic_v<T> && !std::is_same_v<T, bool>) || std::is_enum_v<T> || std::is_same_v<T, KyGePoint2d> ||
      std::is_same_v<T, KyGeVector2d> || std::is_same_v<T, KyGePoint3d> || std::is_same_v<T, KyGeVector3d> ||
      std::is_same_v<T, KyGeMatrix3d>;

  template <class T>
  void field(T& value) {
    if constexpr (kIsPlain<T>) {
      raw(&value, sizeof value);
    } else if constexpr (std::is_array_v<T>) {
      static_assert(kIsPlain<std::remove_extent_t<T>>);
      raw(value, sizeof value);
    } else if constexpr (!std::is_empty_v<T>) {
      value.fields(*this);
    }
  }

  void field(bool& value) {
    std::uint8_t byte = value;
    field(byte);
    value = byte != 0;
  }
  void field(std::string& text);
  void field(KyString& text);
  void field(const DgnFont*& font);    // by its name
  void field(ElementRefPtr& element);  // with its children
  void field(DgnFile*& file) {         // not stored: a loaded record belongs to the file that is loaded
    if (isLoading()) file = m_file;
  }

  template <class T, std::size_t N>
  void field(std::array<T, N>& items) {
    for (T& item : items) field(item);
  }

  template <class T, class Allocator>
  void field(std::vector<T, Allocator>& items) {
    if constexpr (kIsPlain<T>) {
      items.resize(count(items.size(), sizeof(T)));
      raw(items.data(), items.size() * sizeof(T));
    } else if (const std::size_t size = count(items.size()); isLoading()) {
      items.clear();
      while (items.size() < size && !m_failed) field(items.emplace_back());
    } else {
      for (T& item : items) field(item);
    }
  }

  template <class Key, class T>
  void field(std::map<Key, T>& items) {
    const std::size_t size = count(items.size());
    if (isLoading()) {
      items.clear();
      for (std::size_t i = 0; i < size && !m_failed; ++i) {
        Key key{};
        field(key);
        field(items[key]);
      }
      return;
    }
    for (auto& [storedKey, item] : items) {
      Key key = storedKey;
      (*this)(key, item);
    }
  }

  template <class T>
  void field(std::optional<T>& item) {
    bool present = item.has_value();
    field(present);
    if (isLoading()) item = present ? std::optional<T>(std::in_place) : std::nullopt;
    if (item) field(*item);
  }

  template <class T>
  void field(std::shared_ptr<T>& item) {  // by value: what was shared is loaded as copies, and never null
    if (isLoading() || !item) item = std::make_shared<T>();
    field(*item);
  }

  template <class... Kinds>
  void field(std::variant<Kinds...>& item) {
    auto index = static_cast<std::uint8_t>(item.index());
    field(index);
    if (index >= sizeof...(Kinds)) return fail();
    std::uint8_t at = 0;
    if (isLoading()) ((at++ == index ? void(item.template emplace<Kinds>()) : void()), ...);
    std::visit([this](auto& held) { this->field(held); }, item);
  }

  Bytes* m_out = nullptr;
  const TakeOut* m_takeOut = nullptr;
  std::span<const std::uint8_t> m_in;
  DgnFile* m_file = nullptr;
  DgnModelRef* m_model = nullptr;
  int m_depth = 0;  // of elements within elements
  bool m_failed = false;
};
