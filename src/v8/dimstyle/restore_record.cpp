// What a host style cannot say about terminators, symbols and templates stays in the drawing, as one xrecord for each
// style, so that an export gives it back.
#include "core/session/trans_context.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_dictionary.h"
#include "v8/dimstyle/dim_style.h"

namespace {

constexpr wchar_t kDictionary[] = L"MS_DIMSTYLE";
constexpr wchar_t kTag[] = L"Xrecord56";
// The 56 items after the tag are 38 single fields and 18 template words. Reader takes a record of
// another size as incomplete, so a field added to fields() needs a new count here.
constexpr std::size_t kItemCount = 57;  // with the tag

using Items = std::vector<KyDbXrecordItem>;

// The type of a field picks the overload and with it the group code, so a changed type changes
// what is stored. Unsigned values go in as signed ones of the same width and Reader casts them
// back: 65535 is stored as -1 and returns as 65535.
class Writer {
 public:
  void operator()(const KyString& text) { items.push_back({1, text}); }
  void operator()(std::uint16_t value) { items.push_back({70, static_cast<std::int16_t>(value)}); }
  void operator()(std::uint32_t value) { items.push_back({90, static_cast<std::int32_t>(value)}); }
  void bits(std::uint8_t value, int) { items.push_back({280, static_cast<std::int8_t>(value)}); }

  Items items{{1, KyString(kTag)}};
};

// An item that is missing or of another kind leaves its field alone. Packed flags count only in a complete record.
class Reader {
 public:
  // Reading starts behind the tag, which hasTag checks first. The items are held by reference and
  // must outlive the reader.
  explicit Reader(const Items& items) : m_items(items) {}
  bool isComplete() const { return m_items.size() == kItemCount; }

  void operator()(KyString& text) { read<KyString>(text); }
  void operator()(std::uint16_t& value) { read<std::int16_t>(value); }
  void operator()(std::uint32_t& value) { read<std::int32_t>(value); }
  void bits(std::uint8_t& value, int count) {
    // Read into a copy, so that an incomplete record still moves on by one item but leaves the
    // flags as they were. In a complete one the mask keeps the low bits: with a count of 2, a
    // stored 7 gives 3.
    std::uint8_t packed = value;
    read<std::int8_t>(packed);
    if (isComplete()) value = packed & ((1 << count) - 1);
  }

 private:
  template <class Stored, class Field>
  void read(Field& field) {
    // The position moves on even past an item of the wrong kind, so that the fields after it still
    // meet their own items.
    const Stored* stored = m_next < m_items.size() ? std::get_if<Stored>(&m_items[m_next++].value) : nullptr;
    if (stored) field = static_cast<Field>(*stored);
  }
  const Items& m_items;
  std::size_t m_next = 1;
};

// One list of fields serves writing and reading, which keeps both in the same order. Position
// alone tells what an item means: moving a line here would give the values of records already in
// drawings to the wrong fields.
template <class Io, class Style>
void fields(Io& io, Style& style) {
  const auto symbol = [&](auto& symbol, int kindBits) {
    io.bits(symbol.type, kindBits);
    io(symbol.character);
    io(symbol.font);
    io(symbol.cellName);
  };
  for (auto& word : style.templateWords) io(word);
  symbol(style.arrow, 2);
  symbol(style.stroke, 2);
  symbol(style.origin, 2);
  symbol(style.dot, 2);
  io.bits(style.arrowOrientation, 2);
  io(style.prefixChar);
  io(style.suffixChar);
  io(style.tolerancePrefixChar);
  io(style.toleranceSuffixChar);
  io(style.primaryPrefixChar);
  io(style.primarySuffixChar);
  io(style.secondaryPrefixChar);
  io(style.secondarySuffixChar);
  symbol(style.prefixSymbol, 4);
  symbol(style.suffixSymbol, 4);
  io.bits(style.diameterKind, 4);
  io(style.diameterCharacter);
  io(style.diameterFont);
  io.bits(style.symbol609, 4);
  io(style.symbolChar608);
}

// Works on a copy, as the template words may be packed anew. A style that was read from a complete
// record keeps the words as they came.
Items itemsOf(DimStyleRecord style) {
  if (!style.restoreRecordLoaded) std::ranges::transform(style.templates, style.templateWords.begin(), packDimTemplate);
  Writer writer;
  fields(writer, style);
  // A member of a local object is not moved on return by itself; without std::move the list would
  // be copied.
  return std::move(writer.items);
}

bool hasTag(const Items& items) {
  const KyString* tag = items.empty() ? nullptr : std::get_if<KyString>(&items.front().value);
  return tag && tag->equalsNoCase(kTag);
}

template <class T>
KyDbOpened<T> openEntry(const KyDbDictionary& dictionary, const KyString& name, OpenMode mode) {
  KyDbObjectId id;
  const Status status = dictionary.getAt(name, id);
  return failed(status) ? KyDbOpened<T>(status) : KyDbOpened<T>(id, mode);
}

// For writing it is made when it is missing; for reading that is KeyNotFound.
KyDbOpened<KyDbDictionary> openRecords(OpenMode mode) {
  const KyDbDatabase* drawing = currentDwgDatabase();
  if (!drawing) return KyDbOpened<KyDbDictionary>(Status::MissingObject);
  KyDbOpened<KyDbDictionary> named(drawing->namedObjectsId(), mode);
  if (!named) return named;
  if (mode == OpenMode::Write && !named->has(kDictionary)) {
    return named->setAt(kDictionary, std::make_unique<KyDbDictionary>());
  }
  return openEntry<KyDbDictionary>(*named, kDictionary, mode);
}

// A drawing without the dictionary, or without an entry for the style, is a normal case when
// reading. Other failures pass through, among them MissingObject when there is no current drawing.
Status unlessAbsent(Status status) { return status == Status::KeyNotFound ? Status::Ok : status; }

}  // namespace

Status MsDimStyle::writeRestoreRecord(const KyString& hostName) const {
  const KyDbOpened<KyDbDictionary> records = openRecords(OpenMode::Write);
  if (!records) return records.status();
  // The first record under a name stays; a later call with the same name succeeds without
  // replacing it.
  if (records->has(hostName)) return Status::Ok;
  auto record = std::make_unique<KyDbXrecord>();
  if (Status status = record->setItems(itemsOf(*this)); failed(status)) return status;
  return records->setAt(hostName, std::move(record)).status();
}

Status MsDimStyle::readRestoreRecord(const KyString& hostName) {
  const KyDbOpened<KyDbDictionary> records = openRecords(OpenMode::Read);
  if (!records) return unlessAbsent(records.status());
  const auto record = openEntry<KyDbXrecord>(*records, hostName, OpenMode::Read);
  if (!record) return unlessAbsent(record.status());
  if (!hasTag(record->items())) return Status::Ok;
  Reader reader(record->items());
  fields(reader, *this);
  // An incomplete record may have filled some fields already, but the flag is false then, so
  // itemsOf packs the template words from the templates.
  restoreRecordLoaded = reader.isComplete();
  return Status::Ok;
}
