/*
 * Collects what existing designs say about levels, colours, saved views and solids, so that a new
 * design can follow them. The replaced design goes through addReplaced, which also keeps its
 * header, settings and drawing scale, and then through add; further designs go through add alone.
 * One walk over the raw elements fills the tables, and what an earlier design has said is not
 * overwritten, so the order of the calls decides. Names are looked up in lower case, and the plane
 * of the replaced design is compared with that of a new model.
 */
#include "v7/file/known_design.h"

#include <algorithm>

#include "core/values/byte_stream.h"
#include "core/values/name_rules.h"
#include "platform/system/files.h"
#include "v7/element/factories.h"
#include "v7/file/control_blocks.h"
#include "v7/file/element_reader.h"
#include "v7/file/raw_elements.h"
#include "v7/file/source_drawing.h"
#include "v7/views/view.h"

namespace {

constexpr std::uint16_t kSavedView = 0;  // the symbology word of a named setting

// What one design lists, with the order in which its elements use the levels.
class LevelList {
 public:
  // Keeps each level once, at the place of its first use, which later decides the order of the
  // levels. The definition of a shared cell does not count as a use.
  void noteUse(const MsV7ElementHeaderPeek& peek) {
    const bool liesOnLevel = v7::is(peek.type, MsElementTrait::Drawn) && peek.type != v7::type::kSharedCellDef;
    if (liesOnLevel && !std::ranges::count(m_used, peek.level)) m_used.push_back(peek.level);
  }
  void read(MsByteStream& stream) {
    MsV7NamedLevel list;
    if (failed(list.read(stream))) return;
    for (std::size_t i = 0; i < list.getEntryCount(); ++i) {
      const std::uint32_t number = list.getEntryLevel(i);
      // The number later indexes an array of 64, so anything outside 1 to 63 has to be dropped
      // here.
      if (number >= 1 && number <= 63)
        m_levels.push_back({number, list.getLevelName(i), list.getEntryName(i), list.getEntryDescription(i)});
    }
  }
  // An import names those without a name by their numbers.
  std::vector<MsV7KnownDesign::Level> takeInOrder() {
    for (const std::uint32_t number : m_used) {
      const KyString name = std::to_wstring(number);
      // An entry with an empty name does not count: if level 7 is in use and listed only that way,
      // it gets a second entry named 7.
      const bool isNamed =
          std::ranges::any_of(m_levels, [&](const auto& level) { return level.number == number && !level.isShared(); });
      if (!isNamed && number >= 1 && number <= 63) m_levels.push_back({number, name, name});
    }
    for (MsV7KnownDesign::Level& level : m_levels) level.isDrawnOn = std::ranges::count(m_used, level.number);
    // Levels that nothing uses all compare as the end of m_used, so they go last in the order of
    // the list. With uses 5, 2 and a list 2, 3, 5 the result is 5, 2, 3.
    std::ranges::stable_sort(m_levels, {},
                             [this](const auto& level) { return std::ranges::find(m_used, level.number); });
    return std::move(m_levels);
  }

 private:
  std::vector<std::uint32_t> m_used;
  std::vector<MsV7KnownDesign::Level> m_levels;
};

std::unique_ptr<MsV7DgnFileHeader> readHeader(std::span<const std::uint8_t> design) {
  auto header = std::make_unique<MsV7DgnFileHeader>();
  MsByteStream stream(MsByteStream::Read, design);
  return MsV7DgnFileHeader::isAtStartOf(design) && succeeded(header->read(stream)) ? std::move(header) : nullptr;
}

}  // namespace

Bytes MsV7KnownDesign::addReplaced(const KyString& path) {
  Bytes design;
  FileIdentity file;
  // True only where a file is found, its size fits 32 bits and reading it fails. Without a file it
  // is false, and isMovedBy then reports no move.
  m_isUnread = fileIdentity(path, file) && file.size <= UINT32_MAX && !readWholeFile(path, design);
  m_header = readHeader(design);
  // The settings keep a bare pointer to the header, so both must live together. Resetting the
  // header makes the methods on the plane behave as if there were no design to replace.
  if (!m_header || failed(m_settings.initFromHeader(m_header.get()))) {
    m_header.reset();
    return {};
  }
  m_drawingScale = drawingScaleOf(design);
  add(design);
  return design;
}

