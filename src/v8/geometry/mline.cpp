// Multilines from a file into a drawing, and the patterns between their lines.
#include "v8/geometry/mline.h"

#include <algorithm>

#include "common/curves/multilines.h"
#include "common/curves/points.h"
#include "core/session/posting.h"
#include "core/session/trans_context.h"
#include "core/values/tolerance.h"
#include "platform/dgn/element/multiline.h"
#include "platform/dgn/file/model.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_dictionary.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/geometry/ge.h"
#include "v8/element/area_fill.h"
#include "v8/file/database.h"
#include "v8/geometry/point_list.h"

namespace {

// In radians, a little over half a degree. Handed to isLike when an element's look is compared
// with a style.
constexpr double kStyleAngleSlack = 0.01;

// Keeps the order of the profiles, so an index means the same line in both lists.
std::vector<double> dwgOffsetsOf(const MsMLineLook& look) {
  std::vector<double> offsets;
  for (const MsMLineProfile& profile : look.profiles) offsets.push_back(convertLengthDgn2Dwg(profile.offset));
  return offsets;
}

// Puts the style into the drawing's dictionary and notes its id, so that the next multiline with
// this style finds it and does not come here again.
Status createDwgStyle(MsMLineStyle& entry, MsDatabase& file, KyDbObjectId& id) {
  const KyDbDatabase* drawing = currentDwgDatabase();
  if (!drawing) return Status::InvalidInput;
  const KyDbOpened<KyDbDictionary> styles(drawing->mlineStyleDictionaryId(), OpenMode::Write);
  if (!styles) return styles.status();
  std::unique_ptr<KyDbObject> style;
  if (failed(entry.toDwgEntity(style)) || !KyDbMlineStyle::cast(style.get())) return Status::NothingMade;
  // Read before the next line moves the object away and leaves style empty.
  const KyString name = KyDbMlineStyle::cast(style.get())->name();
  const KyDbOpened<KyDbObject> added = styles->setAt(name, std::move(style));
  if (!added) return added.status();
  id = added->objectId();
  file.setDwgIdForElement(entry.getElementId(), id);
  return Status::Ok;
}

// NothingMade: it would show nothing.
Status setUpBandHatch(KyDbHatch& hatch, const MsMLine& mline, const MsAreaFill& fill, const MsFillPlace& place,
                      const MsHatchLoop& loop) {
  const bool isConstruction = mline.getElementClass() == v8::kConstructionClass;
  if (Status status = setEntityLayerForLevel(hatch, mline.getLevelId(), isConstruction); failed(status)) return status;
  if (Status status = setHatchProperties(hatch, fill, mline, place, MsFillPass::Pattern); failed(status)) return status;
  if (Status status = setHatchPattern(hatch, fill); failed(status)) return status;
  hatch.setVisibility(Visibility::Visible);
  const int type = mline.isHole() ? hatchloop::kDefault : hatchloop::kExternal;
  if (Status status = hatch.appendLoop(type, loop.curves(), loop.edgeTypes()); failed(status)) return status;
  // Comes after the pattern and the loop, as it works from both.
  if (Status status = evaluateHatch(hatch); failed(status)) return status;
  // A solid fill shows without pattern lines, but a pattern without definitions draws nothing.
  return hatch.isSolidFill() || hatch.numPatternDefinitions() > 0 ? Status::Ok : Status::NothingMade;
}

}  // namespace

// ---- From the file

Status MsMLine::fromElement(const ElementHandle& handle) {
  if (Status status = MsGrElement::fromElement(handle); failed(status)) return status;
  DgnFile* file = handle.GetDgnModelP() ? handle.GetDgnModelP()->GetDgnFileP() : nullptr;
  if (!file) return Status::NoDgnModel;
  // Checked before the static queries below, which expect a multiline.
  if (!handlerAs<IMultilineQuery>(handle)) return Status::InvalidInput;
  m_isClosed = IMultilineQuery::IsClosedMline(handle);
  m_offsetMode = static_cast<OffsetMode>(IMultilineQuery::GetOffsetMode(handle));
  // The third column of the orientation is the element's own Z axis. If it has no length, m_normal
  // keeps its earlier value.
  const KyGeVector3d normal = DisplayHandler::GetOrientation(handle).GetColumn(2);
  if (normal.length() > kTiny) m_normal = normal.normal();
  readLook(handle, *file);
  const auto hasOffset = [](const MsMLineProfile& profile) { return std::isfinite(profile.offset); };
  // An offset that is infinite or NaN would spread into the scale and the band edges, so the
  // element is refused before its points are read.
  return std::ranges::all_of(m_look.profiles, hasOffset) ? readPoints(handle) : Status::InvalidInput;
}

