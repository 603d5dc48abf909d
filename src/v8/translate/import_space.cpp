/*
 * Converts the elements of one model into the entities of one block of the drawing. importElements
 * walks the model and sends each element through convertModelElement, which converts it or decides
 * that it waits, is kept or is passed over. endSpace must follow: it ties pending elements, adds
 * coordinate systems and groups, applies the draw order and sets the extents or the page. Ids of
 * elements and entities are shared through the file's database, and the draw order is gathered
 * during the walk.
 */
#include "v8/translate/import_space.h"

#include "common/drawing/import_frame.h"
#include "common/drawing/symbol_tables.h"
#include "core/session/losses.h"
#include "core/session/trans_context.h"
#include "core/values/units.h"
#include "platform/host/database/db_layout.h"
#include "v8/element/named_group.h"
#include "v8/file/database.h"
#include "v8/file/dictionary.h"
#include "v8/translate/dispatch.h"
#include "v8/translate/import.h"

MsSpaceImport::MsSpaceImport(MsModel& model, KyDbBlockTableRecord& space)
    : m_model(model), m_database(model.file()), m_space(space), m_drawing(*space.database()), m_drawOrder(model) {}

// ---- The elements.

Status MsSpaceImport::importElements() {
  m_drawOrder.expect(m_model.getDgnElementCount());
  return m_model.setElementCallback(
      [this](MsElement& element, MsWalkSource source, std::uint64_t place, MsElementFate& fate) {
        return convertModelElement(element, source, place, fate);
      });
}

Status MsSpaceImport::convertModelElement(MsElement& element, MsWalkSource source, std::uint64_t place,
                                          MsElementFate& fate) {
  if (!currentV8Database()) return Status::Busy;
  // The default for every way out below; only named groups and elements that wait for others
  // change it.
  fate = MsElementFate::Release;
  const bool isListed = source == MsWalkSource::List;
  if (element.getType() == dgntype::kReference && !isListed) return Status::Ok;  // comes again, from its list
  if (isPassedOver(element, m_database)) {
    // Marked although no entity was made, so the element counts as dealt with.
    m_database.markConverted(element);
    return Status::Ok;
  }
  if (element.getType() == dgntype::kNamedGroup) {  // converted when all its members are
    // Not released, and left to importGroups, which runs at the end of the space.
    fate = MsElementFate::Keep;
    return Status::Ok;
  }

  // Asked before each conversion; a break by the user and a full quota both end the walk with the
  // same status.
  if (checkUserBreak() || isElementLimitReached()) return Status::LimitReached;
  KyDbObjectIdArray ids;
  if (Status status = convertElement(element, ids); failed(status)) return status;
  // The entity exists already, but its ties to other elements cannot be made yet;
  // finishPendingElements makes them later.
  if (!element.dependenciesResolvable()) {
    fate = MsElementFate::Pending;
    // An element from a list still belongs to that list and is only borrowed; any other passes to
    // the database, which has to keep it until the space ends.
    m_database.addPendingElement(element, isListed ? MsDatabase::Ownership::Borrowed : MsDatabase::Ownership::Taken);
  }
  // Pending elements are entered too, so they keep their place in the order.
  m_drawOrder.add(element, place, ids);
  return Status::Ok;
}

Status MsSpaceImport::convertElement(MsElement& element, KyDbObjectIdArray& ids) {
  if (element.getType() == dgntype::kGroupData) return Status::Ok;  // coordinate systems come at the end
  const Status status = convertElementDgn2Dwg(&element, &m_space, &m_database, ids);
  // Failures are of two kinds: one that ends the import goes up, while any other is recorded as a
  // loss and turned into Ok, so one bad element does not stop the walk.
  if (endsImport(status)) return status;
  if (failed(status)) recordLoss(MsLoss::FailedElement);
  return Status::Ok;
}

// ---- What ends the space.

Status MsSpaceImport::endSpace() {
  // Ties come first, groups after the entities that they gather, and the draw order when these
  // steps are done.
  if (Status status = finishPendingElements(m_database); failed(status)) return status;
  if (Status status = importCoordinateSystems(); failed(status)) return status;
  if (Status status = importGroups(); failed(status)) return status;
  m_drawOrder.applyDrawOrder(m_space);
  return importExtentsOrPaper();
}

// One that fails is in the drawing without its ties.
Status finishPendingElements(MsDatabase& file) {
  // The count is read anew on each pass, so an element added meanwhile gets its turn too.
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
    // The type is tested first, so toDwgEntity runs for group data only.
    if (element.getType() != dgntype::kGroupData || failed(element.toDwgEntity(object))) continue;
    auto record = takeAs<KyDbUCSTableRecord>(std::move(object));
    if (!record) continue;
    KyDbObjectId id;
    // Only a name that is not in the table yet is added; otherwise getAt has set id to the present
    // record, and the new one is dropped.
    if (failed(table->getAt(record->name(), id))) {
      const KyDbOpened<KyDbUCSTableRecord> added = table->add(std::move(record));
      if (!added || failed(element.finishDwgObject(*added))) continue;
      id = added->objectId();
    }
    // Reached for added and present records alike, so the element has an id in either case.
    m_database.setDwgIdForElement(element.getElementId(), id);
  }
  return Status::Ok;
}

Status importNamedGroup(MsNamedGroupHeader& header, MsDatabase& file, KyDbDatabase& drawing, KyDbObjectId& id) {
  const KyDbOpened<KyDbDictionary> groups(drawing.groupDictionaryId(), OpenMode::Write);
  if (!groups) return groups.status();
  KyString name = file.legalizeGroupName(header.getName(), NameSide::Host);
  while (groups->has(name)) name = file.nextAnonymousGroupName();
  // The group enters the dictionary empty, and finishDwgObject fills it afterwards in its place in
  // the drawing.
  const KyDbOpened<KyDbGroup> group = groups->setAt(name, std::make_unique<KyDbGroup>());
  if (!group) return group.status();
  if (Status status = header.finishDwgObject(*group); failed(status)) return status;
  id = group->objectId();
  file.setDwgIdForElement(header.getElementId(), id);
  return Status::Ok;
}

Status MsSpaceImport::importGroups() {
  MsDgnDictionary& dictionary = m_database.getDictionary();
  // The groups of this model have to be loaded before the dictionary can list them.
  dictionary.loadNamedGroups(m_model);
  for (MsNamedGroupHeader* header : dictionary.getNamedGroups()) {
    KyDbObjectId id;
    if (Status status = importNamedGroup(*header, m_database, m_drawing, id); failed(status)) return status;
  }
  return Status::Ok;
}

Status MsSpaceImport::importExtentsOrPaper() {
  const MsModelSettings* settings = m_model.getSettings();
  if (!settings) return Status::Ok;
  // A sheet has a page setup on its layout instead of extents; for other models the range is
  // converted into drawing coordinates and becomes the drawing's extents.
  if (settings->isSheet()) {
    const KyDbOpened<KyDbLayout> layout(m_space.layout(), OpenMode::Write);
    return layout ? importPageSetup(*layout, *settings) : layout.status();
  }
  KyGePoint3d low, high;
  settings->getRange(low, high);
  if (Status status = m_drawing.setExtmin(convertPointDgn2Dwg(low)); failed(status)) return status;
  return m_drawing.setExtmax(convertPointDgn2Dwg(high));
}
