// Text nodes: texts of several lines, or of one line in several fonts.
#pragma once

#include "core/quaternion.h"
#include "v7/annotation/text.h"

class KyDbMText;

// What text nodes of 2D and 3D files share. Points have z 0 in 2D files.
class MsV7TextNode : public MsV7GrElement {
 public:
  virtual bool is3D() const = 0;
  std::uint8_t getFont() const { return m_font; }
  void setFont(std::uint8_t font) { m_font = font; }  // of the node alone
  std::uint8_t getJustification() const { return m_justification; }
  const KyGePoint3d& getOrigin() const { return m_origin; }  // UORs
  const MsV7TextAttributes& getAttributes() const { return m_attributes; }

  [[nodiscard]] Status read(MsByteStream& stream) override;
  [[nodiscard]] Status write(MsByteStream& stream) override;
  [[nodiscard]] Status readLinkage(std::uint32_t size, std::uint8_t header, std::uint16_t id,
                                   MsByteStream& stream) override;
  [[nodiscard]] Status writeLinkages(MsByteStream& stream) override;
  [[nodiscard]] Status fixWordCounts(MsByteStream& stream, std::uint32_t ownBytes, std::uint32_t linkageBytes,
                                     std::uint32_t componentBytes) override;
  std::uint32_t estimateWords() const override;
  MsV7Split splitIfOversized(MsV7Database& file, MsV7Elements& replacements, MsV7Elements& before) override;
  bool isEmpty() const override { return allChildrenEmpty(); }
  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled, MsBlockStack blocks = {}) override;
  [[nodiscard]] Status toDwgTextNode(std::vector<std::unique_ptr<KyDbEntity>>& entities) override;

 protected:
  MsV7TextNode() : MsV7GrElement(v7::type::kTextNode) {}

  std::uint16_t m_nodeNumber = 0;
  std::uint8_t m_maxLength = 0;
  std::uint8_t m_maxUsed = 0;  // letters of the longest line
  std::uint8_t m_font = 3;
  std::uint8_t m_justification = 0;
  double m_lineSpacing = 0.0;  // UORs
  double m_lengthMultiplier = 0.0;
  double m_heightMultiplier = 0.0;
  KyGePoint3d m_origin;
  MsV7TextAttributes m_attributes;
};

class MsV7TextNode2D final : public MsV7TextNode {
 public:
  MsV7TextNode2D();
  bool is3D() const override { return false; }

 private:
  double m_rotation = 0.0;
  KyGeVector3d m_normal = KyGeVector3d::kUnitZ;
};

class MsV7TextNode3D final : public MsV7TextNode {
 public:
  bool is3D() const override { return true; }

 private:
  MsQuaternion m_orientation{1.0, 0.0, 0.0, 0.0};
};
