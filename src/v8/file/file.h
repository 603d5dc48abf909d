// Version 8 design files: opened, walked, made from a seed and saved through the DGN library.
//
//   the file            database.h        MsDatabase: its parts, the ids of its elements, the state of its conversions
//                       model.h           its models: the walk over their elements, and writing them
//                       model_settings.h  units, range and sheet of a model
//                       scan.h            counts what would convert
//                       dictionary.h      what belongs to no model: tables, view groups, definitions, named groups
//   in the dictionary   table.h           the bases of all tables, their entries and headers
//                       file_header.h     the file-wide settings
//                       tag_set.h         definitions of tag sets
//                       colors.h          the colour table, and colours beyond it
//   a new design        known_design.h    what the one that it replaces hands on to it
//                       seed_use.h        what the contents of its seed go on needing
//   beside the design   doc_properties.h  title, author, thumbnail
//                       link_tree.h       hyperlinks and fields that an export collects for a model
//   inside MsDatabase   trans_state.h, id_maps.h
//
// The wrappers of elements live in v8/element, the tables themselves in v8/tables.
#pragma once

#include "v8/file/database.h"
#include "v8/file/dictionary.h"
