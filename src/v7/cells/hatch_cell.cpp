// Hatches, which design files do not have: a solid one becomes filled shapes, each with its holes in a cell of its own,
// and comes back from them; a pattern becomes its lines.
#include <numeric>

#include "common/fills/boundaries.h"
#include "common/fills/hatch_cut.h"
#include "common/fills/hatch_islands.h"
#include "common/fills/hatch_setup.h"
#include "core/session/losses.h"
#include "core/values/colors.h"
#include "core/values/units.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_hatch.h"
#include "v7/cells/cell.h"
#include "v7/file/database.h"
#include "v7/fills/filled_hatch.h"
#include "v7/geometry/complex_shape.h"
#include "v7/geometry/line.h"

namespace {

// Limits how deep the cutting goes, not how many pieces it gives: the parts of each cut are tried
// again with one less.
constexpr int kMostCuts = 12;

// A file keeps six characters.
bool isHatchName(const KyString& name) { return name == L"DWG H" || name.startsWith(kHatchCellName); }

template <class Line>
void addLine(MsV7Cell& cell, const KyGePoint3d& start, const KyGePoint3d& end) {
  // The range is computed from the end points, so it has to follow them. In a 2D file the z of
  // both points is dropped.
  auto line = std::make_unique<Line>();
  line->takeLooks(cell);
  if constexpr (std::is_same_v<Line, MsV7Line3D>) {
    line->setStartPoint(start);
    line->setEndPoint(end);
  } else {
    line->setStartPoint({start.x, start.y});
    line->setEndPoint({end.x, end.y});
  }
  line->computeRange();
  cell.addChild(std::move(line));
}

bool isFilledShape(const MsV7Element* element) {
  if (element->getType() != v7::type::kComplexShape) return false;
  const MsV7Fills& fills = static_cast<const MsV7ComplexShape*>(element)->getFillLinkages();
  return fills.size() == 1 && fills.front()->isSolidFill();
}

// False for an empty element, so that toDwgSolidHatch can take the first component of a group
// without asking.
bool holdsOnlyFilledShapes(const MsV7Element& element) {
  for (std::size_t i = 0; i < element.getChildCount(); ++i)
    if (!isFilledShape(element.getChild(i))) return false;
  return element.getChildCount() != 0;
}

// A dash of length zero is a dot. One such dash in any line of the pattern is enough; lines that
// cannot be read are passed over.
bool hasDots(const KyDbHatch& hatch) {
  for (int i = 0; i < hatch.numPatternDefinitions(); ++i) {
    double angle, baseX, baseY, offsetX, offsetY;
    std::vector<double> dashes;
    const Status status = hatch.getPatternDefinitionAt(i, angle, baseX, baseY, offsetX, offsetY, dashes);
    if (succeeded(status) && std::ranges::count(dashes, 0.0) != 0) return true;
  }
  return false;
}

}  // namespace

// A design file has no gradients: the colour in which one begins stands for it.
Status MsV7Cell::takeGradientColor(const KyDbHatch& hatch) {
  recordLoss(MsLoss::GradientFill);
  std::vector<KyCmColor> colors;
  std::vector<float> values;
  if (failed(hatch.getGradientColors(colors, values)) || colors.empty()) return Status::Ok;
  std::uint32_t color = 0;
  if (Status status = convertColorDwg2Dgn(colors.front(), color, &hatch); failed(status)) return status;
  setColor(static_cast<std::uint8_t>(color));
  return Status::Ok;
}

