// How mapping setups stand in the settings file: one section each. An item is a pair of keys with the same number, the
// design file's side and the drawing's side.
#include <charconv>
#include <optional>
#include <set>
#include <span>

#include "api/settings/ini_file.h"
#include "api/settings/mapping_setup.h"
#include "core/values/names.h"

namespace {

// Describes one list so that readItems and writeItems can serve all four: the key that holds the
// count, the beginnings of the two numbered keys, and the setup's methods for that list. Item is
// the class to create, Interface the type that the setup hands out and takes.
template <class Item, class Interface>
struct ItemList {
  using ItemType = Item;
  const wchar_t* countKey;
  const wchar_t* dgnKey;
  const wchar_t* dwgKey;
  std::uint32_t (IDgnMappingSetup::*count)() const;
  Interface* (IDgnMappingSetup::*item)(std::uint32_t) const;
  void (IDgnMappingSetup::*add)(DgnOwned<Interface>);
};

// The four lists of a setup, for reading and writing alike.
template <class Visit>
void forEachList(Visit visit) {
  using Setup = IDgnMappingSetup;
  // These key names are the file format. A changed name would make existing files lose that list
  // when they are read.
  visit(ItemList<CMappingItemLineWeight, IDgnMappingItemLineWeight>{
      L"LWCount", L"DGNLWeight", L"DWGLWeight", &Setup::getLineWeightCount, &Setup::getLineWeightItem,
      &Setup::addLineWeightItem});
  visit(ItemList<CMappingItemLineType, IDgnMappingItemLineType>{L"LTCount", L"DGNLStyle", L"DWGLType",
                                                                &Setup::getLineTypeCount, &Setup::getLineTypeItem,
                                                                &Setup::addLineTypeItem});
  visit(ItemList<CMappingItemColor, IDgnMappingItemColor>{
      L"ColorCount", L"DGNColor", L"DWGColor", &Setup::getColorCount, &Setup::getColorItem, &Setup::addColorItem});
  visit(ItemList<CMappingItemLayer, IDgnMappingItemLayer>{
      L"LayerCount", L"DGNLevel", L"DWGLayer", &Setup::getLayerCount, &Setup::getLayerItem, &Setup::addLayerItem});
}

struct NamedValue {
  const wchar_t* name;
  std::int32_t value;
};
// Serves for weights and colours alike, as both use the same negative codes on the DGN side.
constexpr NamedValue kDgnValues[] = {{L"BYLEVEL", -1}, {L"BYCELL", -2}};
constexpr NamedValue kLineWeightValues[] = {{L"BYLAYER", -1}, {L"BYBLOCK", -2}, {L"DEFAULT", -3}};

constexpr std::wstring_view kBookSeparator = L"|:";

KyString numberText(std::int32_t value) { return KyString().format(L"%d", value); }

// With the DGN names, -1 becomes "BYLEVEL" and 7 becomes "7".
KyString valueText(std::int32_t value, std::span<const NamedValue> names) {
  for (const NamedValue& named : names)
    if (named.value == value) return named.name;
  return numberText(value);
}

// Nothing for a text that is neither a name nor a number.
std::optional<std::int32_t> textValue(const KyString& text, std::span<const NamedValue> names) {
  for (const NamedValue& named : names)
    if (text.equalsNoCase(named.name)) return named.value;
  auto number = static_cast<std::int32_t>(text.asUDeci(2));
  // A negative result counts as no number, so the negative codes can be had through their names
  // only.
  return number < 0 ? std::nullopt : std::optional(number);
}

KyString colorText(const KyCmColor& color) {
  // A book colour is written by its names before its method is looked at, since the number alone
  // would lose them.
  if (color.bookName() && color.colorName()) return *color.bookName() + kBookSeparator + *color.colorName();
  switch (color.colorMethod()) {
    case ColorMethod::ByLayer:
      return L"BYLAYER";
    case ColorMethod::ByBlock:
      return L"BYBLOCK";
    case ColorMethod::Index:
      return numberText(color.colorIndex());
    case ColorMethod::TrueColor:
      return KyString().format(L"%d,%d,%d", color.red(), color.green(), color.blue());
    default:
      // An empty text stands for an unset side, here as in the other items.
      return {};
  }
}

KyCmColor textColor(const KyString& text) {
  KyCmColor color;
  // The forms are tried from the most to the least specific: book colour, then a text with a comma
  // as RGB, then a colour index or name. A failed attempt falls through to the next. "Book|:Red"
  // is split at place 4 into "Book" and, two characters on, "Red".
  if (std::size_t at = text.find(kBookSeparator); at != KyString::npos && at > 0) {
    if (succeeded(kycmGetColorFromColorBookName(text.left(at), text.mid(at + kBookSeparator.size()), color)))
      return color;
  }
  if (std::size_t at = text.find(L","); at != KyString::npos && at > 0) {
    if (succeeded(kycmGetColorFromRGBName(text, color))) return color;
  }
  if (succeeded(kycmGetColorFromACIName(text, color))) return color;
  // A new object, so that nothing from the failed attempts ends up in the result.
  KyCmColor unset;
  (void)unset.setColorMethod(ColorMethod::None);  // a known method is never refused
  return unset;
}

// ---- The two sides of an item as texts, and an item from its texts.

std::pair<KyString, KyString> itemTexts(const IDgnMappingItemLineWeight& item) {
  return {item.isDgnUnset() ? KyString() : valueText(item.getDgnWeight(), kDgnValues),
          item.isDwgUnset() ? KyString() : valueText(item.getDwgLineWeight(), kLineWeightValues)};
}

std::pair<KyString, KyString> itemTexts(const IDgnMappingItemNames& item) {
  return {item.getDgnName(), item.getDwgName()};
}

std::pair<KyString, KyString> itemTexts(const IDgnMappingItemColor& item) {
  // The colour is unsigned, and the cast brings the symbolic codes back: 0xFFFFFFFF becomes -1 and
  // is written as "BYLEVEL". The unset value has to be ruled out first.
  return {item.isDgnUnset() ? KyString() : valueText(static_cast<std::int32_t>(item.getDgnColor()), kDgnValues),
          colorText(item.getDwgColor())};
}

void setItem(CMappingItemLineWeight& item, const KyString& dgnText, const KyString& dwgText) {
  std::optional<std::int32_t> dgn = textValue(trimName(dgnText), kDgnValues);
  std::optional<std::int32_t> dwg = textValue(trimName(dwgText), kLineWeightValues);
  // For a text without a value the 0 is only a filler; the setters ignore it when the flag is
  // true.
  item.setDgnWeight(dgn.value_or(0), !dgn);
  item.setDwgLineWeight(dwg.value_or(0), !dwg);
}

void setItem(CMappingItemLineType& item, const KyString& dgnText, const KyString& dwgText) {
  item.setDgnName(dgnText);  // names of line styles may begin or end with a blank
  item.setDwgName(trimName(dwgText));
}

void setItem(CMappingItemLayer& item, const KyString& dgnText, const KyString& dwgText) {
  item.setDgnName(trimName(dgnText));
  item.setDwgName(trimName(dwgText));
}

void setItem(CMappingItemColor& item, const KyString& dgnText, const KyString& dwgText) {
  std::int32_t dgn = textValue(trimName(dgnText), kDgnValues).value_or(IDgnMappingItemColor::kDgnUnset);
  // Negative codes pass the test and turn into large unsigned values, so "BYLEVEL" is stored as
  // 0xFFFFFFFF. A number from 256 up, such as 300, leaves the colour unset.
  item.setDgnColor(dgn < 256 ? static_cast<std::uint32_t>(dgn) : IDgnMappingItemColor::kDgnUnset);
  item.setDwgColor(textColor(trimName(dwgText)));
}

// ---- Lists of items.

// The numbers below the count that keys with this name carry. The count comes from the file and may be anything, so
// the keys are walked and not the numbers.
void collectIndexes(const IniFile::Section& keys, const KyString& name, int count, std::set<int>& indexes) {
  // The keys are sorted, so those with the same beginning stand together and the walk can stop at
  // the first that differs.
  for (auto at = keys.lower_bound(name); at != keys.end() && at->first.startsWith(name); ++at) {
    std::string digits = at->first.mid(name.length()).toUtf8();
    int index = -1;
    auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), index);
    // Only the spelling that numberText produces is accepted. "07" would give 7, but the later
    // lookup asks for the key ending in "7" and would miss it.
    bool canonical =
        error == std::errc() && end == digits.data() + digits.size() && (digits.size() == 1 || digits.front() != '0');
    if (canonical && index >= 0 && index < count) indexes.insert(index);
  }
}

