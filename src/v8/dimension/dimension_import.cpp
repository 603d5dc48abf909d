/*
 * Turns one dimension element into host dimensions, leaders, texts and lines. run converts the
 * texts and arrowhead cells first, because the builders look them up, then starts the builder for
 * the element's kind. The ids of new objects gather in m_made, and a last pass over them sets
 * colours, ties them to what was measured and puts the proxy cell into a dimension's block. If a
 * measured object is not converted yet, the ties wait for postProcessDependencies, which finds the
 * same objects through the ids that run stored with the file.
 */
#include "v8/dimension/dimension_import.h"

#include "core/session/scopes.h"
#include "platform/host/database/db_tables.h"
#include "v8/cells/shared_cell_def.h"
#include "v8/dimstyle/terminator_blocks.h"
#include "v8/file/dictionary.h"
#include "v8/text/text_node.h"

namespace {

// A text of the design has the host's code for the part below the line as plain letters.
KyString unescapeDimensionText(KyString text) {
  // Steps over a backslash together with the character after it, so that the second half of a pair
  // is not taken for a new code. A code that is already live ends the search; otherwise the first
  // one with two backslashes loses one of them, and later ones stay as they are.
  for (std::size_t at = text.find(L"\\"); at != KyString::npos; at = text.find(L"\\", at + 2)) {
    if (text.mid(at, 2) == L"\\X") break;
    if (text.mid(at, 3) != L"\\\\X") continue;
    text.erase(at, 1);
    break;
  }
  return text;
}

// One of blanks hides the value, for which the host has a full stop.
bool showsNothing(const MsTextNode& text) {
  // Fractions and fields count as visible even when their plain text is blank, and so does a child
  // that is not a run. A node without children shows nothing.
  for (std::size_t i = 0; i < text.getChildCount(); ++i) {
    const MsText* run = text.getRun(i);
    const bool isFraction = run && run->getParams().fractionBar != MsFractionBar::NoFraction;
    if (!run || isFraction || run->getRare().field || !run->getText().trimmed().isEmpty()) return false;
  }
  return true;
}

// An exact name wins over one that differs only in case. Among the latter the first by index is
// taken, and the result is null if there is none.
MsSharedCellDef* findDefinitionNoCase(const MsDgnDictionary& dictionary, const KyString& name) {
  if (MsSharedCellDef* exact = dictionary.findSharedCellDefByName(name)) return exact;
  for (std::uint32_t index = 0; index < dictionary.getSharedCellDefCount(); ++index) {
    if (dictionary.getSharedCellDefAt(index)->getName().equalsNoCase(name)) return dictionary.getSharedCellDefAt(index);
  }
  return nullptr;
}

// A file can put a dimension into its own proxy cell. Dimensions within one draw themselves.
struct ProxyCellState {
  // Set by refillDimensionBlock while it inserts a definition, and read by applyProxyCellBlock for
  // each dimension made meanwhile. Without it, a definition that holds its own dimension would be
  // inserted into itself without end.
  bool isInside = false;
};

}  // namespace

Status MsDimension::appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) {
  MsDatabase* file = currentV8Database();
  return file ? MsDimensionImport(*this, *file, target).run(ids) : Status::MissingObject;
}

// Stays false from finishDwgDimension on for as long as m_waitsForTargets is set there, which
// holds back an element whose measured objects are still to come.
bool MsDimension::dependenciesResolvable() { return MsGrElement::dependenciesResolvable() && !m_waitsForTargets; }

Status MsDimension::postProcessDependencies() {
  if (Status status = MsGrElement::postProcessDependencies(); failed(status)) return status;
  const MsDatabase* file = currentV8Database();
  KyDbObjectIdArray made;
  // The ids are those that run stored with setDwgIdsForElement. An element that made no host
  // objects has none, and that is no error.
  if (file && file->findDwgIdsForElement(getElementId(), made)) associateDimension(*this, *file, made);
  return Status::Ok;
}

// The record, style and points are references into the element, which must therefore outlive the
// importer. The style and points are reached through m_record, so that has to be initialised
// before them.
MsDimensionImport::MsDimensionImport(MsDimension& element, MsDatabase& file, KyDbBlockTableRecord& target)
    : m_element(element),
      m_record(element.record()),
      m_style(m_record.style),
      m_points(m_record.points),
      m_file(file),
      m_target(target) {
  m_hasOwnDimStyle = file.findDwgDimStyleId(m_record.dimStyleId, m_dimStyle);
  if (!m_hasOwnDimStyle) m_dimStyle = file.getDefaultDwgDimStyleId();
}

Status MsDimensionImport::run(KyDbObjectIdArray& ids) {
  if (Status status = convertTextParts(); failed(status)) return status;
  if (Status status = prepareTerminatorBlocks(); failed(status)) return status;
  const Status status = convert();
  // Handed over before the status is looked at: objects made before a failure are already in the
  // drawing, and the caller has to know of them.
  for (KyDbObjectId id : m_made) ids.append(id);
  if (failed(status) || m_made.isEmpty()) return status;
  // Needed by a later postProcessDependencies, which has no other way to the objects of this run.
  m_file.setDwgIdsForElement(m_element.getElementId(), m_made);
  return finishDwgDimension();
}

