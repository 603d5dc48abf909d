// The hyperlinks of host entities, which elements carry in a link tree.
#pragma once

#include <span>
#include <vector>

#include "platform/dgn/element/links.h"
#include "platform/host/runtime/status.h"

class KyDbObject;
class MsDatabase;

// Into the tree that the active model keeps for the element. -> the links as the element will hold them.
[[nodiscard]] Status copyHyperlinksToDgn(const KyDbObject& source, std::uint64_t elementId, MsDatabase& file,
                                         std::vector<DgnLink>& links);
[[nodiscard]] Status applyHyperlinksToDwg(std::span<const DgnLink> links, KyDbObject& object);  // one in a drawing
