/*
 * Carries multiline styles between design files, an in-memory look and the host's style objects,
 * and finds a look that was made before. Loading turns library styles into table entries, and
 * saving writes the entries back. Conversion to and from the host needs a current version 8
 * database, because names are made legal through it. Looks that were made for single multilines
 * are indexed by a summary key, which narrows the search before isLike compares them in full.
 */
#include "v8/tables/mline_style.h"

#include <algorithm>

#include "common/curves/mline_styles.h"
#include "core/session/first_failure.h"
#include "core/session/trans_context.h"
#include "core/values/colors.h"
#include "core/values/units.h"
#include "platform/dgn/tables/multiline_style.h"
#include "platform/host/database/db_dictionary.h"
#include "platform/host/geometry/ge.h"
#include "v8/file/database.h"
#include "v8/tables/line_style.h"

namespace {

constexpr std::uint16_t kForeground = 7;  // the host's colour for "none of its own"

// The look keeps the angle apart from the cap's symbology, so it is handed in here; shapeOf goes
// the other way and drops it.
MsMLineCap capOf(const MsMLineSymbology& cap, double angle) { return {angle, cap.innerArc, cap.outerArc, cap.line}; }
MsMLineSymbology shapeOf(const MsMLineCap& cap) {
  return {.innerArc = cap.innerArcs, .outerArc = cap.round, .line = cap.square};
}

MultilineSymbology toDgn(const MsMLineSymbology& record) {
  MultilineSymbology symbology;
  writeMLineSymbology(symbology, record);
  return symbology;
}

// A host element is added with a colour and a linetype in any case, so what the line does not set
// is filled in: colour index 7, and the linetype of line style 0. The line's weight, level and
// class are not passed on.
Status addDwgElement(KyDbMlineStyle& style, const MsMLineProfile& profile) {
  const MsMLineSymbology& symbology = profile.symbology;
  KyCmColor color = KyCmColor::fromIndex(kForeground);
  if (symbology.usesColor) {
    if (Status status = convertColorDgn2Dwg(symbology.color, color); failed(status)) return status;
  }
  KyDbObjectId linetype;
  if (Status status = getDwgLinetypeId(symbology.usesLineStyle ? symbology.lineStyle : 0, linetype); failed(status)) {
    return status;
  }
  return style.addElement(convertLengthDgn2Dwg(profile.offset), color, linetype);
}

Status readDwgElement(const KyDbMlineStyle& style, int index, const MsDatabase& file, MsMLineProfile& profile) {
  double offset = 0.0;
  KyCmColor color;
  KyDbObjectId linetype;
  if (Status status = style.getElementAt(index, offset, color, linetype); failed(status)) return status;
  profile.offset = convertLengthDwg2Dgn(offset);
  // Replaces the whole symbology, so it must come before the line style and the colour are filled
  // in. Weight, level and class go back to their defaults.
  profile.symbology = {.usesLineStyle = true, .usesColor = true};
  // A linetype for which the file has no line style becomes style 0.
  profile.symbology.lineStyle = file.getLineStyleForLinetype(linetype).value_or(0);
  return convertColorDwg2Dgn(color, profile.symbology.color);
}

// Measured in the DGN units of the offsets. isLike and the search window of findSummary share it;
// with a narrower window, looks that isLike accepts would not be found.
constexpr double kOffsetSlack = 1e-7;

// What of a line's symbology counts for a style of the host.
std::pair<std::optional<std::uint32_t>, std::optional<std::uint32_t>> colorAndStyleOf(const MsMLineSymbology& line) {
  return {line.usesColor ? std::optional(line.color) : std::nullopt,
          line.usesLineStyle ? std::optional(line.lineStyle) : std::nullopt};
}

// Of looks that are alike the first part is the same, and the second differs by no more than the slack of one offset.
std::pair<std::uint64_t, double> summaryKey(const MsMLineLook& look) {
  std::pair<std::uint64_t, double> key{look.profiles.size(), 0.0};
  double share = 1.0;
  for (const MsMLineProfile& profile : look.profiles) {
    const auto [color, style] = colorAndStyleOf(profile.symbology);
    // Unsigned, so an overflow wraps around in a defined way. A line without a colour counts as
    // colour 0 here, so different looks can meet in one key; isLike tells them apart.
    key.first = (key.first * 1000003 + color.value_or(0)) * 1000003 + style.value_or(0);
    // The shares are 1/pi, 1/pi^2 and so on, so the order of the lines matters: offsets 1 and -1
    // give 0.318 - 0.101 = 0.217, while -1 and 1 give -0.217. The shares add up to less than 0.47,
    // which is why lines that are each off by the slack still move the sum by less than the slack.
    key.second += profile.offset * (share /= kPi);  // no two even spacings give one sum
  }
  return key;
}

}  // namespace

