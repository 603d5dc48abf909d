// What entities carry besides their geometry, on the way into a design file and back.
#include "api/filer/filer_attributes.h"
#include "common/drawing/map_xdata.h"
#include "platform/host/annotation/db_leader.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_mline.h"
#include "platform/host/entities/db_polyline.h"
#include "tests/support/v7_export.h"
#include "v7/annotation/tag.h"
#include "v7/annotation/text.h"

namespace {

// Registers applications, hangs extended data on entities and finds the tags that the export made
// of it. The tests compare either the elements in the design or the data of the entities that come
// back.
class ExportedData : public V7Export {
 protected:
  // Extended data stands under the name of an application, so the tests call this for a name
  // before they set data under it.
  void registerApplication(const KyString& name) {
    const auto table = Drawing::write<KyDbRegAppTable>(drawing.database.symbolTableId(SymbolTable::RegApp));
    auto record = std::make_unique<KyDbRegAppTableRecord>();
    (void)record->setName(name);
    (void)table->add(std::move(record));
  }
  void addLine(const KyDbXData& data) {
    auto line = std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{10, 0, 0});
    const KyDbObjectId id = drawing.add(std::move(line));
    // An assertion in a helper leaves the helper and not the test, so a failure here is reported
    // while the test goes on.
    ASSERT_EQ(Drawing::write<KyDbLine>(id)->setExtendedData(data), Status::Ok);
  }
  // The tags belong to the design that was read last and are gone when another is read.
  std::vector<MsV7Tag*> tags() const {
    std::vector<MsV7Tag*> found;
    for (MsV7Element* element : elements(v7::type::kTag)) found.push_back(MsV7Tag::cast(element));
    return found;
  }
};

// The group code of an item sets the type of its value: 1000 is a string, 1070 an integer of 16
// bits and 1071 one of 32 bits. Comparisons with data that came back fail when the code has
// changed, even if the number is the same.
KyDbXDataItem text(const wchar_t* value) { return {1000, KyString(value)}; }
KyDbXDataItem narrow(std::int16_t value) { return {1070, value}; }
KyDbXDataItem wide(std::int32_t value) { return {1071, value}; }
// Writes each value behind a string with its key, all under the mapping application. {L"mslink",
// wide(7)} becomes 1001 with the application, 1000 "mslink" and 1071 with 7. A value belongs to
// the key right before it, so the order matters, and a key may occur twice.
KyDbXData mapData(std::initializer_list<std::pair<const wchar_t*, KyDbXDataItem>> values) {
  KyDbXData data{{1001, KyString(kMapApplication)}};
  for (const auto& [key, value] : values) data.insert(data.end(), {text(key), value});
  return data;
}

TEST_F(ExportedData, OfATextThatIsSplitStaysWithItsFirstPiece) {
  registerApplication(L"NOTES");
  const KyDbXData notes{{1001, KyString(L"NOTES")}, text(L"oak")};
  // 300 characters are more than one text element takes, so the text comes back as two entities.
  const KyDbObjectId id = drawing.add(std::make_unique<KyDbText>(KyGePoint3d(), KyString(300, L'x')));
  ASSERT_EQ(Drawing::write<KyDbText>(id)->setExtendedData(notes), Status::Ok);
  ASSERT_EQ(exportDrawing(), Status::Ok);
  Drawing copy;
  ASSERT_EQ(importFile(target(), copy), Status::Ok);
  const std::vector<const KyDbEntity*> pieces = entitiesOf(copy.database.modelSpaceId());
  ASSERT_EQ(pieces.size(), 2u);
  EXPECT_EQ(pieces[0]->extendedData(), notes);
}

