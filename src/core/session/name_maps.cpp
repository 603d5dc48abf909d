/*
 * Remembers, for one conversion, how files and names on the two sides belong together, and answers
 * for whichever conversion is running. The free functions find the maps through the active session
 * and pass the call on to the member of the same name; without a session they do nothing and
 * return a default value. Maps keyed by a lowercased path need the same lowering when they are
 * written and when they are read, while the file maps are handed the path as it came.
 */
#include "core/session/name_maps.h"

#include <algorithm>
#include <type_traits>

#include "core/session/session.h"
#include "core/session/support_files.h"
#include "core/values/names.h"

MsTransNameMaps::MsTransNameMaps() = default;
MsTransNameMaps::~MsTransNameMaps() = default;

namespace {

// For the standard maps, whose find gives an iterator; the file maps give a pointer and are read
// directly. A missing key yields an empty string, so the caller can't tell it from a stored empty
// one.
template <class Map>
KyString valueOr(const Map& map, const KyString& key) {
  auto found = map.find(key);
  return found == map.end() ? KyString() : found->second;
}

// Without a conversion the answer is the default value of the operation's result.
template <class Operation, class... Arguments>
auto onActiveMaps(Operation operation, Arguments&... arguments) {
  using Result = std::invoke_result_t<Operation, MsTransNameMaps&, Arguments&...>;
  // The maps are looked up afresh on each call, so nothing outlives its session here. Arguments go
  // through by reference, which lets an operation such as findReferenceUnits fill the caller's
  // object. For operations that return void, Result() is simply void.
  MsTransNameMaps* maps = activeNameMaps();
  return maps ? (maps->*operation)(arguments...) : Result();
}

}  // namespace

void MsTransNameMaps::recordExportedReferenceFile(const KyString& drawingPath, const KyString& dgnPath) {
  // A design file that is known already ends the call before the second map is touched. After
  // a.dwg with X.dgn, a record of b.dwg with x.dgn is dropped whole, and b.dwg gets no design file
  // from it.
  if (!m_exportedDrawings.try_emplace(toLowerCase(dgnPath), drawingPath).second) return;
  // The index makes an empty entry for a new drawing, and only an empty one is filled. If p.dgn
  // and then q.dgn are recorded for a.dwg, both lead to a.dwg, but a.dwg leads back to p.dgn.
  if (KyString& design = m_exportedDesigns[drawingPath]; design.isEmpty()) design = dgnPath;
}

KyString MsTransNameMaps::lookupExportedDrawingPath(const KyString& dgnPath) const {
  return valueOr(m_exportedDrawings, toLowerCase(dgnPath));
}

KyString MsTransNameMaps::lookupNameForReferenceFile(const KyString& drawingPath) const {
  const KyString* design = m_exportedDesigns.find(drawingPath);
  return design ? *design : KyString();
}

void MsTransNameMaps::setDrawingSourcePath(const KyString& source, const KyString& drawingPath) {
  // try_emplace leaves an existing entry alone, so a later source for the same drawing is ignored.
  m_drawingSources.try_emplace(toLowerCase(drawingPath), source);
}

KyString MsTransNameMaps::lookupDrawingSourcePath(const KyString& drawingPath) const {
  return valueOr(m_drawingSources, toLowerCase(drawingPath));
}

KyGeMatrix3d MsTransNameMaps::getPlacementMatrix(const KyString& name) const {
  const KyGeMatrix3d* found = m_placementMatrices.find(name);
  return found ? *found : KyGeMatrix3d();
}

MsTransNameMaps* activeNameMaps() {
  MsSessionBase* session = activeSession();
  // The maps belong to the session, so the pointer must not be kept beyond it.
  return session ? &session->nameMaps() : nullptr;
}

MsModelTree* activeModelTree() {
  MsTransNameMaps* maps = activeNameMaps();
  return maps ? &maps->modelTree() : nullptr;
}

ConversionMode activeConversionMode() {
  const MsTransNameMaps* maps = activeNameMaps();
  // Ask is also what new maps start with, so a caller sees no difference between no conversion and
  // one whose mode was not set yet.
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

bool findReferenceUnits(std::uint64_t referenceId, MsDatabaseBase& file, MsUnitsInfo& units) {
  // Without a conversion the operation isn't run, so units keeps what the caller had put in it.
  return onActiveMaps(&MsTransNameMaps::findReferenceUnits, referenceId, file, units);
}

void mergeReferenceFileLevelNames(const KyString& dgnPath,
                                  const std::unordered_map<std::uint32_t, KyString>& levelNames) {
  onActiveMaps(&MsTransNameMaps::mergeReferenceFileLevelNames, dgnPath, levelNames);
}

void collectDrawingSymbolNumbers(const KyString& dgnPath, const KyString& drawing) {
  onActiveMaps(&MsTransNameMaps::collectDrawingSymbolNumbers, dgnPath, drawing);
}

void mergeDrawingSymbolNumbers(const KyString& drawing, const std::unordered_map<KyString, std::uint32_t>& levelCodes) {
  onActiveMaps(&MsTransNameMaps::mergeDrawingSymbolNumbers, drawing, levelCodes);
}

MsSymbolNumbers* findDrawingSymbolNumbers(const KyString& drawing) {
  return onActiveMaps(&MsTransNameMaps::findDrawingSymbolNumbers, drawing);
}

MsSymbolNumbers* findSymbolNumbersForXref(KyDbObjectId blockReference) {
  return onActiveMaps(&MsTransNameMaps::findSymbolNumbersForXref, blockReference);
}

void recordCurrentFileSymbols() { onActiveMaps(&MsTransNameMaps::recordCurrentFileSymbols); }
