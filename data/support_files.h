// The host's own linetypes and hatch patterns, in inches and in millimetres. Patterns that an import makes are written
// beside these files; without them such areas are filled solid.
#pragma once

#include <filesystem>

void writeSupportFiles(const std::filesystem::path& folder);  // throws when one cannot be written
