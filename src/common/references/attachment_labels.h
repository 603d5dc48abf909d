// What an attachment is called, which a block reference has no place for: it goes along beside that, and returns to the
// design.
#pragma once

#include <cstdint>
#include <optional>

#include "platform/host/runtime/ky_string.h"

class KyDbBlockReference;

struct MsAttachmentLabels {
  KyString logicalName;
  KyString description;
  std::int32_t nestDepth = 99;  // how many levels of references show within; version 7 has none
};
void tellLabels(KyDbBlockReference& reference, const MsAttachmentLabels& labels);
std::optional<MsAttachmentLabels> findLabels(const KyDbBlockReference& reference);  // none: no design attached it
