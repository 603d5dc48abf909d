/*
 * Loads the tables, cell definitions, tag sets and groups of a V8 file into wrapper objects, hands
 * them out by index, id or name, and writes them back on export. load() has init() create a header
 * for each table, lets the headers read, and registers them and their entries with the database;
 * saveTables() later clears entries of the seed and lets the headers write. The wrappers sit in
 * one owning list, m_ownedObjects, and the other members point into it. A file made from a seed
 * reserves colours and levels instead of reading its tables, and what it found in use is kept
 * until export.
 */
#include "v8/file/dictionary.h"

#include "core/session/losses.h"
#include "core/values/names.h"
#include "platform/dgn/file/attachment.h"
#include "platform/dgn/views/named_group.h"
#include "platform/dgn/views/string_module.h"
#include "util/maps.h"
#include "v8/cells/shared_cell_def.h"
#include "v8/dimstyle/dim_style.h"
#include "v8/element/named_group.h"
#include "v8/file/colors.h"
#include "v8/file/database.h"
#include "v8/file/file_header.h"
#include "v8/file/known_design.h"
#include "v8/file/tag_set.h"
#include "v8/tables/level.h"
#include "v8/tables/line_style.h"
#include "v8/tables/mline_style.h"
#include "v8/tables/reg_app.h"
#include "v8/text/font.h"
#include "v8/text/text_style.h"
#include "v8/views/view.h"

namespace {

template <class T>
T* itemAt(const std::vector<T*>& list, std::uint32_t index) {
  return index < list.size() ? list[index] : nullptr;
}

// A null header gives a null table, which lets the getters be called before init() has made the
// headers.
template <class Header>
auto* tableOf(Header* header) {
  return header ? &header->getTable() : nullptr;
}

// Levels sit behind getLevels() instead of getTable(). Overload resolution prefers this plain
// function to the template for an MsLevelHeader pointer, so callers can use tableOf for any of the
// headers.
MsLevels* tableOf(MsLevelHeader* header) { return header ? &header->getLevels() : nullptr; }

// Walks the control elements of the dictionary model, which load() fills beforehand. The handle
// lives only for one visit, so a visitor has to copy what it wants to keep.
template <class Visit>
void forEachControlElement(DgnFile& file, std::uint32_t type, Visit visit) {
  DgnModel& model = file.GetDictionaryModel();
  for (const ElementRefPtr& reference : *model.GetControlElementsP()) {
    if (const ElementHandle element(reference, &model); element.GetElementType() == type) visit(element);
  }
}

}  // namespace

// The colour table exists from construction on because getColorTable() dereferences it without a
// check; the line styles and headers follow in init().
MsDgnDictionary::MsDgnDictionary(MsDatabase& file) : m_file(file), m_colorTable(std::make_unique<MsFileColorTable>()) {}
// Defined here because the header only forward-declares the owned types, and unique_ptr needs them
// complete to delete them.
MsDgnDictionary::~MsDgnDictionary() = default;

// Dereferences unchecked: load() tests the pointer first, and the other callers rely on that.
DgnFile& MsDgnDictionary::dgnFile() const { return *m_file.getDgnFile(); }

template <class T>
T* MsDgnDictionary::own(std::unique_ptr<T> element) {
  // The plain pointer is taken before the move empties the unique_ptr. It stays valid when the
  // vector grows, since only the owning pointers move and not the objects.
  T* owned = element.get();
  m_ownedObjects.push_back(std::move(element));
  return owned;
}

template <class Header>
Status MsDgnDictionary::makeHeader(Header*& header, std::uint32_t table) {
  // The cast is unchecked, so Header has to be the class that belongs to the table number.
  // Ownership is settled before setContext, so a header whose context fails is still owned and
  // still set in the member.
  header = static_cast<Header*>(own(MsElement::createForTableType(dgntype::kTableHeader, table)));
  return header->setContext(m_file);
}

Status MsDgnDictionary::init() {
  m_fileHeader = own(std::make_unique<MsDgnFileHeader>());
  m_lineStyles = std::make_unique<MsLineStyles>();
  m_lineStyles->setDatabase(m_file);
  m_viewHeader = own(std::make_unique<MsViewHeader>());  // its table has no kind
  // The braced list runs all six makeHeader calls before the loop looks at the first status. A
  // failure therefore leaves no later header unmade; the first failed status in list order is
  // returned.
  for (Status status :
       {makeHeader(m_regAppHeader, dgntable::kRegApps), makeHeader(m_fontHeader, dgntable::kFonts),
        makeHeader(m_textStyleHeader, dgntable::kTextStyles), makeHeader(m_levelHeader, dgntable::kLevels),
        makeHeader(m_mlineStyleHeader, dgntable::kMLineStyles), makeHeader(m_dimStyleHeader, dgntable::kDimStyles)}) {
    if (failed(status)) return status;
  }
  return m_viewHeader->setContext(m_file);
}

