// What MsDatabase keeps about elements and conversions. Only its own sources include this.
#pragma once

#include <unordered_set>

#include "core/values/names.h"
#include "v8/element/element.h"
#include "v8/file/database.h"
#include "v8/file/id_maps.h"

// Lasts as long as the file is open. Keys are translator ids unless a comment names others.
struct MsElementFacts {
  static constexpr std::uint64_t kHighestId = 0x7FFFFFFFFFFFFFFF;
  std::uint64_t upId = 0;             // the last one given
  std::uint64_t downId = kHighestId;  // the next one to give

  struct Marks {
    std::uint16_t type = 0;
    bool hasType = false;
    bool isConverted = false;
  };
  MsIdMap<MsElement*> wrappers;
  MsIdMap<Marks> marks;
  MsIdMap<std::uint64_t> owners;
  std::unordered_map<std::uint64_t, std::vector<std::uint64_t>> members;  // of the owners
  MsIdMap<std::uint64_t> translatorIds;                                   // by DGN id
  MsIdMap<std::uint64_t> writtenIds;
  std::unordered_map<std::uint64_t, DgnModel*> modelOfElement;  // by DGN id

  std::unordered_map<std::uint32_t, std::vector<MsApplication*>> applicationElements;  // by the caller's key
  std::map<KyDbObjectId, std::uint32_t> wipeoutPositions;
  std::unordered_map<KyDbObjectId, std::uint32_t> referencePositions;
};

// The part of the translation state that a snapshot copies.
struct MsTransRecords {
  template <class Value>
  using ByObject = std::unordered_map<KyDbObjectId, Value>;
  template <class Value>
  using ByName = std::unordered_map<KyString, Value>;       // lower-cased, unless a comment says otherwise
  using NameMaps = std::array<MsDatabaseBase::NameMap, 2>;  // by direction
  static constexpr auto kNameKinds = static_cast<std::size_t>(MsNameKind::Count);

  // Elements and host objects.
  MsIdPairs objectsOfElement;
  MsIdPairs elementsOfObject;
  std::unordered_map<std::uint64_t, std::pair<KyDbObjectId, std::uint32_t>> chainComponents;
  std::uint64_t postedCount = 0;
  KyDbObjectIdArray importedTexts;

  // Levels and layers.
  std::unordered_map<std::uint32_t, KyDbObjectId> layerOfLevel;
  std::unordered_set<std::uint32_t> failedLevels;
  std::unordered_set<KyString> exportedLayers;  // exactly
  NameMaps levelNames;

  // Styles and applications.
  ByObject<std::uint32_t> styleOfLinetype;
  std::unordered_map<std::uint32_t, KyDbObjectId> linetypeOfStyle;
  NameMaps lineStyleNames;
  struct MappedLinetype {
    KyString name;
    bool isUsersChoice = false;
  };
  ByName<MappedLinetype> mappedLinetypes;
  ByName<KyDbObjectId> textStyles;
  ByName<std::uint32_t> textStyleNumbers;  // the lowest that may be free behind a name
  std::unordered_set<KyString> regApps;    // lower-cased

  // Blocks, cells, dimensions, layouts.
  ByName<KyDbObjectId> sharedCellBlocks;
  std::unordered_set<KyDbObjectId> cellBlocks;
  std::unordered_map<std::uint64_t, KyGeMatrix3d> cellMovements;
  std::unordered_map<const KyDbObject*, std::uint32_t> dimensionSegments;

  // Names, counters and marks.
  std::array<std::array<MsNameRegistry, kNameKinds>, 2> names;  // by side
  std::array<std::uint32_t, kNameKinds> anonymousCounts{};
  ByName<std::uint32_t> suffixCounters;  // exactly
  bool hasSplineFrame = false;
  bool isXrefResolveRequested = false;
  MsConversionData conversionData;

  // Of the drawing, each null until it is set or asked for.
  KyDbObjectId layerZero;
  KyDbObjectId defpointsLayer;
  KyDbObjectId byLayerLinetype;
  KyDbObjectId byBlockLinetype;
  KyDbObjectId continuousLinetype;
  KyDbObjectId defaultDimStyle;
};

// The part that moves into a snapshot and back.
struct MsTransBelongings {
  std::vector<MsElement*> pending;
  std::vector<std::unique_ptr<MsElement>> ownedPending;
  std::unordered_map<KyDbObjectId, KyDbObjectId> constructionLayers;
};

struct MsTransState : MsTransRecords, MsTransBelongings {};
