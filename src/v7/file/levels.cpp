/*
 * Reads and writes the elements that name levels and custom line styles, and records which line
 * styles are used and which levels show. Both elements are written front to back, filled with
 * zeros to their least or fixed size, and then get their lengths by a jump back into the head. The
 * stream is left behind the element, because its linkages follow there.
 */
#include "v7/file/levels.h"

#include "core/session/drawing_symbols.h"
#include "core/session/losses.h"
#include "core/values/names.h"
#include "platform/host/database/db_tables.h"
#include "v7/element/fields.h"
#include "v7/file/database.h"

namespace {

template <class Io>
void entryFields(Io& io, MsV7NamedLevel::Entry& entry) {
  // The file has a word where the entry has a byte, so the value passes through a local in both
  // directions. Reading keeps the low byte: 261 becomes 5.
  std::uint16_t level = entry.level;
  io.word(level);
  entry.level = static_cast<std::uint8_t>(level);
  io.template ansiText<34>(entry.name);
  io.template ansiText<66>(entry.description);
  io.word(entry.attributes);
}

constexpr std::uint32_t kNamedLevelBytes = 874;  // at least
constexpr std::uint32_t kNameMapBytes = 1520;    // exactly
constexpr std::uint32_t kNameMapHead = 40;

}  // namespace

std::vector<std::uint32_t> MsV7LineStyleUse::numbers() const {
  std::vector<std::uint32_t> numbers;
  for (std::uint32_t number = 0; number < kStandardLineStyles; ++number) {
    // One bit for each standard style: uses of 2 and 0 give the bits 101, read out as 0, 2. Custom
    // numbers are larger than these and sorted in their set, so the whole list ascends.
    if (m_standard >> number & 1) numbers.push_back(number);
  }
  numbers.insert(numbers.end(), m_custom.begin(), m_custom.end());
  return numbers;
}

void MsV7LevelDisplay::add(std::uint32_t level, const KyDbLayerTableRecord& layer, bool isFrozenHere) {
  // The leading colons pick the free function for layers; the member of the same name asks about a
  // level.
  if (!isFrozenHere && !::isHidden(layer))
    m_shown.insert(level);
  else
    m_hidden[level].push_back(layer.name());
}

// Makes sense only after the last add, since any later layer can still turn a hidden level into a
// shown one.
void MsV7LevelDisplay::recordShownLayers() const {
  for (const auto& [level, layers] : m_hidden)
    for (const KyString& layer : layers)
      if (isShown(level)) recordLossOnce(MsLoss::ShownLayer, layer);
}

MsV7Level::MsV7Level(MsV7Database* database, std::uint32_t number)
    : m_database(database), m_name(std::to_wstring(number)), m_number(number) {}

MsDatabaseBase* MsV7Level::getDatabase() const { return m_database; }

namespace {

// Names lose their head, and those that are taken then letters at their end. A number can take one more of the head.
bool isCutFrom(const KyString& name, const KyString& whole) {
  constexpr std::size_t kLongestName = 16, kLongestNumber = 3;
  const std::size_t mark = name.findLast(L"_");
  const bool isNumbered = mark != KyString::npos && name.length() - mark <= kLongestNumber &&
                          name.view().find_first_not_of(L"0123456789", mark + 1) == std::wstring_view::npos;
  const KyString stem = isNumbered ? name.left(mark) : name;
  // For Ground-Floor-Walls, 18 characters long, the last 15 are und-Floor-Walls. That name matches
  // at position 0; nd-Floor-Walls_1 matches at position 1, which only a numbered name may do.
  // Stems under 12 characters are refused, as they could match by chance.
  return whole.length() > kLongestName && stem.length() >= kLongestName - 1 - kLongestNumber &&
         whole.right(kLongestName - 1).view().find(stem.view()) <= (isNumbered ? 1 : 0);
}

}  // namespace

KyString MsV7NamedLevel::getLevelName(std::size_t index) const {
  const Entry& entry = m_entries[index];
  return isCutFrom(entry.name, entry.description) ? entry.description : trimName(entry.name);
}

const MsV7NamedLevel::Entry* MsV7NamedLevel::findEntry(std::uint32_t level) const {
  const auto found = std::ranges::find(m_entries, level, &Entry::level);
  return found == m_entries.end() ? nullptr : &*found;
}

void MsV7NamedLevel::addEntry(int level, const KyString& name, const KyString& description, std::uint16_t attributes) {
  // Numbers that do not fit, such as -1 or 64, are gathered on level 63.
  const bool known = level >= 0 && level <= 62;
  m_entries.push_back({static_cast<std::uint8_t>(known ? level : 63), name, description, attributes});
}

