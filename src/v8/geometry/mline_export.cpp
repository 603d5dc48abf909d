// Multilines from a drawing into a file.
#include "common/curves/multilines.h"
#include "common/curves/points.h"
#include "core/values/tolerance.h"
#include "platform/dgn/element/multiline.h"
#include "platform/dgn/file/model.h"
#include "v8/element/area_fill.h"
#include "v8/file/database.h"
#include "v8/geometry/mline.h"

namespace {

// Its values, of which none counts yet.
MsMLineSymbology valuesOf(const MsMLineSymbology& from) {
  return {.lineStyle = from.lineStyle, .weight = from.weight, .color = from.color, .level = from.level};
}

MsMLineSymbology capOf(const MsMLineSymbology& from, bool isSuppressed) {
  MsMLineSymbology cap = valuesOf(from);
  if (!isSuppressed) cap.innerArc = from.innerArc, cap.outerArc = from.outerArc, cap.line = from.line;
  return cap;
}

// The length is that of the segment in the file, by which the reader knows a line that is absent from all of it.
void appendBreaks(std::vector<MsMLineBreak>& breaks, const MsMLineSegment& segment, std::size_t line, double length) {
  const auto mask = static_cast<std::uint16_t>(1u << line);
  const std::span<const double> at = segment.distances(line);
  if (at.empty()) return breaks.push_back({mask, MsMLineBreak::kFromVertex, 0.0, length});
  const double start = segment.lineStart(line);
  const auto add = [&](MsMLineBreak::LengthType type, double offset, double extent) {
    breaks.push_back({mask, type, convertLengthDwg2Dgn(offset), convertLengthDwg2Dgn(extent)});
  };
  if (std::abs(at[0]) > kTiny) add(MsMLineBreak::kFromVertex, start, start + at[0]);
  for (std::size_t stop = 1; stop + 1 < at.size(); stop += 2) {
    const double gap = at[stop + 1] - at[stop];
    if (gap > kTiny) add(MsMLineBreak::kOrdinary, start + at[stop], gap);  // without a length it would never end
  }
  if (const double stop = start + at.back(); at.size() % 2 == 0 && std::abs(at.back()) > kTiny) {
    add(MsMLineBreak::kToNextVertex, stop, at.size() == 2 ? std::abs(segment.lineEnd(line) - stop) : 0.0);
  }
}

MultilineProfile toLibrary(const MsMLineProfile& record) {
  MultilineProfile profile = MultilineProfile::Create();
  writeMLineProfile(profile, record);
  return profile;
}

}  // namespace

Status MsMLine::fromDwgEntity(const KyDbObject* object, bool& handled) {
  handled = false;
  const KyDbMline* mline = KyDbMline::cast(object);
  if (!mline || mline->numVertices() < 2) return Status::Ok;
  const MsDatabase* file = currentV8Database();
  if (!file) return Status::InvalidInput;
  if (!file->findElementIdForDwgId(mline->style(), m_styleId)) return Status::NothingMade;
  const MsMLineStyles* styles = file->getMLineStyleHeader();
  const MsMLineStyle* style = styles ? styles->findByEntryId(m_styleId) : nullptr;
  if (!style) return Status::MissingObject;
  takeLook(*mline, style->getLook());

  m_normal = is3d() ? KyGeVector3d(mline->normal()) : KyGeVector3d{0.0, 0.0, mline->normal().z < 0.0 ? -1.0 : 1.0};
  m_isClosed = mline->closedMline();
  m_points.clear();
  for (int i = 0; i < mline->numVertices(); ++i) m_points.push_back({toDgnPoint(mline->vertexAt(i), is3d()), {}});
  if (m_isClosed) m_points.push_back(m_points.front());
  if (Status status = takeBreaks(*mline); failed(status)) return status;

  KyDbExtents box;
  if (Status status = mline->getGeomExtents(box); failed(status)) return status;
  setRange(MsElementRange::between(toDgnPoint(box.minPoint(), is3d()), toDgnPoint(box.maxPoint(), is3d())));
  return MsGrElement::fromDwgEntity(object, handled);
}

