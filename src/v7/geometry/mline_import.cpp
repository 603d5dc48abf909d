// Multilines into a drawing. What a V7 multiline says about its looks is a style there, which equal ones share.
#include <algorithm>
#include <bit>
#include <cmath>
#include <functional>

#include "core/session/trans_context.h"
#include "core/values/units.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_dictionary.h"
#include "platform/host/entities/db_mline.h"
#include "v7/file/database.h"
#include "v7/geometry/coordinates.h"
#include "v7/geometry/mline.h"

namespace {

// Used both for the sine of an angle and for a length in drawing units.
constexpr double kTiny = 1e-7;

// The places of the lines in the host's style, which sorts them by their offsets.
std::vector<std::size_t> placesInStyle(const std::vector<MsV7MLineProfile>& profiles) {
  // Sorting gives the line at each place, and the last loop inverts that to the place of each
  // line. Offsets -5, 5, 0 give the order 1, 2, 0 and so the places 2, 0, 1. The sort is stable,
  // so lines with equal offsets keep their sequence.
  std::vector<std::size_t> order(profiles.size());
  for (std::size_t i = 0; i < order.size(); ++i) order[i] = i;
  std::ranges::stable_sort(order, std::greater(), [&](std::size_t line) { return profiles[line].offset; });
  std::vector<std::size_t> places(order.size());
  for (std::size_t i = 0; i < order.size(); ++i) places[order[i]] = i;
  return places;
}

// The lines of a segment that have gaps, as the host counts them; the others stay empty. The angle lies between the
// miter at the vertex and the segment.
KyDbMlineParameters linesWithGaps(const std::vector<MsV7MLineBreak>& breaks,
                                  const std::vector<MsV7MLineProfile>& profiles, double angle) {
  // A line with gaps holds its distance along the miter, then 0 for where it starts, then a start
  // and a stop for each gap. With an offset of 2, an angle of 45 degrees and a gap 3 long at 10,
  // all in drawing units, that is 2.828, 0, 8, 11.
  KyDbMlineParameters lines(profiles.size());
  const double sine = std::sin(angle);
  for (const MsV7MLineBreak& gap : breaks) {
    const bool isInAll = gap.lines == MsV7MLineBreak::kAllLines;
    const auto end = isInAll ? profiles.size() : static_cast<std::size_t>(std::bit_width(gap.lines));
    if (end == 0 || end > profiles.size()) continue;  // files can name lines that there are not
    for (std::size_t line = isInAll ? 0 : end - 1; line < end; ++line) {
      // Where miter and segment are nearly parallel, dividing by the sine would blow up, so the
      // plain offset is used.
      const double onMiter = convertLengthDgn2Dwg(profiles[line].offset) / (sine < kTiny ? 1.0 : sine);
      double start = convertLengthDgn2Dwg(gap.offset) - onMiter * std::cos(angle);
      const double stop = start + convertLengthDgn2Dwg(gap.length);
      // The stop is already worked out from the unchanged start, so moving the start to 0
      // lengthens the gap and leaves its far end in place.
      if (!isInAll && ((gap.flags & MsV7MLineBreak::kFromStart) || std::abs(start) < 1e-5)) start = 0.0;
      if (lines[line].empty()) lines[line] = {onMiter, 0.0};
      lines[line].insert(lines[line].end(), {start, stop});
    }
  }
  return lines;
}

}  // namespace

