// Texts that the library keeps as text blocks. Every text and text node of a file is read as one, with a component
// text for each run, and becomes a paragraph text. Exported as one are paragraph texts, and single lines with fields or
// several fonts.
#pragma once

#include "platform/host/database/db_object.h"
#include "v8/text/text.h"

class DgnFont;
class KyDbMText;
class MsDatabase;
class MsShape;
class MsTextRunRecord;
struct DgnTextRun;

class MsTextNode : public MsGrElement {
 public:
  static std::unique_ptr<MsTextNode> create(bool is3d, std::uint32_t type = dgntype::kTextNode);
  static MsTextNode* cast(MsElement* element) { return dynamic_cast<MsTextNode*>(element); }
  static const MsTextNode* cast(const MsElement* element) { return dynamic_cast<const MsTextNode*>(element); }
  ~MsTextNode() override;

  bool isComplete() const override { return true; }  // nobody counts its runs
  std::uint32_t getFont() const { return m_font; }   // read: of the last run, its big font if it has one
  std::uint16_t getJustification() const { return m_justification; }
  KyGePoint3d getOrigin() const override { return m_place.origin; }
  const MsTextParams& getParams() const { return m_params; }
  const MsTextParagraph& getParagraph() const { return m_paragraph; }  // the first
  double getTextHeight() const { return m_textHeight; }
  bool wrapsLines() const { return m_isAlongElement || m_documentWidth > 1.0; }
  DgnModelRef* getModel() const { return m_model; }  // that it was read from
  const MsText* getRun(std::size_t index) const { return MsText::cast(getChild(index)); }

  // ---- From a file.
  [[nodiscard]] Status fromElement(const ElementHandle& handle) override;
  [[nodiscard]] Status readTextBlock(const TextBlock& block, DgnFile& file);
  // A dimension shows the words: sizes in the contents count from its text height, and the first letters say their
  // font.
  void setForDimension(double textHeight) { m_textHeight = textHeight, m_isForDimension = true; }
  bool isForDimension() const { return m_isForDimension; }
  // Some fonts have fractions as single letters: those become "1/2".
  static KyString mapFractionChar(const KyString& text, const DgnFont& font);

  // ---- To a drawing.
  [[nodiscard]] Status toDwgEntities(MsDwgEntities& entities) override;
  [[nodiscard]] Status toDwgMText(std::unique_ptr<KyDbMText>& mtext);  // NothingMade without runs
  [[nodiscard]] Status applyToDwgObjects(const MsOpenEntities& entities) override;

  // ---- From a drawing.
  // Both before fromDwgEntity.
  void setFieldLinks(bool makeLinks) { m_fieldLinks = makeLinks; }  // whether an export records an MsFieldLink
  void setForOneBlock() { m_isForOneBlock = true; }  // never a cell: whoever asks places the text himself
  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;
  void getRange() override;

  // ---- To a file: a text node, or a cell of single lines where a text block cannot place the words.
  [[nodiscard]] Status createElement(EditElementHandle& handle, DgnModelRef& model) override;
  [[nodiscard]] Status toElement(EditElementHandle& handle) override;
  [[nodiscard]] Status toTextBlocks(std::vector<std::shared_ptr<TextBlock>>& blocks, DgnModelRef& model);  // appends

 protected:
  MsTextNode(std::uint32_t type, bool is3d);

 private:
  // What only a text from a drawing has.
  struct Export {
    std::vector<std::unique_ptr<MsText>> runs;  // breaks too
    const MsTextStyle* style = nullptr;
    std::uint32_t color = 0;  // of the entity: runs that have it follow the node's
    bool isCell = false;
    std::unique_ptr<MsGrElement> mask;  // behind the texts of a cell
    MsElements piece;                   // the one text that a cell would hold; it is written in its place
    std::shared_ptr<TextBlock> block;   // from createElement to toElement
  };

  [[nodiscard]] Status readTextElement(const ElementHandle& handle, DgnFile& file);
  MsText& readRun(const DgnTextRun& run, DgnFile& file);
  void adjustSingleLineOrigin();

  [[nodiscard]] Status applyTextStyle(KyDbMText& mtext) const;
  [[nodiscard]] Status applyBackground(KyDbMText& mtext) const;
  [[nodiscard]] Status applyOrientation(KyDbMText& mtext) const;
  [[nodiscard]] Status applyContents(KyDbMText& mtext) const;

  [[nodiscard]] Status takeDwgMText(const KyDbMText& mtext, const KyDbEntity& entity, const MsDwgStyleRecord& style,
                                    bool& handled);
  [[nodiscard]] Status takeBackground(const KyDbMText& mtext);
  [[nodiscard]] Status maskCell(const KyDbMText& mtext, const MsTextBackground& background);
  [[nodiscard]] Status wipeBehind(const std::vector<KyGePoint3d>& corners);  // in the colour of the view
  [[nodiscard]] Status fillBehind(const std::vector<KyGePoint3d>& corners, const KyDbMText& mtext);
  void linkFields(MsDatabase& file);
  bool needsExportCell(const KyString& contents, const MsTextRunRecord& record) const;
  void addPiece(std::unique_ptr<MsGrElement> piece);
  [[nodiscard]] Status exportAsCell(EditElementHandle& handle, DgnModelRef& model);
  void passOnColor();
  void setParagraphProperties(TextBlock& block, const MsTextParagraph& paragraph) const;
  [[nodiscard]] Status buildTextBlock(DgnModelRef& model, std::shared_ptr<TextBlock>& block);

  std::uint32_t m_font = 1;
  std::uint16_t m_justification = 1;
  bool m_isAlongElement = false;
  bool m_fieldLinks = true;
  bool m_isForOneBlock = false;
  bool m_isForDimension = false;
  bool m_isExploded = false;
  MsTextParagraph m_paragraph;
  double m_textHeight = 2000.0;
  double m_documentWidth = 1.0;  // where lines wrap; up to 1: nowhere
  double m_nominalHeight = 1.0;
  MsTextPlace m_place;
  MsTextParams m_params;  // style, direction, mirroring and background
  DgnModelRef* m_model = nullptr;
  std::unique_ptr<Export> m_export;
};

class MsTextNode2D final : public MsTextNode {
 public:
  explicit MsTextNode2D(std::uint32_t type = dgntype::kTextNode) : MsTextNode(type, false) {}
};

class MsTextNode3D final : public MsTextNode {
 public:
  explicit MsTextNode3D(std::uint32_t type = dgntype::kTextNode) : MsTextNode(type, true) {}
};
