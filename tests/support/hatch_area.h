// How much a hatch covers.
#pragma once

#include <gtest/gtest.h>

#include "platform/host/entities/db_hatch.h"

// Measured by the lines of a narrow pattern, as a viewer would see it.
inline double hatchArea(const KyDbHatch& hatch, double space = 0.01) {
  KyDbHatch ruled(hatch);
  EXPECT_EQ(ruled.setIsGradient(false), Status::Ok);
  EXPECT_EQ(ruled.setPatternDouble(false), Status::Ok);
  EXPECT_EQ(ruled.setPatternSpace(space), Status::Ok);
  EXPECT_EQ(ruled.setPattern(HatchPatternType::UserDefined, L"USER"), Status::Ok);
  std::vector<KyGePoint2d> starts, ends;
  EXPECT_EQ(ruled.getHatchLinesData(starts, ends), Status::Ok);
  double length = 0;
  for (std::size_t i = 0; i < starts.size(); ++i) length += starts[i].distanceTo(ends[i]);
  return length * space;
}
