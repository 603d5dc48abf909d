/*
 * Builds elements in memory and places them in a model with ids and ranges. createDgnElement makes
 * a free-standing element behind a handle; linkages and children follow, and AddToModel or
 * ReplaceInModel then runs settle, which gives ids from the top down and computes ranges from the
 * leaves up. Linkages and children lie in extras made on first need. Iterators over them are
 * views, so adding to an element while walking it can invalidate them.
 */
#include "platform/dgn/element/element.h"

#include <algorithm>
#include <cstring>

#include "platform/dgn/base/failures.h"
#include "platform/dgn/element/bodies.h"
#include "platform/dgn/file/contents.h"
#include "platform/dgn/text/text_element.h"

namespace {

constexpr std::size_t kLinkageHeadBytes = 4;

// Keeps the cast defined: the largest std::int64_t is about 9.22e18, so 1e30 becomes 9e18. A NaN
// would pass through clamp, so it is caught first.
std::int64_t rangeCoordinate(double value) {
  constexpr double kLimit = 9e18;
  return std::isnan(value) ? 0 : static_cast<std::int64_t>(std::clamp(value, -kLimit, kLimit));
}

// Rounds outwards so that the whole-number box still encloses the range: 1.2 to 3.4 is stored as 1
// to 4.
void storeRange(DgnDisplayHeader& header, const KyDbExtents& range) {
  const KyGePoint3d low = range.isEmpty() ? KyGePoint3d() : range.minPoint();
  const KyGePoint3d high = range.isEmpty() ? KyGePoint3d() : range.maxPoint();
  int index = 0;
  for (auto axis : {&KyGePoint3d::x, &KyGePoint3d::y, &KyGePoint3d::z}) {
    header.rangeLow[index] = rangeCoordinate(std::floor(low.*axis));
    header.rangeHigh[index++] = rangeCoordinate(std::ceil(high.*axis));
  }
}

// The element, then its children, depth first. What has an id keeps it.
void giveIds(ElementRefBase& element, DgnModelRef& model, DgnFileContents& contents) {
  if (element.data.id == 0) element.data.id = contents.newId();
  element.model = &model;
  for (const ElementRefPtr& child : element.GetComponents()) giveIds(*child, model, contents);
}

// The model must belong to a file. When a shared cell deep inside leaves the range incomplete, the
// outermost element is what waits.
void settle(ElementRefBase& element, DgnModelRef& model) {
  DgnFile& file = *model.GetDgnFileP();
  giveIds(element, model, file.contents());
  if (!updateRange(element, file)) file.contents().waitingForDefinitions.push_back(&element);
}

}  // namespace

KyDbExtents storedRange(const ElementRefBase& element) {
  const auto point = [](const std::int64_t* values) {
    return KyGePoint3d{static_cast<double>(values[0]), static_cast<double>(values[1]), static_cast<double>(values[2])};
  };
  return {point(element.data.display.rangeLow), point(element.data.display.rangeHigh)};
}

// A child's range is stored before its parent reads it. An incomplete child doesn't stop the loop,
// so its siblings are still updated.
bool updateRange(ElementRefBase& element, DgnFile& file) {
  KyDbExtents range;
  bool complete = element.data.type != dgnelement::kSharedCell || addDefinitionToRange(element, file, range);
  for (const ElementRefPtr& child : element.GetComponents()) {
    complete &= updateRange(*child, file);
    if (child->IsGraphics()) range.addExtents(storedRange(*child));
  }
  // The body counts only when neither a definition nor a graphic child has given any extent.
  if (element.body && range.isEmpty()) element.body->addToRange(range);
  storeRange(element.data.display, range);
  return complete;
}

DgnLibraryStatus createDgnElement(EditElementHandle& out, std::uint16_t type, std::unique_ptr<DgnElementBody> body,
                                  bool is3d, DgnModelRef* model) {
  out = {};
  if (const DgnLibraryStatus status = plannedFailure(DgnCall::CreateElement); failed(status)) return status;
  ElementRefPtr element = new ElementRefBase;
  element->data.type = type;
  element->data.flags |= DgnElementData::kGraphic;
  if (is3d) element->data.display.properties |= DgnDisplayHeader::k3d;
  element->body = std::move(body);
  // The model goes into the handle only; the element's own stays null, which AddToModel requires.
  // ExposeChildren reads the type through the handle, so Init comes first.
  out.Init(std::move(element), model);
  if (Handler::ExposeChildren(out)) out.GetElementDataP()->flags |= DgnElementData::kHasComponents;
  return DgnLibraryStatus::Ok;
}

// Defined here because unique_ptr needs the complete types of body and extras to delete them, and
// the header only declares those.
ElementRefBase::ElementRefBase() = default;
ElementRefBase::~ElementRefBase() = default;

std::span<const ElementRefPtr> ElementRefBase::GetComponents() const {
  return extras ? extras->children : std::span<const ElementRefPtr>();
}

DgnElementExtras& ElementRefBase::ensureExtras() {
  if (!extras) extras = std::make_unique<DgnElementExtras>();
  return *extras;
}

