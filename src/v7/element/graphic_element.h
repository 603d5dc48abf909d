// The base of every element that draws something: the display header, the fill linkages and the line-style modifiers,
// and what carries them between an element and a host entity.
#pragma once

#include <optional>

#include "core/values/line_style_modifiers.h"
#include "v7/element/element.h"
#include "v7/fills/hatch_base.h"

class KyDbHatch;
class KyGeLineSeg2d;
class MsV7HatchLoop;
class MsV7HatchLoops;

namespace v7 {
constexpr std::uint8_t kConstructionClass = 2;
constexpr std::uint8_t kHiddenClass = 5;  // a line that a pattern of other elements follows
}  // namespace v7

using MsV7Fills = std::vector<std::unique_ptr<MsV7HatchBase>>;

class MsV7GrElement : public MsV7Element {
 public:
  ~MsV7GrElement() override;
  static MsV7GrElement* cast(MsV7Element* element) {
    return element && element->isGraphic() ? static_cast<MsV7GrElement*>(element) : nullptr;
  }
  static const MsV7GrElement* cast(const MsV7Element* element) { return cast(const_cast<MsV7Element*>(element)); }

  std::uint16_t getGraphicGroup() const { return m_graphicGroup; }
  void setGraphicGroup(std::uint16_t group) { m_graphicGroup = group; }
  std::uint8_t getElementClass() const { return m_properties & 0xF; }
  void setElementClass(std::uint8_t elementClass) { m_properties = (m_properties & ~0xF) | (elementClass & 0xF); }
  bool isHole() const { return m_properties & kHole; }
  void setHole(bool hole) { setProperty(kHole, hole); }
  bool isGroupedHoleCell() const;  // a cell that is one closed outline with holes
  bool getViewIndependent() const { return m_properties & kViewIndependent; }
  std::uint8_t getLineStyle() const { return m_lineStyle; }
  void setLineStyle(std::uint8_t style) { m_lineStyle = style & 0x7; }
  std::uint8_t getWeight() const { return m_weight; }
  void setWeight(std::uint8_t weight) { m_weight = weight & 0x1F; }
  std::uint8_t getColor() const { return m_color; }
  void setColor(std::uint8_t color) { m_color = color; }
  // Level, class, group, properties and symbology; no linkages and no modifiers.
  void copyHeaderProperties(const MsV7GrElement& from);
  void takeLooks(const MsV7GrElement& from);  // all that, and the line style and how long its dashes are; no widths

  std::uint16_t getSymbologyFlags() const { return m_inherited; }                                     // of celloverride
  std::uint16_t setSymbologyFlags(std::uint16_t flags) { return std::exchange(m_inherited, flags); }  // -> the old ones

  const MsV7Fills& getFillLinkages() const;
  MsV7Fills& fillLinkages();                        // to add to or clear; set the owner of what is added
  const MsV7Fills* getFirstComponentFills() const;  // null unless the first component is graphic
  void setSkipSolidFills(bool skip) { m_skipSolidFills = skip; }
  bool isMask() const;  // filled in the colour of the background, to hide what lies below it
  bool showsOutline() const { return m_color != kBackgroundColor || !isMask(); }

  const MsLineStyleModifiers* getModifiers() const;       // null when the element has none
  MsLineStyleModifiers& modifiers();                      // made when missing
  bool getModifierStyle(std::uint32_t& lineStyle) const;  // the standard ones stand in the element itself
  void setModifierStyle(std::uint32_t lineStyle) { modifiers().lineStyle = lineStyle; }
  void setModifierMode(bool on);
  bool getRotationModifiers(std::array<double, 4>& quaternion) const;
  // In UORs. False without a width, and when the file does not know the custom line style.
  bool getStartWidth(double& width) const;
  bool getEndWidth(double& width) const;
  void setStartWidth(double width);
  void setEndWidth(double width);

  [[nodiscard]] Status read(MsByteStream& stream) override;
  [[nodiscard]] Status write(MsByteStream& stream) override;
  std::uint32_t getLinkageStart() const override;
  [[nodiscard]] Status readLinkage(std::uint32_t size, std::uint8_t header, std::uint16_t id,
                                   MsByteStream& stream) override;
  [[nodiscard]] Status writeLinkages(MsByteStream& stream) override;
  [[nodiscard]] Status fixWordCounts(MsByteStream& stream, std::uint32_t ownBytes, std::uint32_t linkageBytes,
                                     std::uint32_t componentBytes) override;
  std::uint32_t estimateWords() const override;
  bool getReferenceNumber(std::uint32_t& number) const override;
  void collectLineStyles(MsV7LineStyleUse& used, MsV7LineStyleSettings* settings) const override;

  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;
  // Completes, too, what an element class has put into the holder: layer, linetype, weight.
  [[nodiscard]] Status toDwgEntity(std::unique_ptr<KyDbObject>& object) override;
  [[nodiscard]] Status applySymbology(KyDbEntity& entity) const;  // layer, weight and line style, but not the colour
  // For toDwgEntity with an empty holder: the geometry of the one entity that the element becomes, or nothing.
  [[nodiscard]] virtual Status createDwgEntity(std::unique_ptr<KyDbObject>&) const { return Status::Ok; }
  [[nodiscard]] Status applyToDwgObjects(const MsOpenEntities& entities) override;
  [[nodiscard]] Status finishDwgObject(KyDbObject& object) override;
  [[nodiscard]] Status applyColor(KyDbObject& object) const { return applyColor(object, m_color); }
  [[nodiscard]] Status applyColor(KyDbObject& object, std::uint8_t color) const;  // one that only a part of it has
  KyDbObjectId getDwgLayer(MsV7Database& file) const;                             // made when missing
  // The extended data that an export kept, and links to databases.
  [[nodiscard]] virtual Status setDwgProperties(KyDbObject& object);
  void recordLostLinks() const;  // of components that get no entity of their own

