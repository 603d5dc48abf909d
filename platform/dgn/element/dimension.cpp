#include "platform/dgn/element/dimension.h"

#include "platform/dgn/base/archive.h"
#include "platform/dgn/element/bodies.h"
#include "platform/dgn/text/text_body.h"

namespace {

bool isLinear(int kind) { return (kind >= 1 && kind <= 4) || kind == 15 || kind == 16; }
bool isAngular(int kind) { return (kind >= 5 && kind <= 10) || kind == 50 || kind == 51; }
bool isRadial(int kind) { return kind == 11 || kind == 12 || kind == 17 || kind == 18; }

struct Point {
  KyGePoint3d place;
  bool witnessVisible = true;
  bool witnessAlternate = false;
  DGN_FIELDS(place, witnessVisible, witnessAlternate)
};

struct Segment {
  std::uint32_t justification = 2;  // centred
  KyGePoint2d textOffset;
  std::vector<TextBlock> text;  // at most one
  DGN_FIELDS(justification, textOffset, text)
};

struct ProxyCell {
  DgnElementId id = 0;
  KyGePoint3d origin;
  rotMatrix matrix;
  DGN_FIELDS(id, origin, matrix)
};

struct DimensionBody final : DgnTextCarrier {
  static constexpr DgnBodyKind kKind = DgnBodyKind::Dimension;
  std::uint8_t type = 0;
  DimensionStyle style;
  std::vector<Point> points;
  std::vector<Segment> segments;  // as many as the points give
  double height = 0.0;
  rotMatrix rotation;
  bool clockwise = false;
  std::optional<ProxyCell> proxy;

  std::size_t segmentCount() const {
    if (!isLinear(type) && !isAngular(type)) return 1;
    return points.size() - std::min<std::size_t>(points.size(), isLinear(type) ? 1 : 2);
  }

  DgnBodyKind kind() const override { return kKind; }
  void archive(DgnArchive& io) override {
    io(type, style, points, segments, height, rotation, clockwise, proxy);
    segments.resize(segmentCount());
  }
  void addToRange(KyDbExtents& range) const override {
    for (const Point& point : points) range.addPoint(point.place);
  }
  KyGePoint3d transformOrigin() const override { return points.empty() ? KyGePoint3d() : points[0].place; }
  rotMatrix orientation() const override { return rotation; }

  std::vector<DgnTextPartId> partIds() const override {
    std::vector<DgnTextPartId> ids;
    for (std::uint32_t i = 0; i < segments.size(); ++i) {
      if (part({i})) ids.push_back({i});
    }
    return ids;
  }
  const TextBlock* part(DgnTextPartId id) const override {
    return id.segment < segments.size() && !segments[id.segment].text.empty() ? &segments[id.segment].text[0] : nullptr;
  }
  bool setPart(DgnTextPartId id, const TextBlock& block) override {
    if (id.segment < segments.size()) segments[id.segment].text = {block};
    return id.segment < segments.size();
  }
};

// Where a value stands in an element; null when it has no such place.
template <class Value>
Value* placeOf(const ElementHandle& handle, Value DimensionBody::*member) {
  DimensionBody* body = bodyOf<DimensionBody>(handle);
  return body ? &(body->*member) : nullptr;
}

template <class Item, class Value>
Value* placeOf(const ElementHandle& handle, std::vector<Item> DimensionBody::*list, int index, Value Item::*member) {
  std::vector<Item>* items = placeOf(handle, list);
  return items && index >= 0 && index < std::ssize(*items) ? &((*items)[static_cast<std::size_t>(index)].*member)
                                                           : nullptr;
}

template <class Value>
DgnLibraryStatus get(const Value* place, Value& value) {
  if (place) value = *place;
  return refusedUnless(place);
}

template <class Value>
DgnLibraryStatus set(Value* place, const std::type_identity_t<Value>& value) {
  if (place) *place = value;
  return refusedUnless(place);
}

}  // namespace

std::unique_ptr<DgnElementBody> makeDimensionBody() { return std::make_unique<DimensionBody>(); }

int IDimensionQuery::GetDimensionType(const ElementHandle& handle) {
  const std::uint8_t* type = placeOf(handle, &DimensionBody::type);
  return type ? *type : 0;
}

int IDimensionQuery::GetNumPoints(const ElementHandle& handle) {
  const auto* points = placeOf(handle, &DimensionBody::points);
  return points ? static_cast<int>(points->size()) : 0;
}

int IDimensionQuery::GetNumSegments(const ElementHandle& handle) {
  const auto* segments = placeOf(handle, &DimensionBody::segments);
  return segments ? static_cast<int>(segments->size()) : 0;
}

DgnLibraryStatus IDimensionQuery::ExtractPoint(const ElementHandle& handle, KyGePoint3d& point, int index) {
  return get(placeOf(handle, &DimensionBody::points, index, &Point::place), point);
}

std::shared_ptr<DimensionStyle> IDimensionQuery::GetDimensionStyle(const ElementHandle& handle) {
  const DimensionStyle* style = placeOf(handle, &DimensionBody::style);
  return style ? std::make_shared<DimensionStyle>(*style) : nullptr;
}

DgnLibraryStatus IDimensionQuery::GetHeight(const ElementHandle& handle, double& height) {
  return get(placeOf(handle, &DimensionBody::height), height);
}

