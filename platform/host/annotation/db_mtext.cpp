/*
 * Places a multi-line text in space from its location, normal and direction, and leaves breaking
 * it into pieces to MTextLayout. The layout is computed anew at each call from the shown contents,
 * in which field values replace the codes, so no stored size can go stale. Its boxes and pieces
 * are in the text's own x and y; the methods here turn them into points along the direction and
 * the upward vector. Drawing and exploding both walk the pieces through explodeFragments.
 */
#include "platform/host/annotation/db_field.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/annotation/mtext_layout.h"
#include "platform/host/annotation/text_frame.h"
#include "platform/host/entities/db_polyline.h"

namespace {

// A text with a field shows its values, not its codes.
KyString shownContents(const KyDbMText& text) {
  KyDbField* field = nullptr;
  // When the field cannot be opened or has no values to give, the text falls back to its plain
  // contents.
  if (text.hasFields() && succeeded(text.getField(L"TEXT", field, OpenMode::Read))) {
    KyDbOpened<KyDbField> opened(field);
    if (const wchar_t* values = opened->getFieldCode(KyDbField::kValues)) return values;
  }
  return text.contentsText();
}

MTextLayout layOut(const KyDbMText& text) { return MTextLayout(text, shownContents(text)); }

// Around the text and its background, which reaches as far beyond the letters.
std::unique_ptr<KyDbPolyline> frameOf(const KyDbMText& text, double backgroundScale) {
  const MTextLayout::Box box = layOut(text).box();
  // The scale counts from the letters: at 1.5 a text of height 2 gets a gap of 1 on each side, at
  // 1.0 none.
  const double gap = (backgroundScale - 1.0) * text.textHeight();
  const KyGeVector3d up = text.normal().crossProduct(text.direction());
  // The matrix is a pure rotation, so its transpose is its inverse and takes world points into the
  // plane of the polyline.
  const KyGeMatrix3d toPlane = KyGeMatrix3d::planeToWorld(text.normal()).transpose();
  auto frame = std::make_unique<KyDbPolyline>(4);
  frame->setPropertiesFrom(text);  // a new polyline takes all of this
  frame->setNormal(text.normal());
  const double left = box.left - gap, right = box.right + gap, bottom = box.bottom - gap, top = box.top + gap;
  for (const auto& [x, y] : {std::pair{left, bottom}, {right, bottom}, {right, top}, {left, top}}) {
    KyGePoint3d corner = text.location() + text.direction() * x + up * y;
    corner.transformBy(toPlane);
    (void)frame->addVertexAt(frame->numVerts(), {corner.x, corner.y});
    // All four corners lie in the plane of the text and so have the same z here; setting it each
    // time changes nothing after the first.
    frame->setElevation(corner.z);
  }
  frame->setClosed(true);
  return frame;
}

}  // namespace

Status KyDbMText::setNormal(const KyGeVector3d& normal) {
  // Read before the normal changes, since the angle is measured in the plane of the old one. The
  // direction is then built again at the same angle in the new plane, which keeps it perpendicular
  // to the normal.
  double angle = rotation();
  m_normal = KyDbNormal(normal);
  return setRotation(angle);
}

Status KyDbMText::setDirection(const KyGeVector3d& direction) {
  // Takes away the part along the normal: with the normal (0,0,1), a direction of (1,0,1) becomes
  // (1,0,0). A direction parallel to the normal leaves nothing and is refused, with the old one
  // kept.
  KyGeVector3d inPlane = direction - m_normal * direction.dotProduct(m_normal);
  if (inPlane.isZeroLength()) return Status::Refused;
  m_direction = inPlane.normal();
  return Status::Ok;
}

double KyDbMText::rotation() const { return angleInPlane(m_direction, m_normal); }

Status KyDbMText::setRotation(double angle) {
  m_direction = directionInPlane(m_normal, angle);
  return Status::Ok;
}

