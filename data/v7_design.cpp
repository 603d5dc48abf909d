/*
 * Encodes design elements as 16-bit words and collects them in a V7Design, which turns them into
 * bytes at the end. The builders of single elements work out a range and a body and hand both to
 * element, which puts the headers before them, the linkages behind them and the length in last.
 * Cells and complex elements append finished elements behind their own header and then patch the
 * word that counts them. State is kept in V7Design alone: its first 768 words are the file header,
 * overwritten in place, and elements follow in the order of the add calls.
 */
#include "data/v7_design.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "platform/system/files.h"

namespace v7words {

namespace {

// The casts cut to 16 bits, so negative values come out in two's complement: -2 gives 0xFFFE here
// and 0xFFFF from high.
std::uint16_t low(std::int64_t value) { return static_cast<std::uint16_t>(value); }
std::uint16_t high(std::int64_t value) { return static_cast<std::uint16_t>(value >> 16); }

void append(Words& words, const Words& more) { words.insert(words.end(), more.begin(), more.end()); }

// Words 0 to 13; the length is filled in when the element is complete.
Words headerWords(int type, const Header& header) {
  Words words{static_cast<std::uint16_t>(type << 8 | header.level), 0};
  for (const KyGePoint3d& point : {header.low, header.high}) {
    // The offset of 2^31 makes signed coordinates sort as unsigned ones: -2147483648 is stored as
    // 0, and 0 as 0x80000000. Words 2 to 7 hold the low corner and 8 to 13 the high one, and cell
    // reads them back from there.
    for (double value : {point.x, point.y, point.z}) append(words, integer(std::llround(value) + 0x80000000LL));
  }
  return words;
}

Words withLength(Words element) {
  // The first two words are not counted, so the next element starts at this one plus its length
  // plus 2. Whatever changes the size has to come before this.
  element[1] = low(static_cast<std::int64_t>(element.size()) - 2);
  return element;
}

Words coordinates(const std::vector<KyGePoint3d>& points, bool is3D) {
  Words words;
  for (const KyGePoint3d& point : points) {
    append(words, integer(std::llround(point.x)));
    append(words, integer(std::llround(point.y)));
    if (is3D) append(words, integer(std::llround(point.z)));
  }
  return words;
}

void surround(Header& header, const std::vector<KyGePoint3d>& points, bool is3D) {
  // Needs at least one point; cell falls back to its origin for that reason.
  KyGePoint3d low = points.front();
  KyGePoint3d high = low;
  for (const KyGePoint3d& point : points) {
    low = {std::min(low.x, point.x), std::min(low.y, point.y), std::min(low.z, point.z)};
    high = {std::max(high.x, point.x), std::max(high.y, point.y), std::max(high.z, point.z)};
  }
  // A flat element stores no z, so its range takes in all that 32 bits can hold.
  if (!is3D) low.z = -2147483648.0, high.z = 2147483647.0;
  header.low = low;
  header.high = high;
}

}  // namespace

Words join(std::initializer_list<Words> parts) {
  Words words;
  for (const Words& part : parts) append(words, part);
  return words;
}

Words integer(std::int64_t value) { return {high(value), low(value)}; }
Words plainInteger(std::int64_t value) { return {low(value), high(value)}; }

Words vax(double value) {
  // Zero has no leading bit to leave out; without this case it would get the same words as 0.5.
  if (value == 0.0) return Words(4, 0);
  int exponent = 0;
  const double fraction = std::frexp(std::abs(value), &exponent);  // 0.5 up to 1
  // The fraction is at least 0.5, so its top bit is known to be set and is masked away, which
  // leaves 55 bits. A double has 53 bits of precision, so the scaling by 2^56 loses none.
  const auto bits = static_cast<std::uint64_t>(std::ldexp(fraction, 56)) & 0x7FFFFFFFFFFFFF;
  // From the top: the sign, eight bits of exponent with 128 added, the fraction. For 1.0 the
  // fraction is 0.5 and the exponent 1, so the first word is 129 << 7 or 0x4080 and the others are
  // 0. The exponent has to lie between -127 and 127 to fit its field.
  const std::uint64_t all = std::uint64_t{value < 0} << 63 | static_cast<std::uint64_t>(exponent + 128) << 55 | bits;
  return {low(all >> 48), low(all >> 32), low(all >> 16), low(all)};
}

// The first character goes into the low byte, which is written first, so the text reads in order
// in the file: "AB" becomes 0x4241. Longer text is cut at the given number of bytes, and an odd
// number is rounded up to whole words.
Words ansi(const std::string& text, std::size_t bytes) {
  Words words((bytes + 1) / 2, 0);
  for (std::size_t i = 0; i < std::min(text.size(), bytes); ++i) {
    words[i / 2] |= static_cast<std::uint16_t>(static_cast<std::uint8_t>(text[i]) << (i % 2 ? 8 : 0));
  }
  return words;
}

// Three characters share a word as digits of base 40, and blanks fill up the last word: "DOOR"
// gives 4 * 1600 + 15 * 40 + 15 = 7015 and then 18 * 1600 = 28800. The text may hold only
// characters of the alphabet, so no lower case.
Words radix50(const std::string& text) {
  static const std::string alphabet = " ABCDEFGHIJKLMNOPQRSTUVWXYZ$._0123456789";
  Words words((text.size() + 2) / 3, 0);
  for (std::size_t i = 0; i < 3 * words.size(); ++i) {
    const std::size_t code = i < text.size() ? alphabet.find(text[i]) : 0;
    words[i / 3] = static_cast<std::uint16_t>(words[i / 3] * 40 + code);
  }
  return words;
}

Words linkage(std::uint16_t id, const Words& data) {
  if (data.size() >= 254) throw std::invalid_argument("a linkage of that size needs another kind of head");
  // The low byte of the head counts the words behind it, the id among them: two words of data give
  // 0x1003.
  return join({{static_cast<std::uint16_t>(0x1000 | (data.size() + 1)), id}, data});
}

Words element(int type, const Header& header, const Words& body, const std::vector<Words>& linkages) {
  Words words = headerWords(type, header);
  // The bit 0x0800 says that linkages follow the body; ForeignWriter looks for them only where it
  // is set.
  const int properties = header.properties | header.elementClass | (linkages.empty() ? 0 : 0x0800);
  // Words 14 to 17. Word 15 counts from word 16 to the end of the body, hence the 2: a flat line
  // has 8 words of body, so it holds 10 and linkages start at word 26.
  append(words, {low(header.group), low(static_cast<int>(body.size()) + 2), low(properties),
                 low(header.style | header.weight << 3 | header.color << 8)});
  append(words, body);
  for (const Words& linkage : linkages) append(words, linkage);
  return withLength(words);
}

Words withLinkages(Words element, const std::vector<Words>& linkages) {
  // Word 15 points behind the body even when there were no linkages, so only this bit and the
  // length have to change. The new linkages go behind those already there.
  element[16] |= 0x0800;
  for (const Words& linkage : linkages) append(element, linkage);
  return withLength(element);
}

Words plainElement(int type, int level, const Words& body) {
  return withLength(join({headerWords(type, {.level = level}), body}));
}

Words component(Words element) {
  // The mark lies outside the six low bits of the level, so the level survives.
  element[0] |= 0x0080;
  return element;
}

Words deleted(Words element) {
  // The mark lies above the seven bits of the type, so type and length stay readable and the
  // element can still be stepped over.
  element[0] |= 0x8000;
  return element;
}

Words line(Header header, const KyGePoint3d& start, const KyGePoint3d& end, Fractions fractions, bool is3D) {
  const std::vector<KyGePoint3d> points{start, end};
  surround(header, points, is3D);
  const Words body = coordinates(points, is3D);
  if (fractions == Fractions::None) return element(3, header, body);
  Words values;
  for (const KyGePoint3d& point : points) {
    for (int axis = 0; axis < (is3D ? 3 : 2); ++axis) {
      const double value = axis == 0 ? point.x : axis == 1 ? point.y : point.z;
      // Rounding leaves between -0.5 and 0.5 of a unit, which is scaled to a signed 16-bit value:
      // 0.25 gives 8191.75, and with 0.5 added it is cut to 8192.
      values.push_back(low(static_cast<std::int64_t>((value - std::round(value)) * 32767 + 0.5)));
    }
  }
  std::uint16_t check = 0;
  // An exclusive or over the body and the fractions, so a coordinate word that is changed later no
  // longer agrees with it.
  for (std::uint16_t word : join({body, values})) check ^= word;
  return element(3, header, body,
                 {linkage(0x51A9, join({{low(static_cast<std::int64_t>(values.size())), check}, values}))});
}

Words lineString(Header header, const std::vector<KyGePoint3d>& points, bool is3D) {
  surround(header, points, is3D);
  return element(4, header, join({{low(static_cast<std::int64_t>(points.size()))}, coordinates(points, is3D)}));
}

Words shape(Header header, std::vector<KyGePoint3d> points, bool is3D) {
  // Four corners are stored as five points, while a list that is closed already stays as it is.
  // The list must not be empty.
  if (!points.front().isEqualTo(points.back())) points.push_back(points.front());
  Words words = lineString(header, points, is3D);
  // A shape has the same body as a line string, so it is enough to swap the type in the upper byte
  // and keep the lower one with the level.
  words[0] = static_cast<std::uint16_t>((words[0] & 0xFF) | 6 << 8);
  return words;
}

Words arc(Header header, const KyGePoint3d& center, double radius, double startAngle, double sweepAngle) {
  // The range is that of the whole circle, whatever part of it is swept.
  surround(header, {center - KyGeVector3d{radius, radius, 0}, center + KyGeVector3d{radius, radius, 0}}, false);
  // Angles are counted in 360000ths of a degree. The sweep is a magnitude with its sign in the top
  // bit, not two's complement: -90 gives 32400000 | 0x80000000.
  const auto sweep = std::llround(std::abs(sweepAngle) * 360000) | (sweepAngle < 0 ? 0x80000000LL : 0);
  return element(16, header,
                 join({integer(std::llround(startAngle * 360000)), integer(sweep), vax(radius), vax(radius), integer(0),
                       vax(center.x), vax(center.y)}));
}

Words ellipse(Header header, const KyGePoint3d& center, double primary, double secondary, double rotation) {
  // The larger half axis serves in both directions, so the range holds the ellipse at any
  // rotation.
  const double reach = std::max(primary, secondary);
  surround(header, {center - KyGeVector3d{reach, reach, 0}, center + KyGeVector3d{reach, reach, 0}}, false);
  return element(
      15, header,
      join({vax(primary), vax(secondary), integer(std::llround(rotation * 360000)), vax(center.x), vax(center.y)}));
}

Words text(Header header, const KyGePoint3d& lowerLeft, double height, const std::string& characters, double rotation,
           const std::vector<Words>& linkages) {
  // Estimates the width as one height for each character and one to spare: "Study" at 3e5 reaches
  // 1.8e6.
  const double reach = height * static_cast<double>(characters.size() + 1);
  surround(header, {lowerLeft, lowerLeft + KyGeVector3d{reach, height, 0}}, false);
  constexpr int kStandardFont = 3, kLeftBottom = 2;
  // A height of 3e5 is stored as 50000000, and the same value goes in twice.
  const Words size = integer(std::llround(height * 1000 / 6));
  return element(17, header,
                 join({{kStandardFont | kLeftBottom << 8},
                       size,
                       size,
                       integer(std::llround(rotation * 360000)),
                       integer(std::llround(lowerLeft.x)),
                       integer(std::llround(lowerLeft.y)),
                       {static_cast<std::uint16_t>(characters.size())},
                       ansi(characters, characters.size())}),
                 linkages);
}

Words cell(Header header, const std::string& name, const KyGePoint3d& origin, const std::vector<Words>& components,
           const std::vector<Words>& linkages) {
  // Flipping the top bit undoes the offset that headerWords added.
  auto rangeOf = [](const Words& part, std::size_t word) {  // of the header, without its offset
    return static_cast<std::int32_t>((part[word] << 16 | part[word + 1]) ^ 0x80000000);
  };
  // Words 2 and 8 begin the low and the high corner of a part; x and y are read from each, two
  // words apiece.
  std::vector<KyGePoint3d> corners;
  for (const Words& part : components)
    for (std::size_t word : {std::size_t{2}, std::size_t{8}})
      corners.push_back({double(rangeOf(part, word)), double(rangeOf(part, word + 2)), 0});
  if (corners.empty()) corners.push_back(origin);
  surround(header, corners, false);

  const Words one = integer(214748), zero = integer(0);
  auto relative = [](double value, double start) { return integer(std::llround(value - start)); };
  Words encoded = radix50(name);
  // There is room for two words, so six characters: a longer name is cut, and a shorter one gets
  // zero words, which are blanks in this code.
  encoded.resize(2);
  Words words = element(2, header,
                        join({{0},
                              encoded,
                              {1, 1, 0, 0, 0},
                              relative(header.low.x, origin.x),
                              relative(header.low.y, origin.y),
                              relative(header.high.x, origin.x),
                              relative(header.high.y, origin.y),
                              one,
                              zero,
                              zero,
                              one,
                              relative(origin.x, 0),
                              relative(origin.y, 0)}),
                        linkages);
  for (const Words& part : components) append(words, component(part));
  // Word 18 counts what stands behind it, components included, while word 1 keeps the length of
  // the cell header alone. It can therefore be set only after the last component.
  words[18] = low(static_cast<std::int64_t>(words.size()) - 19);
  return words;
}

Words levelNames(const std::vector<std::pair<int, std::string>>& names) {
  constexpr std::size_t kLeastWords = 437;
  Words words = plainElement(66, 6, {0, 0, 0x0200, 0, 0, 0, static_cast<std::uint16_t>(names.size())});
  // An entry takes 52 words: the level, 34 bytes of name, 66 more bytes and a closing word. Names
  // longer than 34 bytes are cut.
  for (const auto& [level, name] : names) append(words, join({{low(level)}, ansi(name, 34), ansi("", 66), {0}}));
  // The 21 words before the names and 52 for each of eight make 437. Shorter tables are filled up
  // with zeros: six names take 333 words.
  words.resize(std::max(words.size(), kLeastWords));
  // Counts the words behind word 15, the filling among them, so it comes after the resize.
  words[15] = low(static_cast<std::int64_t>(words.size()) - 16);
  return withLength(words);
}

Words complex(int type, const Header& header, const std::vector<Words>& components,
              const std::vector<Words>& linkages) {
  Words words = element(type, header, {0, 0, 0, 0, 0, 0}, linkages);
  // A body of six words has made element store 8 here. With 4 the linkages begin at word 20, so
  // the four zero words count as their first block, which linkageWords steps over by its case for
  // a count of 0.
  if (!linkages.empty()) words[15] = 4;  // the zero words before the linkages
  for (const Words& part : components) append(words, component(part));
  words[18] = low(static_cast<std::int64_t>(words.size()) - 19);
  words[19] = low(static_cast<std::int64_t>(components.size()));
  return words;
}

}  // namespace v7words

