// The filer's walk over a V8 model. The tags of an element come in its batch.
#include "api/filer/filer_session.h"
#include "common/drawing/import_frame.h"
#include "core/values/byte_stream.h"
#include "core/values/tolerance.h"
#include "platform/dgn/file/model.h"
#include "platform/host/database/db_database.h"
#include "v8/cells/tag.h"
#include "v8/element/element_source.h"
#include "v8/element/linkage.h"
#include "v8/element/named_group.h"
#include "v8/element/xdata.h"
#include "v8/file/database.h"
#include "v8/file/dictionary.h"
#include "v8/file/file_header.h"
#include "v8/text/text_node.h"
#include "v8/translate/dispatch.h"
#include "v8/translate/draw_order.h"
#include "v8/translate/import.h"
#include "v8/translate/import_settings.h"
#include "v8/translate/import_tables.h"

namespace {

// A value type outside these three gives the empty alternative, index 0. collectTagValues still
// records such a tag but does not keep it for conversion.
MsFilerTagValue valueOf(const MsTag& tag) {
  switch (tag.getValueType()) {
    case MsTagDefinition::Text:
      return tag.getDefinition().defaultText;
    case MsTagDefinition::Integer:
      return tag.getIntegerValue();
    case MsTagDefinition::Double:
      return tag.getDoubleValue();
    default:
      return std::monostate();
  }
}

// Its tags go by their places, from 1.
CDgnTagSet describeTagSet(const MsDgnStoreHeader& set) {
  // A column's number is the count of columns before it plus one, so the first gets 1 and the
  // third gets 3. Number 0 stays free, and collectTagValues files values under it when the tag's
  // definition is not found. The constructor and collectTagValues both number the sets through
  // here, which keeps the numbers in m_tagSets and m_tagValues in step.
  std::vector<CDgnColumn> columns;
  for (const MsTagDefinition& definition : set.getTagDefinitions()) {
    columns.emplace_back(definition.name, static_cast<std::uint16_t>(columns.size() + 1), definition.type);
  }
  return {set.getSetName(), set.getDgnElementId(), std::move(columns), CDgnTagSet::Names::Exactly};
}

// The linkage that this module writes begins with the entity number; those of the databases have a word before it.
std::vector<MsFilerElement::Link> linksOf(const MsElement& element) {
  std::vector<MsFilerElement::Link> links;
  for (const MsCollectedLinkage& linkage : collectDatabaseLinkages(element)) {
    if (linkage.id == dgnlinkage::kFeatureRecord) continue;
    // Reads a little-endian number by going from the last byte to the first: the bytes 34 12 give
    // 0x1234. If the body is too short for the whole number, the loop never runs and the result is
    // 0, so nothing is read past the end.
    const auto number = [&body = linkage.body](std::size_t offset, std::size_t size) {
      std::uint64_t value = 0;
      for (std::size_t i = size; offset + size <= body.size() && i-- > 0;) value = value << 8 | body[offset + i];
      return value;
    };
    // The entity number takes two bytes and the link value the eight after them. In a kDatabase
    // body, 05 00 2A 00 00 00 00 00 00 00 gives entity 5 and link 42; in the other kinds the same
    // bytes begin at offset 2.
    const std::size_t start = linkage.id == dgnlinkage::kDatabase ? 0 : 2;
    links.push_back({static_cast<std::uint16_t>(number(start, 2)), number(start + 2, 8)});
  }
  return links;
}

// Copies out everything the host may ask about later, since the element itself may be gone once it
// is converted. Look and text keep their defaults when the element is not graphic or not a text.
MsFilerElement describe(const MsElement& element) {
  MsFilerElement facts;
  facts.type = element.getType();
  facts.id = static_cast<std::uint32_t>(element.getElementId());
  facts.level = element.getLevelId();
  // Always set here, and walk relies on that when it dereferences it to look up the element's
  // tags. Unlike the id above, it is not cut to 32 bits.
  facts.tagOwner = element.getDgnElementId();
  if (const MsGrElement* graphic = element.isGraphic() ? MsGrElement::cast(&element) : nullptr) {
    facts.look = {graphic->getElementClass(), graphic->getGraphicGroup(), graphic->getColor(),
                  static_cast<std::uint32_t>(graphic->getLineStyle()), graphic->getWeight()};
    const MsTextNode* text = facts.type == dgntype::kText ? MsTextNode::cast(&element) : nullptr;
    if (text) facts.text = {text->getFont(), text->getJustification()};
  }
  if (const MsFeatureRecord* feature = element.getDatabaseLink()) facts.feature = *feature;
  facts.links = linksOf(element);
  return facts;
}

class V8FilerSession final : public MsFilerSession {
 public:
  // Both casts require that the model is an MsModel; nothing here checks it.
  V8FilerSession(MsModelBase& model, const MsDgnImportOptions& options)
      : MsFilerSession(model, options),
        m_file(static_cast<MsModel&>(model).file()),
        m_drawOrder(static_cast<MsModel&>(model)) {
    for (const MsDgnStoreHeader* set : m_file.getDictionary().getTagSetDefs()) m_tagSets.add(describeTagSet(*set));
  }

