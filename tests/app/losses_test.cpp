// What a conversion leaves out or changes, as the user of the program is told of it. A new kind of loss gets its line
// in the table here.
#include <filesystem>

#include "data/drawing.h"
#include "data/v7_design.h"
#include "data/v8_design.h"
#include "platform/dgn/element/area_fill.h"
#include "platform/dgn/element/properties.h"
#include "platform/host/annotation/db_attribute.h"
#include "platform/host/annotation/db_dimension.h"
#include "platform/host/annotation/db_field.h"
#include "platform/host/annotation/db_leader.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/database/db_filter.h"
#include "platform/host/database/db_hyperlink.h"
#include "platform/host/database/db_layout.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_face.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_parts.h"
#include "platform/host/entities/db_polyline.h"
#include "platform/host/entities/db_spline.h"
#include "tests/app/references_fixture.h"
#include "tests/support/dgnio_program.h"
#include "tests/support/host_fixture.h"
#include "tests/support/images.h"
#include "tests/support/table_records.h"

namespace {

// Checks what dgnio prints when a conversion loses something. A row of a table pairs a command
// with a function that writes its input and the one line expected in return; expectNotes runs the
// rows in turn. The add functions put one lossy thing into a drawing or design in memory, and
// drawing, design and exported wrap them so that the input is saved when the row runs, not when
// the table is built. Since a second line of output fails a row, an input must not cause another
// loss besides its own. Nothing clears the folder between rows, so files of earlier rows are still
// there for later ones. The last test is the counterpart: a plan that goes back and forth without
// a word.
class Losses : public HostFixture {
 protected:
  // Returns the id of the block that stands for the attached drawing, not that of the reference
  // placed at the origin. Callers that need the reference take the last entity of model space, so
  // they have to do so before anything else is added there.
  KyDbObjectId attach(Drawing& to, const KyString& name) const {  // a drawing that is there
    KyDbObjectId block;
    EXPECT_EQ(attachXref(&to.database, path(name + L".dwg"), name, block), Status::Ok);
    to.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), block));
    return block;
  }
  using Make = std::function<void()>;
  // The make function writes the files that the command reads. The note leaves out the name of the
  // source file, which expectNotes puts in front, and may be just the beginning of the line.
  struct Loss {
    const char* command;
    Make make;
    std::string note;  // the only one
  };
  // Runs the rows first, first + step, first + 2 * step and so on, so that several tests can share
  // one table. An ASSERT that fails inside make leaves make alone; the command still runs then,
  // and its own expectations fail as well.
  void expectNotes(const std::vector<Loss>& losses, std::size_t first = 0, std::size_t step = 1) const {
    for (std::size_t i = first; i < losses.size(); i += step) {
      const auto& [command, make, note] = losses[i];
      make();
      // Both "export " and "import " are seven characters long, so the source begins at 7 and ends
      // before the next space: "export plan.dwg plan.dgn --v7" gives "plan.dwg". Another verb, or
      // an option ahead of the source, would break this.
      const std::string words = command, source = words.substr(7, words.find(' ', 7) - 7);
      const auto [code, text] = runDgnio(folder(), command);
      EXPECT_EQ(code, 0) << command;
      // The note is compared as a beginning, so a row can stop before a part that it doesn't want
      // to fix. A note that ends in a newline fixes the whole line, because one newline is all
      // that the text may have.
      EXPECT_TRUE(text.starts_with(source + ": " + note) && std::ranges::count(text, '\n') == 1)
          << command << ": " << text;
    }
  }
  // Nothing is built until the returned function is called. It then fills an empty drawing and
  // saves it as plan.dwg, over the one that an earlier row left. The fill function is copied into
  // the closure, as the argument is often a temporary.
  Make drawing(const std::function<void(Drawing& plan)>& fill) const {
    return [this, fill] {
      Drawing plan;
      fill(plan);
      ASSERT_EQ(plan.database.saveAs(path(L"plan.dwg")), Status::Ok);
    };
  }
  // For losses on the way back: make has to write plan.dwg, which is then exported to the plan.dgn
  // that the row imports. Just the exit code of this first run is checked, so what it prints
  // doesn't count against the row.
  Make exported(const Make& make) const {  // as a version 8 design
    return [this, make] {
      make();
      ASSERT_EQ(runDgnio(folder(), "export plan.dwg plan.dgn --v8").first, 0);
    };
  }
  // Takes a plain function pointer, so a lambda passed here can't capture anything. A row whose
  // design needs the folder or other local values has to save plan.dgn itself.
  Make design(void (*fill)(V8Design& plan)) const {
    return [this, fill] {
      V8Design plan;
      fill(plan);
      plan.save(path(L"plan.dgn"));
    };
  }
};

// Serves both as the number of test instances and as the step through the table. The two must be
// equal: with a larger step rows would be skipped, with a smaller one some would run twice.
constexpr int kShares = 8;
// The parameter is the first row of a share. Share 3 runs the rows 3, 11, 19 and so on, which lets
// a test runner spread the slow program runs over several processes.
class ToldLosses : public Losses, public testing::WithParamInterface<int> {};

void addGlass(Drawing& plan) {
  auto pane = std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{3, 0, 0});
  ASSERT_EQ(pane->setTransparency(KyCmTransparency(100)), Status::Ok);
  plan.add(std::move(pane));
}

void addRegion(Drawing& plan) { plan.add(std::make_unique<KyDbRegion>()); }

// The three corners of the loop are the same point, so it encloses no area. The drawing accepts
// such a hatch, but the export can't make a shape of it. Without a block the note names the layer,
// with one it names the block.
void addEmptyHatch(Drawing& plan, KyDbObjectId block = {}) {
  auto hatch = std::make_unique<KyDbHatch>();
  ASSERT_EQ(hatch->appendLoop(hatchloop::kExternal, {{1, 1}, {1, 1}, {1, 1}}, {0, 0, 0}), Status::Ok);
  plan.add(std::move(hatch), block);
}

// The line beside the hatch can be converted, so the block still has contents once the hatch is
// gone. The reference puts the block to use.
void addHatchInBlock(Drawing& plan) {
  const KyDbObjectId block = plan.addBlock(L"TANK");
  addEmptyHatch(plan, block);
  plan.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0}), block);
  plan.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), block));
}

// The data holds 70 pieces of 1000 bytes, 70,000 in all, under one application. The application is
// registered before the data names it.
void addLongData(Drawing& plan) {
  auto application = std::make_unique<KyDbRegAppTableRecord>();
  ASSERT_EQ(application->setName(L"SCAN"), Status::Ok);
  Drawing::write<KyDbRegAppTable>(plan.database.symbolTableId(SymbolTable::RegApp))->add(std::move(application));
  const KyDbObjectId line = plan.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0}));
  KyDbXData data(70, {1004, std::vector<std::uint8_t>(1000, 7)});
  // Extended data has to begin with the name of its application, group 1001. The pieces are made
  // first, as copies of one item, so the name goes in ahead of them.
  data.insert(data.begin(), {1001, KyString(L"SCAN")});
  ASSERT_EQ(Drawing::write<KyDbLine>(line)->setExtendedData(data), Status::Ok);
}

// Of the three viewports one is to be told of. The first belongs to the sheet itself, the second
// has a size and passes, and the third is 0 by 0.
void addEmptyViewport(Drawing& plan) {
  KyDbObjectId layout, sheet;
  ASSERT_EQ(KyDbLayoutManager().createLayout(L"A3", layout, sheet, &plan.database), Status::Ok);
  for (const double size : {100.0, 100.0, 0.0}) {  // the first is the sheet's own
    auto viewport = std::make_unique<KyDbViewport>();
    viewport->setWidth(size), viewport->setHeight(size);
    plan.add(std::move(viewport), sheet);
  }
}

// Returns the id so that callers can open the line again and change one property of it. Elsewhere
// it merely gives a drawing something to show.
KyDbObjectId addLine(Drawing& plan) {
  return plan.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0}));
}

void addHidden(Drawing& plan) {
  ASSERT_EQ(Drawing::write<KyDbLine>(addLine(plan))->setVisibility(Visibility::Invisible), Status::Ok);
}

// The loop is 4 high and the lines lie 1e-6 apart, which makes about 4 / 1e-6 = 4 million lines,
// well beyond the million at which the export falls back to an outline.
void addDensePattern(Drawing& plan) {
  auto hatch = std::make_unique<KyDbHatch>();
  ASSERT_EQ(hatch->setPatternSpace(1e-6), Status::Ok);
  ASSERT_EQ(hatch->setPattern(HatchPatternType::UserDefined, L"USER"), Status::Ok);
  ASSERT_EQ(hatch->appendLoop(hatchloop::kExternal, {{0, 0}, {4, 0}, {4, 4}}, {}), Status::Ok);
  plan.add(std::move(hatch));
}

// The two ends have different colours, so a fill of one colour really loses something. The loop is
// an ordinary closed triangle and gives no cause for another note.
void addGradient(Drawing& plan) {
  auto hatch = std::make_unique<KyDbHatch>();
  ASSERT_EQ(hatch->appendLoop(hatchloop::kExternal, {{0, 0}, {4, 0}, {4, 4}, {0, 0}}, {0, 0, 0, 0}), Status::Ok);
  ASSERT_EQ(hatch->setGradientName(L"LINEAR"), Status::Ok);
  ASSERT_EQ(hatch->setGradientColors({KyCmColor::fromIndex(1), KyCmColor::fromIndex(5)}, {0.0f, 1.0f}), Status::Ok);
  plan.add(std::move(hatch));
}

