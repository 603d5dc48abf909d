/*
 * Lays out a storage tree as a compound file with sectors of 512 bytes. Writer's constructor turns
 * the tree into directory entries, sends each stream to the small or the normal sectors by its
 * size, and then appends the collected small streams, the directory and the small table as
 * ordinary chains. writeTo comes last and only once, as addTable closes the list of sectors and
 * completes the header, which goes out first. Pieces are views, so the storage tree and the
 * vectors behind them must stay unchanged until everything is written.
 */
#include <cstring>

#include "platform/system/compound_file.h"
#include "platform/system/compound_format.h"

using namespace compound;

namespace {

constexpr std::size_t kSector = 512;
constexpr std::size_t kSmallSector = 64;
constexpr std::size_t kLinksPerSector = kSector / 4;
constexpr std::uint64_t kLargestFile = 0x7FFFFFFF;

template <class T>
std::span<const std::uint8_t> bytesOf(const std::vector<T>& records) {
  return {reinterpret_cast<const std::uint8_t*>(records.data()), records.size() * sizeof(T)};
}

struct Piece {
  std::span<const std::uint8_t> bytes;
  const ByteSource* source = nullptr;  // of what is made when its turn comes
};

// Appends whole sectors and chains them. Nothing is copied: what is added must stay.
struct NewSectors {
  std::size_t sectorSize;
  std::vector<Piece> pieces;
  std::vector<std::uint32_t> next;

  std::uint32_t add(std::span<const std::uint8_t> bytes) { return add({bytes}, bytes.size()); }
  // A source has to deliver exactly stream.size() bytes, since the padding and the numbers of all
  // later sectors are reckoned from that.
  std::uint32_t add(const IStream& stream) {
    return add(stream.source() ? Piece{{}, &stream.source()} : Piece{stream.bytes()}, stream.size());
  }
  void writeTo(ByteTarget& target) const {
    for (const Piece& piece : pieces) piece.source ? (*piece.source)(target) : target.write(piece.bytes);
  }

 private:
  // Returns the number of the first sector, or the end mark for empty contents, which take no
  // sector. With sectors of 512, 700 bytes take two: the first links to the second, the second
  // ends the chain, and 324 zeros fill it up.
  std::uint32_t add(const Piece& piece, std::size_t size) {
    static constexpr std::array<std::uint8_t, kSector> kZeros{};
    if (size == 0) return kEndOfChain;
    const auto first = static_cast<std::uint32_t>(next.size());
    const std::size_t count = (size + sectorSize - 1) / sectorSize;
    pieces.push_back(piece);
    pieces.push_back({std::span(kZeros).first(count * sectorSize - size)});
    while (next.size() < first + count) next.push_back(static_cast<std::uint32_t>(next.size() + 1));
    next.back() = kEndOfChain;
    return first;
  }
};

class Writer {
 public:
  explicit Writer(const IStorage& root) {
    // The root has to be entry 0, where the reader looks for it and where the small streams are
    // hung up below.
    m_entries.push_back(makeEntry(L"Root Entry", EntryKind::Root));
    addStorage(0, root);
    // Only now are all small streams known. Together they form one normal stream that belongs to
    // the root entry.
    MemoryTarget smallStreams(m_smallStreams);
    m_small.writeTo(smallStreams);
    m_entries[0].start = m_file.add(m_smallStreams);
    m_entries[0].size = static_cast<std::uint32_t>(m_smallStreams.size());
    // Four entries fill a sector, so 5 become 8 and the rest of the directory holds empty entries.
    // This has to happen before add takes its view of the vector.
    m_entries.resize((m_entries.size() + 3) / 4 * 4);

    m_header.directoryStart = m_file.add(bytesOf(m_entries));
    m_header.smallTableSectors = sectorsFor(m_small.next.size());
    // Unused links are marked free up to the end of the sector: 200 small sectors need 2 table
    // sectors with 256 links, 56 of them free.
    m_small.next.resize(m_header.smallTableSectors * kLinksPerSector, kFree);
    m_header.smallTableStart = m_file.add(bytesOf(m_small.next));
  }

  void writeTo(ByteTarget& target) {
    static_assert(sizeof m_header == kSector);
    addTable();
    target.write({reinterpret_cast<const std::uint8_t*>(&m_header), kSector});
    m_file.writeTo(target);
  }

 private:
  static std::uint32_t sectorsFor(std::size_t links, std::size_t perSector = kLinksPerSector) {
    return static_cast<std::uint32_t>((links + perSector - 1) / perSector);
  }

  static Entry makeEntry(const KyString& name, EntryKind kind) {
    Entry entry;
    std::u16string units = name.toUtf16();
    std::ranges::copy(units, entry.name.begin());
    // Counts the closing zero as well: "Root Entry" has 10 units and gives 22.
    entry.nameBytes = static_cast<std::uint16_t>(2 * units.size() + 2);
    entry.kind = kind;
    entry.isBlack = 1;
    return entry;
  }