void MsMLine::takeLook(const KyDbMline& mline, const MsMLineLook& style) {
  m_look.caps = {capOf(style.caps[MsMLineLook::kStart], mline.supressStartCaps()),
                 capOf(style.caps[MsMLineLook::kEnd], mline.supressEndCaps()),
                 valuesOf(style.caps[MsMLineLook::kJoint])};
  m_look.caps[MsMLineLook::kJoint].line = style.caps[MsMLineLook::kJoint].line;
  if (style.filled) {
    MsAreaFill& fill = getOrCreateAreaFill();
    fill.isSolid = true;
    fill.fillColor = style.fillColor;
  }

  double base = 0.0;
  m_offsetMode = OffsetMode::WorkLine;
  if (mline.justification() != MlineJustification::Zero && !style.profiles.empty()) {
    const bool isTop = mline.justification() == MlineJustification::Top;
    m_offsetMode = isTop ? OffsetMode::FirstProfile : OffsetMode::LastProfile;
    m_capDistance = -style.profiles.front().offset;
    base = (isTop ? style.profiles.front() : style.profiles.back()).offset;
  }
  m_look.profiles.clear();
  for (const MsMLineProfile& from : style.profiles) {
    MsMLineProfile profile{mline.scale() * (from.offset - base), valuesOf(from.symbology)};
    profile.symbology.usesLineStyle = profile.symbology.usesColor = true;
    m_look.profiles.push_back(profile);
  }
}

// What the host keeps at the last vertex of an open multiline lies beyond its end.
Status MsMLine::takeBreaks(const KyDbMline& mline) {
  MsMLineSegment segment;
  for (std::size_t vertex = 0; vertex + 1 < m_points.size(); ++vertex) {
    if (Status status = segment.read(mline, static_cast<int>(vertex)); failed(status)) return status;
    for (std::size_t line = 0; line < std::min(segment.lineCount(), m_look.profiles.size()); ++line) {
      appendBreaks(m_points[vertex].breaks, segment, line, segmentLength(vertex));
    }
  }
  return Status::Ok;
}

Status MsMLine::createElement(EditElementHandle& handle, DgnModelRef& model) {
  const MsDatabase* file = currentV8Database();
  const MsMLineStyles* styles = file ? file->getMLineStyleHeader() : nullptr;
  const MsMLineStyle* entry = styles ? styles->findByEntryId(m_styleId) : nullptr;
  if (!entry || !model.GetDgnFileP()) return Status::MissingObject;
  const std::shared_ptr<MultilineStyle> style = MultilineStyle::GetByID(entry->getDgnElementId(), *model.GetDgnFileP());
  if (!style) return Status::NullObjectId;
  std::vector<KyGePoint3d> positions;
  for (const MsMLinePoint& point : m_points) positions.push_back(point.position);
  const DgnLibraryStatus made =
      MultilineHandler::CreateMultilineElement(handle, *style, m_normal, positions, is3d(), &model);
  return failed(made) ? Status::DgnLibraryFailed : Status::Ok;
}

Status MsMLine::toElement(EditElementHandle& handle) {
  if (Status status = MsGrElement::toElement(handle); failed(status)) return status;
  if (!handlerAs<IMultilineEdit>(handle)) return Status::InvalidInput;
  const auto cap = [&](MsMLineLook::Cap which) { return toLibrary({m_capDistance, m_look.caps[which]}); };
  bool isTaken = (!m_isClosed || succeeded(IMultilineEdit::SetMlineClosed(handle, true))) &&
                 succeeded(IMultilineEdit::SetMlineOrgCap(handle, cap(MsMLineLook::kStart))) &&
                 succeeded(IMultilineEdit::SetMlineEndCap(handle, cap(MsMLineLook::kEnd))) &&
                 succeeded(IMultilineEdit::SetMlineMidCap(handle, cap(MsMLineLook::kJoint)));
  for (std::uint32_t i = 0; isTaken && i < m_look.profiles.size(); ++i) {
    isTaken = succeeded(IMultilineEdit::SetMlineProfile(handle, i, toLibrary(m_look.profiles[i])));
  }
  if (!isTaken) return Status::LinkageRefused;

  // The multiline is of use without these.
  (void)IMultilineEdit::SetOffsetMode(handle, static_cast<std::uint32_t>(m_offsetMode));
  for (std::uint32_t segment = 0; segment < m_points.size(); ++segment) {
    for (const MsMLineBreak& gap : m_points[segment].breaks) {
      (void)IMultilineEdit::InsertMlineBreak(
          handle, MultilineBreak::Create(gap.offset, gap.lengthType, gap.length, gap.profileMask), segment);
    }
  }
  return Status::Ok;
}
