/*
 * Breaks the entities of a space into the flat shapes that ShownDrawing compares. addSpace starts
 * addBlock, which hands each entity in drawing order to add; add settles its looks, drops what is
 * hidden and lets addSpecial turn it into curves, areas or letters. References and viewports lead
 * back into addBlock, and what addSpecial declines is exploded, its parts going through add again.
 * The Scope carries the transform, the inherited looks, the clips and the frozen layers downwards;
 * each level changes a copy, so nothing reaches its neighbours. Shapes are appended to the shared
 * drawing in the order in which they are met, and that order later decides what covers what.
 */
#include "tests/support/shown_shapes.h"

#include "platform/host/annotation/text_codes.h"
#include "platform/host/database/db_dictionary.h"
#include "platform/host/database/db_filter.h"
#include "platform/host/entities/db_face.h"
#include "platform/host/entities/db_image.h"

namespace {

using Looks = ShownShapes::Looks;

std::string nameOf(const Looks& looks) {
  const KyCmColor& color = looks.color;
  // Both ways to give a colour end as red, green and blue, so an index and a true colour of the
  // same value read alike.
  const std::uint32_t rgb = color.colorMethod() == ColorMethod::TrueColor
                                ? color.color() & 0xFFFFFFu
                                : KyCmEntityColor::lookUpRGB(static_cast<std::uint8_t>(color.colorIndex()));
  char text[32];
  std::snprintf(text, sizeof text, " of colour %06x on ", rgb);
  return text + looks.layer.toUtf8();
}

std::string penOf(const Looks& looks) {
  return " with weight " + std::to_string(looks.lineWeight) + (looks.isDashed ? ", dashed" : "");
}

// A reference puts its name in front, "site|Walls", and stays so when it is bound, "site$0$Walls".
KyString ownLayerName(const KyString& name) {
  // findLast gives -1 for nothing found, which the 1 turns into 0, the whole name. In
  // "site$0$Walls" the last sign is at 6, so the name starts at 7.
  const std::size_t end = std::max(name.findLast(L"|") + 1, name.findLast(L"$") + 1);  // 0 without one
  return name.mid(end);
}

// Deriving from the class gives access to placements, and the member pointer then works on any
// KyDbMInsertBlock. An ordinary reference yields its one transform, so callers can loop in both
// cases.
struct InsertPlacements : KyDbMInsertBlock {
  static std::vector<KyGeMatrix3d> of(const KyDbBlockReference& reference) {
    if (const auto* insert = KyDbMInsertBlock::cast(&reference)) return (insert->*(&InsertPlacements::placements))();
    return {reference.blockTransform()};
  }
};

// The fonts of version 7 have these symbols in place of three rare letters.
std::wstring symbolOf(std::wstring_view letter) {
  // The code, in either case, and the character itself end as the same sign, so texts that write a
  // symbol in different ways compare as equal.
  if (letter == L"%%d" || letter == L"%%D" || letter == L"\x00b0") return L"^";
  if (letter == L"%%c" || letter == L"%%C" || letter == L"\x2205") return L"~";
  if (letter == L"%%p" || letter == L"%%P" || letter == L"\x00b1") return L"\x00c8";
  if (letter == L"%%%") return L"%";
  return std::wstring(letter);
}

}  // namespace

void ShownShapes::addSpace(KyDbObjectId block, double scale) {
  Scope scope{KyGeMatrix3d::scaling(scale), {}, {}};
  for (const KyDbObjectId id : kydbPeek<KyDbBlockTableRecord>(block)->entityIds()) {
    KyDbObjectIdArray frozen;
    const auto* sheet = kydbPeek<KyDbViewport>(id);
    // The frozen layers of the sheet's own viewport hold for the whole space, so they are looked
    // up before the first entity is added.
    if (sheet && sheet->number() < 2 && succeeded(sheet->getFrozenLayerList(frozen))) scope.frozen = frozen.items();
  }
  addBlock(block, scope);
}

