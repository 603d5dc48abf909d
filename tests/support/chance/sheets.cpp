#include "platform/host/annotation/db_text.h"
#include "platform/host/database/db_layout.h"
#include "tests/support/chance/ingredients.h"

namespace {

void addView(Spot& spot, double x, const KyGeVector3d& corner) {
  auto view = std::make_unique<KyDbViewport>();
  view->setCenterPoint({x, 60, 0}), view->setWidth(90), view->setHeight(100);
  const double scale = spot.chance.pick({0.5, 1.0, 2.0});
  view->setViewCenter({corner.x + spot.chance.between(20, 100), corner.y + spot.chance.between(20, 80)});
  (void)view->setCustomScale(scale / spot.plan.unitsPerMetre());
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
  plan.drawing.add(std::make_unique<KyDbLine>(KyGePoint3d() + plan.corner(), KyGePoint3d{9, 0, 0} + plan.corner()));
  Spot spot(plan, chance, paper, {}, 0);
  if (plan.has("solid")) addSolid(spot);
  addView(spot, 50, plan.corner());
  addView(spot, 150, plan.corner());
  Spot(plan, chance.branch("title"), paper, KyGeMatrix3d::translation({60, 60, 0}), 0).furnish();
  Spot(plan, chance.branch("legend"), paper, KyGeMatrix3d::translation({150, 120, 0}), 0).furnish();
}
