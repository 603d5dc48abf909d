// The terminators of a design's dimensions and the arrowheads of the host that stand for them.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <unordered_set>
#include <utility>

#include "platform/host/database/db_object.h"

class KyDbDatabase;
class KyDbDimension;
class KyDbDimSettings;

namespace terminator {
constexpr std::uint8_t kNone = 0, kArrow = 1, kStroke = 2, kOrigin = 3, kDot = 4;
constexpr std::uint8_t kOpen = 0, kClosed = 1, kFilled = 2;  // forms of arrow and dot
}  // namespace terminator

// The name of the host's block. Null for an unknown terminator, and for the filled arrow, which needs none.
const wchar_t* arrowheadName(std::uint8_t terminator, std::uint8_t form);
const wchar_t* findArrowheadName(const KyString& name);  // null unless it is one of those, in any letter case
void forEachArrowheadName(const std::function<void(const wchar_t*)>& visit);
// The blocks in which dimensions and leaders of a drawing end, those of the user too.
std::unordered_set<KyDbObjectId> findArrowheadBlocks(const KyDbDatabase& drawing);

struct DimArrowhead {  // one of the two; with neither the arrowhead stays as it is
  const wchar_t* name = nullptr;
  KyDbObjectId block{};
};
enum class DimArrowEnd : std::uint8_t { First, Second, Leader };
[[nodiscard]] Status setArrowhead(KyDbDimSettings& settings, DimArrowEnd end, const DimArrowhead& head);
[[nodiscard]] Status setArrowheads(KyDbDimSettings& settings, const DimArrowhead& first, const DimArrowhead& second);

// How a dimension arranges itself when it has little room: with its arrows turned, or with its text kept between the
// extension lines.
namespace arrowplace {
constexpr std::uint8_t kUsual = 0, kTurned = 1, kTextInside = 2, kTurnedToo = 3;
}
void applyArrowOrientation(KyDbDimension& dimension, std::uint8_t orientation);

// The place of a dimension among those of its element.
enum class DimPlace : std::uint8_t { Alone, First, Middle, Last };
DimPlace placeInChain(std::size_t segment, std::size_t count);  // segments count from 1

struct DimTerminatorChoice {
  std::uint8_t outer = terminator::kNone;  // where a chain begins
  std::uint8_t first = terminator::kArrow;
  std::uint8_t second = terminator::kArrow;
  std::uint8_t joint = terminator::kNone;  // where two dimensions of a chain meet; only one of them draws it
};
std::pair<std::uint8_t, std::uint8_t> chooseTerminators(const DimTerminatorChoice& choice, std::uint8_t kind,
                                                        bool isStacked, DimPlace place);
