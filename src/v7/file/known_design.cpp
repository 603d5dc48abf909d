#include "v7/file/known_design.h"

#include "core/values/byte_stream.h"
#include "core/values/name_rules.h"
#include "v7/file/control_blocks.h"
#include "v7/file/element_reader.h"
#include "v7/file/raw_elements.h"
#include "v7/views/view.h"

namespace {

constexpr std::uint16_t kSavedView = 0;  // the symbology word of a named setting

}  // namespace

void MsV7KnownDesign::read(std::span<const std::uint8_t> design) {
  if (!MsV7DgnFileHeader::isAtStartOf(design)) return;
  MsV7DgnFileHeader header;
  MsByteStream start(MsByteStream::Read, design);
  if (failed(header.read(start))) return;
  m_colors = MsColorTable().getColors();  // what a design without a table of its own uses
  v7::forEachRawElement(design, [&](const MsV7ElementHeaderPeek& peek, std::span<const std::uint8_t> bytes) {
    if (peek.deleted) return;
    MsByteStream stream(MsByteStream::Read, bytes);
    if (peek.type == v7::type::kApplication && peek.level == v7::application::kNamedLevels) return readLevels(stream);
    if (peek.type != v7::type::kSettings) return;
    if (peek.level == v7::settings::kColorTable) {
      MsV7ColorTable colors;
      if (succeeded(colors.read(stream)) && colors.isLoaded()) m_colors = colors.getColors();
    } else if (peek.level == v7::settings::kNamedSetting && peek.symbology == kSavedView) {
      auto view = std::make_shared<MsV7View>(header.is3D());
      if (succeeded(view->read(stream))) {
        MsV7ElementReader::readLinkages(*view, bytes);
        m_views[toLowerCase(view->getName())] = std::move(view);
      }
    }
  });
}

void MsV7KnownDesign::readLevels(MsByteStream& stream) {
  MsV7NamedLevel names;
  if (failed(names.read(stream))) return;
  for (std::size_t i = 0; i < names.getEntryCount(); ++i) {
    const std::uint32_t number = names.getEntryLevel(i);
    const KyString name = names.getLevelName(i);
    if (number < 1 || number > 63) continue;
    if (name.isEmpty()) {
      m_levels.try_emplace(toLowerCase(names.getEntryDescription(i)), Level{number});
      continue;
    }
    m_names[number] = name;
    for (const KyString& form : {name, nameInDrawing(name)}) m_levels[toLowerCase(form)] = {number, name};
  }
}

const MsV7KnownDesign::Level* MsV7KnownDesign::findLevel(const KyString& name) const {
  const auto found = m_levels.find(toLowerCase(name));
  return found == m_levels.end() ? nullptr : &found->second;
}

const MsV7View* MsV7KnownDesign::findView(const KyString& name) const {
  const auto found = m_views.find(toLowerCase(name));
  return found == m_views.end() ? nullptr : found->second.get();
}

MsV7LevelMask MsV7KnownDesign::levelsOfView(const MsV7LevelMask& before) const {
  MsV7LevelMask levels;
  for (unsigned level = 1; level <= 63; ++level) levels.set(level, before.has(level) || !m_kept.has(level));
  return levels;
}
