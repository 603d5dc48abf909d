// Words of cells and shared cells, beside those of v7_design.h.
#pragma once

#include "data/v7_design.h"

namespace v7words {

struct CellPlace {
  std::string name;
  KyGePoint3d origin{};
  KyGeMatrix3d transform{};
  bool is3D = false;
};

Words cell(const Header& header, const CellPlace& place, const std::vector<Words>& components,
           const std::vector<Words>& linkages = {});
Words sharedCellDef(const Header& header, const CellPlace& place, const std::vector<Words>& components);
Words sharedCell(const Header& header, const CellPlace& place, int flags = 0, const std::vector<Words>& linkages = {});
// The polygon in the plane of the definition; closed by its last point.
Words clip(const std::vector<KyGePoint2d>& points, int count = -1);

}  // namespace v7words
