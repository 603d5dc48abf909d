// The two ways to walk the fields of a record in file order. A record has one function template
//
//   template <class Io> void fields(Io& io) { io.word(flags); io.coordinate(x); io.vax(scale); }
//
// that reads with MsV7FieldReader and writes with MsV7FieldWriter. The first failure of the stream ends the walk: later
// fields keep their values, and status() tells.
#pragma once

#include <array>

#include "core/values/byte_stream.h"
#include "core/values/names.h"
#include "core/values/v7_numbers.h"
#include "platform/system/code_pages.h"

class MsV7FieldReader {
 public:
  static constexpr bool kReads = true;
  explicit MsV7FieldReader(MsByteStream& stream) : m_stream(stream) {}
  Status status() const { return m_status; }

  void byte(std::uint8_t& value) {
    step([&] { return m_stream.readByte(value); });
  }
  void word(std::uint16_t& value) {
    step([&] { return m_stream.readUInt16(value); });
  }
  // Integers of 32 bits stand with their high word first; in some linkages and records ("plain") the low word is first.
  void integer(std::int32_t& value) {
    step([&] { return m_stream.readMiddleEndianInt32(value); });
  }
  void integer(std::uint32_t& value) {
    step([&] { return m_stream.readMiddleEndianInt32(value); });
  }
  void plainInteger(std::uint32_t& value) {
    step([&] { return m_stream.readUInt32(value); });
  }
  void plainInteger(std::int32_t& value) {
    auto bits = static_cast<std::uint32_t>(value);
    plainInteger(bits);
    value = static_cast<std::int32_t>(bits);
  }
  // A length in UORs: a signed integer in the file, rounded half away from zero when written.
  void coordinate(double& value) {
    std::int32_t stored;
    step([&] { return m_stream.readMiddleEndianInt32(stored); }, [&] { value = stored; });
  }
  void truncated(double& value) { coordinate(value); }  // written without rounding, as texts do
  void plainTruncated(double& value) { plainCoordinate(value); }
  void scaled(double& value) {  // a part of a quaternion
    std::int32_t stored;
    step([&] { return m_stream.readMiddleEndianInt32(stored); }, [&] { value = convertV7ScaledToDouble(stored); });
  }
  void plainCoordinate(double& value) {
    std::uint32_t stored;
    step([&] { return m_stream.readUInt32(stored); }, [&] { value = static_cast<std::int32_t>(stored); });
  }
  void vax(double& value) {
    step([&] { return m_stream.readVaxDouble(value); });
  }
  void real(double& value) {
    step([&] { return m_stream.readDouble(value); });
  }
  void scaledAngle(double& value) {
    step([&] { return m_stream.readScaledAngle(value); });
  }
  // Radians; 1/360000 degree in the file. Sweep angles have their sign in the highest bit.
  void angle(double& value) { angleOf(V7AngleForm::TwosComplement, value); }
  void signedAngle(double& value) { angleOf(V7AngleForm::SignMagnitude, value); }

  template <std::size_t N>
  void bytes(std::array<std::uint8_t, N>& value) {
    step([&] { return m_stream.readBytes(value.data(), N); });
  }
  // Text of three characters a word; the blanks around it fill the field.
  template <std::size_t N>
  void radix50(KyString& text) {
    std::array<std::uint16_t, N> words{};
    for (std::uint16_t& value : words) word(value);
    if (!failed(m_status)) text = trimName(decodeRadix50(words));
  }
  // Text of the ANSI page in a field of fixed size: filled with zeros, without one at its end when it is full.
  template <std::size_t N>
  void ansiText(KyString& text) {
    std::array<std::uint8_t, N> field{};
    bytes(field);
    const auto length = static_cast<std::size_t>(std::ranges::find(field, 0) - field.begin());
    if (!failed(m_status)) text = KyString::fromAnsi({reinterpret_cast<const char*>(field.data()), length});
  }
  // A word of bit fields from bit 0 upwards, given as width and member in turn; nullptr passes a field over.
  template <class... Fields>
  void bits(Fields... fields) {
    std::uint16_t value;
    step([&] { return m_stream.readUInt16(value); }, [&] { unpackBits16(value, fields...); });
  }
  void zeros(std::uint32_t count) {  // not looked at
    std::span<const std::uint8_t> view;
    step([&] { return m_stream.readView(view, count); });
  }
  // Text of the ANSI page that ends with a 0, written in no more bytes than that.
  void terminatedText(KyString& text, std::size_t) {
    std::uint8_t first = 0;
    byte(first);
    text.clear();
    if (failed(m_status) || first == 0) return;
    m_stream.skip(-1);
    m_status = m_stream.readTerminatedString(text, false);
  }

