#include "v8/views/view.h"

#include "common/drawing/ucs.h"
#include "common/drawing/view_records.h"
#include "core/session/first_failure.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/dgn/file/attachment.h"
#include "platform/dgn/views/string_module.h"
#include "platform/host/geometry/ge.h"
#include "v8/file/database.h"

namespace {

constexpr double kHalfDepthInHeights = 10.0;
constexpr double kDefaultLensLength = 50.0;

double lengthOr(double uors, double otherwise) {
  const double length = convertLengthDgn2Dwg(uors);
  return length >= kTiny && std::isfinite(length) ? length : otherwise;
}

DgnModelRef* findShownModel(const ViewInfo& view, std::uint64_t attachmentId) {
  DgnModel* model = view.GetRootModelP();
  if (!model || attachmentId == 0) return model;
  return model->FindDgnAttachmentByElementId(attachmentId);
}

}  // namespace

ViewGeomInfo makeViewGeometry(const MsViewportSettings& view, const MsViewFlags& flags) {
  const double halfDepth = kHalfDepthInHeights * view.height;
  const KyGePoint3d camera = view.target + view.viewDirection;
  ViewGeomInfo geometry;
  geometry.flags = packViewFlags(flags);
  geometry.origin = convertPointDwg2Dgn(camera + viewCornerOffset(view, halfDepth), GlobalOrigin::Add);
  geometry.delta = {convertLengthDwg2Dgn(view.width), convertLengthDwg2Dgn(view.height),
                    convertLengthDwg2Dgn(2 * halfDepth)};
  geometry.rotation = rotMatrix::FromMatrix(viewRotation(view.twist, view.viewDirection));
  geometry.clipDistance = convertLengthDwg2Dgn(halfDepth);
  geometry.cameraDistance = convertLengthDwg2Dgn(view.viewDirection.length());
  geometry.cameraPosition = convertPointDwg2Dgn(camera, GlobalOrigin::Add);
  return geometry;
}

void MsView::readFromViewGroup(const ViewGroup& group, std::uint8_t number) {
  m_info = group.GetViewInfo(number);
  m_window = group.GetViewPortInfo(number);
  m_number = number;
}

void MsView::readFromNamedView(const NamedView& view) {
  setName(KyDgnMsStr::getNamedViewName(view));
  setDwgName(KyDgnMsStr::getNamedViewDescription(view));
  m_info = view.GetViewInfo();
}

Status MsView::writeToNamedView(DgnFile& file) const {
  const std::shared_ptr<NamedView> view = NamedView::Create(file, getName());
  if (!view) return Status::InvalidInput;
  view->SetViewInfo(m_info);
  view->SetDescription(getDwgName());
  return failed(view->WriteToFile()) ? Status::InvalidInput : Status::Ok;
}

std::optional<bool> MsView::getLevelDisplay(std::uint64_t attachment, std::uint32_t levelId) const {
  DgnModelRef* model = findShownModel(m_info, attachment);
  bool displayed = true;
  if (!model || failed(m_info.GetEffectiveLevelDisplay(displayed, *model, levelId))) return std::nullopt;
  return displayed;
}

KyGePoint3d MsView::getCameraPosition() const {
  return geometry().cameraDistance > kTiny ? geometry().cameraPosition : KyGePoint3d();
}

KyGeMatrix3d MsView::getRotation() const {
  const KyGeMatrix3d rotation = geometry().rotation.ToMatrix();
  return rotation.determinant() >= kTiny ? rotation : KyGeMatrix3d();
}

KyGeVector3d MsView::getViewDirection() const { return viewDirectionOf(getRotation()); }

double MsView::getTwist() const {
  const double twist = viewTwistOf(getRotation());
  return twist < -kTiny ? twist + kTwoPi : std::max(twist, 0.0);
}

MsViewportSettings MsView::toSettings(const KyGePoint3d& target) const {
  MsViewportSettings view;
  setFlagsFromViewFlags(view, getViewFlags());
  view.target = target;
  view.viewDirection = getViewDirection();
  view.twist = getTwist();
  view.width = lengthOr(getDelta().x, 1.0);
  view.height = lengthOr(getDelta().y, 1.0);
  view.frontClipDistance = std::isfinite(getClipDistance()) ? -convertLengthDgn2Dwg(getClipDistance()) : 0.0;
  KyGeVector3d corner = convertPointDgn2Dwg(getOrigin()) - target;
  corner.transformBy(getRotation());
  if (!std::isfinite(corner.length())) corner = {};
  view.center = {corner.x + lengthOr(getDelta().x, 0.0) / 2, corner.y + lengthOr(getDelta().y, 0.0) / 2};

  if (const std::optional<IAuxCoordSys>& system = m_info.GetAuxCoordinateSystem()) {
    const rotMatrix& axes = system->GetRotation();
    view.acsOrigin = convertPointDgn2Dwg(system->GetOrigin());
    view.acsName = system->GetName();
    if (areUcsAxes(axes.GetRow(0), axes.GetRow(1)) &&
        axes.GetRow(0).crossProduct(axes.GetRow(1)).isEqualTo(axes.GetRow(2))) {
      view.acsXAxis = axes.GetRow(0);
      view.acsYAxis = axes.GetRow(1);
    }
  }
  return view;
}

Status MsView::toDwgEntity(std::unique_ptr<KyDbObject>& object) {
  auto record = std::make_unique<KyDbViewTableRecord>();
  Status named = record->setName(getName());
  if (MsDatabase* file = currentV8Database(); failed(named) && file)
    named = record->setName(file->nextAnonymousViewName());
  if (succeeded(named)) object = std::move(record);
  return named;
}

Status MsView::finishDwgObject(KyDbObject& object) {
  KyDbViewTableRecord* record = KyDbViewTableRecord::cast(&object);
  if (!record) return Status::MissingObject;
  const MsViewportSettings view = toSettings({});
  showView(view, *record);
  record->setLensLength(lengthOr(geometry().cameraDistance, kDefaultLensLength));
  if (!view.acsXAxis.isZeroLength()) {
    if (Status status = record->setUcs(view.acsOrigin, view.acsXAxis, view.acsYAxis); failed(status)) return status;
  }
  return MsElement::finishDwgObject(object);
}

Status MsView::fromDwgEntity(const KyDbObject* object, bool& handled) {
  handled = false;
  const KyDbViewTableRecord* record = KyDbViewTableRecord::cast(object);
  MsDatabase* file = currentV8Database();
  if (!record || record->name().isEmpty() || !file) return Status::MissingObject;
  setName(file->legalizeViewName(record->name(), NameSide::Dgn));
  const MsViewFlags flags = MsViewFlags::with({2, 4, 6, 7, 8, 18, 31, 34, 35, 37, 46, 49, 50});
  m_info.SetGeomInfo(makeViewGeometry(MsViewportSettings::fromViewTableRecord(*record), flags));
  handled = true;
  return Status::Ok;
}

MsView* MsViews::add(std::unique_ptr<MsView> view) {
  MsView* present = findByName(view->getName());
  return present ? present : take(std::move(view));
}

void MsViewHeader::readNamedViews(DgnFile& file) {
  for (std::size_t i = 0; const NamedView* named = KyDgnMsStr::getNamedView(file.GetNamedViews(), i); ++i) {
    auto view = std::make_unique<MsView>();
    view->readFromNamedView(*named);
    m_views.add(std::move(view));
  }
}

Status MsViewHeader::writeNamedViews(DgnFile& file) const {
  FirstFailure written;  // a refusal costs only its view
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    written.add(static_cast<const MsView*>(getChild(i))->writeToNamedView(file));
  }
  return written.status();
}
