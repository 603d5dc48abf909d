/*
 * Converts between the view block of a V7 design and MsViewportSettings, and on that basis moves
 * saved views in both directions. On import toDwgEntity makes a record with nothing but its name,
 * and finishDwgObject fills in the view once the record stands in its table. On export
 * fromDwgEntity does all at once and takes over what an earlier design knew of the view. A view
 * block is a box with a depth, which settingsToView has to work out from how far the shown
 * contents reach.
 */
#include "v7/views/view.h"

#include "common/drawing/view_records.h"
#include "core/session/losses.h"
#include "core/session/trans_context.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/database/db_database.h"
#include "v7/element/fields.h"
#include "v7/file/database.h"
#include "v7/file/known_design.h"

namespace {

// Bits of the flags in the view block. On export both kPatterns and kFill follow showsFill, while
// on import only kFill is read.
enum ViewFlag : std::uint16_t { kLineWeights = 0x0008, kPatterns = 0x0010, kGrid = 0x0200 };
enum Switch : std::uint16_t { kFill = 0x0001, kUcsIcon = 0x0004, kClipFrames = 0x0800 };

// Changes one flag and leaves the others as they are. The operators yield an int, hence the cast.
std::uint16_t with(std::uint16_t flags, std::uint16_t flag, bool set) {
  return static_cast<std::uint16_t>(set ? flags | flag : flags & ~flag);
}

// Keeps a zero, tiny or negative extent out of the settings, where it would make a view without
// width or height.
double lengthOrOne(double length) {
  const double converted = convertLengthDgn2Dwg(length);
  return converted < kTiny ? 1.0 : converted;
}

// Measured along the view direction from the target, with back below front. The active depth is
// that of the target unless depthsOf had to centre the range elsewhere.
struct Depths {
  double back;
  double front;
  double active = 0.0;  // where programs set points
};

// Programs show nothing that lies before or behind their views. These reach some heights of the view to both sides of
// the target, and as far as what they show does. Where both are too far apart for the file's numbers, the latter
// counts.
Depths depthsOf(const MsViewportSettings& view, const MsV7ShownDepths& shown) {
  // With a height of 10 and contents from -100 to 20, around is 50, so back is min(-50, -110) =
  // -110 and front is max(50, 30) = 50.
  constexpr double kHeights = 5.0, kMostUors = 2147483647.0;
  const double around = kHeights * view.height, most = convertLengthDgn2Dwg(kMostUors);
  const Depths depths{std::min(-around, shown.low - view.height), std::max(around, shown.high + view.height)};
  if (depths.front - depths.back <= most) return depths;
  // The range is now centred on the contents and may leave out the target. If most were 1000, a
  // height of 10 and contents from 4000 to 4200 would first give -50 to 4210, which is too deep.
  // The middle is then 4100 and the reach min(500, 100 + 50) = 150, so the view runs from 3950 to
  // 4250.
  const double middle = (shown.low + shown.high) / 2;
  const double reach = std::min(most / 2, (shown.high - shown.low) / 2 + around);
  return {middle - reach, middle + reach, middle};
}

void setFlagsFromV7ViewFlags(MsViewportSettings& settings, std::uint16_t flags, std::optional<std::uint16_t> switches) {
  settings.showsGrid = flags & kGrid;
  // Set without asking a flag, since a view of a design ends at its front in any case.
  settings.clipsFront = true;
  settings.showsLineWeights = flags & kLineWeights;
  // Without switches the icon and the fill keep the defaults of the settings.
  if (switches) {
    settings.showsUcsIcon = *switches & kUcsIcon;
    settings.showsFill = *switches & kFill;
  }
}

}  // namespace

// The block's origin is the lower left corner behind the view, that of the settings its centre.
MsViewportSettings viewToSettings(const MsV7ViewBlock& view, std::optional<std::uint16_t> switches, bool is3D) {
  MsViewportSettings settings;
  setFlagsFromV7ViewFlags(settings, view.flags, switches);
  const KyGeMatrix3d toView = viewBlockToMatrix(view, is3D, MsV7ViewPart::Rotation);
  settings.viewDirection = viewDirectionOf(toView);
  settings.width = lengthOrOne(view.extent.x);
  settings.height = lengthOrOne(view.extent.y);
  settings.twist = viewTwistOf(toView);
  // The corner is turned into the axes of the view first, because width and height are measured
  // along these. A corner at (10, 20) in a view of 8 by 6 then gives the centre (14, 23).
  KyGePoint3d corner = convertPointDgn2Dwg(view.origin);
  corner.transformBy(toView);
  settings.center = {corner.x + settings.width / 2, corner.y + settings.height / 2};
  return settings;
}

