// Values that are saved as others.
#include "platform/host/database/db_fields.h"

// The value passes through the double overload. Since wide starts from value, a reader that does
// not find the field leaves value unchanged; every float fits a double exactly.
void KyDbFields::field(const char* name, float& value) {
  double wide = static_cast<double>(value);
  field(name, wide);
  value = static_cast<float>(wide);
}

void KyDbFields::field(const char* name, KyGeVector2d& value) {
  KyGePoint2d point{value.x, value.y};
  field(name, point);
  value = {point.x, point.y};
}

void KyDbFields::field(const char* name, KyGeVector3d& value) {
  KyGePoint3d point{value.x, value.y, value.z};
  field(name, point);
  value = {point.x, point.y, point.z};
}

void KyDbFields::field(const char* name, KyGeMatrix3d& value) {
  std::vector<KyGePoint3d> columns;  // three axes and the origin: the last row of a matrix is always 0 0 0 1
  for (int column = 0; column < 4; ++column) columns.push_back({value(0, column), value(1, column), value(2, column)});
  // An identity is written as an empty list; reading one back leaves value at the identity set
  // below.
  if (!isReading() && value.isIdentity({0.0, 0.0})) columns.clear();
  list(name, columns);
  if (!isReading()) return;
  // If list finds nothing to read, columns still holds the four taken from value, so the loop
  // restores the matrix after this reset.
  value.setToIdentity();
  if (columns.empty()) return;
  if (columns.size() != 4) return refuse(name);
  for (int column = 0; column < 4; ++column) {
    const KyGePoint3d& axis = columns[static_cast<std::size_t>(column)];
    value(0, column) = axis.x;
    value(1, column) = axis.y;
    value(2, column) = axis.z;
  }
}

void KyDbFields::field(const char* name, KyCmTransparency& value) {  // -1 by layer, -2 by block, else the alpha
  int code = value.method() == TransparencyMethod::ByLayer   ? -1
             : value.method() == TransparencyMethod::ByBlock ? -2
                                                             : value.alpha();
  field(name, code);
  if (!isReading()) return;
  // Checked before the cast to eight bits, where 256 would turn into 0. Code -1 passes both ifs
  // below and leaves a newly constructed KyCmTransparency.
  if (code < -2 || code > 255) return refuse(name);
  value = KyCmTransparency();
  if (code == -2) value.setMethod(TransparencyMethod::ByBlock);
  if (code >= 0) value.setAlpha(static_cast<std::uint8_t>(code));
}
