// Version 7 design files: a sequence of elements made of 16-bit words, read and written by the module itself.
//
//   the file            database.h     MsV7Database: its elements, levels, names, and the state of its conversions
//                       model.h        its one model with units and range; writes the elements
//                       element_reader.h  makes elements from the words of a file
//                       scan.h         counts what would convert, without making elements
//                       draw_order.h   how the entities of an import lie above each other
//   from a drawing      export.h       files for layouts, with their tables, entities and what is attached to those
//   elements            element.h, graphic_element.h  the two bases, and the protocol by which elements convert
//                       factories.h    which class an element gets, by its header or by its host entity
//                       file_header.h, control_blocks.h, levels.h, application.h  elements that hold settings and names
//                       view.h, viewports.h, acs.h  views and coordinate systems, and those of the drawing
//   writing a class     fields.h       one description of a record for reading and writing
//                       words.h        raw words
//
// The elements that draw something live in v7/geometry, v7/cells and v7/annotation.
#pragma once

#include "v7/file/database.h"
