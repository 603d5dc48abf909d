// A design handed over element by element, with what its elements carry besides their geometry.
#include "core/session/trans_context.h"
#include "platform/host/annotation/db_attribute.h"
#include "platform/host/entities/db_block_reference.h"
#include "tests/support/attached_plans.h"
#include "tests/support/images.h"
#include "tests/support/line_style_translator.h"
#include "tests/support/table_records.h"
#include "tests/support/v7_import.h"
#include "v7/annotation/tag.h"

namespace {

using namespace v7words;

// Holds one file, one item and one filer at a time. open() and walk() fill all three, while
// loadDoor() stops before the filer so that a test can still change the loaded model. The
// destructor closes them even when an assertion ends the test early, as a filer left at work would
// make later conversions fail.
class Filer : public V7Import {
 protected:
  ~Filer() override { close(); }
  DgnFiler* open(const V7Design& design) {
    design.save(path(L"plan.dgn"));
    m_file = DGNLoadFile(path(L"plan.dgn"), KyString(), 0x80000000, 1);
    m_item = DGNGetItem(m_file, 0);
    // The function wants the address of a pointer to the database, hence the local variable.
    KyDbDatabase* target = &drawing.database;
    return m_filer = InitializeDgnFiler(m_item, {}, &target);
  }
  // A door with these tags, then a line.
  MsV7Model& loadDoor(std::initializer_list<const wchar_t*> tags) {
    // The tags reach the design by way of an export: each one becomes a definition in the block
    // and an attribute with the value "Oak" on the reference. The drawing may go at the end, since
    // the design is read back from the file.
    Drawing source;
    const KyDbObjectId block = source.addBlock(L"Door");
    source.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0}), block);
    const KyDbObjectId door = source.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), block));
    for (const wchar_t* tag : tags) {
      source.add(std::make_unique<KyDbAttributeDefinition>(KyGePoint3d(), L"", tag, L""), block);
      auto* attribute = new KyDbAttribute({}, L"Oak", tag);
      EXPECT_EQ(Drawing::write<KyDbBlockReference>(door)->appendAttribute(attribute), Status::Ok);
      (void)attribute->close();
    }
    source.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0}));
    EXPECT_EQ(DGNExport(target().c_str(), {}, &source.database, nullptr, false), Status::Ok);
    m_file = DGNLoadFile(target(), KyString(), 0x80000000, 1);
    m_item = DGNGetItem(m_file, 0);
    // A file handle is an untyped pointer, so it is cast first to the base class and only then
    // down to the version 7 class. That second step holds because the export above was told not to
    // write version 8.
    return static_cast<MsV7Database*>(static_cast<MsDatabaseBase*>(m_file))->model();
  }
  void walk(Drawing& into) {  // through all of target()
    m_file = DGNLoadFile(target(), KyString(), 0x80000000, 1);
    m_item = DGNGetItem(m_file, 0);
    KyDbDatabase* database = &into.database;
    m_filer = InitializeDgnFiler(m_item, {}, &database);
    KyArray<KyDbObjectId> ids;
    std::uint32_t level = 0;
    // Null on entry tells the filer that no attributes are wanted.
    HSLAttributes* none = nullptr;
    while (m_filer->nextEntities(ids, level, none)) {
    }
    // A second filer is refused while one is at work, so a test that walks twice needs the close
    // in between.
    close();
  }
  // The filer goes first, as it works on the item, then the item and last its file. Exchanging the
  // pointers for null lets the destructor call this again after a test has closed by itself.
  void close() {
    if (m_filer) UninitializeDgnFiler(std::exchange(m_filer, nullptr));
    if (m_file) (void)DGNCloseItem(m_item), (void)DGNCloseFile(std::exchange(m_file, nullptr));
  }

  DgnFileHandle m_file = nullptr;
  DgnItemHandle m_item = nullptr;
  DgnFiler* m_filer = nullptr;
};

