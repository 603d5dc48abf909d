/*
 * Converts colours, line weights and line styles between the design file and the host drawing. For
 * colours and weights the user's mapping is asked first and its answer is final; after it come the
 * special values, then the colour table and colour book or a fixed table of weights. Version 7
 * elements get actual values in place of by layer and by block, found by walking outwards through
 * the block references that the current context holds. The results depend on the current file and
 * context as well as on the arguments.
 */
#include "core/values/colors.h"

#include <algorithm>

#include "core/session/losses.h"
#include "core/session/trans_context.h"
#include "core/values/user_mapping.h"
#include "platform/host/entities/db_entity.h"
#include "platform/host/runtime/services.h"

namespace {

constexpr MsRgb kWhite{255, 255, 255};
constexpr MsRgb kLightest{247, 247, 247};  // of those that return from a colour table as true colours
constexpr std::uint16_t kForeground = 7;
constexpr std::uint16_t kAciByBlock = 0;
constexpr std::uint16_t kAciByLayer = 256;

// Without a context the stack is empty, and entities count as standing outside any block.
MsBlockStack referencesAround() {
  const MsTransContext* context = MsTransContext::current();
  return context ? context->blockReferences() : MsBlockStack();
}

// Content on layer zero shows on the layer of the reference around it, so the walk goes from the
// innermost reference outwards until a layer other than zero turns up. An entity on zero, in a
// reference on zero, inside one on "Walls", gives "Walls". If zero is all there is, zero it stays.
KyDbObjectId layerWithin(MsBlockStack blocks, const KyDbEntity& entity, KyDbObjectId layerZero) {
  KyDbObjectId layer = entity.layer();
  if (layer.isNull()) layer = layerZero;  // a loose copy
  for (std::size_t i = blocks.size(); i > 0 && layer == layerZero; --i) layer = blocks[i - 1]->layer();
  return layer;
}

// What a version 7 element takes from its surroundings. By layer stands for the value of the layer that it shows on; by
// block for that of the innermost block reference.
template <class OfLayer, class OfReference>
Status resolveForV7(std::uint32_t& value, const KyDbEntity* entity, MsBlockStack blocks, OfLayer ofLayer,
                    OfReference ofReference) {
  MsDatabaseBase* file = currentDgnDatabase();
  // Files of other versions keep the special values as they are, as does a colour or weight that
  // comes without an entity.
  if (!entity || !file || !file->isV7()) return Status::Ok;
  if (value == kDgnByLevel) {
    value = ofLayer(*file, layerWithin(blocks, *entity, file->getLayerZeroId()));
  } else if (value == kDgnByCell) {
    // What is by block outside any block gets 0.
    value = 0;
    // The reference is resolved in turn with the stack shortened by itself, so a chain of by block
    // references goes outwards and ends at the outermost.
    if (!blocks.empty() && blocks.back()) return ofReference(*blocks.back(), blocks.first(blocks.size() - 1));
  }
  return Status::Ok;
}

// Of version 7, whose elements have the colours of the table and no others.
void recordNearColor(MsRgb wanted, MsRgb taken) {
  constexpr int kVisible = 16;
  // The component that is furthest off decides. Taking 190/100/60 for 200/100/50 differs by 10 and
  // is not told, while 180/100/50 differs by 20 and is.
  const int difference = std::max(
      {std::abs(wanted.red - taken.red), std::abs(wanted.green - taken.green), std::abs(wanted.blue - taken.blue)});
  if (difference < kVisible) return;
  recordLossOnce(MsLoss::NearColor, KyString().format(L"%d/%d/%d", wanted.red, wanted.green, wanted.blue));
}

// Version 7 has no colour books, and what is nearly white in a table is the foreground, which prints black.
MsRgb apartFromForeground(MsRgb trueColor) {
  // The second half of this pairing is in colorTableToDwgColor, which turns whatever has the
  // foreground's palette number into the foreground.
  const MsDatabaseBase* file = currentDgnDatabase();
  const bool isSafe = !file || !file->isV7() || findPaletteNumber(trueColor, 0) != kForeground;
  return isSafe ? trueColor : kLightest;
}

// The file's number for a host colour. What its table does not hold exactly may stand in a colour book.
template <class FromBook>
Status toFileColor(KyCmEntityColor color, std::uint32_t& dgnColor, FromBook fromBook) {
  MsDatabaseBase* file = currentDgnDatabase();
  const MsColorTableBase* table = file ? file->getColorTable() : nullptr;
  if (!table) return Status::MissingObject;
  // Set before the number is sought, because numberedColorOf has no answer for by layer, by block
  // and methods without a colour. Those other methods thus end as by level.
  dgnColor = isByBlockEntityColor(color) ? kDgnByCell : kDgnByLevel;
  const std::optional<MsNumberedColor> wanted = numberedColorOf(color);
  if (!wanted) return Status::Ok;
  dgnColor = table->findColor(wanted->rgb, wanted->number);
  // Read back before the book may replace the number, so that the comparison is with the colour of
  // the table.
  const MsRgb taken = table->getColor(dgnColor);
  MsColorBookCacheBase* book = file->getColorBookCache();
  // True white prints white, the foreground black, and the white of a table is the foreground's.
  const bool isTrueWhite = color.colorMethod() == ColorMethod::TrueColor && wanted->rgb == kWhite;
  if (book && (taken != wanted->rgb || isTrueWhite)) fromBook(*book, wanted->rgb, dgnColor);
  if (file->isV7()) recordNearColor(wanted->rgb, taken);
  return Status::Ok;
}

// Declared ahead because the two functions call each other, once for each block reference on the
// way out.
Status colorWithin(MsBlockStack blocks, const KyCmColor& color, std::uint32_t& dgnColor, const KyDbEntity* entity);

Status resolveColorForV7(std::uint32_t& dgnColor, const KyDbEntity* entity, MsBlockStack blocks) {
  return resolveForV7(
      dgnColor, entity, blocks, [](MsDatabaseBase& file, KyDbObjectId layer) { return file.getLayerColor(layer); },
      [&](const KyDbEntity& reference, MsBlockStack outer) {
        // The reference's colour goes through the user's mapping and the table like that of an
        // entity, and overwrites the by cell value.
        return colorWithin(outer, reference.color(), dgnColor, &reference);
      });
}

Status colorWithin(MsBlockStack blocks, const KyCmColor& color, std::uint32_t& dgnColor, const KyDbEntity* entity) {
  // A mapped number is not resolved any further, not even for version 7.
  if (mapColorDwg2Dgn(color, dgnColor)) return Status::Ok;
  const Status status = toFileColor(KyCmEntityColor(color.color()), dgnColor,
                                    [&](MsColorBookCacheBase& book, MsRgb rgb, std::uint32_t& elementColor) {
                                      // The packed colour given to toFileColor has no name, so the
                                      // name is looked up in the original. A named colour is
                                      // sought in the book as such, others by their components.
                                      if (color.colorName()) return book.toElementColor(color, elementColor);
                                      book.toElementColorRgb(rgb, elementColor);
                                    });
  return failed(status) ? status : resolveColorForV7(dgnColor, entity, blocks);
}

Status weightWithin(MsBlockStack blocks, std::int32_t lineWeight, std::uint32_t& dgnWeight, const KyDbEntity* entity) {
  if (mapLineWeightDwg2Dgn(lineWeight, dgnWeight)) return Status::Ok;
  constexpr std::int16_t kWeights[][2] = {{0, 0},   {5, 0},   {9, 1},    {13, 1},   {15, 1},   {18, 1},
                                          {20, 1},  {25, 2},  {30, 2},   {35, 2},   {40, 3},   {50, 4},
                                          {53, 4},  {60, 4},  {70, 5},   {80, 6},   {90, 6},   {100, 7},
                                          {106, 8}, {120, 9}, {140, 10}, {158, 11}, {200, 14}, {211, 15}};
  // Comes after the mapping, so that the user can map the default weight itself, and before the
  // table, which holds actual weights only.
  if (lineWeight == lineweight::kDefault) {
    const KyDbHostApplicationServices* services = kydbHostApplicationServices();
    lineWeight = services ? services->defaultLineWeight() : 0;
  }
  // Stays for a weight that the table lacks: 50 gives 4, but 51 gives 0, as only exact matches
  // count.
  dgnWeight = 0;
  if (lineWeight == lineweight::kByLayer) dgnWeight = kDgnByLevel;
  if (lineWeight == lineweight::kByBlock) dgnWeight = kDgnByCell;
  for (const auto& [host, dgn] : kWeights) {
    if (host == lineWeight) dgnWeight = static_cast<std::uint32_t>(dgn);
  }
  return resolveForV7(
      dgnWeight, entity, blocks, [](MsDatabaseBase& file, KyDbObjectId layer) { return file.getLayerWeight(layer); },
      [&](const KyDbEntity& reference, MsBlockStack outer) {
        return weightWithin(outer, reference.lineWeight(), dgnWeight, &reference);
      });
}

// Unlike colour and weight, this asks no user mapping and serves version 7 only; for other files
// the style is 0 and the status Busy.
Status lineStyleWithin(MsBlockStack blocks, KyDbObjectId linetype, std::uint32_t& lineStyle, const KyDbEntity* entity) {
  lineStyle = 0;
  MsDatabaseBase* file = currentDgnDatabase();
  if (!file || !file->isV7()) return Status::Busy;
  const KyDbObjectId byLayer = file->getByLayerLinetypeId(), byBlock = file->getByBlockLinetypeId();
  if (linetype == byBlock && !blocks.empty() && blocks.back()) {
    // The reference now stands in for the entity, so a linetype by layer is then taken from the
    // layer that the reference shows on.
    return lineStyleWithin(blocks.first(blocks.size() - 1), blocks.back()->linetype(), lineStyle, blocks.back());
  }
  if (linetype == byLayer && entity) {
    const KyDbObjectId layer = layerWithin(blocks, *entity, file->getLayerZeroId());
    // A layer whose linetype is not known draws continuous.
    linetype = file->getLayerLinetype(layer).value_or(file->getContinuousLinetypeId());
  }
  // Reached by a linetype by block outside any block, by one by layer without an entity, and by a
  // layer whose own linetype is one of the two. None of them has anything left to refer to.
  if (linetype == byLayer || linetype == byBlock) linetype = file->getContinuousLinetypeId();
  lineStyle = file->getLineStyleForLinetype(linetype).value_or(0);
  return Status::Ok;
}
}  // namespace

