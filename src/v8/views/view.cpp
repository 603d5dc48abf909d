/*
 * Converts the views of a design file to drawing settings and records, and back. Reading fills the
 * view information from a view group or a named view, and toSettings derives all drawing values
 * from it. For a named view, toDwgEntity makes a record that has only its name, and
 * finishDwgObject fills it after it has joined the table. In the other direction fromDwgEntity
 * builds the geometry, takes description and levels from the known design, and stores direction
 * and twist as extended data. These are put back over the derived values on a later import.
 */
#include "v8/views/view.h"

#include "common/drawing/host_xdata.h"
#include "common/drawing/ucs.h"
#include "common/drawing/view_records.h"
#include "core/session/first_failure.h"
#include "core/session/losses.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/dgn/file/attachment.h"
#include "platform/dgn/views/string_module.h"
#include "platform/host/geometry/ge.h"
#include "v8/element/xdata.h"
#include "v8/file/database.h"
#include "v8/file/known_design.h"
#include "v8/tables/level.h"
#include "v8/tables/reg_app.h"

namespace {

constexpr std::uint16_t kDirectionItem = 1011;  // of extended data
constexpr double kHalfDepthInHeights = 10.0;

double lengthOr(double uors, double otherwise) {
  const double length = convertLengthDgn2Dwg(uors);
  // A NaN fails the first comparison, and infinity the second, so both give the fallback, as do
  // zero and negative lengths.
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
  // The direction is not normalised here: its length is the camera distance that is stored below.
  const KyGePoint3d camera = view.target + view.viewDirection;
  ViewGeomInfo geometry;
  geometry.flags = packViewFlags(flags);
  geometry.origin = convertPointDwg2Dgn(camera + viewCornerOffset(view, halfDepth), GlobalOrigin::Add);
  geometry.delta = {convertLengthDwg2Dgn(view.width), convertLengthDwg2Dgn(view.height),
                    convertLengthDwg2Dgn(2 * halfDepth)};
  geometry.rotation = rotMatrix::FromMatrix(viewRotation(view.twist, view.viewDirection));
  geometry.clipDistance = convertLengthDwg2Dgn(halfDepth);
  // Stored distances have the opposite sign. With a height of 5 the half depth is 50; a back clip
  // alone at -30 puts the front at -30 + 100 = 70, and -70 and 30 are stored.
  if (view.clipsFront || view.clipsBack) {  // one that is off is as far away as the view is deep
    const double front = view.clipsFront ? view.frontClipDistance : view.backClipDistance + 2 * halfDepth;
    const double back = view.clipsBack ? view.backClipDistance : front - 2 * halfDepth;
    geometry.clipDistance = convertLengthDwg2Dgn(-front);
    geometry.further = convertLengthDwg2Dgn(-back);
  }
  geometry.cameraDistance = convertLengthDwg2Dgn(view.viewDirection.length());
  geometry.cameraPosition = convertPointDwg2Dgn(camera, GlobalOrigin::Add);
  return geometry;
}

IAuxCoordSys makeAuxCoordSystem(const KyGePoint3d& origin, const KyGeVector3d& xAxis, const KyGeVector3d& yAxis) {
  // The axes go in as columns and are transposed into rows, which is how getAcsAxes reads them.
  // The third is their cross product, which that method checks.
  rotMatrix axes = rotMatrix::FromColumns(xAxis, yAxis, xAxis.crossProduct(yAxis));
  axes.Transpose();
  IAuxCoordSys system;
  system.SetOrigin(convertPointDwg2Dgn(origin, GlobalOrigin::Add));
  system.SetRotation(axes);
  return system;
}

void clipView(const MsViewportSettings& view, KyDbAbstractViewTableRecord& record) {
  // Clips that enclose no depth, such as 0 and 0, leave the record as it is.
  if (!(view.frontClipDistance > view.backClipDistance)) return;
  record.setFrontClipEnabled(view.clipsFront);
  record.setBackClipEnabled(view.clipsBack);
  if (view.clipsFront) record.setFrontClipDistance(view.frontClipDistance);
  if (view.clipsBack) record.setBackClipDistance(view.backClipDistance);
}

void MsView::readFromViewGroup(const ViewGroup& group, std::uint8_t number) {
  m_info = group.GetViewInfo(number);
  m_window = group.GetViewPortInfo(number);
  m_number = number;
}

void MsView::readFromNamedView(const NamedView& view) {
  setName(KyDgnMsStr::getNamedViewName(view));
  // The description travels as the drawing name of the element, and writeToNamedView puts it back.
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
  // An empty result means that the model or the level could not be found, which callers must tell
  // apart from a level that is off.
  if (!model || failed(m_info.GetEffectiveLevelDisplay(displayed, *model, levelId))) return std::nullopt;
  return displayed;
}

// A distance up to kTiny counts as no camera. The position is then the origin, so that position
// minus direction times distance gives the origin too.
double MsView::getCameraDistance() const { return geometry().cameraDistance > kTiny ? geometry().cameraDistance : 0.0; }

KyGePoint3d MsView::getCameraPosition() const {
  return getCameraDistance() > 0.0 ? geometry().cameraPosition : KyGePoint3d();
}

KyGeMatrix3d MsView::getRotation() const {
  const KyGeMatrix3d rotation = geometry().rotation.ToMatrix();
  // A singular or mirrored matrix, or one with NaN, is replaced by a default one, as direction and
  // twist could not be derived from it.
  return rotation.determinant() >= kTiny ? rotation : KyGeMatrix3d();
}

KyGeVector3d MsView::getViewDirection() const { return viewDirectionOf(getRotation()); }

double MsView::getTwist() const {
  const double twist = viewTwistOf(getRotation());
  // Negative angles gain a full turn, so -π/2 becomes 3π/2. Those that are negative only by
  // rounding become 0 rather than nearly a full turn.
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
  const KyGePoint3d seen = getCameraPosition() - getViewDirection() * getCameraDistance();
  // Stored clip distances count from the point the camera looks at, those of the drawing from the
  // given target. The shift is the way between the two along the view direction: with a shift of
  // 5, a stored -2 becomes 5 + 2 = 7.
  const double shift =
      getCameraDistance() > 0.0 ? (convertPointDgn2Dwg(seen) - target).dotProduct(view.viewDirection) : 0.0;
  const auto fromTarget = [&](double stored) {
    const double distance = shift - convertLengthDgn2Dwg(stored);
    return std::isfinite(distance) ? distance : 0.0;
  };
  view.frontClipDistance = fromTarget(geometry().clipDistance);
  view.backClipDistance = fromTarget(geometry().further);
  KyGeVector3d corner = convertPointDgn2Dwg(getOrigin()) - target;
  // The corner must be turned into the axes of the view before half the size is added, since width
  // and height are measured there: (-5, -3) with a size of 10 by 6 gives the centre (0, 0).
  corner.transformBy(getRotation());
  if (!std::isfinite(corner.length())) corner = {};
  // The fallback is 0 here, not 1 as above, so that an unusable size does not move the centre.
  view.center = {corner.x + lengthOr(getDelta().x, 0.0) / 2, corner.y + lengthOr(getDelta().y, 0.0) / 2};

  if (KyGePoint3d origin; getAcsOrigin(origin)) view.acsOrigin = convertPointDgn2Dwg(origin);
  (void)getAcsAxes(view.acsXAxis, view.acsYAxis);  // without one they stay as they are
  return view;
}

bool MsView::getAcsOrigin(KyGePoint3d& origin) const {
  const std::optional<IAuxCoordSys>& system = m_info.GetAuxCoordinateSystem();
  if (system) origin = system->GetOrigin();
  return system.has_value();
}

bool MsView::getAcsAxes(KyGeVector3d& xAxis, KyGeVector3d& yAxis) const {
  const std::optional<IAuxCoordSys>& system = m_info.GetAuxCoordinateSystem();
  if (!system) return false;
  const KyGeVector3d x = system->GetRotation().GetRow(0), y = system->GetRotation().GetRow(1);
  // Only a right-handed set of axes is accepted. Otherwise the output stays untouched, and a zero
  // x axis tells finishTile and finishDwgObject that there is none.
  if (!areUcsAxes(x, y) || !x.crossProduct(y).isEqualTo(system->GetRotation().GetRow(2))) return false;
  xAxis = x, yAxis = y;
  return true;
}

Status MsView::toDwgEntity(std::unique_ptr<KyDbObject>& object) {
  auto record = std::make_unique<KyDbViewTableRecord>();
  Status named = record->setName(getName());
  // A name that the record refuses is replaced by a generated one. The object is handed out only
  // if one of the two was accepted.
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
  clipView(view, *record);
  if (!view.acsXAxis.isZeroLength()) {
    if (Status status = record->setUcs(view.acsOrigin, view.acsXAxis, view.acsYAxis); failed(status)) return status;
  }
  // This must come after showView, whose direction and twist it replaces with the stored ones.
  if (const MsDatabase* file = currentV8Database()) restoreSight(*record, *file);
  return MsElement::finishDwgObject(object);
}

Status MsView::keepSight(const KyDbViewTableRecord& record, const MsDatabase& file, bool& isKept) {
  const MsRegAppTable* applications = file.getRegAppHeader();
  if (!applications) return Status::MissingObject;
  const std::uint64_t application = applications->findElementIdByName(kDgnApplication);
  // Without the application the items could not be recognised later. The view then counts as not
  // handled, and exportRecord drops it.
  isKept = application != 0;
  if (!isKept) return Status::Ok;
  // The three items must stay together in this order, because restoreSight looks for just this
  // sequence. The direction is added to the origin since the item holds a point.
  addXDataItem({xdatacode::kApplication, application});
  addXDataItem({kDirectionItem, KyGePoint3d() + record.viewDirection()});
  addXDataItem({xdatacode::kReal, record.viewTwist()});
  return Status::Ok;
}

void MsView::restoreSight(KyDbViewTableRecord& record, const MsDatabase& file) const {
  const MsRegAppTable* applications = file.getRegAppHeader();
  const std::uint64_t application = applications ? applications->findElementIdByName(kDgnApplication) : 0;
  const std::span<const MsXDataValue> items = getXDataItems();
  // Writing i + 2 < size avoids an unsigned underflow with fewer than three items. The scan does
  // not stop at a match, so the last complete triple wins.
  for (std::size_t i = 0; application != 0 && i + 2 < items.size(); ++i) {
    const auto* named = std::get_if<std::uint64_t>(&items[i].value);
    const auto* direction = std::get_if<KyGePoint3d>(&items[i + 1].value);
    const auto* twist = std::get_if<double>(&items[i + 2].value);
    if (items[i].code != xdatacode::kApplication || !named || *named != application || !direction || !twist) continue;
    record.setViewDirection(direction->toVector());
    record.setViewTwist(*twist);
  }
}

Status MsView::fromDwgEntity(const KyDbObject* object, bool& handled) {
  handled = false;
  const KyDbViewTableRecord* record = KyDbViewTableRecord::cast(object);
  MsDatabase* file = currentV8Database();
  if (!record || record->name().isEmpty() || !file) return Status::MissingObject;
  // The name must be set before keepKnownView, which finds the earlier view by it.
  setName(file->legalizeViewName(record->name(), NameSide::Dgn));
  MsViewFlags flags = MsViewFlags::with({2, 4, 6, 7, 8, 18, 31, 34, 35, 37, 46});
  // These flags say that a clip is absent, hence the negation.
  flags.set(MsViewFlags::kNoFrontClip, !record->frontClipEnabled());
  flags.set(MsViewFlags::kNoBackClip, !record->backClipEnabled());
  m_info.SetGeomInfo(makeViewGeometry(MsViewportSettings::fromViewTableRecord(*record), flags));
  KyGePoint3d origin;
  KyGeVector3d x, y;
  if (succeeded(record->getUcs(origin, x, y))) m_info.SetAuxCoordinateSystem(makeAuxCoordSystem(origin, x, y));
  keepKnownView(*file);
  if (!record->categoryName().isEmpty()) recordLoss(MsLoss::ViewCategory, record->name());
  return keepSight(*record, *file, handled);
}

// A drawing has neither a description for a view nor levels that only that one hides.
void MsView::keepKnownView(MsDatabase& file) {
  const auto& known = file.conversionData<MsKnownDesign>();
  const NamedView* view = known.findView(getName());
  MsModel* model = file.getActiveModel();
  // Levels are set for the active model, so without one the description is not taken over either.
  if (!view || !model) return;
  setDwgName(view->GetDescription());
  for (const auto& [level, isShown] : known.getLevelsOf(view->GetViewInfo(), *file.getLevelHeader()))
    m_info.SetLevelDisplay(*model->getDgnModel(), level, isShown);
}

MsView* MsViews::add(std::unique_ptr<MsView> view) {
  // The first view of a name wins. A later one is destroyed with its pointer, and the caller gets
  // the present one to pair its id with.
  MsView* present = findByName(view->getName());
  return present ? present : take(std::move(view));
}

void MsViewHeader::readNamedViews(DgnFile& file) {
  // The loop ends at the first index that answers null.
  for (std::size_t i = 0; const NamedView* named = KyDgnMsStr::getNamedView(file.GetNamedViews(), i); ++i) {
    auto view = std::make_unique<MsView>();
    view->readFromNamedView(*named);
    m_views.add(std::move(view));
  }
}

Status MsViewHeader::writeNamedViews(DgnFile& file) const {
  FirstFailure written;  // a refusal costs only its view
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    // The cast is unchecked and relies on the children of this header being views.
    written.add(static_cast<const MsView*>(getChild(i))->writeToNamedView(file));
  }
  return written.status();
}
