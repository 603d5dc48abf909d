// The two drivers of version 8 files: a model into a drawing, a drawing into a new design file. They fix the order of
// the steps; what an element or a table entry becomes is the business of its class.
//
//   import.h           a model into model space, the sheets that show it into layouts
//   dispatch.h         one element into entities
//   import_tables.h    the tables that elements refer to, before the elements
//   import_space.h     the elements of one model, what lies above what, and what ends a space: groups, page setup
//   import_sheets.h    sheet models into layouts
//   import_settings.h  units, header variables, summary, the layers of references
//   export.h           a drawing into a file with a model for each layout
//   export_tables.h    tables, settings, viewports and groups
//   export_entities.h  the entities of a layout, blocks, attributes, the data of the mapping application
//   view_steps.h       what either driver does with view groups and views
#pragma once
