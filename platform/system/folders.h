// Folders: what is one, and those with a meaning.
#pragma once

#include <cstdint>

#include "platform/host/runtime/ky_string.h"

bool isFolder(const KyString& path);  // links are followed

enum class SystemFolder : std::uint8_t { Module, Temporary, Documents };
void setFolder(SystemFolder folder, const KyString& path);  // empty: not available

KyString moduleFolder();     // the program's data files; no final "\"
KyString temporaryFolder();  // ends in "\"; empty when there is none
KyString documentsFolder();  // no final "\"; empty when there is none
