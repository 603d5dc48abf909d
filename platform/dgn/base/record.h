// How the library's records are declared. What DGN_FIELDS lists is saved and loaded, in that order: a change of such a
// list is a change of the file form.
#pragma once

#define DGN_FIELDS(...) \
  template <class Io>   \
  void fields(Io& io) { \
    io(__VA_ARGS__);    \
  }

// A value with its reader and its setter; what follows the member's name is its first value.
#define DGN_PROPERTY(Type, Getter, Setter, member, ...) \
  Type member{__VA_ARGS__};                             \
  const Type& Getter() const { return member; }         \
  void Setter(const Type& newValue) { member = newValue; }
