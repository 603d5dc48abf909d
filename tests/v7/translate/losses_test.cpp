// What a version 7 file cannot hold is told, and what it can hold comes back.
#include <filesystem>

#include "platform/host/database/db_layout.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_face.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/system/system.h"
#include "tests/support/images.h"
#include "tests/support/table_records.h"
#include "tests/support/v7_export.h"

namespace {

using Notes = std::vector<KyString>;

// The tests read the notes back as a list, so what is told, how often and in what order can be
// compared. The address of that list goes through the untyped pointer that listen gets.
class V7Losses : public V7Export {
 protected:
  static std::uint8_t listen(MsReportRecord* record, void* notes) {
    static_cast<Notes*>(notes)->push_back(record->text);
    return 1;
  }
  // Writes to the same target() each time, so a second call in a test replaces the design of the
  // first, while the drawing keeps what was added before.
  Notes notesOfExport(Status expected = Status::Ok, const MsDgnExportOptions& options = {}) {
    Notes notes;
    EXPECT_EQ(DGNExport2(target().c_str(), options, &drawing.database, nullptr, false, listen, &notes), expected);
    return notes;
  }
  // Converts the first item of the file into the drawing of the fixture. The item is closed before
  // the file that it was taken from.
  Notes notesOfImport(const std::string& design) {
    writeFile(L"design.dgn", design);
    Notes notes;
    const DgnFileHandle file = DGNLoadFile(path(L"design.dgn"), KyString(), 0x80000000, 1);
    const DgnItemHandle item = DGNGetItem(file, 0);
    const MsDgnImportOptions options;
    EXPECT_EQ(DGNConvertItemEx2(item, &options, &drawing.database, listen, &notes), Status::Ok);
    EXPECT_EQ(DGNCloseItem(item), Status::Ok);
    EXPECT_EQ(DGNCloseFile(file), Status::Ok);
    return notes;
  }
  KyDbObjectId addLine(KyDbObjectId block = {}) {
    return drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 1, 0}), block);
  }
  // Returns the block of the layout, so that a caller can draw on it. Without a paper size a
  // layout is told as left out, but not while it is empty.
  KyDbObjectId addLayout(const KyString& name, bool hasPaper) {
    KyDbObjectId layout, block;
    EXPECT_EQ(KyDbLayoutManager().createLayout(name, layout, block, &drawing.database), Status::Ok);
    if (hasPaper) (void)kydbSetPaperSize(Drawing::write<KyDbLayout>(layout).get(), 420, 297);
    return block;
  }
  void addLineOnLayer(const KyString& layer) {
    const KyDbObjectId line = addLine();
    (void)Drawing::write<KyDbEntity>(line)->setLayer(
        addRecord<KyDbLayerTableRecord>(drawing, SymbolTable::Layer, layer)->objectId());
  }
};

std::string textOf(const V7Design& design) {
  const std::vector<std::uint8_t> bytes = design.bytes();
  return {bytes.begin(), bytes.end()};
}

}  // namespace

TEST_F(V7Losses, AnExportTellsWhatItLeavesOut) {
  addLine();
  addLayout(L"Empty", false);
  drawing.add(std::make_unique<KyDbAttributeDefinition>(KyGePoint3d{1, 2, 0}, L"oak", L"KIND", L""));
  const KyString loneDefinition = L"Attribute definitions outside of blocks became texts: 1 (KIND).";
  EXPECT_EQ(notesOfExport(), Notes{loneDefinition});

  const KyDbObjectId block = drawing.addBlock(L"TANK");
  drawing.add(std::make_unique<KyDbFace>(), block);
  drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), block));
  (void)Drawing::write<KyDbEntity>(addLine())->setVisibility(Visibility::Invisible);
  // This layout lacks a paper size like the empty one, but has a line, so it is told.
  addLine(addLayout(L"Draft", false));
  // Layer L0 is kept out of plots, L1 to L5 are locked. From i = 3 on the lines go to layer 0, so
  // just L0, L1 and L2 are in use: the note counts 3 and is silent on L3 to L5.
  for (int i = 0; i < 6; ++i) {
    const auto layer = addRecord<KyDbLayerTableRecord>(drawing, SymbolTable::Layer, KyString().format(L"L%d", i));
    const KyDbObjectId used = i < 3 ? layer->objectId() : drawing.database.layerZeroId();  // an empty one tells nothing
    ASSERT_EQ(Drawing::write<KyDbLine>(addLine())->setLayer(used), Status::Ok);
    i == 0 ? layer->setIsPlottable(false) : layer->setIsLocked(true);
  }
  loadImageModule();
  const KyString scan(230, L's');
  (void)addImage(drawing, scan);
  EXPECT_EQ(
      notesOfExport(),
      (Notes{L"Entities of a kind that design files lack were left out: 1 (face in block TANK).",
             L"Invisible entities were left out: 1 (line on layer 0).",
             L"Images and references whose file names do not fit into version 7 were left out: 1 (" + scan + L").",
             L"Layouts without a paper size were left out: 1 (Draft).", loneDefinition,
             L"Layers are no longer locked or kept out of plots: 3 (L0, L1, L2)."}));
}

