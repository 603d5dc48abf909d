// The settings as a host edits them: mapping setups with their items, the standard mapping, the translation setup.
// Every object that a call makes or takes over travels in a DgnOwned; plain pointers stay the owner's.
#pragma once

#include <cstdint>
#include <map>
#include <memory>

#include "core/session/host_records.h"
#include "platform/host/runtime/cm.h"
#include "platform/host/runtime/ky_string.h"

class MsColorTableBase;
class MsDatabaseBase;

struct DgnRelease {
  template <class T>
  void operator()(T* object) const {
    object->release();
  }
};
template <class T>
using DgnOwned = std::unique_ptr<T, DgnRelease>;

// Which way a mapping setup translates. The standard setup holds no items and is never saved.
enum class MappingKind : std::uint8_t { Import = 0, Export = 1, Standard = 2 };

// Host lineweights: hundredths of a millimetre, -1 by layer, -2 by block, -3 default. DGN weights: -1 by level, -2 by
// cell, else the weight number.
class IDgnMappingItemLineWeight {
 public:
  virtual ~IDgnMappingItemLineWeight() = default;
  virtual std::int32_t getDgnWeight() const = 0;
  virtual std::int32_t getDwgLineWeight() const = 0;
  virtual void setDgnWeight(std::int32_t weight, bool unset) = 0;
  virtual void setDwgLineWeight(std::int32_t weight, bool unset) = 0;
  virtual bool isDgnUnset() const = 0;
  virtual bool isDwgUnset() const = 0;
  virtual void copyFrom(const IDgnMappingItemLineWeight* item) = 0;
  virtual void release() = 0;
};

class IDgnMappingItemNames {  // an empty name is an unset side
 public:
  virtual ~IDgnMappingItemNames() = default;
  virtual const KyString& getDgnName() const = 0;
  virtual const KyString& getDwgName() const = 0;
  virtual void setDgnName(const KyString& name) = 0;
  virtual void setDwgName(const KyString& name) = 0;
  virtual void copyFrom(const IDgnMappingItemNames* item) = 0;
  virtual void release() = 0;
};
class IDgnMappingItemLineType : public IDgnMappingItemNames {};
class IDgnMappingItemLayer : public IDgnMappingItemNames {};

class IDgnMappingItemColor {
 public:
  static constexpr std::uint32_t kDgnUnset = 257;  // else 0 to 255, -1 by level, -2 by cell

  virtual ~IDgnMappingItemColor() = default;
  virtual std::uint32_t getDgnColor() const = 0;
  virtual KyCmColor getDwgColor() const = 0;
  virtual void setDgnColor(std::uint32_t color) = 0;
  virtual void setDwgColor(const KyCmColor& color) = 0;
  virtual bool isDgnUnset() const = 0;
  virtual bool isDwgUnset() const = 0;  // the colour's method is None
  virtual void copyFrom(const IDgnMappingItemColor* item) = 0;
  virtual void release() = 0;
};

// Items are answered null when the index is out of range. Removing duplicates keeps the first item of each value on
// the source side, which is the DGN side of an import setup and the host side of any other.
class IDgnMappingSetup {
 public:
  virtual ~IDgnMappingSetup() = default;
  virtual std::uint32_t getId() const = 0;
  virtual void setId(std::uint32_t id) = 0;
  virtual const KyString& getName() const = 0;
  virtual void setName(const KyString& name) = 0;
  virtual const KyString& getDescription() const = 0;
  virtual void setDescription(const KyString& description) = 0;
  virtual MappingKind getKind() const = 0;
  virtual void setKind(MappingKind kind) = 0;

  virtual void clearAll() = 0;
  virtual bool copyFrom(MappingKind kind, const IDgnMappingSetup& source) = 0;  // false for the kind Standard

  virtual std::uint32_t getLineWeightCount() const = 0;
  virtual IDgnMappingItemLineWeight* getLineWeightItem(std::uint32_t index) const = 0;
  virtual void addLineWeightItem(DgnOwned<IDgnMappingItemLineWeight> item) = 0;
  virtual void removeLineWeightItemAt(std::uint32_t index) = 0;
  virtual void clearLineWeightItems() = 0;
  virtual void removeDuplicateLineWeights() = 0;

  virtual std::uint32_t getColorCount() const = 0;
  virtual IDgnMappingItemColor* getColorItem(std::uint32_t index) const = 0;
  virtual void addColorItem(DgnOwned<IDgnMappingItemColor> item) = 0;
  virtual void removeColorItemAt(std::uint32_t index) = 0;
  virtual void clearColorItems() = 0;
  virtual void removeDuplicateColors() = 0;

  virtual std::uint32_t getLineTypeCount() const = 0;
  virtual IDgnMappingItemLineType* getLineTypeItem(std::uint32_t index) const = 0;
  virtual void clearLineTypeItems() = 0;
  virtual void addLineTypeItem(DgnOwned<IDgnMappingItemLineType> item) = 0;
  virtual void removeDuplicateLineTypes() = 0;

