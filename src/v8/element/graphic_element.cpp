// The graphic base on the side of the file: display header, range, thickness and line-style modifiers.
#include "v8/element/graphic_element.h"

#include <algorithm>

#include "core/design/color_table.h"
#include "platform/dgn/element/cells.h"
#include "platform/dgn/element/curves.h"
#include "v8/element/area_fill_io.h"
#include "v8/element/element_extras.h"
#include "v8/element/linkage.h"
#include "v8/element/linkage_fields.h"
#include "v8/element/properties_query.h"

namespace {

using Modifiers = MsLineStyleModifiers;

// Nearly every element of a file has modifiers that hold no value. Those are shared.
constexpr std::array<Modifiers, 3> kSharedModifiers{
    {{.flags = 0}, {}, {.flags = Modifiers::kAbsoluteWidths | Modifiers::kModeOff}}};

// Written with the name and checked when it is read back: readExtraData passes over a string with
// another code.
constexpr std::uint32_t kPatternNameCode = 38;
// Two limited coordinates differ by at most 2^62, which still fits in 64 signed bits. A limit of
// 2^63 - 1 would let the extent overflow.
constexpr std::int64_t kFarthest = std::int64_t{1} << 61;

std::int64_t limited(std::int64_t coordinate) { return std::clamp(coordinate, -kFarthest, kFarthest); }
std::int64_t limited(double coordinate) {
  const auto farthest = static_cast<double>(kFarthest);
  // NaN is handled first because clamp would let it through, and casting it to an integer is
  // undefined. The limit is a power of two, so the double holds it exactly.
  return std::isnan(coordinate) ? 0 : static_cast<std::int64_t>(std::clamp(coordinate, -farthest, farthest));
}

// In the order of MsLineStyleModifiers::kValues.
constexpr std::array kParamValues{&LineStyleParams::scale,        &LineStyleParams::dashScale,
                                  &LineStyleParams::gapScale,     &LineStyleParams::startWidth,
                                  &LineStyleParams::endWidth,     &LineStyleParams::phaseDistance,
                                  &LineStyleParams::phaseFraction};

// The flags are copied whole, but a value just when its flag is set; the others keep the defaults
// of the record.
Modifiers fromLineStyleParams(const LineStyleParams& params) {
  Modifiers record;
  record.flags = params.modifiers;
  // The same index serves both tables, so a value added to one needs its counterpart at the same
  // place in the other.
  for (std::size_t i = 0; i < kParamValues.size(); ++i) {
    const Modifiers::Value& value = Modifiers::kValues[i];
    if (record.has(value.flag)) record.*value.member = params.*kParamValues[i];
  }
  if (record.has(Modifiers::kRotation)) {
    MsQuaternion rotation;
    rotation.setFromRotMatrix(params.rotation.form);
    record.rotation = {rotation[0], rotation[1], rotation[2], rotation[3]};
  }
  return record;
}

LineStyleParams toLineStyleParams(const Modifiers& record) {
  LineStyleParams params;
  params.modifiers = record.flags;
  // All values are copied here, set or not; params.modifiers tells which of them count.
  for (std::size_t i = 0; i < kParamValues.size(); ++i) params.*kParamValues[i] = record.*Modifiers::kValues[i].member;
  if (record.has(Modifiers::kRotation)) {
    const auto [w, x, y, z] = record.rotation;
    MsQuaternion(w, x, y, z).toRotMatrix(params.rotation.form);
    params.rotation.Transpose();  // a quaternion gives back the transpose of the matrix that it was made of
  }
  return params;
}

// Reading and writing share this one function, so the two layouts cannot drift apart. The flags
// must go first: when reading, they decide which fields follow.
template <class Io, class Record>
void modifierFields(Io& io, Record& record) {
  io(record.flags);
  for (const Modifiers::Value& value : Modifiers::kValues) {
    if (record.has(value.flag)) io(record.*value.member);
  }
  if (record.has(Modifiers::kRotation)) io(record.rotation);
}

bool holdsValues(const Modifiers* record) {
  const auto isThere = [record](const Modifiers::Value& value) { return record->has(value.flag); };
  // The null test has to stay in front, since the lambda dereferences the record. Flags such as
  // kModeOff alone do not count as a value.
  return record && (record->has(Modifiers::kRotation) || std::ranges::any_of(Modifiers::kValues, isThere));
}

Status readModifierLinkage(MsByteStream& stream, Modifiers& record) {
  MsLinkageReader reader(stream);
  modifierFields(reader, record);
  return reader.status();
}

Status appendModifierLinkage(EditElementHandle& handle, const Modifiers& record) {
  MsByteStream body(MsByteStream::Write);
  MsLinkageWriter writer(body);
  modifierFields(writer, record);
  // This closing zero is not among the shared fields, and readModifierLinkage stops before it.
  writer(std::uint64_t{0});
  if (failed(writer.status())) return writer.status();
  return MsElement::appendUserDataLinkage(handle, dgnlinkage::kLineStyleModifiers, body);
}

// Leaves width untouched when it returns false. Absolute widths are taken without scale or
// conversion, and a negative one becomes 0. Otherwise a stored 5 with a scale of 2 goes into the
// conversion as 10.
bool widthOf(const Modifiers* record, Modifiers::Flag flag, double Modifiers::*member, double& width) {
  if (!record || !record->has(flag)) return false;
  const double stored = record->*member;
  const double scale = record->has(Modifiers::kScale) ? record->scale : 1.0;
  width = record->has(Modifiers::kAbsoluteWidths) ? std::max(0.0, stored) : convertWidthToMaster(stored * scale);
  return true;
}

}  // namespace

