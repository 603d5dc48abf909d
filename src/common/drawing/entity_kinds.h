// What the factories of both versions ask of a host entity before they choose its element.
#pragma once

#include <cstdint>
#include <optional>

#include "core/values/element_numbers.h"

class KyDb2dPolyline;
class KyDb3dPolyline;
class KyDbBlockReference;
class KyDbCurve;
class KyDbEntity;
class KyDbEllipse;
class KyDbMInsertBlock;
class KyDbPolyline;
class KyDbText;
class KyDbViewport;

struct MsPolylineSurvey {
  int vertices = 0;
  int splineControls = 0;
  bool hasBulges = false;
  bool hasTaper = false;      // a segment whose ends differ in width
  bool hasWidthStep = false;  // one that begins in another width than the one before it ends
};
// None when a vertex cannot be read.
std::optional<MsPolylineSurvey> surveyPolyline(const KyDb2dPolyline& polyline);
std::optional<MsPolylineSurvey> surveyPolyline(const KyDb3dPolyline& polyline);
bool hasEvenWidth(const KyDbPolyline& polyline);  // or none
// Whether a polyline goes round an area: closed, or open with its end where it began, as shapes of designs come in.
bool isOutline(const KyDbCurve& polyline, bool hasBulges);

bool hidesWhatLiesBelow(const KyDbEntity& entity);  // a fill or a mask

// The types of elements that these become in both versions, 0 for none. dgntype::kReference stands for an attachment,
// which version 7 files number in another way.
std::uint8_t elementTypeOf(const KyDbEllipse& ellipse);
std::uint8_t elementTypeOf(const KyDbText& text);
std::uint8_t elementTypeOf(const KyDbBlockReference& reference);
std::uint8_t elementTypeOf(const KyDbMInsertBlock& array);
std::uint8_t elementTypeOf(const KyDbViewport& viewport);  // those in model space become none
