/*
 * Reads and writes the property set streams of compound files. readPropertySet has readSections
 * cut the stream into raw sections and parseSet decode the wanted one. writePropertySet reads the
 * sections too, but replaces the bytes of one with what buildSet makes and passes a neighbour on
 * undecoded to buildStream. Input and Output carry the bytes; reading past the end sets a mark in
 * Input that callers ask for after a group of reads.
 */
#include "platform/system/property_sets.h"

#include <cstring>

#include "platform/system/code_pages.h"

// A stream holds up to two sets, each behind its format's id. A set is a table of ids and offsets in front of the
// values. Property 0 names the user-defined properties, property 1 is the code page of all narrow text in the set.

namespace {

constexpr std::uint32_t kNames = 0;
constexpr std::uint32_t kCodePage = 1;
constexpr std::uint32_t kFirstSetting = 0x80000000;  // ids from here on describe the set itself
constexpr std::uint16_t kInt16 = 2;
constexpr int kWesternPage = 1252;
constexpr int kUtf16Page = 1200;

// Once a read asks for more than is left, this and all later reads give 0 or nothing. So callers
// may read several numbers and ask isShort() once.
class Input {
 public:
  explicit Input(std::span<const std::uint8_t> bytes) : m_bytes(bytes) {}
  template <class T>
  T number() {
    T value{};
    auto part = bytes(sizeof(T));
    if (part.size() == sizeof(T)) std::memcpy(&value, part.data(), sizeof(T));
    return value;
  }
  std::span<const std::uint8_t> bytes(std::size_t count) {
    // m_at stays within the data, so the subtraction cannot wrap, while m_at + count could for a
    // huge count.
    m_isShort = m_isShort || count > m_bytes.size() - m_at;
    if (m_isShort) return {};
    m_at += count;
    return m_bytes.subspan(m_at - count, count);
  }
  KyString text(std::size_t size, int page) {
    auto part = bytes(size);
    return bytesToWide({reinterpret_cast<const char*>(part.data()), part.size()}, page);
  }
  // Counts from the start of this Input: 5 moves to 8. Padding that is cut off at the end is no
  // error.
  void align() { m_at = std::min((m_at + 3) / 4 * 4, m_bytes.size()); }
  std::span<const std::uint8_t> rest() const { return m_bytes.subspan(m_at); }
  bool isShort() const { return m_isShort; }

