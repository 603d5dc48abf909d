// What only few elements have, behind one pointer: two million lines should not pay for the custom line style of one.
#pragma once

#include "v7/element/graphic_element.h"

struct MsV7Element::Extras {
  std::vector<MsV7DatabaseLinkage> databaseLinkages;  // in file order
  std::optional<MsV7IdRecord> idRecord;
  std::optional<MsLineStyleModifiers> modifiers;
  MsV7Fills fills;
};
