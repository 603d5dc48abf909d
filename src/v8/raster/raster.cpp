/*
 * Carries raster attachments between DGN elements and the raster images of a drawing. On import,
 * fromElement fills an MsRasterState from the frame, and appendToDwg finds the image file, makes a
 * definition and an image, sets its place, display and clip, and posts it. On export,
 * fromDwgEntity fills the same state from an image, createElement makes the frame from the file
 * names, and toElement then writes the state into it. The state is in DGN units and ranges, so the
 * conversions sit in the steps that touch the drawing.
 */
#include "v8/raster/raster.h"

#include "common/drawing/entity_filters.h"
#include "common/images/images.h"
#include "core/session/first_failure.h"
#include "core/session/losses.h"
#include "core/session/module_state.h"
#include "core/session/reference_files.h"
#include "core/session/support_files.h"
#include "core/session/trans_context.h"
#include "core/values/units.h"
#include "platform/dgn/element/raster.h"
#include "v8/file/database.h"
#include "v8/file/dictionary.h"
#include "v8/geometry/point_list.h"
#include "v8/views/view_group.h"

// ---- The element

void MsRasterState::readFromElement(const DgnRasterFrame& frame) {
  // An image is flat, so the third axis is read because getAxes gives it and then dropped.
  // writeToElement passes an empty vector in its place.
  KyGeVector3d z;
  frame.GetMatrix().getAxes(origin, u, v, z);
  extent = frame.GetExtent();
  scanningResolution = frame.GetScanningResolution();
  contrast = frame.GetContrast();
  brightness = frame.GetBrightness();
  transparencyLevel = frame.GetImageTransparencyLevel();
  isTransparent = frame.GetTransparencyState();
  hasNativeTransparency = frame.GetNativeTransparencyState();
  isInverted = frame.GetInvertState();
  isClipEnabled = frame.GetClipState();
  // A clip whose points don't all pass areNumbers is dropped whole, since a boundary that lacks
  // some of its points would be another shape. The clip state read above keeps its value even
  // then.
  if (const RasterClip& clip = frame.GetClipProperties(); clip.IsValid() && areNumbers(clip.ComputeStrokePoints())) {
    for (const KyGePoint3d& point : clip.ComputeStrokePoints()) clipPoints.push_back({point.x, point.y});
  }
  // Bits are added to the mask, as points are to the boundary above, so the state must be a fresh
  // one.
  for (std::size_t view = 0; view < MsViewGroup::kMostViews; ++view) {
    if (frame.GetViewState(view)) viewMask |= MsViewGroup::maskOfView(view);
  }
}

void MsRasterState::writeToElement(DgnRasterFrame& frame) const {
  constexpr std::int32_t kDesignPlane = 2;
  frame.SetMatrix(KyGeMatrix3d().setAxes(origin, u, v, {}));
  frame.SetExtent(extent);
  frame.SetScanningResolution(scanningResolution);
  frame.SetContrast(contrast);
  frame.SetBrightness(brightness);
  frame.SetNativeTransparencyState(hasNativeTransparency);
  frame.SetImageTransparencyLevel(transparencyLevel);
  frame.SetTransparencyState(isTransparent);
  frame.SetInvertState(isInverted);
  frame.SetClipState(isClipEnabled);
  frame.SetDisplayPriorityPlane(kDesignPlane);
  // The test for isDisplayed stands in the loop head: a raster that is displayed leaves the view
  // states of the frame alone, and one that isn't is switched off view by view. The mask read on
  // import isn't written.
  for (std::size_t view = 0; !isDisplayed && view < MsViewGroup::kMostViews; ++view) frame.SetViewState(view, false);
  // Without points the clip properties of the frame stay untouched, though its clip state has been
  // set above.
  if (clipPoints.empty()) return;
  RasterClip clip;
  for (const KyGePoint2d& point : clipPoints) clip.points.push_back({point.x, point.y, 0.0});
  frame.SetClipProperties(clip);
}

