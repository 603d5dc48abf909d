/*
 * Makes three dimension styles for a plan and draws dimensions, leaders and tolerances that pick
 * from them. The styles have to come first, since a pick from an empty list would divide by zero.
 * Points are in metres from the spot's corner and Spot::put takes them to their place, while the
 * size of texts and arrows hangs on a dimension scale: the style holds the one for model space,
 * and putStyled sets another where the place is scaled differently. putDimension adds what only
 * dimensions have, an override text and sometimes a shifted one.
 */
#include "platform/host/annotation/db_dimension.h"
#include "platform/host/annotation/db_leader.h"
#include "tests/support/chance/ingredients.h"
#include "tests/support/table_records.h"

namespace {

const KyGeVector3d kUp{0, 0, 1};

// Sizes are in drawing units, so that a scaled place makes them larger.
template <class T>
KyDbObjectId putStyled(Spot& spot, std::unique_ptr<T> entity) {
  entity->setStyle(spot.chance.pick(spot.plan.dimensionStyles));
  // In model space the ratio is 1 and the style's scale holds. In a block with 0.01 units to the
  // metre, inside a drawing in metres, it is 0.01, so the entity gets its own. The tolerance
  // absorbs rounding, as with 39.37 units to the metre.
  if (const double scale = spot.scale() / spot.plan.unitsPerMetre(); std::abs(scale - 1) > 1e-9)
    entity->setDimscale(spot.scale());
  return spot.put(std::move(entity));
}

template <class T>
void putDimension(Spot& spot, std::unique_ptr<T> dimension) {
  // It has to be a copy: pick returns a reference into a vector that is gone after this statement.
  // In a text, <> stands for the measured value.
  const KyString words = spot.chance.pick(std::vector<KyString>{L"", L"", L"", L"about <>", L"see plan"});
  dimension->setTextOverride(words);
  const KyGeVector3d move{spot.chance.between(-1, 1), spot.chance.between(0, 2), 0};
  const bool isMoved = spot.may("moved texts", 0.15);
  const KyDbObjectId id = putStyled(spot, std::move(dimension));
  // put gives a null id when the entity cannot be transformed, and then there is nothing to open.
  if (!isMoved || id.isNull()) return;
  const auto placed = Drawing::write<KyDbDimension>(id);
  // The position is by now in the units of the surroundings, so a move of 0.5 metres has to become
  // 500 in millimetres.
  placed->setTextPosition(placed->textPosition() + move * spot.scale());
}

}  // namespace

void addDimensionStyles(OfficePlan& plan, Chance chance) {
  for (const wchar_t* name : {L"Rooms", L"Site", L"Details"}) {
    const auto style = addRecord<KyDbDimStyleTableRecord>(plan.drawing, SymbolTable::DimStyle, name);
    plan.dimensionStyles.push_back(style->objectId());
    const double text = chance.between(0.15, 0.5), arrow = chance.between(0.1, 0.5);
    // The sizes below are in metres, and this scale takes them to drawing units: a text of 0.25
    // becomes 250 in millimetres.
    style->setDimscale(plan.unitsPerMetre());
    style->setDimtxt(text), style->setDimasz(arrow), style->setDimgap(text / 4);
    style->setDimexe(text / 2), style->setDimexo(text / 3), style->setDimcen(arrow);
    // All looks are drawn ahead of their switch, so that without it the next style still gets the
    // same numbers.
    const int above = chance.below(3), places = chance.below(4), zeros = chance.pick({0, 8});
    const bool isLevel = chance.happens(0.3), isInside = chance.happens(0.5), hasLine = chance.happens(0.5);
    const KyString unit = chance.pick(std::vector<KyString>{L"", L"<> m", L"~<>"});
    const wchar_t* const tick = chance.pick({L"_OBLIQUE", L"", L"_OPEN30", L"_SMALL", L"_NONE"});
    const int lineColor = chance.below(4), textColor = chance.below(4), extensionColor = chance.below(4);
    if (plan.has("dimension looks")) {
      // Both 1 and 2 end as 1, so it is twice as likely as 0.
      style->setDimtad(above == 2 ? 1 : above), style->setDimdec(places), style->setDimzin(zeros);
      style->setDimtih(isLevel), style->setDimtoh(isLevel), style->setDimtix(isInside), style->setDimtofl(hasLine);
      style->setDimpost(unit);
      if (*tick) (void)style->setDimblk(tick);
      style->setDimclrd(KyCmColor::fromIndex(static_cast<std::uint16_t>(lineColor)));
      style->setDimclrt(KyCmColor::fromIndex(static_cast<std::uint16_t>(textColor)));
      style->setDimclre(KyCmColor::fromIndex(static_cast<std::uint16_t>(extensionColor)));
    }
    if (chance.happens(0.2) && plan.has("second units")) style->setDimalt(true), style->setDimaltf(3.28);
  }
}

