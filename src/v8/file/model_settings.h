// The settings of a V8 model, read from and written to the library's model information: units, resolution, origin,
// range, scales and, for a sheet model, its paper.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "core/design/model_settings_base.h"
#include "platform/host/runtime/status.h"

enum class DgnModelType : std::uint32_t;
class KyDbDatabase;
class KyDbLayout;
class MsModel;

struct MsSheet {  // lengths in UORs
  KyString printerName;
  KyString formName;
  KyGePoint2d origin;
  double rotation = 0.0;  // radians
  double width = 0.0;
  double height = 0.0;
  std::array<double, 4> margins{};  // the second and the fourth add to the width
  std::uint32_t unitCode = 0;       // unitsystem
};

struct MsPaperUnits {    // in millimetres
  double drawing = 1.0;  // a unit of the drawing
  double paper = 1.0;    // a unit of its paper: an inch or a millimetre
};
MsPaperUnits paperUnitsOf(const KyDbDatabase& drawing, double metresPerUnit);

class MsModelSettings final : public MsModelSettingsBase {
 public:
  explicit MsModelSettings(MsModel& model) : m_model(model) {}

  [[nodiscard]] Status load();
  [[nodiscard]] Status save();                  // all but the units, which are the seed's
  void initFrom(const MsModelSettings& other);  // of a new model: the other's units
  // Export: the range of model space, or the paper of any other layout.
  [[nodiscard]] Status fromLayout(const KyDbLayout* layout);

  KyString getName() const override;
  void setName(const KyString& name);  // an empty one changes nothing
  MsModelBase* getDgnModel() const override;
  bool is3D() const override { return m_is3d; }
  bool isSheet() const override { return m_isSheet; }
  bool isHidden() const;

  std::uint32_t getMasterUnitCode() const override { return m_master.code; }
  std::uint32_t getSubUnitCode() const override { return m_sub.code; }
  std::uint32_t getStorageUnitCode() const override { return m_storage.code; }
  KyString getMasterUnitLabel() const override { return m_master.label; }
  KyString getSubUnitLabel() const override { return m_sub.label; }
  double getMasterUnitNumerator() const override { return m_master.numerator; }
  double getMasterUnitDenominator() const override { return m_master.denominator; }
  double getSubUnitNumerator() const override { return m_sub.numerator; }
  double getSubUnitDenominator() const override { return m_sub.denominator; }
  double getStorageUnitNumerator() const override { return m_storage.numerator; }
  double getStorageUnitDenominator() const override { return m_storage.denominator; }
  double getUorPerStorage() const override;
  std::int32_t getSubUnitsPerMaster() const override;
  std::int32_t getUorsPerSubUnit() const override;

  KyGePoint3d getGlobalOrigin() const override { return m_globalOrigin; }
  void setGlobalOrigin(const KyGePoint3d& origin) override { m_globalOrigin = origin; }
  void getRange(KyGePoint3d& low, KyGePoint3d& high) const override { low = m_rangeLow, high = m_rangeHigh; }
  void setRange(const KyGePoint3d& low, const KyGePoint3d& high) override;  // cut to whole UORs

  double getAnnotationScale() const { return m_annotationScale; }  // of a sheet: its plot scale
  bool getUseAnnotationScale() const { return m_useAnnotationScale; }
  double getLineStyleScale() const { return m_lineStyleScale; }
  bool getLineStyleScaleIsAnnotationScale() const { return m_lineStyleScaleIsAnnotationScale; }
  void setLineStyleScaleToWrite(double scale) { m_lineStyleScaleToWrite = scale; }

  const MsSheet& getSheet() const { return m_sheet; }  // all zero in a design model

  // ---- No conversion calls these.
  void setModelType(DgnModelType type);  // a sheet begins with a paper of its own size
  enum class Measurement : std::uint8_t { English = 1, Metric = 4 };
  void setUnitsFromMeasurement(Measurement measurement);  // the master unit: inches or millimetres

 private:
  struct Unit {
    std::uint32_t code = 0;
    double numerator = 0.0;
    double denominator = 0.0;
    KyString label;
  };
  [[nodiscard]] Status fromPaperLayout(const KyDbLayout& layout);

  MsModel& m_model;
  bool m_isSheet = false;
  bool m_is3d = false;
  bool m_useAnnotationScale = false;
  bool m_lineStyleScaleIsAnnotationScale = false;
  std::optional<std::uint32_t> m_isoPlane;  // none: as the model has it
  Unit m_master;
  Unit m_sub;
  Unit m_storage;
  double m_uorPerStorage = 0.0;
  KyGePoint3d m_globalOrigin;
  KyGePoint3d m_rangeLow;
  KyGePoint3d m_rangeHigh;
  double m_annotationScale = 1.0;
  double m_lineStyleScale = 0.0;
  std::optional<double> m_lineStyleScaleToWrite;
  MsSheet m_sheet;
};
