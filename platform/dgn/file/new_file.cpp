// What a new design file holds: the seeds are such files.
#include <cstring>

#include "platform/dgn/file/contents.h"

namespace {

DgnSettingsBlock newSettings() {
  DgnSettingsBlock block{};
  const auto put = [&](std::size_t offset, auto value) { std::memcpy(&block[offset], &value, sizeof value); };
  put(48, 10000.0);            // resolution units in a storage unit
  put(192, kDefaultDgnLevel);  // the active level
  put(240, 1.0);               // the active scale of line styles, and the file's
  put(272, 1.0);
  return block;
}

void addStyles(DgnFile& file) {
  constexpr double kTextSize = 2500.0;
  DgnFileContents& contents = file.contents();
  DgnTextStyle& text = contents.textStyles.active;
  text.name = L"Standard";
  text.SetFont(TextStyleProperty::Font, &DgnFontManager::GetDefaultTrueTypeFont());
  text.SetDouble(TextStyleProperty::Width, kTextSize);
  text.SetDouble(TextStyleProperty::Height, kTextSize);
  contents.store(contents.textStyles, text);
  std::uint32_t number = 0;
  contents.fonts.GetFontNumber(number, DgnFontManager::GetDefaultTrueTypeFont(), true);

  DimensionStyle& dimension = contents.dimensionStyles.active;
  dimension = *DimensionStyle::Create(L"Standard", file);
  dimension.SetTextStyleProp(text);
  contents.store(contents.dimensionStyles, dimension);
}

}  // namespace

std::shared_ptr<DgnFile> DgnFile::CreateNew(std::shared_ptr<DgnDocument> document, bool is3d) {
  if (!document) return nullptr;
  auto file = std::make_shared<DgnFile>(std::move(document), DgnOpenMode::ReadWrite);
  file->m_format = DgnFormat::V8;
  DgnFileContents& contents = file->contents();
  contents.settings = newSettings();
  DgnModel* model = file->CreateNewModel(L"Default", DgnModelType::Design, is3d, nullptr);
  contents.levels.CreateLevel(L"0", 0, kDefaultDgnLevel);  // the host's layer of that name becomes this level
  addStyles(*file);
  contents.applications.add({contents.newId(), L"DGN_XDATUM"});
  std::shared_ptr<ViewGroup> views;
  return succeeded(ViewGroup::Create(views, model, L"Default")) && succeeded(views->SaveChanges()) ? file : nullptr;
}
