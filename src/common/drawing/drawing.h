// The host's drawing as imports and exports of both versions see it.
//
//   an import        import_frame.h: what surrounds that of a model; viewport_layout.h: tiles of the model space
//                    new_dashes.h: how long dashes are; ucs.h: coordinate systems
//   an export        entity_export.h: the steps of every entity; graphics_capture.h: what draws itself into others
//                    entity_kinds.h: what the factories ask; flatness.h: whether a 2D design will do
//   both             symbol_tables.h: walks through tables and layouts; entity_filters.h: what converts
//                    entity_order.h, covering.h: what lies above what; block_tests.h: what a block shows
//                    view_records.h, viewport_freezes.h: views and viewports; readout.h: how lengths and angles show
//   beside entities  host_xdata.h, xrecords.h: extended data, and values in dictionaries; host_tag_sets.h: tag sets
//                    map_xdata.h, map_xdata_walk.h: what a mapping application keeps
#pragma once
