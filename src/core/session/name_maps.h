// What one conversion knows about files and names across all models and references that it converts: which drawing came
// from which design file, which levels and units a file has, which names are taken. The maps of the
// running conversion are the active ones.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <unordered_map>
#include <vector>

#include "core/design/color_table.h"
#include "core/session/model_tree.h"
#include "core/session/report.h"
#include "core/values/hatch_patterns.h"
#include "platform/host/database/db_object.h"
#include "platform/host/geometry/ge.h"
#include "util/file_map.h"

class MsDatabaseBase;
class MsModelBase;

struct MsUnitsInfo {  // one model of a design file
  double uorPerStorage = 10000.0;
  double storageUnitRatio = 1.0;  // metres in one unit, for these three
  double subUnitRatio = 1.0;
  double masterUnitRatio = 1.0;
  std::uint32_t masterUnitCode = 9;  // unitsystem
  KyGePoint3d globalOrigin;
  bool isSheet = false;
  bool headerOption = true;
  bool is3d = false;
  KyString modelName;
  KyString drawingPath{};  // of the drawing that stands for the model as a reference; empty: none yet
  KyString mirrorPath{};   // the same, as a reference to itself
};

struct MsFileRecord {                                      // one design file
  std::unique_ptr<MsColorTableBase> colorTable;            // null until a conversion of the file took it
  std::unordered_map<std::uint32_t, KyString> levelNames;  // level code -> name on the other side
  std::map<KyString, KyString> levelNameMap;               // level name -> name on the other side
  std::vector<MsUnitsInfo> units;
  std::unordered_map<std::uint32_t, std::uint32_t> levelLineStyles;  // level code -> line style
  std::unordered_map<KyString, std::uint32_t> levelIds;              // level name -> level id
  int drawingLunits = 0;  // of the drawing that the file stands for in an export; 0: none
};

struct MsSymbolNumbers {                                   // one drawing that was exported as a reference
  std::unordered_map<KyString, std::uint32_t> levelCodes;  // layer -> level code
  std::map<KyString, KyString> levelNames;                 // layer -> level
  std::unordered_map<KyString, std::uint32_t> lineStyles;  // linetype -> line style
};

class MsTransNameMaps {
 public:
  MsTransNameMaps();
  ~MsTransNameMaps();
  MsTransNameMaps(const MsTransNameMaps&) = delete;
  MsTransNameMaps& operator=(const MsTransNameMaps&) = delete;

  // References that became drawings and drawings that became references. Paths are found again in any letter case, and
  // by another path of the same file where the comment says "same file".
  void recordExportedReferenceFile(const KyString& drawingPath, const KyString& dgnPath);  // the first record stays
  KyString lookupExportedDrawingPath(const KyString& dgnPath) const;
  KyString lookupNameForReferenceFile(const KyString& drawingPath) const;          // same file
  void setDrawingSourcePath(const KyString& source, const KyString& drawingPath);  // the first record stays
  KyString lookupDrawingSourcePath(const KyString& drawingPath) const;
  // The drawings of references that lay there are gone: models that are attached again need new ones.
  void forgetDrawingsIn(const KyString& folder);
  void addHandledReferencePath(const KyString& path) { m_handledReferences.add(path); }
  bool isHandledReferencePath(const KyString& path) const { return m_handledReferences.contains(path); }
  // Files that no reference may be written to: those that were made or are kept, and those that the conversion reads.
  void reserveFile(const KyString& name) { m_reservedFiles.add(name); }
  const FileSet& getReservedFiles() const { return m_reservedFiles; }
  // What files told of their sources when they were asked first, as text; none: nobody could read the file.
  FileMap<std::optional<KyString>>& toldSources() { return m_toldSources; }
  std::vector<KyString>& getReferenceDrawings() { return m_referenceDrawings; }
  void setReferenceDrawings(std::vector<KyString> paths) { m_referenceDrawings = std::move(paths); }

  void setPlacementMatrix(const KyString& name, const KyGeMatrix3d& matrix) { m_placementMatrices[name] = matrix; }
  KyGeMatrix3d getPlacementMatrix(const KyString& name) const;