bool MsMLineLook::isLike(const MsMLineLook& style, double scale, double angleSlack) const {
  // The scale applies to the other style's offsets: an own offset of 200 matches 100 at scale 2.
  // The slack is not scaled.
  const auto isAlike = [&](const MsMLineProfile& own, const MsMLineProfile& other) {
    return std::abs(own.offset - other.offset * scale) <= kOffsetSlack &&
           colorAndStyleOf(own.symbology) == colorAndStyleOf(other.symbology);
  };
  // The fill colour counts just for filled looks, and of the joints just whether they are shown.
  // Lines are compared in their order, and a different number of them makes the looks unlike.
  return filled == style.filled && (!filled || fillColor == style.fillColor) &&
         std::abs(startAngle - style.startAngle) <= angleSlack && std::abs(endAngle - style.endAngle) <= angleSlack &&
         caps[kStart].hasShapeOf(style.caps[kStart]) && caps[kEnd].hasShapeOf(style.caps[kEnd]) &&
         caps[kJoint].line == style.caps[kJoint].line && std::ranges::equal(profiles, style.profiles, isAlike);
}

void MsMLineStyle::setCapShape(const MsMLineSymbology& shape, MsMLineLook::Cap cap) {
  // The 0.0 is a filler: shapeOf leaves the angle out, and the look keeps the angles that
  // setAngles gave it.
  m_look.caps[cap] = shapeOf(capOf(shape, 0.0));
}

void MsMLineStyle::addProfile(const MsMLineProfile& profile) {
  const MsMLineSymbology& from = profile.symbology;
  m_look.profiles.push_back({profile.offset,
                             {.usesLineStyle = from.usesLineStyle,
                              .usesColor = from.usesColor,
                              .lineStyle = from.lineStyle,
                              .color = from.color}});
}

Status MsMLineStyle::readFromDgn(const MultilineStyle& style) {
  if (!style.IsValidStyle()) return Status::InvalidInput;
  setName(style.GetName());
  setDgnElementId(style.GetID());
  setAngles(style.GetOrgAngle(), style.GetEndAngle());
  m_look.filled = style.GetFilled();
  m_look.fillColor = style.GetFillColor();
  // Filled by position in the order of the Cap enum. The library's middle cap is the joint and
  // comes last.
  m_look.caps = {readMLineSymbology(&style.GetOrgCap()), readMLineSymbology(&style.GetEndCap()),
                 readMLineSymbology(&style.GetMidCap())};
  m_look.profiles.clear();
  for (std::uint32_t i = 0; i < style.GetProfileLineCount(); ++i) {
    // A null profile is skipped, so the look can hold fewer lines than the library counts.
    if (const MultilineProfile* profile = style.GetProfile(i)) m_look.profiles.push_back(readMLineProfile(*profile));
  }
  return Status::Ok;
}

// The style is filled completely before it is added, and a profile that cannot be inserted ends
// the work before Add. The id is read after Add, and a style marked active replaces the file's
// settings last.
Status MsMLineStyle::writeToDgn(DgnFile& file) {
  if (getName().isEmpty()) return Status::NoFileName;
  const auto style = MultilineStyle::Create(getName(), file);
  if (!style) return Status::DgnLibraryFailed;
  style->SetOrgAngle(m_look.startAngle);
  style->SetEndAngle(m_look.endAngle);
  style->SetFilled(m_look.filled);
  style->SetFillColor(m_look.fillColor);
  style->SetOrgCap(toDgn(m_look.caps[MsMLineLook::kStart]));
  style->SetMidCap(toDgn(m_look.caps[MsMLineLook::kJoint]));
  style->SetEndCap(toDgn(m_look.caps[MsMLineLook::kEnd]));
  for (const MsMLineProfile& record : m_look.profiles) {
    MultilineProfile profile = MultilineProfile::Create();
    writeMLineProfile(profile, record);
    if (failed(style->InsertProfile(profile))) return Status::DgnLibraryFailed;
  }
  if (failed(style->Add())) return Status::DgnLibraryFailed;
  setDgnElementId(style->GetID());
  if (m_isActive) style->ReplaceSettings();
  return Status::Ok;
}

// The host style is built aside and moved into object at the end, so a failure leaves the caller's
// pointer as it was. So does an entry without a name, although the status is Ok then: callers must
// look at the pointer too.
Status MsMLineStyle::toDwgEntity(std::unique_ptr<KyDbObject>& object) {
  MsDatabase* file = currentV8Database();
  if (!file || !currentDwgDatabase()) return Status::InvalidInput;
  if (getName().isEmpty()) return Status::Ok;
  auto style = std::make_unique<KyDbMlineStyle>();
  if (Status status = style->initMlineStyle(); failed(status)) return status;
  const KyString name = file->legalizeMLineStyleName(getName(), NameSide::Host);
  // A name can come back empty from being made legal; the database then supplies an anonymous one.
  style->setName(name.isEmpty() ? file->nextAnonymousMLineStyleName() : name);
  // The description carries the host-side name, and fromDwgEntity takes it from there again.
  style->setDescription(getDwgName());
  style->setFilled(m_look.filled);
  if (m_look.filled) {
    KyCmColor color;
    if (Status status = convertColorDgn2Dwg(m_look.fillColor, color); failed(status)) return status;
    style->setFillColor(color);
  }
  // Bound by position, so these names must stay in the order of the Cap enum.
  const auto& [start, end, joint] = m_look.caps;
  setDwgMLineOutline(*style, {capOf(start, m_look.startAngle), capOf(end, m_look.endAngle), joint.line});
  for (const MsMLineProfile& profile : m_look.profiles) {
    if (Status status = addDwgElement(*style, profile); failed(status)) return status;
  }
  object = std::move(style);
  return Status::Ok;
}

