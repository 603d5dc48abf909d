/*
 * Shows a block through one or more transforms and works out extents, exploded parts and drawing
 * from that. All three go through placements(), which gives one transform for a plain reference
 * and one for each cell of an array. Drawing explodes the block first and then adds the
 * attributes, which already stand in the owner's coordinates. Whoever looks into the block holds
 * an InsideBlock meanwhile: it stops endless nesting and decides when the measures, shared by all
 * references, are dropped.
 */
#include "platform/host/entities/db_block_reference.h"

#include <unordered_map>

#include "platform/host/annotation/text_frame.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/object_state.h"
#include "platform/host/entities/entity_parts.h"

namespace {

// The blocks that are being looked into. One that shows itself, by way of others perhaps, would go on for ever.
std::vector<KyDbObjectId> openBlocks;
constexpr std::size_t kDeepestBlock = 256;  // each level takes calls; what lies deeper counts as empty

// A drawing can show one block thousands of times. It is measured once, until anything changes.
struct Measures {
  // What hostChanges() gave when the maps were begun; another value means that both are stale.
  std::uint64_t state = 0;
  std::unordered_map<KyDbObjectId, KyDbExtents> boxes;
  std::unordered_map<KyDbObjectId, std::size_t> parts;
} measures;

// Keeps a block on the open list while the object lives. It tests false where the block counts as
// empty: not readable, already open further out, or below 256 open ones. Objects must go in the
// reverse order of their making, as local variables do, because the destructor takes off the last
// id, whichever that is.
class InsideBlock {
 public:
  explicit InsideBlock(KyDbObjectId id) {
    // Only the outermost block drops the measures, so one nested measurement keeps the same maps
    // from start to end.
    if (openBlocks.empty() && measures.state != hostChanges()) measures = {hostChanges(), {}, {}};
    if (openBlocks.size() < kDeepestBlock && std::find(openBlocks.begin(), openBlocks.end(), id) == openBlocks.end())
      m_block = kydbPeek<KyDbBlockTableRecord>(id);
    // Pushed even when the block was refused, since the destructor pops in either case.
    openBlocks.push_back(id);
  }
  InsideBlock(const InsideBlock&) = delete;
  ~InsideBlock() { openBlocks.pop_back(); }
  explicit operator bool() const { return m_block != nullptr; }
  const KyDbBlockTableRecord* operator->() const { return m_block; }
  const KyDbBlockTableRecord& operator*() const { return *m_block; }

 private:
  const KyDbBlockTableRecord* m_block = nullptr;
};

// The box in the block's own coordinates. An empty one is stored too, so a block without extents
// is not measured again.
KyDbExtents extentsOf(const KyDbBlockTableRecord& block) {
  auto& known = measures.boxes;
  const auto found = known.find(block.objectId());
  if (found != known.end()) return found->second;
  KyDbExtents extents;
  (void)block.getGeomExtents(extents);  // without any the box stays empty
  return known[block.objectId()] = extents;
}

// An external reference keeps its own block empty.
const std::vector<KyDbObjectId>& shownBy(const KyDbBlockTableRecord& block) {
  const KyDbDatabase* drawing = block.xrefDatabase();
  return (drawing ? *kydbPeek<KyDbBlockTableRecord>(drawing->modelSpaceId()) : block).entityIds();
}

// How many entities a block shows, up to the number from which it is not taken apart any more: blocks that each place
// the next twice double it at every step.
constexpr std::size_t kTooManyParts = 10'000;
// Each entity counts one, and a reference adds what its block shows, once, however many cells an
// array has. Above a block with one line, blocks that each place the one below twice count 4, 10,
// 22 and so on; the twelfth reaches the cap.
std::size_t partsOf(const KyDbBlockTableRecord& block, std::size_t depth = 0) {
  // Not stored, because the limit belongs to this path and the same block may be reached by a
  // shorter one.
  if (depth == kDeepestBlock) return kTooManyParts;
  auto& known = measures.parts;
  // The 0 goes in before the descent, so a block that comes round to itself finds it and the
  // recursion ends.
  const auto [found, isNew] = known.try_emplace(block.objectId(), 0);
  if (!isNew) return found->second;
  std::size_t count = 0;
  for (KyDbObjectId id : shownBy(block)) {
    const auto* reference = kydbPeek<KyDbBlockReference>(id);
    const auto* inner = reference ? kydbPeek<KyDbBlockTableRecord>(reference->block()) : nullptr;
    count += 1 + (inner ? partsOf(*inner, depth + 1) : 0);
  }
  // Looked up anew: entries added by the inner calls may have rehashed the map and made the
  // iterator invalid.
  return known[block.objectId()] = std::min(count, kTooManyParts);
}

// Boxes stay boxes: the block's extents can be moved as a whole.
bool keepsAxes(const KyGeMatrix3d& matrix) {
  // With at most one filled column in each row, every outer axis depends on a single block axis.
  // Quarter turns, mirrors and scales pass; a turn by 45 degrees puts two values of about 0.707 in
  // a row and fails. The tolerance absorbs rounding, such as a cosine of 90 degrees that comes out
  // near 6e-17.
  for (int row = 0; row < 3; ++row) {
    int filled = 0;
    for (int column = 0; column < 3; ++column) filled += std::abs(matrix(row, column)) > 1e-12;
    if (filled > 1) return false;
  }
  return true;
}

}  // namespace

