/*
 * Turns the contents of a design file into one checksummed stream of chunks and back. Writing runs
 * the same chunk writer twice: the constructor's pass throws the bytes away and learns the sizes,
 * and the pass in write() sends them on with the lengths known. The contents must therefore not
 * change between the two. Reading checks mark, checksum and version first and then takes the
 * chunks in their order. Both directions use archiveChunk, which fixes the order of the records.
 */
#include "platform/dgn/file/design_stream.h"

#include <limits>

#include "platform/dgn/base/archive.h"
#include "platform/dgn/file/contents.h"

namespace {

constexpr std::array<std::uint8_t, 8> kMark{'K', 'y', 'D', 'e', 's', 'i', 'g', 'n'};
// The mark and the checksum take 8 bytes each. The checksum covers what comes after them, so the
// version is covered too.
constexpr std::size_t kSealedFrom = 16;
constexpr std::uint32_t kFormVersion = 1;

// In the order of a file. Each stands once, but for the models.
enum class Chunk : std::uint32_t { Settings = 1, Tables, Views, Dictionary, Model };

// Every step can be undone, so that no change of a single word goes unnoticed.
class Checksum {
 public:
  // The sum depends on the bytes and not on how they are cut into calls. Of 10 bytes and then 30,
  // the first call stores 10; the second tops them up with 22, mixes the 32, and keeps 8 for
  // later.
  void add(std::span<const std::uint8_t> bytes) {
    m_size += bytes.size();
    if (m_filled > 0) bytes = fill(bytes);
    for (; bytes.size() >= sizeof m_words; bytes = bytes.subspan(sizeof m_words)) {
      std::memcpy(m_words.data(), bytes.data(), sizeof m_words);
      mixWords();
    }
    if (!bytes.empty()) fill(bytes);
  }
  // Leaves the state alone, so more bytes can still be added afterwards. Bytes that do not fill a
  // block of 32 enter one by one.
  std::uint64_t get() const {
    std::uint64_t sum = m_size;
    const auto* rest = reinterpret_cast<const std::uint8_t*>(m_words.data());
    for (const std::uint8_t byte : std::span(rest, m_filled)) sum = mix(sum, byte);
    for (const std::uint64_t lane : m_lanes) sum = mix(sum, lane);
    return sum;
  }

 private:
  // The multiplier must stay odd: only then can a product modulo 2^64 be undone.
  static std::uint64_t mix(std::uint64_t sum, std::uint64_t word) {
    return std::rotl((sum ^ word) * 0x9E3779B97F4A7C15, 29);
  }
  void mixWords() {
    for (std::size_t i = 0; i < m_lanes.size(); ++i) m_lanes[i] = mix(m_lanes[i], m_words[i]);
  }
  std::span<const std::uint8_t> fill(std::span<const std::uint8_t> bytes) {
    const std::size_t taken = std::min(bytes.size(), sizeof m_words - m_filled);
    std::memcpy(reinterpret_cast<std::uint8_t*>(m_words.data()) + m_filled, bytes.data(), taken);
    m_filled += taken;
    if (m_filled == sizeof m_words) {
      mixWords();
      m_filled = 0;
    }
    return bytes.subspan(taken);
  }

  std::array<std::uint64_t, 4> m_lanes{1, 2, 3, 4}, m_words{};
  std::size_t m_filled = 0;  // bytes of the words
  std::uint64_t m_size = 0;
};

std::uint64_t checksumOf(std::span<const std::uint8_t> bytes) {
  Checksum checksum;
  checksum.add(bytes);
  return checksum.get();
}

void archiveChunk(DgnArchive& io, Chunk chunk, DgnFileContents& all) {
  switch (chunk) {
    case Chunk::Settings:
      return io(all.nextId, all.settings);
    case Chunk::Tables:
      return io(all.colors, all.trueColors, all.levels, all.lineStyles, all.fonts, all.textStyles, all.multilineStyles,
                all.dimensionStyles, all.applications);
    case Chunk::Views:
      return io(all.viewGroups, all.namedViews);
    case Chunk::Dictionary:
      return all.dictionary.archive(io);
    // A model's id must be known before the object can be made, so readChunk and writeChunks
    // handle models themselves.
    case Chunk::Model:
      break;
  }
}

bool readChunk(std::span<const std::uint8_t> content, Chunk chunk, DgnFile& file) {
  DgnArchive io(content, &file);
  if (chunk == Chunk::Model) {
    DgnModelId id = 0;
    io(id);
    // The largest number is refused because CreateNewModel counts one up from the highest id.
    const bool isId = id >= 0 && id < std::numeric_limits<DgnModelId>::max();
    DgnModel* model = isId ? file.contents().addModel(std::make_unique<DgnModel>(&file, id)) : nullptr;
    if (!model) return false;
    model->archive(io);
  }
  archiveChunk(io, chunk, file.contents());
  // A chunk must be used up exactly: bytes left over count as damage, just as missing ones do.
  return !io.hasFailed() && io.atEnd();
}

bool readChunks(std::span<const std::uint8_t> rest, DgnFile& file) {
  // The kind that must come next. It goes from 1 to 5 and then stays at Model, so a stream may end
  // after the dictionary without a model, but not earlier.
  auto expected = static_cast<std::uint32_t>(Chunk::Settings);
  while (!rest.empty()) {
    Chunk chunk{};
    DgnArchive head(rest, nullptr);
    head(chunk);
    const std::size_t length = head.count(0);
    if (head.hasFailed()) return false;
    const std::span<const std::uint8_t> content = rest.subspan(8, length);
    rest = rest.subspan(8 + length);
    // Skipped before the check of the order, so an unknown kind may stand between two known ones.
    if (chunk < Chunk::Settings || chunk > Chunk::Model) continue;
    if (chunk != Chunk{expected} || !readChunk(content, chunk, file)) return false;
    if (chunk != Chunk::Model) ++expected;
  }
  return Chunk{expected} == Chunk::Model;
}

}  // namespace

