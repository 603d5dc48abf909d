// Multilines into a drawing. What a V7 multiline says about its looks is a style there, which equal ones share.
#include <bit>
#include <cmath>

#include "common/curves/multilines.h"
#include "core/session/trans_context.h"
#include "core/values/units.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_dictionary.h"
#include "platform/host/entities/db_mline.h"
#include "v7/file/database.h"
#include "v7/geometry/coordinates.h"
#include "v7/multilines/mline.h"

namespace {

// Of a mask with several bits, other than all, only the highest counts.
void cutGap(const MsV7MLineBreak& gap, const std::vector<std::size_t>& places, MsMLineSegment& segment) {
  const bool isInAll = gap.lines == MsV7MLineBreak::kAllLines;
  const auto end = isInAll ? places.size() : static_cast<std::size_t>(std::bit_width(gap.lines));
  if (end == 0 || end > places.size()) return;  // files can name lines that there are not
  for (std::size_t line = isInAll ? 0 : end - 1; line < end; ++line) {
    const double start = convertLengthDgn2Dwg(gap.offset) - segment.lineStart(places[line]);
    const bool isFromStart = !isInAll && ((gap.flags & MsV7MLineBreak::kFromStart) || std::abs(start) < 1e-5);
    segment.cut(places[line], isFromStart ? 0.0 : start, start + convertLengthDgn2Dwg(gap.length));
  }
}

// A file has no names for its styles. The same look gets the same one in every drawing, so that a multiline that is
// pasted into another drawing finds its own style there or none.
KyString nameOfLook(const KyString& look) {
  std::uint32_t mark = 2166136261u;
  for (const wchar_t letter : look.view()) mark = (mark ^ static_cast<std::uint32_t>(letter)) * 16777619u;
  return KyString().format(L"Anonymous-%08x", mark);
}

}  // namespace

Status MsV7MLine::appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) {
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
  if (Status status = applyBreaksToDwg(*mline); failed(status)) return status;
  if (Status status = applySymbology(*mline); failed(status)) return status;

  KyDbOpened<KyDbMline> added = appendCountedEntityWithId(&target, std::move(mline));
  if (!added) return added.status();
  ids.append(added->objectId());
  if (Status status = finishDwgObject(*added); failed(status))
    return status;  // its caps and joints have its own colour
  added.close();
  return createDwgHatches(target, ids, vertices.front());
}

Status MsV7MLine::findOrCreateDwgStyle(KyDbObjectId& style) const {
  MsV7Database* file = currentV7Database();
  KyDbDatabase* drawing = currentDwgDatabase();
  if (!file || !drawing) return Status::InvalidInput;
  KyCmColor ownColor;
  if (Status status = convertColorDgn2Dwg(getColor(), ownColor); failed(status)) return status;
  auto made = std::make_unique<KyDbMlineStyle>();
  if (Status status = m_look.createDwgStyle(ownColor, getSymbologyFlags(), *made); failed(status)) return status;
  const KyString look = describeDwgLook(*made);
  auto& known = file->conversionData<MsV7ImportedMLineStyles>();
  style = known.findMLineStyle(look);
  if (!style.isNull()) return Status::Ok;

  KyDbOpened<KyDbDictionary> styles(drawing->mlineStyleDictionaryId(), OpenMode::Write);
  if (!styles) return styles.status();
  // A drawing in use can have it from an earlier import.
  const KyDbMlineStyle* present =
      succeeded(styles->getAt(nameOfLook(look), style)) ? kydbPeek<KyDbMlineStyle>(style) : nullptr;
  if (present && describeDwgLook(*present) == look) return known.setMLineStyle(look, style), Status::Ok;
  made->setName(file->makeMLineStyleName(nameOfLook(look), MsV7Database::NameSide::Host));
  const KyString name = made->name();
  const KyDbOpened<KyDbMlineStyle> added = styles->setAt(name, std::move(made));
  if (!added) return added.status();
  style = added->objectId();
  known.setMLineStyle(look, style);
  return Status::Ok;
}

Status MsV7MLine::applyBreaksToDwg(KyDbMline& mline) const {
  const std::vector<std::size_t> places = placesInDwgStyle(m_look.getDwgOffsets());
  MsMLineSegment segment;
  for (std::size_t i = 0; i + 1 < m_vertices.size(); ++i) {
    if (m_vertices[i].breaks.empty()) continue;
    if (Status status = segment.read(mline, static_cast<int>(i)); failed(status)) return status;
    for (const MsV7MLineBreak& gap : m_vertices[i].breaks) cutGap(gap, places, segment);
    if (Status status = segment.write(mline); failed(status)) return status;
  }
  return Status::Ok;
}
