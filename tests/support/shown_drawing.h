// What a viewer sees of a drawing from above, whatever entities stand for it: curves, areas and letters with their
// colours, layers and widths, less what something that is drawn later covers.
#pragma once

#include <string>
#include <vector>

#include "platform/host/database/db_database.h"

class ShownDrawing {
 public:
  // Model space, or that layout's block; scaled to the units of the drawing that it is compared with. The depth counts
  // what shows of other drawings and in viewports: with 1 a reference shows without its own references.
  explicit ShownDrawing(const KyDbDatabase& drawing, KyDbObjectId block = {}, double scale = 1.0, int depth = 0);

  struct Mark {
    KyGePoint3d at;
    std::string what;
  };
  // Seen here, but not there. An area shows the outline of its own colour.
  std::vector<Mark> missingFrom(const ShownDrawing& other, double tolerance = 4e-3) const;
  bool isEmpty() const { return m_shapes.empty(); }
  // Between these heights lies all that has an end.
  double bottom() const { return m_box.minPoint().z; }
  double top() const { return m_box.maxPoint().z; }

 private:
  friend class ShownShapes;
  enum class Kind { Curve, Area, Letter };
  struct Shape {
    Kind kind = Kind::Curve;
    std::string paint;                            // colour and layer
    std::string looks;                            // that, and what it is
    std::vector<double> sizes{};                  // dashes, thickness and widths, or the height of an area
    std::vector<KyGePoint3d> points;              // of a curve, or the corners of a letter
    std::vector<std::vector<KyGePoint3d>> rings;  // of an area
    KyDbExtents box;
    std::vector<std::size_t> clips;
    bool isEndless = false;  // as good as, and cut where the drawing ends
  };
  struct Clip {
    std::vector<KyGePoint3d> ring;
    bool isInverted = false;
  };
  struct Place {  // buckets of shapes, so that only neighbours are looked at
    long column, row;
    auto operator<=>(const Place&) const = default;
  };

  void cutEndlessLines();
  static bool isAlike(const Shape& one, const Shape& other);  // wherever they are
  Place placeOf(const KyGePoint3d& point) const;
  const std::vector<std::size_t>& shapesAt(const KyGePoint3d& point) const;
  bool isClipped(const Shape& shape, const KyGePoint3d& point) const;
  bool isCovered(std::size_t shape, const KyGePoint3d& point) const;
  const Shape* areaAt(const KyGePoint3d& point) const;
  bool shows(const Shape& wanted, const KyGePoint3d& point, double tolerance) const;
  bool hasEdgeAt(const Shape& area, const KyGePoint3d& point, double tolerance) const;
  void addAreaMarks(std::size_t area, const ShownDrawing& other, double tolerance, std::vector<Mark>& missing) const;
  void addSeenMarks(std::size_t shape, const ShownDrawing& other, double tolerance, std::vector<Mark>& missing) const;

  double m_dashScale;           // of all linetypes
  std::vector<Shape> m_shapes;  // in the order of drawing
  std::vector<Clip> m_clips;
  KyDbExtents m_box;  // of all that has an end
  double m_placeSize = 0;
  std::vector<std::pair<Place, std::vector<std::size_t>>> m_places;  // sorted
};
