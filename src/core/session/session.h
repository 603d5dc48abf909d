// The state of one conversion call. Sessions nest when a reference is converted on the way; the outermost one holds
// what the whole conversion shares. While a filer session is open, that one is asked instead.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "core/session/host_records.h"
#include "core/session/module_state.h"
#include "core/session/name_maps.h"
#include "platform/system/files.h"

class DgnTagSets;
class MsDatabaseBase;

// What a whole conversion shares, whoever runs it.
class MsSessionBase {
 public:
  MsSessionBase() = default;
  MsSessionBase(const MsSessionBase&) = delete;
  MsSessionBase& operator=(const MsSessionBase&) = delete;

  MsTransNameMaps& nameMaps() { return m_nameMaps; }
  std::optional<MsDgnImportOptions>& importOptions() { return m_importOptions; }  // none: no import has begun
  void addOpenedDatabase(MsDatabaseBase* file) { m_openedFiles.push_back(file); }

  static constexpr std::int32_t kUnset = -1;
  std::int32_t conversionOptionValue = kUnset;  // how deep references are followed

 protected:
  ~MsSessionBase() = default;
  static void readElementLimit();  // the host's, which may be another one for each import
  // At the end: gives back every file that was opened on the way, and takes from the models of all open files what the
  // conversion left in them.
  void closeOpenedFiles();

 private:
  MsTransNameMaps m_nameMaps;
  std::optional<MsDgnImportOptions> m_importOptions;
  std::vector<MsDatabaseBase*> m_openedFiles;
};

// What a driver keeps for as long as its session lives.
class MsDriverState {
 public:
  virtual ~MsDriverState() = default;
};

class MsTransSession : public MsSessionBase {
 public:
  enum class Kind : std::uint8_t { Plain, Export };
  explicit MsTransSession(Kind kind = Kind::Plain);
  ~MsTransSession();

  static MsTransSession* outermost() { return moduleState().outermostSession; }
  static MsTransSession* innermost() { return moduleState().innermostSession; }
  bool isOutermost() const { return this == outermost(); }
  MsTransSession* parent() const { return m_parent; }

  bool isExport() const { return m_kind == Kind::Export; }

  std::unique_ptr<MsDriverState> driverState;
  std::optional<MsDgnExportOptions> exportOptions;  // on the outermost session of an export, like all of these
  std::optional<MsDgnExportOrigin> exportOrigin;
  KyString referenceOutputFolder;
  KyString exportSeedName;  // chosen by the first export, taken by those nested in it
  bool exportSeedIs3d = false;
  KyString failedEntity;  // the one that the export fails on, and where it lies
  // Deleted with the session, unless another program has put its own in their place. A driver that wants to keep them
  // empties the list.
  void addTemporaryFile(const KyString& path);
  void keepTemporaryFiles() { m_temporaryFiles.clear(); }

 private:
  struct TemporaryFile {
    KyString path;
    FileIdentity identity;
  };
  std::vector<TemporaryFile> m_temporaryFiles;
  MsTransSession* m_parent = nullptr;
  Kind m_kind;
};

void resetConversionSessions();  // forgets sessions that an aborted call left registered

MsSessionBase* activeSession();  // null without a conversion
bool isExportConversion();
const MsDgnImportOptions* getCurrentImportOptions();
const MsDgnExportOptions* getSessionExportOptions();
const MsDgnExportOrigin* getExportOriginOption();
KyString getReferenceOutputFolder();
std::int32_t getConversionOptionValue();  // how deep references are followed; -1: not said
void setConversionOptionValue(std::int32_t value);
bool isImportShallow();  // references are followed two levels deep at most
void registerOpenedDgnFile(MsDatabaseBase* file);

// Marks a model as being converted for as long as it lives, so that the same model isn't converted inside itself.
class MsReentryGuard {
 public:
  explicit MsReentryGuard(const MsModelBase* model);
  ~MsReentryGuard();
  MsReentryGuard(const MsReentryGuard&) = delete;
  MsReentryGuard& operator=(const MsReentryGuard&) = delete;
  static bool isActive(const MsModelBase* model);

 private:
  const MsModelBase* m_model;
  MsReentryGuard* m_previous;
};