// A table that cannot be read stays empty, and the elements do without it. Only line styles and dimension styles fail
// the file.
Status MsDgnDictionary::load() {
  if (!m_file.getDgnFile() || failed(dgnFile().FillDictionaryModel())) return Status::InvalidInput;
  if (Status status = init(); failed(status)) return status;
  DgnFile& file = dgnFile();
  // The header goes in before its entries, because they are registered under its element id.
  const auto enter = [this](auto* header) {
    m_file.registerElement(*header);
    tableOf(header)->registerEntries(m_file, header->getElementId());
  };

  // Applications first: they bring their ids along, and the ids that the others get must pass those.
  (void)m_regAppHeader->readFromFile(file);
  enter(m_regAppHeader);
  (void)m_fileHeader->readFromFile(file);
  m_file.registerElement(*m_fileHeader);
  m_colorTable->readFromFile(file);
  // Either way the headers are entered below, so a new file has its tables registered too, only
  // without entries read from the seed.
  if (m_file.isNewFile()) {
    goOnWithKnownDesigns();
  } else {
    loadViewGroups();
    (void)m_levelHeader->readFromFile(file);
    (void)m_textStyleHeader->loadAll(file);
    (void)m_fontHeader->loadFonts(file);
    m_viewHeader->readNamedViews(file);
  }
  enter(m_levelHeader);
  enter(m_textStyleHeader);
  enter(m_fontHeader);
  enter(m_viewHeader);
  loadSharedCellDefs();
  loadTagSets();
  // A failure here ends the load before the dimension and multiline styles are read or entered,
  // while everything registered above stays registered.
  if (Status status = m_lineStyles->collectStyleNumbers(file); failed(status)) return status;
  for (MsLineStyle* style : m_lineStyles->styles()) m_file.registerElement(*style);
  if (!m_file.isNewFile()) {  // the seed's stay in the file, unless the drawing has a style of their name
    if (Status status = m_dimStyleHeader->getTable().loadFromFile(file); failed(status)) return status;
    m_mlineStyleHeader->loadStyles(file);
  }
  enter(m_dimStyleHeader);
  enter(m_mlineStyleHeader);
  return Status::Ok;
}

// What stays of the seed looks as it did.
void MsDgnDictionary::goOnWithKnownDesigns() {
  const auto& known = m_file.conversionData<MsKnownDesign>();
  // Kept in a member because removeSeedEntries() needs the same set at export to know which levels
  // must stay.
  m_seedUse = findSeedUse(dgnFile());
  m_colorTable->keep(m_seedUse.colors, known.getFile());
  MsLevels& levels = m_levelHeader->getLevels();
  for (const std::uint32_t id : m_seedUse.levels) {
    const LevelDefinition* level = dgnFile().GetLevelCacheR().GetLevel(id);
    // A level that is in use but absent from the cache is still reserved by its bare id: if id 7
    // has no definition, a record holding only levelId 7 goes in, so the number is not treated as
    // free.
    levels.reserve(level ? MsLevel::fromLevelDefinition(*level) : MsLevelRecord{.levelId = id});
  }
  for (const LevelDefinition* level : known.getLevels()) levels.reserve(MsLevel::fromLevelDefinition(*level));
}

MsLevels* MsDgnDictionary::getLevelTable() const { return tableOf(m_levelHeader); }
MsFonts* MsDgnDictionary::getFontTable() const { return tableOf(m_fontHeader); }
MsTextStyles* MsDgnDictionary::getTextStyleTable() const { return tableOf(m_textStyleHeader); }
MsDimStyles* MsDgnDictionary::getDimStyleTable() const { return tableOf(m_dimStyleHeader); }
MsMLineStyles* MsDgnDictionary::getMLineStyleTable() const { return tableOf(m_mlineStyleHeader); }
MsRegAppTable* MsDgnDictionary::getRegAppTable() const { return tableOf(m_regAppHeader); }
MsLineStyles* MsDgnDictionary::getLineStyleTables() const { return m_lineStyles.get(); }

// ---- Shared cell definitions and tag sets.

