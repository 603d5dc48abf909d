// The bytes of a compound file: sectors chained by an allocation table, and a directory that names what they hold.
#pragma once

#include <functional>

#include "platform/system/file_pieces.h"
#include "platform/system/storage.h"

// Fails for anything that is no whole compound file; nothing is read past the bytes at hand.
bool readCompoundFile(std::span<const std::uint8_t> file, IStorage& root);
// Hands over the pieces of the file, which last for that call. Fails beyond the 2 GB that the format holds.
bool writeCompoundFile(const IStorage& root, const std::function<bool(const FilePieces&)>& take);
bool isCompoundFile(std::span<const std::uint8_t> file);    // by its first bytes
