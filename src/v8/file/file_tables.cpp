// What the file is asked about its dictionary, and the layers that only its elements call for.
#include "core/session/trans_context.h"
#include "platform/dgn/file/model.h"
#include "platform/host/database/db_database.h"
#include "util/maps.h"
#include "v8/dimstyle/dim_style.h"
#include "v8/file/colors.h"
#include "v8/file/dictionary.h"
#include "v8/file/file_header.h"
#include "v8/file/tag_set.h"
#include "v8/file/trans_state.h"
#include "v8/reference/reference_attachment.h"
#include "v8/tables/level.h"
#include "v8/tables/line_style.h"

// Passes questions about levels, styles and other tables on to the dictionary, and gives plain
// defaults where a header or table is missing. It also finds attached files by reading the
// attachments of each DGN model. The layers for construction elements are made on demand in the
// current drawing: getConstructionLayer looks in the translation state first and remembers there
// what makeConstructionLayer returns, so a layer is worked out once per conversion.
MsDgnFileHeader* MsDatabase::getFileHeader() const { return m_dictionary->getFileHeader(); }
MsLevels* MsDatabase::getLevelHeader() const { return m_dictionary->getLevelTable(); }
MsLineStyles* MsDatabase::getLineStyles() const { return m_dictionary->getLineStyleTables(); }
MsTextStyles* MsDatabase::getTextStyleHeader() const { return m_dictionary->getTextStyleTable(); }
MsDimStyleHeader* MsDatabase::getDimStyleHeader() const { return m_dictionary->getDimStyleHeader(); }
MsMLineStyles* MsDatabase::getMLineStyleHeader() const { return m_dictionary->getMLineStyleTable(); }
MsFonts* MsDatabase::getFontHeader() const { return m_dictionary->getFontTable(); }
MsRegAppTable* MsDatabase::getRegAppHeader() const { return m_dictionary->getRegAppTable(); }
MsViews* MsDatabase::getViewHeader() const { return m_dictionary->getViewTable(); }
// Takes the address of a reference and so is not null, unlike the headers and tables that the
// methods below have to test.
MsColorTableBase* MsDatabase::getColorTable() { return &m_dictionary->getColorTable(); }

MsViewGroup* MsDatabase::findDictionaryItem(const KyString& name) const {
  return m_dictionary->findViewGroupByName(name);
}

bool MsDatabase::getHeaderOption() const {
  const MsDgnFileHeader* header = getFileHeader();
  // Without a header the answer is true, as for a decimal readout.
  return !header || header->isDecimalReadout();
}

std::uint32_t MsDatabase::getLevelCount() const {
  const MsLevels* levels = getLevelHeader();
  return levels ? levels->getCount() : 0;
}

MsLevelbase* MsDatabase::getLevel(std::uint32_t index) const {
  const MsLevels* levels = getLevelHeader();
  return levels ? levels->getAt(index) : nullptr;
}

std::uint32_t MsDatabase::getLevelAttribute(std::uint32_t levelId) const {
  const MsLevels* levels = getLevelHeader();
  if (!levels) return 0;
  const MsLevel* level = levels->findById(levelId);
  // An unknown level takes the priority of the default level. Only if that is missing too is the
  // result 0.
  if (!level) level = levels->findById(v8::kDefaultLevel);
  return level ? level->getDisplayPriority() : 0;
}

std::vector<MsLineStyleNumber> MsDatabase::getLineStyleNumbers() const {
  std::vector<MsLineStyleNumber> numbers;
  if (const MsLineStyles* table = getLineStyles()) {
    for (const MsLineStyle* style : table->styles()) {
      // The number is stored unsigned, so a negative one wraps: -1 becomes 4294967295.
      numbers.push_back({style->getName(), static_cast<std::uint32_t>(style->getStyleNumber())});
    }
  }
  return numbers;
}

// Goes in two steps, from the DGN id to the table entry and from the entry's own id to the host
// object. It therefore finds a style only after its object has been recorded with the state.
bool MsDatabase::findDwgDimStyleId(std::uint64_t dgnId, KyDbObjectId& style) const {
  const MsDimStyles* table = m_dictionary->getDimStyleTable();
  const MsDimStyle* entry = table ? table->findByElementId(dgnId) : nullptr;
  return entry && findDwgIdForElement(entry->getElementId(), style);
}

