/*
 * Reads and writes dimensions, gives out their texts and passes them on to the import. read
 * follows the bytes: the element's head, the fixed record, the points, the optional blocks, then
 * the texts up to the linkages; write keeps the same order. The fields template of each structure
 * describes its bytes once for both directions. While the points are read, m_check gathers a
 * checksum over their coordinates. readLinkage compares it to see whether the stored fractions
 * still belong to them, so it has to come after the points.
 */
#include "v7/annotation/dimension.h"

#include "text/format_codes.h"
#include "v7/annotation/dimension_import.h"
#include "v7/element/fields.h"
#include "v7/element/words.h"
#include "v7/file/levels.h"

template <class Io>
void MsV7DimRecord::fields(Io& io, std::uint8_t& pointCount, std::uint8_t& blockCount) {
  // The order of these calls is the layout in the file, so none may move or drop out. Members
  // called carried go from reading to writing unchanged, and nullptr stands for bits that no
  // member holds.
  io.vax(scale);
  io.zeros(2);
  io.byte(carried46);
  io.byte(kind);
  if constexpr (Io::kReads) {
    io.byte(view);
  } else {
    io.zeros(1);  // views belong to the session that placed the dimension
  }
  // Both counts belong to the callers: write works them out anew, and read needs them to know how
  // many points and blocks follow.
  io.byte(pointCount);
  io.byte(blockCount);
  io.zeros(1);
  io.bits(3, &extensionStyle, 5, &extensionWeight, 8, &extensionColor);
  io.bytes(secondaryLabel);
  io.plainCoordinate(textWidth);
  io.plainCoordinate(textHeight);
  io.byte(font);
  io.byte(textColor);
  io.bits(4, &carried66, 1, nullptr, 1, &hasTextColor, 1, &carriedFlag66);
  io.byte(englishAccuracy);
  io.byte(metricAccuracy);
  io.bits(1, &measuresAngle, 1, &showsMinutes, 3, nullptr, 3, &unitLabelMode, 1, &hasDecimalComma, 4, nullptr, 2,
          &alternateConversion, 1, &carriedFlag70);
  // The order of this list is the order in the file.
  for (double* length : {&extensionOffset, &extensionBeyond, &textGap, &stackedTextOffset, &carried88, &noteArrowSize,
                         &terminatorSize, &stackStep, &centreMarkSize}) {
    io.plainCoordinate(*length);
  }
  io.bits(1, &forcesDimensionLine, 2, &textFrame, 1, &keepsLeadingZeros, 1, &keepsTrailingZeros, 1, &isMetricPrimary, 1,
          &hasSecondaryUnits, 1, &hasTolerance, 1, &showsLimits, 2, &textPlace, 1, &showsSecondaryLabel, 2,
          &planeSource, 2, &arrowheadForm);
  io.bits(1, &carriedFlags110[0], 1, nullptr, 1, &carriedFlags110[1], 1, &carriedFlags110[2], 1, nullptr, 2,
          &arrowOrientation, 1, &keepsAlternateLeadingZeros, 1, &keepsAlternateTrailingZeros, 3, nullptr, 1,
          &isInGradians, 1, &carriedFlag111);
  io.bits(3, &terminators[0], 3, &terminators[1], 3, &terminators[2], 3, &terminators[3], 3, &prefixSign, 1,
          &isStacked);
  io.bits(3, &suffixSign, 1, &hasArcSymbolAbove, 2, nullptr, 1, &carriedFlags114[0], 1, &carriedFlags114[1], 2, nullptr,
          1, &hasCentreMark, 4, &centreMarkExtensions);
  io.plainInteger(carried116);
  for (double& part : rotation) {
    // On writing, this is the value that goes out; on reading, it is overwritten at once and only
    // the conversion back counts.
    std::int32_t stored = convertDoubleToV7Scaled(part);
    io.plainInteger(stored);
    if constexpr (Io::kReads) part = convertV7ScaledToDouble(stored);
  }
}

