// What the module owns for as long as it is loaded: the open files, the filer, the object through which the host's
// database reaches design files.
#pragma once

#include "api/database_list.h"
#include "api/filer/filer.h"
#include "platform/host/runtime/dgnio_interfaces.h"

// Hands everything on to the exported functions.
class KyDbDgnIOHost final : public IKyDbDgnIO {
 public:
  KyDbDgnIOHost() { KyDbDgnIOServices::setDgnIOHost(this); }
  ~KyDbDgnIOHost() override { KyDbDgnIOServices::setDgnIOHost(nullptr); }
  KyDbDgnIOHost(const KyDbDgnIOHost&) = delete;
  KyDbDgnIOHost& operator=(const KyDbDgnIOHost&) = delete;

  bool isAvailable() override { return true; }
  DgnFileHandle loadFile(const wchar_t* path, const wchar_t* secondPath, std::uint32_t accessMode,
                         std::uint32_t shareMode) override;
  std::uint32_t closeFile(DgnFileHandle file) override;
  std::uint32_t getItemCount(DgnFileHandle file) override;
  void getReferenceFiles(DgnFileHandle file, KyArray<MsDgnReferenceRecord*>& records) override;
  DgnItemHandle getItem(DgnFileHandle file, std::int32_t index) override;
  Status changeRefFilePaths(DgnFileHandle file, const KyArray<std::uint64_t>& ids,
                            const KyArray<KyString>& newPaths) override;
  Status getItemName(DgnItemHandle item, KyString& name) override;
  Status closeItem(DgnItemHandle item) override;
  Status convertItem(DgnItemHandle item, std::uint32_t option, KyDbDatabase* database) override;
  Status convertItem2(DgnItemHandle item, std::uint32_t option, KyDbDatabase* database,
                      MsDgnConvertItemOptions* options, DgnMessageCallback callback, void* data) override;
  Status scanDgnEx(DgnItemHandle item, std::uint32_t flags, std::uint32_t& result) override;
  Status getItemUnits(DgnItemHandle item, std::uint8_t master, std::uint32_t& units) override;
  Status getItemExtents(DgnItemHandle item, std::uint8_t master, KyDbExtents& extents) override;
};

class DgnModule {
 public:
  DgnModule();
  ~DgnModule();
  DgnModule(const DgnModule&) = delete;
  DgnModule& operator=(const DgnModule&) = delete;
  static DgnModule* instance();  // null before the module is loaded and after it is gone

  void initialize(void* applicationId);
  void unload();

  // Destroyed from the last to the first: no file outlives the filer's use of it, no host call comes behind its files.
  MsDatabaseList files;
  CDgnFiler filer;
  KyDbDgnIOHost hostInterface;
};
