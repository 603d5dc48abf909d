// Document properties of a compound file: the summary, the document summary and the user-defined set.
#pragma once

#include <map>
#include <optional>
#include <variant>

#include "platform/system/storage.h"

struct ClipboardData {
  std::int32_t format = -1;  // -1: the data begins with the number of a standard format
  Bytes bytes;
  bool operator==(const ClipboardData&) const = default;
};

// A value with its type. Types without a name here are kept as the bytes they came with.
struct PropVariant {
  enum Type : std::uint16_t {
    Int32 = 3,
    BStr = 8,  // text in the set's code page, like AnsiText
    Bool = 11,
    AnsiText = 30,
    WideText = 31,
    FileTime = 64,
    Clipboard = 71
  };
  using Value = std::variant<Bytes, std::int32_t, std::uint16_t, std::uint64_t, KyString, ClipboardData>;
  std::uint16_t type = 0;
  Value value;

  static PropVariant fromText(const KyString& text) { return {WideText, text}; }
  static PropVariant fromFileTime(std::uint64_t time) { return {FileTime, time}; }
  bool operator==(const PropVariant&) const = default;
};

constexpr ClassId kSummaryInformation =
    makeClassId(0xF29F85E0, 0x4FF9, 0x1068, {0xAB, 0x91, 0x08, 0x00, 0x2B, 0x27, 0xB3, 0xD9});
constexpr ClassId kDocumentSummaryInformation =
    makeClassId(0xD5CDD502, 0x2E9C, 0x101B, {0x93, 0x97, 0x08, 0x00, 0x2B, 0x2C, 0xF9, 0xAE});
constexpr ClassId kUserDefinedProperties =
    makeClassId(0xD5CDD505, 0x2E9C, 0x101B, {0x93, 0x97, 0x08, 0x00, 0x2B, 0x2C, 0xF9, 0xAE});

class PropertySet {
 public:
  struct Entry {
    KyString name;  // user-defined properties only
    PropVariant value;
  };
  const std::map<std::uint32_t, Entry>& entries() const { return m_entries; }
  const PropVariant* read(std::uint32_t id) const;
  void write(std::uint32_t id, PropVariant value) { m_entries[id].value = std::move(value); }
  // Under the id that the name has, else the first free one from `firstId` on.
  void writeNamed(const KyString& name, std::uint32_t firstId, PropVariant value);
  void setName(std::uint32_t id, const KyString& name) { m_entries[id].name = name; }

 private:
  std::map<std::uint32_t, Entry> m_entries;
};

std::optional<PropertySet> readPropertySet(const IStorage& root, const ClassId& format);  // none: missing or damaged
// Replaces this one set, also in the stream that two sets share.
[[nodiscard]] bool writePropertySet(IStorage& root, const ClassId& format, const PropertySet& set);
