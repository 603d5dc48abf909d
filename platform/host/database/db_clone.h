// Copies objects from one drawing into another, with everything that they refer to.
#pragma once

#include <map>

#include "platform/host/database/db_database.h"
#include "platform/host/database/db_field_walk.h"

// How symbols of the other drawing are called here.
enum class CloneNames : std::uint8_t {
  Dependent,  // "prefix|name"
  Bound,      // "prefix$0$name", or the first free number
  Merged      // the same name; one that is there already serves
};

class KyDbCloner : public KyDbFieldWalk {
 public:
  KyDbCloner(KyDbDatabase& target, const KyString& prefix, CloneNames names, KyDbObjectId xrefBlock = KyDbObjectId())
      : m_target(target), m_prefix(prefix), m_names(names), m_xrefBlock(xrefBlock) {}

  // The copy of a record, block, style or definition; made when it is asked for the first time. Null for what cannot
  // stand in another drawing.
  KyDbObjectId copyOf(KyDbObjectId source);
  void setCopy(KyDbObjectId source, KyDbObjectId copy) { m_copies[source] = copy; }
  // A drawing that shows behind several references within is copied once for all cloners that share this, and once more
  // for each way in which the drawing around it has changed its layers.
  using Drawings = std::map<std::pair<const KyDbDatabase*, std::wstring>, KyDbObjectId>;
  void shareDrawings(std::shared_ptr<Drawings> drawings) { m_drawings = std::move(drawings); }
  // All entities of a block, in the order in which they are drawn, behind those that are in the other one already.
  void copyEntities(const KyDbBlockTableRecord& from, KyDbBlockTableRecord& to);

  // Walks the copies and puts new ids in the place of old ones.
  using KyDbFieldWalk::field;
  void field(const char*, KyDbObjectId& id) override { id = copyOf(id); }

 private:
  KyDbObjectId copyRecord(const KyDbSymbolTableRecord& source);
  void copyContents(const KyDbBlockTableRecord& source, KyDbBlockTableRecord& copy);
  KyDbObjectId copyEntry(const KyDbObject& source, const KyDbDictionary& from);
  void copyExtension(const KyDbObject& source, KyDbObject& copy);
  void copyEntries(const KyDbDictionary& from, KyDbDictionary& to);
  KyDbDictionary* dictionaryFor(const KyDbDictionary& source);
  void takeLooks(const KyDbLayerTableRecord& from, KyDbLayerTableRecord& copy);
  KyString nameFor(const KyDbSymbolTableRecord& source, const KyDbSymbolTable& table);

  KyDbDatabase& m_target;
  KyString m_prefix;
  CloneNames m_names;
  KyDbObjectId m_xrefBlock;
  std::unordered_map<KyDbObjectId, KyDbObjectId> m_copies;
  // Of the layers in an external drawing: what stands for them in the drawing that refers to it, whose cloner is
  // outside.
  std::unordered_map<KyDbObjectId, const KyDbLayerTableRecord*> m_layersOutside;
  KyDbCloner* m_outside = nullptr;
  std::shared_ptr<Drawings> m_drawings = std::make_shared<Drawings>();
  std::unordered_map<KyString, int> m_anonymous;  // the last number behind "*D" and the like
};

// "prefix$0$name", or the first number that is free in the table.
KyString kydbBoundName(const KyDbSymbolTable& table, const KyString& prefix, const KyString& name);