// ---- Range

MsElementRange MsElementRange::between(const KyGePoint3d& low, const KyGePoint3d& high) {
  // The extent is the difference of the limited whole numbers, not of the doubles: x from 0.7 to
  // 10.9 gives low 0 and extent 10.
  const std::array<std::int64_t, 3> from{limited(low.x), limited(low.y), limited(low.z)};
  return {from, {limited(high.x) - from[0], limited(high.y) - from[1], limited(high.z) - from[2]}};
}

MsElementRange MsElementRange::around(std::span<const KyGePoint3d> points) {
  // Starting from the first point keeps the origin out of the box unless a point lies there.
  KyGePoint3d low = points.empty() ? KyGePoint3d() : points.front(), high = low;
  for (const KyGePoint3d& point : points) {
    low = {std::min(low.x, point.x), std::min(low.y, point.y), std::min(low.z, point.z)};
    high = {std::max(high.x, point.x), std::max(high.y, point.y), std::max(high.z, point.z)};
  }
  return between(low, high);
}

KyGePoint3d MsElementRange::lowPoint() const {
  return {static_cast<double>(low[0]), static_cast<double>(low[1]), static_cast<double>(low[2])};
}

KyGePoint3d MsElementRange::highPoint() const {
  // The sums are put in as the low of a temporary range just to reuse its conversion to doubles.
  return MsElementRange{{low[0] + extent[0], low[1] + extent[1], low[2] + extent[2]}}.lowPoint();
}

// Uses the ranges the children hold at that moment and does not work them out, so theirs have to
// be right first. Children from 100 to 200 and from 150 to 400 give low 100 and extent 300.
void MsGrElement::getRange() {
  std::array<std::int64_t, 3> low{}, high{};
  bool isFirst = true;
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    const MsGrElement* child = cast(getChild(i));
    if (!child || !child->isGraphic() || !child->countsForRange()) continue;
    for (std::size_t axis = 0; axis < 3; ++axis) {
      const std::int64_t from = child->m_range.low[axis], to = from + child->m_range.extent[axis];
      // The first child that counts replaces the zeros; taking the minimum with them would pull
      // the origin into the range. Without such a child all stays 0.
      low[axis] = isFirst ? from : std::min(low[axis], from);
      high[axis] = isFirst ? to : std::max(high[axis], to);
    }
    isFirst = false;
  }
  m_range = {low, {high[0] - low[0], high[1] - low[1], high[2] - low[2]}};
}

// ---- What few elements have

MsGrElement::MsGrElement(std::uint32_t type, bool is3d) : MsElement(type) {
  m_graphic = true;
  // cast() goes by this flag, so it may be set just for objects that really are a MsGrElement.
  m_hasDisplayHeader = true;
  set3d(is3d);
}

bool MsGrElement::getStartPoint(KyGePoint3d&) const { return false; }
bool MsGrElement::getEndPoint(KyGePoint3d&) const { return false; }

bool MsGrElement::getThickness(double& thickness) const {
  if (!m_extras || !m_extras->thickness) return false;
  thickness = *m_extras->thickness;
  return true;
}
void MsGrElement::setThickness(double thickness) { extras().thickness = thickness; }

// The element's own record goes before the shared one. The shared number is the index plus one, so
// that 0 can mean none.
const Modifiers* MsGrElement::getModifiers() const {
  if (m_extras && m_extras->modifiers) return &*m_extras->modifiers;
  return m_sharedModifiers ? &kSharedModifiers[m_sharedModifiers - 1u] : nullptr;
}

