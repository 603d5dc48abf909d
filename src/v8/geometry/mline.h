// Multilines: up to 16 parallel lines along a run of vertices, with caps, joints and gaps. Each has a look of its own,
// which in a drawing only a style can give.
#pragma once

#include "v8/element/graphic_element.h"
#include "v8/tables/mline_style.h"

class KyDbMline;
class MsMLineSegment;
enum class MlineJustification : int;

struct MsMLineBreak {  // a gap in some of the lines; in UORs
  enum LengthType : std::uint16_t { kOrdinary = 0, kFromVertex = 0x8000, kToNextVertex = 0x4000 };
  static constexpr std::uint16_t kAllProfiles = 0xFFFF;

  std::uint16_t profileMask = 0;
  std::uint16_t lengthType = kOrdinary;
  double offset = 0.0;  // from the vertex along its segment
  double length = 0.0;
};

struct MsMLinePoint {
  KyGePoint3d position;              // UORs
  std::vector<MsMLineBreak> breaks;  // on the segment that starts here
};

class MsMLine final : public MsGrElement {
 public:
  explicit MsMLine(bool is3d) : MsGrElement(dgntype::kMLine, is3d) {}

  [[nodiscard]] Status fromElement(const ElementHandle& handle) override;
  [[nodiscard]] Status appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) override;
  // The pattern of a cell's fill, between two lines of a multiline within it.
  [[nodiscard]] Status toDwgFillHatches(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids,
                                        const MsAreaFill& fill) const;

  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;
  [[nodiscard]] Status createElement(EditElementHandle& handle, DgnModelRef& model) override;
  [[nodiscard]] Status toElement(EditElementHandle& handle) override;

  void getRange() override {}  // as the file or the drawing gave it

 private:
  // Which of the lines runs through the vertices. Other values are carried.
  enum class OffsetMode : std::uint32_t { Unset = 0, WorkLine = 1, FirstProfile = 2, LastProfile = 3 };

  void readLook(const ElementHandle& handle, DgnFile& file);
  [[nodiscard]] Status readPoints(const ElementHandle& handle);
  KyGePoint3d toDwg(const MsMLinePoint& point) const;

  double scaleAgainst(const MsMLineLook& style) const;
  bool matchesStyle(const MsMLineStyle* style) const;
  [[nodiscard]] Status findOrCreateVariantStyle(MsDatabase& file, MsMLineStyle*& style) const;
  [[nodiscard]] Status createVariantStyle(MsDatabase& file, MsMLineStyle*& style) const;
  MlineJustification justificationIn(const MsMLineLook& style) const;
  [[nodiscard]] Status applyBreaksToDwg(KyDbMline& mline, const MsMLineLook& style) const;
  void applyBreak(const MsMLineBreak& gap, std::size_t vertex, std::size_t line, MsMLineSegment& segment) const;
  [[nodiscard]] Status buildFillBoundary(const MsAreaFill& fill, MsHatchLoop& loop) const;

  void takeLook(const KyDbMline& mline, const MsMLineLook& style);
  [[nodiscard]] Status takeBreaks(const KyDbMline& mline);
  double segmentLength(std::size_t vertex) const {
    return m_points[vertex].position.distanceTo(m_points[vertex + 1].position);
  }

  bool m_isClosed = false;  // its last point repeats the first then
  OffsetMode m_offsetMode = OffsetMode::Unset;
  double m_capDistance = 0.0;   // only written
  std::uint64_t m_styleId = 0;  // the file's id when it was read, the translator's when it is written
  MsMLineLook m_look;           // filled by the element's own solid fill, whatever its style says
  std::vector<MsMLinePoint> m_points;
  KyGeVector3d m_normal{0.0, 0.0, 1.0};
};