void MsMLine::readLook(const ElementHandle& handle, DgnFile& file) {
  // Square ends, for an element without a style.
  m_look.startAngle = m_look.endAngle = kPi / 2;
  if (const MultilineStyle* own = IMultilineQuery::GetMlineStyle(handle)) {
    m_styleId = own->GetID();
    // The file's copy of the style goes before the element's own, which serves only when the file
    // has none with this id.
    const std::shared_ptr<MultilineStyle> ofFile = MultilineStyle::GetByID(m_styleId, file);
    const MultilineStyle& style = ofFile ? *ofFile : *own;
    m_look.startAngle = style.GetOrgAngle();
    m_look.endAngle = style.GetEndAngle();
  }
  if (const MsAreaFill* fill = getAreaFill(); fill && fill->isSolid) {
    m_look.filled = true;
    m_look.fillColor = fill->fillColor;
  }
  // The places in this list are the indexes by which createVariantStyle picks the caps.
  m_look.caps = {readMLineSymbology(IMultilineQuery::GetMlineOrgCap(handle)),
                 readMLineSymbology(IMultilineQuery::GetMlineEndCap(handle)),
                 readMLineSymbology(IMultilineQuery::GetMlineMidCap(handle))};
  // Profiles beyond the limit are dropped.
  m_look.profiles.resize(
      std::min<std::size_t>(IMultilineQuery::GetMlineProfileCount(handle), MsMLineLook::kMaxProfiles));
  for (std::uint32_t i = 0; i < m_look.profiles.size(); ++i) {
    const MultilineProfile* profile = IMultilineQuery::GetMlineProfile(handle, i);
    // A missing profile keeps its default entry, so that the later ones do not slip out of step
    // with the break masks.
    if (!profile) continue;
    m_look.profiles[i] = readMLineProfile(*profile);
    MsMLineSymbology& line = m_look.profiles[i].symbology;
    // exchange returns the old flag and sets it. A line without a style, weight or colour of its
    // own takes the element's: in an element of weight 3 it gets weight 3. After this the look
    // stands by itself and can be compared with styles.
    if (!std::exchange(line.usesLineStyle, true)) line.lineStyle = static_cast<std::uint32_t>(getLineStyle());
    if (!std::exchange(line.usesWeight, true)) line.weight = getWeight();
    if (!std::exchange(line.usesColor, true)) line.color = getColor();
  }
}

Status MsMLine::readPoints(const ElementHandle& handle) {
  std::vector<KyGePoint3d> positions;
  if (failed(IMultilineQuery::ExtractMlinePoints(handle, positions))) return Status::MissingEntry;
  // Tested before anything is stored, so a bad position leaves m_points as it was.
  if (!areNumbers(positions)) return Status::InvalidInput;
  m_points.resize(positions.size());
  for (std::uint32_t vertex = 0; vertex < m_points.size(); ++vertex) {
    m_points[vertex].position = positions[vertex];
    // The first missing break ends the list for this vertex.
    for (std::uint32_t i = 0; const MultilineBreak* gap = IMultilineQuery::GetMlineBreak(handle, vertex, i); ++i) {
      m_points[vertex].breaks.push_back({static_cast<std::uint16_t>(gap->GetProfileMask()), gap->GetLengthType(),
                                         gap->GetOffset(), gap->GetLength()});
    }
  }
  return Status::Ok;
}

KyGePoint3d MsMLine::toDwg(const MsMLinePoint& point) const { return toDwgPoint(point.position, is3d()); }

