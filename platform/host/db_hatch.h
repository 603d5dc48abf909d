// Hatches: an area given by loops in a plane, filled with a colour, a gradient or the lines of a pattern.
#pragma once

#include "platform/host/db_entity.h"

namespace hatchloop {  // bits of a loop's type
constexpr int kDefault = 0x0;
constexpr int kExternal = 0x1;
constexpr int kPolyline = 0x2;
constexpr int kOutermost = 0x10;
constexpr int kNotClosed = 0x20;
}  // namespace hatchloop

enum class HatchPatternType : int { UserDefined = 0, PreDefined = 1, Custom = 2 };
enum class HatchStyle : int { Normal = 0, Outer = 1, Ignore = 2 };

using KyGeEdgeTypeArray = KyArray<HatchEdgeType>;

// Loops are two-dimensional, in the plane of normal and elevation, and stay as they are when that plane is set again.
// Edge curves are copied on the way in and out, so a caller may reverse or mirror what it got.
class KyDbHatch : public KyDbEntity {
  KYDB_OBJECT(KyDbHatch, KyDbEntity)
  KYDB_PROPERTIES((KyDbNormal, normal, setNormal), (double, elevation, setElevation, 0.0),
                  (bool, associative, setAssociative, false),
                  (HatchStyle, hatchStyle, setHatchStyle, HatchStyle::Normal),
                  (double, patternAngle, setPatternAngle, 0.0), (bool, patternDouble, setPatternDouble, false),
                  (KyGePoint2d, originPoint, setOriginPoint), (bool, isGradient, setGradient, false),
                  (double, gradientAngle, setGradientAngle, 0.0), (float, gradientShift, setGradientShift, 0.0f),
                  (bool, gradientOneColorMode, setGradientOneColorMode, false),
                  (float, getShadeTintValue, setShadeTintValue, 0.0f))

  double patternScale() const { return m_patternScale; }
  double patternSpace() const { return m_patternSpace; }
  Status setPatternScale(double scale);  // above 0, else InvalidInput
  Status setPatternSpace(double space);
  // Angle, scale, space and double are set before this. Custom patterns are read from "NAME.pat" in the support
  // folders; FileNotFound without that file, InvalidInput for a name that the host's pattern file doesn't know.
  Status setPattern(HatchPatternType type, const KyString& name);
  const KyString& patternName() const { return m_patternName; }
  HatchPatternType patternType() const { return m_patternType; }
  bool isSolidFill() const;
  const KyString& gradientName() const { return m_gradientName; }
  Status setGradientName(const KyString& name);  // "LINEAR", "INVCURVED" ...; makes the hatch a gradient
  Status getGradientColors(std::vector<KyCmColor>& colors, std::vector<float>& values) const;  // at 0.0 and 1.0
  Status setGradientColors(const std::vector<KyCmColor>& colors, const std::vector<float>& values);

  // The outline of closed entities: one closed entity, or several that touch. InvalidInput when they give none.
  Status appendLoop(int type, const KyDbObjectIdArray& ids);
  Status appendLoop(int type, const KyGeCurveArray& edges, const KyGeEdgeTypeArray& edgeTypes);
  Status appendLoop(int type, const std::vector<KyGePoint2d>& points, const std::vector<double>& bulges);
  int numLoops() const { return static_cast<int>(m_loops.size()); }
  int loopTypeAt(int index) const;
  Status removeLoopAt(int index);
  Status getLoopAt(int index, int& type, KyGeCurveArray& edges, KyGeEdgeTypeArray& edgeTypes) const;
  // The first vertex stands at the end once more. NotApplicable for a loop of edges.
  Status getLoopAt(int index, int& type, std::vector<KyGePoint2d>& points, std::vector<double>& bulges) const;
  Status getAssocObjIds(KyDbObjectIdArray& ids) const;

  // Marks every loop that does not close with kNotClosed and works out pattern and hatch lines.
  Status evaluateHatch(bool force = false);
  int numHatchLines() const;
  Status getHatchLinesData(std::vector<KyGePoint2d>& starts, std::vector<KyGePoint2d>& ends) const;
  int numPatternDefinitions() const;
  // As drawn: radians, with the pattern's angle, scale and origin applied; the offset leads to the next parallel line.
  Status getPatternDefinitionAt(int index, double& angle, double& baseX, double& baseY, double& offsetX,
                                double& offsetY, std::vector<double>& dashes) const;

  Status transformBy(const KyGeMatrix3d& matrix) override;
  Status getGeomExtents(KyDbExtents& extents) const override;
  Status explode(std::vector<std::unique_ptr<KyDbObject>>& parts) const override;
  bool isPlanar() const override { return true; }
  Status plane(KyGePlane& plane, Planarity& kind) const override;
  void planeMatrix(KyGeMatrix3d& matrix) const override;
  bool worldDraw(KyGiWorldDraw* draw) const override;
  void visitFields(KyDbFields& fields) override;

 private:
  friend Status kydbSetHatchSeedPoints(KyDbHatch* hatch, const std::vector<KyGePoint2d>& points);
  friend Status kydbHatchSeedPoints(const KyDbHatch* hatch, std::vector<KyGePoint2d>& points);

  struct Loop {
    int type = 0;
    std::vector<KyGePoint2d> points;  // a polyline loop
    std::vector<double> bulges;
    KyGeCurveArray edges;  // or one of edges
    KyGeEdgeTypeArray edgeTypes;
    std::vector<KyDbObjectId> sources;
    void visitFields(KyDbFields& fields);
  };
  struct PatternLine {  // as in a pattern file, but with the angle in radians
    double angle = 0.0;
    KyGePoint2d base;
    KyGeVector2d offset;  // along and across the line
    std::vector<double> dashes;
    void visitFields(KyDbFields& fields);
  };
  struct HatchLine {
    KyGePoint2d start;
    KyGePoint2d end;
  };
  struct GradientColor {
    KyCmColor color;
    float value = 0.0f;
    void visitFields(KyDbFields& fields);
  };

  std::vector<Loop> m_loops;
  std::vector<PatternLine> m_patternLines;
  std::vector<HatchLine> m_hatchLines;  // made by evaluateHatch, not saved
  std::vector<KyGePoint2d> m_seedPoints;
  std::vector<GradientColor> m_gradientColors;
  KyString m_patternName;
  KyString m_gradientName;
  double m_patternScale = 1.0;
  double m_patternSpace = 1.0;
  HatchPatternType m_patternType = HatchPatternType::PreDefined;
};

Status kydbSetHatchSeedPoints(KyDbHatch* hatch, const std::vector<KyGePoint2d>& points);
Status kydbHatchSeedPoints(const KyDbHatch* hatch, std::vector<KyGePoint2d>& points);
