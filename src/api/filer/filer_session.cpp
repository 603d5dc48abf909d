/*
 * Runs the part of an element by element import that both file versions share; the class for the
 * version supplies start, importTables, walk and finishWalk. The constructor puts options and
 * direction into the shared state, initialize builds the translation context around the host's
 * drawing, and each nextElement then pulls one batch. Until initialize has succeeded, nextElement
 * gives nothing.
 */
#include "api/filer/filer_session.h"

#include "core/design/database_base.h"
#include "core/values/units.h"
#include "platform/host/database/db_database.h"

std::unique_ptr<MsFilerSession> MsFilerSession::create(MsModelBase& model, const MsDgnImportOptions& options) {
  return model.getDatabase()->isV7() ? createV7FilerSession(model, options) : createV8FilerSession(model, options);
}

MsFilerSession::MsFilerSession(MsModelBase& model, const MsDgnImportOptions& options)
    : m_model(model), m_loaded(model.getDatabase()->getFileName()), m_directionBefore(getDirectionFlag()) {
  importOptions() = options;
  readElementLimit();
  moduleState().filerSession = this;
  setDirectionFlag(TransDirection::Import);
}

MsFilerSession::~MsFilerSession() {
  // The context refers to the design file and works in the import direction, so it goes before
  // files are closed and the old direction returns.
  m_context.reset();
  closeOpenedFiles();
  moduleState().filerSession = nullptr;
  setDirectionFlag(m_directionBefore);
}

Status MsFilerSession::initialize(KyDbDatabase* drawing) {
  if (!drawing) return Status::InvalidInput;
  // Taken before anything is converted, so that it marks where this import's objects begin.
  m_dashes.firstOfImport = drawing->nextHandle();
  MsDatabaseBase* file = m_model.getDatabase();
  file->setSettingsRecord(*importOptions());
  m_context = std::make_unique<MsTransContext>(drawing, file, TransDirection::Import, &m_model);
  file->setActiveModel(&m_model);
  if (Status status = file->collectDwgSymbolNames(*drawing); failed(status)) return status;
  m_target = drawing->modelSpaceId();
  if (Status status = drawing->setInsunits(smallUnitOf(*drawing)); failed(status)) return status;
  const Status status = start(*drawing);
  // The early returns above leave this false, which keeps nextElement from walking a half prepared
  // session.
  m_isStarted = succeeded(status);
  return status;
}

// The drawing shows lengths as the design does, unless the host said otherwise.
Status MsFilerSession::importLinearUnits() {
  const MsTransSetupBase* setup = currentTransSetup();
  if (!setup || setup->keepsHostLinearUnits()) return Status::Ok;
  int lunits = 2;
  if (Status status = computeLunitsForModel(m_model.getSettings(), lunits); failed(status)) return status;
  const Status status = m_context->dwgDatabase()->setLunits(static_cast<std::int16_t>(lunits));
  return m_model.getDatabase()->isV7() ? Status::Ok : status;  // there a refused format stays as it was
}

// Makes the end final: later calls neither walk again nor repeat finishWalk.
std::optional<MsFilerElement> MsFilerSession::convertNext(KyDbObjectIdArray& ids) {
  if (m_hasEnded) return std::nullopt;
  std::optional<MsFilerElement> element = walk(ids);
  m_hasEnded = !element;
  if (m_hasEnded) finishWalk();
  return element;
}

std::optional<MsFilerElement> MsFilerSession::nextElement(KyDbObjectIdArray& ids) {
  if (!m_isStarted) return std::nullopt;
  KyDbDatabase& drawing = *m_context->dwgDatabase();
  // Read before the tables are imported, so that what they add lies in the range given to
  // fitNewDashes as well.
  const std::uint64_t firstNew = drawing.nextHandle();
  if (!m_tablesImported) {
    // Tables wait for the first batch, so linear units chosen after initialize can still count. A
    // failure gives no element, and the next call tries again.
    m_tablesImported = succeeded(importTables()) && succeeded(importLinearUnits());
    m_dashes.designLinetypeScale = m_context->designLinetypeScale;
    m_dashes.usersLinetypes = m_context->usersLinetypes();
  }
  std::optional<MsFilerElement> element = m_tablesImported ? convertNext(ids) : std::nullopt;
  // Also needed when no element came, since finishWalk may have added objects.
  fitNewDashes(drawing, firstNew, m_dashes);
  return element;
}
