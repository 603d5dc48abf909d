// Mapping setups of a user, by the names that levels and line styles of designs have in drawings.
#pragma once

#include <gtest/gtest.h>

#include <utility>
#include <vector>

#include "api/settings/trans_setup.h"

using MappedNames = std::vector<std::pair<KyString, KyString>>;  // in the design, in the drawing

inline DgnOwned<IDgnMappingSetup> makeMappingSetup(const MappedNames& layers, const MappedNames& linetypes = {}) {
  const TransSetup settings;
  DgnOwned<IDgnMappingSetup> setup = settings.createMappingSetup();
  const auto named = [](auto item, const auto& names) {
    item->setDgnName(names.first);
    item->setDwgName(names.second);
    return item;
  };
  for (const auto& names : layers) setup->addLayerItem(named(settings.createMappingItemLayer(), names));
  for (const auto& names : linetypes) setup->addLineTypeItem(named(settings.createMappingItemLineType(), names));
  return setup;
}

// Writes it into the user's settings as "Office", which a filer uses from then on.
inline void useMappingSetup(DgnOwned<IDgnMappingSetup> setup) {
  TransSetup settings;
  setup->setName(L"Office");
  ASSERT_TRUE(settings.getMappingSetups().add(setup));
  settings.setImportMappingSetupById(settings.getMappingSetups().findByName(L"Office")->getId());
  ASSERT_TRUE(settings.save(settings.getMappingPath()));
}
inline void useMappingSetup(const MappedNames& layers, const MappedNames& linetypes = {}) {
  useMappingSetup(makeMappingSetup(layers, linetypes));
}
