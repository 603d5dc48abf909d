// The module as its host sees it. A host includes dgnio.h and nothing else.
//
//   module.h                  loading, unloading, the interface through which the host's database reaches designs
//   database_list.h           the open design files; design_files.cpp and unit_questions.cpp tell what they hold
//   conversions.cpp           the calls that convert; convert_model.cpp and export_drawing.cpp choose the driver
//   filer/                    a model handed over element by element
//   dgn_scanner.h             a look into a design before it is converted; drawing_scanner.cpp: into a drawing
//   reference_listing.h       the files that a design refers to, and new paths for them
//   settings/                 the translation setup and the mapping setups, in their settings file
#pragma once
