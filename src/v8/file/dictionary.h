// What a V8 file holds beside its models: the tables, the file header, colours, view groups, definitions of shared
// cells and tag sets, named groups. The dictionary owns all their wrappers and registers them with the file.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <unordered_map>
#include <vector>

#include "platform/host/runtime/ky_string.h"
#include "platform/host/runtime/status.h"
#include "v8/file/seed_use.h"

class DgnAttachment;
class DgnFile;
class MsDatabase;
class MsDgnFileHeader;
class MsDgnStoreHeader;
class MsDimStyleHeader;
class MsDimStyles;
class MsElement;
class MsFileColorTable;
class MsFontHeader;
class MsFonts;
class MsLevelHeader;
class MsLevels;
class MsLineStyles;
class MsMLineStyleHeader;
class MsMLineStyles;
class MsModel;
class MsNamedGroupHeader;
class MsRegAppTable;
class MsRegAppTableHeader;
class MsSharedCellDef;
class MsTextStyleHeader;
class MsTextStyles;
class MsViewGroup;
class MsViewHeader;
class MsViews;

class MsDgnDictionary {
 public:
  explicit MsDgnDictionary(MsDatabase& file);
  ~MsDgnDictionary();

  // Of a file made from a seed the view groups, levels, text styles, fonts and named views are not read.
  [[nodiscard]] Status load();

  // ---- The tables; null before the load.
  MsLevels* getLevelTable() const;
  MsFonts* getFontTable() const;
  MsTextStyles* getTextStyleTable() const;
  MsDimStyleHeader* getDimStyleHeader() const { return m_dimStyleHeader; }
  MsDimStyles* getDimStyleTable() const;
  MsMLineStyles* getMLineStyleTable() const;
  MsRegAppTable* getRegAppTable() const;
  MsLineStyles* getLineStyleTables() const;
  MsViews* getViewTable() const;
  MsFileColorTable& getColorTable() const { return *m_colorTable; }
  MsDgnFileHeader* getFileHeader() const { return m_fileHeader; }

  // ---- View groups. Here and below an index past the last gives null.
  MsViewGroup* getViewGroupAt(std::uint32_t index) const;
  MsViewGroup* findViewGroupById(std::uint64_t dgnId) const;
  MsViewGroup* findViewGroupByName(const KyString& name) const;  // in any letter case
  MsViewGroup* findOrCreateViewGroup(const KyString& name);
  MsViewGroup* findViewGroupForModel(std::int32_t modelIndex) const;  // by its first view; the active group goes first
  const MsViewGroup* findViewGroupOf(const MsModel* model) const;     // else the active one; null without either
  std::optional<bool> activeViewShowsConstructions() const;  // the first view of the active group; none without one

  // ---- Shared cell definitions.
  std::uint32_t getSharedCellDefCount() const { return static_cast<std::uint32_t>(m_sharedCellDefs.size()); }
  MsSharedCellDef* getSharedCellDefAt(std::uint32_t index) const;
  MsSharedCellDef* findSharedCellDefById(std::uint64_t translatorId) const;
  MsSharedCellDef* findSharedCellDefByName(const KyString& name) const;  // exactly, as it was named when it was added
  [[nodiscard]] Status addSharedCellDef(std::unique_ptr<MsSharedCellDef> definition);  // refuses one without a name

  // ---- Tag sets.
  const std::vector<MsDgnStoreHeader*>& getTagSetDefs() const { return m_tagSetDefs; }
  MsDgnStoreHeader* addObject(std::unique_ptr<MsDgnStoreHeader> definition);

  // ---- Named groups.
  const std::vector<MsNamedGroupHeader*>& getNamedGroups() const { return m_namedGroups; }
  MsNamedGroupHeader* addNamedGroup(std::unique_ptr<MsNamedGroupHeader> group);
  void loadNamedGroups(MsModel& model);        // they take the place of the groups so far
  void saveNamedGroups(const MsModel& model);  // those that were made for it

  // ---- The levels of attached files, by the translator id of the attachment.
  void loadReferenceLevels(DgnAttachment& attachment);
  MsLevels* findReferenceLevelTable(std::uint64_t attachmentId) const;
  MsLevels* addReferenceLevelHeader(std::uint64_t attachmentId);

  // ---- Export.
  [[nodiscard]] Status saveTables();  // in place of the seed's levels, default view group and named views
  [[nodiscard]] Status addToDictionaryModel(MsElement& element);
  [[nodiscard]] Status addSharedCellDefsToFile();  // those that are not in it yet
  [[nodiscard]] Status saveViewGroups();
  void saveReferenceLevels();
  [[nodiscard]] Status saveFileHeader();

 private:
  template <class T>
  T* own(std::unique_ptr<T> element);
  template <class Header>
  [[nodiscard]] Status makeHeader(Header*& header, std::uint32_t table);
  [[nodiscard]] Status init();
  void goOnWithKnownDesigns();
  void loadViewGroups();
  void loadSharedCellDefs();
  void loadTagSets();
  void removeSeedEntries();
  DgnFile& dgnFile() const;

  MsDatabase& m_file;
  std::vector<std::unique_ptr<MsElement>> m_ownedObjects;  // all that the plain pointers below point at
  MsSeedUse m_seedUse;                                     // of a new file
  std::unique_ptr<MsFileColorTable> m_colorTable;
  std::unique_ptr<MsLineStyles> m_lineStyles;
  MsDgnFileHeader* m_fileHeader = nullptr;
  MsFontHeader* m_fontHeader = nullptr;
  MsTextStyleHeader* m_textStyleHeader = nullptr;
  MsMLineStyleHeader* m_mlineStyleHeader = nullptr;
  MsDimStyleHeader* m_dimStyleHeader = nullptr;
  MsLevelHeader* m_levelHeader = nullptr;
  MsRegAppTableHeader* m_regAppHeader = nullptr;
  MsViewHeader* m_viewHeader = nullptr;
  std::vector<MsViewGroup*> m_viewGroups;
  std::vector<MsSharedCellDef*> m_sharedCellDefs;
  std::unordered_map<std::uint64_t, MsSharedCellDef*> m_sharedCellDefOfId;
  std::unordered_map<KyString, MsSharedCellDef*> m_sharedCellDefOfName;
  std::vector<MsDgnStoreHeader*> m_tagSetDefs;
  std::vector<MsNamedGroupHeader*> m_namedGroups;
  std::vector<MsLevelHeader*> m_referenceLevelHeaders;
  std::unordered_map<std::uint64_t, MsLevelHeader*> m_referenceLevelHeaderOfId;
};
