// The base of every wrapper that draws something: display header, thickness, line-style modifiers and area fill, and
// what carries them between an element and a host entity. A class makes its geometry first and then calls these.
#pragma once

#include <array>
#include <utility>

#include "core/values/line_style_modifiers.h"
#include "v8/element/element.h"

struct MsElementRange {  // in whole UORs, by axis
  std::array<std::int64_t, 3> low{-1048576, -1048576, -1048576};
  std::array<std::int64_t, 3> extent{4194304, 4194304, 4194304};

  // Cut toward zero. Coordinates that no file can hold are limited, so that low plus extent is always a number.
  static MsElementRange between(const KyGePoint3d& low, const KyGePoint3d& high);
  static MsElementRange around(std::span<const KyGePoint3d> points);  // all 0 without any
  KyGePoint3d lowPoint() const;
  KyGePoint3d highPoint() const;
};

class MsGrElement : public MsElement {
 public:
  static MsGrElement* cast(MsElement* element) {
    return element && element->m_hasDisplayHeader ? static_cast<MsGrElement*>(element) : nullptr;
  }
  static const MsGrElement* cast(const MsElement* element) { return cast(const_cast<MsElement*>(element)); }

  std::uint32_t getGraphicGroup() const { return m_graphicGroup; }
  void setGraphicGroup(std::uint32_t group) { m_graphicGroup = group; }
  std::int32_t getPriority() const { return m_priority; }
  std::uint8_t getElementClass() const { return m_properties & kClass; }
  void setElementClass(std::uint8_t value) { m_properties = (m_properties & ~kClass) | (value & kClass); }
  bool isInvisible() const { return m_properties & kInvisible; }
  void setInvisible(bool invisible) { setProperty(kInvisible, invisible); }
  bool isUnseen() const;  // by itself or by its class
  bool is3d() const { return m_properties & k3d; }
  void set3d(bool is3d) { setProperty(k3d, is3d); }
  bool getPropertyFlag12() const { return m_properties & kFlag12; }  // of cells: their components are by block
  void setPropertyFlag12(bool set) { setProperty(kFlag12, set); }
  bool isHole() const { return m_properties & kHole; }  // of a point string: its points are not joined
  void setHole(bool hole) { setProperty(kHole, hole); }

  std::int32_t getLineStyle() const { return m_lineStyle; }
  void setLineStyle(std::int32_t style) { m_lineStyle = style; }
  std::uint32_t getWeight() const { return m_weight; }
  void setWeight(std::uint32_t weight) { m_weight = weight; }
  std::uint32_t getColor() const { return m_color; }
  void setColor(std::uint32_t color) { m_color = color; }
  // Level, class, colour, line style and how long its dashes are, weight, priority, and whether it is hidden.
  void takeLooks(const MsGrElement& from);
  std::uint16_t getSharedCellOverrides() const { return m_overrides; }  // of celloverride
  std::uint16_t setSharedCellOverrides(std::uint16_t word) { return std::exchange(m_overrides, word); }  // -> old one

  const MsElementRange& range() const { return m_range; }
  void setRange(const MsElementRange& range) { m_range = range; }
  std::int64_t getRangeExtentX() const { return m_range.extent[0]; }
  std::int64_t getRangeExtentY() const { return m_range.extent[1]; }
  std::int64_t getRangeExtentZ() const { return m_range.extent[2]; }
  virtual void getRange();                              // works it out; the base takes it around the children
  virtual bool countsForRange() const { return true; }  // in that of its parent: endless lines do not
  virtual bool getStartPoint(KyGePoint3d& point) const;
  virtual bool getEndPoint(KyGePoint3d& point) const;

  // All three in UORs; false when the element has none.
  bool getThickness(double& thickness) const;
  void setThickness(double thickness);
  bool getStartWidth(double& width) const;
  void setStartWidth(double width);
  bool getEndWidth(double& width) const;
  void setEndWidth(double width);
  bool getLineStyleRotation(std::array<double, 4>& quaternion) const;
  const MsLineStyleModifiers* getModifiers() const;  // null when the element has none
  MsLineStyleModifiers& modifiers();                 // made when missing
  void setDashesRunOn();                             // across the vertices

  MsAreaFill* getAreaFill() const;  // null when the element has none
  MsAreaFill& getOrCreateAreaFill();
  bool showsOutline() const;  // not that of a mask in the same colour
  void removeAreaFill();
  [[nodiscard]] Status readAssocRegionSeeds(const ElementHandle& handle);  // InvalidInput: it is no region
  std::span<const KyGePoint3d> getSeedPoints() const;

  [[nodiscard]] Status fromElement(const ElementHandle& handle) override;
  [[nodiscard]] Status readExtraData(MsByteStream& stream, std::uint16_t linkageId) override;
  [[nodiscard]] Status toElement(EditElementHandle& handle) override;
  [[nodiscard]] Status writeExtraData(EditElementHandle& handle) override;

  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;
  void inheritLevelFromOwner(const KyDbEntity& entity, const KyDbEntity& owner);  // when the entity is on layer "0"

  // Completes the entity that a class has put into the holder, as applySymbology does.
  [[nodiscard]] Status toDwgEntity(std::unique_ptr<KyDbObject>& object) override;
  // Visibility, layer, linetype and weight. The colour follows when the entity is in the drawing.
  [[nodiscard]] Status applySymbology(KyDbEntity& entity) const;
  [[nodiscard]] Status applyColorToEntity(KyDbObject& object) const;
  [[nodiscard]] Status applyToDwgObjects(const MsOpenEntities& entities) override;
  [[nodiscard]] Status finishDwgObject(KyDbObject& object) override;
  // Gives a new entity the symbology of the element and posts it.
  [[nodiscard]] Status postDwgEntity(std::unique_ptr<KyDbEntity> entity, KyDbBlockTableRecord& target,
                                     KyDbObjectIdArray& ids);
  // The hatches of the element's own fill, if it has one; those that would cover the outline go before it.
  [[nodiscard]] Status postFillHatches(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids,
                                       const MsFillPlace& place) const;

 protected:
  explicit MsGrElement(std::uint32_t type, bool is3d = false);

 private:
  enum Property : std::uint16_t { kClass = 0xF, kInvisible = 0x80, k3d = 0x800, kFlag12 = 0x1000, kHole = 0x8000 };
  void setProperty(Property property, bool set) {
    m_properties = static_cast<std::uint16_t>(set ? m_properties | property : m_properties & ~property);
  }
  void setModifiers(const MsLineStyleModifiers& record);

  std::uint32_t m_graphicGroup = 0;
  std::int32_t m_priority = 0;
  std::int32_t m_lineStyle = 0;
  std::uint32_t m_weight = 0;
  std::uint32_t m_color = 0;
  std::uint16_t m_properties = 0;
  std::uint16_t m_overrides = 0;
  std::uint8_t m_sharedModifiers = 0;  // which of those that hold no value, from 1
  MsElementRange m_range;
};

// The layer that was made for the level, or its companion for construction elements. Without one: layer "0".
[[nodiscard]] Status setEntityLayerForLevel(KyDbEntity& entity, std::uint32_t levelId, bool isConstruction);
