// The core: what a conversion is, and what an open design file is to it. It knows neither version 7 nor version 8
// files; both reach it through the interfaces of design/.
//
//   session/   trans_context.h, scopes.h      what is converted into what, with which scales; who is current
//              session.h, name_maps.h         what one call of the host shares over all models and references
//              drivers.h                      the two roads that every conversion takes
//              trans_setup.h, options.h       settings and options; host_records.h: as a host hands them over
//              posting.h                      how entities get into the drawing
//              report.h, losses.h             notes and questions to the host; what a conversion loses
//              placement_note.h               a drawing that version 7 holds only scaled
//              guarded.h                      no exception reaches the host
//              reference_files.h              referenced files, their names, levels and units
//              module_state.h                 everything module-wide, in one object
//   design/    design.h: an open design file, its models, levels and colours; the list of open files
//   values/    values.h: units, colours, formats, names, line styles, patterns; the bytes and numbers of a file
//   geometry/  quaternion, polygon clipper, curve interpolation, the geometry of single entities and of blocks
#pragma once

#include "core/session/scopes.h"
#include "core/session/session.h"
#include "core/session/trans_context.h"