 private:
  std::span<const std::uint8_t> m_bytes;
  std::size_t m_at = 0;
  bool m_isShort = false;
};

struct Output {
  Bytes bytes;
  template <class T>
  void number(T value) {
    add(std::span(reinterpret_cast<const std::uint8_t*>(&value), sizeof value));
  }
  void add(std::span<const std::uint8_t> part) { bytes.insert(bytes.end(), part.begin(), part.end()); }
  void add(std::string_view part) { bytes.insert(bytes.end(), part.begin(), part.end()); }
  void align() { bytes.resize((bytes.size() + 3) / 4 * 4); }
};

std::string encoded(const KyString& text, int page) {  // with the final 0
  return wideToBytes(text, page) + std::string(page == kUtf16Page ? 2 : 1, '\0');
}

bool fitsWesternPage(const KyString& text) {
  bool lost = false;
  (void)wideToBytes(text, kWesternPage, std::string::npos, &lost);
  return !lost;
}

PropVariant readValue(Input& in, int page) {
  PropVariant variant;
  variant.type = in.number<std::uint16_t>();
  in.number<std::uint16_t>();
  switch (variant.type) {
    case PropVariant::Int32:
      variant.value = in.number<std::int32_t>();
      break;
    case PropVariant::Bool:
      variant.value = in.number<std::uint16_t>();
      break;
    case PropVariant::FileTime:
      variant.value = in.number<std::uint64_t>();
      break;
    case PropVariant::BStr:
    case PropVariant::AnsiText:
      variant.value = in.text(in.number<std::uint32_t>(), page);
      break;
    case PropVariant::WideText:
      // Counts characters here, bytes in the narrow case above. The factor is a size_t so that a
      // large count does not overflow 32 bits.
      variant.value = in.text(std::size_t{2} * in.number<std::uint32_t>(), kUtf16Page);
      break;
    case PropVariant::Clipboard: {
      std::size_t size = in.number<std::uint32_t>();
      ClipboardData data{in.number<std::int32_t>(), {}};
      // The stated size includes the format: 20 leaves 16 bytes of data. A size below 4 gives none
      // instead of wrapping.
      auto bytes = in.bytes(size - std::min<std::size_t>(size, sizeof data.format));
      data.bytes.assign(bytes.begin(), bytes.end());
      variant.value = std::move(data);
      break;
    }
    default:
      // Takes all bytes up to the next value, padding included, so that writeValue can put a type
      // without a name back unchanged.
      variant.value = Bytes(in.rest().begin(), in.rest().end());
  }
  return variant;
}

void writeValue(Output& out, const PropVariant& variant, int page) {
  out.number(variant.type);
  out.number<std::uint16_t>(0);
  struct Visitor {
    Output& out;
    std::uint16_t type;
    int page;
    void operator()(const Bytes& bytes) { out.add(bytes); }
    void operator()(std::int32_t value) { out.number(value); }
    void operator()(std::uint16_t value) { out.number(value); }
    void operator()(std::uint64_t value) { out.number(value); }
    void operator()(const KyString& text) {
      bool isWide = type == PropVariant::WideText;
      std::string bytes = encoded(text, isWide ? kUtf16Page : page);
      // Both counts include the final 0. Narrow types count bytes even when the set's page is
      // UTF-16.
      out.number(static_cast<std::uint32_t>(isWide ? bytes.size() / 2 : bytes.size()));
      out.add(bytes);
    }
    void operator()(const ClipboardData& data) {
      out.number(static_cast<std::uint32_t>(sizeof data.format + data.bytes.size()));
      out.number(data.format);
      out.add(data.bytes);
    }
  };
  std::visit(Visitor{out, variant.type, page}, variant.value);
  // Values start at a multiple of 4 and this keeps it so: a Bool takes 6 bytes and is filled up to
  // 8.
  out.align();
}

std::map<std::uint32_t, KyString> readNames(Input in, int page) {
  std::map<std::uint32_t, KyString> names;
  for (std::uint32_t left = in.number<std::uint32_t>(); left > 0 && !in.isShort(); --left) {
    std::uint32_t id = in.number<std::uint32_t>();
    std::size_t length = in.number<std::uint32_t>();
    // In UTF-16 the length counts characters and each name is padded to 4 bytes; in narrow pages
    // the names follow each other directly.
    names[id] = in.text(page == kUtf16Page ? 2 * length : length, page);
    if (page == kUtf16Page) in.align();
  }
  return names;
}

void writeNames(Output& out, const PropertySet& set, int page) {
  auto named = [](const auto& entry) { return !entry.second.name.isEmpty(); };
  out.number(static_cast<std::uint32_t>(std::ranges::count_if(set.entries(), named)));
  for (const auto& [id, entry] : set.entries()) {
    if (entry.name.isEmpty()) continue;
    std::string bytes = encoded(entry.name, page);
    out.number(id);
    out.number(static_cast<std::uint32_t>(page == kUtf16Page ? bytes.size() / 2 : bytes.size()));
    out.add(bytes);
    if (page == kUtf16Page) out.align();
  }
  out.align();
}

// `bytes` begins with the set's size.
std::optional<PropertySet> parseSet(std::span<const std::uint8_t> bytes) {
  Input in(bytes);
  std::size_t size = in.number<std::uint32_t>();
  std::size_t count = in.number<std::uint32_t>();
  // A table row takes 8 bytes, so a larger count cannot be true; testing it here also bounds the
  // memory taken for `places`.
  if (in.isShort() || size > bytes.size() || count > size / 8) return std::nullopt;

  struct Place {
    std::uint32_t offset;
    std::uint32_t id;
  };
  std::vector<Place> places(count);
  for (Place& place : places) {
    place.id = in.number<std::uint32_t>();
    place.offset = in.number<std::uint32_t>();
    if (in.isShort() || place.offset > size) return std::nullopt;
  }
  std::ranges::sort(places, {}, &Place::offset);  // a value ends where the next one begins
  std::map<std::uint32_t, Input> values;
  for (std::size_t i = 0; i < count; ++i) {
    // Offsets count from the set's start. With values at 24 and 32 in a set of 40 bytes, both are
    // 8 long. Of two rows with one id, the one with the lower offset is kept.
    std::size_t end = i + 1 < count ? places[i + 1].offset : size;
    values.try_emplace(places[i].id, bytes.subspan(places[i].offset, end - places[i].offset));
  }

  int page = kWesternPage;
  if (auto value = values.find(kCodePage); value != values.end()) {
    value->second.number<std::uint32_t>();  // the type
    page = value->second.number<std::uint16_t>();
  }
  PropertySet set;
  for (auto& [id, value] : values) {
    // The names and the code page are not entries; buildSet makes both anew from the set.
    if (id <= kCodePage || id >= kFirstSetting) continue;
    set.write(id, readValue(value, page));
    // One value that is cut short makes the whole set count as damaged.
    if (value.isShort()) return std::nullopt;
  }
  // Names come last and go to ids that have a value, since setName would otherwise create an entry
  // without one.
  if (auto value = values.find(kNames); value != values.end())
    for (const auto& [id, name] : readNames(value->second, page))
      if (set.read(id)) set.setName(id, name);
  return set;
}

Bytes buildSet(const PropertySet& set) {
  // Page 1252 serves while names and narrow texts fit it; WideText is UTF-16 in either case and
  // does not count. One character that does not fit turns the whole set to UTF-16.
  bool isWestern = std::ranges::all_of(set.entries(), [](const auto& item) {
    const PropVariant& value = item.second.value;
    bool isNarrow = value.type == PropVariant::AnsiText || value.type == PropVariant::BStr;
    return fitsWesternPage(item.second.name) && (!isNarrow || fitsWesternPage(std::get<KyString>(value.value)));
  });
  bool hasNames = std::ranges::any_of(set.entries(), [](const auto& item) { return !item.second.name.isEmpty(); });
  int page = isWestern ? kWesternPage : kUtf16Page;

  // The values stand behind the table, so its size must be known before the first offset is worked
  // out.
  std::size_t count = set.entries().size() + 1 + (hasNames ? 1 : 0);
  Output places;
  Output values;
  auto place = [&](std::uint32_t id) {
    places.number(id);
    // Must run before the value is added. With one unnamed Int32, count is 2: the code page lies
    // at 8 + 16 = 24 and, being 8 bytes long, puts the Int32 at 32.
    places.number(static_cast<std::uint32_t>(8 + 8 * count + values.bytes.size()));
  };
  if (hasNames) {
    place(kNames);
    writeNames(values, set, page);
  }
  place(kCodePage);
  values.number<std::uint32_t>(kInt16);
  values.number(static_cast<std::uint32_t>(page));
  for (const auto& [id, entry] : set.entries()) {
    place(id);
    writeValue(values, entry.value, page);
  }
  Output result;
  result.number(static_cast<std::uint32_t>(8 + places.bytes.size() + values.bytes.size()));
  result.number(static_cast<std::uint32_t>(count));
  result.add(places.bytes);
  result.add(values.bytes);
  return result.bytes;
}

struct Section {
  ClassId format;
  Bytes bytes;
};

constexpr std::uint16_t kByteOrder = 0xFFFE;
constexpr std::uint32_t kSystem = 0x00020006;
constexpr std::size_t kMostSections = 2;

std::vector<Section> readSections(std::span<const std::uint8_t> stream) {
  std::vector<Section> sections;
  Input in(stream);
  if (in.number<std::uint16_t>() != kByteOrder) return sections;
  in.bytes(2 + sizeof kSystem + sizeof(ClassId));
  std::size_t count = std::min<std::size_t>(in.number<std::uint32_t>(), kMostSections);
  for (std::size_t i = 0; i < count; ++i) {
    auto format = in.number<ClassId>();
    std::size_t offset = in.number<std::uint32_t>();
    // A section that lies outside the stream ends the list, but those before it are kept.
    if (in.isShort() || offset >= stream.size()) break;
    auto bytes = stream.subspan(offset);
    // A set cut off by the stream's end is kept shortened; parseSet sees its stated size exceed
    // the bytes and refuses it.
    std::size_t size = std::min<std::size_t>(Input(bytes).number<std::uint32_t>(), bytes.size());
    sections.push_back({format, Bytes(bytes.begin(), bytes.begin() + static_cast<std::ptrdiff_t>(size))});
  }
  return sections;
}

Bytes buildStream(const std::vector<Section>& sections) {
  Output out;
  out.number(kByteOrder);
  out.number<std::uint16_t>(0);
  out.number(kSystem);
  out.number(ClassId{});
  out.number(static_cast<std::uint32_t>(sections.size()));
  // The header takes 28 bytes and each table row 20, so a single section begins at 48 and the
  // first of two at 68.
  std::size_t offset = out.bytes.size() + sections.size() * (sizeof(ClassId) + 4);
  for (const Section& section : sections) {
    out.number(section.format);
    out.number(static_cast<std::uint32_t>(offset));
    offset += section.bytes.size();
  }
  for (const Section& section : sections) out.add(section.bytes);
  return out.bytes;
}

// The second literal is split because "D" is a hex digit and would become part of the escape \x05.
KyString streamName(const ClassId& format) {
  return format == kSummaryInformation ? L"\x05SummaryInformation"
                                       : L"\x05"
                                         L"DocumentSummaryInformation";
}

}  // namespace

