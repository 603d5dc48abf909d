// An attached model becomes a drawing of its own, by a conversion inside the running one, and that drawing an external
// reference. Each model is converted once, however often and from wherever it is attached. Attachments that hide the
// same layers share one block; others get a further block on the same drawing, and so layers of their own.
#pragma once

#include <functional>
#include <unordered_map>

#include "common/references/attachment_labels.h"
#include "common/references/reference_units.h"
#include "core/session/host_records.h"
#include "platform/host/database/db_object.h"

class KyDbBlockTableRecord;

// By the names that layers have in the attached drawing: whether an attachment hides them. The others are as they are
// there.
using MsAttachedLayers = std::unordered_map<KyString, bool, KyStringNoCaseHash, KyStringNoCaseEqual>;

struct MsXrefRequest {
  KyString path;       // of a design file or a drawing, where it lies or would lie
  KyString modelName;  // empty: the first
  MsDgnImportOptions options;
  std::uint16_t optionWord = 0;
  MsReferencePlacement placement;
  KyDbObjectId layer;
  bool isDisplayed = true;
  bool isOverlay = false;
  MsAttachmentLabels labels;
  std::function<KyString(const KyString&)> makeBlockName;  // legal and unique, by the rules of the attaching file
  std::function<MsAttachedLayers()> findHiddenLayers;      // asked when the drawing of the model is made
};

struct MsXrefResult {
  KyDbObjectId reference;  // null when none was made
  KyString blockName;
  bool isSheetView = false;    // a sheet shows the model that became model space: that is a viewport's task
  bool isPlaceholder = false;  // there is no drawing; the block names where it would lie
};

// What is missing is reported and no failure. FileNotFound: no folder takes the new drawing.
[[nodiscard]] Status convertReferenceToXref(KyDbBlockTableRecord& owner, const MsXrefRequest& request,
                                            MsXrefResult& result);
