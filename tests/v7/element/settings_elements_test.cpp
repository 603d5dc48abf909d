// The elements that hold a file's settings: header, sub-header, control blocks, colours, names.
#include <gtest/gtest.h>

#include "core/values/byte_stream.h"
#include "tests/support/v7_words.h"
#include "v7/element/application.h"
#include "v7/file/control_blocks.h"
#include "v7/file/file_header.h"
#include "v7/file/levels.h"

using v7words::join;
using v7words::Words;

namespace {

// The file header is the first 1536 bytes, 768 words. The bytes are copied as they lie, so the
// words come out right on a machine that stores the low byte first.
Words headerWords(const V7Design& design) {
  const std::vector<std::uint8_t> bytes = design.bytes();
  Words words(768);
  std::memcpy(words.data(), bytes.data(), 1536);
  return words;
}

}  // namespace

TEST(V7FileHeader, ComesBackWordForWordExceptWhatNobodyReads) {
  for (bool is3D : {false, true}) {
    V7Design design(is3D);
    Words words = headerWords(design);
    // Every byte that is neither a floating-point value nor fixed by the format gets a value of its own.
    for (std::size_t i : {21, 28, 553, 561, 594, 601, 606, 632, 640, 645, 651, 652, 681, 718, 724, 742}) {
      words[i] = static_cast<std::uint16_t>(0x1100 + i);
    }
    // These four words are not kept on reading. Three are written as 0, and word 766 is set anew
    // from the dimension, to 4 or 70.
    words[22] = words[700] = words[766] = words[767] = 0xABCD;
    MsV7DgnFileHeader header;
    readWords(words, header);
    EXPECT_EQ(header.is3D(), is3D);
    words[22] = words[700] = words[767] = 0;
    words[766] = is3D ? 70 : 4;
    EXPECT_EQ(writeWords(header), words);
  }
}

// Word 607 is cleared to show that it has no say in the dimension.
TEST(V7FileHeader, FirstByteDecidesTheDimension) {
  Words words = headerWords(V7Design(true));
  words[607] = 0;
  MsV7DgnFileHeader header;
  readWords(words, header);
  EXPECT_TRUE(header.is3D());
  // Both bytes are 9, so the first byte is 9 in whichever order they are stored, and the header is
  // refused.
  words[0] = 0x0909;
  const std::vector<std::uint8_t> bytes = toBytes(words);
  MsByteStream stream(MsByteStream::Read, bytes);
  EXPECT_EQ(header.read(stream), Status::NothingMade);
}

// The codes are 0 and the powers of two up to 32, the latter also with 128 added except for 128
// itself. One header takes them in turn, so setting a code must clear the one before.
TEST(V7FileHeader, ReadoutCodesSurvive) {
  MsV7DgnFileHeader header;
  for (std::uint32_t code : {0, 1, 2, 4, 8, 16, 32, 129, 130, 132, 136, 144, 160}) {
    header.setLinearReadout(code);
    EXPECT_EQ(header.getLinearReadout(), code);
    EXPECT_EQ(header.isDecimalReadout(), code == 0 || code > 128);
  }
  header.setLinearReadout(192);  // no such code
  // 192 is 128 + 64, and 64 is not among the codes, so the setter falls back to 128 + 8.
  EXPECT_EQ(header.getLinearReadout(), 136u);
}

// A unit is a fraction that tells how many of it make a metre: 10000 / 3048 feet. With 12
// sub-units to the master the numerator grows to 120000. An unknown name is kept as text but
// counts as metric with numerator 1.
TEST(V7FileHeader, UnitsAreKnownByName) {
  MsV7DgnFileHeader header;
  header.setMasterUnitName(L"FT");
  header.setSubUnitsPerMaster(12);
  MsV7Unit master;
  MsV7Unit sub;
  header.getUnitDefinitions(master, sub);
  EXPECT_EQ(master.numerator, 10000);
  EXPECT_EQ(master.denominator, 3048);
  EXPECT_EQ(sub.numerator, 120000);
  EXPECT_EQ(sub.system, MsV7Unit::kEnglish);
  header.setMasterUnitName(L"x");
  header.getUnitDefinitions(master, sub);
  EXPECT_EQ(master.numerator, 1);
  EXPECT_EQ(master.system, MsV7Unit::kMetric);
  EXPECT_EQ(header.getMasterUnitName(), L"x");
}

