// Settings elements of a V7 design file besides its header: extended control blocks, told apart by a signature, the
// colour table, and two kinds whose body is only carried.
#pragma once

#include "core/design/color_table.h"
#include "v7/element/element.h"

class MsV7ExtendedTcb : public MsV7Element {
 public:
  static constexpr std::uint32_t kHeadBytes = 40;                                        // the signature is at its end
  static constexpr std::uint32_t kLineStyleSettings = 0x4C735463;                        // "cTsL" in the file
  static constexpr std::uint32_t kUpdateSequence = 0x55785463;                           // "cTxU"
  static std::unique_ptr<MsV7ExtendedTcb> createFromSignature(std::uint32_t signature);  // null for others

  [[nodiscard]] Status read(MsByteStream& stream) override;
  [[nodiscard]] Status write(MsByteStream& stream) override;

 protected:
  explicit MsV7ExtendedTcb(std::uint32_t signature);

  bool hasBody(const MsByteStream& stream) const;
  std::uint16_t getBlockSize() const { return m_blockSize; }  // the bytes of the body, as the file has it
  [[nodiscard]] Status writeBlock(MsByteStream& stream, std::uint16_t bodyBytes);

 private:
  std::uint32_t m_signature;
  std::uint16_t m_blockSize = 0;
};

// The custom line styles that multiline styles refer to. Only read.
class MsV7LineStyleSettings final : public MsV7ExtendedTcb {
 public:
  MsV7LineStyleSettings() : MsV7ExtendedTcb(kLineStyleSettings) {}

  std::uint32_t getMLineStartCapStyle() const { return m_further[0]; }
  std::uint32_t getMLineEndCapStyle() const { return m_further[1]; }
  std::uint32_t getMLineJointStyle() const { return m_further[2]; }
  std::uint32_t nextLineStyle();  // the next one of the profiles that is not 0; 0 behind the last

  [[nodiscard]] Status read(MsByteStream& stream) override;
  [[nodiscard]] Status registerWith(MsV7Database& database) override;

 private:
  std::array<std::uint32_t, 16> m_profiles{};
  std::array<std::uint32_t, 3> m_further{};
  std::uint8_t m_cursor = 0;
};

// The order in which the file's references are drawn; number 0 stands for the file itself.
class MsV7UpdateSequence final : public MsV7ExtendedTcb {
 public:
  static constexpr std::uint32_t kRasters = 0xFFFFFFFF;  // the place of raster references, while the list is built

  MsV7UpdateSequence() : MsV7ExtendedTcb(kUpdateSequence) {}

  void append(std::uint32_t number);                  // a second 0, or a second kRasters, in a row is left out
  void normalize();                                   // brings a list built for an export into its stored form
  std::uint32_t indexOf(std::uint32_t number) const;  // a number that is not listed is its own index
  bool getFlag() const { return m_rastersFirst; }
  const std::vector<std::uint32_t>& numbers() const { return m_numbers; }

  [[nodiscard]] Status read(MsByteStream& stream) override;
  [[nodiscard]] Status write(MsByteStream& stream) override;
  [[nodiscard]] Status registerWith(MsV7Database& database) override;

 private:
  std::vector<std::uint32_t> m_numbers;
  bool m_rastersFirst = true;
};

// The file's 256 colours.
class MsV7ColorTable final : public MsV7Element, public MsColorTable {
 public:
  MsV7ColorTable() : MsV7Element(v7::type::kSettings, v7::settings::kColorTable) {}

  void reset() override;  // to the drawing's palette, so that an export keeps its colours

  [[nodiscard]] Status read(MsByteStream& stream) override;
  [[nodiscard]] Status write(MsByteStream& stream) override;
  std::uint32_t estimateWords() const override { return 436; }
  [[nodiscard]] Status registerWith(MsV7Database& database) override;
};

// An element whose body comes back as it was.
class MsV7RawElement : public MsV7Element {
 public:
  [[nodiscard]] Status read(MsByteStream& stream) override;
  [[nodiscard]] Status write(MsByteStream& stream) override;
  std::uint32_t estimateWords() const override { return getWordsToFollow() + 2; }

 protected:
  using MsV7Element::MsV7Element;

 private:
  std::vector<std::uint8_t> m_body;
};

class MsV7Digitizer final : public MsV7RawElement {
 public:
  MsV7Digitizer() : MsV7RawElement(v7::type::kDigitizer) {}
};

class MsV7LevelSymbology final : public MsV7RawElement {
 public:
  MsV7LevelSymbology() : MsV7RawElement(v7::type::kLevelSymbology) {}
};