template <class Io>
void MsV7DimPoint::fields(Io& io) {
  // Taken from the association itself, so the flag in a written file agrees with what stands
  // before it.
  bool isAssociated = association.has_value();
  io.plainCoordinate(offset);
  auto storedOffset = static_cast<std::uint16_t>(textOffset);
  io.word(storedOffset);
  // The offset is signed but stored as a word: 65535 comes back as -1, and getText takes a
  // negative offset for no text.
  if constexpr (Io::kReads) textOffset = static_cast<std::int16_t>(storedOffset);
  io.bits(1, &isAssociated, 1, &isRelative, 2, nullptr, 1, &isSuppressed, 1, nullptr, 2, &text, 1, &hasTwoStrings, 1,
          &hasSecondString, 1, nullptr, 1, &hasText);
  if constexpr (Io::kReads) {
    // Only makes room for the association; readPoint goes back in the stream and fills it.
    if (isAssociated) association.emplace();
  }
}

template <class Io>
void MsV7DimToleranceBlock::fields(Io& io) {
  io.zeros(2);
  io.plainCoordinate(textSize);
  io.zeros(4);
  io.plainCoordinate(lower);
  io.plainCoordinate(upper);
  io.plainCoordinate(carried20[0]);
  io.plainCoordinate(carried20[1]);
  io.bytes(carried28);
}

template <class Io>
void MsV7DimTerminatorBlock::fields(Io& io) {
  // All four kinds come first, because they tell how the items behind them are read. An item takes
  // four bytes whatever its kind, so the next one stays in its place.
  io.bits(3, &items[0].kind, 3, &items[1].kind, 3, &items[2].kind, 3, &items[3].kind);
  for (Terminator& item : items) {
    if (item.kind == Kind::Cell) {
      io.template radix50<2>(item.cell);
    } else if (item.kind == Kind::Symbol) {
      io.bytes(item.symbol);
      io.zeros(2);
    } else {
      io.zeros(4);
    }
  }
}

template <class Io>
void MsV7DimSymbolBlock::fields(Io& io) {
  io.byte(character);
  io.byte(carried3);
}

template <class Io>
void MsV7DimCellNameBlock::fields(Io& io) {
  io.zeros(2);
  io.template radix50<2>(name);
}

template <class Io>
void MsV7DimOptionBlock8::fields(Io& io) {
  io.zeros(2);
  io.byte(primaryPrefix);
  io.byte(primarySuffix);
  io.byte(secondaryPrefix);
  io.byte(secondarySuffix);
}

template <class Io>
void MsV7DimOptionBlock11::fields(Io& io) {
  io.zeros(2);
  io.bits(3, &carriedFlags);
  io.bits(3, &lineStyle, 5, &carried6, 8, &carried7);
}

MsV7Dimension::MsV7Dimension(bool is3D) : MsV7GrElement(v7::type::kDimension), m_is3D(is3D) {
  m_record.rotation = is3D ? std::array{0.0, 0.0, 0.0, 1.0} : std::array{1.0, 0.0, 0.0, 1.0};
}

Status MsV7Dimension::read(MsByteStream& stream) {
  // Taken before the head is read, since the linkage start is counted from the beginning of the
  // element.
  const std::uint32_t start = stream.tell();
  if (Status status = MsV7GrElement::read(stream); failed(status)) return status;
  std::uint8_t pointCount = 0;
  std::uint8_t blockCount = 0;
  MsV7FieldReader reader(stream);
  m_record.fields(reader, pointCount, blockCount);
  if (failed(reader.status())) return reader.status();
  for (unsigned i = 0; i < pointCount; ++i) {
    if (Status status = readPoint(stream); failed(status)) return status;
  }
  if (Status status = readBlocks(stream, blockCount); failed(status)) return status;

  // The texts have no length of their own and fill what is left before the linkages. With the
  // element at 0, a linkage start of 100 words and the stream at 180, that makes 20 bytes. If the
  // stream is already past the end, there is no text, and the comparison keeps the unsigned
  // subtraction from wrapping.
  const std::uint32_t end = start + 2 * getLinkageStart();
  std::span<const std::uint8_t> texts;
  if (Status status = stream.readView(texts, end > stream.tell() ? end - stream.tell() : 0); failed(status)) {
    return status;
  }
  // Keeps several strings together with the 0 bytes between them, because the points refer to them
  // by offset.
  m_texts.assign(texts.begin(), texts.end());
  return Status::Ok;
}

