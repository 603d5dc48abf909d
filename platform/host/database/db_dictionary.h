// Dictionaries and what stands in them: xrecords, groups, multiline styles; the draw order of a block.
#pragma once

#include <unordered_set>

#include "platform/host/database/db_tables.h"

// Keys compare without regard to case; the order is that of adding.
class KyDbDictionary : public KyDbObject {
  KYDB_OBJECT(KyDbDictionary, KyDbObject)
  struct Entry {
    KyString name;
    KyDbObjectId id;
    void visitFields(KyDbFields& fields);
  };

  KyDbDictionary() = default;
  KyDbDictionary(const KyDbDictionary& other);  // without entries

  // Ok: the object belongs to the database and is open for write; release() it and close it. DuplicateKey: nothing is
  // replaced. Only in a dictionary that is resident itself.
  [[nodiscard]] Status setAt(const KyString& name, KyDbObject* object, KyDbObjectId& id);
  [[nodiscard]] Status setAt(const KyString& name, KyDbObject* object);
  // The same for an object that nobody needs when it is refused: it closes itself or is deleted.
  template <class T>
  KyDbOpened<T> setAt(const KyString& name, std::unique_ptr<T> object) {
    Status status = setAt(name, object.get());
    return failed(status) ? KyDbOpened<T>(status) : KyDbOpened<T>(object.release());
  }
  Status getAt(const KyString& name, KyDbObjectId& id) const;  // KeyNotFound
  template <class T>
  requires std::derived_from<T, KyDbObject> Status getAt(const KyString& name, T*& object, OpenMode mode)
  const {
    KyDbObjectId id;
    object = nullptr;
    Status status = getAt(name, id);
    return failed(status) ? status : kydbOpenObject(object, id, mode);
  }
  bool has(const KyString& name) const;
  Status nameAt(KyDbObjectId id, KyString& name) const;                            // KeyNotFound
  [[nodiscard]] Status setName(const KyString& oldName, const KyString& newName);  // KeyNotFound, DuplicateKey
  Status remove(const KyString& name);                                             // the object itself is erased
  std::vector<Entry> entries() const;                                              // those whose objects are not erased
  int numEntries() const;
  void visitFields(KyDbFields& fields) override;
  bool isContainer() const override { return true; }

 protected:
  Status adopt(KyDbObject& object) override;

 private:
  const Entry* find(const KyString& name) const;
  std::vector<Entry> m_entries;
  std::unordered_map<KyString, std::size_t, KyStringNoCaseHash, KyStringNoCaseEqual> m_byName;
  std::unordered_map<KyDbObjectId, std::size_t> m_byId;
};

struct KyDbXrecordItem {  // code 1 text, 70 i16, 90 i32, 280 i8; 10 a point, 40 a number, 310 bytes, 330 an id
  std::int16_t code = 0;
  std::variant<KyString, std::int16_t, std::int32_t, std::int8_t, double, KyGePoint3d, std::vector<std::uint8_t>,
               KyDbObjectId>
      value;
  void visitFields(KyDbFields& fields);
};

class KyDbXrecord : public KyDbObject {
  KYDB_OBJECT(KyDbXrecord, KyDbObject)
  const std::vector<KyDbXrecordItem>& items() const { return m_items; }
  Status items(std::vector<KyDbXrecordItem>& items) const { return items = m_items, Status::Ok; }
  [[nodiscard]] Status setItems(
      std::vector<KyDbXrecordItem> items);  // InvalidInput: a value of another kind than its code says
  void visitFields(KyDbFields& fields) override;

 private:
  std::vector<KyDbXrecordItem> m_items;
};

class KyDbGroup : public KyDbObject {  // in the group dictionary, under its name
  KYDB_OBJECT(KyDbGroup, KyDbObject)
  KYDB_PROPERTIES((KyString, description, setDescription), (bool, isSelectable, setIsSelectable, true),
                  (bool, isAccessible, setIsAccessible, true))
  KyString name() const;                      // the dictionary's key; empty outside a dictionary
  Status appendMember(KyDbObjectId id);       // AlreadyInGroup
  std::vector<KyDbObjectId> members() const;  // in order, erased ones left out
  std::unique_ptr<KyDbBlockIterator> newIterator() const;
  void visitFields(KyDbFields& fields) override;

 private:
  std::vector<KyDbObjectId> m_members;
  std::unordered_set<KyDbObjectId> m_isMember;
};

// Elements are kept from the largest offset to the smallest, whatever the order of adding.
class KyDbMlineStyle : public KyDbObject {
  KYDB_OBJECT(KyDbMlineStyle, KyDbObject)
  KYDB_PROPERTIES((KyString, name, setName), (KyString, description, setDescription), (bool, filled, setFilled, false),
                  (KyCmColor, fillColor, setFillColor), (double, startAngle, setStartAngle, 1.5707963267948966),
                  (double, endAngle, setEndAngle, 1.5707963267948966), (bool, startInnerArcs, setStartInnerArcs, false),
                  (bool, startRoundCap, setStartRoundCap, false), (bool, startSquareCap, setStartSquareCap, false),
                  (bool, endInnerArcs, setEndInnerArcs, false), (bool, endRoundCap, setEndRoundCap, false),
                  (bool, endSquareCap, setEndSquareCap, false), (bool, showMiters, setShowMiters, false))
  Status initMlineStyle();  // empty, no elements
  Status addElement(double offset, const KyCmColor& color, KyDbObjectId linetype, bool checkLinetype = true);
  int numElements() const { return static_cast<int>(m_elements.size()); }
  Status getElementAt(int index, double& offset, KyCmColor& color, KyDbObjectId& linetype) const;
  Status copyFrom(const KyDbMlineStyle& style);  // everything but the name
  void visitFields(KyDbFields& fields) override;

 private:
  struct Element {
    double offset = 0.0;
    KyCmColor color;
    KyDbObjectId linetype;
    void visitFields(KyDbFields& fields);
  };
  std::vector<Element> m_elements;
};

// The draw order of one block's entities: the order of appending, changed by setRelativeDrawOrder.
class KyDbSortentsTable : public KyDbObject {
  KYDB_OBJECT(KyDbSortentsTable, KyDbObject)
  // The first is drawn first; the entities named take the places that they hold together now.
  [[nodiscard]] Status setRelativeDrawOrder(const KyDbObjectIdArray& ids);
  Status getFullDrawOrder(KyDbObjectIdArray& ids, std::uint8_t option = 0) const;  // erased ones left out
  KyDbObjectId block() const { return m_block; }
  void setBlock(KyDbObjectId id) { m_block = id; }
  void visitFields(KyDbFields& fields) override;

 private:
  std::vector<KyDbObjectId> fullOrder() const;  // erased ones too
  KyDbObjectId m_block;
  std::vector<KyDbObjectId> m_order;  // empty while it is the order of appending; later entities follow behind
};