void ShownShapes::addBlock(KyDbObjectId block, const Scope& scope) {
  auto* record = kydbPeek<KyDbBlockTableRecord>(block);
  if (!record) return;
  KyDbObjectIdArray ids;
  KyDbSortentsTable* order = nullptr;
  // A sort table overrules the order in which the entities are stored. Without one the stored
  // order is the drawing order. If the table is there but gives no order, the block is left out.
  if (succeeded(record->getSortentsTable(order, OpenMode::Read))) {
    if (failed(KyDbOpened<KyDbSortentsTable>(order)->getFullDrawOrder(ids))) return;
  } else {
    for (const KyDbObjectId id : record->entityIds()) ids.append(id);
  }
  for (const KyDbObjectId id : ids) {
    const auto* entity = kydbPeek<KyDbEntity>(id);
    const auto* definition = KyDbAttributeDefinition::cast(entity);
    // Other definitions are just patterns; the text that shows is the attribute at the reference,
    // which addReference adds.
    if (entity && (!definition || definition->isConstant())) add(*entity, scope);
  }
}

// The drawing around has a layer of its own for each of a reference, and that one counts.
const KyDbLayerTableRecord* ShownShapes::layerOf(const KyDbEntity& entity) const {
  KyDbObjectId id = entity.layer();
  // For a reference named "site", the layer Walls is looked up as "site|Walls" in the drawing
  // around. If that leaves no id, the entity's own layer counts.
  if (m_attached) {
    const KyDbDatabase& around = *m_attached->database();
    (void)kydbPeek<KyDbLayerTable>(around.symbolTableId(SymbolTable::Layer))
        ->getAt(m_attached->name() + L"|" + entity.layerName(), id);
  }
  return kydbPeek<KyDbLayerTableRecord>(id.isNull() ? entity.layer() : id);
}

// Starts from the owner's looks and replaces what the entity sets itself. The layer has to come
// first, because colour, weight and linetype may be taken from it.
Looks ShownShapes::resolve(const KyDbEntity& entity, const Looks& owner) const {
  Looks looks = owner;
  // Layer 0 within a block means the layer of the reference: a line there, coloured by layer,
  // takes the colour of Walls if the reference lies on Walls. At the top there is no owner, so
  // layer 0 stands for itself.
  if (const KyString layer = entity.layerName(); layer != L"0" || !owner.layerRecord) {
    looks.layer = ownLayerName(layer);
    looks.layerRecord = layerOf(entity);
  }
  const KyDbLayerTableRecord* layer = looks.layerRecord;
  looks.color = entity.color().isByBlock() ? owner.color : entity.color();
  if (entity.color().isByLayer() && layer) looks.color = layer->color();
  looks.lineWeight = entity.lineWeight() == lineweight::kByBlock ? owner.lineWeight : entity.lineWeight();
  if (entity.lineWeight() == lineweight::kByLayer && layer) looks.lineWeight = layer->lineWeight();
  // The owner's dashes are in looks already, from the copy at the start.
  if (entity.linetype() == m_database.byBlockLinetypeId()) return looks;
  const bool isByLayer = entity.linetype().isNull() || entity.linetype() == m_database.byLayerLinetypeId();
  const KyDbObjectId linetype = isByLayer && layer ? layer->linetype() : entity.linetype();
  const auto* record = kydbPeek<KyDbLinetypeTableRecord>(linetype);
  looks.isDashed = record && record->numDashes() > 1;
  // Clears the owner's value, which would otherwise stay with a continuous line.
  looks.dashes = 0;
  if (!looks.isDashed || record->name().startsWith(L"DGN")) return looks;  // standard styles go by the drawing's size
  // Gaps are negative, so the absolute values are added: a dash of 1 and a gap of 0.5 make 1.5.
  for (int i = 0; i < record->numDashes(); ++i) looks.dashes += std::abs(record->dashLengthAt(i));
  return looks;
}