 private:
  template <class Read>
  void step(Read read) {
    if (!failed(m_status)) m_status = read();
  }
  template <class Read, class Take>
  void step(Read read, Take take) {
    if (failed(m_status)) return;
    m_status = read();
    if (!failed(m_status)) take();
  }
  void angleOf(V7AngleForm form, double& value) {
    std::int32_t stored;
    step([&] { return m_stream.readMiddleEndianInt32(stored); },
         [&] { value = convertV7AngleLongToRadians(stored, form); });
  }

  MsByteStream& m_stream;
  Status m_status = Status::Ok;
};

class MsV7FieldWriter {
 public:
  static constexpr bool kReads = false;
  explicit MsV7FieldWriter(MsByteStream& stream) : m_stream(stream) {}
  Status status() const { return m_status; }

  void byte(std::uint8_t value) {
    step([&] { return m_stream.writeByte(value); });
  }
  void word(std::uint16_t value) {
    step([&] { return m_stream.writeUInt16(value); });
  }
  void integer(std::int32_t value) {
    step([&] { return m_stream.writeMiddleEndianInt32(value); });
  }
  void integer(std::uint32_t value) { integer(static_cast<std::int32_t>(value)); }
  void plainInteger(std::uint32_t value) {
    step([&] { return m_stream.writeUInt32(value); });
  }
  void plainInteger(std::int32_t value) { plainInteger(static_cast<std::uint32_t>(value)); }
  void coordinate(double value) { integer(roundToInt(value)); }
  void plainCoordinate(double value) { plainInteger(roundToInt(value)); }
  void truncated(double value) { integer(truncateToInt(value)); }
  void plainTruncated(double value) { plainInteger(truncateToInt(value)); }
  void scaled(double value) { integer(convertDoubleToV7Scaled(value)); }
  void vax(double value) {
    // The conversion reports every zero as an underflow; plain zeros are common here and no news.
    step([&] { return value == 0.0 ? m_stream.writeRaw64(std::uint64_t{0}) : m_stream.writeVaxDouble(value); });
  }
  void real(double value) {
    step([&] { return m_stream.writeRaw64(value); });
  }
  void scaledAngle(double value) {
    step([&] { return m_stream.writeScaledAngle(value); });
  }
  void angle(double value) { integer(convertRadiansToV7Angle(value)); }
  void signedAngle(double value) { integer(convertRadiansToV7Angle(value, V7AngleForm::SignMagnitude)); }

  template <std::size_t N>
  void bytes(const std::array<std::uint8_t, N>& value) {
    step([&] { return m_stream.writeBytes(value.data(), N); });
  }
  template <std::size_t N>
  void radix50(const KyString& text) {
    std::vector<std::uint16_t> words;
    encodeRadix50(text, words);
    words.resize(N);
    for (std::uint16_t value : words) word(value);
  }
  template <std::size_t N>
  void ansiText(const KyString& text) {
    const std::string narrow = text.toAnsi();
    std::array<std::uint8_t, N> field{};
    std::copy_n(narrow.begin(), std::min(narrow.size(), N), field.begin());
    bytes(field);
  }
  template <class... Fields>
  void bits(Fields... fields) {
    word(packMembers(fields...));
  }
  void zeros(std::uint32_t count) {
    for (; count >= 8; count -= 8) step([&] { return m_stream.writeRaw64(std::uint64_t{0}); });
    for (; count > 0; --count) byte(0);
  }
  void terminatedText(const KyString& text, std::size_t most) {
    const std::string narrow = wideToBytes(text, kProcessPage, most);
    step([&] { return m_stream.writeBytes(narrow.c_str(), static_cast<std::uint32_t>(narrow.size() + 1)); });
  }

 private:
  static std::uint16_t packMembers() { return 0; }
  template <class Member, class... Rest>
  static std::uint16_t packMembers(int width, Member member, Rest... rest) {
    std::uint16_t value = 0;
    if constexpr (!std::is_null_pointer_v<Member>) value = static_cast<std::uint16_t>(*member);
    return packBits16(width, value, 16 - width, packMembers(rest...));
  }
  template <class Write>
  void step(Write write) {
    if (!failed(m_status)) m_status = write();
  }

  MsByteStream& m_stream;
  Status m_status = Status::Ok;
};
