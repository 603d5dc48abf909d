// Design files with damage in elements of every kind: what is whole arrives, and nothing worse happens. The environment
// variable DAMAGE asks for more runs than the usual ones, each with a seed of its own.
#include <cstdlib>
#include <random>

#include "platform/system/files.h"
#include "tests/support/images.h"
#include "tests/support/own_support_folder.h"
#include "tests/support/rich_drawing.h"
#include "tests/support/v7_cells.h"
#include "tests/support/v7_dimension.h"
#include "tests/support/v7_export.h"
#include "v7/element/factories.h"

using v7words::join;
using v7words::Words;

namespace {

// Appends the linkage and keeps two header words in step with it. Word 1 holds the count of words
// behind the first two, so 28 words plus 4 of linkage give 30. Bit 0x0800 of word 16 says that
// linkages follow the body. The element must already have its first 17 words.
void addLinkage(Words& element, const Words& linkage) {
  element.insert(element.end(), linkage.begin(), linkage.end());
  element[1] = static_cast<std::uint16_t>(element.size() - 2);
  element[16] |= 0x0800;
}

// Elements that no export writes, above those of the drawing.
std::vector<Words> foreignElements(bool is3D) {
  // The line carries this id and the first point of every dimension below refers to it, so damage
  // to the line could cost the dimensions too.
  constexpr std::uint16_t kId = 7000;
  const auto at = [](double x, double y) { return KyGePoint3d{x * 1e4, (200 + y) * 1e4, 0}; };
  std::vector<Words> elements{v7words::line({.level = 3, .color = 5}, at(1, 0), at(9, 7), {}, is3D)};
  addLinkage(elements.back(), v7words::linkage(0x7D2F, v7words::plainInteger(kId)));
  elements.push_back(v7words::shape({.level = 4}, {at(40, 0), at(50, 0), at(50, 9)}, is3D));
  addLinkage(elements.back(),
             v7words::linkage(0x7D28, join({v7words::plainInteger(0x5), v7words::vax(5e3), v7words::vax(8e3)})));
  elements.push_back(v7words::lineString({}, {at(20, 0), at(21, 1), at(22, 0), at(23, 1), at(24, 0), at(25, 1)}, is3D));
  // The type stands in the high byte of word 0 and the level in the low one, so the six points of
  // the line string are kept and now belong to type 11.
  elements.back()[0] = 11 << 8 | 4;  // a curve
  double x = 60;
  // Eleven kinds, 20 apart from x = 60: the last one begins at 260, clear of the cells from 282
  // on.
  for (const int kind : {1, 4, 5, 6, 11, 12, 13, 16, 19, 52, 53}) {
    v7words::Dimension dimension{
        .kind = kind, .points = {{at(x, 0), 10000}, {at(x + 5, 0)}, {at(x + 5, 5)}}, .is3D = is3D};
    dimension.points[0].association = {kId, 0, 0, 1, 2, 0x0100};
    // The length is given because the text holds a zero byte, at which a plain literal would end
    // after 7 characters.
    dimension.texts = std::string("about *\0", 8);
    dimension.points[1].textOffset = 0;
    dimension.blocks = {{0x0302, '<'}, {0x0402, '>'}};
    elements.push_back(dimension.words({.level = 5}));
    x += 20;
  }
  const Words inner =
      v7words::cell({}, {"INNER", at(283, 1), {}, is3D}, {v7words::line({}, at(283, 1), at(284, 5), {}, is3D)});
  elements.push_back(v7words::cell({}, {"OUTER", at(282, 0), {}, is3D}, {inner}));
  elements.push_back(
      v7words::sharedCell({}, {"DOOR", at(302, 0), {}, is3D}, 0, {v7words::clip({{0, 0}, {1, 0}, {1, 3}, {0, 0}})}));
  return elements;
}

// A test builds its bytes with everyKind, finds with elementsOf where to aim, and learns from
// importedFrom how much an import still brings.
class DamagedDesign : public V7Export {
 protected:
  DamagedDesign() {
    useOwnSupportFolder(folder());
    loadImageModule();
  }
  // The end mark has to stay last, so it is taken off, the foreign elements are added with the low
  // byte of each word first, and the mark is put back.
  Bytes everyKind(bool is3D) {
    Drawing source;
    fillWithEveryKind(source, {});
    // The export is not told the dimension. This line, which rises to z = 1, is the one difference
    // between the two sources.
    if (is3D) source.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{0, 0, 1}));
    EXPECT_EQ(DGNExport(target().c_str(), {}, &source.database, nullptr, false), Status::Ok);
    Bytes bytes;
    EXPECT_TRUE(readWholeFile(target(), bytes));
    bytes.resize(bytes.size() - 2);  // the end mark
    for (const Words& element : foreignElements(is3D)) {
      for (const std::uint16_t word : element) {
        bytes.push_back(static_cast<std::uint8_t>(word));
        bytes.push_back(static_cast<std::uint8_t>(word >> 8));
      }
    }
    bytes.insert(bytes.end(), {0xFF, 0xFF});
    return bytes;
  }
  struct Element {
    std::size_t start, size;
    int type;
  };
  // Bytes 2 and 3 count the words behind the first two, so a count of 16 makes 36 bytes. The step
  // uses the element just found and is at least 4, so the loop ends. The 2 bytes of the end mark
  // are too few to begin another element. Expects undamaged bytes.
  static std::vector<Element> elementsOf(const Bytes& bytes) {  // components too
    std::vector<Element> found;
    for (std::size_t at = 0; at + 4 <= bytes.size(); at += found.back().size) {
      found.push_back({at, 4 + 2 * std::size_t{bytes[at + 2] + 256u * bytes[at + 3]}, bytes[at + 1] & 0x7F});
    }
    return found;
  }
  std::size_t importedFrom(const Bytes& bytes) {
    EXPECT_TRUE(writeWholeFile(path(L"damaged.dgn"), bytes));
    Drawing arrived;
    (void)importFile(path(L"damaged.dgn"), arrived);  // a status is as good as a drawing
    return entitiesOf(arrived.database.modelSpaceId()).size();
  }
  // Seeds start at 0, so DAMAGE=500 repeats the usual runs first. Text that is no number gives 0
  // runs.
  static int runs(int usual) {
    const char* wanted = std::getenv("DAMAGE");
    return wanted ? std::atoi(wanted) : usual;
  }
};

}  // namespace

