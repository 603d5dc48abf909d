// Plain values between design files and drawings. What depends on the running conversion asks the current context.
//
//   places     units.h: lengths and points; design_plane.h, placement.h: where a drawing lies in a version 7 file
//              tolerance.h: what counts as none
//   looks      colors.h: colours and line weights; hatch_patterns.h: patterns and the host's files of them
//              line_styles.h, standard_linetypes.h: linetypes for line styles; line_style_modifiers.h: their scales
//              symbol_mapping.h: also which layer a level becomes; line_style_bridge.h: the host's translator
//              user_mapping.h: what the user's setup says of all these
//   names      names.h: legal and unique; name_rules.h: what is legal; text_helpers.h
//   numbers    formats.h: how angles and dimensions show; element_numbers.h, element_kinds.h: the types of elements
//   the bytes  byte_stream.h: the cursor; v7_numbers.h: how version 7 stores numbers; linkages.h: user data of elements
//              xdata_value.h: extended data
//   depth      nesting.h: how deep blocks and cells may nest
#pragma once