// handled turns true after the last line has been read. A failure before that can leave this entry
// with its new name and a partly filled look.
Status MsMLineStyle::fromDwgEntity(const KyDbObject* object, bool& handled) {
  handled = false;
  MsDatabase* file = currentV8Database();
  if (!file) return Status::InvalidInput;
  const auto* style = KyDbMlineStyle::cast(object);
  if (!style) return Status::NothingMade;
  setName(file->legalizeMLineStyleName(style->name(), NameSide::Dgn));
  setDwgName(style->description());

  m_look = {};
  const MsMLineOutline outline = getDwgMLineOutline(*style);
  setAngles(outline.start.angle, outline.end.angle);
  m_look.caps = {shapeOf(outline.start), shapeOf(outline.end), {.line = outline.showsJoints}};
  m_look.filled = style->filled();
  if (m_look.filled) {
    if (Status status = convertColorDwg2Dgn(style->fillColor(), m_look.fillColor); failed(status)) return status;
  }
  // Elements beyond the limit are dropped: of 20 the first 16 are read.
  m_look.profiles.resize(std::min<std::size_t>(style->numElements(), MsMLineLook::kMaxProfiles));
  for (int index = 0; MsMLineProfile & profile : m_look.profiles) {
    if (Status status = readDwgElement(*style, index++, *file, profile); failed(status)) return status;
  }
  handled = true;
  return Status::Ok;
}

MsMLineStyle* MsMLineStyles::addStyle(std::unique_ptr<MsMLineStyle> style) {
  if (findByName(style->getName())) return nullptr;
  MsMLineStyle* added = take(std::move(style));
  // A style with id 0 is not indexed, and an id that writeToDgn sets later does not enter this
  // map. When two styles share an id, the first one keeps it.
  if (added && added->getDgnElementId() != 0) m_styleOfDgnId.try_emplace(added->getDgnElementId(), added);
  return added;
}

MsMLineStyle* MsMLineStyles::findByElementId(std::uint64_t dgnId) const {
  const auto found = m_styleOfDgnId.find(dgnId);
  return found == m_styleOfDgnId.end() ? nullptr : found->second;
}

// The key is computed once, here, and the map holds a bare pointer. The look must not change
// afterwards, and the style must live as long as summaries are searched.
void MsMLineStyles::appendSummary(MsMLineStyle& style) { m_summaries.emplace(summaryKey(style.getLook()), &style); }

// Looks through the keys with the same first part whose sum lies within the slack: for 0.217 that
// is from 0.2169999 to 0.2170001. The key is just a filter; isLike decides, and the first match is
// taken.
MsMLineStyle* MsMLineStyles::findSummary(const MsMLineLook& look) const {
  constexpr double kAngleSlack = 0.001;
  const auto [kind, offsets] = summaryKey(look);
  const auto end = m_summaries.upper_bound({kind, offsets + kOffsetSlack});
  for (auto at = m_summaries.lower_bound({kind, offsets - kOffsetSlack}); at != end; ++at) {
    if (look.isLike(at->second->getLook(), 1.0, kAngleSlack)) return at->second;
  }
  return nullptr;
}

void MsMLineStyleHeader::loadStyles(DgnFile& file) {
  for (const auto& dgnStyle : MultilineStyleCollection(file)) {
    auto style = std::make_unique<MsMLineStyle>();
    const bool isRead = succeeded(style->readFromDgn(*dgnStyle));
    // A style that cannot be read, has no name or repeats a name is dropped, and loading goes on
    // with the next.
    if (isRead && !style->getName().isEmpty()) m_table.addStyle(std::move(style));
  }
  // Stores the name alone; loading marks no entry as active, so saving activates just those on
  // which setActive was called.
  if (const auto active = MultilineStyle::GetSettings(file)) m_table.m_activeStyleName = active->GetName();
}

Status MsMLineStyleHeader::saveStyles(DgnFile& file) {
  FirstFailure result;
  for (const auto& [name, entry] : m_table.entriesByName()) {
    // An entry without a name counts as a failure here, but the entries after it are still
    // written.
    result.add(static_cast<MsMLineStyle*>(entry)->writeToDgn(file));
  }
  return result.status();
}