Status MsDatabase::addTagSetDefinition(const MsTagSetDefinition& definition, std::uint64_t& id) {
  auto set = std::make_unique<MsDgnStoreHeader>();
  set->setSetName(definition.name);
  for (const MsTagSetDefinition::Tag& tag : definition.tags) {
    MsTagDefinition added;
    added.name = tag.name;
    added.id = tag.index;
    added.type = tag.type;
    set->addTagDefinition(std::move(added));
  }
  // The dictionary takes over the set, so the id has to be read from the object it returns. The
  // set is complete by then.
  id = m_dictionary->addObject(std::move(set))->getElementId();
  return Status::Ok;
}

std::optional<MsReferenceNames> MsDatabase::findReference(std::uint64_t referenceId) const {
  const MsReferenceAttachment* attachment = MsReferenceAttachment::cast(findElement(referenceId));
  return attachment ? std::optional(attachment->getNames()) : std::nullopt;
}

std::vector<MsAttachedFile> MsDatabase::getAttachedFiles() {
  std::vector<MsAttachedFile> files;
  // Ends at the first index without a model. Hidden models are walked as well, since they can have
  // attachments of their own.
  for (std::uint32_t i = 0; const MsModel* model = m_models.getAt(HiddenModels::Included, i); ++i) {
    if (!model->getDgnModel()) continue;
    for (const auto& element : MsReferenceAttachment::readAttachments(*model->getDgnModel())) {
      const auto& attachment = static_cast<const MsReferenceAttachment&>(*element);
      // Attachments that name no file are left out. A file attached twice is listed twice.
      if (!attachment.namesNoFile()) files.push_back({attachment.findFile(*this), attachment.getNestDepth()});
    }
  }
  return files;
}

bool MsDatabase::getConstructionLayer(KyDbObjectId layer, KyDbObjectId& twin, WhenMissing whenMissing) {
  if (lookUp(m_state->constructionLayers, layer, twin)) return true;
  // Unless told to create, this only looks up what is already known. A failed attempt is not
  // remembered, so the next call tries again.
  const KyDbObjectId made = whenMissing == WhenMissing::Create ? makeConstructionLayer(layer) : KyDbObjectId();
  if (made.isNull()) return false;
  twin = m_state->constructionLayers[layer] = made;
  return true;
}

// Elements of the construction class lie on layers of their own, so that a drawing too can hide them.
KyDbObjectId MsDatabase::makeConstructionLayer(KyDbObjectId layer) {
  MsTransContext* context = MsTransContext::current();
  const KyDbDatabase* drawing = context ? context->dwgDatabase() : nullptr;
  const KyDbOpened<KyDbLayerTableRecord> source(layer, OpenMode::Read);
  // Needs a conversion under way with a drawing, and a layer that can be opened. The null id
  // returned otherwise becomes false in getConstructionLayer.
  if (!drawing || !source) return {};
  KyDbOpened<KyDbLayerTable> table(drawing->symbolTableId(SymbolTable::Layer), OpenMode::Write);
  if (!table) return {};
  const KyString name = source->name() + L"(Construction)";
  // A layer of this name, say "Walls(Construction)" for "Walls", is used as it stands. Only a
  // clear KeyNotFound leads to a new one, so any other error also ends here without adding a
  // layer.
  if (KyDbObjectId existing; table->getAt(name, existing) != Status::KeyNotFound) return existing;

  const std::optional<bool> isShown = m_dictionary->activeViewShowsConstructions();
  // If it is unknown whether constructions are shown, no layer is made, since it could not be told
  // whether to turn it off.
  if (!isShown) return {};
  // A clone brings along the properties of the source, so only the name and perhaps the off state
  // differ.
  std::unique_ptr<KyDbLayerTableRecord> record(KyDbLayerTableRecord::cast(source->clone()));
  if (failed(record->setName(name))) return {};
  // Only ever turns the layer off. If the source is off, its twin stays off even where
  // constructions are shown.
  if (!*isShown) record->setIsOff(true);
  const KyDbOpened<KyDbLayerTableRecord> added = table->add(std::move(record));
  if (!added) return {};
  // The clone was taken from a layer that the context had unlocked, so the twin has to be entered
  // with the context as an unlocked layer too.
  if (context->wasLayerUnlocked(layer)) context->addUnlockedLayer(added->objectId());
  return added->objectId();
}
