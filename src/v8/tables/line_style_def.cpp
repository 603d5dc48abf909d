/*
 * Converts line style definitions to host linetypes and back. On the way out, toDwgEntity chooses
 * by component type: a pattern sets dashes, points set the dashes of their base pattern and then
 * their texts, and a compound combines its parts. Dashes have to come before texts, because a text
 * is placed by the index and length of a dash that the linetype already has. On the way in,
 * fromDwgLinetype builds a lone pattern, or a compound of one pattern and the points on it. A tree
 * too complex for one linetype is no error; its linetype just gets no dashes.
 */
#include "v8/tables/line_style_def.h"

#include <algorithm>
#include <cmath>

#include "core/session/first_failure.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/dgn/tables/line_styles.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/geometry/ge.h"
#include "v8/file/database.h"
#include "v8/text/style_conversion.h"

namespace {

using Type = MsLineStyleDef::Type;

constexpr double kDotLength = 0.0001;
constexpr double kStoredTextHeight = 500.0 / 3.0;  // for each UOR that it is drawn high
// setDashes drops the strokes past the twelfth. A text on a dropped stroke makes applySymbol
// return InvalidIndex, which fails the whole conversion.
constexpr std::size_t kMostDashes = 12;
constexpr std::size_t kLongestName = 63;

// Each dash gives one stroke, dots included, so a dash index is also a stroke index; appendSymbol
// relies on that.
std::vector<MsLineStroke> strokesOf(const KyDbLinetypeTableRecord& linetype) {
  std::vector<MsLineStroke> strokes;
  for (int i = 0; i < linetype.numDashes(); ++i) {
    strokes.push_back(MsLineStroke::fromDash(convertLengthDwg2Dgn(linetype.dashLengthAt(i))));
  }
  return strokes;
}

Status appendSymbol(std::vector<MsLineSymbol>& symbols, const KyDbLinetypeTableRecord& linetype, int dash,
                    const MsDatabase& file) {
  // A dash without a text gives no symbol, even if it has a shape number.
  if (linetype.textAt(dash).isEmpty()) return Status::Ok;
  const KyDbOpened<KyDbTextStyleTableRecord> style(linetype.shapeStyleAt(dash), OpenMode::Read);
  if (!style) return style.status();
  MsLineSymbol& symbol = symbols.emplace_back();
  symbol.stroke = static_cast<std::uint16_t>(dash);
  const KyGeVector2d offset = linetype.shapeOffsetAt(dash);
  symbol.offset = {convertLengthDwg2Dgn(offset.x), convertLengthDwg2Dgn(offset.y)};
  symbol.rotation = linetype.shapeRotationAt(dash) / kDegree;
  symbol.symbolScale = symbolUnitScale(linetype, dash);
  MsLineSymbolText& text = symbol.texts.emplace_back();
  text.text = linetype.textAt(dash);
  // A size of 3 UORs is stored as 500; applySymbol divides by the same factor.
  text.height = convertLengthDwg2Dgn(symbolTextSize(*style)) * kStoredTextHeight;
  file.findElementIdForDwgId(style->objectId(), text.textStyleId);
  return Status::Ok;
}

Status setDashes(KyDbLinetypeTableRecord& linetype, const MsLineStyleDef& pattern) {
  const int count = static_cast<int>(std::min(pattern.strokes.size(), kMostDashes));
  FirstFailure result;
  // There are at least two entries, even for a single stroke: 15 strokes give 12 entries, 1 gives
  // 2.
  result.add(linetype.setNumDashes(std::max(count, 2)));
  double patternLength = 0.0;
  for (int i = 0; i < count; ++i) {
    const MsLineStroke& stroke = pattern.strokes[static_cast<std::size_t>(i)];
    double length = convertLengthDgn2Dwg(stroke.length);
    if (length < kTiny) length = 0.0;
    // The sign tells a dash from a gap. A dash of 3, a gap of 1 and a dot of no length become 3,
    // -1 and 0, with a pattern length of 4.
    result.add(linetype.setDashLengthAt(i, stroke.isDash ? length : -length));
    patternLength += length;
  }
  linetype.setPatternLength(patternLength);
  return result.status();
}

Status applySymbol(KyDbLinetypeTableRecord& linetype, const MsLineSymbol& symbol) {
  // A dash holds one text, so a symbol with several is left out without failing the linetype.
  if (symbol.isSkipped || symbol.texts.size() != 1 || symbol.texts.front().text.isEmpty()) return Status::Ok;
  const int dash = symbol.stroke;
  if (dash >= linetype.numDashes()) return Status::InvalidIndex;
  const MsLineSymbolText& text = symbol.texts.front();
  KyDbObjectId styleId;
  if (Status status = findOrCreateDwgTextStyle(styleId, text.textStyleId, text.font); failed(status)) return status;
  const KyDbOpened<KyDbTextStyleTableRecord> style(styleId, OpenMode::Read);
  if (!style) return style.status();

  KyGeVector2d offset{convertLengthDgn2Dwg(text.origin.x + symbol.offset.x),
                      convertLengthDgn2Dwg(text.origin.y + symbol.offset.y)};
  // A gap is stored as a negative length, hence the absolute value. For a stroke of 6 the offset
  // moves back by 3 for Centre, by 6 for End and not at all for Start.
  const double length = std::abs(linetype.dashLengthAt(dash));
  if (symbol.place == MsLineSymbol::Place::Centre) offset.x -= length / 2.0;
  if (symbol.place == MsLineSymbol::Place::End) offset.x -= length;
  const double height = convertLengthDgn2Dwg(text.height / kStoredTextHeight);
  FirstFailure result;
  result.add(linetype.setShapeStyleAt(dash, styleId));
  result.add(linetype.setShapeRotationAt(dash, text.rotation + symbol.rotation * kDegree));
  // Undoes symbolUnitScale: a shape scale of 2 was kept as 0.5, and with the height equal to the
  // text size, height / 0.5 / size is 2 again.
  result.add(linetype.setShapeScaleAt(dash, height / symbol.symbolScale / symbolTextSize(*style)));
  result.add(linetype.setShapeOffsetAt(dash, offset));
  result.add(linetype.setTextAt(dash, text.text));
  return result.status();
}

Status applySymbols(KyDbLinetypeTableRecord& linetype, const MsLineStyleDef& points) {
  for (const MsLineSymbol& symbol : points.symbols) {
    if (Status status = applySymbol(linetype, symbol); failed(status)) return status;
  }
  return Status::Ok;
}

Status applyPoints(KyDbLinetypeTableRecord& linetype, const MsLineStyleDef& points) {
  if (!points.baseStroke) return Status::Ok;
  const Status status = setDashes(linetype, *points.baseStroke);
  return failed(status) ? status : applySymbols(linetype, points);
}

Status applyCompound(KyDbLinetypeTableRecord& linetype, const MsLineStyleDef& compound) {
  auto partsOf = [&](Type type) {
    std::vector<const MsLineStyleDef*> parts;
    for (const auto& part : compound.parts) {
      if (part->componentType == type) parts.push_back(part.get());
    }
    return parts;
  };
  const auto patterns = partsOf(Type::Strokes);
  const auto points = partsOf(Type::Points);
  // Nested compounds or several patterns cannot be merged into one row of dashes, so the linetype
  // stays without any.
  if (!partsOf(Type::Compound).empty() || patterns.size() > 1) return Status::Ok;
  if (patterns.empty()) return points.size() == 1 ? applyPoints(linetype, *points.front()) : Status::Ok;

  if (Status status = setDashes(linetype, *patterns.front()); failed(status)) return status;
  for (const MsLineStyleDef* part : points) {
    // Stroke indexes count within the base pattern, so points on another pattern would land on the
    // wrong dashes. The test is on identity; an equal copy does not match.
    if (part->baseStroke != patterns.front()) continue;
    if (Status status = applySymbols(linetype, *part); failed(status)) return status;
  }
  return Status::Ok;
}

}  // namespace

