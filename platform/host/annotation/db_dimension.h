// Dimensions. Each has a block "*D" and a number with its graphics, made when the dimension is first closed in a
// drawing and made again when it is closed after a change.
#pragma once

#include "platform/host/annotation/db_dim_settings.h"

class DimDrawing;
struct DimMove;

class KyDbDimension : public KyDbEntity, public KyDbDimSettings {
  KYRX_CLASS(KyDbDimension, KyDbEntity)
  KYDB_PROPERTIES((KyString, textOverride, setTextOverride),  // "<>" stands for the measured value, "" for it alone
                  (double, textRotation, setTextRotation, 0.0), (double, elevation, setElevation, 0.0),
                  (KyGePoint3d, blockPosition, setBlockPosition), (bool, arrowFlip1, setArrowFlip1, false),
                  (bool, arrowFlip2, setArrowFlip2, false), (KyDbNormal, normal, setNormal))
  KyDbObjectId style() const { return m_style; }
  Status setStyle(KyDbObjectId id) { return m_style = id, Status::Ok; }
  KyGePoint3d textPosition() const;  // where the drawing rules put the text until it is set
  Status setTextPosition(const KyGePoint3d& position);
  bool hasOwnTextPosition() const { return m_hasTextPosition; }
  Status setDimExt1Linetype(KyDbObjectId id) { return setDimltex1(id); }
  KyDbObjectId block() const;                         // null until the dimension was closed in a drawing
  void drawAnew() { m_firstDrawn = KyDbObjectId(); }  // when it is closed, in place of what others put into its block

  virtual double measurement() const = 0;  // a length in drawing units, or an angle in radians
  // The text as it is shown, at most 1000 characters, with format codes; "" and "<>" stand for the measured value.
  Status formatMeasurement(KyString& text, const KyString& dimensionText) const;

  Status transformBy(const KyGeMatrix3d& matrix) override;
  Status getGeomExtents(KyDbExtents& extents) const override;
  Status explode(std::vector<std::unique_ptr<KyDbObject>>& parts) const override;
  bool isPlanar() const override { return true; }
  Status plane(KyGePlane& plane, Planarity& kind) const override;
  void planeMatrix(KyGeMatrix3d& matrix) const override;
  bool worldDraw(KyGiWorldDraw* draw) const override;
  void visitFields(KyDbFields& fields) override;

  // The points that make out the dimension, in world coordinates: associations and transformations move them.
  virtual std::vector<KyGePoint3d*> definingPoints() = 0;
  // The point that an association's reference moves, by its index; null where the class has none.
  virtual KyGePoint3d* associatedPoint(int index) = 0;
  const KyGePoint3d* associatedPoint(int index) const {
    return const_cast<KyDbDimension*>(this)->associatedPoint(index);
  }
  virtual std::optional<KyGePoint3d> measuredCenter() const { return std::nullopt; }  // of a radius or diameter

 protected:
  KyDbDimension() = default;
  KyDbDimension(const wchar_t* text, KyDbObjectId style) : m_textOverride(text) { m_style = style; }
  KyDbDatabase* settingsDatabase() const override { return database(); }
  void closing() override;
  void erased(bool isErased) override;
  virtual bool isAngular() const { return false; }
  virtual const wchar_t* usualPrefix() const { return L""; }  // in front of a value that no dimpost surrounds
  virtual void draw(DimDrawing& drawing) const = 0;           // lines, arrows and the place of the text, in the plane
  virtual void moved(const DimMove&) {}                       // angles and lengths that the points don't tell

 private:
  friend class DimDrawing;
  std::vector<std::unique_ptr<KyDbEntity>> graphics() const;
  bool isBlockReplaced() const;
  void refreshBlock();

  KyGePoint3d m_textPosition;
  bool m_hasTextPosition = false;
  KyDbObjectId m_block;
  KyDbObjectId m_blockOwner;  // the dimension that the block was made for: a copy makes its own
  KyDbObjectId m_firstDrawn;  // no longer the block's first entity: others replaced its contents, and they stay
};

// Two measured points and the place of the dimension line.
class KyDbLinearDimension : public KyDbDimension {
  KYRX_CLASS(KyDbLinearDimension, KyDbDimension)
  KYDB_PROPERTIES((KyGePoint3d, firstExtensionPoint, setFirstExtensionPoint),
                  (KyGePoint3d, secondExtensionPoint, setSecondExtensionPoint),
                  (KyGePoint3d, dimensionLinePoint, setDimensionLinePoint),
                  (double, oblique, setOblique, 0.0))  // of the extension lines; 0 and pi/2 are both upright
  double measurement() const override;
  std::vector<KyGePoint3d*> definingPoints() override;
  KyGePoint3d* associatedPoint(int index) override;
  void visitFields(KyDbFields& fields) override;

