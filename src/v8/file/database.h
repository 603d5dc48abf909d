// An open V8 design file: its models and dictionary, the ids of its elements, and the state of its conversions. Its
// bodies stand in sources by theme.
//
// Every wrapper has a translator id, which is the key of all maps here; the id that the element has in the file is
// called its DGN id.
#pragma once

#include <span>

#include "core/design/database_base.h"
#include "v8/file/model.h"

class KyDbSummaryInfo;
class MsColorBookCache;
class MsDgnDictionary;
class MsDgnFileHeader;
class MsDimStyleHeader;
class MsDocProperties;
class MsFonts;
class MsLevels;
class MsLineStyles;
class MsMLineStyles;
class MsOpenFilesBase;
class MsRegAppTable;
class MsTextStyles;
class MsViewGroup;
class MsViews;
struct MsElementFacts;
struct MsFileRecord;
struct MsNameRegistry;
struct MsSymbolNumbers;
struct MsTransState;

enum class NameSide : std::uint8_t { Host, Dgn };  // the side that gets a name

// The kinds of names that are kept apart.
enum class MsNameKind : std::uint8_t {
  Layer,
  LineStyle,
  TextStyle,
  DimStyle,
  MLineStyle,
  Layout,  // and model
  Group,
  Block,
  Tag,
  View,
  Ucs,
  Reference,  // and underlay definition
  Count
};

class MsDatabase final : public MsDatabaseBase {
 public:
  explicit MsDatabase(MsOpenFilesBase* owner = nullptr);  // without an owner close() deletes the file
  ~MsDatabase() override;

  // ---- The file on disk.
  // For reading. A caller that has had the library load the file hands that over, and it is not read again.
  [[nodiscard]] Status open(const KyString& path, std::shared_ptr<DgnFile> loaded = nullptr);
  // A new file with all that the seed holds: that of the translation setup, else the folder's. Nothing is written
  // before save().
  [[nodiscard]] Status createFromSeed(const KyString& targetPath, const KyString& seedFolder, bool is3d);
  // Writes the file with its document properties. An existing file keeps its content until the new one is complete.
  [[nodiscard]] Status save() override;
  bool isNewFile() const { return m_isNew; }
  bool isCellLibrary() const { return m_isCellLibrary; }
  DgnFile* getDgnFile() const { return m_dgnFile.get(); }

  // ---- An open design file of any version.
  DgnFormat getFormatVersion() const override { return DgnFormat::V8; }
  const KyString& getFileName() const override { return m_path; }
  std::uint32_t addRef() override { return ++m_useCount; }
  std::uint32_t getRefCount() const override { return m_useCount; }
  std::uint32_t release() override { return m_useCount ? --m_useCount : 0; }
  bool canRelease() const override;
  void close() override;
  MsModels& getModels() override { return m_models; }
  MsModel* getActiveModel() override { return m_activeModel; }
  void setActiveModel(MsModelBase* model) override { m_activeModel = static_cast<MsModel*>(model); }
  MsModel* findModelByName(const KyString& name) const;  // in any letter case, hidden ones too
  std::uint32_t getLevelCount() const override;
  MsLevelbase* getLevel(std::uint32_t index) const override;
  MsColorTableBase* getColorTable() override;
  MsColorBookCacheBase* getColorBookCache() override;
  bool getHeaderOption() const override;
  std::vector<MsAttachedFile> getAttachedFiles() override;
  std::vector<MsLineStyleNumber> getLineStyleNumbers() const override;
  std::optional<MsReferenceNames> findReference(std::uint64_t referenceId) const override;
  [[nodiscard]] Status addTagSetDefinition(const MsTagSetDefinition& definition, std::uint64_t& id) override;
  const MsDgnImportOptions& getSettingsRecord() const override { return m_importOptions; }
  void setSettingsRecord(const MsDgnImportOptions& options) override { m_importOptions = options; }
  const MsDgnExportOptions& getTransOptions() const override { return m_exportOptions; }
  void setTransOptions(const MsDgnExportOptions& options) override { m_exportOptions = options; }
  std::uint16_t getOptionWord() const override { return m_optionWord; }
  void setOptionWord(std::uint16_t word) override { m_optionWord = word; }

