// An open V7 design file: its elements, its levels and settings, and the state of its conversions. Its bodies stand in
// sources by theme.
#pragma once

#include <list>

#include "core/geometry/drawn_width.h"
#include "core/values/symbol_mapping.h"
#include "v7/file/control_blocks.h"
#include "v7/file/levels.h"
#include "v7/file/model.h"
#include "v7/file/trans_state.h"

class COleClientItem;
class IStorage;
class IStream;
class KyDbBlockReference;
class KyDbDatabase;
class MsOpenFilesBase;
class MsTransSession;
class MsV7Acs;
class MsV7ApplicationInfo;
class MsV7ApplicationTcb;
class MsV7ApplicationViewport;
class MsV7MLineStyle;
class MsV7SharedCellDef;
class MsV7KnownDesign;
class MsV7Tag;
class MsV7View;

class MsV7Database final : public MsDatabaseBase {
 public:
  explicit MsV7Database(MsOpenFilesBase* owner = nullptr);  // without an owner close() deletes the file
  ~MsV7Database() override;

  // ---- The file on disk.
  enum class Load : std::uint8_t { Everything, Settings };  // Settings: what a new file takes from its seed
  [[nodiscard]] Status readFile(const KyString& path, Load load = Load::Everything);
  [[nodiscard]] Status readHeaderOnly(const KyString& path);  // a quick test whether it is a V7 file
  // A new design for a layout of the drawing: from a seed, or with units that follow the drawing.
  [[nodiscard]] Status createForExport(KyDbDatabase* drawing, const KyString& path, const KyString& seedFolder,
                                       KyDbObjectId layout, bool is3D);
  // An existing file keeps its content until the new one is complete.
  [[nodiscard]] Status writeFile(const KyString& path);
  void splitOversizedElements() { model().splitOversizedElements(); }

  // ---- An open design file of any version.
  DgnFormat getFormatVersion() const override { return DgnFormat::V7; }
  const KyString& getFileName() const override { return m_path; }
  std::uint32_t addRef() override { return ++m_useCount; }
  std::uint32_t getRefCount() const override { return m_useCount; }
  std::uint32_t release() override { return m_useCount ? --m_useCount : 0; }
  bool canRelease() const override;
  [[nodiscard]] Status save() override { return Status::Ok; }  // only writeFile writes
  void close() override;
  MsV7Models& getModels() override { return m_models; }
  MsV7Model* getActiveModel() override { return &m_models.model(); }
  void setActiveModel(MsModelBase*) override {}
  std::uint32_t getLevelCount() const override { return static_cast<std::uint32_t>(m_levels.size()); }
  MsV7Level* getLevel(std::uint32_t index) const override;
  std::vector<std::pair<KyString, std::uint32_t>> getFurtherLayers() const override;
  MsV7ColorTable* getColorTable() override;  // made when the file has none
  bool getHeaderOption() const override;
  std::vector<MsAttachedFile> getAttachedFiles() override;
  void resetTransState() override;
  std::unique_ptr<MsTransStateSnapshot> snapshotTransState() override;
  void restoreTransState(std::unique_ptr<MsTransStateSnapshot> snapshot) override;
  const MsDgnImportOptions& getSettingsRecord() const override { return m_importOptions; }
  void setSettingsRecord(const MsDgnImportOptions& options) override { m_importOptions = options; }
  const MsDgnExportOptions& getTransOptions() const override { return m_exportOptions; }
  void setTransOptions(const MsDgnExportOptions& options) override { m_exportOptions = options; }
  std::uint16_t getOptionWord() const override { return m_optionWord; }
  void setOptionWord(std::uint16_t word) override { m_optionWord = word; }

  MsV7Model& model() { return m_models.model(); }
  bool is3D() const { return m_header && m_header->is3D(); }

  // ---- Elements that the file is asked for; null when it has none. They enter themselves when they are read (see
  // MsV7Element::registerWith), a later one takes the place of an earlier one.
  MsV7DgnFileHeader* getFileHeader() const { return m_header; }
  MsV7DgnFileSubHeader* getFileSubHeader() const { return m_subHeader; }
  MsV7ApplicationTcb* getApplicationTcb() const { return m_applicationTcb; }
  MsV7ApplicationViewport* getApplicationViewport() const { return m_applicationViewport; }
  MsV7MLineStyle* getMLineStyleElement() const { return m_mlineStyle; }
  MsV7UpdateSequence* getUpdateSequence() const { return m_updateSequence; }
  const std::vector<MsV7Acs*>& getAcsElements() const { return m_acsElements; }
  const std::vector<MsV7View*>& getViewElements() const { return m_viewElements; }
  const std::list<MsV7SharedCellDef*>& getSharedCellDefs() const { return m_sharedCellDefs; }
  MsV7SharedCellDef* findSharedCellDef(const KyString& name) const;

