// The hyperlinks of an element: the leaves of its link tree.
#pragma once

#include "platform/dgn/base/record.h"
#include "platform/dgn/element/element.h"
#include "platform/host/runtime/ky_string.h"

struct DgnLink {
  KyString kind;
  KyString target;
  KyString description;
  DGN_FIELDS(kind, target, description)
};

struct DgnLinkManager {
  static std::span<const DgnLink> GetLinks(const ElementHandle& handle);
  static bool AddLink(EditElementHandle& handle, DgnLink link);
};
