/*
 * Checks the head of user data linkages in both directions: a linkage is written, its head is
 * patched in place, and the length read back must lead to its end.
 */
#include "core/values/linkages.h"

#include <gtest/gtest.h>

#include "core/values/byte_stream.h"

TEST(Linkages, HeadCountsInUnitsThatGrowWithTheLength) {
  struct Case {
    std::uint32_t length;  // head and id included
    std::uint16_t word;
    std::uint32_t padded;
  };
  // The low byte counts units. 0x1031 has 49 words after the first, so 2 + 98 = 100 bytes; 0x5196
  // has 150 units of 4 bytes, and 0x52FA has 250 of 8. Other lengths are padded up, as 1019 to
  // 1024.
  for (const Case& c :
       {Case{100, 0x1031, 100}, Case{101, 0x1032, 102}, Case{508, 0x10FD, 508}, Case{510, 0x5180, 512},
        Case{600, 0x5196, 600}, Case{1019, 0x5280, 1024}, Case{1020, 0x5280, 1024}, Case{2000, 0x52FA, 2000}}) {
    MsByteStream stream(MsByteStream::ReadWrite);
    ASSERT_EQ(stream.writeUInt32(0), Status::Ok);  // something before the linkage
    ASSERT_EQ(stream.writeBytes(std::vector<std::uint8_t>(c.length, 0xAA).data(), c.length), Status::Ok);
    ASSERT_EQ(patchUserDataLinkageHead(stream, 4), Status::Ok);
    EXPECT_EQ(stream.length(), 4 + c.padded) << c.length;
    EXPECT_EQ(stream.tell(), stream.length());
    stream.seek(4);
    std::uint16_t word = 0;
    ASSERT_EQ(stream.readUInt16(word), Status::Ok);
    EXPECT_EQ(word, c.word) << c.length;
    // The reader of version 7 elements finds the end of what was written.
    EXPECT_EQ(linkageDataLength(static_cast<std::uint8_t>(word >> 8), static_cast<std::uint8_t>(word)), c.padded - 2);
  }
}

TEST(Linkages, UnknownKindsAndCountsTooSmallHaveNoLength) {
  // 0x51 with 4 and 0x52 with 2 both make 16 bytes, which is still too small.
  for (auto [key, count] :
       {std::pair{0x51, 4}, {0x52, 2}, {0x53, 1}, {0x54, 0}, {0x5F, 0}, {0x40, 9}, {0x60, 9}, {0, 1}}) {
    EXPECT_EQ(linkageDataLength(static_cast<std::uint8_t>(key), static_cast<std::uint8_t>(count)), std::nullopt) << key;
  }
  EXPECT_EQ(linkageDataLength(0xB0, 3), 6u);
  // Two units of 32 bytes, less the 2 of the head.
  EXPECT_EQ(linkageDataLength(0x54, 2), 62u);
  for (const std::uint8_t userData : {0x12, 0x30, 0x50, 0xD0}) EXPECT_EQ(linkageDataLength(userData, 9), 18u);
}
