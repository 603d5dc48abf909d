// System variables, folders, file search and unit factors of the host.
#include "platform/host/runtime/services.h"

#include <iterator>

#include "platform/host/database/db_database.h"
#include "platform/host/files/hatch_pattern.h"
#include "platform/system/files.h"
#include "platform/system/folders.h"

namespace {

struct HostState {
  KyDbHostApplicationServices services;
};

HostState& hostState() {
  static HostState state;
  return state;
}

KyString joined(KyString folder, const wchar_t* name) {
  if (!folder.endsWith(L"\\") && !folder.endsWith(L"/")) folder += L"\\";
  return folder += name;
}

}  // namespace

KyDbHostApplicationServices* kydbHostApplicationServices() { return &hostState().services; }
KyDbHostApplicationServices& hostServices() { return hostState().services; }
void resetHostServices() { hostState() = HostState(); }

int KyDbHostApplicationServices::userBreak(bool /*updatePrompt*/) const { return m_userBreak; }

int KyDbHostApplicationServices::systemVariable(const wchar_t* name, KyDbSystemVariable& result) const {
  auto at = m_variables.find(KyString(name).toUpper());
  if (at == m_variables.end()) return 0;
  result = at->second;
  return kSystemVariableFound;
}

void KyDbHostApplicationServices::setSystemVariable(const KyString& name, std::int32_t value, int type) {
  m_variables[name.toUpper()] = {type, value};
}
void KyDbHostApplicationServices::setSystemVariable(const KyString& name, const KyString& value) {
  m_variables[name.toUpper()] = {5005, value};
}
void KyDbHostApplicationServices::removeSystemVariable(const KyString& name) { m_variables.erase(name.toUpper()); }

void KyDbHostApplicationServices::setRootFolders(const KyString& first, const KyString& second) {
  m_rootFolder = first;
  m_secondRootFolder = second;
  m_knownHatchPatterns.reset();
}

void KyDbHostApplicationServices::setWorkingDatabase(KyDbDatabase* database) {
  if (database != m_workingDatabase) m_knownHatchPatterns.reset();
  m_workingDatabase = database;
}

KnownHatchPatterns& KyDbHostApplicationServices::knownHatchPatterns() const {
  if (!m_knownHatchPatterns) m_knownHatchPatterns = std::make_shared<KnownHatchPatterns>();
  return *m_knownHatchPatterns;
}

Status KyDbHostApplicationServices::rootFolder(KyString& folder) const {
  folder = m_rootFolder.isEmpty() ? moduleFolder() : m_rootFolder;
  return folder.isEmpty() ? Status::FileNotFound : Status::Ok;
}

Status KyDbHostApplicationServices::secondRootFolder(KyString& folder) const {
  if (m_secondRootFolder.isEmpty()) return rootFolder(folder);
  folder = m_secondRootFolder;
  return Status::Ok;
}

Status KyDbHostApplicationServices::findFile(const KyString& name, int /*option*/, KyString& path) const {
  path.clear();
  if (name.isEmpty()) return Status::FileNotFound;
  std::vector<KyString> candidates{name};
  KyString folder;
  if (m_workingDatabase && succeeded(m_workingDatabase->getFilename(folder))) {
    const std::size_t end = folder.view().find_last_of(L"\\/");
    if (end != KyString::npos) candidates.push_back(folder.left(end + 1) + name);
  }
  if (succeeded(rootFolder(folder))) candidates.push_back(joined(joined(folder, L"support"), name.c_str()));
  if (succeeded(secondRootFolder(folder))) candidates.push_back(joined(joined(folder, L"support"), name.c_str()));
  auto found = std::ranges::find_if(candidates, fileExists);
  if (found == candidates.end()) return Status::FileNotFound;
  path = *found;
  return Status::Ok;
}

int KyDbHostApplicationServices::systemCodePage() const {
  static constexpr std::pair<int, int> kPages[] = {
      {1252, 30}, {1250, 28}, {1251, 29}, {1253, 32}, {1254, 33}, {1255, 34}, {1256, 35}, {1257, 36}, {1258, 44},
      {874, 37},  {932, 38},  {936, 39},  {949, 40},  {950, 41},  {852, 13},  {866, 27},  {1200, 43}};
  auto page = std::ranges::find(kPages, ansiPage(), &std::pair<int, int>::first);
  return page == std::end(kPages) ? 0 : page->second;
}

KyDbPlotSettingsValidator* KyDbHostApplicationServices::plotSettingsService() const { return &m_plotSettings; }

KyString KyDbHostApplicationServices::modelTabName() const {
  const auto* block = m_workingDatabase ? kydbPeek<KyDbBlockTableRecord>(m_workingDatabase->modelSpaceId()) : nullptr;
  const auto* layout = block ? kydbPeek<KyDbLayout>(block->layout()) : nullptr;
  return layout ? layout->name() : KyString(L"Model");
}

bool KyDbHostApplicationServices::isUrl(const KyString& text) const {
  static constexpr const wchar_t* kSchemes[] = {L"http://", L"https://", L"ftp://", L"file://", L"mailto:"};
  const KyString folded = text.toLower();
  return std::ranges::any_of(kSchemes, [&](const wchar_t* scheme) { return folded.startsWith(scheme); });
}

Status kydbGetUnitsConversion(int from, int to, double& factor) {
  // Metres in one unit, by code: inches, feet, miles, millimetres, centimetres, metres, kilometres, microinches, mils,
  // yards, angstroms, nanometres, microns, decimetres, decametres, hectometres, gigametres, astronomical units, light
  // years, parsecs.
  static constexpr double kMetres[] = {0.0254,
                                       0.3048,
                                       1609.344,
                                       0.001,
                                       0.01,
                                       1.0,
                                       1000.0,
                                       2.54e-8,
                                       2.54e-5,
                                       0.9144,
                                       1e-10,
                                       1e-9,
                                       1e-6,
                                       0.1,
                                       10.0,
                                       100.0,
                                       1e9,
                                       1.495978707e11,
                                       9.4607304725808e15,
                                       3.0856775814913673e16};
  const int count = static_cast<int>(std::size(kMetres));
  if (from < 1 || from > count || to < 1 || to > count) return Status::UnknownUnits;
  factor = kMetres[from - 1] / kMetres[to - 1];
  return Status::Ok;
}

KyString kydbGetReservedString(const KyString& entry, bool /*localized*/) {
  return entry.equalsNoCase(L"standard") ? KyString(L"Standard") : KyString();
}

void applyCurDwgLayerTableChanges() {}  // nothing is on the screen that could be out of date
