// Designs that no program would write: whatever stands in their elements, an import ends, and ends well.
#include <random>

#include "tests/support/v7_import.h"

using v7words::Words;

namespace {

class V7DamagedDesigns : public V7Import {};

// Every type of element, with words that are small counts, large ones, or anything.
Words anyElement(std::mt19937& random) {
  static constexpr std::uint16_t kNotable[] = {0, 1, 2, 5, 0x7FFF, 0x8000, 0xFFFF, 0x1003, 0x7D2F};
  const auto any = [&] { return static_cast<std::uint16_t>(random()); };
  Words body(random() % 120);
  for (std::uint16_t& word : body) word = random() % 2 ? kNotable[random() % std::size(kNotable)] : any();
  const int type = static_cast<int>(1 + random() % 91);

  if (random() % 4 == 0) return v7words::plainElement(type, static_cast<int>(random() % 26), body);
  const v7words::Header header{.level = static_cast<int>(random() % 26), .style = any() & 7, .elementClass = any() & 3};
  Words element = v7words::element(type, header, body);
  return random() % 4 == 0 ? v7words::component(element) : element;
}

}  // namespace

TEST_F(V7DamagedDesigns, AreImportedAsFarAsTheyMakeSense) {
  for (unsigned seed = 1; seed <= 200; ++seed) {
    std::mt19937 random(seed);
    V7Design design(seed % 2 == 0);
    for (int i = 0; i < 40; ++i) design.add(anyElement(random));
    design.add(v7words::line({}, {0, 0, 0}, {1000000, 0, 0}, v7words::Fractions::None, seed % 2 == 0));
    Drawing target;
    SCOPED_TRACE(seed);
    EXPECT_EQ(import(design, target), Status::Ok);
    EXPECT_FALSE(entitiesOf(target.database.modelSpaceId()).empty());
  }
}
