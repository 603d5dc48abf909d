// The only place that knows all wrapper classes: by the type of an element, and by the kind of a table.
#include "v8/element/factories.h"

#include "v8/element/acs.h"
#include "v8/element/application.h"
#include "v8/element/named_group.h"

// The file
#include "v8/cells/store_component.h"
#include "v8/file/colors.h"
#include "v8/file/file_header.h"
#include "v8/file/tag_set.h"

// Tables
#include "v8/dimstyle/dim_style.h"
#include "v8/tables/line_style_def.h"
#include "v8/tables/tables.h"

// Curves
#include "v8/geometry/arc.h"
#include "v8/geometry/complex_chain.h"
#include "v8/geometry/complex_shape.h"
#include "v8/geometry/ellipse.h"
#include "v8/geometry/line.h"
#include "v8/geometry/line_string.h"
#include "v8/geometry/point_string.h"
#include "v8/geometry/shape.h"

// Splines and multilines
#include "v8/geometry/bspline_components.h"
#include "v8/geometry/bspline_curve.h"
#include "v8/geometry/curve.h"
#include "v8/geometry/mline.h"

// Texts
#include "v8/text/font.h"
#include "v8/text/text_node.h"
#include "v8/text/text_style.h"

// Cells and tags
#include "v8/cells/cells.h"

// Dimensions
#include "v8/dimension/dimension.h"

// References, rasters and views
#include "v8/raster/raster.h"
#include "v8/reference/reference_attachment.h"
#include "v8/views/view.h"
#include "v8/views/views.h"

