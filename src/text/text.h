// What texts of version 7 and version 8 design files have in common. Nothing here knows either kind of file.
//
//   justification.h      justification codes of design files, alignments and attachments of the drawing
//   format_codes.h       the codes inside texts: "%%u", "%<...>%", and those of paragraph texts
//   text_placement.h     where a text stands: orientation, alignment point, corrections of the origin
//   text_styles.h        text styles of the drawing, and how large a text is in one
//   text_conversion.h    single-line texts that need a paragraph text
//   mtext_parser.h       a paragraph text taken apart: plain text, breaks, fields, paragraph formats, runs
//                        mtext_contents_parser.h reads its codes
//   text_stacks.h        the stacked fractions of a paragraph text
//   fragment_layout.h    stacked fractions in one line, for texts that cannot show them
//   paragraph_layout.h   where a paragraph text has to stand to show the lines of a text node
#pragma once
