// The state of one conversion of one design model against one drawing. Conversions read the current context instead of
// taking databases and scales as arguments. Contexts nest, one for each reference that is converted on the way.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "core/design/database_base.h"
#include "core/session/module_state.h"
#include "core/session/scales.h"
#include "core/session/trans_setup.h"
#include "platform/host/database/db_object.h"
#include "platform/host/geometry/ge.h"
#include "platform/host/runtime/cm.h"

class KyDbDatabase;
class KyDbEntity;
class KyDbLayout;
struct MsHatchPattern;

// What the lookups in the mapping setups found, and for which values they found nothing. Colours of an import are here
// also as the file's table has them.
struct MsMappingCaches {
  struct ColorHash {
    std::size_t operator()(const KyCmColor& color) const noexcept { return std::hash<std::uint32_t>()(color.color()); }
  };
  std::unordered_map<std::uint32_t, std::optional<KyCmColor>> importColors;
  std::unordered_map<KyCmColor, std::optional<std::uint32_t>, ColorHash> hostColors;
  std::unordered_map<std::uint32_t, std::optional<std::uint32_t>> entityColors;  // by the packed KyCmEntityColor
  std::unordered_map<std::int32_t, std::optional<std::uint32_t>> exportWeights;
  std::unordered_map<std::uint32_t, std::optional<std::int32_t>> importWeights;
};

// Block references, the outermost first.
using MsBlockStack = std::span<const KyDbEntity* const>;

class MsTransContext {
 public:
  // The layout is the one that a V7 export converts; null for model space.
  MsTransContext(KyDbDatabase* drawing, MsDatabaseBase* file, TransDirection direction, MsModelBase* model,
                 KyDbLayout* layout = nullptr);
  ~MsTransContext();  // in reverse order of construction
  MsTransContext(const MsTransContext&) = delete;
  MsTransContext& operator=(const MsTransContext&) = delete;

  static MsTransContext* current() { return moduleState().currentContext; }  // null when no conversion runs
  static MsTransContext* root() { return moduleState().rootContext; }
  MsTransContext* previous() const { return m_previous; }  // the enclosing context

  KyDbDatabase* dwgDatabase() const { return m_drawing; }
  MsDatabaseBase* dgnDatabase() const { return m_file; }  // null for a context without a file
  MsModelBase* dgnModel() const { return m_model; }       // null for a sheet model too
  bool isImport() const { return m_isImport; }

  const KyGeMatrix3d& placement() const { return m_placement; }
  void setPlacement(const KyGeMatrix3d& matrix) { m_placement = matrix, m_scales = MsScales(); }
  double unitScale() const { return m_unitScale; }  // metres in one drawing unit
  void setUnitScale(double scale) { m_unitScale = scale; }
  void setUnitScaleFromModel(MsModelBase* model);  // export; makes the model active
  // The scale that a context starts with. Feet and inches have one of their own: the model decides, or the drawing.
  enum class LinearUnits : std::uint8_t { OfModel, OfDrawing };
  [[nodiscard]] Status initUnitScale(MsModelBase* model, LinearUnits units = LinearUnits::OfModel);
  double unitScaleFor(MsModelBase& model) const;
  double uorScale() {  // metres in one unit of resolution of the active model
    return m_uorScale > 0.0 ? m_uorScale : computeUorScale();
  }
  void activateModel(MsModelBase* model);  // of the context's file
  const MsScales& scales() {               // what conversions of coordinates read
    const double uor = uorScale();
    if (!m_scales.isFor(m_unitScale, uor)) m_scales = MsScales(m_unitScale, uor, m_placement);
    return m_scales;
  }

  std::int32_t getNestDepth() const { return m_nestDepth; }  // levels of references to follow; negative: no limit
  void setNestDepth(std::int32_t depth) { m_nestDepth = depth; }
  double getReferenceScale() const { return m_referenceScale; }
  void setReferenceScale(double scale) { m_referenceScale = scale; }
  void setReferenceName(const KyString& name) { m_referenceName = name; }
  const KyString& getReferenceName() const { return m_referenceName; }

