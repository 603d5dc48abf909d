// The attributes of block references on their way into a V8 file.
#pragma once

#include "v8/cells/tag.h"

// Tags in the active model for the attributes of the reference and of those within its block. They all hang on the
// element that the reference became, since a shared cell definition serves many instances.
[[nodiscard]] Status exportReferenceAttributesToV8(const KyDbBlockReference& reference, const MsElement& element);

// The same tags, hanging on nothing, for a reference that becomes a component of a cell.
[[nodiscard]] Status collectAttributeTags(const KyDbBlockReference& reference, bool is3d, MsTags& tags);