void addLinearDimension(Spot& spot) {
  // b lies at least a metre to the right of a, so the length is never zero. The line runs above
  // both points, whose y stays below 3.
  const KyGePoint3d a{spot.chance.between(0, 2), spot.chance.between(0, 3), 0},
      b{spot.chance.between(3, 10), spot.chance.between(0, 3), 0}, line{5, spot.chance.between(4, 7), 0};
  const double angle = spot.chance.pick({0.0, 0.0, 0.2});
  if (spot.chance.happens(0.5))
    putDimension(spot, std::make_unique<KyDbAlignedDimension>(a, b, line));
  else
    putDimension(spot, std::make_unique<KyDbRotatedDimension>(angle, a, b, line));
}

void addAngularDimension(Spot& spot) {  // or the length of an arc
  // Seen from the corner, a lies level and b between 50 and 90 degrees up. The arc's point stands
  // at about 37 degrees, so it is always inside the angle.
  const KyGePoint3d corner{1, 1, 0}, a{spot.chance.between(4, 9), 1, 0}, b{spot.chance.between(1, 6), 7, 0},
      arc{5, 4, 0};
  // Kept in a variable, as drawing anew for each test could make two dimensions or none.
  const int kind = spot.chance.below(3);
  if (kind == 0) putDimension(spot, std::make_unique<KyDb3PointAngularDimension>(corner, a, b, arc));
  if (kind == 1) putDimension(spot, std::make_unique<KyDb2LineAngularDimension>(corner, a, corner, b, arc));
  if (kind == 2) putDimension(spot, std::make_unique<KyDbArcDimension>(corner, a, b, arc));
}

void addRadialDimension(Spot& spot) {
  // The chord point is at least a metre from the center. For a diameter it is mirrored to the far
  // side: (6, 5) about (4, 4) gives (2, 3).
  const KyGePoint3d center{4, 4, 0}, chord{4 + spot.chance.between(1, 3), 4 + spot.chance.between(0, 3), 0};
  const double length = spot.chance.between(0.3, 2);
  if (spot.chance.happens(0.5))
    putDimension(spot, std::make_unique<KyDbRadialDimension>(center, chord, length));
  else
    putDimension(spot, std::make_unique<KyDbDiametricDimension>(chord, center + (center - chord), length));
}

void addOrdinateDimension(Spot& spot) {
  const KyGePoint3d point{spot.chance.between(1, 4), 2, 0};
  putDimension(spot,
               std::make_unique<KyDbOrdinateDimension>(true, point, KyGePoint3d{spot.chance.between(1, 6), 8, 0}));
}

void addLeader(Spot& spot) {
  auto leader = std::make_unique<KyDbLeader>();
  const KyGePoint3d tip{spot.chance.between(0, 3), 0, 0}, bend{spot.chance.between(3, 5), spot.chance.between(3, 7), 0};
  // The last stretch is level and more than 3 metres long, as the bend stays left of 5.
  for (const KyGePoint3d& point : {tip, bend, KyGePoint3d{8, bend.y, 0}}) leader->appendVertex(point);
  // Not through putDimension, which opens what it moves as a KyDbDimension; a leader is none.
  putStyled(spot, std::move(leader));
}

void addTolerance(Spot& spot) {
  putStyled(spot, std::make_unique<KyDbFcf>(L"{\\Fgdt;j}%%v0.1%%vA", KyGePoint3d{2, 5, 0}, kUp, KyGeVector3d{1, 0, 0}));
}
