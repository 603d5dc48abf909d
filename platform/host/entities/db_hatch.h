// Hatches: an area given by loops in a plane, filled with a colour, a gradient or the lines of a pattern.
#pragma once

#include "platform/host/entities/hatch_loop.h"
#include "platform/host/files/hatch_pattern.h"

enum class HatchStyle : int { Normal = 0, Outer = 1, Ignore = 2 };

// Loops are two-dimensional, in the plane of normal and elevation, and stay as they are when that plane is set again.
// Edge curves are copied on the way in and out, so a caller may reverse or mirror what it got.
class KyDbHatch : public KyDbEntity {
  KYDB_OBJECT(KyDbHatch, KyDbEntity)
  KYDB_PROPERTIES((KyDbNormal, normal, setNormal), (double, elevation, setElevation, 0.0),
                  (bool, associative, setAssociative, false),
                  (HatchStyle, hatchStyle, setHatchStyle, HatchStyle::Normal),
                  (double, patternAngle, setPatternAngle, 0.0), (bool, patternDouble, setPatternDouble, false),
                  (KyGePoint2d, originPoint, setOriginPoint), (bool, isGradient, setIsGradient, false),
                  (double, gradientAngle, setGradientAngle, 0.0), (float, gradientShift, setGradientShift, 0.0f),
                  (bool, gradientOneColorMode, setGradientOneColorMode, false),
                  (float, getShadeTintValue, setShadeTintValue, 0.0f))

  double patternScale() const { return m_patternScale; }
  double patternSpace() const { return m_patternSpace; }
  [[nodiscard]] Status setPatternScale(double scale);  // above 0, else InvalidInput
  [[nodiscard]] Status setPatternSpace(double space);
  // Angle, scale, space and double are set before this. Custom patterns are read from "NAME.pat" in the support
  // folders. FileNotFound without the file, KeyNotFound when it holds no such pattern; the hatch is unchanged then.
  [[nodiscard]] Status setPattern(HatchPatternType type, const KyString& name);
  const KyString& patternName() const { return m_patternName; }
  HatchPatternType patternType() const { return m_patternType; }
  bool isSolidFill() const;
  const KyString& gradientName() const { return m_gradientName; }
  Status setGradientName(const KyString& name);  // "LINEAR", "INVCURVED" ...; makes the hatch a gradient
  Status getGradientColors(std::vector<KyCmColor>& colors, std::vector<float>& values) const;  // at 0.0 and 1.0
  [[nodiscard]] Status setGradientColors(const std::vector<KyCmColor>& colors, const std::vector<float>& values);

  // The outline of closed entities: one, or several whose ends meet. InvalidInput when they give none; hatches among
  // them are passed over.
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

  // Marks every loop that does not close with kNotClosed, and unmarks every other.
  Status evaluateHatch(bool force = false);
  // The lines of the pattern within the loops, in the hatch's plane; none for a solid fill. kHatchTooDense for a
  // pattern so fine that nobody could tell its lines apart.
  int numHatchLines() const;
  Status getHatchLinesData(std::vector<KyGePoint2d>& starts, std::vector<KyGePoint2d>& ends) const;
  int numPatternDefinitions() const;
  // As drawn: radians, with the pattern's angle, scale and origin applied; the offset leads to the next parallel line.
  Status getPatternDefinitionAt(int index, double& angle, double& baseX, double& baseY, double& offsetX,
                                double& offsetY, std::vector<double>& dashes) const;

  Status transformBy(const KyGeMatrix3d& matrix) override;
  Status getGeomExtents(KyDbExtents& extents) const override;
  Status explode(std::vector<std::unique_ptr<KyDbObject>>& parts) const override;  // the lines of a pattern
  bool isPlanar() const override { return true; }
  Status plane(KyGePlane& plane, Planarity& kind) const override;
  void planeMatrix(KyGeMatrix3d& matrix) const override;
  bool worldDraw(KyGiWorldDraw* draw) const override;
  void visitFields(KyDbFields& fields) override;

 private:
  friend Status kydbSetHatchSeedPoints(KyDbHatch* hatch, const std::vector<KyGePoint2d>& points);
  friend Status kydbHatchSeedPoints(const KyDbHatch* hatch, std::vector<KyGePoint2d>& points);
  struct GradientColor {
    KyCmColor color;
    float value = 0.0f;
    void visitFields(KyDbFields& fields);
  };

  std::vector<HatchPatternLine> shownPattern() const;
  Status getHatchLines(std::vector<HatchLine>& lines) const;

  std::vector<HatchLoop> m_loops;
  std::vector<HatchPatternLine> m_patternLines;  // of predefined and custom patterns, as in their file
  std::vector<KyGePoint2d> m_seedPoints;
  std::vector<GradientColor> m_gradientColors;
  KyString m_patternName = L"SOLID";
  KyString m_gradientName;
  double m_patternScale = 1.0;
  double m_patternSpace = 1.0;
  HatchPatternType m_patternType = HatchPatternType::PreDefined;
};

Status kydbSetHatchSeedPoints(KyDbHatch* hatch, const std::vector<KyGePoint2d>& points);
Status kydbHatchSeedPoints(const KyDbHatch* hatch, std::vector<KyGePoint2d>& points);
