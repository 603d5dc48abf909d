// How long dashes are. An element has only the name of its linetype, and the host's linetype of that name has dashes of
// a length of its own, so that a scale goes along. In the file it counts for drawings in master units.
#pragma once

#include <unordered_map>

#include "core/session/trans_context.h"
#include "core/values/line_styles.h"

class KyDbBlockTableRecord;
class MsV7Database;
class MsV7GrElement;

class MsV7DashScales {
 public:
  void setScaleOfDrawing(double scale) { m_scaleOfDrawing = scale; }

  std::uint32_t lineStyleOf(const KyDbEntity& entity) const;  // 0 is a solid line
  // None for a solid line, and where it says nothing.
  std::optional<double> scaleOf(const KyDbEntity& entity, std::uint32_t lineStyle, MsV7Database& file);
  const MsKnownDashes& dashesOf(std::uint32_t lineStyle, MsV7Database& file);  // of a named one

 private:
  friend class MsV7DashedPlace;
  KyDbObjectId findDashedReference(KyDbObjectId block, const KyDbDatabase& drawing, int depth = 0);

  double m_scaleOfDrawing = 1.0;
  std::unordered_map<std::uint32_t, MsKnownDashes> m_dashes;
  std::unordered_map<KyDbObjectId, KyDbObjectId> m_dashedReferences;  // by their block
  std::vector<const KyDbEntity*> m_place;
};

// Parts of a block that take their linetype from its references have the dashes of the first one that shows any; where
// the drawing has none, of the one that is being converted, as of an arrowhead. For as long as this lives, the parts of
// the block are converted.
class MsV7DashedPlace {
 public:
  MsV7DashedPlace(const KyDbBlockTableRecord& block, const KyDbEntity* converted, MsV7Database& file);
  ~MsV7DashedPlace() { m_scales.m_place = std::move(m_saved); }
  MsV7DashedPlace(const MsV7DashedPlace&) = delete;
  MsV7DashedPlace& operator=(const MsV7DashedPlace&) = delete;

 private:
  MsV7DashScales& m_scales;
  std::vector<const KyDbEntity*> m_saved;
  std::vector<KyDbOpened<KyDbEntity>> m_references;
};

void setDashScale(MsV7GrElement& element, double scale);  // before widths, which it scales too
// What a scale of the file is for the entity: only linetypes of the host's files have to be made as long as the
// drawing's unit asks for.
double dashScaleToDwg(std::uint32_t lineStyle, MsV7Database& file);
