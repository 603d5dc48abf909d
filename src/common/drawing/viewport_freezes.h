// Which layers the viewports of the layouts freeze. A reference is hidden there with all that it shows; what leaves its
// block for a design hides only with its own layer.
#pragma once

#include <optional>
#include <span>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "platform/host/database/db_object.h"

class KyDbDatabase;
class KyDbEntity;

class MsViewportFreezes {
 public:
  // Tells when a viewport hides it by one of the layers around, but by none that still hides it in a design. Only for
  // references that show in model space, also from within blocks.
  void tellShown(const KyDbEntity& outermost, std::span<const KyDbObjectId> around,
                 std::initializer_list<KyDbObjectId> stillHiding);

 private:
  using Layers = std::unordered_set<KyDbObjectId>;
  bool isInModelSpace(KyDbObjectId block, const KyDbDatabase& drawing);  // that one itself, or with a reference to it

  std::optional<std::vector<Layers>> m_viewports;
  std::unordered_map<KyDbObjectId, bool> m_inModelSpace;  // by block
};
