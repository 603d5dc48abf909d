// The core: what a conversion is, and what an open design file is to it. It knows neither version 7 nor version 8
// files; both reach it through the interfaces below.
//
//   a conversion      trans_context.h, scopes.h      what is converted into what, with which scales; who is current
//                     session.h, name_maps.h         what one call of the host shares over all models and references
//                     trans_setup.h, host_records.h  settings and options
//                     posting.h                      how entities get into the drawing
//                     report.h                       notes and questions to the host
//                     reference_files.h              referenced files, their names, levels and units
//                     module_state.h                 everything module-wide, in one object
//   an export         flatness.h                     whether a drawing fits a 2D file
//                     entity_order.h, entity_filters.h  which entities go, and in which order
//                     graphics_capture.h             what an entity draws, as entities
//                     map_xdata.h                    what a mapping application keeps of an element
//                     bound_copy.h                   the drawing with its references bound
//   a design file     database_base.h, model_base.h, model_settings_base.h, level_base.h, color_table.h, open_files.h
//   values            units.h, placement.h, colors.h, formats.h, line_styles.h, names.h, viewport_layout.h
//   names             drawing_symbols.h, line_style_mapping.h  which are taken, and what each becomes on the other side
//   bytes of a file   byte_stream.h, v7_numbers.h
//   geometry          geometry.h, quaternion.h, polygon_clipper.h, curve_interpolation.h
#pragma once

#include "core/scopes.h"
#include "core/session.h"
#include "core/trans_context.h"