  virtual std::uint32_t getLayerCount() const = 0;
  virtual IDgnMappingItemLayer* getLayerItem(std::uint32_t index) const = 0;
  virtual void clearLayerItems() = 0;
  virtual void addLayerItem(DgnOwned<IDgnMappingItemLayer> item) = 0;
  virtual void removeDuplicateLayers() = 0;

  virtual void release() = 0;
};

class IDgnMappingSetups {
 public:
  virtual ~IDgnMappingSetups() = default;
  virtual std::uint32_t getCount() const = 0;
  virtual IDgnMappingSetup* getAt(std::uint32_t index) const = 0;
  virtual IDgnMappingSetup* getById(std::uint32_t id) const = 0;
  virtual IDgnMappingSetup* findByName(const KyString& name) const = 0;  // without regard to case
  virtual bool removeByName(const KyString& name) = 0;
  virtual bool removeAt(std::uint32_t index) = 0;           // never the first, which is the standard setup
  virtual bool removeById(std::uint32_t id) = 0;            // true also when no setup has the id
  virtual void clear() = 0;                                 // the standard setup too
  virtual bool add(DgnOwned<IDgnMappingSetup>& setup) = 0;  // taken over when true; else it stays the caller's
  virtual IDgnMappingSetup* getFirst() const = 0;
};

// The built-in symbology rules, with which a host fills its mapping editors.
class IDgnStdMappingSetupMgr {
 public:
  using NameMap = std::map<KyString, KyString>;

  virtual ~IDgnStdMappingSetupMgr() = default;
  // Gives every proposed level a layer name that no other level has: level name to layer name, all three.
  virtual bool fillLevelLayerMap(const NameMap& existing, const NameMap& proposed, NameMap& out) const = 0;
  virtual bool mapLayerName(const KyString& name, KyString& out) const = 0;
  virtual bool mapLineTypeDgn2Dwg(const KyString& lineStyle, KyString& linetype) const = 0;
  virtual bool mapLineTypeDwg2Dgn(const KyString& linetype, KyString& lineStyle) const = 0;
  // These fill the other side of the item.
  virtual bool mapLineWeightDgn2Dwg(IDgnMappingItemLineWeight& item) const = 0;
  virtual bool mapLineWeightDwg2Dgn(IDgnMappingItemLineWeight& item) const = 0;
  virtual bool mapColorDgn2Dwg(IDgnMappingItemColor& item) const = 0;
  virtual bool mapColorDwg2Dgn(IDgnMappingItemColor& item) const = 0;
  // The table that the two colour mappings use from now on: the file's own, or the built-in one.
  virtual const MsColorTableBase* selectColorTable(MsDatabaseBase* file, bool useBuiltIn) = 0;
  virtual const MsColorTableBase* getExportColorTable() = 0;
};

class IDgnTransSetup {
 public:
  virtual ~IDgnTransSetup() = default;
  virtual bool load(const KyString& path) = 0;  // false: the file cannot be read, nothing has changed
  virtual bool save(const KyString& path) = 0;  // false: the old file is still there

  virtual MsDgnExportOptions getExportOptions() const = 0;
  virtual void setExportOptions(const MsDgnExportOptions& options) = 0;
  virtual MsDgnImportOptions getImportOptions() const = 0;
  virtual void setImportOptions(const MsDgnImportOptions& options) = 0;
  virtual bool isMasterUnits(TransDirection direction) const = 0;  // lengths in master units, else in sub units
  virtual void setMasterUnits(TransDirection direction, bool masterUnits) = 0;
  virtual const KyString& getSeedFileName() const = 0;
  virtual void setSeedFileName(const KyString& name) = 0;
  virtual bool getExportDgnUnderlay() const = 0;
  virtual void setExportDgnUnderlay(bool exported) = 0;
  virtual IDgnMappingSetups& getMappingSetups() = 0;
  virtual std::uint32_t getExistingXRefOperation(TransDirection direction) const = 0;
  virtual void setExistingXRefOperation(std::uint32_t operation, TransDirection direction) = 0;

  // The setup of the name that the options hold, else the first one; null only when there is no setup at all.
  virtual std::uint32_t getExportMappingSetupId() const = 0;
  virtual IDgnMappingSetup* getExportMappingSetup() const = 0;
  virtual void setExportMappingSetupById(std::uint32_t id) = 0;
  virtual std::uint32_t getImportMappingSetupId() const = 0;
  virtual IDgnMappingSetup* getImportMappingSetup() const = 0;
  virtual void setImportMappingSetupById(std::uint32_t id) = 0;
  virtual bool getExplodeTextNode() const = 0;

  virtual DgnOwned<IDgnMappingSetup> createMappingSetup() const = 0;
  virtual DgnOwned<IDgnMappingItemColor> createMappingItemColor() const = 0;
  virtual DgnOwned<IDgnMappingItemLayer> createMappingItemLayer() const = 0;
  virtual DgnOwned<IDgnMappingItemLineType> createMappingItemLineType() const = 0;
  virtual DgnOwned<IDgnMappingItemLineWeight> createMappingItemLineWeight() const = 0;
  virtual IDgnStdMappingSetupMgr& getStdMappingSetupMgr() const = 0;
  virtual KyString getMappingPath() const = 0;  // of "DgnSetups.ini", which is made when it is missing
  virtual void release() = 0;
};