// What becomes visible of a plan, the lowest first.
std::vector<std::string> shownIn(const std::vector<const KyDbEntity*>& drawOrder) {
  std::vector<std::string> shown;
  for (const KyDbEntity* entity : drawOrder) {
    std::string& text = shown.emplace_back(entity->isA()->name());
    // Each dash is multiplied by the entity's own scale, so that a pattern counts by its drawn
    // length: 12.7 at scale 1 and 6.35 at scale 2 both give "12.700000".
    for (const double dash : dashesOf(entity->linetype())) text += " " + std::to_string(dash * entity->linetypeScale());
    if (const auto* image = KyDbRasterImage::cast(entity))
      text += kydbPeek<KyDbRasterImageDef>(image->definition())->isLoaded() ? " loaded" : " not loaded";
    const auto* reference = KyDbBlockReference::cast(entity);
    // The cast yields null for anything but a block reference, and the loop then ends before its
    // first round.
    for (int i = 0; reference && i < reference->numAttributes(); ++i)
      text += " " + reference->openAttribute(i, OpenMode::Read)->textString().toUtf8();
  }
  return shown;
}

// The filer gives both numbers back: entity 12 with link 345 is read below as getEntityNumber(0)
// and getLinkValue(0).
Words databaseLinkage(std::uint16_t entity, std::uint16_t link) {
  return linkage(0x5E62, {0x0F81, entity, link, 0, 0, 0});
}

}  // namespace

TEST_F(Filer, HandsOverEachElementWithItsAttributes) {
  V7Design design;
  design.add(levelNames({{4, "Notes"}}));
  // The first linkage comes back as a database link. The second one's words 1, 0, 2, 3, 4, 5 come
  // back by name, as ufid 1, state_num 2, comp_num 3, comp_count 4 and feat_num 5.
  design.add(element(3, {.level = 3, .color = 2, .weight = 5, .style = 1, .group = 77}, Words(8, 9),
                     {databaseLinkage(12, 345), linkage(0x20, {1, 0, 2, 3, 4, 5})}));
  // Lies between the two elements that count. If the filer handed it over, the second call below
  // would report level 3 instead of 4.
  design.add(deleted(line({.level = 3}, {0, 0, 0}, {9, 9, 0})));
  design.add(text({.level = 4}, {0, 0, 0}, 1000, "Kitchen"));
  DgnFiler* filer = open(design);
  ASSERT_NE(filer, nullptr);
  EXPECT_TRUE(Dgn2DwgInProgress());
  EXPECT_EQ(filer->getUnitsRatio(), 1000);
  DgnLevel* described = nullptr;
  ASSERT_EQ(filer->getLevelCount(), 2u);
  ASSERT_TRUE(filer->getLevel(described, 1));
  EXPECT_EQ(std::pair(KyString(described->getName()), described->getNumber()), std::pair(KyString(L"Notes"), 4u));
  // Index 2 is past the two levels. The pointer still names "Notes" from the call before, so it
  // has to be reset to null as well.
  EXPECT_FALSE(filer->getLevel(described, 2) || described);

  KyArray<KyDbObjectId> ids;
  std::uint32_t level = 0;
  // Any pointer but null asks for attributes, and the filer replaces it with its own object. This
  // address must not be used as attributes before the first call.
  auto* attributes = reinterpret_cast<HSLAttributes*>(this);  // null would mean that nobody wants them
  // Captures the pointer by reference, so it reads whatever the latest nextEntities() has set. A
  // name that the element lacks gives -1.
  auto number = [&](const wchar_t* name) {
    std::uint32_t value = 0;
    return attributes->getInteger(name, value) ? static_cast<int>(value) : -1;
  };
  ASSERT_TRUE(filer->nextEntities(ids, level, attributes));
  EXPECT_EQ(ids.length(), 1);
  EXPECT_EQ(level, 3u);
  // The capitals of IGDS_WEIGHT are deliberate: names are found without regard to case. A line has
  // no font, so igds_font is absent rather than 0.
  const std::pair<const wchar_t*, int> kOfLine[] = {
      {L"igds_type", 3},  {L"IGDS_WEIGHT", 5}, {L"igds_style", 1}, {L"igds_graphic_group", 77},
      {L"igds_font", -1}, {L"ufid", 1},        {L"state_num", 2},  {L"comp_num", 3},
      {L"comp_count", 4}, {L"feat_num", 5},    {L"nothing", -1}};
  for (const auto& [name, value] : kOfLine) EXPECT_EQ(number(name), value) << KyString(name).toUtf8();
  // Of the two linkages only the database link is counted here.
  ASSERT_EQ(attributes->getLinkageCount(), 1u);
  EXPECT_EQ(attributes->getLinkValue(0), 345u);
  EXPECT_EQ(attributes->getEntityNumber(0), 12u);
  EXPECT_EQ(attributes->getLinkValue(-1), 0u);
  EXPECT_TRUE(entities().at(0)->extendedData().empty());  // which would hold them a second time

  ASSERT_TRUE(filer->nextEntities(ids, level, attributes));
  EXPECT_EQ(level, 4u);
  EXPECT_EQ(number(L"igds_font"), 3);
  EXPECT_EQ(number(L"igds_justification"), 2);
  // The text carries no linkage. A 1 here would be left over from the line before.
  EXPECT_EQ(number(L"ufid"), -1);
  EXPECT_FALSE(filer->nextEntities(ids, level, attributes));
  EXPECT_EQ(entities().size(), 2u);
}