// A plain head counts the words behind the first: 0x1003 gives 3 + 1 words, 8 bytes. A scaled one
// counts all words, shifted by the exponent: 0x4105 gives 5 << 1 words, 20 bytes.
std::size_t DgnLinkage::LengthOf(std::uint16_t head) {
  constexpr std::uint16_t kScaled = 0x4000;
  const std::size_t count = head & 0xFF, exponent = (head >> 8) & 0xF;
  return 2 * (exponent != 0 && (head & kScaled) ? count << exponent : count + 1);
}

// m_rest is set only once the length is accepted. An early return leaves it empty, which makes the
// iterator equal to the end.
ConstElementLinkageIterator::ConstElementLinkageIterator(std::span<const std::uint8_t> area) {
  if (area.size() < kLinkageHeadBytes) return;
  std::memcpy(&m_linkage.head, area.data(), 2);
  std::memcpy(&m_linkage.id, area.data() + 2, 2);
  const std::size_t length = DgnLinkage::LengthOf(m_linkage.head);
  if (length < kLinkageHeadBytes || length > area.size()) return;
  m_linkage.body = area.subspan(kLinkageHeadBytes, length - kLinkageHeadBytes);
  m_rest = area;
}

ConstElementLinkageIterator& ConstElementLinkageIterator::operator++() {
  if (!m_rest.empty()) *this = ConstElementLinkageIterator(m_rest.subspan(kLinkageHeadBytes + m_linkage.body.size()));
  return *this;
}

ElementHandle::ElementHandle(DgnElementId id, DgnModelRef* model) : m_model(model) {
  if (DgnFile* file = GetDgnFileP()) m_element = file->contents().findElement(id);
  if (m_element) m_model = m_element->model;
}

DgnFile* ElementHandle::GetDgnFileP() const { return m_model ? m_model->GetDgnFileP() : nullptr; }

const ITextQuery* ElementHandle::GetITextQuery() const { return handlerAs<ITextQuery>(*this); }

ConstElementLinkageIterator ElementHandle::BeginElementLinkages() const {
  return m_element && m_element->extras ? ConstElementLinkageIterator(m_element->extras->linkages)
                                        : EndElementLinkages();
}

void EditElementHandle::SetDisplayHeader(const DgnDisplayHeader& header) {
  if (m_element) m_element->data.display = header;
}

DgnLibraryStatus EditElementHandle::AppendElementLinkage(std::uint16_t head, std::uint16_t id,
                                                         std::span<const std::uint8_t> body) {
  if (const DgnLibraryStatus status = plannedFailure(DgnCall::AppendElementLinkage); failed(status)) return status;
  const std::size_t length = DgnLinkage::LengthOf(head);
  if (!m_element || length < kLinkageHeadBytes + body.size()) return DgnLibraryStatus::Refused;
  std::vector<std::uint8_t>& area = m_element->ensureExtras().linkages;
  const std::size_t start = area.size();
  // resize supplies the zeros behind a short body. It may move the area, so body must not point
  // into this element's own linkages.
  area.resize(start + length);
  std::memcpy(&area[start], &head, 2);
  std::memcpy(&area[start + 2], &id, 2);
  std::ranges::copy(body, area.data() + start + kLinkageHeadBytes);
  m_element->data.size += static_cast<std::uint32_t>(length / 2);
  return DgnLibraryStatus::Ok;
}

DgnLibraryStatus EditElementHandle::AddToModel() {
  if (const DgnLibraryStatus status = plannedFailure(DgnCall::AddToModel); failed(status)) return status;
  DgnModel* model = m_model ? m_model->GetDgnModelP() : nullptr;
  // The test is on the model, not the id: an element given an id beforehand passes and keeps it.
  if (!m_element || !model || m_element->model) return DgnLibraryStatus::Refused;
  settle(*m_element, *model);
  model->append(m_element);
  return DgnLibraryStatus::Ok;
}

DgnLibraryStatus EditElementHandle::ReplaceInModel(ElementRefBase* old) {
  if (!old) return DgnLibraryStatus::Ok;
  if (!m_element || !old->model) return DgnLibraryStatus::Refused;
  DgnFileContents& contents = old->model->GetDgnFileP()->contents();
  // The old object stays and takes over the new contents, so pointers to it remain good. forget
  // runs while it still has its former children, remember once the new ones have ids.
  if (old != m_element.get()) {
    contents.forget(*old);
    m_element->data.id = old->data.id;
    old->data = m_element->data;
    old->lineStyleModifiers = m_element->lineStyleModifiers;
    old->body = std::move(m_element->body);
    old->extras = std::move(m_element->extras);
    // The replacement has given up its body and extras, so this handle moves on to the old
    // element.
    Init(old, old->model);
  }
  settle(*old, *old->model);
  contents.remember(*old);
  return DgnLibraryStatus::Ok;
}

ChildElemIter::ChildElemIter(const ElementHandle& parent) : m_model(parent.GetDgnModelP()) {
  if (parent.IsValid()) m_rest = parent.GetDescriptor()->GetComponents();
}
