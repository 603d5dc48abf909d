// What the filer tells its host about an element besides its geometry, and about the levels and tag sets of the file.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <unordered_map>
#include <variant>
#include <vector>

#include "common/drawing/map_xdata.h"
#include "platform/host/runtime/dgnio_interfaces.h"

class MsLevelbase;

// The value of one tag. Nothing stands for a type that the filer does not carry.
using MsFilerTagValue = std::variant<std::monostate, std::int32_t, double, KyString>;
using MsFilerTagSet = std::map<std::uint16_t, MsFilerTagValue>;              // by tag number
using MsFilerTagSets = std::map<std::uint64_t, MsFilerTagSet>;               // by the set's element id
using MsFilerTagValues = std::unordered_map<std::uint64_t, MsFilerTagSets>;  // by the id of the element that has them

// The element behind a batch, of either version, as far as the host can ask about it.
struct MsFilerElement {
  struct Look {
    std::uint32_t elementClass, graphicGroup, color, lineStyle, weight;
  };
  struct Text {
    std::uint32_t font, justification;
  };
  struct Link {
    std::uint16_t entityNumber;
    std::uint64_t value;
  };
  std::uint32_t type = 0;
  std::uint32_t id = 0;  // V7 elements have none that a host could use
  std::uint32_t level = 0;
  std::optional<std::uint64_t> tagOwner;  // the id by which tags name it
  std::optional<Look> look;               // of graphic elements
  std::optional<Text> text;
  std::optional<MsFeatureRecord> feature;
  std::vector<Link> links;
};

constexpr std::size_t kLongestFilerText = 511;  // hosts copy names and tag texts into buffers of 512 characters

class CDgnLevel final : public DgnLevel {
 public:
  void bind(const MsLevelbase& level);
  const wchar_t* getName() override { return m_name.c_str(); }
  std::uint32_t getNumber() override { return m_number; }
  std::uint32_t getLevelId() override { return m_id; }  // 0 in a V7 file

 private:
  KyString m_name;
  std::uint32_t m_number = 0;
  std::uint32_t m_id = 0;
};

class CDgnColumn final : public DgnColumn {
 public:
  CDgnColumn(const KyString& name, std::uint16_t tagId, std::uint16_t valueType)
      : m_name(name), m_tagId(tagId), m_valueType(valueType) {}
  const wchar_t* getName() override { return m_name.c_str(); }
  std::uint32_t getType() override;
  const KyString& name() const { return m_name; }
  std::uint16_t tagId() const { return m_tagId; }

 private:
  KyString m_name;
  std::uint16_t m_tagId;
  std::uint16_t m_valueType;  // 1 text, 3 integer, 4 floating point; 0 in a V7 file
};

class CDgnTagSet final : public DgnTagSet {
 public:
  enum class Names : bool { InAnyCase, Exactly };  // of columns: the first that fits in any case, or the last equal one
  CDgnTagSet(const KyString& name, std::uint64_t elementId, std::vector<CDgnColumn> columns, Names names)
      : m_name(name), m_elementId(elementId), m_columns(std::move(columns)), m_names(names) {}
  const wchar_t* getName() override { return m_name.c_str(); }
  std::uint32_t getColumnCount() override { return static_cast<std::uint32_t>(m_columns.size()); }
  bool getColumn(DgnColumn*& column, std::int32_t index) override;
  const KyString& name() const { return m_name; }
  std::uint64_t elementId() const { return m_elementId; }
  const CDgnColumn* findColumn(const KyString& name) const;

 private:
  KyString m_name;
  std::uint64_t m_elementId;
  std::vector<CDgnColumn> m_columns;
  Names m_names;
};

class CDgnTagSets final : public DgnTagSets {
 public:
  std::uint32_t getCount() override { return static_cast<std::uint32_t>(m_sets.size()); }
  bool getAt(DgnTagSet*& set, std::int32_t index) override;
  void add(CDgnTagSet set);  // the last of a name is the one that is found
  const CDgnTagSet* find(const KyString& name) const;

 private:
  std::vector<std::unique_ptr<CDgnTagSet>> m_sets;  // the host holds their addresses
  std::unordered_map<KyString, CDgnTagSet*> m_byName;
};

class CHSLAttributes final : public HSLAttributes {
 public:
  void bind(const CDgnTagSets* tagSets, const MsFilerTagValues* tagValues) {
    m_tagSets = tagSets, m_tagValues = tagValues;
  }
  void setElement(std::optional<MsFilerElement> element) { m_element = std::move(element); }  // none: no answers

  bool isReserved1() override { return false; }
  bool getDouble(const wchar_t* name, double& value) override;
  bool getUnsigned(const wchar_t* name, std::uint32_t& value) override;  // 0 for a negative value
  bool getInteger(const wchar_t* name, std::uint32_t& value) override;
  bool isReserved2() override { return false; }
  std::uint32_t getTagSetCountForElement() override;
  bool getDoubleTagValue(const wchar_t* set, const wchar_t* tag, double& value) override;
  bool getUIntTagValue(const wchar_t* set, const wchar_t* tag, std::uint32_t& value) override;
  bool getTagValue(const wchar_t* set, const wchar_t* tag, const wchar_t*& value) override;
  std::uint32_t getLinkageCount() override;
  std::uint64_t getLinkValue(std::int32_t index) override;
  std::uint32_t getEntityNumber(std::int32_t index) override;

 private:
  std::optional<std::uint32_t> findInteger(const KyString& name) const;
  const MsFilerTagSets* ownerTagSets() const;
  const MsFilerTagValue* findTagValue(const wchar_t* set, const wchar_t* tag) const;

  std::optional<MsFilerElement> m_element;
  const CDgnTagSets* m_tagSets = nullptr;
  const MsFilerTagValues* m_tagValues = nullptr;
  KyString m_text;  // handed out last
};