// The colour of a gradient has to be set first, because the shapes copy their properties and their
// fill from this cell. A gradient then goes the way of a solid fill, whatever its pattern name.
// The name given here is what isSolidHatch looks for on the way back.
Status MsV7Cell::fromDwgHatch(const KyDbHatch& hatch, bool& handled) {
  if (hatch.isGradient()) {
    if (Status status = takeGradientColor(hatch); failed(status)) return status;
  }
  m_name = kHatchCellName + hatch.patternName();
  if (!hatch.isSolidFill() && !hatch.isGradient()) return addPatternLines(hatch, handled);
  if (followsOutline(hatch)) {
    const auto* layer = kydbPeek<KyDbLayerTableRecord>(hatch.layer());
    recordLossOf(MsLoss::HatchTie, layer ? L"on layer " + toldName(layer->name()) : KyString());
  }
  return addSolidLoops(hatch, handled);
}

// Null for a loop that is only a point, which fills nothing.
Status MsV7Cell::createFilledShape(const KyDbHatch& hatch, int loop, std::unique_ptr<MsV7GrElement>& made) const {
  auto shape = std::make_unique<MsV7ComplexShape>(m_is3D);
  shape->copyHeaderProperties(*this);
  if (Status status = shape->addHatchLoop(hatch, loop); failed(status)) return status;
  shape->computeRange();
  // Equal corners of the range mean that the loop has no extent. The result then stays null with
  // Ok, and the caller has to test for that.
  if (shape->getRangeLow() == shape->getRangeHigh()) return Status::Ok;
  setSolidFill(*shape, getColor());
  made = std::move(shape);
  return Status::Ok;
}

// Each outline begins a group, which gets its holes.
Status MsV7Cell::addSolidLoops(const KyDbHatch& hatch, bool& handled) {
  // With outlines 0 and 3, and loops 1 and 2 as holes of 0, the groups become {0, 1, 2} and {3}.
  // An outline has to be listed before its holes, because addFilledGroup takes the first loop of a
  // group as the outline.
  std::vector<std::vector<int>> groups;
  std::unordered_map<int, std::size_t> groupOfLoop;
  for (const MsHatchIsland& island : findHatchIslands(hatch)) {
    const auto [group, isNew] = groupOfLoop.try_emplace(island.isHole() ? island.owner : island.loop, groups.size());
    if (isNew) groups.emplace_back();
    groups[group->second].push_back(island.loop);
  }
  for (const std::vector<int>& loops : groups)
    if (Status status = addFilledGroup(hatch, loops, kMostCuts); failed(status)) return status;
  handled = getChildCount() != 0;
  return Status::Ok;
}

// One that is too long for an element becomes several, since in pieces an outline would fill its holes.
Status MsV7Cell::addFilledGroup(const KyDbHatch& hatch, const std::vector<int>& loops, int cutsLeft) {
  std::unique_ptr<MsV7Cell> group = create(m_is3D);
  group->copyHeaderProperties(*this);
  group->setHole(true);
  group->setName(MsV7Database::kAnonymousCell);
  for (const int loop : loops) {
    std::unique_ptr<MsV7GrElement> shape;
    if (Status status = createFilledShape(hatch, loop, shape); failed(status)) return status;
    // Without an outline there is nothing to fill, so the holes go too. A hole that is only a
    // point is left out by itself.
    if (!shape && loop == loops.front()) return Status::Ok;
    if (!shape) continue;
    shape->setHole(loop != loops.front());
    group->addChild(std::move(shape));
  }
  group->computeRange();
  // The parts go into this cell one by one, and the group that was too long is dropped. Each part
  // numbers its loops anew from 0, and its loop 0 counts as the outline. When no cuts are left or
  // the cut gives nothing, the group stays as bare outlines without fills, and the loss is told.
  if (group->estimateWords() > v7::kElementWordLimit) {
    const double sag = convertLengthDgn2Dwg(5.0);
    const auto parts = cutsLeft > 0 ? cutHatchArea(hatch, loops, sag) : std::vector<std::unique_ptr<KyDbHatch>>();
    for (const auto& part : parts) {
      std::vector<int> all(static_cast<std::size_t>(part->numLoops()));
      std::iota(all.begin(), all.end(), 0);
      if (Status status = addFilledGroup(*part, all, cutsLeft - 1); failed(status)) return status;
    }
    if (!parts.empty()) return Status::Ok;
    for (std::size_t i = 0; i < group->getChildCount(); ++i) cast(group->getChild(i))->fillLinkages().clear();
    recordLoss(MsLoss::LongFill);
  }
  addChild(std::move(group));
  return Status::Ok;
}