KyDbObjectId layerShownOn(const KyDbEntity& entity, KyDbObjectId layerZero) {
  return layerWithin(referencesAround(), entity, layerZero);
}

Status convertColorDgn2Dwg(std::uint32_t dgnColor, KyCmColor& color) {
  if (mapColorDgn2Dwg(dgnColor, color)) return Status::Ok;
  if (dgnColor == kDgnByLevel) return color.setColorMethod(ColorMethod::ByLayer);
  if (dgnColor == kDgnByCell) return color.setColorMethod(ColorMethod::ByBlock);
  MsDatabaseBase* file = currentDgnDatabase();
  if (!file) return Status::MissingObject;
  // Numbers up to 255 are entries of the table, so only larger ones are sought in the book. If the
  // book cannot convert one, the table is asked after all.
  MsColorBookCacheBase* book = dgnColor > 255 ? file->getColorBookCache() : nullptr;
  if (book && succeeded(book->toDwgColor(dgnColor, color))) return Status::Ok;
  const MsColorTableBase* table = file->getColorTable();
  if (!table) return Status::MissingObject;
  const Status status = colorTableToDwgColor(table, dgnColor, color);
  // The next element of this colour finds it among those that the user maps.
  if (succeeded(status)) MsTransContext::current()->mappingCaches().importColors[dgnColor] = color;
  return status;
}

