// What the tables and settings of a drawing become in a V8 file. All work on the current context.
#pragma once

#include <optional>
#include <span>

#include "platform/host/database/db_object.h"

class MsModel;

struct MsLayoutModel {  // a layout that is exported, and the model that it becomes
  KyDbObjectId layout;
  KyDbObjectId block;
  MsModel* model = nullptr;
};

// Before the entities: these refer to the entries. The layout of model space comes first.
[[nodiscard]] Status exportTablesToV8(std::span<const MsLayoutModel> layouts);
// When the tables are in the file, where the style has its id.
void exportActiveTextStyle();

// Behind the entities: the levels of the attachments that external references became,
[[nodiscard]] Status exportXrefLayersToV8();
// and the groups, each into the model that holds its first member.
[[nodiscard]] Status exportGroupsToV8(std::span<const MsLayoutModel> layouts);

// Two steps of exportTablesToV8.
[[nodiscard]] Status exportLinetypesToV8();
[[nodiscard]] Status exportLayersToV8();

struct MsActiveSettings {  // what new elements would get; nothing where the drawing's choice was not exported
  std::optional<std::uint32_t> levelId;
  std::optional<std::uint32_t> lineStyle;
  std::uint32_t weight = 0;
  std::uint32_t color = 0;
};
[[nodiscard]] Status findActiveSettings(MsActiveSettings& settings);
