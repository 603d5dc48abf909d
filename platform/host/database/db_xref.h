// External references: drawing files that stand in for the contents of a block.
#pragma once

#include "platform/host/database/db_database.h"

// Makes a block of this name that shows the drawing, reads the drawing and adds its layers as "block|layer".
// FileNotFound; DuplicateRecordName; Refused when the drawing is the database's own file or refers back to it.
Status attachXref(KyDbDatabase* database, const KyString& path, const KyString& blockName, KyDbObjectId& block);
Status overlayXref(KyDbDatabase* database, const KyString& path, const KyString& blockName, KyDbObjectId& block);

// Loads every external drawing that can be found; missing ones stay unresolved without a failure.
Status kydbResolveCurrentXRefs(KyDbDatabase* database, bool useThumbnails = false, bool newOnly = true);

// Drawings that all attach each other show in each other in more ways than can be kept: some of the deeper ones are not
// loaded then.
bool lacksNestedXrefs(const KyDbDatabase& database);

enum class BindNames : std::uint8_t { Prefixed, Merged };  // "prefix$0$name", or the names as they are in the drawing
enum class Unresolved : std::uint8_t { Fail, Skip };

// Turns external references into ordinary blocks.
Status bindXrefs(KyDbDatabase* database, const KyDbObjectIdArray& blocks, BindNames names = BindNames::Prefixed,
                 Unresolved unresolved = Unresolved::Skip);