// The names are the stem and a number from 0, so a stem "L" with a count of 2 gives L0 and L1. A
// line goes on each layer so that none is empty. Callers rely on the names and on the order in
// which the layers enter the table.
void addLayers(Drawing& plan, int count, const std::wstring& stem) {
  for (int i = 0; i < count; ++i) {
    auto layer = std::make_unique<KyDbLayerTableRecord>();
    ASSERT_EQ(layer->setName(stem + std::to_wstring(i)), Status::Ok);
    const KyDbObjectId id = Drawing::write<KyDbLayerTable>(plan.database.symbolTableId(SymbolTable::Layer))
                                ->add(std::move(layer))
                                ->objectId();
    ASSERT_EQ(Drawing::write<KyDbLine>(addLine(plan))->setLayer(id), Status::Ok);
  }
}

// A paper size of 0 by 0 is set on purpose, since a new layout may come with one. The line on each
// sheet shows that a layout is left out for its size and not because it is empty.
void addUnsizedLayouts(Drawing& plan) {
  for (const wchar_t* name : {L"A", L"B"}) {
    KyDbObjectId layout, sheet;
    ASSERT_EQ(KyDbLayoutManager().createLayout(name, layout, sheet, &plan.database), Status::Ok);
    ASSERT_EQ(kydbSetPaperSize(Drawing::write<KyDbLayout>(layout).get(), 0, 0), Status::Ok);
    plan.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0}), sheet);
  }
}

// In the text of a dimension <> stands for the measured value, here 9, while the * is an ordinary
// character. Design files use * for the value, so the export has to replace this one in version 8.
// In version 7 the dimension becomes a block, and the same drawing gives another note.
void addStarredDimension(Drawing& plan) {
  plan.add(std::make_unique<KyDbRotatedDimension>(0.0, KyGePoint3d{}, KyGePoint3d{9, 0, 0}, KyGePoint3d{5, 4, 0},
                                                  L"2*M8 <>"));
}

// Clips a block reference to a small triangle in the plane of the given normal. A distance of
// 1e300 means that the clip has no limit on that side, so a caller that passes it as frontDistance
// gets no note about clips in front. The reference must already be in the drawing, as it is opened
// by its id.
void addClip(KyDbObjectId reference, double frontDistance, bool isOn, const KyGeVector3d& normal = {0, 0, 1}) {
  auto filter = std::make_unique<KyDbSpatialFilter>();
  const KyArray<KyGePoint2d> ring(std::vector<KyGePoint2d>{{0, 0}, {1, 0}, {1, 1}});
  ASSERT_EQ(filter->setDefinition(ring, normal, 0, frontDistance, 1e300, isOn), Status::Ok);
  // The filter goes in as a plain pointer and belongs to the drawing from then on. The unique_ptr
  // therefore has to release it before it is closed; otherwise its destructor would delete an
  // object that the drawing still uses.
  ASSERT_EQ(KyDbIndexFilterManager::addFilter(Drawing::write<KyDbBlockReference>(reference).get(), filter.get()),
            Status::Ok);
  (void)filter.release()->close();
}

// The front distance of 1e300 leaves being switched off as the one thing to tell about this clip.
void addSwitchedOffClip(Drawing& plan) {
  const KyDbObjectId block = plan.addBlock(L"TANK");
  plan.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0}), block);
  addClip(plan.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), block)), 1e300, false);
}

// The export to version 8 comes first and the import is what the row checks: the dashes come back,
// the letters don't. The number of dashes is set before their lengths, since these are addressed
// by index. Negative lengths are gaps, and the letters sit in the gap at index 1.
void addLettersToLinetype(Drawing& plan) {
  auto gas = std::make_unique<KyDbLinetypeTableRecord>();
  (void)gas->setName(L"Gas");
  // The length of the pattern is that of the dash and the gap together: 1 + 1 = 2.
  gas->setPatternLength(2);
  (void)gas->setNumDashes(2);
  (void)gas->setDashLengthAt(0, 1);
  (void)gas->setDashLengthAt(1, -1);
  (void)gas->setShapeStyleAt(1, plan.database.textstyle());
  (void)gas->setTextAt(1, L"GAS");
  const KyDbObjectId id = Drawing::write<KyDbLinetypeTable>(plan.database.symbolTableId(SymbolTable::Linetype))
                              ->add(std::move(gas))
                              ->objectId();
  ASSERT_EQ(Drawing::write<KyDbLine>(addLine(plan))->setLinetype(id), Status::Ok);
}

// The sheet has a paper size of 420 by 297 and a line, so it is converted and not left out as
// those of addUnsizedLayouts are.
void addCoverSheet(Drawing& plan) {
  KyDbObjectId layout, sheet;
  ASSERT_EQ(KyDbLayoutManager().createLayout(L"Cover", layout, sheet, &plan.database), Status::Ok);
  ASSERT_EQ(kydbSetPaperSize(Drawing::write<KyDbLayout>(layout).get(), 420, 297), Status::Ok);
  plan.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0}), sheet);
}

// Gives a version 7 note for the front clip of the second viewport. The line in model space is
// there for the view to show. addSheetWithoutALayerThatIsOff builds on this sheet for version 8,
// where the clip causes no note.
void addSheetWithClippedView(Drawing& plan) {
  KyDbObjectId layout, sheet;
  ASSERT_EQ(KyDbLayoutManager().createLayout(L"A3", layout, sheet, &plan.database), Status::Ok);
  ASSERT_EQ(kydbSetPaperSize(Drawing::write<KyDbLayout>(layout).get(), 420, 297), Status::Ok);
  addLine(plan);
  for (const bool isClipped : {false, true}) {  // the first is the sheet's own
    auto viewport = std::make_unique<KyDbViewport>();
    viewport->setWidth(12), viewport->setHeight(8), viewport->setIsFrontClipOn(isClipped);
    plan.add(std::move(viewport), sheet);
  }
}

// The layer is both off and frozen on the sheet. While it is off, nothing differs; the note warns
// of what happens when somebody switches it on.
void addSheetWithoutALayerThatIsOff(Drawing& plan) {
  addSheetWithClippedView(plan);
  const auto hidden = addRecord<KyDbLayerTableRecord>(plan, SymbolTable::Layer, L"Notes");
  hidden->setIsOff(true);
  // A layout brings a block of its own for its sheet. It is the last one in the block table as
  // long as no other block is added after the layout.
  const KyDbObjectId sheet =
      kydbPeek<KyDbBlockTable>(plan.database.symbolTableId(SymbolTable::Block))->recordIds().back();
  // The first entity is the viewport of the sheet itself, so the layer is frozen for what lies on
  // the paper and not for the view.
  ASSERT_EQ(Drawing::write<KyDbViewport>(kydbPeek<KyDbBlockTableRecord>(sheet)->entityIds().at(0))
                ->freezeLayers(KyDbObjectIdArray({hidden->objectId()})),
            Status::Ok);
}

// No dimension uses the style, as the note is about dimensions that are drawn later. The suffix
// "mm" of the alternate value has two characters, and design files have room for one.
void addStyleWithLongUnit(Drawing& plan) {
  auto style = std::make_unique<KyDbDimStyleTableRecord>();
  (void)style->setName(L"Rooms");
  style->setDimapost(L"mm");
  Drawing::write<KyDbDimStyleTable>(plan.database.symbolTableId(SymbolTable::DimStyle))->add(std::move(style));
  addLine(plan);
}

// The slant comes from the text style alone and not from codes in the text, so the export has to
// look at the style to tell of it.
void addItalicLine(Drawing& plan) {
  const auto style = addRecord<KyDbTextStyleTableRecord>(plan, SymbolTable::TextStyle, L"Leaning");
  ASSERT_EQ(style->setFont(L"", false, true, 0, 0, 0), Status::Ok);
  plan.add(std::make_unique<KyDbText>(KyGePoint3d(), L"plan", style->objectId()));
}

// The contents are read with their format codes: \K starts struck-out words and \k ends them, or
// the closing brace of a group does. A doubled backslash is a plain one, so in "C:\\K {\Kb} d"
// just the b is struck out.
void addParagraph(Drawing& plan, const KyString& contents, bool isMasked = false) {
  auto text = std::make_unique<KyDbMText>();
  text->setContents(contents), text->setBackgroundFill(isMasked);
  plan.add(std::move(text));
}

// The weather has no counterpart among the fields of design files, in either version. The field
// for the author must not count: a row that uses it expects no more than the note about struck-out
// words.
void addFieldThatDesignsLack(Drawing& plan) {
  auto text = std::make_unique<KyDbText>(KyGePoint3d(), L"####");
  auto field = std::make_unique<KyDbField>(L"Weather: %<\\KyVar Weather>%");
  ASSERT_EQ(text->setField(L"TEXT", field), Status::Ok);
  plan.add(std::move(text));
}

// The module for images is loaded before an image is made, here and in the other functions that
// add one. The export goes on without the file and names its path.
void addMissingImage(Drawing& plan) {
  loadImageModule();
  (void)addImage(plan, L"D:\\none.bmp");
}

