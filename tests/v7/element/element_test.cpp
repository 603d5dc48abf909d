/*
 * Checks what graphic elements have in common, namely header, range, linkages and components, by
 * turning them into 16-bit words and back. Words composed by hand are read into a bare element, or
 * the words that such an element writes are compared with expected ones. Positions in the checks
 * count from the start of the element: the header takes 18 words and, as there is no body,
 * linkages or components begin at word 18. The word list at the end is tested on a byte stream
 * instead.
 */
#include <gtest/gtest.h>

#include "core/values/byte_stream.h"
#include "tests/support/v7_words.h"
#include "v7/element/graphic_element.h"

using v7words::join;
using v7words::Words;

namespace {

// Having no body, it writes the 18 words of the header and then its linkages, which keeps the
// sizes and positions below easy to count.
class AnyGraphic : public MsV7GrElement {  // a graphic element without a body of its own
 public:
  AnyGraphic() : MsV7GrElement(v7::type::kLine) {}
};

}  // namespace

TEST(V7Element, RangeIsOffsetRoundedAndSaturated) {
  struct Case {
    double value;
    std::uint32_t stored;
    double readBack;
  };
  for (const Case& c : {Case{0, 0x80000000, 0}, Case{-1, 0x7FFFFFFF, -1}, Case{2.5, 0x80000003, 3},
                        Case{2147483648.0, 0xFFFFFFFF, 2147483647}, Case{-3e9, 0, -2147483648.0}}) {
    AnyGraphic element;
    element.setRange({c.value, 0, 0}, {});
    const Words words = writeWords(element);
    // The high half of the number comes first.
    EXPECT_EQ(std::uint32_t{words[2]} << 16 | words[3], c.stored);
    AnyGraphic again;
    readWords(words, again);
    EXPECT_EQ(again.getRangeLow().x, c.readBack);
  }
}

TEST(V7Element, HeaderAndLinkagesComeBackWordForWord) {
  // The properties leave out 0x0800, the bit that tells of linkages, because that depends on the
  // case and not on the header.
  const v7words::Header header{.level = 63,
                               .color = 255,
                               .weight = 31,
                               .style = 7,
                               .elementClass = 2,
                               .group = 40000,
                               .properties = 0xF600,
                               .low = {-5, -6, -7},
                               .high = {5, 6, 7}};
  const Words id = v7words::linkage(0x7D2F, v7words::plainInteger(70000));
  const Words database = v7words::linkage(0x5E62, {0x0F81, 17, 1, 2, 3, 4});
  const Words record = v7words::linkage(0x0020, {1, 2, 3, 4, 5, 6});
  const Words modifiers = v7words::linkage(0x79F9, join({v7words::plainInteger(12),
                                                         v7words::plainInteger(0x80000209),
                                                         v7words::vax(2.5),
                                                         v7words::vax(0.125),
                                                         v7words::vax(1),
                                                         v7words::vax(0),
                                                         v7words::vax(0),
                                                         v7words::vax(-1),
                                                         {0, 0}}));
  // The comparison covers the whole element, so the linkages must stand here in the order in which
  // they are written: id, database, record, modifiers.
  for (const auto& linkages :
       std::vector<std::vector<Words>>{{}, {id}, {database, modifiers}, {id, database, record, modifiers}}) {
    const Words words = v7words::deleted(v7words::component(v7words::element(3, header, {}, linkages)));
    AnyGraphic element;
    readWords(words, element);
    EXPECT_EQ(writeWords(element), words) << linkages.size() << " linkages";
  }
}

TEST(V7Element, LinkagesOfOtherProgramsAreReadInTheirFormsAndWrittenInOne) {
  const Words element = v7words::element(3, {}, {},
                                         {{0x8000, 9, 0x3456, 0xFF12},                         // a short key
                                          {0x0007, 1, 2, 3},                                   // not ours
                                          v7words::linkage(0x1971, {99, 8, 1, 0, 0, 0}),       //
                                          v7words::linkage(0x1234, {1, 2, 3}),                 // unknown
                                          {0x0500, 7, 7, 7},                                   // no count
                                          v7words::linkage(0x7D2F, v7words::plainInteger(5)),  //
                                          {0x6703, 0x7D2F, 6, 0},                              // length unknown
                                          v7words::linkage(0x7D2F, v7words::plainInteger(7))});
  AnyGraphic read;
  readWords(element, read);
  // The second linkage is of an unknown kind, so nothing behind it can be found.
  ASSERT_EQ(read.getDatabaseLinkages().size(), 1u);
  // The key is put together from 0x3456 and the low byte of 0xFF12, giving 0x123456; the 0xFF is
  // dropped.
  EXPECT_EQ(read.getDatabaseLinkages()[0], (MsV7DatabaseLinkage{9, 0x123456}));

  Words withoutSecond = element;
  // The header takes words 0 to 17 and the first linkage 18 to 21, so the second one fills 22 to
  // 25. The word count must shrink by the same 4.
  withoutSecond.erase(withoutSecond.begin() + 22, withoutSecond.begin() + 26);
  withoutSecond[1] -= 4;
  AnyGraphic full;
  readWords(withoutSecond, full);
  ASSERT_EQ(full.getDatabaseLinkages().size(), 2u);
  EXPECT_EQ(full.getDatabaseLinkages()[1], (MsV7DatabaseLinkage{8, 1}));
  std::uint32_t id = 0;
  EXPECT_EQ(full.getLinkage7D2F(id), MsV7IdState::Stored);
  // The first id counts: neither the 6 in the linkage of unknown length nor the 7 behind it
  // replaces the 5.
  EXPECT_EQ(id, 5u);
  const Words again = writeWords(full);
  // The id is written first and takes words 18 to 21. The short key then appears in the long form,
  // whose first word 0x1007 counts the 7 words that follow, with 0x123456 split into 0x3456 and
  // 0x12.
  EXPECT_EQ(Words(again.begin() + 22, again.begin() + 30), (Words{0x1007, 0x5E62, 0x0F81, 9, 0x3456, 0x12, 0, 0}));
}