// The block is a copy, so changes to it reach the header through setView alone. Replace takes over
// the levels of the block, while Keep leaves those that the view had.
TEST(V7FileHeader, LevelsAreOffWhenNoViewThatIsOnShowsThem) {
  MsV7DgnFileHeader header;
  MsV7ViewBlock view = *header.getView(1);
  view.levels.set(63, false);
  view.setOn(true);
  header.setView(1, view, MsV7DgnFileHeader::Levels::Replace);
  EXPECT_FALSE(header.isLevelOffInAllViews(63));  // view 0 shows it
  view.setOn(false);
  // View 0 is now off, so the level it still shows no longer matters, and view 1, which is on,
  // hides level 63.
  header.setView(0, view, MsV7DgnFileHeader::Levels::Keep);
  EXPECT_TRUE(header.isLevelOffInAllViews(63));
  EXPECT_EQ(header.firstViewOn(), header.getView(1));
  header.setLevelDisplay(63, true);
  EXPECT_FALSE(header.isLevelOffInAllViews(63));
  // Levels end at 63, and a number beyond them is not reported as off. Views run from 0 to 7, so
  // view 8 gives null.
  EXPECT_FALSE(header.isLevelOffInAllViews(64));
  EXPECT_EQ(header.getView(8), nullptr);
}

// Axes are stored with unit length, so {0, 2, 0} comes back as {0, 1, 0}. Parallel axes are not
// taken: the x axis is then zero, even though valid axes were set before.
TEST(V7SubHeader, AxesMustBePerpendicular) {
  for (bool is3D : {false, true}) {
    MsV7DgnFileSubHeader written(is3D);
    written.setOrigin({1, -2, 3});
    written.setAxes({0, 2, 0}, {-5, 0, 0});
    const Words words = writeWords(written);
    ASSERT_EQ(words.size(), 768u);
    MsV7DgnFileSubHeader read(is3D);
    readWords(words, read);
    KyGeVector3d x;
    KyGeVector3d y;
    read.getAxes(x, y);
    EXPECT_TRUE(x.isEqualTo({0, 1, 0}));
    EXPECT_TRUE(y.isEqualTo({-1, 0, 0}));
    EXPECT_EQ(read.getOrigin().y, -2);
    read.setAxes({1, 1, 0}, {-1, -1, 0});
    read.getAxes(x, y);
    EXPECT_TRUE(x.isZeroLength());
  }
}

// A second 0 is dropped, while the 7 may stand twice and is found at its first place. Asking for
// 9, which is missing, gives 9 itself and not the length of the list.
TEST(V7UpdateSequence, ComesBackWithItsEntries) {
  MsV7UpdateSequence written;
  for (std::uint32_t number : {0, 0, 5, 7, 7}) written.append(number);
  const Words words = writeWords(written);
  EXPECT_EQ(words.size(), 20u + 133);
  MsV7UpdateSequence read;
  readWords(words, read);
  EXPECT_EQ(read.numbers(), (std::vector<std::uint32_t>{0, 5, 7, 7}));
  EXPECT_TRUE(read.getFlag());
  EXPECT_EQ(read.indexOf(7), 2u);
  EXPECT_EQ(read.indexOf(9), 9u);

  Words oldBlock = words;  // files that tell no block size hold no body
  oldBlock[15] = 0;
  MsV7UpdateSequence empty;
  readWords(oldBlock, empty);
  EXPECT_TRUE(empty.numbers().empty());
}

TEST(V7UpdateSequence, MarksFindTheirPlace) {
  constexpr std::uint32_t rasters = MsV7UpdateSequence::kRasters;
  struct Case {
    std::vector<std::uint32_t> appended, stored;
    bool flag;
  };
  // If the list has a 0, the raster mark does not stay among the numbers and the flag alone tells
  // where it was: true when it came first, false when it came after 3. Without a 0 the mark stays,
  // but just once.
  for (const Case& c : {Case{{rasters, 0, 3, 0}, {0, 3}, true}, Case{{0, 3, rasters, 0}, {0, 3}, false},
                        Case{{4, rasters, rasters}, {4, rasters}, true}}) {
    MsV7UpdateSequence sequence;
    for (std::uint32_t number : c.appended) sequence.append(number);
    // Must come before writing and before the numbers are compared, as the expected lists are
    // those after tidying.
    sequence.normalize();
    MsV7UpdateSequence read;
    readWords(writeWords(sequence), read);
    EXPECT_EQ(sequence.numbers(), c.stored);
    EXPECT_EQ(read.getFlag(), c.flag);
  }
}