// The shared records are constant and serve many elements, so the present one is copied into the
// extras before a caller may change it.
Modifiers& MsGrElement::modifiers() {
  const Modifiers* present = getModifiers();
  std::optional<Modifiers>& own = extras().modifiers;
  if (!own) own = present ? *present : Modifiers();
  return *own;
}

void MsGrElement::setModifiers(const Modifiers& record) {
  // Comparing flags is enough, because a value without its flag is not read.
  const auto shared = std::ranges::find(kSharedModifiers, record.flags, &Modifiers::flags);
  if (shared == kSharedModifiers.end()) {
    extras().modifiers = record;
    return;
  }
  // An own record left here would hide the shared one from getModifiers.
  if (m_extras) m_extras->modifiers.reset();
  m_sharedModifiers = static_cast<std::uint8_t>(shared - kSharedModifiers.begin() + 1);
}

void MsGrElement::setDashesRunOn() {
  // Works on a copy and not through modifiers(), so that the result can still end up as a shared
  // record. An element with just kAbsoluteWidths gets the third one.
  Modifiers record = getModifiers() ? *getModifiers() : Modifiers();
  record.flags |= Modifiers::kModeOff;
  setModifiers(record);
}

bool MsGrElement::getStartWidth(double& width) const {
  return widthOf(getModifiers(), Modifiers::kStartWidth, &Modifiers::startWidth, width);
}
bool MsGrElement::getEndWidth(double& width) const {
  return widthOf(getModifiers(), Modifiers::kEndWidth, &Modifiers::endWidth, width);
}
void MsGrElement::setStartWidth(double width) {
  modifiers().startWidth = width;
  // Without the flag getStartWidth would report no width, and the value would not be written
  // either.
  modifiers().flags |= Modifiers::kStartWidth;
}
void MsGrElement::setEndWidth(double width) {
  modifiers().endWidth = width;
  modifiers().flags |= Modifiers::kEndWidth;
}

bool MsGrElement::getLineStyleRotation(std::array<double, 4>& quaternion) const {
  const Modifiers* record = getModifiers();
  if (!record || !record->has(Modifiers::kRotation)) return false;
  quaternion = record->rotation;
  return true;
}

void MsGrElement::takeLooks(const MsGrElement& from) {
  setLevelId(from.getLevelId());
  setElementClass(from.getElementClass());
  setInvisible(from.isInvisible());
  m_color = from.m_color;
  m_lineStyle = from.m_lineStyle;
  m_weight = from.m_weight;
  m_priority = from.m_priority;
  // When the other element has no modifiers, those already here stay.
  if (const Modifiers* record = from.getModifiers()) setModifiers(*record);
}

MsAreaFill* MsGrElement::getAreaFill() const { return m_extras ? m_extras->fill.get() : nullptr; }

bool MsGrElement::showsOutline() const {
  const MsAreaFill* fill = getAreaFill();
  // The outline is left out just when the colour is the background's and the fill is a mask.
  return m_color != kBackgroundColor || !fill || !fill->isMask();
}

MsAreaFill& MsGrElement::getOrCreateAreaFill() {
  if (!getAreaFill()) extras().fill = std::make_unique<MsAreaFill>();
  return *m_extras->fill;
}

void MsGrElement::removeAreaFill() {
  if (m_extras) m_extras->fill.reset();
}

// Seeds are added to those the fill already has. A region without seeds succeeds and makes no
// fill.
Status MsGrElement::readAssocRegionSeeds(const ElementHandle& handle) {
  if (!handle.IsValid()) return Status::MissingObject;
  const auto* region = handlerAs<IAssocRegionQuery>(handle);
  std::vector<KyGePoint3d> seeds;
  if (!region || failed(region->GetSeedPoints(handle, seeds))) return Status::InvalidInput;
  for (const KyGePoint3d& seed : seeds) getOrCreateAreaFill().seedPoints.push_back(seed);
  return Status::Ok;
}

// The span looks into the fill's own list, so it must not be kept across removeAreaFill or the
// adding of seeds.
std::span<const KyGePoint3d> MsGrElement::getSeedPoints() const {
  const MsAreaFill* fill = getAreaFill();
  return fill ? fill->seedPoints : std::span<const KyGePoint3d>();
}

// ---- Reading and writing