  bool noGlobalOrigin = false;       // points of a definition are written without the model's origin
  double designLinetypeScale = 1.0;  // import: for which the dashes of new entities are made

  // Around what an export to version 7 converts: they tell what by block and layer "0" mean there. MsBlockScope sets
  // them.
  MsBlockStack blockReferences() const { return m_blockReferences; }

  // Unlocks the drawing's layers until the outermost context on the drawing ends.
  void unlockHostLayers();
  void addUnlockedLayer(KyDbObjectId layer);        // locked at the end like the others
  bool wasLayerUnlocked(KyDbObjectId layer) const;  // by this context

  // What the whole conversion shares through the root context.
  std::vector<MsHatchPattern>& getHatchPatterns() { return m_hatchPatterns; }
  std::shared_ptr<void>& fieldMapDocument() { return m_fieldMapDocument; }
  MsMappingCaches& mappingCaches() { return m_caches; }
  // Lower-cased, of an import: those that the user's mapping setup chose for line styles.
  std::unordered_set<KyString>& usersLinetypes() { return m_usersLinetypes; }
  IDgnMappingSetup*& mappingSetup(TransDirection direction) {
    return direction == TransDirection::Import ? m_importSetup : m_exportSetup;
  }

 private:
  friend class MsBlockScope;
  MsTransContext(KyDbDatabase* drawing, MsDatabaseBase* file, TransDirection direction);
  void placeInDesignPlane(const KyDbLayout* layout);
  double computeUorScale();
  MsTransContext* enclosingContextOnSameFile(MsTransContext* from) const;

  KyGeMatrix3d m_placement;
  double m_unitScale = 1.0;
  double m_uorScale = 0.0;  // not computed yet
  MsScales m_scales;
  KyDbDatabase* m_drawing;
  MsDatabaseBase* m_file;
  MsModelBase* m_model = nullptr;
  MsTransContext* m_previous;
  bool m_isImport;
  std::int32_t m_nestDepth = 0;
  double m_referenceScale = 1.0;
  KyString m_referenceName;
  std::vector<const KyDbEntity*> m_blockReferences;
  std::unique_ptr<MsTransStateSnapshot> m_snapshot;  // of the file's state, while a context inside uses the file
  std::optional<std::vector<KyDbObjectId>> m_unlockedLayers;
  IDgnMappingSetup* m_importSetup = nullptr;
  IDgnMappingSetup* m_exportSetup = nullptr;
  MsMappingCaches m_caches;
  std::unordered_set<KyString> m_usersLinetypes;
  std::vector<MsHatchPattern> m_hatchPatterns;
  std::shared_ptr<void> m_fieldMapDocument;
};

// Null when no context is current or it lacks the item. currentV7Database stands beside its class, in v7/file.
KyDbDatabase* currentDwgDatabase();
MsDatabaseBase* currentDgnDatabase();
MsDatabaseBase* currentDgnDatabase(DgnFormat format);  // null for a file of the other version
MsModelBase* currentDgnModel();                        // for a sheet model the enclosing design model of the same file
bool isImporting();
IDgnMappingSetup* currentMappingSetup(TransDirection direction);

KyGeMatrix3d exchangeCurrentTransform(const KyGeMatrix3d& matrix);  // -> the placement so far
void setCurrentTransform(const KyGeMatrix3d& matrix);
void setCurrentContextName(const KyString& name);

std::vector<KyDbObjectId> unlockLockedLayers(KyDbDatabase* drawing);  // -> the layers that were locked
void relockLayers(const std::vector<KyDbObjectId>& layers);

bool isDgnImportUnitConversionOn();  // the host variable "DGNIMPORTUNITCONVERSION"
bool checkUserBreak();               // the user asked to stop
