// Chooses the element that a host entity becomes. The rules follow the format's limits: long vertex lists and what no
// element can say become complex elements or cells.
#include "common/curves/polylines.h"
#include "common/drawing/entity_filters.h"
#include "common/drawing/entity_kinds.h"
#include "core/geometry/entity_geometry.h"
#include "core/session/losses.h"
#include "core/session/module_state.h"
#include "core/session/options.h"
#include "core/session/session.h"
#include "core/values/tolerance.h"
#include "platform/host/annotation/db_attribute.h"
#include "platform/host/annotation/db_dimension.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_dictionary.h"
#include "platform/host/database/db_layout.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_face.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_image.h"
#include "platform/host/entities/db_mline.h"
#include "platform/host/entities/db_polyline.h"
#include "platform/host/entities/db_spline.h"
#include "platform/host/entities/db_underlay.h"
#include "text/text_conversion.h"
#include "v7/element/factories.h"
#include "v7/file/database.h"
#include "v7/geometry/line_string.h"

namespace {

namespace type = v7::type;

constexpr std::uint8_t kNone = 0;                        // the entity is not exported
constexpr std::uint8_t kReference = type::kApplication;  // of the kind that attaches a design

// An element that is closed repeats its first vertex.
bool fitsOneElement(int vertices, bool isClosed, bool is3D) {
  // A closed polyline of 100 vertices has to fit as 101, since isClosed adds one to the count.
  return static_cast<std::size_t>(vertices + isClosed) <= v7::vertexLimit(is3D);
}

// More of them do where no point has fractions.
bool fitsOneElement(const KyDbEntity& polyline, int vertices, bool isClosed, bool is3D) {
  // The vertices are read only when their number lies between the usual limit and the larger one
  // for whole units. If they cannot be read, the polyline counts as one that does not fit, and the
  // callers choose a complex element for it.
  std::vector<KyGePoint3d> points;
  bool isTaken;
  if (fitsOneElement(vertices, isClosed, is3D)) return true;
  if (static_cast<std::size_t>(vertices + isClosed) > v7::kWholeVertexLimit) return false;
  if (failed(getPolylineVertices(polyline, isTaken, points))) return false;
  // The test has to see the coordinates that toDgnPoint gives for the design, not those of the
  // drawing, so the conversion comes first.
  for (KyGePoint3d& point : points) point = toDgnPoint(point, is3D);
  return lieOnWholeUnits<KyGePoint3d>(points);
}

// The number of poles alone decides: up to the limit for the dimension it is one curve, with one
// pole more a cell. createFromDwgEntity records such a cell as a loss.
std::uint8_t splineType(int poles, bool is3D) {
  return static_cast<std::size_t>(poles) <= v7::poleLimit(is3D) ? type::kBSplineCurve : type::kCell;
}

// Where isStraightSpline holds, the control points are counted as the vertices of an open line
// string, so the pole limit does not apply and no closing vertex is added.
std::uint8_t splineEntityType(const KyDbSpline& spline, bool is3D) {
  const int points = spline.numControlPoints();
  if (!isStraightSpline(spline)) return splineType(points, is3D);
  return fitsOneElement(spline, points, false, is3D) ? type::kLineString : type::kComplexChain;
}

std::uint8_t polylineType(const KyDbPolyline& polyline, bool is3D) {
  const int vertices = polyline.numVerts();
  // A bulge is an arc, which neither a shape nor a line string can hold. It is asked for first, so
  // the vertices of a polyline with bulges are not read here.
  const bool simple = !polyline.hasBulges() && fitsOneElement(polyline, vertices, polyline.isClosed(), is3D);
  if (isOutline(polyline, polyline.hasBulges()))
    return simple && hasEvenWidth(polyline) ? type::kShape : type::kComplexShape;
  // One line string keeps only a width at its start and one at its end. Two vertices with the
  // widths 0 and 5 therefore still fit, while three with 0, 5 and 5 need a chain. A shape gets no
  // such exception: it needs an even width.
  const bool hasOneTaper = hasEvenWidth(polyline) || vertices <= 2;
  return simple && hasOneTaper ? type::kLineString : type::kComplexChain;
}

std::uint8_t polyline2dType(const KyDb2dPolyline& polyline, bool is3D) {
  const std::optional<MsPolylineSurvey> survey = surveyPolyline(polyline);
  if (!survey) return kNone;
  const Polyline2dType kind = polyline.polyType();
  // These two kinds go by their spline control points. Any other kind but Simple fails the test
  // for plain below and becomes a complex element.
  if (kind == Polyline2dType::Quadratic || kind == Polyline2dType::Cubic)
    return splineType(survey->splineControls, is3D);
  // Here the count alone is checked, with the overload that does not look at the points, so the
  // larger limit for whole units does not come into play.
  const bool plain = kind == Polyline2dType::Simple && !survey->hasBulges && !survey->hasTaper &&
                     !survey->hasWidthStep && fitsOneElement(survey->vertices, polyline.isClosed(), is3D);
  if (isOutline(polyline, survey->hasBulges)) return plain ? type::kShape : type::kComplexShape;
  return plain ? type::kLineString : type::kComplexChain;
}

std::uint8_t polyline3dType(const KyDb3dPolyline& polyline, bool is3D) {
  const std::optional<MsPolylineSurvey> survey = surveyPolyline(polyline);
  if (!survey) return kNone;
  // Unlike in 2D, each kind other than Simple is taken for a spline here.
  if (polyline.polyType() != Polyline3dType::Simple) return splineType(survey->splineControls, is3D);
  const bool fits = fitsOneElement(polyline, survey->vertices, polyline.isClosed(), is3D);
  if (isOutline(polyline, false)) return fits ? type::kShape : type::kComplexShape;
  return fits ? type::kLineString : type::kComplexChain;
}

std::uint8_t mlineType(const KyDbMline& mline, bool) {
  // The style is needed for its number of lines; a multiline whose style cannot be opened is not
  // exported.
  KyDbOpened<KyDbMlineStyle> style(mline.style(), OpenMode::Read);
  if (!style) return kNone;
  // closedMline counts as one here, for the first vertex that is repeated at the end.
  const int vertices = mline.numVertices() + mline.closedMline();
  return style->numElements() <= v7::kMLineLineLimit && vertices <= v7::kMLineVertexLimit ? type::kMLine : type::kCell;
}

std::uint8_t wipeoutType(const KyDbWipeout& wipeout, bool is3D) {
  KyArray<KyGePoint3d> outline;
  if (!isImageModuleAvailable() || failed(wipeout.outline(outline))) return kNone;
  // An outline that already ends where it began is counted as it stands, any other needs one
  // vertex more. Four corners without a repeat count as five, and so do five points with one. The
  // check for an empty outline keeps the index below from becoming -1.
  const bool isOpen = !outline.isEmpty() && outline[0] != outline[outline.length() - 1];
  return fitsOneElement(outline.length(), isOpen, is3D) ? type::kShape : type::kComplexShape;
}

template <std::uint8_t elementType>
std::uint8_t always(const KyDbObject&, bool) {
  return elementType;
}

using Choose = std::uint8_t (*)(const KyDbObject& object, bool is3D);
// The table holds plain function pointers of one signature, so a lambda without captures wraps the
// chooser and casts back to T. The cast holds because the table is searched by the exact class of
// the object; an entry must therefore pair a class with a chooser for that same class.
template <class T, std::uint8_t (*choose)(const T&, bool)>
std::pair<const KyRxClass* const, Choose> rule() {
  return {&T::s_class, [](const KyDbObject& object, bool is3D) { return choose(static_cast<const T&>(object), is3D); }};
}
template <class T, std::uint8_t elementType>
std::pair<const KyRxClass* const, Choose> rule() {
  return {&T::s_class, always<elementType>};
}

// The type numbers of elementTypeOf are used as they are except that of a reference, which in this
// version is an application element.
template <class T>
std::uint8_t asInBothVersions(const T& entity, bool) {
  const std::uint8_t chosen = elementTypeOf(entity);
  return chosen == dgntype::kReference ? kReference : chosen;
}
template <class T>
std::pair<const KyRxClass* const, Choose> rule() {
  return rule<T, asInBothVersions<T>>();
}

// By exact class. Everything else becomes a cell of what it draws.
const std::unordered_map<const KyRxClass*, Choose>& rules() {
  // Built on the first call and kept. A class derived from a listed one is not found through its
  // base, so it needs an entry of its own if a cell is not wanted.
  static const std::unordered_map<const KyRxClass*, Choose> rules{
      rule<KyDbLine, type::kLine>(),
      rule<KyDbRay, type::kLine>(),
      rule<KyDbXline, type::kLine>(),
      rule<KyDbArc, type::kArc>(),
      rule<KyDbCircle, type::kEllipse>(),
      rule<KyDbEllipse>(),
      rule<KyDbSpline, splineEntityType>(),
      rule<KyDbPolyline, polylineType>(),
      rule<KyDb2dPolyline, polyline2dType>(),
      rule<KyDb3dPolyline, polyline3dType>(),
      rule<KyDbBlockReference>(),
      rule<KyDbMInsertBlock>(),
      rule<KyDbDgnReference, kReference>(),
      rule<KyDbViewport>(),
      rule<KyDbRasterImage, type::kRasterReference>(),
      rule<KyDbWipeout, wipeoutType>(),
      rule<KyDbMline, mlineType>(),
      rule<KyDbMText, type::kTextNode>(),
      rule<KyDbText>(),
      rule<KyDbAttributeDefinition, type::kTag>(),
      rule<KyDbSolid, type::kShape>(),
      rule<KyDbTrace, type::kShape>(),
      rule<KyDbPoint, type::kSharedCell>(),  // of the cell that shows how the drawing marks points
  };
  return rules;
}

// A straight entity becomes a line or a line string of two vertices, as the export options say.
bool isStraightExport(const KyDbEntity& entity) {
  // A line without end is ruled out before its shape is looked at, as it has no two end points to
  // make vertices of. Outside an export conversion the answer is false for everything, and the
  // type comes from the table.
  const bool endless = KyDbUnboundedLine::cast(&entity) != nullptr;
  return !endless && isExportConversion() && isStraightLineEntity(&entity);
}

bool isPatternHatch(const KyDbEntity& entity) {
  const auto* hatch = KyDbHatch::cast(&entity);
  return hatch && !hatch->isSolidFill() && !hatch->isGradient();
}

// An image can also be switched off by its own display option while its visibility still says that
// it shows.
bool isHidden(const KyDbEntity& entity) {
  const auto* image = KyDbRasterImage::cast(&entity);
  return entity.visibility() == Visibility::Invisible || (image && !image->displayOption(ImageOption::Show));
}

// The fold tries the kinds in turn and stops at the first that matches with a thickness beyond
// kTiny. The sign does not matter: -3 counts like 3. An object of none of the kinds gives false.
template <class... Kinds>
bool hasThickness(const KyDbObject& object) {
  return (... || (Kinds::cast(&object) && std::abs(static_cast<const Kinds&>(object).thickness()) > kTiny));
}

}  // namespace

