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

template <class Flat, class Spatial>
std::unique_ptr<MsElement> either(bool is3d) {
  if (is3d) return std::make_unique<Spatial>();
  return std::make_unique<Flat>();
}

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

}  // namespace

std::unique_ptr<MsElement> MsElement::createForType(std::uint32_t type, bool is3d) {
  switch (type) {
    // Curves
    case dgntype::kLine:
      return either<MsLine2D, MsLine3D>(is3d);
    case dgntype::kLineString:
      return either<MsLineString2D, MsLineString3D>(is3d);
    case dgntype::kPointString:
      return either<MsPointString2D, MsPointString3D>(is3d);
    case dgntype::kArc:
      return either<MsArc2D, MsArc3D>(is3d);
    case dgntype::kEllipse:
      return either<MsEllipse2D, MsEllipse3D>(is3d);
    case dgntype::kShape:
      return either<MsShape2D, MsShape3D>(is3d);
    case dgntype::kComplexChain:
      return std::make_unique<MsComplexChain>(is3d);
    case dgntype::kComplexShape:
      return std::make_unique<MsComplexShape>(is3d);

    // Splines and multilines
    case dgntype::kCurve:
      return either<MsCurve2D, MsCurve3D>(is3d);
    case dgntype::kBSplineCurve:
      return std::make_unique<MsBSplineCurve>(is3d);
    case dgntype::kBSplinePole:
      return either<MsBSplinePole2D, MsBSplinePole3D>(is3d);
    case dgntype::kBSplineKnot:
      return std::make_unique<MsBSplineKnot>();
    case dgntype::kBSplineWeight:
      return std::make_unique<MsBSplineWeight>();
    case dgntype::kMLine:
      return std::make_unique<MsMLine>(is3d);

    // Texts
    case dgntype::kTextNode:
    case dgntype::kText:
      return MsTextNode::create(is3d, type);

    // Cells and tags
    case dgntype::kCell:
      return std::make_unique<MsCell>(is3d);
    case dgntype::kSharedCellDef:
      return std::make_unique<MsSharedCellDef>(is3d);
    case dgntype::kSharedCell:
      return std::make_unique<MsSharedCell>(is3d);
    case dgntype::kTag:
      return std::make_unique<MsTag>(is3d);

    // Dimensions
    case dgntype::kDimension:
      return std::make_unique<MsDimension>(is3d);

    // References, rasters and views
    case dgntype::kRasterFrame:
      return std::make_unique<MsRasterRefAttachment>(is3d);
    case dgntype::kViewGroup:
      return std::make_unique<MsViewGroup>();
    case dgntype::kView:
      return std::make_unique<MsView>();
    case dgntype::kReference:
      return std::make_unique<MsReferenceAttachment>();

    // The file
    case dgntype::kFileHeader:
      return std::make_unique<MsDgnFileHeader>();
    case dgntype::kStoreComponent:
      return std::make_unique<MsDgnStoreComponent>();
    case dgntype::kStoreHeader:
      return std::make_unique<MsDgnStoreHeader>();

    // Without geometry
    case dgntype::kGroupData:
      return std::make_unique<MsGroupDataACS>();
    case dgntype::kApplication:
      return std::make_unique<MsApplication>();
    case dgntype::kFacility:
      return std::make_unique<MsFrammeEle>();
    case dgntype::kNamedGroup:
      return std::make_unique<MsNamedGroupHeader>();
    default:
      return nullptr;
  }
}

std::unique_ptr<MsElement> createSingleLineText(bool is3d) { return MsText::create(is3d); }

std::unique_ptr<MsElement> MsElement::createForTableType(std::uint32_t type, std::uint32_t kind) {
  if (type == dgntype::kTableEntry) return createTableEntry(kind);
  if (type == dgntype::kTableHeader) return createTableHeader(kind);
  if (type == dgntype::kGroupData && kind == dgntable::kColorTable) return std::make_unique<MsFileColorTable>();
  if (type == dgntype::kGroupData && kind == dgntable::kCoordinateSystem) return std::make_unique<MsGroupDataACS>();
  return nullptr;
}
