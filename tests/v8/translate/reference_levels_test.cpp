// The layers of external references, as the levels of the attachments that these become, and back.
#include <filesystem>
#include <optional>

#include "platform/host/database/db_xref.h"
#include "platform/host/entities/db_block_reference.h"
#include "tests/support/line_style_translator.h"
#include "tests/support/mapping_setups.h"
#include "tests/support/notes.h"
#include "tests/support/table_records.h"
#include "tests/support/v8_round_trip.h"

namespace {

// Both the options for the export and those for the import take this value, so that references are
// converted on the way out and back.
constexpr std::uint32_t kConvertReferences = 2;

// A test attaches a drawing with some layers, changes these as the referencing drawing sees them,
// and sends everything to a design and back. What arrives is kept in "returned", and returnedLayer
// looks up its layers.
class ReferenceLevels : public V8RoundTrip {
 protected:
  // Each layer has a line, the colour 1 and that linetype.
  void attachPartWith(std::initializer_list<const wchar_t*> layers, const wchar_t* linetype = L"Fence") {
    // This drawing is gone when the function ends, so it has to be saved before it is attached.
    // The reference then knows it by its file.
    Drawing part;
    const KyDbObjectId fence = addLinetype(part, linetype, {0.5, -0.25});
    for (const wchar_t* name : layers) {
      auto layer = addRecord<KyDbLayerTableRecord>(part, SymbolTable::Layer, name);
      layer->setColor(KyCmColor::fromIndex(1));
      (void)layer->setLinetype(fence);
      const KyDbObjectId id = layer->objectId();
      layer.close();
      (void)Drawing::write<KyDbLine>(part.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{3, 0, 0})))
          ->setLayer(id);
    }
    ASSERT_EQ(part.database.saveAs(path(L"part.dwg")), Status::Ok);
    KyDbObjectId block;
    ASSERT_EQ(attachXref(&drawing.database, path(L"part.dwg"), L"part", block), Status::Ok);
    drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), block));
  }
  // Layers of a reference bear the name of its block before a bar, so "Walls" is looked up as
  // "part|Walls".
  KyDbOpened<KyDbLayerTableRecord> layer(const KyString& name) const {
    return Drawing::write<KyDbLayerTableRecord>(
        record<KyDbLayerTableRecord>(SymbolTable::Layer, L"part|" + name)->objectId());
  }
  void exportAndImport(const KyString& mappingSetup = {}) {
    MsDgnExportOptions out;
    if (!mappingSetup.isEmpty()) out.mappingSetupName = mappingSetup;
    out.translationOption = kConvertReferences;
    ASSERT_EQ(exportDrawing(out), Status::Ok);
    importAgain(ConversionMode::Ask);
  }
  void importAgain(ConversionMode drawingOfPart) {
    MsDgnImportOptions in;
    in.translationOption = kConvertReferences;
    in.conversionMode = static_cast<std::uint32_t>(drawingOfPart);
    in.drawingFolder = path(KyString());
    // Each import gets a new drawing. The old one is destroyed here, and with it the layers that
    // returnedLayer gave out before.
    returned.emplace().database.setFilename(path(L"back.dwg"));
    ASSERT_EQ(importFile(target(), *returned, in), Status::Ok);
  }
  const KyDbLayerTableRecord& returnedLayer(const KyString& name) const {
    // The name of the block is read from the one reference in the model space, as it needn't be
    // "part" after the trip.
    const KyString part = nameOf(onlyOf<KyDbBlockReference>(entitiesOf(returned->database.modelSpaceId())).block());
    const auto* found = recordOf<KyDbLayerTableRecord>(*returned, SymbolTable::Layer, part + L"|" + name);
    if (!found) throw std::runtime_error("no layer " + (part + L"|" + name).toUtf8());
    return *found;
  }

  WithLineStyleTranslator translator;
  std::optional<Drawing> returned;
};

TEST_F(ReferenceLevels, ShowWhereOneOfTheirLayersDoes) {
  // Two layers share the level "All" and one has "Site" to itself. Old is off but Walls is on, so
  // "All" must show, and Old is the one layer that the note counts. Trees is alone on its level,
  // which can therefore stay hidden.
  useMappingSetup({{L"All", L"Old"}, {L"All", L"Walls"}, {L"Site", L"Trees"}});
  attachPartWith({L"Old", L"Walls", L"Trees"});
  for (const wchar_t* name : {L"Old", L"Trees"}) layer(name)->setIsOff(true);
  const auto notes = notesOf([&] { exportAndImport(L"Office"); });
  EXPECT_EQ(notes, std::vector<KyString>{L"Levels that references or views of sheets hide show again: 1 (part|Old)."});
  EXPECT_FALSE(returnedLayer(L"All").isOff());
  EXPECT_TRUE(returnedLayer(L"Site").isOff());
}