MsLineStroke MsLineStroke::fromDash(double length) {
  if (std::abs(length) <= kTiny) return {kDotLength, true};
  // A dash of exactly kDotLength is moved to the next larger double, so that it is not taken for a
  // dot. A gap needs no such step, as isDash is false for it.
  return {length == kDotLength ? std::nextafter(length, 1.0) : std::abs(length), length > 0.0};
}

KyString makeDgnLineStyleName(const KyString& wanted, MsDatabase& file) {
  return file.legalizeLineStyleName(wanted, NameSide::Dgn).left(kLongestName);
}

// The shape style alone decides, not the text, so a compound may end up with points that hold no
// symbols.
bool hasSymbols(const KyDbLinetypeTableRecord& linetype) {
  for (int i = 0; i < linetype.numDashes(); ++i) {
    if (!linetype.shapeStyleAt(i).isNull()) return true;
  }
  return false;
}

// Calls itself for the parts of a compound, at any depth; a null component counts as one without
// symbols.
bool definesSymbols(const LsDefinition& definition) {
  struct Symbols {
    bool operator()(std::monostate) const { return false; }
    bool operator()(const std::shared_ptr<LsStrokePatternComponent>&) const { return false; }
    bool operator()(const std::shared_ptr<LsPointComponent>& points) const {
      return points && !points->symbols.empty();
    }
    bool operator()(const std::shared_ptr<LsCompoundComponent>& compound) const {
      return compound &&
             std::ranges::any_of(compound->parts, [&](const auto& part) { return std::visit(*this, part.component); });
    }
  };
  return std::visit(Symbols(), definition.GetComponent());
}