  [[nodiscard]] Status registerElement(MsV7DgnFileHeader& element);  // binds the model's settings to it
  [[nodiscard]] Status registerElement(MsV7DgnFileSubHeader& element) { return enter(m_subHeader, element); }
  [[nodiscard]] Status registerElement(MsV7ColorTable& element) { return enter(m_colorTable, element); }
  [[nodiscard]] Status registerElement(MsV7ApplicationTcb& element) { return enter(m_applicationTcb, element); }
  [[nodiscard]] Status registerElement(MsV7ApplicationViewport& element) {
    return enter(m_applicationViewport, element);
  }
  [[nodiscard]] Status registerElement(MsV7MLineStyle& element) { return enter(m_mlineStyle, element); }
  [[nodiscard]] Status registerElement(MsV7LineStyleSettings& element) { return enter(m_lineStyleSettings, element); }
  [[nodiscard]] Status registerElement(MsV7UpdateSequence& element) { return enter(m_updateSequence, element); }
  [[nodiscard]] Status registerElement(MsV7Acs& element) { return enter(m_acsElements, element); }
  [[nodiscard]] Status registerElement(MsV7View& element) { return enter(m_viewElements, element); }
  [[nodiscard]] Status registerElement(MsV7NamedLevel& element) { return enter(m_namedLevels, element); }
  [[nodiscard]] Status registerElement(MsV7NameMaps& element);
  [[nodiscard]] Status registerElement(MsV7ApplicationInfo& oleData) { return enter(m_oleData, oleData); }
  // When a name is taken already: a file's last definition counts, an export keeps the first.
  enum class SameName : std::uint8_t { Replace, Keep };
  void addSharedCellDef(const KyString& name, MsV7SharedCellDef& element, SameName sameName);
  void addEntryListTag(std::uint32_t targetElementId, MsV7Tag& tag) {
    m_entryListTagsOfElement[targetElementId].push_back(&tag);
  }

  // Takes over a new element of an export: it goes to the end of the model and is registered.
  template <class T>
  T* addElement(std::unique_ptr<T> element) {
    T* added = element.get();
    model().appendElement(std::move(element), MsV7Model::Ids::Keep);
    (void)registerElement(*added);  // only a header can fail, and an export checks its own
    return added;
  }
  // Made when missing; the first two tell whether this call made the element.
  bool createApplicationTcb();
  bool createApplicationViewport();
  void createUpdateSequence();
  KyString nextGeneratedCellName();  // "CMP001", "CMP002" ..., names that no definition has

  // ---- Elements by id, filled while a file is read and while an export builds one.
  void registerElementId(MsV7Element& element);
  MsV7Element* findElementById(std::uint32_t id) const;
  std::uint32_t nextSequenceNumber() { return m_nextElementId++; }  // an id that no element has
  std::uint32_t storeElementId(MsV7Element& element);  // -> the element's id, new when it had none; it goes to the file
  const std::vector<MsV7Tag*>& getEntryListTagsOf(std::uint32_t elementId) const;
  std::vector<KyDbXData> collectTagXDataItems(std::uint32_t elementId) const;  // kept by an export
  struct ReadLosses {                                                          // what the reader passed over
    std::uint32_t solids = 0;
    std::uint32_t unread = 0;
    bool isCutOff = false;  // the file ends within an element
  };
  ReadLosses& readLosses() { return m_readLosses; }
  const MsDrawnWidth& getDrawnWidth() const { return m_drawnWidth; }  // of the elements that the file held; UORs
  void recordComponentParent(const MsV7Element& component, const MsV7Element& parent);
  bool findParentId(std::uint32_t id, std::uint32_t& parentId) const;
  std::uint32_t allocateNameMapKey(const KyString& name);

