/*
 * Remembers which design file and which drawing belong together, and gives the program access to
 * the maps of the active session. Paths that serve as map keys are lowercased both when stored and
 * when looked up, so spellings that differ in case meet in one entry. The first record of an
 * exported file or a source path stands, while a name's flag is replaced each time. The functions
 * at the end start from the active session and have a fallback for when there is none.
 */
#include "core/name_maps.h"

#include <algorithm>

#include "core/names.h"
#include "core/session.h"
#include "core/support_files.h"

MsTransNameMaps::MsTransNameMaps() = default;
MsTransNameMaps::~MsTransNameMaps() = default;

namespace {

bool containsSameFile(const std::vector<KyString>& paths, const KyString& path) {
  return std::any_of(paths.begin(), paths.end(), [&](const KyString& known) { return isSameFile(known, path); });
}

// Compares exactly, so callers lowercase the name first; otherwise "Door" and "DOOR" would both be
// kept.
void addOnce(std::vector<KyString>& names, KyString name) {
  if (std::find(names.begin(), names.end(), name) == names.end()) names.push_back(std::move(name));
}

// A missing key and a stored empty string give the same result.
template <class Map>
KyString valueOr(const Map& map, const KyString& key) {
  auto found = map.find(key);
  return found == map.end() ? KyString() : found->second;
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
  // The map is keyed by the design's path, so finding one by its drawing takes a walk; with
  // several matches the map's order decides.
  for (const auto& [key, files] : m_exportedFiles)
    if (isSameFile(files.drawing, drawingPath)) return files.design;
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
  // Unlike the path lookups, this one uses the name as it stands, not lowercased.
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
