// Texts of version 8 design files, with their fonts and styles. What they share with version 7 stands in src/text.
//
//   font_names.h         the well-known fonts, face names, character sets
//   font.h               the font table of a file: names and numbers
//   text_style.h         text styles and their table
//   style_conversion.h   which style of the drawing a text gets, and what a style of the drawing means for a text
//   text_params.h        the look of a run, indents, paragraph properties
//   text_place.h         origin and plane of a text
//   text.h               one line in one look: the export of single lines, and the runs of a text node
//   text_node.h          every text that is read, and the export of paragraph texts; text_node_import.cpp places them
//   mtext_contents.h     the runs of a text node as contents of a paragraph text
//   fragment_texts.h     the fragments of a paragraph text as runs
//   graphics_processor.h text along an element, letter by letter: the only ones that MsText::toDwgEntity places
//   field.h              fields, both ways; field_map.h knows their codes
#pragma once
