/*
 * Turns a list of extended data items into the bytes of a tag value and back. Each item has a head
 * of two bytes, its size and then its code, followed by that many bytes of content; zeros close
 * the list. Reading passes over codes it does not know by means of the size, and writing leaves
 * them out. Whether a list survives whole is found by writing it on trial.
 */
#include "v7/annotation/tag_entries.h"

#include <algorithm>

#include "core/values/xdata_value.h"
#include "platform/system/code_pages.h"
#include "v7/element/fields.h"

namespace {

constexpr std::uint32_t kLongestList = 1370;  // bytes: no element without components has more than 768 words
// Codes are stored as their distance from this one, which lets them fit into a byte.
constexpr std::int16_t kFirstCode = xdatacode::kText;

// The value behind a head, for codes that tags keep. The size is that of the value.
std::optional<KyDbXDataItem> readItem(std::int16_t code, std::span<const std::uint8_t> bytes) {
  MsByteStream stream(MsByteStream::Read, bytes);
  MsV7FieldReader reader(stream);
  KyDbXDataItem item{code, {}};
  switch (code) {
    case xdatacode::kText:
    case xdatacode::kApplication:
    case xdatacode::kBrace:
      // The size alone ends the text; no closing zero is stored.
      item.value = KyString::fromAnsi({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
      break;
    case xdatacode::kPoint:
    case xdatacode::kPoint + 1:
    case xdatacode::kPoint + 2:
    case xdatacode::kPoint + 3: {
      KyGePoint3d point;
      reader.vax(point.x);
      reader.vax(point.y);
      reader.vax(point.z);
      item.value = point;
      break;
    }
    case xdatacode::kReal:
    case xdatacode::kReal + 2: {
      double number = 0.0;
      reader.vax(number);
      item.value = number;
      break;
    }
    case xdatacode::kShort: {
      std::uint16_t number = 0;
      reader.word(number);
      item.value = static_cast<std::int16_t>(number);
      break;
    }
    case xdatacode::kLong: {
      std::int32_t number = 0;
      reader.plainInteger(number);
      item.value = number;
      break;
    }
    default:
      return std::nullopt;
  }
  // An item too short for its code, such as a real of 4 bytes, is dropped. The caller still goes
  // on with the next one.
  if (failed(reader.status())) return std::nullopt;
  return item;
}

struct ItemWriter {
  MsV7FieldWriter& writer;
  std::int16_t code;

  // The size is the low byte and comes first. A code 3 above the first, with 8 bytes, gives
  // 0x0308, stored as 08 03. A size above 255 would spill into the code.
  void head(std::size_t size) const { writer.word(static_cast<std::uint16_t>((code - kFirstCode) << 8 | size)); }
  void operator()(const KyString& text) const {
    const std::string bytes = wideToBytes(text, kProcessPage, 255);
    head(bytes.size());
    for (char byte : bytes) writer.byte(static_cast<std::uint8_t>(byte));
  }
  void operator()(const KyGePoint3d& point) const {
    head(24);
    writer.vax(point.x);
    writer.vax(point.y);
    writer.vax(point.z);
  }
  void operator()(double number) const {
    head(8);
    writer.vax(number);
  }
  void operator()(std::int16_t number) const {
    head(2);
    writer.word(static_cast<std::uint16_t>(number));
  }
  void operator()(std::int32_t number) const {
    head(4);
    writer.plainInteger(number);
  }
  // Binary data leaves no trace, not even a head.
  void operator()(const std::vector<std::uint8_t>&) const {}
};

bool isKept(std::int16_t code) {
  using namespace xdatacode;
  // These are the codes that readItem understands; a code added here needs its case there.
  constexpr std::int16_t kKept[] = {kText,      kApplication, kBrace,    kPoint, kPoint + 1, kPoint + 2,
                                    kPoint + 3, kReal,        kReal + 2, kShort, kLong};
  return std::find(std::begin(kKept), std::end(kKept), code) != std::end(kKept);
}

}  // namespace

KyDbXData readTagEntries(std::span<const std::uint8_t> value) {
  KyDbXData entries;
  while (value.size() >= 2) {
    // Tested at the very end of the value only, because an empty text also has a head of two
    // zeros. With four zeros left, the first two are such a text and the last two the filler.
    if (value.size() == 2 && value[0] == 0 && value[1] == 0) break;  // they fill the value up
    const std::size_t size = value[0];
    const auto code = static_cast<std::int16_t>(kFirstCode + value[1]);
    value = value.subspan(2);
    if (size > value.size()) break;
    if (std::optional<KyDbXDataItem> item = readItem(code, value.first(size))) entries.push_back(std::move(*item));
    value = value.subspan(size);
  }
  return entries;
}

Status writeTagEntries(const KyDbXData& entries, MsByteStream& stream) {
  const std::uint32_t start = stream.tell();
  MsV7FieldWriter writer(stream);
  for (const KyDbXDataItem& item : entries) {
    if (isKept(item.code)) std::visit(ItemWriter{writer, item.code}, item.value);
    if (failed(writer.status())) return writer.status();
    // Measured from the start of the list, since the stream may already hold other bytes. A list
    // that has grown too long is taken back whole and Ok returned, so the caller knows it by the
    // missing bytes.
    if (stream.tell() - start <= kLongestList) continue;
    stream.seek(start);
    return stream.setLength(start);
  }
  // Makes the length even with at least one zero: 11 bytes become 12, and 10 become 12 as well. An
  // empty list therefore still has 2 bytes.
  writer.zeros((stream.tell() - start) & 1 ? 1 : 2);
  return writer.status();
}

bool fitsTagEntries(const KyDbXData& entries) {
  MsByteStream value(MsByteStream::Write);
  // No bytes at all is the sign of a list that was too long.
  return std::ranges::all_of(entries, isKept, &KyDbXDataItem::code) && succeeded(writeTagEntries(entries, value)) &&
         value.length() != 0;
}