// An image that was attached after a dashed line and lies below it, and a floor of two rooms with a number each.
TEST_F(Filer, BringsADesignAsAnImportDoes) {
  loadImageModule();
  setImageModuleLoaded(true);
  const WithLineStyleTranslator translator;
  writeBitmap(path(L"aerial.bmp"), 200, 100);
  Drawing plan;
  auto line = std::make_unique<KyDbLine>(KyGePoint3d{8, 20, 0}, KyGePoint3d{15, 22, 0});
  (void)line->setLinetype(addLinetype(plan, L"DASHED", {12.7, -6.35}));
  const KyDbObjectId dashed = plan.add(std::move(line)), aerial = addImage(plan, path(L"aerial.bmp"))->objectId();
  const KyDbObjectId room = plan.addBlock(L"Room"), floor = plan.addBlock(L"Floor");
  plan.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{3, 0, 0}), room);
  plan.add(std::make_unique<KyDbAttributeDefinition>(KyGePoint3d(), L"", L"NUMBER", L""), room);
  for (const wchar_t* number : {L"101", L"102"}) {
    const KyDbObjectId place = plan.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), room), floor);
    auto* attribute = new KyDbAttribute({}, number, L"NUMBER");
    EXPECT_EQ(Drawing::write<KyDbBlockReference>(place)->appendAttribute(attribute), Status::Ok);
    (void)attribute->close();
  }
  plan.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{5, 5, 0}, floor));
  KyDbSortentsTable* table = nullptr;
  ASSERT_EQ(Drawing::write<KyDbBlockTableRecord>(plan.database.modelSpaceId())
                ->getSortentsTable(table, OpenMode::Write, true),
            Status::Ok);
  // The line was added first and would be drawn below the image. This order turns them round, and
  // both ways of bringing in the design must keep it.
  EXPECT_EQ(KyDbOpened<KyDbSortentsTable>(table)->setRelativeDrawOrder(KyDbObjectIdArray({aerial, dashed})),
            Status::Ok);

  for (const bool isV8 : {false, true}) {
    SCOPED_TRACE(isV8 ? "version 8" : "version 7");
    ASSERT_EQ(DGNExport(target().c_str(), {}, &plan.database, nullptr, isV8), Status::Ok);
    Drawing imported, filed;
    hostServices().setSystemVariable(L"DGNIMPORTMAX", 100);
    ASSERT_EQ(importFile(target(), imported), Status::Ok);
    // The ordinary import sets the standard, and the walk further down has to show the same list,
    // entry by entry.
    const std::vector<std::string> expected = shownIn(drawOrderOf(imported.database.modelSpaceId()));
    // The image, the line and the floor make three, and the two checks below need the first two
    // entries to exist.
    ASSERT_GE(expected.size(), 3u);
    EXPECT_EQ(expected[0], "KyDbRasterImage loaded");
    EXPECT_EQ(expected[1], "KyDbLine 12.700000 -6.350000");

    // The filer must read the limit when it starts and not keep the 100 of the import. With 1 this
    // design is over the limit and nothing arrives, so the shared drawing is still empty in the
    // second round.
    hostServices().setSystemVariable(L"DGNIMPORTMAX", 1);  // of the host as it is now
    walk(drawing);
    EXPECT_TRUE(entities().empty());
    // Zero lifts the limit, since the whole design comes through.
    hostServices().setSystemVariable(L"DGNIMPORTMAX", 0);
    walk(filed);
    EXPECT_EQ(shownIn(drawOrderOf(filed.database.modelSpaceId())), expected);
  }
}