Status MsRasterRefAttachment::fromElement(const ElementHandle& handle) {
  if (Status status = MsGrElement::fromElement(handle); failed(status)) return status;
  const DgnRasterFrame* frame = IRasterAttachmentQuery::GetFrame(handle);
  if (!frame) return Status::InvalidInput;
  const KyString scheme = L"file://";
  m_fileName = frame->GetFilename();
  m_fileSpec = frame->GetFilespec();
  if (m_fileSpec.left(scheme.length()).equalsNoCase(scheme)) m_fileSpec = m_fileSpec.mid(scheme.length());
  m_colorMode = frame->GetColorMode();
  m_state.readFromElement(*frame);
  // The origin alone decides here. Pixel steps that are zero or not finite are let through,
  // because placeImage puts unit axes in their place.
  return areNumbers({&m_state.origin, 1}) ? Status::Ok : Status::InvalidInput;
}

Status MsRasterRefAttachment::createElement(EditElementHandle& handle, DgnModelRef& model) {
  // Needs only the names. Matrix, extent, colours and clip come with toElement, which has to run
  // on the same handle afterwards.
  const auto made = IRasterAttachmentEdit::CreateRasterAttachment(handle, m_fileName, m_fileSpec, {}, {1, 1}, &model);
  return failed(made) ? Status::DgnLibraryFailed : Status::Ok;
}

Status MsRasterRefAttachment::toElement(EditElementHandle& handle) {
  if (Status status = MsGrElement::toElement(handle); failed(status)) return status;
  DgnRasterFrame* frame = IRasterAttachmentEdit::GetFrameP(handle);
  if (!frame) return Status::InvalidInput;
  frame->SetColorMode(m_colorMode);
  m_state.writeToElement(*frame);
  return Status::Ok;
}

namespace {

// Import sets this value and export compares with it. That is how an image with the bare
// transparency flag comes back with the flag and no level.
const KyCmTransparency kHalfOpaque(128);

}  // namespace

// ---- Import

namespace {

// -128 to 127 against 0 to 100.
int percentOf(std::int8_t value) { return (value * 100 / (value < 0 ? 128 : 127) + 100) / 2; }

// Away from neutral for the brighter half, since what is behind the point is cut off on the way back.
std::int8_t levelOf(int percent) {
  // 75 percent is 50 from neutral, and (50 * 127 + 99) / 100 is 64, which percentOf turns into 75
  // again; 63 would come back as 74. The clamp keeps the result within -128 to 127, so the cast
  // loses nothing.
  const int fromNeutral = (std::clamp(percent, 0, 100) - 50) * 2;
  return static_cast<std::int8_t>(fromNeutral < 0 ? fromNeutral * 128 / 100 : (fromNeutral * 127 + 99) / 100);
}

// Without a view group every view counts as open.
bool showsInAnOpenView(std::uint8_t viewMask, MsDatabase& file) {
  const MsModel* model = file.getActiveModel();
  const MsViewGroup* group = model ? file.getDictionary().findViewGroupForModel(model->getIndex()) : nullptr;
  // A raster that is on in views 0 and 2 while only view 1 is open gives 0 and counts as hidden.
  // So does an empty mask, with or without a group.
  return (group ? viewMask & group->getOpenViewMask() : viewMask) != 0;
}

}  // namespace

Status MsRasterRefAttachment::placeImage(KyDbRasterImage& image) const {
  const auto direction = [](const KyGeVector3d& step, const KyGeVector3d& otherwise) {
    // A step of no length has no direction, and one that isn't finite can't be normalized, so the
    // given axis stands in.
    return step.isZeroLength() || !std::isfinite(step.length()) ? otherwise : step.normal();
  };
  const KyGeVector3d u = direction(m_state.u, KyGeVector3d::kUnitX);
  KyGeVector3d v = direction(m_state.v, KyGeVector3d::kUnitY);
  // Parallel steps, or a replaced axis that happens to run along the other step, would span no
  // area. The width keeps its direction and the height gives way.
  if (u.crossProduct(v).isZeroLength()) v = u.perpendicularVector();  // the host takes no image without an area
  // The steps supply directions alone, as they are unit vectors by now. The lengths of the sides
  // come from the extent.
  return image.setOrientation(convertPointDgn2Dwg(m_state.origin), imageSide(u, m_state.extent.x),
                              imageSide(v, m_state.extent.y));
}

