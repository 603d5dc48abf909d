// Cells and their kinds (grouped holes, associative regions, notes, embedded objects), shared cells and their
// definitions. A creator takes one matrix that carries rotation and scale: rotation x diag(scale) is that matrix.
#pragma once

#include <optional>

#include "platform/dgn/element/area_fill.h"
#include "platform/host/runtime/ky_string.h"

struct ICellQuery : IHandlerInterface {
  static bool IsNormalCell(const ElementHandle& handle);  // a plain cell or a grouped hole
  static bool IsSharedCell(const ElementHandle& handle);
  static bool IsSharedCellDefinition(const ElementHandle& handle);
  // An instance answers the name of its definition. Names are cut to 511 characters, descriptions to 1023.
  [[nodiscard]] static DgnLibraryStatus ExtractName(const ElementHandle& handle, KyString& name);
  [[nodiscard]] static DgnLibraryStatus ExtractDescription(const ElementHandle& handle, KyString& description);
  [[nodiscard]] static DgnLibraryStatus ExtractScale(const ElementHandle& handle, KyGeVector3d& scale);  // mirrored: -z
};

struct scOverride {
  enum Flag : std::uint16_t { kLevel = 0x01, kSymbology = 0x02, kColor = 0x08, kWeight = 0x10, kLineStyle = 0x20 };
  std::uint16_t word = 0;
  DGN_FIELDS(word)
};

struct ISharedCellQuery : ICellQuery {
  static ElementRefBase* FindDefinitionByName(const KyString& name, DgnFile& file);
  static const scOverride* GetSharedCellOverrides(const ElementHandle& handle);  // null for what is no instance
};

struct CellHandlerBase : DisplayHandler {
  [[nodiscard]] static DgnLibraryStatus SetDescription(EditElementHandle& handle, const KyString& description);
};

struct MstnCellHeaderHandler : CellHandlerBase, ICellQuery, IAreaFillPropertiesEdit {
  static DgnLibraryStatus CreateCellElement(EditElementHandle& out, const KyString& name, const KyGePoint3d& origin,
                                            const rotMatrix& matrix, bool is3d, DgnModelRef* model);
};

// These kinds hold nothing of their own: each is a plain cell that was marked as one.
struct BrepCellHeaderHandler : MstnCellHeaderHandler {
  static void Mark(EditElementHandle& cell);
};
struct DigitalSignatureCellHeaderHandler : MstnCellHeaderHandler {
  static void Mark(EditElementHandle& cell);
};
struct NoteCellHeaderHandler : MstnCellHeaderHandler {
  static void Mark(EditElementHandle& cell);
};

struct GroupedHoleHandler {
  static bool IsValidGroupedHoleComponentType(const ElementHandle& handle);  // a closed curve
  // A plain cell with the hole bit, which the holes get too, and not the solid.
  static DgnLibraryStatus CreateGroupedHoleElement(EditElementHandle& out, EditElementHandle& solid,
                                                   ElementAgenda& holes);
};

struct dependencyRoot {
  DgnElementId elementId = 0;
  DGN_FIELDS(elementId)
};

struct RegionParams {
  DGN_PROPERTY(bool, GetAssociative, SetAssociative, associative)
  DGN_PROPERTY(bool, GetInvisibleBoundary, SetInvisibleBoundary, invisibleBoundary)
  DGN_PROPERTY(std::int32_t, GetType, SetType, type)
  std::int32_t floodStyle = 0;
  double floodTolerance = 0.0;
  void SetFloodParams(std::int32_t hatchStyle, double tolerance) {
    floodStyle = hatchStyle;
    floodTolerance = tolerance;
  }
  DGN_FIELDS(associative, invisibleBoundary, type, floodStyle, floodTolerance)
};

struct IAssocRegionQuery : IHandlerInterface {
  [[nodiscard]] static DgnLibraryStatus GetRoots(const ElementHandle& handle, std::vector<dependencyRoot>& roots);
  [[nodiscard]] static DgnLibraryStatus GetSeedPoints(const ElementHandle& handle, std::vector<KyGePoint3d>& points);
  [[nodiscard]] static DgnLibraryStatus GetParams(const ElementHandle& handle, RegionParams& params);
};

struct AssocRegionCellHeaderHandler : MstnCellHeaderHandler, IAssocRegionQuery {
  static bool IsValidRegionBoundaryType(const ElementHandle& handle);  // a curve or a grouped hole
  // The boundary, at least one element, becomes the children and gives model and dimension. Nothing is flooded.
  static DgnLibraryStatus CreateAssocRegionElement(EditElementHandle& out, ElementAgenda& boundary,
                                                   std::span<const dependencyRoot> roots,
                                                   std::span<const KyGePoint3d> seedPoints, const RegionParams& params);
};

struct DgnOleInfo {
  std::int32_t drawAspect = 1;
  std::int32_t extentWidth = 0;
  std::int32_t extentHeight = 0;
  std::uint32_t storageType = 2;
  std::uint32_t flags = 0;
  DGN_FIELDS(drawAspect, extentWidth, extentHeight, storageType, flags)
};

struct OleCellHeaderHandler : MstnCellHeaderHandler {
  // The outline, five points, becomes its first child, a shape. Large objects are cut, and taken out whole.
  static DgnLibraryStatus CreateOleElement(EditElementHandle& out, const DgnOleInfo& info, const KyString& name,
                                           std::span<const KyGePoint3d> outline, std::span<const std::uint8_t> data,
                                           bool is3d, DgnModelRef* model);
  static bool IsOleElement(const ElementHandle& handle, DgnOleInfo& info);
  [[nodiscard]] static DgnLibraryStatus ExtractOleData(const ElementHandle& handle, std::vector<std::uint8_t>& data);
  static KyGeVector2d GetScale(const ElementHandle&) { return {1.0, 1.0}; }
};

// Definitions go into the dictionary model; their children are in their own coordinates.
struct SharedCellDefHandler : CellHandlerBase, ISharedCellQuery {
  static DgnLibraryStatus CreateSharedCellDefElement(EditElementHandle& out, const KyString& name, bool is3d,
                                                     DgnModelRef* model);
  static void SetMlineScaleOption(EditElementHandle& handle, bool scaled);
};

struct SharedCellHandler : CellHandlerBase, ISharedCellQuery {
  // The definition need not exist.
  static DgnLibraryStatus CreateSharedCellElement(EditElementHandle& out, const KyString& name,
                                                  const KyGePoint3d& origin, const rotMatrix& matrix, bool is3d,
                                                  DgnModelRef* model);
  static void SetSharedCellOverrides(EditElementHandle& handle, scOverride overrides);
  [[nodiscard]] static DgnLibraryStatus CreateSharedCellComplete(EditElementHandle& handle);
};
