// Complex chains and shapes: elements that consist of others, which follow them in the file.
#pragma once

#include "v7/element/graphic_element.h"

namespace v7 {
// Components are apart when the file can tell it (fractions of coordinates have 15 bits) and the drawing too.
constexpr double kSmallestGap = 1e-4;  // UORs
}  // namespace v7

class MsV7ComplexGraphBase : public MsV7GrElement {
 public:
  virtual bool isClosed() const = 0;
  bool is3D() const { return m_is3D; }

  [[nodiscard]] Status read(MsByteStream& stream) override;
  // A component that has no looks of its own takes those of the header: some programs write them there alone.
  [[nodiscard]] Status readChild(MsByteStream& stream, bool is3D, MsV7Element*& child) override;
  [[nodiscard]] Status write(MsByteStream& stream) override;
  [[nodiscard]] Status fixWordCounts(MsByteStream& stream, std::uint32_t ownBytes, std::uint32_t linkageBytes,
                                     std::uint32_t componentBytes) override;
  std::uint32_t estimateWords() const override { return MsV7GrElement::estimateWords() + 6; }
  // Into complex chains, of a shape too.
  MsV7Split splitIfOversized(MsV7Database& database, MsV7Elements& replacements, MsV7Elements& before) override;
  bool isEmpty() const override { return allChildrenEmpty(); }

  // One polyline where the components allow it, else a block of them with a reference, else one by one.
  [[nodiscard]] Status appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) override;
  bool appendVertices(std::vector<KyGePoint3d>& points) const override { return collectComponentVertices(points); }
  [[nodiscard]] Status collectHatchLoops(MsV7HatchLoops& loops, KyDbHatch& hatch) const override;  // one loop
  [[nodiscard]] Status appendHatchBoundary(MsV7HatchLoop& loop, KyDbHatch& hatch) const override;
  void appendCurvePieces2d(std::vector<KyGeLineSeg2d>& pieces, const KyGeVector3d& normal,
                           double elevation) const override;

  // Whether a component starts elsewhere than the one before it ends; before the first one comes the last. In UORs.
  struct Gap {
    KyGePoint3d start, end;
  };
  std::optional<Gap> getComponentGap(std::size_t component) const;
  KyGePoint3d getFirstPoint() const;  // UORs

 protected:
  MsV7ComplexGraphBase(std::uint8_t type, bool is3D) : MsV7GrElement(type), m_is3D(is3D) {}

 private:
  [[nodiscard]] Status passOverZeroWords(MsByteStream& stream, std::uint32_t start);
  std::optional<KyGeLineSeg2d> componentGapSegment(std::size_t component, const KyGeVector3d& normal) const;

  bool findPlane(KyGeVector3d& normal) const;  // false: the components lie in none, or in many
  // Of straight components that meet, and the vertex at which each starts; no points where one is anything else.
  std::vector<KyGePoint3d> joinStraightComponents(std::vector<int>& firstVertices) const;
  bool needsBlock() const;
  [[nodiscard]] Status toDwgInSpace(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids);  // without a plane
  [[nodiscard]] Status toDwgPolyline(const KyGeVector3d& normal, KyDbBlockTableRecord& target, KyDbObjectIdArray& ids);
  [[nodiscard]] Status toDwgBlockReference(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids);
  // The one entity for all components: dimensions look there for each of them.
  [[nodiscard]] Status postWhole(std::unique_ptr<KyDbEntity> entity, const std::vector<int>& firstVertices,
                                 KyDbBlockTableRecord& target, KyDbObjectIdArray& ids);
  enum class Part : std::uint8_t { OfBlock, OfDrawing };
  [[nodiscard]] Status importComponents(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids, Part part);

  bool m_is3D;
};
