// The wrapper base: its children, and the walks that read them from an element and write them into one.
#include "v8/element/element.h"

#include <algorithm>
#include <cstddef>

#include "core/session/losses.h"
#include "core/values/byte_stream.h"
#include "platform/dgn/element/cells.h"
#include "platform/dgn/element/curves.h"
#include "v8/element/element_extras.h"
#include "v8/file/database.h"

MsElement::MsElement(std::uint32_t type, std::uint32_t levelId)
    : m_type(static_cast<std::uint16_t>(type)), m_levelId(levelId) {}

MsElement::~MsElement() = default;

// Made on first use. Code that only looks should test m_extras instead, as
// getExpectedComponentCount does, or it would allocate an empty one.
MsElement::Extras& MsElement::extras() {
  if (!m_extras) m_extras = std::make_unique<Extras>();
  return *m_extras;
}

// ---- Children

std::size_t MsElement::getComponentCount() const {
  // Counts all levels below the element but not the element itself: one child with two children of
  // its own gives 3.
  std::size_t count = m_children.size();
  for (const auto& child : m_children) count += child->getComponentCount();
  return count;
}

MsElement* MsElement::getChild(std::size_t index) const {
  return index < m_children.size() ? m_children[index].get() : nullptr;
}

void MsElement::addChild(std::unique_ptr<MsElement> child) {
  // readComponent passes null for a component that could not be read; it is dropped here.
  if (!child) return;
  child->m_component = true;
  m_children.push_back(std::move(child));
}

std::unique_ptr<MsElement> MsElement::removeChildAt(std::size_t index) {
  if (index >= m_children.size()) return nullptr;
  std::unique_ptr<MsElement> child = std::move(m_children[index]);
  m_children.erase(m_children.begin() + static_cast<std::ptrdiff_t>(index));
  return child;
}

// Compares addresses among the direct children and destroys the match, so the reference must not
// be used after true is returned.
bool MsElement::removeChild(const MsElement& child) {
  const auto found = std::ranges::find(m_children, &child, &std::unique_ptr<MsElement>::get);
  if (found == m_children.end()) return false;
  m_children.erase(found);
  return true;
}

bool MsElement::removeChildById(std::uint64_t elementId) {
  const auto found = std::ranges::find(m_children, elementId, [](const auto& child) { return child->m_elementId; });
  return found != m_children.end() && removeChild(**found);
}

MsElements MsElement::releaseChildren() { return std::exchange(m_children, {}); }

bool MsElement::allChildrenEmpty() const {
  return std::ranges::all_of(m_children, [](const auto& child) { return child->isEmpty(); });
}

void MsElement::expectComponents(std::size_t count) {
  // Comparing first keeps a count of 0 from allocating Extras for an element that has none.
  if (count != getExpectedComponentCount()) extras().expectedComponents = count;
}

std::size_t MsElement::getExpectedComponentCount() const { return m_extras ? m_extras->expectedComponents : 0; }

std::size_t MsElement::decrementExpectedComponentCount() {
  const std::size_t count = getExpectedComponentCount();
  // Returns what is left: 2 gives 1, and 0 stays 0 instead of wrapping round. A count above 0
  // proves that m_extras exists.
  return count == 0 ? 0 : --m_extras->expectedComponents;
}

// ---- Reading

namespace {

// Hands an element on only when its own data and then its linkages were read; a failure of either
// destroys it. A null element comes back as null, so callers need not test what createForType gave
// them.
std::unique_ptr<MsElement> filled(std::unique_ptr<MsElement> element, const ElementHandle& handle) {
  const bool isRead =
      element && succeeded(element->fromElement(handle)) && succeeded(element->readUserDataLinkages(handle));
  return isRead ? std::move(element) : nullptr;
}

void readComponent(MsElement& parent, const ElementHandle& component) {
  const DgnElementData& data = *component.GetElementData();
  if (!data.isGraphic()) return;
  // When createForType gives nothing, the component itself is skipped but its children are read
  // into parent, one level higher than they were.
  if (auto child = MsElement::createForType(data.type, data.is3d())) {
    parent.addChild(filled(std::move(child), component));
  } else {
    (void)parent.readExposedChildren(component);  // fails only for a handle without an element
  }
}

}  // namespace

std::unique_ptr<MsElement> MsElement::createFromElement(const ElementHandle& handle, bool is3dModel) {
  const DgnElementData* data = handle.GetElementData();
  if (!data) return nullptr;
  // Only graphic elements are asked for their own dimension; for the others that of the model
  // decides.
  return filled(createForType(data->type, data->isGraphic() ? data->is3d() : is3dModel), handle);
}

void MsElement::takeHeader(const DgnElementData& data) {
  m_type = data.type;
  m_graphic = data.isGraphic();
  m_complexHeader = data.flags & DgnElementData::kHasComponents;
  m_component = data.flags & DgnElementData::kComponent;
  m_deleted = data.flags & DgnElementData::kDeleted;
  m_levelId = data.level;
}

Status MsElement::readHeader(MsByteStream& stream) {
  DgnElementData data;
  MsGrElement* graphic = MsGrElement::cast(this);
  // The stream fills only the front of the structure, up to the display part, or for a graphic
  // wrapper up to the reserved field within it. The wrapper must be of the right class before the
  // call, as that decides how many bytes are taken from the stream.
  const std::size_t size = graphic ? offsetof(DgnElementData, display.reserved) : offsetof(DgnElementData, display);
  if (Status status = stream.readBytes(&data, static_cast<std::uint32_t>(size)); failed(status)) return status;
  takeHeader(data);
  // The id from the stream goes to m_elementId, while fromElement puts the library's into
  // m_dgnElementId. recordWrittenIds later maps the one to the other.
  m_elementId = data.id;
  if (graphic) graphic->set3d(data.is3d());
  return Status::Ok;
}

