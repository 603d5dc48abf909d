// What the module offers its host: open design files, look into them, convert them into drawings and back. This header
// is all that a host includes. It loads the module, sends kyrxEntryPoint the message 1, and fetches the functions below
// by their names; before it frees the module it sends the message 2.
//
// A file, item (model) or level is known by its address. One that is null, all ones or stale is refused: a function
// that answers a Status gives NullHandle or InvalidInput, but DGNCloseFile Ok; others give 0, false, an empty list,
// NotOpen or kInvalidDgnHandle. Everything runs on the host's one thread.
#pragma once

#include <cstdint>

#include "core/session/host_records.h"
#include "core/session/setup_interfaces.h"
#include "platform/host/geometry/ge.h"
#include "platform/host/runtime/dgnio_interfaces.h"
#include "platform/host/runtime/ky_array.h"
#include "platform/host/runtime/ky_string.h"
#include "platform/host/runtime/status.h"

class KyCmColor;
class KyDbDatabase;

using DgnLevelHandle = void*;
inline void* const kInvalidDgnHandle = reinterpret_cast<void*>(~std::uintptr_t{0});  // all ones: there is none

namespace dgnaccess {  // the operating system's numbers
constexpr std::uint32_t kRead = 0x80000000, kWrite = 0x40000000;
constexpr std::uint32_t kShareRead = 1, kShareWrite = 2, kShareAll = kShareRead | kShareWrite;
}  // namespace dgnaccess

enum class DgnVersion : std::uint8_t { V7 = 0, V8 = 1, NotOpen = 255 };

struct MsDgnItemInfo {
  KyString name;
  bool is3d = false;
  bool isMasterUnitMetric = false;
  bool isSubUnitMetric = false;
  bool isStorageUnitMetric = false;
  double masterRatio = 0.0;  // metres in one unit, for these three
  double subRatio = 0.0;
  double storageRatio = 0.0;
  std::uint32_t uorPerStorage = 0;  // units of resolution in one storage unit
};

struct MsDgnReferenceRecord {
  enum class Kind : std::uint32_t { DesignFile = 1, Drawing = 2, Raster = 3, Other = 4 };
  Kind kind = Kind::Other;
  KyString name;         // as the attachment gives it
  KyString path;         // on this computer; empty when the file was not found
  std::uint64_t id = 0;  // names the attachment to DGNChangeRefFilePaths; all ones: it can't be changed
};

struct MsDgnConvertItemOptions {
  std::uint8_t masterUnits = 1;  // lengths in master units, else in sub units
  std::uint8_t flagA = 1;        // not 0: images that references show are loaded; counts with a nestDepth only
  std::uint8_t flagB = 0;        // without effect
  std::int32_t nestDepth = -1;   // of the references that are followed; 0: none, -1: not given
};

// Findings of a scan, added up over the model and the references that were followed.
namespace dgnscan {
constexpr std::uint32_t kSolids = 0x0001;
constexpr std::uint32_t kConvertible = 0x0002;  // or a reference to a drawing
constexpr std::uint32_t kModelMissing = 0xA000;
constexpr std::uint32_t kUnreadable = 0xC000;
}  // namespace dgnscan

enum class DwgScanResult : std::uint32_t {
  NothingToExport = 0,
  NothingConverts = 1,
  AllConverts = 2,
  SomeConverts = 3
};

#define DGNIO_EXPORT extern "C" __attribute__((visibility("default")))

DGNIO_EXPORT std::uint32_t kyrxEntryPoint(std::uint32_t message, void* applicationId);
DGNIO_EXPORT std::uint32_t kyrxAttachModule(void* instance, std::uint32_t reason,
                                            void* reserved);  // 1 attach, 0 detach

// ---- Files. A failed load, save or lookup leaves its reason in the thread's last error.
DGNIO_EXPORT bool DGNIsDgnFile(const KyString& path);
// With kWrite a version 8 file can be saved. The second path and `share` have no effect. kInvalidDgnHandle on failure.
DGNIO_EXPORT DgnFileHandle DGNLoadFile(const KyString& path, const KyString& secondPath, std::uint32_t access,
                                       std::uint32_t share);
DGNIO_EXPORT Status DGNCloseFile(DgnFileHandle file);
DGNIO_EXPORT Status DGNSaveDatabase(DgnFileHandle file);
DGNIO_EXPORT DgnVersion DGNGetVersion(DgnFileHandle file);
// The records become the caller's, who deletes them.
DGNIO_EXPORT void DGNGetReferenceFiles(DgnFileHandle file, KyArray<MsDgnReferenceRecord*>& records);
DGNIO_EXPORT Status DGNChangeRefFilePaths(DgnFileHandle file, const KyArray<std::uint64_t>& ids,
                                          const KyArray<KyString>& newPaths);

// ---- Items: the models that can be converted, neither hidden ones nor sheets. Every item got must be closed.
DGNIO_EXPORT std::uint32_t DGNGetItemCount(DgnFileHandle file);
DGNIO_EXPORT DgnItemHandle DGNGetItem(DgnFileHandle file, std::int32_t index);
DGNIO_EXPORT Status DGNCloseItem(DgnItemHandle item);
DGNIO_EXPORT Status DGNGetItemName(DgnItemHandle item, KyString& name);
DGNIO_EXPORT Status DGNGetItemInfo(DgnItemHandle item, MsDgnItemInfo& info);
DGNIO_EXPORT Status DGNGetItemUnits(DgnItemHandle item, bool masterUnits, std::uint32_t& unitCode);  // INSUNITS codes
DGNIO_EXPORT Status DGNGetItemExtents(DgnItemHandle item, bool masterUnits, KyDbExtents& extents);
DGNIO_EXPORT bool DGNNeedScale(KyDbDatabase* drawing, const KyString& path, bool masterUnits);