  // ---- The dictionary and its tables; those are null only before the file is open.
  MsDgnDictionary& getDictionary() const { return *m_dictionary; }
  MsDgnFileHeader* getFileHeader() const;
  MsLevels* getLevelHeader() const;
  MsLineStyles* getLineStyles() const;
  MsTextStyles* getTextStyleHeader() const;
  MsDimStyleHeader* getDimStyleHeader() const;
  MsMLineStyles* getMLineStyleHeader() const;
  MsFonts* getFontHeader() const;
  MsRegAppTable* getRegAppHeader() const;
  MsViews* getViewHeader() const;
  MsViewGroup* findDictionaryItem(const KyString& name) const;  // a view group, in any letter case
  MsViewGroup* findFirstViewGroup() const;                      // by translator id

  // ---- Document properties. A thumbnail is a packed device-independent bitmap; empty: none.
  MsDocProperties& getDocProperties() const { return *m_properties; }
  void copySummaryInfo(const KyDbSummaryInfo& info);
  [[nodiscard]] Status setSourceDrawing(const KyString& told) override;
  KyString getSourceDrawing() override;
  void writeThumbnail(const std::vector<std::uint8_t>& bitmap);
  std::vector<std::uint8_t> readThumbnail() const;

  // ---- Facts about elements, which last as long as the file is open.
  std::uint64_t nextElementId();                          // in the direction of the running conversion
  std::uint64_t nextElementId(TransDirection direction);  // an import counts down from the top, an export up from 1
  // Gives the wrapper and its components translator ids where they have none, and notes their types, owners and DGN
  // ids. After registerElement findElement finds them too, so whoever deletes them unregisters them first.
  void registerWrapperTree(MsElement& element);
  void registerElement(MsElement& element);
  void unregisterElement(const MsElement& element);
  MsElement* findElement(std::uint64_t id) const;
  void setElementType(std::uint64_t id, std::uint32_t type);
  bool findElementType(std::uint64_t id, std::uint32_t& type) const;
  void setTableOwner(std::uint64_t id, std::uint64_t ownerId);  // of a table entry or a component
  bool findLinkedId(std::uint64_t id, std::uint64_t& ownerId) const;
  void markConverted(MsElement& element);  // with its components
  bool isConverted(std::uint64_t id) const;
  void recordDependencyId(std::uint64_t dgnId, std::uint64_t id);
  std::uint64_t findDependencyTarget(std::uint64_t dgnId) const;  // -> translator id; 0 for none and for table entries
  void setMappedId(std::uint64_t id, std::uint64_t dgnId);
  void enterAttachment(const MsElement& attachment, DgnModel& model);  // of an import, with the levels that it changes
  std::uint64_t findMappedId(std::uint64_t id) const;  // -> the DGN id that it got when it was written; 0 before
  void setDgnModelForElement(std::uint64_t dgnId, DgnModel* model);
  DgnModel* findDgnModelForElement(std::uint64_t dgnId) const;
  // A new application element among the references of the active model; null without one.
  MsApplication* addReferenceAppElement(std::uint32_t key, std::uint16_t signature);
  MsApplication* findReferenceAppElement(std::uint32_t key, std::uint16_t signature) const;
  // Export: places in the order of the entities.
  void setWipeoutPosition(KyDbObjectId wipeout, std::uint32_t position);
  const std::map<KyDbObjectId, std::uint32_t>& getWipeoutPositions() const;
  void setEntityPosition(KyDbObjectId reference, std::uint32_t position);
  bool findEntityPosition(KyDbObjectId reference, std::uint32_t& position) const;

  // ---- The translation state: all that follows.
  void resetTransState() override;
  std::unique_ptr<MsTransStateSnapshot> snapshotTransState() override;
  void restoreTransState(std::unique_ptr<MsTransStateSnapshot> snapshot) override;

