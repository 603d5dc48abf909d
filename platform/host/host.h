// Stands in for the CAD host: its drawing database and what that rests on.
//
//   runtime/     text, arrays, status values, run-time classes, modules, services, colours, graphics interfaces
//   geometry/    points, matrices, planes, curves
//   database/    the object protocol, the database with its tables, dictionaries, layouts and external references;
//                db_fields.h tells how a class gets a property that is saved
//   entities/    curves, hatches, block references, images, viewports
//   annotation/  texts, attributes, fields, dimensions, leaders
//   files/       drawing files, linetype and pattern files
#pragma once
