// Blocks of a drawing, and the cells that they become or come from.
//
//   block_references.h  what the block of a reference is, and how the reference is clipped
//   shared_cells.h      variants of the blocks of shared cells, their clips, the figure that marks points
//   cell_contents.h     what goes into a cell that stands for an entity, and what comes out of one again
//   alike_blocks.h      which cells share a block
//   skewed_blocks.h     cells that no single reference can show
//   shown_scales.h      how large a drawing shows its blocks
//   block_nesting.h     no definition lies within itself
//   attributes.h        attributes as tags see them; attribute_walk.h: those that a reference shows
#pragma once