// The payload stops after five words. The estimate still allows 17 words for this linkage, more
// than the 7 that were given, so it does not depend on the length that was read.
TEST(V7Element, ModifiersThatEndEarlyKeepTheirDefaults) {
  AnyGraphic element;
  readWords(v7words::element(3, {}, {}, {v7words::linkage(0x79F9, {9, 0, 0x0009, 0, 0x4080})}), element);
  ASSERT_TRUE(element.getModifiers());
  EXPECT_EQ(element.getModifiers()->flags, 9u);
  EXPECT_EQ(element.getModifiers()->scale, 1.0);
  EXPECT_EQ(element.estimateWords(), 18u + 6 + 4 + 4 + 3);
}

// The writer leaves such an id out, but the estimate includes its 4 words, so here it is an upper
// bound and not the exact size.
TEST(V7Element, IdsOfTheRunningConversionStayInMemory) {
  AnyGraphic element;
  element.setLinkage7D2F(MsV7IdState::InMemory, 5);
  EXPECT_EQ(writeWords(element).size(), 18u);
  EXPECT_EQ(element.estimateWords(), 22u);
}

// The range of the parent is the least low and the greatest high of its components: x from -8 to
// 8. The component with -8 is added second but placed first, so it is child 0.
TEST(V7Element, ComponentsGiveTheRangeAndFollowTheirElement) {
  AnyGraphic parent;
  for (double x : {3.0, -8.0}) {
    auto component = std::make_unique<AnyGraphic>();
    component->setRange({x, 1, 0}, {-x, 2, 0});
    parent.addChild(std::move(component), x > 0 ? MsV7Element::Place::Last : MsV7Element::Place::First);
  }
  parent.computeRange();
  EXPECT_EQ(parent.getRangeLow().x, -8);
  EXPECT_EQ(parent.getRangeHigh().x, 8);
  EXPECT_EQ(parent.getChild(0)->getRangeLow().x, -8);
  EXPECT_EQ(parent.getChild(2), nullptr);
  const Words words = writeWords(parent);
  // Three headers of 18 words. Word 1 of the parent counts its own words alone, 18 - 2 = 16, and
  // word 18 begins the first component, with type 3 in the high byte and the component bit 0x80 in
  // the low one.
  ASSERT_EQ(words.size(), 54u);
  EXPECT_EQ(words[1], 16);
  EXPECT_EQ(words[18], 0x0380);
}

// The check value is the seed combined with each word by exclusive or, here 0xECE6. Reading takes
// no seed and just hands the stored check back, so comparing it is left to the caller.
TEST(V7Element, WordListIsTiedToItsSeed) {
  MsByteStream stream(MsByteStream::ReadWrite);
  const std::uint16_t values[] = {1, 0xFFFF, 300};
  ASSERT_EQ(MsV7Element::writeWordListLinkage(stream, values, 0x1234), Status::Ok);
  const std::span<const std::uint8_t> bytes = stream.bytes();
  EXPECT_EQ(bytes.size(), 14u);
  // Counts the words behind the first one: 14 bytes are 7 words, less 1.
  EXPECT_EQ(bytes[0], 6);
  MsByteStream reader(MsByteStream::Read, bytes.subspan(4));
  MsV7WordList list;
  ASSERT_EQ(MsV7Element::readWordList(10, reader, list), Status::Ok);
  ASSERT_EQ(list.size(), 3u);
  EXPECT_EQ(list[2], 300);
  EXPECT_EQ(list.storedCheck(), 0x1234 ^ 1 ^ 0xFFFF ^ 300);
  reader.seek(0);
  // Two bytes fewer than the list needs, so the length given must limit the reading although the
  // stream has more.
  EXPECT_EQ(MsV7Element::readWordList(8, reader, list), Status::EndOfStream);
}