Status MsV7Dimension::readPoint(MsByteStream& stream) {
  constexpr std::uint32_t kPositionBytes = 12;
  MsV7DimPoint point;
  // Only a flag behind the first 12 bytes tells whether they hold coordinates or an association.
  // So they are passed over, the fields are read, and the stream goes back to this place.
  const std::uint32_t start = stream.tell();
  std::span<const std::uint8_t> words;
  if (Status status = stream.readView(words, kPositionBytes); failed(status)) return status;
  MsV7FieldReader reader(stream);
  point.fields(reader);
  const std::uint32_t end = stream.tell();
  stream.seek(start);
  if (point.association) {
    if (Status status = readV7AssocPoint(*point.association, stream); failed(status)) return status;
  } else {
    // The checksum runs over the six stored words of x, y and z. Tied points stay out of it, here
    // as in readLinkage.
    for (std::uint32_t word = 0; word < kPositionBytes / 2; ++word) m_check ^= v7::wordAt(words.data(), word);
    for (double* value : {&point.position.x, &point.position.y, &point.position.z}) reader.plainCoordinate(*value);
  }
  // Goes behind the fields again, which have been read already.
  stream.seek(end);
  m_points.push_back(point);
  return reader.status();
}

Status MsV7Dimension::readBlocks(MsByteStream& stream, unsigned count) {
  for (unsigned i = 0; i < count; ++i) {
    const std::uint32_t start = stream.tell();
    std::uint8_t length = 0;
    std::uint8_t type = 0;
    MsV7FieldReader reader(stream);
    reader.byte(length);
    reader.byte(type);
    // A type that no member takes is left unread, and so is a second block of a type that is
    // already there.
    m_blocks.forEach([&](std::uint8_t known, std::uint8_t, auto& block) {
      if (known == type && !block) block.emplace().fields(reader);
    });
    if (failed(reader.status())) return reader.status();
    // The next block begins where the length says and not where the fields stopped, so unknown
    // blocks and longer forms of known ones are passed over. The length is in words and includes
    // its own byte: a block at 300 with length 6 is followed by one at 312.
    if (stream.length() < start + 2u * length) return Status::EndOfStream;
    stream.seek(start + 2u * length);
  }
  return Status::Ok;
}

Status MsV7Dimension::write(MsByteStream& stream) {
  const std::uint32_t start = stream.tell();
  if (Status status = MsV7GrElement::write(stream); failed(status)) return status;
  // The count has one byte, so 255 points are the most that a file can state.
  auto pointCount = static_cast<std::uint8_t>(m_points.size());
  // The record goes out before the blocks, so they are counted ahead; the loop below has to write
  // just as many.
  std::uint8_t blockCount = countBlocks();
  MsV7FieldWriter writer(stream);
  m_record.fields(writer, pointCount, blockCount);
  if (failed(writer.status())) return writer.status();
  for (MsV7DimPoint& point : m_points) {
    if (Status status = writePoint(stream, point); failed(status)) return status;
  }
  m_blocks.forEach([&](std::uint8_t type, std::uint8_t words, auto& block) {
    if (!block) return;
    // words has to include this byte and the next, as readBlocks counts from the start of the
    // block.
    writer.byte(words);
    writer.byte(type);
    block->fields(writer);
  });
  if (failed(writer.status())) return writer.status();
  if (!m_texts.empty()) {
    // The length comes from the string and not from a search for its end, as there may be 0 bytes
    // between the texts.
    const auto size = static_cast<std::uint32_t>(m_texts.size() + 1);  // with the 0 byte at the end
    if (Status status = stream.writeBytes(m_texts.c_str(), size); failed(status)) return status;
  }
  // An element fills whole words: after 95 bytes, one 0 byte makes it 96.
  return (stream.tell() - start) % 2 ? stream.writeByte(0) : Status::Ok;
}

Status MsV7Dimension::writePoint(MsByteStream& stream, MsV7DimPoint& point) const {
  MsV7FieldWriter writer(stream);
  // No seeking is needed here, since the association is known before its flag goes out.
  if (point.association) {
    if (Status status = writeV7AssocPoint(*point.association, stream); failed(status)) return status;
  } else {
    for (double value : {point.position.x, point.position.y, point.position.z}) writer.plainCoordinate(value);
  }
  point.fields(writer);
  return writer.status();
}

std::uint8_t MsV7Dimension::countBlocks() {
  std::uint8_t count = 0;
  m_blocks.forEach([&](std::uint8_t, std::uint8_t, const auto& block) { count += block.has_value(); });
  return count;
}

