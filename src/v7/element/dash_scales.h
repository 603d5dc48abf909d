// How long dashes are. An element has only the name of its linetype, and the host's linetype of that name has dashes of
// a length of its own, so that a scale goes along. In the file it counts for drawings in master units.
#pragma once

#include <unordered_map>

#include "core/session/trans_context.h"
#include "core/values/line_styles.h"

class KyDbViewport;
class MsV7Database;
class MsV7GrElement;

// What elements in one line style have in common, and those in another of the same length.
struct MsV7DashLength {
  float scale = 0.0F;        // 0 is a solid line; in doubles, equal lengths differ in their last digit
  bool followsUnit = false;  // an import converts it
  auto operator<=>(const MsV7DashLength&) const = default;
};

class MsV7DashScales {
 public:
  void setScaleOfDrawing(double scale) { m_scaleOfDrawing = scale; }

  // None for a solid line, and where it says nothing.
  std::optional<double> scaleOf(const KyDbEntity& entity, std::uint32_t lineStyle, MsV7Database& file);
  const MsKnownDashes& dashesOf(std::uint32_t lineStyle, MsV7Database& file);  // of a named one
  MsV7DashLength lengthOf(std::uint32_t lineStyle, MsV7Database& file);
  // Tells when a view of a sheet shows them in another length than in the drawing.
  void tellLengthIn(const KyDbViewport& view, double scaleOfView);

 private:
  double m_scaleOfDrawing = 1.0;
  std::optional<bool> m_isDrawingDashed;
  std::unordered_map<std::uint32_t, MsKnownDashes> m_dashes;
};

void setDashScale(MsV7GrElement& element, double scale);  // before widths, which it scales too
// What a scale of the file is for the entity: only linetypes of the host's files have to be made as long as the
// drawing's unit asks for.
double dashScaleToDwg(std::uint32_t lineStyle, MsV7Database& file);
