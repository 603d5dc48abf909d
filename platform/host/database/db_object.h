// Ids, the object protocol (open, close, erase, ownership), extended data.
#pragma once

#include <functional>
#include <memory>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "platform/host/database/db_fields.h"
#include "platform/host/runtime/gi.h"
#include "platform/host/runtime/ky_array.h"
#include "platform/host/runtime/rx.h"
#include "platform/host/runtime/status.h"
#include "platform/system/memory.h"

class KyDbDatabase;
class KyDbDictionary;
class KyDbField;

class KyDbObjectId {  // the database's number above the handle, so ids grow with creation
 public:
  static constexpr int kHandleBits = 40;
  constexpr KyDbObjectId() = default;
  static constexpr KyDbObjectId fromU64(std::uint64_t value) {
    KyDbObjectId id;
    id.m_value = value;
    return id;
  }
  constexpr std::uint64_t asU64() const { return m_value; }
  constexpr bool isNull() const { return m_value == 0; }
  constexpr std::uint64_t handle() const { return m_value & ((std::uint64_t{1} << kHandleBits) - 1); }
  KyDbDatabase* database() const;  // null for the null id and after the database is gone
  constexpr auto operator<=>(const KyDbObjectId&) const = default;

 private:
  std::uint64_t m_value = 0;
};

// Neighbours stay neighbours: a walk through a drawing then walks through a map too, and does not jump about in it.
template <>
struct std::hash<KyDbObjectId> {
  std::size_t operator()(KyDbObjectId id) const noexcept { return id.asU64(); }
};

using KyDbObjectIdArray = KyArray<KyDbObjectId>;

// One item of extended data: the group code says what the value is (1000 to 1005 text or bytes, 1010 to 1013 a point,
// 1040 to 1042 a number, 1070 a 16-bit and 1071 a 32-bit integer).
struct KyDbXDataItem {
  std::int16_t code = 0;
  std::variant<KyString, std::vector<std::uint8_t>, KyGePoint3d, double, std::int16_t, std::int32_t> value;
  bool operator==(const KyDbXDataItem&) const = default;
  void visitFields(KyDbFields& fields);
};
using KyDbXData = std::vector<KyDbXDataItem>;  // each application's group opens with a 1001 item; empty = none

enum class OpenMode : std::uint8_t { Read, Write };

class KyDbObject;

// A vertex or an attribute as its owner holds it: the object itself until it is resident, then only its id. An owner
// keeps its parts in a std::vector<KyDbPart>, shows them in visitParts and saves them with fields.list().
struct KyDbPart {
  std::unique_ptr<KyDbObject> object;
  KyDbObjectId id;
  KyDbPart();
  explicit KyDbPart(std::unique_ptr<KyDbObject> part);
  KyDbPart(const KyDbPart& other);  // copies the part, outside any database
  KyDbPart(KyDbPart&&) noexcept;
  KyDbPart& operator=(KyDbPart&&) noexcept;
  ~KyDbPart();
  KyDbObject* get() const;  // without opening it; null for none and for an erased one
  bool isSaved() const { return get() != nullptr; }
};

// A new object is a plain heap object without id or database and belongs to its maker. After an append, add or setAt
// that answers Ok it belongs to the database, has its id and is still open for write: close it, never delete it.
class KyDbObject : public KyGiDrawable, public Pooled {
  KYRX_CLASS(KyDbObject, KyGiDrawable)
  KyDbObject();
  KyDbObject(const KyDbObject& other);  // a copy outside any database, without reactors
  KyDbObject& operator=(const KyDbObject&) = delete;
  ~KyDbObject() override;

  KyDbObjectId objectId() const { return m_id; }
  KyDbObjectId ownerId() const { return m_owner; }  // of a record its table, of an entity its block record
  KyDbDatabase* database() const { return m_id.database(); }
  KyString handleText() const;  // hexadecimal, the same after save and load
  bool isResident() const { return !m_id.isNull(); }
  bool isErased() const { return m_erased; }
  bool isOpenForWrite() const { return m_isWritten; }
  virtual bool isAProxy() const { return false; }

  Status close();  // on an object without database: nothing, Ok
  Status erase(bool erasing = true);
  Status downgradeToRead();
  KyDbObject* clone() const { return copy().release(); }  // the caller's
  std::unique_ptr<KyDbObject> copy() const;  // by the list of classes, so that headers stay cheap to include

  Status addReactorId(KyDbObjectId id);
  const std::vector<KyDbObjectId>& reactorIds() const;
  KyDbObjectId extensionDictionaryId() const;
  KyDbObjectId extensionDictionaryId(bool createWhenMissing);

  // One application's group, or the groups of all. An application must be registered before data can stand under it.
  KyDbXData extendedData(const KyString& application = KyString()) const;
  // Replaces the groups of the applications named and leaves all others; a name alone takes its group away.
  [[nodiscard]] Status setExtendedData(const KyDbXData& data);