TEST(V7LineStyleSettings, NumbersAreTakenInTurnWithoutZeros) {
  // Behind 32 words of lead come 18 records of 28 words, 32 + 28 * 18 = 536. The first word of
  // record i gets 10 + i.
  Words body(2 * 18 + 32 + 26 * 18, 0);
  for (int i : {0, 2, 15, 16, 17}) body[32 + 28 * static_cast<std::size_t>(i)] = static_cast<std::uint16_t>(10 + i);
  body.push_back(28);
  body.push_back(0);
  const Words words = v7words::plainElement(66, 25, join({{0, 19, 6, 0, 0x5463, 0x4C73}, body}));
  MsV7LineStyleSettings settings;
  readWords(words, settings);
  // Records 0 to 15 are given out in turn, those with 0 are passed over, and 0 is the answer once
  // they are used up. Records 16 and 17 hold the two caps and are not given out; the joint stands
  // behind the records.
  for (std::uint32_t expected : {10, 12, 25, 0, 0}) EXPECT_EQ(settings.nextLineStyle(), expected);
  EXPECT_EQ(settings.getMLineStartCapStyle(), 26u);
  EXPECT_EQ(settings.getMLineEndCapStyle(), 27u);
  EXPECT_EQ(settings.getMLineJointStyle(), 28u);
}

// Colour 255 is stored before the others, from word 19 on, with red in the low byte: 0x0201 gives
// red 1 and green 2.
TEST(V7ColorTable, BackgroundComesFirstInTheFile) {
  MsV7ColorTable table;
  Words words = writeWords(table);
  ASSERT_EQ(words.size(), 436u);
  // Word 15 counts the words from word 16 on: 436 - 16 = 420.
  EXPECT_EQ(Words(words.begin() + 14, words.begin() + 18), (Words{0, 420, 0, 0}));
  EXPECT_EQ(words.back(), 0x2020);
  words[19] = 0x0201;  // red and green of the background
  MsV7ColorTable read;
  readWords(words, read);
  EXPECT_EQ(read.getColor(255), (MsRgb{1, 2, 0}));
  EXPECT_EQ(read.getColor(6), (MsRgb{255, 127, 0}));
  EXPECT_TRUE(read.isLoaded());
  EXPECT_EQ(writeWords(read), words);
  // Any table with this word set to 1 is passed over, so the new object keeps the colours it began
  // with.
  words[18] = 1;  // colours of another kind of screen
  MsV7ColorTable kept;
  readWords(words, kept);
  EXPECT_FALSE(kept.isLoaded());
  EXPECT_EQ(kept.getColor(255), MsRgb());
}

// Covers an empty body and an odd number of words. The estimate is exact for these elements.
TEST(V7RawElement, BodyComesBack) {
  for (const Words& body : {Words{}, Words{1, 2, 3}}) {
    const Words words = v7words::plainElement(8, 0, body);
    MsV7Digitizer element;
    readWords(words, element);
    EXPECT_EQ(writeWords(element), words);
    EXPECT_EQ(element.estimateWords(), words.size());
  }
}

// Names are cut to 34 characters, so the added x is lost, and level 70 is brought down to 63, the
// highest. An entry with empty texts still counts.
TEST(V7NamedLevel, FieldsAreCutAndFilled) {
  MsV7NamedLevel written;
  const KyString longest(34, L'n');
  written.addEntry(5, longest + L"x", L"walls");
  written.addEntry(70, L"", L"");
  const Words words = writeWords(written);
  EXPECT_EQ(words.size(), 437u);
  EXPECT_EQ(words[15], 421);
  MsV7NamedLevel read;
  readWords(words, read);
  ASSERT_EQ(read.getEntryCount(), 2u);
  EXPECT_EQ(read.getEntryName(0), longest);
  EXPECT_EQ(read.getEntryDescription(0), L"walls");
  EXPECT_EQ(read.getEntryLevel(1), 63);

  Words other = words;  // a list of another kind
  // Word 19 tells the kind of list; with another kind the entries are not read at all.
  other[19] = 1;
  MsV7NamedLevel empty;
  readWords(other, empty);
  EXPECT_FALSE(empty.hasEntryList());
  EXPECT_EQ(empty.getEntryCount(), 0u);
}

