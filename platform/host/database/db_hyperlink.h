// Hyperlinks of entities, kept in their extension dictionaries.
#pragma once

#include "platform/host/entities/db_entity.h"

struct KyDbHyperlink {
  KyString name;  // a web address or a path
  KyString description;
  bool operator==(const KyDbHyperlink&) const = default;
};

class KyDbEntityHyperlinkPE {
 public:
  static Status hyperlinks(const KyDbEntity* entity, std::vector<KyDbHyperlink>& links);
  static Status setHyperlinks(KyDbEntity* entity, const std::vector<KyDbHyperlink>& links);  // open for write
};
