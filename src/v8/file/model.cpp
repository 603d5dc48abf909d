/*
 * Walks the elements of a model for an import and writes its wrappers for an export. A walk reads
 * the settings, then the attachments, then the elements, and registers each wrapper with the file
 * before the callback sees it; the callback's fate decides who owns an element that was just read.
 * Three flags record what has been loaded, so that lists already filled are handed over instead of
 * being read again. Writing goes through the elements first, then the attachments, and ends with
 * the places of the attachments, which need the ids of both.
 */
#include "v8/file/model.h"

#include <algorithm>

#include "core/session/losses.h"
#include "platform/dgn/file/attachment.h"
#include "platform/dgn/views/coordinate_systems.h"
#include "v8/cells/cell.h"
#include "v8/element/acs.h"
#include "v8/element/application.h"
#include "v8/file/database.h"
#include "v8/file/dictionary.h"
#include "v8/file/link_tree.h"
#include "v8/reference/attachment_places.h"
#include "v8/reference/reference_attachment.h"

namespace {

// It names other elements as its boundary, so those are converted first.
bool isAssociativeRegion(const MsElement& element) {
  const MsCell* cell = MsCell::cast(&element);
  return cell && cell->isAssociativeRegion();
}

Status writeCoordinateSystem(const MsGroupDataACS& element, DgnModel& model) {
  const std::shared_ptr<IAuxCoordSys> system = IACSManager::CreateACS();
  if (Status status = element.writeToAuxCoordSys(*system); failed(status)) return status;
  return succeeded(IACSManager::SaveACS(*system, &model)) ? Status::Ok : Status::NotAdded;
}

template <class List>
MsElement* elementAt(const List& list, std::uint32_t index) {
  return index < list.size() ? list[index].get() : nullptr;
}

// Finds the element above each attachment while the elements are written.
class AttachmentPlaces {
 public:
  explicit AttachmentPlaces(const std::vector<std::unique_ptr<MsElement>>& attachments) {
    // Only attachments that carry a number of elements below them take part. The entries refer to
    // the wrappers themselves, so these must outlive this object.
    for (const auto& element : attachments) {
      const auto* attachment = MsReferenceAttachment::cast(element.get());
      if (attachment && attachment->getElementsBelow()) m_places.push_back({*attachment, 0});
    }
  }
  // In the order of the elements. One that did not reach the file has no id.
  void addElement(std::uint64_t place, DgnElementId id) {
    // An attachment with 3 elements below it gets the id of the element at place 3. If that one
    // has no id, the loop does not run and the element at place 4 is taken, as 3 <= 4 holds too.
    // Those that share a place are all served by one element, and one with nothing above it keeps
    // 0.
    for (; id != 0 && m_next < m_places.size() && *m_places[m_next].attachment.getElementsBelow() <= place; ++m_next)
      m_places[m_next].elementAbove = id;
  }
  Status write(DgnModel& model) const {
    std::vector<MsAttachmentPlace> written;
    // An attachment that could not be written has no id and is left out, so this has to run after
    // the attachments are written.
    for (const Place& place : m_places)
      if (const DgnElementId id = place.attachment.getDgnElementId()) written.push_back({id, place.elementAbove});
    return writeAttachmentPlaces(written, model);
  }

 private:
  struct Place {
    const MsReferenceAttachment& attachment;
    DgnElementId elementAbove;
  };
  std::vector<Place> m_places;  // the lowest first, as they were added
  std::size_t m_next = 0;
};

}  // namespace

MsModel::MsModel(MsDatabase& file) : m_file(file), m_settings(*this) {}
MsModel::~MsModel() = default;

Status MsModel::fillSections(DgnModel& dgnModel, Origin origin) {
  m_dgnModel = &dgnModel;
  m_index = dgnModel.GetModelId();
  if (failed(dgnModel.FillSections())) return Status::InvalidInput;
  m_dgnElementCount = dgnModel.GetElementCount();
  if (origin == Origin::Existing) return Status::Ok;
  // Marks both lists as complete, so that no later call reads attachments or elements from the
  // file into an export's own.
  m_hasAttachments = m_hasAllElements = true;
  return loadSettings();
}

MsDatabaseBase* MsModel::getDatabase() const { return &m_file; }

Status MsModel::loadSettings() {
  const Status status = m_hasSettings ? Status::Ok : m_settings.load();
  // After a failure the flag stays false, and the next call tries again.
  m_hasSettings = succeeded(status);
  return status;
}

MsModelSettings* MsModel::getSettings() { return succeeded(loadSettings()) ? &m_settings : nullptr; }
bool MsModel::isSheet() { return getSettings() && m_settings.isSheet(); }

