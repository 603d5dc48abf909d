// Multilines: parallel lines along a run of vertices, with caps, joints, gaps in single lines and patterns between two
// of them.
#pragma once

#include "v7/annotation/assoc_point.h"
#include "v7/element/graphic_element.h"
#include "v7/multilines/mline_look.h"

class KyDbMline;

// A gap in one line, or in all, on the segment behind a vertex.
struct MsV7MLineBreak {
  static constexpr std::uint16_t kAllLines = 0xFFFF;
  static constexpr std::uint16_t kFromStart = 0x8000;

  std::uint16_t lines = kAllLines;  // by bits
  std::uint16_t flags = 0;
  double offset = 0.0;  // UORs, from the vertex along the segment
  double length = 0.0;

  template <class Io>
  void fields(Io& io) {
    io.word(lines);
    io.word(flags);
    io.plainCoordinate(offset);
    io.plainCoordinate(length);
  }
};

struct MsV7MLineVertex {
  KyGePoint3d point;                          // UORs
  std::optional<MsV7AssocPoint> association;  // gives the point when there is one
  std::vector<MsV7MLineBreak> breaks;
};

class MsV7MLine final : public MsV7GrElement {
 public:
  MsV7MLine() : MsV7GrElement(v7::type::kMLine) {}

  const MsV7MLineLook& getLook() const { return m_look; }
  void setLook(MsV7MLineLook look) { m_look = std::move(look); }
  const std::vector<MsV7MLineVertex>& getVertices() const { return m_vertices; }
  void setVertices(std::vector<MsV7MLineVertex> vertices) { m_vertices = std::move(vertices); }  // the range stays
  std::size_t getProfileCount() const { return m_look.profiles.size(); }
  std::size_t getVertexCount() const { return m_vertices.size(); }
  // All in UORs. False for a line or vertex that there is not, and for one tied to an element that is missing.
  bool getVertexPoint(std::size_t vertex, KyGePoint3d& point) const;
  bool getJointPoint(std::size_t line, std::size_t vertex, KyGePoint3d& point) const;  // of a line with the miter
  bool getPointOnLine(std::size_t line, std::size_t vertex, double distance, KyGePoint3d& point) const;

  void computeRange() override;
  [[nodiscard]] Status read(MsByteStream& stream) override;
  [[nodiscard]] Status write(MsByteStream& stream) override;
  [[nodiscard]] Status writeLinkages(MsByteStream& stream) override;
  std::uint32_t estimateWords() const override;
  void collectLineStyles(MsV7LineStyleUse& used, MsV7LineStyleSettings* settings) const override;

  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;
  [[nodiscard]] Status appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) override;
  // The band between two lines as one loop, for the patterns.
  [[nodiscard]] Status appendHatchBoundary(MsV7HatchLoop& loop, const KyDbHatch& hatch, std::size_t firstLine,
                                           std::size_t secondLine) const;
  using MsV7GrElement::appendHatchBoundary;
  bool getNormal(KyGeVector3d& out) const override { return out = normal(), true; }

 private:
  struct Counts;
  template <class Io>
  void headFields(Io& io, Counts& counts);
  [[nodiscard]] Status readVertices(MsByteStream& stream, const Counts& counts);
  [[nodiscard]] Status readPattern(MsByteStream& stream);
  [[nodiscard]] Status writeVertices(MsByteStream& stream) const;

  KyGeVector3d normal() const;
  std::vector<KyGePoint3d> vertexPoints() const;  // as many as vertices, or none
  [[nodiscard]] Status findOrCreateDwgStyle(KyDbObjectId& style) const;
  [[nodiscard]] Status applyBreaksToDwg(KyDbMline& mline) const;
  [[nodiscard]] Status breaksFromDwg(const KyDbMline& mline);

  MsV7MLineLook m_look;
  std::uint8_t m_version = 0;  // carried; 2 in what this module makes
  std::array<std::int32_t, 3> m_normal{0, 0, 2147483647};
  std::vector<MsV7MLineVertex> m_vertices;
};