// 4 units wide, with a file that no other test needs.
template <class Change>
auto withImage(const KyString& file, Change change) {
  // Returns a function that a row hands to drawing, so the bitmap is written when the row runs and
  // not when the table is built. The change gets the image after it has entered the drawing and
  // sets the one property that the row is about.
  return [file, change](Drawing& plan) {
    loadImageModule();
    writeBitmap(file, 200, 100);
    change(*addImage(plan, file));
  };
}

// Registers the application and then attaches one item under its name. As each call adds a new
// record, use a name once per drawing.
void addDataOf(Drawing& plan, KyDbObjectId line, const KyString& application, const KyDbXDataItem& item) {
  auto record = std::make_unique<KyDbRegAppTableRecord>();
  ASSERT_EQ(record->setName(application), Status::Ok);
  Drawing::write<KyDbRegAppTable>(plan.database.symbolTableId(SymbolTable::RegApp))->add(std::move(record));
  ASSERT_EQ(Drawing::write<KyDbLine>(line)->setExtendedData({{1001, application}, item}), Status::Ok);
}

// The item is a handle, group 1005, that no object of this small drawing has. Version 8 carries it
// along, and it is the import that finds nothing behind it.
void addStrayHandle(Drawing& plan) { addDataOf(plan, addLine(plan), L"LINKS", {1005, KyString(L"FFFFF")}); }

// Four lines carry data and three of them lose it in version 7. The short text under KEPT passes;
// the handle, the bytes and the long texts don't, which gives "3 (LINKS, SCAN, KEPT)". KEPT is in
// that list for the last line and not for the first.
void addDataOfEveryKind(Drawing& plan) {
  const KyDbObjectId first = addLine(plan);
  addDataOf(plan, first, L"KEPT", {1000, KyString(L"Oak")});
  // The handle is that of a line which exists, unlike the one in addStrayHandle, so it is the kind
  // of data that version 7 refuses and not a missing target.
  addDataOf(plan, addLine(plan), L"LINKS", {1005, KyString().format(L"%llX", first.handle())});
  addDataOf(plan, addLine(plan), L"SCAN", {1004, std::vector<std::uint8_t>(9, 7)});
  // Nine texts of 200 characters make 1800. KEPT is registered already, so the data is set
  // directly instead of through addDataOf, which would register the name again.
  KyDbXData texts(9, {1000, KyString(std::wstring(200, L'A'))});
  texts.insert(texts.begin(), {1001, KyString(L"KEPT")});
  ASSERT_EQ(Drawing::write<KyDbLine>(addLine(plan))->setExtendedData(texts), Status::Ok);
}

// The brackets stand for the alternate value and "about " is its prefix, of which design files
// keep one character. The \X puts the alternate value below the dimension line. Without it the
// drawing would also get the note that addSecondValueBeside is for, and the row would fail with
// two lines.
void addAlternateText(Drawing& plan) {
  auto dimension =
      std::make_unique<KyDbRotatedDimension>(0.0, KyGePoint3d{}, KyGePoint3d{9, 0, 0}, KyGePoint3d{5, 4, 0});
  dimension->setDimalt(true);
  dimension->setDimpost(L"<>\\X");
  dimension->setDimapost(L"about []");
  plan.add(std::move(dimension));
}

// A text that is turned by itself is the one setting here that design files lack. The dimension
// looks right until someone edits it and the program draws it anew.
void addTurnedText(Drawing& plan) {
  auto dimension =
      std::make_unique<KyDbRotatedDimension>(0.0, KyGePoint3d{}, KyGePoint3d{9, 0, 0}, KyGePoint3d{5, 4, 0});
  dimension->setTextRotation(0.5);
  plan.add(std::move(dimension));
}

// Switches on the alternate value and leaves its place as it is, beside the main one. This is the
// place that design files can't record.
void addSecondValueBeside(Drawing& plan) {
  auto dimension =
      std::make_unique<KyDbRotatedDimension>(0.0, KyGePoint3d{}, KyGePoint3d{9, 0, 0}, KyGePoint3d{5, 4, 0});
  dimension->setDimalt(true);
  plan.add(std::move(dimension));
}

// Blocks that each show the one before so many times.
void addNest(Drawing& plan, int levels, int times) {
  // B0 holds a line, and B1 up to the last block hold references to the one before. With 110
  // levels the chain is longer than the 100 that the export follows. With 18 levels of two
  // references each, what B17 shows doubles at every step.
  KyDbObjectId block = plan.addBlock(L"B0");
  plan.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0}), block);
  for (int level = 1; level < levels; ++level) {
    const KyDbObjectId outer = plan.addBlock(L"B" + std::to_wstring(level));
    for (int i = 0; i < times; ++i) {
      const auto reference = Drawing::write<KyDbBlockReference>(
          plan.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), block), outer));
      // Just the references to B0 carry an attribute, which is enough as the blocks above repeat
      // them: B1 shows 2, B2 shows 4, and B17 shows 2 to the power of 17, that is 131,072. A few
      // objects in the file thus ask for a great many texts.
      if (level > 1) continue;
      auto attribute = std::make_unique<KyDbAttribute>(KyGePoint3d(), L"7", L"ROOM");
      KyDbObjectId id;
      // The attribute belongs to the reference once it is appended, so the unique_ptr releases it
      // and it is closed rather than deleted, as with the filter in addClip.
      ASSERT_EQ(reference->appendAttribute(attribute.get(), id), Status::Ok);
      (void)attribute.release()->close();
    }
    block = outer;
  }
  // Only the outermost block is placed in the drawing; the others show through it.
  plan.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), block));
}

// The lines have to be in the drawing before they join the group, as members are given by their
// ids. They remain after the export to version 7, but nothing holds them together.
void addGroup(Drawing& plan) {
  const KyDbOpened<KyDbDictionary> groups(plan.database.groupDictionaryId(), OpenMode::Write);
  auto group = std::make_unique<KyDbGroup>();
  for (const KyDbObjectId id : {addLine(plan), addLine(plan)}) ASSERT_EQ(group->appendMember(id), Status::Ok);
  groups->setAt(L"Table", std::move(group));
}

// A name that is a number could be taken for the number of a standard style. The note has to treat
// it as a name and give it as "1 (3)".
void addNumberedLinetype(Drawing& plan) {  // not the standard style of that number
  ASSERT_EQ(Drawing::write<KyDbLine>(addLine(plan))->setLinetype(addLinetype(plan, L"3", {1, -1})), Status::Ok);
}

// Two polylines have the same width and differ in their linetype. The one with DGN3 comes back
// from version 8 with standard dashes and without its width, while the continuous one keeps it, so
// the count is 1 and not 2.
void addWideDashes(Drawing& plan) {
  auto linetype = std::make_unique<KyDbLinetypeTableRecord>();
  (void)linetype->setName(L"DGN3");
  const KyDbObjectId id = Drawing::write<KyDbLinetypeTable>(plan.database.symbolTableId(SymbolTable::Linetype))
                              ->add(std::move(linetype))
                              ->objectId();
  for (const KyDbObjectId dashes : {id, plan.database.continuousLinetypeId()}) {
    auto wide = std::make_unique<KyDbPolyline>();
    // Every vertex goes in at index 0, so the polyline runs backwards: (9, 81), (5, 25), (0, 0).
    // Each segment is 0.5 wide at both ends.
    for (const double x : {0, 5, 9}) (void)wide->addVertexAt(0, {x, x * x}, 0, 0.5, 0.5);
    ASSERT_EQ(wide->setLinetype(dashes), Status::Ok);
    plan.add(std::move(wide));
  }
}

// The curve passes through 120 points of a sine wave, and so takes more poles than version 7 can
// hold in one spline.
void addLongSpline(Drawing& plan) {
  std::vector<KyGePoint3d> points;
  for (int i = 0; i < 120; ++i) points.push_back({1.0 * i, std::sin(0.3 * i), 0});
  plan.add(std::make_unique<KyDbSpline>(points));
}

// L1 is locked and L0 isn't, so the note has to name the one and leave out the other. The last
// record of the table is the layer that was added last.
void addLockedLayer(Drawing& plan) {
  addLayers(plan, 2, L"L");
  const auto table = Drawing::read<KyDbLayerTable>(plan.database.symbolTableId(SymbolTable::Layer));
  Drawing::write<KyDbLayerTableRecord>(table->recordIds().back())->setIsLocked(true);
}

// The pattern is set on the shape before the shape goes into the design, so that it is saved along
// with it.
void addPatterned(V8Design& plan, const PatternParams& pattern) {
  EditElementHandle shape = plan.shape({{0, 0, 0}, {90000, 0, 0}, {90000, 90000, 0}});
  ASSERT_TRUE(IAreaFillPropertiesEdit::AddPattern(shape, pattern));
  plan.add(shape);
}

// The 450 lines are 50 more than the 400 that a hatch pattern takes, and 50 is the number that the
// note tells.
void addPatternOfManyLines(V8Design& plan) {
  PatternParams pattern;
  pattern.modifiers = PatternParams::kDefinitionLines;
  for (int i = 0; i < 450; ++i) pattern.lines.push_back({0, {0, 100.0 * i}, {0, 1e5}, {}});
  addPatterned(plan, pattern);
}

