// What V7 files say in words and measures: texts, tags, dimensions; and the images that they show.
//
//   texts        text.h: one line; text_node.h: several; text_attributes.h, text_place.h: what they have in common
//   tags         tag.h: a named value of another element; tag_set.h: where its name and its default come from
//   dimensions   dimension.h; dimension_import.h makes the drawing's objects; radius_point.h
//   ties         assoc_point.h, assoc_intersection.h: points that follow other elements
//   images       raster.h: attached images; image_manager.h: images of a list beside the design
#pragma once

#include "v7/element/graphic_element.h"
