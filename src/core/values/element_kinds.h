// What the type number of an element means: how it is made, and what is to be known before or without that. Each
// version has one table of them, in its factories.cpp, with a row for each type.
#pragma once

#include <array>
#include <cstdint>
#include <initializer_list>
#include <memory>
#include <type_traits>

enum class MsElementTrait : std::uint8_t {
  Drawn,          // version 7: counts for the size of a design, and the user misses it when it can't be read
  Converts,       // a reason to convert a design; what has components counts by them
  OpenCurve,      // has two ends; B-splines can have them too
  ClosedCurve,    // version 8: bounds an area by itself; B-splines can do that too
  HasComponents,  // which follow it in the file
  Body,           // a solid or surface: told of, but never converted
};

// Of a class that takes the dimension, or of one for each.
template <class Element, class Flat, class Spatial>
std::unique_ptr<Element> makeElement(bool is3D) {
  if constexpr (std::is_constructible_v<Spatial, bool>) {
    return std::make_unique<Spatial>(is3D);
  } else {
    if (is3D) return std::make_unique<Spatial>();
    return std::make_unique<Flat>();
  }
}

template <class Create>
class MsElementKinds {
 public:
  struct Row {
    std::uint8_t type;
    Create create;  // null: an import passes it over
    std::initializer_list<MsElementTrait> traits;
  };

  constexpr MsElementKinds(std::initializer_list<Row> rows) {
    for (const Row& row : rows) {
      Kind& kind = m_kinds[row.type];
      kind.create = row.create;
      for (const MsElementTrait trait : row.traits) kind.traits |= bitOf(trait);
    }
  }

  constexpr Create creatorOf(std::uint32_t type) const {
    return type < m_kinds.size() ? m_kinds[type].create : nullptr;
  }
  constexpr bool is(std::uint32_t type, MsElementTrait trait) const {
    return type < m_kinds.size() && m_kinds[type].traits & bitOf(trait);
  }

 private:
  struct Kind {
    Create create = nullptr;
    std::uint8_t traits = 0;
  };
  static constexpr std::uint8_t bitOf(MsElementTrait trait) {
    return static_cast<std::uint8_t>(1u << static_cast<unsigned>(trait));
  }

  std::array<Kind, 256> m_kinds{};
};