Status MsGrElement::fromElement(const ElementHandle& handle) {
  if (!handle.IsValid()) return Status::InvalidInput;
  const DgnDisplayHeader& header = handle.GetElementData()->display;
  m_graphicGroup = header.graphicGroup;
  m_priority = header.priority;
  m_properties = header.properties;
  m_lineStyle = header.lineStyle;
  m_weight = header.weight;
  m_color = header.color;
  for (std::size_t axis = 0; axis < 3; ++axis) {
    m_range.low[axis] = limited(header.rangeLow[axis]);
    // The low has to be limited first, as the extent is measured from it.
    m_range.extent[axis] = limited(header.rangeHigh[axis]) - m_range.low[axis];
  }

  ElementPropertiesQuery query;
  PropertyContext::QueryElementProperties(handle, query);
  if (const auto& thickness = query.thicknesses.first()) setThickness(*thickness);
  // These come before the base class reads the element, so that modifiers found here take
  // precedence over the linkage in readExtraData.
  if (const auto& params = query.lineStyleParams.first()) setModifiers(fromLineStyleParams(*params));

  if (Status status = MsElement::fromElement(handle); failed(status)) return status;
  readAreaFill(handle, *this);
  return Status::Ok;
}

Status MsGrElement::readExtraData(MsByteStream& stream, std::uint16_t linkageId) {
  if (linkageId == dgnlinkage::kLineStyleModifiers && !holdsValues(getModifiers())) {  // a curve has them already
    Modifiers record;
    // A linkage that cannot be read, or holds no value, is dropped without failing the element.
    if (succeeded(readModifierLinkage(stream, record)) && holdsValues(&record)) setModifiers(record);
    return Status::Ok;
  }
  if (linkageId != dgnlinkage::kPatternName) return Status::Ok;
  KyString name;
  std::uint32_t code = 0;
  if (Status status = readCodedString(stream, name, code); failed(status)) return status;
  MsAreaFill* fill = getAreaFill();
  // The name belongs to a fill; without one it is passed over, and no fill is made for it.
  if (code != kPatternNameCode || !fill) return Status::Ok;
  const std::size_t comma = name.find(L",");  // a description may follow
  // "BRICK, red" becomes "BRICK". A name that starts with a comma is kept whole, since cutting
  // would leave nothing.
  fill->patternName = comma == 0 || comma == KyString::npos ? name : name.left(comma);
  fill->hasHatchDefinition = true;
  return Status::Ok;
}

Status MsGrElement::toElement(EditElementHandle& handle) {
  if (!handle.IsValid()) return Status::InvalidInput;
  if (const std::uint16_t properties = m_properties & (kInvisible | kClass); properties || m_graphicGroup) {
    DgnDisplayHeader header = handle.GetDisplayHeader();
    // Bits are just added: a class or invisible bit that the header already has is not cleared
    // here.
    header.properties |= properties;
    header.graphicGroup = m_graphicGroup;
    handle.SetDisplayHeader(header);
  }

  ElementPropertiesSetter setter;
  if (double thickness = 0.0; getThickness(thickness)) setter.SetThickness(thickness);
  const Modifiers* record = getModifiers();
  const LineStyleParams params = toLineStyleParams(record ? *record : Modifiers());
  // The setter gets the address of params, which therefore stays alive until Apply below. Elements
  // that are no curve path get the style number alone.
  setter.SetLineStyle(m_lineStyle, handlerAs<ICurvePathQuery>(handle) ? &params : nullptr);
  if (getType() != dgntype::kTextNode) setter.SetColor(m_color);  // its runs have their own
  setter.SetWeight(m_weight);
  setter.SetLevel(m_levelId);
  setter.SetDisplayPriority(m_priority);
  setter.Apply(handle);

  if (Status status = MsElement::toElement(handle); failed(status)) return status;
  const MsAreaFill* fill = getAreaFill();
  // The fill is written last, onto the element that the setter and the base class have completed.
  return fill ? writeAreaFill(handle, *fill) : Status::Ok;
}

Status MsGrElement::writeExtraData(EditElementHandle& handle) {
  if (Status status = MsElement::writeExtraData(handle); failed(status)) return status;
  // Records with flags alone are written too, though readExtraData does not take those back from
  // the linkage.
  if (const Modifiers* record = getModifiers()) {
    if (Status status = appendModifierLinkage(handle, *record); failed(status)) return status;
  }
  const MsAreaFill* fill = getAreaFill();
  // A fill without a name needs no linkage of its own.
  if (!fill || fill->patternName.isEmpty()) return Status::Ok;
  MsByteStream body(MsByteStream::Write);
  if (Status status = writeCodedString(body, fill->patternName, kPatternNameCode); failed(status)) return status;
  return appendUserDataLinkage(handle, dgnlinkage::kPatternName, body);
}
