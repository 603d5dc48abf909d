// The records of a compound file as they stand in it, little-endian and without gaps.
#pragma once

#include <array>
#include <bit>
#include <cstdint>

#include "platform/system/storage.h"

namespace compound {

static_assert(std::endian::native == std::endian::little, "records are copied as they stand");

constexpr std::uint32_t kEndOfChain = 0xFFFFFFFE;
constexpr std::uint32_t kFree = 0xFFFFFFFF;
constexpr std::uint32_t kNoEntry = 0xFFFFFFFF;
constexpr std::uint32_t kTableSector = 0xFFFFFFFD;     // holds a part of the allocation table
constexpr std::uint32_t kOverflowSector = 0xFFFFFFFC;  // lists table sectors that the header has no room for

struct Header {
  std::array<std::uint8_t, 8> mark{0xD0, 0xCF, 0x11, 0xE0, 0xA1, 0xB1, 0x1A, 0xE1};
  ClassId unused{};
  std::uint16_t minorVersion = 0x3E;
  std::uint16_t version = 3;  // 4 has sectors of 4096 bytes
  std::uint16_t byteOrder = 0xFFFE;
  std::uint16_t sectorShift = 9;
  std::uint16_t smallSectorShift = 6;
  std::array<std::uint16_t, 3> reserved{};
  std::uint32_t directorySectors = 0;
  std::uint32_t tableSectors = 0;
  std::uint32_t directoryStart = kEndOfChain;
  std::uint32_t transaction = 0;
  std::uint32_t smallStreamLimit = 4096;  // shorter streams share the root's stream, in sectors of 64 bytes
  std::uint32_t smallTableStart = kEndOfChain;
  std::uint32_t smallTableSectors = 0;
  std::uint32_t overflowStart = kEndOfChain;
  std::uint32_t overflowSectors = 0;
  std::array<std::uint32_t, 109> tables;  // the sectors of the allocation table

  Header() { tables.fill(kFree); }
};
static_assert(sizeof(Header) == 512);

enum class EntryKind : std::uint8_t { Unused = 0, Storage = 1, Stream = 2, Root = 5 };

struct Entry {  // the entries of one storage form a search tree, shorter names first
  std::array<char16_t, 32> name{};
  std::uint16_t nameBytes = 0;  // with the final 0
  EntryKind kind = EntryKind::Unused;
  std::uint8_t isBlack = 0;
  std::uint32_t left = kNoEntry;
  std::uint32_t right = kNoEntry;
  std::uint32_t child = kNoEntry;
  ClassId classId{};
  std::uint32_t state = 0;
  std::array<std::uint32_t, 4> times{};
  std::uint32_t start = 0;
  std::uint32_t size = 0;
  std::uint32_t sizeHigh = 0;  // of version 4 only; older writers left anything here
};
static_assert(sizeof(Entry) == 128);

}  // namespace compound
