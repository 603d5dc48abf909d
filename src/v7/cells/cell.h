// Cells: named groups of elements, each with components of its own. In a drawing a cell is a block with one reference
// to it. An export makes cells of everything that no other element can say.
#pragma once

#include "v7/element/graphic_element.h"

struct MsV7BlockAttribute;

class MsV7Cell : public MsV7GrElement {
 public:
  static std::unique_ptr<MsV7Cell> create(bool is3D);
  bool is3D() const { return m_is3D; }
  const KyString& getName() const { return m_name; }
  void setName(KyString name) { m_name = std::move(name); }  // a file keeps six characters
  const KyGePoint3d& getOrigin() const { return m_origin; }  // UORs; z is 0 in a 2D file
  void setOrigin(const KyGePoint3d& origin) { m_origin = origin; }
  const KyGeMatrix3d& getTransform() const { return m_transform; }  // the components have it already
  // The extent of the components, measured from the origin.
  const KyGePoint3d& getLocalLow() const { return m_localLow; }
  const KyGePoint3d& getLocalHigh() const { return m_localHigh; }
  // A cell can stand for an embedded object, which lies in the file's OLE storage under a number from 1 on.
  std::uint16_t getOleItem() const { return m_oleItem; }
  bool isOleFrame() const { return m_isOleFrame; }
  void setOleItem(std::uint16_t number) { m_isOleFrame = true, m_oleItem = number; }

  void computeRange() override;
  [[nodiscard]] Status read(MsByteStream& stream) override;
  [[nodiscard]] Status write(MsByteStream& stream) override;
  [[nodiscard]] Status readLinkage(std::uint32_t size, std::uint8_t header, std::uint16_t id,
                                   MsByteStream& stream) override;
  [[nodiscard]] Status writeLinkages(MsByteStream& stream) override;
  [[nodiscard]] Status fixWordCounts(MsByteStream& stream, std::uint32_t ownBytes, std::uint32_t linkageBytes,
                                     std::uint32_t componentBytes) override;
  std::uint32_t estimateWords() const override;
  MsV7Split splitIfOversized(MsV7Database& database, MsV7Elements& replacements, MsV7Elements& before) override;
  bool isEmpty() const override { return allChildrenEmpty(); }
  [[nodiscard]] Status collectHatchLoops(MsV7HatchLoops& loops, KyDbHatch& hatch) const override;
  void appendCurvePieces2d(std::vector<KyGeLineSeg2d>& pieces, const KyGeVector3d& normal,
                           double elevation) const override;

  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;
  [[nodiscard]] Status appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) override;

 protected:
  explicit MsV7Cell(bool is3D) : MsV7GrElement(v7::type::kCell), m_is3D(is3D) {}

 private:
  template <class Io>
  void fields(Io& io);

  KyGePoint3d getDwgOrigin() const;
  [[nodiscard]] Status importAsPoint(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids);
  [[nodiscard]] Status findOrMakeBlock(MsV7Database& file, KyGeMatrix3d& turn, KyDbObjectId& block,
                                       std::vector<MsV7BlockAttribute>& attributes);

  [[nodiscard]] Status fillFrom(const KyDbEntity& entity, MsV7Database& file, bool& handled);
  [[nodiscard]] Status fromDwgHatch(const KyDbHatch& hatch, bool& handled);
  [[nodiscard]] Status takeGradientColor(const KyDbHatch& hatch);
  [[nodiscard]] Status createFilledShape(const KyDbHatch& hatch, int loop, std::unique_ptr<MsV7GrElement>& made) const;
  [[nodiscard]] Status addSolidLoops(const KyDbHatch& hatch, bool& handled);
  [[nodiscard]] Status addFilledGroup(const KyDbHatch& hatch, const std::vector<int>& loops, int cutsLeft);
  bool isNamedByExport() const;  // its contents have no name in the drawing that it came from
  bool isSolidHatch() const;     // what an export made of one
  [[nodiscard]] Status toDwgSolidHatch(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids);
  MsV7Elements cutHatch();
  [[nodiscard]] Status addPatternLines(const KyDbHatch& hatch, bool& handled);
  [[nodiscard]] Status fromDwgOleFrame(const KyDbObject& frame, bool& handled);
  [[nodiscard]] Status toDwgOleFrame(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids);

  bool m_is3D;
  bool m_isOleFrame = false;
  std::uint16_t m_oleItem = 0;
  std::uint16_t m_classMap = 1;
  std::array<std::uint16_t, 4> m_levelMap{1, 0, 0, 0};  // carried like the class map; nothing reads them
  KyString m_name;
  KyGePoint3d m_localLow;
  KyGePoint3d m_localHigh;
  KyGePoint3d m_origin;
  KyGeMatrix3d m_transform;
};

class MsV7Cell2D final : public MsV7Cell {
 public:
  MsV7Cell2D() : MsV7Cell(false) {}
};

class MsV7Cell3D final : public MsV7Cell {
 public:
  MsV7Cell3D() : MsV7Cell(true) {}
  bool appendVertices(std::vector<KyGePoint3d>& points) const override { return collectComponentVertices(points); }
  bool getNormal(KyGeVector3d& normal) const override;  // the first component's
};
