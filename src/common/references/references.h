// What files of all versions do alike with the files that they show.
//
//   attached_files.h      opening an attached file, finding its model, telling what is missing
//   reference_modes.h     what the settings choose for references
//   read_files.h          files that a conversion reads, which it must not write to
//   reference_units.h     the scale between a model and the one that it attaches
//   attachment_labels.h   what an attachment is called, on the way through a drawing
//   xref_import.h         an attached model becomes a drawing of its own and an external reference
//   xref_export.h         the drawing of an external reference becomes a design file of its own
//   file_choice.h         which file a reference becomes
//   sources.h             which file it was made of
//   missing_designs.h     what the reference to a design that is missing tells of it
//   underlays.h           attached models that the host shows without converting them
//   clips.h               clip boundaries and masks
//   viewport_scale.h      the scale of a viewport that becomes an attachment
//   nested_attachments.h  references and images inside blocks; nested_order.h: what they lie above
//   bound_copy.h          a copy of a drawing with its references bound
#pragma once