// Without vertices nothing is added and the status is Ok. A failure before the entity is appended
// leaves the drawing without the multiline, though its style may have been added by then.
Status MsV7MLine::convertToDwg(KyDbObjectId, KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) {
  const std::vector<KyGePoint3d> vertices = vertexPoints();
  if (vertices.empty()) return Status::Ok;
  KyDbObjectId style;
  if (Status status = findOrCreateDwgStyle(style); failed(status)) return status;

  auto mline = std::make_unique<KyDbMline>();
  mline->setStyle(style);
  mline->setNormal(normal());
  mline->setJustification(MlineJustification::Zero);
  for (const KyGePoint3d& vertex : vertices) {
    if (Status status = mline->appendSeg(toDwgPoint(vertex)); failed(status)) return status;
  }
  // The breaks are measured against the miters and axes of the host multiline, so its vertices
  // must all be there first.
  if (Status status = applyBreaksToDwg(*mline); failed(status)) return status;
  std::unique_ptr<KyDbObject> object = std::move(mline);
  // Takes the pointer by reference as a plain object, which is why ownership moves out of mline
  // here and is cast back to an entity below.
  if (Status status = MsV7GrElement::applyToDwgEntity(object); failed(status)) return status;

  KyDbOpened<KyDbEntity> added =
      appendCountedEntityWithId(&target, std::unique_ptr<KyDbEntity>(static_cast<KyDbEntity*>(object.release())));
  if (!added) return added.status();
  ids.append(added->objectId());
  // The multiline is closed, and its id recorded, before the hatches are made, as they get the
  // list of ids.
  added.close();
  return createDwgHatches(target, ids, vertices.front());
}

Status MsV7MLine::findOrCreateDwgStyle(KyDbObjectId& style) const {
  MsV7Database* file = currentV7Database();
  KyDbDatabase* drawing = currentDwgDatabase();
  if (!file || !drawing) return Status::InvalidInput;
  KyCmColor ownColor;
  if (Status status = convertColorDgn2Dwg(getColor(), ownColor); failed(status)) return status;
  // A style is built in full even if an equal one exists, because its description is the key for
  // the search. On a match the new one is dropped.
  auto made = std::make_unique<KyDbMlineStyle>();
  if (Status status = m_look.toDwgStyle(ownColor, *made); failed(status)) return status;
  const KyString look = describeDwgLook(*made);
  style = file->findMLineStyle(look);
  if (!style.isNull()) return Status::Ok;

  // Named after the description was taken, so the generated name cannot keep equal looks apart.
  made->setName(file->makeMLineStyleName(L"Anonymous", MsV7Database::NameSide::Host));
  KyDbOpened<KyDbDictionary> styles(drawing->mlineStyleDictionaryId(), OpenMode::Write);
  if (!styles) return styles.status();
  // Read in a statement of its own: within the call below, made could be moved from before its
  // name is read.
  const KyString name = made->name();
  const KyDbOpened<KyDbMlineStyle> added = styles->setAt(name, std::move(made));
  if (!added) return added.status();
  style = added->objectId();
  // Recorded once the dictionary has accepted the style, so a failed attempt leaves no entry
  // behind.
  file->setMLineStyle(look, style);
  return Status::Ok;
}

Status MsV7MLine::applyBreaksToDwg(KyDbMline& mline) const {
  const std::vector<MsV7MLineProfile>& profiles = m_look.profiles;
  const std::vector<std::size_t> places = placesInStyle(profiles);
  // The last vertex begins no segment. Writing i + 1 on the left also keeps an empty list from
  // wrapping around.
  for (std::size_t i = 0; i + 1 < m_vertices.size(); ++i) {
    const int vertex = static_cast<int>(i);
    // A segment without length has no usable direction to measure the angle against.
    if (m_vertices[i].breaks.empty() || mline.vertexAt(vertex).distanceTo(mline.vertexAt(vertex + 1)) < kTiny) continue;
    const double angle = mline.miterAt(vertex).angleTo(mline.axisAt(vertex));
    KyDbMlineParameters lines = linesWithGaps(m_vertices[i].breaks, profiles, angle);
    KyDbMlineParameters parameters;
    if (Status status = mline.getParametersAt(vertex, parameters); failed(status)) return status;
    for (std::size_t line = 0; line < lines.size(); ++line) {
      // Lines without gaps keep the parameters the host gave them. The index goes through places
      // because the host counts lines by offset and the element by its own order.
      if (!lines[line].empty() && places[line] < parameters.size()) parameters[places[line]] = std::move(lines[line]);
    }
    if (Status status = mline.setParametersAt(vertex, parameters); failed(status)) return status;
  }
  return Status::Ok;
}
