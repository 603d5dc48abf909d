/*
 * Decides which class stands for an element, from the few header words that a peek delivers. A
 * table maps each type to a creator and to its traits, so that v7::is and createFromHeader draw on
 * the same entries. Where a type covers several kinds, its creator goes on to choose by level, and
 * for named settings by two words of the display header. Extended control blocks and fill linkages
 * are chosen by a signature or linkage id instead. A null result means that there is no class,
 * which callers must expect and which is not an error.
 */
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

// The level is no drawing level here but tells the two headers apart. Only the sub-header depends
// on the dimension of the file.
std::unique_ptr<MsV7Element> createFileElement(const MsV7ElementHeaderPeek& peek, bool is3D) {
  switch (peek.level) {
    case v7::fileheader::kSubHeader:
      return std::make_unique<MsV7DgnFileSubHeader>(is3D);
    case v7::fileheader::kHeader:
      return std::make_unique<MsV7DgnFileHeader>();
    default:
      return nullptr;
  }
}

std::unique_ptr<MsV7Element> createSettingsElement(const MsV7ElementHeaderPeek& peek, bool is3D) {
  // In a shorter element graphicGroup and symbology were never read and are 0, which would pass
  // for a view below.
  if (!peek.longEnough) return nullptr;
  switch (peek.level) {
    case v7::settings::kColorTable:
      return std::make_unique<MsV7ColorTable>();
    case v7::settings::kNamedSetting:
      // Views and coordinate systems share type and level. With graphic group 0, symbology 0 makes
      // a view and any other value an MsV7Acs; another graphic group is neither.
      if (peek.graphicGroup != 0) return nullptr;
      if (peek.symbology == 0) return std::make_unique<MsV7View>(is3D);
      return std::make_unique<MsV7Acs>(is3D);
    default:
      return nullptr;
  }
}

// References and extended control blocks have no case here: createFromHeader tests for references
// beforehand, and the latter need a signature that the peek does not contain.
std::unique_ptr<MsV7Element> createApplicationElement(const MsV7ElementHeaderPeek& peek, bool) {
  switch (peek.level) {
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

// Gives simple types the same signature as the level switches above, so that one table can hold
// both. Types with a single class for 2D and 3D name just that one.
template <class In2D, class In3D = In2D>
std::unique_ptr<MsV7Element> make(const MsV7ElementHeaderPeek&, bool is3D) {
  return makeElement<MsV7Element, In2D, In3D>(is3D);
}

using MsV7ElementKinds = MsElementKinds<std::unique_ptr<MsV7Element> (*)(const MsV7ElementHeaderPeek&, bool is3D)>;

// The one place to enter a new type. A null creator marks a type that is known but has no class:
// kSolid yields no element, yet v7::is still reports it as Drawn and Body. Traits are therefore
// usable for elements that were never created.
const MsV7ElementKinds& v7ElementKinds() {
  using namespace v7::type;
  using enum MsElementTrait;
  // Static, because callers get a reference that has to stay valid after the return.
  static constexpr MsV7ElementKinds kinds{
      {kLine, make<MsV7Line2D, MsV7Line3D>, {Drawn, Converts, OpenCurve}},
      {kLineString, make<MsV7LineString2D, MsV7LineString3D>, {Drawn, Converts, OpenCurve}},
      {kShape, make<MsV7Shape2D, MsV7Shape3D>, {Drawn, Converts}},
      {kCurve, make<MsV7Curve2D, MsV7Curve3D>, {Drawn, Converts}},
      {kArc, make<MsV7Arc2D, MsV7Arc3D>, {Drawn, Converts, OpenCurve}},
      {kEllipse, make<MsV7Ellipse2D, MsV7Ellipse3D>, {Drawn, Converts}},
      {kBSplineCurve, make<MsV7BSplineCurve>, {Drawn, Converts, HasComponents}},
      {kComplexChain, make<MsV7ComplexChain>, {Drawn, OpenCurve, HasComponents}},
      {kComplexShape, make<MsV7ComplexShape>, {Drawn, HasComponents}},
      {kMLine, make<MsV7MLine>, {Drawn, Converts}},

      {kText, make<MsV7Text2D, MsV7Text3D>, {Drawn, Converts}},
      {kTextNode, make<MsV7TextNode2D, MsV7TextNode3D>, {Drawn, HasComponents}},
      {kTag, make<MsV7Tag>, {Drawn, Converts}},
      {kDimension, make<MsV7Dimension>, {Drawn, Converts}},

      {kCell, make<MsV7Cell2D, MsV7Cell3D>, {Drawn, HasComponents}},
      {kSharedCellDef, make<MsV7SharedCellDef>, {Drawn}},
      {kSharedCell, make<MsV7SharedCell>, {Drawn}},

      {kRasterHeader, make<MsV7RasterHeader>, {}},
      {kRasterReference, make<MsV7RasterRefAttachment>, {Converts}},

      {kSettings, createSettingsElement, {}},
      {kDigitizer, make<MsV7Digitizer>, {}},
      {kFileHeader, createFileElement, {}},
      {kLevelSymbology, make<MsV7LevelSymbology>, {}},
      {kApplication, createApplicationElement, {}},

      {kSurface, nullptr, {Drawn, Body}},
      {kSolid, nullptr, {Drawn, Body}},
      {kCone, nullptr, {Drawn, Body}},
      {kBSplineSurface, nullptr, {Drawn, Body}},
      {kNewerSolid, nullptr, {Body}},
      {kCellLibraryHeader, nullptr, {Drawn}},
      {kConic, nullptr, {Drawn}},
      {kPointString, nullptr, {Drawn, Converts}},
      {kSurfaceBoundary, nullptr, {Drawn}},
  };
  return kinds;
}

}  // namespace

bool v7::is(std::uint8_t type, MsElementTrait trait) { return v7ElementKinds().is(type, trait); }

std::unique_ptr<MsV7Element> MsV7Element::createFromHeader(const MsV7ElementHeaderPeek& peek, bool is3D) {
  // Must come before the table. The level switches have no case for the reference levels, so a
  // reference would end there as null.
  if (v7::isReference(peek)) return std::make_unique<MsV7Reference>(is3D);
  const auto create = v7ElementKinds().creatorOf(peek.type);
  // A creator can be missing, or be there and still return null for a level it does not know; both
  // look the same to the caller.
  return create ? create(peek, is3D) : nullptr;
}

// The old element is released first, so that after a failed peek the pointer is null and not a
// leftover. Ok with a null pointer means a kind without a class. The new object has taken nothing
// from the stream yet; its read has to follow from word 0.
Status MsV7Element::createFromStream(MsByteStream& stream, bool is3D, std::unique_ptr<MsV7Element>& element) {
  element.reset();
  MsV7ElementHeaderPeek peek;
  if (Status status = peekHeader(stream, peek); failed(status)) return status;
  element = createFromHeader(peek, is3D);
  return Status::Ok;
}

// All extended control blocks have the same type and level, so that the header cannot tell them
// apart; the caller has to read the signature first. An unknown one gives null.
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

// Fills and patterns are not elements but linkages on one, hence their own factory keyed by
// linkage id. Null tells the caller that the linkage is of another sort.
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
