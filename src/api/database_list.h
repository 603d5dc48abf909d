// The open design files: one object for each file, shared by all who use it. The addresses of these objects and of
// their models are the handles that the host holds.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "api/dgnio.h"
#include "core/design/model_base.h"
#include "core/design/open_files.h"
#include "platform/host/database/db_object.h"
#include "platform/host/runtime/ky_string.h"
#include "platform/host/runtime/status.h"
#include "util/file_map.h"

class DgnFile;
class KyDbDatabase;
class MsDatabaseBase;
class MsTransSetupScope;

class MsDatabaseList : public MsOpenFilesBase {
 public:
  MsDatabaseList();
  ~MsDatabaseList() override;
  MsDatabaseList(const MsDatabaseList&) = delete;
  MsDatabaseList& operator=(const MsDatabaseList&) = delete;

  std::uint32_t getCount() const override { return static_cast<std::uint32_t>(m_databases.size()); }
  // In the order of opening.
  MsDatabaseBase* getAt(std::uint32_t index) const override { return m_databases[index].get(); }

  // Whether the path is a design file that can be opened, and of which version.
  bool probe(const KyString& path, bool& isV8) const;
  // Every success adds a use, which releaseDatabase (or the file's own close) gives back. The second path and the
  // modes count for nothing when the file is open already.
  [[nodiscard]] Status openDatabase(const KyString& path, const KyString& secondPath, std::uint32_t access,
                                    std::uint32_t share, MsDatabaseBase*& file);
  [[nodiscard]] Status openForReading(const KyString& path, MsDatabaseBase*& file) override {
    return openDatabase(path, KyString(), dgnaccess::kRead, dgnaccess::kShareAll, file);
  }
  [[nodiscard]] Status createDatabase(const KyString& targetPath, const KyString& seedFolder, bool is3d,
                                      MsDatabaseBase*& file) override;
  [[nodiscard]] Status createV7Database(KyDbDatabase* drawing, KyDbObjectId layout, const KyString& targetPath,
                                        const KyString& seedFolder, bool is3d, MsDatabaseBase*& file) override;
  std::optional<KyString> readSourceDrawing(const KyString& path) override;
  double readDrawingScale(const KyString& path) override;
  // The last use closes it, unless one of its models is in use.
  void releaseDatabase(MsDatabaseBase* file) override;
  bool removeDatabase(MsDatabaseBase* file);  // closes a file without users; false when a model is in use
  // Gives one use back, and closes a file that has no users left. False: there was no such use.
  bool releaseModel(MsModelBase& model, MsModelBase::User user);
  [[nodiscard]] Status saveDatabase(MsDatabaseBase* file);

  MsDatabaseBase* findByPath(const KyString& path) const;
  bool contains(const void* file) const;

  void closeAll();

 private:
  [[nodiscard]] Status openV7(const KyString& path, MsDatabaseBase*& file);
  [[nodiscard]] Status openV8(const KyString& path, std::shared_ptr<DgnFile> loaded, MsDatabaseBase*& file);
  [[nodiscard]] Status addTarget(std::unique_ptr<MsDatabaseBase> database,
                                 MsDatabaseBase*& file);                  // if it can be written
  MsDatabaseBase* addDatabase(std::unique_ptr<MsDatabaseBase> database);  // with its first use

  // V8 files read settings from the current translation setup: from the first one on, until no file is open, there is
  // one.
  std::unique_ptr<MsTransSetupScope> m_setupScope;
  std::vector<std::unique_ptr<MsDatabaseBase>> m_databases;
  FileMap<MsDatabaseBase*> m_byPath;
};

MsDatabaseList* getDatabaseList();  // null before the module is loaded and after it is gone
// The file as the DGN library loads it; null for what is no design file.
std::shared_ptr<DgnFile> loadDesign(const KyString& path, bool& isV8);

// Whether an address that a host holds still names an open file or one of their models.
bool isListedDatabase(const void* file);
bool isOpenModel(const void* model);  // any model of any open file, hidden ones included

// Keeps an item and its file open, whatever a host closes meanwhile. Holds nothing when the handle is no open model.
class MsHeldItem {
 public:
  explicit MsHeldItem(void* item);
  ~MsHeldItem();
  MsHeldItem(const MsHeldItem&) = delete;
  MsHeldItem& operator=(const MsHeldItem&) = delete;

 private:
  MsModelBase* m_model;
};
