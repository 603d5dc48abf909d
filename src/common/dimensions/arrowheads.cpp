#include "common/dimensions/arrowheads.h"

#include "common/dimensions/dimension_kinds.h"
#include "platform/host/annotation/db_dimension.h"

using namespace terminator;

namespace {

template <class NameOrBlock>
Status setAt(KyDbDimSettings& settings, DimArrowEnd end, NameOrBlock head) {
  if (end == DimArrowEnd::Leader) return settings.setDimldrblk(head);
  return end == DimArrowEnd::First ? settings.setDimblk1(head) : settings.setDimblk2(head);
}

}  // namespace

const wchar_t* arrowheadName(std::uint8_t terminator, std::uint8_t form) {
  switch (terminator) {
    case kNone:
      return L"_NONE";
    case kArrow:
      return form == kOpen ? L"_OPEN30" : form == kClosed ? L"_CLOSED" : nullptr;
    case kStroke:
      return L"_OBLIQUE";
    case kOrigin:
      return L"ORIGIN";
    case kDot:
      return form == kFilled ? L"_DOTSMALL" : L"_SMALL";
    default:
      return nullptr;
  }
}

const wchar_t* findArrowheadName(const KyString& name) {
  for (std::uint8_t terminator = kNone; terminator <= kDot; ++terminator) {
    for (std::uint8_t form : {kOpen, kClosed, kFilled}) {
      const wchar_t* known = arrowheadName(terminator, form);
      if (known && name.equalsNoCase(known)) return known;
    }
  }
  return nullptr;
}

Status setArrowhead(KyDbDimSettings& settings, DimArrowEnd end, const DimArrowhead& head) {
  if (!head.block.isNull()) return setAt(settings, end, head.block);
  return head.name ? setAt(settings, end, head.name) : Status::Ok;
}

Status setArrowheads(KyDbDimSettings& settings, const DimArrowhead& first, const DimArrowhead& second) {
  settings.setDimsah(true);
  if (Status status = setArrowhead(settings, DimArrowEnd::First, first); failed(status)) return status;
  return setArrowhead(settings, DimArrowEnd::Second, second);
}

void applyArrowOrientation(KyDbDimension& dimension, std::uint8_t orientation) {
  if (orientation == 1 || orientation == 3) {
    dimension.setArrowFlip1(true);
    dimension.setArrowFlip2(true);
  } else if (orientation == 2) {
    dimension.setDimtix(true);
  }
}

DimPlace placeInChain(std::size_t segment, std::size_t count) {
  if (count == 1) return DimPlace::Alone;
  return segment == 1 ? DimPlace::First : segment == count ? DimPlace::Last : DimPlace::Middle;
}

std::pair<std::uint8_t, std::uint8_t> chooseTerminators(const DimTerminatorChoice& choice, std::uint8_t kind,
                                                        bool isStacked, DimPlace place) {
  const auto orFirst = [&](std::uint8_t own) { return own ? own : choice.first; };
  if (dimkind::isLinear(kind)) {
    const bool beginsElement = place == DimPlace::Alone || place == DimPlace::First;
    if (isStacked) return {beginsElement ? orFirst(choice.outer) : choice.first, choice.second};
    const bool endsAtJoint = choice.joint && (place == DimPlace::First || place == DimPlace::Middle);
    return {orFirst(beginsElement ? choice.outer : choice.joint), endsAtJoint ? kNone : choice.second};
  }
  if (kind == 7 || kind == 8) {  // angles from a common start
    if (!isStacked && place == DimPlace::First) return {choice.joint, choice.second};
    if (isStacked || place != DimPlace::Middle) return {kArrow, kArrow};
  }
  return {choice.first, choice.second};
}
