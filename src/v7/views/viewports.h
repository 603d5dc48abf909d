// Between the eight views that a design has on the screen and the viewports of a drawing. The window of a view, its
// switches and its coordinate system stand in three elements of their own, which a file may lack.
#pragma once

#include <unordered_set>

#include "common/drawing/viewport_layout.h"
#include "platform/host/database/db_object.h"

class KyDbDatabase;
class KyDbViewport;
class KyDbViewportTable;
class KyDbViewportTableRecord;
class MsV7ApplicationTcb;
class MsV7ApplicationViewport;
class MsV7Database;
class MsV7DgnFileHeader;
struct MsV7ShownDepths;

class MsV7ViewportBuilder {
 public:
  [[nodiscard]] Status collect();  // from the file that is being converted

  // Import: the views that are on become tiles of model space.
  void writeViewports(KyDbViewportTable& table);

  // Export: each viewport of model space becomes a view, and so does that of a sheet.
  [[nodiscard]] Status exportActiveViewports(const KyDbViewportTable& table);
  [[nodiscard]] Status exportPaperViewport(const KyDbViewport& viewport);

 private:
  MsViewportLayout buildLayout() const;
  std::vector<unsigned> viewsOfTiles(std::size_t count);
  MsViewWindow viewWindow(unsigned view) const;
  void fillViewportRecord(const MsViewportSettings& settings, KyDbViewportTableRecord& record) const;
  void exportView(unsigned number, const MsViewportSettings& settings, const MsV7ShownDepths& shown,
                  const MsCornerRect& window);
  void hideOnPaper(const std::unordered_set<KyDbObjectId>& frozen, const KyDbDatabase& drawing);
  template <class Viewport>
  [[nodiscard]] Status exportGridAndUcs(const Viewport& viewport);

  MsV7Database* m_file = nullptr;
  MsV7DgnFileHeader* m_header = nullptr;
  MsV7ApplicationTcb* m_applicationTcb = nullptr;
  MsV7ApplicationViewport* m_applicationViewport = nullptr;
};