void MsDgnDictionary::loadSharedCellDefs() {
  forEachControlElement(dgnFile(), dgntype::kSharedCellDef, [this](const ElementHandle& element) {
    auto definition = std::make_unique<MsSharedCellDef>(element.GetElementData()->is3d());
    // Leaves only this visit: an unreadable definition is dropped and the walk goes on with the
    // next element.
    if (failed(definition->fromElement(element)) || failed(definition->readUserDataLinkages(element))) return;
    // Instances go by the name, so no block of the drawing may get that of the seed's.
    if (m_file.isNewFile()) m_file.namesOf(MsNameKind::Block, NameSide::Dgn).reserve(definition->getName());
    (void)addSharedCellDef(std::move(definition));  // no instance can name one without a name
  });
}

MsSharedCellDef* MsDgnDictionary::getSharedCellDefAt(std::uint32_t index) const {
  return itemAt(m_sharedCellDefs, index);
}

MsSharedCellDef* MsDgnDictionary::findSharedCellDefById(std::uint64_t translatorId) const {
  return findValue(m_sharedCellDefOfId, translatorId).value_or(nullptr);
}

MsSharedCellDef* MsDgnDictionary::findSharedCellDefByName(const KyString& name) const {
  return findValue(m_sharedCellDefOfName, name).value_or(nullptr);
}

Status MsDgnDictionary::addSharedCellDef(std::unique_ptr<MsSharedCellDef> definition) {
  // A refused definition is destroyed with the parameter, so the caller does not get it back.
  if (!definition || definition->getName().isEmpty()) return Status::InvalidInput;
  MsSharedCellDef* added = m_sharedCellDefs.emplace_back(own(std::move(definition)));
  m_file.registerElement(*added);
  // try_emplace keeps the first entry of a key. If two definitions are called "Door", both are in
  // the list and reachable by index, but the name finds the one added first.
  m_sharedCellDefOfId.try_emplace(added->getElementId(), added);
  m_sharedCellDefOfName.try_emplace(added->getName(), added);
  return Status::Ok;
}

void MsDgnDictionary::loadTagSets() {
  forEachControlElement(dgnFile(), dgntype::kStoreHeader, [this](const ElementHandle& element) {
    auto set = std::make_unique<MsDgnStoreHeader>();
    if (succeeded(set->fromElement(element))) addObject(std::move(set));
  });
}

// The definition must not be null, as it is dereferenced for registration without a test.
MsDgnStoreHeader* MsDgnDictionary::addObject(std::unique_ptr<MsDgnStoreHeader> definition) {
  MsDgnStoreHeader* added = m_tagSetDefs.emplace_back(own(std::move(definition)));
  m_file.registerElement(*added);
  return added;
}

// ---- Named groups.

MsNamedGroupHeader* MsDgnDictionary::addNamedGroup(std::unique_ptr<MsNamedGroupHeader> group) {
  // Id 0 stands for none yet. Such a group gets the next export id before it is registered, while
  // one that brings an id, say 52, keeps it.
  if (group->getElementId() == 0) group->setElementId(m_file.nextElementId(TransDirection::Export));
  MsNamedGroupHeader* added = m_namedGroups.emplace_back(own(std::move(group)));
  m_file.registerElement(*added);
  return added;
}

void MsDgnDictionary::loadNamedGroups(MsModel& model) {
  // Empties only the list of pointers. The earlier groups stay in m_ownedObjects, so pointers to
  // them held elsewhere, as by the database, do not dangle.
  m_namedGroups.clear();
  for (const auto& dgnGroup : NamedGroup::GetAll(model.getDgnModel())) {
    auto group = std::make_unique<MsNamedGroupHeader>();
    group->readGroup(*dgnGroup);
    addNamedGroup(std::move(group));
  }
}

// The members are in the file also without their group.
void MsDgnDictionary::saveNamedGroups(const MsModel& model) {
  for (MsNamedGroupHeader* group : m_namedGroups) {
    // Compares addresses, so the group has to refer to this very model object.
    if (group->getModel() != &model) continue;
    if (failed(group->createGroup(*model.getDgnModel()))) recordLoss(MsLoss::UnwrittenTable, L"groups");
  }
}

// ---- The levels of attached files.

void MsDgnDictionary::loadReferenceLevels(DgnAttachment& attachment) {
  const LevelCache& cache = attachment.GetFileLevelCacheR();
  if (cache.GetLevelCount() == 0) return;
  // The tables are keyed by the translator's id, not by the id the attachment has in its file, so
  // it is translated before the lookup.
  const std::uint64_t id = m_file.findDependencyTarget(attachment.GetElementId());
  MsLevels* levels = findReferenceLevelTable(id);
  // Only an id without a table gets a new header; a repeated call adds its levels to the table
  // already there. If no header can be made, the levels of this attachment are left out.
  if (!levels) levels = addReferenceLevelHeader(id);
  if (levels) levels->addLevels(cache);
}