// What rounding took from the coordinates, for every point; it counts only as long as no one has moved the dimension.
Status MsV7Dimension::readLinkage(std::uint32_t size, std::uint8_t header, std::uint16_t id, MsByteStream& stream) {
  if (id != v7::linkage::kWordList) return MsV7GrElement::readLinkage(size, header, id, stream);
  MsV7WordList fractions;
  if (Status status = readWordList(size, stream, fractions); failed(status)) return status;
  const auto forEachFraction = [&](auto visit) {
    // There are three words for each point. Those of tied points are passed over but keep their
    // places, so the index still finds point and axis: word 7 belongs to y of point 2. A list that
    // is too short leaves the last coordinates whole.
    for (std::size_t i = 0; i < std::min(3 * m_points.size(), fractions.size()); ++i) {
      if (!m_points[i / 3].association) visit(m_points[i / 3].position, i % 3, fractions[i]);
    }
  };
  // Completes the checksum that readPoint began. If it differs from the stored one, the
  // coordinates stay as they were read, and that is no error.
  forEachFraction([&](KyGePoint3d&, std::size_t, std::uint16_t word) { m_check ^= word; });
  if (m_check != fractions.storedCheck()) return Status::Ok;
  // A word is a signed share of 32767: 16384 adds about half a UOR, and 49152, which is -16384,
  // takes as much away.
  forEachFraction([](KyGePoint3d& point, std::size_t axis, std::uint16_t word) {
    (axis == 0 ? point.x : axis == 1 ? point.y : point.z) += static_cast<std::int16_t>(word) / 32767.0;
  });
  return Status::Ok;
}

void MsV7Dimension::computeRange() {
  KyDbExtents box;
  for (const MsV7DimPoint& point : m_points) {
    // A tied point has no coordinates of its own, and its unread position would falsify the box.
    if (!point.association) box.addPoint(point.position);
  }
  // If all points are tied, or there are none, the origin gives setRange a box with corners.
  if (box.isEmpty()) box.addPoint({});
  setRange(box.minPoint(), box.maxPoint());
}

void MsV7Dimension::collectLineStyles(MsV7LineStyleUse& used, MsV7LineStyleSettings* settings) const {
  MsV7GrElement::collectLineStyles(used, settings);
  used.add(m_record.extensionStyle);
  // This block is optional, so its style counts only when the block is there.
  if (m_blocks.lineStyle) used.add(m_blocks.lineStyle->lineStyle);
}

KyString MsV7Dimension::textAt(std::size_t offset) const {
  KyString contents;
  // The text ends at the next 0 byte, or at the one that std::string keeps behind its last
  // character.
  if (offset < m_texts.size()) appendRunText(contents, KyString::fromAnsi(m_texts.c_str() + offset));
  return contents;
}

KyString MsV7Dimension::getText(std::size_t index, Units units) const {
  // The sign has to be tested before the cast below, which would turn -1 into a huge offset.
  if (index >= m_points.size() || m_points[index].textOffset < 0) return {};
  const MsV7DimPoint& point = m_points[index];
  const auto first = static_cast<std::size_t>(point.textOffset);
  const bool isLabelLine = m_record.kind == dimkind::kLabelLine;
  if (units == Units::Primary) {
    const bool hasSecondaryUnits = isLabelLine || m_record.hasSecondaryUnits;
    // With secondary units but a single string, that string is the secondary one, and the primary
    // text is empty.
    return point.hasTwoStrings || !hasSecondaryUnits ? textAt(first) : KyString();
  }
  // The flag that announces a secondary text depends on whether the dimension is a label line.
  if (!(isLabelLine ? point.hasSecondString : point.hasText)) return {};
  if (!point.hasTwoStrings) return textAt(first);
  // The second string starts behind the 0 byte of the first: with 12.5 at offset 0, that byte is
  // at 4 and the second string at 5. Without such a byte there is no second string.
  const std::size_t end = m_texts.find('\0', first);
  return end == std::string::npos ? KyString() : textAt(end + 1);
}

Status MsV7Dimension::appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) {
  // The import object refers to this call's target and ids and lives only until run returns.
  return MsV7DimensionImport(*this, target, ids).run();
}
