#include "core/session/name_maps.h"

#include <algorithm>
#include <type_traits>

#include "core/session/session.h"
#include "core/session/support_files.h"
#include "core/values/names.h"

MsTransNameMaps::MsTransNameMaps() = default;
MsTransNameMaps::~MsTransNameMaps() = default;

namespace {

bool containsSameFile(const std::vector<KyString>& paths, const KyString& path) {
  return std::any_of(paths.begin(), paths.end(), [&](const KyString& known) { return isSameFile(known, path); });
}

void addOnce(std::vector<KyString>& names, KyString name) {
  if (std::find(names.begin(), names.end(), name) == names.end()) names.push_back(std::move(name));
}

template <class Map>
KyString valueOr(const Map& map, const KyString& key) {
  auto found = map.find(key);
  return found == map.end() ? KyString() : found->second;
}

// Without a conversion the answer is the default value of the operation's result.
template <class Operation, class... Arguments>
auto onActiveMaps(Operation operation, Arguments&... arguments) {
  using Result = std::invoke_result_t<Operation, MsTransNameMaps&, Arguments&...>;
  MsTransNameMaps* maps = activeNameMaps();
  return maps ? (maps->*operation)(arguments...) : Result();
}

}  // namespace

void MsTransNameMaps::recordExportedReferenceFile(const KyString& drawingPath, const KyString& dgnPath) {
  m_exportedFiles.try_emplace(toLowerCase(dgnPath), drawingPath, dgnPath);
}

KyString MsTransNameMaps::lookupExportedDrawingPath(const KyString& dgnPath) const {
  auto found = m_exportedFiles.find(toLowerCase(dgnPath));
  return found == m_exportedFiles.end() ? KyString() : found->second.drawing;
}

KyString MsTransNameMaps::lookupNameForReferenceFile(const KyString& drawingPath) const {
  for (const auto& [key, files] : m_exportedFiles)
    if (files.drawing == drawingPath || isSameFile(files.drawing, drawingPath)) return files.design;
  return KyString();
}

void MsTransNameMaps::setDrawingSourcePath(const KyString& source, const KyString& drawingPath) {
  m_drawingSources.try_emplace(toLowerCase(drawingPath), source);
}

KyString MsTransNameMaps::lookupDrawingSourcePath(const KyString& drawingPath) const {
  return valueOr(m_drawingSources, toLowerCase(drawingPath));
}

bool MsTransNameMaps::isHandledReferencePath(const KyString& path) const {
  return containsSameFile(m_handledReferences, path);
}

void MsTransNameMaps::addConvertedDrawingPath(const KyString& path) { addOnce(m_convertedDrawings, toLowerCase(path)); }

bool MsTransNameMaps::isConvertedDrawingPath(const KyString& path) const {
  return containsSameFile(m_convertedDrawings, path);
}

void MsTransNameMaps::addUniqueName(const KyString& name) { addOnce(m_uniqueNames, toLowerCase(name)); }

void MsTransNameMaps::setNameFlag(const KyString& name, std::uint8_t flag) { m_nameFlags[toLowerCase(name)] = flag; }

KyGeMatrix3d MsTransNameMaps::getPlacementMatrix(const KyString& name) const {
  auto found = m_placementMatrices.find(name);
  return found == m_placementMatrices.end() ? KyGeMatrix3d() : found->second;
}

MsTransNameMaps* activeNameMaps() {
  MsSessionBase* session = activeSession();
  return session ? &session->nameMaps() : nullptr;
}

MsModelTree* activeModelTree() {
  MsTransNameMaps* maps = activeNameMaps();
  return maps ? &maps->modelTree() : nullptr;
}

ConversionMode activeConversionMode() {
  const MsTransNameMaps* maps = activeNameMaps();
  return maps ? maps->getConversionMode() : ConversionMode::Ask;
}

void setCurrentConversionMode(ConversionMode mode) {
  if (MsTransNameMaps* maps = activeNameMaps()) maps->setConversionMode(mode);
}

void recordExportedReferenceFile(const KyString& drawingPath, const KyString& dgnPath) {
  onActiveMaps(&MsTransNameMaps::recordExportedReferenceFile, drawingPath, dgnPath);
}

KyString lookupExportedDrawingPath(const KyString& dgnPath) {
  return onActiveMaps(&MsTransNameMaps::lookupExportedDrawingPath, dgnPath);
}

KyString lookupNameForReferenceFile(const KyString& drawingPath) {
  return onActiveMaps(&MsTransNameMaps::lookupNameForReferenceFile, drawingPath);
}

KyString lookupDrawingSourcePath(const KyString& drawingPath) {
  return onActiveMaps(&MsTransNameMaps::lookupDrawingSourcePath, drawingPath);
}

void addHandledReferencePath(const KyString& path) { onActiveMaps(&MsTransNameMaps::addHandledReferencePath, path); }

bool isHandledReferencePath(const KyString& path) {
  return onActiveMaps(&MsTransNameMaps::isHandledReferencePath, path);
}

void setPlacementMatrix(const KyString& name, const KyGeMatrix3d& matrix) {
  onActiveMaps(&MsTransNameMaps::setPlacementMatrix, name, matrix);
}

KyGeMatrix3d getPlacementMatrix(const KyString& name) {
  return onActiveMaps(&MsTransNameMaps::getPlacementMatrix, name);
}

MsFileRecord* getReferenceFileLevels(const KyString& dgnPath) {
  return onActiveMaps(&MsTransNameMaps::getReferenceFileLevels, dgnPath);
}

MsFileRecord* getAttachedFileLevels(std::uint64_t referenceId, MsDatabaseBase& file) {
  return onActiveMaps(&MsTransNameMaps::getAttachedFileLevels, referenceId, file);
}

bool findBlockNameForCell(std::uint64_t referenceId, MsDatabaseBase& file, MsUnitsInfo& units) {
  return onActiveMaps(&MsTransNameMaps::findBlockNameForCell, referenceId, file, units);
}

void mergeReferenceFileLevelNames(const KyString& dgnPath,
                                  const std::unordered_map<std::uint32_t, KyString>& levelNames) {
  onActiveMaps(&MsTransNameMaps::mergeReferenceFileLevelNames, dgnPath, levelNames);
}

void collectDrawingSymbolNumbers(const KyString& dgnPath, const KyString& drawing) {
  onActiveMaps(&MsTransNameMaps::collectDrawingSymbolNumbers, dgnPath, drawing);
}

void mergeDrawingSymbolNumbers(const KyString& drawing, const std::unordered_map<KyString, std::uint32_t>& levelCodes,
                               const std::unordered_map<KyString, std::uint8_t>& levelFlags) {
  onActiveMaps(&MsTransNameMaps::mergeDrawingSymbolNumbers, drawing, levelCodes, levelFlags);
}

MsSymbolNumbers* findDrawingSymbolNumbers(const KyString& drawing) {
  return onActiveMaps(&MsTransNameMaps::findDrawingSymbolNumbers, drawing);
}

MsSymbolNumbers* findSymbolNumbersForXref(KyDbObjectId blockReference) {
  return onActiveMaps(&MsTransNameMaps::findSymbolNumbersForXref, blockReference);
}

void recordCurrentFileSymbols() { onActiveMaps(&MsTransNameMaps::recordCurrentFileSymbols); }
