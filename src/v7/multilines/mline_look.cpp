/*
 * Converts the look of a multiline to and from the host's multiline style. createDwgStyle fills a
 * style from the profiles, caps, joints and fill, and copyDwgStyle rebuilds these from a style.
 * Both keep lines without a colour of their own apart from the rest, so that such lines follow the
 * multiline. buildStyleKey and describeDwgLook turn a look into text, by which the import finds an
 * equal style to use again. The file and the drawing are the current ones of the session, so a
 * conversion has to be running.
 */
#include "v7/multilines/mline_look.h"

#include "common/curves/mline_styles.h"
#include "core/session/trans_context.h"
#include "core/values/line_styles.h"
#include "core/values/standard_linetypes.h"
#include "core/values/units.h"
#include "platform/host/database/db_dictionary.h"
#include "platform/host/database/db_tables.h"
#include "v7/file/database.h"
#include "v7/geometry/line_style_converter.h"

namespace {

constexpr std::uint16_t kForeground = 7;  // the host's colour for "none of its own"

// The linetype has to come in null, since a leftover id would pass for the answer when the record
// has no line style that counts.
Status linetypeOf(const MsV7MLineSymbology& symbology, MsV7Database& file, KyDbObjectId& linetype) {
  if (symbology.has(MsV7MLineSymbology::kLineStyle)) {
    if (Status status = MsV7LineStyleConverter::getLinetypeId(symbology.lineStyle, linetype); failed(status)) {
      return status;
    }
  }
  // Still null when no line style counts or the converter left it so: such a line is continuous.
  if (linetype.isNull()) linetype = file.getContinuousLinetypeId();
  return Status::Ok;
}

// Each line has one of the styles 0 to 7: for a linetype that only a name tells, the one that looks most like it.
Status lineStyleOf(KyDbObjectId linetype, const KyDbEntity* entity, std::uint8_t& lineStyle) {
  constexpr std::uint8_t kDots = 1, kDashes = 3, kDashDot = 4, kDashDotDot = 6;
  std::uint32_t style = 0;
  if (Status status = convertLineStyleDwg2DgnV7(linetype, style, entity); failed(status)) return status;
  lineStyle = style < kStandardLineStyles ? static_cast<std::uint8_t>(style) : 0;
  KyString name;
  // A number below kStandardLineStyles is the answer itself. Others are looked up by their name,
  // and without one the line stays solid, 0.
  if (style < kStandardLineStyles || !currentV7Database()->getLineStyleName(style, name)) return Status::Ok;
  if (failed(findLinetype(*currentDwgDatabase(), name, linetype))) return Status::Ok;  // the user's name for it: solid
  const KyDbOpened<KyDbLinetypeTableRecord> record(linetype, OpenMode::Read);
  // The length of the pattern decides: 5 entries or more become 6, 3 or 4 become 4, and 2 become 1
  // if the first has no length, else 3. With 0 or 1 entries, or a record that does not open, the
  // line stays solid.
  const int dashes = record ? record->numDashes() : 0;
  if (dashes > 2) lineStyle = dashes > 4 ? kDashDotDot : kDashDot;
  if (dashes == 2) lineStyle = record->dashLengthAt(0) == 0.0 ? kDots : kDashes;
  return Status::Ok;
}

MsMLineCap capOf(const MsV7MLineSymbology& cap, double angle) {
  return {angle, cap.has(MsV7MLineSymbology::kInnerArcs), cap.has(MsV7MLineSymbology::kRoundCap),
          cap.has(MsV7MLineSymbology::kSquareCap)};
}

// The way back from capOf, with the same three bits. The other flags of the cap, its colour,
// weight and line style stay as they were.
void setCap(MsV7MLineSymbology& cap, double& angle, const MsMLineCap& from) {
  angle = from.angle;
  cap.set(MsV7MLineSymbology::kInnerArcs, from.innerArcs);
  cap.set(MsV7MLineSymbology::kRoundCap, from.round);
  cap.set(MsV7MLineSymbology::kSquareCap, from.square);
}

}  // namespace