Status MsDimensionImport::convertTextParts() {
  for (const MsDimension::TextPart& part : m_element.m_textBlocks) {
    if (Status status = convertTextPart(*part.block, part.point); failed(status)) return status;
  }
  return Status::Ok;
}

// Goes from the design's text through a text node to a host paragraph, of which only contents and
// placement are kept, under the point it belongs to. NothingMade is not an error here.
Status MsDimensionImport::convertTextPart(const TextBlock& block, std::size_t point) {
  MsTextNode3D node;
  if (Status status = node.readTextBlock(block, *m_file.getDgnFile()); failed(status)) return status;
  node.setForDimension(m_style.textHeight);
  std::unique_ptr<KyDbMText> text;
  if (Status status = node.toDwgMText(text); failed(status) && status != Status::NothingMade) return status;
  if (!text || text->contentsText().isEmpty()) return Status::Ok;  // the value stands alone
  KyString contents = text->contentsText();
  // A note is plain text and stays as it is. Elsewhere a star stands for the measured value and
  // becomes the host's mark, while a text of blanks becomes a full stop.
  if (m_record.kind != dimkind::kNote) contents = showsNothing(node) ? KyString(L".") : starToValueMark(contents);
  // A second text for the same point is ignored, since emplace keeps the first.
  m_texts.emplace(point, Text{contents, text->location(), text->direction(), text->attachment()});
  return Status::Ok;
}

Status MsDimensionImport::prepareTerminatorBlocks() {
  // Sizes are divided by the scale because the host multiplies them by it again: a height of 6 at
  // a divisor of 2 is passed as 3.
  const MsTerminatorLook look{
      std::abs(m_style.terminatorHeight) / getDivisor(), std::abs(m_style.terminatorWidth) / getDivisor(),
      static_cast<std::uint32_t>(m_element.getLineStyle()), m_element.getWeight(), m_element.getColor()};
  for (std::size_t slot = 0; slot < m_terminatorCells.size(); ++slot) {
    const DimSymbol& symbol = m_style.terminatorSlots[slot];
    if (!symbol.isCell()) continue;
    // The slot is filled before the outcome is known, so a cell without a definition still leaves
    // an entry, with neither a known name nor a block.
    DimArrowhead& head = m_terminatorCells[slot].emplace();
    MsSharedCellDef* definition = findDefinitionNoCase(m_file.getDictionary(), symbol.cellName);
    // The host's own arrowheads went into the design as cells, and need no fitting.
    if ((head.name = findArrowheadName(symbol.cellName)) || !definition) continue;
    const Status status = findOrMakeTerminatorBlock(*definition, look, head.block);
    if (failed(status)) return status;
  }
  return Status::Ok;
}

// A kind that no builder takes makes nothing and is no error; run then stops before the finishing
// steps.
Status MsDimensionImport::convert() {
  const std::uint8_t kind = m_record.kind;
  if (dimkind::isLinear(kind)) return convertLinear();
  if (dimkind::isAngular(kind)) return convertAngular();
  if (dimkind::isRadial(kind)) return convertRadial();
  if (dimkind::isDiametric(kind)) return convertDiametric();
  if (dimkind::isDiameterLinear(kind)) return convertDiameterLinear();
  if (kind == dimkind::kOrdinate) return convertOrdinate();
  if (kind == dimkind::kCentreMark) return convertCenterMark();
  if (kind == dimkind::kLabelLine) return convertLabelLine();
  return kind == dimkind::kNote ? convertNote() : Status::Ok;
}

Status MsDimensionImport::finishDwgDimension() {
  KyDbObjectId lastDimension;
  for (KyDbObjectId id : m_made) {
    const KyDbOpened<KyDbEntity> entity(id, OpenMode::Write);
    if (!entity) return entity.status();
    // Read before finishDwgObject, which can replace the colour that the builder chose.
    const KyCmColor chosen = entity->color();
    if (Status status = m_element.finishDwgObject(*entity); failed(status)) return status;
    if (KyDbDimension* dimension = KyDbDimension::cast(entity.get())) {
      // A dimension line with its own colour has it in dimclrd. The element's colour is that of
      // the line, so the entity gets back the one chosen for the whole.
      if (!dimension->dimclrd().isByBlock()) (void)dimension->setColor(chosen);  // not that of the line
      leaveLooksToBlock(*dimension);
      lastDimension = id;
    }
    // What follows is for separate texts only, and only when the style gives the text a colour of
    // its own.
    if (!KyDbMText::cast(entity.get()) || !m_style.hasTextColor) continue;
    KyCmColor color;
    if (Status status = convertColorDgn2Dwg(m_style.textColor, color); failed(status)) return status;
    if (Status status = entity->setColor(color); failed(status)) return status;
  }
  // A dimension is tied once, so it waits until all of its points can be.
  m_element.m_waitsForTargets = !areDimensionTargetsConverted(m_element, m_file);
  if (!m_element.m_waitsForTargets) associateDimension(m_element, m_file, m_made);
  // One proxy cell shows the whole element, so it goes into one block, that of the last dimension.
  // Without a dimension, as when only lines or texts were made, there is nowhere to put it.
  return lastDimension.isNull() ? Status::Ok : applyProxyCellBlock(lastDimension);
}