Status KyDbMText::getBackgroundFillColor(KyCmColor& color) const {
  color = m_backgroundColor;
  return Status::Ok;
}

Status KyDbMText::setBackgroundFillColor(const KyCmColor& color) {
  m_backgroundColor = color;
  return Status::Ok;
}

Status KyDbMText::getBackgroundScaleFactor(double& factor) const {
  factor = m_backgroundScale;
  return Status::Ok;
}

Status KyDbMText::setBackgroundScaleFactor(double factor) {
  // Written as a negation so that a value that is not a number is refused too.
  if (!(factor >= 1.0 && factor <= 5.0)) return Status::Refused;
  m_backgroundScale = factor;
  return Status::Ok;
}

// Gives the stored contents with their codes, not the field values that are displayed.
wchar_t* KyDbMText::contents() const { return kyutNewBuffer(m_contents); }

Status KyDbMText::setContents(const KyString& contents) {
  m_contents = contents;
  return Status::Ok;
}

// The width the letters really take, measured from the layout, as opposed to the stored width
// m_width.
double KyDbMText::actualWidth() const {
  MTextLayout::Box box = layOut(*this).box();
  return box.right - box.left;
}

double KyDbMText::actualHeight() const {
  MTextLayout::Box box = layOut(*this).box();
  return box.top - box.bottom;
}

Status KyDbMText::getBoundingPoints(KyArray<KyGePoint3d>& points) const {
  MTextLayout::Box box = layOut(*this).box();
  KyGeVector3d up = m_normal.crossProduct(m_direction);
  points.setLength(0);
  // The order is top left, top right, bottom left, bottom right. Leaders rely on it: they take the
  // reading direction from the first two.
  for (double y : {box.top, box.bottom})
    for (double x : {box.left, box.right}) points.append(m_location + m_direction * x + up * y);
  return Status::Ok;
}

// Visits the pieces in the order of the layout until the visitor returns false. Each one gets a
// copy with its place in space filled in, since the layout knows only x and y.
void KyDbMText::explodeFragments(const std::function<bool(const KyDbMTextFragment&)>& visit) const {
  MTextLayout layout = layOut(*this);
  KyGeVector3d up = m_normal.crossProduct(m_direction);
  for (const MTextLayout::Piece& piece : layout.pieces()) {
    KyDbMTextFragment fragment = piece.fragment;
    fragment.location = m_location + m_direction * piece.x + up * piece.y;
    fragment.normal = m_normal;
    fragment.direction = m_direction;
    if (!visit(fragment)) return;
  }
}

Status KyDbMText::transformBy(const KyGeMatrix3d& matrix) {
  TextFrame frame{.normal = m_normal, .direction = m_direction};
  double heightFactor = 1.0, lengthFactor = 1.0;
  // The frame works on copies, so a refused matrix leaves the text unchanged.
  if (!frame.transformBy(matrix, WhenMirrored::TurnNormal, heightFactor, lengthFactor)) return Status::CannotTransform;
  m_location.transformBy(matrix);
  m_normal = frame.normal;
  m_direction = frame.direction;
  m_textHeight *= heightFactor;
  // Heights and widths grow by separate factors: a matrix that only stretches along the text
  // changes m_width and leaves both heights alone.
  m_height *= heightFactor;
  m_width *= lengthFactor;
  return Status::Ok;
}

Status KyDbMText::getGeomExtents(KyDbExtents& extents) const {
  MTextLayout layout = layOut(*this);
  // Without pieces there is nothing to enclose, and the caller gets a status in place of an empty
  // box.
  if (layout.pieces().empty()) return Status::NoExtents;
  KyArray<KyGePoint3d> points;
  (void)getBoundingPoints(points);  // always has its four points
  extents = KyDbExtents();
  for (const KyGePoint3d& point : points) extents.addPoint(point);
  return Status::Ok;
}