  // ---- Elements and host objects.
  void recordPostedObject(MsPostedElement& element, KyDbObjectId id, PostForm form) override;
  // What tags and dimensions look for, by the element's id: of an element without one nothing is kept.
  void addObjectIdForElement(const MsV7Element* element, KyDbObjectId id);
  void forgetObjectsOfComponents(const MsV7Element& element);  // they were erased again
  bool getObjectIdsForElement(const MsV7Element* element, KyDbObjectIdArray& ids) const;
  bool getFirstObjectIdForElement(const MsV7Element* element, KyDbObjectId& id) const;
  void mapElementToBlock(KyDbObjectId id, MsV7Element* element);  // export: which element any object became
  bool getElementIdsForObject(KyDbObjectId id, std::vector<MsV7Element*>& elements) const;  // the elements themselves
  void recordComponentEntity(std::uint32_t componentId, KyDbObjectId id, std::uint32_t index);
  std::uint64_t getPostedCount() const override { return m_state->postedCount; }  // host objects made so far
  void setPostedCount(std::uint64_t count) override { m_state->postedCount = count; }
  void addImportedText(KyDbObjectId id) override { m_state->importedTexts.append(id); }
  const KyDbObjectIdArray& getImportedTexts() const override { return m_state->importedTexts; }

  // ---- Levels and layers.
  const MsV7NamedLevel::Entry* findLevelEntry(std::uint32_t level) const;  // name and description; null without
  bool getLayerIdForLevel(std::uint32_t level, KyDbObjectId& layer) const;
  void setLayerForLevel(std::uint32_t level, KyDbObjectId layer);
  [[nodiscard]] Status getOrCreateLayerForLevel(std::uint32_t level, KyDbObjectId& layer);
  KyDbObjectId getConstructionLayerId(std::uint32_t level);  // null where they lie on the layer of their level
  bool getLevelForLayer(KyDbObjectId layer, std::uint8_t& level) const;
  void setLevelForLayer(KyDbObjectId layer, std::uint8_t level);
  std::uint8_t getLayerColor(KyDbObjectId layer) const override;
  void setLayerColor(KyDbObjectId layer, std::uint8_t color);
  std::uint8_t getLayerWeight(KyDbObjectId layer) const override;
  void setLayerWeight(KyDbObjectId layer, std::uint8_t weight);
  void setLayerFrozen(KyDbObjectId layer, bool frozen);
  bool isLayerFrozen(KyDbObjectId layer) const;  // true for a layer without record
  std::optional<KyDbObjectId> getLayerLinetype(KyDbObjectId layer) const override;
  void setLayerLinetype(KyDbObjectId layer, KyDbObjectId linetype);
  void setDefpointsLayerId(KyDbObjectId layer) { m_defpointsLayer = layer; }
  KyDbObjectId getDefpointsLayerId() const { return m_defpointsLayer; }

  // ---- Line styles, text styles, multiline styles, applications.
  bool getLineStyleName(std::uint32_t number, KyString& name) const;
  void getLineStyleNames(std::vector<KyString>& names) const;
  void collectUsedLineStyles(std::vector<std::uint32_t>& numbers) const;                  // ascending
  void setLineStyleForLinetype(KyDbObjectId linetype, std::uint32_t lineStyle) override;  // export
  std::optional<std::uint32_t> getLineStyleForLinetype(KyDbObjectId linetype) const override;
  void setLinetypeForLineStyle(std::uint32_t lineStyle, KyDbObjectId linetype) override;  // import
  bool getLinetypeForLineStyle(std::uint32_t lineStyle, KyDbObjectId& linetype) const;
  bool findTextStyleForFont(std::uint32_t font, bool vertical, KyDbObjectId& style) const;
  [[nodiscard]] Status createTextStyleForFont(std::uint32_t font, bool vertical, KyDbObjectId& style);
  void addRegAppName(const KyString& name);
  bool hasRegAppName(const KyString& name) const;

