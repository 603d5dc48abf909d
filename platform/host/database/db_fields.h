// How the host's classes declare their properties: once, for accessors, saving and loading (copying is the compiler's).
//
//   class KyDbLine : public KyDbCurve {
//     KYDB_OBJECT(KyDbLine, KyDbCurve)
//     KYDB_PROPERTIES((KyGePoint3d, startPoint, setStartPoint), (double, thickness, setThickness, 0.0))
//
// makes startPoint(), setStartPoint(value), and a visit of both under these names. What is no plain property (lists of
// vertices, loops) is a member whose class overrides visitFields and calls list().
//
// A property whose values are limited stands in KYDB_RANGED_PROPERTIES with its smallest and largest value; the setter
// answers InvalidInput for any other:
//
//   KYDB_RANGED_PROPERTIES((double, widthFactor, setWidthFactor, 1.0, 1e-5, 1e5))
#pragma once

#include <algorithm>
#include <concepts>
#include <optional>
#include <type_traits>
#include <utility>
#include <vector>

#include "platform/host/geometry/ge.h"
#include "platform/host/runtime/cm.h"

class KyDbObjectId;
struct KyDbPart;

template <class T>
concept KyDbSavedAsInteger = (std::integral<T> || std::is_enum_v<T>)&&!std::same_as<T, bool> &&
                             !std::same_as<T, std::int64_t>;

// Walks the fields of an object. A writer reads the references it is given, a reader fills them. A reader leaves a
// field that it does not find as it is: what a new object holds need not be written.
class KyDbFields {
 public:
  virtual ~KyDbFields() = default;
  virtual bool isReading() const = 0;

  virtual void field(const char* name, bool& value) = 0;
  virtual void field(const char* name, std::int64_t& value) = 0;
  virtual void field(const char* name, double& value) = 0;
  virtual void field(const char* name, KyString& value) = 0;
  virtual void field(const char* name, std::vector<std::uint8_t>& bytes) = 0;
  virtual void field(const char* name, KyGePoint2d& value) = 0;
  virtual void field(const char* name, KyGePoint3d& value) = 0;
  virtual void field(const char* name, KyDbObjectId& value) = 0;
  virtual void field(const char* name, KyCmColor& value) = 0;
  virtual void field(const char* name, KyDbPart& value) = 0;  // a whole object, written inside this one

  template <KyDbSavedAsInteger T>
  void field(const char* name, T& value) {
    auto wide = static_cast<std::int64_t>(value);
    field(name, wide);
    if (!isReading()) return;
    value = static_cast<T>(wide);
    if (static_cast<std::int64_t>(value) != wide) refuse(name);
  }
  void field(const char* name, float& value);
  void field(const char* name, KyGeVector2d& value);
  void field(const char* name, KyGeVector3d& value);
  void field(const char* name, KyGeMatrix3d& value);
  void field(const char* name, KyGeScale3d& value) {
    KyGePoint3d factors{value.x, value.y, value.z};
    field(name, factors);
    value = {factors.x, factors.y, factors.z};
  }
  void field(const char* name, KyCmTransparency& value);

  // A value that may be absent is written even when it equals what a new object holds.
  template <class T>
  void optional(const char* name, std::optional<T>& value) {
    if (!present(name, value.has_value())) {
      value.reset();
      return;
    }
    if (!value) value.emplace();
    field(name, *value);
  }
  // Whether a field of this name is there: the writer's next field is written whatever it holds, the reader looks.
  virtual bool present(const char* name, bool isPresent) = 0;

  // Items {group code, value}: -> the name for the value's field. The reader sets the code first.
  virtual const char* groupCode(std::int16_t& code) = 0;

  // The value read under this name makes no sense: the load fails and names the line.
  virtual void refuse(const char* name) = 0;

  // Items with a visitFields(KyDbFields&) of their own stand indented, one below the other; plain values get one line
  // each. A new item must be fit to be visited: it tells what need not be written.
  template <class T, class Allocator>
  void list(const char* name, std::vector<T, Allocator>& items) {
    auto isLeftOut = []([[maybe_unused]] const T& item) {
      if constexpr (requires { item.isSaved(); }) return !item.isSaved();
      return false;
    };
    std::size_t count = items.size() - static_cast<std::size_t>(std::ranges::count_if(items, isLeftOut));
    if (!beginList(name, count)) return;
    if (isReading()) {
      items.clear();
      items.resize(count);
    }
    for (T& item : items) {
      if constexpr (requires { item.visitFields(*this); }) {
        if (beginDefaults()) {
          T fresh{};
          fresh.visitFields(*this);
          endDefaults();
        }
        beginItem();
        item.visitFields(*this);
        endItem();
      } else if (isReading() || !isLeftOut(item)) {
        field("-", item);
      }
    }
    endList();
  }