// An index can only name a palette entry, so no colour book is asked here, and a colour without an
// exact match comes out as the number that findPaletteNumber gives.
Status convertColorDgn2DwgIndex(std::uint32_t dgnColor, std::uint16_t& index) {
  if (KyCmColor color; mapColorDgn2Dwg(dgnColor, color)) {
    index = color.colorIndex();
    return Status::Ok;
  }
  if (dgnColor == kDgnByLevel || dgnColor == kDgnByCell) {
    // The host writes by layer as index 256 and by block as index 0.
    index = dgnColor == kDgnByLevel ? kAciByLayer : kAciByBlock;
    return Status::Ok;
  }
  MsDatabaseBase* file = currentDgnDatabase();
  const MsColorTableBase* table = file ? file->getColorTable() : nullptr;
  return table ? colorTableToAci(table, dgnColor, index) : Status::MissingObject;
}

Status convertColorDwg2Dgn(const KyCmColor& color, std::uint32_t& dgnColor, const KyDbEntity* entity) {
  return colorWithin(referencesAround(), color, dgnColor, entity);
}

// An entity colour carries no name, so a colour book can be searched by its components only;
// otherwise the steps are those of colorWithin.
Status convertEntityColorDwg2Dgn(KyCmEntityColor color, std::uint32_t& dgnColor, const KyDbEntity* entity) {
  if (mapEntityColorDwg2Dgn(color, dgnColor)) return Status::Ok;
  const Status status =
      toFileColor(color, dgnColor, [](MsColorBookCacheBase& book, MsRgb rgb, std::uint32_t& elementColor) {
        book.toElementColorRgb(rgb, elementColor);
      });
  return failed(status) ? status : resolveColorForV7(dgnColor, entity, referencesAround());
}