  // ---- Blocks and cells.
  static constexpr std::size_t kCellNameLetters = 6;
  const KyString& cellNameOf(const KyDbBlockTableRecord& block);  // of the shared cell that an export makes of it
  // CHAIR$1, CHAIR$2 ... where it makes several, and DOOR$90$1 of DOOR$90; the last number counts on.
  KyString makeFurtherCellName(const KyDbBlockTableRecord& block, int& lastNumber);
  // Exports call cells so whose contents have no name in the drawing: "_U$" and a number.
  static constexpr const wchar_t* kAnonymousCell = L"_U$0";  // where several cells may have one name
  KyString nextAnonymousCellName();
  static bool isAnonymousCellName(const KyString& name);
  const KyString& tagNameOf(const KyString& attributeTag);  // the same for attributes
  // Export: the cell that marks points. It goes to the file with the first one, but its name is taken from the start.
  void setPointCell(std::unique_ptr<MsV7SharedCellDef> cell);
  std::unique_ptr<MsV7SharedCellDef> takePointCell();                     // null when the file has it
  const KyString& getPointSymbolName() const { return m_pointCellName; }  // empty when the export made none

  // ---- Counters and marks of a conversion.
  void markDwgDimension(KyDbObjectId dimension, std::uint64_t value);
  bool getDimensionMark(KyDbObjectId dimension, std::uint64_t& value) const;
  void countBSplineCurve(bool polygonDisplayed);
  bool hasFramedBSplines() const { return m_state->framedBSplines != 0; }
  void setReferencesAttached() { m_state->referencesAttached = true; }
  bool areReferencesAttached() const { return m_state->referencesAttached; }

  // ---- The drawing that is being converted. Its symbols are looked up once; null ids without a drawing.
  KyDbObjectId getLayerZeroId() override;
  KyDbObjectId getByLayerLinetypeId() override;
  KyDbObjectId getByBlockLinetypeId() override;
  KyDbObjectId getContinuousLinetypeId() override;
  KyDbObjectId getDimStyleId() const { return m_state->dimStyle; }
  KyDbObjectId getStandardTextStyleId() const { return m_state->standardTextStyle; }
  KyGeMatrix3d getActiveViewMatrix() const;

  // ---- Names, legal and unique on the side that gets them.
  enum class NameSide : std::uint8_t { Host, V7 };
  MsNameRegistry& namesOf(MsV7NameKind kind) const;          // that are taken
  KyString makeV7Name(const KyString& name, NameSide side);  // cells and blocks
  KyString makeViewName(const KyString& name, NameSide side);
  KyString makeUcsName(const KyString& name, NameSide side);
  KyString makeLayerName(const KyString& name, NameSide side);
  KyString makeTextStyleName(const KyString& name, NameSide side);
  KyString makeMLineStyleName(const KyString& name, NameSide side);
  KyString makeLineStyleName(const KyString& name);  // of a design
  KyString makeXrefBlockName(const KyString& name);
  KyString makeReferenceName(const KyString& name);
  [[nodiscard]] Status collectDwgSymbolNames(KyDbDatabase& drawing) override;

  // ---- Names across the two sides, from the user's mapping and the rules above.
  using NameMap = MsDatabaseBase::NameMap;
  NameMap findLayersOfLevels(const NameMap& userMap, MsNameRegistry& layerNames) const;
  // By the rule in file_levels.cpp.
  static std::vector<MsLevelOfLayer> findLevelsOfLayers(KyDbDatabase* drawing, const NameMap& userMap,
                                                        MsNameRegistry& levelNames,
                                                        const MsV7KnownDesign* known = nullptr);
  // The numbers 0 to 7 are names of their own. "0" is always among them.
  std::vector<KyString> getLineStylesToMap() const;

  [[nodiscard]] Status setSourceDrawing(const KyString& told) override;
  KyString getSourceDrawing() override;
  void setDrawingScale(double scale);   // at which a new design holds its drawing; once, if at all
  void setLinetypeScale(double scale);  // of the drawing, likewise
  std::optional<double> getLinetypeScale();

  // ---- Embedded OLE items.
  [[nodiscard]] Status createOleStorage();
  [[nodiscard]] Status appendContainRecord(std::uint32_t itemNumber);
  [[nodiscard]] Status createOleStorageName(std::uint16_t& itemNumber, const IStorage& item);
  [[nodiscard]] Status writeOleStorageToDesign();
  [[nodiscard]] Status openOleStorage();
  [[nodiscard]] Status loadOleItem(std::uint32_t itemNumber, COleClientItem& item);

  // ---- No conversion calls these.
  bool resolveIdChain(std::uint32_t id, std::uint32_t& outermostId) const;  // from a component to its outermost parent
  // -> the entity that the component became a part of, and which part.
  bool getKeyedIdEntry(std::uint32_t componentId, KyDbObjectId& id, std::uint32_t& index) const;