// The 1 also keeps the division by this size in applySymbol finite.
double symbolTextSize(const KyDbTextStyleTableRecord& style) {
  return style.textSize() < kTiny ? 1.0 : style.textSize();
}

// The reciprocal of the shape scale: 0.5 gives 2, and a scale near 0 counts as 1.
double symbolUnitScale(const KyDbLinetypeTableRecord& linetype, int dash) {
  const double scale = linetype.shapeScaleAt(dash);
  return std::abs(scale) < kTiny ? 1.0 : 1.0 / scale;
}

// Expects a fresh definition, as parts are appended: a second call on a linetype with symbols
// would leave two patterns, which applyCompound does not draw. After a failure handled stays
// false, though name and strokes may be set already.
Status MsLineStyleDef::fromDwgLinetype(const KyDbObject* object, std::uint64_t translatorId, bool& handled) {
  handled = false;
  MsDatabase* file = currentV8Database();
  const auto* linetype = KyDbLinetypeTableRecord::cast(object);
  if (!file || !linetype) return Status::MissingObject;
  setElementId(translatorId);
  setName(makeDgnLineStyleName(linetype->name(), *file));
  setDwgName(limitLineStyleDescription(linetype->comments(), NameSide::Dgn));

  componentType = hasSymbols(*linetype) ? Type::Compound : Type::Strokes;
  if (componentType == Type::Strokes) {
    strokes = strokesOf(*linetype);
  } else {
    MsLineStyleDef& pattern = *parts.emplace_back(std::make_unique<MsLineStyleDef>(Type::Strokes));
    MsLineStyleDef& points = *parts.emplace_back(std::make_unique<MsLineStyleDef>(Type::Points));
    pattern.strokes = strokesOf(*linetype);
    // The parts are held by pointer, so this address stays valid when the vector grows or the
    // tree's owner changes.
    points.baseStroke = &pattern;
    for (int dash = 0; dash < linetype->numDashes(); ++dash) {
      if (Status status = appendSymbol(points.symbols, *linetype, dash, *file); failed(status)) return status;
    }
  }
  handled = true;
  return Status::Ok;
}

Status MsLineStyleDef::toDwgEntity(std::unique_ptr<KyDbObject>& object) {
  if (!convertible) return Status::Ok;
  if (!currentV8Database()) return Status::MissingObject;
  auto linetype = std::make_unique<KyDbLinetypeTableRecord>();
  linetype->setComments(limitLineStyleDescription(getDwgName(), NameSide::Host));
  Status status = Status::Ok;
  if (componentType == Type::Strokes) status = setDashes(*linetype, *this);
  if (componentType == Type::Points) status = applyPoints(*linetype, *this);
  if (componentType == Type::Compound) status = applyCompound(*linetype, *this);
  // The caller's pointer is left as it was on a failure, as it is for a definition that is not
  // convertible.
  if (succeeded(status)) object = std::move(linetype);
  return status;
}