// Serves both as the gate of the export and as the test handed to recordLostEntity, so that what
// is exported and what is reported as lost follow one rule.
bool v7::takes(const KyDbEntity& entity) { return rules().contains(entity.isA()) || canBecomeCell(entity); }

// The special cases come before the table because they override it: a polyline that is one
// straight line, for example, becomes what the export option says and not what polylineType would
// choose. An object that is no entity skips them and gets its table entry or a cell.
std::uint8_t elementTypeForEntity(const KyDbObject& object, bool is3D) {
  if (const KyDbEntity* entity = KyDbEntity::cast(&object)) {
    if (!v7::takes(*entity)) return kNone;
    if (isHidden(*entity)) {  // only an attachment can be there without showing
      const auto* reference = KyDbBlockReference::cast(entity);
      return reference && elementTypeOf(*reference) == dgntype::kReference ? kReference : kNone;
    }
    const MsV7Database* file = currentV7Database();
    // A point on the Defpoints layer becomes a line instead of the shared cell of the table. To
    // know that layer takes a current file; without one the point goes by the table.
    if (entity->isA() == KyDbPoint::desc() && file && entity->layer() == file->getDefpointsLayerId())
      return type::kLine;
    if (isStraightExport(*entity)) return getExportOptionFlag() ? type::kLine : type::kLineString;
  }
  const auto rule = rules().find(object.isA());
  return rule == rules().end() ? type::kCell : rule->second(object, is3D);
}

