/*
 * Converts extended data items to the bytes of a tagged linkage and back. Reading walks the
 * records by their lengths and picks the type of each value by its code. Writing swaps translator
 * ids and host handles for DGN ids, turns the values into bytes and appends them to the element.
 * Items whose ids may not be known yet are parked in the conversion data of the file, and
 * finishXDataHandles has to run once all elements are written, or they stay out of the file.
 */
#include "v8/element/xdata_linkage.h"

#include <algorithm>

#include "common/drawing/host_xdata.h"
#include "core/session/losses.h"
#include "core/session/trans_context.h"
#include "platform/dgn/element/element.h"
#include "platform/host/database/db_database.h"
#include "platform/system/code_pages.h"
#include "v8/element/element.h"
#include "v8/element/linkage_fields.h"
#include "v8/file/database.h"
#include "v8/tables/reg_app.h"

namespace {

constexpr std::uint32_t kRecordHeadBytes = 8;  // code, length, four bytes without a meaning
// The length field of a record has 16 bits. A value of 65536 bytes would be written with length 0,
// and a reader would lose its place.
constexpr std::size_t kLongestValue = 65535;

Status readText(std::span<const std::uint8_t> bytes, KyString& text) {
  const std::string_view letters(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  // An empty text gives the bare marker, so this asks whether the value is marked as UTF-16.
  // Anything else is in the code page.
  if (letters.starts_with(markedWideText({}))) {
    return MsByteStream(MsByteStream::Read, bytes).readString(text, static_cast<std::uint32_t>(bytes.size()), true);
  }
  text = bytesToWide(letters, kVersion8Page);
  return Status::Ok;
}

// Copies the bytes straight into the value, so the memory layout of the type is the layout in the
// file, as in the generic form of ValueBytes.
template <class Value>
Status readPlain(MsByteStream& stream, MsXDataValue& item) {
  return stream.readBytes(&item.value.emplace<Value>(), sizeof(Value));
}

Status readValue(std::span<const std::uint8_t> bytes, MsXDataValue& item) {
  MsByteStream stream(MsByteStream::Read, bytes);
  switch (item.code) {
    case xdatacode::kText:
    case xdatacode::kBrace:
    case xdatacode::kLayerName:
    case xdatacode::kHandle:
      return readText(bytes, item.value.emplace<KyString>());
    case xdatacode::kApplication:
      // Ids stand with their bytes reversed, unlike the other numbers; ValueBytes turns them round
      // when it writes.
      return stream.readUInt64(item.value.emplace<std::uint64_t>(), true);
    case xdatacode::kChunk:
      item.value.emplace<std::vector<std::uint8_t>>(bytes.begin(), bytes.end());
      return Status::Ok;
    case xdatacode::kPoint:
    case xdatacode::kPoint + 1:
    case xdatacode::kPoint + 2:
    case xdatacode::kPoint + 3:
      return readPlain<KyGePoint3d>(stream, item);
    case xdatacode::kReal:
    case xdatacode::kReal + 1:
    case xdatacode::kReal + 2:
      return readPlain<double>(stream, item);
    case xdatacode::kShort:
      return readPlain<std::int16_t>(stream, item);
    case xdatacode::kLong:
      return readPlain<std::int32_t>(stream, item);
    default:
      // An unknown code is no failure: the item keeps its code with a default value, and the
      // caller steps over the bytes by the length.
      return Status::Ok;
  }
}

// The bytes of a value. Ids are already those of the file.
struct ValueBytes {
  std::string operator()(const KyString& text) const {
    std::string bytes = wideToBytes(text, kVersion8Page);
    const bool looksMarked = bytes.starts_with(markedWideText({}));
    // The code page is used only if the text survives the way there and back. A text that happens
    // to begin with the marker's bytes is also written wide, or readText would take it for a
    // marked one.
    if (looksMarked || bytesToWide(bytes, kVersion8Page) != text) return markedWideText(text);
    // The pad counts in the length of the record: three bytes are stored as four.
    if (bytes.size() % 2) bytes.push_back('\0');
    return bytes;
  }
  // Not padded: a reader could not tell the pad from the data.
  std::string operator()(const std::vector<std::uint8_t>& chunk) const { return {chunk.begin(), chunk.end()}; }
  std::string operator()(std::uint64_t id) const {
    // The explicit template argument picks the generic overload below; a plain call would come
    // back here without end.
    std::string bytes = operator()<std::uint64_t>(id);
    std::ranges::reverse(bytes);
    return bytes;
  }
  template <class Value>
  std::string operator()(const Value& value) const {
    return {reinterpret_cast<const char*>(&value), sizeof value};
  }
};

// Goes from the host handle to the object, to its translator id and to its DGN id. The result is 0
// when one of these steps finds nothing.
std::uint64_t fileIdOfHandle(const KyString& handle, const MsDatabase& file) {
  const KyDbDatabase* drawing = currentDwgDatabase();
  KyDbObjectId object;
  std::uint64_t element = 0;
  const bool isExported = drawing && succeeded(drawing->getKyDbObjectId(object, false, handle)) &&
                          file.findElementIdForDwgId(object, element);
  return isExported ? file.findMappedId(element) : 0;
}

// Works on a copy, so the caller's items keep their translator ids and host handles. That matters
// to appendNow, which may convert the same items twice and looks up the application by translator
// id.
MsXDataValue withFileIds(MsXDataValue item, const MsDatabase* file) {
  if (auto* application = std::get_if<std::uint64_t>(&item.value)) {
    *application = file ? file->findMappedId(*application) : 0;
  } else if (auto* handle = std::get_if<KyString>(&item.value); handle && item.code == xdatacode::kHandle) {
    const std::uint64_t id = file ? fileIdOfHandle(*handle, *file) : 0;
    handle->format(L"%llx", static_cast<unsigned long long>(id));
  }
  return item;
}

// False: a linkage cannot hold them.
bool appendTogether(EditElementHandle& handle, std::span<const MsXDataValue> items, const MsDatabase* file) {
  MsByteStream body(MsByteStream::Write);
  MsLinkageWriter writer(body);
  writer(std::uint32_t{0});
  for (const MsXDataValue& item : items) {
    const std::string value = std::visit(ValueBytes(), withFileIds(item, file).value);
    if (value.size() > kLongestValue) return false;
    writer(item.code, static_cast<std::uint16_t>(value.size()), std::uint32_t{0});
    writer.bytes(value.data(), value.size());
  }
  const std::uint32_t total = body.length();
  if (total % 2) writer(std::uint8_t{0});
  writer(std::uint32_t{0});
  // The total is known only now, so it replaces the zero that was written first to hold its place.
  body.seek(0);
  writer(total);
  return succeeded(writer.status()) &&
         succeeded(MsElement::appendUserDataLinkage(handle, dgnlinkage::kTaggedData, body));
}

// What is too long costs neither the element nor the data of other applications.
void appendNow(EditElementHandle& handle, const std::vector<MsXDataValue>& items, const MsDatabase* file) {
  if (appendTogether(handle, items, file)) return;
  // Together the items did not fit, so each application gets a linkage of its own, and only a
  // group that fails alone is lost.
  for (const std::span<const MsXDataValue> group : splitXDataGroups(std::span(items))) {
    if (appendTogether(handle, group, file)) continue;
    const auto* id = std::get_if<std::uint64_t>(&group.front().value);
    const MsRegApp* application = id && file ? file->getRegAppHeader()->findById(*id) : nullptr;
    recordLoss(MsLoss::LongXData, application ? application->getName() : KyString());
  }
}

struct WaitingXData {
  std::vector<std::pair<EditElementHandle, std::vector<MsXDataValue>>> elements;
};

}  // namespace

std::string markedWideText(const KyString& text) {
  // Each unit takes two bytes in the machine's order, marker included, so "ab" gives six bytes.
  const std::u16string units = char16_t{kWideTextMarker} + text.toUtf16();
  return {reinterpret_cast<const char*>(units.data()), 2 * units.size()};
}

// Items read before a failure stay in the list.
Status readTaggedData(MsByteStream& body, std::vector<MsXDataValue>& items) {
  constexpr std::uint32_t kSlack = 6;  // the total counts itself, and may count the padding
  std::uint32_t total = 0;
  if (Status status = body.readUInt32(total); failed(status)) return status;
  // Adding the slack, not subtracting it from the total, keeps a total below 6 from wrapping, and
  // 64 bits do the same for a very large one. With a total of 14 the first record of 10 bytes is
  // read, then 10 + 6 is not below 14 and the loop ends. A further record has at least 8 bytes, so
  // the slack cannot hide one.
  for (std::uint64_t consumed = 0; consumed + kSlack < total;) {
    MsXDataValue item;
    std::uint16_t length = 0;
    std::uint32_t unused = 0;
    MsLinkageReader reader(body);
    reader(item.code, length, unused);
    if (failed(reader.status())) return reader.status();
    std::span<const std::uint8_t> value;
    if (Status status = body.readView(value, length); failed(status)) return status;
    if (Status status = readValue(value, item); failed(status)) return status;
    items.push_back(std::move(item));
    consumed += kRecordHeadBytes + length;
  }
  return Status::Ok;
}

void appendXDataLinkage(EditElementHandle& handle, const std::vector<MsXDataValue>& items) {
  if (items.empty()) return;
  MsDatabase* file = currentV8Database();
  const auto mustWait = [file](const MsXDataValue& item) {
    const auto* application = std::get_if<std::uint64_t>(&item.value);
    // Handles always wait, even if their target is already written. Application ids wait only
    // while they have no DGN id. The lambda uses the file unchecked, so the test for null must
    // stand before any_of.
    return item.code == xdatacode::kHandle || (application && !file->findMappedId(*application));
  };
  if (file && std::ranges::any_of(items, mustWait)) {
    file->conversionData<WaitingXData>().elements.emplace_back(handle, items);
  } else {
    appendNow(handle, items, file);
  }
}

void finishXDataHandles(MsDatabase& file) {
  // Writes through appendNow, which does not park anything again: an id that is still unknown goes
  // out as 0.
  for (auto& [handle, items] : std::exchange(file.conversionData<WaitingXData>().elements, {})) {
    appendNow(handle, items, &file);
  }
}