MsLevels* MsDgnDictionary::findReferenceLevelTable(std::uint64_t attachmentId) const {
  return tableOf(findValue(m_referenceLevelHeaderOfId, attachmentId).value_or(nullptr));
}

MsLevels* MsDgnDictionary::addReferenceLevelHeader(std::uint64_t attachmentId) {
  MsLevelHeader* header = nullptr;
  if (failed(makeHeader(header, dgntable::kLevels))) return nullptr;
  header->setAttachmentId(attachmentId);
  header->setElementId(m_file.nextElementId(TransDirection::Export));
  m_referenceLevelHeaders.push_back(header);
  // The map keeps the first header of an id while the list takes every one, which is why
  // loadReferenceLevels() looks the id up before it adds.
  m_referenceLevelHeaderOfId.try_emplace(attachmentId, header);
  return &header->getLevels();
}

// ---- Export.

void MsDgnDictionary::removeSeedEntries() {
  LevelCache& levels = dgnFile().GetLevelCacheR();
  for (LevelDefinitionHandle level : levels.GetLevels()) {
    // What remains of the seed still uses these levels.
    if (m_seedUse.levels.contains(level->GetLevelId())) continue;
    if (failed(levels.RemoveLevel(level))) break;  // the default level, which comes last
  }
  ViewGroupCollection& groups = dgnFile().GetViewGroups();
  if (const ViewGroup* group = groups.find(KyString(L"Default"))) groups.remove(group);
  // Asks for view 0 again after each removal, so no index has to follow the shrinking collection;
  // the loop ends when there is none left.
  NamedViewCollection& views = dgnFile().GetNamedViews();
  while (const NamedView* view = KyDgnMsStr::getNamedView(views, 0)) views.remove(view);
}

// Each table writes what it can. An entry that is missing in the file costs its look, never an element.
Status MsDgnDictionary::saveTables() {
  // init() sets the file header along with the table headers, so this one test covers the
  // unchecked uses below.
  if (!m_fileHeader) return Status::InvalidInput;
  // Has to precede the writing: afterwards it would also remove the levels and named views just
  // written.
  removeSeedEntries();
  DgnFile& file = dgnFile();
  // Turns a failure into a recorded loss under the table's name, so the remaining tables are still
  // written and the result is Ok even if, say, the fonts fail.
  const auto tell = [](const wchar_t* table, Status status) {
    if (failed(status)) recordLoss(MsLoss::UnwrittenTable, table);
  };
  tell(L"applications", m_regAppHeader->writeToFile(file));
  tell(L"levels", m_levelHeader->writeToFile(file));
  m_colorTable->writeToFile(file);
  tell(L"fonts", m_fontHeader->saveFonts(file));
  tell(L"text styles", m_textStyleHeader->saveAll(file));
  tell(L"named views", m_viewHeader->writeNamedViews(file));
  tell(L"dimension styles", m_dimStyleHeader->writeToFile(file));
  tell(L"multiline styles", m_mlineStyleHeader->saveStyles(file));
  return Status::Ok;
}

Status MsDgnDictionary::addToDictionaryModel(MsElement& element) {
  EditElementHandle handle;
  if (Status status = element.buildElement(handle, dgnFile().GetDictionaryModel()); failed(status)) return status;
  if (failed(handle.AddToModel())) return Status::NotAdded;
  // The ids are taken from the handle only once the add has succeeded, so a failed element is not
  // recorded as written.
  element.recordWrittenIds(handle);
  return Status::Ok;
}

Status MsDgnDictionary::addSharedCellDefsToFile() {
  for (std::size_t i = 0; i < m_sharedCellDefs.size(); ++i) {  // writing one may add another
    // A nonzero file id marks a definition that is already in the file, so a repeated call writes
    // only the new ones.
    if (m_sharedCellDefs[i]->getDgnElementId() != 0) continue;
    if (Status status = addToDictionaryModel(*m_sharedCellDefs[i]); failed(status)) return status;
  }
  return Status::Ok;
}

void MsDgnDictionary::saveReferenceLevels() {
  // An attachment that was not written has no levels to change.
  for (MsLevelHeader* header : m_referenceLevelHeaders) (void)header->writeToFile(dgnFile());
}

// Without a header there is nothing to write, which counts as success here, unlike in
// saveTables().
Status MsDgnDictionary::saveFileHeader() { return m_fileHeader ? m_fileHeader->writeToFile(dgnFile()) : Status::Ok; }