TEST_F(ReferenceLevels, KeepTheirNamesInANewerDesignThatCountsOtherwise) {
  attachPartWith({L"Doors", L"Furniture", L"Grid", L"Walls"});
  for (const wchar_t* name : {L"Furniture", L"Grid"}) layer(name)->setIsOff(true);
  exportAndImport();
  Drawing newer;
  // Furniture moves from the second place to the first and Walls from the fourth to the second.
  // Levels matched by their place alone would hide Walls instead of Furniture.
  for (const wchar_t* name : {L"Furniture", L"Walls", L"X-Grid"})  // the last was renamed
    addRecord<KyDbLayerTableRecord>(newer, SymbolTable::Layer, name);
  std::filesystem::remove(folder() + "/part.dgn");  // which would keep its numbers
  ASSERT_EQ(DGNExport(path(L"part.dgn").c_str(), {}, &newer.database, nullptr, true), Status::Ok);
  for (const ConversionMode mode : {ConversionMode::None, ConversionMode::All}) {
    importAgain(mode);
    EXPECT_TRUE(returnedLayer(L"Furniture").isOff());
    EXPECT_FALSE(returnedLayer(L"Walls").isOff());
  }
  // X-Grid is third, as Grid was, and so is hidden in its stead though its name is unknown. This
  // looks at the last import of the loop, the one with ConversionMode::All.
  EXPECT_TRUE(returnedLayer(L"X-Grid").isOff());
}

TEST_F(ReferenceLevels, KeepTheLooksThatTheReferencingDrawingGaveThem) {
  // Each layer but the first is changed in one respect, or two for Walls. Plain stays as it is and
  // shows that the looks of the part itself come through as well.
  attachPartWith({L"Plain", L"Walls", L"Roof.Tiles", L"Trees", L"Rails", L"Paths", L"Sky"});
  layer(L"Walls")->setColor(KyCmColor::fromIndex(5));
  layer(L"Walls")->setLineWeight(70);
  layer(L"Roof.Tiles")->setIsOff(true);
  (void)layer(L"Trees")->setIsFrozen(true);
  layer(L"Sky")->setColor(KyCmColor::fromRgb(10, 20, 133));
  const KyDbObjectId rail = addLinetype(drawing, L"Rail", {2, -1}), dashed = addLinetype(drawing, L"DGN2", {1, -1});
  (void)layer(L"Rails")->setLinetype(rail);
  (void)layer(L"Paths")->setLinetype(dashed);
  exportAndImport();

  const KyDbLayerTableRecord& plain = returnedLayer(L"Plain");
  EXPECT_FALSE(plain.isOff() || plain.isFrozen());
  EXPECT_EQ(plain.color().colorIndex(), 1);
  EXPECT_EQ(dashesOf(plain.linetype()), (std::vector{0.5, -0.25}));
  EXPECT_EQ(returnedLayer(L"Walls").color().colorIndex(), 5);
  EXPECT_EQ(returnedLayer(L"Walls").lineWeight(), 70);
  EXPECT_EQ(returnedLayer(L"Sky").color().color(), KyCmColor::fromRgb(10, 20, 133).color());
  // The full stop is replaced by a space on the way.
  EXPECT_TRUE(returnedLayer(L"Roof Tiles").isOff());
  EXPECT_TRUE(returnedLayer(L"Trees").isFrozen());
  EXPECT_EQ(nameOf(returnedLayer(L"Paths").linetype()), L"DGN2");
  // Here the dashes are compared and not the name, since they must be those of the referencing
  // drawing and not the 0.5 and -0.25 of the part.
  EXPECT_EQ(dashesOf(returnedLayer(L"Rails").linetype()), (std::vector{2.0, -1.0}));
}

TEST_F(ReferenceLevels, KeepTheDashesThatCameFromADesign) {
  // The linetype has the name that the test above gave to other dashes, but it belongs to the
  // part. Its own dashes must return, whatever the name suggests.
  attachPartWith({L"Walls"}, L"DGN2");
  exportAndImport();
  EXPECT_EQ(dashesOf(returnedLayer(L"Walls").linetype()), (std::vector{0.5, -0.25}));
}

}  // namespace