void addPatternWithoutFile(V8Design& plan) {  // its name is longer than that of a file can be
  PatternParams pattern;
  // The modifiers say which fields of the pattern are in use. Without these flags the cell and the
  // spaces below would be ignored.
  pattern.modifiers = PatternParams::kCell | PatternParams::kSpace1 | PatternParams::kSpace2;
  pattern.space1 = pattern.space2 = 10000;
  // The letter takes two bytes in UTF-8, so 200 of them make 400, while Linux allows 255 bytes for
  // the name of a file. The import can't write the pattern under this name and fills the hatch
  // instead.
  pattern.cellId = plan.addDefinition(std::wstring(200, L'\x0416'), {plan.line({0, 0, 0}, {9000, 9000, 0})});
  addPatterned(plan, pattern);
}

// Changes the type of a line but not the rest of it, so the element claims to be something that
// its contents don't bear out. The import has to leave it out and go on.
void addSurface(V8Design& plan) {
  EditElementHandle surface = plan.line({0, 0, 0}, {9, 0, 0});
  surface.GetElementDataP()->type = 18;
  plan.add(surface);
}

// Erases the definitions of an underlay and an image and keeps the entities that show them.
// Without a definition there is no path to refer to, so the export has to count both as not
// converted instead of failing.
void addAttachmentsWithoutDefinition(Drawing& plan) {
  loadImageModule();
  addUnderlay(plan, L"site.dgn");
  const KyDbObjectId image = addImage(plan, L"air.bmp")->definition();
  EXPECT_EQ(Drawing::write<KyDbObject>(image)->erase(), Status::Ok);
  // The underlay is found by trying all of model space: the image isn't of that class, so it gives
  // null and is passed over.
  for (const KyDbObjectId id : kydbPeek<KyDbBlockTableRecord>(plan.database.modelSpaceId())->entityIds()) {
    const auto* underlay = kydbPeek<KyDbDgnReference>(id);
    if (!underlay) continue;
    EXPECT_EQ(Drawing::write<KyDbObject>(underlay->definition())->erase(), Status::Ok);
  }
}

// Adds a sheet with two viewports, of which the second freezes the layer. The layer has to exist
// by then, also when it comes with an attached drawing, as "part|Wall0" does. Callers count on the
// order of the entities: index 0 is the viewport of the sheet, index 1 the view.
void freezeInViewport(Drawing& plan, const KyString& layerName) {
  KyDbObjectId layout, sheet, layer;
  ASSERT_EQ(KyDbLayoutManager().createLayout(L"A3", layout, sheet, &plan.database), Status::Ok);
  ASSERT_EQ(kydbSetPaperSize(Drawing::write<KyDbLayout>(layout).get(), 420, 297), Status::Ok);
  ASSERT_EQ(kydbPeek<KyDbLayerTable>(plan.database.symbolTableId(SymbolTable::Layer))->getAt(layerName, layer),
            Status::Ok);
  for (const bool isSheet : {true, false}) {
    auto viewport = std::make_unique<KyDbViewport>();
    viewport->setWidth(12), viewport->setHeight(8);
    // The viewport enters the drawing first and is then opened by its id to freeze the layer.
    const KyDbObjectId id = plan.add(std::move(viewport), sheet);
    if (!isSheet) {
      ASSERT_EQ(Drawing::write<KyDbViewport>(id)->freezeLayers(KyDbObjectIdArray({layer})), Status::Ok);
    }
  }
}

// The corners go in zigzag, as this entity wants them: the third lies above the first and not next
// to the second. In the order of a ring the fill would become a bow tie.
void addFill(Drawing& plan, KyDbObjectId block = {}) {
  plan.add(std::make_unique<KyDbSolid>(KyGePoint3d{-7, -7, 0}, KyGePoint3d{7, -7, 0}, KyGePoint3d{-7, 7, 0},
                                       KyGePoint3d{7, 7, 0}),
           block);
}

// Two sheets, each with a fill below a framed view that shows another one, though its layer is off. On one of them a
// line runs across the view.
void addFramedViews(Drawing& plan) {
  // This is the fill that the views show, in model space. The sheets get fills of their own below.
  auto fill = std::make_unique<KyDbHatch>();
  ASSERT_EQ(fill->appendLoop(hatchloop::kExternal, {{0, 0}, {4, 0}, {4, 4}, {0, 0}}, {0, 0, 0, 0}), Status::Ok);
  plan.add(std::move(fill));
  // The frame runs at 9 from the middle and the view ends at 6. The frame is drawn after the view
  // and its extent covers it, but its lines don't touch it, so it must not count as something that
  // the view came to cover.
  const KyDbObjectId frame = plan.addBlock(L"FRAME");
  auto outline = std::make_unique<KyDbPolyline>();
  for (const KyGePoint2d& corner : {KyGePoint2d{-9, -9}, {9, -9}, {9, 9}, {-9, 9}})
    (void)outline->addVertexAt(outline->numVerts(), corner);
  outline->setClosed(true);
  plan.add(std::move(outline), frame);
  const KyDbObjectId views = addRecord<KyDbLayerTableRecord>(plan, SymbolTable::Layer, L"Views")->objectId();
  // Views on a layer that is off lose their border, but they still show the model, and so they
  // still cover what is below them.
  Drawing::write<KyDbLayerTableRecord>(views)->setIsOff(true);
  for (const wchar_t* name : {L"A3", L"A4"}) {
    KyDbObjectId layout, sheet;
    ASSERT_EQ(KyDbLayoutManager().createLayout(name, layout, sheet, &plan.database), Status::Ok);
    ASSERT_EQ(kydbSetPaperSize(Drawing::write<KyDbLayout>(layout).get(), 420, 297), Status::Ok);
    addFill(plan, sheet);
    // The fill reaches from -7 to 7 and was added first, so the view of 12 by 12 lies on top of
    // it. The line at y = 8 passes above the view. On A4 nothing else is there, so the order
    // survives and that sheet isn't told of.
    for (const double size : {100.0, 12.0}) {  // the first is the sheet's own
      auto view = std::make_unique<KyDbViewport>();
      view->setWidth(size), view->setHeight(size);
      ASSERT_EQ(view->setLayer(views), Status::Ok);
      plan.add(std::move(view), sheet);
      plan.add(std::make_unique<KyDbLine>(KyGePoint3d{-8, 8, 0}, KyGePoint3d{8, 8, 0}), sheet);
    }
    plan.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), frame), sheet);
    // This line crosses the view from x = -8 to 8 and is added after it, so it lies on top in the
    // drawing. As the view becomes a reference it can't keep that place, which gives the one
    // entry, "a view on A3".
    if (name == KyString(L"A3"))
      plan.add(std::make_unique<KyDbLine>(KyGePoint3d{-8, 0, 0}, KyGePoint3d{8, 1, 0}), sheet);
  }
}

// Its swing lies on a layer that the viewport doesn't freeze, its sill on one that it does.
void addDoorThatAViewFreezes(Drawing& plan) {
  // The door sits in FLAT, and FLAT in model space. The export has to look for the frozen layer
  // within nested blocks to find it. FLAT also has a base point away from the origin.
  const KyDbObjectId door = plan.addBlock(L"DOOR"), flat = plan.addBlock(L"FLAT", {2, 3, 0});
  const auto layer = [&](const wchar_t* name) {
    return addRecord<KyDbLayerTableRecord>(plan, SymbolTable::Layer, name)->objectId();
  };
  const KyDbObjectId doors = layer(L"Doors"), swings = layer(L"Swings");
  for (const KyDbObjectId on : {doors, swings}) {
    const KyDbObjectId line = plan.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0}), door);
    ASSERT_EQ(Drawing::write<KyDbEntity>(line)->setLayer(on), Status::Ok);
  }
  const KyDbObjectId placed = plan.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), door), flat);
  // The reference to the door lies on the frozen layer. In the drawing this hides the door with
  // all its parts, in the design just what lies on that layer, so the swing would still show.
  ASSERT_EQ(Drawing::write<KyDbEntity>(placed)->setLayer(doors), Status::Ok);
  plan.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), flat));
  freezeInViewport(plan, L"Doors");
}

// Prepares a dashed line and a view of it at a scale of 0.02. Whether the dashes change depends on
// settings of the drawing that the callers make first.
void addDashesOnSheet(Drawing& plan) {
  const KyDbObjectId dashed = addLinetype(plan, L"DASHED", {12.7, -6.35});
  ASSERT_EQ(Drawing::write<KyDbLine>(addLine(plan))->setLinetype(dashed), Status::Ok);
  freezeInViewport(plan, L"0");
  const KyDbObjectId sheet =
      kydbPeek<KyDbBlockTable>(plan.database.symbolTableId(SymbolTable::Block))->recordIds().back();
  // Index 1 is the view; index 0 would be the viewport of the sheet itself. At this scale a dash
  // of 12.7 that follows the view is 0.254 long on the paper.
  ASSERT_EQ(
      Drawing::write<KyDbViewport>(kydbPeek<KyDbBlockTableRecord>(sheet)->entityIds().at(1))->setCustomScale(0.02),
      Status::Ok);
}

