// The file has no place for the attachments of a model among its elements. One element that draws nothing names, for
// each attachment, the element directly above it. Without it, as in older files, attachments lie on top.
#pragma once

#include <unordered_map>
#include <vector>

#include "platform/dgn/element/element.h"
#include "platform/host/runtime/status.h"

class DgnModel;

struct MsAttachmentPlace {
  DgnElementId attachment = 0;
  DgnElementId elementAbove = 0;  // none: it lies on top
};

[[nodiscard]] Status writeAttachmentPlaces(const std::vector<MsAttachmentPlace>& places, DgnModel& model);

// By the id of the attachment: how many graphic elements of the model lie below it.
std::unordered_map<DgnElementId, std::uint64_t> readAttachmentPlaces(const DgnModel& model);
