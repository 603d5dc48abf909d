/*
 * Queues a model's coordinate systems and attachments in start, registering them all before next
 * hands out the first, and then reads one graphic element per call. The count taken in start
 * offsets the places of the graphic elements, which so lie behind the queue. Whatever is still
 * queued on a restart or at destruction is unregistered from its file.
 */
#include "v8/element/element_source.h"

#include "platform/dgn/file/attachment.h"
#include "v8/element/acs.h"
#include "v8/file/database.h"
#include "v8/reference/reference_attachment.h"

MsElementSource::~MsElementSource() { dropPending(); }

void MsElementSource::dropPending() {
  for (const auto& element : std::exchange(m_pending, {})) m_file->unregisterElement(*element);
}

void MsElementSource::start(MsDatabase& file, DgnModel& model) {
  dropPending();
  m_file = &file;
  m_model = &model;
  m_nextIndex = 0;
  for (auto& system : collectAuxCoordSystems(model)) m_pending.push_back(std::move(system));
  for (auto& attachment : MsReferenceAttachment::readAttachments(model)) m_pending.push_back(std::move(attachment));
  for (const auto& element : m_pending) {
    file.registerElement(*element);
    if (element->getType() == dgntype::kReference) file.enterAttachment(*element, model);
  }
  m_listed = m_pending.size();
}

bool MsElementSource::isAtEnd() const {
  return m_pending.empty() && (!m_model || m_nextIndex >= m_model->GetGraphicElementsP()->size());
}

std::unique_ptr<MsElement> MsElementSource::next(std::uint64_t& place) {
  if (isAtEnd()) return nullptr;
  if (!m_pending.empty()) {
    std::unique_ptr<MsElement> element = std::move(m_pending.front());
    place = MsReferenceAttachment::placeOfListed(*element, m_listed - m_pending.size(), m_listed);
    m_pending.pop_front();
    return element;
  }
  // With three listed elements the first graphic one gets place 3. The index moves on even when
  // the read gives null, so a caller asks isAtEnd, not the pointer, whether to stop.
  place = placeOf(m_nextIndex);
  const ElementHandle handle((*m_model->GetGraphicElementsP())[m_nextIndex++], m_model);
  std::unique_ptr<MsElement> element = MsElement::createFromElement(handle, m_model->Is3d());
  if (element) m_file->registerElement(*element);
  return element;
}
