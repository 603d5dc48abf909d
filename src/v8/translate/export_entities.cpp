/*
 * Turns a drawing's blocks into shared cell definitions and a layout's entities into elements of a
 * model. For a layout, EntityExport::add receives the entities in draw order, drops those whose
 * layer was not exported and hands the rest to the inherited exportEntity, which works through the
 * overrides for conversion, appending, ids, attributes and map data. Dependencies are resolved
 * after the walk, then the layout's settings are read and the model is saved. Layers have to be
 * exported beforehand, because the layer test asks the file for their names.
 */
#include "v8/translate/export_entities.h"

#include "common/drawing/entity_export.h"
#include "common/drawing/entity_order.h"
#include "common/drawing/host_xdata.h"
#include "common/drawing/map_xdata_walk.h"
#include "common/drawing/symbol_tables.h"
#include "core/values/colors.h"
#include "core/values/standard_linetypes.h"
#include "platform/host/annotation/db_leader.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/database/db_layout.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_image.h"
#include "v8/cells/attribute_export.h"
#include "v8/cells/shared_cell.h"
#include "v8/cells/shared_cell_def.h"
#include "v8/element/factories.h"
#include "v8/element/xdata.h"
#include "v8/tables/reg_app.h"
#include "v8/text/text.h"
#include "v8/translate/conversion.h"

namespace {

// What a mapping application kept of a design element goes back into the element.
class MapData final : public MsMapXDataTarget {
 public:
  MapData(const KyDbEntity& entity, MsElement& element, MsModel& model)
      : m_entity(entity), m_element(element), m_model(model) {}

 private:
  bool isGraphic() const override { return MsGrElement::cast(&m_element); }
  void addLink(const MsMapLink& link) override { m_element.addDatabaseLinkage({link.entityNumber, link.link}); }
  void setFeature(const MsFeatureRecord& feature) override { m_element.setDatabaseLink(feature); }

  // Needs a graphic element, since the result of the cast is used untested; isGraphic answers that
  // question for the walk. The unsigned copy lets one comparison reject negative values too: -1
  // becomes 0xFFFFFFFF, which is not below 256.
  void setProperty(const MsMapPropertyValue& map) override {
    MsGrElement& element = *MsGrElement::cast(&m_element);
    const std::int32_t value = map.value;
    const auto word = static_cast<std::uint32_t>(value);
    switch (map.property) {  // a value that an element cannot hold changes nothing
      case MsMapProperty::Class:
        if (word < 256) element.setElementClass(static_cast<std::uint8_t>(word));
        break;
      case MsMapProperty::GraphicGroup:
        if (value >= 0) element.setGraphicGroup(word);
        break;
      case MsMapProperty::Color:
        if (word == kDgnByLevel) element.setColor(word);
        if (word <= 0xFFFFFF) element.setColor(nearestPaletteColor(value));
        break;
      case MsMapProperty::Style:
        if (value < static_cast<std::int32_t>(kStandardLineStyles) || value == v8::kStyleByLevel)
          element.setLineStyle(value);
        break;
      case MsMapProperty::Weight:
        if (value >= -1 && value <= 31) element.setWeight(word);
        break;
      case MsMapProperty::Font:
        if (word < 512) setFontOfTexts<MsText>(element, element.getType() == dgntype::kTextNode, word);
        break;
    }
  }

  // The tag's id is filed under the entity's own id, so one entity can lead to several elements,
  // and whoever looks for one kind has to check the type. A value that does not convert gives
  // false and leaves no tag behind.
  bool addTag(std::uint64_t setId, const MsExportedTagSet::Tag& definition, const KyDbXDataItem& value) override {
    auto tag = std::make_unique<MsTag>();
    if (failed(tag->fromMapXDataItem(m_entity, m_element, setId, definition.index, definition.type, value)))
      return false;
    MsDatabase& file = m_model.file();
    // The application item comes first and the text belongs to it. In a file without an
    // application table the tag goes in unmarked.
    if (const MsRegAppTable* applications = file.getRegAppHeader()) {
      tag->addXDataItem({xdatacode::kApplication, applications->findElementIdByName(kDgnApplication)});
      tag->addXDataItem({xdatacode::kText, KyString(L"MapXData")});
    }
    file.setElementIdForDwgId(m_entity.objectId(), m_model.addElement(std::move(tag))->getElementId());
    return true;
  }

