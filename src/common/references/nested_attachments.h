// Images and references inside blocks. A design file can attach them only to a model, so an export of a block reference
// gathers what its block and the blocks within hold, with the place of each.
#pragma once

#include <functional>
#include <unordered_map>
#include <vector>

#include "common/drawing/viewport_freezes.h"
#include "common/references/clips.h"
#include "common/references/nested_order.h"

class KyDbBlockReference;
class KyDbEntity;

struct MsNestedAttachment {
  KyDbObjectId id;
  std::shared_ptr<const KyDbEntity> place;  // for an array of references: one of them
  KyGeMatrix3d transform;                   // from the block that holds it to the world
  MsWorldClip clip;                         // what those of the references around it leave
  std::vector<KyDbObjectId> layersAround;   // of these references; layer "0" in a block is that of the last one
  bool isHidden = false;                    // by one of them, or by their clips

  bool isClipped() const { return !clip.polygon.empty(); }
};
using MsNestedAttachments = std::vector<MsNestedAttachment>;

// What an export has found out about blocks: a drawing can show one thousands of times.
struct MsAttachmentBlocks {
  std::unordered_map<KyDbObjectId, bool> holdAttachments;  // themselves or within; most do not
  MsBlockTests tests;
  MsNestedOrder::KnownBlocks drawn;
  MsViewportFreezes freezes;
  MsNestedAttachments above;  // of the block reference that is being exported: to be attached behind it
};

// The transform places the owner of the reference in the world. Those that go above their block come to the list of the
// blocks.
[[nodiscard]] Status collectNestedAttachments(const KyDbBlockReference& reference, const KyGeMatrix3d& transform,
                                              MsAttachmentBlocks& known, MsNestedAttachments& attachments);

// Visits a copy of each, moved to where it shows; of one that cannot be the host is told. An image is clipped as the
// reference is; the attachment of a reference or an underlay takes the clip itself, when there is one around.
using MsAttachmentVisit = std::function<void(const KyDbEntity& copy, KyDbObjectId original, const MsWorldClip& clip)>;
void forEachNestedAttachment(const MsNestedAttachments& found, const MsAttachmentVisit& visit);

// An array of an external reference stands in a design file as an attachment for each place. Its first is the array
// itself; these are the others, and none for any other entity.
std::vector<std::unique_ptr<KyDbBlockReference>> furtherPlacesOfReference(const KyDbEntity& entity);
