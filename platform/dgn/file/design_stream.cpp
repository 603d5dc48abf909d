#include "platform/dgn/file/design_stream.h"

#include <limits>

#include "platform/dgn/base/archive.h"
#include "platform/dgn/file/contents.h"

namespace {

constexpr std::array<std::uint8_t, 8> kMark{'K', 'y', 'D', 'e', 's', 'i', 'g', 'n'};
constexpr std::size_t kSealedFrom = 16;
constexpr std::uint32_t kFormVersion = 1;

// In the order of a file. Each stands once, but for the models.
enum class Chunk : std::uint32_t { Settings = 1, Tables, Views, Dictionary, Model };

// Every step can be undone, so that no change of a single word goes unnoticed.
std::uint64_t checksumOf(std::span<const std::uint8_t> bytes) {
  const auto mix = [](std::uint64_t sum, std::uint64_t word) {
    return std::rotl((sum ^ word) * 0x9E3779B97F4A7C15, 29);
  };
  std::array<std::uint64_t, 4> lanes{1, 2, 3, 4}, words{};
  std::uint64_t sum = bytes.size();
  for (; bytes.size() >= sizeof words; bytes = bytes.subspan(sizeof words)) {
    std::memcpy(words.data(), bytes.data(), sizeof words);
    for (std::size_t i = 0; i < lanes.size(); ++i) lanes[i] = mix(lanes[i], words[i]);
  }
  for (const std::uint8_t byte : bytes) sum = mix(sum, byte);
  for (const std::uint64_t lane : lanes) sum = mix(sum, lane);
  return sum;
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
    case Chunk::Model:
      break;
  }
}

bool writeChunk(Bytes& stream, Chunk chunk, const auto& writeContent) {
  DgnArchive io(stream);
  std::uint32_t length = 0;
  io(chunk, length);
  const std::size_t start = stream.size();
  writeContent(io);
  length = static_cast<std::uint32_t>(stream.size() - start);
  std::memcpy(stream.data() + start - sizeof length, &length, sizeof length);
  return !io.hasFailed() && stream.size() <= std::numeric_limits<std::uint32_t>::max();
}

bool readChunk(std::span<const std::uint8_t> content, Chunk chunk, DgnFile& file) {
  DgnArchive io(content, &file);
  if (chunk == Chunk::Model) {
    DgnModelId id = 0;
    io(id);
    const bool isId = id >= 0 && id < std::numeric_limits<DgnModelId>::max();
    DgnModel* model = isId ? file.contents().addModel(std::make_unique<DgnModel>(&file, id)) : nullptr;
    if (!model) return false;
    model->archive(io);
  }
  archiveChunk(io, chunk, file.contents());
  return !io.hasFailed() && io.atEnd();
}

bool readChunks(std::span<const std::uint8_t> rest, DgnFile& file) {
  auto expected = static_cast<std::uint32_t>(Chunk::Settings);
  while (!rest.empty()) {
    Chunk chunk{};
    DgnArchive head(rest, nullptr);
    head(chunk);
    const std::size_t length = head.count(0);
    if (head.hasFailed()) return false;
    const std::span<const std::uint8_t> content = rest.subspan(8, length);
    rest = rest.subspan(8 + length);
    if (chunk < Chunk::Settings || chunk > Chunk::Model) continue;
    if (chunk != Chunk{expected} || !readChunk(content, chunk, file)) return false;
    if (chunk != Chunk::Model) ++expected;
  }
  return Chunk{expected} == Chunk::Model;
}

}  // namespace

bool writeDesignStream(DgnFile& file, Bytes& stream) {
  constexpr std::size_t kUsualElementBytes = 320;
  DgnFileContents& all = file.contents();
  std::size_t elements = 64;
  for (const auto& model : all.models) elements += model->GetElementCount();
  stream.clear();
  stream.reserve(elements * kUsualElementBytes);
  prepareToFill(stream.data(), stream.capacity());

  auto mark = kMark;
  std::uint64_t checksum = 0;
  std::uint32_t version = kFormVersion;
  DgnArchive{stream}(mark, checksum, version);
  bool written = true;
  for (const Chunk chunk : {Chunk::Settings, Chunk::Tables, Chunk::Views, Chunk::Dictionary}) {
    written &= writeChunk(stream, chunk, [&](DgnArchive& io) { archiveChunk(io, chunk, all); });
  }
  for (const auto& model : all.models) {
    written &= writeChunk(stream, Chunk::Model, [&](DgnArchive& io) {
      DgnModelId id = model->GetModelId();
      io(id);
      model->archive(io);
    });
  }
  sealDesignStream(stream);
  return written;
}

DgnLibraryStatus readDesignStream(std::span<const std::uint8_t> stream, DgnFile& file) {
  std::array<std::uint8_t, 8> mark{};
  std::uint64_t checksum = 0;
  std::uint32_t version = 0;
  DgnArchive head(stream, nullptr);
  head(mark, checksum, version);
  if (head.hasFailed() || mark != kMark || checksum != checksumOf(stream.subspan(kSealedFrom))) {
    return DgnLibraryStatus::NotADesignFile;
  }
  if (version > kFormVersion) return DgnLibraryStatus::NewerVersion;
  const bool isWhole = readChunks(stream.subspan(kSealedFrom + sizeof version), file);
  return isWhole ? DgnLibraryStatus::Ok : DgnLibraryStatus::NotADesignFile;
}

void sealDesignStream(Bytes& stream) {
  if (stream.size() < kSealedFrom) return;
  const std::uint64_t checksum = checksumOf(std::span(stream).subspan(kSealedFrom));
  std::memcpy(stream.data() + kMark.size(), &checksum, sizeof checksum);
}
