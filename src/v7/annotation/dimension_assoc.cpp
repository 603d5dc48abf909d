// Ties host dimensions to the objects that were made from the elements they measured. What cannot be tied stays where
// it is; that is no failure.
#include <algorithm>

#include "platform/host/annotation/db_leader.h"
#include "platform/host/entities/db_block_reference.h"
#include "v7/annotation/dimension_import.h"

namespace {

DimSnap snapOf(const MsV7AssocPoint& tie, const KyDbObjectPath& path) {
  using Kind = MsV7AssocPoint::Kind;
  if (tie.hasSecondElement()) return {DimSnap::Kind::Intersection};
  if (tie.kind == Kind::Linear) return {DimSnap::Kind::Segment, tie.vertex + 1, tie.fraction};
  if (tie.kind == Kind::Origin) {
    const KyDbOpened<KyDbBlockReference> cell(path.ids.back(), OpenMode::Read);
    return {cell ? DimSnap::Kind::Node : DimSnap::Kind::Insertion};
  }
  const bool isCentre = tie.kind == Kind::Arc && tie.keyPoint == MsV7AssocPoint::KeyPoint::Centre;
  return {isCentre ? DimSnap::Kind::Centre : DimSnap::Kind::OnCurve};
}

}  // namespace

// From the outermost block reference to the object that was made from the element.
bool MsV7DimensionImport::findObjectPath(std::uint32_t elementId, KyDbObjectPath& path) const {
  constexpr std::size_t kDeepest = 100;  // a damaged file can make an element its own owner
  std::vector<std::uint32_t> owners{elementId};
  for (std::uint32_t owner; owners.size() < kDeepest && m_file->findParentId(owners.back(), owner);) {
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

std::vector<DimTie> MsV7DimensionImport::findTies(KyDbObjectId id) const {
  const std::uint8_t kind = m_record.kind;
  const KyDbOpened<KyDbEntity> made(id, OpenMode::Read);
  if (!KyDbLeader::cast(made.get()) && !KyDbDimension::cast(made.get())) return {};
  if (dimkind::isRound(kind) && m_points.size() < 3) return {};
  std::uint64_t segment = 0;
  const bool hasSegments = kind != dimkind::kNote && !dimkind::isRound(kind);
  if (hasSegments && (!m_file->getDimensionMark(id, segment) || segment >= m_points.size())) return {};
  return findDimTies(kind, segment, m_record.isStacked, m_points[segment].text == DimJustification::Centred);
}

std::unique_ptr<KyDbOsnapPointRef> MsV7DimensionImport::fillOsnapPointRef(std::size_t index) const {
  const auto& tie = m_points[index].association;
  KyGePoint3d point;
  KyDbObjectPath path;
  KyDbObjectPath crossing;
  if (!tie || !getPoint(index, point) || !findObjectPath(tie->elementId, path)) return nullptr;
  if (tie->hasSecondElement() && !findObjectPath(tie->secondElementId, crossing)) return nullptr;
  return makePointReference(toHost(point), snapOf(*tie, path), path, std::move(crossing));
}

void MsV7DimensionImport::createAssociations() const {
  for (int i = m_firstId; i < m_ids.length(); ++i) {
    tieDimension(m_ids[i], findTies(m_ids[i]), [this](std::size_t point) { return fillOsnapPointRef(point); });
  }
}