  // Directory entries for everything in a storage, then for what lies in its own storages. They stand in the order of
  // the search tree, so that equal contents give equal files.
  void addStorage(std::uint32_t owner, const IStorage& storage) {
    m_entries[owner].classId = storage.classId();
    std::vector<const IStorage::Entry*> sorted;
    for (const IStorage::Entry& entry : storage.entries()) sorted.push_back(&entry);
    // The same order that the reader sorts by: length first, then upper case.
    std::ranges::sort(sorted, {}, [](const IStorage::Entry* entry) {
      return std::pair(entry->name.toUtf16().size(), entry->name.toUpper());
    });
    std::vector<std::uint32_t> indexes;
    for (const IStorage::Entry* entry : sorted) {
      Entry record = makeEntry(entry->name, entry->stream ? EntryKind::Stream : EntryKind::Storage);
      if (entry->stream) addStream(record, *entry->stream);
      indexes.push_back(static_cast<std::uint32_t>(m_entries.size()));
      m_entries.push_back(record);
    }
    // addTree adds no entries, so the reference to the owner stays valid. Five entries have a bit
    // width of 3 and make a tree of 3 levels.
    m_entries[owner].child = addTree(indexes, std::bit_width(indexes.size()));
    // A single entry is the last level and would be red, but the top has to be black.
    if (!indexes.empty()) m_entries[m_entries[owner].child].isBlack = 1;
    // Only after all siblings have their entries. Owners are passed on as indexes, because
    // m_entries grows and moves its contents.
    for (std::size_t i = 0; i < sorted.size(); ++i) {
      if (sorted[i]->storage) addStorage(indexes[i], *sorted[i]->storage);
    }
  }

  void addStream(Entry& record, const IStream& stream) {
    record.start = (stream.size() < m_header.smallStreamLimit ? m_small : m_file).add(stream);
    record.size = static_cast<std::uint32_t>(stream.size());
  }

  // A balanced search tree. Its last level is red, so that every way down meets equally many black entries.
  std::uint32_t addTree(std::span<const std::uint32_t> sorted, int levels) {
    if (sorted.empty()) return kNoEntry;
    std::size_t middle = sorted.size() / 2;
    Entry& entry = m_entries[sorted[middle]];
    entry.isBlack = levels > 1;
    entry.left = addTree(sorted.first(middle), levels - 1);
    entry.right = addTree(sorted.subspan(middle + 1), levels - 1);
    return sorted[middle];
  }

  // The allocation table stands last and covers itself and, in large files, the list of its own sectors.
  void addTable() {
    std::size_t used = m_file.next.size();
    std::uint32_t tables = 0;
    std::uint32_t overflow = 0;
    // The table has to cover its own sectors, so its size is reckoned again until it holds still.
    // With 128 sectors used, the first round gives 1 table sector, the second needs 129 links and
    // gives 2, and the third confirms 2.
    for (std::uint32_t before = ~0u; before != tables;) {
      before = tables;
      tables = sectorsFor(used + tables + overflow);
      overflow =
          tables <= m_header.tables.size() ? 0 : sectorsFor(tables - m_header.tables.size(), kLinksPerSector - 1);
    }
    std::vector<std::uint32_t>& links = m_file.next;
    links.insert(links.end(), tables, kTableSector);
    links.insert(links.end(), overflow, kOverflowSector);
    links.resize(tables * kLinksPerSector, kFree);
    // Goes in directly, since add would append links to the table that is being finished. It is a
    // whole number of sectors and needs no padding.
    m_file.pieces.push_back({bytesOf(links)});

    auto firstTable = static_cast<std::uint32_t>(used);
    m_header.tableSectors = tables;
    m_header.overflowSectors = overflow;
    if (overflow > 0) m_header.overflowStart = firstTable + tables;
    // A member rather than a local, because the last piece views it until the file is written.
    std::vector<std::uint32_t>& rest = m_furtherTables;
    for (std::uint32_t i = 0; i < tables; ++i) {
      if (i < m_header.tables.size()) {
        m_header.tables[i] = firstTable + i;
        continue;
      }
      rest.push_back(firstTable + i);
      // The last of the 128 numbers in an overflow sector leads to the next one: with 127 numbers
      // in the list, the 128th becomes overflowStart + 1.
      if (rest.size() % kLinksPerSector == kLinksPerSector - 1)
        rest.push_back(m_header.overflowStart + static_cast<std::uint32_t>(rest.size() / kLinksPerSector) + 1);
    }
    if (overflow == 0) return;
    rest.resize(overflow * kLinksPerSector, kFree);
    // Ends the list, also where the loop has just put a link to a sector that isn't needed, as
    // with exactly 127 further tables.
    rest.back() = kEndOfChain;
    m_file.pieces.push_back({bytesOf(rest)});
  }

  Header m_header;
  std::vector<Entry> m_entries;
  Bytes m_smallStreams;
  std::vector<std::uint32_t> m_furtherTables;  // those that the header has no room for
  NewSectors m_file{kSector, {}, {}};
  NewSectors m_small{kSmallSector, {}, {}};
};

// An estimate that allows each entry its directory record and a full sector of padding.
std::uint64_t contentSize(const IStorage& storage) {
  std::uint64_t size = 0;
  for (const IStorage::Entry& entry : storage.entries())
    size += sizeof(Entry) + kSector + (entry.stream ? entry.stream->size() : contentSize(*entry.storage));
  return size;
}

}  // namespace

bool writeCompoundFile(const IStorage& root, ByteTarget& target) {
  // The limit comes to 1,879,048,185 bytes, so sizes and sector numbers fit into 32 bits. Nothing
  // has reached the target yet when this refuses.
  if (contentSize(root) > kLargestFile / 8 * 7) return false;  // the rest is for the tables
  Writer(root).writeTo(target);
  return true;
}
