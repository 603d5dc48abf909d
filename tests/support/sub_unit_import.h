// Imports the first model of a design file with its references bound, in master units or so that the drawing counts its
// sub units.
#pragma once

#include "api/dgnio.h"

inline Status importBound(const KyString& design, KyDbDatabase& drawing, const MsDgnConvertItemOptions& options = {}) {
  DgnFileHandle file = DGNLoadFile(design, KyString(), 0x80000000, 1);
  if (file == kInvalidDgnHandle) return Status::NotADesignFile;
  DgnItemHandle item = DGNGetItem(file, 0);
  const Status status = DGNConvertItem2(item, 0, &drawing, &options, nullptr, nullptr);
  const bool isClosed = succeeded(DGNCloseItem(item)) && succeeded(DGNCloseFile(file));
  return isClosed ? status : Status::Busy;
}

inline Status importInSubUnits(const KyString& design, KyDbDatabase& drawing) {
  return importBound(design, drawing, {.masterUnits = 0});
}