MsV7ShownDepths depthsOfModel(const MsViewportSettings& view) {
  const KyDbDatabase* drawing = currentDwgDatabase();
  if (!drawing) return {};
  // Moving the extents by the target and then turning them makes z the depth along the view,
  // counted from the target.
  KyDbExtents seen(drawing->extmin() - view.target.toVector(), drawing->extmax() - view.target.toVector());
  seen.transformBy(viewRotation(view.twist, view.viewDirection));
  return {seen.minPoint().z, seen.maxPoint().z};
}

void settingsToView(const MsViewportSettings& settings, const MsV7ShownDepths& shown, bool is3D, MsV7ViewBlock& view,
                    std::uint16_t* switches) {
  const Depths depths = depthsOf(settings, shown);
  view.extent = {convertLengthDwg2Dgn(settings.width), convertLengthDwg2Dgn(settings.height),
                 convertLengthDwg2Dgn(depths.front - depths.back)};
  // Counted from the back of the view, so a back of -110 and an active depth of 0 give 110. In 2D
  // it is zero.
  view.activeDepth = is3D ? convertLengthDwg2Dgn(depths.active - depths.back) : 0.0;
  MsV7DgnFileHeader::setViewRotation(view, viewRotation(settings.twist, settings.viewDirection), is3D);
  // The corner lies in the back plane, so the offset takes the distance behind the target as a
  // positive number.
  view.origin = convertPointDwg2Dgn(settings.target + viewCornerOffset(settings, -depths.back), GlobalOrigin::Add);
  view.flags = with(view.flags, kGrid, settings.showsGrid);
  view.flags = with(view.flags, kLineWeights, settings.showsLineWeights);
  view.flags = with(view.flags, kPatterns, settings.showsFill);
  if (!switches) return;
  *switches = with(*switches, kUcsIcon, settings.showsUcsIcon);
  *switches = with(*switches, kFill, settings.showsFill);
  const KyDbDatabase* drawing = currentDwgDatabase();
  *switches = with(*switches, kClipFrames, drawing && drawing->xclipFrame() != 0);
}

// Has to stay in step with writeBody and bodyWords: the same zeros, then the block in its layout
// for saved views.
void MsV7View::readBody(MsV7FieldReader& reader) {
  reader.zeros(2);
  m_block.fields(reader, MsV7ViewBlock::Place::SavedView);
}

void MsV7View::writeBody(MsV7FieldWriter& writer) {
  writer.zeros(2);
  m_block.fields(writer, MsV7ViewBlock::Place::SavedView);
}

Status MsV7View::registerWith(MsV7Database& database) { return database.registerElement(*this); }

Status MsV7View::fromDwgEntity(const KyDbObject* object, bool& handled) {
  if (Status status = MsV7Element::fromDwgEntity(object, handled); failed(status) || !handled) return status;
  // Taken back until the view is complete, so that no early return passes for a finished
  // conversion.
  handled = false;
  const auto* record = KyDbViewTableRecord::cast(object);
  if (!record) return Status::InvalidInput;
  MsV7Database* file = currentV7Database();
  if (!file) return Status::NothingMade;
  const KyString& name = record->name();
  setName(file->makeViewName(name.isEmpty() ? L"AnonymousView" : name, MsV7Database::NameSide::V7));
  const MsViewportSettings settings = MsViewportSettings::fromViewTableRecord(*record);
  settingsToView(settings, depthsOfModel(settings), m_is3D, m_block, nullptr);
  // The category isn't carried over, so it is reported as lost.
  if (!record->categoryName().isEmpty()) recordLoss(MsLoss::ViewCategory, name);
  const auto& known = file->conversionData<MsV7KnownDesign>();
  // Searches by the name set above. A view of that name in the earlier design hands on its
  // description and its levels, which are not taken from the record.
  if (const MsV7View* before = known.findView(getName())) {
    setDescription(before->getDescription());
    m_block.levels = known.levelsOfView(before->getLevels());
  }
  handled = true;
  return Status::Ok;
}

Status MsV7View::toDwgEntity(std::unique_ptr<KyDbObject>& object) {
  MsV7Database* file = currentV7Database();
  if (!file) return Status::MissingObject;
  auto record = std::make_unique<KyDbViewTableRecord>();
  const KyString& name = getName().isEmpty() ? L"AnonymousView" : getName();
  if (Status status = record->setName(file->makeViewName(name, MsV7Database::NameSide::Host)); failed(status)) {
    return status;
  }
  object = std::move(record);
  return Status::Ok;
}

Status MsV7View::finishDwgObject(KyDbObject& object) {
  auto* record = KyDbViewTableRecord::cast(&object);
  if (!record) return Status::MissingObject;
  showView(viewToSettings(m_block, std::nullopt, m_is3D), *record);
  // Neither value comes from the block: each imported view gets the world's coordinate system and
  // the same lens length.
  record->setUcsToWorld();
  record->setLensLength(50.0);
  return Status::Ok;
}
