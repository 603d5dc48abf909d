/*
 * Turns the text of a KyDbFcf into rows of framed boxes and shows, measures or explodes them.
 * layOut() splits the text into rows, boxes and runs, and places runs and lines in flat
 * coordinates from the location; toWorld() then puts each point into the entity's plane. Nothing
 * of the layout is kept: display, extents, bounding points and explode() each compute it again, so
 * they agree as long as they all go through layOut().
 */
#include "platform/host/annotation/db_leader.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/annotation/text_codes.h"
#include "platform/host/annotation/text_frame.h"
#include "platform/host/database/db_database.h"

namespace {

struct Run {
  KyString text;
  bool isSymbol = false;
  double x = 0.0;  // of its left end, from the location
  double y = 0.0;  // of its baseline
};
// A line of the frame, in the same flat coordinates as the runs.
struct Segment {
  KyGePoint2d from, to;
};
struct Frame {
  std::vector<Run> runs;
  std::vector<Segment> lines;
  // The width is that of the widest row. top lies above the location and bottom moves down with
  // the rows; without any box both are equal and the width is 0.
  double width = 0.0, top = 0.0, bottom = 0.0;
  double textHeight = 1.0;
};

constexpr std::wstring_view kSymbolStart = L"{\\Fgdt;";

// Where the next of the given texts begins, or the end.
std::size_t findNext(std::wstring_view text, std::initializer_list<std::wstring_view> marks, std::size_t& length) {
  // No mark found gives the end and length 0, so callers can cut off position plus length either
  // way. Of two marks at one place the first listed wins. In "a\r\nb" the mark "\r\n" at 1 beats
  // "\n" at 2, and the pair counts as one break.
  std::size_t next = text.size();
  length = 0;
  for (std::wstring_view mark : marks)
    if (std::size_t at = text.find(mark); at < next) next = at, length = mark.size();
  return next;
}

// Pieces of plain text and symbols of one box.
std::vector<Run> runsOf(std::wstring_view box) {
  // "A{\Fgdt;j}B" gives the text "A", the symbol "j" and the text "B". Each symbol gets a run of
  // its own, because layOut() measures a symbol run as one character.
  std::vector<Run> runs;
  while (!box.empty()) {
    std::size_t start = std::min(box.find(kSymbolStart), box.size());
    if (start > 0) runs.push_back({KyString(box.substr(0, start))});
    box.remove_prefix(start);
    if (box.empty()) break;
    // Without a closing brace the symbols run to the end of the box.
    std::size_t end = std::min(box.find(L'}'), box.size());
    KyString symbols(box.substr(kSymbolStart.size(), end - std::min(end, kSymbolStart.size())));
    for (wchar_t symbol : symbols) runs.push_back({KyString(1, symbol), true});
    box.remove_prefix(std::min(end + 1, box.size()));
  }
  return runs;
}

Frame layOut(const KyDbFcf& fcf) {
  Frame frame;
  // A scale of zero would shrink the frame to nothing, so it counts as 1.
  double scale = std::abs(fcf.dimscale()) > 1e-9 ? std::abs(fcf.dimscale()) : 1.0;
  frame.textHeight = std::abs(fcf.dimtxt()) * scale;
  // The first row is centred on the location. Height 2 and gap 0.5 make rows 3 high: the first
  // reaches from 1.5 down to -1.5 with its baseline at -1, the second ends at -4.5.
  double gap = std::abs(fcf.dimgap()) * scale, height = frame.textHeight + 2.0 * gap, top = 0.5 * height;
  frame.top = frame.bottom = top;
  std::wstring_view text = fcf.text();
  while (!text.empty()) {
    std::size_t length;
    std::size_t rowEnd = findNext(text, {L"\r\n", L"\n", L"\\P", L"^J"}, length);
    std::wstring_view row = text.substr(0, rowEnd);
    text.remove_prefix(std::min(rowEnd + length, text.size()));

    double x = 0.0, bottom = top - height;
    while (!row.empty()) {
      std::size_t boxEnd = findNext(row, {L"%%v", L"%%V"}, length);
      double left = x;
      x += gap;
      for (Run& run : runsOf(row.substr(0, boxEnd))) {
        run.x = x;
        run.y = bottom + gap;
        x += hostTextWidth(run.isSymbol ? 1 : hostShownCharacters(run.text), frame.textHeight, 1.0);
        frame.runs.push_back(std::move(run));
      }
      row.remove_prefix(std::min(boxEnd + length, row.size()));
      // No run has moved x past the gap. Going back to left means that a mark at the start of a
      // row, or two in a row, add neither space nor lines.
      if (x == left + gap) {  // an empty box is left out
        x = left;
        continue;
      }
      x += gap;
      // Only the first box of a row draws its left side; the others share the right side of the
      // box before. One box has 4 lines, two have 7.
      if (left == 0.0) frame.lines.push_back({{0.0, top}, {0.0, bottom}});
      frame.lines.push_back({{left, top}, {x, top}});
      frame.lines.push_back({{left, bottom}, {x, bottom}});
      frame.lines.push_back({{x, top}, {x, bottom}});
    }
    frame.width = std::max(frame.width, x);
    // An empty row draws nothing and leaves the bottom alone, but still takes up its height, so a
    // later row stands below a space.
    if (x > 0.0) frame.bottom = bottom;
    top = bottom;
  }
  return frame;
}

KyGePoint3d toWorld(const KyDbFcf& fcf, const KyGePoint2d& point) {
  // The y axis is the normal crossed with the direction: for normal z and direction x, the point
  // (2, 1) lies 2 along x and 1 along y from the location.
  return fcf.location() + fcf.direction() * point.x + fcf.normal().crossProduct(fcf.direction()) * point.y;
}

}  // namespace