Status KyDbMText::explode(std::vector<std::unique_ptr<KyDbObject>>& parts) const {
  explodeFragments([&](const KyDbMTextFragment& fragment) {
    // True means go on: an empty piece is skipped without ending the walk.
    if (fragment.text.isEmpty()) return true;
    KyString string = fragment.text;
    // The code switches the line on and off again, so it stands on both sides: "abc" becomes
    // "%%uabc%%u".
    if (fragment.isUnderlined) string = L"%%u" + string + L"%%u";
    if (fragment.isOverlined) string = L"%%o" + string + L"%%o";
    auto text = std::make_unique<KyDbText>(fragment.location, string, m_textStyle, fragment.height);
    text->setPropertiesFrom(*this);
    KyCmColor color;
    color.setPacked(fragment.color.packed());
    text->setColor(color);
    text->setNormal(fragment.normal);
    text->setRotation(angleInPlane(fragment.direction, fragment.normal));
    (void)text->setWidthFactor(std::max(fragment.widthFactor * fragment.trackingFactor, 1e-5));
    (void)text->setOblique(std::clamp(fragment.obliqueAngle, -1.48335, 1.4835));
    parts.push_back(std::move(text));
    return true;
  });
  // The frame comes after the texts, and a text that gave no parts gets none.
  if (showsBorders() && !parts.empty()) parts.push_back(frameOf(*this, m_backgroundScale));
  return Status::Ok;
}

Status KyDbMText::plane(KyGePlane& plane, Planarity& kind) const {
  plane = KyGePlane(m_location, m_normal);
  kind = Planarity::Planar;
  return Status::Ok;
}

void KyDbMText::planeMatrix(KyGeMatrix3d& matrix) const { matrix = planeMatrixThrough(m_normal, m_location); }

bool KyDbMText::worldDraw(KyGiWorldDraw* draw) const {
  KyGiTextStyle base;
  if (!m_textStyle.isNull()) (void)base.fromKyDbTextStyle(m_textStyle);  // without the style: plain letters
  explodeFragments([&](const KyDbMTextFragment& fragment) {
    if (fragment.text.isEmpty()) return true;
    // Each piece starts from a fresh copy of the base style, so a font set for one does not carry
    // over to the next.
    KyGiTextStyle style = base;
    // A font file goes before a typeface; with neither, the font of the text style stays.
    if (!fragment.fontName.isEmpty()) {
      style.setFileName(fragment.fontName);
      style.setBigFontFileName(fragment.bigFontName);
    } else if (!fragment.typeface.isEmpty()) {
      style.setFont(fragment.typeface, fragment.bold, fragment.italic, 0, 0, 0);
    }
    style.setTextSize(fragment.height);
    style.setXScale(fragment.widthFactor);
    style.setObliquingAngle(fragment.obliqueAngle);
    style.setTrackingPercent(fragment.trackingFactor);
    style.setUnderlined(fragment.isUnderlined);
    style.setOverlined(fragment.isOverlined);
    KyCmColor color;
    color.setPacked(fragment.color.packed());
    bool isTrueColor = fragment.color.colorMethod() == ColorMethod::TrueColor;
    draw->traits().setColorIndex(isTrueColor ? 257 : color.colorIndex());
    draw->traits().setTrueColor(fragment.color);
    // A true answer from styledText ends the walk, hence the negation.
    return !draw->geometry().styledText(fragment.location, fragment.normal, fragment.direction, fragment.text, -1,
                                        false, style);
  });
  return false;
}

void KyDbMText::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  fields.field("contents", m_contents);
  visitProperties(fields);
  visitRangedProperties(fields);
  fields.field("normal", m_normal);
  fields.field("direction", m_direction);
  fields.field("backgroundColor", m_backgroundColor);
  fields.field("backgroundScale", m_backgroundScale);
}

std::unique_ptr<KyDbTextEditor> KyDbTextEditor::createDbTextEditor(KyDbMText* text) {
  return text ? std::make_unique<KyDbTextEditor>() : nullptr;
}