// How long its dashes are, and how far it reaches up from where it lies; of a level
// area how high it lies.
void ShownShapes::measure(ShownDrawing::Shape& shape, const KyDbEntity& entity, const Scope& scope,
                          const Looks& looks) {
  KyGeVector3d up;
  // A cast to another kind gives null and is passed over, so at most the entity's own kind sets
  // the thickness.
  const auto addThickness = [&](const auto* one) {
    if (one) up = one->normal() * one->thickness();
  };
  addThickness(KyDbLine::cast(&entity)), addThickness(KyDbCircle::cast(&entity));
  addThickness(KyDbArc::cast(&entity)), addThickness(KyDbPolyline::cast(&entity));
  addThickness(KyDbFilledCorners::cast(&entity));
  const double rise = up.transformBy(scope.toWorld).z;
  const KyGePoint3d low = shape.box.minPoint(), high = shape.box.maxPoint();
  if (shape.kind == ShownDrawing::Kind::Area)
    shape.sizes = {high.z - low.z < 1e-6 ? low.z : 0};
  else
    shape.sizes = {looks.dashes * entity.linetypeScale() * m_drawing.m_dashScale, rise};
  // Stretches the box by the thickness, so that the heights from bottom() to top() include it.
  // This has to happen before cutEndlessLines sums up the boxes.
  if (rise != 0 && !shape.box.isEmpty()) shape.box.addPoint({low.x, low.y, (rise > 0 ? high.z : low.z) + rise});
}

void ShownShapes::add(const KyDbEntity& entity, const Scope& scope) {
  const auto* tagged = KyDbTaggedText::cast(&entity);
  if (entity.visibility() == Visibility::Invisible || (tagged && tagged->isInvisible())) return;
  // The looks are needed before the layer is tested, because an entity on layer 0 is hidden or
  // shown with the layer of its reference.
  const Looks looks = resolve(entity, scope.looks);
  if (const KyDbLayerTableRecord* layer = looks.layerRecord) {
    // A frozen layer hides a reference with all its contents, whatever layers those are on.
    if (layer->isFrozen() || std::ranges::count(scope.frozen, layer->objectId())) return;
    if (layer->isOff() && !KyDbBlockReference::cast(&entity)) return;  // of a reference it hides what lies on layer 0
  }
  if (addSpecial(entity, scope, looks)) return;
  std::vector<std::unique_ptr<KyDbObject>> parts;
  if (failed(entity.explode(parts))) return;
  Scope inner = scope;
  // Parts that are set to "by block" take the looks of the entity they came from. The transform
  // stays, as the parts lie where the entity does.
  inner.looks = looks;
  for (const auto& part : parts)
    if (const KyDbEntity* one = KyDbEntity::cast(part.get())) add(*one, inner);
}

// True means that the entity is dealt with, even if nothing of it shows; false makes add explode
// it. Polylines are tested before the general curve, which would lose their widths.
bool ShownShapes::addSpecial(const KyDbEntity& entity, const Scope& scope, const Looks& looks) {
  if (const auto* reference = KyDbBlockReference::cast(&entity)) {
    Scope inner = scope;
    inner.looks = looks;
    addReference(*reference, inner);
  } else if (const auto* polyline = KyDbPolyline::cast(&entity)) {
    addPolyline(*polyline, scope, looks);
  } else if (const auto* flat = KyDb2dPolyline::cast(&entity)) {
    addPolyline(*KyDbPolyline::cast(flat->outline().get()), scope, looks);
  } else if (const auto* curve = KyDbCurve::cast(&entity)) {
    addCurve(*curve, scope, looks);
  } else if (const auto* point = KyDbPoint::cast(&entity)) {
    // The same point twice makes a segment of no length, which the comparison of segments can
    // still find.
    addPoints({point->position(), point->position()}, "a point", nameOf(looks), scope);
  } else if (const auto* hatch = KyDbHatch::cast(&entity)) {
    addHatch(*hatch, scope, looks);
  } else if (const auto* solid = KyDbFilledCorners::cast(&entity)) {
    std::vector<KyGePoint3d> corners(4);
    for (const int i : {0, 1, 2, 3}) (void)solid->getPointAt(i, corners[i]);
    // The corners come in a zigzag, so the last two change places. Otherwise the ring would cross
    // itself and enclose two triangles.
    std::swap(corners[2], corners[3]);
    measure(addArea({corners}, "an area", nameOf(looks), scope), entity, scope, looks);
  } else if (const auto* face = KyDbFace::cast(&entity)) {
    std::vector<KyGePoint3d> corners(5);
    // The fifth corner is the first again, which closes the outline, since a curve is not closed
    // by itself.
    for (const int i : {0, 1, 2, 3, 4}) (void)face->getVertexAt(i % 4, corners[i]);
    measure(addPoints(corners, "a curve" + penOf(looks), nameOf(looks), scope), entity, scope, looks);
  } else if (const auto* image = KyDbRasterImage::cast(&entity)) {
    // Returns true for a hidden image, so that add does not explode it.
    if (!image->displayOption(ImageOption::Show)) return true;
    KyArray<KyGePoint3d> outline;
    (void)image->outline(outline);
    const std::vector<KyGePoint3d> ring(outline.begin(), outline.end());
    // A mask has neither colour nor layer in its looks, so masks compare by place alone, yet it
    // covers what lies below like other areas. An image has no colour of its own, just the layer.
    addArea({ring}, KyDbWipeout::cast(image) ? "a mask" : "an image",
            KyDbWipeout::cast(image) ? "" : " on " + looks.layer.toUtf8(), scope);
  } else if (const auto* text = KyDbText::cast(&entity)) {
    // An attribute of several lines is left to explode, and its parts come back through add.
    if (const auto* tagged = KyDbTaggedText::cast(text); tagged && tagged->isMultiLine()) return false;
    addText(*text, scope, looks);
  } else if (const auto* viewport = KyDbViewport::cast(&entity)) {
    addViewport(*viewport, scope, looks);
  } else {
    return false;
  }
  return true;
}

