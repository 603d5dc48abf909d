/*
 * Maps terminators of a design to the host's arrowheads and decides which one goes to which end of
 * a dimension. The lookups share one table, read from top to bottom. For a chain, placeInChain
 * tells where a segment stands, and chooseTerminators turns that into a pair for its two ends. The
 * setters then write a block or a name into the settings of a style or a dimension.
 */
#include "common/dimensions/arrowheads.h"

#include <algorithm>

#include "common/dimensions/dimension_kinds.h"
#include "common/drawing/symbol_tables.h"
#include "platform/host/annotation/db_dimension.h"

using namespace terminator;

namespace {

constexpr std::uint8_t kAnyForm = 255;

struct OwnArrowhead {  // of the host
  std::uint8_t terminator;
  std::uint8_t form;
  const wchar_t* name;
};
// The first match wins, so the filled dot has to stand before the row that takes a dot of any
// form. An arrow that is neither open nor closed matches no row.
constexpr OwnArrowhead kArrowheads[] = {{kNone, kAnyForm, L"_NONE"},    {kArrow, kOpen, L"_OPEN30"},
                                        {kArrow, kClosed, L"_CLOSED"},  {kStroke, kAnyForm, L"_OBLIQUE"},
                                        {kOrigin, kAnyForm, L"ORIGIN"}, {kDot, kFilled, L"_DOTSMALL"},
                                        {kDot, kAnyForm, L"_SMALL"}};

// A template because an arrowhead is set either by name or by the id of its block, through setters
// of the same name.
template <class NameOrBlock>
Status setAt(KyDbDimSettings& settings, DimArrowEnd end, NameOrBlock head) {
  if (end == DimArrowEnd::Leader) return settings.setDimldrblk(head);
  return end == DimArrowEnd::First ? settings.setDimblk1(head) : settings.setDimblk2(head);
}

}  // namespace

const wchar_t* arrowheadName(std::uint8_t terminator, std::uint8_t form) {
  const auto row = std::ranges::find_if(kArrowheads, [&](const OwnArrowhead& one) {
    return one.terminator == terminator && (one.form == form || one.form == kAnyForm);
  });
  return row == std::end(kArrowheads) ? nullptr : row->name;
}

// Ignores case and returns the table's own spelling, which stays valid as long as the program
// runs; null for a name that is not listed.
const wchar_t* findArrowheadName(const KyString& name) {
  const auto row =
      std::ranges::find_if(kArrowheads, [&](const OwnArrowhead& one) { return name.equalsNoCase(one.name); });
  return row == std::end(kArrowheads) ? nullptr : row->name;
}

void forEachArrowheadName(const std::function<void(const wchar_t*)>& visit) {
  for (const OwnArrowhead& one : kArrowheads) visit(one.name);
}

std::unordered_set<KyDbObjectId> findArrowheadBlocks(const KyDbDatabase& drawing) {
  std::unordered_set<KyDbObjectId> blocks;
  const auto add = [&](const KyDbDimSettings& settings) {
    blocks.insert({settings.dimblk(), settings.dimblk1(), settings.dimblk2(), settings.dimldrblk()});
    return Status::Ok;
  };
  const auto addOverrides = [&](const KyDbBlockTableRecord& owner) {
    for (const KyDbObjectId id : owner.entityIds())
      if (const auto* settings = dynamic_cast<const KyDbDimSettings*>(kydbPeek<KyDbEntity>(id))) add(*settings);
    return Status::Ok;
  };
  // What cannot be read ends in none.
  (void)forEachRecord<KyDbDimStyleTable, KyDbDimStyleTableRecord>(drawing, add);
  (void)forEachRecord<KyDbBlockTable, KyDbBlockTableRecord>(drawing, addOverrides);
  return blocks;
}

Status setArrowhead(KyDbDimSettings& settings, DimArrowEnd end, const DimArrowhead& head) {
  // A block takes precedence over a name. With neither, the setting keeps its value and the result
  // is Ok.
  if (!head.block.isNull()) return setAt(settings, end, head.block);
  return head.name ? setAt(settings, end, head.name) : Status::Ok;
}

Status setArrowheads(KyDbDimSettings& settings, const DimArrowhead& first, const DimArrowhead& second) {
  // Without this switch the host draws both ends with the common arrowhead and ignores the two
  // separate ones.
  settings.setDimsah(true);
  if (Status status = setArrowhead(settings, DimArrowEnd::First, first); failed(status)) return status;
  return setArrowhead(settings, DimArrowEnd::Second, second);
}

void applyArrowOrientation(KyDbDimension& dimension, std::uint8_t orientation) {
  // The flips are only ever turned on here; for other orientations they stay as they are.
  if (orientation == arrowplace::kTurned || orientation == arrowplace::kTurnedToo) {
    dimension.setArrowFlip1(true);
    dimension.setArrowFlip2(true);
  }
  const bool isTextInside = orientation == arrowplace::kTextInside;
  // Written only when it differs, so a dimension that already has the value is not changed.
  if (dimension.dimtix() != isTextInside) dimension.setDimtix(isTextInside);
}

DimPlace placeInChain(std::size_t segment, std::size_t count) {
  // Segments count from 1: of three, 1 is First, 2 is Middle and 3 is Last.
  if (count == 1) return DimPlace::Alone;
  return segment == 1 ? DimPlace::First : segment == count ? DimPlace::Last : DimPlace::Middle;
}

std::pair<std::uint8_t, std::uint8_t> chooseTerminators(const DimTerminatorChoice& choice, std::uint8_t kind,
                                                        bool isStacked, DimPlace place) {
  // Zero means that no terminator of its own was chosen, and the first one is used instead.
  const auto orFirst = [&](std::uint8_t own) { return own ? own : choice.first; };
  if (dimkind::isLinear(kind)) {
    const bool beginsElement = place == DimPlace::Alone || place == DimPlace::First;
    if (isStacked) return {beginsElement ? orFirst(choice.outer) : choice.first, choice.second};
    // Neighbours in a chain share a joint, so it is drawn once, by the segment that begins there.
    // With a joint terminator J and no outer one, three segments get first and none, J and none, J
    // and second.
    const bool endsAtJoint = choice.joint && (place == DimPlace::First || place == DimPlace::Middle);
    return {orFirst(beginsElement ? choice.outer : choice.joint), endsAtJoint ? kNone : choice.second};
  }
  if (kind == 7 || kind == 8) {  // angles from a common start
    if (!isStacked && place == DimPlace::First) return {choice.joint, choice.second};
    // Stacked segments, a lone one and the last one get plain arrows at both ends; only an
    // unstacked middle segment goes on to the common pair below.
    if (isStacked || place != DimPlace::Middle) return {kArrow, kArrow};
  }
  return {choice.first, choice.second};
}
