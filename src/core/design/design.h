// An open design file as the rest of the module holds it, whatever its version.
//
//   open_files.h        the list of open files
//   database_base.h     one file; conversion_data.h: what single sources keep in it for a conversion
//   model_base.h        its models; model_settings_base.h: their units, origin and range
//   level_base.h        its levels
//   color_table.h       what its colour numbers look like
//   scan_records.h      what a look into a file finds
#pragma once
