// Folders with a meaning, and the module's resources.
#pragma once

#include <cstdint>
#include <span>

#include "platform/host/runtime/ky_string.h"

enum class SystemFolder : std::uint8_t { Module, Temporary, Documents };
void setFolder(SystemFolder folder, const KyString& path);  // empty: not available

KyString moduleFolder();     // the program's data files; no final "\"
KyString temporaryFolder();  // ends in "\"; empty when there is none
KyString documentsFolder();  // no final "\"; empty when there is none

// Resources are found only through the handle that the module was attached with.
[[nodiscard]] bool loadResourceString(void* module, std::uint32_t id, KyString& text);
std::span<const std::uint8_t> loadResource(void* module, const KyString& type, std::uint32_t id);  // empty: none
void addResource(const KyString& type, std::uint32_t id, std::span<const std::uint8_t> bytes);     // bytes must stay
