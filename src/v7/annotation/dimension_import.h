// Makes host dimensions, leaders and texts of one dimension element. The builders stand in sources by kind.
//
//   dimension_import.cpp   which builder, what all objects get
//   dimension_linear.cpp   lengths, diameters measured as lengths, ordinates
//   dimension_round.cpp    angles, arcs, radii, diameters, centre marks
//   dimension_note.cpp     label lines and notes
//   dimension_style.cpp    how a host dimension looks; dimension_units.cpp what it shows
//   dimension_assoc.cpp    ties to the objects that were measured
#pragma once

#include "common/dimensions/arrowheads.h"
#include "common/dimensions/snaps.h"
#include "platform/host/annotation/db_dimension.h"
#include "v7/annotation/dimension.h"
#include "v7/file/database.h"

class KyDbLeader;

class MsV7DimensionImport {
 public:
  MsV7DimensionImport(MsV7Dimension& element, KyDbBlockTableRecord& target, KyDbObjectIdArray& ids);
  [[nodiscard]] Status run();

 private:
  struct Segment {
    std::size_t point = 0;  // that has its text
    DimPlace place = DimPlace::Alone;
    bool isAngle = false;
    bool isExchanged = false;  // its two ends
  };
  struct Extension {
    KyGePoint3d point;  // host coordinates
    bool isSuppressed = false;
  };
  struct LinearFrame;

  bool hasAllPoints() const;  // not those that are tied to a missing element

  // Builders. Too few points, and a point that cannot be found, end them without a failure.
  [[nodiscard]] Status create();
  [[nodiscard]] Status createLinear();
  [[nodiscard]] Status createLinearSegment(const Segment& segment, const Extension& first, const Extension& second,
                                           const KyGePoint3d& linePoint, const LinearFrame& frame);
  [[nodiscard]] Status createDiameterLinear();
  [[nodiscard]] Status createOrdinate();
  [[nodiscard]] Status createAngular();
  [[nodiscard]] Status createRadial();
  [[nodiscard]] Status createDiametric();
  [[nodiscard]] Status createCentreMark();
  [[nodiscard]] Status createLabelLine();
  [[nodiscard]] Status createNote();
  [[nodiscard]] Status createNoteText(KyDbLeader& leader);

  // Gives an object layer, linetype and weight and appends it. It is open for write then.
  enum class Record : std::uint8_t { Yes, No };  // as made from the element
  template <class T>
  KyDbOpened<T> append(std::unique_ptr<T> entity, Record record = Record::Yes);
  [[nodiscard]] Status postProcessCreated();
  void alignTextToView(KyDbDimension& dimension) const;
  void placeInPlane(KyDbDimension& dimension, const KyGeVector3d& normal, const KyGePoint3d& point) const;

  // Where things lie. Element points are UORs.
  bool getPoint(std::size_t index, KyGePoint3d& point) const;
  KyGePoint3d toHost(const KyGePoint3d& point) const;
  double measuredRadius(const KyGePoint3d& centre, const KyGePoint3d& onCircle) const;
  KyGeVector3d axisX() const { return KyGeVector3d(KyGeVector3d::kUnitX).transformBy(m_matrix); }  // the dimension's
  KyGeVector3d axisY() const { return KyGeVector3d(KyGeVector3d::kUnitY).transformBy(m_matrix); }
  KyGeVector3d viewAxis(const KyGeVector3d& axis) const { return KyGeVector3d(axis).transformBy(m_viewToDesign); }
  KyGeVector3d elementNormal() const;  // of the plane that its own axes span
  bool isSeenFromView() const;         // the view that it was placed in still shows that plane
  bool holdsPoints(const KyGeVector3d& normal) const;
  KyGeVector3d linearNormal() const;
  KyGeVector3d getNormal() const;  // of the other kinds
  KyGeVector3d readable(const KyGeVector3d& direction, const KyGeVector3d& normal) const;

  // What a host dimension looks like and shows.
  void applyDimensionText(KyDbDimension& dimension, std::size_t point) const;
  [[nodiscard]] Status applyDimensionStyle(KyDbDimension& dimension, const Segment& segment);
  [[nodiscard]] Status applyLinesAndColours(KyDbDimension& dimension);
  [[nodiscard]] Status applyTextAndSymbols(KyDbDimension& dimension);
  void applySymbols(KyDbDimension& dimension) const;
  void applyUnits(KyDbDimension& dimension, bool isAngle) const;
  [[nodiscard]] Status applyTerminators(KyDbDimension& dimension, const Segment& segment);
  DimArrowhead findArrowhead(std::uint8_t terminator) const;
  void applyTolerance(KyDbDimension& dimension) const;
  bool isInFeetAndInches() const;
  int findUnitFormat() const;
  bool showsUnitLabel() const;
  KyString findUnitLabel() const;
  double getDivisor() const;               // the scale, as sizes are divided by it
  double toHostSize(double length) const;  // a size that the host multiplies by the scale again

  // Ties to the measured objects.
  void createAssociations() const;
  std::vector<DimTie> findTies(KyDbObjectId id) const;
  std::unique_ptr<KyDbOsnapPointRef> fillOsnapPointRef(std::size_t index) const;
  bool findObjectPath(std::uint32_t elementId, KyDbObjectPath& path) const;

  MsV7Dimension& m_element;
  const MsV7DimRecord& m_record;
  const std::vector<MsV7DimPoint>& m_points;
  KyDbBlockTableRecord& m_target;
  KyDbObjectIdArray& m_ids;
  const int m_firstId;  // ids before it were there already
  MsV7Database* m_file;
  KyGeMatrix3d m_matrix;  // from the dimension's axes to the design's
  KyGeMatrix3d m_viewToDesign;
};

template <class T>
KyDbOpened<T> MsV7DimensionImport::append(std::unique_ptr<T> entity, Record record) {
  if (Status status = m_element.applySymbology(*entity); failed(status)) return KyDbOpened<T>(status);
  KyDbOpened<T> added = appendCountedEntityWithId(&m_target, std::move(entity));
  if (!added) return added;
  m_ids.append(added->objectId());
  if (record == Record::Yes) m_file->addObjectIdForElement(&m_element, added->objectId());
  return added;
}