// ---- Its style

// By the first two neighbouring lines that lie apart in both.
double MsMLine::scaleAgainst(const MsMLineLook& style) const {
  // Offsets 0, 20, 50 against a style with 0, 10, 25 give -20 / -10 = 2. Differences are compared
  // because a shift of the whole set cancels out in them, which matchesStyle relies on.
  const std::vector<MsMLineProfile>&own = m_look.profiles, &other = style.profiles;
  for (std::size_t i = 1; i < std::min(own.size(), other.size()); ++i) {
    const double step = other[i - 1].offset - other[i].offset;
    const double scale = std::abs(step) > kTiny ? (own[i - 1].offset - own[i].offset) / step : 0.0;
    if (std::abs(scale) > kTiny) return scale;
  }
  // No pair can be measured, so the offsets are taken as they stand.
  return 1.0;
}

bool MsMLine::matchesStyle(const MsMLineStyle* style) const {
  if (!style) return false;
  const MsMLineLook& other = style->getLook();
  const double scale = scaleAgainst(other);
  // The host shifts all lines of a style so that the top or bottom one runs through the vertices. The element has
  // counted its offsets from there already.
  const MlineJustification justification = justificationIn(other);
  if (justification == MlineJustification::Zero || other.profiles.size() != m_look.profiles.size())
    return m_look.isLike(other, scale, kStyleAngleSlack);
  const bool isFirst = m_offsetMode == OffsetMode::FirstProfile;
  // Both lists have entries here: an empty style gives Zero above, and the counts are equal.
  const auto baseOf = [&](const MsMLineLook& look) {
    return (isFirst ? look.profiles.front() : look.profiles.back()).offset;
  };
  MsMLineLook shifted = m_look;
  // Moves the element's lines to where the scaled style has them. With style offsets 10 and 0,
  // scale 2 and element offsets 0 and -20 counted from the first line, the shift is 2 * 10 - 0 =
  // 20, which gives 20 and 0.
  for (MsMLineProfile& profile : shifted.profiles) profile.offset += scale * baseOf(other) - baseOf(m_look);
  return shifted.isLike(other, scale, kStyleAngleSlack);
}

Status MsMLine::findOrCreateVariantStyle(MsDatabase& file, MsMLineStyle*& style) const {
  // A style with this look may already be in the table, and is then shared.
  style = file.getMLineStyleHeader()->findSummary(m_look);
  return style ? Status::Ok : createVariantStyle(file, style);
}

Status MsMLine::createVariantStyle(MsDatabase& file, MsMLineStyle*& style) const {
  auto variant = std::make_unique<MsMLineStyle>();
  variant->setAngles(m_look.startAngle, m_look.endAngle);
  for (const auto cap : {MsMLineLook::kStart, MsMLineLook::kEnd, MsMLineLook::kJoint}) {
    variant->setCapShape(m_look.caps[cap], cap);
  }
  for (const MsMLineProfile& profile : m_look.profiles) variant->addProfile(profile);
  if (m_look.filled) variant->setFill(m_look.fillColor);

  MsMLineStyles& table = *file.getMLineStyleHeader();
  const KyString base = L"EXTEND";
  // Starts from the remembered number to spare a search through names already used. If it is 4 and
  // EXTEND_4 is taken, the style becomes EXTEND_5 and 6 is remembered.
  std::uint32_t counter = file.getNameSuffixCounter(base);
  do {
    variant->setName(base + L"_" + std::to_wstring(counter++));
  } while (table.findByName(variant->getName()));
  file.setNameSuffixCounter(base, counter);

  variant->setElementId(file.nextElementId());
  // The table takes the style over, and the caller gets a plain pointer to it.
  style = table.addStyle(std::move(variant));
  if (!style) return Status::MissingObject;
  // Without this, findSummary would miss the new style and the next multiline of the same look
  // would make another.
  table.appendSummary(*style);
  return Status::Ok;
}

// ---- Into the drawing

