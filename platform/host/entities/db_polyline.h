// The three kinds of polyline. The lightweight one holds plain vertices in its plane; the other two hold vertex
// objects.
#pragma once

#include "platform/host/entities/db_parts.h"

enum class SegmentType : int { Line = 0, Arc = 1, Coincident = 2, Point = 3, Empty = 4 };

// Vertices are 2D points in the plane of normal and elevation, each with the data of the segment that starts there:
// bulge = tan(sweep / 4), positive counter-clockwise, and start and end width. Setting the normal keeps the 2D points.
class KyDbPolyline : public KyDbCurve {
  KYDB_OBJECT(KyDbPolyline, KyDbCurve)
  KYDB_PROPERTIES((KyDbNormal, normal, setNormal), (double, elevation, setElevation, 0.0),
                  (double, thickness, setThickness, 0.0))
  KyDbPolyline() = default;
  explicit KyDbPolyline(int vertexCount) { m_points.reserve(static_cast<std::size_t>(vertexCount)); }  // room only

  int numVerts() const { return static_cast<int>(m_points.size()); }
  // An index of numVerts() appends. Widths of -1 mean the constant width, or 0.
  Status addVertexAt(int index, const KyGePoint2d& point, double bulge = 0.0, double startWidth = -1.0,
                     double endWidth = -1.0, int identifier = 0);
  Status getPointAt(int index, KyGePoint2d& point) const;  // in the plane
  Status getPointAt(int index, KyGePoint3d& point) const;  // in the world
  [[nodiscard]] Status setPointAt(int index, const KyGePoint2d& point);
  Status getBulgeAt(int index, double& bulge) const;
  [[nodiscard]] Status setBulgeAt(int index, double bulge);
  Status getWidthsAt(int index, double& startWidth, double& endWidth) const;
  [[nodiscard]] Status setWidthsAt(int index, double startWidth, double endWidth);
  Status getConstantWidth(double& width) const;         // NotApplicable when widths differ anywhere
  [[nodiscard]] Status setConstantWidth(double width);  // of all vertices, and of later ones
  bool hasWidth() const;                                // any vertex has a width above 0
  bool hasBulges() const;
  bool isOnlyLines() const { return !hasBulges(); }
  void minimizeMemory();

  bool isClosed() const override { return m_closed; }
  Status setClosed(bool closed) {
    m_closed = closed;
    return Status::Ok;
  }
  bool hasPlinegen() const { return m_plinegen; }  // the linetype runs on across vertices
  Status setPlinegen(bool plinegen) {
    m_plinegen = plinegen;
    return Status::Ok;
  }

  // Asked for every vertex: the last one answers the closing segment when closed, Point when open.
  SegmentType segType(int index) const;
  Status getLineSegAt(int index, KyGeLineSeg3d& segment) const;  // in the world
  Status getLineSegAt(int index, KyGeLineSeg2d& segment) const;  // in the plane
  Status getArcSegAt(int index, KyGeCircArc2d& arc) const;       // in the plane, clockwise for a negative bulge
  // Straight segments with mitred corners: the same vertices in the same order, the distance to the right of the
  // running direction (seen with the normal upwards), so a copy at -d lies on a multiline's element of offset d.
  Status offsetCopies(double distance, std::vector<std::unique_ptr<KyDbPolyline>>& copies) const;

  // Mirrored in its plane, a normal of +Z stays +Z. CannotTransform when arcs would not stay arcs.
  Status transformBy(const KyGeMatrix3d& matrix) override;
  Status getGeomExtents(KyDbExtents& extents) const override;
  Status explode(std::vector<std::unique_ptr<KyDbObject>>& parts) const override;  // lines and arcs
  bool isPlanar() const override { return true; }
  Status plane(KyGePlane& plane, Planarity& kind) const override;
  void planeMatrix(KyGeMatrix3d& matrix) const override;
  Status startParam(double& parameter) const override;
  Status endParam(double& parameter) const override;
  Status getPointAtParam(double parameter, KyGePoint3d& point) const override;
  Status getParamAtPoint(const KyGePoint3d& point, double& parameter) const override;
  bool worldDraw(KyGiWorldDraw* draw) const override;
  void visitFields(KyDbFields& fields) override;

