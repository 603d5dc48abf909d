// User-data linkages: the walk over those of an element, appending one, and the two kinds that name database records.
#include "v8/element/linkage.h"

#include <algorithm>

#include "core/values/linkages.h"
#include "platform/dgn/element/element.h"
#include "platform/dgn/file/model.h"
#include "v8/element/element_extras.h"
#include "v8/element/linkage_fields.h"
#include "v8/element/xdata_linkage.h"
#include "v8/file/database.h"

namespace {

// Not part of the body, but counted in the length that the head tells and in the limit below.
constexpr std::uint32_t kHeadBytes = 4;
constexpr std::uint32_t kLongestLinkage = 65535;

bool isForWrappers(const DgnLinkage& linkage) {
  constexpr std::uint16_t kUserData = 0x1000, kCount = 0xFF;
  // The head needs the user-data bit and a count in its low byte: 0x1005 passes, 0x1000 has no
  // count and is skipped. The three ids are kept from the wrappers altogether.
  return linkage.head & kUserData && linkage.head & kCount && linkage.id != dgnlinkage::kFill &&
         linkage.id != dgnlinkage::kLibraryOwn && linkage.id != dgnlinkage::kPattern;
}

// Serves reading and writing, depending on Io. The order of the fields is the stored layout, so a
// change here alters both directions and what existing files mean. Io is passed by value, yet it
// refers to the stream of the caller, whose position moves on.
template <class Io, class Linkage>
Status databaseLinkageFields(Io io, Linkage& linkage) {
  io(linkage.entityNumber, linkage.link);
  return io.status();
}

// As above: the order of these five fields is their order in the body.
template <class Io, class Record>
Status databaseLinkFields(Io io, Record& record) {
  io(record.featureId, record.featureNumber, record.stateNumber, record.componentNumber, record.componentCount);
  return io.status();
}

// Database linkages add up, while a later feature record replaces an earlier one. Any other id
// succeeds without touching the body.
Status readDatabaseLinkage(MsElement& element, std::uint16_t id, MsByteStream& body) {
  if (id == dgnlinkage::kDatabase) {
    MsDatabaseLinkage linkage;
    if (Status status = databaseLinkageFields(MsLinkageReader(body), linkage); failed(status)) return status;
    element.addDatabaseLinkage(linkage);
  } else if (id == dgnlinkage::kFeatureRecord) {
    MsFeatureRecord record;
    if (Status status = databaseLinkFields(MsLinkageReader(body), record); failed(status)) return status;
    element.setDatabaseLink(record);
  }
  return Status::Ok;
}

}  // namespace

// A view into the extras, not a copy: adding a linkage can make it invalid. Asking does not create
// extras for an element that has none.
std::span<const MsDatabaseLinkage> MsElement::getDatabaseLinkages() const {
  return m_extras ? m_extras->databaseLinkages : std::span<const MsDatabaseLinkage>();
}
void MsElement::addDatabaseLinkage(const MsDatabaseLinkage& linkage) { extras().databaseLinkages.push_back(linkage); }

// Points into the extras and is null if no record was set.
const MsFeatureRecord* MsElement::getDatabaseLink() const {
  return m_extras && m_extras->databaseLink ? &*m_extras->databaseLink : nullptr;
}
void MsElement::setDatabaseLink(const MsFeatureRecord& record) { extras().databaseLink = record; }

Status MsElement::readUserDataLinkages(const ElementHandle& handle) {
  if (!handle.IsValid()) return Status::InvalidInput;
  Status last = Status::Ok;
  for (const DgnLinkage& linkage : handle.BeginElementLinkages()) {
    if (!isForWrappers(linkage)) continue;
    MsByteStream body(MsByteStream::Read, linkage.body);
    // A tagged-data or database body that cannot be read ends the walk at once; what was read
    // before it stays in the element.
    if (linkage.id == dgnlinkage::kTaggedData) {
      if (Status status = readTaggedData(body, extras().xdata); failed(status)) return status;
    } else if (succeeded(last)) {
      if (Status status = readDatabaseLinkage(*this, linkage.id, body); failed(status)) return status;
    }
    // Gets the same stream, which stands behind the fields read above, or at the start of the body
    // for an id that neither branch reads.
    last = readExtraData(body, linkage.id);
  }
  return last;
}