template <class List>
void readItems(const IniFile& file, const KyString& section, const List& list, IDgnMappingSetup& setup) {
  int count = 0;
  // Without a count the list is taken as empty, even if numbered keys are there.
  file.getInt(section, list.countKey, 0, count);
  std::set<int> indexes;
  // at() needs the section to exist, which readSetup has made certain by finding a name in it.
  collectIndexes(file.sections().at(section), list.dgnKey, count, indexes);
  // Numbers from both sides go into one set, so an item with only one of its two keys is read as
  // well, and only once.
  collectIndexes(file.sections().at(section), list.dwgKey, count, indexes);
  // The set gives the numbers in rising order, which keeps the order of the items. Gaps close up:
  // items 0 and 5 land in places 0 and 1.
  for (int index : indexes) {
    KyString dgnText, dwgText;
    file.getString(section, list.dgnKey + numberText(index), dgnText);
    file.getString(section, list.dwgKey + numberText(index), dwgText);
    if (dgnText.isEmpty() && dwgText.isEmpty()) continue;
    DgnOwned<typename List::ItemType> item(new typename List::ItemType);
    // The class of the item picks the setItem overload, which is why the concrete type is created
    // here.
    setItem(*item, dgnText, dwgText);
    (setup.*list.add)(std::move(item));
  }
}

