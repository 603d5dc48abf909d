// Version 8 design files. They are read and written through the DGN library; every element gets a wrapper, which
// converts it in either direction.
//
//   file/       an open file: its models, dictionary and names, and what a conversion remembers
//   element/    the base of all wrappers, the factories, linkages, fills; groups and coordinate systems
//   translate/  the two drivers: a model into a drawing, a drawing into a new file
//   tables/     levels, line styles, multiline styles, applications
//   geometry/   lines, arcs, shapes, chains, B-splines, multilines
//   text/       fonts, text styles, texts, fields
//   cells/      cells, regions, shared cells, tags, embedded objects
//   dimension/  dimensions; dimstyle/ holds their styles
//   reference/  attachments of other models and files
//   raster/     attachments of images
//   views/      views, view groups, viewports
#pragma once
