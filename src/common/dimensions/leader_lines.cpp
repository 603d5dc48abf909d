/*
 * Finds the leader of a text, gives the colour and weight of dimension lines in design values, and
 * computes the lines drawn beside or around a text. The two geometry functions work in drawing
 * coordinates throughout and convert each point only as it is handed out. Sizes taken from the
 * leader are multiplied by leaderScale() first, so hook, gap and frame grow together. Output
 * arguments count only when the return value reports success.
 */
#include "common/dimensions/leader_lines.h"

#include <numbers>

#include "core/values/colors.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/annotation/db_leader.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/geometry/ge.h"

namespace {

constexpr int kBoxCorners = 4;

KyGeVector3d unitOrX(const KyGeVector3d& direction) {
  return direction.isZeroLength() ? KyGeVector3d{1.0, 0.0, 0.0} : direction / direction.length();
}

double leaderScale(const KyDbLeader& leader) {  // on all sizes; the host takes 0 for 1
  return std::abs(leader.dimscale()) < kTiny ? 1.0 : std::abs(leader.dimscale());
}

}  // namespace

bool findAttachedLeader(const KyDbEntity& entity, KyDbObjectId& leader) {
  for (KyDbObjectId id : entity.reactorIds()) {
    const KyDbOpened<KyDbObject> reactor(id, OpenMode::Read);
    // Compares the exact class, so other kinds of reactor are passed over. The first leader in
    // reactor order wins, and without one the argument keeps its value.
    if (!reactor || reactor->isA() != KyDbLeader::desc()) continue;
    leader = id;
    return true;
  }
  return false;
}

Status getEntityDgnColor(const KyDbEntity* entity, std::uint32_t& color) {
  const auto* settings = dynamic_cast<const KyDbDimSettings*>(entity);
  if (!settings) return Status::InvalidInput;
  const KyCmColor line = settings->dimclrd();
  return convertColorDwg2Dgn(line.isByBlock() ? entity->color() : line, color, entity);
}

Status getEntityDgnWeight(const KyDbEntity* entity, std::uint32_t& weight) {
  const auto* settings = dynamic_cast<const KyDbDimSettings*>(entity);
  if (!settings) return Status::InvalidInput;
  const std::int16_t line = settings->dimlwd();
  return convertLineWeightDwg2Dgn(line == lineweight::kByBlock ? entity->lineWeight() : line, weight);
}

bool computeFrameSegment(const KyArray<KyGePoint3d>& box, double width, const KyGeVector3d& normal,
                         const KyDbLeader* leader, KyGePoint3d& start, KyGePoint3d& end) {
  constexpr int kTextAbove = 1;
  if (!leader || box.length() < kBoxCorners || leader->numVertices() < 2) return false;
  const KyGeVector3d along = box[1] - box[0];
  const KyGePoint3d last = leader->lastVertex();
  // Measured from the text's direction at its first corner: a leader that ends left of a text
  // running right gives about 180 degrees, so the text lies ahead along the box. Below 90 or above
  // 270 degrees it lies the other way.
  const double angle = (last - box[0]).angleTo(along, normal);
  const bool endsBeforeText = angle > kPi / 2 - kTiny && angle < 3 * kPi / 2 + kTiny;
  const KyGeVector3d towardsText = unitOrX(endsBeforeText ? along : -along);

  const double hook = leader->hasHookLine() ? leader->dimasz() * leaderScale(*leader) : 0.0;
  // A negative gap fails this test, so such a text gets the hook line but no line along it.
  const bool isUnderlined = leader->dimtad() == kTextAbove && width > kTiny && leader->dimgap() > kTiny;
  start = convertPointDwg2Dgn(last - towardsText * hook, GlobalOrigin::Add);
  // With gap 1, scale 2 and width 30 the line runs 32 beyond the leader's last vertex.
  const double reach = isUnderlined ? leader->dimgap() * leaderScale(*leader) + width : 0.0;
  end = convertPointDwg2Dgn(last + towardsText * reach, GlobalOrigin::Add);
  return true;
}

bool computeTextFramePoints(const KyDbMText* text, const KyDbLeader* leader, std::vector<KyGePoint3d>& points) {
  KyArray<KyGePoint3d> box;
  if (!text || !leader || failed(text->getBoundingPoints(box)) || box.length() < kBoxCorners) return false;
  const double gap = std::abs(leader->dimgap()) * leaderScale(*leader);
  // The diagonal of a square with the gap as its side; turned by 135 degrees it moves the first
  // corner by one gap along both directions of the text.
  KyGeVector3d outwards = unitOrX(box[1] - box[0]) * (gap * std::numbers::sqrt2);
  outwards.rotateBy(3 * kPi / 4, text->normal());
  const std::size_t first = points.size();
  // The corners come row by row, so 3 goes before 2 to walk round the box. The offset turns a
  // quarter with each corner to keep pointing outwards.
  for (int corner : {0, 1, 3, 2}) {
    points.push_back(convertPointDwg2Dgn(box[corner] + outwards, GlobalOrigin::Add));
    outwards.rotateBy(-kPi / 2, text->normal());
  }
  points.push_back(KyGePoint3d(points[first]));
  return true;
}