  // ---- Elements and host objects. The two directions are recorded apart; of several partners the lowest comes first.
  void recordPostedObject(MsPostedElement& element, KyDbObjectId id, PostForm form) override;
  void setDwgIdForElement(std::uint64_t id, KyDbObjectId object);
  void setDwgIdsForElement(std::uint64_t id, const KyDbObjectIdArray& objects);
  bool findDwgIdForElement(std::uint64_t id, KyDbObjectId& object) const;
  bool findDwgIdsForElement(std::uint64_t id, KyDbObjectIdArray& objects) const;
  void setElementIdForDwgId(KyDbObjectId object, std::uint64_t id);
  bool findElementIdForDwgId(KyDbObjectId object, std::uint64_t& id) const;
  bool findElementIdsForDwgId(KyDbObjectId object, std::vector<std::uint64_t>& ids) const;
  void setChainComponent(std::uint64_t componentId, KyDbObjectId entity, std::uint32_t segment);
  bool findChainComponent(std::uint64_t componentId, KyDbObjectId& entity, std::uint32_t& segment) const;
  std::uint64_t getPostedCount() const override;  // host objects made so far
  void setPostedCount(std::uint64_t count) override;
  void addImportedText(KyDbObjectId id) override;
  const KyDbObjectIdArray& getImportedTexts() const override;

  // ---- Elements that wait for others.
  enum class Ownership : std::uint8_t { Borrowed, Taken };
  void addPendingElement(MsElement& element, Ownership ownership);
  std::uint32_t getPendingElementCount() const;
  MsElement* getPendingElementAt(std::uint32_t index) const;
  void clearPendingElements();

  // ---- Levels and layers.
  void setDwgLayerIdForLevel(std::uint32_t levelId, KyDbObjectId layer);
  bool findDwgLayerIdForLevel(std::uint32_t levelId, KyDbObjectId& layer) const;
  // The twin of a layer for elements of the construction class.
  enum class WhenMissing : std::uint8_t { Leave, Create };
  bool getConstructionLayer(KyDbObjectId layer, KyDbObjectId& twin, WhenMissing whenMissing = WhenMissing::Create);
  void markLevelFailed(std::uint32_t levelId);
  bool isLevelConvertible(std::uint32_t levelId) const;          // its layer could be made
  std::uint32_t getLevelAttribute(std::uint32_t levelId) const;  // its display priority
  void addExportedLayerName(const KyString& name);
  bool hasExportedLayer(const KyString& name) const;
  void setDefpointsLayerId(KyDbObjectId layer);
  KyDbObjectId getDefpointsLayerId() const;
  void setLevelNameMapping(const KyString& from, const KyString& to, TransDirection direction);
  NameMap getLevelNameMap(TransDirection direction) const override;

  // ---- Line styles, text styles, dimension styles, applications.
  void setLineStyleForLinetype(KyDbObjectId linetype, std::uint32_t lineStyle) override;  // export
  std::optional<std::uint32_t> getLineStyleForLinetype(KyDbObjectId linetype) const override;
  bool findLineStyleForDwgLinetype(KyDbObjectId linetype, std::uint32_t& lineStyle) const;
  void setLinetypeForLineStyle(std::uint32_t lineStyle, KyDbObjectId linetype) override;  // import
  bool findDwgLinetypeForLineStyle(std::uint32_t lineStyle, KyDbObjectId& linetype) const;
  void setLineStyleNameMapping(const KyString& from, const KyString& to, TransDirection direction);
  NameMap getNameMapCopy(TransDirection direction) const override;  // of line styles and linetypes
  // As applyNameMapping was told, else the style's own name, legal and unique.
  KyString resolveDwgLinetypeName(const KyString& lineStyle, bool& isUsersChoice);
  void setDwgTextStyleIdForName(const KyString& name, KyDbObjectId style);
  bool hasDwgTextStyleName(const KyString& name) const;
  KyString makeUniqueTextStyleName(const KyString& name) const;
  bool findDwgDimStyleId(std::uint64_t dgnId, KyDbObjectId& style) const;
  void setDefaultDwgDimStyleId(KyDbObjectId style);
  KyDbObjectId getDefaultDwgDimStyleId() const;
  void addRegAppName(const KyString& name);
  bool hasRegAppName(const KyString& name) const;

