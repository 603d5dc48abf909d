// What graphic elements and host entities have in common: layer, colour, weight, line style, extended data.
#include <algorithm>

#include "common/drawing/host_xdata.h"
#include "common/images/masks.h"
#include "core/session/losses.h"
#include "core/session/module_state.h"
#include "core/values/line_styles.h"
#include "core/values/standard_linetypes.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/entities/db_polyline.h"
#include "v7/element/dash_scales.h"
#include "v7/element/graphic_element.h"
#include "v7/element/host_level.h"
#include "v7/file/database.h"
#include "v7/fills/filled_hatch.h"
#include "v7/geometry/line_style_converter.h"

std::uint8_t findLevelOf(const KyDbEntity& entity, MsV7Database& file) {
  std::uint8_t level = 1;
  (void)file.getLevelForLayer(layerShownOn(entity, file.getLayerZeroId()), level);
  // The format has levels up to 63, so a layer that was given level 70 ends on 63.
  return std::min<std::uint8_t>(level, 63);
}

namespace {

// Style numbers below kStandardLineStyles fit the line style field of the element itself. Higher
// ones go into the modifier record, whose style applyLineStyle later prefers to that field.
void takeLineStyle(const KyDbEntity& entity, MsV7Database& file, MsV7GrElement& element) {
  auto& dashes = file.conversionData<MsV7DashScales>();
  std::uint32_t style = 0;
  (void)convertLineStyleDwg2DgnV7(entity.linetype(), style, &entity);  // there is a file
  if (style < kStandardLineStyles) {
    element.setLineStyle(static_cast<std::uint8_t>(style));
  } else {
    element.setModifierStyle(style);
    // These are the modifiers that applyLineStyle left on the entity as extended data, so a custom
    // style gets them back after a round trip. The dash scale is set after this, from the present
    // state of the entity.
    if (const KyDbXData kept = keptModifiers(entity); !kept.empty()) restoreModifiers(kept, element.modifiers());
    KyString name;
    if (dashes.dashesOf(style, file).hasOtherPattern && file.getLineStyleName(style, name))
      recordLoss(MsLoss::LineStyleDashes, name);
  }
  // Without a result the scale of the element stays as it is, restored or not.
  if (const std::optional<double> scale = dashes.scaleOf(entity, style, file)) setDashScale(element, *scale);
}

}  // namespace

// An object that is no entity is not an error: it returns Ok with handled still false. For an
// entity the base class is called last and settles handled.
Status MsV7GrElement::fromDwgEntity(const KyDbObject* object, bool& handled) {
  handled = false;
  const KyDbEntity* entity = KyDbEntity::cast(object);
  if (!entity) return Status::Ok;
  MsV7Database* file = currentV7Database();
  if (!file) return Status::Busy;

  // Colour and weight are both converted before either is set, so a failed conversion leaves the
  // element unchanged.
  std::uint32_t color = 0;
  if (Status status = convertColorDwg2Dgn(entity->color(), color, entity); failed(status)) return status;
  std::uint32_t weight = 0;
  if (Status status = convertLineWeightDwg2Dgn(entity->lineWeight(), weight, entity); failed(status)) {
    return status;
  }
  setColor(static_cast<std::uint8_t>(color));
  setWeight(static_cast<std::uint8_t>(weight));

  setLevel(findLevelOf(*entity, *file));

  takeLineStyle(*entity, *file, *this);
  return MsV7Element::fromDwgEntity(object, handled);
}

// An object that the caller has already made is kept, and createDwgEntity is asked only for an
// empty pointer. Layer, visibility, weight and line type are set here; colour and extended data
// follow in finishDwgObject.
Status MsV7GrElement::toDwgEntity(std::unique_ptr<KyDbObject>& object) {
  if (!object) {
    if (Status status = createDwgEntity(object); failed(status)) return status;
  }
  KyDbEntity* entity = KyDbEntity::cast(object.get());
  return entity ? applySymbology(*entity) : Status::Ok;
}

