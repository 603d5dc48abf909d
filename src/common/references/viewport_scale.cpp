/*
 * Gives a viewport's scale from a table of standard scales, or from its custom scale if its code
 * is not in the table.
 */
#include "common/references/viewport_scale.h"

#include "platform/host/database/db_layout.h"

namespace {

struct StandardScale {
  int code;
  double paper;
  double model;
};

// Code 24 gives 1/96 and code 14 gives 2. Codes such as 5 and 31 have no row and so use the custom
// scale.
constexpr StandardScale kStandardScales[] = {
    {2, 1, 1},     {3, 1, 2},    {4, 1, 4},    {6, 1, 8},    {7, 1, 10},   {8, 1, 16},  {9, 1, 20},  {10, 1, 30},
    {11, 1, 40},   {12, 1, 50},  {13, 1, 100}, {14, 2, 1},   {15, 4, 1},   {16, 8, 1},  {17, 10, 1}, {18, 100, 1},
    {19, 1, 1536}, {20, 1, 768}, {21, 1, 384}, {22, 1, 192}, {23, 1, 128}, {24, 1, 96}, {25, 1, 64}, {26, 1, 48},
    {27, 1, 32},   {28, 1, 24},  {29, 1, 16},  {30, 1, 12},  {32, 1, 4},   {33, 1, 2},  {34, 1, 1}};

}  // namespace

double getViewportScale(const KyDbViewport* viewport) {
  if (!viewport) return 1.0;
  for (const StandardScale& scale : kStandardScales) {
    if (scale.code == viewport->standardScale()) return scale.paper / scale.model;
  }
  return viewport->customScale();
}