  // ---- Blocks, cells and dimensions.
  void setSharedCellBlockId(const KyString& key, KyDbObjectId block);
  KyDbObjectId findSharedCellBlockId(const KyString& key) const;  // in any letter case; null for none
  void setCellForBlock(KyDbObjectId block);                       // it was made from a cell
  bool hasCellForBlock(KyDbObjectId block) const;
  // From where the components of a cell lie to its block.
  void setCellMovement(std::uint64_t cellId, const KyGeMatrix3d& movement);
  bool findCellMovement(std::uint64_t cellId, KyGeMatrix3d& movement) const;
  void setDimensionSegment(const KyDbObject* dimension, std::uint32_t segment);  // it need not have an id yet
  bool findDimensionSegmentByObject(const KyDbObject* dimension, std::uint32_t& segment) const;
  bool findDimensionSegment(KyDbObjectId dimension, std::uint32_t& segment) const;

  // ---- Layouts and references.
  void requestXrefResolve();
  bool isXrefResolveRequested() const;
  // What the running conversion knows of the file behind an attachment, and of the drawing behind a block reference.
  const MsFileRecord* getReferenceLevelRecord(std::uint64_t referenceId);
  static const MsSymbolNumbers* getXrefLevelMaps(KyDbObjectId blockReference);

  // ---- Counters.
  void countSplineFrame(bool isDisplayed);
  bool noSplineFrame() const;
  std::uint32_t getNameSuffixCounter(const KyString& name) const;
  void setNameSuffixCounter(const KyString& name, std::uint32_t next);

  // ---- The drawing that is being converted.
  [[nodiscard]] Status collectDwgSymbolNames(KyDbDatabase& drawing) override;
  KyDbObjectId getLayerZeroId() override;
  KyDbObjectId getByLayerLinetypeId() override;
  KyDbObjectId getByBlockLinetypeId() override;
  KyDbObjectId getContinuousLinetypeId() override;

  // ---- Names, legal and unique on the side that gets them.
  KyString legalizeBlockName(const KyString& name, NameSide side) { return legalize(MsNameKind::Block, name, side); }
  KyString legalizeLayerName(const KyString& name, NameSide side) { return legalize(MsNameKind::Layer, name, side); }
  KyString legalizeLineStyleName(const KyString& name, NameSide side) {
    return legalize(MsNameKind::LineStyle, name, side);
  }
  KyString legalizeTextStyleName(const KyString& name, NameSide side) {
    return legalize(MsNameKind::TextStyle, name, side);
  }
  KyString legalizeDimStyleName(const KyString& name, NameSide side) {
    return legalize(MsNameKind::DimStyle, name, side);
  }
  KyString legalizeMLineStyleName(const KyString& name, NameSide side) {
    return legalize(MsNameKind::MLineStyle, name, side);
  }
  // Of layouts and models.
  KyString legalizeExportName(const KyString& name, NameSide side) { return legalize(MsNameKind::Layout, name, side); }
  KyString legalizeGroupName(const KyString& name, NameSide side) { return legalize(MsNameKind::Group, name, side); }
  KyString legalizeTagName(const KyString& name, NameSide side) { return legalize(MsNameKind::Tag, name, side); }
  KyString legalizeViewName(const KyString& name, NameSide side) { return legalize(MsNameKind::View, name, side); }
  KyString legalizeUcsName(const KyString& name, NameSide side) { return legalize(MsNameKind::Ucs, name, side); }
  // Of a reference attachment in the file, and of an underlay definition in the drawing.
  KyString legalizeReferenceName(const KyString& name) { return legalize(MsNameKind::Reference, name, NameSide::Dgn); }
  KyString legalizeUnderlayName(const KyString& name) { return legalize(MsNameKind::Reference, name, NameSide::Host); }
  MsNameRegistry& namesOf(MsNameKind kind, NameSide side);
  // "Anonym0", "Anonym1" ..., counted for each kind.
  KyString nextAnonymousName(MsNameKind kind = MsNameKind::LineStyle);
  KyString nextAnonymousTextStyleName() { return nextAnonymousName(MsNameKind::TextStyle); }
  KyString nextAnonymousMLineStyleName() { return nextAnonymousName(MsNameKind::MLineStyle); }
  KyString nextAnonymousGroupName() { return nextAnonymousName(MsNameKind::Group); }
  KyString nextAnonymousViewName() { return nextAnonymousName(MsNameKind::View); }

