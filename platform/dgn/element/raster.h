// Raster frames: elements that name an image file and place it. The file is never opened here.
#pragma once

#include "platform/dgn/element/handler.h"
#include "platform/host/runtime/ky_string.h"

struct RasterClip {
  std::vector<KyGePoint3d> points;  // in pixels
  bool IsValid() const { return points.size() >= 3; }
  const std::vector<KyGePoint3d>& ComputeStrokePoints() const { return points; }
  DGN_FIELDS(points)
};

struct DgnRasterFrame {
  DGN_PROPERTY(KyString, GetFilename, SetFilename, filename)
  DGN_PROPERTY(KyString, GetFilespec, SetFilespec, filespec)
  DGN_PROPERTY(std::uint32_t, GetColorMode, SetColorMode, colorMode)
  // Its columns: the step of one pixel along x and along y, z, the origin.
  DGN_PROPERTY(KyGeMatrix3d, GetMatrix, SetMatrix, matrix)
  DGN_PROPERTY(KyGeVector2d, GetExtent, SetExtent, extent)
  DGN_PROPERTY(KyGeVector2d, GetScanningResolution, SetScanningResolution, scanningResolution)
  DGN_PROPERTY(std::int8_t, GetContrast, SetContrast, contrast)
  DGN_PROPERTY(std::int8_t, GetBrightness, SetBrightness, brightness)
  DGN_PROPERTY(std::uint8_t, GetImageTransparencyLevel, SetImageTransparencyLevel, transparencyLevel)
  DGN_PROPERTY(bool, GetTransparencyState, SetTransparencyState, transparent)
  DGN_PROPERTY(bool, GetNativeTransparencyState, SetNativeTransparencyState, nativeTransparent)
  DGN_PROPERTY(bool, GetInvertState, SetInvertState, inverted)
  DGN_PROPERTY(bool, GetClipState, SetClipState, clipped)
  DGN_PROPERTY(RasterClip, GetClipProperties, SetClipProperties, clip)
  DGN_PROPERTY(std::int32_t, GetDisplayPriorityPlane, SetDisplayPriorityPlane, priorityPlane)
  std::array<bool, 8> shownInView{true, true, true, true, true, true, true, true};
  bool GetViewState(std::size_t view) const { return view < shownInView.size() && shownInView[view]; }
  void SetViewState(std::size_t view, bool shown) {
    if (view < shownInView.size()) shownInView[view] = shown;
  }
  DGN_FIELDS(filename, filespec, colorMode, matrix, extent, scanningResolution, contrast, brightness, transparencyLevel,
             transparent, nativeTransparent, inverted, clipped, clip, priorityPlane, shownInView)
};

// The frame is the element's own; null for an element of another kind.
struct IRasterAttachmentQuery : IHandlerInterface {
  static const DgnRasterFrame* GetFrame(const ElementHandle& handle);
};

struct IRasterAttachmentEdit : IRasterAttachmentQuery {
  static DgnLibraryStatus CreateRasterAttachment(EditElementHandle& out, const KyString& filename,
                                                 const KyString& filespec, const KyGeMatrix3d& matrix,
                                                 const KyGeVector2d& extent, DgnModelRef* model);
  static DgnRasterFrame* GetFrameP(EditElementHandle& handle);
};

struct RasterFrameHandler : DisplayHandler, IRasterAttachmentEdit {};