Status MsDimensionImport::applyProxyCellBlock(KyDbObjectId id) const {
  if (!m_record.proxyCell || m_file.conversionData<ProxyCellState>().isInside) return Status::Ok;
  // The record's id is translated first, because the dictionary is searched by the target's id. If
  // the definition is not found, the dimension keeps what the host drew.
  const std::uint64_t definitionId = m_file.findDependencyTarget(m_record.proxyCell->definitionId);
  MsSharedCellDef* definition = m_file.getDictionary().findSharedCellDefById(definitionId);
  if (!definition) return Status::Ok;
  KyDbOpened<KyDbDimension> dimension(id, OpenMode::Read);
  if (!dimension) return dimension.status();
  const KyDbObjectId block = dimension->block();
  // Only the block id is needed. Closing here keeps the dimension from being held open while its
  // block is emptied and filled.
  dimension.close();
  return block.isNull() ? Status::NullObjectId : refillDimensionBlock(block, *definition);
}

// Replaces the contents of the dimension's block with those of the proxy cell. The record must
// have a proxy cell, which the caller has checked.
Status MsDimensionImport::refillDimensionBlock(KyDbObjectId id, MsSharedCellDef& definition) const {
  const KyDbOpened<KyDbBlockTableRecord> block(id, OpenMode::Write);
  if (!block) return block.status();
  for (KyDbObjectId drawn : block->entityIds()) {
    // An entity that cannot be opened is passed over and stays in the block.
    if (const KyDbOpened<KyDbEntity> entity(drawn, OpenMode::Write); entity) (void)entity->erase();  // open for write
  }
  // Worked out before the guard below sets another global origin: the place of the cell is in file
  // coordinates, while the definition's contents are in their own.
  const KyGeMatrix3d placement = KyGeMatrix3d::translation(toHost(m_record.proxyCell->origin).toVector());
  const MsGlobalOriginGuard ownCoordinates(KyGePoint3d::kOrigin);
  m_file.conversionData<ProxyCellState>().isInside = true;
  const Status status = definition.insertBlock(*block, placement);
  // Reset before the status is returned, so that a failed insertion does not stop later dimensions
  // from getting their cells.
  m_file.conversionData<ProxyCellState>().isInside = false;
  return status;
}

void MsDimensionImport::recordSegment(const KyDbDimension& dimension, std::size_t point) const {
  m_file.setDimensionSegment(&dimension, static_cast<std::uint32_t>(point));
}

KyGePoint3d MsDimensionImport::toHost(const KyGePoint3d& point) const {
  // For a 2D element the z of the point is dropped before the conversion.
  return m_element.is3d() ? convertPointDgn2Dwg(point) : convertPoint2dTo3dDgn2Dwg({point.x, point.y});
}

KyGeVector3d MsDimensionImport::hostTextOffset(std::size_t index) const {
  const KyGePoint2d& offset = m_points[index].textOffset;
  // The offset is stored along the element's axes, so its two lengths are converted first and then
  // turned into a direction in space.
  return m_record.axis({convertLengthDgn2Dwg(offset.x), convertLengthDgn2Dwg(offset.y), 0.0});
}

// A 2D element always faces up. In 3D, alignment to the view takes the normal from the saved view
// rotation instead of the element's own z axis.
KyGeVector3d MsDimensionImport::getNormal() const {
  if (!m_element.is3d()) return KyGeVector3d::kUnitZ;
  if (m_style.alignment == DimElementStyle::kInViewPlane) return viewPlaneNormal(m_record.viewRotation);
  return KyDbNormal(dimensionNormal(m_record.axisZ()));
}

void MsDimensionImport::placeInPlane(KyDbDimension& dimension, const KyGePoint3d& point) const {
  // The leading colons reach the shared function, which this method's name would otherwise hide.
  // For 2D the dimension is left as it was built.
  if (m_element.is3d()) ::placeInPlane(dimension, getNormal(), point);
}

double MsDimensionImport::stackStep(const KyDbDimension& before) const {
  // The sign of the offset does not matter here, only its size. Near zero it counts as not set,
  // and the step is worked out from the room that the previous dimension's text needs.
  if (std::abs(m_style.stackOffset) >= kTiny) return std::abs(convertLengthDgn2Dwg(m_style.stackOffset));
  const auto direction = m_style.isTextHorizontal ? DimTextDirection::Horizontal : DimTextDirection::AlongLine;
  return computeDimensionTextSpace(before, m_style.textHeight, m_style.textLift, direction);
}

void MsDimensionImport::applyText(KyDbDimension& dimension, std::size_t point) const {
  const auto text = m_texts.find(point);
  // Without a text for this point the override stays untouched, and the dimension shows its
  // measured value.
  if (text != m_texts.end()) dimension.setTextOverride(unescapeDimensionText(text->second.contents));
}
