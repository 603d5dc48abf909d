// Files that belong to the host or stand beside the converted ones: linetypes, settings, references, layouts.
#pragma once

#include <cstdint>

#include "platform/host/runtime/ky_string.h"
#include "platform/host/runtime/status.h"
#include "util/file_map.h"

KyString findLinFile(bool metric);  // where it should be when no root folder has it; empty without a root folder
[[nodiscard]] Status findPatFile(KyString& folder, KyString& fileName);
KyString getSettingsFilePath();  // "DgnSetups.ini", created empty when it is missing
KyString findHostFile(const KyString& name, int searchOption);
bool isLinetypeInHostLinFile(const KyString& linetype, bool metric);

bool isRelativePath(const KyString& path);
KyString resolveRelativePath(const KyString& path, const KyString& baseFile);
// The way from the folder of the base file, which stays right when both are moved together. The path itself when they
// have no folder in common.
KyString makeRelativePath(const KyString& path, const KyString& baseFile);
bool isSameFile(const KyString& first, const KyString& second);
bool isReadOnlyLocation(const KyString& path);

// The first of prefix + base + suffix, prefix + base + "1" + suffix ... that names none of the files.
KyString makeUniqueFileName(const KyString& prefix, const KyString& base, const KyString& suffix, const FileSet& used);
// The drawing's own path for model space, else "plan - Sheet1.dgn" beside it.
KyString makeLayoutFileName(const KyString& drawingPath, const KyString& layoutName, bool isModelSpace);

// Whether a referenced file that was converted before is converted again; false when the user could not be asked.
bool shouldReconvertReference(const KyString& path, std::uint32_t existingFileOperation, bool& reconvert);

bool loadResourceString(KyString& text, std::uint32_t id);  // the module's own texts; only while it is attached