// ---- The walk.

Status MsModel::setElementCallback(MsElementCallback callback) {
  // Puts the former callback back on every way out, also when the walk fails, so that an outer
  // walk of this model finds its own again.
  struct Restore {
    MsElementCallback& place;
    MsElementCallback before;
    ~Restore() { place = std::move(before); }
  } restore{m_walk.callback, std::exchange(m_walk.callback, std::move(callback))};
  return runElementCallback();
}

Status MsModel::runElementCallback() {
  if (Status status = loadSettings(); failed(status)) return status;
  loadAttachments();
  // A copy: a nested conversion of this model sets its own while this one runs.
  const MsElementCallback callback = m_walk.callback;
  if (Status status = handOverList(m_attachments, 0, callback); failed(status)) return status;
  // The elements are numbered on from the attachments: with 2 of those, the first element has
  // place 2.
  return m_hasAllElements ? handOverList(m_elements, m_attachments.size(), callback) : loadElements(callback);
}

void MsModel::loadAttachments() {
  // The flag is set before anything is read, so a call that comes back here meanwhile does not
  // load the list twice. Without a library model it stays unset.
  if (!m_dgnModel || std::exchange(m_hasAttachments, true)) return;
  for (auto& system : collectAuxCoordSystems(*m_dgnModel)) addReference(std::move(system));
  for (auto& attachment : MsReferenceAttachment::readAttachments(*m_dgnModel)) {
    m_file.enterAttachment(*addReference(std::move(attachment)), *m_dgnModel);
  }
}

void MsModel::forgetAttachments() {
  for (const auto& element : std::exchange(m_attachments, {})) m_file.unregisterElement(*element);
  // These are plain pointers to wrappers that the line above has deleted. Pointers that callers
  // got from getReferenceAt are no longer valid either.
  m_applicationElements.clear();
  m_hasAttachments = false;
}

Status MsModel::handOverList(const Elements& list, std::uint64_t place, const MsElementCallback& callback) const {
  for (std::size_t i = 0; callback && i < list.size(); ++i) {  // the list may grow meanwhile
    // What the callback sets here has no effect, since the list goes on owning its element.
    MsElementFate fate = MsElementFate::Keep;
    const std::uint64_t own = MsReferenceAttachment::placeOfListed(*list[i], place + i, m_attachments.size());
    if (Status status = callback(*list[i], MsWalkSource::List, own, fate); failed(status)) return status;
  }
  return Status::Ok;
}

// Unless the model ends up holding every element, the next walk reads the file again.
Status MsModel::loadElements(const MsElementCallback& callback) {
  const DgnElementList* list = m_dgnModel ? m_dgnModel->GetGraphicElementsP() : nullptr;
  if (!list) return Status::InvalidInput;
  // Returns before the list is emptied, so without a callback the elements kept by an earlier walk
  // remain.
  if (!callback) return Status::Ok;
  for (const auto& element : std::exchange(m_elements, {})) m_file.unregisterElement(*element);

  struct Region {
    std::unique_ptr<MsElement> element;
    std::uint64_t place;
  };
  std::vector<Region> regions;
  std::size_t count = 0;
  // One less than the first place, as the loop counts up before it uses it. Without attachments
  // the unsigned value wraps round to its maximum, and the first step brings it to 0. References
  // that are skipped use up a place too.
  std::uint64_t place = m_attachments.size() - 1;
  for (const ElementRefPtr& reference : *list) {
    ++place;
    if (!reference || !reference->IsGraphics()) continue;
    std::unique_ptr<MsElement> element = MsElement::createFromElement(ElementHandle(reference, m_dgnModel));
    if (!element) {
      recordLoss(MsLoss::UnreadElement);
      continue;
    }
    ++count;
    if (isAssociativeRegion(*element)) {
      // Set aside until the others are through, but with the place where it was found, so the draw
      // order is not lost.
      regions.push_back({std::move(element), place});
    } else if (Status status = handOver(std::move(element), place, callback); failed(status)) {
      return status;
    }
  }
  for (auto& [region, place] : regions) {
    if (Status status = handOver(std::move(region), place, callback); failed(status)) return status;
  }
  // If 10 elements were read and one was released or taken over, 9 differs from 10 and the flag
  // stays false. Elements that could not be read are not counted and do not prevent it.
  m_hasAllElements = m_elements.size() == count;
  return Status::Ok;
}

