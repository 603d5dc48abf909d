// Ties host dimensions to the objects that were made from the elements they measured. What cannot be tied stays where
// it is; that is no failure.
#include <algorithm>

#include "platform/host/annotation/db_dim_assoc.h"
#include "platform/host/annotation/db_leader.h"
#include "platform/host/entities/db_block_reference.h"
#include "v7/annotation/dimension_import.h"

namespace kinds = v7::dimension;

namespace {

constexpr KyGeTol kSamePlace{1e-6, 1e-6};

// Vertices and middles are followed when the object changes: the first that the reference's own point lies on.
bool snapToVertex(KyDbOsnapPointRef& reference, KyDbObjectPath path, double parameter) {
  const int edgeAtPoint = static_cast<int>(parameter) + 1;
  for (int edge : {0, edgeAtPoint}) {
    path.edge = edge;
    reference.setMainPath(path);
    for (SnapType type : {SnapType::Start, SnapType::End, SnapType::Middle}) {
      reference.setSnapType(type);
      KyGePoint3d place;
      if (succeeded(reference.findPoint(place)) && place.isEqualTo(reference.point(), kSamePlace)) return true;
    }
  }
  path.edge = 0;
  reference.setMainPath(std::move(path));
  return false;
}

// The parameter of a point of the drawing on the curve at the end of the path; 0 beside it.
double parameterAt(const KyDbObjectPath& path, KyGePoint3d point) {
  for (std::size_t i = 0; i + 1 < path.ids.size(); ++i) {
    if (const KyDbOpened<KyDbBlockReference> block(path.ids[i], OpenMode::Read); block) {
      point.transformBy(block->blockTransform().inverse());
    }
  }
  double parameter = 0.0;
  const KyDbOpened<KyDbCurve> curve(path.ids.back(), OpenMode::Read);
  return curve && succeeded(curve->getParamAtPoint(point, parameter)) ? parameter : 0.0;
}

void snap(KyDbOsnapPointRef& reference, const MsV7AssocPoint& tie, const KyDbObjectPath& path) {
  using Kind = MsV7AssocPoint::Kind;
  reference.setMainPath(path);
  if (tie.kind == Kind::Origin) {
    const KyDbOpened<KyDbBlockReference> cell(path.ids.back(), OpenMode::Read);
    reference.setSnapType(cell ? SnapType::Node : SnapType::Insertion);
    return;
  }
  if (tie.kind == Kind::Arc && tie.keyPoint == MsV7AssocPoint::KeyPoint::Centre) {
    reference.setSnapType(SnapType::Center);
    return;
  }
  const double parameter = parameterAt(path, reference.point());
  if (tie.hasSecondElement()) {
    reference.setSnapType(SnapType::Intersection);
  } else if (snapToVertex(reference, path, parameter)) {
    return;
  } else if (tie.kind == Kind::Linear) {
    reference.setSnapType(SnapType::None);  // the host knows no other fractions of a segment
    return;
  } else {
    reference.setSnapType(SnapType::Nearest);
  }
  reference.setNearPointParam(parameter);
}

}  // namespace

// From the outermost block reference to the object that was made from the element.
bool MsV7DimensionImport::findObjectPath(std::uint32_t elementId, KyDbObjectPath& path) const {
  constexpr std::size_t kDeepest = 100;  // a damaged file can make an element its own owner
  std::vector<std::uint32_t> owners{elementId};
  for (std::uint32_t owner; owners.size() < kDeepest && m_file->getReplacementId(owners.back(), owner);) {
    owners.push_back(owner);
  }
  for (; !owners.empty(); owners.pop_back()) {
    const MsV7Element* element = m_file->findElementById(owners.back());
    KyDbObjectIdArray made;
    if (!element || !m_file->getObjectIdsForElement(element, made)) continue;
    const std::uint8_t type = element->getType();
    const bool isCell = type == v7::type::kCell || type == v7::type::kSharedCell;
    const auto found = std::find_if(made.begin(), made.end(), [&](KyDbObjectId id) {
      const KyDbOpened<KyDbEntity> entity(id, OpenMode::Read);
      return entity && (KyDbBlockReference::cast(entity.get()) != nullptr) == isCell;
    });
    if (found == made.end()) continue;
    path.ids.push_back(*found);
    // A complex element ends the path as well: its components are parts of its curve.
    if (!isCell || owners.size() == 1) return true;
  }
  return false;
}

// The points of a dimension that can be tied, each with its index in the association. False when there is none.
bool MsV7DimensionImport::findTies(KyDbObjectId id, std::vector<Tie>& ties) const {
  const std::uint8_t kind = m_record.kind;
  const KyDbOpened<KyDbEntity> made(id, OpenMode::Read);
  if (kind == kinds::kNote) {
    if (KyDbLeader::cast(made.get())) ties = {{0, 0}};
    return !ties.empty();
  }
  if (!KyDbDimension::cast(made.get())) return false;
  if (kinds::isRound(kind)) {
    if (m_points.size() > 2) ties = {{0, 1}};
    return !ties.empty();
  }
  std::uint64_t mark = 0;
  if (!m_file->getDimensionMark(id, mark) || mark >= m_points.size()) return false;
  const auto point = static_cast<std::size_t>(mark);
  if (kind == kinds::kOrdinate) {
    ties = {{point, 1}};
  } else if (kinds::isLinear(kind) && point >= 1) {
    const bool isExchanged = m_points[point].text == MsV7DimPoint::Text::Centred;
    ties = {{m_record.isStacked ? 0 : point - 1, isExchanged}, {point, !isExchanged}};
  } else if (kinds::isAngular(kind) && point >= 2) {
    ties = {{0, 2}, {m_record.isStacked ? 1 : point - 1, 0}, {point, 1}};
  }
  return !ties.empty();
}

std::unique_ptr<KyDbOsnapPointRef> MsV7DimensionImport::makeReference(std::size_t index) const {
  const auto& tie = m_points[index].association;
  KyGePoint3d point;
  KyDbObjectPath path;
  if (!tie || !getPoint(index, point) || !findObjectPath(tie->elementId, path)) return nullptr;
  auto reference = std::make_unique<KyDbOsnapPointRef>(toHost(point));
  snap(*reference, *tie, path);
  if (tie->hasSecondElement()) {
    KyDbObjectPath second;
    if (!findObjectPath(tie->secondElementId, second)) return nullptr;
    reference->setIntersectionPath(std::move(second));
  }
  // A host object that has this point elsewhere would take the dimension away from what the design measures.
  KyGePoint3d place;
  const bool isElsewhere = succeeded(reference->findPoint(place)) && !place.isEqualTo(reference->point(), kSamePlace);
  return isElsewhere ? nullptr : std::move(reference);
}

void MsV7DimensionImport::createAssociations() const {
  for (int i = m_firstId; i < m_ids.length(); ++i) {
    std::vector<Tie> ties;
    KyDbObjectId id;
    if (!findTies(m_ids[i], ties) || succeeded(kydbGetDimAssocId(m_ids[i], id))) continue;
    auto association = std::make_unique<KyDbDimAssoc>();
    bool isTied = false;
    for (const Tie& tie : ties) {
      std::unique_ptr<KyDbOsnapPointRef> reference = makeReference(tie.point);
      isTied |= reference && succeeded(association->setPointRef(tie.index, reference));
    }
    if (!isTied || failed(kydbPostDimAssoc(m_ids[i], association.get(), id))) continue;
    const KyDbOpened<KyDbDimAssoc> posted(association.release());  // the drawing's now
    (void)kydbUpdateDimension(m_ids[i]);                           // what it cannot move stays
  }
}
