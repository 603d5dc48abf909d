/*
 * Writes a design by chance to a given path, as version 7 or version 8: a line on some levels, the
 * state of views, and now and then an origin, a screen or a table of colours. saveOldDesign
 * chooses between two writers, which share the helpers for levels and colours but build their
 * designs with different classes. Both take their Chance by value and spend it in a fixed order,
 * so moving or adding a draw changes the later ones.
 */
#include "tests/support/chance/old_design.h"

#include "data/v7_design.h"
#include "data/v8_design.h"
#include "platform/dgn/tables/color_map.h"
#include "platform/dgn/tables/levels.h"
#include "platform/dgn/views/views.h"

using v7words::Words;

namespace {

struct Level {
  int number;
  const char* name;
};

// Some have names of the drawing's layers, or such as become alike in a drawing.
std::vector<Level> someLevels(Chance& chance, int last) {
  std::vector<Level> levels;
  for (const char* name : {"Walls", "Doors", "Do/ors", "Furniture", "Notes", "Grid", "0", "12", "Axes", "Gas 1:50"}) {
    // The number, from 1 to last, and the draw for the name are both taken before the name can be
    // dropped, so a number that is taken already doesn't shift the draws of later names. No two
    // levels of the result share a number.
    const int number = 1 + chance.below(last);
    const bool isTaken = std::ranges::count(levels, number, &Level::number) > 0;
    if (chance.happens(0.6) && !isTaken) levels.push_back({number, name});
  }
  return levels;
}

// For plots: all black or grey, or of an office's own pens.
std::vector<std::array<std::uint8_t, 3>> someColors(Chance& chance) {
  const int kind = chance.below(3);
  std::vector<std::array<std::uint8_t, 3>> colors;
  for (int i = 0; i < 256; ++i) {
    const auto grey = static_cast<std::uint8_t>(kind == 0 ? 0 : i);
    // Kind 0 makes each colour 0, 0, 0 and kind 1 makes entry 7 to 7, 7, 7. Kind 2 keeps the index
    // as the first part and draws one value for the other two.
    const auto other = static_cast<std::uint8_t>(kind == 2 ? chance.below(256) : grey);
    colors.push_back({grey, other, other});
  }
  return colors;
}

Words colorTable(Chance& chance) {
  std::vector<std::uint8_t> bytes;
  for (const auto& color : someColors(chance)) bytes.insert(bytes.end(), color.begin(), color.end());
  Words body = v7words::join({v7words::integer(420), {0, 0, 0}});
  // The 256 colours give 768 bytes, an even number, so i + 1 stays in range. The first of two
  // bytes goes into the low half of a word: 0x12 and 0x34 become 0x3412.
  for (std::size_t i = 0; i < bytes.size(); i += 2)
    body.push_back(static_cast<std::uint16_t>(bytes[i] | bytes[i + 1] << 8));
  return v7words::plainElement(5, 1, v7words::join({body, Words(33, 0x2020)}));
}

// The windows of eight views, which some programs leave without a size.
Words screen(Chance& chance) {
  const int width = chance.happens(0.3) ? 0 : 1200, height = width / 2;
  const auto corners = [](int left, int top, int right, int bottom) {
    Words words;
    for (const int pixel : {left, top, right, bottom}) words.push_back(static_cast<std::uint16_t>(pixel));
    return words;
  };
  Words body = v7words::join({Words(24, 0), corners(0, 0, width, height), Words(12, 0)});
  for (int view = 0; view < 8; ++view) {
    // With a width of 1200 the left side is 0, 300 or 600 and the window 300 wide, so it ends at
    // 900 at most. With a width of 0 the corners are 0 as well.
    const int left = width * chance.below(3) / 4, top = height * chance.below(3) / 4;
    body = v7words::join({body, Words(6, 0), corners(left, top, left + width / 4, top + height / 4)});
  }
  return v7words::plainElement(66, 7, v7words::join({body, Words(162, 0)}));
}

void saveV7(Chance chance, bool hasColors, const KyString& path) {
  constexpr std::uint16_t kOff = 0x325C, kOn = 0x0080;
  constexpr std::size_t kViews = 46, kView = 118, kOrigin = 1240;
  const bool is3D = chance.happens(0.4);
  V7Design design(
      is3D, chance.pick<V7Design::Units>(
                {{}, {"m", "mm", 1000, 10}, {"m", "cm", 100, 100}, {"mm", "um", 1000, 1}, {"ft", "in", 12, 1000}}));
  std::vector<std::pair<int, std::string>> names;
  for (const auto& [number, name] : someLevels(chance, 63)) {
    names.emplace_back(number, name);
    const KyGePoint3d start{chance.between(-1e6, 1e6), 0, 0};
    design.add(v7words::line({.level = number}, start, {0, chance.between(0, 1e8), 0}, v7words::Fractions::None, is3D));
  }
  design.add(v7words::levelNames(names));
  // The branch is made with or without hasColors, and the table draws from it alone, so leaving
  // the colours out keeps the rest of the design as it was.
  if (Chance colors = chance.branch("colours"); hasColors && colors.happens(0.5)) design.add(colorTable(colors));
  if (chance.happens(0.5)) design.add(screen(chance));
  for (std::size_t view = 0; view < 8; ++view) {
    Words levels(4, 0xFFFF);
    for (std::uint16_t& word : levels)
      if (chance.happens(0.5)) word = static_cast<std::uint16_t>(chance.below(0x10000));
    const bool isOn = chance.happens(0.3);
    // The words of view 2 begin at 46 + 118 * 2 = 282, and its four words of levels at 284.
    design.setHeaderWords(kViews + kView * view, {static_cast<std::uint16_t>(isOn ? kOff | kOn : kOff)});
    design.setHeaderWords(kViews + kView * view + 2, levels);
  }
  if (chance.happens(0.3))
    design.setHeaderWords(kOrigin, v7words::join({v7words::vax(chance.between(-1e9, 1e9)), v7words::vax(-3e8)}));
  design.save(path);
}

void saveV8(Chance chance, bool hasColors, const KyString& path) {
  V8Design design(chance.happens(0.4));
  ModelInfo info = design.model()->GetModelInfo();
  if (chance.happens(0.5)) {
    info.masterUnit = info.subUnit = {1, 2, 1000.0, 1.0, L"mm"};
    info.uorPerStorage = chance.pick({1e6, 2e6});
  }
  if (chance.happens(0.5)) info.globalOrigin = {chance.between(-1e9, 1e9), 7000, 0};
  design.model()->SetModelInfo(info);
  if (Chance numbers = chance.branch("colours"); hasColors && numbers.happens(0.5)) {
    DgnColorMap colors = DgnColorMap::GetForFile(design.file());
    const auto some = someColors(numbers);
    for (std::size_t i = 1; i < 255; ++i)
      colors.GetColor(static_cast<std::uint8_t>(i)) = {some[i][0], some[i][1], some[i][2]};
    DgnColorMap::SetForFile(colors, design.file());
  }
  // Level 64 is listed without being added, so that the views below choose its display as well; a
  // name that draws 64 is passed over.
  std::vector<DgnLevelId> levels{64};
  for (const auto& [number, name] : someLevels(chance, 200)) {
    if (number == 64) continue;
    const auto id = static_cast<DgnLevelId>(number);
    LevelDefinition& level = design.addLevel(id, KyString::fromUtf8(name));
    level.SetDisplay(chance.happens(0.7));
    level.SetFrozen(chance.happens(0.2));
    design.add(design.line({0, 0, 0}, {chance.between(0, 1e9), 5000, 0}), id);
    levels.push_back(id);
  }
  // The first group is removed until none is left, so that no earlier group stays beside the one
  // made below.
  ViewGroupCollection& groups = design.file().GetViewGroups();
  while (const ViewGroup* seeds = groups.at(0)) groups.remove(seeds);
  std::shared_ptr<ViewGroup> group;
  if (failed(ViewGroup::Create(group, design.model(), L"Work"))) throw std::runtime_error("no views");
  for (ViewInfo& view : group->views) {
    if (chance.happens(0.3)) view.geometry.flags[0] = ViewGeomInfo::kOpen;
    view.geometry.delta = {400000, 400000, 400000};
    for (const DgnLevelId level : levels) view.SetLevelDisplay(*design.model(), level, chance.happens(0.5));
  }
  if (failed(group->SaveChanges())) throw std::runtime_error("no views");
  if (chance.happens(0.3)) design.addModel(L"Details");
  design.save(path);
}

}  // namespace

void saveOldDesign(bool isV8, const Chance& chance, bool hasColors, const KyString& path) {
  (isV8 ? saveV8 : saveV7)(chance, hasColors, path);
}