// In the stored order of the profiles, because the line numbers of patterns are indexes into it.
std::vector<double> MsV7MLineLook::getDwgOffsets() const {
  std::vector<double> offsets;
  for (const MsV7MLineProfile& profile : profiles) offsets.push_back(convertLengthDgn2Dwg(profile.offset));
  return offsets;
}

// Two lines with square caps at both ends and no fill give
// "Unfilled-SNInArc-SNOutArc-SHLine-ENInArc-ENOutArc-EHLine-Hline-2".
KyString MsV7MLineLook::buildStyleKey() const {
  KyString key = isFilled ? L"Filled" : L"Unfilled";
  for (const auto& [cap, letter] : {std::pair{&startCap, L"S"}, std::pair{&endCap, L"E"}}) {
    for (const auto& [flag, name] :
         {std::pair{MsV7MLineSymbology::kInnerArcs, L"InArc"}, std::pair{MsV7MLineSymbology::kRoundCap, L"OutArc"},
          std::pair{MsV7MLineSymbology::kSquareCap, L"Line"}}) {
      key = key + L"-" + letter + (cap->has(flag) ? L"H" : L"N") + name;
    }
  }
  return key + L"-Hline-" + std::to_wstring(profiles.size());
}

// A failure can leave the style half filled, so it counts only when the status is Ok.
Status MsV7MLineLook::createDwgStyle(const KyCmColor& ownColor, std::uint16_t inherited, KyDbMlineStyle& style) const {
  MsV7Database* file = currentV7Database();
  if (!file) return Status::InvalidInput;
  using Symbology = MsV7MLineSymbology;
  if (Status status = style.initMlineStyle(); failed(status)) return status;
  style.setFilled(isFilled);
  if (isFilled) {
    KyCmColor color;
    if (Status status = convertColorDgn2Dwg(fillColor, color); failed(status)) return status;
    style.setFillColor(color);
  }
  // kShowsJoints and kSquareCap are the same bit, so the record that is asked decides what it
  // means.
  setDwgMLineOutline(style,
                     {capOf(startCap, startAngle), capOf(endCap, endAngle), joints.has(Symbology::kShowsJoints)});
  // describeDwgLook learns only from this text which arcs and lines the caps have. Without it,
  // styles with different caps would count as equal.
  style.setDescription(buildStyleKey());
  // A reference repaints all lines, also those with looks of their own.
  const bool isColorByBlock = inherited & (celloverride::kSymbology | celloverride::kColor);
  // The kSymbology bit covers colour and linetype together, the other two bits one of them each.
  const bool isLinetypeByBlock = inherited & (celloverride::kSymbology | celloverride::kLineStyle);
  for (const MsV7MLineProfile& profile : profiles) {
    KyCmColor color = ownColor;
    if (isColorByBlock) {
      (void)color.setColorMethod(ColorMethod::ByBlock);  // which any colour can be
    } else if (profile.symbology.has(Symbology::kColor)) {
      if (Status status = convertColorDgn2Dwg(profile.symbology.color, color); failed(status)) return status;
      // A style has no white: it would be the colour of the multiline. The layers of an import are white.
      if (color.colorIndex() == kForeground) color = KyCmColor();
    }
    KyDbObjectId linetype;
    if (isLinetypeByBlock) {
      linetype = file->getByBlockLinetypeId();
    } else if (Status status = linetypeOf(profile.symbology, *file, linetype); failed(status)) {
      return status;
    }
    // applyBreaksToDwg looks for the lines by the same converted offsets, so both places have to
    // convert alike.
    const Status status = style.addElement(convertLengthDgn2Dwg(profile.offset), color, linetype);
    if (failed(status)) return status;
  }
  return Status::Ok;
}

