// Hatches, which design files do not have: a solid one becomes filled shapes, each with its holes in a cell of its own,
// and a pattern becomes its lines.
#include "common/blocks/cell_contents.h"
#include "core/session/losses.h"
#include "core/values/colors.h"
#include "core/values/units.h"
#include "platform/host/entities/db_hatch.h"
#include "v7/cells/cell.h"
#include "v7/fills/filled_hatch.h"
#include "v7/geometry/complex_shape.h"
#include "v7/geometry/line.h"

namespace {

std::unique_ptr<MsV7Cell> createCell(bool is3D) {
  if (is3D) return std::make_unique<MsV7Cell3D>();
  return std::make_unique<MsV7Cell2D>();
}

template <class Line>
void addLine(MsV7Cell& cell, const KyGePoint3d& start, const KyGePoint3d& end) {
  auto line = std::make_unique<Line>();
  line->copyHeaderProperties(cell);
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

Status MsV7Cell::fromDwgHatch(const KyDbHatch& hatch, bool& handled) {
  if (hatch.isGradient()) {
    if (Status status = takeGradientColor(hatch); failed(status)) return status;
  }
  const bool isSolid = hatch.isSolidFill() || hatch.isGradient();
  if (!m_is3D || !isSolid) m_name = L"DWG Hatch: " + hatch.patternName();
  return isSolid ? addSolidLoops(hatch, handled) : addPatternLines(hatch, handled);
}

// An external loop starts a group, the others are its holes. Outermost ones can stand before their external loop.
Status MsV7Cell::addSolidLoops(const KyDbHatch& hatch, bool& handled) {
  MsV7Cell* group = nullptr;
  MsV7Elements waiting;
  auto startGroup = [&](std::unique_ptr<MsV7Element> outline) {
    std::unique_ptr<MsV7Cell> next = createCell(m_is3D);
    next->copyHeaderProperties(*this);
    next->setHole(true);
    next->addChild(std::move(outline));
    for (auto& hole : std::exchange(waiting, {})) next->addChild(std::move(hole));
    next->computeRange();
    group = next.get();
    addChild(std::move(next));
  };
  for (int i = 0; i < hatch.numLoops(); ++i) {
    const int type = hatch.loopTypeAt(i);
    if (type & hatchloop::kNotClosed || !isHatchLoopShown(hatch, type)) continue;
    auto shape = std::make_unique<MsV7ComplexShape>(m_is3D);
    shape->copyHeaderProperties(*this);
    bool reversed = false;
    if (Status status = shape->addHatchLoop(hatch, i, reversed); failed(status)) return status;
    shape->computeRange();
    if (shape->getRangeLow() == shape->getRangeHigh()) continue;  // a point fills nothing
    replaceFillsBySolid(*shape, getColor());

    const bool waits = !group && type & hatchloop::kOutermost;
    const bool isExternal = type & hatchloop::kExternal;
    shape->setHole(waits || !isExternal);
    if (waits) {
      waiting.push_back(std::move(shape));
    } else if (isExternal) {
      startGroup(std::move(shape));
    } else if (group) {
      group->addChild(std::move(shape));
      group->computeRange();
    } else {
      addChild(std::move(shape));
    }
  }
  if (!waiting.empty()) {  // no external loop came: the first one is the outline after all
    std::unique_ptr<MsV7Element> outline = std::move(waiting.front());
    waiting.erase(waiting.begin());
    MsV7GrElement::cast(outline.get())->setHole(false);
    startGroup(std::move(outline));
  }
  handled = getChildCount() != 0;
  return Status::Ok;
}

Status MsV7Cell::addPatternLines(const KyDbHatch& hatch, bool& handled) {
  std::vector<KyGePoint2d> starts, ends;
  const Status status = hatch.getHatchLinesData(starts, ends);
  if (status == kHatchTooDense) return Status::Ok;  // no design could hold that many lines
  if (failed(status)) return status;
  KyGeMatrix3d toWorld;
  hatch.planeMatrix(toWorld);
  auto toDesign = [&](const KyGePoint2d& point) {
    return convertPointDwg2Dgn(KyGePoint3d{point.x, point.y, 0.0}.transformBy(toWorld), GlobalOrigin::Add);
  };
  const auto add = m_is3D ? addLine<MsV7Line3D> : addLine<MsV7Line2D>;
  for (std::size_t i = 0; i < starts.size(); ++i) add(*this, toDesign(starts[i]), toDesign(ends[i]));
  handled = getChildCount() != 0;
  return Status::Ok;
}
