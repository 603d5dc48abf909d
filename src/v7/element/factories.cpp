#include "v7/element/factories.h"

#include "v7/annotation/dimension.h"
#include "v7/annotation/raster.h"
#include "v7/annotation/tag.h"
#include "v7/annotation/text_node.h"
#include "v7/cells/cell.h"
#include "v7/cells/shared_cell.h"
#include "v7/element/acs.h"
#include "v7/element/application.h"
#include "v7/file/control_blocks.h"
#include "v7/file/file_header.h"
#include "v7/file/levels.h"
#include "v7/fills/filled_hatch.h"
#include "v7/fills/patterned_hatch.h"
#include "v7/geometry/arc.h"
#include "v7/geometry/bspline_curve.h"
#include "v7/geometry/complex_chain.h"
#include "v7/geometry/complex_shape.h"
#include "v7/geometry/curve.h"
#include "v7/geometry/ellipse.h"
#include "v7/geometry/line.h"
#include "v7/geometry/line_string.h"
#include "v7/geometry/shape.h"
#include "v7/multilines/mline.h"
#include "v7/multilines/mline_style.h"
#include "v7/reference/reference.h"
#include "v7/views/view.h"

namespace {

template <class In2D, class In3D>
std::unique_ptr<MsV7Element> ofDimension(bool is3D) {
  if (is3D) return std::make_unique<In3D>();
  return std::make_unique<In2D>();
}

std::unique_ptr<MsV7Element> createFileElement(std::uint8_t level, bool is3D) {
  switch (level) {
    case v7::fileheader::kSubHeader:
      return std::make_unique<MsV7DgnFileSubHeader>(is3D);
    case v7::fileheader::kHeader:
      return std::make_unique<MsV7DgnFileHeader>();
    default:
      return nullptr;
  }
}

std::unique_ptr<MsV7Element> createSettingsElement(const MsV7ElementHeaderPeek& peek, bool is3D) {
  if (!peek.longEnough) return nullptr;
  switch (peek.level) {
    case v7::settings::kColorTable:
      return std::make_unique<MsV7ColorTable>();
    case v7::settings::kNamedSetting:
      if (peek.graphicGroup != 0) return nullptr;
      if (peek.symbology == 0) return std::make_unique<MsV7View>(is3D);
      return std::make_unique<MsV7Acs>(is3D);
    default:
      return nullptr;
  }
}

std::unique_ptr<MsV7Element> createApplicationElement(std::uint8_t level) {
  switch (level) {
    case v7::application::kNamedLevels:
      return std::make_unique<MsV7NamedLevel>();
    case v7::application::kViewport:
      return std::make_unique<MsV7ApplicationViewport>();
    case v7::application::kTcb:
      return std::make_unique<MsV7ApplicationTcb>();
    case v7::application::kInfo:
      return std::make_unique<MsV7ApplicationInfo>();
    case v7::application::kMLineStyle:
      return std::make_unique<MsV7MLineStyle>();
    case v7::application::kNameMaps:
      return std::make_unique<MsV7NameMaps>();
    case v7::application::kTagSet:
      return std::make_unique<MsV7TagSet>();
    default:
      return nullptr;
  }
}

}  // namespace

std::unique_ptr<MsV7Element> MsV7Element::createFromHeader(const MsV7ElementHeaderPeek& peek, bool is3D) {
  if (v7::isReference(peek)) return std::make_unique<MsV7Reference>(is3D);
  switch (peek.type) {
    case v7::type::kCell:
      return ofDimension<MsV7Cell2D, MsV7Cell3D>(is3D);
    case v7::type::kLine:
      return ofDimension<MsV7Line2D, MsV7Line3D>(is3D);
    case v7::type::kLineString:
      return ofDimension<MsV7LineString2D, MsV7LineString3D>(is3D);
    case v7::type::kSettings:
      return createSettingsElement(peek, is3D);
    case v7::type::kShape:
      return ofDimension<MsV7Shape2D, MsV7Shape3D>(is3D);
    case v7::type::kTextNode:
      return ofDimension<MsV7TextNode2D, MsV7TextNode3D>(is3D);
    case v7::type::kDigitizer:
      return std::make_unique<MsV7Digitizer>();
    case v7::type::kFileHeader:
      return createFileElement(peek.level, is3D);
    case v7::type::kLevelSymbology:
      return std::make_unique<MsV7LevelSymbology>();
    case v7::type::kCurve:
      return ofDimension<MsV7Curve2D, MsV7Curve3D>(is3D);
    case v7::type::kComplexChain:
      return std::make_unique<MsV7ComplexChain>(is3D);
    case v7::type::kComplexShape:
      return std::make_unique<MsV7ComplexShape>(is3D);
    case v7::type::kEllipse:
      return ofDimension<MsV7Ellipse2D, MsV7Ellipse3D>(is3D);
    case v7::type::kArc:
      return ofDimension<MsV7Arc2D, MsV7Arc3D>(is3D);
    case v7::type::kText:
      return ofDimension<MsV7Text2D, MsV7Text3D>(is3D);
    case v7::type::kBSplineCurve:
      return std::make_unique<MsV7BSplineCurve>(is3D);
    case v7::type::kDimension:
      return std::make_unique<MsV7Dimension>(is3D);
    case v7::type::kSharedCellDef:
      return std::make_unique<MsV7SharedCellDef>(is3D);
    case v7::type::kSharedCell:
      return std::make_unique<MsV7SharedCell>(is3D);
    case v7::type::kMLine:
      return std::make_unique<MsV7MLine>();
    case v7::type::kTag:
      return std::make_unique<MsV7Tag>(is3D);
    case v7::type::kApplication:
      return createApplicationElement(peek.level);
    case v7::type::kRasterHeader:
      return std::make_unique<MsV7RasterHeader>();
    case v7::type::kRasterReference:
      return std::make_unique<MsV7RasterRefAttachment>();
    default:
      return nullptr;
  }
}

Status MsV7Element::createFromStream(MsByteStream& stream, bool is3D, std::unique_ptr<MsV7Element>& element) {
  element.reset();
  MsV7ElementHeaderPeek peek;
  if (Status status = peekHeader(stream, peek); failed(status)) return status;
  element = createFromHeader(peek, is3D);
  return Status::Ok;
}

std::unique_ptr<MsV7ExtendedTcb> MsV7ExtendedTcb::createFromSignature(std::uint32_t signature) {
  switch (signature) {
    case kLineStyleSettings:
      return std::make_unique<MsV7LineStyleSettings>();
    case kUpdateSequence:
      return std::make_unique<MsV7UpdateSequence>();
    default:
      return nullptr;
  }
}

std::unique_ptr<MsV7HatchBase> createFillLinkage(std::uint16_t linkageId) {
  switch (linkageId) {
    case v7::linkage::kFill:
      return std::make_unique<MsV7FilledHatch>();
    case v7::linkage::kPattern:
      return std::make_unique<MsV7PatternedHatch>();
    default:
      return nullptr;
  }
}
