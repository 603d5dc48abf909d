// Elements whose body is a counted list of points: line strings, shapes, curves and the poles of B-splines.
#pragma once

#include "v7/element/graphic_element.h"
#include "v7/geometry/coordinates.h"

namespace v7 {  // the most that a line string or shape may hold, with fractions and without
constexpr std::size_t vertexLimit(bool is3D) { return is3D ? 65 : 97; }
constexpr std::size_t kWholeVertexLimit = 101;
}  // namespace v7

template <class Point>
class MsV7PointList : public MsV7GrElement {
 public:
  std::size_t getVertexCount() const { return m_points.size(); }
  Point getVertexAt(std::size_t index) const { return index < m_points.size() ? m_points[index] : Point(); }
  const PooledVector<Point>& points() const { return m_points; }        // UORs
  void appendVertex(const Point& point) { m_points.push_back(point); }  // the range stays, here and below
  void setPoints(PooledVector<Point> points) { m_points = std::move(points); }
  void takeVertices(PooledVector<Point> points);  // of a line string or shape, which may have no room for fractions

  void computeRange() override;
  [[nodiscard]] Status read(MsByteStream& stream) override;  // a count that is too large is cut to the points at hand
  [[nodiscard]] Status write(MsByteStream& stream) override;
  [[nodiscard]] Status readLinkage(std::uint32_t size, std::uint8_t header, std::uint16_t id,
                                   MsByteStream& stream) override;
  [[nodiscard]] Status writeLinkages(MsByteStream& stream) override;
  std::uint32_t estimateWords() const override;
  double getRounding() const override { return roundingOfV7Points(m_keepsFractions); }

 protected:
  explicit MsV7PointList(std::uint8_t type) : MsV7GrElement(type) {}
  bool hasTooManyVertices() const {
    return m_points.size() > (m_keepsFractions ? v7::vertexLimit(kAxes<Point> == 3) : v7::kWholeVertexLimit);
  }

 private:
  PooledVector<Point> m_points;
  std::uint16_t m_check = 0;     // over the coordinates as last read or written
  bool m_keepsFractions = true;  // an element of another program comes back without them
};