Status MsMLine::appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) {
  MsDatabase* file = currentV8Database();
  // A closed multiline repeats its first vertex at the end, and the closed flag below stands for
  // that: five points give four vertices.
  const std::size_t vertices = m_points.size() - (m_isClosed && !m_points.empty() ? 1 : 0);
  if (!file || !file->getMLineStyleHeader() || vertices == 0) return Status::Ok;
  MsMLineStyle* style = m_styleId != 0 ? file->getMLineStyleHeader()->findByElementId(m_styleId) : nullptr;
  // Also false when no style was found, so both cases lead to a variant.
  const bool hasOwnStyle = matchesStyle(style);
  if (Status status = hasOwnStyle ? Status::Ok : findOrCreateVariantStyle(*file, style); failed(status)) return status;
  KyDbObjectId dwgStyle;
  // The style goes into the drawing once, with the first multiline that needs it.
  if (!file->findDwgIdForElement(style->getElementId(), dwgStyle)) {
    if (Status status = createDwgStyle(*style, *file, dwgStyle); failed(status)) return status;
  }

  auto mline = std::make_unique<KyDbMline>();
  mline->setStyle(dwgStyle);
  mline->setNormal(m_normal);
  mline->setScale(hasOwnStyle ? scaleAgainst(style->getLook()) : 1.0);  // a variant has the element's own offsets
  mline->setClosedMline(m_isClosed);
  // Taken from the style that is really used, which may be the variant.
  if (m_offsetMode <= OffsetMode::LastProfile) mline->setJustification(justificationIn(style->getLook()));
  for (std::size_t i = 0; i < vertices; ++i) {
    if (Status status = mline->appendSeg(toDwg(m_points[i])); failed(status)) return status;
  }
  // Has to follow the vertices, since the breaks are read from and written to the segments they
  // form.
  if (Status status = applyBreaksToDwg(*mline, style->getLook()); failed(status)) return status;
  return postDwgEntity(std::move(mline), target, ids);
}

// The host's top and bottom go by the offsets in the style, wherever a line stands in the file's list.
MlineJustification MsMLine::justificationIn(const MsMLineLook& style) const {
  const bool isFirst = m_offsetMode == OffsetMode::FirstProfile;
  if ((!isFirst && m_offsetMode != OffsetMode::LastProfile) || style.profiles.empty()) return MlineJustification::Zero;
  const std::vector<double> offsets = dwgOffsetsOf(style);
  const double anchor = isFirst ? offsets.front() : offsets.back();
  // With offsets 10, 0, -10 the first line gives Top and the last gives Bottom. With 0, 10, -10
  // the first line lies between the others and gives Zero.
  const bool isHighest = anchor == std::ranges::max(offsets), isLowest = anchor == std::ranges::min(offsets);
  // A lone line is both highest and lowest. The mode then decides: Top for the first profile,
  // Bottom for the last.
  if (isHighest && (isFirst || !isLowest)) return MlineJustification::Top;
  return isLowest ? MlineJustification::Bottom : MlineJustification::Zero;
}

Status MsMLine::applyBreaksToDwg(KyDbMline& mline, const MsMLineLook& style) const {
  std::vector<std::size_t> places;
  MsMLineSegment segment;
  // The last point starts no segment. In a closed multiline it repeats the first, so the closing
  // segment is still covered.
  for (std::size_t vertex = 0; vertex + 1 < m_points.size(); ++vertex) {
    if (m_points[vertex].breaks.empty()) continue;
    // Worked out once, at the first vertex with a break. It leads from a profile's index in the
    // file to its line in the host's style.
    if (places.empty()) places = placesInDwgStyle(dwgOffsetsOf(style));
    // The segment is read once, takes the cuts of all its breaks, and is then written back as a
    // whole.
    if (Status status = segment.read(mline, static_cast<int>(vertex)); failed(status)) return status;
    for (const MsMLineBreak& gap : m_points[vertex].breaks) {
      for (std::size_t profile = 0; profile < places.size(); ++profile) {
        // One bit for each profile: a mask of 5 cuts profiles 0 and 2.
        if (gap.profileMask >> profile & 1) applyBreak(gap, vertex, places[profile], segment);
      }
    }
    if (Status status = segment.write(mline); failed(status)) return status;
  }
  return Status::Ok;
}

