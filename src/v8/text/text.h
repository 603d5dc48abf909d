// One line of text in one look. It is what a single-line text of the drawing is exported as, and each run of a text
// node. Texts of a file are never read as this class: see text_node.h.
#pragma once

#include "text/format_codes.h"
#include "v8/element/graphic_element.h"
#include "v8/text/text_params.h"
#include "v8/text/text_place.h"

class DgnFile;
class KyDbText;
class KyGiTextStyle;
class MsTextStyle;
struct RunProperties;
struct MsDwgStyleRecord;
struct MsFieldRecord;

class MsText : public MsGrElement {
 public:
  static std::unique_ptr<MsText> create(bool is3d);
  static MsText* cast(MsElement* element) { return dynamic_cast<MsText*>(element); }  // a text node may be of its type
  static const MsText* cast(const MsElement* element) { return dynamic_cast<const MsText*>(element); }
  ~MsText() override;

  std::uint32_t getFont() const { return m_font; }
  void setFont(std::uint32_t font) { m_font = font; }
  std::uint16_t getJustification() const { return m_justification; }
  void setJustification(std::uint16_t justification) { m_justification = justification; }
  // Of a letter, UORs. The halves of a fraction are drawn smaller.
  double getWidth() const { return m_width; }
  double getHeight() const { return m_height; }
  void setSize(double width, double height) { m_width = width, m_height = height; }
  KyGePoint3d getOrigin() const override { return m_place.origin; }
  double getRotation() const;  // of a 2D text
  MsTextPlace& place() { return m_place; }
  const KyString& getText() const { return m_text; }  // of a fraction: its numerator
  void setText(KyString text) { m_text = std::move(text); }
  const MsTextParams& getParams() const { return m_params; }
  MsTextParams& params() { return m_params; }
  void setTextStyle(const MsTextStyle* style) { m_textStyle = style; }

  // What few texts have.
  struct Rare {
    KyString denominator;
    std::optional<MsTextBreak> breakCode;  // that the run of a text node stands for
    bool lineBreak = false;
    std::optional<MsTextParagraph> paragraph;  // that begins with this run, or, on export, behind this break
    std::shared_ptr<const MsFieldRecord> field;
    KyString dwgFieldCode;  // export: the text is the value of this field
  };
  const Rare& getRare() const;
  Rare& rare();

  // Font, size and look of a run or a drawn string of the library.
  void readRunProperties(const RunProperties& run, DgnFile& file);

  [[nodiscard]] Status fromElement(const ElementHandle&) override { return Status::InvalidInput; }
  [[nodiscard]] Status toDwgEntity(std::unique_ptr<KyDbObject>& object) override;

  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;
  // From a host text that was drawn in a style of its own, such as a part of a tolerance frame.
  [[nodiscard]] Status fromDwgText(const KyDbObject* object, const KyGiTextStyle& style, bool& handled);
  void getRange() override;
  [[nodiscard]] Status createElement(EditElementHandle& handle, DgnModelRef& model) override;
  [[nodiscard]] Status toElement(EditElementHandle& handle) override;
  // As the next run of the block.
  [[nodiscard]] Status setRunProperties(TextBlock& block) const;
  void appendFragment(TextBlock& block) const;

 protected:
  explicit MsText(bool is3d);

 private:
  void fillFromDwgText(const KyDbText& text, const MsDwgStyleRecord& style, bool& handled);
  [[nodiscard]] Status applyOrientation(KyDbText& text) const;
  [[nodiscard]] Status alignDwgText(KyDbText& text) const;

  std::uint32_t m_font = 1;
  std::uint16_t m_justification = 0;
  double m_width = 0.0;
  double m_height = 0.0;
  MsTextPlace m_place;
  KyString m_text;
  MsTextParams m_params;
  const MsTextStyle* m_textStyle = nullptr;
  std::shared_ptr<TextBlock> m_textBlock;  // from createElement to toElement
  std::unique_ptr<Rare> m_rare;
};

// A text block in the style of that entry, without any text.
[[nodiscard]] Status createTextBlock(const MsTextStyle* style, const MsTextParams& params, const MsTextPlace& place,
                                     DgnModelRef& model, std::shared_ptr<TextBlock>& block);

class MsText2D final : public MsText {
 public:
  MsText2D() : MsText(false) {}
};

class MsText3D final : public MsText {
 public:
  MsText3D() : MsText(true) {}
};
