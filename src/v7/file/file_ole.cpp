// Embedded OLE objects. All objects of a design stand in one compound file, which its elements carry in pieces: a
// storage for each object, named by its number, and the stream "Contain" with a record for each number handed out.
#include "common/blocks/cell_contents.h"
#include "platform/system/ole.h"
#include "v7/element/application.h"
#include "v7/file/database.h"

namespace {

// What the records say is fixed; nothing in this module reads them.
constexpr std::array<std::uint32_t, 10> kContainHead{0x08675309, 4, 132, 174, 1092, 893, 0, 0, 0, 0x40C38800};
constexpr std::size_t kContainHeadBytes = 1032;
// A record holds three values in its first 12 bytes; the other 2116 stay zero. The head likewise
// uses 40 of its 1032 bytes.
constexpr std::size_t kContainRecordBytes = 2128;

// Writing and loading both build the name here, so an object is found again only while the two
// agree: item 7 is the storage "00000007".
KyString storageName(std::uint32_t itemNumber) { return KyString().format(L"%08d", static_cast<int>(itemNumber)); }

// Lays the values out as 32-bit numbers, lowest byte first whatever the machine: 0x08675309
// becomes 09 53 67 08. Bytes behind the last value stay zero. The size must be at least four times
// the number of values, as nothing checks it here.
Bytes filledRecord(std::span<const std::uint32_t> values, std::size_t size) {
  Bytes record(size);
  for (std::size_t i = 0; i < values.size(); ++i) {
    for (int byte = 0; byte < 4; ++byte) record[4 * i + byte] = static_cast<std::uint8_t>(values[i] >> (8 * byte));
  }
  return record;
}

}  // namespace

// The members are set only after the stream exists and has taken its head. A failure therefore
// leaves no storage behind, and the next object starts again from nothing.
Status MsV7Database::createOleStorage() {
  if (m_oleStorage) return Status::InvalidInput;
  std::shared_ptr<IStorage> storage = IStorage::create();
  std::shared_ptr<IStream> contain = storage ? storage->createStream(L"Contain") : nullptr;
  if (!contain || !contain->write(filledRecord(kContainHead, kContainHeadBytes))) return Status::DgnLibraryFailed;
  m_oleStorage = std::move(storage);
  m_oleContain = std::move(contain);
  return Status::Ok;
}

// The stream comes from createOleStorage; openOleStorage sets the storage alone, and without the
// stream the answer is MissingObject.
Status MsV7Database::appendContainRecord(std::uint32_t itemNumber) {
  if (!m_oleContain) return Status::MissingObject;
  const std::array<std::uint32_t, 3> values{itemNumber, 1, 3};
  return m_oleContain->write(filledRecord(values, kContainRecordBytes)) ? Status::Ok : Status::NoDgnObject;
}

// The first object of a design creates the compound file on demand. The caller's item number is
// set only when the copy has succeeded.
Status MsV7Database::createOleStorageName(std::uint16_t& itemNumber, const IStorage& item) {
  if (!m_oleStorage) {
    if (Status status = createOleStorage(); failed(status)) return status;
  }
  ++m_oleItemCount;
  if (Status status = appendContainRecord(m_oleItemCount); failed(status)) return status;
  const std::shared_ptr<IStorage> storage = m_oleStorage->createStorage(storageName(m_oleItemCount));
  if (!storage || !item.copyTo(*storage)) {
    --m_oleItemCount;
    return Status::DgnLibraryFailed;
  }
  itemNumber = m_oleItemCount;
  return Status::Ok;
}

Status MsV7Database::writeOleStorageToDesign() {
  if (!m_oleStorage) return Status::Ok;
  // This record must go in before the storage is turned into bytes, or the file in the design
  // would lack it.
  if (Status status = appendContainRecord(++m_oleItemCount); failed(status)) return status;
  Bytes file;
  if (!m_oleStorage->toBytes(file)) return Status::DgnLibraryFailed;
  using Info = MsV7ApplicationInfo;
  // The head goes in front of the data pieces, which are numbered from 0 in the order of their
  // bytes. A file of two and a half pieces gives the sequences 0, 1 and 2, the last of them half
  // as long.
  model().appendElement(std::make_unique<Info>(Info::kStorage, Info::Part::Head), MsV7Model::Ids::Keep);
  const std::span<const std::uint8_t> all(file);
  for (std::uint32_t sequence = 0, at = 0; at < all.size(); at += Info::kLargestPiece, ++sequence) {
    auto piece = std::make_unique<Info>(Info::kStorage, Info::Part::Data, sequence);
    piece->setData(all.subspan(at, std::min<std::size_t>(all.size() - at, Info::kLargestPiece)));
    model().appendElement(std::move(piece), MsV7Model::Ids::Keep);
  }
  return Status::Ok;
}

Status MsV7Database::openOleStorage() {
  Bytes file;
  for (const MsV7ApplicationInfo* piece : std::exchange(m_oleData, {})) {  // once: a damaged one stays damaged
    file.insert(file.end(), piece->getData().begin(), piece->getData().end());
  }
  // A design without pieces is no failure: the status is Ok and there is still no storage, so
  // callers have to test m_oleStorage itself.
  if (file.empty()) return Status::Ok;
  m_oleStorage = IStorage::openBytes(file);
  return m_oleStorage ? Status::Ok : Status::NothingMade;
}

Status MsV7Database::loadOleItem(std::uint32_t itemNumber, COleClientItem& item) {
  if (!m_oleStorage) (void)openOleStorage();  // a damaged one is none
  if (!m_oleStorage) return Status::MissingObject;
  const std::shared_ptr<IStorage> storage = m_oleStorage->openStorage(storageName(itemNumber));
  if (!storage) return Status::InvalidInput;
  // The class is looked at before the object is loaded, so a refused one never reaches the client
  // item.
  if (isDrawnByItsOwnProgram(*storage)) return Status::RefusedOleClass;
  return loadOleObject(*storage, item) ? Status::Ok : Status::DgnLibraryFailed;
}
