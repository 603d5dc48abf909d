/*
 * Swaps parts of the module state, the current context or a file for as long as an object lives.
 * The constructors save the old value before they replace it, and the destructors write it back,
 * so scopes over the same state have to nest strictly. Where a precondition is missing, a
 * constructor returns early and leaves its members at their defaults, by which the destructor
 * knows that there is nothing to undo.
 */
#include "core/session/scopes.h"

#include <utility>

#include "core/session/guarded.h"

MsMappingScope::MsMappingScope(const KyString& setupName, TransDirection direction) {
  MsTransSetupBase* setup = currentTransSetup();
  if (!setup) return;
  m_active = true;
  m_savedDirection = getDirectionFlag();
  setDirectionFlag(direction);

  MsTransContext* root = MsTransContext::root();
  if (root) {
    // The setups held by the root are taken out for both directions, since the options are about
    // to name another one.
    m_savedImport = std::exchange(root->mappingSetup(TransDirection::Import), nullptr);
    m_savedExport = std::exchange(root->mappingSetup(TransDirection::Export), nullptr);
  }
  nameMappingSetup(TransDirection::Import, setupName);
  nameMappingSetup(TransDirection::Export, setupName);
  if (!root) return;

  const IDgnMappingSetup* saved = direction == TransDirection::Import ? m_savedImport : m_savedExport;
  // Only the setup of the wanted direction is compared. An empty name matches a saved standard
  // setup, and "Metric" matches "METRIC"; with no saved setup the result is false.
  bool isSame = saved && (setupName.isEmpty() && saved->getKind() == MappingKind::Standard
                              ? true
                              : setupName.equalsNoCase(saved->getName()));
  m_changed = m_savedDirection != direction || !isSame;
  // The caches belong to the mapping used so far. If nothing changes they stay, and a nested scope
  // for the same mapping goes on using them.
  if (m_changed) m_savedCaches = std::exchange(root->mappingCaches(), {});
}

MsMappingScope::~MsMappingScope() {
  if (!m_active) return;
  setDirectionFlag(m_savedDirection);
  MsTransContext* root = MsTransContext::root();
  if (!m_changed || !root) return;
  // The options hold a name and not a pointer, so the standard setup, or none, is written back as
  // the empty name.
  auto nameOf = [](const IDgnMappingSetup* setup) {
    return setup && setup->getKind() != MappingKind::Standard ? setup->getName() : KyString();
  };
  root->mappingSetup(TransDirection::Import) = m_savedImport;
  root->mappingSetup(TransDirection::Export) = m_savedExport;
  cleanUp([&] {
    nameMappingSetup(TransDirection::Import, nameOf(m_savedImport));
    nameMappingSetup(TransDirection::Export, nameOf(m_savedExport));
  });
  root->mappingCaches() = std::move(m_savedCaches);
}

// Reads the whole options record, changes the name and sets the record again, so that the other
// options keep their values.
void MsMappingScope::nameMappingSetup(TransDirection direction, const KyString& name) {
  MsTransSetupBase* setup = currentTransSetup();
  if (!setup) return;
  if (direction == TransDirection::Import) {
    MsDgnImportOptions options = setup->getImportOptions();
    options.mappingSetupName = name;
    setup->setImportOptions(options);
  } else {
    MsDgnExportOptions options = setup->getExportOptions();
    options.mappingSetupName = name;
    setup->setExportOptions(options);
  }
}

MsTransSetupScope::MsTransSetupScope() {
  ModuleState& state = moduleState();
  // The font numbers go back to the defaults of a fresh ModuleState in every such scope, also when
  // a setup is already current. The destructor leaves them alone.
  state.nextFontNumber = ModuleState().nextFontNumber;
  state.nextBigFontNumber = ModuleState().nextBigFontNumber;
  if (state.currentSetup) return;
  m_setup = makeTransSetup();
  state.currentSetup = m_setup.get();
}

// Clears the pointer only if it still refers to this scope's own setup. That happens before
// m_setup is destroyed, which follows the destructor's body.
MsTransSetupScope::~MsTransSetupScope() {
  if (m_setup && moduleState().currentSetup == m_setup.get()) moduleState().currentSetup = nullptr;
}

MsActiveModelScope::MsActiveModelScope(MsModelBase* model) {
  MsTransContext* context = MsTransContext::current();
  MsDatabaseBase* file = context ? context->dgnDatabase() : nullptr;
  if (!model || !file || model->getDatabase() != file) return;
  // Worked out before anything is changed. A V7 file keeps the scale in force; other files take
  // the one for the model.
  double scale = file->isV7() ? context->unitScale() : context->unitScaleFor(*model);
  m_context = context;
  m_previous = file->getActiveModel();
  m_unitScale = context->unitScale();
  context->activateModel(model);
  context->setUnitScale(scale);
}

MsActiveModelScope::~MsActiveModelScope() {
  if (!m_context || !m_previous) return;
  m_context->activateModel(m_previous);
  m_context->setUnitScale(m_unitScale);
}

// Needs a current context. With A in the list and B given, the copy A, B becomes current and
// m_saved is left holding A. The reference is kept as a pointer and must outlive the scope.
MsBlockScope::MsBlockScope(const KyDbEntity& reference)
    : m_context(*MsTransContext::current()), m_saved(m_context.m_blockReferences) {
  m_saved.push_back(&reference);
  m_saved.swap(m_context.m_blockReferences);  // the list so far stays where it is, for those who look at it
}

// Replaces the whole list instead of adding to it; the former one waits in m_saved.
MsBlockScope::MsBlockScope(MsBlockStack references)
    : m_context(*MsTransContext::current()), m_saved(references.begin(), references.end()) {
  m_saved.swap(m_context.m_blockReferences);
}

MsBlockScope::~MsBlockScope() { m_context.m_blockReferences.swap(m_saved); }

// Both old values are read in the initializers, before the body overwrites them. The file must
// outlive the guard.
MsImportOptionsGuard::MsImportOptionsGuard(MsDatabaseBase& file, const MsDgnImportOptions& options,
                                           std::uint16_t optionWord)
    : m_file(file), m_options(file.getSettingsRecord()), m_optionWord(file.getOptionWord()) {
  file.setSettingsRecord(options);
  file.setOptionWord(optionWord);
}

MsImportOptionsGuard::~MsImportOptionsGuard() {
  cleanUp([this] { m_file.setSettingsRecord(m_options); });
  m_file.setOptionWord(m_optionWord);
}