Status MsElement::fromElement(const ElementHandle& handle) {
  const DgnElementData* data = handle.GetElementData();
  if (!data) return Status::InvalidInput;
  takeHeader(*data);
  m_dgnElementId = handle.GetElementId();
  for (const DgnLink& link : DgnLinkManager::GetLinks(handle)) extras().hyperlinks.push_back(link);
  return readChildren(handle);
}

Status MsElement::readChildren(const ElementHandle& handle) { return readChildElements(handle); }

Status MsElement::readChildElements(const ElementHandle& handle) {
  if (!handle.IsValid()) return Status::InvalidInput;
  for (const ElementHandle child : ChildElemIter(handle)) readComponent(*this, child);
  return Status::Ok;
}

Status MsElement::readDescrComponents(const ElementHandle& handle) {
  if (!handle.IsValid()) return Status::InvalidInput;
  for (const ElementRefPtr& component : handle.GetDescriptor()->GetComponents()) {
    if (component->GetElementId()) readComponent(*this, {component, handle.GetDgnModelP()});
  }
  return Status::Ok;
}

Status MsElement::readExposedChildren(const ElementHandle& handle) {
  return Handler::ExposeChildren(handle) ? readChildElements(handle) : readDescrComponents(handle);
}

// ---- Writing

Status MsElement::createElement(EditElementHandle&, DgnModelRef&) { return Status::NotAvailable; }

Status MsElement::toElement(EditElementHandle& handle) {
  return handle.IsValid() ? addChildElements(handle) : Status::InvalidInput;
}

// The order is fixed: createElement fills the handle, toElement works on it and needs it valid,
// and the extra data comes last. The createElement of the base answers NotAvailable, so a class
// without its own stops at the first step.
Status MsElement::buildElement(EditElementHandle& handle, DgnModelRef& model) {
  if (Status status = createElement(handle, model); failed(status)) return status;
  if (Status status = toElement(handle); failed(status)) return status;
  return writeExtraData(handle);
}

namespace {

void recordLostChild(const MsElement& child) {
  const MsDatabase* file = currentV8Database();
  KyDbObjectId id;
  const bool isKnown = file && file->findDwgIdForElement(child.getElementId(), id);
  // When no object is known, the null id is used and the loss is recorded without one.
  const KyDbOpened<KyDbObject> object(isKnown ? id : KyDbObjectId(), OpenMode::Read);
  object ? recordLoss(MsLoss::LostInBlock, *object) : recordLoss(MsLoss::LostInBlock);
}

}  // namespace

Status MsElement::addChildElements(EditElementHandle& handle) {
  DgnModelRef* model = handle.GetDgnModelP();
  if (!handle.IsValid() || !model) return Status::MissingObject;
  if (!Handler::ExposeChildren(handle)) return Status::Ok;
  bool hasAny = false;
  for (const auto& child : m_children) {
    EditElementHandle built;
    // The order of the tests matters, as only a child that was built and is valid may be appended.
    // One that fails is recorded as lost and the others go on. m_wasAppended tells
    // recordWrittenIds which children have a counterpart.
    child->m_wasAppended = succeeded(child->buildElement(built, *model)) && built.IsValid() &&
                           succeeded(Handler::AddChildElement(handle, built));
    if (!child->m_wasAppended) recordLostChild(*child);
    hasAny |= child->m_wasAppended;
  }
  // AddChildComplete is called only when something was appended; without any the result is Ok.
  return !hasAny || succeeded(Handler::AddChildComplete(handle)) ? Status::Ok : Status::InvalidInput;
}

void MsElement::recordWrittenIds(const ElementHandle& handle) {
  m_dgnElementId = handle.GetElementId();
  if (MsDatabase* file = currentV8Database()) file->setMappedId(m_elementId, m_dgnElementId);
  if (m_children.empty()) return;
  // What a creator made itself stands before the children that were appended.
  const std::span<const ElementRefPtr> written = handle.GetDescriptor()->GetComponents();
  // Matching therefore runs from the back and skips children that were not appended. With 5
  // components and 3 of 4 children appended, these take indices 4, 3 and 2, and 0 and 1 are left
  // as the creator's own.
  std::size_t next = written.size();
  for (auto child = m_children.rbegin(); child != m_children.rend() && next > 0; ++child) {
    if ((*child)->m_wasAppended) (*child)->recordWrittenIds({written[--next], handle.GetDgnModelP()});
  }
}

// ---- The steps of a conversion in which the base has nothing to do

Status MsElement::fromDwgEntity(const KyDbObject*, bool& handled) {
  // Counts the object as handled although nothing is taken from it.
  handled = true;
  return Status::Ok;
}

Status MsElement::updateDwgRecord(KyDbObject&) { return Status::Ok; }
Status MsElement::getHatchLoopCurves(KyDbHatch&, MsHatchLoop&) const { return Status::Ok; }
void MsElement::strokeToSegments(std::vector<KyGeLineSeg2d>&, const KyGeVector3d&, double) const {}
