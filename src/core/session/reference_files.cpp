/*
 * Turns the names stored with a reference into the path of an existing file, reads unit settings
 * into a scale, and tells which names a mapping renames. findReferenceFile only chooses the two
 * names; resolveReferenceFilePath then tries candidates in a fixed order and returns the first
 * that exists. The functions keep nothing between calls.
 */
#include "core/session/reference_files.h"

#include <functional>

#include "core/design/database_base.h"
#include "core/session/support_files.h"
#include "core/session/trans_context.h"
#include "core/values/names.h"
#include "core/values/units.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"

namespace {

constexpr wchar_t kDgnExtension[] = L".dgn";

// References often name a folder variable or a drive of another computer before a colon.
KyString withoutPrefix(const KyString& name) { return name.mid(name.findLast(L":") + 1); }

}  // namespace

KyString resolveReferenceFilePath(const KyString& secondName, const KyString& name, const KyString& masterPath,
                                  HostSearch search) {
  KyString found;
  // A hit leaves its path in found, which the returns below read. With the host search that is the
  // path findHostFile gave, not the one asked for.
  auto exists = [&](KyString candidate) {
    if (search == HostSearch::Yes) candidate = findHostFile(candidate, 1);
    if (!fileExists(candidate)) return false;
    found = std::move(candidate);
    return true;
  };
  auto existsBesideMaster = [&](const KyString& candidate) {
    return !candidate.isEmpty() && exists(resolveRelativePath(candidate, masterPath));
  };

  enum class Pass { AsNamed, BareName, SecondName };
  // The folder in a name is dropped only in the second pass. For "C:\jobs\site.dgn" the first pass
  // tries that path, the second "site.dgn" beside the master, the third secondName.
  for (Pass pass : {Pass::AsNamed, Pass::BareName, Pass::SecondName}) {
    const KyString& source = pass == Pass::SecondName ? secondName : name;
    PathParts parts = splitPath(source);
    if (parts.name.isEmpty()) continue;
    KyString bareName = withoutPrefix(parts.name);

    if (pass == Pass::BareName && !name.contains(L".") &&
        (existsBesideMaster(name + kDgnExtension) || existsBesideMaster(bareName + kDgnExtension)))
      return found;
    if (bareName != parts.name && !bareName.isEmpty() && existsBesideMaster(bareName + parts.extension)) return found;
    // An empty bareName is passed on as it is, without the extension, so that existsBesideMaster
    // turns it down.
    if (existsBesideMaster(pass != Pass::BareName ? source
                           : bareName.isEmpty()   ? bareName
                                                  : bareName + parts.extension))
      return found;
    if (exists(source)) return fullPath(found);
  }
  return KyString();
}

// Without an attachName, the file name of the full specification is looked for first, so a copy
// beside the master wins over the file at the full path.
KyString findReferenceFile(const KyString& masterPath, const KyString& fullFileSpec, const KyString& attachName) {
  PathParts parts = splitPath(fullFileSpec);
  KyString name = attachName.isEmpty() ? parts.fileName() : attachName;
  return resolveReferenceFilePath(fullFileSpec, name, masterPath, HostSearch::Yes);
}

MsUnitsReading readUnitsInfo(const MsUnitsInfo& info, UnitsChoice choice) {
  MsUnitsReading reading;
  reading.uorPerStorage = info.uorPerStorage;
  reading.storageUnitRatio = info.storageUnitRatio;
  reading.isUnknownSystem = !unitsystem::isKnown(info.masterUnitCode);
  reading.lunits = computeLunitsForUnitsCurrent(info.masterUnitRatio, info.subUnitRatio, info.headerOption);
  reading.scale = choice == UnitsChoice::Master ? info.masterUnitRatio : info.subUnitRatio;

  int unit = 0;
  // Feet are turned into inches here: 0.3048 / 12 = 0.0254. The order of the tests matters, since
  // unit means something only after findUnitByScale has succeeded.
  if (choice == UnitsChoice::Master && countsInInches(reading.lunits) && !isDgnImportUnitConversionOn() &&
      findUnitByScale(info.masterUnitRatio, unit) && unit == insunits::kFeet)
    reading.scale /= 12.0;
  return reading;
}

// Both sides are compared in lower case, so names that differ only in case share one entry. A
// source with an empty target counts as not renamed: "Walls" to "A-WALL" and "Doors" to "" give
// walls true and doors false.
std::unordered_map<KyString, bool> flagMappedNames(const std::map<KyString, KyString>& mapping,
                                                   const std::vector<KyString>& names) {
  std::unordered_map<KyString, bool> isMapped;
  for (const auto& [source, target] : mapping)
    if (!trimName(target).isEmpty()) isMapped[toLowerCase(source)] = true;
  std::unordered_map<KyString, bool> flags;
  for (const KyString& name : names) flags[toLowerCase(name)] = isMapped.contains(toLowerCase(name));
  return flags;
}