void ShownShapes::addReference(const KyDbBlockReference& reference, Scope scope) {
  // Kept from before the clip is added, because the clip holds for the block's contents and not
  // for the attributes.
  const Scope outside = scope;
  addClip(reference, scope);
  const auto* block = kydbPeek<KyDbBlockTableRecord>(reference.block());
  const KyDbDatabase* external = block ? block->xrefDatabase() : nullptr;
  const std::vector<KyGeMatrix3d> placements = InsertPlacements::of(reference);
  for (const KyGeMatrix3d& placement : placements) {
    scope.toWorld = outside.toWorld * placement;
    if (!external) {
      addBlock(reference.block(), scope);
    } else if (m_depth > 0) {
      // The other drawing is read through a ShownShapes of its own, with its database and the
      // block that names its layers, but into the same list of shapes. Each level uses up one of
      // the depth; at 0 nothing of it shows.
      ShownShapes(*external, m_drawing, m_depth - 1, block).addBlock(external->modelSpaceId(), scope);
    }
  }
  for (const KyGeMatrix3d& placement : placements) {  // an array shows its attributes in each of its places
    Scope beside = outside;
    // The attributes already lie at the first placement, so its inverse is taken off before
    // another is applied. In an array with columns 10 apart, the second column moves them by 10,
    // and the first leaves them as they are.
    beside.toWorld = outside.toWorld * placement * placements[0].inverse();
    for (int i = 0; i < reference.numAttributes(); ++i) {  // those of a leader's balloon are in no drawing
      if (const auto attribute = reference.openAttribute(i, OpenMode::Read)) add(*attribute, beside);
    }
  }
}

