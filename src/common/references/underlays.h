// Attached models that the host shows without converting them. All underlays of one model share a definition.
#pragma once

#include <functional>

#include "common/references/reference_units.h"
#include "platform/host/database/db_object.h"

class KyDbBlockTableRecord;
class KyDbDgnReference;
class MsLevelbase;

// ---- Import.

// The model, entered into the conversion's tree. Null when it cannot be shown; the host is told.
[[nodiscard]] Status openReferenceTarget(const KyString& path, const KyString& modelName, const KyString& logicalName,
                                         std::int32_t nestDepth, MsModelBase*& model);

struct MsUnderlayRequest {
  KyString path;
  KyString modelName;
  MsReferencePlacement placement;
  KyDbObjectId layer;
  bool isOn = true;
  bool showsRasters = true;
  std::function<KyString(const KyString&)> makeDefinitionName;  // legal and unique
};
// An underlay shows all levels that its file shows; the host is told of those that the attachment hides.
void recordShownLevels(MsModelBase& attached, const std::function<bool(const MsLevelbase&)>& isHidden);
[[nodiscard]] Status appendUnderlay(KyDbBlockTableRecord& owner, const MsUnderlayRequest& request, KyDbObjectId& id);

// ---- Export.

struct MsUnderlaySource {
  KyString path;
  KyString itemName;
  KyString modelName;      // as the file has it; empty for a V7 file
  MsReferenceUnits units;  // those of the master when the file cannot be read
  KyGePoint3d middle{};    // of what it shows, in its own units
  double height = 0.0;     // of the same
  bool isFlat = false;     // known to be 2D
  int nestDepth = -1;
};
// A file that is missing is reported, and keeps its path. An underlay without a size gets none, and is left out.
[[nodiscard]] Status findUnderlaySource(const KyDbDgnReference& underlay, MsUnderlaySource& source);
bool showsUnderlay(const KyDbDgnReference& underlay);  // on, visible, and on a layer that shows