Status MsV7NamedLevel::read(MsByteStream& stream) {
  if (Status status = MsV7Element::read(stream); failed(status)) return status;
  MsV7FieldReader reader(stream);
  for (std::uint16_t& word : m_words) reader.word(word);
  if (failed(reader.status()) || !hasEntryList()) return reader.status();
  std::uint16_t count = 0;
  reader.word(count);
  // At most 63 entries are taken, whatever the count says. An entry is added only when it was read
  // in full, so after a failure the earlier ones remain.
  for (int i = 0; i < std::min<int>(count, 63); ++i) {
    Entry entry;
    entryFields(reader, entry);
    if (failed(reader.status())) return reader.status();
    m_entries.push_back(std::move(entry));
  }
  return reader.status();
}

Status MsV7NamedLevel::write(MsByteStream& stream) {
  const std::uint32_t start = stream.tell();
  if (Status status = MsV7Element::write(stream); failed(status)) return status;
  MsV7FieldWriter writer(stream);
  for (std::uint16_t word : m_words) writer.word(word);
  if (hasEntryList()) {
    writer.word(static_cast<std::uint16_t>(m_entries.size()));
    for (Entry& entry : m_entries) entryFields(writer, entry);
  }
  std::uint32_t length = stream.tell() - start;
  // The exchange hands the old length to the subtraction and raises it to the minimum: 300 bytes
  // get 574 zeros and count as 874 from here on.
  if (length < kNamedLevelBytes) writer.zeros(kNamedLevelBytes - std::exchange(length, kNamedLevelBytes));
  if (failed(writer.status())) return writer.status();
  stream.seek(start + 30);
  // This word counts the words that follow the first 16: for 874 bytes, 437 - 16 = 421.
  if (Status status = stream.writeUInt16(static_cast<std::uint16_t>(length / 2 - 16)); failed(status)) return status;
  stream.seek(start + length);
  return Status::Ok;
}

Status MsV7NamedLevel::registerWith(MsV7Database& database) {
  return hasEntryList() ? database.registerElement(*this) : Status::Ok;
}

bool MsV7NameMaps::addName(std::uint32_t key, const KyString& name) {
  const auto bytes = static_cast<std::uint32_t>(name.toAnsi().size());
  // The 45 bytes are the head of 40, the key of 4 and the terminating zero. An empty element
  // therefore takes a name of up to 1475 bytes.
  if (m_names.contains(key) || m_usedLength + 45 + bytes > kNameMapBytes) return false;
  m_names.emplace(key, name);
  m_usedLength += bytes + 5;
  return true;
}

bool MsV7NameMaps::findName(std::uint32_t key, KyString& name) const {
  auto found = m_names.find(key);
  if (found == m_names.end()) return false;
  name = found->second;
  return true;
}

Status MsV7NameMaps::read(MsByteStream& stream) {
  if (Status status = MsV7Element::read(stream); failed(status)) return status;
  std::uint16_t used = 0;
  MsV7FieldReader reader(stream);
  reader.zeros(10);
  reader.word(used);
  if (failed(reader.status())) return reader.status();
  const std::uint32_t size = 2 * (getWordsToFollow() + 2);
  // The stored length is capped by the size of the element, so that the loop does not run into
  // what follows. An element of 1520 bytes leaves at most 1480 for entries.
  m_usedLength = std::min<std::uint32_t>(used, size > kNameMapHead ? size - kNameMapHead : 0);
  // An entry takes at least 5 bytes, a key and a terminating zero, so 4 or fewer left over end the
  // loop.
  for (const std::uint32_t start = stream.tell(); stream.tell() - start + 4 < m_usedLength;) {
    std::uint32_t key;
    KyString name;
    if (Status status = stream.readUInt32(key); failed(status)) return status;
    if (Status status = stream.readTerminatedString(name, false); failed(status)) return status;
    // Of entries with the same key the last one counts, whereas addName keeps the first.
    m_names[key] = name;
  }
  return Status::Ok;
}

Status MsV7NameMaps::write(MsByteStream& stream) {
  const std::uint32_t start = stream.tell();
  if (Status status = MsV7Element::write(stream); failed(status)) return status;
  MsV7FieldWriter writer(stream);
  writer.word(1);
  writer.word(kNameMapBytes / 2 - 16);
  writer.word(1792);
  writer.zeros(6);
  if (failed(writer.status())) return writer.status();
  for (const auto& [key, name] : m_names) {
    const std::string bytes = name.toAnsi();
    if (Status status = stream.writeUInt32(key); failed(status)) return status;
    if (Status status = stream.writeBytes(bytes.c_str(), static_cast<std::uint32_t>(bytes.size() + 1));
        failed(status)) {
      return status;
    }
  }
  const std::uint32_t length = stream.tell() - start;
  // Must come before the filling: the lengths are unsigned, and a longer element would wrap to a
  // huge number of zeros.
  if (length > kNameMapBytes) return Status::NotADesignFile;
  writer.zeros(kNameMapBytes - length);
  stream.seek(start + 38);
  // Byte 38 is the last word of the zeros written above; read takes the length of the entries from
  // there.
  writer.word(static_cast<std::uint16_t>(length - kNameMapHead));
  stream.seek(start + kNameMapBytes);
  return writer.status();
}

Status MsV7NameMaps::registerWith(MsV7Database& database) { return database.registerElement(*this); }
