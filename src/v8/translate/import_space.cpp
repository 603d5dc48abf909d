#include "v8/translate/import_space.h"

#include <numeric>

#include "common/drawing/entity_order.h"
#include "common/drawing/import_frame.h"
#include "common/drawing/symbol_tables.h"
#include "core/session/losses.h"
#include "core/session/name_maps.h"
#include "core/session/trans_context.h"
#include "core/values/units.h"
#include "platform/host/database/db_layout.h"
#include "platform/system/memory.h"
#include "v8/element/application.h"
#include "v8/element/graphic_element.h"
#include "v8/element/named_group.h"
#include "v8/file/database.h"
#include "v8/file/dictionary.h"
#include "v8/reference/reference_attachment.h"
#include "v8/translate/dispatch.h"
#include "v8/translate/import.h"

MsSpaceImport::MsSpaceImport(MsModel& model, KyDbBlockTableRecord& space)
    : m_model(model), m_database(model.file()), m_space(space), m_drawing(*space.database()) {}

// ---- The elements.

Status MsSpaceImport::importElements() {
  const std::size_t expected = m_model.getDgnElementCount();  // saves the lists from growing
  m_ids.items().reserve(expected);
  prepareToFill(m_ids.items().data(), expected * sizeof(KyDbObjectId));
  m_keys.reserve(expected);
  prepareToFill(m_keys.data(), expected * sizeof(MsDrawOrderKey));
  return m_model.setElementCallback(
      [this](MsElement& element, MsWalkSource source, std::uint64_t place, MsElementFate& fate) {
        return convertModelElement(element, source, place, fate);
      });
}

Status MsSpaceImport::convertModelElement(MsElement& element, MsWalkSource source, std::uint64_t place,
                                          MsElementFate& fate) {
  if (!currentV8Database()) return Status::Busy;
  fate = MsElementFate::Release;
  const bool isListed = source == MsWalkSource::List;
  if (element.getType() == dgntype::kReference && !isListed) return Status::Ok;  // comes again, from its list
  if (isPassedOver(element, m_database)) {
    m_database.markConverted(element);
    return Status::Ok;
  }
  if (element.getType() == dgntype::kNamedGroup) {  // converted when all its members are
    fate = MsElementFate::Keep;
    return Status::Ok;
  }

  if (checkUserBreak() || isElementLimitReached()) return Status::LimitReached;
  KyDbObjectIdArray ids;
  if (Status status = convertElement(element, ids); failed(status)) return status;
  if (!element.dependenciesResolvable()) {
    fate = MsElementFate::Pending;
    m_database.addPendingElement(element, isListed ? MsDatabase::Ownership::Borrowed : MsDatabase::Ownership::Taken);
  }
  if (ids.isEmpty()) return Status::Ok;
  m_keys.insert(m_keys.end(), static_cast<std::size_t>(ids.length()), keyOf(element, place));
  m_ids.append(ids);
  return Status::Ok;
}

Status MsSpaceImport::convertElement(MsElement& element, KyDbObjectIdArray& ids) {
  if (element.getType() == dgntype::kGroupData) return Status::Ok;  // coordinate systems come at the end
  const Status status = convertElementDgn2Dwg(&element, &m_space, &m_database, ids);
  if (endsImport(status)) return status;
  if (failed(status)) recordLoss(MsLoss::FailedElement);
  return Status::Ok;
}

// ---- What lies above what.

MsDrawOrderKey MsSpaceImport::keyOf(const MsElement& element, std::uint64_t place) {
  MsDrawOrderKey key{.sequence = place};
  if (const auto* reference = MsReferenceAttachment::cast(&element)) {
    key.isOnTop = !reference->getElementsBelow();
    key.position = key.isOnTop ? positionOfReference(element) : positionOf(element);
    key.referenceOrder = key.isOnTop ? reference->getAttachmentOrdinal() : 0;
    return key;
  }
  key.position = positionOf(element);
  key.levelPriority = static_cast<std::int32_t>(m_database.getLevelAttribute(element.getLevelId()));
  if (const MsGrElement* graphic = MsGrElement::cast(&element)) key.elementPriority = graphic->getPriority();
  return key;
}

namespace {

std::int32_t indexIn(const MsApplication* order, std::uint64_t elementId) {
  if (!order) return 0;
  const auto& entries = order->getOrderEntries();
  const auto found = std::ranges::find(entries, elementId, &MsApplication::OrderEntry::elementId);
  return found == entries.end() ? 0 : static_cast<std::int32_t>(found - entries.begin());
}

}  // namespace

std::int32_t MsSpaceImport::positionOf(const MsElement& element) {
  const MsApplication* order = m_model.findApplicationElement();
  if (element.getType() == dgntype::kRasterReference && order && order->getSubKind() == MsApplication::kRastersFirst)
    return -1;
  if (m_ownPosition < 0) m_ownPosition = indexIn(order, 0);
  return m_ownPosition;
}