const PropVariant* PropertySet::read(std::uint32_t id) const {
  auto entry = m_entries.find(id);
  return entry == m_entries.end() ? nullptr : &entry->second.value;
}

// The name is compared without regard to case and takes the new spelling. With firstId 2 and the
// ids 2 and 3 in use, a new name gets 4.
void PropertySet::writeNamed(const KyString& name, std::uint32_t firstId, PropVariant value) {
  auto known = std::ranges::find_if(m_entries, [&](const auto& entry) { return entry.second.name.equalsNoCase(name); });
  std::uint32_t id = firstId;
  if (known != m_entries.end())
    id = known->first;
  else
    while (m_entries.contains(id)) ++id;
  m_entries[id] = {name, std::move(value)};
}

std::optional<PropertySet> readPropertySet(const IStorage& root, const ClassId& format) {
  auto stream = root.openStream(streamName(format));
  if (!stream) return std::nullopt;
  for (const Section& section : readSections(stream->bytes()))
    if (section.format == format) return parseSet(section.bytes);
  return std::nullopt;
}

bool writePropertySet(IStorage& root, const ClassId& format, const PropertySet& set) {
  KyString name = streamName(format);
  auto stream = root.openStream(name);
  std::vector<Section> sections = stream ? readSections(stream->bytes()) : std::vector<Section>();
  if (format == kUserDefinedProperties && sections.empty())  // this set only stands behind the other one
    sections.push_back({kDocumentSummaryInformation, buildSet(PropertySet())});
  // Looked up after the insertion above, which may move the sections in memory.
  auto known = std::ranges::find(sections, format, &Section::format);
  if (known == sections.end()) known = sections.insert(sections.end(), {format, {}});
  known->bytes = buildSet(set);
  if (!stream) stream = root.createStream(name);
  if (stream) stream->setBytes(buildStream(sections));
  return stream != nullptr;
}