Status MsV7Cell::addPatternLines(const KyDbHatch& hatch, bool& handled) {
  std::vector<KyGePoint2d> starts, ends;
  if (Status status = hatch.getHatchLinesData(starts, ends); failed(status)) return status;
  recordLoss(MsLoss::DrawnOut);
  KyGeMatrix3d toWorld;
  hatch.planeMatrix(toWorld);
  // The ends of the lines lie in the plane of the hatch, so they are first moved into the world
  // and then converted to design coordinates.
  auto toDesign = [&](const KyGePoint2d& point) {
    return convertPointDwg2Dgn(KyGePoint3d{point.x, point.y, 0.0}.transformBy(toWorld), GlobalOrigin::Add);
  };
  const auto add = m_is3D ? addLine<MsV7Line3D> : addLine<MsV7Line2D>;
  const bool showsDots = hasDots(hatch);
  for (std::size_t i = 0; i < starts.size(); ++i) {
    const KyGePoint3d start = toDesign(starts[i]), end = toDesign(ends[i]);
    // Dots are recognised by equal ends before the conversion, since rounding could make a short
    // dash look like one. A piece of no length is thus kept as a dot if the pattern has dots, and
    // dropped as a remnant if it has none.
    const bool isDot = showsDots && starts[i] == ends[i];
    const bool isCutOff = !isDot && start.distanceTo(end) <= v7::kSmallestGap;  // by the edge of the area
    if (!isCutOff) add(*this, start, end);
  }
  // When every piece was dropped the cell is empty, and the caller learns that the hatch was not
  // handled.
  handled = getChildCount() != 0;
  return Status::Ok;
}

// ---- Back into a drawing.

bool MsV7Cell::isNamedByExport() const { return isHatchName(m_name) || MsV7Database::isAnonymousCellName(m_name); }

// A pattern's cell has the name of a hatch too, but holds lines.
bool MsV7Cell::isSolidHatch() const {
  if (!isHatchName(m_name)) return false;
  // Filled shapes may stand directly in the cell or one level down in groups. The first component
  // of another kind, such as the line of a pattern, decides against a solid hatch.
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    const MsV7Element* component = getChild(i);
    const bool isGroup = component->getType() == v7::type::kCell && holdsOnlyFilledShapes(*component);
    if (!isGroup && !isFilledShape(component)) return false;
  }
  return getChildCount() != 0;
}

// Needs a cell for which isSolidHatch is true: the components are taken and cast here without a
// test. The first outline gives the fill colour and the point for the hatch, while the owner of
// the fill is the whole cell.
Status MsV7Cell::toDwgSolidHatch(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) {
  const MsV7Element* first = getChild(0);
  if (first->getType() == v7::type::kCell) first = first->getChild(0);
  const auto& outline = static_cast<const MsV7ComplexShape&>(*first);
  MsV7FilledHatch fill(static_cast<const MsV7FilledHatch&>(*outline.getFillLinkages().front()).getFillColor());
  fill.setOwner(this);
  KyDbObjectIdArray made;
  const Status filled = fill.toDwgHatch(target, made, outline.getFirstPoint());
  if (failed(filled) || made.isEmpty()) return filled;
  // Passed on before the steps that can still fail, so that the caller knows of the new entities
  // even then. The symbology and properties of the cell go to the first of them.
  ids.append(made);
  const KyDbOpened<KyDbEntity> hatch(made[0], OpenMode::Write);
  if (!hatch) return hatch.status();
  if (Status status = applySymbology(*hatch); failed(status)) return status;
  return setDwgProperties(*hatch);
}