TEST_F(Filer, HidesTheLevelsOfAReferenceThatItsDesignHides) {
  for (const bool isV8 : {false, true}) {
    Plan{.lines = {{{0, 1, 0}, {5, 1, 0}, 1}, {{0, 2, 0}, {5, 2, 0}, 2}}}.save(path(L"site.dgn"), isV8);
    // The plan has no lines of its own. Of the attached site it switches off level 2, so the line
    // at y = 2 must vanish and the one at y = 1 stay.
    Plan{.lines = {}, .attachments = {{.file = "site.dgn", .levelsOff = {2}}}}.save(target(), isV8);
    Drawing filed;
    walk(filed);
    const std::vector<ShownLine> lines = visibleLines(filed.database);
    EXPECT_TRUE(lines.size() == 1 && shows(lines, {0, 1, 0}, {5, 1, 0})) << isV8;
  }
}

TEST_F(Filer, IsAloneAndLeavesNothingBehind) {
  V7Design design;
  design.add(line({}, {0, 0, 0}, {9, 9, 0}));
  ASSERT_NE(open(design), nullptr);
  KyDbDatabase* target = &drawing.database;
  // The address of a valid target is given, so the refusal can only come from the filer that is
  // still open.
  EXPECT_EQ(InitializeDgnFiler(m_item, {}, &target), nullptr);  // while the first one works
  const MsDgnImportOptions options;
  EXPECT_TRUE(failed(DGNConvertItemEx(m_item, &options, target)));
  close();
  EXPECT_FALSE(Dgn2DwgInProgress());
  Drawing next;
  // A complete import of the same design shows that closing the filer freed the way for other
  // conversions.
  EXPECT_EQ(import(design, next), Status::Ok);
}

TEST_F(Filer, TellsTagValuesButNotDeletedOnes) {
  MsV7Model& model = loadDoor({L"KIND", L"OLD"});
  // Tags are written in the order given, so the search from the end stops at OLD. It relies on the
  // model holding a tag.
  std::size_t last = model.getElementCount() - 1;
  while (model.getElementAt(last)->getType() != v7::type::kTag) --last;
  // Changes only the loaded model, not the file, and therefore has to happen before the filer
  // walks it.
  model.getElementAt(last)->setDeleted(true);

  KyDbDatabase* into = &drawing.database;
  m_filer = InitializeDgnFiler(m_item, {}, &into);
  KyArray<KyDbObjectId> ids;
  std::uint32_t level = 0, number = 0;
  auto* attributes = reinterpret_cast<HSLAttributes*>(this);
  ASSERT_TRUE(m_filer->nextEntities(ids, level, attributes));
  DgnTagSet* set = nullptr;
  ASSERT_TRUE(m_filer->getTagSet(set, 0));
  const wchar_t* text = nullptr;
  // The tag is called KIND: tag names, too, are found without regard to case.
  ASSERT_TRUE(attributes->getTagValue(set->getName(), L"kind", text));
  EXPECT_EQ(KyString(text), L"Oak");
  // A text that is no number yields the code of its first character, here 'O', which is 79.
  EXPECT_TRUE(attributes->getUIntTagValue(set->getName(), L"KIND", number) && number == 'O');
  EXPECT_FALSE(attributes->getTagValue(set->getName(), L"OLD", text));
}

TEST_F(Filer, GoesOnBehindATagWhoseSetIsGone) {
  MsV7Model& model = loadDoor({L"KIND"});
  // No tag set in this design has the number 4711, so each tag now points to a set that cannot be
  // found.
  for (std::size_t i = 0; i < model.getElementCount(); ++i)
    if (auto* tag = MsV7Tag::cast(model.getElementAt(i))) tag->setSetId(4711);
  KyDbDatabase* into = &drawing.database;
  m_filer = InitializeDgnFiler(m_item, {}, &into);
  KyArray<KyDbObjectId> ids;
  std::uint32_t level = 0;
  HSLAttributes* none = nullptr;
  std::vector<KyString> classes;
  while (m_filer->nextEntities(ids, level, none))
    classes.push_back(KyString::fromUtf8(kydbPeek<KyDbObject>(ids[0])->isA()->name()));
  // front() and back() need entries, and a walk that stopped at the tag would have delivered the
  // door alone.
  ASSERT_GE(classes.size(), 2u);
  // The line was drawn after the door, so finding it last proves that the walk got past the tags.
  EXPECT_EQ(std::pair(classes.front(), classes.back()),
            std::pair(KyString(L"KyDbBlockReference"), KyString(L"KyDbLine")));
}
