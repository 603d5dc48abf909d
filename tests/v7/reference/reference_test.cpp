// The words of a reference attachment.
#include "v7/reference/reference.h"

#include <gtest/gtest.h>

#include "core/values/byte_stream.h"
#include "tests/support/v7_words.h"

using namespace v7words;

namespace {

// Builds the words of a reference attachment that stand behind the element header. The two
// parameters are counts that a file could get wrong, and the fields that they describe keep their
// size, so a test can make them disagree. In levels, 0xFEFF lacks bit 8, which is level 9 since
// bit 0 is level 1.
Words body(std::uint16_t nameLength, std::uint16_t clipCount = 2) {
  const Words levels{0xFEFF, 0xFFFF, 0xFFFF, 0xFFFF};
  // The name field takes 66 bytes whatever nameLength says: 65 letters and then a byte of 7.
  return join({{nameLength},
               ansi(std::string(65, 'n') + '\7', 66),
               {0x806E, 0, 0xB2FC, 0xB2FC},
               Words(6, 0xB27C),
               join({levels, levels, levels, levels, levels, levels, levels, levels}),  // one for each view
               join({integer(1), integer(-2), integer(3)}),
               join({vax(0.5), vax(-2), vax(2), vax(0.5), Words(20), vax(4)}),
               join({integer(70000), integer(8), integer(-9)}),
               join({{4}, ansi("Site", 22), {42}, ansi(std::string(42, 'd'), 42)}),
               Words(64),
               integer(5),
               {clipCount},
               join({integer(-1), integer(2), integer(300000), integer(4)})});
}

}  // namespace

TEST(V7Reference, WritesWhatItRead) {
  const Words words = element(66, {.level = 5}, body(65));
  MsV7Reference reference(false);
  readWords(words, reference);
  std::uint32_t number = 0;
  // The 7 is the byte that body() puts behind the 65 letters of the name.
  EXPECT_TRUE(reference.getReferenceNumber(number) && number == 7);
  EXPECT_FALSE(reference.isDisplayed());
  EXPECT_TRUE(reference.isLevelOn(8) && reference.isLevelOn(10));
  // Bit 63 is set in body(), yet 64 counts as no level, and neither does 0.
  EXPECT_FALSE(reference.isLevelOn(9) || reference.isLevelOn(0) || reference.isLevelOn(64));
  EXPECT_EQ(reference.estimateWords(), words.size());
  const Words written = writeWords(reference);
  EXPECT_EQ(Words(written.begin() + 14, written.end()), Words(words.begin() + 14, words.end()));  // behind the range
}

// A length of 300 must end at the 65 bytes that the field holds, or the 7 behind them would show
// in the name.
TEST(V7Reference, TrustsNoLength) {
  MsV7Reference reference(false);
  readWords(element(5, {.level = 9}, body(300)), reference);
  EXPECT_EQ(reference.getFileName().toUtf8(), std::string(65, 'n'));
  EXPECT_EQ(reference.getLogicalName().toUtf8(), "Site");
  EXPECT_EQ(reference.getClipPoints(), (std::vector<KyGePoint2d>{{-1, 2}, {300000, 4}}));

  // 60000 clip points would take 240000 words, but only two points follow, so reading has to stop
  // with a status.
  const std::vector<std::uint8_t> bytes = toBytes(element(5, {.level = 9}, body(65, 60000)));
  MsByteStream stream(MsByteStream::Read, bytes);
  EXPECT_EQ(reference.read(stream), Status::EndOfStream);
}

TEST(V7Reference, ReadsNamesThatTheCodePageLacks) {
  // 18 words of header and one word of name length come first.
  constexpr std::size_t kNameAt = 19;
  Words words = element(5, {.level = 9}, body(12));
  // The marker and five letters are six words, which is the length of 12 bytes given to body(), so
  // the marker counts in the length.
  std::ranges::copy(Words{kWideTextMarker, u'图', u'.', u'd', u'g', u'n'}, words.begin() + kNameAt);
  MsV7Reference reference(false);
  readWords(words, reference);
  EXPECT_EQ(reference.getFileName(), L"图.dgn");
}

// The name has 61 + 4 = 65 characters, which just fit; "D:\" makes it 68.
TEST(V7Reference, APathThatIsTooLongLosesItsFolder) {
  const KyString name = KyString::fromUtf8(std::string(61, 'n') + ".dgn");
  KyString path = L"D:\\" + name;
  EXPECT_TRUE(fitReferenceFileName(path) && path == name);
  // Short enough, but the folder has Cyrillic letters, so it goes too.
  path = L"D:\\план\\site.dgn";
  EXPECT_TRUE(fitReferenceFileName(path) && path == L"site.dgn");
  // Dropping a folder helps none of these: nothing at all, 66 characters without and with a
  // folder, and Cyrillic letters in the name itself.
  for (KyString refused : {KyString(), L"x" + name, L"D:\\x" + name, KyString(L"план.dgn")})
    EXPECT_FALSE(fitReferenceFileName(refused));
}
