// The settings of a design model: units, resolution, origin, range. Lengths in a model are counted in units of
// resolution (UORs); a unit's size in metres is its denominator divided by its numerator.
#pragma once

#include <cmath>
#include <cstdint>

#include "platform/host/geometry/ge.h"
#include "platform/host/runtime/ky_string.h"

class MsModelBase;

namespace unitsystem {
constexpr std::uint32_t kMetric = 17;
constexpr std::uint32_t kEnglish = 9;
constexpr bool isKnown(std::uint32_t code) { return code == kMetric || code == kEnglish; }
}  // namespace unitsystem

// Units and resolution come from a file: what is no positive finite number must not scale a drawing.
inline double usableUorPerStorage(double uors) { return std::isfinite(uors) && uors > 0.0 ? uors : 10000.0; }
inline double unitRatio(double numerator, double denominator) {
  bool usable = std::isfinite(numerator) && std::isfinite(denominator) && numerator > 0.0 && denominator > 0.0;
  double ratio = usable ? denominator / numerator : 1.0;
  return std::isfinite(ratio) && ratio > 0.0 ? ratio : 1.0;
}

class MsModelSettingsBase {
 public:
  virtual ~MsModelSettingsBase() = default;
  virtual KyString getName() const = 0;
  virtual MsModelBase* getDgnModel() const = 0;  // the one these settings are bound to
  virtual bool is3D() const = 0;
  virtual bool isSheet() const = 0;

  virtual std::uint32_t getMasterUnitCode() const = 0;  // unitsystem
  virtual std::uint32_t getSubUnitCode() const = 0;
  virtual std::uint32_t getStorageUnitCode() const = 0;
  bool isMasterUnitMetric() const { return getMasterUnitCode() == unitsystem::kMetric; }
  bool isSubUnitMetric() const { return getSubUnitCode() == unitsystem::kMetric; }
  bool isStorageUnitMetric() const { return getStorageUnitCode() == unitsystem::kMetric; }
  virtual KyString getMasterUnitLabel() const = 0;
  virtual KyString getSubUnitLabel() const = 0;

  virtual double getMasterUnitNumerator() const = 0;
  virtual double getMasterUnitDenominator() const = 0;
  virtual double getSubUnitNumerator() const = 0;
  virtual double getSubUnitDenominator() const = 0;
  virtual double getStorageUnitNumerator() const = 0;
  virtual double getStorageUnitDenominator() const = 0;
  double getMasterUnitRatio() const { return unitRatio(getMasterUnitNumerator(), getMasterUnitDenominator()); }
  double getSubUnitRatio() const { return unitRatio(getSubUnitNumerator(), getSubUnitDenominator()); }
  double getStorageUnitRatio() const { return unitRatio(getStorageUnitNumerator(), getStorageUnitDenominator()); }

  virtual double getUorPerStorage() const = 0;  // see usableUorPerStorage; of a V7 file: UORs per master unit
  double getUorRatio() const { return getStorageUnitRatio() / getUorPerStorage(); }
  virtual std::int32_t getSubUnitsPerMaster() const = 0;
  virtual std::int32_t getUorsPerSubUnit() const = 0;

  virtual KyGePoint3d getGlobalOrigin() const = 0;  // in UORs, as everything below
  virtual void setGlobalOrigin(const KyGePoint3d& origin) = 0;
  virtual void getRange(KyGePoint3d& low, KyGePoint3d& high) const = 0;
  virtual void setRange(const KyGePoint3d& low, const KyGePoint3d& high) = 0;
};