KyDbFcf::KyDbFcf(const KyString& text, const KyGePoint3d& location, const KyGeVector3d& normal,
                 const KyGeVector3d& direction)
    : m_text(text), m_location(location) {
  (void)setOrientation(normal, direction);  // refused: the frame stands as a new one does
}

Status KyDbFcf::setOrientation(const KyGeVector3d& normal, const KyGeVector3d& direction) {
  KyGeVector3d upright = KyDbNormal(normal);
  // Takes away the part of the direction along the normal: with normal z, (1, 0, 1) becomes (1, 0,
  // 0). A direction parallel to the normal leaves nothing and is refused, before either member is
  // changed.
  KyGeVector3d inPlane = (direction - upright * direction.dotProduct(upright)).normal();
  if (inPlane.isZeroLength()) return Status::Refused;
  m_normal = upright;
  m_direction = inPlane;
  return Status::Ok;
}

Status KyDbFcf::getBoundingPoints(KyArray<KyGePoint3d>& points) const {
  Frame frame = layOut(*this);
  points.setLength(0);
  // The order is top left, top right, bottom left, bottom right, not round the outline. Without
  // boxes all four fall on one point.
  for (double y : {frame.top, frame.bottom})
    for (double x : {0.0, frame.width}) points.append(toWorld(*this, {x, y}));
  return Status::Ok;
}

Status KyDbFcf::transformBy(const KyGeMatrix3d& matrix) {
  TextFrame frame{.normal = m_normal, .direction = m_direction};
  double heightFactor = 1.0, lengthFactor = 1.0;
  // The two factors are not used further: the text height comes from dimtxt and dimscale, which
  // stay as they are.
  if (!frame.transformBy(matrix, WhenMirrored::TurnNormal, heightFactor, lengthFactor)) return Status::CannotTransform;
  m_location.transformBy(matrix);
  m_normal = frame.normal;
  m_direction = frame.direction;
  return Status::Ok;
}

Status KyDbFcf::getGeomExtents(KyDbExtents& extents) const {
  Frame frame = layOut(*this);
  if (frame.lines.empty()) return Status::NoExtents;
  extents = KyDbExtents();
  for (double y : {frame.top, frame.bottom})
    for (double x : {0.0, frame.width}) extents.addPoint(toWorld(*this, {x, y}));
  return Status::Ok;
}

Status KyDbFcf::explode(std::vector<std::unique_ptr<KyDbObject>>& parts) const {
  Frame frame = layOut(*this);
  KyCmColor lineColor = dimclrd(), textColor = dimclrt();
  for (const Segment& segment : frame.lines) {
    auto line = std::make_unique<KyDbLine>(toWorld(*this, segment.from), toWorld(*this, segment.to));
    line->setPropertiesFrom(*this);
    // By block means the entity's own colour, which setPropertiesFrom() has already given to the
    // part.
    if (!lineColor.isByBlock()) line->setColor(lineColor);
    parts.push_back(std::move(line));
  }
  for (const Run& run : frame.runs) {
    auto text = std::make_unique<KyDbText>(toWorld(*this, {run.x, run.y}), run.text, dimtxsty(), frame.textHeight);
    text->setPropertiesFrom(*this);
    if (!textColor.isByBlock()) text->setColor(textColor);
    text->setNormal(m_normal);
    text->setRotation(angleInPlane(m_direction, m_normal));
    parts.push_back(std::move(text));
  }
  return Status::Ok;
}

Status KyDbFcf::plane(KyGePlane& plane, Planarity& kind) const {
  plane = KyGePlane(m_location, m_normal);
  kind = Planarity::Planar;
  return Status::Ok;
}

void KyDbFcf::planeMatrix(KyGeMatrix3d& matrix) const { matrix = planeMatrixThrough(m_normal, m_location); }

bool KyDbFcf::worldDraw(KyGiWorldDraw* draw) const {
  auto useColor = [&](const KyCmColor& set) {
    const KyCmColor& color = set.isByBlock() ? this->color() : set;
    draw->traits().setColorIndex(color.colorMethod() == ColorMethod::TrueColor ? 257 : color.colorIndex());
    draw->traits().setTrueColor(KyCmEntityColor(color.color()));
  };
  Frame frame = layOut(*this);
  useColor(dimclrd());
  for (const Segment& segment : frame.lines) {
    KyGePoint3d ends[] = {toWorld(*this, segment.from), toWorld(*this, segment.to)};
    // A true answer ends the drawing at once and is handed on to the caller.
    if (draw->geometry().polyline(2, ends)) return true;
  }
  useColor(dimclrt());
  KyGiTextStyle style;
  if (KyDbObjectId id = dimtxsty(); !id.isNull()) (void)style.fromKyDbTextStyle(id);  // without it: plain letters
  style.setTextSize(frame.textHeight);
  // Copied after the size is set, so symbols and letters have the same height.
  KyGiTextStyle symbolStyle = style;
  symbolStyle.setFileName(L"gdt");
  for (const Run& run : frame.runs)
    if (draw->geometry().styledText(toWorld(*this, {run.x, run.y}), m_normal, m_direction, run.text, -1, false,
                                    run.isSymbol ? symbolStyle : style))
      return true;
  return false;
}

void KyDbFcf::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  fields.field("style", m_style);
  visitProperties(fields);
  fields.field("normal", m_normal);
  fields.field("direction", m_direction);
  visitSettings(fields);
}