// A block on layer "Text0" holds a reference on "Text1", which the viewport doesn't freeze.
void freezeAround(Drawing& plan, KyDbObjectId held, bool hasAttribute) {
  // With hasAttribute set the layers move one step inwards: the outer reference lies on "0", the
  // inner one on the frozen "Text0", and its attribute on "Text1". In both cases something on
  // Text1 sits within a reference on Text0, which hides it in the drawing but not in the design.
  // Either way the note names Text0.
  addLayers(plan, 2, L"Text");
  const auto layer = [&](const wchar_t* name) {
    KyDbObjectId id;
    EXPECT_EQ(kydbPeek<KyDbLayerTable>(plan.database.symbolTableId(SymbolTable::Layer))->getAt(name, id), Status::Ok);
    return id;
  };
  const auto insert = [&](KyDbObjectId block, const wchar_t* on, KyDbObjectId into) {
    const KyDbObjectId id = plan.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), block), into);
    EXPECT_EQ(Drawing::write<KyDbEntity>(id)->setLayer(layer(on)), Status::Ok);
    return id;
  };
  const KyDbObjectId block = plan.addBlock(L"HOLD");
  const KyDbObjectId inner = insert(held, hasAttribute ? L"Text0" : L"Text1", block);
  if (hasAttribute) {
    // KyDbOpened closes the attribute at the end of the block instead of deleting it, so no
    // release is needed here, unlike in addNest.
    const KyDbOpened<KyDbAttribute> attribute(new KyDbAttribute({}, L"7", L"ROOM"));
    ASSERT_EQ(Drawing::write<KyDbBlockReference>(inner)->appendAttribute(attribute.get()), Status::Ok);
    ASSERT_EQ(attribute->setLayer(layer(L"Text1")), Status::Ok);
  }
  insert(block, hasAttribute ? L"0" : L"Text0", {});
  freezeInViewport(plan, L"Text0");
}

}  // namespace