Status MsModel::handOver(std::unique_ptr<MsElement> element, std::uint64_t place, const MsElementCallback& callback) {
  m_file.registerWrapperTree(*element);
  MsElementFate fate = MsElementFate::Keep;
  const Status status = callback(*element, MsWalkSource::File, place, fate);
  // Tested before the status: a callback that took the element over owns it even when it reports a
  // failure, and deleting it here as well would free it twice. An element to be kept whose
  // callback failed is unregistered and deleted.
  if (fate == MsElementFate::Pending) {
    (void)element.release();  // it is the callback's now
  } else if (fate == MsElementFate::Keep && succeeded(status)) {
    addElement(std::move(element));
  } else {
    m_file.unregisterElement(*element);
  }
  return status;
}

// ---- The wrappers that the model holds.

std::uint32_t MsModel::getElementCount() {
  // The callback is copied because loadElements only refers to it, and a nested walk exchanges the
  // one in m_walk.
  if (!m_hasAllElements) (void)loadElements(MsElementCallback(m_walk.callback));  // what was kept until then counts
  return static_cast<std::uint32_t>(m_elements.size());
}

MsElement* MsModel::getElementAt(std::uint32_t index) const { return elementAt(m_elements, index); }

MsElement* MsModel::addElement(std::unique_ptr<MsElement> element) {
  if (!element) return nullptr;
  m_file.registerElement(*m_elements.emplace_back(std::move(element)));
  // The pointer stays valid while the list grows, as only the owning pointers move.
  return m_elements.back().get();
}

std::uint32_t MsModel::getReferenceCount() {
  loadAttachments();
  return static_cast<std::uint32_t>(m_attachments.size());
}

MsElement* MsModel::getReferenceAt(std::uint32_t index) const { return elementAt(m_attachments, index); }

MsElement* MsModel::addReference(std::unique_ptr<MsElement> element) {
  if (!element) return nullptr;
  MsElement& added = *m_attachments.emplace_back(std::move(element));
  m_file.registerElement(added);
  if (auto* application = dynamic_cast<MsApplication*>(&added)) m_applicationElements.push_back(application);
  return &added;
}

MsElement* MsModel::addReferenceOnTop(std::unique_ptr<MsElement> element) {
  // With 3 elements in the model, the attachment lies above places 0 to 2 and below whatever is
  // added next. AttachmentPlaces later turns this number into an element id.
  if (auto* attachment = MsReferenceAttachment::cast(element.get())) attachment->setElementsBelow(m_elements.size());
  return addReference(std::move(element));
}

MsApplication* MsModel::findApplicationElement() const {
  const auto found = std::ranges::find_if(m_applicationElements, [](const MsApplication* element) {
    return element->getKind() == MsApplication::kDrawOrder && element->getSubKind() <= 1;
  });
  return found == m_applicationElements.end() ? nullptr : *found;
}

MsLinkTreeCache& MsModel::getLinkTreeCache() {
  if (!m_linkTreeCache) m_linkTreeCache = std::make_unique<MsLinkTreeCache>();
  return *m_linkTreeCache;
}

// ---- Writing.

std::uint32_t MsModel::saveToDgnModel(Wrappers afterwards) {
  std::uint32_t failures = failed(m_settings.save());
  if (!m_dgnModel) return failures;
  // The coordinate systems are saved anew with the attachments below, so those already in the
  // model go first.
  deleteAllAuxCoordSystems(*m_dgnModel);
  // Passes over empty entries, because the list is gone through once more after the loop has
  // released most of them.
  const auto release = [&](std::unique_ptr<MsElement>& element) {
    if (afterwards == Wrappers::Keep || !element) return;
    m_file.unregisterElement(*element);
    element.reset();
  };
  std::vector<MsCell*> untied;
  AttachmentPlaces places(m_attachments);
  for (std::size_t i = 0; i < m_elements.size(); ++i) {
    std::unique_ptr<MsElement>& element = m_elements[i];
    MsCell* region = isAssociativeRegion(*element) ? MsCell::cast(element.get()) : nullptr;
    // Asked before the region is written. One that does not find its boundaries yet keeps its
    // wrapper, which writeTies needs after the loop.
    const bool isUntied = region && !region->findsBoundaries();
    failures += failed(writeElement(*element));
    // The id has to be read before the next line may delete the wrapper. An element that failed is
    // passed on too, with whatever id it has.
    places.addElement(i, element->getDgnElementId());
    isUntied ? untied.push_back(region) : release(element);
  }
  // By now the loop has been through all elements, so boundaries that come after their region can
  // be found as well.
  for (MsCell* region : untied) failures += failed(writeTies(*region));
  std::ranges::for_each(m_elements, release);
  if (afterwards == Wrappers::Release) {
    // Assigning a new list also gives back the memory of the old one, which clearing it would not.
    m_elements = Elements();
    m_hasAllElements = false;  // who asks for them again gets them from the file
  }
  for (const auto& element : m_attachments) failures += failed(writeAttachment(*element));
  return failures + failed(places.write(*m_dgnModel));
}