 protected:
  using KyDbDimension::KyDbDimension;
  virtual double lineAngle() const = 0;  // of the dimension line, from the x axis of the plane
  void draw(DimDrawing& drawing) const override;
};

class KyDbRotatedDimension : public KyDbLinearDimension {
  KYDB_OBJECT(KyDbRotatedDimension, KyDbLinearDimension)
  KYDB_ONLY_PROPERTIES((double, rotation, setRotation, 0.0))
  KyDbRotatedDimension() = default;
  KyDbRotatedDimension(double rotation, const KyGePoint3d& firstExtensionPoint, const KyGePoint3d& secondExtensionPoint,
                       const KyGePoint3d& dimensionLinePoint, const wchar_t* text = nullptr, KyDbObjectId style = {});

 protected:
  double lineAngle() const override { return m_rotation; }
  void moved(const DimMove& move) override;
};

class KyDbAlignedDimension : public KyDbLinearDimension {
  KYDB_OBJECT(KyDbAlignedDimension, KyDbLinearDimension)
  KyDbAlignedDimension() = default;
  KyDbAlignedDimension(const KyGePoint3d& firstExtensionPoint, const KyGePoint3d& secondExtensionPoint,
                       const KyGePoint3d& dimensionLinePoint, const wchar_t* text = nullptr, KyDbObjectId style = {});

 protected:
  double lineAngle() const override;
};

// An arc about a centre between two points, through the arc point.
class KyDbCenteredArcDimension : public KyDbDimension {
  KYRX_CLASS(KyDbCenteredArcDimension, KyDbDimension)
  KYDB_PROPERTIES((KyGePoint3d, center, setCenter), (KyGePoint3d, firstExtensionPoint, setFirstExtensionPoint),
                  (KyGePoint3d, secondExtensionPoint, setSecondExtensionPoint), (KyGePoint3d, arcPoint, setArcPoint))
  std::vector<KyGePoint3d*> definingPoints() override;
  KyGePoint3d* associatedPoint(int index) override;
  void visitFields(KyDbFields& fields) override;

 protected:
  using KyDbDimension::KyDbDimension;
  KyDbCenteredArcDimension(const KyGePoint3d& center, const KyGePoint3d& firstExtensionPoint,
                           const KyGePoint3d& secondExtensionPoint, const KyGePoint3d& arcPoint, const wchar_t* text,
                           KyDbObjectId style);
  void draw(DimDrawing& drawing) const override;
  double sweptAngle() const;
};

class KyDb3PointAngularDimension : public KyDbCenteredArcDimension {
  KYDB_OBJECT(KyDb3PointAngularDimension, KyDbCenteredArcDimension)
  KyDb3PointAngularDimension() = default;
  KyDb3PointAngularDimension(const KyGePoint3d& center, const KyGePoint3d& firstExtensionPoint,
                             const KyGePoint3d& secondExtensionPoint, const KyGePoint3d& arcPoint,
                             const wchar_t* text = nullptr, KyDbObjectId style = {})
      : KyDbCenteredArcDimension(center, firstExtensionPoint, secondExtensionPoint, arcPoint, text, style) {}
  double measurement() const override;

 protected:
  bool isAngular() const override { return true; }
};

class KyDbArcDimension : public KyDbCenteredArcDimension {  // the length along the arc of the measured points
  KYDB_OBJECT(KyDbArcDimension, KyDbCenteredArcDimension)
  KYDB_ONLY_PROPERTIES((int, arcSymbol, setArcSymbol, 0))  // 0 in front of the text, 1 above it, 2 none
  KyDbArcDimension() = default;
  KyDbArcDimension(const KyGePoint3d& center, const KyGePoint3d& firstExtensionPoint,
                   const KyGePoint3d& secondExtensionPoint, const KyGePoint3d& arcPoint, const wchar_t* text = nullptr,
                   KyDbObjectId style = {})
      : KyDbCenteredArcDimension(center, firstExtensionPoint, secondExtensionPoint, arcPoint, text, style) {}
  double measurement() const override;

 protected:
  void draw(DimDrawing& drawing) const override;
};

class KyDb2LineAngularDimension : public KyDbDimension {
  KYDB_OBJECT(KyDb2LineAngularDimension, KyDbDimension)
  KYDB_ONLY_PROPERTIES((KyGePoint3d, firstLineStart, setFirstLineStart), (KyGePoint3d, firstLineEnd, setFirstLineEnd),
                       (KyGePoint3d, secondLineStart, setSecondLineStart),
                       (KyGePoint3d, secondLineEnd, setSecondLineEnd), (KyGePoint3d, arcPoint, setArcPoint))
  KyDb2LineAngularDimension() = default;
  KyDb2LineAngularDimension(const KyGePoint3d& firstLineStart, const KyGePoint3d& firstLineEnd,
                            const KyGePoint3d& secondLineStart, const KyGePoint3d& secondLineEnd,
                            const KyGePoint3d& arcPoint, const wchar_t* text = nullptr, KyDbObjectId style = {});
  double measurement() const override;
  std::vector<KyGePoint3d*> definingPoints() override;
  KyGePoint3d* associatedPoint(int index) override;

