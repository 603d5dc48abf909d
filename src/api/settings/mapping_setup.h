// Mapping setups: named tables that tell a conversion which symbology of one side becomes which of the other. They
// live in a collection inside the translation setup and are kept in "DgnSetups.ini".
#pragma once

#include <unordered_map>
#include <utility>
#include <vector>

#include "core/session/setup_interfaces.h"

class IniFile;

// Whether a side is unset is kept in a flag beside its number, because the number stored for an
// unset side is also an ordinary value: an unset DGN weight reads as 0. Code that cares has to ask
// the flag.
class CMappingItemLineWeight final : public IDgnMappingItemLineWeight {
 public:
  CMappingItemLineWeight() = default;
  // Both sides count as set, whatever the numbers are.
  CMappingItemLineWeight(std::int32_t dgnWeight, std::int32_t dwgLineWeight)
      : m_dwgLineWeight(dwgLineWeight), m_dgnWeight(dgnWeight) {}
  std::int32_t getDgnWeight() const override { return m_dgnWeight; }
  std::int32_t getDwgLineWeight() const override { return m_dwgLineWeight; }
  void setDgnWeight(std::int32_t weight, bool unset) override;
  void setDwgLineWeight(std::int32_t weight, bool unset) override;
  bool isDgnUnset() const override { return m_dgnUnset; }
  bool isDwgUnset() const override { return m_dwgUnset; }
  void copyFrom(const IDgnMappingItemLineWeight* item) override;
  // The item deletes itself, so it must have been made with new and may not be touched afterwards.
  void release() override { delete this; }

 private:
  std::int32_t m_dwgLineWeight = 0;
  std::int32_t m_dgnWeight = 0;
  bool m_dwgUnset = false;
  bool m_dgnUnset = false;
};

template <class Interface>
class MappingItemNames : public Interface {
 public:
  const KyString& getDgnName() const override { return m_dgnName; }
  const KyString& getDwgName() const override { return m_dwgName; }
  void setDgnName(const KyString& name) override { m_dgnName = name; }
  void setDwgName(const KyString& name) override { m_dwgName = name; }
  void copyFrom(const IDgnMappingItemNames* item) override {
    // A null source leaves both names as they are.
    if (!item) return;
    m_dgnName = item->getDgnName();
    m_dwgName = item->getDwgName();
  }
  void release() override { delete this; }

 private:
  KyString m_dwgName;
  KyString m_dgnName;
};
// Line types and layers share all their code but are separate types, so an item of one kind cannot
// get into the list of the other.
class CMappingItemLineType final : public MappingItemNames<IDgnMappingItemLineType> {};
class CMappingItemLayer final : public MappingItemNames<IDgnMappingItemLayer> {};

// There are no flags here: a side is unset through its value, kDgnUnset on the DGN side and the
// method None on the DWG side. Setting such a value is therefore the way to unset it.
class CMappingItemColor final : public IDgnMappingItemColor {
 public:
  std::uint32_t getDgnColor() const override { return m_dgnColor; }
  KyCmColor getDwgColor() const override { return m_dwgColor; }
  void setDgnColor(std::uint32_t color) override { m_dgnColor = color; }
  void setDwgColor(const KyCmColor& color) override { m_dwgColor = color; }
  bool isDgnUnset() const override { return m_dgnColor == kDgnUnset; }
  bool isDwgUnset() const override { return m_dwgColor.colorMethod() == ColorMethod::None; }
  void copyFrom(const IDgnMappingItemColor* item) override;
  void release() override { delete this; }

 private:
  KyCmColor m_dwgColor;
  std::uint32_t m_dgnColor = kDgnUnset;
};

// The items of one kind in a setup.
template <class Item>
class MappingItems {
 public:
  std::uint32_t count() const { return static_cast<std::uint32_t>(m_items.size()); }
  // The list keeps ownership. The pointer holds until the item is removed or the list is cleared,
  // and it is null for an index past the end.
  Item* at(std::uint32_t index) const { return index < m_items.size() ? m_items[index].get() : nullptr; }
  void add(DgnOwned<Item> item) {
    // Null items are turned away, so the code that walks the list can use each entry without a
    // test.
    if (item) m_items.push_back(std::move(item));
  }
  void removeAt(std::uint32_t index) {
    // Later items move down by one place. A loop that removes as it goes should therefore run from
    // the end, or it skips the item after each removed one.
    if (index < m_items.size()) m_items.erase(m_items.begin() + index);
  }
  void clear() { m_items.clear(); }

  // Item is an interface, so the caller names the class to create. A null source still adds an
  // item, one with its default values.
  template <class Concrete>
  void addCopy(const Item* item) {
    DgnOwned<Item> copy(new Concrete);
    copy->copyFrom(item);
    m_items.push_back(std::move(copy));
  }
  // Items for which the test returns true stay, in their old order. The test may remember what it
  // has seen, and the duplicate removals rely on that.
  template <class Keep>
  void keepIf(Keep keep) {  // asked in order
    std::erase_if(m_items, [&](const DgnOwned<Item>& item) { return !keep(*item); });
  }

 private:
  std::vector<DgnOwned<Item>> m_items;
};

// One setup with its four lists and its direction. Adding an item does not look for duplicates;
// whoever fills a list calls the matching removal when each source value may stand only once.
class CDgnMappingSetup final : public IDgnMappingSetup {
 public:
  static constexpr std::uint32_t kNoId = 0xBDBDBDBD;  // until a collection gives one

