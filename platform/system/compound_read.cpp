/*
 * Turns the bytes of a compound file into a tree of IStorage and IStream objects. Reader's
 * constructor checks the header, gathers the allocation table and then loads the directory and the
 * small streams through it, so the order of its steps matters. readStorage then walks the
 * directory from the root entry and fetches each stream by its chain of sectors. A check that
 * fails throws Damaged, which readCompoundFile turns into false; the caller's storage may be
 * partly filled by then.
 */
#include <cstring>

#include "platform/system/compound_file.h"
#include "platform/system/compound_format.h"
#include "platform/system/memory.h"

using namespace compound;

namespace {

constexpr int kDeepestStorage = 64;  // real files stay below ten

struct Damaged {};

void require(bool condition) {
  if (!condition) throw Damaged();
}

template <class T>
std::vector<T> recordsOf(const Bytes& bytes) {
  // A remainder shorter than one record is dropped: 130 bytes give 32 four-byte numbers.
  std::vector<T> records(bytes.size() / sizeof(T));
  if (!records.empty()) std::memcpy(records.data(), bytes.data(), records.size() * sizeof(T));
  return records;
}

// Bytes cut into equal sectors, chained by a table. The last sector may be cut short.
struct Sectors {
  std::span<const std::uint8_t> bytes;
  std::size_t sectorSize;
  std::vector<std::uint32_t> next;

  std::span<const std::uint8_t> sector(std::uint32_t index) const {
    std::size_t at = index * sectorSize;
    // Only the start must lie inside. Of 1300 bytes in sectors of 512, sector 2 starts at 1024 and
    // has 276 bytes, while sector 3 would start at 1536 and throws.
    require(at < bytes.size());
    return bytes.subspan(at, std::min(sectorSize, bytes.size() - at));
  }

  // A chain of a known length, or with kWhole all of it.
  static constexpr std::uint64_t kWhole = ~std::uint64_t{0};
  Bytes chain(std::uint32_t at, std::uint64_t size) const {
    // The size comes from the file, so it is checked before memory is reserved for it.
    require(size == kWhole || size <= bytes.size());
    Bytes content;
    if (size != kWhole) {
      content.reserve(size);
      prepareToFill(content.data(), size);
    }
    while (content.size() < size && at != kEndOfChain) {
      require(at < next.size() && content.size() <= bytes.size());  // a ring would grow beyond the file
      auto part = sector(at);
      // The last sector gives only what the size still asks for: 700 bytes take 512 from the first
      // sector and 188 from the second.
      part = part.first(static_cast<std::size_t>(std::min<std::uint64_t>(part.size(), size - content.size())));
      content.insert(content.end(), part.begin(), part.end());
      at = next[at];
    }
    require(size == kWhole || content.size() == size);
    return content;
  }
};

class Reader {
 public:
  explicit Reader(std::span<const std::uint8_t> file) : m_left(file.size()) {
    require(isCompoundFile(file) && file.size() > sizeof(Header));
    std::memcpy(&m_header, file.data(), sizeof(Header));
    require(m_header.byteOrder == 0xFFFE && m_header.smallSectorShift == 6);
    require(m_header.sectorShift == (m_header.version == 4 ? 12 : 9));
    m_file.sectorSize = std::size_t{1} << m_header.sectorShift;
    require(file.size() > m_file.sectorSize);
    m_file.bytes = file.subspan(m_file.sectorSize);  // the header fills the first sector
    readTable();

    m_entries = recordsOf<Entry>(m_file.chain(m_header.directoryStart, Sectors::kWhole));
    require(!m_entries.empty() && m_entries[0].kind == EntryKind::Root);
    // One mark per entry for all storages together; entriesBelow sets them.
    m_seen.resize(m_entries.size());
    m_smallStreams = m_file.chain(m_entries[0].start, sizeOf(m_entries[0]));
    // m_small views m_smallStreams, which therefore has to be filled first and stay unchanged
    // afterwards.
    m_small = {m_smallStreams, std::size_t{1} << m_header.smallSectorShift,
               recordsOf<std::uint32_t>(m_file.chain(m_header.smallTableStart, Sectors::kWhole))};
  }

  void readStorage(const Entry& entry, IStorage& storage, int depth) {
    require(depth < kDeepestStorage);
    storage.setClassId(entry.classId);
    struct Child {
      const Entry* entry;
      KyString name;
      std::pair<std::uint16_t, KyString> order;  // shorter names first, then by letter
    };
    std::vector<Child> children;
    for (const Entry* child : entriesBelow(entry.child)) {
      KyString name = nameOf(*child);
      children.push_back({child, name, {child->nameBytes, name.toUpper()}});
    }
    // The order is made anew here, whatever shape the tree in the file has. "B" with 4 name bytes
    // comes before "AA" with 6.
    std::ranges::sort(children, {}, &Child::order);
    for (const auto& [child, name, order] : children) {
      IStorage::Entry made{name, nullptr, nullptr};
      if (child->kind == EntryKind::Stream) {
        made.stream = std::make_shared<IStream>();
        made.stream->setBytes(content(*child));
      } else {
        require(child->kind == EntryKind::Storage);
        made.storage = std::make_shared<IStorage>();
        readStorage(*child, *made.storage, depth + 1);
      }
      require(storage.add(std::move(made)));
    }
  }

