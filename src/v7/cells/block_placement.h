// Where the contents of a block lie in its shared cell definition, and in which size.
#pragma once

#include "core/session/trans_context.h"

class KyDbBlockTableRecord;
class MsV7Database;

// Points and lengths are those of a block for as long as this lives.
class MsV7BlockCoordinates {
 public:
  explicit MsV7BlockCoordinates(const KyGeMatrix3d& placement);
  ~MsV7BlockCoordinates();
  MsV7BlockCoordinates(const MsV7BlockCoordinates&) = delete;
  MsV7BlockCoordinates& operator=(const MsV7BlockCoordinates&) = delete;

 private:
  MsTransContext& m_context;
  KyGeMatrix3d m_placement;
  bool m_noGlobalOrigin;
};

KyGeMatrix3d placementOfBlock(const KyDbBlockTableRecord& block, MsV7Database& file);