DgnLibraryStatus IDimensionQuery::GetWitnessVisibility(const ElementHandle& handle, bool& visible, int point) {
  return get(placeOf(handle, &DimensionBody::points, point, &Point::witnessVisible), visible);
}

DgnLibraryStatus IDimensionQuery::GetWitnessUseAltSymbology(const ElementHandle& handle, bool& alternate, int point) {
  return get(placeOf(handle, &DimensionBody::points, point, &Point::witnessAlternate), alternate);
}

DgnLibraryStatus IDimensionQuery::GetJustification(const ElementHandle& handle, int segment,
                                                   std::uint32_t& justification) {
  return get(placeOf(handle, &DimensionBody::segments, segment, &Segment::justification), justification);
}

DgnLibraryStatus IDimensionQuery::GetTextOffset(const ElementHandle& handle, int segment, KyGePoint2d& offset) {
  return get(placeOf(handle, &DimensionBody::segments, segment, &Segment::textOffset), offset);
}

DgnLibraryStatus IDimensionQuery::GetRotationMatrix(const ElementHandle& handle, rotMatrix& rotation) {
  return get(placeOf(handle, &DimensionBody::rotation), rotation);
}

DgnLibraryStatus IDimensionQuery::GetViewRotation(const ElementHandle& handle, rotMatrix& rotation) {
  rotation = {};
  return refusedUnless(bodyOf<DimensionBody>(handle));
}

DgnLibraryStatus IDimensionQuery::GetAngularDimensionClockWiseSweep(const ElementHandle& handle, bool& clockwise) {
  return get(placeOf(handle, &DimensionBody::clockwise), clockwise);
}

bool IDimensionQuery::GetProxyCell(const ElementHandle& handle, DgnElementId& cell, KyGePoint3d& origin,
                                   rotMatrix& matrix) {
  const DimensionBody* body = bodyOf<DimensionBody>(handle);
  if (!body || !body->proxy) return false;
  cell = body->proxy->id;
  origin = body->proxy->origin;
  matrix = body->proxy->matrix;
  return true;
}

DgnLibraryStatus IDimensionEdit::InsertPoint(EditElementHandle& handle, const KyGePoint3d& point) {
  DimensionBody* body = bodyOf<DimensionBody>(handle);
  if (!body) return DgnLibraryStatus::Refused;
  body->points.push_back({point});
  body->segments.resize(body->segmentCount());
  return DgnLibraryStatus::Ok;
}

DgnLibraryStatus IDimensionEdit::SetHeight(EditElementHandle& handle, double height) {
  return set(placeOf(handle, &DimensionBody::height), height);
}

DgnLibraryStatus IDimensionEdit::SetWitnessVisibility(EditElementHandle& handle, int point, bool visible) {
  return set(placeOf(handle, &DimensionBody::points, point, &Point::witnessVisible), visible);
}

DgnLibraryStatus IDimensionEdit::SetWitnessUseAltSymbology(EditElementHandle& handle, int point, bool alternate) {
  return set(placeOf(handle, &DimensionBody::points, point, &Point::witnessAlternate), alternate);
}

DgnLibraryStatus IDimensionEdit::SetJustification(EditElementHandle& handle, int segment, std::uint32_t justification) {
  return set(placeOf(handle, &DimensionBody::segments, segment, &Segment::justification), justification);
}

DgnLibraryStatus IDimensionEdit::SetTextOffset(EditElementHandle& handle, int segment, const KyGePoint2d& offset) {
  return set(placeOf(handle, &DimensionBody::segments, segment, &Segment::textOffset), offset);
}

DgnLibraryStatus IDimensionEdit::SetRotationMatrix(EditElementHandle& handle, const rotMatrix& rotation) {
  return set(placeOf(handle, &DimensionBody::rotation), rotation);
}

DgnLibraryStatus IDimensionEdit::SetAngularDimensionClockWiseSweep(EditElementHandle& handle, bool clockwise) {
  return set(placeOf(handle, &DimensionBody::clockwise), clockwise);
}

DgnLibraryStatus IDimensionEdit::SetProxyCell(EditElementHandle& handle, DgnElementId cell, const KyGePoint3d& origin,
                                              const rotMatrix& matrix) {
  return set(placeOf(handle, &DimensionBody::proxy), ProxyCell{cell, origin, matrix});
}

DgnLibraryStatus IDimensionEdit::ApplyDimensionStyle(EditElementHandle& handle, const DimensionStyle& style) {
  return set(placeOf(handle, &DimensionBody::style), style);
}

DgnLibraryStatus DimensionHandler::CreateDimensionElement(EditElementHandle& out, const IDimCreateData& data,
                                                          std::uint8_t kind, bool is3d, DgnModelRef* model) {
  auto body = std::make_unique<DimensionBody>();
  body->type = kind;
  body->style = data.GetDimStyle();
  if (!body->style.GetTextStyleProp() && data.GetTextStyle()) body->style.SetTextStyleProp(*data.GetTextStyle());
  body->segments.resize(body->segmentCount());
  return createDgnElement(out, dgnelement::kDimension, std::move(body), is3d, model);
}

int DimensionHandler::GetTextPointNo(const ElementHandle& handle, int segment) {
  const int kind = GetDimensionType(handle);
  if (isLinear(kind)) return segment + 1;
  if (isAngular(kind)) return segment + 2;
  return isRadial(kind) ? 0 : std::max(GetNumPoints(handle) - 1, 0);
}
