// Fills a dimension element from a host dimension or leader. The steps stand in sources by theme.
//
//   dimension_export.cpp     which builder; scales, lines and text
//   export_builders.cpp      kind, points, height and rotation by the host's class
//   export_leader.cpp        a leader as a note
//   export_units.cpp         units, places, zeros, prefixes and suffixes
//   export_terminators.cpp   arrowheads, tolerance, text movement, the proxy cell
//   export_ties.cpp          what the host's association ties the points to
#pragma once

#include "common/dimensions/dimension_geometry.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/annotation/db_dim_assoc.h"
#include "platform/host/annotation/db_dimension.h"
#include "v8/dimension/dimension.h"
#include "v8/file/database.h"

class KyDbLeader;
class MsSharedCellDef;

// Counter-clockwise, as the element measures: its first arm can be the host's second.
struct DimArms : DimArc {
  bool areExchanged = false;
};

class MsDimensionExport {
 public:
  // A copy may have been moved away from what the host drew, and from the annotation of its leader.
  MsDimensionExport(MsDimension& element, MsDatabase& file, const KyGeMatrix3d& moved = {})
      : m_element(element), m_record(element.m_record), m_style(m_record.style), m_file(file), m_moved(moved) {}

  // Not handled: a dimension that was never drawn, and one without a geometry, as between parallel lines.
  [[nodiscard]] Status fromDimension(const KyDbDimension& dimension, bool& handled);
  [[nodiscard]] Status fromLeader(const KyDbLeader& leader, bool& handled);
  void addAssociations(const KyDbEntity& source);

 private:
  [[nodiscard]] Status takeDimStyle(KyDbObjectId style);
  bool buildGeometry(const KyDbDimension& dimension);
  void fromLinear(const KyDbLinearDimension& dimension, const KyGeVector3d& along);
  void fromAngular(const KyDbDimension& dimension, const DimArms& arc);
  std::optional<DimArms> findArms(const KyDbDimension& dimension) const;  // of an angle or an arc
  void fromRadial(const KyDbDimension& dimension, const KyGePoint3d& centre, const KyGePoint3d& onCircle);
  void fromDiametric(const KyDbDiametricDimension& dimension);
  void addRoundPoints(const KyDbDimension& dimension, const KyGePoint3d& centre, const KyGePoint3d& onCircle,
                      const KyGePoint3d& textPoint);
  void fromOrdinate(const KyDbOrdinateDimension& dimension);

  DimPoint& addPoint(const KyGePoint3d& point);
  KyGeVector3d planeNormal(const KyGeVector3d& normal) const;  // a 2D element is always seen from above
  void setPlane(const KyGeVector3d& normal, double angle = 0.0);
  KyGePoint2d toTextOffset(KyGeVector3d offset) const;  // along the element's axes

  [[nodiscard]] Status fromDwgDimensionSettings(const KyDbDimension& dimension);
  void takeScale(const KyDbDimSettings& settings);
  [[nodiscard]] Status exportLineSettings(const KyDbDimension& dimension);
  [[nodiscard]] Status exportTextSettings(const KyDbDimension& dimension);
  [[nodiscard]] Status exportTextOverride(const KyString& text, const KyDbDimension& dimension);
  [[nodiscard]] Status exportUnitSettings(const KyDbDimension& dimension);
  void exportLengthFormats(const KyDbDimension& dimension);
  void exportAngleFormats(const KyDbDimension& dimension);
  // -> what is too long for the element's own places, and must stand in its text.
  DimAffixes exportAffixes(const KyDbDimension& dimension);
  [[nodiscard]] Status exportTerminators(const KyDbDimension& dimension);
  [[nodiscard]] Status exportArrowBlock(KyDbObjectId block, std::uint8_t slot, std::uint8_t& terminator);
  [[nodiscard]] Status findArrowCell(KyDbObjectId block, MsSharedCellDef*& cell);  // null for an empty block
  [[nodiscard]] Status writeOnce(MsSharedCellDef& cell);
  [[nodiscard]] Status exportLeaderArrowhead(const KyDbLeader& leader);
  void exportTolerance(const KyDbDimension& dimension);
  void exportTextMovement(const KyDbDimension& dimension);
  [[nodiscard]] Status exportProxyCell(const KyDbDimension& dimension);
  void giveEntitySymbology(MsGrElement& part) const;
  void computeRangeFromDwg(const KyDbDimension& dimension);
  double toDgnSize(double size) const { return convertLengthDwg2Dgn(size * m_scale); }

  void addAssociation(const KyDbOsnapPointRef* reference, const KyGePoint3d& point, std::size_t index);
  void addArcAssociations(const KyDbCenteredArcDimension& dimension, const KyDbDimAssoc& association);
  void addTwoLineAssociations(const KyDb2LineAngularDimension& dimension, const KyDbDimAssoc& association);
  void associateLeaderAnnotation(const KyDbLeader& leader);

  MsDimension& m_element;
  DimRecord& m_record;
  DimElementStyle& m_style;
  MsDatabase& m_file;
  KyGeMatrix3d m_moved;
  // Of the host dimension. The element has those of the dimension line, where that has its own.
  struct Symbology {
    std::uint32_t color = 0;
    std::uint32_t weight = 0;
    std::int32_t lineStyle = 0;
  };
  Symbology m_entity;
  double m_scale = 1.0;       // the host's factor on all sizes
  double m_unitFactor = 1.0;  // from the unit that the host shows to the drawing's
};
