// What the line of a design file can be in a drawing: a line, a point, a wide line, a ray or a construction line.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "common/curves/widths.h"
#include "platform/host/geometry/ge.h"
#include "platform/host/runtime/status.h"

class KyDbEntity;
class KyDbPolyline;
class MsByteStream;

// Files keep it in a linkage; other values convert to nothing.
enum class MsLineKind : std::uint32_t { Line = 0, Ray = 2, Xline = 3 };
MsLineKind lineKindOf(const KyDbEntity& entity);

// The body of that linkage. With the kind it keeps the length that the element had: whoever trims a ray in the design
// means the line that he sees.
class MsHostLine {
 public:
  static constexpr std::uint32_t kBytes = 12;

  MsHostLine() = default;
  MsHostLine(const KyDbEntity& entity, const KyGePoint3d& start, const KyGePoint3d& end);  // UORs, here and below
  bool isEndless() const { return m_kind != MsLineKind::Line; }
  MsLineKind kindBetween(const KyGePoint3d& start, const KyGePoint3d& end) const;

  [[nodiscard]] Status read(MsByteStream& stream, std::uint32_t size);
  [[nodiscard]] Status write(MsByteStream& stream) const;

 private:
  MsLineKind m_kind = MsLineKind::Line;
  double m_length = 0.0;  // of the exported element; 0: unknown
};

// A ray from the start, or a construction line with its base half-way. Null for other kinds, and without a direction.
std::unique_ptr<KyDbEntity> createUnboundedLine(MsLineKind kind, const KyGePoint3d& start, const KyGePoint3d& end);

// For one or more points on one line: as level as they allow.
KyGeVector3d normalOfLine(const std::vector<KyGePoint3d>& points);

bool lieOnOneLine(const std::vector<KyGePoint3d>& points);
// The plane in which a closed polyline through these points can lie; false when they lie further from any.
bool findOutlinePlane(const std::vector<KyGePoint3d>& points, KyGeVector3d& normal, double slack = 1e-6);

// Two vertices that both have the widths, as flat to the normal as the line allows.
[[nodiscard]] Status createWideLine(const KyGePoint3d& start, const KyGePoint3d& end, const KyGeVector3d& normal,
                                    const MsWidths& widths, std::unique_ptr<KyDbPolyline>& polyline);