  const KyDbEntity& m_entity;
  MsElement& m_element;
  MsModel& m_model;
};

class EntityExport final : MsEntityExport<MsElement> {
 public:
  EntityExport(MsModel& model, DgnTagSets* tagSets)
      : m_model(model), m_file(model.file()), m_is3d(model.getSettings()->is3D()), m_hasTagSets(tagSets) {
    if (tagSets) (void)exportTagSetDefinitions(tagSets, m_tagSets);  // the values of a set that fails are left out
  }

  Status add(KyDbOpened<KyDbEntity>& entity, std::uint32_t position) {
    // Kept before anything else, because tie reads it while exportEntity runs.
    m_position = position;
    const KyRxClass* kind = entity->isA();
    // Done ahead of the layer test, so a wipeout on a layer that is not exported still leaves its
    // position.
    if (KyDbWipeout::cast(entity.get())) m_file.setWipeoutPosition(entity->objectId(), position);
    if (!isOnExportedLayer(*entity)) return Status::Ok;
    if (kind == KyDbLeader::desc()) {
      if (Status status = refresh(entity); failed(status)) return status;
    }
    return exportEntity(*entity);
  }

 private:
  // The file is asked by name once per layer and the answer is kept by layer id. An answer never
  // changes afterwards, so the layers must be complete before the first entity arrives.
  bool isOnExportedLayer(const KyDbEntity& entity) {
    const auto [known, isNew] = m_isLayerExported.try_emplace(entity.layer());
    if (isNew) known->second = m_file.hasExportedLayer(entity.layerName());
    return known->second;
  }

  // The host brings a leader up to date with its annotation when it has been open for writing.
  static Status refresh(KyDbOpened<KyDbEntity>& leader) {
    // The id is read first because the handle is closed before it is opened again. If the opening
    // fails the handle is empty, so add returns the status without touching the entity.
    const KyDbObjectId id = leader->objectId();
    leader.close();
    leader = KyDbOpened<KyDbEntity>(id, OpenMode::Write);
    return leader ? leader->downgradeToRead() : leader.status();
  }

  // An element comes back only when the conversion succeeded and the entity was handled. Success
  // with a null element means that V8 gets nothing for this entity, which is no error.
  Status convert(const KyDbEntity& entity, std::unique_ptr<MsElement>& element) override {
    element = MsElement::createForEntity(&entity, m_is3d);
    if (!element) return Status::Ok;
    bool handled = false;
    Status status = element->fromDwgEntity(&entity, handled);
    if (status == kConvertedAnyway) status = Status::Ok;
    if (failed(status) || !handled) element.reset();
    return status;
  }

  void recordLost(const KyDbEntity& entity) const override { recordLostEntity(entity, v8::takes); }

  MsElement& append(std::unique_ptr<MsElement> element) override {
    // Decided before the element is moved away. References and group data go to the model's
    // control list, the rest to its graphic list.
    const bool isControl = element->getType() == dgntype::kReference || element->getType() == dgntype::kGroupData;
    return *(isControl ? m_model.addReferenceOnTop(std::move(element)) : m_model.addElement(std::move(element)));
  }

  // Ids are recorded in both directions, which later steps rely on: attachmentsOf, for one, finds
  // the attachments of an external reference through them.
  void tie(const KyDbEntity&, KyDbObjectId id, MsElement& element) override {
    if (element.getType() == dgntype::kReference) m_file.setEntityPosition(id, m_position);
    m_file.setElementIdForDwgId(id, element.getElementId());
    m_file.setDwgIdForElement(element.getElementId(), id);
  }