// Each entry takes its characters and 5 bytes more. So 1000 + 470 + 2 * 5 = 1480 bytes, or 740
// words behind a lead of 20, fill the element to its 760 words, and a name of 471 is one byte too
// long. A number that is already present is refused, and a refused name leaves the list as it was.
TEST(V7NameMaps, TakeNamesUntilTheElementIsFull) {
  MsV7NameMaps written;
  KyString name;
  EXPECT_TRUE(written.addName(0xFFFFFFFF, KyString(1000, L'a')));
  EXPECT_FALSE(written.addName(0xFFFFFFFF, L"b"));
  EXPECT_FALSE(written.addName(3, KyString(471, L'b')));
  EXPECT_TRUE(written.addName(3, KyString(470, L'b')));
  const Words words = writeWords(written);
  EXPECT_EQ(words.size(), 760u);
  EXPECT_EQ(words[19], 1480);
  MsV7NameMaps read;
  readWords(words, read);
  EXPECT_EQ(read.getNames().size(), 2u);
  EXPECT_TRUE(read.findName(0xFFFFFFFF, name));
  EXPECT_EQ(name.length(), 1000u);
  EXPECT_FALSE(read.findName(4, name));
  EXPECT_FALSE(read.addName(5, L""));
}

TEST(V7ApplicationElements, ComeBackWordForWord) {
  // Every word gets a value of its own, except those that the format fixes or that hold numbers and texts.
  MsV7ApplicationTcb tcb;
  Words words = writeWords(tcb);
  ASSERT_EQ(words.size(), 600u);
  // As in the file header, a value made from its position shows up a field in the wrong place;
  // word 26 is the flags of view record 0.
  for (std::size_t i : {14, 26, 28, 506, 536, 538, 539, 565, 574, 580, 590}) {
    words[i] = static_cast<std::uint16_t>(0x1100 + i);
  }
  words[567] = 7;  // the angle precision
  MsV7ApplicationTcb read;
  readWords(words, read);
  EXPECT_EQ(read.getViewRecord(0)->flags, 0x1100 + 26);
  EXPECT_EQ(read.getAnglePrecisionCode(), 7);
  EXPECT_EQ(read.getViewRecord(8), nullptr);
  EXPECT_FALSE(read.isGraphic());
  EXPECT_EQ(writeWords(read), words);

  MsV7ApplicationViewport viewport;
  viewport.setViewRect(7, {{-3, 4}, {1024.9, 767.9}});
  words = writeWords(viewport);
  ASSERT_EQ(words.size(), 302u);
  MsV7ApplicationViewport again;
  readWords(words, again);
  EXPECT_EQ(again.getScreenRect().maximum.y, 768);
  EXPECT_EQ(again.getViewRect(7)->minimum.x, -3);
  // Coordinates are stored as whole numbers and the fraction is cut off: 1024.9 becomes 1024, not
  // 1025.
  EXPECT_EQ(again.getViewRect(7)->maximum.x, 1024);
  EXPECT_EQ(writeWords(again), words);
}

// The element has 766 words for 10 bytes of data as well as for 1468, so what follows the data has
// a fixed place: word 764 holds 0x0304, the low half of the number 0x01020304.
TEST(V7ApplicationInfo, PiecesKeepTheirPlaceInTheElement) {
  using Info = MsV7ApplicationInfo;
  for (std::size_t size : {10, 1468}) {
    Info written(Info::kStorage, Info::Part::Data, 0x01020304);
    written.setData(std::vector<std::uint8_t>(size, 0x77));
    Words words = writeWords(written);
    ASSERT_EQ(words.size(), 766u);
    EXPECT_EQ(words[764], 0x0304);
    Info read;
    readWords(words, read);
    EXPECT_EQ(read.getData(), written.getData());
    EXPECT_EQ(writeWords(read), words);

    // 0x7FFF is 32767 bytes, far more than the 1532 of the whole element, so reading must stop
    // with an error.
    words[25] = 0x7FFF;  // a size beyond the element
    const std::vector<std::uint8_t> bytes = toBytes(words);
    MsByteStream stream(MsByteStream::Read, bytes);
    EXPECT_EQ(Info().read(stream), Status::EndOfStream);
  }
  // A data part without data is refused when it is written.
  Info empty(Info::kStorage, Info::Part::Data);
  MsByteStream stream(MsByteStream::Write);
  EXPECT_EQ(empty.write(stream), Status::MissingObject);
  Info images;
  readWords(v7words::element(66, {.level = 20}, join({{0x5642}, Words(6), v7words::ansi("images.ini", 12)})), images);
  EXPECT_TRUE(images.isRasterApplication());
  EXPECT_EQ(images.getSettingsFileName(), L"images.ini");
}