Status MsV7GrElement::applySymbology(KyDbEntity& entity) const {
  MsV7Database* file = currentV7Database();
  if (!file) return Status::InvalidInput;
  if (Status status = entity.setLayer(getDwgLayer(*file)); failed(status)) return status;
  if (getElementClass() == v7::kHiddenClass) {
    if (Status status = entity.setVisibility(Visibility::Invisible); failed(status)) return status;
  }

  // Where a cell override hands the weight to the reference, the stored weight does not count: the
  // entity gets the weight "by block", and each reference supplies its own. Either of the two bits
  // is enough.
  const bool weightByBlock = m_inherited & (celloverride::kSymbology | celloverride::kWeight);
  const int weight = weightByBlock ? lineweight::kByBlock : convertLineWeightDgn2Dwg(m_weight);
  if (Status status = entity.setLineWeight(static_cast<std::int16_t>(weight)); failed(status)) return status;

  // With this on, a dash pattern runs on through the vertices instead of starting anew at each of
  // them.
  if (KyDbPolyline* polyline = KyDbPolyline::cast(&entity)) polyline->setPlinegen(true);  // cannot fail
  return applyLineStyle(entity, *file);
}

// Tries the sources in order. An inherited level gives layer "0", whose entities take the layer of
// the block reference. Next comes the construction layer, for elements of that class only, then
// the layer of the level, and layer "0" again if that cannot be had.
KyDbObjectId MsV7GrElement::getDwgLayer(MsV7Database& file) const {
  if (m_inherited & celloverride::kLevel) return file.getLayerZeroId();
  const bool isConstruction = getElementClass() == v7::kConstructionClass;
  KyDbObjectId layer = isConstruction ? file.getConstructionLayerId(getLevel()) : KyDbObjectId();
  if (!layer.isNull()) return layer;
  return succeeded(file.getOrCreateLayerForLevel(getLevel(), layer)) ? layer : file.getLayerZeroId();
}

Status MsV7GrElement::applyLineStyle(KyDbEntity& entity, MsV7Database& file) const {
  std::uint32_t style = m_lineStyle;
  (void)getModifierStyle(style);  // which counts before the other
  if (const MsLineStyleModifiers* record = getModifiers()) {
    // A scale of almost zero is passed over, and the entity keeps the one it has. The factor
    // depends on the style, so the style of the modifiers must have been fetched before: a scale
    // of 2 with a factor of 0.5 sets 1.
    if (record->has(MsLineStyleModifiers::kScale) && std::abs(record->scale) > kTiny) {
      const Status status = entity.setLinetypeScale(record->scale * dashScaleToDwg(style, file));
      if (failed(status)) return status;
    }
    const double start = widthInUors(*record, record->startWidth), end = widthInUors(*record, record->endWidth);
    // The next export finds these again through keptModifiers.
    if (Status status = keepModifiersAsXData(*record, start, end, entity); failed(status)) return status;
  }
  // This stands behind the modifiers so that scale and widths are kept even when the line type
  // itself comes from the block reference.
  if (m_inherited & (celloverride::kSymbology | celloverride::kLineStyle)) {
    return entity.setLinetype(file.getByBlockLinetypeId());
  }
  KyDbObjectId linetype;
  // A style without a line type in the file falls back on what the converter finds for
  // m_lineStyle, and from there on the continuous line, so a null id is replaced before it is set.
  if (!file.getLinetypeForLineStyle(style, linetype)) {
    if (Status status = MsV7LineStyleConverter::getLinetypeId(m_lineStyle, linetype); failed(status)) return status;
    if (linetype.isNull()) linetype = file.getContinuousLinetypeId();
  }
  return entity.setLinetype(linetype);
}

// Absolute widths are returned as stored. Others are relative to the scale, if there is one: a
// stored 5 with scale 2 is converted as 10. setWidth does the reverse.
double MsV7GrElement::widthInUors(const MsLineStyleModifiers& record, double stored) {
  if (record.has(MsLineStyleModifiers::kAbsoluteWidths)) return stored;
  return convertWidthToMaster(record.has(MsLineStyleModifiers::kScale) ? stored * record.scale : stored);
}

// One body for both widths: the flag says whether the width is there, the member pointer which
// field holds it. When the answer is false, width is left untouched.
bool MsV7GrElement::widthOf(MsLineStyleModifiers::Flag flag, double MsLineStyleModifiers::*member,
                            double& width) const {
  const MsLineStyleModifiers* record = getModifiers();
  if (!record || !record->has(flag)) return false;
  KyString name;
  const MsV7Database* file = currentV7Database();
  // Styles 0 to 7 are the standard ones and need no definition. A width for a custom style counts
  // only if the file knows the name of that style; without a current file this is not checked.
  const bool isCustom = record->lineStyle > 7;
  if (file && isCustom && !file->getLineStyleName(record->lineStyle, name)) return false;
  width = widthInUors(*record, record->*member);
  return true;
}