// Designs that attach this one may show the places of its table in their own colours.
TEST_F(V7Losses, TrueColoursTakeUnusedPlacesOfColoursLikeThem) {
  // White given as a true colour comes back a little darker, as 247 in all three parts, and so
  // stays apart from index 7. The other three return exactly as given.
  const KyCmColor green = KyCmColor::fromRgb(0, 155, 72), teal = KyCmColor::fromIndex(143),
                  pen = KyCmColor::fromIndex(7), pale = KyCmColor::fromRgb(247, 247, 247);
  const std::pair<KyCmColor, KyCmColor> cases[] = {
      {green, green}, {teal, teal}, {pen, pen}, {KyCmColor::fromRgb(255, 255, 255), pale}};
  for (const auto& [given, returned] : cases) Drawing::write<KyDbEntity>(addLine())->setColor(given);
  EXPECT_EQ(notesOfExport(), Notes());
  Drawing copy;
  ASSERT_EQ(importFile(target(), copy), Status::Ok);
  const auto lines = entitiesOf(copy.database.modelSpaceId());
  ASSERT_EQ(lines.size(), std::size(cases));
  for (std::size_t i = 0; i < lines.size(); ++i) EXPECT_EQ(lines[i]->color(), cases[i].second) << i;
  ASSERT_EQ(readDesign(target()), Status::Ok);
  // The first line is the green one. Where a design shows this place in the colours of the palette
  // instead of those of the table, the line looks like colour 143.
  const auto& line = static_cast<const MsV7GrElement&>(*elements(v7::type::kLine).front());
  EXPECT_EQ(paletteColor(line.getColor()), paletteColor(143));
}

// So many would take the places of red and green, too, which others go on drawing with.
TEST_F(V7Losses, TheColoursOfAPictureBecomeTheNearestOfThePalette) {
  const auto add = [&](const KyCmColor& color) { Drawing::write<KyDbEntity>(addLine())->setColor(color); };
  for (int i = 0; i < 2 * 343; ++i) {  // all that lie 40 apart, twice
    // Counts i in base 7, each digit times 40: i = 8 has the digits 1, 1 and 0 and gives 40, 40,
    // 0. The largest part, 6 * 40 = 240, fits into a byte, and from i = 343 on the colours repeat.
    const auto part = [i](int steps) { return static_cast<std::uint8_t>(i / steps % 7 * 40); };
    add(KyCmColor::fromRgb(part(1), part(7), part(49)));
  }
  add(KyCmColor::fromRgb(255, 255, 255));
  const Notes notes = notesOfExport();
  ASSERT_EQ(notes.size(), 1u);
  EXPECT_TRUE(notes[0].startsWith(L"Colours became the nearest of the 256 that version 7 has: ")) << notes[0].toUtf8();
  Drawing copy;
  ASSERT_EQ(importFile(target(), copy), Status::Ok);
  // With too many colours for the table the lines come back with palette indexes, and even white
  // must not land on index 7.
  for (const KyDbEntity* entity : entitiesOf(copy.database.modelSpaceId())) {
    ASSERT_EQ(entity->color().colorMethod(), ColorMethod::Index);
    ASSERT_NE(entity->color().colorIndex(), 7);
  }
}

TEST_F(V7Losses, AGradientBecomesAFillOfItsFirstColor) {
  auto hatch = std::make_unique<KyDbHatch>();
  ASSERT_EQ(hatch->setGradientName(L"LINEAR"), Status::Ok);
  KyCmColor red, blue;
  (void)red.setColorIndex(1);
  (void)blue.setColorIndex(5);
  ASSERT_EQ(hatch->setGradientColors({red, blue}, {0.0f, 1.0f}), Status::Ok);
  ASSERT_EQ(hatch->appendLoop(hatchloop::kExternal | hatchloop::kPolyline, {{0, 0}, {4, 0}, {4, 4}, {0, 4}}, {}),
            Status::Ok);
  drawing.add(std::move(hatch));
  EXPECT_EQ(notesOfExport(), Notes{L"Gradients became fills of one colour: 1."});
  Drawing copy;
  ASSERT_EQ(importFile(target(), copy), Status::Ok);
  const auto& fill = onlyOf<KyDbHatch>(entitiesOf(copy.database.modelSpaceId()));
  EXPECT_TRUE(fill.isSolidFill());
  EXPECT_EQ(fill.color().colorIndex(), 1);
}

