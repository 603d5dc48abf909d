// Plans that attach each other, described in metres and saved as files of either version; and what a drawing shows
// of them through its references, clips and layers.
#pragma once

#include <string>
#include <vector>

#include "platform/host/database/db_database.h"
#include "tests/support/picture.h"

struct PlanLine {
  KyGePoint3d start, end;
  int level = 1;  // 1 to 3: "One", "Two", "Three"
};

struct PlanAttachment {
  std::string file;
  KyGePoint3d at{};    // in the plan,
  KyGePoint3d from{};  // and in the attached file
  double angle = 0.0;
  double scale = 1.0;
  std::vector<KyGePoint2d> clip{};  // from `at`
  std::vector<std::vector<KyGePoint2d>> masks{};
  std::vector<int> levelsOff{};
  bool isInFeet = false;  // the attached file
  bool isDisplayed = true;
  std::string model{};  // V8 only
};

struct Plan {
  std::vector<PlanLine> lines;
  std::vector<PlanAttachment> attachments{};
  bool isInFeet = false;  // and inches, with a global origin; else in metres

  void save(const KyString& path, bool isV8) const;
};

// The lines of model space whose middle no clip and no layer hides.
std::vector<ShownLine> visibleLines(const KyDbDatabase& drawing);
bool clipShows(const KyDbEntity& reference, const KyGePoint3d& point);  // of a block reference or an underlay