TEST_F(ExportedData, OfFramedTextsAndOfColumnsComesBack) {
  registerApplication(L"NOTES");
  const KyDbXData notes{{1001, KyString(L"NOTES")}, text(L"oak")};
  // A plain paragraph, a framed one and one with columns, which may take different ways through
  // the export.
  const struct {
    int columnType, columnCount;
    bool showsBorders;
  } kinds[] = {{0, 1, false}, {0, 1, true}, {1, 2, false}};  // the last needs one of its columns
  for (double y = 0; const auto& kind : kinds) {
    auto paragraph = std::make_unique<KyDbMText>();
    // The paragraphs stand 10 apart, at y = 10, 20 and 30.
    paragraph->setLocation({0, y += 10, 0});
    paragraph->setContents(L"Parquet");
    paragraph->setColumnType(kind.columnType);
    paragraph->setColumnCount(kind.columnCount);
    paragraph->setShowsBorders(kind.showsBorders);
    const KyDbObjectId id = drawing.add(std::move(paragraph));
    ASSERT_EQ(Drawing::write<KyDbMText>(id)->setExtendedData(notes), Status::Ok);
  }
  for (const Version version : {Version::V7, Version::V8}) {
    const auto all = goAndComeBack(version, false, drawing);
    // A paragraph may come back as either kind of text, so both count.
    const auto isText = [](const KyDbEntity* one) { return KyDbMText::cast(one) || KyDbText::cast(one); };
    // Three texts, so none was lost, split or written twice. The frame may bring further entities,
    // which need not carry the data.
    EXPECT_EQ(std::ranges::count_if(all, isText), 3);
    for (const KyDbEntity* one : all) EXPECT_TRUE(!isText(one) || one->extendedData() == notes);
  }
}

TEST_F(ExportedData, OfMultilinesAndOfRingsInPiecesComesBack) {
  registerApplication(L"NOTES");
  const KyDbXData notes{{1001, KyString(L"NOTES")}, text(L"oak")};
  auto mline = std::make_unique<KyDbMline>();
  mline->setStyle(drawing.database.cmlstyleID());
  for (const double x : {0.0, 9.0}) ASSERT_EQ(mline->appendSeg({x, 0, 0}), Status::Ok);
  const KyDbObjectId id = drawing.add(std::move(mline));
  ASSERT_EQ(Drawing::write<KyDbMline>(id)->setExtendedData(notes), Status::Ok);
  // The multiline has to come back as one entity of its own kind and not as loose lines.
  EXPECT_EQ(onlyOf<KyDbMline>(goAndComeBack(Version::V7, false, drawing)).extendedData(), notes);

  // Takes the multiline away, so that what comes back below stems from the ring.
  ASSERT_EQ(Drawing::write<KyDbMline>(id)->erase(), Status::Ok);
  // So many points that one element can't hold the ring in either format; the check for more than
  // one piece makes sure of it.
  for (const auto& [version, count] : {std::pair{Version::V7, 7000}, {Version::V8, 5001}}) {
    std::vector<KyGePoint3d> points;  // in no plane
    for (int i = 0; i < count; ++i) {
      // The angle ends just below 6.0, short of the full circle of about 6.28, and the closed flag
      // of the polyline bridges the rest.
      points.push_back({9 * std::cos(6.0 * i / count), 9 * std::sin(6.0 * i / count), i % 3 * 1.0});
    }
    const KyDbObjectId ring = drawing.add(std::make_unique<KyDb3dPolyline>(Polyline3dType::Simple, points, true));
    ASSERT_EQ(Drawing::write<KyDbEntity>(ring)->setExtendedData(notes), Status::Ok);
    const auto pieces = goAndComeBack(version, true, drawing);
    ASSERT_GT(pieces.size(), 1u);
    EXPECT_EQ(pieces[0]->extendedData(), notes);
    // The next version gets a ring of its own, and this one must not come along.
    ASSERT_EQ(Drawing::write<KyDbEntity>(ring)->erase(), Status::Ok);
  }
}