  bool hasFields() const;
  Status getField(const wchar_t* name, KyDbField*& field, OpenMode mode) const;           // the field is open then
  [[nodiscard]] Status setField(const wchar_t* name, std::unique_ptr<KyDbField>& field);  // taken over on Ok

  virtual void visitFields(KyDbFields& fields);  // everything that saving and loading keep
  // Objects that live and move with this one: vertices, attributes. They become resident together with it.
  virtual void visitParts(const std::function<void(KyDbPart&)>&) {}
  virtual bool isContainer() const { return false; }  // what it owns are no parts: it stands beside it in a file

 protected:
  virtual void becameResident() {}  // id and database are known, parts are resident too
  virtual void loaded() {}          // the whole drawing is there
  virtual void closing() {}         // before an object that was open for write is closed
  virtual void erased(bool) {}
  virtual bool mayReturn() const { return true; }  // an erased one; false when its name was given away
  // A container takes in an object of a loaded drawing that names it as owner; called in the order of the handles.
  virtual Status adopt(KyDbObject& object);

 private:
  friend class KyDbDatabase;
  friend class KyDbDrawingReader;
  friend class KyDbDrawingWriter;
  friend Status kydbOpenAnyObject(KyDbObject*&, KyDbObjectId, OpenMode, bool, const KyRxClass*);
  Status open(OpenMode mode);
  void endWriting();

  struct Extras {  // most objects have none of these
    std::vector<KyDbObjectId> reactors;
    KyDbXData xdata;
    KyDbObjectId extensionDictionary;
    KyDbPart field;
  };
  Extras& extras();

  KyDbObjectId m_id;
  KyDbObjectId m_owner;
  std::unique_ptr<Extras> m_extras;
  std::int16_t m_readers = 0;
  bool m_isWritten = false;
  bool m_erased = false;
};

Status kydbOpenAnyObject(KyDbObject*& object, KyDbObjectId id, OpenMode mode, bool openErased,
                         const KyRxClass* required);

// Fails for a null id, an id without object, an erased object (unless asked for), an object of another class, and when
// the object is open for write (or, for write, open at all). The pointer is null then.
template <class T>
Status kydbOpenObject(T*& object, KyDbObjectId id, OpenMode mode, bool openErased = false) {
  KyDbObject* any = nullptr;
  Status status = kydbOpenAnyObject(any, id, mode, openErased, T::desc());
  object = static_cast<T*>(any);
  return status;
}

KyDbObject* kydbPeekObject(KyDbObjectId id, const KyRxClass* required);

// For the host's own classes: looks at an object whoever has it open. Null for an erased one or another class.
template <class T>
T* kydbPeek(KyDbObjectId id) {
  return static_cast<T*>(kydbPeekObject(id, T::desc()));
}

// Opens an object and closes it at the end of the scope.
template <class T>
class KyDbOpened {
 public:
  KyDbOpened() = default;
  explicit KyDbOpened(Status failure) : m_status(failure) {}
  KyDbOpened(KyDbObjectId id, OpenMode mode, bool openErased = false)
      : m_status(kydbOpenObject(m_object, id, mode, openErased)) {}
  explicit KyDbOpened(T* open) : m_object(open), m_status(Status::Ok) {}  // takes over one that is open already
  KyDbOpened(KyDbOpened&& other) noexcept
      : m_object(std::exchange(other.m_object, nullptr)), m_status(other.m_status) {}
  KyDbOpened& operator=(KyDbOpened&& other) noexcept {
    close();
    m_object = std::exchange(other.m_object, nullptr);
    m_status = other.m_status;
    return *this;
  }
  ~KyDbOpened() { close(); }

  explicit operator bool() const { return m_object != nullptr; }
  T* operator->() const { return m_object; }
  T& operator*() const { return *m_object; }
  T* get() const { return m_object; }
  Status status() const { return m_status; }
  void close() {
    if (T* object = std::exchange(m_object, nullptr)) (void)object->close();  // closing an open object cannot fail
  }

 private:
  T* m_object = nullptr;
  Status m_status = Status::UnknownObject;
};

// The classes that a drawing can hold, by name; null when there is none of that name.
const std::vector<const KyRxClass*>& kydbClasses();
const KyRxClass* kydbFindClass(std::string_view name);

// The body of a class that stands in that list (db_classes.cpp): only those can be made by name and copied. Its first
// virtual function is defined there, and so its table of them stands in this library: a drawing outlives the module
// that made its objects.
#define KYDB_OBJECT(Class, Base) \
  KYRX_CASTS(Class, Base)        \
  const KyRxClass* isA() const override;

// What is still open, and what was open when its database went (that is told once); tests look for leaks.
std::vector<KyDbObjectId> openObjects();
int looseObjectCount();                    // objects that exist without being resident
void setOpenRulesEnforced(bool enforced);  // false: a second open that breaks the rule only reports it