 private:
  static constexpr std::size_t kLongestCellName = 15;
  static bool isFurtherCellName(std::wstring_view name);  // such a name stays whole
  MsConversionData& allConversionData() override { return m_state->conversionData; }
  KyDbObjectId makeConstructionLayer(std::uint32_t level);
  [[nodiscard]] static Status readImage(const KyString& path, std::vector<std::uint8_t>& image);
  [[nodiscard]] Status loadElements(std::span<const std::uint8_t> image, Load load);
  template <class T>
  Status enter(T*& place, T& element) {
    place = &element;
    return Status::Ok;
  }
  template <class T>
  Status enter(std::vector<T*>& list, T& element) {
    list.push_back(&element);
    return Status::Ok;
  }
  void putBehindCells(const std::vector<const MsV7Tag*>& tags);
  void noteLevelsAndLineStyles(const MsV7Element& top, std::vector<const MsV7Element*>& visited);
  void noteDrawnRange(const MsV7Element& element);
  void nameLevels();
  [[nodiscard]] Status makeHeaderFromUnits(KyDbDatabase* drawing, bool is3D);
  static KyString findUsersSeed(const KyString& seedFolder);
  [[nodiscard]] Status readSeed(const KyString& chosen, const KyString& seedFolder, bool is3D);
  [[nodiscard]] Status fitResolutionToLayout(KyDbDatabase* drawing, KyDbObjectId layout);
  bool appendSettingsElement(std::uint8_t level);
  [[nodiscard]] Status writeElements(const KyString& path);

  MsOpenFilesBase* m_owner;
  std::uint32_t m_useCount = 0;
  KyString m_path;
  MsV7Models m_models;

  // Elements of the model that the file is asked for.
  MsV7DgnFileHeader* m_header = nullptr;
  MsV7DgnFileSubHeader* m_subHeader = nullptr;
  MsV7ColorTable* m_colorTable = nullptr;
  MsV7ApplicationTcb* m_applicationTcb = nullptr;
  MsV7ApplicationViewport* m_applicationViewport = nullptr;
  MsV7MLineStyle* m_mlineStyle = nullptr;
  MsV7LineStyleSettings* m_lineStyleSettings = nullptr;
  MsV7UpdateSequence* m_updateSequence = nullptr;
  std::vector<MsV7NamedLevel*> m_namedLevels;
  std::vector<MsV7View*> m_viewElements;
  std::vector<MsV7Acs*> m_acsElements;
  std::vector<MsV7NameMaps*> m_nameMaps;
  std::unordered_map<std::uint32_t, const MsV7NameMaps*> m_nameMapOfKey;  // the first one that has the key
  std::vector<MsV7ApplicationInfo*> m_oleData;
  std::list<MsV7SharedCellDef*> m_sharedCellDefs;
  std::unordered_map<KyString, std::list<MsV7SharedCellDef*>::iterator> m_sharedCellDefOfName;

  std::vector<std::unique_ptr<MsV7Level>> m_levels;  // in the order in which elements use them
  std::array<MsV7Level*, 64> m_levelOfNumber{};
  MsV7LineStyleUse m_lineStyles;
  MsDrawnWidth m_drawnWidth;

  std::unordered_map<std::uint32_t, MsV7Element*> m_elementOfId;  // by the ids that the file keeps
  std::unordered_map<std::uint32_t, std::uint32_t> m_parentOfComponent;
  std::unordered_map<std::uint32_t, std::vector<MsV7Tag*>> m_entryListTagsOfElement;
  ReadLosses m_readLosses;
  std::uint32_t m_nextElementId = 1;
  std::uint32_t m_nextNameMapKey = 0xFFFFFFFF;
  std::uint32_t m_nextGeneratedCell = 1;

  std::unique_ptr<MsV7TransState> m_state;

  std::shared_ptr<IStorage> m_oleStorage;
  std::shared_ptr<IStream> m_oleContain;  // in the storage
  std::uint16_t m_oleItemCount = 0;

  MsDgnImportOptions m_importOptions;
  MsDgnExportOptions m_exportOptions;
  std::uint16_t m_optionWord = 1;
  std::unique_ptr<MsV7SharedCellDef> m_pointCell;  // until a point needs it
  KyString m_pointCellName;
  KyDbObjectId m_defpointsLayer;
};

MsV7Database* currentV7Database();  // of the current translation context; null for another kind of file