void MsMLine::applyBreak(const MsMLineBreak& gap, std::size_t vertex, std::size_t line, MsMLineSegment& segment) const {
  constexpr double kToTheEnd = MsMLineSegment::kToTheEnd;
  if (gap.lengthType == MsMLineBreak::kFromVertex) {
    // A break as long as the segment runs to the line's own end, not to a measured place, unless
    // its mask covers all profiles. Both lengths are still in file units here.
    const bool isWhole = gap.profileMask != MsMLineBreak::kAllProfiles &&
                         std::abs(segmentLength(vertex) - std::abs(gap.length)) <= kTiny;
    return segment.cut(line, 0.0, isWhole ? kToTheEnd : convertLengthDgn2Dwg(gap.length - gap.offset));
  }
  // The file counts from the vertex, but cut() counts from where this line starts. With an offset
  // of 5 and a line that starts at 2, the cut begins at 3, and a length of 4 ends it at 7.
  const double from = convertLengthDgn2Dwg(gap.offset) - segment.lineStart(line);
  // A break without length, or one that reaches to the next vertex, has no end of its own.
  const bool hasEnd = gap.lengthType != MsMLineBreak::kToNextVertex && std::abs(gap.length) > kTiny;
  segment.cut(line, from, hasEnd ? from + convertLengthDgn2Dwg(gap.length) : kToTheEnd);
}

// ---- Patterns

Status MsMLine::buildFillBoundary(const MsAreaFill& fill, MsHatchLoop& loop) const {
  const auto [first, second] = fill.multilineIndices;
  // The fill names no pair of lines. The loop stays empty, which the caller takes as nothing to
  // do.
  if (first < 0 || second < 0) return Status::Ok;
  std::vector<KyGePoint3d> vertices;
  for (const MsMLinePoint& point : m_points) vertices.push_back(toDwg(point));
  const std::vector<double> offsets = dwgOffsetsOf(m_look);
  const MsMLineBand band{offsets, static_cast<std::size_t>(second), static_cast<std::size_t>(first), m_normal};
  std::vector<KyGeLineSeg2d> edges;
  if (Status status = appendBandEdges(edges, vertices, band, m_normal); failed(status)) return status;
  for (const KyGeLineSeg2d& edge : edges) loop.appendSegment(edge.startPoint(), edge.endPoint());
  return Status::Ok;
}

Status MsMLine::toDwgFillHatches(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids, const MsAreaFill& fill) const {
  MsDatabase* file = currentV8Database();
  if (!file) return Status::MissingObject;
  MsHatchLoop loop;
  // A fill without a pattern leaves the loop empty too, and no hatch is made.
  if (Status status = fill.hasPattern ? buildFillBoundary(fill, loop) : Status::Ok; failed(status) || loop.isEmpty()) {
    return status;
  }
  MsFillPlace place;
  // The range has to be up to date here, as its low corner anchors the pattern.
  place.origin = convertPointDgn2Dwg(range().lowPoint());
  place.normal = m_normal;
  // The distance of the hatch's plane from the origin along the normal: 3 for a Z normal and a
  // first vertex at height 3.
  place.elevation = m_normal.dotProduct(toDwg(m_points.front()).toVector());

  // The hatch joins the block before it is set up, so each failure below has to take it out again.
  const KyDbOpened<KyDbHatch> hatch = appendCountedEntityWithId(&target, std::make_unique<KyDbHatch>());
  if (!hatch) return hatch.status();
  if (Status status = setUpBandHatch(*hatch, *this, fill, place, loop); failed(status)) {
    (void)hatch->erase();  // half of one would only be in the way
    // A pattern that would show nothing is no failure of the conversion.
    return status == Status::NothingMade ? Status::Ok : status;
  }
  // Noted only after the set-up succeeded, so that no id leads to an erased hatch.
  file->setDwgIdForElement(getElementId(), hatch->objectId());
  ids.append(hatch->objectId());
  return Status::Ok;
}