// Without a draw order of the model's own, 3D references lie above flat ones.
std::int32_t MsSpaceImport::positionOfReference(const MsElement& element) const {
  if (const MsApplication* order = m_model.findApplicationElement()) return indexIn(order, element.getElementId());
  const MsModelSettings* settings = m_model.getSettings();
  if (settings && settings->is3D()) return 1;
  MsUnitsInfo attached;
  return findBlockNameForCell(element.getElementId(), m_database, attached) && attached.is3d ? 1 : 0;
}

// ---- What ends the space.

Status MsSpaceImport::endSpace() {
  if (Status status = finishPendingElements(m_database); failed(status)) return status;
  if (Status status = importCoordinateSystems(); failed(status)) return status;
  if (Status status = importGroups(); failed(status)) return status;
  applyDrawOrder();
  return importExtentsOrPaper();
}

// One that fails is in the drawing without its ties.
Status finishPendingElements(MsDatabase& file) {
  for (std::uint32_t i = 0; i < file.getPendingElementCount(); ++i) {
    if (Status status = file.getPendingElementAt(i)->postProcessDependencies(); endsImport(status)) return status;
  }
  file.clearPendingElements();
  return Status::Ok;
}

// One that cannot be converted is left out; one whose name the drawing has stands for that record.
Status MsSpaceImport::importCoordinateSystems() {
  const KyDbOpened<KyDbUCSTable> table(m_drawing.symbolTableId(SymbolTable::Ucs), OpenMode::Write);
  if (!table) return table.status();
  for (std::uint32_t i = 0; i < m_model.getReferenceCount(); ++i) {
    MsElement& element = *m_model.getReferenceAt(i);
    std::unique_ptr<KyDbObject> object;
    if (element.getType() != dgntype::kGroupData || failed(element.toDwgEntity(object))) continue;
    auto record = takeAs<KyDbUCSTableRecord>(std::move(object));
    if (!record) continue;
    KyDbObjectId id;
    if (failed(table->getAt(record->name(), id))) {
      const KyDbOpened<KyDbUCSTableRecord> added = table->add(std::move(record));
      if (!added || failed(element.finishDwgObject(*added))) continue;
      id = added->objectId();
    }
    m_database.setDwgIdForElement(element.getElementId(), id);
  }
  return Status::Ok;
}

Status importNamedGroup(MsNamedGroupHeader& header, MsDatabase& file, KyDbDatabase& drawing, KyDbObjectId& id) {
  const KyDbOpened<KyDbDictionary> groups(drawing.groupDictionaryId(), OpenMode::Write);
  if (!groups) return groups.status();
  KyString name = file.legalizeGroupName(header.getName(), NameSide::Host);
  while (groups->has(name)) name = file.nextAnonymousGroupName();
  const KyDbOpened<KyDbGroup> group = groups->setAt(name, std::make_unique<KyDbGroup>());
  if (!group) return group.status();
  if (Status status = header.finishDwgObject(*group); failed(status)) return status;
  id = group->objectId();
  file.setDwgIdForElement(header.getElementId(), id);
  return Status::Ok;
}

Status MsSpaceImport::importGroups() {
  MsDgnDictionary& dictionary = m_database.getDictionary();
  dictionary.loadNamedGroups(m_model);
  for (MsNamedGroupHeader* header : dictionary.getNamedGroups()) {
    KyDbObjectId id;
    if (Status status = importNamedGroup(*header, m_database, m_drawing, id); failed(status)) return status;
  }
  return Status::Ok;
}

bool drawsAbove(const MsDrawOrderKey& a, const MsDrawOrderKey& b) {
  const auto rank = [](const MsDrawOrderKey& key) {
    return std::tuple(key.position, key.referenceOrder, key.levelPriority, key.elementPriority, key.isOnTop,
                      key.sequence);
  };
  return rank(a) > rank(b);
}

void MsSpaceImport::applyDrawOrder() {
  const auto drawsBelow = [](const MsDrawOrderKey& a, const MsDrawOrderKey& b) { return drawsAbove(b, a); };
  if (std::ranges::is_sorted(m_keys, drawsBelow)) return setDrawOrder(m_space, m_ids);
  std::vector<int> order(m_keys.size());
  std::iota(order.begin(), order.end(), 0);
  std::ranges::stable_sort(order, drawsBelow, [this](int index) -> const MsDrawOrderKey& { return m_keys[index]; });
  KyDbObjectIdArray sorted;
  for (int index : order) sorted.append(m_ids[index]);
  setDrawOrder(m_space, sorted);
}

Status MsSpaceImport::importExtentsOrPaper() {
  const MsModelSettings* settings = m_model.getSettings();
  if (!settings) return Status::Ok;
  if (settings->isSheet()) {
    const KyDbOpened<KyDbLayout> layout(m_space.layout(), OpenMode::Write);
    return layout ? importPageSetup(*layout, *settings) : layout.status();
  }
  KyGePoint3d low, high;
  settings->getRange(low, high);
  if (Status status = m_drawing.setExtmin(convertPointDgn2Dwg(low)); failed(status)) return status;
  return m_drawing.setExtmax(convertPointDgn2Dwg(high));
}
