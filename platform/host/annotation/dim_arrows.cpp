/*
 * Looks up the block for an arrow head by name and builds it when the drawing has none. Each known
 * name is paired with a function that only fills a list with lines, circles or a polyline and
 * leaves the database alone. kydbArrowBlock then adds a record under that name and moves the list
 * into it, handing back the new block's id once every part is in.
 */
#include "platform/host/annotation/dim_arrows.h"

#include "platform/host/database/db_database.h"
#include "platform/host/entities/db_polyline.h"
#include "platform/host/geometry/ge.h"

namespace {

using Entities = std::vector<std::unique_ptr<KyDbEntity>>;

void line(Entities& parts, double x1, double y1, double x2, double y2) {
  parts.push_back(std::make_unique<KyDbLine>(KyGePoint3d{x1, y1, 0.0}, KyGePoint3d{x2, y2, 0.0}));
}

void circle(Entities& parts, double radius) {
  parts.push_back(std::make_unique<KyDbCircle>(KyGePoint3d::kOrigin, KyGeVector3d::kUnitZ, radius));
}

void none(Entities&) {}

void open30(Entities& parts) {
  // Tangent of 15 degrees, about 0.268, so that the two legs enclose 30 degrees at the tip.
  const double half = std::tan(kPi / 12.0);
  line(parts, 0.0, 0.0, -1.0, half);
  line(parts, 0.0, 0.0, -1.0, -half);
}

void closed(Entities& parts) {
  line(parts, 0.0, 0.0, -1.0, 1.0 / 6.0);
  line(parts, -1.0, 1.0 / 6.0, -1.0, -1.0 / 6.0);
  line(parts, -1.0, -1.0 / 6.0, 0.0, 0.0);
}

void oblique(Entities& parts) { line(parts, -0.5, -0.5, 0.5, 0.5); }

void origin(Entities& parts) { circle(parts, 0.5); }

void smallDot(Entities& parts) {  // two half circles as wide as the dot's radius fill it
  constexpr double kRadius = 0.0625;
  // A bulge of 1 is a half circle. The centre line runs at radius 0.03125, and the width of 0.0625
  // covers everything from the centre out to 0.0625.
  auto dot = std::make_unique<KyDbPolyline>(2);
  (void)dot->addVertexAt(0, {-0.5 * kRadius, 0.0}, 1.0, kRadius, kRadius);
  (void)dot->addVertexAt(1, {0.5 * kRadius, 0.0}, 1.0, kRadius, kRadius);
  dot->setClosed(true);
  parts.push_back(std::move(dot));
}

void smallCircle(Entities& parts) { circle(parts, 0.125); }

struct Arrow {
  const wchar_t* name;
  void (*draw)(Entities&);
};
constexpr Arrow kArrows[] = {{L"_NONE", none},        {L"_OPEN30", open30}, {L"_CLOSED", closed},
                             {L"_OBLIQUE", oblique},  {L"ORIGIN", origin},  {L"_DOTSMALL", smallDot},
                             {L"_SMALL", smallCircle}};

}  // namespace

Status kydbArrowBlock(KyDbDatabase& database, const KyString& name, KyDbObjectId& block) {
  KyDbObjectId tableId = database.symbolTableId(SymbolTable::Block);
  auto* known = kydbPeek<KyDbBlockTable>(tableId);
  // A block already in the drawing is taken as it is, whatever it contains, and nothing is opened
  // for writing.
  if (known && succeeded(known->getAt(name, block))) return Status::Ok;
  auto arrow = std::find_if(std::begin(kArrows), std::end(kArrows),
                            [&](const Arrow& candidate) { return name.equalsNoCase(candidate.name); });
  if (arrow == std::end(kArrows)) return Status::KeyNotFound;

  KyDbOpened<KyDbBlockTable> table(tableId, OpenMode::Write);
  if (!table) return table.status();
  auto made = std::make_unique<KyDbBlockTableRecord>();
  if (Status status = made->setName(arrow->name); failed(status)) return status;
  KyDbOpened<KyDbBlockTableRecord> record = table->add(std::move(made));
  if (!record) return record.status();
  Entities parts;
  arrow->draw(parts);
  // For "_NONE" the list is empty and so is the block, which DimDrawing::arrow reads as no arrow
  // head.
  for (std::unique_ptr<KyDbEntity>& part : parts) {
    (void)part->setColorIndex(0);  // as the dimension's lines
    (void)part->setLineWeight(lineweight::kByBlock);
    if (KyDbOpened<KyDbEntity> entity = record->append(std::move(part)); !entity) return entity.status();
  }
  block = record->objectId();
  return Status::Ok;
}