TEST_F(ExportedData, OfApplicationsComesBackWithoutHandles) {
  for (const wchar_t* name : {L"NOTES", L"LINKS"}) registerApplication(name);
  // One item of several types, in braces. 100000 doesn't fit into 16 bits, so narrow(-7) and
  // wide(100000) tell whether both widths survive.
  const KyDbXData notes{{1001, KyString(L"NOTES")},
                        text(L"oak"),
                        {1002, KyString(L"{")},
                        {1040, 2.5},
                        narrow(-7),
                        wide(100000),
                        {1010, KyGePoint3d{1, 2, 3}},
                        {1002, KyString(L"}")}};
  KyDbXData all = notes;
  all.push_back({1001, KyString(L"LINKS")});
  // 1005 is a handle, which names an object of this drawing and would name another or none in a
  // copy. It is the one item of LINKS, so nothing of that application returns.
  all.push_back({1005, KyString(L"2F")});
  addLine(all);
  ASSERT_EQ(exportDrawing(), Status::Ok);
  // The whole data of NOTES fits one tag, and LINKS leaves none.
  EXPECT_EQ(tags().size(), 1u);

  Drawing copy;
  ASSERT_EQ(importFile(target(), copy), Status::Ok);
  const std::vector<const KyDbEntity*> lines = entitiesOf(copy.database.modelSpaceId());
  ASSERT_EQ(lines.size(), 1u);
  EXPECT_EQ(lines[0]->extendedData(), notes);
}

TEST_F(ExportedData, OfAMappingApplicationGoesBackIntoTheElement) {
  registerApplication(kMapApplication);
  // Known keys set fields of the element itself. The case of the letters doesn't count: MSLINK
  // here and mslink in the tests below both make a link.
  addLine(mapData({{L"MSLINK", wide(7)},
                   {L"entityno", narrow(3)},
                   {L"igds_color", wide(0xFF0000)},
                   {L"igds_graphic_group", wide(300)},
                   {L"igds_weight", narrow(32)},
                   {L"igds_class", narrow(2)},
                   {L"unknown", narrow(1)},
                   {L"ufid", wide(99)},
                   {L"feat_num", narrow(4)}}));
  ASSERT_EQ(exportDrawing(), Status::Ok);
  // Not even "unknown", which has no field to go to, ends up in a tag.
  EXPECT_TRUE(tags().empty());
  const auto& line = only<MsV7GrElement>(v7::type::kLine);
  ASSERT_EQ(line.getDatabaseLinkages().size(), 1u);
  // The number of the entity comes first and that of the link second, the other way round than in
  // the data above.
  EXPECT_EQ(line.getDatabaseLinkages()[0], (MsV7DatabaseLinkage{3, 7}));
  // 0xFF0000 is red, so the highest of the three bytes is the red one. The element stores an
  // index, which has to be looked up in the table.
  EXPECT_EQ(design->getColorTable()->getColor(line.getColor()), (MsRgb{255, 0, 0}));
  EXPECT_EQ(line.getGraphicGroup(), 300);
  EXPECT_EQ(line.getWeight(), 2);  // as the layer says, 32 is no weight
  EXPECT_EQ(line.getElementClass(), 2);
  ASSERT_TRUE(line.getIdRecord());
  // ufid fills the first number of the record and feat_num the last; those without a key stay 0.
  EXPECT_EQ(*line.getIdRecord(), (MsV7IdRecord{99, 0, 0, 0, 4}));
}

