// The filer's walk over a V7 model.
#include "api/filer/filer_session.h"
#include "common/drawing/import_frame.h"
#include "platform/host/database/db_database.h"
#include "v7/annotation/tag.h"
#include "v7/annotation/text.h"
#include "v7/file/database.h"
#include "v7/translate/draw_order.h"
#include "v7/translate/import.h"
#include "v7/translate/import_tables.h"

namespace {

MsFilerTagValue valueOf(const MsV7Tag& tag) {
  switch (tag.getValueType()) {
    case MsTagType::Text:
      return tag.getValueText();
    case MsTagType::Integer:
      return tag.getIntegerValue();
    case MsTagType::Double:
      return tag.getDoubleValue();
    // Such a tag still gets an entry, but the calls for its value return false.
    default:
      return std::monostate();
  }
}

CDgnTagSet describeTagSet(const MsV7TagSet& set, std::uint64_t id) {
  std::vector<CDgnColumn> columns;
  for (const MsV7TagDefinition& definition : set.getDefinitions()) {
    // The type is given as 0 for each column, so the host sees the same column type throughout a
    // V7 file.
    columns.emplace_back(definition.name, definition.id, 0);
  }
  return {set.getName(), id, std::move(columns), CDgnTagSet::Names::InAnyCase};
}

MsFilerElement describe(const MsV7Element& element) {
  MsFilerElement facts;
  facts.type = element.getType();
  facts.level = element.getLevel();
  // Any state but None counts as an id. Without an id the element has no tag owner, and questions
  // about its tags find nothing.
  if (std::uint32_t id = 0; element.getLinkage7D2F(id) != MsV7IdState::None) facts.tagOwner = id;
  if (element.isGraphic()) {
    // The cast relies on the isGraphic test above it; elements that fail the test get neither look
    // nor text.
    const auto& graphic = static_cast<const MsV7GrElement&>(element);
    facts.look = {graphic.getElementClass(), graphic.getGraphicGroup(), graphic.getColor(), graphic.getLineStyle(),
                  graphic.getWeight()};
    if (const MsV7Text* text = MsV7Text::cast(&element)) facts.text = {text->getFont(), text->getJustification()};
  }
  if (const MsV7IdRecord* feature = element.getIdRecord()) facts.feature = *feature;
  for (const auto& linkage : element.getDatabaseLinkages()) {
    facts.links.push_back({linkage.entityNumber, static_cast<std::uint64_t>(linkage.link)});
  }
  return facts;
}

// Walks the elements in the order of the file and keeps its place between calls in m_nextElement.
// What each element became is noted in m_drawOrder, which is applied once at the end.
class V7FilerSession final : public MsFilerSession {
 public:
  V7FilerSession(MsModelBase& model, const MsDgnImportOptions& options)
      : MsFilerSession(model, options), m_file(static_cast<MsV7Database&>(*model.getDatabase())), m_drawOrder(m_file) {}

 private:
  // Goes through the whole model before the walk begins, because a tag may stand behind the
  // element that it belongs to. Values are filed by owner, then set, then definition; if two tags
  // agree in all three, the later one replaces the earlier.
  Status start(KyDbDatabase&) override {
    for (std::size_t i = 0; i < m_file.model().getElementCount(); ++i) {
      const MsV7Tag* tag = MsV7Tag::cast(m_file.model().getElementAt(i));
      if (!tag || tag->isDeleted() || tag->hasEntryListValue()) continue;
      m_tagValues[tag->getTargetElementId()][tag->getSetId()][tag->getDefinitionId()] = valueOf(*tag);
    }
    return Status::Ok;
  }

  // The first failure ends the import of the tables, and nextElement then does not start the walk.
  Status importTables() override {
    if (Status status = v7::importLineStyles(); failed(status)) return status;
    if (Status status = v7::createLayersForLevels(); failed(status)) return status;
    MsTransContext::current()->unlockHostLayers();
    return v7::importViews();
  }

  std::optional<MsFilerElement> walk(KyDbObjectIdArray& ids) override {
    const MsV7Element* element = nextV7Element(ids);
    if (!element) return std::nullopt;
    MsFilerElement facts = describe(*element);
    // Done before the facts go back to the host, so that it can already ask for this element's tag
    // sets by name. A tag element brings in no sets itself.
    if (facts.type != v7::type::kTag && facts.tagOwner) gatherTagSets(*facts.tagOwner);
    return facts;
  }

  const MsV7Element* nextV7Element(KyDbObjectIdArray& ids) {
    while (m_nextElement < m_file.model().getElementCount()) {
      // The place moves on before the element is tried, so one that is skipped or fails is not met
      // again.
      MsV7Element* element = m_file.model().getElementAt(m_nextElement++);
      if (element->isDeleted() || v7::isSkippedOnImport(element->getType(), element->getLevel())) continue;
      // Emptied for each element, so that a batch holds the objects of one element only.
      ids.setLength(0);
      // Opened anew for each element, and out of scope again before the host gets the batch.
      KyDbOpened<KyDbBlockTableRecord> target(m_target, OpenMode::Write);
      // Only a status that endsImport picks out stops the walk; after any other the loop goes on
      // with whatever ids the element gave.
      if (!target || endsImport(v7::importElement(element, target.get(), &m_file, ids))) {
        return nullptr;
      }
      m_drawOrder.add(*element, ids);
      // An element that made nothing is passed over. If the first two give no ids and the third
      // gives two, the host's first batch is the third element with two ids.
      if (!ids.isEmpty()) return element;
    }
    return nullptr;
  }

  void finishWalk() override {
    (void)v7::importUnplacedCells();
    const KyDbOpened<KyDbBlockTableRecord> target(m_target, OpenMode::Write);
    // This has to wait for the end, because the walk adds to m_drawOrder until its last element.
    if (target) m_drawOrder.applyDrawOrder(*target);
  }

  // The tag sets of a file become known as the walk meets elements with their tags.
  void gatherTagSets(std::uint64_t owner) {
    const auto values = m_tagValues.find(owner);
    if (values == m_tagValues.end()) return;
    for (const auto& [setId, tags] : values->second) {
      const MsV7TagSet* set = MsV7TagSet::cast(m_file.findElementById(static_cast<std::uint32_t>(setId)));
      // A set is added when its name is first met, so it is not listed again for later elements,
      // and the count that the host sees can grow during the walk.
      if (set && !m_tagSets.find(set->getName())) m_tagSets.add(describeTagSet(*set, setId));
    }
  }

  // Declared before m_drawOrder, which is built from it: members are initialized in the order of
  // their declaration.
  MsV7Database& m_file;
  MsV7DrawOrder m_drawOrder;
  std::size_t m_nextElement = 0;
};

}  // namespace

// Meant for a V7 model only, since the constructor casts the database to MsV7Database without a
// check; MsFilerSession::create asks isV7 first.
std::unique_ptr<MsFilerSession> createV7FilerSession(MsModelBase& model, const MsDgnImportOptions& options) {
  return std::make_unique<V7FilerSession>(model, options);
}