KyDbBlockReference::KyDbBlockReference(const KyGePoint3d& position, KyDbObjectId block)
    : m_position(position), m_block(block) {}

KyGeMatrix3d KyDbBlockReference::blockTransform() const {
  KyGeVector3d x = directionInPlane(m_normal, m_rotation);
  KyGeVector3d y = m_normal.crossProduct(x);
  KyGeMatrix3d matrix;
  matrix.setAxes(m_position, x * m_scaleFactors.x, y * m_scaleFactors.y, m_normal * m_scaleFactors.z);
  if (auto* block = kydbPeek<KyDbBlockTableRecord>(m_block)) {
    KyGeVector3d origin = block->origin().toVector();
    // Moves the block's origin onto the position. With origin x 1, scale 2 and position x 10 the
    // translation is 10 - 2 = 8, and the origin lands at 2 * 1 + 8 = 10.
    matrix.setTranslationPart(m_position.toVector() - origin.transformBy(matrix));
  }
  return matrix;
}

// The inverse of blockTransform(): takes the matrix apart into position, normal, rotation and
// scale. Members are written only after all checks, so a refused matrix changes nothing, which
// transformBy() relies on.
Status KyDbBlockReference::setBlockTransform(const KyGeMatrix3d& matrix) {
  KyGePoint3d origin;
  KyGeVector3d x, y, z;
  matrix.getAxes(origin, x, y, z);
  KyGeScale3d scale{x.length(), y.length(), z.length()};
  double smallest = std::min({scale.x, scale.y, scale.z});
  // An axis of no length has no direction, and the divisions below need a length above zero.
  if (!(smallest > 0.0)) return Status::InvalidInput;
  x = x / scale.x;
  y = y / scale.y;
  z = z / scale.z;
  constexpr double kSquare = 1e-6;  // cosine; matrices from design files are no better
  if (std::abs(x.dotProduct(y)) > kSquare || std::abs(y.dotProduct(z)) > kSquare || std::abs(z.dotProduct(x)) > kSquare)
    return Status::InvalidInput;
  // A negative triple product means a left-handed system. Turning both x and its scale leaves
  // their product as it was. A mirror in y, with axes (1,0,0), (0,-1,0), (0,0,1), becomes x scale
  // -1 and a rotation by pi, from which normal cross x gives the same y again.
  if (x.crossProduct(y).dotProduct(z) < 0.0) {  // mirrored: along the block's x axis, so that the normal stays
    scale.x = -scale.x;
    x = -x;
  }
  KyGePoint3d position;
  if (auto* block = kydbPeek<KyDbBlockTableRecord>(m_block)) position = block->origin();
  m_position = position.transformBy(matrix);
  m_normal = z;
  m_rotation = angleInPlane(x, m_normal);
  m_scaleFactors = scale;
  return Status::Ok;
}

