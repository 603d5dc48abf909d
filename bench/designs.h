// The designs that are measured: a mix of plain elements in both versions, and V8 designs full of one thing that lives
// in a table.
#pragma once

#include <span>
#include <string_view>

#include "platform/host/runtime/ky_string.h"

struct BenchDesign {
  std::string_view name;
  bool isV8;
  int count;  // the smaller of the two that are measured; the other is ten times as many
  bool (*write)(const KyString& path, int count);
  bool returnsAsV8 = isV8;  // else the drawing is exported into version 7
};

std::span<const BenchDesign> benchDesigns();
