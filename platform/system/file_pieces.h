// A file whose bytes stand in several places: large ones are written from where they are.
#pragma once

#include "platform/system/files.h"

using FilePieces = std::vector<std::span<const std::uint8_t>>;

[[nodiscard]] bool writeFilePieces(const KyString& path, const FilePieces& pieces);  // as writeWholeFile does
Bytes joined(const FilePieces& pieces);