std::optional<MsNumberedColor> numberedColorOf(KyCmEntityColor color) {
  const std::uint32_t packed = color.packed();
  const auto index = static_cast<std::uint8_t>(packed);
  // Must come before the index is used: by layer may be stored as index 256, whose low byte is 0.
  if (isByLayerEntityColor(color) || isByBlockEntityColor(color)) return std::nullopt;
  if (color.colorMethod() == ColorMethod::TrueColor) {
    // The packed value holds red, green and blue from the third byte down, so 0xFF8040 gives 255,
    // 128 and 64, and what is called index is then the blue.
    const MsRgb rgb{static_cast<std::uint8_t>(packed >> 16), static_cast<std::uint8_t>(packed >> 8), index};
    return MsNumberedColor{0, apartFromForeground(rgb)};
  }
  if (color.colorMethod() == ColorMethod::Foreground) return MsNumberedColor{0, kWhite};
  if (color.colorMethod() != ColorMethod::Index) return std::nullopt;
  // Index 7 is the foreground and is treated like the method of that name: white, with the number
  // 0. Other indices keep their number, which findColor receives along with the colour.
  return index == kForeground ? MsNumberedColor{0, kWhite} : MsNumberedColor{index, paletteColor(index)};
}

Status colorTableToDwgColor(const MsColorTableBase* table, std::uint32_t index, KyCmColor& color) {
  if (!table) return Status::InvalidInput;
  if (index == kDgnByLevel) return color.setColorMethod(ColorMethod::ByLayer);
  if (index == kDgnByCell) return color.setColorMethod(ColorMethod::ByBlock);
  const MsRgb rgb = table->getColor(index);
  // Only the low byte is left of a larger number: 261 becomes 5.
  const auto own = static_cast<std::uint8_t>(index);
  // The number is chosen for the way back as well, since an export looks the colour up in the
  // table again through toFileColor.
  const std::uint8_t aci = findPaletteNumber(rgb, own);
  // Where that number leads to another entry, a true colour can lead back to this one.
  const bool isOther = table->findColor(rgb, aci) != own && table->findColor(rgb) == own;
  // The foreground is taken even where the colours differ. Another number must match the colour
  // exactly and lead back to this entry; failing that, the colour is kept as a true colour.
  if (aci == kForeground || (paletteColor(aci) == rgb && !isOther)) return color.setColorIndex(aci);
  setDwgTrueColor(rgb.red, rgb.green, rgb.blue, color);
  return Status::Ok;
}

