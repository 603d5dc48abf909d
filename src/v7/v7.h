// Version 7 design files: a sequence of elements made of 16-bit words, read and written by the module itself.
//
//   file/       database.h         MsV7Database: its elements, levels, names, and the state of its conversions
//               model.h            its one model with units and range; writes the elements
//               element_reader.h   makes elements from the words of a file
//               file_header.h, control_blocks.h, levels.h  elements that hold settings and names
//               scan.h             counts what would convert, without making elements
//               referenced_files.h the names of other files, read and changed where they stand
//               source_drawing.h   what a design tells of the drawing that it is made of
//               known_design.h     what a design that is replaced hands on to the new one
//               raw_elements.h     the elements as they lie in the file, without objects for them
//   element/    element.h, graphic_element.h  the two bases, and the protocol by which elements convert
//               factories.h        which class an element gets, by its header or by its host entity
//               fields.h, words.h  one description of a record for reading and writing; raw words
//   translate/  export.h           files for layouts, with their tables, entities and what is attached to those
//               import.h, import_tables.h  a design into a drawing: its tables, then element by element
//               draw_order.h       how the entities of an import lie above each other
//               export_order.h     the places that this leaves to references and images in an export
//   views/      view.h, viewports.h  views, and those of the drawing
//
// The elements that draw something live in geometry/, fills/, multilines/, cells/, annotation/ and reference/.
#pragma once

#include "v7/file/database.h"
