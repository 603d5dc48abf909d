/*
 * Checks the byte stream as writer and reader over one buffer. Values are written and compared
 * byte by byte with their expected layout, then read back from a copy of those bytes. The other
 * tests concern the limits: a read that fails leaves both the position and the caller's variable
 * alone, positions and lengths are held within the data when reading, and a writing stream fills
 * gaps with zeros. Text, buffer growth and checksums follow with small traced inputs.
 */
#include "core/values/byte_stream.h"

#include <gtest/gtest.h>

#include <numeric>

namespace {

using Bytes = std::vector<std::uint8_t>;

Bytes written(const MsByteStream& stream) { return {stream.bytes().begin(), stream.bytes().end()}; }

TEST(ByteStream, EveryKindOfValueHasItsLayoutAndComesBack) {
  MsByteStream out(MsByteStream::Write);
  EXPECT_EQ(out.writeByte(0x01), Status::Ok);
  EXPECT_EQ(out.writeUInt16(0x0203), Status::Ok);
  EXPECT_EQ(out.writeUInt32(0x04050607), Status::Ok);
  // The high word goes first, but each word has its low byte first: 0x1234 becomes 34 12, then
  // 0x5678 becomes 78 56.
  EXPECT_EQ(out.writeMiddleEndianInt32(0x12345678), Status::Ok);
  EXPECT_EQ(out.writeUInt64(0x0102030405060708, true), Status::Ok);
  // The first word is 0x4080. Its exponent field holds 129, which is 1 above the bias of 128, and
  // the mantissa stands for 0.5, so the value is 0.5 times 2.
  EXPECT_EQ(out.writeVaxDouble(1.0), Status::Ok);
  EXPECT_EQ(out.writeRaw64(1.0), Status::Ok);
  // One unit of angle is 214748 steps. 20000 would need 4294960000 steps, more than 32 signed bits
  // hold, so the largest value is stored instead.
  EXPECT_EQ(out.writeScaledAngle(20000.0), Status::Ok);
  EXPECT_EQ(out.writeScaledAngle(-1.0), Status::Ok);
  EXPECT_EQ(out.writeRgb(9, 8, 7), Status::Ok);
  EXPECT_EQ(out.writePoint3d({1.0, 2.0, 3.0}), Status::Ok);
  const Bytes bytes = written(out);
  const Bytes head = {0x01, 0x03, 0x02, 0x07, 0x06, 0x05, 0x04, 0x34, 0x12, 0x78, 0x56,  // middle-endian
                      1,    2,    3,    4,    5,    6,    7,    8,                       // reversed
                      0x80, 0x40, 0,    0,    0,    0,    0,    0,                       // VAX
                      0,    0,    0,    0,    0,    0,    0xF0, 0x3F,                    // IEEE
                      0xFF, 0x7F, 0xFF, 0xFF, 0xFC, 0xFF, 0x24, 0xB9,                    // 2147483647, -214748
                      9,    8,    7};
  ASSERT_EQ(Bytes(bytes.begin(), bytes.begin() + static_cast<std::ptrdiff_t>(head.size())), head);
  // The point adds three doubles of 8 bytes.
  EXPECT_EQ(bytes.size(), head.size() + 24);

  MsByteStream in(MsByteStream::Read, bytes);
  std::uint8_t byte = 0, red = 0, green = 0, blue = 0;
  std::uint16_t word = 0;
  std::uint32_t number = 0;
  std::int32_t middle = 0;
  std::uint64_t big = 0;
  double vax = 0, ieee = 0, angle = 0;
  KyGePoint3d point;
  EXPECT_EQ(in.readByte(byte), Status::Ok);
  EXPECT_EQ(in.readUInt16(word), Status::Ok);
  EXPECT_EQ(in.readUInt32(number), Status::Ok);
  EXPECT_EQ(in.readMiddleEndianInt32(middle), Status::Ok);
  EXPECT_EQ(in.readUInt64(big, true), Status::Ok);
  EXPECT_EQ(in.readVaxDouble(vax), Status::Ok);
  EXPECT_EQ(in.readDouble(ieee), Status::Ok);
  // Passes over the first angle, which was held at the limit and cannot come back as 20000.
  in.skip(4);
  EXPECT_EQ(in.readScaledAngle(angle), Status::Ok);
  EXPECT_EQ(in.readRgb(red, green, blue), Status::Ok);
  EXPECT_EQ(in.readPoint3d(point), Status::Ok);
  EXPECT_EQ(byte, 1);
  EXPECT_EQ(word, 0x0203);
  EXPECT_EQ(number, 0x04050607u);
  EXPECT_EQ(middle, 0x12345678);
  EXPECT_EQ(big, 0x0102030405060708u);
  EXPECT_EQ(vax, 1.0);
  EXPECT_EQ(ieee, 1.0);
  EXPECT_DOUBLE_EQ(angle, -1.0);
  EXPECT_EQ(blue, 7);
  EXPECT_EQ(point.z, 3.0);
  EXPECT_EQ(in.remaining(), 0u);
}

TEST(ByteStream, ReadsStopAtTheEndAndChangeNothing) {
  const Bytes bytes = {1, 2, 3, 4, 5, 6};
  MsByteStream in(MsByteStream::Read, bytes);
  std::uint32_t number = 0;
  std::uint16_t word = 0;
  std::uint64_t big = 77;
  EXPECT_EQ(in.readUInt64(big, true), Status::EndOfStream);
  EXPECT_EQ(in.readUInt32(number), Status::Ok);
  // Two bytes are left and four are wanted. Nothing is consumed, which is why the 16-bit read
  // further down still succeeds.
  EXPECT_EQ(in.readUInt32(number), Status::EndOfStream);
  EXPECT_EQ(in.tell(), 4u);
  EXPECT_EQ(number, 0x04030201u);
  EXPECT_EQ(big, 77u);
  EXPECT_EQ(in.readUInt16(word), Status::Ok);

  // Beyond the end, the position is held at 6. Cutting the length to 2 then pulls it back to 2.
  in.seek(7);
  EXPECT_EQ(in.tell(), 6u);
  EXPECT_EQ(in.setLength(2), Status::Ok);
  EXPECT_EQ(in.tell(), 2u);
  EXPECT_EQ(in.setLength(100), Status::Ok);  // no further than the bytes at hand
  EXPECT_EQ(in.length(), 6u);

  EXPECT_EQ(in.writeByte(1), Status::WrongDirection);
  MsByteStream out(MsByteStream::Write, bytes);
  EXPECT_EQ(out.readUInt16(word), Status::WrongDirection);
  double value;
  // Without any bytes the answer is MissingObject, to be told apart from a stream that has been
  // read to its end.
  EXPECT_EQ(MsByteStream(MsByteStream::Read).readVaxDouble(value), Status::MissingObject);
}

TEST(ByteStream, SkipsFromFileDataNeverLeaveTheBuffer) {
  const Bytes bytes = {1, 2, 3, 4};
  // The counts go one past the largest gap a 4-byte buffer can have, fill 32 bits, and overflow 64
  // bits if simply added to position 2.
  for (const std::int64_t count : {std::int64_t{5}, std::int64_t{0xFFFFFFFF}, std::int64_t{INT64_MAX}}) {
    MsByteStream in(MsByteStream::Read, bytes);
    in.skip(2);
    in.skip(count);
    std::uint8_t byte = 9;
    KyString text = L"kept";
    EXPECT_EQ(in.readByte(byte), Status::EndOfStream);
    // Even a read of no bytes fails here.
    EXPECT_EQ(in.readBytes(&byte, 0), Status::EndOfStream);
    EXPECT_EQ(in.readTerminatedString(text, true), Status::EndOfStream);
    EXPECT_EQ(byte, 9);
    EXPECT_EQ(text, L"kept");
    in.skip(-3);
    in.skip(INT64_MIN);
    EXPECT_EQ(in.tell(), 0u);
  }

  MsByteStream out(MsByteStream::Write);
  EXPECT_EQ(out.writeByte(1), Status::Ok);
  // The gap is filled when the next byte is written, with zeros.
  out.skip(2);
  EXPECT_EQ(out.writeByte(2), Status::Ok);
  EXPECT_EQ(written(out), (Bytes{1, 0, 0, 2}));
  EXPECT_EQ(out.setLength(2), Status::Ok);
  // Growing again must show zeros, not the 2 that was cut off before.
  EXPECT_EQ(out.setLength(4), Status::Ok);
  EXPECT_EQ(written(out), (Bytes{1, 0, 0, 0}));
  out.skip(0xFFFFFFFF);
  EXPECT_EQ(out.writeByte(3), Status::OutOfMemory);
  // A write that finds no memory leaves the contents and the length as they were.
  EXPECT_EQ(out.length(), 4u);
}

TEST(ByteStream, TheBufferGrowsByHalfAndKeepsWhatItHolds) {
  Bytes bytes(2000);
  std::iota(bytes.begin(), bytes.end(), std::uint8_t{0});
  // The first block has 1024 bytes. 1025 bytes need one step of half, to 1536, and 2000 bytes a
  // second one, to 2304.
  const struct { std::uint32_t first, second, capacity; } cases[] = {{1, 0, 1024}, {1025, 0, 1536}, {1025, 975, 2304}};
  for (const auto& c : cases) {
    MsByteStream out(MsByteStream::Write);
    EXPECT_EQ(out.writeBytes(bytes.data(), c.first), Status::Ok);
    EXPECT_EQ(out.writeBytes(bytes.data() + c.first, c.second), Status::Ok);
    EXPECT_EQ(out.capacity(), c.capacity);
    EXPECT_EQ(written(out), Bytes(bytes.begin(), bytes.begin() + c.first + c.second));
  }

  // A stream on foreign bytes copies them before it writes, also from a size that grows by less than one.
  const Bytes foreign = {5};
  MsByteStream both(MsByteStream::ReadWrite, foreign);
  both.skip(1);
  EXPECT_EQ(both.writeByte(6), Status::Ok);
  both.seek(0);
  EXPECT_EQ(both.writeByte(7), Status::Ok);
  EXPECT_EQ(written(both), (Bytes{7, 6}));
  EXPECT_EQ(foreign, (Bytes{5}));
}

// FF FD announces two-byte characters. If wide text is not allowed, the same bytes are read
// singly, as two letters and an A up to the first 0, and the position ends at 4 instead of 6.
// Where the end of the data comes before the end of the text, text and position stay as they were.
TEST(ByteStream, TextsAreWideOnlyBehindTheMarker) {
  const struct {
    Bytes bytes;
    bool wideAllowed;
    Status status;
    const wchar_t* text;
    std::uint32_t position;
  } terminated[] = {
      {{0xFF, 0xFD, 0x41, 0, 0, 0}, true, Status::Ok, L"A", 6},
      {{0xFF, 0xFD, 0x41, 0, 0, 0}, false, Status::Ok, L"\u00FF\u00FDA", 4},
      {{'a', 'b', 0, 'c'}, true, Status::Ok, L"ab", 3},
      {{0, 'b'}, true, Status::Ok, L"", 1},
      {{'a', 'b'}, true, Status::EndOfStream, L"kept", 0},
      {{0xFF, 0xFD, 0x41, 0, 0}, true, Status::EndOfStream, L"kept", 0},
      {{0}, true, Status::EndOfStream, L"kept", 0},
  };
  for (const auto& c : terminated) {
    MsByteStream in(MsByteStream::Read, c.bytes);
    KyString text = L"kept";
    EXPECT_EQ(in.readTerminatedString(text, c.wideAllowed), c.status);
    EXPECT_EQ(text, c.text);
    EXPECT_EQ(in.tell(), c.position);
  }

  // The text stops at its 0 character, so the C behind it is dropped although it belongs to the
  // field of 10 bytes.
  const Bytes field = {0xFF, 0xFD, 'A', 0, 'B', 0, 0, 0, 'C', 0};
  MsByteStream in(MsByteStream::Read, field);
  KyString text;
  EXPECT_EQ(in.readString(text, 10, true), Status::Ok);
  EXPECT_EQ(text, L"AB");
  // Behind the marker the same field reads as single bytes.
  in.seek(2);
  EXPECT_EQ(in.readString(text, 1, true), Status::Ok);  // no 0 character inside the field
  EXPECT_EQ(text, L"A");
  EXPECT_EQ(in.readString(text, 0, true), Status::Ok);
  EXPECT_EQ(text, L"");
  EXPECT_EQ(in.readString(text, 100, true), Status::EndOfStream);

  // A field made up of CC bytes counts as never filled and gives an empty text. One differing byte
  // makes it ordinary text again.
  Bytes unfilled(10, 0xCC);
  for (const bool filled : {false, true}) {
    if (filled) unfilled[4] = 0;
    MsByteStream stream(MsByteStream::Read, unfilled);
    EXPECT_EQ(stream.readUtf16String(text, 10), Status::Ok);
    EXPECT_EQ(text.isEmpty(), !filled);
  }
}

TEST(ByteStream, ChecksumTakesWholeWordsWithinTheLength) {
  const Bytes bytes = {0xFF, 0x01, 0x02, 0x10, 0x20, 0x30};
  const MsByteStream stream(MsByteStream::Read, bytes);
  // From offset 1 the first word is 01 02, low byte first, so 0x0201; the next is 0x2010. The last
  // byte, 0x30, has no partner and is left out, even when the count asks for far more words. An
  // offset behind the end gives 0.
  EXPECT_EQ(stream.xorChecksum(1, 1), 0x0201);
  EXPECT_EQ(stream.xorChecksum(1, 2), 0x0201 ^ 0x2010);
  EXPECT_EQ(stream.xorChecksum(1, 0xFFFFFFFF), 0x0201 ^ 0x2010);
  EXPECT_EQ(stream.xorChecksum(0, 0), 0);
  EXPECT_EQ(stream.xorChecksum(99, 5), 0);
}

}  // namespace
