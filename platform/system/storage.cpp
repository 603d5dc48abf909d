/*
 * Holds a compound file as a tree in memory: storages own their entries through shared pointers,
 * and streams carry bytes or a source that makes them. Opening reads the whole file into a new
 * root, and saving walks the tree again, so a change reaches the disk only with save(). Each
 * storage keeps a vector for the order and a map from name to index for the search, and both must
 * change together. Several calls first ask storageCallFails(), so a planned failure is used up
 * even if the call would have failed anyway.
 */
#include "platform/system/storage.h"

#include "platform/system/compound_file.h"
#include "platform/system/state.h"

namespace {

constexpr std::size_t kLongestName = 31;

// A character above U+FFFF takes two of the 31 units.
bool canBeName(const KyString& name) { return !name.isEmpty() && name.toUtf16().size() <= kLongestName; }

}  // namespace

void IStream::setBytes(Bytes bytes) {
  m_bytes = std::move(bytes);
  m_position = 0;
  m_source = nullptr;
}

void IStream::setSource(std::size_t size, ByteSource source) {
  // Has to come first, since setBytes() drops any source.
  setBytes({});
  m_sourceSize = size;
  m_source = std::move(source);
}

std::size_t IStream::read(std::span<std::uint8_t> bytes) {
  // A position behind the end is cut back to the end, so that such a read gives 0 bytes and leaves
  // the position alone.
  std::size_t from = std::min(m_position, m_bytes.size());
  std::size_t count = std::min(bytes.size(), m_bytes.size() - from);
  std::copy_n(m_bytes.begin() + static_cast<std::ptrdiff_t>(from), count, bytes.begin());
  m_position += count;
  return count;
}

bool IStream::write(std::span<const std::uint8_t> bytes, std::size_t* written) {
  bool fails = storageCallFails(StorageCall::Write);
  if (written) *written = fails ? 0 : bytes.size();
  if (fails) return false;
  // Writing behind the end fills the gap with zeros: 4 bytes, position 6 and 3 new bytes make 9,
  // with bytes 4 and 5 zero. Writing inside never shortens the stream.
  m_bytes.resize(std::max(m_bytes.size(), m_position + bytes.size()));
  std::ranges::copy(bytes, m_bytes.begin() + static_cast<std::ptrdiff_t>(m_position));
  m_position += bytes.size();
  return true;
}

std::shared_ptr<IStorage> IStorage::create() {
  return storageCallFails(StorageCall::Open) ? nullptr : std::make_shared<IStorage>();
}

std::shared_ptr<IStorage> IStorage::open(const KyString& path, bool forWriting) {
  Bytes file;
  if (forWriting && isReadOnlyFile(path)) return nullptr;
  return readWholeFile(path, file) ? openBytes(file) : nullptr;
}

std::shared_ptr<IStorage> IStorage::openBytes(std::span<const std::uint8_t> file) {
  auto root = create();
  return root && readCompoundFile(file, *root) ? root : nullptr;
}

bool IStorage::add(Entry entry) {
  // The index is the size before the push, which is where the entry will stand. A name already
  // taken leaves map and vector unchanged.
  if (!canBeName(entry.name) || !m_positions.try_emplace(entry.name, m_entries.size()).second) return false;
  m_entries.push_back(std::move(entry));
  return true;
}

std::shared_ptr<IStream> IStorage::createStream(const KyString& name) {
  if (storageCallFails(StorageCall::CreateStream)) return nullptr;
  // The old entry leaves the tree, but whoever still holds its pointer keeps it alive.
  remove(name);
  auto stream = std::make_shared<IStream>();
  return add({name, stream, nullptr}) ? stream : nullptr;
}

std::shared_ptr<IStorage> IStorage::createStorage(const KyString& name) {
  if (storageCallFails(StorageCall::CreateStorage)) return nullptr;
  remove(name);
  auto storage = std::make_shared<IStorage>();
  return add({name, nullptr, storage}) ? storage : nullptr;
}

const IStorage::Entry* IStorage::find(const KyString& name) const {
  auto position = m_positions.find(name);
  return position == m_positions.end() ? nullptr : &m_entries[position->second];
}

std::shared_ptr<IStream> IStorage::openStream(const KyString& name) const {
  const Entry* entry = find(name);
  return entry ? entry->stream : nullptr;
}

std::shared_ptr<IStorage> IStorage::openStorage(const KyString& name) const {
  const Entry* entry = find(name);
  return entry ? entry->storage : nullptr;
}

bool IStorage::remove(const KyString& name) {
  auto found = m_positions.find(name);
  if (found == m_positions.end()) return false;
  std::size_t at = found->second;
  m_positions.erase(found);
  m_entries.erase(m_entries.begin() + static_cast<std::ptrdiff_t>(at));
  // Every entry behind the removed one has moved down by one, so its index is written anew.
  // Without this find() would return a neighbour.
  for (; at < m_entries.size(); ++at) m_positions[m_entries[at].name] = at;
  return true;
}

// A deep copy: no stream or storage is shared with the original. Streams are copied with their
// position.
std::shared_ptr<IStorage> IStorage::clone() const {
  auto copy = std::make_shared<IStorage>();
  copy->m_classId = m_classId;
  for (const Entry& entry : m_entries)
    copy->add({entry.name, entry.stream ? std::make_shared<IStream>(*entry.stream) : nullptr,
               entry.storage ? entry.storage->clone() : nullptr});
  return copy;
}

bool IStorage::copyTo(IStorage& target) const {
  if (storageCallFails(StorageCall::Copy)) return false;
  auto copy = clone();  // first, since the target may lie inside this storage
  target.m_classId = m_classId;
  for (Entry& entry : copy->m_entries) {
    // Entries of the target with other names stay; one of the same name is replaced as a whole,
    // not merged.
    target.remove(entry.name);
    target.add(std::move(entry));
  }
  return true;
}

bool IStorage::toBytes(Bytes& file) const {
  file.clear();
  MemoryTarget target(file);
  return !storageCallFails(StorageCall::Save) && writeCompoundFile(*this, target);
}

bool IStorage::save(const KyString& path) const {
  NewFile file(path);
  return !storageCallFails(StorageCall::Save) && writeCompoundFile(*this, file) && file.finish();
}
