// Chooses the wrapper that a host entity becomes. Long vertex lists and what no element can say become complex elements
// or cells.
#include <unordered_map>

#include "common/curves/polylines.h"
#include "common/dimensions/leader_lines.h"
#include "common/drawing/entity_filters.h"
#include "common/drawing/entity_kinds.h"
#include "core/session/module_state.h"
#include "platform/dgn/element/curves.h"
#include "platform/host/annotation/db_attribute.h"
#include "platform/host/annotation/db_dimension.h"
#include "platform/host/annotation/db_leader.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/database/db_dictionary.h"
#include "platform/host/database/db_layout.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_face.h"
#include "platform/host/entities/db_image.h"
#include "platform/host/entities/db_mline.h"
#include "platform/host/entities/db_polyline.h"
#include "platform/host/entities/db_spline.h"
#include "platform/host/entities/db_underlay.h"
#include "text/text_conversion.h"
#include "v8/element/factories.h"
#include "v8/file/database.h"

namespace {

using namespace dgntype;
using Type = std::uint32_t;

constexpr Type kNone = 0;  // the entity is not exported
// A multiline style of 16 elements still becomes a multiline, one of 17 a cell.
constexpr int kMostProfiles = 16;

// A shape holds its first vertex once more.
Type typeOfPath(const KyDbCurve& polyline, bool hasBulges, bool isPlain, int vertices) {
  // The repeated first vertex counts towards the limit: an open path of exactly kMaxDgnVertices
  // vertices still fits, a closed one of the same length has one too many and turns complex.
  const bool fits = isPlain && vertices + polyline.isClosed() <= static_cast<int>(kMaxDgnVertices);
  // isOutline alone decides between the closed and the open kinds. Length and plainness only
  // choose between the simple and the complex form of each.
  if (isOutline(polyline, hasBulges)) return fits ? kShape : kComplexShape;
  return fits ? kLineString : kComplexChain;
}

Type polylineType(const KyDbPolyline& polyline) {
  const bool hasBulges = polyline.hasBulges();
  // Bulges rule out a simple element at once, so the width is looked at only where there are none.
  return typeOfPath(polyline, hasBulges, !hasBulges && hasEvenWidth(polyline), polyline.numVerts());
}

Type polyline2dType(const KyDb2dPolyline& polyline) {
  const Polyline2dType kind = polyline.polyType();
  // Splined polylines leave before the survey, so neither their vertex count nor their widths
  // matter here.
  if (kind == Polyline2dType::Quadratic || kind == Polyline2dType::Cubic) return kBSplineCurve;
  const std::optional<MsPolylineSurvey> survey = surveyPolyline(polyline);
  if (!survey) return kNone;
  // The kind has to be Simple as well: a polyline of another kind turns complex even if the survey
  // finds neither bulges nor widths that change.
  const bool isPlain =
      kind == Polyline2dType::Simple && !survey->hasBulges && !survey->hasTaper && !survey->hasWidthStep;
  return typeOfPath(polyline, survey->hasBulges, isPlain, survey->vertices);
}

Type polyline3dType(const KyDb3dPolyline& polyline) {
  if (polyline.polyType() != Polyline3dType::Simple) return kBSplineCurve;
  const std::optional<MsPolylineSurvey> survey = surveyPolyline(polyline);
  // There are no bulges or widths to weigh here, so a surveyed polyline is plain and only its
  // length can make it complex.
  return survey ? typeOfPath(polyline, false, true, survey->vertices) : kNone;
}

Type splineType(const KyDbSpline& spline) {
  // The count is tested first: a straight spline with too many control points stays a B-spline
  // curve, since a line string could not hold them.
  const bool fits = spline.numControlPoints() <= static_cast<int>(kMaxDgnVertices);
  return fits && isStraightSpline(spline) ? kLineString : kBSplineCurve;
}

Type pointType(const KyDbPoint& point) {
  const MsDatabase* file = currentV8Database();
  const KyDbObjectId definitionPoints = file ? file->getDefpointsLayerId() : KyDbObjectId();
  // Without a current file the layer id stays null. The null test then sends the point to the
  // shared cells, instead of letting two null ids pass for a match.
  return !definitionPoints.isNull() && point.layer() == definitionPoints ? kLine : kSharedCell;
}

Type mtextType(const KyDbMText& text) {
  KyDbObjectId leader;
  // Only the answer matters here, the leader that was found is dropped. A text with a leader needs
  // a cell to hold both.
  return findAttachedLeader(text, leader) ? kCell : kTextNode;
}

Type mlineType(const KyDbMline& mline) {
  KyDbOpened<KyDbMlineStyle> style(mline.style(), OpenMode::Read);
  // The number of profiles is known to the style alone, so a multiline whose style cannot be
  // opened is not exported.
  if (!style) return kNone;
  return style->numElements() <= kMostProfiles ? kMLine : kCell;
}

// The block holds the drawn picture of a dimension. One without it is left out.
Type dimensionType(const KyDbDimension& dimension) { return dimension.block().isNull() ? kNone : kDimension; }

Type wipeoutType(const KyDbWipeout&) { return isImageModuleAvailable() ? kShape : kNone; }

using Choose = Type (*)(const KyDbObject& object);
// The choice is either a fixed element type or a function that looks at the entity, told apart
// while compiling. The lambda captures nothing, which is what lets it become a plain function
// pointer. Its cast is unchecked and relies on the lookup by exact class: a rule must be reached
// only with an object of its own T.
template <class T, auto choice>
std::pair<const KyRxClass* const, Choose> rule() {
  return {&T::s_class, [](const KyDbObject& object) -> Type {
            if constexpr (std::is_integral_v<decltype(choice)>) {
              return choice;
            } else {
              return choice(static_cast<const T&>(object));
            }
          }};
}

// Chosen when no second argument is given. The overload of elementTypeOf for T then decides.
template <class T>
std::pair<const KyRxClass* const, Choose> rule() {  // as in both versions
  return {&T::s_class, [](const KyDbObject& object) -> Type { return elementTypeOf(static_cast<const T&>(object)); }};
}

// By exact class. Every other entity that is exported at all becomes a cell.
const std::unordered_map<const KyRxClass*, Choose>& rules() {
  // Filled at the first call and not changed afterwards. The keys are the addresses of the class
  // descriptors, so a class can have one rule only.
  static const std::unordered_map<const KyRxClass*, Choose> rules{
      rule<KyDbLine, kLine>(),
      rule<KyDbXline, kLine>(),
      rule<KyDbRay, kLine>(),
      rule<KyDbPoint, pointType>(),
      rule<KyDbCircle, kEllipse>(),
      rule<KyDbArc, kArc>(),
      rule<KyDbEllipse>(),
      rule<KyDbSolid, kShape>(),
      rule<KyDbTrace, kShape>(),
      rule<KyDbWipeout, wipeoutType>(),
      rule<KyDbPolyline, polylineType>(),
      rule<KyDb2dPolyline, polyline2dType>(),
      rule<KyDb3dPolyline, polyline3dType>(),
      rule<KyDbSpline, splineType>(),
      rule<KyDbHelix, kBSplineCurve>(),
      rule<KyDbMline, mlineType>(),
      rule<KyDbMText, mtextType>(),
      rule<KyDbText>(),
      rule<KyDbAttributeDefinition, kTag>(),
      rule<KyDbOrdinateDimension, dimensionType>(),
      rule<KyDbRadialDimensionLarge, dimensionType>(),
      rule<KyDbArcDimension, dimensionType>(),
      rule<KyDbRadialDimension, dimensionType>(),
      rule<KyDbDiametricDimension, dimensionType>(),
      rule<KyDbAlignedDimension, dimensionType>(),
      rule<KyDb2LineAngularDimension, dimensionType>(),
      rule<KyDb3PointAngularDimension, dimensionType>(),
      rule<KyDbRotatedDimension, dimensionType>(),
      rule<KyDbLeader, kDimension>(),
      rule<KyDbBlockReference>(),
      rule<KyDbMInsertBlock>(),
      rule<KyDbDgnReference, kReference>(),
      rule<KyDbViewport>(),
      rule<KyDbRasterImage, kRasterFrame>(),
      rule<KyDbGroup, kNone>(),
  };
  return rules;
}

Type elementTypeFor(const KyDbObject& object) {
  // A class derived from a listed one does not inherit its rule, for isA gives the exact class. It
  // goes on to the general case below.
  if (const auto found = rules().find(object.isA()); found != rules().end()) return found->second(object);
  const KyDbEntity* entity = KyDbEntity::cast(&object);
  // An object that is no entity and has no rule becomes a cell without further question; an entity
  // has to pass canBecomeCell.
  return !entity || canBecomeCell(*entity) ? kCell : kNone;
}

}  // namespace

// Judged by class where there is a rule, so true does not promise an element: a dimension without
// a block is taken here and still gets kNone from its rule.
bool v8::takes(const KyDbEntity& entity) { return rules().contains(entity.isA()) || canBecomeCell(entity); }

std::unique_ptr<MsElement> MsElement::createForEntity(const KyDbObject* object, bool is3d) {
  const Type type = object ? elementTypeFor(*object) : kNone;
  // A type other than kNone also proves that the object is not null. Losses are noted only for
  // what is exported.
  if (type != kNone) recordLostTransparency(*object);
  return type == kText ? createSingleLineText(is3d) : createForType(type, is3d);
}
