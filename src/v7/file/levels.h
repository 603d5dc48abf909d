// Levels of a V7 design file. They have numbers, 1 to 63; names come from elements that list them, and so do the names
// of custom line styles.
#pragma once

#include <map>
#include <set>

#include "core/design/level_base.h"
#include "core/values/standard_linetypes.h"
#include "v7/element/element.h"

class KyDbLayerTableRecord;

// A choice of levels: n is bit n - 1.
struct MsV7LevelMask {
  std::array<std::uint8_t, 8> bytes{0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF};

  bool has(unsigned level) const { return isLevel(level) && bytes[(level - 1) / 8] >> (level - 1) % 8 & 1; }
  void set(unsigned level, bool on) {  // other numbers change nothing
    if (isLevel(level) && has(level) != on) bytes[(level - 1) / 8] ^= static_cast<std::uint8_t>(1 << (level - 1) % 8);
  }

 private:
  static bool isLevel(unsigned level) { return level >= 1 && level <= 63; }
};

// The numbers of the line styles that a file's elements use.
class MsV7LineStyleUse {
 public:
  void add(std::uint32_t number) {
    if (number < kStandardLineStyles) {
      m_standard |= static_cast<std::uint8_t>(1u << number);
    } else {
      m_custom.insert(number);
    }
  }
  std::vector<std::uint32_t> numbers() const;  // ascending

 private:
  std::uint8_t m_standard = 0;
  std::set<std::uint32_t> m_custom;
};

// Which levels show when layers share them: those of which any layer does.
class MsV7LevelDisplay {
 public:
  void add(std::uint32_t level, const KyDbLayerTableRecord& layer, bool isFrozenHere = false);  // in one viewport
  bool isHidden(std::uint32_t level) const { return m_hidden.contains(level) && !m_shown.contains(level); }
  bool isShown(std::uint32_t level) const { return m_shown.contains(level); }
  void recordShownLayers() const;  // the hidden ones that show all the same

 private:
  std::set<std::uint32_t> m_shown;
  std::map<std::uint32_t, std::vector<KyString>> m_hidden;  // with the names of the layers
};

// One level that graphic elements of the file use.
class MsV7Level final : public MsLevelbase {
 public:
  MsV7Level(MsV7Database* database, std::uint32_t number);

  MsDatabaseBase* getDatabase() const override;
  const KyString& getLevelName() const override { return m_name; }  // the number until an element names the level
  std::uint32_t getLevelCode() const override { return m_number; }
  std::uint32_t getLevelNumber() const { return m_number; }
  bool isNamed() const { return m_named; }
  void setName(const KyString& name) { m_name = name, m_named = true; }

 private:
  MsV7Database* m_database;
  KyString m_name;
  std::uint32_t m_number;
  bool m_named = false;
};

// Names and descriptions of levels.
class MsV7NamedLevel final : public MsV7Element {
 public:
  struct Entry {
    std::uint8_t level = 0;
    KyString name;         // at most 34 bytes in the file
    KyString description;  // at most 66
    std::uint16_t attributes = 0;
  };

  MsV7NamedLevel() : MsV7Element(v7::type::kApplication, v7::application::kNamedLevels) {}

  bool hasEntryList() const { return m_words[5] == 0; }
  std::size_t getEntryCount() const { return m_entries.size(); }
  std::uint8_t getEntryLevel(std::size_t index) const { return m_entries[index].level; }
  const KyString& getEntryName(std::size_t index) const { return m_entries[index].name; }
  const KyString& getEntryDescription(std::size_t index) const { return m_entries[index].description; }
  // What our exports had to cut stands whole in the description. Empty for an entry that names no level.
  KyString getLevelName(std::size_t index) const;
  const Entry* findEntry(std::uint32_t level) const;  // the first one; null without one
  void addEntry(int level, const KyString& name, const KyString& description, std::uint16_t attributes = 0);

  [[nodiscard]] Status read(MsByteStream& stream) override;
  [[nodiscard]] Status write(MsByteStream& stream) override;
  [[nodiscard]] Status registerWith(MsV7Database& database) override;

 private:
  std::array<std::uint16_t, 6> m_words{0, 0, 0x0200, 0, 0, 0};  // words 14 to 19
  std::vector<Entry> m_entries;
};

// Names by number: of the custom line styles.
class MsV7NameMaps final : public MsV7Element {
 public:
  MsV7NameMaps() : MsV7Element(v7::type::kApplication, v7::application::kNameMaps) {}

  bool addName(std::uint32_t key, const KyString& name);  // false: the key is taken, or the element is full
  bool findName(std::uint32_t key, KyString& name) const;
  const std::map<std::uint32_t, KyString>& getNames() const { return m_names; }

  [[nodiscard]] Status read(MsByteStream& stream) override;
  [[nodiscard]] Status write(MsByteStream& stream) override;
  [[nodiscard]] Status registerWith(MsV7Database& database) override;

 private:
  std::map<std::uint32_t, KyString> m_names;  // written in the order of the keys
  std::uint32_t m_usedLength = 0;             // bytes that the entries take in the file
};