// The base makes nothing of further linkages.
Status MsElement::readExtraData(MsByteStream&, std::uint16_t) { return Status::Ok; }

Status MsElement::writeExtraData(EditElementHandle& handle) {
  if (!handle.IsValid()) return Status::InvalidInput;
  if (!m_extras) return Status::Ok;
  for (const DgnLink& link : m_extras->hyperlinks) DgnLinkManager::AddLink(handle, link);
  // The xdata of a dimension is not appended here.
  if (m_type != dgntype::kDimension) appendXDataLinkage(handle, m_extras->xdata);
  Status last = Status::Ok;
  for (const MsDatabaseLinkage& linkage : m_extras->databaseLinkages) {
    // Each linkage needs a stream of its own, as the length of the whole stream becomes that of
    // the linkage.
    MsByteStream body(MsByteStream::Write);
    if (Status status = databaseLinkageFields(MsLinkageWriter(body), linkage); failed(status)) return status;
    last = appendUserDataLinkage(handle, dgnlinkage::kDatabase, body);
  }
  if (!m_extras->databaseLink) return last;
  MsByteStream body(MsByteStream::Write);
  if (Status status = databaseLinkFields(MsLinkageWriter(body), *m_extras->databaseLink); failed(status)) return status;
  return appendUserDataLinkage(handle, dgnlinkage::kFeatureRecord, body);
}

Status MsElement::appendUserDataLinkage(EditElementHandle& handle, std::uint16_t linkageId, MsByteStream& body) {
  const std::uint32_t length = body.length();
  // The body is counted as padded to an even length. One of 65530 bytes gives 65534 with the head
  // and passes; 65531 is padded to 65532, gives 65536 and is refused. So is an empty body.
  if (!handle.IsValid() || length == 0 || length + length % 2 + kHeadBytes > kLongestLinkage)
    return Status::InvalidInput;
  const MsLinkageHead head = makeLinkageHead(length + kHeadBytes);
  return failed(handle.AppendElementLinkage(head.word, linkageId, body.bytes())) ? Status::LinkageRefused : Status::Ok;
}

// The code, the length in bytes and the bytes. Plain ASCII takes one byte for each character:
// "Pump" with code 7 is written as 7, 4 and four bytes, 12 in all. A single character beyond that
// range switches the whole text to the marked wide form, so the length is not a count of
// characters.
Status writeCodedString(MsByteStream& stream, const KyString& text, std::uint32_t code) {
  const bool isAscii = std::ranges::all_of(text.view(), [](wchar_t c) { return c < 0x80; });
  const std::string bytes = isAscii ? text.toAnsi() : markedWideText(text);
  MsLinkageWriter writer(stream);
  writer(code, static_cast<std::uint32_t>(bytes.size()));
  writer.bytes(bytes.data(), bytes.size());
  return writer.status();
}

Status readCodedString(MsByteStream& stream, KyString& text, std::uint32_t& code) {
  // Both results are reset first: a body that ends too early leaves an empty text, and 65535 if
  // not even the code could be read.
  code = 65535;
  text = {};
  std::uint32_t length = 0;
  MsLinkageReader reader(stream);
  reader(code, length);
  // A length of zero is a valid empty text, for which nothing more is read.
  return failed(reader.status()) || length == 0 ? reader.status() : stream.readString(text, length, true);
}

std::vector<MsCollectedLinkage> collectDatabaseLinkages(const MsElement& element) {
  std::vector<MsCollectedLinkage> collected;
  MsDatabase* file = currentV8Database();
  const MsModel* model = file ? file->getActiveModel() : nullptr;
  // An element without an id is not in the file yet, so there is nothing to look up.
  if (!model || !element.getDgnElementId()) return collected;
  const ElementHandle handle(element.getDgnElementId(), model->getDgnModel());
  for (const DgnLinkage& linkage : handle.BeginElementLinkages()) {
    // The bodies are copied undecoded and so outlast the handle they come from.
    if (dgnlinkage::isDatabase(linkage.id) || linkage.id == dgnlinkage::kFeatureRecord)
      collected.push_back({linkage.id, {linkage.body.begin(), linkage.body.end()}});
  }
  return collected;
}