namespace {

// The kinds here and in createTableHeader are the same eight. A kind that gets a case in one of
// the two alone has a wrapper for its entries but none for its header, or the reverse.
std::unique_ptr<MsElement> createTableEntry(std::uint32_t kind) {
  switch (kind) {
    case dgntable::kLevels:
      return std::make_unique<MsLevel>();
    case dgntable::kFonts:
      return std::make_unique<MsFont>();
    case dgntable::kTextStyles:
      return std::make_unique<MsTextStyle>();
    case dgntable::kDimStyles:
      return std::make_unique<MsDimStyle>();
    case dgntable::kMLineStyles:
      return std::make_unique<MsMLineStyle>();
    case dgntable::kLineStyleNames:
      return std::make_unique<MsLineStyleName>();
    case dgntable::kLineStyleDefs:
      return std::make_unique<MsLineStyleDef>();
    case dgntable::kRegApps:
      return std::make_unique<MsRegApp>();
    default:
      return nullptr;
  }
}

std::unique_ptr<MsElement> createTableHeader(std::uint32_t kind) {
  switch (kind) {
    case dgntable::kLevels:
      return std::make_unique<MsLevelHeader>();
    case dgntable::kFonts:
      return std::make_unique<MsFontHeader>();
    case dgntable::kTextStyles:
      return std::make_unique<MsTextStyleHeader>();
    case dgntable::kDimStyles:
      return std::make_unique<MsDimStyleHeader>();
    case dgntable::kMLineStyles:
      return std::make_unique<MsMLineStyleHeader>();
    case dgntable::kLineStyleNames:
      return std::make_unique<MsLineStyleNameHeader>();
    case dgntable::kLineStyleDefs:
      return std::make_unique<MsLineStyleDefHeader>();
    case dgntable::kRegApps:
      return std::make_unique<MsRegAppTableHeader>();
    default:
      return nullptr;
  }
}

// Turns a pair of classes into a plain function that the table can hold. Where one class is named,
// Spatial falls back to it, so the flag does not change the class: make<MsCell> gives an MsCell
// for both values.
template <class Flat, class Spatial = Flat>
std::unique_ptr<MsElement> make(bool is3d) {
  return makeElement<MsElement, Flat, Spatial>(is3d);
}

// The table's functions take the flag and nothing else, so the type has to be a template argument.
// Thus kTextNode and kText share one body, and each still hands its own number to
// MsTextNode::create.
template <std::uint8_t type>
std::unique_ptr<MsElement> makeText(bool is3d) {
  return MsTextNode::create(is3d, type);
}

using MsV8ElementKinds = MsElementKinds<std::unique_ptr<MsElement> (*)(bool is3d)>;

// One row for each element type, with its creator and its traits, so that createForType and v8::is
// answer from the same place. The table is a constant expression inside the function, and callers
// need not care about the order in which static objects are initialised.
const MsV8ElementKinds& v8ElementKinds() {
  using namespace dgntype;
  using enum MsElementTrait;
  // A row may have traits but no creator: kSurface is known as a Body and yet gets no wrapper. A
  // spline curve has neither curve trait, because its ends decide whether it is open; isOpenCurve
  // and isClosedCurve treat it before they ask the table. Table entries and headers have no row,
  // since their class depends on the kind too.
  static constexpr MsV8ElementKinds kinds{
      {kLine, make<MsLine2D, MsLine3D>, {Converts, OpenCurve}},
      {kLineString, make<MsLineString2D, MsLineString3D>, {Converts, OpenCurve}},
      {kPointString, make<MsPointString2D, MsPointString3D>, {Converts}},
      {kArc, make<MsArc2D, MsArc3D>, {Converts, OpenCurve}},
      {kEllipse, make<MsEllipse2D, MsEllipse3D>, {Converts, ClosedCurve}},
      {kShape, make<MsShape2D, MsShape3D>, {Converts, ClosedCurve}},
      {kComplexChain, make<MsComplexChain>, {OpenCurve, HasComponents}},
      {kComplexShape, make<MsComplexShape>, {ClosedCurve, HasComponents}},

      {kCurve, make<MsCurve2D, MsCurve3D>, {Converts}},
      {kBSplineCurve, make<MsBSplineCurve>, {Converts}},
      {kBSplinePole, make<MsBSplinePole2D, MsBSplinePole3D>, {}},
      {kBSplineKnot, make<MsBSplineKnot>, {}},
      {kBSplineWeight, make<MsBSplineWeight>, {}},
      {kMLine, make<MsMLine>, {Converts}},

      {kTextNode, makeText<kTextNode>, {Converts}},
      {kText, makeText<kText>, {Converts}},
      {kTag, make<MsTag>, {Converts}},
      {kDimension, make<MsDimension>, {Converts}},

      {kCell, make<MsCell>, {HasComponents}},
      {kSharedCellDef, make<MsSharedCellDef>, {}},
      {kSharedCell, make<MsSharedCell>, {HasComponents}},

      {kReference, make<MsReferenceAttachment>, {}},
      {kRasterFrame, make<MsRasterRefAttachment>, {Converts}},
      {kRasterReference, nullptr, {Converts}},
      {kViewGroup, make<MsViewGroup>, {}},
      {kView, make<MsView>, {}},

      {kFileHeader, make<MsDgnFileHeader>, {}},
      {kStoreComponent, make<MsDgnStoreComponent>, {}},
      {kStoreHeader, make<MsDgnStoreHeader>, {}},
      {kGroupData, make<MsGroupDataACS>, {}},
      {kApplication, make<MsApplication>, {}},
      {kFacility, make<MsFrammeEle>, {}},
      {kNamedGroup, make<MsNamedGroupHeader>, {}},

      {kSurface, nullptr, {Body}},
      {kSolid, nullptr, {Body}},
      {kCone, nullptr, {Body}},
      {kBSplineSurface, nullptr, {Body}},
  };
  return kinds;
}

}  // namespace

bool v8::is(std::uint32_t type, MsElementTrait trait) { return v8ElementKinds().is(type, trait); }

std::unique_ptr<MsElement> MsElement::createForType(std::uint32_t type, bool is3d) {
  const auto create = v8ElementKinds().creatorOf(type);
  // A row with a null creator ends here as well, so null does not mean that the type is unknown to
  // v8::is.
  return create ? create(is3d) : nullptr;
}

// The table cannot give this class, for its row for kText leads to MsTextNode::create. An export
// that wants a text for one host text calls this instead of createForType.
std::unique_ptr<MsElement> createSingleLineText(bool is3d) { return MsText::create(is3d); }

// The kind counts for these three types alone; with another type the answer is null whatever the
// kind, and createForType is the one to ask.
std::unique_ptr<MsElement> MsElement::createForTableType(std::uint32_t type, std::uint32_t kind) {
  if (type == dgntype::kTableEntry) return createTableEntry(kind);
  if (type == dgntype::kTableHeader) return createTableHeader(kind);
  // Group data is one type with different contents, and the kind separates them. By its type alone
  // it becomes a coordinate system, so a colour table must be made here.
  if (type == dgntype::kGroupData && kind == dgntable::kColorTable) return std::make_unique<MsFileColorTable>();
  if (type == dgntype::kGroupData && kind == dgntable::kCoordinateSystem) return std::make_unique<MsGroupDataACS>();
  return nullptr;
}
