// The base of every wrapper of a V8 element, and the protocol by which the drivers convert one in either direction.
// Lengths are in resolution units (UORs). This room also holds what all wrappers share: symbology (graphic_element.h),
// fills (area_fill.h), linkages (linkage.h, dependency.h), the factories, and the small wrappers without geometry.
#pragma once

#include <memory>
#include <span>
#include <vector>

#include "core/session/posting.h"
#include "platform/system/memory.h"
#include "v8/element/element_types.h"

class DgnModelRef;
struct DgnElementData;
class EditElementHandle;
class ElementHandle;
class KyDbHatch;
class KyGeLineSeg2d;
class MsByteStream;
class MsElement;
class MsHatchLoop;
struct MsAreaFill;
struct MsFeatureRecord;
struct MsFillPlace;
struct MsXDataValue;

using MsElements = PooledVector<std::unique_ptr<MsElement>>;

struct MsDatabaseLinkage {
  std::uint16_t entityNumber = 0;
  std::int64_t link = 0;
  bool operator==(const MsDatabaseLinkage&) const = default;
};

class MsElement : public MsPostedElement, public Pooled {
 public:
  ~MsElement() override;
  MsElement(const MsElement&) = delete;
  MsElement& operator=(const MsElement&) = delete;

  // The factories. Null: there is no wrapper for it, or the entity is not exported.
  static std::unique_ptr<MsElement> createForType(std::uint32_t type, bool is3d);
  static std::unique_ptr<MsElement> createForEntity(const KyDbObject* object, bool is3d);
  static std::unique_ptr<MsElement> createForTableType(std::uint32_t type, std::uint32_t kind);
  // Made by its type and filled, linkages included; null when it has no wrapper or cannot be read. The flag serves
  // elements that are not graphic, and so do not tell.
  static std::unique_ptr<MsElement> createFromElement(const ElementHandle& handle, bool is3dModel = false);

  std::uint32_t getType() const { return m_type; }
  void setType(std::uint32_t type) { m_type = static_cast<std::uint16_t>(type); }
  // The translator's id is the key of the file's maps, 0 until the wrapper is registered; the other one is the file's.
  std::uint64_t getElementId() const { return m_elementId; }
  void setElementId(std::uint64_t id) { m_elementId = id; }
  std::uint64_t getDgnElementId() const { return m_dgnElementId; }
  void setDgnElementId(std::uint64_t id) { m_dgnElementId = id; }
  std::uint32_t getLevelId() const { return m_levelId; }
  void setLevelId(std::uint32_t id) { m_levelId = id; }
  bool isGraphic() const { return m_graphic; }
  void setGraphic(bool graphic) { m_graphic = graphic; }
  bool isComplexHeader() const { return m_complexHeader; }  // the file says that it has components
  void setComplexHeader(bool header) { m_complexHeader = header; }
  bool isComponent() const { return m_component; }
  void setComponent(bool component) { m_component = component; }
  bool getHeaderFlag31() const { return m_deleted; }  // the file says that it is deleted

  virtual std::size_t getChildCount() const { return m_children.size(); }
  virtual std::size_t getComponentCount() const;            // all descendants
  virtual MsElement* getChild(std::size_t index) const;     // null past the last
  virtual void addChild(std::unique_ptr<MsElement> child);  // null is ignored
  bool removeChild(const MsElement& child);                 // deletes it; false when there is none
  MsElements releaseChildren();
  void expectComponents(std::size_t count);  // by an export that filled the element, a table or a group of views
  virtual bool isEmpty() const { return false; }
  bool allChildrenEmpty() const;

  // What only the wrapper holds, and linkages carry.
  std::span<const MsXDataValue> getXDataItems() const;
  void addXDataItem(MsXDataValue item);
  std::span<const MsDatabaseLinkage> getDatabaseLinkages() const;
  void addDatabaseLinkage(const MsDatabaseLinkage& linkage);
  const MsFeatureRecord* getDatabaseLink() const;  // null when the element has none
  void setDatabaseLink(const MsFeatureRecord& record);

  // ---- From an element of the file. A handle that holds none gives InvalidInput.
  [[nodiscard]] virtual Status fromElement(const ElementHandle& handle);   // the header, then readChildren
  [[nodiscard]] virtual Status readChildren(const ElementHandle& handle);  // readChildElements
  // A child that cannot be read is left out; the components of one without a wrapper become direct children.
  [[nodiscard]] Status readChildElements(const ElementHandle& handle);
  [[nodiscard]] Status readDescrComponents(const ElementHandle& handle);
  [[nodiscard]] Status readExposedChildren(const ElementHandle& handle);  // one of the two, as its handler allows
  [[nodiscard]] Status readUserDataLinkages(const ElementHandle& handle);
  // Gets the body of every user-data linkage; what is not read is passed over.
  [[nodiscard]] virtual Status readExtraData(MsByteStream& stream, std::uint16_t linkageId);

