// V8 files with damage in the container and, behind a checksum that fits, in what it holds: the import ends with a
// status or with a drawing that can be saved and read again. The environment variable DAMAGE asks for another number of
// runs in each share; every run has a seed of its own.
#include <cstring>
#include <random>

#include "data/v8_design.h"
#include "platform/dgn/file/design_stream.h"
#include "platform/host/runtime/rx.h"
#include "platform/system/storage.h"
#include "tests/support/images.h"
#include "tests/support/line_style_translator.h"
#include "tests/support/own_support_folder.h"
#include "tests/support/rich_drawing.h"
#include "tests/support/v8_round_trip.h"

namespace {

constexpr int kShares = 16;  // that run side by side

// The places in a design stream where something stands that looks like a number of one kind.
template <class Number>
class Places {
 public:
  Places(const Bytes& stream, const auto& looksRight) {
    for (std::size_t at = 0; at + sizeof(Number) <= stream.size(); ++at) {
      Number value;
      std::memcpy(&value, &stream[at], sizeof value);
      if (looksRight(value)) m_places.push_back(at), m_values.push_back(value);
    }
  }
  Number any(std::mt19937& random) const { return m_values[random() % m_values.size()]; }
  void put(Bytes& stream, std::mt19937& random, std::initializer_list<Number> values) const {
    const std::size_t at = m_places[random() % m_places.size()];
    std::memcpy(&stream[at], values.begin() + random() % values.size(), sizeof(Number));
  }

 private:
  std::vector<std::size_t> m_places;
  std::vector<Number> m_values;
};

class DamagedV8Design : public V8RoundTrip, public testing::WithParamInterface<int> {
 protected:
  DamagedV8Design() {
    useOwnSupportFolder(folder());
    loadImageModule();
    fillWithEveryKind(drawing, GetParam() % 2 ? KyGeMatrix3d::rotation(1.0, {1, 2, 3}) : KyGeMatrix3d());
    EXPECT_EQ(exportDrawing(), Status::Ok);
  }

  // Calls back with the random numbers of each run. -> how many files gave a drawing.
  int importEach(int usualRuns, const std::function<void(std::mt19937&)>& writeDamaged) {
    const char* wanted = std::getenv("DAMAGE");
    int imported = 0;
    for (int run = 0; run < (wanted ? std::atoi(wanted) : usualRuns) && !HasFailure(); ++run) {
      SCOPED_TRACE("run " + std::to_string(run));
      std::mt19937 random(static_cast<unsigned>(run * kShares + GetParam()));
      writeDamaged(random);
      Drawing arrived;
      if (failed(importFile(damaged, arrived))) continue;
      if (imported++ % 4 != 0) continue;
      KyDbDatabase again(KyDbDatabase::Contents::Empty);
      EXPECT_EQ(arrived.database.saveAs(path(L"arrived.dwg")), Status::Ok);
      EXPECT_EQ(again.readDwgFile(path(L"arrived.dwg")), Status::Ok) << takePrintedMessages().toUtf8();
    }
    return imported;
  }

  const KyString damaged = path(L"damaged.dgn");

 private:
  WithLineStyleTranslator m_translator;
};

}  // namespace

TEST_P(DamagedV8Design, InItsContainer) {
  Bytes whole;
  ASSERT_TRUE(readWholeFile(target(), whole));
  importEach(60, [&](std::mt19937& random) {
    Bytes changed = whole;
    constexpr std::size_t kAtTheEnds = 3000;  // the header, the directory, the allocation tables, the properties
    const std::size_t places[] = {random() % kAtTheEnds, whole.size() - 1 - random() % kAtTheEnds,
                                  random() % whole.size()};
    changed[places[random() % 3]] ^= static_cast<std::uint8_t>(1 + random() % 255);
    if (random() % 8 == 0) changed.resize(random() % changed.size());
    ASSERT_TRUE(writeWholeFile(damaged, changed));
  });
}

TEST_P(DamagedV8Design, InCountsIdsAndNumbers) {
  const std::shared_ptr<IStorage> container = IStorage::open(target());
  const Bytes whole = container->openStream(kDesignStreamName)->bytes();
  const Places<std::uint32_t> counts(whole, [](std::uint32_t value) { return value > 0 && value < 100; });
  const Places<std::uint64_t> ids(whole, [](std::uint64_t value) { return value > 1000 && value < 1800; });
  const Places<double> reals(whole, [](double value) { return std::abs(value) > 1e-3 && std::abs(value) < 1e9; });
  const int imported = importEach(100, [&](std::mt19937& random) {
    Bytes changed = whole;
    if (random() % 2) counts.put(changed, random, {0, 1, counts.any(random), 255, 0x7FFFFFFF, 0xFFFFFFFF});
    for (int i = 0; i < 4; ++i) ids.put(changed, random, {0, ids.any(random), ids.any(random), 99999, ~0ul});
    for (int i = 0; i < 8; ++i) reals.put(changed, random, {0, -1, 1e-310, 1e15, 1e308, -1e308, INFINITY, NAN});
    sealDesignStream(changed);
    container->openStream(kDesignStreamName)->setBytes(std::move(changed));
    ASSERT_TRUE(container->save(damaged));
  });
  EXPECT_GT(imported, 0) << "the damage never got past the library";
}

INSTANTIATE_TEST_SUITE_P(Shares, DamagedV8Design, testing::Range(0, kShares));