// A region is written in its place, and lies below elements that it may follow. When those are in the file, it is made
// anew with its ties, under its id.
Status MsModel::writeTies(MsCell& region) {
  const ElementHandle untied(region.getDgnElementId(), m_dgnModel);
  // A region that never reached the file, or whose boundaries are still not found, stays as it is
  // and does not count as a failure.
  if (!untied.IsValid() || !region.findsBoundaries()) return Status::Ok;
  EditElementHandle handle;
  if (Status status = region.buildElement(handle, *m_dgnModel); failed(status)) return status;
  return failed(handle.ReplaceInModel(untied.GetElementRef())) ? Status::NotAdded : Status::Ok;
}

// An element that was begun goes into the file, also when it could not be completed.
Status MsModel::writeElement(MsElement& element) {
  EditElementHandle handle;
  if (Status status = element.createElement(handle, *m_dgnModel); failed(status)) return status;
  const Status completed = element.toElement(handle);
  // Runs even if the step before failed, as the element is added either way. So an element can be
  // in the file and still be counted as a failure by the caller.
  const Status extended = element.writeExtraData(handle);
  if (handle.IsValid()) {
    if (failed(handle.AddToModel())) return Status::NotAdded;
    element.recordWrittenIds(handle);
  }
  return failed(completed) ? completed : extended;
}

Status MsModel::writeAttachment(MsElement& element) {
  if (const auto* system = dynamic_cast<const MsGroupDataACS*>(&element)) {
    return writeCoordinateSystem(*system, *m_dgnModel);
  }
  if (element.getType() == dgntype::kApplication) return Status::Ok;  // it only serves the conversion
  MsReferenceAttachment* attachment = MsReferenceAttachment::cast(&element);
  if (!attachment) return Status::NotAvailable;
  if (Status status = attachment->writeAttachment(m_dgnModel); failed(status)) return status;
  // Comes after the writing, since the mapping needs the id that the attachment has in the file.
  m_file.setMappedId(element.getElementId(), element.getDgnElementId());
  m_file.setDgnModelForElement(element.getDgnElementId(), m_dgnModel);
  return Status::Ok;
}

// ---- The list.

Status MsModels::load(DgnFile& dgnFile, MsModel::Origin origin) {
  if (!dgnFile.IsLoaded()) return Status::InvalidInput;
  for (const DgnModelIndexEntry& entry : dgnFile.GetModelIndexCollection()) {
    DgnModel* dgnModel = dgnFile.LoadRootModelById(entry.id);
    if (!dgnModel) continue;
    auto model = std::make_unique<MsModel>(m_file);
    if (Status status = model->fillSections(*dgnModel, origin); failed(status)) return status;
    // A model without readable settings is dropped, and the load goes on.
    if (model->getSettings()) add(std::move(model));
    // Reached only for a model that the library could load, so an entry that it could not is
    // passed over before the first is taken.
    if (origin == MsModel::Origin::New) break;
  }
  return Status::Ok;
}

MsModel* MsModels::add(std::unique_ptr<MsModel> model) {
  if (model->getIndex() < 0) model->setIndex(m_nextIndex);
  // Keeps the next index above all given so far: after a model with index 5 it is 6, and a later
  // one with index 2 leaves it there. The upper bound keeps the addition from overflowing.
  if (model->getIndex() >= m_nextIndex && model->getIndex() < INT32_MAX) m_nextIndex = model->getIndex() + 1;
  // Whether a model is hidden is asked only here, so its settings must be loaded before, and a
  // change afterwards does not move it between the lists.
  if (!model->isHidden()) m_visible.push_back(model.get());
  return m_models.emplace_back(std::move(model)).get();
}

std::uint32_t MsModels::getCount(HiddenModels hidden) const {
  return static_cast<std::uint32_t>(hidden == HiddenModels::Skipped ? m_visible.size() : m_models.size());
}

MsModel* MsModels::getAt(HiddenModels hidden, std::uint32_t index) const {
  if (index >= getCount(hidden)) return nullptr;
  return hidden == HiddenModels::Skipped ? m_visible[index] : m_models[index].get();
}

MsModel* MsModels::findByIndex(std::int32_t index) const {
  const auto found = std::ranges::find(m_models, index, &MsModel::getIndex);
  return found == m_models.end() ? nullptr : found->get();
}
