// Texts of one line. They also are the lines of text nodes.
#pragma once

#include "v7/annotation/text_attributes.h"
#include "v7/annotation/text_place.h"
#include "v7/element/graphic_element.h"

class KyDbText;
class KyGiTextStyle;

// What texts of 2D and 3D files share, which is nearly everything.
class MsV7Text : public MsV7GrElement {
 public:
  static MsV7Text* cast(MsV7Element* element) {
    return element && element->getType() == v7::type::kText ? static_cast<MsV7Text*>(element) : nullptr;
  }
  static const MsV7Text* cast(const MsV7Element* element) { return cast(const_cast<MsV7Element*>(element)); }
  static std::unique_ptr<MsV7Text> create(bool is3D);

  bool is3D() const { return m_place.is3D(); }
  std::uint8_t getFont() const { return m_font; }
  void setFont(std::uint8_t font) { m_font = font; }
  std::uint8_t getJustification() const { return m_justification; }
  void setJustification(std::uint8_t justification) { m_justification = justification; }
  const KyString& getText() const { return m_text; }
  void setText(const KyString& text) { m_text = text; }
  // Sets the text from one of a drawing: symbols become the letters that fonts of design files have for them.
  void convertSpecialCharacters(const KyString& text);

  // The origin is the lower-left corner whatever the justification; that of vertical text is left of its first letter.
  const KyGePoint3d& getOrigin() const { return m_place.getOrigin(); }  // UORs, z 0 in 2D
  void setOrigin(const KyGePoint3d& origin) { m_place.setOrigin(origin); }
  const MsV7TextPlace& getPlace() const { return m_place; }
  void setPlace(const MsV7TextPlace& place) { m_place = place; }
  // Of a letter, UORs. Mirrored texts have negative sizes.
  double getLength() const { return v7::textSizeOf(m_lengthMultiplier); }
  double getHeight() const { return v7::textSizeOf(m_heightMultiplier); }
  double getLengthMultiplier() const { return m_lengthMultiplier; }  // as stored
  double getHeightMultiplier() const { return m_heightMultiplier; }
  struct Mirrored {
    bool inX = false;  // backwards
    bool inY = false;  // upside down
  };
  // With the place and the direction of the text set: it may have to turn, and vertical text moves its origin from
  // above its letters to their side. Letters too large for the file shrink: a word among others stays on its baseline,
  // a text by itself around the point that it hangs from.
  enum class Shrinks : std::uint8_t { OnBaseline, AroundPoint };
  void setTextSize(double length, double height, Mirrored mirrored, Shrinks shrinks = Shrinks::OnBaseline);
  void setTextSize(double length, double height) { setTextSize(length, height, {}); }
  // Once the size is set: what stands in for a letter can be longer, and the text stays aligned.
  void replaceLostLetters();

  KyGeVector3d getExtent() const;  // from the origin to the opposite corner, in the frame of the text

  const MsV7TextAttributes& getAttributes() const { return m_attributes; }
  MsV7TextAttributes& attributes() { return m_attributes; }
  void setOleItemNumber(std::uint16_t number) { m_oleItemNumber = number; }  // this is the text of an OLE frame

  void computeRange() override;
  [[nodiscard]] Status read(MsByteStream& stream) override;
  [[nodiscard]] Status write(MsByteStream& stream) override;
  [[nodiscard]] Status readLinkage(std::uint32_t size, std::uint8_t header, std::uint16_t id,
                                   MsByteStream& stream) override;
  [[nodiscard]] Status writeLinkages(MsByteStream& stream) override;
  std::uint32_t estimateWords() const override;
  MsV7Split splitIfOversized(MsV7Database& file, MsV7Elements& replacements, MsV7Elements& before) override;

  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;
  // From a host text that is drawn in a style of its own, such as a part of a tolerance frame.
  [[nodiscard]] Status fromDwgTextWithStyle(const KyDbText& text, const KyGiTextStyle& style, bool& handled);
  [[nodiscard]] Status toDwgEntity(std::unique_ptr<KyDbObject>& object) override;
  // The rectangle around the text.
  [[nodiscard]] Status collectHatchLoops(MsV7HatchLoops& loops, KyDbHatch& hatch) const override;
  [[nodiscard]] Status appendHatchBoundary(MsV7HatchLoop& loop, KyDbHatch& hatch) const override;

 protected:
  MsV7Text(bool is3D, std::uint8_t justification)
      : MsV7GrElement(v7::type::kText), m_justification(justification), m_place(is3D) {
    setModified();
  }

 private:
  template <class Io>
  void fields(Io& io, std::uint8_t& byteCount);
  [[nodiscard]] Status takeDwgText(const KyDbText& text, const KyString& string, const KyGiTextStyle& style,
                                   bool& handled);
  KyGeVector3d getAlignmentOffset() const;  // from the origin to the justified point, in the frame of the text
  [[nodiscard]] Status alignDwgText(KyDbText& text) const;
  std::unique_ptr<MsV7Text> copyWithText(const KyString& text) const;

  std::uint8_t m_font = 3;
  std::uint8_t m_justification;
  std::uint8_t m_enterDataCount = 0;
  std::uint16_t m_oleItemNumber = 0;
  double m_lengthMultiplier = 0.0;
  double m_heightMultiplier = 0.0;
  MsV7TextPlace m_place;
  KyString m_text;
  MsV7TextAttributes m_attributes;
};

class MsV7Text2D final : public MsV7Text {
 public:
  MsV7Text2D() : MsV7Text(false, 2) {}
};

class MsV7Text3D final : public MsV7Text {
 public:
  MsV7Text3D() : MsV7Text(true, 0) {}
};