TEST_F(V7Losses, NamesInOtherLettersStayApart) {
  // Wände and Lazienka keep their names. Двери and Стены have five letters each and would both
  // become five underscores, so the second gets _1 behind them. Łazienka loses just its first
  // letter to an underscore, which keeps it apart from Lazienka.
  for (const wchar_t* layer : {L"Стены", L"Двери", L"Wände", L"Łazienka", L"Lazienka"}) addLineOnLayer(layer);
  EXPECT_EQ(notesOfExport(), Notes{L"Layers have other names in version 7: 3 (Łazienka is _azienka, Двери is _____, "
                                   L"Стены is ______1)."});
  Drawing copy;
  ASSERT_EQ(importFile(target(), copy), Status::Ok);
  std::set<KyString> layers;
  for (const KyDbEntity* entity : entitiesOf(copy.database.modelSpaceId())) layers.insert(entity->layerName());
  EXPECT_EQ(layers.size(), 5u);
  EXPECT_TRUE(layers.contains(L"Wände"));
}

TEST_F(V7Losses, LayersBeyondTheLastLevelShareOneAndAreNamed) {
  for (int i = 1; i <= 64; ++i) addLineOnLayer(KyString().format(L"L%02d", i));
  EXPECT_EQ(notesOfExport(), Notes{L"Layers share a level with another one, since version 7 has only 63: 1 (L64)."});

  // Freezes L64 alone. The layer with which it shares a level shows, and hiding the level would
  // hide that one too, so L64 shows as well and is told.
  for (const KyDbObjectId id :
       kydbPeek<KyDbLayerTable>(drawing.database.symbolTableId(SymbolTable::Layer))->recordIds()) {
    const auto layer = Drawing::write<KyDbLayerTableRecord>(id);
    ASSERT_EQ(layer->setIsFrozen(layer->name() == L"L64"), Status::Ok);
  }
  EXPECT_EQ(notesOfExport().front(), L"Hidden layers show, since they share a level with one that does: 1 (L64).");
}

TEST_F(V7Losses, FilesThatAnExportReplacesComeBackWhenALaterOneFails) {
  addLine();
  addLine(addLayout(L"A3", true));
  EXPECT_EQ(notesOfExport(), Notes());
  // The drawing gives two files, out.dgn for the model and another for the layout A3. New content
  // in the first shows whether it is put back, and write protection on the second makes the export
  // fail.
  writeFile(L"out.dgn", "old");
  std::filesystem::permissions(folder() + "/out - A3.dgn", std::filesystem::perms::owner_read);
  MsDgnExportOptions replacing;
  replacing.conversionMode = 1;
  const Notes notes = notesOfExport(Status::FileNotFound, replacing);
  ASSERT_FALSE(notes.empty());
  EXPECT_TRUE(notes[0].contains(L"out - A3.dgn")) << notes[0].toUtf8();
  EXPECT_TRUE(readFile(L"out.dgn") == "old");
}

// Nobody knows where it lay for the designs that attach it.
TEST_F(V7Losses, ReplacingADesignThatCannotBeReadIsTold) {
  addLine();
  // The first export makes the file and the second replaces one that can be read, so neither has
  // anything to tell.
  EXPECT_EQ(notesOfExport(), Notes());
  EXPECT_EQ(notesOfExport(), Notes());
  failReads(path(L"out.dgn"));
  const Notes notes = notesOfExport();
  ASSERT_EQ(notes.size(), 1u);
  EXPECT_TRUE(notes[0].contains(L"until these are exported again")) << notes[0].toUtf8();
}

TEST_F(V7Losses, AnImportTellsWhatItsReaderPassedOver) {
  const v7words::Words line = v7words::line({.level = 5}, {0, 0, 0}, {1000000, 0, 0});
  EXPECT_EQ(notesOfImport(textOf(V7Design().add(line))), Notes());
  // Counted are the 19, once for itself and not for its two lines, and the 18 inside the 12. The
  // deleted 24 is no loss.
  EXPECT_EQ(notesOfImport(textOf(V7Design()
                                     .add(v7words::complex(19, {}, {line, line}))
                                     .add(v7words::complex(12, {}, {line, v7words::element(18, {}, {0, 0})}))
                                     .add(v7words::deleted(v7words::element(24, {}, {0, 0})))
                                     .add(line))),
            Notes{L"Solids and surfaces were left out: 2."});

  // With its last 20 bytes cut off the design is still imported with Status::Ok, so the note is
  // what tells that something may be missing.
  std::string design = textOf(V7Design().add(line).add(line));
  design.resize(design.size() - 20);
  const Notes notes = notesOfImport(design);
  ASSERT_EQ(notes.size(), 1u);
  EXPECT_TRUE(notes[0].startsWith(L"Drawings may be incomplete, as their design files break off: 1 ("))
      << notes[0].toUtf8();
}
