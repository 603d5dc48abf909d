// Filled and hatched areas, between the outlines of elements and the hatches of a drawing.
//
//   into a hatch         boundaries.h: the outlines of elements; hatch_loop.h: a loop while its edges are added
//                        hatch_setup.h: its pattern and boundaries; pattern_lattice.h: a repeated cell as lines
//   into a design file   hatch_islands.h: which loops bound what shows; hatch_edges.h: their edges in order
//                        hatch_cut.h: areas that are too large for one element
#pragma once