TEST_F(ExportedData, LinksToDatabasesComeBack) {
  for (const wchar_t* name : {kMapApplication, L"NOTES"}) registerApplication(name);
  const KyDbXData notes{{1001, KyString(L"NOTES")}, text(L"oak")};
  // Two links in one application, so each entityno has to stay with the mslink before it. 100000
  // needs more than 16 bits, and -1 has to keep its sign.
  const KyDbXData links =
      mapData({{L"mslink", wide(100000)}, {L"entityno", narrow(3)}, {L"mslink", wide(7)}, {L"entityno", narrow(-1)}});
  auto parcel = std::make_unique<KyDbPolyline>();
  // Each vertex goes in at the front. The bulge of 0.5 makes an arc of one segment beside a
  // straight one, so the outline is no mere list of points.
  for (const double bulge : {0.0, 0.5, 0.0}) (void)parcel->addVertexAt(0, {9 * bulge, 1 - bulge}, bulge);
  parcel->setClosed(true);
  auto paragraph = std::make_unique<KyDbMText>();
  // \P starts a second line in the paragraph.
  paragraph->setContents(L"12\\Pa");
  const KyDbObjectId block = drawing.addBlock(L"POINT");
  drawing.add(std::make_unique<KyDbCircle>(KyGePoint3d(), KyGeVector3d::kUnitZ, 1.0), block);
  for (const KyDbObjectId id :
       {drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0})), drawing.add(std::move(parcel)),
        drawing.add(std::make_unique<KyDbText>(KyGePoint3d(), L"12")), drawing.add(std::move(paragraph)),
        drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), block))}) {
    const auto entity = Drawing::write<KyDbEntity>(id);
    // The second call adds data under another application and leaves the notes as they are; both
    // are expected back below.
    ASSERT_TRUE(succeeded(entity->setExtendedData(notes)) && succeeded(entity->setExtendedData(links)));
  }
  for (const Version version : {Version::V7, Version::V8}) {
    const auto all = goAndComeBack(version, false, drawing);
    // As many as went in: the outline with its arc and the paragraph of two lines return as one
    // entity each.
    EXPECT_EQ(all.size(), 5u);
    for (const KyDbEntity* one : all) {
      EXPECT_EQ(one->extendedData(kMapApplication), links) << one->isA()->name();
      EXPECT_EQ(one->extendedData(L"NOTES"), notes) << one->isA()->name();
    }
  }
}

// The links add to the words that the lines take in the file, so a size reckoned from the geometry
// alone would be too small for this block.
TEST_F(ExportedData, LinksCountInTheSizeOfABlock) {
  registerApplication(kMapApplication);
  const KyDbXData link = mapData({{L"mslink", wide(7)}, {L"entityno", narrow(3)}});
  const KyDbObjectId block = drawing.addBlock(L"TERRACE");
  for (int i = 0; i < 2000; ++i) {
    // Each line has its own end, from (0, 1) to (1999, 1), so that no two are alike.
    const KyDbObjectId id = drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1.0 * i, 1, 0}), block);
    ASSERT_EQ(Drawing::write<KyDbLine>(id)->setExtendedData(link), Status::Ok);
  }
  drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), block));
  const auto all = goAndComeBack(Version::V7, false, drawing);
  const auto lines = entitiesOf(onlyOf<KyDbBlockReference>(all).block());
  EXPECT_EQ(lines.size(), 2000u);
  // Ends at the first line without its link instead of reporting up to 2000 of them.
  for (const KyDbEntity* line : lines) ASSERT_EQ(line->extendedData(), link);
}

