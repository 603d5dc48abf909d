/*
 * Stores where attachments lie among the elements of a model and reads it back. Writing puts one
 * linkage for each attachment on a single element that isn't graphic; reading collects the
 * linkages and turns each element id into a count of elements below. Ids are stored rather than
 * counts, so a place still holds when elements further down are added or deleted.
 */
#include "v8/reference/attachment_places.h"

#include <algorithm>
#include <optional>

#include "platform/dgn/element/handler.h"
#include "platform/dgn/file/model.h"
#include "v8/element/element.h"
#include "v8/element/linkage_fields.h"

namespace {

// Reader and writer share this one list, so the order of the fields is the layout in the file. The
// place is const when written, hence the auto.
template <class Io>
Status placeFields(Io io, auto& place) {
  io(place.attachment, place.elementAbove);
  return io.status();
}

std::vector<MsAttachmentPlace> readPlaces(const DgnModel& model) {
  std::vector<MsAttachmentPlace> places;
  for (const ElementRefPtr& element : *model.GetControlElementsP()) {
    if (element->data.type != dgntype::kApplication) continue;
    for (const DgnLinkage& linkage : ElementHandle(element, nullptr).BeginElementLinkages()) {
      MsByteStream body(MsByteStream::Read, linkage.body);
      MsAttachmentPlace place;
      if (linkage.id == dgnlinkage::kAttachmentPlace && succeeded(placeFields(MsLinkageReader(body), place)))
        places.push_back(place);
    }
  }
  return places;
}

// Of one that another program has deleted: the next one that the export wrote takes its part.
std::uint64_t countElementsBefore(const DgnElementList& elements, DgnElementId deleted) {
  // Relies on ids that grow along the list. With elements 5, 8 and 12 and 9 deleted, 12 is the
  // next and the count is 2. If none is greater, the count is that of all elements and the
  // attachment lies on top.
  const auto next = std::ranges::find_if(elements, [&](const auto& other) { return other->GetElementId() > deleted; });
  return static_cast<std::uint64_t>(next - elements.begin());
}

}  // namespace

Status writeAttachmentPlaces(const std::vector<MsAttachmentPlace>& places, DgnModel& model) {
  if (places.empty()) return Status::Ok;
  EditElementHandle handle;
  if (failed(Handler::CreateElement(handle, dgntype::kApplication, model.Is3d(), &model)))
    return Status::DgnLibraryFailed;
  // readPlaces looks among the control elements, so this one must not count as graphic.
  handle.GetElementDataP()->flags &= ~DgnElementData::kGraphic;
  for (const MsAttachmentPlace& place : places) {
    MsByteStream body(MsByteStream::Write);
    if (Status status = placeFields(MsLinkageWriter(body), place); failed(status)) return status;
    const Status added = MsElement::appendUserDataLinkage(handle, dgnlinkage::kAttachmentPlace, body);
    if (failed(added)) return added;
  }
  return failed(handle.AddToModel()) ? Status::NotAdded : Status::Ok;
}

std::unordered_map<DgnElementId, std::uint64_t> readAttachmentPlaces(const DgnModel& model) {
  const std::vector<MsAttachmentPlace> places = readPlaces(model);
  std::unordered_map<DgnElementId, std::uint64_t> below;
  if (places.empty()) return below;
  const DgnElementList& elements = *model.GetGraphicElementsP();
  std::unordered_map<DgnElementId, std::optional<std::uint64_t>> wanted;
  for (const MsAttachmentPlace& place : places) wanted.try_emplace(place.elementAbove);
  // Id 0 stands for no element above, so all elements lie below.
  wanted[0] = elements.size();
  // The index of an element is the number of elements below it. One pass serves all places,
  // however many there are.
  for (std::size_t i = 0; i < elements.size(); ++i)
    if (const auto found = wanted.find(elements[i]->GetElementId()); found != wanted.end()) found->second = i;
  for (const MsAttachmentPlace& place : places) {
    std::optional<std::uint64_t>& count = wanted[place.elementAbove];
    // The count is a reference into the map, so attachments under the same deleted element search
    // only once.
    if (!count) count = countElementsBefore(elements, place.elementAbove);
    below[place.attachment] = *count;
  }
  return below;
}