 protected:
  virtual bool beginList(const char* name, std::size_t& count) = 0;  // false: nothing to visit; a reader sets the count
  virtual void beginItem() = 0;
  virtual void endItem() = 0;
  virtual void endList() = 0;
  // A writer that does not know yet what a new item of this list holds answers true, and is shown one.
  virtual bool beginDefaults() { return false; }
  virtual void endDefaults() {}
};

template <class T>
using KyDbRead = std::conditional_t<std::is_trivially_copyable_v<T>, T, const T&>;

#define KY_PARENS ()
#define KY_EXPAND(...) KY_EXPAND3(KY_EXPAND3(KY_EXPAND3(KY_EXPAND3(__VA_ARGS__))))
#define KY_EXPAND3(...) KY_EXPAND2(KY_EXPAND2(KY_EXPAND2(KY_EXPAND2(__VA_ARGS__))))
#define KY_EXPAND2(...) KY_EXPAND1(KY_EXPAND1(KY_EXPAND1(KY_EXPAND1(__VA_ARGS__))))
#define KY_EXPAND1(...) __VA_ARGS__
#define KY_FOR_EACH(macro, ...) __VA_OPT__(KY_EXPAND(KY_FOR_EACH_STEP(macro, __VA_ARGS__)))
#define KY_FOR_EACH_STEP(macro, item, ...) macro item __VA_OPT__(KY_FOR_EACH_NEXT KY_PARENS(macro, __VA_ARGS__))
#define KY_FOR_EACH_NEXT() KY_FOR_EACH_STEP

#define KYDB_DECLARE_PROPERTY(Type, reader, setter, ...) \
 public:                                                 \
  KyDbRead<Type> reader() const { return m_##reader; }   \
  Status setter(const Type& value) {                     \
    m_##reader = value;                                  \
    return Status::Ok;                                   \
  }                                                      \
                                                         \
 protected:                                              \
  Type m_##reader{__VA_ARGS__};
#define KYDB_VISIT_PROPERTY(Type, reader, setter, ...) fields.field(#reader, m_##reader);
#define KYDB_COPY_PROPERTY(Type, reader, setter, ...) m_##reader = other.m_##reader;

#define KYDB_DECLARE_RANGED(Type, reader, setter, initial, smallest, largest)      \
 public:                                                                           \
  Type reader() const { return m_##reader; }                                       \
  [[nodiscard]] Status setter(Type value) {                                        \
    if (!(value >= (smallest) && value <= (largest))) return Status::InvalidInput; \
    m_##reader = value;                                                            \
    return Status::Ok;                                                             \
  }                                                                                \
                                                                                   \
 protected:                                                                        \
  Type m_##reader{initial};
#define KYDB_VISIT_RANGED(Type, reader, setter, initial, smallest, largest) \
  fields.field(#reader, m_##reader);                                        \
  if (fields.isReading() && !(m_##reader >= (smallest) && m_##reader <= (largest))) fields.refuse(#reader);

#define KYDB_PROPERTIES(...)                                                                 \
  KY_FOR_EACH(KYDB_DECLARE_PROPERTY, __VA_ARGS__)                                            \
  void visitProperties(KyDbFields& fields) { KY_FOR_EACH(KYDB_VISIT_PROPERTY, __VA_ARGS__) } \
  template <class SameClass>                                                                 \
  void copyProperties(const SameClass& other) {                                              \
    KY_FOR_EACH(KYDB_COPY_PROPERTY, __VA_ARGS__)                                             \
  }                                                                                          \
                                                                                             \
 public:
#define KYDB_RANGED_PROPERTIES(...)                                                              \
  KY_FOR_EACH(KYDB_DECLARE_RANGED, __VA_ARGS__)                                                  \
  void visitRangedProperties(KyDbFields& fields) { KY_FOR_EACH(KYDB_VISIT_RANGED, __VA_ARGS__) } \
                                                                                                 \
 public:
// For a class whose fields are exactly its properties behind those of its base.
#define KYDB_ONLY_PROPERTIES(...)                 \
  KYDB_PROPERTIES(__VA_ARGS__)                    \
  void visitFields(KyDbFields& fields) override { \
    BaseClass::visitFields(fields);               \
    visitProperties(fields);                      \
  }
