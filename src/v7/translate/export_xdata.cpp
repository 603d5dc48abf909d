// The extended data of an entity. What a mapping application kept of a design element goes back into the element; the
// data of other applications becomes tags, one for each application.
#include "common/drawing/host_xdata.h"
#include "common/drawing/map_xdata_walk.h"
#include "core/design/database_base.h"
#include "core/session/losses.h"
#include "core/session/trans_context.h"
#include "platform/host/database/db_hyperlink.h"
#include "platform/host/runtime/dgnio_interfaces.h"
#include "v7/annotation/tag.h"
#include "v7/annotation/tag_entries.h"
#include "v7/annotation/text.h"
#include "v7/file/database.h"
#include "v7/translate/export.h"

namespace {

constexpr std::uint8_t kEveryBitSet = 255;  // the colour of elements that show the background

// Puts one property from the mapping data on the element. A value out of range is dropped rather
// than clipped: weight 40 leaves the weight as it is and does not become 31.
void setElementProperty(MsV7GrElement& element, const MsMapPropertyValue& map) {
  const std::int32_t value = map.value;
  const auto within = [value](std::int32_t last) { return value >= 0 && value <= last; };
  // Cut to a byte before any test, so it may be used only behind a within() of at most 255. A
  // class of 300 would be 44 here, but within(0xF) looks at the full value and refuses it.
  const auto narrow = static_cast<std::uint8_t>(value);
  switch (map.property) {  // what a V7 element cannot hold changes nothing
    case MsMapProperty::Class:
      if (within(0xF)) element.setElementClass(narrow);
      break;
    case MsMapProperty::GraphicGroup:
      if (within(0xFFFF)) element.setGraphicGroup(static_cast<std::uint16_t>(value));
      break;
    case MsMapProperty::Color:
      // At most one of the two lines acts, since -1 is outside the range of the second. Other
      // values are taken as full colours and matched to the palette.
      if (value == -1) element.setColor(kEveryBitSet);
      if (within(0xFFFFFF)) element.setColor(nearestPaletteColor(value));
      break;
    case MsMapProperty::Style:
      if (within(7)) element.setLineStyle(narrow);
      break;
    case MsMapProperty::Weight:
      if (within(31)) element.setWeight(narrow);
      break;
    case MsMapProperty::Font:
      if (within(255)) setFontOfTexts<MsV7Text>(element, element.getType() == v7::type::kTextNode, narrow);
      break;
  }
}

void recordLostHyperlinks(const KyDbEntity& entity) {
  std::vector<KyDbHyperlink> links;
  // However many links there are, one loss is recorded, under the name of the first. A failed
  // query counts as no links.
  const bool isLost = succeeded(KyDbEntityHyperlinkPE::hyperlinks(&entity, links)) && !links.empty();
  if (isLost) recordLoss(MsLoss::Hyperlink, links.front().name);
}

// Sorts the extended data by application. Mapping data goes to applyMapXData(), which reports what
// it finds through the private overrides below; other groups end up as tags with an entry list. It
// holds references only, so the entity, element and file must outlive it.
class XDataExport final : private MsMapXDataTarget {
 public:
  XDataExport(const KyDbEntity& entity, MsV7Element& element, MsV7Element* cell, const MsExportedTagSets* tagSets,
              MsV7Database& file)
      : m_entity(entity), m_element(element), m_cell(cell), m_tagSets(tagSets), m_file(file) {}

  void add(const KyDbXData& items) {
    // Each group is copied out of the span, because addGroup() may rename its application and
    // moves the list into a tag.
    for (const auto group : splitXDataGroups(std::span(items))) addGroup(KyDbXData(group.begin(), group.end()));
  }

 private:
  void addGroup(KyDbXData group) {
    // Points into the group, so it must not be used once the group is moved at the end. A group
    // that does not begin with a string has no application and is left out.
    auto* application = std::get_if<KyString>(&group.front().value);
    if (!application || application->equalsNoCase(kBookkeepingApplication)) return;
    if (application->equalsNoCase(kModifierApplication)) return;  // the element has it with its line style
    if (application->equalsNoCase(kMapApplication)) return applyMapXData(group, m_tagSets);
    // Changes the group itself, so the tag carries this name too.
    if (application->isEmpty()) *application = kAnonymousApplication;
    // Records a loss but does not stop: the group still becomes a tag unless it holds a handle.
    // One handle is enough to leave out the whole group.
    if (!fitsTagEntries(group)) recordLoss(MsLoss::PlainXData, *application);
    // Handles mean nothing in another file.
    if (std::ranges::any_of(group, [](const KyDbXDataItem& item) { return item.code == xdatacode::kHandle; })) return;
    addEntryList(std::move(group));
  }

