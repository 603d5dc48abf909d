// What a V8 file says about looking at its models.
//
//   view_flags.h         the switches of a view
//   view.h               one view as it is read, and the table of the named ones
//   viewport.h           one view of a group as an export writes it
//   view_group.h         the up to eight views of a model, with the active settings
//   frozen_levels.h      what the viewport of a sheet hides
//   view_to_reference.h  a viewport of a layout as a reference attachment
//
// The steps of the drivers that use them are in v8/translate/view_steps.h.
#pragma once

#include "v8/views/view_group.h"
#include "v8/views/view_to_reference.h"