  // ---- To a drawing, beside what posting asks of every element.
  [[nodiscard]] virtual Status updateDwgRecord(KyDbObject& record);   // one that the drawing had already
  [[nodiscard]] Status finishDwgObject(KyDbObject& object) override;  // extended data: now, or when its handles exist

  // An element that answers false waits for others, and is post-processed at the end of the space.
  virtual bool dependenciesResolvable();
  [[nodiscard]] virtual Status postProcessDependencies();
  [[nodiscard]] Status applyXDataToDwg(KyDbObject& object) const;

  // ---- From a drawing: fills the wrapper from a host object. It was taken when handled is set.
  [[nodiscard]] virtual Status fromDwgEntity(const KyDbObject* object, bool& handled);
  // When all entities have their wrappers: takes over extended data and hyperlinks, the children's too.
  [[nodiscard]] virtual Status resolveDependencies();

  // ---- To an element of the file: these three, each when the one before succeeded, are buildElement.
  [[nodiscard]] virtual Status createElement(EditElementHandle& handle, DgnModelRef& model);  // base: NotAvailable
  [[nodiscard]] virtual Status toElement(EditElementHandle& handle);                          // addChildElements
  [[nodiscard]] virtual Status writeExtraData(EditElementHandle& handle);
  [[nodiscard]] Status buildElement(EditElementHandle& handle, DgnModelRef& model);
  // A child that cannot be built is left out.
  [[nodiscard]] virtual Status addChildElements(EditElementHandle& handle);
  // To be called once the element is in its model: the wrapper, its children and the current file learn the new ids.
  void recordWrittenIds(const ElementHandle& handle);
  // The stream holds the body. InvalidInput: it is empty or too long.
  [[nodiscard]] static Status appendUserDataLinkage(EditElementHandle& handle, std::uint16_t linkageId,
                                                    MsByteStream& body);

  // ---- The outline, for cells, complex elements and hatches. Only the classes that have such a thing add something.
  virtual KyGePoint3d getOrigin() const { return {}; }
  // Host coordinates in the plane of the hatch. A closed element appends a loop of its own to the hatch instead.
  [[nodiscard]] virtual Status getHatchLoopCurves(KyDbHatch& hatch, MsHatchLoop& loop) const;
  virtual void strokeToSegments(std::vector<KyGeLineSeg2d>& segments, const KyGeVector3d& normal,
                                double elevation) const;
  // A hatch for the solid or gradient part of the fill and one for its pattern; their ids go behind the others.
  [[nodiscard]] Status createFillHatches(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids, const MsAreaFill& fill,
                                         const MsFillPlace& place) const;
  static bool putHatchesFirst(KyDbObjectIdArray& ids);  // false: there is nothing but hatches

  // ---- No conversion calls these.
  std::unique_ptr<MsElement> removeChildAt(std::size_t index);  // null past the last
  bool removeChildById(std::uint64_t elementId);                // deletes the first that has it
  std::size_t getExpectedComponentCount() const;                // 0 for what was read from an element
  std::size_t decrementExpectedComponentCount();                // answers what is left
  virtual bool isComplete() const { return getComponentCount() == getExpectedComponentCount(); }
  // The header alone, as it stands in a file: there the id is the translator's. Of a graphic element also whether it
  // is 3D.
  [[nodiscard]] Status readHeader(MsByteStream& stream);

 protected:
  explicit MsElement(std::uint32_t type = 0, std::uint32_t levelId = v8::kDefaultLevel);

 private:
  friend class MsGrElement;

  [[nodiscard]] Status applyXDataOrWait(KyDbObject& object) const;

  void takeHeader(const DgnElementData& data);

  struct Extras;  // what few elements have
  Extras& extras();

  std::uint16_t m_type;
  bool m_graphic : 1 = false;
  bool m_complexHeader : 1 = false;
  bool m_component : 1 = false;
  bool m_deleted : 1 = false;
  bool m_hasDisplayHeader : 1 = false;  // it is an MsGrElement, whatever the file says
  bool m_wasAppended : 1 = false;       // to the element of its parent
  std::uint32_t m_levelId;
  std::uint64_t m_elementId = 0;
  std::uint64_t m_dgnElementId = 0;
  MsElements m_children;
  std::unique_ptr<Extras> m_extras;
};