TEST_F(ExportedData, BecomesValuesOfTheTagSetsGiven) {
  registerApplication(kMapApplication);
  // A key is the name of a set, a point and the name of a tag. Just WALLS.WIDTH fits the sets
  // given below: WALLS.NAME holds a number where a text is defined, and there is no set DOORS.
  addLine(mapData({{L"WALLS.WIDTH", {1040, 0.24}}, {L"WALLS.NAME", narrow(1)}, {L"DOORS.NAME", text(L"oak")}}));
  constexpr std::uint16_t kText = 1, kDouble = 4;
  CDgnTagSets sets;
  sets.add(CDgnTagSet(L"WALLS", 1, {{L"NAME", 1, kText}, {L"WIDTH", 2, kDouble}}, CDgnTagSet::Names::InAnyCase));
  ASSERT_EQ(DGNSaveDatabaseEx(target().c_str(), nullptr, nullptr, &drawing.database, false, &sets, nullptr,
                              DgnUnitsChoice::Master, {}, nullptr),
            Status::Ok);
  ASSERT_EQ(readDesign(target()), Status::Ok);
  ASSERT_EQ(tags().size(), 1u);
  const MsV7Tag& width = *tags()[0];
  EXPECT_EQ(width.getDoubleValue(), 0.24);
  // A tag holds no names, just the ids of its set and of the definition in it, so both have to be
  // looked up in the design.
  const MsV7TagSet* set = MsV7TagSet::cast(design->findElementById(width.getSetId()));
  ASSERT_TRUE(set);
  EXPECT_EQ(set->getName(), L"WALLS");
  ASSERT_TRUE(set->findDefinition(width.getDefinitionId()));
  EXPECT_EQ(set->findDefinition(width.getDefinitionId())->name, L"WIDTH");
  // The tag must point at an element that is in the file.
  EXPECT_TRUE(design->findElementById(width.getTargetElementId()));

  // The same file once more, through the functions that other code uses to read a design batch by
  // batch.
  const DgnFileHandle file = DGNLoadFile(target(), KyString(), 0x80000000, 1);
  const DgnItemHandle item = DGNGetItem(file, 0);
  Drawing batches;
  KyDbDatabase* into = &batches.database;
  DgnFiler* filer = InitializeDgnFiler(item, {}, &into);
  ASSERT_TRUE(filer);
  KyDbObjectIdArray ids;
  std::uint32_t level = 0;
  auto* attributes = reinterpret_cast<HSLAttributes*>(this);  // null would mean that nobody wants them
  double value = 0.0;
  // Comes before the questions about tags, which concern the element that this call has just
  // delivered.
  EXPECT_TRUE(filer->nextEntities(ids, level, attributes));
  EXPECT_EQ(filer->getTagSetCount(), 1u);
  EXPECT_EQ(attributes->getTagSetCountForElement(), 1u);
  // Asked for as "Width" though the definition says "WIDTH", so the case of the letters doesn't
  // count here either.
  EXPECT_TRUE(attributes->getDoubleTagValue(L"WALLS", L"Width", value));
  EXPECT_EQ(value, 0.24);
  // The set defines NAME, but the line has no value for it.
  EXPECT_FALSE(attributes->getDoubleTagValue(L"WALLS", L"NAME", value));
  // The filer works on the item and the item on the file, so they are given back in the reverse
  // order.
  UninitializeDgnFiler(filer);
  (void)DGNCloseItem(item);
  (void)DGNCloseFile(file);
}

// Symbols stand under other letters in the fonts of designs.
TEST_F(ExportedData, OfToleranceFramesBecomesTheTextsThatTheyShow) {
  // The letter u of the font gdt is a symbol, and %%v starts the next box. In the design the
  // symbol has to be the letter b of font 100, while the plain value 0.05 keeps its characters.
  drawing.add(std::make_unique<KyDbFcf>(L"{\\Fgdt;u}%%v0.05", KyGePoint3d{3, 4, 0}, KyGeVector3d{0, 0, 1},
                                        KyGeVector3d{1, 0, 0}));
  ASSERT_EQ(exportDrawing(), Status::Ok);
  std::vector<std::pair<std::string, int>> texts;
  std::size_t lines = 0;
  // The frame becomes one cell that holds its texts and lines, so it stays in one piece.
  const auto& frame = only<MsV7GrElement>(v7::type::kCell);
  for (std::size_t i = 0; i < frame.getChildCount(); ++i) {
    const MsV7Text* shown = MsV7Text::cast(frame.getChild(i));
    if (shown) texts.emplace_back(shown->getText().toUtf8(), shown->getFont());
    lines += !shown;
  }
  EXPECT_EQ(texts, (std::vector<std::pair<std::string, int>>{{"b", 100}, {"0.05", 235}}));
  // Two boxes side by side have a top, a bottom and three uprights, which makes five.
  EXPECT_GE(lines, 5u);  // two boxes
}

