/*
 * Lends a design model to a host that pulls it step by step: initialize opens a session, repeated
 * calls of nextEntities convert the model, and endSession takes everything down again. The two
 * free functions at the end hand out and take back the one filer that the module owns. Queries
 * look for an open session first and answer zero, false or null without one. Levels, labels and
 * attributes are handed out as pointers into the filer's own members, so a later call of the same
 * kind changes what an earlier pointer shows.
 */
#include "api/filer/filer.h"

#include "api/dgnio.h"
#include "api/module.h"
#include "core/design/database_base.h"
#include "core/session/guarded.h"

MsDatabaseBase* CDgnFiler::file() const { return m_session && m_model ? m_model->getDatabase() : nullptr; }

bool CDgnFiler::initialize(MsModelBase* model, const MsDgnImportOptions& options, KyDbDatabase* drawing) {
  endSession();
  m_setup.emplace();
  // The database is checked here because MsFilerSession::create and the session's constructor use
  // it without a check.
  if (failed(m_setup->status()) || !model->getDatabase()) {
    endSession();
    return false;
  }
  m_model = model;
  m_held.emplace(model);
  m_session = MsFilerSession::create(*model, options);
  activeModelTree()->addRoot(model);
  const MsModelSettingsBase* settings = model->getSettings();
  m_origin.emplace(settings ? settings->getGlobalOrigin() : KyGePoint3d());
  // A host that gave no drawing still reads levels and units; it gets no entities.
  (void)m_session->initialize(drawing);
  m_attributes.bind(&m_session->tagSets(), &m_session->tagValues());
  return true;
}

// Also ends a session that was only half opened, since each step is a plain reset. The attributes
// let go of the tag tables before the session that owns them is destroyed, and the hold on the
// model goes last because the session refers to the model.
void CDgnFiler::endSession() {
  m_attributes.setElement(std::nullopt);
  m_attributes.bind(nullptr, nullptr);
  m_session.reset();
  m_origin.reset();
  m_setup.reset();
  m_model = nullptr;
  m_held.reset();
}

std::uint32_t CDgnFiler::getLevelCount() {
  const MsDatabaseBase* open = file();
  return open ? open->getLevelCount() : 0;
}

bool CDgnFiler::getLevel(DgnLevel*& level, std::uint32_t index) {
  const MsDatabaseBase* open = file();
  const MsLevelbase* found = open && index < open->getLevelCount() ? open->getLevel(index) : nullptr;
  if (found) m_level.bind(*found);
  level = found ? &m_level : nullptr;
  return found != nullptr;
}

bool CDgnFiler::getTagSet(DgnTagSet*& set, std::int32_t index) {
  set = nullptr;
  return m_session && m_session->tagSets().getAt(set, index);
}

double CDgnFiler::getUnitsRatio() {
  const MsModelSettingsBase* settings = file() ? m_model->getSettings() : nullptr;
  // Master and sub unit ratios of 1000 and 10 give 100. 0.0 means that there are no settings to
  // read.
  return settings ? settings->getMasterUnitRatio() / settings->getSubUnitRatio() : 0.0;
}

bool CDgnFiler::getUnitLabels(const wchar_t*& master, const wchar_t*& sub) {
  const MsModelSettingsBase* settings = file() ? m_model->getSettings() : nullptr;
  if (!settings) return false;
  // The labels are copied into members so that the pointers outlast this call; they hold until the
  // next one.
  m_masterLabel = settings->getMasterUnitLabel();
  m_subLabel = settings->getSubUnitLabel();
  master = m_masterLabel.c_str();
  sub = m_subLabel.c_str();
  return true;
}

bool CDgnFiler::setTranslationOptions(std::int32_t unitsChoice, std::uint8_t keepHostLinearUnits) {
  if (!m_setup) return false;
  constexpr std::int32_t kSubUnits = 1;
  bool keeps = keepHostLinearUnits != 0;
  m_setup->setup().setKeepHostLinearUnits(keeps);
  // Only 1 chooses sub units; any other number means master units.
  m_setup->setup().setMasterUnitsForCurrentDirection(unitsChoice != kSubUnits);
  MsTransContext* context = MsTransContext::current();
  // Without a running conversion there is no unit scale to work out again, so storing the settings
  // is enough.
  if (!context) return true;
  MsDatabaseBase* open = context->dgnDatabase();
  using LinearUnits = MsTransContext::LinearUnits;
  return open && succeeded(context->initUnitScale(open->getActiveModel(),
                                                  keeps ? LinearUnits::OfDrawing : LinearUnits::OfModel));
}

bool CDgnFiler::nextEntities(KyArray<KyDbObjectId>& ids, std::uint32_t& level, HSLAttributes*& attributes) {
  if (!file()) return false;
  ids.setLength(0);
  std::optional<MsFilerElement> element;
  (void)guarded([&] { return element = m_session->nextElement(ids), Status::Ok; });  // an exception gives no element
  m_attributes.setElement(element);
  if (!element) {
    m_session->clearTagValues();
    // At the end a V7 file leaves the host's pointer as it was, while any other gets null.
    if (!file()->isV7()) attributes = nullptr;
    return false;
  }
  level = element->level;
  // The pointer is read before it is written: a host that passes null gets no attributes.
  if (attributes) attributes = &m_attributes;
  return true;
}

DgnFiler* InitializeDgnFiler(DgnItemHandle item, const MsDgnImportOptions& options, KyDbDatabase** drawing) {
  DgnModule* module = DgnModule::instance();
  // An import is still running when its last notes reach the host, and an export has no depth.
  const bool isBusy = getConversionDepth() != 0 || MsTransContext::root();
  if (!module || isBusy || !isOpenModel(item)) return nullptr;
  bool started = false;
  Status status = guarded([&] {
    started = module->filer.initialize(static_cast<MsModelBase*>(item), options, drawing ? *drawing : nullptr);
    return Status::Ok;
  });
  if (started) return &module->filer;
  // When initialize refuses, it has already ended the session itself. Only a failure that cut it
  // short can leave one half open.
  if (failed(status)) module->filer.endSession();
  return nullptr;
}

void UninitializeDgnFiler(DgnFiler* filer) {
  DgnModule* module = DgnModule::instance();
  if (module && filer == &module->filer) module->filer.endSession();
}