void MsV7KnownDesign::add(std::span<const std::uint8_t> design) {
  const std::unique_ptr<MsV7DgnFileHeader> header = readHeader(design);
  if (!header) return;
  MsRgbTable colors = MsColorTable().getColors();  // what a design without a table of its own uses
  LevelList levels;
  v7::forEachRawElement(design, [&](const MsV7ElementHeaderPeek& peek, std::span<const std::uint8_t> bytes) {
    if (peek.deleted) return;
    levels.noteUse(peek);
    m_solids += v7::is(peek.type, MsElementTrait::Body);
    MsByteStream stream(MsByteStream::Read, bytes);
    // For elements of these types the level field tells their kind, not a level.
    if (peek.type == v7::type::kApplication && peek.level == v7::application::kNamedLevels) return levels.read(stream);
    if (peek.type != v7::type::kSettings) return;
    if (peek.level == v7::settings::kColorTable) {
      MsV7ColorTable table;
      if (succeeded(table.read(stream)) && table.isLoaded()) colors = table.getColors();
    } else if (peek.level == v7::settings::kNamedSetting && peek.symbology == kSavedView) {
      auto view = std::make_shared<MsV7View>(header->is3D());
      if (succeeded(view->read(stream))) {
        MsV7ElementReader::readLinkages(*view, bytes);
        const KyString name = toLowerCase(view->getName());
        // The first view of a name stays, within one design and across several.
        m_views.try_emplace(name, std::move(view));
      }
    }
  });
  // Within a design the last loaded table counts, across designs the first one. A first design
  // without a table fixes the default colours, and tables of later designs then change nothing.
  if (!m_colors) m_colors = colors;
  addLevels(levels.takeInOrder());
}

// As an import names them, which numbers those that become alike; and as they are, since the user can map a layer to
// any name.
void MsV7KnownDesign::addLevels(std::vector<Level> levels) {
  // Levels that an earlier design has named are dropped with all their entries; the check in the
  // loop below catches repeats within this design.
  std::erase_if(levels, [this](const Level& level) { return namesLevel(level.number); });
  MsNameRules rules = hostNameRules();
  rules.numberFormat = L"_%d";
  MsNameRegistry names;
  for (const Level& level : levels) {
    if (level.isShared() || namesLevel(level.number)) continue;  // the first name counts
    m_levels[level.number] = level;
    // Names are entered from the strongest to the weakest: made unique, then as spelled, then the
    // descriptions of shared entries. try_emplace leaves what is there, so a description cannot
    // take a name from a level.
    m_levelOfName.try_emplace(toLowerCase(makeUniqueName(level.name, rules, names)), level);
  }
  for (const Level& level : m_levels)
    if (!level.isShared()) m_levelOfName.try_emplace(toLowerCase(level.name), level);
  for (const Level& level : levels)
    if (level.isShared()) m_levelOfName.try_emplace(toLowerCase(level.description), level);
}

const MsV7KnownDesign::Level* MsV7KnownDesign::findLevel(const KyString& name) const {
  const auto found = m_levelOfName.find(toLowerCase(name));
  return found == m_levelOfName.end() ? nullptr : &found->second;
}

const MsV7View* MsV7KnownDesign::findView(const KyString& name) const {
  const auto found = m_views.find(toLowerCase(name));
  return found == m_views.end() ? nullptr : found->second.get();
}

MsV7LevelMask MsV7KnownDesign::levelsOfView(const MsV7LevelMask& before) const {
  MsV7LevelMask levels;
  // A level is hidden only if it was hidden before and has been kept. If 1 was shown, and 1 and 2
  // are kept, then 1 shows, 2 does not, and 3 shows as new.
  for (unsigned level = 1; level <= 63; ++level) levels.set(level, before.has(level) || !m_kept.has(level));
  return levels;
}

bool MsV7KnownDesign::hasResolutionOf(MsV7Model& model) const {
  const double ofModel = model.getSettings()->getUorRatio();
  return m_header && std::abs(m_settings.getUorRatio() - ofModel) <= 1e-9 * ofModel;
}

bool MsV7KnownDesign::isMovedBy(MsV7Model& model, double newScale) const {
  // A file that could not be read counts as moved, since nothing shows that its plane is the same.
  if (!m_header) return m_isUnread;
  return !hasResolutionOf(model) ||
         m_settings.getGlobalOrigin().distanceTo(model.getSettings()->getGlobalOrigin()) >= 1.0 ||
         std::abs(newScale - m_drawingScale) > 1e-9 * m_drawingScale;
}
