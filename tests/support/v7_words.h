// Elements of a V7 design file from words and back, for tests of single elements.
#pragma once

#include "data/v7_design.h"
#include "v7/element/element.h"

std::vector<std::uint8_t> toBytes(const v7words::Words& words);

v7words::Words writeWords(MsV7Element& element);  // with linkages and components, as a file has them
// Body and linkages. A failure of either is a failure of the test.
void readWords(const v7words::Words& words, MsV7Element& element);