// Without an entity this reads the settings for the next multiline. After a failure the look can
// hold only some of the lines.
Status MsV7MLineLook::copyDwgStyle(const KyDbMlineStyle& style, double scale, const KyDbEntity* entity) {
  // The target is written even if the conversion fails, so callers have to stop on the status.
  auto toDgn = [&](const KyCmColor& from, std::uint8_t& to) {
    std::uint32_t color = 0;
    const Status status = convertColorDwg2Dgn(from, color, entity);
    to = static_cast<std::uint8_t>(color);
    return status;
  };
  const MsMLineOutline outline = getDwgMLineOutline(style);
  setCap(startCap, startAngle, outline.start);
  setCap(endCap, endAngle, outline.end);
  joints.set(MsV7MLineSymbology::kShowsJoints, outline.showsJoints);
  isFilled = style.filled();
  if (isFilled) {
    if (Status status = toDgn(style.fillColor(), fillColor); failed(status)) return status;
  }
  // A look that is used a second time would otherwise keep its old lines in front of the new ones.
  profiles.clear();
  for (int i = 0; i < style.numElements(); ++i) {
    double offset = 0.0;
    KyCmColor color;
    KyDbObjectId linetype;
    if (Status status = style.getElementAt(i, offset, color, linetype); failed(status)) return status;
    MsV7MLineProfile& profile = profiles.emplace_back();
    // The scale applies in drawing units, before the conversion to UORs.
    profile.offset = convertLengthDwg2Dgn(offset * scale);
    profile.symbology.set(MsV7MLineSymbology::kLineStyle, true);
    if (Status status = lineStyleOf(linetype, entity, profile.symbology.lineStyle); failed(status)) {
      return status;
    }
    // The settings of the file lie on no layer and in no block: the next multiline's own colour counts.
    const bool isInherited = !entity && (color.isByLayer() || color.isByBlock());
    // Leaves kColor off, so that the line takes the colour of its multiline; createDwgStyle reads
    // it back that way.
    if (color.colorIndex() == kForeground || isInherited) continue;
    profile.symbology.set(MsV7MLineSymbology::kColor, true);
    if (Status status = toDgn(color, profile.symbology.color); failed(status)) return status;
  }
  return Status::Ok;
}

void MsV7MLineLook::collectLineStyles(MsV7LineStyleUse& used, MsV7LineStyleSettings* settings) const {
  // Records whose own line style does not count add nothing. A custom style is asked of the
  // settings only when the record has the flag for it, otherwise its standard number is used.
  auto add = [&](const MsV7MLineSymbology& symbology, auto customStyle) {
    if (!symbology.has(MsV7MLineSymbology::kLineStyle)) return;
    const bool isCustom = settings && symbology.has(MsV7MLineSymbology::kCustomLineStyle);
    used.add(isCustom ? customStyle(*settings) : symbology.lineStyle);
  };
  add(startCap, [](auto& custom) { return custom.getMLineStartCapStyle(); });
  add(endCap, [](auto& custom) { return custom.getMLineEndCapStyle(); });
  add(joints, [](auto& custom) { return custom.getMLineJointStyle(); });
  // nextLineStyle hands out one style per call, so the profiles have to be asked in stored order,
  // and only those with the custom flag may take one.
  for (const MsV7MLineProfile& profile : profiles) {
    add(profile.symbology, [](auto& custom) { return custom.nextLineStyle(); });
  }
}

KyString describeDwgLook(const KyDbMlineStyle& style) {
  KyString text = style.description();
  auto add = [&](double value) { text += KyString().format(L" %.7f", value + 0.0).view(); };  // no "-0"
  add(style.startAngle());
  add(style.endAngle());
  add(style.showMiters());
  if (style.filled()) add(style.fillColor().color());
  for (int i = 0; i < style.numElements(); ++i) {
    double offset = 0.0;
    KyCmColor color;
    KyDbObjectId linetype;
    if (failed(style.getElementAt(i, offset, color, linetype))) break;  // cannot be: the index is below the count
    add(offset);
    add(color.color());
    // The name and not the id, since ids differ from drawing to drawing.
    if (const auto* record = kydbPeek<KyDbLinetypeTableRecord>(linetype)) (text += L" ") += record->name().view();
  }
  return text;
}