using v7words::join;
using v7words::Words;

V7Design::V7Design(bool is3D, const Units& units) : m_words(768, 0) {
  m_words[0] = static_cast<std::uint16_t>(9 << 8 | 8 | (is3D ? 0xC0 : 0));
  // The file header is counted like an element, 768 words less two.
  m_words[1] = 766;
  setHeaderWords(38, v7words::integer(1000));
  const Words zero = v7words::vax(0);
  const Words one = v7words::vax(1);
  const Words identity =
      is3D ? join({one, zero, zero, zero, one, zero, zero, zero, one}) : join({one, zero, zero, one});
  for (std::size_t view = 0; view < 8; ++view) {
    // Offsets are in bytes: the eight views lie 118 apart, the last from 872 to 990. A 3D matrix
    // takes 72 bytes from 34 on, so it ends at 106 and stays within its view.
    const std::size_t start = 46 + 118 * view;
    setHeaderWords(start, {static_cast<std::uint16_t>(view == 0 ? 0xB2DC : 0xB25C), 0xFFFF, 0xFFFF, 0xFFFF, 0xFFFF});
    setHeaderWords(start + 34, identity);
  }
  setHeaderWords(1112, join({v7words::integer(units.subPerMaster), v7words::integer(units.uorPerSub),
                             v7words::ansi(units.master, 2), v7words::ansi(units.sub, 2)}));
  setHeaderWords(1206, {1, 0x38C1});  // active level 1, decimal readout
  setHeaderWords(1214, {static_cast<std::uint16_t>(is3D ? 0x40 : 0)});
  setWholeRange();
}