// Stores the width relative to the scale, which is why the flag for absolute widths is cleared.
// With scale 2 a width of 10 is stored as half its converted value, and widthInUors doubles it
// again. A scale that is flagged must not be zero, since it is the divisor.
void MsV7GrElement::setWidth(MsLineStyleModifiers::Flag flag, double MsLineStyleModifiers::*member, double width) {
  MsLineStyleModifiers& record = modifiers();
  record.flags = (record.flags & ~MsLineStyleModifiers::kAbsoluteWidths) | flag;
  record.*member = convertWidthToStorage(width) / (record.has(MsLineStyleModifiers::kScale) ? record.scale : 1.0);
}

bool MsV7GrElement::getStartWidth(double& width) const {
  return widthOf(MsLineStyleModifiers::kStartWidth, &MsLineStyleModifiers::startWidth, width);
}
bool MsV7GrElement::getEndWidth(double& width) const {
  return widthOf(MsLineStyleModifiers::kEndWidth, &MsLineStyleModifiers::endWidth, width);
}
void MsV7GrElement::setStartWidth(double width) {
  setWidth(MsLineStyleModifiers::kStartWidth, &MsLineStyleModifiers::startWidth, width);
}
void MsV7GrElement::setEndWidth(double width) {
  setWidth(MsLineStyleModifiers::kEndWidth, &MsLineStyleModifiers::endWidth, width);
}

// A mask is made as a wipeout, which takes the image module. Where solid fills are skipped, masks
// are skipped with them.
bool MsV7GrElement::isMask() const {
  return !m_skipSolidFills && isImageModuleAvailable() &&
         std::ranges::any_of(getFillLinkages(), [](const auto& fill) { return fill->isMask(); });
}

Status MsV7GrElement::applyColor(KyDbObject& object, std::uint8_t colorIndex) const {
  KyDbEntity* entity = KyDbEntity::cast(&object);
  if (!entity) return Status::Ok;
  KyCmColor color;
  if (Status status = convertColorDgn2Dwg(colorIndex, color); failed(status)) return status;
  if (Status status = entity->setColor(color); failed(status)) return status;
  // The colour "by block" has the index 0, which replaces the colour set just before.
  const bool byBlock = m_inherited & (celloverride::kSymbology | celloverride::kColor);
  return byBlock ? entity->setColorIndex(0) : Status::Ok;
}

Status MsV7GrElement::finishDwgObject(KyDbObject& object) {
  if (Status status = applyColor(object); failed(status)) return status;
  return setDwgProperties(object);
}

// Stops at the first failure; the entities before it are already finished by then.
Status MsV7GrElement::applyToDwgObjects(const MsOpenEntities& entities) {
  for (KyDbEntity* entity : entities) {
    if (Status status = finishDwgObject(*entity); failed(status)) return status;
  }
  return Status::Ok;
}

// Takes over the entity. If its symbology cannot be set, it is destroyed here and nothing is
// posted.
Status MsV7GrElement::postDwgEntity(std::unique_ptr<KyDbEntity> entity, KyDbBlockTableRecord& target,
                                    KyDbObjectIdArray& ids) {
  if (Status status = applySymbology(*entity); failed(status)) return status;
  return postConvertedEntity(this, std::move(entity), {.block = &target, .file = currentV7Database()}, ids);
}

Status MsV7GrElement::postMask(const std::vector<KyGePoint3d>& outline, const KyGeVector3d& normal, bool is3D,
                               KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) {
  std::unique_ptr<KyDbWipeout> wipeout;
  if (Status status = makeWipeout(outline, normal, is3D, wipeout); failed(status)) return status;
  wipeout->setFrame(showsOutline());
  return postDwgEntity(std::move(wipeout), target, ids);
}

Status MsV7GrElement::createDwgHatches(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids,
                                       const KyGePoint3d& reference) {
  for (const auto& fill : getFillLinkages()) {
    // Only solid fills are left out; the other fills of the same element still become hatches.
    if (m_skipSolidFills && fill->isSolidFill()) continue;
    // The owner has to be set before toDwgHatch, so that the fill can reach the element it belongs
    // to.
    fill->setOwner(this);
    if (Status status = fill->toDwgHatch(target, ids, reference); failed(status)) return status;
  }
  return Status::Ok;
}