Status KyDbBlockReference::appendAttribute(KyDbAttribute* attribute, KyDbObjectId& id) {
  if (!attribute) return Status::NullObject;
  // The list takes the part as a unique_ptr, so the raw pointer is wrapped for the call. It can
  // still be read afterwards, as either the list or the caller owns the attribute by then.
  std::unique_ptr<KyDbObject> part(attribute);
  Status status = m_attributes.append(*this, part);
  (void)part.release();  // after a failure it is still the caller's
  id = attribute->objectId();
  return status;
}

Status KyDbBlockReference::appendAttribute(KyDbAttribute* attribute) {
  KyDbObjectId id;
  return appendAttribute(attribute, id);
}

KyDbOpened<KyDbAttribute> KyDbBlockReference::openAttribute(int index, OpenMode mode) const {
  if (index < 0 || index >= numAttributes()) return KyDbOpened<KyDbAttribute>(Status::IndexOutOfRange);
  // A loose attribute has no id to open by, so it is passed on directly and the mode plays no
  // part.
  if (KyDbObject* loose = m_attributes.looseAt(index))
    return KyDbOpened<KyDbAttribute>(static_cast<KyDbAttribute*>(loose));
  return KyDbOpened<KyDbAttribute>(m_attributes.idAt(index), mode);
}

// Positions here are not indexes for openAttribute(), which still counts erased attributes: with
// the second of three erased, this gives two ids while the third attribute stays at index 2.
std::vector<KyDbObjectId> KyDbBlockReference::attributeIds() const {
  std::vector<KyDbObjectId> ids;
  for (int i = 0; i < numAttributes(); ++i)
    if (m_attributes.at(i)) ids.push_back(m_attributes.idAt(i));
  return ids;
}

Status KyDbBlockReference::transformBy(const KyGeMatrix3d& matrix) {
  // The insert goes first, so that a refused matrix leaves the attributes where they were.
  // Stretching x by 2 on an insert turned by 45 degrees, for instance, skews its axes to a cosine
  // of -0.6 and is refused.
  if (failed(setBlockTransform(matrix * blockTransform()))) return Status::CannotTransform;
  return m_attributes.forEach<KyDbAttribute>([&](KyDbAttribute& attribute) { return attribute.transformBy(matrix); });
}

Status KyDbBlockReference::getGeomExtents(KyDbExtents& extents) const {
  extents = KyDbExtents();
  if (InsideBlock block(m_block); block) {
    for (const KyGeMatrix3d& placement : placements()) {
      KyDbExtents box;
      // Moving the finished box is quick, and exact where axes are kept. Otherwise it grows: for a
      // circle of radius 1 turned by 45 degrees it would reach 1.414 from the center, so moved
      // copies of the entities are measured instead, unless there are too many.
      if (keepsAxes(placement) || partsOf(*block) == kTooManyParts) {  // the latter: a box around the box
        box = extentsOf(*block);
        if (!box.isEmpty()) box.transformBy(placement);
      } else {
        EntityList parts;
        for (KyDbObjectId id : shownBy(*block))
          if (auto* entity = kydbPeek<KyDbEntity>(id)) appendMovedCopy(*entity, placement, parts);
        (void)extentsOfParts(parts, box);  // without any the box stays empty
      }
      extents.addExtents(box);
    }
  }
  (void)m_attributes.forEach<KyDbAttribute>([&](const KyDbAttribute& attribute) {
    // An attribute without extents is passed over; the Ok below lets the others still be measured.
    KyDbExtents box;
    if (succeeded(attribute.getGeomExtents(box))) extents.addExtents(box);
    return Status::Ok;
  });
  return extents.isEmpty() ? Status::NoExtents : Status::Ok;
}