DesignStream::DesignStream(DgnFile& file) : m_file(file), m_lengths(4 + file.contents().models.size()) {
  // The pass also fills m_lengths and settles isPossible(). The 16 bytes in front are added here
  // because write() puts them out by itself.
  m_size = kSealedFrom + writeChunks([](Bytes& bytes) { bytes.clear(); });
}

void DesignStream::write(ByteTarget& target) {
  std::array<std::uint8_t, kSealedFrom> head{};
  std::ranges::copy(kMark, head.begin());
  // The target need not stand at its beginning. The checksum's place is filled with zeros now and
  // rewritten once the chunks have gone through.
  const std::uint64_t start = target.position();
  target.write(head);
  Checksum checksum;
  writeChunks([&](Bytes& bytes) {
    checksum.add(bytes);
    target.write(bytes);
    bytes.clear();
  });
  const std::uint64_t sum = checksum.get();
  target.rewrite(start + kMark.size(), {reinterpret_cast<const std::uint8_t*>(&sum), sizeof sum});
}

// Chunks begin with their lengths, which are known when this has run once.
std::uint64_t DesignStream::writeChunks(const DgnArchive::TakeOut& take) {
  Bytes bytes;
  std::uint64_t taken = 0;
  // Positions are the bytes taken plus those still in the buffer, so the callback must empty the
  // buffer, or they would count twice.
  const DgnArchive::TakeOut takeOut = [&](Bytes& made) {
    taken += made.size();
    take(made);
  };
  std::size_t index = 0;
  const auto writeChunk = [&](Chunk chunk, const auto& writeContent) {
    std::uint32_t& length = m_lengths[index++];
    DgnArchive io(bytes);
    io.setTakeOut(takeOut);
    io(chunk, length);
    const std::uint64_t start = taken + bytes.size();
    writeContent(io);
    // Leaves out the chunk's own 8 bytes. For the first chunk the content starts at 12, after
    // version, kind and length; if it ends at 112, the length is 100.
    length = static_cast<std::uint32_t>(taken + bytes.size() - start);
    m_isPossible &= !io.hasFailed() && taken + bytes.size() <= std::numeric_limits<std::uint32_t>::max();
  };

  std::uint32_t version = kFormVersion;
  DgnArchive{bytes}(version);
  DgnFileContents& all = m_file.contents();
  for (const Chunk chunk : {Chunk::Settings, Chunk::Tables, Chunk::Views, Chunk::Dictionary}) {
    writeChunk(chunk, [&](DgnArchive& io) { archiveChunk(io, chunk, all); });
  }
  for (const auto& model : all.models) {
    writeChunk(Chunk::Model, [&](DgnArchive& io) {
      DgnModelId id = model->GetModelId();
      io(id);
      model->archive(io);
    });
  }
  // Hands over what is still in the buffer; without this the end of the stream would be lost.
  takeOut(bytes);
  return taken;
}

DgnLibraryStatus readDesignStream(std::span<const std::uint8_t> stream, DgnFile& file) {
  std::array<std::uint8_t, 8> mark{};
  std::uint64_t checksum = 0;
  std::uint32_t version = 0;
  DgnArchive head(stream, nullptr);
  head(mark, checksum, version);
  // The failure test comes first: a stream too short for the head never reaches subspan. As the
  // checksum is compared before the version, NewerVersion is answered only for a stream whose
  // checksum fits.
  if (head.hasFailed() || mark != kMark || checksum != checksumOf(stream.subspan(kSealedFrom))) {
    return DgnLibraryStatus::NotADesignFile;
  }
  if (version > kFormVersion) return DgnLibraryStatus::NewerVersion;
  const bool isWhole = readChunks(stream.subspan(kSealedFrom + sizeof version), file);
  return isWhole ? DgnLibraryStatus::Ok : DgnLibraryStatus::NotADesignFile;
}

void sealDesignStream(Bytes& stream) {
  // Too short to hold a checksum: the stream stays as it is.
  if (stream.size() < kSealedFrom) return;
  const std::uint64_t checksum = checksumOf(std::span(stream).subspan(kSealedFrom));
  std::memcpy(stream.data() + kMark.size(), &checksum, sizeof checksum);
}
