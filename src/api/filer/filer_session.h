// What lies behind one use of the filer: the conversion of a model element by element, for a file of either
// version. While a filer session is open it stands in for a conversion session everywhere.
#pragma once

#include "api/filer/filer_attributes.h"
#include "common/drawing/new_dashes.h"
#include "core/session/scopes.h"
#include "core/session/session.h"
#include "core/values/line_style_bridge.h"

class MsFilerSession : public MsSessionBase {
 public:
  static std::unique_ptr<MsFilerSession> create(MsModelBase& model, const MsDgnImportOptions& options);
  virtual ~MsFilerSession();

  [[nodiscard]] Status initialize(KyDbDatabase* drawing);
  // Converts elements until one yields host objects; none at the end of the model or when a conversion fails.
  std::optional<MsFilerElement> nextElement(KyDbObjectIdArray& ids);

  CDgnTagSets& tagSets() { return m_tagSets; }
  const MsFilerTagValues& tagValues() const { return m_tagValues; }
  void clearTagValues() { m_tagValues.clear(); }

 protected:
  MsFilerSession(MsModelBase& model, const MsDgnImportOptions& options);

  MsModelBase& m_model;
  CDgnTagSets m_tagSets;
  MsFilerTagValues m_tagValues;
  KyDbObjectId m_target;  // the block that everything is converted into

 private:
  [[nodiscard]] virtual Status start(KyDbDatabase& drawing) = 0;  // collects the tag values
  [[nodiscard]] virtual Status importTables() = 0;
  // The next element that yields host objects; none at the end and when a conversion ends the walk.
  virtual std::optional<MsFilerElement> walk(KyDbObjectIdArray& ids) = 0;
  virtual void finishWalk() = 0;  // the host is told of the end either way, so what fails here costs only itself
  std::optional<MsFilerElement> convertNext(KyDbObjectIdArray& ids);
  [[nodiscard]] Status importLinearUnits();

  MsConversionScope m_running;
  MsLoadedDgnFileScope m_loaded;
  TransDirection m_directionBefore;
  std::unique_ptr<MsTransContext> m_context;
  MsNewDashes m_dashes;  // as the tables say
  bool m_isStarted = false;
  bool m_tablesImported = false;
  bool m_hasEnded = false;
};

std::unique_ptr<MsFilerSession> createV7FilerSession(MsModelBase& model, const MsDgnImportOptions& options);
std::unique_ptr<MsFilerSession> createV8FilerSession(MsModelBase& model, const MsDgnImportOptions& options);
