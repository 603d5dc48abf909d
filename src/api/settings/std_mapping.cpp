#include "api/settings/std_mapping.h"

#include <algorithm>
#include <span>
#include <unordered_map>

#include "api/database_list.h"
#include "api/settings/mapping_setup.h"
#include "core/design/database_base.h"

namespace {

struct NamePair {
  const wchar_t* from;
  const wchar_t* to;
};
constexpr NamePair kImportLineTypes[] = {
    {L"0", L"CONTINUOUS"}, {L"BYLEVEL", L"BYLAYER"}, {L"BYCELL", L"BYBLOCK"}, {L"1", L"DGN1"}, {L"2", L"DGN2"},
    {L"3", L"DGN3"},       {L"4", L"DGN4"},          {L"5", L"DGN5"},         {L"6", L"DGN6"}, {L"7", L"DGN7"},
};
constexpr NamePair kExportLineTypes[] = {{L"BYLAYER", L"BYLEVEL"}, {L"BYBLOCK", L"BYCELL"}};

struct WeightPair {
  std::int32_t from;
  std::int32_t to;
};
// DGN weight to hundredths of a millimetre; -1 by level or layer, -2 by cell or block.
constexpr WeightPair kImportWeights[] = {
    {-1, -1},  {-2, -2},  {0, 0},    {1, 13},   {2, 30},   {3, 40},   {4, 53},   {5, 70},   {6, 80},
    {7, 100},  {8, 106},  {9, 120},  {10, 140}, {11, 158}, {12, 158}, {13, 158}, {14, 200}, {15, 211},
    {16, 211}, {17, 211}, {18, 211}, {19, 211}, {20, 211}, {21, 211}, {22, 211}, {23, 211}, {24, 211},
    {25, 211}, {26, 211}, {27, 211}, {28, 211}, {29, 211}, {30, 211}, {31, 211},
};
constexpr WeightPair kExportWeights[] = {
    {-1, -1}, {-2, -2}, {0, 0},   {5, 0},   {9, 1},    {13, 1},   {15, 1},   {18, 1},   {20, 1},
    {25, 2},  {30, 2},  {35, 2},  {40, 3},  {50, 4},   {53, 4},   {60, 4},   {70, 5},   {80, 6},
    {90, 6},  {100, 7}, {106, 8}, {120, 9}, {140, 10}, {158, 11}, {200, 14}, {211, 15},
};

KyString mapName(std::span<const NamePair> table, const KyString& name) {
  auto row = std::ranges::find_if(table, [&](const NamePair& pair) { return name.equalsNoCase(pair.from); });
  return row == table.end() ? name : KyString(row->to);
}

// A weight that stands in no row becomes the first row's: by layer, or by level.
std::int32_t mapWeight(std::span<const WeightPair> table, std::int32_t weight) {
  auto row = std::ranges::find(table, weight, &WeightPair::from);
  return row == table.end() ? table.front().to : row->to;
}

constexpr std::uint16_t kForegroundIndex = 7;
constexpr MsRgb kWhite{255, 255, 255};

[[nodiscard]] Status setRgb(MsRgb rgb, KyCmColor& color) {
  if (rgb == kWhite) return color.setColorIndex(kForegroundIndex);
  std::uint8_t index = KyCmEntityColor::lookUpACI(rgb.red, rgb.green, rgb.blue);
  std::uint32_t packed = static_cast<std::uint32_t>(rgb.red) << 16 | rgb.green << 8 | rgb.blue;
  if (index == kForegroundIndex || (KyCmEntityColor::lookUpRGB(index) & 0xFFFFFF) == packed)
    return color.setColorIndex(index);
  color = KyCmColor::fromRgb(rgb.red, rgb.green, rgb.blue);
  return Status::Ok;
}

MsRgb indexRgb(std::uint16_t index) {
  if (index == kForegroundIndex) return kWhite;
  std::uint32_t packed = kydbiGetRGB(static_cast<std::uint8_t>(index));
  return {static_cast<std::uint8_t>(packed), static_cast<std::uint8_t>(packed >> 8),
          static_cast<std::uint8_t>(packed >> 16)};
}

constexpr std::size_t kLongestLayerName = 255;

using Counters = std::unordered_map<KyString, int, KyStringNoCaseHash, KyStringNoCaseEqual>;

// The wanted name, or the first of name_1, name_2 ... that nobody has. The counter remembers the last number tried.
KyString freeName(const KyString& wanted, Counters& used) {
  auto counter = used.find(wanted);
  KyString name = wanted;
  if (counter != used.end()) {
    int number = counter->second;
    do {
      KyString suffix = KyString().format(L"_%d", ++number);
      name = wanted.left(kLongestLayerName - suffix.length()) + suffix;
    } while (used.contains(name));
    counter->second = number;
  }
  used.emplace(name, 0);
  return name;
}

}  // namespace

