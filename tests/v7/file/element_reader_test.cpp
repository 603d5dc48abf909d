/*
 * Runs the element reader over designs built in memory and checks which elements come out and how
 * they are nested. Each design goes through a Reading, which drains the reader into a list and can
 * print that list as a short outline, so most cases compare one string. The database inside the
 * Reading is filled along the way and answers questions about ids and losses. The cases go from
 * well-formed nesting over damaged lengths, types and linkages to cut and randomly changed bytes,
 * where the point is that reading ends and costs no more than the damaged part.
 */
#include "v7/file/element_reader.h"

#include <gtest/gtest.h>

#include <random>

#include "tests/support/v7_words.h"
#include "v7/geometry/line.h"

using v7words::Words;

namespace {

const Words kLine = v7words::line({.level = 5}, {0, 0, 0}, {10, 0, 0});
const Words kIdLinkage = v7words::linkage(0x7D2F, {7, 0});

struct Reading {
  // Declared before the elements, so it is destroyed after them. The reader gets it by reference
  // and registers ids in it.
  MsV7Database file;
  std::vector<std::unique_ptr<MsV7Element>> elements;

  explicit Reading(std::span<const std::uint8_t> image) {
    MsV7ElementReader reader(image, file, MsV7Database::Load::Everything);
    while (auto element = reader.readNextElement()) elements.push_back(std::move(element));
  }
  // The bytes are a temporary that lives until the other constructor has returned, which is enough
  // because that one reads all elements before it ends.
  explicit Reading(const V7Design& design) : Reading(std::span<const std::uint8_t>(design.bytes())) {}

  // Types and children of all elements: "9 3 12(3 3 12(3))".
  std::string outline() const {
    std::string text;
    // Outlines of whole designs begin with 9, the type of the file header, which the reader
    // returns like other elements.
    for (const auto& element : elements) text += (text.empty() ? "" : " ") + outline(*element);
    return text;
  }
  static std::string outline(const MsV7Element& element) {
    std::string text = std::to_string(element.getType());
    for (std::size_t i = 0; i < element.getChildCount(); ++i) {
      text += (i ? " " : "(") + outline(*element.getChild(i));
    }
    return element.getChildCount() ? text + ")" : text;
  }
};

}  // namespace

TEST(V7ElementReader, ComponentsGoToTheElementTheyFollow) {
  const Words inner = v7words::complex(12, {}, {kLine, kLine});
  V7Design design;
  design.add(v7words::complex(14, {}, {kLine, inner, kLine}, {kIdLinkage})).add(kLine).add(inner);
  const Reading reading(design);
  EXPECT_EQ(reading.outline(), "9 14(3 12(3 3) 3) 3 12(3 3)");
  // Components are counted at all depths: two lines and a chain directly below, and two more lines
  // within that chain.
  EXPECT_EQ(reading.elements[1]->getComponentCount(), 5u);
  EXPECT_EQ(reading.file.findElementById(7), reading.elements[1].get());
}

TEST(V7ElementReader, WhatCannotBeReadCostsItself) {
  const Words unknown = v7words::plainElement(99, 3, {1, 2, 3});
  // The second word tells how many words follow it, so 14 stands for 16 in all. The length itself
  // is consistent here; it is the content that is missing.
  const Words tooShort{0x0305, 14, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0};  // a line without display header
  Words endsInBody = kLine;
  endsInBody.resize(20);
  // 20 words less the first two, so that the length fits the shortened element and the reader
  // finds the next one.
  endsInBody[1] = 18;
  struct Case {
    std::vector<Words> elements;
    const char* outline;
  };
  // In each case something readable stands next to the damage and must survive. A header that
  // cannot be read takes its components along, and a deleted chain within a chain takes its own
  // lines but not the line behind it.
  for (const Case& c : {
           Case{{unknown, kLine}, "9 3"},
           Case{{tooShort, kLine}, "9 3"},
           Case{{endsInBody, kLine}, "9 3"},
           Case{{v7words::component(kLine), kLine}, "9 3"},  // without an element that it belongs to
           Case{{v7words::complex(12, {}, {unknown, kLine, tooShort, endsInBody}), kLine}, "9 12(3) 3"},
           Case{{v7words::complex(99, {}, {kLine}), kLine}, "9 3"},
           Case{{v7words::complex(12, {}, {kLine, v7words::deleted(v7words::complex(12, {}, {kLine, kLine})), kLine})},
                "9 12(3 3)"},
       }) {
    V7Design design;
    for (const Words& element : c.elements) design.add(element);
    EXPECT_EQ(Reading(design).outline(), c.outline);
  }
}

