/*
 * Serves small blocks from regions of 2 MiB, each cut into 32 slabs of 64 KiB; larger blocks go to
 * the heap. A slab holds blocks of one size and is in the list of its size while it has room, in
 * none when full, and in the list of unused slabs when empty. No block carries a header: rounding
 * its address down gives the slab, and rounding further gives the region's first slab, which
 * counts the used ones.
 */
#include "platform/system/memory.h"

#include <sys/mman.h>

#include <cstdint>
#include <new>

namespace {

constexpr std::size_t kRegionBytes = BlockPool::kRegionBytes;
constexpr std::size_t kSlabBytes = std::size_t{64} << 10;

// Slabs and regions begin at multiples of their sizes, so that a block's address leads to both.
std::byte* roundDown(void* address, std::size_t step) {
  return static_cast<std::byte*>(address) - reinterpret_cast<std::uintptr_t>(address) % step;
}

// For the whole regions within a buffer. A system that refuses the advice is only slower.
void advise(void* buffer, std::size_t size, int advice) {
  if (size < kRegionBytes) return;
  std::byte* const start = static_cast<std::byte*>(buffer);
  // The first region boundary at or behind the start; what lies before it gets no advice.
  std::byte* const first = roundDown(start + kRegionBytes - 1, kRegionBytes);
  std::byte* const end = roundDown(start + size, kRegionBytes);
  if (first < end) madvise(first, static_cast<std::size_t>(end - first), advice);
}

std::byte* mapRegion() {
  // mmap aligns to small pages only. Twice the size is certain to hold one aligned region, and the
  // rest goes back.
  void* mapped = mmap(nullptr, 2 * kRegionBytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
  if (mapped == MAP_FAILED) throw std::bad_alloc();
  std::byte* const start = static_cast<std::byte*>(mapped);
  std::byte* const region = roundDown(start + kRegionBytes, kRegionBytes);
  const auto before = static_cast<std::size_t>(region - start);
  munmap(start, before);
  // When the mapping was already aligned, the region is its second half and nothing is left behind
  // it.
  if (before < kRegionBytes) munmap(region + kRegionBytes, kRegionBytes - before);
  prepareToFill(region, kRegionBytes);
  return region;
}

#ifdef DGN_SANITIZE
constexpr bool kUsesPool = false;
#else
constexpr bool kUsesPool = true;
#endif

// Ready before any constructor of a static runs, so that those may allocate too.
constinit BlockPool processPool;

// Allocation and release both ask this, so a block must be released with the size it was allocated
// with.
bool isForPool(std::size_t size) { return kUsesPool && size > 0 && size <= BlockPool::kLargestBlock; }

}  // namespace

// The head of a part of a region whose blocks have one size; they follow it.
struct alignas(64) BlockPool::Slab {
  // Lies in the released block itself, which is why no block may be smaller than a pointer.
  struct FreeBlock {
    FreeBlock* next;
  };

  Slab* previous = nullptr;  // in the one list that holds it; a full slab is in none
  Slab* next = nullptr;
  FreeBlock* released = nullptr;
  std::size_t untouched = 0;  // where the blocks begin that were never handed out
  std::size_t blockSize = 0;
  std::size_t usedBlocks = 0;
  std::size_t usedSlabs = 0;  // of the region, in its first slab

  static Slab* at(void* address) { return static_cast<Slab*>(address); }
  std::byte* bytes() { return reinterpret_cast<std::byte*>(this); }
  Slab* regionHead() { return at(roundDown(this, kRegionBytes)); }
  // With blocks of 512 bytes behind the 64 of the head, 127 fit: the next would end at 65600,
  // beyond 65536.
  bool isFull() const { return !released && untouched + blockSize > kSlabBytes; }
};

void BlockPool::SlabList::add(Slab* slab) {
  slab->previous = nullptr;
  slab->next = first;
  if (first) first->previous = slab;
  first = slab;
}

void BlockPool::SlabList::remove(Slab* slab) {
  (slab->previous ? slab->previous->next : first) = slab->next;
  if (slab->next) slab->next->previous = slab->previous;
}

void* BlockPool::allocate(std::size_t size) {
  // 13 bytes become 16, which is the second list.
  const std::size_t blockSize = (size + kSizeStep - 1) / kSizeStep * kSizeStep;
  SlabList& withRoom = slabsWithRoom(blockSize);
  if (!withRoom.first) {
    withRoom.add(takeSlab());
    withRoom.first->blockSize = blockSize;
  }
  Slab* slab = withRoom.first;
  void* block = slab->released;
  if (block) {
    slab->released = slab->released->next;
  } else {
    block = slab->bytes() + slab->untouched;
    slab->untouched += blockSize;
  }
  ++slab->usedBlocks;
  if (slab->isFull()) withRoom.remove(slab);
  return block;
}

void BlockPool::release(void* block) noexcept {
  Slab* slab = Slab::at(roundDown(block, kSlabBytes));
  SlabList& withRoom = slabsWithRoom(slab->blockSize);
  // Asked before the block is linked in, since a slab with a released block no longer counts as
  // full and would stay out of the list.
  if (slab->isFull()) withRoom.add(slab);
  slab->released = new (block) Slab::FreeBlock{slab->released};
  if (--slab->usedBlocks > 0) return;
  withRoom.remove(slab);
  giveBack(slab);
}

BlockPool::Slab* BlockPool::takeSlab() {
  if (!m_unusedSlabs.first) addRegion();
  Slab* slab = m_unusedSlabs.first;
  m_unusedSlabs.remove(slab);
  // Only one region can be wholly unused, so a first slab taken from a region means that none is
  // left.
  if (slab->regionHead()->usedSlabs++ == 0) m_hasUnusedRegion = false;
  slab->released = nullptr;
  slab->untouched = sizeof(Slab);
  return slab;
}

void BlockPool::giveBack(Slab* slab) {
  m_unusedSlabs.add(slab);
  Slab* head = slab->regionHead();
  if (--head->usedSlabs > 0) return;
  // Another region is already kept, so this one goes; the flag then stands for the other.
  if (m_hasUnusedRegion) removeRegion(head);
  m_hasUnusedRegion = true;
}

void BlockPool::addRegion() {
  std::byte* region = mapRegion();
  // From the end down, because add puts each slab in front: they are then taken in the order of
  // their addresses.
  for (std::size_t end = kRegionBytes; end > 0; end -= kSlabBytes)
    m_unusedSlabs.add(new (region + end - kSlabBytes) Slab);
  ++m_regionCount;
}

void BlockPool::removeRegion(Slab* head) {
  // All slabs of an unused region are in this list and must leave it before their memory is gone.
  for (std::size_t start = 0; start < kRegionBytes; start += kSlabBytes)
    m_unusedSlabs.remove(Slab::at(head->bytes() + start));
  munmap(head, kRegionBytes);
  --m_regionCount;
}

void* allocateBlock(std::size_t size) {
  if (isForPool(size)) return processPool.allocate(size);
  void* block = ::operator new(size);
  advise(block, size, MADV_HUGEPAGE);
  return block;
}

void releaseBlock(void* block, std::size_t size) noexcept {
  if (isForPool(size)) {
    processPool.release(block);
  } else {
    ::operator delete(block, size);
  }
}

void prepareToFill(void* buffer, std::size_t size) {
  // Before the filling, which can then use large pages.
  advise(buffer, size, MADV_HUGEPAGE);
  advise(buffer, size, MADV_POPULATE_WRITE);  // without large pages: all small ones in one call
}
