// Dimensions: points, the values of a style, and a text for the segments that have one. Nothing is drawn or measured.
#pragma once

#include "platform/dgn/tables/dimension_style.h"
#include "platform/dgn/text/text_element.h"

struct DimensionTextPartId {
  static DgnTextPartId Create(std::uint32_t segment) { return {segment}; }
};

class IDimCreateData {
 public:
  virtual ~IDimCreateData() = default;
  virtual const DimensionStyle& GetDimStyle() const = 0;
  virtual const DgnTextStyle* GetTextStyle() const = 0;  // for a style that has none; may be null
};

// Each call is refused for an element that is no dimension, and for a point or segment that it lacks.
struct IDimensionQuery : IHandlerInterface {
  static int GetDimensionType(const ElementHandle& handle);
  static int GetNumPoints(const ElementHandle& handle);
  static int GetNumSegments(const ElementHandle& handle);
  static DgnLibraryStatus ExtractPoint(const ElementHandle& handle, KyGePoint3d& point, int index);
  // A copy of the element's own values, under the id of the file's style.
  static std::shared_ptr<DimensionStyle> GetDimensionStyle(const ElementHandle& handle);
  static DgnLibraryStatus GetHeight(const ElementHandle& handle, double& height);
  static DgnLibraryStatus GetWitnessVisibility(const ElementHandle& handle, bool& visible, int point);
  static DgnLibraryStatus GetWitnessUseAltSymbology(const ElementHandle& handle, bool& alternate, int point);
  static DgnLibraryStatus GetJustification(const ElementHandle& handle, int segment, std::uint32_t& justification);
  static DgnLibraryStatus GetTextOffset(const ElementHandle& handle, int segment, KyGePoint2d& offset);
  static DgnLibraryStatus GetRotationMatrix(const ElementHandle& handle, rotMatrix& rotation);
  static DgnLibraryStatus GetViewRotation(const ElementHandle& handle, rotMatrix& rotation);  // the identity
  static DgnLibraryStatus GetAngularDimensionClockWiseSweep(const ElementHandle& handle, bool& clockwise);
  static bool GetProxyCell(const ElementHandle& handle, DgnElementId& cell, KyGePoint3d& origin, rotMatrix& matrix);
};

struct IDimensionEdit : IDimensionQuery {
  static DgnLibraryStatus InsertPoint(EditElementHandle& handle, const KyGePoint3d& point);  // at the end
  static DgnLibraryStatus SetHeight(EditElementHandle& handle, double height);
  static DgnLibraryStatus SetWitnessVisibility(EditElementHandle& handle, int point, bool visible);
  static DgnLibraryStatus SetWitnessUseAltSymbology(EditElementHandle& handle, int point, bool alternate);
  static DgnLibraryStatus SetJustification(EditElementHandle& handle, int segment, std::uint32_t justification);
  static DgnLibraryStatus SetTextOffset(EditElementHandle& handle, int segment, const KyGePoint2d& offset);
  static DgnLibraryStatus SetRotationMatrix(EditElementHandle& handle, const rotMatrix& rotation);
  static DgnLibraryStatus SetAngularDimensionClockWiseSweep(EditElementHandle& handle, bool clockwise);
  static DgnLibraryStatus SetProxyCell(EditElementHandle& handle, DgnElementId cell, const KyGePoint3d& origin,
                                       const rotMatrix& matrix);
  // Into this element alone; its points and texts stay.
  static DgnLibraryStatus ApplyDimensionStyle(EditElementHandle& handle, const DimensionStyle& style);
};

struct IAnnotationHandler : IHandlerInterface {
  static bool HasAnnotationScale(const ElementHandle&, double&) { return false; }
};

struct DimensionHandler : DisplayHandler, IDimensionEdit, ITextEdit, IAnnotationHandler {
  // Without points, with a copy of the style.
  static DgnLibraryStatus CreateDimensionElement(EditElementHandle& out, const IDimCreateData& data, std::uint8_t kind,
                                                 bool is3d, DgnModelRef* model);
  static int GetTextPointNo(const ElementHandle& handle, int segment);  // the point that carries the segment's text
};