// Seen from above.
void ShownShapes::addViewport(const KyDbViewport& viewport, const Scope& scope, const Looks& looks) {
  if (viewport.number() < 2) return;  // the sheet itself
  const KyGeVector3d right{viewport.width() / 2, 0, 0}, up{0, viewport.height() / 2, 0};
  const KyGePoint3d center = viewport.centerPoint();
  // The first corner is repeated at the end, so that the loop below gets four sides.
  std::vector<KyGePoint3d> frame{center - right - up, center + right - up, center + right + up, center - right + up,
                                 center - right - up};
  Looks plain;  // the attachments of version 8 have none but the layer
  plain.layer = looks.layer, plain.lineWeight = 30;
  for (std::size_t i = 1; i < frame.size(); ++i) {
    const std::string what = "a curve" + penOf(plain);
    measure(addPoints({frame[i - 1], frame[i]}, what, nameOf(plain), scope), viewport, scope, plain);
  }
  // The frame above shows even when the contents do not.
  if (m_depth == 0 || !viewport.isOn()) return;
  const KyGeVector3d middle{viewport.viewCenter().x, viewport.viewCenter().y, 0};
  Scope inner = scope;
  // Read from the right: the target goes to the origin, the view is turned, its middle is moved to
  // the origin, scaled, and set on the viewport's centre. With a scale of 0.5, a middle at x = 10
  // and no turn or target, a model point at x = 14 lands 2 to the right of the centre.
  inner.toWorld = scope.toWorld * KyGeMatrix3d::translation(center.toVector()) *
                  KyGeMatrix3d::scaling(viewport.customScale()) * KyGeMatrix3d::translation(-middle) *
                  KyGeMatrix3d::rotation(viewport.twistAngle(), {0, 0, 1}) *
                  KyGeMatrix3d::translation(-viewport.viewTarget().toVector());
  KyDbObjectIdArray frozen;
  (void)viewport.getFrozenLayerList(frozen);
  // Replaces the sheet's frozen layers, as each viewport has its own list.
  inner.frozen = frozen.items();
  // Entities of model space have no owner here, so those on layer 0 must not take the viewport's
  // layer.
  inner.looks = {};
  // The index is taken before the clip is pushed, so it points at the one added below. Clips from
  // further out stay in the list and still apply.
  inner.clips.push_back(m_drawing.m_clips.size());
  // Clips are tested against points in world coordinates. The sides of the frame had to be added
  // before, since addPoints applies the same transform itself.
  for (KyGePoint3d& corner : frame) corner.transformBy(scope.toWorld);
  m_drawing.m_clips.push_back({frame, false});
  ShownShapes(m_database, m_drawing, m_depth - 1).addBlock(m_database.modelSpaceId(), inner);
}

// Adds the reference's clip to the scope, if it has one that is switched on. It reads toWorld as
// the transform outside the reference, so it must run before addReference sets the first
// placement.
void ShownShapes::addClip(const KyDbBlockReference& reference, Scope& scope) {
  KyDbFilter* found = nullptr;
  if (failed(KyDbIndexFilterManager::getFilter(&reference, KyDbSpatialFilter::desc(), OpenMode::Read, found))) return;
  const KyDbOpened<KyDbSpatialFilter> filter(static_cast<KyDbSpatialFilter*>(found));
  KyArray<KyGePoint2d> points;
  KyGeVector3d normal;
  double elevation, front, back;
  bool isOn = false;
  if (failed(filter->getDefinition(points, normal, elevation, front, back, isOn)) || !isOn) return;
  // Two points are opposite corners of a rectangle: (0, 0) and (4, 3) become (0, 0), (4, 0), (4,
  // 3), (0, 3).
  if (points.length() == 2) {
    const KyGePoint2d a = points[0], b = points[1];
    points = KyArray<KyGePoint2d>(std::vector<KyGePoint2d>{a, {b.x, a.y}, b, {a.x, b.y}});
  }
  KyGeMatrix3d toPlane, toBlock;
  filter->getClipSpaceToWCSMatrix(toPlane);
  filter->getOriginalInverseBlockXform(toBlock);
  ShownDrawing::Clip clip{{}, filter->isInverted()};
  for (const KyGePoint2d& point : points) {
    // From the right: out of the clip's plane, into the block, through the reference, and into the
    // world.
    clip.ring.push_back(
        KyGePoint3d{point.x, point.y, 0}.transformBy(scope.toWorld * reference.blockTransform() * toBlock * toPlane));
  }
  scope.clips.push_back(m_drawing.m_clips.size());
  m_drawing.m_clips.push_back(clip);
}

void ShownShapes::addCurve(const KyDbCurve& curve, const Scope& scope, const Looks& looks) {
  const std::string what = "a curve" + penOf(looks);
  if (const auto* endless = KyDbUnboundedLine::cast(&curve)) {
    // Long enough for cutEndlessLines to recognise the line by its length and cut it to the
    // drawing. A ray starts at its base point, any other reaches out both ways.
    const KyGeVector3d along = endless->unitDir() * 1e7;
    const KyGePoint3d start = KyDbRay::cast(&curve) ? endless->basePoint() : endless->basePoint() - along;
    const KyGePoint3d end = endless->basePoint() + along;
    return measure(addPoints({start, end}, what, nameOf(looks), scope), curve, scope, looks);
  }
  double start, end;
  if (failed(curve.startParam(start)) || failed(curve.endParam(end))) return;
  std::vector<KyGePoint3d> points;
  constexpr int kPoints = 240;
  int count = KyDbLine::cast(&curve) ? 1 : kPoints;
  if (KyDbVertexPolyline::cast(&curve)) {  // each corner is one of them
    const int segments = std::max(1, static_cast<int>(std::lround(end - start)));
    // A multiple of the segments, so that each whole parameter, where a corner lies, is hit. Seven
    // segments give 7 * (34 + 1) = 245 steps, 35 to each; above 240 segments one step each is
    // left.
    count = segments * (kPoints / segments + 1);
  }
  for (int i = 0; i <= count; ++i) {
    KyGePoint3d point;
    if (succeeded(curve.getPointAtParam(start + (end - start) * i / count, point))) points.push_back(point);
  }
  measure(addPoints(points, what, nameOf(looks), scope), curve, scope, looks);
}

