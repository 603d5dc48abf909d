// Design files. Loading reads a whole file and closes it, so that several objects on one path never block each other.
// A version 7 file is known by its header only: it loads with one empty model of its dimension.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

#include "platform/dgn/base/status.h"
#include "platform/host/runtime/ky_string.h"

class DgnFontNumMap;
class DgnModel;
class IStorage;
class LevelCache;
class LsMap;
class NamedViewCollection;
class ViewGroupCollection;
struct DgnFileContents;

class DgnDocument {
 public:
  // Null for an empty path and for a folder; the file itself may still be missing.
  static std::shared_ptr<DgnDocument> CreateForLocalFile(const KyString& path);
  const KyString& GetFileName() const { return m_path; }

 private:
  KyString m_path;
};

enum class DgnOpenMode : int { Read = 1, ReadWrite = 2 };
enum class DgnModelType : std::uint32_t { Design = 0, Sheet = 1 };

struct DgnModelIndexEntry {
  DgnModelId id = 0;
  KyString name;
  bool hidden = false;
};

using DgnSettingsBlock = std::array<std::uint8_t, 640>;  // little-endian; read and written in place

class DgnFile {
 public:
  // Null when there is no such file or, for writing, no right to write it. The host object may be null.
  static std::shared_ptr<DgnFile> Create(std::shared_ptr<DgnDocument> document, DgnOpenMode mode, void* host);
  // What a seed holds, in memory and counting as loaded: the model "Default" in metres and millimetres, level 64, one
  // text style, one dimension style, the view group "Default", the default colours, the application "DGN_XDATUM".
  static std::shared_ptr<DgnFile> CreateNew(std::shared_ptr<DgnDocument> document, bool is3d);
  DgnFile(std::shared_ptr<DgnDocument> document, DgnOpenMode mode);
  ~DgnFile();

  DgnLibraryStatus LoadDgnFile();  // all or nothing; a loaded file stays as it is
  bool IsLoaded() const { return m_format != DgnFormat::Unknown; }
  DgnLibraryStatus FillDictionaryModel() const { return refusedUnless(IsLoaded()); }
  DgnLibraryStatus GetVersion(DgnFormat& format, int& major, int& minor) const;  // fails before the file is loaded
  bool IsReadOnly() const { return m_mode == DgnOpenMode::Read; }
  const DgnDocument& GetDocument() const { return *m_document; }
  const KyString& GetFileName() const { return m_document->GetFileName(); }
  // What was loaded becomes, in memory only, a file of that name that can be changed.
  void BecomeCopy(std::shared_ptr<DgnDocument> target) {
    m_document = std::move(target), m_mode = DgnOpenMode::ReadWrite;
  }

  // Both leave an existing file whole when they fail. The first keeps the document properties that the file has, the
  // second writes empty ones.
  [[nodiscard]] DgnLibraryStatus ProcessChanges();
  [[nodiscard]] DgnLibraryStatus DoSaveAs(const DgnDocument& target);
  // The caller fills the properties in before the file is written; false: nothing is written.
  [[nodiscard]] DgnLibraryStatus DoSaveAs(const DgnDocument& target, const std::function<bool(IStorage&)>& complete);

  DgnModel& GetDictionaryModel();  // holds shared cell definitions and tag sets
  std::vector<DgnModelIndexEntry> GetModelIndexCollection() const;
  DgnModelId GetDefaultModelId() const;  // the first; -1 without one
  DgnModel* FindLoadedModelById(DgnModelId id);
  DgnModel* LoadRootModelById(DgnModelId id) { return FindLoadedModelById(id); }
  DgnModel* LoadModelById(DgnModelId id) { return FindLoadedModelById(id); }
  // Units, resolution and origin are the seed's, which may be null; the id is the highest + 1. Null for a taken name.
  DgnModel* CreateNewModel(const KyString& name, DgnModelType type, bool is3d, const DgnModel* seed);

  DgnSettingsBlock* GetPersistentTcb();  // null before the file is loaded
  LevelCache& GetLevelCacheR();
  LsMap* GetLineStyleMapP();
  DgnFontNumMap* GetDgnFontMapP();
  ViewGroupCollection& GetViewGroups();
  NamedViewCollection& GetNamedViews();

  DgnFileContents& contents() const { return *m_contents; }  // for the library's own sources

 private:
  std::shared_ptr<DgnDocument> m_document;
  DgnOpenMode m_mode;
  DgnFormat m_format = DgnFormat::Unknown;
  std::unique_ptr<DgnFileContents> m_contents;
};