 private:
  Status importLineStyleScale(KyDbDatabase& drawing) const {
    // A drawing that is already in use keeps its own line style scale.
    if (fillsUsedDrawing(m_file)) return Status::Ok;
    const double scale = m_file.getFileHeader()->getLineStyleScale();
    // A scale of zero, next to zero or below counts as none: the paper space switch goes off and
    // the drawing's LTSCALE is left alone.
    const bool isScaled = scale > kTiny;
    if (Status status = drawing.setPsltscale(isScaled); failed(status)) return status;
    return isScaled ? drawing.setLtscale(scale) : Status::Ok;
  }

  Status start(KyDbDatabase& drawing) override {
    if (Status status = importLineStyleScale(drawing); failed(status)) return status;
    DgnModel* model = static_cast<MsModel&>(m_model).getDgnModel();
    if (!model || !m_model.getSettings()) return Status::NoModelInformation;
    // The tags are gathered before the source starts, because walk needs the tags of an element as
    // soon as that element comes, wherever they stand in the model.
    collectTagValues(*model);
    m_source.start(m_file, *model);
    return Status::Ok;
  }

  // Fills two maps by owner: m_tagValues with the value of each tag that passes the checks, for
  // queries, and m_tags with those elements that are also to be drawn. Both are keyed by the same
  // owner id.
  void collectTagValues(DgnModel& model) {
    std::unordered_map<std::uint64_t, CDgnTagSet> sets;
    for (const MsDgnStoreHeader* set : m_file.getDictionary().getTagSetDefs()) {
      sets.emplace(set->getDgnElementId(), describeTagSet(*set));
    }
    const DgnElementList& elements = *model.GetGraphicElementsP();
    for (std::size_t i = 0; i < elements.size(); ++i) {
      const ElementRefPtr& reference = elements[i];
      if (reference->data.type != dgntype::kTag) continue;
      std::unique_ptr<MsElement> element = MsElement::createFromElement({reference, &model}, model.Is3d());
      const MsTag* tag = MsTag::cast(element.get());
      if (!tag || tag->getHeaderFlag31()) continue;
      // A tag without a target is its own owner. nextV8Element recognises such a tag by finding
      // its own id among the owners.
      const std::uint64_t owner = tag->getTargetElementId() ? tag->getTargetElementId() : tag->getDgnElementId();
      if (owner == 0) continue;
      const auto set = sets.find(tag->getSetElementId());
      const CDgnColumn* column = set == sets.end() ? nullptr : set->second.findColumn(tag->getDefinition().name);
      const std::uint16_t number = column ? column->tagId() : 0;
      // Two tags with the same owner, set and number share one entry, and the later one in the
      // list wins. Tags whose definition was not found all meet at number 0 of their set.
      const MsFilerTagValue& value = m_tagValues[owner][tag->getSetElementId()][number] = valueOf(*tag);
      // The index goes along because the tag is converted out of turn, with its owner, and still
      // needs its own place in the draw order.
      if (value.index() != 0 && !tag->isInvisible()) m_tags[owner].push_back({std::move(element), i});
    }
  }

  // The leading colons are needed: without them the name would find this member and not the free
  // function.
  Status importTables() override { return ::importTables(CurrentLayer::Kept); }

  // Yields the next element that made something, with the objects of its tags appended to the same
  // ids. Tags that come by themselves are returned as they are.
  std::optional<MsFilerElement> walk(KyDbObjectIdArray& ids) override {
    std::optional<MsFilerElement> facts = nextV8Element(ids);
    if (!facts || facts->type == dgntype::kTag) return facts;
    if (const auto tags = m_tags.find(*facts->tagOwner); tags != m_tags.end()) {
      // The exchange leaves an empty list behind, so an owner that is met again does not convert
      // its tags twice.
      for (Tag& tag : std::exchange(tags->second, {})) {
        // These elements did not come from the source, so they are registered here;
        // convertV8Element unregisters them again unless they have to wait.
        m_file.registerElement(*tag.element);
        // The element has come, with this tag or without.
        (void)convertV8Element(std::move(tag.element), m_source.placeOf(tag.index), ids);
      }
    }
    return facts;
  }