TEST_P(ToldLosses, HaveTheirNumber) {
  // The same words are expected for both versions, as neither has regions.
  const std::string noCounterpart = "Entities of a kind that design files lack were left out: 1 (region on layer 0).\n";
  const std::vector<Loss> losses{
      {"export plan.dwg plan.dgn --v7", drawing(addRegion), noCounterpart},
      {"export plan.dwg plan.dgn --v8", drawing(addRegion), noCounterpart},
      {"export plan.dwg plan.dgn --v8", drawing(addEmptyViewport),
       "Viewports without size or scale were left out: 1.\n"},
      {"export plan.dwg plan.dgn --v8", drawing([](Drawing& plan) { addEmptyHatch(plan); }),
       "Entities that could not be converted were left out: 1"},
      {"export plan.dwg plan.dgn --v7", drawing([](Drawing& plan) { addEmptyHatch(plan); }),
       "Entities that could not be converted were left out: 1 (hatch on layer 0).\n"},
      {"export plan.dwg plan.dgn --v7", drawing(addAttachmentsWithoutDefinition),
       "Entities that could not be converted were left out: 2 (dgn reference on layer 0, raster image on layer "
       "0).\n"},
      {"export plan.dwg plan.dgn --v8", drawing(addAttachmentsWithoutDefinition),
       "Entities that could not be converted were left out: 2 (dgn reference on layer 0, raster image on layer "
       "0).\n"},
      {"export plan.dwg plan.dgn --v8", drawing(addHatchInBlock),
       "Entities that could not be converted were left out of their blocks: 1 (hatch in block TANK).\n"},
      {"export plan.dwg plan.dgn --v7", drawing([](Drawing& plan) {
         // The sheet goes into a file of its own in version 7, and the block is written there a
         // second time. The hatch is still one loss to the user, so the count stays 1.
         addHatchInBlock(plan);
         addCoverSheet(plan);  // whose file has the block too
       }),
       "Entities that could not be converted were left out: 1 (hatch in block TANK).\n"},
      {"export plan.dwg plan.dgn --v8", drawing(addLongData),
       "Extended data that is too long for a design file was left out: 1 (SCAN).\n"},
      {"export plan.dwg plan.dgn --v7", drawing(addHidden), "Invisible entities were left out: 1 (line on layer 0)."},
      {"export plan.dwg plan.dgn --v7", drawing(addGlass), "Transparent entities became opaque, and cover"},
      {"export plan.dwg plan.dgn --v8", drawing(addGlass), "Transparent entities became opaque, and cover"},
      {"export plan.dwg plan.dgn --v7", drawing(addDensePattern),
       "Hatches of more than a million lines became outlines: 1 (hatch on layer 0).\n"},
      {"export plan.dwg plan.dgn --v7", drawing(addGradient), "Gradients became fills of one colour: 1."},
      {"export plan.dwg plan.dgn --v7", drawing(addUnsizedLayouts),
       "Layouts without a paper size were left out: 2 (A, B)."},
      {"export plan.dwg plan.dgn --v7", drawing([](Drawing& plan) { addLayers(plan, 2, L"\x0421"); }),
       "Layers have other names in version 7: 2 (С0 is _0, С1 is _1)."},
      {"export plan.dwg plan.dgn --v7", drawing([](Drawing& plan) { addLayers(plan, 70, L"L"); }),
       "Layers share a level with another one, since version 7 has only 63: "},
      {"export plan.dwg old.dgn --v7", drawing([this](Drawing& plan) {
         std::vector<std::pair<int, std::string>> levels;
         // The old design uses up the 63 levels of version 7, and the export keeps them since it
         // replaces this file. L0 finds none free and has to share one.
         for (int level = 1; level <= 63; ++level) levels.emplace_back(level, "Old " + std::to_string(level));
         V7Design(false, {.uorPerSub = 10}).add(v7words::levelNames(levels)).save(path(L"old.dgn"));
         addLayers(plan, 1, L"L");
       }),
       "Layers took the levels of earlier ones, since version 7 has only 63: 1 (L0). Designs that hide these"},
      {"export plan.dwg old.dgn --v7", drawing([this](Drawing&) {
         // With 100 cm to the metre and one step to the cm, the old design has steps of 1 / 100 =
         // 0.01 m. The drawing itself stays empty, as the note depends on the file that is
         // replaced.
         V7Design(false, {.sub = "cm", .subPerMaster = 100, .uorPerSub = 1}).save(path(L"old.dgn"));
       }),
       "The design goes on in steps of 0.01 m, as the file that it replaces: "},
      {"export plan.dwg plan.dgn --v7",
       drawing([](Drawing& plan) { plan.add(std::make_unique<KyDbText>(KyGePoint3d(), L"\x0421")); }),
       "Letters that code page 1252 lacks became others or question marks: 1 ("},
      {"export plan.dwg plan.dgn --v7", drawing([](Drawing& plan) {
         auto text = std::make_unique<KyDbMText>();
         // \O and \o put a line above the word. Both looks belong to one text, so the count is 1
         // and the brackets list the two.
         text->setContents(L"\\Oplan\\o"), text->setTextHeight(1.0), text->setBackgroundFill(true);
         plan.add(std::move(text));
       }),
       "Texts lost looks that version 7 lacks: 1 (overline, background mask)."},
      {"export plan.dwg plan.dgn --v7", drawing([](Drawing& plan) {
         auto text = std::make_unique<KyDbMText>();
         // The codes b0 and i0 say neither bold nor italic, so the font is all that this text
         // loses.
         text->setContents(L"\\fArial|b0|i0;plan"), text->setTextHeight(1.0);
         plan.add(std::move(text));
       }),
       "Texts have the one font of version 7 instead of their own: 1 (Arial)."},
      {"export plan.dwg plan.dgn --v7", drawing(addItalicLine), "Texts lost looks that version 7 lacks: 1 (italic)."},
      {"export plan.dwg plan.dgn --v7",
       drawing([](Drawing& plan) { addParagraph(plan, L"%<\\KyVar Author>% \\Kb c\\k d"); }),
       "Struck-out words lost their line, which design files do not have: 1 (\"b c\").\n"},
      {"export plan.dwg plan.dgn --v8", drawing([](Drawing& plan) { addParagraph(plan, L"C:\\\\K {\\Kb} d"); }),
       "Struck-out words lost their line, which design files do not have: 1 (b).\n"},
      {"export plan.dwg plan.dgn --v7", drawing(addFieldThatDesignsLack),
       "Fields became fixed text, since design files have none that show this: 1 ("},
      {"export plan.dwg plan.dgn --v8", drawing(addFieldThatDesignsLack),
       "Fields became fixed text, since design files have none that show this: 1 ("},
      {"import plan.dgn plan.dwg --explode-text",
       exported(drawing([](Drawing& plan) { addParagraph(plan, L"Room 12", true); })),
       "Single lines of text lost the mask behind them, which drawings keep in paragraphs: 1 (\"Room 12\").\n"},
      {"export plan.dwg plan.dgn --v8", drawing(addStarredDimension),
       "Texts of dimensions got another sign for *, which design files take for the value: 1"},
      {"export plan.dwg plan.dgn --v8", drawing(addSwitchedOffClip), "Clips that were switched off were left out: 1"},
      {"export plan.dwg plan.dgn --v7", drawing(addSheetWithClippedView),
       "Clips in front of what shows and behind it were left out: 1.\n"},
      {"export plan.dwg plan.dgn --v8", drawing(addSheetWithoutALayerThatIsOff),
       "Layers that sheets freeze show there too once they are switched on: 1 (Notes).\n"},
      {"import plan.dgn plan.dwg", exported(drawing(addLettersToLinetype)),
       "Line styles became linetypes without their texts and shapes: 1"},
      {"import plan.dgn plan.dwg",
       [this] {
         V7Design().add(v7words::line({}, {0, 0, 0}, {1000, 0, 0})).withoutEnd().save(path(L"plan.dgn"));
         const std::string plan = folder() + "/plan.dgn";
         // Takes two more bytes off the end, so that the file stops short. The import keeps what
         // it can read and succeeds, but warns.
         std::filesystem::resize_file(plan, std::filesystem::file_size(plan) - 2);
       },
       "Drawings may be incomplete, as their design files break off: 1 (plan.dgn). Copy these files anew.\n"},
      {"import plan.dgn plan.dwg",
       [this] {
         V7Design(false, {.master = "SF"}).add(v7words::line({}, {0, 0, 0}, {1000, 0, 0})).save(path(L"plan.dgn"));
       },
       "Designs whose unit is unknown were taken as metres: 1 (SF).\n"},
      {"export plan.dwg plan.dgn --v8", drawing(addStyleWithLongUnit),
       "New dimensions will lack the prefix or suffix of their style: 1 (Rooms)."},
      {"export plan.dwg plan.dgn --v8", drawing(addMissingImage),
       "Images are missing, as their files were not found or cannot be read: 1 (D:\\none.bmp)."},
      {"export plan.dwg plan.dgn --v8",
       drawing(withImage(path(L"scan.bmp"),
                         [](KyDbRasterImage& image) { (void)image.setTransparency(KyCmTransparency(178)); })),
       "Transparent entities became opaque, and cover what lies below them: 1 (raster image on layer 0)."},
      {"export plan.dwg plan.dgn --v7",
       drawing(withImage(path(L"scan.bmp"), [](KyDbRasterImage& image) { image.setFade(40); })),
       "Images lost their fade, which version 7 does not have: 1 (scan.bmp)."},
      {"export plan.dwg plan.dgn --v7",
       drawing(withImage(path(L"scan.bmp"),
                         [](KyDbRasterImage& image) {
                           // One side of the image runs along x and the other along z, so the
                           // image stands upright and shows as a mere line from above. The one
                           // note covers images that slope as well.
                           ASSERT_EQ(image.setOrientation({}, {11, 0, 0}, {0, 0, -11}), Status::Ok);
                         })),
       "Images that slope lie flat, and upright ones were left out, since version 7 has only flat ones: 1 "
       "(scan.bmp)."},
      {"export plan.dwg plan.dgn --v7",
       drawing(withImage(path(L"scan.bmp"),
                         [](KyDbRasterImage& image) {
                           // The clip is set first and then switched off. What is told is a clip
                           // that the image still keeps but doesn't use, like that of a block
                           // reference in addSwitchedOffClip.
                           ASSERT_EQ(image.setClipPolygon(KyDbRasterImage::kPolygon, roundClip(9)), Status::Ok);
                           (void)image.setDisplayOption(ImageOption::Clip, false);
                         })),
       "Clips that were switched off were left out: 1 (scan.bmp)."},
      {"import plan.dgn plan.dwg",
       [this] {
         // The two elements together make one image. The pair is in the design once by itself and
         // once within the cell, so the four elements count as 2.
         const auto scan = v7words::element(87, {}, v7words::Words(20)),
                    pixels = v7words::element(88, {}, v7words::Words(20));
         V7Design().add(scan).add(pixels).add(v7words::cell({}, "LOGO", {}, {scan, pixels})).save(path(L"plan.dgn"));
       },
       "Images that lie in the design itself were left out: 2."},
      {"import plant.dgn plan.dwg",
       [this] {
         const auto solid = v7words::element(19, {}, v7words::Words(20));
         // The line beside the solid is converted, so the import succeeds with something to show.
         V7Design().add(solid).add(v7words::line({}, {0, 0, 0}, {1000, 0, 0})).save(path(L"plant.dgn"));
       },
       "Solids and surfaces were left out: 1."},
      {"import plan.dgn plan.dwg", exported(drawing(addWideDashes)),
       "Lines lost their width, since the standard dashes of version 8 have none: 1.\n"},
      {"import plan.dgn plan.dwg", design([](V8Design& plan) {
         // The line has one of the standard dashes and a scale of its own. A drawing would keep
         // the scale with the linetype, but what this line becomes has none.
         const LineStyleParams doubled{.modifiers = 1, .scale = 2, .rotation = {}};
         EditElementHandle line = plan.line({0, 0, 0}, {10000, 0, 0});
         ElementPropertiesSetter setter;
         setter.SetLineStyle(3, &doubled);
         setter.Apply(line);
         plan.add(line);
       }),
       "Lines lost their linetype scale, since the standard dashes of version 8 have none: 1.\n"},
      {"import plan.dgn plan.dwg", exported(drawing(addStrayHandle)),
       "Extended data that names objects outside of the drawing was left out: 1 (LINKS).\n"},
      {"export plan.dwg plan.dgn --v7", drawing(addDataOfEveryKind),
       "Extended data that version 7 cannot hold was left out: 3 (LINKS, SCAN, KEPT)."},
      {"export plan.dwg plan.dgn --v8", drawing(addAlternateText),
       "Texts beside the values of dimensions were cut to one character: 1 (\"about \")."},
      {"export plan.dwg plan.dgn --v8", drawing(addTurnedText),
       "Dimensions will change when they are edited, as design files lack some of their settings: 1 (a turned "
       "text).\n"},
      {"export plan.dwg plan.dgn --v8", drawing(addSecondValueBeside),
       "Dimensions will change when they are edited, as design files lack some of their settings: 1 (the place "
       "of the "
       "alternate "
       "value).\n"},
      {"export plan.dwg plan.dgn --v8", drawing([](Drawing& plan) { addNest(plan, 110, 1); }),
       "Cells that nest more than 100 levels deep were left out: "},
      {"export plan.dwg plan.dgn --v8", drawing([](Drawing& plan) { addNest(plan, 18, 2); }),
       "Block references show too many attributes in nested blocks; some were left out: 1 (B17)."},
      {"export plan.dwg plan.dgn --v7", drawing([](Drawing& plan) {
         const auto facade = addRecord<KyDbUCSTableRecord>(plan, SymbolTable::Ucs, L"Facade");
         // The y axis points up, so the plane of this system is vertical. A flat design has no
         // third direction to hold it.
         facade->setXAxis({1, 0, 0}), facade->setYAxis({0, 0, 1});
       }),
       "Tilted coordinate systems, which a flat design of version 7 cannot hold, were left out: 1 (Facade)."},
      {"export plan.dwg plan.dgn --v7", drawing([](Drawing& plan) {
         // The origin has the size of national map coordinates, too far out for the design plane
         // that the export chooses. The next row puts the base point of a ray at the same place,
         // where the loss is an entity instead.
         addRecord<KyDbUCSTableRecord>(plan, SymbolTable::Ucs, L"Grid")->setOrigin({5e5, 5.4e6, 0});
       }),
       "Coordinate systems that begin outside the design plane were left out: 1 (Grid)."},
      {"export plan.dwg plan.dgn --v7", drawing([](Drawing& plan) {
         auto ray = std::make_unique<KyDbRay>();
         ray->setBasePoint({5e5, 5.4e6, 0});
         plan.add(std::move(ray));
       }),
       "Entities that could not be converted were left out: 1 (ray on layer 0)."},
      {"export plan.dwg plan.dgn --v7", drawing(addStarredDimension),
       "Dimensions became blocks, and pattern hatches lines: 1.\n"},
      {"export plan.dwg plan.dgn --v7", drawing([](Drawing& plan) {
         // Drive Z stands for the root of the file system, so the note gives the target as the
         // user knows it: Z:\docs\pump.pdf becomes /docs/pump.pdf.
         ASSERT_EQ(KyDbEntityHyperlinkPE::setHyperlinks(Drawing::write<KyDbEntity>(addLine(plan)).get(),
                                                        {{L"Z:\\docs\\pump.pdf", L"Data sheet"}}),
                   Status::Ok);
       }),
       "Entities lost their hyperlinks, which version 7 does not have: 1 (/docs/pump.pdf).\n"},
      {"export plan.dwg new.dgn --v8 --seed plan.dgn",
       [this] {
         // The trailing brackets run both functions at once, as this row needs a design and a
         // drawing. The line in plan.dgn, the seed, ends up in new.dgn and is counted.
         design([](V8Design& plan) { plan.add(plan.line({0, 0, 0}, {10000, 0, 0})); })();
         drawing([](Drawing& plan) { addLine(plan); })();
       },
       "The design also holds the elements of its seed: 1.\n"},
      {"export plan.dwg plan.dgn --v7", drawing(addGroup), "Groups were dissolved: 1 (Table)."},
      {"export plan.dwg plan.dgn --v7", drawing(addDoorThatAViewFreezes),
       "Layers that a viewport or a reference freezes still show parts of their blocks that lie on others: 1 (Doors)."},
      {"export plan.dwg plan.dgn --v7", drawing([](Drawing& plan) {
         plan.database.setPsltscale(true);
         addDashesOnSheet(plan);
       }),
       "Views of sheets show dashes in another length, since it follows their scale in version 7: 1 (A3)."},
      {"export plan.dwg plan.dgn --v7", drawing([](Drawing& plan) {
         const KyDbAnnotationScale scale{0.01};
         // The annotation scale of 0.01 differs from the 0.02 of the view, so dashes that follow
         // the one can't match those that follow the other.
         plan.database.setMsltscale(true), plan.database.setAnnotationScale(&scale);
         addDashesOnSheet(plan);
       }),
       "Views of sheets show dashes in another length, since it follows their scale in version 7: 1 (A3)."},
      {"export plan.dwg plan.dgn --v7 --overwrite", drawing(addFramedViews),
       "References and images came to cover what lay above them, or to lie below it: 1 (a view on A3).\n"},
      {"export plan.dwg plan.dgn --v7", drawing(addNumberedLinetype),
       "Lines are solid in programs that do not know their linetype, as version 7 holds only its name: 1 (3)."},
      {"export plan.dwg plan.dgn --v7", drawing(addLockedLayer),
       "Layers are no longer locked or kept out of plots: 1 (L1)."},
      {"export plan.dwg plan.dgn --v7", drawing([](Drawing& plan) { plan.addBlock(L"Door single 900"); }),
       "Blocks have other names in version 7: 1 (\"Door single 900\" is E_900)."},
      {"export plan.dwg plan.dgn --v7", drawing(addLongSpline),
       "Splines with more poles than version 7 holds became blocks of lines: 1 (spline on layer 0)."},
      {"import plan.dgn plan.dwg",
       [this] {
         // The link hangs on the line within the complex element and not on its header, so the
         // import has to look at the parts too.
         const v7words::Words link = v7words::linkage(0x5E62, {0x0F81, 7, 1234, 0, 0, 0});
         const v7words::Words line = v7words::withLinkages(v7words::line({}, {0, 0, 0}, {1000, 0, 0}), {link});
         V7Design().add(v7words::complex(12, {}, {line})).save(path(L"plan.dgn"));
       },
       "Elements lost their links to the rows of databases: 1.\n"},
      {"export plan.dwg plan.dgn --v8", drawing([](Drawing& plan) {
         // Three names and two notes: "A.WALL.0" would become "A WALL 0", but the third name
         // already is just that, so it gets a 1 at the end. The layer that needs no change keeps
         // its name although it was added later.
         plan.addBlock(L"Door 1,5");
         addLayers(plan, 1, L"A.WALL.");
         addLayers(plan, 1, L"A WALL ");
       }),
       "Names lost signs that the other format does not take: 2 (A.WALL.0 is \"A WALL 01\", \"Door 1,5\" is "
       "\"Door 1 5\")."},
      {"import plan.dgn plan.dwg", exported(drawing([](Drawing& plan) {
         // The linetype is in use and the text style isn't; both have a comma in their names and
         // both are counted.
         const auto linetype = addRecord<KyDbLinetypeTableRecord>(plan, SymbolTable::Linetype, L"GAS, LOW");
         ASSERT_EQ(Drawing::write<KyDbLine>(addLine(plan))->setLinetype(linetype->objectId()), Status::Ok);
         (void)addRecord<KyDbTextStyleTableRecord>(plan, SymbolTable::TextStyle, L"Notes, small");
       })),
       "Names lost signs that the other format does not take: 2 ("},
      {"export plan.dwg plan.dgn --v8", drawing([](Drawing& plan) {
         // The note gives the data, OWNER, rather than the long name of the application that it is
         // kept under.
         addDataOf(plan, addLine(plan), L"Tervix_E615D163-C9D7-11d3-839F-0060B0FB6B57", {1000, KyString(L"OWNER")});
       }),
       "Data of the mapping application that design files have no place for was left out: 1 (OWNER)."},
      {"import plan.dgn plan.dwg", design(addPatternOfManyLines),
       "Lines of hatch patterns with more than 400 were left out: 50.\n"},
      {"import plan.dgn plan.dwg", design(addPatternWithoutFile),
       "Hatches whose pattern could not be written to a file were filled solid: 1 ("},
      {"import plan.dgn plan.dwg", design(addSurface), "Elements that cannot be read were left out: 1.\n"},
      {"export plan.dwg plan.dgn --overwrite",
       [this] {
         // This design has to be there before the command runs, as it is the one that gets
         // replaced. The new file is made from the drawing, which knows nothing of the solid.
         V7Design().add(v7words::element(19, {}, v7words::Words(20))).save(path(L"plan.dgn"));
         drawing([](Drawing& plan) { addLine(plan); })();
       },
       "Designs lack the solids and surfaces of the files that they replace: 1 (plan.dgn)."},
  };
  // Each share builds the whole table, which costs little since the rows do their work when they
  // are called, and runs every eighth row from its own first one.
  expectNotes(losses, static_cast<std::size_t>(GetParam()), kShares);
}

