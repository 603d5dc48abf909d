// What the factories of both generations ask of a host entity before they choose its element.
#pragma once

#include <cstdint>
#include <optional>

class KyDb2dPolyline;
class KyDb3dPolyline;
class KyDbBlockReference;
class KyDbEntity;
class KyDbEllipse;
class KyDbPolyline;
class KyDbViewport;

constexpr std::uint8_t kWipeoutColor = 255;  // of the shape that a wipeout becomes: the background's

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

bool hidesWhatLiesBelow(const KyDbEntity& entity);  // a fill or a mask

bool isFullEllipse(const KyDbEllipse& ellipse);
std::optional<bool> showsExternalReference(const KyDbBlockReference& reference);  // none: it has no block
bool isPaperViewport(const KyDbViewport& viewport);