Status colorTableToAci(const MsColorTableBase* table, std::uint32_t index, std::uint16_t& aci) {
  // The conversions above test the table themselves, because they answer MissingObject for a file
  // without one.
  if (!table) return Status::InvalidInput;
  aci = findPaletteNumber(table->getColor(index), static_cast<std::uint8_t>(index));
  return Status::Ok;
}

void setDwgTrueColor(std::uint8_t red, std::uint8_t green, std::uint8_t blue, KyCmColor& color) {
  color = KyCmColor::fromRgb(red, green, blue);
}

void getDwgColorRgb(const KyCmColor& color, std::uint8_t& red, std::uint8_t& green, std::uint8_t& blue) {
  // Only an index is looked up in the palette; with other methods, by layer and by block among
  // them, the components are passed on as the colour reports them.
  const MsRgb rgb = color.colorMethod() == ColorMethod::Index
                        ? paletteColor(static_cast<std::uint8_t>(color.colorIndex()))
                        : MsRgb{color.red(), color.green(), color.blue()};
  red = rgb.red;
  green = rgb.green;
  blue = rgb.blue;
}

// An entity colour can say by block through its method or through index 0, and callers need not
// tell these apart. Sixteen bits are compared because in eight, index 256 would look like 0 and by
// layer would pass for by block.
bool isByBlockEntityColor(KyCmEntityColor color) {
  return color.colorMethod() == ColorMethod::ByBlock ||
         (color.colorMethod() == ColorMethod::Index && (color.packed() & 0xFFFF) == kAciByBlock);
}
bool isByLayerEntityColor(KyCmEntityColor color) {
  return color.colorMethod() == ColorMethod::ByLayer ||
         (color.colorMethod() == ColorMethod::Index && (color.packed() & 0xFFFF) == kAciByLayer);
}

std::int32_t convertLineWeightDgn2Dwg(std::uint32_t dgnWeight) {
  if (std::int32_t mapped; mapLineWeightDgn2Dwg(dgnWeight, mapped)) return mapped;
  // Tested before the table is used, where the limit of 15 would turn a special value into the
  // heaviest weight.
  if (dgnWeight >= kDgnDefaultWeight) return static_cast<std::int32_t>(dgnWeight);  // the special values are the same
  // Weights 11, 12 and 13 share 158, which weightWithin turns back into 11; the others up to 15
  // return as they were.
  constexpr std::int16_t kWeights[] = {0, 13, 30, 40, 53, 70, 80, 100, 106, 120, 140, 158, 158, 158, 200, 211};
  // Heavier weights are drawn like 15, so 20 gives 211.
  return kWeights[std::min(dgnWeight, 15u)];
}

Status convertLineWeightDwg2Dgn(std::int32_t lineWeight, std::uint32_t& dgnWeight, const KyDbEntity* entity) {
  return weightWithin(referencesAround(), lineWeight, dgnWeight, entity);
}

// The stack is that of the current context, so the same linetype can give different styles inside
// different block references.
Status convertLineStyleDwg2DgnV7(KyDbObjectId linetype, std::uint32_t& lineStyle, const KyDbEntity* entity) {
  return lineStyleWithin(referencesAround(), linetype, lineStyle, entity);
}
