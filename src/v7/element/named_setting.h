// What saved views and coordinate systems of a design have in common: a name of 6 characters, which stands in a
// linkage, and a description of 27.
#pragma once

#include "v7/element/element.h"

class MsV7FieldReader;
class MsV7FieldWriter;

class MsV7NamedSetting : public MsV7Element {
 public:
  const KyString& getName() const { return m_name; }
  void setName(const KyString& name) { m_name = name; }
  const KyString& getDescription() const { return m_description; }
  void setDescription(const KyString& description) { m_description = description; }

  std::uint32_t getLinkageStart() const override;
  [[nodiscard]] Status read(MsByteStream& stream) override;
  [[nodiscard]] Status write(MsByteStream& stream) override;
  [[nodiscard]] Status readLinkage(std::uint32_t size, std::uint8_t header, std::uint16_t id,
                                   MsByteStream& stream) override;
  [[nodiscard]] Status writeLinkages(MsByteStream& stream) override;
  [[nodiscard]] Status fixWordCounts(MsByteStream& stream, std::uint32_t ownBytes, std::uint32_t linkageBytes,
                                     std::uint32_t componentBytes) override;
  std::uint32_t estimateWords() const override;

 protected:
  MsV7NamedSetting(std::uint16_t word16, std::uint16_t word17);  // the last one tells the kinds apart

  virtual void readBody(MsV7FieldReader& reader) = 0;  // behind the description
  virtual void writeBody(MsV7FieldWriter& writer) = 0;
  virtual std::uint32_t bodyWords() const = 0;

 private:
  template <class Io>
  void headFields(Io& io);

  std::uint16_t m_word14 = 0;
  std::uint16_t m_attributeIndex = 0;
  std::uint16_t m_word16;
  std::uint16_t m_word17;
  KyString m_name;
  KyString m_description;
};