  void addEntryList(KyDbXData group) {
    auto tag = std::make_unique<MsV7Tag>(m_file.is3D());
    tag->setEntryList(std::move(group));
    // The tag finds its element by this id, so the element has to have one stored before the tag
    // refers to it.
    tag->setTargetElementId(m_file.storeElementId(m_element));
    tag->setRange(m_element.getRangeLow(), m_element.getRangeHigh());
    // For an element inside a cell the tag becomes a child of that cell; otherwise it stands in
    // the model by itself.
    if (m_cell) {
      m_cell->addChild(std::move(tag));
    } else {
      m_file.model().appendElement(std::move(tag), MsV7Model::Ids::Keep);
    }
  }

  bool isGraphic() const override { return m_element.isGraphic(); }
  void addLink(const MsMapLink& link) override { m_element.addDatabaseLinkage({link.entityNumber, link.link}); }
  void setProperty(const MsMapPropertyValue& property) override {
    setElementProperty(*MsV7GrElement::cast(&m_element), property);
  }
  void setFeature(const MsFeatureRecord& feature) override { m_element.setIdRecord({feature}); }

  bool addTag(std::uint64_t setId, const MsExportedTagSet::Tag& definition, const KyDbXDataItem& value) override {
    // Done before the tag is built, which refers to the element. If the conversion then fails, the
    // new tag is dropped and the model gains nothing.
    m_file.storeElementId(m_element);
    auto tag = std::make_unique<MsV7Tag>();
    if (failed(tag->fromMapXDataItem(&m_entity, &m_element, static_cast<std::uint32_t>(setId), definition.index,
                                     static_cast<MsTagType>(definition.type), &value))) {
      return false;
    }
    m_file.model().appendElement(std::move(tag), MsV7Model::Ids::Register);
    return true;
  }

  const KyDbEntity& m_entity;
  MsV7Element& m_element;
  // Null when the element is not exported as part of a cell.
  MsV7Element* m_cell;
  const MsExportedTagSets* m_tagSets;
  MsV7Database& m_file;
};

}  // namespace

void exportXDataToV7(const KyDbEntity& entity, MsV7Element& element, MsV7Element* cell,
                     const MsExportedTagSets* tagSets) {
  MsV7Database* file = currentV7Database();
  // Comes before the test for data, so links are told even for an entity that has no extended
  // data.
  recordLostHyperlinks(entity);
  const KyDbXData items = entity.extendedData();
  if (file && !items.empty()) XDataExport(entity, element, cell, tagSets, *file).add(items);
}

// Writes the tag sets and fills the lookup that exportXDataToV7() is given later. A set that
// cannot be read ends the export, while those before it stay in the file and in the lookup.
Status exportTagSetsToV7(DgnTagSets& sets, MsExportedTagSets& exported) {
  MsV7Database* file = currentV7Database();
  if (!file) return Status::MissingObject;
  exported.clear();
  for (std::uint32_t i = 0; i < sets.getCount(); ++i) {
    DgnTagSet* set = nullptr;
    if (!sets.getAt(set, static_cast<std::int32_t>(i)) || !set) return Status::InvalidInput;
    const MsTagSetDefinition description = describeTagSet(*set);
    const auto [entry, isNew] = exported.try_emplace(description.name);
    // Of sets with the same name the first is written, and the others make no element and leave
    // its entry alone.
    if (!isNew) continue;
    auto element = std::make_unique<MsV7TagSet>();
    element->setName(description.name);
    for (const MsTagSetDefinition::Tag& tag : description.tags) {
      MsV7TagDefinition definition;
      definition.name = tag.name;
      definition.type = static_cast<MsTagType>(tag.type);
      // The id that the element gives the definition is kept under the tag's name, so a value can
      // later be tied to its definition.
      entry->second.tags[tag.name] = {element->addDefinition(definition).id, tag.type};
    }
    // One number serves as element id, set id and lookup entry. It must be set before the element
    // moves into the model.
    const std::uint32_t id = file->storeElementId(*element);
    element->setSetId(id);
    entry->second.elementId = id;
    file->model().appendElement(std::move(element), MsV7Model::Ids::Keep);
  }
  return Status::Ok;
}

// Returns copies of the entry lists, in the order in which the tags are kept for that element, or
// an empty list if it has none.
std::vector<KyDbXData> MsV7Database::collectTagXDataItems(std::uint32_t elementId) const {
  std::vector<KyDbXData> lists;
  const auto tags = m_entryListTagsOfElement.find(elementId);
  if (tags == m_entryListTagsOfElement.end()) return lists;
  for (const MsV7Tag* tag : tags->second) lists.push_back(tag->getEntryList());
  return lists;
}
