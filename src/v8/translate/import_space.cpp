#include "v8/translate/import_space.h"

#include <numeric>

#include "common/drawing/entity_order.h"
#include "common/drawing/import_frame.h"
#include "common/drawing/symbol_tables.h"
#include "core/session/losses.h"
#include "core/values/units.h"
#include "platform/host/database/db_layout.h"
#include "v8/element/named_group.h"
#include "v8/file/database.h"
#include "v8/file/dictionary.h"
#include "v8/translate/dispatch.h"
#include "v8/translate/import.h"

MsSpaceImport::MsSpaceImport(MsModel& model, KyDbBlockTableRecord& space)
    : MsModelWalk(model.file()),
      m_model(model),
      m_database(model.file()),
      m_space(space),
      m_drawing(*space.database()) {}

Status MsSpaceImport::importElements() {
  expectElements(m_model.getDgnElementCount());
  return m_model.setElementCallback([this](MsElement& element, Source source, std::uint64_t place, Fate& fate) {
    return convertModelElement(element, source, place, fate);
  });
}

Status MsSpaceImport::convertElement(MsWalkedElement& element, KyDbObjectIdArray& ids) {
  if (element.getType() == dgntype::kGroupData) return Status::Ok;  // coordinate systems come at the end
  const Status status = convertElementDgn2Dwg(static_cast<MsElement*>(&element), &m_space, &m_database, ids);
  if (endsImport(status)) return status;
  if (failed(status)) recordLoss(MsLoss::FailedElement);
  return Status::Ok;
}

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

// Orders and priorities have a sign.
bool drawsAbove(const MsDrawOrderKey& a, const MsDrawOrderKey& b) {
  const auto rank = [](const MsDrawOrderKey& key) {
    return std::tuple(key.position, static_cast<std::int32_t>(key.referenceOrder),
                      static_cast<std::int32_t>(key.levelPriority), static_cast<std::int32_t>(key.elementPriority),
                      key.isOnTop, key.sequence);
  };
  return rank(a) > rank(b);
}

void MsSpaceImport::applyDrawOrder() {
  const std::vector<MsDrawOrderKey>& keys = drawOrderKeys();
  const auto drawsBelow = [](const MsDrawOrderKey& a, const MsDrawOrderKey& b) { return drawsAbove(b, a); };
  if (std::ranges::is_sorted(keys, drawsBelow)) return setDrawOrder(m_space, ids());
  std::vector<int> order(keys.size());
  std::iota(order.begin(), order.end(), 0);
  std::ranges::stable_sort(order, drawsBelow, [&keys](int index) -> const MsDrawOrderKey& { return keys[index]; });
  KyDbObjectIdArray sorted;
  for (int index : order) sorted.append(ids()[index]);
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
