// The host's growable array, as its calls take and hand out. It frees nothing that plain pointers in it point to.
#pragma once

#include <cstddef>
#include <vector>

template <class T>
class KyArray {
 public:
  KyArray() = default;
  explicit KyArray(std::vector<T> items) : m_items(std::move(items)) {}

  int length() const { return static_cast<int>(m_items.size()); }
  bool isEmpty() const { return m_items.empty(); }
  void setLength(int length) { m_items.resize(static_cast<std::size_t>(length)); }
  int append(const T& item) {
    m_items.push_back(item);
    return length() - 1;
  }
  int append(T&& item) {
    m_items.push_back(std::move(item));
    return length() - 1;
  }
  void append(const KyArray& items) { m_items.insert(m_items.end(), items.begin(), items.end()); }
  void insertAt(int index, const T& item) { m_items.insert(m_items.begin() + index, item); }
  void removeAt(int index) { m_items.erase(m_items.begin() + index); }

  T& operator[](int index) { return m_items[static_cast<std::size_t>(index)]; }
  const T& operator[](int index) const { return m_items[static_cast<std::size_t>(index)]; }
  auto begin() { return m_items.begin(); }
  auto end() { return m_items.end(); }
  auto begin() const { return m_items.begin(); }
  auto end() const { return m_items.end(); }

  std::vector<T>& items() { return m_items; }
  const std::vector<T>& items() const { return m_items; }

 private:
  std::vector<T> m_items;
};
