// All that a design file holds. For the library's own sources.
#pragma once

#include <tuple>

#include "platform/dgn/file/model.h"
#include "platform/dgn/tables/color_map.h"
#include "platform/dgn/tables/dimension_style.h"
#include "platform/dgn/tables/levels.h"
#include "platform/dgn/tables/line_styles.h"
#include "platform/dgn/tables/multiline_style.h"
#include "platform/dgn/tables/registered_apps.h"
#include "platform/dgn/views/views.h"

// The styles of one kind, and the settings that are active.
template <class Style>
struct DgnStyleTable : DgnRecordTable<Style> {
  Style active;

  static std::shared_ptr<Style> copyOf(const Style* style) { return style ? std::make_shared<Style>(*style) : nullptr; }
  std::vector<std::shared_ptr<Style>> copies() const {
    std::vector<std::shared_ptr<Style>> styles;
    for (const auto& style : this->all()) styles.push_back(copyOf(style.get()));
    return styles;
  }
  DGN_FIELDS(static_cast<DgnRecordTable<Style>&>(*this), active)
};

struct DgnFileContents {
  explicit DgnFileContents(DgnFile* file);

  DgnElementId newId() { return nextId++; }
  DgnModel* addModel(std::unique_ptr<DgnModel> model);  // null when its id is taken

  // Gives the record its id: a new one, or that of the record of its name, whose place a copy of it takes.
  template <class Record>
  void store(DgnRecordTable<Record>& table, Record& record) {
    Record* old = table.find(record.name);
    record.id = old ? old->id : newId();
    if (old) {
      *old = record;
    } else {
      table.add(record);
    }
  }

  // An element of a model, or a component.
  ElementRefBase* findElement(DgnElementId id);
  void remember(ElementRefBase& element);
  void forget(const ElementRefBase& element);

  // ---- Saved.
  DgnElementId nextId = 1001;  // above the numbers that callers count by themselves
  DgnSettingsBlock settings{};
  DgnColorMap colors;
  std::vector<DgnColorInfo> trueColors;
  LevelCache levels;
  LsMap lineStyles;
  DgnFontNumMap fonts;
  DgnStyleTable<DgnTextStyle> textStyles;
  DgnStyleTable<MultilineStyle> multilineStyles;
  DgnStyleTable<DimensionStyle> dimensionStyles;
  DgnRecordTable<RegisteredApp> applications;
  ViewGroupCollection viewGroups;
  NamedViewCollection namedViews;
  DgnModel dictionary;
  std::vector<std::unique_ptr<DgnModel>> models;

  std::shared_ptr<IStorage> container;  // that all this was loaded from, without the design

  // ---- Derived from that.
  std::map<DgnModelId, DgnModel*> modelsById;
  std::unordered_map<KyString, ElementRefBase*> sharedCellDefs;
  std::unordered_map<KyString, ElementRefBase*> tagSets;
  std::map<std::tuple<std::uint32_t, KyString, KyString>, std::size_t> trueColorIndexes;  // by RGB, book and name
  std::vector<ElementRefPtr> waitingForDefinitions;  // their ranges lack a shared cell

 private:
  void index(ElementRefBase& element);

  // Made for the first who asks: most conversions never do.
  std::optional<std::unordered_map<DgnElementId, ElementRefBase*>> m_elements;
};
