#include "v8/geometry/path_element.h"

#include "common/curves/points.h"
#include "common/drawing/symbol_tables.h"
#include "core/session/posting.h"
#include "core/values/tolerance.h"
#include "v8/element/area_fill.h"
#include "v8/file/database.h"
#include "v8/tables/level.h"
#include "v8/tables/line_style.h"

MsWidths MsPathElement::getComponentWidths(bool) const { return getDwgWidths(LoneWidth::Even).value_or(MsWidths()); }

Status MsPathElement::appendPolylineVertices(MsOutlineBuilder&, const MsWidths&) const { return Status::Ok; }

std::optional<MsWidths> MsPathElement::getDwgWidths(LoneWidth lone) const {
  MsWidths widths;
  const bool hasStart = getStartWidth(widths.start), hasEnd = getEndWidth(widths.end);
  if (!hasStart && !hasEnd) return std::nullopt;
  if (!hasEnd && lone == LoneWidth::Even) widths.end = widths.start;
  return MsWidths{convertLengthDgn2Dwg(widths.start), convertLengthDgn2Dwg(widths.end)};
}

MsWidths MsPathElement::getTaper(bool inShape) const {
  double start;
  return inShape || getStartWidth(start) ? MsPathElement::getComponentWidths(inShape) : MsWidths();
}

void MsPathElement::setDgnWidths(const MsWidths& widths) {
  setStartWidth(convertLengthDwg2Dgn(widths.start));
  setEndWidth(convertLengthDwg2Dgn(widths.end));
}

void MsPathElement::setDgnThickness(double thickness) {
  if (std::abs(thickness) > kTiny) setThickness(convertLengthDwg2Dgn(thickness));
}

KyGePoint3d MsPathElement::toDwg(const KyGePoint3d& point) const { return toDwgPoint(point, is3d()); }

KyGePoint3d MsPathElement::toDgn(const KyGePoint3d& point) const { return toDgnPoint(point, is3d()); }

std::optional<double> MsPathElement::getDwgThickness() const {
  double thickness;
  if (!getThickness(thickness) || !(std::abs(thickness) > kTiny)) return std::nullopt;
  return convertLengthDgn2Dwg(thickness);
}

int MsPathElement::loopType() const { return isHole() ? hatchloop::kDefault : hatchloop::kExternal; }

bool MsPathElement::drawsWidths() const {
  if (getLineStyle() == v8::kStyleByCell) return true;  // every instance has another
  const MsDatabase* file = currentV8Database();
  const MsLineStyles* styles = file ? file->getLineStyles() : nullptr;
  const MsLevels* levels = file ? file->getLevelHeader() : nullptr;
  return styles &&
         styles->findByNumber(levels ? levels->resolveLineStyle(getLineStyle(), getLevelId()) : getLineStyle());
}

void MsPathElement::setRangeFrom(const KyGePoint3d& low, const KyGeVector3d& extent) {
  const KyGePoint3d start = wholeUors(low);
  setRange(MsElementRange::between(start, start + wholeUors(KyGePoint3d() + extent).toVector()));
}

void MsPathElement::widenRange() {
  double start = 0.0, end = 0.0;
  const bool hasStart = getStartWidth(start), hasEnd = getEndWidth(end);
  if (!hasStart && !hasEnd) return;
  const double half = std::trunc(std::max(start, std::abs(end)) / 2);
  const KyGeVector3d margin{half, half, 0.0};
  setRange(MsElementRange::between(range().lowPoint() - margin, range().highPoint() + margin));
}

Status MsPathElement::complete(std::unique_ptr<KyDbEntity> entity, std::unique_ptr<KyDbObject>& object) const {
  object.reset();
  if (!entity) return Status::Ok;
  if (Status status = applySymbology(*entity); failed(status)) return status;
  object = std::move(entity);
  return Status::Ok;
}

KyGeVector3d fillNormal(const MsAreaFill& fill, const KyGeVector3d& outlineNormal) {
  if (fill.hasPatternFlag(MsAreaFill::kRotation)) {
    const KyGeVector3d own = fill.rotation.rotateVector(KyGeVector3d::kUnitZ);
    if (!own.isZeroLength()) return own.normal();
  }
  return (fill.hasPattern || fill.hasGradient) && facesAway(outlineNormal) ? -outlineNormal : outlineNormal;
}