// Makes each segment a shape of its own, because width and bulge can change from one to the next.
// An open polyline has one segment less than it has vertices.
void ShownShapes::addPolyline(const KyDbPolyline& polyline, const Scope& scope, const Looks& looks) {
  const int segments = polyline.numVerts() - (polyline.isClosed() ? 0 : 1);
  // The points are transformed by addPoints, but widths are plain numbers and have to be scaled
  // here.
  const double scale = KyGeVector3d{1, 0, 0}.transformBy(scope.toWorld).length();
  for (int i = 0; i < segments; ++i) {
    double startWidth = 0, endWidth = 0, bulge = 0;
    (void)polyline.getWidthsAt(i, startWidth, endWidth);
    (void)polyline.getBulgeAt(i, bulge);
    // A straight segment needs just its ends, an arc is drawn as 64 chords.
    const int count = bulge == 0 ? 1 : 64;
    std::vector<KyGePoint3d> points;
    for (int step = 0; step <= count; ++step) {
      KyGePoint3d point;
      if (succeeded(polyline.getPointAtParam(i + static_cast<double>(step) / count, point))) points.push_back(point);
    }
    const bool isWide = startWidth > 0 || endWidth > 0;
    // A segment with a width leaves line weight and dashes out of its looks, so they make no
    // difference in the comparison.
    auto& segment = addPoints(points, "a curve" + (isWide ? ", wide" : penOf(looks)), nameOf(looks), scope);
    measure(segment, polyline, scope, looks);
    // Comes after measure, which has set dashes and rise. The rise is kept and the dashes give way
    // to the two widths.
    if (isWide) segment.sizes = {segment.sizes[1], startWidth * scale, endWidth * scale};
  }
}

// Gives each letter a slanted box instead of its true outline: the origin, the end of its width
// and its top. Every letter advances by height times width factor, so the comparison does not
// depend on any font.
void ShownShapes::addText(const KyDbText& text, const Scope& scope, const Looks& looks) {
  const KyGeMatrix3d plane = KyGeMatrix3d::planeToWorld(text.normal());
  const auto inPlane = [&](double angle) {
    return KyGeVector3d{std::cos(angle), std::sin(angle), 0}.transformBy(plane);
  };
  const double width = text.height() * text.widthFactor();
  const KyGeVector3d along = inPlane(text.rotation()) * (text.isMirroredInX() ? -width : width);
  const KyGeVector3d upright =
      inPlane(text.rotation() + kPi / 2) * (text.isMirroredInY() ? -text.height() : text.height());
  // The slant moves the top along the line of text: at a height of 2 and 45 degrees by 2 * tan 45
  // = 2.
  const KyGeVector3d up = upright + inPlane(text.rotation()) * (text.height() * std::tan(text.oblique()));
  const std::wstring_view letters = text.textString().view();
  KyGePoint3d at = text.position();
  for (std::size_t i = 0; i < letters.size();) {
    const TextCode code = textCodeAt(letters, i);
    // A length of 0 means an ordinary letter, which takes up one character.
    const std::size_t length = code.length ? code.length : 1;
    const std::wstring shown = symbolOf(letters.substr(i, length));
    i += length;
    // A code that shows nothing takes no room, so the next letter stands where this one would
    // have.
    if (code.length && code.shown == 0) continue;
    // Blanks make no shape but still move the place of the next letter.
    if (shown != L" " && shown != L"\u00a0") {
      auto& letter =
          addShape(ShownDrawing::Kind::Letter, "the letter " + KyString(shown.c_str()).toUtf8(), nameOf(looks), scope);
      for (KyGePoint3d corner : {at, at + along, at + up}) {
        letter.points.push_back(corner.transformBy(scope.toWorld));
        letter.box.addPoint(letter.points.back());
      }
    }
    at = at + along;
  }
}