V7Design& V7Design::setWholeRange() {
  constexpr double kLowest = -2147483648.0, kHighest = 2147483647.0;
  return setRange({kLowest, kLowest, kLowest}, {kHighest, kHighest, kHighest});
}

V7Design& V7Design::setRange(const KyGePoint3d& low, const KyGePoint3d& high) {
  auto corner = [](const KyGePoint3d& point) {
    return join({v7words::integer(std::llround(point.x)), v7words::integer(std::llround(point.y)),
                 v7words::integer(std::llround(point.z))});
  };
  // Unlike the ranges of elements, these corners are stored as plain signed numbers without an
  // offset.
  return setHeaderWords(1216, join({corner(low), corner(high)}));
}

V7Design& V7Design::add(const Words& element) {
  // The range in the file header does not grow with the element; a caller who wants a narrower one
  // than the whole plane uses setRange.
  m_words.insert(m_words.end(), element.begin(), element.end());
  return *this;
}

V7Design& V7Design::setHeaderWords(std::size_t byteOffset, const Words& words) {
  // Half the offset is the index, so the offset has to be even. Words are overwritten and none
  // inserted, so they must fit into what is there.
  std::copy(words.begin(), words.end(), m_words.begin() + static_cast<std::ptrdiff_t>(byteOffset / 2));
  return *this;
}

std::vector<std::uint8_t> V7Design::bytes() const {
  std::vector<std::uint8_t> bytes;
  bytes.reserve(2 * m_words.size() + 2);
  for (std::uint16_t word : m_words) {
    // The low byte goes first whatever the byte order of the machine.
    bytes.push_back(static_cast<std::uint8_t>(word));
    bytes.push_back(static_cast<std::uint8_t>(word >> 8));
  }
  // The end mark is added to the copy and not to m_words, so elements can still be added after a
  // save.
  if (m_hasEnd) bytes.insert(bytes.end(), {0xFF, 0xFF});
  return bytes;
}

void V7Design::save(const KyString& path) const {
  if (!writeWholeFile(path, bytes())) throw std::runtime_error("cannot write a design for a test");
}