// ---- Tables.
DGNIO_EXPORT std::uint32_t DGNGetLevelCount(DgnFileHandle file);
DGNIO_EXPORT DgnLevelHandle DGNGetLevel(DgnFileHandle file, std::uint32_t index);
DGNIO_EXPORT Status DGNGetLevelName(DgnLevelHandle level, KyString& name);
DGNIO_EXPORT void DGNGetLineStyleNames(DgnFileHandle file, KyArray<KyString>& names);
DGNIO_EXPORT std::uint32_t DGNGetColorTableSize(DgnFileHandle file);
DGNIO_EXPORT std::uint32_t DGNGetColorTableItem(DgnFileHandle file, std::uint32_t index);  // red in the low byte

// ---- What the running conversion makes of a value.
DGNIO_EXPORT Status DGNConvertColorDgn2Dwg(std::int64_t color, KyCmColor& out);
// useActiveFile: the length counts in master units of the file that is being converted, else in units of resolution.
DGNIO_EXPORT double DGNConvertLengthDgn2Dwg(double length, bool useActiveFile);
// Drawing units in a master unit (first) and in a unit of resolution (second).
DGNIO_EXPORT bool DGNUnitScaleDgn2Dwg(double& first, double& second);
DGNIO_EXPORT KyString& DGNGetActiveDGNFile(KyString& path);
DGNIO_EXPORT bool DGNDwgIsFromDgnXref(const wchar_t* path);
DGNIO_EXPORT bool Dgn2DwgInProgress();

// ---- Conversions of an item into a drawing. option: MsDgnImportOptions::drawingUse.
DGNIO_EXPORT Status DGNConvertItem(DgnItemHandle item, std::uint32_t option, KyDbDatabase* drawing);
DGNIO_EXPORT Status DGNConvertItem2(DgnItemHandle item, std::uint32_t option, KyDbDatabase* drawing,
                                    const MsDgnConvertItemOptions* options, MsReportCallback callback, void* data);
DGNIO_EXPORT Status DGNConvertItemEx(DgnItemHandle item, const MsDgnImportOptions* options, KyDbDatabase* drawing);
DGNIO_EXPORT Status DGNConvertItemEx2(DgnItemHandle item, const MsDgnImportOptions* options, KyDbDatabase* drawing,
                                      MsReportCallback callback, void* data);

// ---- Conversions of a drawing into a new design file.
DGNIO_EXPORT Status DGNExport(const wchar_t* path, MsDgnExportOptions options, KyDbDatabase* drawing,
                              const wchar_t* seedPath, bool writeV8);
DGNIO_EXPORT Status DGNExport2(const wchar_t* path, MsDgnExportOptions options, KyDbDatabase* drawing,
                               const wchar_t* seedPath, bool writeV8, MsReportCallback callback, void* data);
enum class DgnUnitsChoice : std::uint32_t { Master = 0, Sub = 1, AsInSettings = 2 };
DGNIO_EXPORT Status DGNSaveDatabaseEx(const wchar_t* path, const wchar_t* seedPath, const MsDgnExportOrigin* origin,
                                      KyDbDatabase* drawing, bool writeV8, DgnTagSets* tagSets,
                                      const KyArray<KyDbObjectId>* onlyThese, DgnUnitsChoice units,
                                      MsDgnExportOptions options, KyArray<MsDgnSkippedEntity>* skipped);

// ---- Settings. The caller releases what these make.
DGNIO_EXPORT IDgnTransSetup* DGNCreateTransSetup();  // not loaded yet
// A copy of the setup with an entry for everything that the file or drawing holds; null when refused.
DGNIO_EXPORT IDgnMappingSetup* DGNCreateRealImportMappingSetup(const IDgnMappingSetup* base, DgnFileHandle file);
DGNIO_EXPORT IDgnMappingSetup* DGNCreateRealExportMappingSetup(const IDgnMappingSetup* base, KyDbDatabase* drawing,
                                                               std::uint8_t forV8);

// ---- Element by element.
DGNIO_EXPORT DgnFiler* InitializeDgnFiler(DgnItemHandle item, const MsDgnImportOptions& options,
                                          KyDbDatabase** drawing);
DGNIO_EXPORT void UninitializeDgnFiler(DgnFiler* filer);

// ---- Looking before converting.
DGNIO_EXPORT Status DGNScanDgn(const KyString& path, const void* unused, const KyString& modelName,
                               std::int32_t followReferences, std::uint32_t& findings);
DGNIO_EXPORT Status DGNScanDgnEx(DgnItemHandle item, std::int32_t followReferences, std::uint32_t& findings);
// flags: MsBlockScanFlags, which references count.
DGNIO_EXPORT Status DGNScanDwg(KyDbDatabase* drawing, std::uint32_t flags, DwgScanResult& result);

// ---- Kept for hosts that call them; they do nothing.
DGNIO_EXPORT void DGNCheckMemoryLeak(void* unused);
DGNIO_EXPORT void DGNSetDbgReportFunc(void* unused);