 protected:
  bool isAngular() const override { return true; }
  void draw(DimDrawing& drawing) const override;

 private:
  bool findArms(KyGePoint3d& center, KyGeVector3d& first, KyGeVector3d& second) const;
};

class KyDbRadialDimension : public KyDbDimension {
  KYDB_OBJECT(KyDbRadialDimension, KyDbDimension)
  KYDB_ONLY_PROPERTIES((KyGePoint3d, center, setCenter), (KyGePoint3d, chordPoint, setChordPoint),
                       (double, leaderLength, setLeaderLength, 0.0))
  KyDbRadialDimension() = default;
  KyDbRadialDimension(const KyGePoint3d& center, const KyGePoint3d& chordPoint, double leaderLength,
                      const wchar_t* text = nullptr, KyDbObjectId style = {});
  double measurement() const override;
  std::optional<KyGePoint3d> measuredCenter() const override { return m_center; }
  std::vector<KyGePoint3d*> definingPoints() override;
  KyGePoint3d* associatedPoint(int index) override;

 protected:
  const wchar_t* usualPrefix() const override { return L"R"; }
  void draw(DimDrawing& drawing) const override;
  void moved(const DimMove& move) override;
};

class KyDbRadialDimensionLarge : public KyDbDimension {  // a jogged line from a centre drawn nearer than it is
  KYDB_OBJECT(KyDbRadialDimensionLarge, KyDbDimension)
  KYDB_ONLY_PROPERTIES((KyGePoint3d, center, setCenter), (KyGePoint3d, chordPoint, setChordPoint),
                       (KyGePoint3d, overrideCenter, setOverrideCenter), (KyGePoint3d, jogPoint, setJogPoint))
  KyDbRadialDimensionLarge() = default;
  KyDbRadialDimensionLarge(const KyGePoint3d& center, const KyGePoint3d& chordPoint, const KyGePoint3d& overrideCenter,
                           const KyGePoint3d& jogPoint, const wchar_t* text = nullptr, KyDbObjectId style = {});
  double measurement() const override;
  std::optional<KyGePoint3d> measuredCenter() const override { return m_center; }
  std::vector<KyGePoint3d*> definingPoints() override;
  KyGePoint3d* associatedPoint(int index) override;

 protected:
  const wchar_t* usualPrefix() const override { return L"R"; }
  void draw(DimDrawing& drawing) const override;
};

class KyDbDiametricDimension : public KyDbDimension {
  KYDB_OBJECT(KyDbDiametricDimension, KyDbDimension)
  KYDB_ONLY_PROPERTIES((KyGePoint3d, chordPoint, setChordPoint), (KyGePoint3d, farChordPoint, setFarChordPoint),
                       (double, leaderLength, setLeaderLength, 0.0))
  KyDbDiametricDimension() = default;
  KyDbDiametricDimension(const KyGePoint3d& chordPoint, const KyGePoint3d& farChordPoint, double leaderLength,
                         const wchar_t* text = nullptr, KyDbObjectId style = {});
  double measurement() const override;
  std::optional<KyGePoint3d> measuredCenter() const override {
    return m_chordPoint + (m_farChordPoint - m_chordPoint) * 0.5;
  }
  std::vector<KyGePoint3d*> definingPoints() override;
  KyGePoint3d* associatedPoint(int index) override;

 protected:
  const wchar_t* usualPrefix() const override { return L"%%c"; }
  void draw(DimDrawing& drawing) const override;
  void moved(const DimMove& move) override;
};

class KyDbOrdinateDimension : public KyDbDimension {  // the distance from the origin along one axis
  KYDB_OBJECT(KyDbOrdinateDimension, KyDbDimension)
  KYDB_ONLY_PROPERTIES((bool, useXAxis, setUseXAxis, true), (KyGePoint3d, definingPoint, setDefiningPoint),
                       (KyGePoint3d, leaderEnd, setLeaderEnd), (KyGePoint3d, origin, setOrigin),
                       (double, axisRotation, setAxisRotation, 0.0))  // of the measured axes in the plane
  KyDbOrdinateDimension() = default;
  KyDbOrdinateDimension(bool useXAxis, const KyGePoint3d& definingPoint, const KyGePoint3d& leaderEnd,
                        const wchar_t* text = nullptr, KyDbObjectId style = {});
  double measurement() const override;
  std::vector<KyGePoint3d*> definingPoints() override;
  KyGePoint3d* associatedPoint(int index) override;

 protected:
  void draw(DimDrawing& drawing) const override;
  void moved(const DimMove& move) override;
};