CDgnStdMappingSetupMgr& CDgnStdMappingSetupMgr::instance() {
  static CDgnStdMappingSetupMgr manager;
  return manager;
}

bool CDgnStdMappingSetupMgr::fillLevelLayerMap(const NameMap& existing, const NameMap& proposed, NameMap& out) const {
  out.clear();
  Counters levels, layers;
  for (const auto& [level, layer] : existing) {
    levels.emplace(level, 0);
    layers.emplace(layer, 0);
  }
  for (const auto& [level, layer] : proposed)
    if (!levels.contains(level)) out[level] = freeName(layer, layers);
  return true;
}

bool CDgnStdMappingSetupMgr::mapLayerName(const KyString& name, KyString& out) const {
  out = name;
  return true;
}

bool CDgnStdMappingSetupMgr::mapLineTypeDgn2Dwg(const KyString& lineStyle, KyString& linetype) const {
  linetype = mapName(kImportLineTypes, lineStyle);
  return true;
}

bool CDgnStdMappingSetupMgr::mapLineTypeDwg2Dgn(const KyString& linetype, KyString& lineStyle) const {
  lineStyle = mapName(kExportLineTypes, linetype);
  return true;
}

bool CDgnStdMappingSetupMgr::mapLineWeightDgn2Dwg(IDgnMappingItemLineWeight& item) const {
  item.setDwgLineWeight(mapWeight(kImportWeights, item.getDgnWeight()), false);
  return true;
}

bool CDgnStdMappingSetupMgr::mapLineWeightDwg2Dgn(IDgnMappingItemLineWeight& item) const {
  item.setDgnWeight(mapWeight(kExportWeights, item.getDwgLineWeight()), false);
  return true;
}

bool CDgnStdMappingSetupMgr::mapColorDgn2Dwg(IDgnMappingItemColor& item) const {
  auto dgnColor = static_cast<std::int32_t>(item.getDgnColor());
  KyCmColor color;  // by layer
  Status status = Status::Ok;
  if (dgnColor == -2) {
    status = color.setColorMethod(ColorMethod::ByBlock);
  } else if (dgnColor != -1) {
    std::uint32_t index = item.getDgnColor();
    status = setRgb(m_selected ? m_selected->getColor(index) : MsColorTable().getColor(index), color);
  }
  if (failed(status)) return false;
  item.setDwgColor(color);
  return true;
}

bool CDgnStdMappingSetupMgr::mapColorDwg2Dgn(IDgnMappingItemColor& item) const {
  auto nearest = [this](MsRgb rgb) {
    return m_selected ? m_selected->findColor(rgb) : MsColorTable(MsColorTable::Palette::Dwg).findColor(rgb);
  };
  KyCmColor color = item.getDwgColor();
  switch (color.colorMethod()) {
    case ColorMethod::ByLayer:
      item.setDgnColor(static_cast<std::uint32_t>(-1));
      break;
    case ColorMethod::ByBlock:
      item.setDgnColor(static_cast<std::uint32_t>(-2));
      break;
    case ColorMethod::Index:
      item.setDgnColor(nearest(indexRgb(color.colorIndex())));
      break;
    case ColorMethod::TrueColor:
      item.setDgnColor(nearest({color.red(), color.green(), color.blue()}));
      break;
    default:
      item.setDgnColor(color.colorIndex());
  }
  return true;
}

const MsColorTableBase* CDgnStdMappingSetupMgr::selectColorTable(MsDatabaseBase* file, bool useBuiltIn) {
  const MsColorTableBase* own = !useBuiltIn && isListedDatabase(file) ? file->getColorTable() : nullptr;
  m_selected = own ? own->clone() : std::make_unique<MsColorTable>();
  return m_selected.get();
}

const MsColorTableBase* CDgnStdMappingSetupMgr::getExportColorTable() {
  m_selected = std::make_unique<MsColorTable>(MsColorTable::Palette::Dwg);
  return m_selected.get();
}

bool CDgnStdMappingSetupMgr::fillSetup(IDgnMappingSetup& setup, MappingKind kind) {
  if (kind == MappingKind::Standard) return false;
  bool importing = kind == MappingKind::Import;
  for (const WeightPair& row : importing ? std::span<const WeightPair>(kImportWeights) : kExportWeights)
    setup.addLineWeightItem(DgnOwned<IDgnMappingItemLineWeight>(
        importing ? new CMappingItemLineWeight(row.from, row.to) : new CMappingItemLineWeight(row.to, row.from)));
  return true;
}
