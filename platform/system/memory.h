// Memory for what comes by the million: elements, objects of a drawing, the entries of maps over them. Taken piece by
// piece from the heap, it costs more than reading the elements does, most of it for the first touch of each small page.
// The pool takes it from the system in large pages, keeps blocks of one size side by side, and gives back what empties.
//
// Like everything here it serves one thread. Under AddressSanitizer all blocks come from the heap, where leaks and
// stale pointers are found.
#pragma once

#include <array>
#include <cstddef>
#include <vector>

class BlockPool {
 public:
  static constexpr std::size_t kLargestBlock = 512;
  static constexpr std::size_t kRegionBytes = std::size_t{2} << 20;  // what it takes at a time: one large page

  // Of 1 to kLargestBlock bytes, aligned for any type of that size up to 64. Throws std::bad_alloc.
  void* allocate(std::size_t size);
  void release(void* block) noexcept;
  std::size_t regionCount() const { return m_regionCount; }

 private:
  struct Slab;
  struct SlabList {
    Slab* first = nullptr;
    void add(Slab* slab);
    void remove(Slab* slab);
  };
  static constexpr std::size_t kSizeStep = 8;

  SlabList& slabsWithRoom(std::size_t blockSize) { return m_slabsWithRoom[blockSize / kSizeStep - 1]; }
  Slab* takeSlab();
  void giveBack(Slab* slab);
  void addRegion();
  void removeRegion(Slab* head);

  // There is no destructor: the objects of other statics may go later than the pool.
  std::array<SlabList, kLargestBlock / kSizeStep> m_slabsWithRoom;
  SlabList m_unusedSlabs;
  std::size_t m_regionCount = 0;
  bool m_hasUnusedRegion = false;  // one stays, so that a block that comes and goes does not call the system each time
};

// Any size: what is too large for the process's pool comes from the heap.
void* allocateBlock(std::size_t size);
void releaseBlock(void* block, std::size_t size) noexcept;

// A hint for a buffer of megabytes that is about to be filled for the first time.
void prepareToFill(void* buffer, std::size_t size);

// Base of the classes whose objects live in the pool. Deleting one through a base needs a virtual destructor.
struct Pooled {
  static void* operator new(std::size_t size) { return allocateBlock(size); }
  static void operator delete(void* block, std::size_t size) { releaseBlock(block, size); }
};

template <class T>
struct PoolAllocator {
  using value_type = T;
  PoolAllocator() = default;
  template <class Other>
  PoolAllocator(const PoolAllocator<Other>&) {}
  T* allocate(std::size_t count) { return static_cast<T*>(allocateBlock(count * sizeof(T))); }
  void deallocate(T* items, std::size_t count) { releaseBlock(items, count * sizeof(T)); }
  bool operator==(const PoolAllocator&) const = default;
};

template <class T>
using PooledVector = std::vector<T, PoolAllocator<T>>;