 protected:
  std::vector<double> strokeParameters() const override;
  KyGeVector3d derivativeAt(double parameter) const override;

 private:
  void appendStrokes(int index, std::vector<double>& parameters) const;  // those behind the segment's start
  struct Widths {
    double start = 0.0;
    double end = 0.0;
    void visitFields(KyDbFields& fields);
  };
  struct Segment {
    KyGePoint2d start, end;
    double bulge;
    KyGePoint2d pointAt(double fraction) const;
    KyGeVector2d derivativeAt(double fraction) const;
  };
  bool has(int index) const { return index >= 0 && index < numVerts(); }
  int segmentCount() const;  // the closing one too
  Segment segmentAt(int index) const;
  Segment segmentAtParam(double parameter, double& fraction) const;
  KyDbArc arcOf(const Segment& segment) const;  // counter-clockwise, so perhaps from the segment's end to its start

  // Bulges, widths and identifiers stay empty until a vertex has one that is not 0 or the constant width.
  PooledVector<KyGePoint2d> m_points;
  std::vector<double> m_bulges;
  std::vector<Widths> m_widths;
  std::vector<int> m_identifiers;
  double m_constantWidth = 0.0;
  bool m_closed = false;
  bool m_plinegen = false;
};

enum class VertexType : int { Plain = 0, SplineControl = 1, SplineFit = 2, CurveFit = 3 };

class KyDb2dVertex : public KyDbObject {  // position in the polyline's plane
  KYDB_OBJECT(KyDb2dVertex, KyDbObject)
  KYDB_ONLY_PROPERTIES((KyGePoint3d, position, setPosition), (double, bulge, setBulge, 0.0),
                       (double, startWidth, setStartWidth, 0.0), (double, endWidth, setEndWidth, 0.0),
                       (VertexType, vertexType, setVertexType, VertexType::Plain))
  KyDb2dVertex() = default;
  explicit KyDb2dVertex(const KyGePoint3d& position, double bulge = 0.0, double startWidth = 0.0, double endWidth = 0.0)
      : m_position(position), m_bulge(bulge), m_startWidth(startWidth), m_endWidth(endWidth) {}
};

class KyDb3dPolylineVertex : public KyDbObject {  // position in the world
  KYDB_OBJECT(KyDb3dPolylineVertex, KyDbObject)
  KYDB_ONLY_PROPERTIES((KyGePoint3d, position, setPosition), (VertexType, vertexType, setVertexType, VertexType::Plain))
  KyDb3dPolylineVertex() = default;
  explicit KyDb3dPolylineVertex(const KyGePoint3d& position) : m_position(position) {}
};

class KyDbVertexIterator {  // erased vertices are left out
 public:
  explicit KyDbVertexIterator(const KyDbPartList& vertices) : m_vertices(vertices) { skipErased(); }
  bool done() const { return m_index >= m_vertices.length(); }
  void step() {
    ++m_index;
    skipErased();
  }
  KyDbObjectId vertexId() const { return m_vertices.idAt(m_index); }  // null when the polyline is not resident
  KyDbObject* vertex() const { return m_vertices.looseAt(m_index); }  // the vertex itself then

 private:
  void skipErased();
  const KyDbPartList& m_vertices;
  int m_index = 0;
};

// The curve that is seen runs through the computed vertices of a fitted polyline, else through all: that curve has the
// parameters, lengths and extents, and the control vertices only lead it.
class KyDbVertexPolyline : public KyDbCurve {
  KYRX_CLASS(KyDbVertexPolyline, KyDbCurve)
  bool isClosed() const override { return m_closed; }
  Status setClosed(bool closed) { return m_closed = closed, Status::Ok; }
  std::unique_ptr<KyDbVertexIterator> vertexIterator() const {
    return std::make_unique<KyDbVertexIterator>(m_vertices);
  }
  virtual std::unique_ptr<KyDbCurve> outline() const = 0;  // the curve that is seen, with plain points