  // ---- The layer of each level and the linetype of each line style, by the user's entries (see layerEntries) and the
  // built-in rules. The "own" forms take their names from those of the running conversion.
  NameMap buildImportLevelMapping(const NameMap& userMap, MsNameRegistry& layerNames) const;
  NameMap buildImportLineStyleMapping(const NameMap& userMap, MsNameRegistry& linetypeNames) const;
  NameMap buildOwnImportLevelMapping(const NameMap& userMap);
  NameMap buildOwnImportLineStyleMapping(const NameMap& userMap);
  void applyNameMapping(const NameMap& linetypeOfStyle, const NameMap& userMap);

  // ---- No conversion calls these.
  // The rank counts from 1, among the owner's in the order of their ids.
  bool findTableEntryRank(std::uint64_t id, std::uint64_t& ownerId, std::uint32_t& count, std::uint32_t& rank) const;

 private:
  [[nodiscard]] Status load(MsModel::Origin origin);
  enum class Registry : std::uint8_t { Leave, Enter };
  void registerTree(MsElement& root, Registry registry);
  void registerOne(MsElement& element, Registry registry);
  KyDbObjectId makeConstructionLayer(KyDbObjectId layer);
  KyString legalize(MsNameKind kind, const KyString& name, NameSide side);
  MsConversionData& allConversionData() override;

  MsOpenFilesBase* m_owner;
  std::uint32_t m_useCount = 0;
  KyString m_path;
  bool m_isNew = false;
  bool m_isCellLibrary = false;
  std::shared_ptr<DgnFile> m_dgnFile;
  std::unique_ptr<MsElementFacts> m_facts;
  MsModels m_models;
  std::unique_ptr<MsDgnDictionary> m_dictionary;
  std::unique_ptr<MsDocProperties> m_properties;
  std::unique_ptr<MsColorBookCache> m_colorBooks;
  std::unique_ptr<MsTransState> m_state;
  MsModel* m_activeModel = nullptr;  // goes with the state
  MsDgnImportOptions m_importOptions;
  MsDgnExportOptions m_exportOptions;
  std::uint16_t m_optionWord = 1;
};

MsDatabase* currentV8Database();  // of the current translation context; null for another kind of file

// Descriptions and comments, cut to what the side that gets them can hold.
KyString limitNameLength(const KyString& text, NameSide side);
KyString limitLevelDescription(const KyString& text, NameSide side);
KyString limitLineStyleDescription(const KyString& text, NameSide side);
KyString limitGroupDescription(const KyString& text, NameSide side);

KyString readV8SourceDrawing(std::span<const std::uint8_t> design);  // see MsOpenFilesBase

// Loads a file through the DGN library. A failure leaves its reason as the module's last error code.
[[nodiscard]] Status loadDgnFile(const std::shared_ptr<DgnFile>& file);
std::shared_ptr<DgnFile> readDgnFile(const KyString& path);  // opens and loads it so; null when that fails
bool isSeedFile3d(const KyString& path);                     // its default model; false for a file that cannot be read
