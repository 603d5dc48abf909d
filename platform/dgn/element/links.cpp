/*
 * Keeps an element's links in its extras, made for the first link, and hands them out as a view
 * that a later AddLink can invalidate.
 */
#include "platform/dgn/element/links.h"

#include "platform/dgn/element/bodies.h"

std::span<const DgnLink> DgnLinkManager::GetLinks(const ElementHandle& handle) {
  const DgnElementExtras* extras = handle.IsValid() ? handle.GetDescriptor()->extras.get() : nullptr;
  return extras ? extras->links : std::span<const DgnLink>();
}

bool DgnLinkManager::AddLink(EditElementHandle& handle, DgnLink link) {
  if (handle.IsValid()) handle.GetDescriptor()->ensureExtras().links.push_back(std::move(link));
  return handle.IsValid();
}
