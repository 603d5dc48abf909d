// Text nodes: texts of several lines, or of one line in several fonts.
#pragma once

#include "v7/annotation/text.h"

class KyDbMText;
struct KyDbMTextFragment;
struct MsNodeParagraph;
struct MsParagraphLayout;

// What text nodes of 2D and 3D files share, which is nearly everything. The components are the texts.
class MsV7TextNode : public MsV7GrElement {
 public:
  bool is3D() const { return m_place.is3D(); }
  std::uint8_t getFont() const { return m_font; }
  void setFont(std::uint8_t font) { m_font = font; }  // of the node alone
  std::uint8_t getJustification() const { return m_justification; }
  const KyGePoint3d& getOrigin() const { return m_place.getOrigin(); }  // UORs, z 0 in 2D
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

  // From a paragraph text, or a single line that one element cannot show.
  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;
  // One paragraph text, or the texts one by one where it could not show them.
  [[nodiscard]] Status toDwgEntities(MsDwgEntities& entities) override;
  [[nodiscard]] Status applyToDwgObjects(const MsOpenEntities& entities) override;

 protected:
  explicit MsV7TextNode(bool is3D) : MsV7GrElement(v7::type::kTextNode), m_place(is3D) {
    if (!is3D) setModified();
  }

 private:
  template <class Io>
  void fields(Io& io, std::uint16_t& wordsToFollow);
  const MsV7Text* text(std::size_t index) const { return MsV7Text::cast(getChild(index)); }
  std::unique_ptr<MsV7TextNode> copyWithoutTexts() const;
  void hangFrom(const MsV7Text& first);

  [[nodiscard]] Status takeDwgMText(const KyDbMText& mtext, const KyDbEntity& entity, bool& handled);
  [[nodiscard]] Status makeV7TextsFromFragments(const std::vector<KyDbMTextFragment>& fragments,
                                                MsV7TextPlace::Seen seen, const KyDbEntity& entity);
  std::unique_ptr<MsV7Text> makeV7TextFromFragment(const KyDbMTextFragment& fragment, MsV7TextPlace::Seen seen) const;

  bool fitsOneMText() const;
  KyGePoint3d getParagraphOrigin() const;
  MsNodeParagraph getParagraph() const;
  [[nodiscard]] Status toDwgTexts(MsDwgEntities& entities);
  [[nodiscard]] Status toDwgMText(const MsParagraphLayout& layout, MsDwgEntities& entities);
  KyString getDwgContents(const MsParagraphLayout& layout) const;
  int getColumn() const;                             // 0 left, 1 centre, 2 right
  KyGeVector3d mirrored(KyGeVector3d vector) const;  // between the frame of the text and what a reader sees
  static KyString getDwgChange(const MsV7Text& before, const MsV7Text& next);

  std::uint16_t m_nodeNumber = 0;
  std::uint8_t m_maxLength = 0;
  std::uint8_t m_maxUsed = 0;  // letters of the longest text
  std::uint8_t m_font = 3;
  std::uint8_t m_justification = 0;
  double m_lineSpacing = 0.0;       // UORs between the letters of two lines
  double m_lengthMultiplier = 0.0;  // of a letter, as stored
  double m_heightMultiplier = 0.0;
  MsV7TextPlace m_place;
  MsV7TextAttributes m_attributes;
};

class MsV7TextNode2D final : public MsV7TextNode {
 public:
  MsV7TextNode2D() : MsV7TextNode(false) {}
};

class MsV7TextNode3D final : public MsV7TextNode {
 public:
  MsV7TextNode3D() : MsV7TextNode(true) {}
};