  // Gives a new entity the properties of the element and puts it into the drawing.
  [[nodiscard]] Status postDwgEntity(std::unique_ptr<KyDbEntity> entity, KyDbBlockTableRecord& target,
                                     KyDbObjectIdArray& ids);
  // With the outline as its frame.
  [[nodiscard]] Status postMask(const std::vector<KyGePoint3d>& outline, const KyGeVector3d& normal, bool is3D,
                                KyDbBlockTableRecord& target, KyDbObjectIdArray& ids);
  // One host hatch for each fill linkage, around the entity just made. The reference point is in UORs.
  [[nodiscard]] Status createDwgHatches(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids,
                                        const KyGePoint3d& reference);
  // Takes a host tolerance frame apart into texts and lines, which become components. Added is set when one did.
  [[nodiscard]] Status explodeDwgEntity(const KyDbObject* object, bool& added, bool is3D);

  // The outline, for complex elements, cells and hatches. Points of the first two are in UORs, all others are host
  // coordinates. Only the classes that have such a thing answer true or add something.
  virtual bool getStartPoint(KyGePoint3d& point) const;
  virtual bool getEndPoint(KyGePoint3d& point) const;
  virtual double getRounding() const;  // how far the file has moved the points, at most; in UORs
  virtual bool appendVertices(std::vector<KyGePoint3d>& points) const;
  bool collectComponentVertices(std::vector<KyGePoint3d>& points) const;  // all components', or nothing and false
  [[nodiscard]] virtual Status collectHatchLoops(MsV7HatchLoops& loops, KyDbHatch& hatch) const;
  [[nodiscard]] virtual Status appendHatchBoundary(MsV7HatchLoop& loop, KyDbHatch& hatch) const;
  virtual void appendCurvePieces2d(std::vector<KyGeLineSeg2d>& pieces, const KyGeVector3d& normal,
                                   double elevation) const;
  virtual bool getNormal(KyGeVector3d& normal) const;  // +Z unless the class knows better; false: not planar

 protected:
  explicit MsV7GrElement(std::uint8_t type, std::uint8_t level = 0);

  void setModified() { setProperty(kModified, true); }
  std::uint16_t getAttributeIndex() const { return m_attributeIndex; }
  // For classes whose body ends behind the place that the attribute index on file names.
  void setAttributeIndex(std::uint16_t index) { m_attributeIndex = index; }

  [[nodiscard]] Status fixCountsWithComponents(MsByteStream& stream, std::uint32_t ownBytes, std::uint32_t linkageBytes,
                                               std::uint32_t componentBytes);

 private:
  enum Property : std::uint16_t {  // bits of word 16; most are only carried
    kNew = 0x0200,
    kModified = 0x0400,
    kHasAttributes = 0x0800,
    kViewIndependent = 0x1000,
    kPlanar = 0x2000,
    kSnappable = 0x4000,
    kHole = 0x8000,
  };
  void setProperty(Property property, bool set) {
    m_properties = static_cast<std::uint16_t>(set ? m_properties | property : m_properties & ~property);
  }
  bool widthOf(MsLineStyleModifiers::Flag flag, double MsLineStyleModifiers::*member, double& width) const;
  void setWidth(MsLineStyleModifiers::Flag flag, double MsLineStyleModifiers::*member, double width);
  [[nodiscard]] Status readModifiers(std::uint32_t size, MsByteStream& stream);
  [[nodiscard]] Status writeModifiers(MsByteStream& stream) const;
  static double widthInUors(const MsLineStyleModifiers& record, double stored);
  [[nodiscard]] Status applyLineStyle(KyDbEntity& entity, MsV7Database& file) const;

  std::uint16_t m_graphicGroup = 0;
  std::uint16_t m_attributeIndex = 0;
  std::uint16_t m_properties = kNew | kPlanar | kSnappable;
  std::uint8_t m_lineStyle = 0;
  std::uint8_t m_weight = 0;
  std::uint8_t m_color = 0;
  bool m_skipSolidFills = false;
  std::uint16_t m_inherited = 0;
};

// While this lives, what the element draws takes from a reference what the flags say.
class MsV7SymbologyScope {
 public:
  MsV7SymbologyScope(MsV7GrElement& element, std::uint16_t flags)
      : m_element(element), m_saved(element.setSymbologyFlags(flags)) {}
  ~MsV7SymbologyScope() { m_element.setSymbologyFlags(m_saved); }
  MsV7SymbologyScope(const MsV7SymbologyScope&) = delete;
  MsV7SymbologyScope& operator=(const MsV7SymbologyScope&) = delete;

 private:
  MsV7GrElement& m_element;
  std::uint16_t m_saved;
};