TEST_F(DamagedDesign, EndsWellWhateverIsChangedOrCut) {
  for (const bool is3D : {false, true}) {
    const Bytes whole = everyKind(is3D);
    const std::vector<Element> elements = elementsOf(whole);
    for (int run = 0; run < runs(20); ++run) {
      // The run number is the seed, so a reported run can be repeated exactly.
      std::mt19937 random(static_cast<unsigned>(run));
      Bytes changed = whole;
      for (int change = 0; change < 8; ++change) {
        const Element& element = elements[random() % elements.size()];
        const std::uint8_t values[] = {0, 1, 0x7F, 0x80, 0xFF, static_cast<std::uint8_t>(random())};
        // Aims at the first 200 bytes, so that long elements too are hit in their header and the
        // beginning of their body.
        const std::size_t at = element.start + random() % std::min<std::size_t>(element.size, 200);
        changed[at] = values[random() % 6];
      }
      // Runs 0, 8 and 16 of the usual 20 also lose their end, but keep the 1536 bytes of the file
      // header.
      if (run % 8 == 0) changed.resize(1536 + random() % (changed.size() - 1536));
      (void)importedFrom(changed);
      if (HasFailure()) FAIL() << "in run " << run;
    }
  }
}

TEST_F(DamagedDesign, ADamagedBodyCostsNoOtherElement) {
  const Bytes whole = everyKind(false);
  const std::size_t all = importedFrom(whole);
  const std::vector<Element> elements = elementsOf(whole);
  for (int run = 0; run < runs(20); ++run) {
    std::mt19937 random(static_cast<unsigned>(run));
    Bytes changed = whole;
    const Element& element = elements[random() % elements.size()];
    // References need their definition, and the dimensions are tied to a line.
    const bool hasOthers = element.type == v7::type::kSharedCellDef || element.type == v7::type::kLine;
    if (!v7::is(element.type, MsElementTrait::Drawn) || hasOthers) continue;
    // The 18 words of the header and the first word of the body, 36 + 2 bytes. The word count in
    // bytes 2 and 3 stays whole, so the next element can still be found.
    constexpr std::size_t kBody = 38;  // behind the lengths
    // The size is tested first because the difference below is unsigned and also serves as a
    // divisor.
    for (int change = 0; change < 8 && element.size > kBody; ++change) {
      changed[element.start + kBody + random() % (element.size - kBody)] = static_cast<std::uint8_t>(random());
    }
    constexpr std::size_t kMostOfOneElement = 4;  // a chain of dimensions, or an outline with its hatch
    // Added on the left, since all - 4 would wrap around for fewer than 4 entities. With 100
    // entities, 96 must still arrive.
    EXPECT_GE(importedFrom(changed) + kMostOfOneElement, all) << "run " << run << ", type " << element.type;
  }
}
