/*
 * Runs the conversion of a V7 model one element at a time, at the pace of the host's calls. The
 * constructor publishes the options and the session itself in the module state, initialize ties
 * model and drawing together in a conversion context, and nextV7Element then converts until
 * something comes out. The layers, cells and views are imported on the first such call, and the
 * position in the model is kept between calls.
 */
#include "api/filer_session.h"

#include "core/session/module_state.h"
#include "core/session/trans_context.h"
#include "core/values/units.h"
#include "platform/host/database/db_database.h"
#include "v7/file/database.h"

MsFilerSession::MsFilerSession(const MsDgnImportOptions& options) {
  importOptions() = options;
  moduleState().filerSession = this;
}

MsFilerSession::~MsFilerSession() {
  // The context was built on the file and the model, so it goes before the files are closed.
  m_context.reset();
  closeOpenedFiles();
  moduleState().filerSession = nullptr;
}

// Must succeed before nextV7Element can give anything: without a context that method returns null.
Status MsFilerSession::initialize(MsModelBase* model, KyDbDatabase* drawing) {
  if (!model || !drawing) return Status::InvalidInput;
  MsDatabaseBase* file = model->getDatabase();
  file->setSettingsRecord(*importOptions());
  m_context = std::make_unique<MsTransContext>(drawing, file, TransDirection::Import, model);
  file->setActiveModel(model);
  if (file->isV7()) collectTagValues(static_cast<MsV7Database&>(*file));
  if (Status status = file->collectDwgSymbolNames(*drawing); failed(status)) return status;
  m_target = drawing->modelSpaceId();
  m_blockTable = drawing->symbolTableId(SymbolTable::Block);
  constexpr std::int16_t kInches = 1, kMillimetres = 4;
  return drawing->setInsunits(drawing->measurement() ? kMillimetres : kInches);
}

// Once, before the first element. The drawing shows lengths as the design does, unless the host said otherwise.
Status MsFilerSession::importTables(MsV7Database& file) {
  if (Status status = MsV7Database::createLayersForLevels(); failed(status)) return status;
  m_context->unlockHostLayers();
  if (Status status = MsV7Database::importSharedCellDefs(); failed(status)) return status;
  if (Status status = MsV7Database::importViews(); failed(status)) return status;
  const MsTransSetupBase* setup = currentTransSetup();
  if (!setup || setup->keepsHostLinearUnits()) return Status::Ok;
  int lunits = 2;
  if (Status status = computeLunitsForModel(file.model().getSettings(), lunits); failed(status)) return status;
  (void)m_context->dwgDatabase()->setLunits(static_cast<std::int16_t>(lunits));  // a refused format stays as it was
  return Status::Ok;
}

const MsV7Element* MsFilerSession::nextV7Element(KyDbObjectIdArray& ids) {
  MsDatabaseBase* open = m_context ? m_context->dgnDatabase() : nullptr;
  if (!open || !open->isV7()) return nullptr;
  auto& file = static_cast<MsV7Database&>(*open);
  if (!m_tablesImported && failed(importTables(file))) return nullptr;
  // Set only after success, so that after a failure the next call tries the tables again.
  m_tablesImported = true;

  MsV7Model& model = file.model();
  while (m_nextElement < model.getElementCount()) {
    // The position moves on before the conversion, so an element that fails is not tried a second
    // time.
    MsV7Element* element = model.getElementAt(m_nextElement++);
    if (element->isDeleted() || MsV7Database::isSkippedOnImport(element->getType(), element->getLevel())) continue;
    // Drops what an earlier element or the caller left, so the ids belong to the returned element
    // alone.
    ids.setLength(0);
    KyDbOpened<KyDbBlockTableRecord> target(m_target, OpenMode::Write);
    if (!target ||
        MsV7Database::endsImport(MsV7Database::importElement(element, target.get(), m_blockTable, &file, ids))) {
      return nullptr;
    }
    if (!ids.isEmpty()) return element;
  }
  return nullptr;
}
