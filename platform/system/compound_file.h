// The bytes of a compound file: sectors chained by an allocation table, and a directory that names what they hold.
#pragma once

#include "platform/system/storage.h"

// Fails for anything that is no whole compound file; nothing is read past the bytes at hand.
bool readCompoundFile(std::span<const std::uint8_t> file, IStorage& root);
// Fails beyond the 2 GB that the format holds.
bool writeCompoundFile(const IStorage& root, ByteTarget& target);
bool isCompoundFile(std::span<const std::uint8_t> file);  // by its first bytes
