// What only few elements have, behind one pointer: a million lines should not pay for the fill of one shape.
#pragma once

#include <optional>

#include "common/drawing/map_xdata.h"
#include "core/values/xdata_value.h"
#include "platform/dgn/element/links.h"
#include "v8/element/area_fill.h"
#include "v8/element/graphic_element.h"

struct MsElement::Extras : Pooled {
  std::vector<MsXDataValue> xdata;
  std::vector<DgnLink> hyperlinks;
  std::vector<MsDatabaseLinkage> databaseLinkages;
  std::optional<MsFeatureRecord> databaseLink;
  std::optional<double> thickness;
  std::optional<MsLineStyleModifiers> modifiers;
  std::unique_ptr<MsAreaFill> fill;
  std::size_t expectedComponents = 0;
};
