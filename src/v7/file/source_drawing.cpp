/*
 * Keeps notes on the source drawing in a V7 design, as application elements told apart by
 * signature: a text, the drawing scale and the linetype scale. The setters of MsV7Database append
 * such elements to the model. Reading goes through one of two findInfo functions, over the raw
 * bytes of a file or over the elements of an open model, and then through textOf or scaleIn. A
 * scale is stored as the bytes of a double, in the machine's own order.
 */
#include "v7/file/source_drawing.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>

#include "core/values/byte_stream.h"
#include "platform/system/files.h"
#include "v7/element/application.h"
#include "v7/file/database.h"
#include "v7/file/file_header.h"
#include "v7/file/raw_elements.h"

namespace {

using ScaleBytes = std::array<std::uint8_t, sizeof(double)>;

// What a design tells of the drawing that it is made of stands in one piece each.
void appendInfo(MsV7Model& model, std::uint16_t signature, std::span<const std::uint8_t> data) {
  auto element = std::make_unique<MsV7ApplicationInfo>(signature, MsV7ApplicationInfo::Part::Data);
  element->setData(data);
  model.appendElement(std::move(element), MsV7Model::Ids::Keep);
}

// Takes exactly eight bytes, so the empty data of a missing note gives no value. isnormal turns
// away zero, subnormal numbers, infinities and NaN, and the comparison turns away negative ones.
std::optional<double> scaleIn(std::span<const std::uint8_t> data) {
  ScaleBytes bytes;
  if (data.size() != bytes.size()) return std::nullopt;
  std::ranges::copy(data, bytes.begin());
  const auto scale = std::bit_cast<double>(bytes);
  return std::isnormal(scale) && scale > 0.0 ? std::optional(scale) : std::nullopt;
}

Bytes findInfo(std::span<const std::uint8_t> design, std::uint16_t signature) {
  Bytes data;
  v7::forEachRawElement(design, [&](const MsV7ElementHeaderPeek& peek, std::span<const std::uint8_t> element) {
    if (!MsV7ApplicationInfo::isAt(peek)) return;
    MsV7ApplicationInfo info;
    MsByteStream stream(MsByteStream::Read, element);
    // The walk cannot be stopped from here, so a later match replaces an earlier one.
    if (succeeded(info.read(stream)) && info.isDataOf(signature)) data = info.getData();
  });
  return data;
}

Bytes findInfo(const MsV7Model& model, std::uint16_t signature) {
  for (std::size_t i = 0; i < model.getElementCount(); ++i) {
    const MsV7Element& element = *model.getElementAt(i);
    // Type and level together tell that the element is an info element, which the unchecked cast
    // below relies on.
    if (element.getType() != v7::type::kApplication || element.getLevel() != v7::application::kInfo) continue;
    const auto& info = static_cast<const MsV7ApplicationInfo&>(element);
    if (info.isDataOf(signature)) return info.getData();
  }
  return {};
}

KyString textOf(const Bytes& data) {
  KyString text;
  (void)MsByteStream(MsByteStream::Read, data).readUtf16String(text, static_cast<std::uint32_t>(data.size()));
  return text;
}

}  // namespace

Status MsV7Database::setSourceDrawing(const KyString& told) {
  const std::u16string text = told.toUtf16();
  // The limit is in bytes and each UTF-16 unit takes two, so 10 units need 20. An empty text is
  // refused, since reading gives an empty text when there is no note.
  if (text.empty() || 2 * text.size() > MsV7ApplicationInfo::kLargestPiece) return Status::InvalidInput;
  Bytes data;
  for (const char16_t unit : text) {
    // Low byte first, whatever the machine: the unit 0x0416 becomes 0x16, 0x04.
    data.push_back(static_cast<std::uint8_t>(unit));
    data.push_back(static_cast<std::uint8_t>(unit >> 8));
  }
  appendInfo(model(), MsV7ApplicationInfo::kSourceDrawing, data);
  return Status::Ok;
}

KyString readV7SourceDrawing(std::span<const std::uint8_t> design) {
  if (!MsV7DgnFileHeader::isAtStartOf(design)) return {};
  return textOf(findInfo(design, MsV7ApplicationInfo::kSourceDrawing));
}

KyString MsV7Database::getSourceDrawing() { return textOf(findInfo(model(), MsV7ApplicationInfo::kSourceDrawing)); }

void MsV7Database::setDrawingScale(double scale) {
  if (scale == 1.0) return;
  appendInfo(model(), MsV7ApplicationInfo::kDrawingScale, std::bit_cast<ScaleBytes>(scale));
}

// Does not test for a V7 header; readV7DrawingScale does so before it calls this.
double drawingScaleOf(std::span<const std::uint8_t> design) {
  return scaleIn(findInfo(design, MsV7ApplicationInfo::kDrawingScale)).value_or(1.0);
}

double readV7DrawingScale(const KyString& designPath) {
  Bytes design;
  return readWholeFile(designPath, design) && MsV7DgnFileHeader::isAtStartOf(design) ? drawingScaleOf(design) : 1.0;
}

// Unlike the drawing scale, 1.0 is written too, since getLinetypeScale tells a missing note from a
// stored value.
void MsV7Database::setLinetypeScale(double scale) {
  appendInfo(model(), MsV7ApplicationInfo::kLinetypeScale, std::bit_cast<ScaleBytes>(scale));
}

std::optional<double> MsV7Database::getLinetypeScale() {
  return scaleIn(findInfo(model(), MsV7ApplicationInfo::kLinetypeScale));
}
