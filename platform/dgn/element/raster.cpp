#include "platform/dgn/element/raster.h"

#include "platform/dgn/base/archive.h"
#include "platform/dgn/element/bodies.h"
#include "platform/dgn/file/model.h"

namespace {

struct RasterBody final : DgnElementBody {
  static constexpr DgnBodyKind kKind = DgnBodyKind::Raster;
  DgnRasterFrame frame;

  DgnBodyKind kind() const override { return kKind; }
  void archive(DgnArchive& io) override { io(frame); }
  void addToRange(KyDbExtents& range) const override {
    const rotMatrix steps = rotMatrix::FromMatrix(frame.matrix);
    const KyGeVector3d x = steps.GetColumn(0).normal() * frame.extent.x,
                       y = steps.GetColumn(1).normal() * frame.extent.y;
    for (const KyGeVector3d& corner : {KyGeVector3d(), x, y, x + y}) range.addPoint(transformOrigin() + corner);
  }
  KyGePoint3d transformOrigin() const override { return KyGePoint3d() + frame.matrix.translationPart(); }
};

}  // namespace

std::unique_ptr<DgnElementBody> makeRasterBody() { return std::make_unique<RasterBody>(); }

const DgnRasterFrame* IRasterAttachmentQuery::GetFrame(const ElementHandle& handle) {
  const RasterBody* body = bodyOf<RasterBody>(handle);
  return body ? &body->frame : nullptr;
}

DgnRasterFrame* IRasterAttachmentEdit::GetFrameP(EditElementHandle& handle) {
  RasterBody* body = bodyOf<RasterBody>(handle);
  return body ? &body->frame : nullptr;
}

DgnLibraryStatus IRasterAttachmentEdit::CreateRasterAttachment(EditElementHandle& out, const KyString& filename,
                                                               const KyString& filespec, const KyGeMatrix3d& matrix,
                                                               const KyGeVector2d& extent, DgnModelRef* model) {
  auto body = std::make_unique<RasterBody>();
  body->frame.filename = filename;
  body->frame.filespec = filespec;
  body->frame.matrix = matrix;
  body->frame.extent = extent;
  return createDgnElement(out, dgnelement::kRaster, std::move(body), model && model->Is3d(), model);
}