// An image that only says that it is transparent is so half.
Status MsRasterRefAttachment::applyDisplay(KyDbRasterImage& image, bool isShown) const {
  // A level above 0 goes before the bare flag and is told by the fade. Native transparency also
  // rules out the half, so kHalfOpaque is set for the flag alone.
  const bool isFaded = m_state.transparencyLevel > 0;
  const bool isHalf = m_state.isTransparent && !m_state.hasNativeTransparency && !isFaded;
  // Each setter has already run when its result is added, so one that refuses doesn't keep the
  // later ones from being tried.
  FirstFailure setters;
  setters.add(image.setContrast(percentOf(m_state.contrast)));
  setters.add(image.setBrightness(percentOf(m_state.brightness)));
  // Whole-number division rounds down: 255 gives 100, 128 gives 50, and levels 1 and 2 give no
  // fade at all.
  setters.add(image.setFade(m_state.transparencyLevel * 100 / 255));
  setters.add(image.setDisplayOption(ImageOption::Clip, m_state.isClipEnabled));
  setters.add(image.setDisplayOption(ImageOption::Show, isShown));
  setters.add(image.setDisplayOption(ImageOption::Transparent, m_state.hasNativeTransparency || isHalf));
  if (isHalf) setters.add(image.setTransparency(kHalfOpaque));
  if (isUnseen()) setters.add(image.setVisibility(Visibility::Invisible));
  return setters.status();
}

Status MsRasterRefAttachment::appendToDwg(KyDbBlockTableRecord& owner, KyDbObjectIdArray& ids) {
  // Without the image module the attachment is passed over and the import goes on. The same holds
  // below when neither name nor path is known or no definition can be made.
  if (!isImageModuleLoaded()) return Status::Ok;
  KyDbDatabase* drawing = currentDwgDatabase();
  MsDatabase* file = currentV8Database();
  if (!drawing || !file) return Status::MissingObject;
  // The full path goes first and the bare name stands in for it. If the search below finds
  // nothing, this path goes into the definition as it is.
  const KyString& path = m_fileSpec.isEmpty() ? m_fileName : m_fileSpec;
  if (path.isEmpty()) return Status::Ok;

  const KyString& name = m_fileName.isEmpty() ? path : m_fileName;
  const KyString nearDesign = resolveReferenceFilePath(path, name, file->getFileName(), HostSearch::Yes);
  std::unique_ptr<KyDbRasterImageDef> definition = makeImageDefinition(nearDesign.isEmpty() ? path : nearDesign, path);
  if (!definition) return Status::Ok;
  bool isFound = false;
  if (Status status = loadImageDefinition(*definition, *file, isFound); failed(status)) return status;
  // An image whose file isn't found is left out of a drawing that was already in use. Otherwise it
  // is still posted, so that its place and path are kept.
  if (!isFound && file->getSettingsRecord().drawingUse == MsDgnImportOptions::kIntoUsedDrawing) return Status::Ok;
  std::unique_ptr<KyDbRasterImage> image;
  if (Status status = makeImage(*drawing, *file, std::move(definition), path, image); failed(status)) return status;

  if (Status status = placeImage(*image); failed(status)) return status;
  const bool isShown = showsInAnOpenView(m_state.viewMask, *file);
  if (Status status = applyDisplay(*image, isShown); failed(status)) return status;
  const MsImageClip clip{m_state.clipPoints, {}};
  // The clip is applied only when the file was found. Without it, an enabled clip is handed to
  // recordUnmeasuredClip instead, and one that is switched off is passed over.
  if (isFound) {
    if (Status status = applyImageClip(clip, *image); failed(status)) return status;
    if (!m_state.isClipEnabled) image->setDisplayOption(ImageOption::Show, isShown);  // such a clip hides nothing
  } else if (m_state.isClipEnabled) {
    recordUnmeasuredClip(clip, *image);
  }
  KyDbObjectId layer, id;
  file->findDwgLayerIdForLevel(getLevelId(), layer);
  if (Status status = appendImage(std::move(image), layer, *file, owner, id); failed(status)) return status;
  ids.append(id);
  file->setDwgIdForElement(getElementId(), id);
  // The image has been given away to appendImage, so it has to be opened again by its id before
  // the common properties can be set.
  const KyDbOpened<KyDbObject> posted(id, OpenMode::Write);
  return posted ? MsGrElement::finishDwgObject(*posted) : posted.status();
}

