/*
 * Lays out the paper space of a plan: a page of 210 by 148, two viewports side by side onto the
 * plan, and furnished spots for a title and a legend. addSheet sets the page first, then places
 * things through Spots on the paper block; without such a block it adds nothing.
 */
#include "platform/host/annotation/db_text.h"
#include "platform/host/database/db_layout.h"
#include "tests/support/chance/ingredients.h"

namespace {

void addView(Spot& spot, double center, const KyGeVector3d& corner) {
  auto view = std::make_unique<KyDbViewport>();
  view->setCenterPoint({center, 60, 0}), view->setWidth(90), view->setHeight(100);
  // A scale of 2 in a plan with 1000 units to the metre gives a custom scale of 0.002: one metre
  // takes 2 units of paper, and the width of 90 shows 45 metres.
  const double scale = spot.chance.pick({0.5, 1.0, 2.0});
  const double unit = spot.plan.unitsPerMetre(), x = spot.chance.between(20, 100), y = spot.chance.between(20, 80);
  view->setViewCenter({(corner.x + x) * unit, (corner.y + y) * unit});
  (void)view->setCustomScale(scale / unit);
  if (spot.chance.happens(0.2)) view->setTwistAngle(0.3);
  view->setIsOn(spot.chance.happens(0.9));
  KyDbObjectIdArray frozen;
  for (const KyDbObjectId layer : spot.plan.layers)
    if (spot.may("frozen in views", 0.2)) frozen.append(layer);
  (void)view->freezeLayers(frozen);
  spot.put(std::move(view));
}

}  // namespace

// Two views of the plan, with something of its own below and above them.
void addSheet(OfficePlan& plan, Chance chance) {
  KyDbObjectId paper;
  const KyDbObjectId blocks = plan.drawing.database.symbolTableId(SymbolTable::Block);
  if (failed(kydbPeek<KyDbBlockTable>(blocks)->getAt(L"*Paper_Space", paper))) return;
  {
    const auto layout = Drawing::write<KyDbLayout>(kydbPeek<KyDbBlockTableRecord>(paper)->layout());
    (void)layout->initialize();
    (void)kydbSetPaperSize(layout.get(), 210, 148);
  }
  const KyGePoint3d corner =
      KyGePoint3d() + plan.corner() * plan.unitsPerMetre();  // so that there is something to view
  plan.drawing.add(std::make_unique<KyDbLine>(corner, corner + KyGeVector3d{9, 0, 0} * plan.unitsPerMetre()));
  Spot spot(plan, chance, paper, {}, 0);
  if (plan.has("solid")) addSolid(spot);
  // With a width of 90 around 50 and 150 the views reach from 5 to 95 and from 105 to 195, apart
  // from each other and within the 210 of the page.
  addView(spot, 50, plan.corner());
  addView(spot, 150, plan.corner());
  Spot(plan, chance.branch("title"), paper, KyGeMatrix3d::translation({60, 60, 0}), 0).furnish();
  Spot(plan, chance.branch("legend"), paper, KyGeMatrix3d::translation({150, 120, 0}), 0).furnish();
}
