// Makes host dimensions, leaders, texts and lines of one dimension element. The builders stand in sources by kind.
//
//   dimension_import.cpp   which builder, texts, what all objects get, the proxy cell
//   import_linear.cpp      lengths, diameters measured as lengths, ordinates
//   import_round.cpp       angles, arcs, radii, diameters, centre marks
//   import_notes.cpp       label lines and notes
//   import_overrides.cpp   how a host dimension looks; import_units.cpp what it shows
//   import_settings.cpp    what of this it says by itself, and what it leaves to its style
//   import_ties.cpp        ties to the objects that were measured
//
// Plain values of open host objects take anything, so that their setters cannot fail.
#pragma once

#include <map>

#include "common/dimensions/dimension_geometry.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/annotation/db_dimension.h"
#include "v8/dimension/dimension.h"
#include "v8/file/database.h"

class KyDbLeader;
class MsSharedCellDef;
struct MsDimAccuracy;

class MsDimensionImport {
 public:
  MsDimensionImport(MsDimension& element, MsDatabase& file, KyDbBlockTableRecord& target);
  [[nodiscard]] Status run(KyDbObjectIdArray& ids);  // the new ones go behind the others, also when it fails

 private:
  struct Text {
    KyString contents;
    KyGePoint3d location;
    KyGeVector3d direction;
    TextAttachment attachment;
  };
  struct Segment {
    std::size_t point = 0;  // that has its text
    DimPlace place = DimPlace::Alone;
  };
  struct LinearFrame;

  [[nodiscard]] Status convertTextParts();
  [[nodiscard]] Status convertTextPart(const TextBlock& block, std::size_t point);
  [[nodiscard]] Status prepareTerminatorBlocks();
  [[nodiscard]] Status convert();
  [[nodiscard]] Status finishDwgDimension();
  [[nodiscard]] Status applyProxyCellBlock(KyDbObjectId dimension) const;
  [[nodiscard]] Status refillDimensionBlock(KyDbObjectId block, MsSharedCellDef& definition) const;

  // Builders.
  [[nodiscard]] Status convertLinear();
  [[nodiscard]] Status convertLinearSegment(const Segment& segment, std::size_t first, LinearFrame& frame);
  [[nodiscard]] Status placeLinearText(KyDbObjectId id, std::size_t point) const;
  [[nodiscard]] Status convertDiameterLinear();
  [[nodiscard]] Status convertOrdinate();
  [[nodiscard]] Status convertAngular();
  [[nodiscard]] Status convertRadial();
  [[nodiscard]] Status convertDiametric();
  [[nodiscard]] Status convertCenterMark();
  [[nodiscard]] Status convertLabelLine();
  [[nodiscard]] Status convertNote();
  void applyNoteSettings(KyDbLeader& leader) const;
  [[nodiscard]] Status applyNoteArrowhead(KyDbLeader& leader) const;
  [[nodiscard]] Status convertNoteText(KyDbLeader& leader, const KyString& contents);

  // Gives an object layer, linetype and weight and appends it. It is open for write then.
  template <class T>
  KyDbOpened<T> append(std::unique_ptr<T> entity);
  void recordSegment(const KyDbDimension& dimension, std::size_t point) const;

  // Where things lie.
  KyGePoint3d toHost(const KyGePoint3d& point) const;
  KyGePoint3d hostPoint(std::size_t index) const { return toHost(m_points[index].point); }
  KyGeVector3d hostTextOffset(std::size_t index) const;  // along the element's axes
  KyGeVector3d getNormal() const;
  void placeInPlane(KyDbDimension& dimension, const KyGePoint3d& point) const;
  double stackStep(const KyDbDimension& before) const;
  double measuredRadius() const;

  // What a host dimension looks like and shows. What cannot be set stays as its style has it.
  void applyText(KyDbDimension& dimension, std::size_t point) const;
  void applyDimensionOverrides(KyDbDimension& dimension, const Segment& segment) const;
  [[nodiscard]] Status applyDimensionLineOverrides(KyDbDimension& dimension) const;
  [[nodiscard]] Status applyExtensionLineOverrides(KyDbDimension& dimension) const;
  bool goesByEntity(KyDbObjectId linetype) const;
  bool hasOwnExtensionLooks(const KyDbDimension& dimension) const;
  bool hasPartInColorOfBlock(const KyDbDimension& dimension) const;
  void leaveLooksToBlock(KyDbDimension& dimension) const;
  // Keeps of the settings only what differs from the style: in all other things it changes with that.
  void followStyle(KyDbDimension& dimension) const;
  static void followStyle(KyDbLeader& leader);
  void takeColorsOfStyle(KyDbDimension& dimension, KyDbDimSettings& said, const KyDbDimSettings& ofStyle) const;
  [[nodiscard]] Status applyTextOverrides(KyDbDimension& dimension) const;
  [[nodiscard]] Status applyTextStyle(KyDbDimension& dimension) const;
  [[nodiscard]] Status applyTerminatorOverrides(KyDbDimension& dimension, const Segment& segment) const;
  DimArrowhead findArrowhead(std::uint8_t terminator) const;
  DimArrowhead usualArrowhead(std::uint8_t terminator) const;
  void applyAffixes(KyDbDimension& dimension) const;
  double applyUnitOverrides(KyDbDimension& dimension) const;  // -> the factor on a tolerance of the design
  void applyLengthFormats(KyDbDimension& dimension, const MsDimAccuracy& primary, const MsDimAccuracy& secondary) const;
  void applyAngleFormats(KyDbDimension& dimension) const;
  void applyToleranceOverrides(KyDbDimension& dimension, double factor) const;
  double getDivisor() const;               // the scale, as sizes are divided by it
  double toHostSize(double length) const;  // a size that the host multiplies by the scale again; never negative

  MsDimension& m_element;
  const DimRecord& m_record;
  const DimElementStyle& m_style;
  const std::vector<DimPoint>& m_points;
  MsDatabase& m_file;
  KyDbBlockTableRecord& m_target;
  KyDbObjectId m_dimStyle;
  bool m_hasOwnDimStyle = false;  // made from the element's, and not just the drawing's
  std::map<std::size_t, Text> m_texts;
  std::array<std::optional<DimArrowhead>, 4> m_terminatorCells;
  KyDbObjectIdArray m_made;
};

template <class T>
KyDbOpened<T> MsDimensionImport::append(std::unique_ptr<T> entity) {
  if (Status status = m_element.applySymbology(*entity); failed(status)) return KyDbOpened<T>(status);
  KyDbOpened<T> added = appendCountedEntityWithId(&m_target, std::move(entity));
  if (added) m_made.append(added->objectId());
  return added;
}

// The ties of an element's host objects. Some of what it measures may come later in the file.
bool areDimensionTargetsConverted(const MsDimension& element, const MsDatabase& file);
void associateDimension(const MsDimension& element, const MsDatabase& file, const KyDbObjectIdArray& made);