  std::optional<MsFilerElement> nextV8Element(KyDbObjectIdArray& ids) {
    while (!m_source.isAtEnd()) {
      std::uint64_t place = 0;
      std::unique_ptr<MsElement> element = m_source.next(place);
      if (!element) continue;
      // Lets through only a visible tag whose own id is an owner, which is how a tag without a
      // target is filed. A tag with a target is left out here, because walk brings it in with its
      // owner.
      if (const MsTag* tag = MsTag::cast(element.get());
          tag && (tag->isInvisible() || !m_tagValues.contains(tag->getDgnElementId()))) {
        m_file.unregisterElement(*element);
        continue;
      }
      // Taken before the conversion, which receives the ownership and may destroy the element.
      MsFilerElement facts = describe(*element);
      ids.setLength(0);
      if (endsImport(convertV8Element(std::move(element), place, ids))) break;
      // An element that made no objects is passed by, and the loop goes on to the next one.
      if (!ids.isEmpty()) return facts;
    }
    return std::nullopt;
  }

  // The file keeps an element that waits for others; any other is gone afterwards.
  Status convertV8Element(std::unique_ptr<MsElement> element, std::uint64_t place, KyDbObjectIdArray& ids) {
    Status status = Status::Ok;
    // Marked as converted although nothing is made of it; it then falls through to be unregistered
    // like the rest.
    if (isPassedOver(*element, m_file)) {
      m_file.markConverted(*element);
    } else if (element->getType() != dgntype::kGroupData) {  // a coordinate system is no entity
      // Opened anew for each element and closed at the end of this block. If it cannot be opened,
      // its status becomes the result and no objects are made.
      const KyDbOpened<KyDbBlockTableRecord> target(m_target, OpenMode::Write);
      KyDbObjectIdArray made;
      status = target ? convertElementDgn2Dwg(element.get(), target.get(), &m_file, made) : target.status();
      m_drawOrder.add(*element, place, made);
      // While the file knows it. Layers that stay as their own drawing has them are no reason to leave it out.
      if (element->getType() == dgntype::kReference) (void)applyReferenceLevelOverrides();
      ids.append(made);
      // A waiting element passes to the file, which then owns it, and it must stay registered.
      // That is why this path returns before the unregistering below. finishWalk picks these
      // elements up.
      if (succeeded(status) && (!element->dependenciesResolvable() || element->getType() == dgntype::kNamedGroup)) {
        m_file.addPendingElement(*element.release(), MsDatabase::Ownership::Taken);
        return status;
      }
    }
    // Must come before the return, where the element is destroyed.
    m_file.unregisterElement(*element);
    return status;
  }

  void finishWalk() override {
    // The count is read again on each round, so elements that join the pending ones meanwhile are
    // reached too. A group that fails does not stop the others.
    for (std::uint32_t i = 0; i < m_file.getPendingElementCount(); ++i) {
      auto* header = dynamic_cast<MsNamedGroupHeader*>(m_file.getPendingElementAt(i));
      KyDbObjectId group;
      if (header) (void)importNamedGroup(*header, m_file, *m_target.database(), group);
    }
    (void)finishPendingElements(m_file);
    (void)finishWaitingXData(m_file);
    const KyDbOpened<KyDbBlockTableRecord> target(m_target, OpenMode::Write);
    if (target) m_drawOrder.applyDrawOrder(*target);
  }

  MsDatabase& m_file;
  MsElementSource m_source;
  MsDrawOrder m_drawOrder;
  struct Tag {
    std::unique_ptr<MsElement> element;
    // Turned into a place in the draw order by m_source.placeOf when the tag is converted.
    std::size_t index;  // among the graphic elements
  };
  std::unordered_map<std::uint64_t, std::vector<Tag>> m_tags;  // those that show, by their owner
};

}  // namespace

std::unique_ptr<MsFilerSession> createV8FilerSession(MsModelBase& model, const MsDgnImportOptions& options) {
  return std::make_unique<V8FilerSession>(model, options);
}
