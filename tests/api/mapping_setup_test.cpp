/*
 * Builds mapping setups in memory and checks the collection that holds them, the removal of
 * duplicates, copying between directions and the way through an IniFile and back. Small helpers
 * make the items and hand them over, as setups own their items and collections own their setups. A
 * setup's kind decides which side of an item counts as its source, and duplicates are judged by
 * that side. The settings stay in memory throughout, so no test needs a file on disk.
 */
#include "api/settings/mapping_setup.h"

#include <gtest/gtest.h>

#include "api/settings/ini_file.h"

namespace {

DgnOwned<IDgnMappingSetup> makeSetup(const wchar_t* name, MappingKind kind = MappingKind::Import) {
  DgnOwned<IDgnMappingSetup> setup(new CDgnMappingSetup);
  setup->setName(name);
  setup->setKind(kind);
  return setup;
}

void addWeight(IDgnMappingSetup& setup, std::int32_t dgn, std::int32_t dwg) {
  setup.addLineWeightItem(DgnOwned<IDgnMappingItemLineWeight>(new CMappingItemLineWeight(dgn, dwg)));
}

template <class Item, class Interface>
void addNames(IDgnMappingSetup& setup, void (IDgnMappingSetup::*add)(DgnOwned<Interface>), const wchar_t* dgn,
              const wchar_t* dwg) {
  // Held as the concrete class, it turns into an owner of the interface when moved into the add
  // method. That is why both types are template parameters.
  DgnOwned<Item> item(new Item);
  item->setDgnName(dgn);
  item->setDwgName(dwg);
  (setup.*add)(std::move(item));
}
void addLayer(IDgnMappingSetup& setup, const wchar_t* dgn, const wchar_t* dwg) {
  addNames<CMappingItemLayer>(setup, &IDgnMappingSetup::addLayerItem, dgn, dwg);
}

void addColor(IDgnMappingSetup& setup, std::uint32_t dgn, const KyCmColor& dwg) {
  DgnOwned<IDgnMappingItemColor> item(new CMappingItemColor);
  item->setDgnColor(dgn);
  item->setDwgColor(dwg);
  setup.addColorItem(std::move(item));
}

// A colour with the method None is what an item reports as unset on its DWG side.
KyCmColor unsetColor() {
  KyCmColor color;
  EXPECT_EQ(color.setColorMethod(ColorMethod::None), Status::Ok);
  return color;
}

TEST(MappingSetups, RefuseWhatWouldBreakTheCollection) {
  CDgnMappingSetups setups;
  ASSERT_EQ(setups.getCount(), 1u);
  IDgnMappingSetup* standard = setups.getFirst();
  EXPECT_EQ(standard->getKind(), MappingKind::Standard);
  EXPECT_EQ(standard->getId(), 0u);

  DgnOwned<IDgnMappingSetup> setup = makeSetup(L"Roads");
  // A setup outside any collection has this id. A real one is given by add().
  EXPECT_EQ(setup->getId(), 0xBDBDBDBDu);
  EXPECT_TRUE(setups.add(setup));
  // add() takes the owner by reference and empties it only on success. After a refusal the caller
  // still owns the setup, which the loop below checks.
  EXPECT_EQ(setup, nullptr);
  // The list holds raw pointers because an initializer list cannot give up owners, and each round
  // takes its pointer back into one. The four fail for a name that differs only in case, an empty
  // name, a second standard setup and the name of the standard one.
  for (auto refused :
       {makeSetup(L"ROADS").release(), makeSetup(L"").release(), makeSetup(L"Other", MappingKind::Standard).release(),
        makeSetup(standard->getName().c_str()).release()}) {
    DgnOwned<IDgnMappingSetup> owned(refused);
    EXPECT_FALSE(setups.add(owned));
    EXPECT_EQ(owned.get(), refused);
  }

  // The standard setup stays, whether it is addressed by index or by id.
  EXPECT_FALSE(setups.removeAt(0));
  EXPECT_FALSE(setups.removeById(0));
  // An id that nobody has counts as removed, whereas an unknown name gives false.
  EXPECT_TRUE(setups.removeById(99));
  EXPECT_TRUE(setups.removeByName(L"roads"));
  EXPECT_FALSE(setups.removeByName(L"roads"));
  EXPECT_EQ(setups.getCount(), 1u);

  setup = makeSetup(L"Roads");
  EXPECT_TRUE(setups.add(setup));
  EXPECT_EQ(setups.getAt(1)->getId(), 2u) << "ids are never given twice";
}

TEST(MappingSetup, KeepsTheFirstOfEachSourceValue) {
  auto setup = makeSetup(L"S", MappingKind::Export);
  addWeight(*setup, 1, 13);
  addWeight(*setup, 2, 13);
  addWeight(*setup, 2, 25);
  addLayer(*setup, L"a", L"Wall");
  addLayer(*setup, L"b", L"WALL");
  addColor(*setup, 1, unsetColor());
  addColor(*setup, 2, unsetColor());
  addColor(*setup, 3, KyCmColor::fromIndex(3));
  addColor(*setup, 4, KyCmColor::fromIndex(3));
  // In an export the DWG side is the source. The weights 13, 13, 25 leave two items, "Wall" and
  // "WALL" are one layer, and two unset colours are equal, so the DGN colours 1 and 3 remain.
  setup->removeDuplicateLineWeights();
  setup->removeDuplicateLayers();
  setup->removeDuplicateColors();
  ASSERT_EQ(setup->getLineWeightCount(), 2u);
  EXPECT_EQ(setup->getLineWeightItem(0)->getDgnWeight(), 1);
  ASSERT_EQ(setup->getLayerCount(), 1u);
  EXPECT_EQ(setup->getLayerItem(0)->getDgnName(), L"a");
  ASSERT_EQ(setup->getColorCount(), 2u);
  EXPECT_EQ(setup->getColorItem(1)->getDgnColor(), 3u);

  setup->setKind(MappingKind::Import);  // now the design file's side counts
  // The items left are 1 to 13 and 2 to 25. With the DGN side as source the new 1 to 50 repeats
  // the first and is dropped, which makes two again.
  addWeight(*setup, 1, 50);
  setup->removeDuplicateLineWeights();
  EXPECT_EQ(setup->getLineWeightCount(), 2u);
}

TEST(MappingSetup, CopiesIntoTheOtherDirectionWithoutColours) {
  auto source = makeSetup(L"S");
  addWeight(*source, 1, 13);
  addWeight(*source, 2, 13);
  addLayer(*source, L"a", L"Wall");
  addColor(*source, 1, KyCmColor::fromIndex(1));
  auto copy = makeSetup(L"T");
  ASSERT_TRUE(copy->copyFrom(MappingKind::Export, *source));
  EXPECT_EQ(copy->getName(), L"S");
  EXPECT_EQ(copy->getKind(), MappingKind::Export);
  // Both weights map to 13, which in an export is the same source twice, so only the first
  // survives the copy.
  EXPECT_EQ(copy->getLineWeightCount(), 1u);
  EXPECT_EQ(copy->getLayerCount(), 1u);
  EXPECT_EQ(copy->getColorCount(), 0u);
  // A copy replaces what the setup held before: there are two weights now, not three. In the same
  // direction the colours come along.
  ASSERT_TRUE(copy->copyFrom(MappingKind::Import, *source));
  EXPECT_EQ(copy->getLineWeightCount(), 2u);
  EXPECT_EQ(copy->getColorCount(), 1u);
  EXPECT_FALSE(copy->copyFrom(MappingKind::Standard, *source));

  // The temporary collection lives until the end of this statement, which is long enough for the
  // copy. The layer from before is gone afterwards.
  ASSERT_TRUE(copy->copyFrom(MappingKind::Import, *CDgnMappingSetups().getFirst()));
  EXPECT_EQ(copy->getLineWeightCount(), 34u);
  EXPECT_EQ(copy->getLayerCount(), 0u);
}

TEST(MappingSetups, ComeBackFromTheSettingsFile) {
  addColorBookEntry(L"Book", L"Rust", 183, 65, 14);
  CDgnMappingSetups setups;
  auto setup = makeSetup(L"Roads", MappingKind::Export);
  setup->setDescription(L"for the road office");
  addWeight(*setup, -1, -3);
  addWeight(*setup, 0, 0);
  // Leaves 0 as a real value on the DGN side and unsets the DWG side, so the file has to keep zero
  // and unset apart.
  setup->getLineWeightItem(1)->setDwgLineWeight(0, true);
  addNames<CMappingItemLineType>(*setup, &IDgnMappingSetup::addLineTypeItem, L" 3 ", L" DASHED ");
  addLayer(*setup, L"", L"");  // is not written, and its number stays free
  addLayer(*setup, L"Kerb ", L" K");
  KyCmColor book = KyCmColor::fromRgb(183, 65, 14);
  KyString bookName = L"Book";
  EXPECT_EQ(book.setNames(L"Rust", &bookName), Status::Ok);
  for (const KyCmColor& color :
       {KyCmColor(), KyCmColor::fromIndex(0), KyCmColor::fromIndex(5), KyCmColor::fromRgb(1, 2, 3), book, unsetColor()})
    addColor(*setup, 5, color);
  addColor(*setup, 300, KyCmColor::fromIndex(1));
  addColor(*setup, static_cast<std::uint32_t>(-2), KyCmColor::fromIndex(1));
  ASSERT_TRUE(setups.add(setup));

  // Never written to disk, so what is tested is the choice of keys and values and not their
  // encoding.
  IniFile file;
  setups.save(file);
  CDgnMappingSetups loaded;
  loaded.load(file);
  ASSERT_EQ(loaded.getCount(), 2u);
  // A new collection numbers its standard setup 0, but after load() it is 1. An id is therefore no
  // lasting name for a setup.
  EXPECT_EQ(loaded.getFirst()->getId(), 1u);
  const IDgnMappingSetup& read = *loaded.getAt(1);
  EXPECT_EQ(read.getName(), L"Roads");
  EXPECT_EQ(read.getDescription(), L"for the road office");
  EXPECT_EQ(read.getKind(), MappingKind::Export);

  ASSERT_EQ(read.getLineWeightCount(), 2u);
  EXPECT_EQ(read.getLineWeightItem(0)->getDgnWeight(), -1);
  EXPECT_EQ(read.getLineWeightItem(0)->getDwgLineWeight(), -3);
  EXPECT_FALSE(read.getLineWeightItem(1)->isDgnUnset());
  EXPECT_TRUE(read.getLineWeightItem(1)->isDwgUnset());
  // The DGN name of a line type keeps its blanks, while its DWG name and the layer names lose
  // theirs.
  EXPECT_EQ(read.getLineTypeItem(0)->getDgnName(), L" 3 ");
  EXPECT_EQ(read.getLineTypeItem(0)->getDwgName(), L"DASHED");
  ASSERT_EQ(read.getLayerCount(), 1u);
  EXPECT_EQ(read.getLayerItem(0)->getDgnName(), L"Kerb");

  const IDgnMappingSetup& written = *setups.getAt(1);
  // Six colours from the loop and two single ones. Items 0 to 4 come back equal, 5 stays unset,
  // 300 is no valid DGN colour and comes back unset, and -2 is kept.
  ASSERT_EQ(read.getColorCount(), 8u);
  for (std::uint32_t i = 0; i < 5; ++i)
    EXPECT_EQ(read.getColorItem(i)->getDwgColor(), written.getColorItem(i)->getDwgColor()) << i;
  EXPECT_TRUE(read.getColorItem(5)->isDwgUnset());
  EXPECT_TRUE(read.getColorItem(6)->isDgnUnset());
  EXPECT_EQ(read.getColorItem(7)->getDgnColor(), static_cast<std::uint32_t>(-2));
}

TEST(MappingSetups, ReadOnlyTheKeysThatExist) {
  IniFile file;
  file.setString(L"Whatever", L"Name", L"S");
  // Going by this count would mean some two billion steps, so the reader has to look at the keys
  // that are there.
  file.setString(L"Whatever", L"LayerCount", L"2147483647");
  // Only the numbers 0, 7 and 10 count. 010 has a leading zero, 2147483647 is not below the count,
  // x is no number and the last one is too large. One side is enough for an item, and each value
  // repeats its key so that the checks can tell them apart.
  for (const wchar_t* key : {L"DGNLevel0", L"DWGLayer7", L"DGNLevel10", L"DGNLevel010", L"DGNLevel2147483647",
                             L"DGNLevelx", L"DGNLevel99999999999"})
    file.setString(L"Whatever", key, key);
  file.setString(L"Whatever", L"LWCount", L"1");
  // "bycell" is read as -2 even in small letters. "thick" means nothing, which leaves that side
  // unset but keeps the item.
  file.setString(L"Whatever", L"DGNLWeight0", L"bycell");
  file.setString(L"Whatever", L"DWGLWeight0", L"thick");
  file.setString(L"Whatever", L"DGNLWeight1", L"3");  // beyond the count
  // Without a Name entry the section is no setup, so the count below is the standard one and S.
  file.setString(L"NoName", L"LWCount", L"1");

  CDgnMappingSetups setups;
  setups.load(file);
  ASSERT_EQ(setups.getCount(), 2u);
  const IDgnMappingSetup& setup = *setups.getAt(1);
  // The section names no kind, and Import is what it gets then.
  EXPECT_EQ(setup.getKind(), MappingKind::Import);
  ASSERT_EQ(setup.getLayerCount(), 3u);
  EXPECT_EQ(setup.getLayerItem(0)->getDgnName(), L"DGNLevel0");
  EXPECT_EQ(setup.getLayerItem(1)->getDwgName(), L"DWGLayer7");
  EXPECT_EQ(setup.getLayerItem(2)->getDgnName(), L"DGNLevel10");
  ASSERT_EQ(setup.getLineWeightCount(), 1u);
  EXPECT_EQ(setup.getLineWeightItem(0)->getDgnWeight(), -2);
  EXPECT_TRUE(setup.getLineWeightItem(0)->isDwgUnset());
}

}  // namespace
