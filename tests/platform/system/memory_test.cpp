/*
 * Checks a memory pool by filling each block with a mark and looking for it again before the block
 * is released. The fixture holds the pool and the list of live blocks; take adds to it and
 * releaseAny removes from it in random order. The tests then watch how many regions the pool
 * keeps.
 */
#include "platform/system/memory.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <span>

namespace {

// Blocks that each hold a mark of their own, which shows when two overlap or the pool writes into one.
class Pool : public testing::Test {
 protected:
  struct Block {
    std::span<std::uint8_t> bytes;
    std::uint8_t mark;
  };

  void take(std::size_t size) {
    auto* start = static_cast<std::uint8_t*>(pool.allocate(size));
    // size & -size is the largest power of two that divides the size: 24 needs an alignment of 8
    // and 400 one of 16, but never more than 64.
    const std::size_t alignment = std::min<std::size_t>(size & -size, 64);
    ASSERT_EQ(reinterpret_cast<std::uintptr_t>(start) % alignment, 0u) << size;
    blocks.push_back({{start, size}, static_cast<std::uint8_t>(random())});
    std::ranges::fill(blocks.back().bytes, blocks.back().mark);
  }

  void releaseAny(std::size_t count) {
    // Shuffling first makes popping from the back a release in random order.
    std::ranges::shuffle(blocks, random);
    for (; count > 0; --count, blocks.pop_back()) {
      const auto [bytes, mark] = blocks.back();
      ASSERT_EQ(std::count(bytes.begin(), bytes.end(), mark), std::ssize(bytes));
      pool.release(bytes.data());
    }
  }

  BlockPool pool;
  std::vector<Block> blocks;
  // The fixed seed repeats the same sequence in every run.
  std::mt19937 random{1};
};

TEST_F(Pool, BlocksOfAllSizesKeepTheirContents) {
  for (int round = 0; round < 6; ++round) {
    for (int i = 0; i < 20000; ++i) take(1 + random() % BlockPool::kLargestBlock);
    // Two rounds leave half of the blocks alive and the third releases all, so new blocks have to
    // fit between old ones. The last round ends empty, with one region kept.
    releaseAny(round % 3 == 2 ? blocks.size() : blocks.size() / 2);
  }
  EXPECT_EQ(pool.regionCount(), 1u);
}

TEST_F(Pool, ReleasedBlocksServeAgainAndEmptyRegionsGoBack) {
  // The blocks fill four and a half regions, which takes five.
  constexpr std::size_t kSize = 400, kCount = 4.5 * BlockPool::kRegionBytes / kSize;
  for (std::size_t i = 0; i < kCount; ++i) take(kSize);
  EXPECT_EQ(pool.regionCount(), 5u);
  releaseAny(kCount / 2);
  for (std::size_t i = 0; i < kCount / 2; ++i) take(kSize);
  // The second half must go into the gaps of the first, without a sixth region.
  EXPECT_EQ(pool.regionCount(), 5u);
  releaseAny(kCount);
  EXPECT_EQ(pool.regionCount(), 1u);

  take(24);  // what is left serves any size
  releaseAny(1);
  EXPECT_EQ(pool.regionCount(), 1u);
}

}  // namespace
