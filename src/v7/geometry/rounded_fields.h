// Angles and quaternions as V7 elements store them: whole units in the body, and behind it a linkage that keeps what
// rounding lost, tied to the body by a check word. The fields of a record (see v7/element/fields.h) serve all walks:
//
//   template <class Io> void fields(Io& io) { io.vax(m_radius); io.angle(m_rotation); io.scaled(m_quaternion[0]); }
#pragma once

#include "v7/element/element.h"
#include "v7/element/fields.h"

class MsV7RoundedReader : public MsV7FieldReader {
 public:
  using MsV7FieldReader::MsV7FieldReader;
  std::uint16_t check() const { return static_cast<std::uint16_t>(m_sum ^ m_sum >> 16); }  // of the rounded words

  void angle(double& value) { value = convertV7AngleLongToRadians(take()); }
  void signedAngle(double& value) { value = convertV7AngleLongToRadians(take(), V7AngleForm::SignMagnitude); }
  void scaled(double& value) { value = convertV7ScaledToDouble(take()); }

 private:
  std::int32_t take() {
    std::int32_t stored = 0;
    integer(stored);
    m_sum ^= static_cast<std::uint32_t>(stored);
    return stored;
  }
  std::uint32_t m_sum = 0;
};

class MsV7RoundedWriter : public MsV7FieldWriter {
 public:
  using MsV7FieldWriter::MsV7FieldWriter;
  std::uint16_t check() const { return static_cast<std::uint16_t>(m_sum ^ m_sum >> 16); }

  void angle(double value) { put(convertRadiansToV7Angle(value)); }
  void signedAngle(double value) { put(convertRadiansToV7Angle(value, V7AngleForm::SignMagnitude)); }
  void scaled(double value) { put(convertDoubleToV7Scaled(value)); }

 private:
  void put(std::int32_t stored) {
    integer(stored);
    m_sum ^= static_cast<std::uint32_t>(stored);
  }
  std::uint32_t m_sum = 0;
};

// Passes over all fields but the rounded ones.
class MsV7RoundedOnly {
 public:
  void vax(double) {}
};

class MsV7FractionLister : public MsV7RoundedOnly {
 public:
  const std::vector<std::uint16_t>& fractions() const { return m_fractions; }
  void angle(double value) { (void)convertRadiansToV7Angle(value, V7AngleForm::TwosComplement, &next()); }
  void signedAngle(double value) { angle(value); }
  void scaled(double value) { (void)convertDoubleToV7Scaled(value, &next()); }

 private:
  std::uint16_t& next() { return m_fractions.emplace_back(); }
  std::vector<std::uint16_t> m_fractions;
};

class MsV7FractionAdder : public MsV7RoundedOnly {
 public:
  explicit MsV7FractionAdder(const MsV7WordList& fractions) : m_fractions(fractions) {}
  void angle(double& value) { value += convertV7AngleToRadians(next()); }
  void signedAngle(double& value) { angle(value); }
  void scaled(double& value) { value += convertV7ScaledToDouble(next()); }

 private:
  double next() {
    return m_next < m_fractions.size() ? static_cast<std::int16_t>(m_fractions[m_next++]) / 32767.0 : 0.0;
  }
  const MsV7WordList& m_fractions;
  std::size_t m_next = 0;
};

// The linkage of a record. The check word is that of the body as last read or written.
template <class Record>
[[nodiscard]] Status readRoundedFractions(std::uint32_t size, MsByteStream& stream, Record& record, std::uint16_t check,
                                          bool& haveFractions) {
  haveFractions = false;
  MsV7WordList fractions;
  if (Status status = MsV7Element::readWordList(size, stream, fractions); failed(status)) return status;
  MsV7FractionLister known;
  record.fields(known);
  const std::size_t count = std::min(fractions.size(), known.fractions().size());
  for (std::size_t i = 0; i < count; ++i) check ^= fractions[i];
  if (check != fractions.storedCheck()) return Status::Ok;  // another program has changed the element since
  haveFractions = true;
  MsV7FractionAdder adder(fractions);
  record.fields(adder);
  return Status::Ok;
}

template <class Record>
[[nodiscard]] Status writeRoundedFractions(MsByteStream& stream, Record& record, std::uint16_t check) {
  MsV7FractionLister lister;
  record.fields(lister);
  return MsV7Element::writeWordListLinkage(stream, lister.fractions(), check);
}
