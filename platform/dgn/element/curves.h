// Lines, line strings, shapes, arcs, ellipses, curves, B-splines and chains of them: reading their geometry, and making
// them. Coordinates of 2D elements have z = 0.
#pragma once

#include "platform/dgn/element/area_fill.h"
#include "platform/dgn/element/body.h"

constexpr std::size_t kMaxDgnVertices = 5000;

using DgnPoints = PooledVector<KyGePoint3d>;

enum class CurvePrimitiveType : std::uint8_t {
  None,
  Line,
  LineString,
  Arc,
  BsplineCurve,
  InterpolationCurve,
  AkimaCurve,
  PointString,
};

// Each reader answers null for a primitive of another type.
class ICurvePrimitive : public DgnElementBody {
 public:
  const ICurvePrimitive* asCurve() const final { return this; }
  virtual CurvePrimitiveType GetCurvePrimitiveType() const = 0;
  virtual std::span<const KyGePoint3d> GetPoints() const { return {}; }  // of the four types that are points
  const DgnPoints* GetLineStringCP() const { return pointsOf(CurvePrimitiveType::LineString); }
  const DgnPoints* GetPointStringCP() const { return pointsOf(CurvePrimitiveType::PointString); }
  const DgnPoints* GetAkimaCurveCP() const { return pointsOf(CurvePrimitiveType::AkimaCurve); }
  virtual const _dEllipse3d* GetArcCP() const { return nullptr; }
  virtual const MSBsplineCurve* GetBsplineCurveCP() const { return nullptr; }
  virtual const MSInterpolationCurve* GetInterpolationCurveCP() const { return nullptr; }

 private:
  virtual const DgnPoints* pointsOf(CurvePrimitiveType) const { return nullptr; }
};

// The primitives of one element, which it keeps alive: its own, or those of a chain's components.
class CurveVector {
 public:
  explicit CurveVector(ElementRefPtr element);
  std::size_t size() const { return m_own ? 1 : m_components.size(); }
  const ICurvePrimitive* operator[](std::size_t index) const;  // null past the last
  const ICurvePrimitive* front() const { return (*this)[0]; }
  CurvePrimitiveType HasSingleCurvePrimitive() const;  // None for several
  bool IsClosedPath() const;                           // shapes, complex shapes, ellipses; never an arc

 private:
  ElementRefPtr m_element;
  const ICurvePrimitive* m_own;
  std::vector<const ICurvePrimitive*> m_components;
};

// A buffer of points, or of one ellipse that is to become an element.
class GPArray {
 public:
  bool GetPoint(KyGePoint3d& point, std::size_t index) const;
  std::span<const KyGePoint3d> GetLineString() const { return m_points; }  // a closing point too, when it was given
  void Add(const _dEllipse3d& ellipse) { m_ellipse = ellipse; }
  // A full ellipse becomes type 15, any other an arc.
  [[nodiscard]] DgnLibraryStatus ToElement(EditElementHandle& out, bool is3d, DgnModelRef* model) const;

 private:
  friend struct ICurvePathQuery;
  DgnPoints m_points;
  std::optional<_dEllipse3d> m_ellipse;
};

struct ICurvePathQuery : IHandlerInterface {
  static std::optional<CurveVector> ElementToCurveVector(const ElementHandle& handle);
  static std::optional<CurveVector> GetCurveVector(const ElementHandle& handle) { return ElementToCurveVector(handle); }
  [[nodiscard]] static DgnLibraryStatus AddToGPArray(GPArray& array, const CurveVector& curves);  // their points
};

// A curve element (type 11) that reports other geometry is made as that geometry, and then given its type.
struct CurvePathHandler : DisplayHandler, ICurvePathQuery {};

struct LineHandler : CurvePathHandler {
  static DgnLibraryStatus CreateLineElement(EditElementHandle& out, const KyGePoint3d& start, const KyGePoint3d& end,
                                            bool is3d, DgnModelRef* model);
};

// These four take 1 to kMaxDgnVertices points and keep them as given.
struct LineStringHandler : CurvePathHandler {
  static DgnLibraryStatus CreateLineStringElement(EditElementHandle& out, std::span<const KyGePoint3d> points,
                                                  bool is3d, DgnModelRef* model);
};
struct PointStringHandler : CurvePathHandler {
  static DgnLibraryStatus CreatePointStringElement(EditElementHandle& out, std::span<const KyGePoint3d> points,
                                                   bool is3d, DgnModelRef* model);
};
struct CurveHandler : CurvePathHandler {
  static DgnLibraryStatus CreateCurveElement(EditElementHandle& out, std::span<const KyGePoint3d> points, bool is3d,
                                             DgnModelRef* model);
};
struct ShapeHandler : CurvePathHandler, IAreaFillPropertiesEdit {
  static DgnLibraryStatus CreateShapeElement(EditElementHandle& out, std::span<const KyGePoint3d> points, bool is3d,
                                             DgnModelRef* model);
};

struct ArcHandler : CurvePathHandler {
  static DgnLibraryStatus CreateArcElement(EditElementHandle& out, const KyGePoint3d& centre, double primary,
                                           double secondary, const rotMatrix& rotation, double start, double sweep,
                                           bool is3d, DgnModelRef* model);
};
struct EllipseHandler : CurvePathHandler, IAreaFillPropertiesEdit {};

struct BSplineCurveHandler : CurvePathHandler, IAreaFillPropertiesEdit {
  static DgnLibraryStatus CreateBSplineCurveElement(EditElementHandle& out, const MSBsplineCurve& curve, bool is3d,
                                                    DgnModelRef* model);
  static DgnLibraryStatus CreateBSplineCurveElement(EditElementHandle& out, const MSInterpolationCurve& curve,
                                                    bool is3d, DgnModelRef* model);
};

struct ChainHeaderHandler : CurvePathHandler {
  static DgnLibraryStatus CreateChainHeaderElement(EditElementHandle& out, bool closed, bool is3d, DgnModelRef* model);
  [[nodiscard]] static DgnLibraryStatus AddComponentElement(EditElementHandle& header, EditElementHandle& component) {
    return AddChildElement(header, component);
  }
  [[nodiscard]] static DgnLibraryStatus AddComponentComplete(EditElementHandle& header) {
    return AddChildComplete(header);
  }
};
struct ComplexShapeHandler : ChainHeaderHandler, IAreaFillPropertiesEdit {};