INSTANTIATE_TEST_SUITE_P(Shares, ToldLosses, testing::Range(0, kShares));

// Rows that need several files. Unlike the table above they run in one test and in order, on files
// that are written once at the start, and some rows replace such a file. A row that is moved may
// find another site.dgn than before.
TEST_F(Losses, OfReferencesAreToldToo) {
  const auto savePlan = [this](Drawing& plan) { ASSERT_EQ(plan.database.saveAs(path(L"plan.dwg")), Status::Ok); };
  std::filesystem::create_directory(folder() + "/old");
  kOneLine.save(path(L"site.dgn"), true);
  // Has the same name as the design beside the plan but shows a line elsewhere, so the two are
  // different files for the row that mixes them up.
  Plan{.lines = {{{0, 3, 0}, {1, 3, 0}}}}.save(path(L"old\\site.dgn"), true);
  // The name of the folder alone has 70 characters, which makes the path to the design in it too
  // long for a reference of version 7.
  const KyString far(70, L'f');
  std::filesystem::create_directory(folder() + "/" + far.toUtf8());
  kOneLine.save(path(far + L"\\site.dgn"), true);
  // Stays open for the whole test, since a later row saves it again under five other names.
  Drawing part;
  addLayers(part, 1, L"Wall");
  ASSERT_EQ(part.database.saveAs(path(L"part.dwg")), Status::Ok);
  loadImageModule();
  writeBitmap(path(L"scan.bmp"), 200, 100);
  const auto saveLeader = [&] {  // to a block that shows an image and a drawing
    Drawing plan;
    const KyDbObjectId bubble = plan.addBlock(L"BUBBLE");
    plan.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0}), bubble);
    addImage(plan, path(L"scan.bmp"), bubble);
    KyDbObjectId block;
    // Attaches without the attach function, which would also place a reference in model space.
    // Here the drawing is to show within the bubble alone.
    ASSERT_EQ(attachXref(&plan.database, path(L"part.dwg"), L"part", block), Status::Ok);
    plan.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), block), bubble);
    auto leader = std::make_unique<KyDbMLeader>();
    leader->appendLeaderLine({{0, 0, 0}, {5, 5, 0}});
    // The leader shows the bubble as its content, and with it the image and the drawing. Version 7
    // and version 8 leave out both, hence the 2.
    leader->setBlockContentId(bubble);
    plan.add(std::move(leader));
    savePlan(plan);
  };
  // Turns the reference just attached to the given normal and clips it in that same plane. The
  // clip is on and has no front limit, so its direction is all that is left to tell.
  const auto saveTilted = [&](const KyString& name, const KyGeVector3d& normal) {
    Drawing plan;
    attach(plan, name);
    const KyDbObjectId id = kydbPeek<KyDbBlockTableRecord>(plan.database.modelSpaceId())->entityIds().back();
    Drawing::write<KyDbBlockReference>(id)->setNormal(normal);
    addClip(id, 1e300, true, normal);
    savePlan(plan);
  };
  Drawing tower;
  // The line runs along z. Seen from above it would be a point, but a reference with a horizontal
  // normal lays it flat, so the clip has something to cut.
  tower.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{0, 0, 9}));
  for (const wchar_t* name : {L"upright.dwg", L"sloping.dwg"}) ASSERT_EQ(tower.database.saveAs(path(name)), Status::Ok);
  const char* leftOut = "Images and references in the blocks of leaders were left out: 2 (";
  constexpr int kDrawings = 6;
  const auto ringName = [](int i) { return KyString().format(L"ring%d", i); };

  expectNotes({
      {"export plan.dwg plan.dgn --v7",
       [&] {
         Drawing hall, plan;
         ASSERT_EQ(hall.database.setInsunits(4), Status::Ok);  // millimetres
         ASSERT_EQ(hall.database.saveAs(path(L"machines.dwg")), Status::Ok);
         attach(plan, L"machines");
         savePlan(plan);
       },
       "Designs of references in other units are too large or small when opened alone: 1 (machines.dgn). In this "
       "design they are right: leave them as they are.\n"},
      {"export plan.dwg plan.dgn --v7",
       [&] {
         saveTilted(L"upright", {0, -1, 0});
       },
       "References whose clips reach sideways show whole, since those of version 7 reach straight up and down: 1 ("},
      {"export plan.dwg plan.dgn --v7",
       [&] {
         saveTilted(L"sloping", {0, -1, 1});
       },
       "References that slope are cut elsewhere, since clips of version 7 reach straight up and down: 1 ("},
      {"export plan.dwg plan.dgn --v7", saveLeader, leftOut},
      {"export plan.dwg plan.dgn --v8", saveLeader, leftOut},
      {"export plan.dwg plan.dgn --v7",
       [&] {
         Drawing plan;
         // The export can't store the long path and falls back to the name of the file, so the
         // design is found just where it lies beside the plan.
         addUnderlay(plan, path(far + L"\\site.dgn"));
         savePlan(plan);
       },
       "References whose path is too long for version 7 keep only the file's name: 1 ("},
      {"export plan.dwg plan.dgn --v7",
       [&] {
         V8Design().save(path(L"site.dgn"));
         Drawing plan;
         // The order makes the layers of the picture: the fill below, the reference above it, the
         // line on top. In the design the reference can't stay between the two.
         addFill(plan);
         addUnderlay(plan, L"site.dgn");
         addLine(plan);
         savePlan(plan);
       },
       "References and images came to cover what lay above them, or to lie below it: 1 (site.dgn)."},
      {"import plan.dgn plan.dwg",
       [&] {
         V8Design plan;
         std::shared_ptr<DgnAttachment> made;
         (void)plan.model()->CreateDgnAttachment(made, *DgnDocumentMoniker::CreateFromFileName(path(L"old\\site.dgn")),
                                                 {});
         // The path still leads to the folder "old", but the name alone now fits the site.dgn
         // beside the plan too. The import takes the one beside the plan and says so.
         made->attachFileName = L"site.dgn";
         // Writes the attachment into the model; until then it would not be saved with the design.
         ASSERT_TRUE(succeeded(made->Write()));
         plan.save(path(L"plan.dgn"));
       },
       "References that show the file of this name beside the plan, not the one in their path: 1 ("},
      {"export plan.dwg plan.dgn --v8",
       [&] {
         Drawing plan;
         attach(plan, L"part");
         // Attaching the drawing is what brings the layer "part|Wall0", so it has to come first.
         freezeInViewport(plan, L"part|Wall0");
         savePlan(plan);
       },
       "Viewports show layers of references that they freeze: 1 (part|Wall0)."},
      {"export plan.dwg plan.dgn --v7",
       [&] {
         Drawing plan;
         const KyDbObjectId linetype = addLinetype(plan, L"DASHED", {12.7, -6.35});
         // Five copies of one drawing, each with another change to its layer in the plan. "same"
         // changes nothing, and "hidden" has another colour but is off, so there is nothing to
         // see; neither is told of, which leaves 3.
         const std::pair<const wchar_t*, std::function<void(KyDbLayerTableRecord&)>> looks[] = {
             {L"same", [](auto&) {}},
             {L"grey", [](auto& layer) { layer.setColor(KyCmColor::fromIndex(8)); }},
             {L"thin", [](auto& layer) { layer.setLineWeight(0); }},
             {L"dashed", [&](auto& layer) { EXPECT_EQ(layer.setLinetype(linetype), Status::Ok); }},
             {L"hidden", [](auto& layer) { layer.setColor(KyCmColor::fromIndex(8)), layer.setIsOff(true); }},
         };
         for (const auto& [name, change] : looks) {
           ASSERT_EQ(part.database.saveAs(path(name + KyString(L".dwg"))), Status::Ok);
           attach(plan, name);
           KyDbObjectId layer;
           ASSERT_EQ(kydbPeek<KyDbLayerTable>(plan.database.symbolTableId(SymbolTable::Layer))
                         ->getAt(name + KyString(L"|Wall0"), layer),
                     Status::Ok);
           change(*Drawing::write<KyDbLayerTableRecord>(layer));
         }
         savePlan(plan);
       },
       "References lost the colours, weights and linetypes that their layers have here: 3 "
       "(grey, thin, dashed). Those that are bound keep them."},
      {"export plan.dwg plan.dgn --v7",
       [&] {
         Drawing hall, plan;
         addLayers(hall, 2, L"Door");
         const auto layers = kydbPeek<KyDbLayerTable>(hall.database.symbolTableId(SymbolTable::Layer))->recordIds();
         const KyDbObjectId door = hall.addBlock(L"DOOR");
         const KyDbObjectId swing = hall.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0}), door);
         // The layers are 0, Door0 and Door1 in this order. The swing lies on Door1 and the door
         // is placed on Door0, so freezing Door0 hides the swing in the drawing but not in the
         // design.
         ASSERT_EQ(Drawing::write<KyDbEntity>(swing)->setLayer(layers[2]), Status::Ok);
         const KyDbObjectId placed = hall.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), door));
         ASSERT_EQ(Drawing::write<KyDbEntity>(placed)->setLayer(layers[1]), Status::Ok);
         ASSERT_EQ(hall.database.saveAs(path(L"hall.dwg")), Status::Ok);
         attach(plan, L"hall");
         // The layer is picked by its place in the table. The check below compares its name as
         // well, so another order would show up there.
         const auto frozen = Drawing::write<KyDbLayerTableRecord>(
             kydbPeek<KyDbLayerTable>(plan.database.symbolTableId(SymbolTable::Layer))->recordIds()[1]);
         ASSERT_EQ(std::pair(frozen->name(), frozen->setIsFrozen(true)),
                   std::pair(KyString(L"hall|Door0"), Status::Ok));
         savePlan(plan);
       },
       "Layers that a viewport or a reference freezes still show parts of their blocks that lie on others: 1 "
       "(hall|Door0). Freeze those too.\n"},
      {"export plan.dwg plan.dgn --v8 --overwrite",
       [&] {
         Drawing plan;
         KyDbObjectId block;
         // Again without attach, as freezeAround makes the reference itself, inside of the block
         // HOLD.
         ASSERT_EQ(attachXref(&plan.database, path(L"part.dwg"), L"part", block), Status::Ok);
         freezeAround(plan, block, false);
         savePlan(plan);
       },
       "Layers that a viewport or a reference freezes still show parts of their blocks that lie on others: 1 (Text0)."},
      {"export plan.dwg plan.dgn --v8 --overwrite",
       [&] {
         Drawing plan;
         const KyDbObjectId door = plan.addBlock(L"DOOR");
         plan.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0}), door);
         freezeAround(plan, door, true);
         savePlan(plan);
       },
       "Layers that a viewport or a reference freezes still show parts of their blocks that lie on others: 1 (Text0)."},
      {"export plan.dwg plan.dgn --v8 --overwrite",
       [&] {
         Drawing plan;
         attach(plan, L"part");
         // The clip stops 5 in front of its plane, which is the part that gets lost. The triangle
         // around it is kept and not told of.
         addClip(kydbPeek<KyDbBlockTableRecord>(plan.database.modelSpaceId())->entityIds().back(), 5, true);
         savePlan(plan);
       },
       "Clips in front of what shows and behind it were left out: 1.\n"},
      {"export plan.dwg plan.dgn --v7 --references skip",
       [&] {
         Drawing plan;
         attach(plan, L"part");
         addSheetWithClippedView(plan);
         const KyDbObjectId sheet =
             kydbPeek<KyDbBlockTable>(plan.database.symbolTableId(SymbolTable::Block))->recordIds().back();
         // Takes back the front clip that addSheetWithClippedView sets, since this row may tell of
         // the skipped reference alone. The view on the sheet isn't counted among the references.
         Drawing::write<KyDbViewport>(kydbPeek<KyDbBlockTableRecord>(sheet)->entityIds().back())
             ->setIsFrontClipOn(false);
         savePlan(plan);
       },
       "References were left out: 1 ("},
      {"import plan.dgn plan.dwg", design([](V8Design& plan) { plan.add(plan.sharedCell(L"PUMP", {})); }),
       "Cells that their file does not define were left out: 1 (PUMP)."},
      {"export ring0.dwg plan.dgn --v8 --references bind",
       [&] {
         // The six drawings are saved empty first, because a drawing has to exist before another
         // one can attach it. The second round replaces them with ones that each refer to the
         // other five, so following the references would go on without end if the export did not
         // stop it.
         for (int i = 0; i < kDrawings; ++i)
           ASSERT_EQ(Drawing().database.saveAs(path(ringName(i) + L".dwg")), Status::Ok);
         for (int i = 0; i < kDrawings; ++i) {
           Drawing one;
           for (int other = 0; other < kDrawings; ++other)
             if (other != i) attach(one, ringName(other));
           ASSERT_EQ(one.database.saveAs(path(ringName(i) + L".dwg")), Status::Ok);
         }
       },
       "Drawings that refer to each other were left out at deeper levels: 1."},
  });
}

TEST_F(Losses, TheSitePlanHasNone) {
  // The link leads to the running test program, so the plan beside it is found from whatever
  // folder the test is started in.
  const std::filesystem::path program = std::filesystem::read_symlink("/proc/self/exe").parent_path();
  std::filesystem::copy_file(program / "site-plan.dgn", folder() + "/site-plan.dgn");
  // Each command reads what the one before has written, so a failure early on makes the later ones
  // fail too. The design makes two full trips, and an empty output means that nothing was lost on
  // the way.
  for (const char* command : {"import site-plan.dgn site.dwg", "export site.dwg site.dgn --v8",
                              "import site.dgn again.dwg", "export again.dwg again.dgn"}) {
    EXPECT_EQ(runDgnio(folder(), command), std::pair(0, std::string())) << command;
  }
}