// Adds to the list without clearing it, and leaves the attributes out.
Status KyDbBlockReference::explode(EntityList& parts) const {
  InsideBlock block(m_block);
  if (!block) return Status::NotApplicable;
  for (const KyGeMatrix3d& placement : placements()) {
    for (KyDbObjectId id : block->entityIds()) {
      auto* entity = kydbPeek<KyDbEntity>(id);
      if (!entity) continue;
      // One entity may add several parts or none, so the new ones are found by the old size. Only
      // they are resolved against this reference, not what the caller already had in the list.
      std::size_t first = parts.size();
      appendMovedCopy(*entity, placement, parts);
      for (std::size_t i = first; i < parts.size(); ++i) resolveByBlock(static_cast<KyDbEntity&>(*parts[i]), *this);
    }
  }
  return Status::Ok;
}

bool KyDbBlockReference::worldDraw(KyGiWorldDraw* draw) const {
  EntityList parts;
  (void)explode(parts);                                               // without a block only the attributes show
  std::erase_if(parts, [](const std::unique_ptr<KyDbObject>& part) {  // values, not their definitions, are shown
    auto* definition = KyDbAttributeDefinition::cast(part.get());
    return definition && !definition->isConstant();
  });
  if (drawParts(parts, draw)) return true;
  // LimitReached is no error here: it ends the loop once the drawing asks to stop, and becomes the
  // true that is returned.
  Status status = m_attributes.forEach<KyDbAttribute>([&](const KyDbAttribute& attribute) {
    return !attribute.isInvisible() && draw->geometry().nested(attribute) ? Status::LimitReached : Status::Ok;
  });
  return status == Status::LimitReached;
}

void KyDbBlockReference::planeMatrix(KyGeMatrix3d& matrix) const { matrix = planeMatrixThrough(m_normal, m_position); }

// The two part lists stand outside the property list and are therefore visited by name.
void KyDbBlockReference::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  visitProperties(fields);
  m_attributes.visitFields("attributes", fields);
  m_filters.visitFields("filters", fields);
}

void KyDbBlockReference::visitParts(const std::function<void(KyDbPart&)>& visit) {
  m_attributes.visitParts(visit);
  m_filters.visitParts(visit);
}

// A mirror turns the insert's own axes round: the spacings then run backwards.
Status KyDbMInsertBlock::transformBy(const KyGeMatrix3d& matrix) {
  // Taken before the base call, which changes normal and rotation.
  KyGeVector3d column = directionInPlane(normal(), rotation()), row = normal().crossProduct(column);
  if (Status status = BaseClass::transformBy(matrix); failed(status)) return status;
  const KyGeVector3d x = directionInPlane(normal(), rotation()), y = normal().crossProduct(x);
  // The moved old direction, measured along the new axis, gives the factor with its sign. Scaling
  // by 2 turns a spacing of 5 into 10; mirroring x on an unrotated insert gives -1 and so -5.
  m_columnSpacing *= column.transformBy(matrix).dotProduct(x);
  m_rowSpacing *= row.transformBy(matrix).dotProduct(y);
  return Status::Ok;
}

std::vector<KyGeMatrix3d> KyDbMInsertBlock::placements() const {
  KyGeMatrix3d first = blockTransform();
  KyGeVector3d x = directionInPlane(normal(), rotation()), y = normal().crossProduct(x);
  std::vector<KyGeMatrix3d> cells;
  // Widened first, since 65535 * 65535 does not fit an int.
  cells.reserve(std::size_t{m_rows} * m_columns);
  // Row by row, starting at the insert itself. The shift is applied after the block transform, so
  // the scale factors do not stretch the spacings. With no rows or no columns the list is empty
  // and the block does not show.
  for (int row = 0; row < m_rows; ++row)
    for (int column = 0; column < m_columns; ++column)
      cells.push_back(KyGeMatrix3d::translation(x * (column * m_columnSpacing) + y * (row * m_rowSpacing)) * first);
  return cells;
}