template <class List>
void writeItems(IniFile& file, const KyString& section, const List& list, const IDgnMappingSetup& setup) {
  auto count = static_cast<std::int32_t>((setup.*list.count)());
  // The count includes the items skipped below, and the others keep their place as number. Of
  // three items with an empty middle one, keys 0 and 2 are written with a count of 3; a count of 2
  // would make the reader drop key 2.
  file.setString(section, list.countKey, numberText(count));
  for (std::int32_t i = 0; i < count; ++i) {
    auto [dgnText, dwgText] = itemTexts(*(setup.*list.item)(i));
    if (dgnText.isEmpty() && dwgText.isEmpty()) continue;
    file.setString(section, list.dgnKey + numberText(i), dgnText);
    file.setString(section, list.dwgKey + numberText(i), dwgText);
  }
}

bool readSetup(const IniFile& file, const KyString& section, IDgnMappingSetup& setup) {
  KyString text;
  // A section without this key is no setup, and its other keys are not looked at.
  if (!file.getString(section, L"Name", text)) return false;
  setup.setName(text);
  if (file.getString(section, L"Description", text)) setup.setDescription(text);
  int isImport = 1;
  // A missing key means import. A value that is no number reads as 0 and so means export.
  file.getInt(section, L"IsImport", 1, isImport);
  setup.setKind(isImport ? MappingKind::Import : MappingKind::Export);

  forEachList([&](const auto& list) { readItems(file, section, list, setup); });
  return true;
}

void writeSetup(IniFile& file, const KyString& section, const IDgnMappingSetup& setup) {
  file.setString(section, L"Name", setup.getName());
  file.setString(section, L"Description", setup.getDescription());
  file.setString(section, L"IsImport", setup.getKind() == MappingKind::Import ? L"1" : L"0");
  forEachList([&](const auto& list) { writeItems(file, section, list, setup); });
}

}  // namespace

// Every section with a name in it is a mapping setup, whatever the section is called.
void CDgnMappingSetups::load(const IniFile& file) {
  // This removes the standard setup as well, so it has to be added again before the others to come
  // first.
  clear();
  addStandardSetup();
  for (const auto& [section, keys] : file.sections()) {
    DgnOwned<IDgnMappingSetup> setup(new CDgnMappingSetup);
    // A setup whose name is taken is refused and freed at the end of this turn, so the first
    // section with that name wins.
    if (readSetup(file, section, *setup)) add(setup);
  }
}

void CDgnMappingSetups::save(IniFile& file) const {
  // Sections are numbered from 1 in the order of the collection. The ids are not saved.
  int number = 0;
  for (const auto& setup : m_setups)
    if (setup->getKind() != MappingKind::Standard) writeSetup(file, L"MappingSetup" + numberText(++number), *setup);
}