// Adds blocks with attributes: a definition in the block, and a value at each reference to it.
class ExportedAttributes : public ExportedData {
 protected:
  void addDefinition(KyDbObjectId block, const wchar_t* tag) {
    drawing.add(std::make_unique<KyDbAttributeDefinition>(KyGePoint3d{1, 0, 0}, L"?", tag, L"prompt"), block);
  }
  // Puts a reference to block into owner, which is model space or another block, and gives it one
  // attribute that stands 1 to its right.
  KyDbObjectId addReference(const KyGePoint3d& position, KyDbObjectId block, KyDbObjectId owner, const wchar_t* tag,
                            const wchar_t* value) {
    const KyDbObjectId id = drawing.add(std::make_unique<KyDbBlockReference>(position, block), owner);
    const auto reference = Drawing::write<KyDbBlockReference>(id);
    auto attribute = std::make_unique<KyDbAttribute>(position + KyGeVector3d{1, 0, 0}, value, tag);
    // This function returns a value, so it can't use an assertion that leaves it.
    EXPECT_EQ(reference->appendAttribute(attribute.get()), Status::Ok);
    (void)attribute.release()->close();
    return id;
  }
};

TEST_F(ExportedAttributes, StayWithTheirReference) {
  const KyDbObjectId door = drawing.addBlock(L"DOOR"), model = drawing.database.modelSpaceId();
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0}), door);
  addDefinition(door, L"WOOD");
  // Two references to one block with different values, so that a value which goes to the wrong
  // reference shows.
  addReference({10, 20, 0}, door, model, L"WOOD", L"oak");
  addReference({30, 40, 0}, door, model, L"WOOD", L"ash");
  ASSERT_EQ(exportDrawing(), Status::Ok);

  Drawing copy;
  ASSERT_EQ(importFile(target(), copy), Status::Ok);
  std::vector<std::string> values;
  for (const KyDbEntity* entity : entitiesOf(copy.database.modelSpaceId())) {
    const auto* reference = KyDbBlockReference::cast(entity);
    ASSERT_TRUE(reference);
    ASSERT_EQ(reference->numAttributes(), 1);
    const auto attribute = reference->openAttribute(0, OpenMode::Read);
    EXPECT_EQ(attribute->tag(), L"WOOD");
    // addReference() put the attribute 1 beside the reference, and it must still be there.
    EXPECT_NEAR(attribute->position().x, reference->position().x + 1, 1e-3);
    values.push_back(attribute->textString().toUtf8());
  }
  EXPECT_EQ(values, (std::vector<std::string>{"oak", "ash"}));
}

// One definition serves all instances of the outer cell, so the tags of what it holds name the instance.
TEST_F(ExportedAttributes, OfNestedReferencesBelongToTheOuterCell) {
  // DOOR holds a reference to HANDLE with the value "brass", and model space holds two doors. The
  // value exists once in the drawing but is shown twice.
  const KyDbObjectId handle = drawing.addBlock(L"HANDLE"), door = drawing.addBlock(L"DOOR");
  addDefinition(handle, L"METAL");
  addReference({2, 0, 0}, handle, door, L"METAL", L"brass");
  drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{10, 20, 0}, door));
  drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{30, 40, 0}, door));
  ASSERT_EQ(exportDrawing(), Status::Ok);
  std::vector<const MsV7Element*> owners;
  // One tag for each door, with the same value. The owners are gathered in the order of the tags.
  for (const MsV7Tag* tag : tags()) {
    EXPECT_EQ(tag->getValueText(), L"brass");
    owners.push_back(design->findElementById(tag->getTargetElementId()));
  }
  const std::vector<MsV7Element*> doors = elements(v7::type::kSharedCell);
  // The two lists match when each door has one tag and the tags follow the order of the doors.
  EXPECT_EQ(owners, std::vector<const MsV7Element*>(doors.begin(), doors.end()));
}

}  // namespace