void recordLostV7Entity(const KyDbEntity& entity) {
  // An entity of a kind that is taken is lost only for being hidden, so that is the reason
  // recorded. This comes before the test for pattern hatches, so a hidden one is still reported.
  // Hidden viewports go on to the general report.
  if (isHidden(entity) && entity.isA() != KyDbViewport::desc() && v7::takes(entity))
    return recordLoss(MsLoss::InvisibleEntity, entity);
  if (isPatternHatch(entity)) return;  // no line of its pattern meets the area
  recordLostEntity(entity, v7::takes);
}

// Returns an element of the right class with nothing but its header values chosen; the contents of
// the entity are not copied here. Null means that there was no object or that it is not exported,
// and then no loss is recorded here either. The losses below do not stop the export.
std::unique_ptr<MsV7Element> MsV7Element::createFromDwgEntity(const KyDbObject* object, bool is3D) {
  const std::uint8_t chosen = object ? elementTypeForEntity(*object, is3D) : kNone;
  if (chosen == kNone) return nullptr;
  // The choosers for splines and for 2D and 3D polylines answer with a cell only through
  // splineType, so a cell here stands for more poles than one curve can hold.
  if (chosen == type::kCell && (KyDbSpline::cast(object) || KyDbVertexPolyline::cast(object)))
    recordLoss(MsLoss::LongSpline, *object);
  if (hasThickness<KyDbLine, KyDbCircle, KyDbArc, KyDbPolyline, KyDb2dPolyline, KyDbFilledCorners, KyDbText>(*object))
    recordLoss(MsLoss::Thickness, *object);
  // No rule names dimensions, so they are exported as what they draw.
  if (KyDbDimension::cast(object)) recordLoss(MsLoss::DrawnOut);
  recordLostTransparency(*object);
  MsV7ElementHeaderPeek peek;
  peek.type = chosen;
  // The type is shared with other application elements; only the level tells createFromHeader that
  // this one attaches a design.
  if (chosen == kReference) peek.level = v7::application::kReference;
  return createFromHeader(peek, is3D);
}
