// What version 7 and version 8 conversions do alike, as functions from plain values to host objects and back. Nothing
// here knows an element class: an element reads its record, calls one of these, and keeps only the rules of its own.
//
//   curves/      arcs, polylines, splines, widths, multilines
//   fills/       hatch loops and edges, fills, pattern lattices
//   blocks/      block references and their clips, variants, attributes, what fills a cell
//   dimensions/  sizes of what dimensions draw, snaps, arrowheads, label texts
//   images/      image definitions, clips, brightness
//   references/  referenced files: finding, converting, naming and placing them
//   drawing/     whole drawings: which entities go and in which order, flatness, extended data, viewports
#pragma once
