/*
 * Puts random areas into a drawing: solids, hatches, gradients, wipeouts, images, and a label with
 * a fill. Each function draws its numbers from spot.chance, builds one entity or a few and hands
 * them to spot.put; the hatches share addLoops for their outline and islands. The order of the
 * draws decides which shapes a sequence of numbers gives, and the order of the puts which entity
 * covers another, so neither should be changed lightly.
 */
#include "platform/host/annotation/db_text.h"
#include "platform/host/entities/db_face.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_image.h"
#include "platform/system/files.h"
#include "tests/support/chance/ingredients.h"
#include "tests/support/images.h"

namespace {

struct Rectangle {
  double left, bottom, right, top;
  std::vector<KyGePoint2d> corners() const { return {{left, bottom}, {right, bottom}, {right, top}, {left, top}}; }
  // Nothing stops the sides from crossing. addLoops takes at most 0.8 off each side, which leaves
  // 0.4 of the smallest rectangle, 2 wide.
  Rectangle shrunk(double by) const { return {left + by, bottom + by, right - by, top - by}; }
};

Rectangle anyRectangle(Spot& spot) {
  const double left = spot.chance.between(0, 4), bottom = spot.chance.between(0, 4);
  return {left, bottom, left + spot.chance.between(2, 6), bottom + spot.chance.between(2, 6)};
}

// The outline may be curved, and hold an island with another one within.
void addLoops(Spot& spot, KyDbHatch& hatch) {
  const Rectangle outline = anyRectangle(spot);
  // Only the second edge, the right side, gets the bulge.
  const double bulge = spot.chance.happens(0.3) ? 0.4 : 0;
  (void)hatch.appendLoop(hatchloop::kExternal, outline.corners(), {0, bulge, 0, 0});
  if (!spot.may("islands")) return;
  (void)hatch.appendLoop(hatchloop::kOutermost, outline.shrunk(0.5).corners(), {});
  // Lies 0.3 inside the first island, and is only added when that one exists.
  if (spot.chance.happens(0.4)) (void)hatch.appendLoop(hatchloop::kDefault, outline.shrunk(0.8).corners(), {});
}

template <class Corners>
void putCorners(Spot& spot) {
  const auto [left, bottom, right, top] = anyRectangle(spot);
  // Thickness is drawn even if it is then not used, so this draw does not depend on the answer
  // below.
  const double lean = spot.chance.between(0, 1), thickness = spot.chance.between(0.2, 3);
  // The corners go bottom left, bottom right, top left, top right, not around the outline. Both
  // upper ones move by the same lean, which gives a parallelogram.
  auto corners = std::make_unique<Corners>(KyGePoint3d{left, bottom, 0}, KyGePoint3d{right, bottom, 0},
                                           KyGePoint3d{left + lean, top, 0}, KyGePoint3d{right + lean, top, 0});
  if (spot.may("thickness", 0.2)) corners->setThickness(thickness);
  spot.put(std::move(corners));
}

}  // namespace

void addSolid(Spot& spot) { spot.chance.happens(0.7) ? putCorners<KyDbSolid>(spot) : putCorners<KyDbTrace>(spot); }

void addFill(Spot& spot) {
  auto hatch = std::make_unique<KyDbHatch>();
  (void)hatch->setPattern(HatchPatternType::PreDefined, L"SOLID");
  addLoops(spot, *hatch);
  spot.put(std::move(hatch));
}

void addPattern(Spot& spot) {
  auto hatch = std::make_unique<KyDbHatch>();
  hatch->setPatternAngle(spot.chance.between(0, 3));
  (void)hatch->setPatternSpace(spot.chance.between(0.2, 0.9));
  hatch->setPatternDouble(spot.chance.happens(0.3));
  (void)hatch->setPattern(HatchPatternType::UserDefined, L"_USER");
  addLoops(spot, *hatch);
  spot.put(std::move(hatch));
}

void addGradient(Spot& spot) {
  auto hatch = std::make_unique<KyDbHatch>();
  hatch->setGradientName(L"LINEAR");
  (void)hatch->setGradientColors({KyCmColor::fromIndex(1), KyCmColor::fromIndex(5)}, {0.0f, 1.0f});
  addLoops(spot, *hatch);
  spot.put(std::move(hatch));
}

void addMask(Spot& spot) {
  const auto [left, bottom, right, top] = anyRectangle(spot);
  auto mask = std::make_unique<KyDbWipeout>();
  (void)mask->setOrientation({left, bottom, 0}, {right - left, 0, 0}, {0, top - bottom, 0});
  // One line goes in before the mask and one after, so the mask can cover the first but not the
  // second.
  addLine(spot);
  spot.put(std::move(mask));
  addLine(spot);
}

void addImage(Spot& spot) {
  writeBitmap(spot.plan.folder() + L"\\scan.bmp", 200, 100);
  KyDbObjectId dictionary;
  if (failed(KyDbRasterImageDef::createImageDictionary(&spot.plan.drawing.database, dictionary))) return;
  auto definition = std::make_unique<KyDbRasterImageDef>();
  (void)definition->setSourceFileName(spot.plan.folder() + L"\\scan.bmp");
  (void)definition->loadImage();
  auto image = std::make_unique<KyDbRasterImage>();
  {
    // The block ends the write access to the dictionary before the image is put into the drawing.
    // The definition passes to the dictionary, under a new name so that it replaces no earlier
    // one.
    const KyDbOpened<KyDbDictionary> images(dictionary, OpenMode::Write);
    image->setDefinition(images->setAt(spot.plan.newName(L"scan"), std::move(definition))->objectId());
  }
  const auto [left, bottom, right, top] = anyRectangle(spot);
  const KyGeVector3d width{right - left, spot.chance.between(-1, 1), 0};
  (void)image->setOrientation({left, bottom, 0}, width, KyGeVector3d{-width.y, width.x, 0} * 0.5);
  spot.put(std::move(image));
}

// The label starts inside the fill, which spans 4 to 7 by 4 to 6. Put first, it lies beneath the
// fill; put last, it stays readable.
void addLabelOnFill(Spot& spot) {
  const bool isCovered = spot.chance.happens(0.3);
  const auto write = [&] {
    spot.put(std::make_unique<KyDbText>(KyGePoint3d{4.2, 4.2, 0}, L"Hall", KyDbObjectId(), 0.5));
  };
  if (isCovered) write();
  auto fill = std::make_unique<KyDbHatch>();
  (void)fill->setPattern(HatchPatternType::PreDefined, L"SOLID");
  (void)fill->appendLoop(hatchloop::kExternal, Rectangle{4, 4, 7, 6}.corners(), {});
  spot.put(std::move(fill));
  if (!isCovered) write();
}
