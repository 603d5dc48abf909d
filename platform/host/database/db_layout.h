// Layouts with their plot settings, and the viewports that stand on paper.
#pragma once

#include "platform/host/entities/db_entity.h"

enum class PaperUnits : std::uint8_t { Inches = 0, Millimetres = 1, Pixels = 2 };

// In the layout dictionary, under its name. Paper sizes and margins are millimetres; a new paper layout has no size.
class KyDbLayout : public KyDbObject {
  KYDB_OBJECT(KyDbLayout, KyDbObject)
  KYDB_PROPERTIES((KyString, name, setName), (KyDbObjectId, blockRecord, setBlockRecord),
                  (double, paperWidth, setPaperWidth, 0.0), (double, paperHeight, setPaperHeight, 0.0),
                  (double, margin1, setMargin1, 0.0), (double, margin2, setMargin2, 0.0),
                  (double, margin3, setMargin3, 0.0), (double, margin4, setMargin4, 0.0),  // 1 and 3 reduce the width
                  (PaperUnits, paperUnits, setPaperUnits, PaperUnits::Millimetres),
                  (int, plotRotation, setPlotRotation, 0),  // quarter turns
                  (double, printScaleNumerator, setPrintScaleNumerator, 1.0),
                  (double, printScaleDenominator, setPrintScaleDenominator, 1.0), (int, plotType, setPlotType, 5),
                  (KyGePoint2d, plotOrigin, setPlotOrigin), (KyString, mediaName, setMediaName),
                  (KyGePoint2d, limitsMin, setLimitsMin), (KyGePoint2d, limitsMax, setLimitsMax, 420.0, 297.0),
                  (int, tabOrder, setTabOrder, 0), (std::vector<std::uint8_t>, thumbnail, setThumbnail))
  bool modelType() const;  // the layout of "*Model_Space"
  Status getPaperSize(double& width, double& height) const;
  Status getCustomPrintScale(double& numerator, double& denominator) const;
  Status initialize();  // from then on its block holds its own first viewport
  // The block's viewports, the sheet's own first.
  KyDbObjectIdArray getViewportArray() const;
  void visitFields(KyDbFields& fields) override;
};

Status kydbEndPlotInitialize(KyDbLayout* layout);
Status kydbSetPaperSize(KyDbLayout* layout, double width, double height);
// In this order: margins 3, 2, 1 and 4 of the layout.
Status kydbSetPaperMargins(KyDbLayout* layout, double margin3, double margin2, double margin1, double margin4);
void kydbDoSetupForLayouts(KyDbDatabase* database);  // brackets around each call of the layout manager
void kydbClearSetupForLayouts(KyDbDatabase* database);

class KyDbLayoutManager {
 public:
  // The block goes along. KeyNotFound; Refused for model space.
  Status deleteLayout(const KyString& name, KyDbDatabase* database = nullptr);
  Status renameLayout(const KyString& oldName, const KyString& newName, KyDbDatabase* database = nullptr);
  // Its block gets the first free name of "*Paper_Space", "*Paper_Space0", "*Paper_Space1" and so on.
  Status createLayout(const KyString& name, KyDbObjectId& layout, KyDbObjectId& block,
                      KyDbDatabase* database = nullptr);
  void setDatabase(KyDbDatabase* database) { m_database = database; }  // what a call without a database works on

 private:
  KyDbDatabase* target(KyDbDatabase* database) const;
  KyDbDatabase* m_database = nullptr;
};

class KyDbPlotSettingsValidator {
 public:
  Status refreshLists(KyDbLayout* layout);
  [[nodiscard]] Status setPlotRotation(KyDbLayout* layout, int quarterTurns);
  [[nodiscard]] Status setCustomPrintScale(KyDbLayout* layout, double numerator, double denominator);
  [[nodiscard]] Status setPlotOrigin(KyDbLayout* layout, double x, double y);
  [[nodiscard]] Status setPlotType(KyDbLayout* layout, int type);
};

// A window on model space. The lowest number of a layout is the sheet itself.
class KyDbViewport : public KyDbEntity {
  KYDB_OBJECT(KyDbViewport, KyDbEntity)
  KYDB_PROPERTIES((std::int16_t, number, setNumber, 0), (KyGePoint3d, centerPoint, setCenterPoint),
                  (double, width, setWidth, 1.0), (double, height, setHeight, 1.0),
                  (KyGePoint3d, viewTarget, setViewTarget),
                  (KyGeVector3d, viewDirection, setViewDirection, 0.0, 0.0, 1.0),
                  (KyGePoint2d, viewCenter, setViewCenter), (double, elevation, setElevation, 0.0),
                  (double, twistAngle, setTwistAngle, 0.0), (double, lensLength, setLensLength, 50.0),
                  (bool, isOn, setIsOn, true), (bool, isFrontClipOn, setIsFrontClipOn, false),
                  (double, frontClipDistance, setFrontClipDistance, 0.0), (bool, isBackClipOn, setIsBackClipOn, false),
                  (double, backClipDistance, setBackClipDistance, 0.0),
                  (bool, isUcsIconVisible, setIsUcsIconVisible, true), (bool, isGridOn, setIsGridOn, false),
                  (KyGePoint2d, gridIncrements, setGridIncrements, 10.0, 10.0),
                  (std::int16_t, gridMajor, setGridMajor, 5), (KyDbObjectId, clipEntityId, setClipEntityId),
                  (bool, isClipEntityOn, setClipEntityOn, false))
  int standardScale() const { return m_standardScale; }
  [[nodiscard]] Status setStandardScale(int code);
  double customScale() const { return m_customScale; }
  [[nodiscard]] Status setCustomScale(double scale);  // sets the standard scale code to 0
  Status getUcs(KyGePoint3d& origin, KyGeVector3d& xAxis, KyGeVector3d& yAxis) const;
  Status setUcs(const KyGePoint3d& origin, const KyGeVector3d& xAxis, const KyGeVector3d& yAxis);
  Status getFrozenLayerList(KyDbObjectIdArray& ids) const;
  Status freezeLayers(const KyDbObjectIdArray& ids);

  Status transformBy(const KyGeMatrix3d& matrix) override;
  Status getGeomExtents(KyDbExtents& extents) const override;
  bool isPlanar() const override { return true; }
  Status plane(KyGePlane& plane, Planarity& kind) const override;
  bool worldDraw(KyGiWorldDraw* draw) const override;
  void visitFields(KyDbFields& fields) override;

 protected:
  void becameResident() override;  // takes the next number of its block

 private:
  int m_standardScale = 0;
  double m_customScale = 1.0;
  KyGePoint3d m_ucsOrigin;
  KyGeVector3d m_ucsXAxis{1.0, 0.0, 0.0};
  KyGeVector3d m_ucsYAxis{0.0, 1.0, 0.0};
  std::vector<KyDbObjectId> m_frozenLayers;
};