TEST(V7ElementReader, WrongLengthsOfComplexElementsEndWithTheirComponents) {
  for (int change : {+30, +20000}) {
    Words chain = v7words::complex(12, {}, {kLine, kLine});
    // Word 18 holds the length of the whole complex element. The first change claims a little too
    // much, the second far more than the design has; in both cases the following line, not marked
    // as a component, ends the chain.
    chain[18] = static_cast<std::uint16_t>(chain[18] + change);
    EXPECT_EQ(Reading(V7Design().add(chain).add(kLine)).outline(), "9 12(3 3) 3");
    EXPECT_EQ(Reading(V7Design().add(chain)).outline(), "9 12(3 3)");  // the end mark closes it too
  }
}

TEST(V7ElementReader, OnlyADesignThatEndsWithinAnElementIsCutOff) {
  Words chain = v7words::complex(12, {}, {kLine, kLine});
  chain[18] += 30;  // another component
  const std::vector<std::uint8_t> whole = V7Design().add(kLine).withoutEnd().bytes();
  const std::span<const std::uint8_t> bytes = whole;
  // The end mark is missing here, but the bytes stop exactly behind an element, which does not
  // count as a loss. One word less, and the last line is incomplete.
  EXPECT_FALSE(Reading(bytes).file.readLosses().isCutOff);
  EXPECT_TRUE(Reading(bytes.first(bytes.size() - 2)).file.readLosses().isCutOff);
  EXPECT_TRUE(Reading(V7Design().add(chain).withoutEnd()).file.readLosses().isCutOff);
}

TEST(V7ElementReader, EndlessNestingStopsSomewhere) {
  V7Design design;
  Words header = v7words::complex(12, {}, {});
  // Every header claims 60000 words, so each one that follows lies within the one before and the
  // nesting gets one level deeper with each. The reader must give up at some depth, which shows in
  // a count below 5000.
  header[18] = 60000;
  design.add(header);
  for (int i = 0; i < 5000; ++i) design.add(v7words::component(header));
  EXPECT_LT(Reading(design).elements.back()->getComponentCount(), 5000u);
}

TEST(V7ElementReader, LinkageThatIsDamagedCostsItself) {
  const Words broken = v7words::linkage(0x51A9, {400, 0, 1, 2});  // tells more words than it has
  V7Design design;
  // The good linkage stands behind the broken one on purpose: the id must be found although the
  // length in front of it points far past the end of the element.
  design.add(v7words::element(3, {}, Words(8, 0), {broken, kIdLinkage}));
  const Reading reading(design);
  ASSERT_EQ(reading.elements.size(), 2u);
  EXPECT_EQ(reading.file.findElementById(7), reading.elements[1].get());
}

TEST(V7ElementReader, EveryCutAndEveryChangedWordEndsWell) {
  V7Design design;
  const Words line = v7words::line({.level = 5}, {0, 0, 0}, {10.5, 0, 0}, v7words::Fractions::Written);
  design.add(v7words::complex(14, {}, {line, v7words::complex(12, {}, {kLine, line}), kLine}, {kIdLinkage}));
  design.add(v7words::plainElement(66, 6, Words(423, 0))).add(v7words::plainElement(10, 0, {1, 2, 3})).add(line);
  const std::vector<std::uint8_t> whole = design.bytes();
  const std::size_t count = Reading(whole).elements.size();
  // Cuts begin behind the 1536 bytes of the header. A shorter design may lose elements but must
  // not yield more than the whole one.
  for (std::size_t length = 1536; length < whole.size(); ++length) {
    // A copy of its own lets the sanitizers see a read behind the end.
    EXPECT_LE(
        Reading(std::vector<std::uint8_t>(whole.begin(), whole.begin() + static_cast<long>(length))).elements.size(),
        count);
  }
  // The fixed seed gives the same changes in each run, so a failure can be repeated.
  std::mt19937 random(7);
  for (int i = 0; i < 3000; ++i) {
    std::vector<std::uint8_t> changed = whole;
    for (int j = 0; j < 3; ++j) {
      // About one byte in four becomes 0xFF, which drives lengths and flags to their extremes more
      // often than chance would. The header is left alone, so at least that one element is read.
      changed[1536 + random() % (changed.size() - 1536)] = static_cast<std::uint8_t>(random() % 4 ? random() : 0xFF);
    }
    const Reading reading(changed);
    EXPECT_GE(reading.elements.size(), 1u);
  }
}
