// Everything that is module-wide: one object, so that a test can start afresh. The module runs on the host's one
// thread; what a conversion sets here, a scope object of that conversion takes back.
#pragma once

#include <cstdint>
#include <vector>

#include "core/session/loss_record.h"
#include "core/session/report.h"
#include "platform/dgn/base/status.h"
#include "platform/host/geometry/ge.h"

class MsNestingScope;
class MsOpenFilesBase;
class MsReentryGuard;
class MsSessionBase;
class MsTransContext;
class MsTransSession;
class MsTransSetupBase;

struct ModuleState {
  // The chain of translation contexts: the one that conversions read, the first one made, the last one made.
  MsTransContext* currentContext = nullptr;
  MsTransContext* rootContext = nullptr;
  MsTransContext* newestContext = nullptr;
  MsTransSetupBase* currentSetup = nullptr;  // owned by whoever made it current

  MsTransSession* outermostSession = nullptr;
  MsTransSession* innermostSession = nullptr;
  MsSessionBase* filerSession = nullptr;  // while there is one it takes the outermost session's place
  MsReentryGuard* newestGuard = nullptr;
  MsNestingScope* innermostNesting = nullptr;  // the definition or cell that is being filled

  TransDirection directionFlag = TransDirection::Import;  // what isImporting answers outside a context
  std::int32_t conversionDepth = 0;                       // converting calls that run inside each other
  std::uint64_t importElementLimit = 0;                   // host objects made from one design file; 0: no limit
  KyGePoint3d globalOrigin;                               // of the model, or of the definition, that is being converted

  MsReportScope* rootReport = nullptr;
  MsReportScope* innermostReport = nullptr;
  std::vector<MsReportRecord> reportQueue;
  MsLosses losses;

  std::uint32_t lastErrorCode = 0;
  DgnFormat exportFormat = DgnFormat::V8;
  // Where the font table starts to number the fonts that a file brings along.
  std::uint32_t nextFontNumber = 512;
  std::uint32_t nextBigFontNumber = 1024;

  // Set when the module is loaded.
  MsOpenFilesBase* openFiles = nullptr;
  void* moduleInstance = nullptr;
  bool imageModuleAvailable = false;
  bool imageModuleLoaded = false;
};

inline ModuleState& moduleState() {
  static ModuleState state;
  return state;
}

// For tests: as after loading. The open-file list stays, it lives as long as the module.
void resetModuleState();

// The accessors that the rest of the module uses.
inline void setDirectionFlag(TransDirection direction) { moduleState().directionFlag = direction; }
inline TransDirection getDirectionFlag() { return moduleState().directionFlag; }
inline std::int32_t getConversionDepth() { return moduleState().conversionDepth; }
inline void setLastErrorCode(std::uint32_t code) { moduleState().lastErrorCode = code; }
inline void setDgnError(DgnError error) { setLastErrorCode(static_cast<std::uint32_t>(error)); }
inline std::uint32_t getLastErrorCode() { return moduleState().lastErrorCode; }
inline void setExportFormat(DgnFormat format) { moduleState().exportFormat = format; }
inline DgnFormat getExportFormat() { return moduleState().exportFormat; }
inline void setModuleInstance(void* instance) { moduleState().moduleInstance = instance; }
inline void* getModuleInstance() { return moduleState().moduleInstance; }
inline void setImageModuleAvailable(bool available) { moduleState().imageModuleAvailable = available; }
inline bool isImageModuleAvailable() { return moduleState().imageModuleAvailable; }
inline void setImageModuleLoaded(bool loaded) { moduleState().imageModuleLoaded = loaded; }
inline bool isImageModuleLoaded() { return moduleState().imageModuleLoaded; }