  const Entry& root() const { return m_entries[0]; }

 private:
  void readTable() {
    std::vector<std::uint32_t> tables(m_header.tables.begin(), m_header.tables.end());
    std::size_t perSector = m_file.sectorSize / 4 - 1;  // the last number leads to the next overflow sector
    // Starts with the tables listed in the header and adds those from the overflow sectors. Each
    // round adds perSector numbers, 127 for sectors of 512 bytes, so the check on the size of the
    // list also ends a ring.
    for (std::uint32_t at = m_header.overflowStart; at < kOverflowSector;) {
      auto part = m_file.sector(at);
      require(part.size() == m_file.sectorSize && tables.size() <= m_file.bytes.size() / 4);
      auto numbers = recordsOf<std::uint32_t>(Bytes(part.begin(), part.end()));
      tables.insert(tables.end(), numbers.begin(), numbers.begin() + static_cast<std::ptrdiff_t>(perSector));
      at = numbers.back();
    }
    // Rounded so that a last sector cut short counts too: 1300 bytes in sectors of 512 make 3.
    // Once the table has a link for each of them, further table sectors are left unread.
    std::size_t sectors = m_file.bytes.size() / m_file.sectorSize + 1;
    for (std::uint32_t table : tables) {
      if (table == kFree || m_file.next.size() >= sectors) continue;
      auto part = m_file.sector(table);
      auto numbers = recordsOf<std::uint32_t>(Bytes(part.begin(), part.end()));
      m_file.next.insert(m_file.next.end(), numbers.begin(), numbers.end());
    }
  }

  // The upper half of the size counts only in version 4; otherwise it is ignored, whatever it
  // holds.
  std::uint64_t sizeOf(const Entry& entry) const {
    return entry.size | (m_header.version == 4 ? std::uint64_t{entry.sizeHigh} << 32 : 0);
  }

  Bytes content(const Entry& entry) {
    std::uint64_t size = sizeOf(entry);
    require(size <= m_left);  // streams that share sectors would hold more than the file
    m_left -= size;
    if (size == 0) return Bytes();
    // A stream exactly as long as the limit already stands in the normal sectors. addStream in the
    // writer draws the line at the same place.
    return (size < m_header.smallStreamLimit ? m_small : m_file).chain(entry.start, size);
  }

  // Collects the siblings of one storage; their own children are left to readStorage. The list of
  // open indexes replaces recursion, so a tree as deep as a list doesn't use up the stack.
  std::vector<const Entry*> entriesBelow(std::uint32_t top) {
    std::vector<const Entry*> found;
    std::vector<std::uint32_t> open{top};
    while (!open.empty()) {
      std::uint32_t index = open.back();
      open.pop_back();
      if (index == kNoEntry) continue;
      // An entry met a second time, here or under another storage, means a ring or two parents.
      require(index < m_entries.size() && !m_seen[index]);
      m_seen[index] = true;
      const Entry& entry = m_entries[index];
      found.push_back(&entry);
      open.push_back(entry.left);
      open.push_back(entry.right);
    }
    return found;
  }

  static KyString nameOf(const Entry& entry) {
    // The length counts bytes and includes the closing zero: 10 bytes are 5 units, of which 4 are
    // the name. An empty name is refused.
    std::size_t units = entry.nameBytes / 2;
    require(units >= 2 && units <= entry.name.size());
    return KyString::fromUtf16({entry.name.data(), units - 1});
  }

  Header m_header;
  Sectors m_file;
  std::vector<Entry> m_entries;
  std::vector<bool> m_seen;
  Bytes m_smallStreams;
  Sectors m_small;
  // What streams may still take, counted down by content over the whole tree.
  std::uint64_t m_left;
};

}  // namespace

bool isCompoundFile(std::span<const std::uint8_t> file) {
  constexpr std::size_t kMark = 8;
  return file.size() >= kMark && std::ranges::equal(file.first(kMark), Header().mark);
}

bool readCompoundFile(std::span<const std::uint8_t> file, IStorage& root) {
  try {
    Reader reader(file);
    reader.readStorage(reader.root(), root, 0);
    return true;
  } catch (const Damaged&) {
    return false;
  }
}