// ---- Export

void MsRasterRefAttachment::takePlace(const KyDbRasterImage& image) {
  KyGePoint3d origin;
  KyGeVector3d u, v;
  image.getOrientation(origin, u, v);
  // The drawing gives u and v as whole sides, while the state wants the step of one pixel: a side
  // of 10 units with 200 pixels makes a step of 0.05, then converted. Pixel counts and side
  // lengths are divisors below, so this runs after checkImageSize has passed the image.
  const KyDbPixelSize size = image.imageSize(false);
  m_state.origin = convertPointDwg2Dgn(origin, GlobalOrigin::Add);
  m_state.u = u * convertLengthDwg2Dgn(1 / size.width);
  m_state.v = v * convertLengthDwg2Dgn(1 / size.height);
  m_state.extent = {convertLengthDwg2Dgn(u.length()), convertLengthDwg2Dgn(v.length())};
  m_state.scanningResolution = {image.scale().x * kMillimetresPerInch * size.width / u.length(),
                                image.scale().y * kMillimetresPerInch * size.height / v.length()};
}

void MsRasterRefAttachment::takeDisplay(const KyDbRasterImage& image, const KyDbRasterImageDef& definition) {
  constexpr int kBitonal = 1;
  constexpr std::uint32_t kMonochromeMode = 9, kColorMode = 6;
  m_state.contrast = levelOf(image.contrast());
  m_state.brightness = levelOf(image.brightness());
  m_state.isClipEnabled = image.displayOption(ImageOption::Clip);
  const bool hasTransparentColor = image.displayOption(ImageOption::Transparent);
  // The counterpart of isHalf in applyDisplay. Such an image gets the plain flag back, without
  // native transparency and without a recorded loss.
  const bool isHalf = hasTransparentColor && image.fade() == 0 && image.transparency() == kHalfOpaque;
  if (isSeenThrough(image) && !isHalf) recordLoss(MsLoss::Transparency, image);
  m_state.hasNativeTransparency = hasTransparentColor && !isHalf;
  m_state.isTransparent = hasTransparentColor || image.fade() > 0;
  // The half added makes the cast round to the nearest: a fade of 50 gives 128, which import turns
  // into 50 again. A fade of 100 would give 256, too much for a byte, hence the clamp.
  m_state.transparencyLevel = static_cast<std::uint8_t>(std::clamp(image.fade() * 2.56 + 0.5, 0.0, 255.0));
  // A bitonal image is written as inverted and in the monochrome mode; the two must go together.
  m_state.isInverted = definition.organization() == kBitonal;
  m_colorMode = m_state.isInverted ? kMonochromeMode : kColorMode;
  // Unloading hides an image. One whose file is missing or of a kind that the host can't read still shows.
  const bool isUnloaded =
      !definition.isLoaded() && !definition.activeFileName().isEmpty() && definition.size() != KyDbPixelSize();
  m_state.isDisplayed = image.displayOption(ImageOption::Show) && !isUnloaded;
}

Status MsRasterRefAttachment::fromDwgEntity(const KyDbObject* object, bool& handled) {
  if (Status status = MsGrElement::fromDwgEntity(object, handled); failed(status) || !handled) return status;
  // The base class has accepted the entity, but an early return below must still report it as not
  // taken. Only the end sets this to true.
  handled = false;
  const KyDbRasterImage* image = KyDbRasterImage::cast(object);
  if (!image || !checkImageSize(*image)) return Status::Ok;
  const KyDbOpened<KyDbRasterImageDef> definition(image->definition(), OpenMode::Read);
  if (!definition) return recordLoss(MsLoss::FailedEntity, *image), Status::Ok;
  recordMissingImage(*definition);
  m_fileSpec = findImageFile(*definition, *currentDwgDatabase());
  m_fileName = makeRelativePath(m_fileSpec, currentV8Database()->getFileName());  // looked for first
  takePlace(*image);
  takeDisplay(*image, *definition);
  // An image without a clip leaves the boundary empty, and writeToElement then writes no clip
  // properties.
  if (image->isClipped()) {
    m_state.clipPoints = toDgnBoundary(image->clipPolygon().items(), image->imageSize(false).height);
  }
  handled = true;
  return Status::Ok;
}
