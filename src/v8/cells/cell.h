// Cells: named groups of elements, each with components of its own that lie where they belong. In a drawing a cell is a
// block with one reference to it, a hatch or an OLE frame. An export makes cells of all that no other element can say.
#pragma once

#include <optional>

#include "v8/element/graphic_element.h"

class KyDbBlockReference;
class KyDbFcf;
class KyDbLeader;
class KyDbMInsertBlock;
class KyDbMLeader;
class KyDbMText;
class KyDbOle2Frame;
class KyGiTextStyle;
class MsDatabase;
class MsTag;

struct MsCellNoteInfo {  // of the cell of a framed text with a leader
  KyString name = L"Note";
  std::uint8_t frame = 0;
  double arrowRatio = 1.0;
  std::array<double, 2> gapRatios{0.5, 0.5};
};

class MsCell final : public MsGrElement {
 public:
  explicit MsCell(bool is3d);
  ~MsCell() override;
  static MsCell* cast(MsElement* element) {
    return element && element->getType() == dgntype::kCell ? dynamic_cast<MsCell*>(element) : nullptr;
  }
  static const MsCell* cast(const MsElement* element) { return cast(const_cast<MsElement*>(element)); }

  const KyString& getName() const { return m_name; }
  void setName(KyString name) { m_name = std::move(name); }
  KyGePoint3d getOrigin() const override { return m_origin; }
  void setOrigin(const KyGePoint3d& origin) { m_origin = origin; }
  bool isOleCell() const { return m_kind == Kind::Ole; }
  bool isAssociativeRegion() const;                   // it follows other elements, and is converted behind them
  bool findsBoundaries() const;                       // export: all that it follows is in the file
  bool boundsFill(const MsElement& component) const;  // when the cell is a filled area
  const MsCellNoteInfo* getNoteInfo() const { return m_noteInfo.get(); }

  bool isEmpty() const override { return allChildrenEmpty(); }
  [[nodiscard]] Status getHatchLoopCurves(KyDbHatch& hatch, MsHatchLoop& loop) const override;
  void strokeToSegments(std::vector<KyGeLineSeg2d>& segments, const KyGeVector3d& normal,
                        double elevation) const override;

  [[nodiscard]] Status fromElement(const ElementHandle& handle) override;
  [[nodiscard]] Status readChildren(const ElementHandle& handle) override;
  [[nodiscard]] Status appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) override;
  // Where references are bound into the drawing, cells and shared cells shrink to a point with their normal.
  [[nodiscard]] static Status toDwgPoint(MsGrElement& element, const KyGeVector3d& normal, KyDbBlockTableRecord& target,
                                         KyDbObjectIdArray& ids);
  bool dependenciesResolvable() override;
  [[nodiscard]] Status postProcessDependencies() override;

  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;
  // From a copy that the matrix has moved, and which knows nothing of the leader that ends at the original.
  [[nodiscard]] Status fromDwgCopy(const KyDbEntity& copy, const KyDbEntity& original, const KyGeMatrix3d& matrix,
                                   bool& handled);
  [[nodiscard]] Status resolveDependencies() override;
  [[nodiscard]] Status createElement(EditElementHandle& handle, DgnModelRef& model) override;
  [[nodiscard]] Status toElement(EditElementHandle& handle) override;
  [[nodiscard]] Status addChildElements(EditElementHandle& handle) override;

 private:
  enum class Kind : std::uint8_t { Plain, Note, Ole, Region };
  struct Region {
    MsElements boundaries;             // export: the closed loops; the edges of open ones are the children
    std::vector<std::uint64_t> roots;  // what it follows: ids of the file on import, of the translator on export
  };

  // ---- cell.cpp, cell_import.cpp
  [[nodiscard]] Status readNoteChildren(const ElementHandle& handle);
  [[nodiscard]] Status readRegion(const ElementHandle& handle);
  [[nodiscard]] Status toDwgFilledArea(MsDatabase& file, KyDbBlockTableRecord& target, KyDbObjectIdArray& ids);
  [[nodiscard]] Status findOrMakeBlock(MsDatabase& file, bool hasHatch, KyGeMatrix3d& turn, KyDbObjectId& block,
                                       std::vector<MsTag*>& tags);
  [[nodiscard]] Status toDwgReference(MsDatabase& file, KyDbBlockTableRecord& target, KyDbObjectIdArray& ids);

  // ---- region.cpp
  bool getGroupedHoleFill(const MsAreaFill*& fill) const;  // whether it is one solid with its holes; the solid's fill
  bool isFilled() const;
  bool findFillPlane(MsFillPlace& place) const;
  [[nodiscard]] Status toDwgHatches(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids);
  bool followsOneOutline() const;
  KyDbObjectId findDwgBoundary(KyDbObjectId block, const MsDatabase& file) const;  // the entity that it became
  [[nodiscard]] Status createAssocRegionElement(EditElementHandle& handle, DgnModelRef& model);

  // ---- hatch_export.cpp
  [[nodiscard]] Status fromDwgHatch(const KyDbHatch& hatch);
  [[nodiscard]] Status readHatchFill(const KyDbHatch& hatch, MsAreaFill& fill) const;
  [[nodiscard]] Status addClosedLoop(const KyDbHatch& hatch, int index);
  [[nodiscard]] Status addOpenLoop(const KyDbHatch& hatch, int index);

  // ---- cell_export.cpp
  // The leader is the one that ends at the entity, or null.
  [[nodiscard]] Status fillFrom(const KyDbEntity& entity, const KyDbLeader* leader, bool& handled);
  [[nodiscard]] Status addContents(const KyDbEntity& entity, const KyDbLeader* leader, MsDatabase& file);
  void parseNoteBlockName();  // of a note: its name can hold the note's settings
  [[nodiscard]] Status fromDwgBlockReference(const KyDbBlockReference& reference, MsDatabase& file);
  [[nodiscard]] Status fromDwgMInsert(const KyDbMInsertBlock& array, MsDatabase& file);
  [[nodiscard]] Status fromDwgMLeader(const KyDbMLeader& leader);
  [[nodiscard]] Status fromDwgMText(const KyDbMText& text, const KyDbLeader* leader);
  [[nodiscard]] Status fromDwgMline(const KyDbEntity& multiline);
  [[nodiscard]] Status fromDwgRegion(const KyDbEntity& region);
  [[nodiscard]] Status fromDwgOle(const KyDbOle2Frame& frame);
  void fromDwgFcf(const KyDbFcf& frame, const KyDbLeader* leader);
  void fromDwgByCapture(const KyDbEntity& entity);
  [[nodiscard]] Status addPart(const KyDbEntity& part, const KyDbEntity& owner);
  [[nodiscard]] Status addParts(const std::vector<std::unique_ptr<KyDbObject>>& parts, const KyDbEntity& owner);
  MsGrElement* addDrawnPart(const KyDbEntity& part, const KyGiTextStyle* style);
  bool addLeaderPart(std::unique_ptr<MsGrElement> part, const KyDbLeader& leader);
  bool connectLeader(const KyDbLeader& leader, const KyArray<KyGePoint3d>& box, double width,
                     const KyGeVector3d& normal);

  Kind m_kind = Kind::Plain;
  KyString m_name;
  KyString m_description;
  KyGePoint3d m_origin;
  KyGeMatrix3d m_matrix;  // the components are turned, mirrored and scaled by it already
  std::unique_ptr<Region> m_region;
  std::unique_ptr<MsCellNoteInfo> m_noteInfo;
};
