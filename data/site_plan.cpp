/*
 * Builds one V7Design in memory from the word builders of v7words. The helpers turn metres into
 * design units, assemble elements and append them to the design they are given, so the order of
 * the calls is the order of the elements. The range and the table of level names come first, then
 * plot, house and texts, with their levels taken from the same enum as that table.
 */
#include "data/site_plan.h"

namespace {

using namespace v7words;

enum Level { kPlot = 1, kWalls = 2, kDoors = 3, kRooms = 4, kTrees = 5, kNotes = 6 };

// The default units make 1000 times 1000 UORs of a metre, so at(0.5, 20.5) is x 500000 and y
// 20500000.
KyGePoint3d at(double x, double y) { return {x * 1e6, y * 1e6, 0}; }  // metres to UORs

// A door in its frame: the leaf, its swing, the sill. The hinge is the cell's origin.
Words door(const KyGePoint3d& hinge, double width) {
  const Header header{.level = kDoors, .color = 3};
  const double reach = width * 1e6;
  // The leaf stands open along y and the sill runs along x; the arc from 0 to 90 degrees joins
  // their ends.
  const KyGePoint3d open = hinge + KyGeVector3d{0, reach, 0}, shut = hinge + KyGeVector3d{reach, 0, 0};
  return cell(header, "DOOR", hinge,
              {line(header, hinge, open), arc(header, hinge, reach, 0, 90), line(header, hinge, shut)});
}

void addPlot(V7Design& design) {
  const Header border{.level = kPlot, .color = 2, .weight = 3, .style = 4};
  design.add(shape(border, {at(0, 0), at(30, 0), at(30, 20), at(0, 20)}));
  design.add(lineString({.level = kPlot, .color = 7}, {at(20, 0), at(20, 3.5), at(18, 5)}));
  design.add(lineString({.level = kPlot, .color = 7}, {at(23, 0), at(23, 5)}));
  for (const KyGePoint3d& tree : {at(3, 3), at(4, 16), at(27, 15)}) {
    design.add(ellipse({.level = kTrees, .color = 2}, tree, 1.2e6, 1.2e6));
    design.add(line({.level = kTrees, .color = 2}, tree - KyGeVector3d{2e5, 0, 0}, tree + KyGeVector3d{2e5, 0, 0}));
  }
}

void addHouse(V7Design& design) {
  const Header outer{.level = kWalls, .weight = 5}, inner{.level = kWalls, .weight = 2};
  design.add(shape(outer, {at(8, 5), at(24, 5), at(24, 15), at(8, 15)}));
  design.add(shape(inner, {at(8.3, 5.3), at(23.7, 5.3), at(23.7, 14.7), at(8.3, 14.7)}));
  design.add(lineString(inner, {at(15, 5.3), at(15, 10), at(8.3, 10)}));
  // Runs 0.1 m beside the line string before it, so that the pair shows both faces of the inner
  // walls.
  design.add(lineString(inner, {at(15.1, 5.3), at(15.1, 10.1), at(8.3, 10.1)}));
  design.add(door(at(18, 5), 1.0));
  design.add(door(at(15, 7), 0.8));
  design.add(door(at(11, 10), 0.8));
}

void addTexts(V7Design& design) {
  const Header rooms{.level = kRooms, .color = 1}, notes{.level = kNotes, .color = 4};
  design.add(text(rooms, at(10, 7.5), 3e5, "Kitchen"));
  design.add(text(rooms, at(10, 12), 3e5, "Study"));
  design.add(text(rooms, at(18, 10), 3e5, "Living room"));
  design.add(text(notes, at(0.5, 20.5), 4e5, "Site plan, all lengths in metres"));
  design.add(text(notes, at(21.7, 1), 2.5e5, "Drive", 90));
}

}  // namespace

V7Design makeSitePlan() {
  V7Design design;
  // The range ends at 21 m although the plot ends at 20, because the note at y 20.5 is 0.4 m high
  // and reaches 20.9.
  design.setRange(at(0, 0), at(30, 21));
  design.add(levelNames({{kPlot, "Plot"},
                         {kWalls, "Walls"},
                         {kDoors, "Doors"},
                         {kRooms, "Rooms"},
                         {kTrees, "Trees"},
                         {kNotes, "Notes"}}));
  addPlot(design);
  addHouse(design);
  addTexts(design);
  return design;
}
