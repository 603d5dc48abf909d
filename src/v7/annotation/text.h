// Texts of one line. They also are the lines of text nodes.
#pragma once

#include "core/quaternion.h"
#include "v7/annotation/text_attributes.h"
#include "v7/file/graphic_element.h"

class KyDbText;
class KyGiTextStyle;

// What texts of 2D and 3D files share. Points have z 0 in 2D files.
class MsV7Text : public MsV7GrElement {
 public:
  static MsV7Text* cast(MsV7Element* element) {
    return element && element->getType() == v7::type::kText ? static_cast<MsV7Text*>(element) : nullptr;
  }
  static const MsV7Text* cast(const MsV7Element* element) { return cast(const_cast<MsV7Element*>(element)); }
  static std::unique_ptr<MsV7Text> create(bool is3D);

  virtual bool is3D() const = 0;
  std::uint8_t getFont() const { return m_font; }
  void setFont(std::uint8_t font) { m_font = font; }
  std::uint8_t getJustification() const { return m_justification; }
  void setJustification(std::uint8_t justification) { m_justification = justification; }
  const KyString& getText() const { return m_text; }
  void setText(const KyString& text) { m_text = text; }
  // Sets the text from one of a drawing: symbols become the letters that fonts of design files have for them.
  void convertSpecialCharacters(const KyString& text);

  const KyGePoint3d& getOrigin() const { return m_origin; }  // UORs; the lower-left corner
  void setOrigin(const KyGePoint3d& origin) { m_origin = origin; }
  // Of a letter, UORs. Mirrored texts have negative sizes.
  double getLength() const { return m_lengthMultiplier / v7::kTextSizeUnit; }
  double getHeight() const { return m_heightMultiplier / v7::kTextSizeUnit; }
  // As the file stores them.
  double getLengthMultiplier() const { return m_lengthMultiplier; }
  double getHeightMultiplier() const { return m_heightMultiplier; }

  const MsV7TextAttributes& getAttributes() const { return m_attributes; }
  MsV7TextAttributes& attributes() { return m_attributes; }
  void setOleItemNumber(std::uint16_t number) { m_oleItemNumber = number; }  // the text of an OLE frame

  // From a host text that is drawn in a style of its own, such as a part of a tolerance frame.
  [[nodiscard]] Status fromDwgTextWithStyle(const KyDbText& text, const KyGiTextStyle& style, bool& handled,
                                            MsBlockStack blocks = {});
  struct Size {
    KyGePoint2d measured;  // of the line, UORs
    double widthFactor = 1.0;
    bool isVertical = false;
    bool isMirroredInX = false;
    bool isMirroredInY = false;
  };
  virtual void setTextSize(const Size& size) = 0;  // after the rotation; may turn the text and move its origin

  void computeRange() override;
  [[nodiscard]] Status read(MsByteStream& stream) override;
  [[nodiscard]] Status write(MsByteStream& stream) override;
  [[nodiscard]] Status readLinkage(std::uint32_t size, std::uint8_t header, std::uint16_t id,
                                   MsByteStream& stream) override;
  [[nodiscard]] Status writeLinkages(MsByteStream& stream) override;
  std::uint32_t estimateWords() const override;
  MsV7Split splitIfOversized(MsV7Database& file, MsV7Elements& replacements, MsV7Elements& before) override;
  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled, MsBlockStack blocks = {}) override;
  [[nodiscard]] Status applyToDwgEntity(std::unique_ptr<KyDbObject>& object) override;
  [[nodiscard]] Status collectHatchLoops(MsV7HatchLoops& loops, KyDbHatch& hatch) const override;
  [[nodiscard]] Status appendHatchBoundary(MsV7HatchLoop& loop, KyDbHatch& hatch) const override;

 protected:
  explicit MsV7Text(std::uint8_t justification) : MsV7GrElement(v7::type::kText), m_justification(justification) {}
  void setMultipliers(double length, double height);

  // Between the text's own frame (along the line, upwards) and the design's.
  virtual KyGeVector3d toDesign(const KyGeVector3d& vector) const = 0;
  virtual KyGeVector3d toText(const KyGeVector3d& vector) const = 0;

  // The steps of a conversion that differ.
  virtual void placeFrom(const KyDbText& text) = 0;  // origin and rotation
  [[nodiscard]] virtual Status placeIn(KyDbText& text) const = 0;

 private:
  [[nodiscard]] virtual Status readPlace(MsByteStream& stream) = 0;  // the words between sizes and characters
  [[nodiscard]] virtual Status writePlace(MsByteStream& stream) const = 0;
  virtual std::unique_ptr<MsV7Text> makeEmpty() const = 0;
  [[nodiscard]] Status readCharacters(std::uint8_t count, MsByteStream& stream);
  std::string encode() const;
  struct Look;
  [[nodiscard]] Status fromDwgText(const KyDbText& text, const Look& look, bool& handled);

  std::uint8_t m_font = 3;
  std::uint8_t m_justification;
  std::uint8_t m_enterDataCount = 0;
  std::uint16_t m_oleItemNumber = 0;
  double m_lengthMultiplier = 0.0;
  double m_heightMultiplier = 0.0;
  KyGePoint3d m_origin;
  KyString m_text;
  MsV7TextAttributes m_attributes;
};

class MsV7Text2D final : public MsV7Text {
 public:
  MsV7Text2D();
  bool is3D() const override { return false; }
  double getRotation() const { return m_rotation; }
  void setRotation(double rotation) { m_rotation = rotation; }
  void setNormal(const KyGeVector3d& normal) { m_normal = normal; }  // of the host text: decides how sizes are signed
  void setTextSize(const Size& size) override;

 private:
  KyGeVector3d toDesign(const KyGeVector3d& vector) const override;
  KyGeVector3d toText(const KyGeVector3d& vector) const override;
  void placeFrom(const KyDbText& text) override;
  [[nodiscard]] Status placeIn(KyDbText& text) const override;
  [[nodiscard]] Status readPlace(MsByteStream& stream) override;
  [[nodiscard]] Status writePlace(MsByteStream& stream) const override;
  std::unique_ptr<MsV7Text> makeEmpty() const override { return std::make_unique<MsV7Text2D>(); }

  double m_rotation = 0.0;
  KyGeVector3d m_normal = KyGeVector3d::kUnitZ;
};

class MsV7Text3D final : public MsV7Text {
 public:
  MsV7Text3D();
  bool is3D() const override { return true; }
  const MsQuaternion& getOrientation() const { return m_orientation; }
  void setOrientation(const MsQuaternion& orientation) { m_orientation = orientation; }
  void setTextSize(const Size& size) override;

 private:
  KyGeVector3d toDesign(const KyGeVector3d& vector) const override;
  KyGeVector3d toText(const KyGeVector3d& vector) const override;
  void placeFrom(const KyDbText& text) override;
  [[nodiscard]] Status placeIn(KyDbText& text) const override;
  [[nodiscard]] Status readPlace(MsByteStream& stream) override;
  [[nodiscard]] Status writePlace(MsByteStream& stream) const override;
  std::unique_ptr<MsV7Text> makeEmpty() const override { return std::make_unique<MsV7Text3D>(); }

  MsQuaternion m_orientation{1.0, 0.0, 0.0, 0.0};
};