  std::uint32_t getId() const override { return m_id; }
  void setId(std::uint32_t id) override { m_id = id; }
  const KyString& getName() const override { return m_name; }
  void setName(const KyString& name) override { m_name = name; }
  const KyString& getDescription() const override { return m_description; }
  void setDescription(const KyString& description) override { m_description = description; }
  MappingKind getKind() const override { return m_kind; }
  // Changes the direction and nothing else. Unlike copyFrom, it leaves colours and items that have
  // become duplicates in place.
  void setKind(MappingKind kind) override { m_kind = kind; }

  // Empties the four lists; name, description, kind and id stay.
  void clearAll() override;
  bool copyFrom(MappingKind kind, const IDgnMappingSetup& source) override;

  std::uint32_t getLineWeightCount() const override { return m_lineWeights.count(); }
  IDgnMappingItemLineWeight* getLineWeightItem(std::uint32_t index) const override { return m_lineWeights.at(index); }
  void addLineWeightItem(DgnOwned<IDgnMappingItemLineWeight> item) override { m_lineWeights.add(std::move(item)); }
  void removeLineWeightItemAt(std::uint32_t index) override { m_lineWeights.removeAt(index); }
  void clearLineWeightItems() override { m_lineWeights.clear(); }
  void removeDuplicateLineWeights() override;

  std::uint32_t getColorCount() const override { return m_colors.count(); }
  IDgnMappingItemColor* getColorItem(std::uint32_t index) const override { return m_colors.at(index); }
  void addColorItem(DgnOwned<IDgnMappingItemColor> item) override { m_colors.add(std::move(item)); }
  void removeColorItemAt(std::uint32_t index) override { m_colors.removeAt(index); }
  void clearColorItems() override { m_colors.clear(); }
  void removeDuplicateColors() override;

  std::uint32_t getLineTypeCount() const override { return m_lineTypes.count(); }
  IDgnMappingItemLineType* getLineTypeItem(std::uint32_t index) const override { return m_lineTypes.at(index); }
  void clearLineTypeItems() override { m_lineTypes.clear(); }
  void addLineTypeItem(DgnOwned<IDgnMappingItemLineType> item) override { m_lineTypes.add(std::move(item)); }
  void removeDuplicateLineTypes() override;

  std::uint32_t getLayerCount() const override { return m_layers.count(); }
  IDgnMappingItemLayer* getLayerItem(std::uint32_t index) const override { return m_layers.at(index); }
  void clearLayerItems() override { m_layers.clear(); }
  void addLayerItem(DgnOwned<IDgnMappingItemLayer> item) override { m_layers.add(std::move(item)); }
  void removeDuplicateLayers() override;

  void release() override { delete this; }

 private:
  // True for import only, so both an export and a standard setup are treated as having the drawing
  // as source.
  bool sourceIsDgn() const { return m_kind == MappingKind::Import; }
  template <class Item>
  void removeDuplicateNames(MappingItems<Item>& items);

  MappingItems<IDgnMappingItemLineWeight> m_lineWeights;
  MappingItems<IDgnMappingItemLineType> m_lineTypes;
  MappingItems<IDgnMappingItemColor> m_colors;
  MappingItems<IDgnMappingItemLayer> m_layers;
  KyString m_name;
  KyString m_description;
  MappingKind m_kind = MappingKind::Import;
  std::uint32_t m_id = kNoId;
};

// No two setups have names that are equal without regard to case. The standard setup comes first.
class CDgnMappingSetups final : public IDgnMappingSetups {
 public:
  CDgnMappingSetups();

  std::uint32_t getCount() const override { return static_cast<std::uint32_t>(m_setups.size()); }
  // The collection keeps ownership, and the pointer is good until that setup is removed or the
  // collection is cleared.
  IDgnMappingSetup* getAt(std::uint32_t index) const override {
    return index < m_setups.size() ? m_setups[index].get() : nullptr;
  }
  IDgnMappingSetup* getById(std::uint32_t id) const override;
  IDgnMappingSetup* findByName(const KyString& name) const override;
  bool removeByName(const KyString& name) override;
  bool removeAt(std::uint32_t index) override;
  bool removeById(std::uint32_t id) override;
  // Takes the standard setup away too, which the single removals refuse to do. Until load puts it
  // back, the collection is empty and getFirst gives null.
  void clear() override { m_setups.clear(); }
  // Takes the setup over only when it returns true. A null, standard or unnamed setup is refused,
  // and so is a name in use.
  bool add(DgnOwned<IDgnMappingSetup>& setup) override;
  IDgnMappingSetup* getFirst() const override { return getAt(0); }

  // Replaces what the collection holds, so pointers to earlier setups are no longer valid
  // afterwards.
  void load(const IniFile& file);
  // Leaves out the standard setup. Sections already in the file object are not removed, so a setup
  // deleted earlier would live on in one that is used again.
  void save(IniFile& file) const;

 private:
  void addStandardSetup();
  void append(DgnOwned<IDgnMappingSetup> setup);

  std::vector<DgnOwned<IDgnMappingSetup>> m_setups;  // a handful: searched in order
  // Carries on through clear and load, so setups get new ids when they are loaded again.
  std::uint32_t m_nextId = 0;
};
