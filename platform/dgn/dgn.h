// Stands in for the library through which version 8 design files are read and written. It keeps data and hands it
// back; no rule of a conversion lives here. Its file form is its own: see file/design_stream.h.
//
//   base/     status values and planned failures; matrices, ellipses, B-splines; how records are saved and loaded
//   file/     files, models with their settings, attachments, seeds
//   element/  elements, handles, linkages, handlers; properties and fills; curves, cells, tags, multilines, dimensions,
//             rasters
//   tables/   levels, line styles, colours, fonts, styles of texts, multilines and dimensions, applications
//   text/     text blocks with their runs and fields, text elements, text along an element
//   views/    views and view groups, coordinate systems, named groups, the string module
//   companion/ the line-style translator, an optional module of the host that reads design files
//
// Lengths are resolution units of the model, angles radians. Nothing throws. Collections keep the order of adding,
// and names compare exactly. A file owns its models, attachments and tables; styles are handed out as copies. Element
// ids are one series for a whole file, given when something is added.
#pragma once
