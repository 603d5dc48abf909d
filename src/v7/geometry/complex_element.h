// Complex chains and shapes: elements that consist of others, which follow them in the file.
#pragma once

#include "v7/file/graphic_element.h"

class MsV7ComplexGraphBase : public MsV7GrElement {
 public:
  virtual bool isClosed() const = 0;
  bool is3D() const { return m_is3D; }

  [[nodiscard]] Status read(MsByteStream& stream) override;
  [[nodiscard]] Status write(MsByteStream& stream) override;
  [[nodiscard]] Status fixWordCounts(MsByteStream& stream, std::uint32_t ownBytes, std::uint32_t linkageBytes,
                                     std::uint32_t componentBytes) override;
  std::uint32_t estimateWords() const override { return MsV7GrElement::estimateWords() + 6; }
  bool isEmpty() const override { return allChildrenEmpty(); }
  bool appendVertices(std::vector<KyGePoint3d>& points) const override { return collectComponentVertices(points); }

 protected:
  MsV7ComplexGraphBase(std::uint8_t type, bool is3D) : MsV7GrElement(type), m_is3D(is3D) {}

 private:
  bool m_is3D;
};

class MsV7ComplexChain final : public MsV7ComplexGraphBase {
 public:
  explicit MsV7ComplexChain(bool is3D) : MsV7ComplexGraphBase(v7::type::kComplexChain, is3D) {}
  bool isClosed() const override { return false; }
};

class MsV7ComplexShape final : public MsV7ComplexGraphBase {
 public:
  explicit MsV7ComplexShape(bool is3D) : MsV7ComplexGraphBase(v7::type::kComplexShape, is3D) {}
  bool isClosed() const override { return true; }
};
