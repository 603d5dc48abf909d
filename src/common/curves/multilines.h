// What multilines do alike in every design file: the gaps in their lines, and the band between two of them.
// Lengths are those of the drawing.
#pragma once

#include <limits>
#include <span>

#include "platform/host/entities/db_mline.h"
#include "platform/host/geometry/ge_curves.h"

// For each line its place among the elements of the host's style, which sorts them by their offsets.
std::vector<std::size_t> placesInDwgStyle(std::span<const double> offsets);

// The lines of a host multiline from one vertex to the next; a line is known by its place in the style.
class MsMLineSegment {
 public:
  static constexpr double kToTheEnd = std::numeric_limits<double>::infinity();

  // Behind the last vertex of a closed multiline comes the first; that of an open one has a segment without length.
  [[nodiscard]] Status read(const KyDbMline& mline, int vertex);

  std::size_t lineCount() const { return m_lines.size(); }
  double length() const { return m_length; }
  // Where a line meets the miters, counted from the vertex along the segment.
  double lineStart(std::size_t line) const;
  double lineEnd(std::size_t line) const;
  // Counted from lineStart: by turns where it starts and where it stops. Behind the last start it runs to its end.
  std::span<const double> distances(std::size_t line) const;

  // A gap, counted from lineStart. They may come in any order, and overlap.
  void cut(std::size_t line, double from, double to);
  // Lines with gaps get these in the place of their own. A segment without length or width stays as it is.
  [[nodiscard]] Status write(KyDbMline& mline);

 private:
  struct Gap {
    std::size_t line;
    double from, to;
    auto operator<=>(const Gap&) const = default;
  };

  int m_vertex = 0;
  double m_length = 0.0;
  double m_sine = 1.0;  // of the angle between the segment and its first miter
  double m_startCosine = 0.0, m_endCosine = 0.0;
  KyDbMlineParameters m_lines, m_nextLines;
  std::vector<Gap> m_gaps;
};

struct MsMLineBand {
  std::span<const double> offsets;            // of all lines, to the left of the vertices
  std::size_t firstLine = 0, secondLine = 0;  // twice the same is the whole width
  KyGeVector3d normal{0.0, 0.0, 1.0};
};
// Its outline in the plane of a hatch: one ring, or two where the run of vertices comes back to its start. Nothing for
// a line that there is not.
[[nodiscard]] Status appendBandEdges(std::vector<KyGeLineSeg2d>& edges, const std::vector<KyGePoint3d>& vertices,
                                     const MsMLineBand& band, const KyGeVector3d& hatchNormal);
