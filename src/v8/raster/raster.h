// A raster attachment: an image file, placed in a model. It becomes a raster image of a drawing and comes from one.
#pragma once

#include "common/images/image_clip.h"
#include "v8/element/graphic_element.h"

struct DgnRasterFrame;

struct MsRasterState {
  void readFromElement(const DgnRasterFrame& frame);
  void writeToElement(DgnRasterFrame& frame) const;

  KyGePoint3d origin;  // UORs: the lower left corner, the steps of one pixel, width and height
  KyGeVector3d u;
  KyGeVector3d v;
  KyGeVector2d extent;
  KyGeVector2d scanningResolution;
  std::int8_t contrast = 0;  // 0 is neutral
  std::int8_t brightness = 0;
  std::uint8_t transparencyLevel = 0;
  bool isDisplayed = true;  // when not, it is written as off in all views
  bool isInverted = false;
  bool isClipEnabled = true;
  bool isTransparent = true;
  bool hasNativeTransparency = false;
  std::uint8_t viewMask = 0;  // the views that show it, like MsViewGroup::getOpenViewMask
  MsPixelRing clipPoints;     // the boundary
};

class MsRasterRefAttachment final : public MsGrElement {
 public:
  explicit MsRasterRefAttachment(bool is3d) : MsGrElement(dgntype::kRasterFrame, is3d) {}

  [[nodiscard]] Status fromElement(const ElementHandle& handle) override;
  [[nodiscard]] Status createElement(EditElementHandle& handle, DgnModelRef& model) override;
  [[nodiscard]] Status toElement(EditElementHandle& handle) override;

  [[nodiscard]] Status appendToDwg(KyDbBlockTableRecord& owner, KyDbObjectIdArray& ids) override;
  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;

 private:
  [[nodiscard]] Status placeImage(KyDbRasterImage& image) const;
  [[nodiscard]] Status applyDisplay(KyDbRasterImage& image, bool isShown) const;
  void takePlace(const KyDbRasterImage& image);
  void takeDisplay(const KyDbRasterImage& image, const KyDbRasterImageDef& definition);

  KyString m_fileSpec;
  KyString m_fileName;
  std::uint32_t m_colorMode = 0;
  MsRasterState m_state;
};