  // Levels and units of design files. The records stay the maps' own; files are opened when nothing is known of them.
  MsFileRecord* getReferenceFileLevels(const KyString& dgnPath);
  MsFileRecord* getAttachedFileLevels(std::uint64_t referenceId, MsDatabaseBase& file);
  bool findReferenceUnits(std::uint64_t referenceId, MsDatabaseBase& file, MsUnitsInfo& units);
  void mergeReferenceFileLevelNames(const KyString& dgnPath,
                                    const std::unordered_map<std::uint32_t, KyString>& levelNames);
  static void fillUnitsRecords(MsDatabaseBase& file, MsFileRecord& record);

  // Level codes and line styles of the design files that exported drawings became.
  void collectDrawingSymbolNumbers(const KyString& dgnPath, const KyString& drawing);
  void mergeDrawingSymbolNumbers(const KyString& drawing,
                                 const std::unordered_map<KyString, std::uint32_t>& levelCodes);
  MsSymbolNumbers* findDrawingSymbolNumbers(const KyString& drawing);
  MsSymbolNumbers* findSymbolNumbersForXref(KyDbObjectId blockReference);

  void recordCurrentFileSymbols();  // of the file and drawing that are being converted, into the two kinds above

  MsModelTree& modelTree() { return m_modelTree; }
  MsPatternFiles& patternFiles() { return m_patternFiles; }
  ConversionMode getConversionMode() const { return m_conversionMode; }
  void setConversionMode(ConversionMode mode) { m_conversionMode = mode; }

 private:
  template <class Record>
  using RecordMap = FileMap<std::unique_ptr<Record>>;

  void recordImportedFile(MsDatabaseBase& file);
  void recordExportedDrawing(MsDatabaseBase& file, const KyString& drawing);

  std::unordered_map<KyString, KyString> m_exportedDrawings;  // by the design file's path
  FileMap<KyString> m_exportedDesigns;                        // by the drawing
  std::map<KyString, KyString> m_drawingSources;
  MsModelTree m_modelTree;
  MsPatternFiles m_patternFiles;
  RecordMap<MsSymbolNumbers> m_symbolNumbers;
  RecordMap<MsFileRecord> m_fileRecords;
  FileMap<KyGeMatrix3d> m_placementMatrices;  // by the drawing
  FileSet m_handledReferences;
  ConversionMode m_conversionMode = ConversionMode::Ask;
  FileSet m_reservedFiles;
  std::vector<KyString> m_referenceDrawings;
  FileMap<std::optional<KyString>> m_toldSources;
};

MsTransNameMaps* activeNameMaps();  // null without a conversion
MsModelTree* activeModelTree();
ConversionMode activeConversionMode();
void setCurrentConversionMode(ConversionMode mode);

// The operations of the active maps. Without a conversion they record nothing and answer null, empty, false or the
// identity.
void recordExportedReferenceFile(const KyString& drawingPath, const KyString& dgnPath);
KyString lookupExportedDrawingPath(const KyString& dgnPath);
KyString lookupNameForReferenceFile(const KyString& drawingPath);
KyString lookupDrawingSourcePath(const KyString& drawingPath);
void addHandledReferencePath(const KyString& path);
bool isHandledReferencePath(const KyString& path);
void setPlacementMatrix(const KyString& name, const KyGeMatrix3d& matrix);
KyGeMatrix3d getPlacementMatrix(const KyString& name);
MsFileRecord* getReferenceFileLevels(const KyString& dgnPath);
MsFileRecord* getAttachedFileLevels(std::uint64_t referenceId, MsDatabaseBase& file);
bool findReferenceUnits(std::uint64_t referenceId, MsDatabaseBase& file, MsUnitsInfo& units);
void mergeReferenceFileLevelNames(const KyString& dgnPath,
                                  const std::unordered_map<std::uint32_t, KyString>& levelNames);
void collectDrawingSymbolNumbers(const KyString& dgnPath, const KyString& drawing);
void mergeDrawingSymbolNumbers(const KyString& drawing, const std::unordered_map<KyString, std::uint32_t>& levelCodes);
MsSymbolNumbers* findDrawingSymbolNumbers(const KyString& drawing);
MsSymbolNumbers* findSymbolNumbersForXref(KyDbObjectId blockReference);
void recordCurrentFileSymbols();