  Status getGeomExtents(KyDbExtents& extents) const override { return outline()->getGeomExtents(extents); }
  bool isPlanar() const override { return outline()->isPlanar(); }
  Status plane(KyGePlane& plane, Planarity& kind) const override { return outline()->plane(plane, kind); }
  Status startParam(double& parameter) const override { return outline()->startParam(parameter); }
  Status endParam(double& parameter) const override { return outline()->endParam(parameter); }
  Status getPointAtParam(double parameter, KyGePoint3d& point) const override;
  Status getParamAtPoint(const KyGePoint3d& point, double& parameter) const override;
  Status distanceAtParam(double parameter, double& distance) const override;
  Status paramAtDistance(double distance, double& parameter) const override;
  void strokePoints(std::vector<KyGePoint3d>& points) const override { outline()->strokePoints(points); }
  bool worldDraw(KyGiWorldDraw* draw) const override { return outline()->worldDraw(draw); }
  void visitFields(KyDbFields& fields) override;
  void visitParts(const std::function<void(KyDbPart&)>& visit) override { m_vertices.visitParts(visit); }

 protected:
  std::vector<double> strokeParameters() const override { return strokeParametersOf(*outline()); }
  KyGeVector3d derivativeAt(double parameter) const override { return derivativeOf(*outline(), parameter); }

  KyDbPartList m_vertices;
  bool m_closed = false;
};

enum class Polyline2dType : int { Simple = 0, CurveFit = 1, Quadratic = 2, Cubic = 3 };

class KyDb2dPolyline : public KyDbVertexPolyline {
  KYDB_OBJECT(KyDb2dPolyline, KyDbVertexPolyline)
  KYDB_ONLY_PROPERTIES((Polyline2dType, polyType, setPolyType, Polyline2dType::Simple), (KyDbNormal, normal, setNormal),
                       (double, elevation, setElevation, 0.0), (double, thickness, setThickness, 0.0),
                       (double, defaultStartWidth, setDefaultStartWidth, 0.0),
                       (double, defaultEndWidth, setDefaultEndWidth, 0.0),
                       (bool, isLinetypeGenerationOn, setLinetypeGenerationOn, false))
  Status appendVertex(std::unique_ptr<KyDb2dVertex>& vertex);  // taken over on Ok
  Status openVertex(KyDb2dVertex*& vertex, KyDbObjectId id, OpenMode mode) const;
  KyGePoint3d vertexPosition(const KyDb2dVertex& vertex) const;  // in the world
  // Makes all vertices control vertices and adds those of the curve: cubic, or quadratic when polyType says so or there
  // are fewer than 4. A second call computes it anew.
  Status splineFit();
  std::unique_ptr<KyDbCurve> outline() const override;  // a KyDbPolyline

  Status transformBy(const KyGeMatrix3d& matrix) override;
  Status explode(std::vector<std::unique_ptr<KyDbObject>>& parts) const override;
  void planeMatrix(KyGeMatrix3d& matrix) const override { outline()->planeMatrix(matrix); }
};

enum class Polyline3dType : int { Simple = 0, Quadratic = 1, Cubic = 2 };

class KyDb3dPolyline : public KyDbVertexPolyline {
  KYDB_OBJECT(KyDb3dPolyline, KyDbVertexPolyline)
  KYDB_ONLY_PROPERTIES((Polyline3dType, polyType, setPolyType, Polyline3dType::Simple))
  KyDb3dPolyline() = default;
  KyDb3dPolyline(Polyline3dType type, const std::vector<KyGePoint3d>& points, bool closed);
  Status appendVertex(std::unique_ptr<KyDb3dPolylineVertex>& vertex);  // taken over on Ok
  Status openVertex(KyDb3dPolylineVertex*& vertex, KyDbObjectId id, OpenMode mode) const;
  Status splineFit();
  std::unique_ptr<KyDbCurve> outline() const override;  // a KyDbSpline of degree 1

  Status transformBy(const KyGeMatrix3d& matrix) override;
  Status explode(std::vector<std::unique_ptr<KyDbObject>>& parts) const override;
};
