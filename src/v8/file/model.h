// The models of a V8 file. A model reads its parts when they are first asked for; its elements it hands to a callback
// one by one, so that an import need not hold them all. An export fills it with wrappers and has it write them.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "core/design/model_base.h"
#include "v8/file/model_settings.h"

class DgnFile;
class DgnModel;
class MsApplication;
class MsCell;
class MsDatabase;
class MsElement;
class MsLinkTreeCache;

enum class MsWalkSource : std::uint8_t { File, List };  // just read, or from one of the model's own lists
// Of an element that was just read: it is deleted, the model keeps it, or the callback has taken it over.
enum class MsElementFate : std::uint8_t { Release, Keep, Pending };

// The place is the element's in the draw order of the model, which is not always that of the walk. The fate is Keep
// unless the callback says otherwise. A failure ends the walk.
using MsElementCallback =
    std::function<Status(MsElement& element, MsWalkSource source, std::uint64_t place, MsElementFate& fate)>;

class MsModel final : public MsModelBase {
 public:
  explicit MsModel(MsDatabase& file);
  ~MsModel() override;

  // Existing: everything is read on demand. New: only the settings are read; the export brings the rest.
  enum class Origin : std::uint8_t { Existing, New };
  [[nodiscard]] Status fillSections(DgnModel& dgnModel, Origin origin);  // the library's file owns the model
  DgnModel* getDgnModel() const { return m_dgnModel; }

  MsDatabaseBase* getDatabase() const override;
  MsDatabase& file() const { return m_file; }
  MsModelSettings* getSettings() override;
  KyString getName() override { return m_settings.getName(); }
  void setName(const KyString& name) { m_settings.setName(name); }
  bool isSheet() override;
  bool isHidden() const { return m_settings.isHidden(); }
  std::int32_t getIndex() const { return m_index; }  // the model's id in its file; -1 until it has one
  void setIndex(std::int32_t index) { m_index = index; }
  std::uint32_t getDgnElementCount() const { return m_dgnElementCount; }  // as the library counts, control elements too

  std::int32_t getRefTreeIndex() const override { return m_walk.refTreeIndex; }
  void setRefTreeIndex(std::int32_t index) override { m_walk.refTreeIndex = index; }
  std::int32_t getSelfRefTreeIndex() const override { return m_walk.selfRefTreeIndex; }
  void setSelfRefTreeIndex(std::int32_t index) override { m_walk.selfRefTreeIndex = index; }
  void reset() override { m_walk = {}; }

  // ---- The walk: coordinate systems and references, then the elements, associative regions last.
  [[nodiscard]] Status setElementCallback(MsElementCallback callback);  // walks; the callback is not kept
  [[nodiscard]] Status runElementCallback();

  // What a nested conversion of the same model would disturb.
  struct CallbackState {
    MsElementCallback callback;
    std::int32_t refTreeIndex = -1;
    std::int32_t selfRefTreeIndex = -1;
  };
  CallbackState saveCallbackState() const { return m_walk; }
  void restoreCallbackState(const CallbackState& state) { m_walk = state; }

  // ---- The wrappers that the model holds. Adding registers them with the file. Null past the last.
  std::uint32_t getElementCount();  // walks an existing model first
  MsElement* getElementAt(std::uint32_t index) const;
  MsElement* addElement(std::unique_ptr<MsElement> element);
  std::uint32_t getReferenceCount();  // reference attachments, coordinate systems and application elements
  MsElement* getReferenceAt(std::uint32_t index) const;
  MsElement* addReference(std::unique_ptr<MsElement> element);
  MsElement* addReferenceOnTop(std::unique_ptr<MsElement> element);  // export: above the elements that are there so far
  void forgetAttachments();  // of an existing model: they are read again when they are next asked for
  MsApplication* findApplicationElement() const;  // the one with the draw order of the references, if any

  MsLinkTreeCache& getLinkTreeCache();  // made when it is first asked for

  // Export: writes the settings and the wrappers. One that fails costs only itself; -> the number of those. The
  // wrappers of elements take more room than these, and go one by one unless something still has to look at them.
  enum class Wrappers : std::uint8_t { Keep, Release };
  std::uint32_t saveToDgnModel(Wrappers afterwards);

 private:
  using Elements = std::vector<std::unique_ptr<MsElement>>;

  [[nodiscard]] Status loadSettings();
  void loadAttachments();
  [[nodiscard]] Status handOverList(const Elements& list, std::uint64_t place, const MsElementCallback& callback) const;
  [[nodiscard]] Status loadElements(const MsElementCallback& callback);
  [[nodiscard]] Status handOver(std::unique_ptr<MsElement> element, std::uint64_t place,
                                const MsElementCallback& callback);
  [[nodiscard]] Status writeElement(MsElement& element);
  [[nodiscard]] Status writeTies(MsCell& region);
  [[nodiscard]] Status writeAttachment(MsElement& element);

  MsDatabase& m_file;
  DgnModel* m_dgnModel = nullptr;
  MsModelSettings m_settings;
  Elements m_elements;
  Elements m_attachments;
  std::unique_ptr<MsLinkTreeCache> m_linkTreeCache;
  std::vector<MsApplication*> m_applicationElements;  // among the attachments
  CallbackState m_walk;
  bool m_hasSettings = false;
  bool m_hasAttachments = false;
  bool m_hasAllElements = false;
  std::int32_t m_index = -1;
  std::uint32_t m_dgnElementCount = 0;
};

class MsModels final : public MsModelsBase {
 public:
  explicit MsModels(MsDatabase& file) : m_file(file) {}

  // Models that cannot be loaded are left out. Of a new file only the first one is taken.
  [[nodiscard]] Status load(DgnFile& dgnFile, MsModel::Origin origin);
  MsModel* add(std::unique_ptr<MsModel> model);  // one without an index gets the next

  std::uint32_t getCount(HiddenModels hidden) const override;
  MsModel* getAt(HiddenModels hidden, std::uint32_t index) const override;
  MsModel* findByIndex(std::int32_t index) const;

 private:
  MsDatabase& m_file;
  std::vector<std::unique_ptr<MsModel>> m_models;
  std::vector<MsModel*> m_visible;
  std::int32_t m_nextIndex = 0;
};