  void exportAttachmentsAbove() override { ::exportAttachmentsAbove(m_model); }

  Status exportAttributes(const KyDbEntity& entity, MsElement& element) override {
    const KyRxClass* kind = entity.isA();
    // Exact classes are compared, so other classes derived from a block reference are left out.
    // The cast below relies on a table being a block reference too.
    if (kind != KyDbBlockReference::desc() && kind != KyDbTable::desc()) return Status::Ok;
    return exportReferenceAttributesToV8(static_cast<const KyDbBlockReference&>(entity), element);
  }

  void exportData(const KyDbEntity& entity, MsElement& element) override {
    const KyDbXData mapData = entity.extendedData(m_mapApplication);
    if (!mapData.empty()) MapData(entity, element, m_model).applyMapXData(mapData, m_hasTagSets ? &m_tagSets : nullptr);
  }

  MsModel& m_model;
  MsDatabase& m_file;
  bool m_is3d;
  bool m_hasTagSets;
  std::uint32_t m_position = 0;  // of the entity, in the order of drawing
  MsExportedTagSets m_tagSets;
  std::unordered_map<KyDbObjectId, bool> m_isLayerExported;
  const KyString m_mapApplication = kMapApplication;
};

// Reference attachments have their turn when their levels are known. An element that fails goes without what it
// could not resolve.
void resolveDependencies(MsModel& model) {
  // The count is read anew on each pass, so an element appended during resolution has its turn as
  // well.
  for (std::uint32_t i = 0; i < model.getElementCount(); ++i) (void)model.getElementAt(i)->resolveDependencies();
  for (std::uint32_t i = 0; i < model.getReferenceCount(); ++i) {
    MsElement& control = *model.getReferenceAt(i);
    // Attachments are passed over here; resolveAttachments takes them after exportXrefLayersToV8
    // has filled their level tables.
    if (control.getType() != dgntype::kReference) (void)control.resolveDependencies();
  }
}

}  // namespace

Status exportLayoutEntitiesToV8(const KyDbLayout& layout, MsModel& model, const MsExportRequest& request,
                                MsModel::Wrappers afterwards) {
  // EntityExport reads the settings in its constructor without a test, so a model lacking them is
  // turned away first.
  if (!model.getSettings()) return Status::InvalidInput;
  EntityExport entities(model, request.tagSets);
  const Status walked = forEachEntityToExport(
      layout, request.onlyThese, [&](auto& entity, std::uint32_t position) { return entities.add(entity, position); });
  if (failed(walked)) return walked;
  resolveDependencies(model);
  if (Status status = model.getSettings()->fromLayout(&layout); failed(status)) return status;
  // A failure to save goes into the record of losses and does not fail the layout.
  recordLoss(MsLoss::FailedEntity, {}, model.saveToDgnModel(afterwards));
  return Status::Ok;
}

Status exportBlocksToV8() {
  const MsV8Conversion conversion;
  if (!conversion) return Status::InvalidInput;
  return forEachRecord<KyDbBlockTable, KyDbBlockTableRecord>(*conversion.drawing, [&](const auto& block) {
    if (checkUserBreak()) return Status::LimitReached;
    std::uint64_t id = 0;
    // A block that already has an element is passed over, so that it is not defined twice. The id
    // itself is not needed.
    if (!isExportableBlock(block) || block.isDependent() ||
        conversion.file->findElementIdForDwgId(block.objectId(), id)) {
      return Status::Ok;
    }
    MsSharedCellDef* definition = nullptr;
    const Status status = exportBlockAsSharedCellDef(block, definition, *conversion.file);
    // An incomplete definition is accepted so that the remaining blocks still get their turn;
    // other failures are passed on.
    return status == Status::Incomplete ? Status::Ok : status;
  });
}