void ShownShapes::addHatch(const KyDbHatch& hatch, const Scope& scope, const Looks& looks) {
  KyGeMatrix3d toWorld;
  hatch.planeMatrix(toWorld);
  const auto lift = [&](const KyGePoint2d& p) { return KyGePoint3d{p.x, p.y, 0}.transformBy(toWorld); };
  // The lines of a pattern are added one by one as curves, so such a hatch covers nothing below
  // it.
  if (!hatch.isSolidFill() && !hatch.isGradient()) {
    std::vector<KyGePoint2d> starts, ends;
    (void)hatch.getHatchLinesData(starts, ends);
    for (std::size_t i = 0; i < starts.size(); ++i)
      measure(addPoints({lift(starts[i]), lift(ends[i])}, "a curve" + penOf(looks), nameOf(looks), scope), hatch, scope,
              looks);
    return;
  }
  std::vector<std::vector<KyGePoint3d>> rings;
  for (int i = 0; i < hatch.numLoops(); ++i) {
    HatchLoop loop;
    // Loops are stored either as vertices with bulges or as separate edges, and each sort has its
    // own getLoopAt. loop.rings then makes points of both.
    if (hatch.loopTypeAt(i) & hatchloop::kPolyline) {
      (void)hatch.getLoopAt(i, loop.type, loop.points, loop.bulges);
    } else {
      KyGeCurveArray curves;
      KyGeEdgeTypeArray types;
      (void)hatch.getLoopAt(i, loop.type, curves, types);
      for (int edge = 0; edge < curves.length(); ++edge) loop.edges.push_back({types[edge], curves[edge]});
    }
    bool isClosed = false;
    for (const HatchRing& ring : loop.rings(isClosed)) {
      std::vector<KyGePoint3d>& points = rings.emplace_back();
      for (const KyGePoint2d& point : ring) points.push_back(lift(point));
    }
  }
  // All loops go into one area, where isInside counts them together, so that an inner loop stays
  // open as a hole.
  measure(addArea(rings, hatch.isGradient() ? "a gradient" : "an area", nameOf(looks), scope), hatch, scope, looks);
}

// The box is left empty for the caller to fill. The result refers into m_shapes and holds only
// until the next shape is added, so it has to be measured before that. Since looks end with the
// paint, equal looks of the same sort of shape also mean equal paint.
ShownDrawing::Shape& ShownShapes::addShape(ShownDrawing::Kind kind, const std::string& what, const std::string& paint,
                                           const Scope& scope) {
  ShownDrawing::Shape& shape = m_drawing.m_shapes.emplace_back();
  shape.kind = kind;
  shape.paint = paint;
  shape.looks = what + paint;
  shape.clips = scope.clips;
  return shape;
}

ShownDrawing::Shape& ShownShapes::addPoints(const std::vector<KyGePoint3d>& points, const std::string& what,
                                            const std::string& paint, const Scope& scope) {
  auto& shape = addShape(ShownDrawing::Kind::Curve, what, paint, scope);
  for (KyGePoint3d point : points) shape.points.push_back(point.transformBy(scope.toWorld));
  // Without points the box stays empty, and the comparison passes the shape over.
  for (const KyGePoint3d& point : shape.points) shape.box.addPoint(point);
  return shape;
}

ShownDrawing::Shape& ShownShapes::addArea(std::vector<std::vector<KyGePoint3d>> rings, const std::string& what,
                                          const std::string& paint, const Scope& scope) {
  auto& shape = addShape(ShownDrawing::Kind::Area, what, paint, scope);
  for (std::vector<KyGePoint3d>& ring : rings) {
    // transformBy changes the corner in place, so the rings are in world coordinates when they are
    // moved into the shape.
    for (KyGePoint3d& point : ring) shape.box.addPoint(point.transformBy(scope.toWorld));
  }
  shape.rings = std::move(rings);
  return shape;
}
