// What travels with an element or beside it: extended data, hyperlinks, database linkages, groups, coordinate systems.
#include "common/drawing/entity_filters.h"
#include "common/drawing/map_xdata.h"
#include "core/session/module_state.h"
#include "core/session/trans_context.h"
#include "data/v8_design.h"
#include "platform/dgn/views/coordinate_systems.h"
#include "platform/dgn/views/named_group.h"
#include "platform/host/annotation/db_dimension.h"
#include "platform/host/annotation/db_leader.h"
#include "platform/host/database/db_dictionary.h"
#include "platform/host/database/db_hyperlink.h"
#include "platform/host/entities/db_block_reference.h"
#include "tests/support/geometry.h"
#include "tests/support/images.h"
#include "tests/support/notes.h"
#include "tests/support/own_support_folder.h"
#include "tests/support/rich_drawing.h"
#include "tests/support/table_records.h"
#include "tests/support/v8_round_trip.h"
#include "v8/element/element.h"
#include "v8/element/factories.h"
#include "v8/element/linkage.h"
#include "v8/file/database.h"

namespace {

// Most tests here fill the inherited drawing, send it out and back with comeBack() and compare the
// entities that arrive. Records and groups of the returned drawing are looked up in *back. Tests
// that start from a V8Design import it into drawing itself, so they look there.
class AttachedData : public V8RoundTrip {
 protected:
  KyDbObjectId addLine(double y, KyDbObjectId block = {}) {
    return drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(0, y, 0), KyGePoint3d(10, y, 0)), block);
  }
  // Gives the items back with the application's name in front, which is the form extendedData() is
  // expected to return after the trip. Tests therefore keep the result as their expected value. It
  // may be called several times for one entity with different applications, since the data of the
  // others stays in place.
  KyDbXData attach(KyDbObjectId entity, const KyString& application, KyDbXData items) {
    addRecord<KyDbRegAppTableRecord>(drawing, SymbolTable::RegApp, application);  // refused the second time
    // Code 1001 opens the section of an application, so it has to stand before the items that
    // belong to it.
    items.insert(items.begin(), {1001, application});
    EXPECT_EQ(Drawing::write<KyDbEntity>(entity)->setExtendedData(items), Status::Ok);
    return items;
  }
  static KyDbXDataItem handleOf(KyDbObjectId id) {
    KyString text;
    // A handle travels as text in upper-case hexadecimal without leading zeros: handle 47 becomes
    // "2F". Expected values are compared as text, so another spelling of the same number would
    // fail.
    text.format(L"%llX", static_cast<unsigned long long>(id.handle()));
    return {1005, text};
  }
  static const KyDbGroup* groupOf(const Drawing& in, const KyString& name) {
    // The id stays null when the dictionary has no such name, and callers take the null pointer
    // that follows from it as "no such group".
    KyDbObjectId id;
    (void)kydbPeek<KyDbDictionary>(in.database.groupDictionaryId())->getAt(name, id);
    return kydbPeek<KyDbGroup>(id);
  }
};

TEST_F(AttachedData, EveryKindOfValueComesBackAsItWas) {
  const KyDbObjectId line = addLine(0);
  // The values sit where a conversion would show: letters outside ASCII, an empty string, a zero
  // byte inside binary data, a block of 900 bytes whose length does not fit in one byte, 0.1 which
  // has no exact binary form, and -70000 which does not fit in 16 bits. The comparison below is
  // exact and includes the order.
  const KyDbXData data = attach(line, L"SURVEY",
                                {{1000, KyString(L"odd")},
                                 {1002, KyString(L"{")},
                                 {1000, KyString(L"\u03A9 \u00E4")},
                                 {1000, KyString()},
                                 {1003, KyString(L"0")},
                                 {1004, std::vector<std::uint8_t>{1, 0, 3}},
                                 {1004, std::vector<std::uint8_t>(900, 7)},
                                 {1002, KyString(L"}")},
                                 {1011, KyGePoint3d(1, 2, 3)},
                                 {1042, 0.1},
                                 {1070, std::int16_t{-5}},
                                 {1071, std::int32_t{-70000}}});
  // Data under these three names is expected to stay behind. The comparison is with the SURVEY
  // items alone, so one item of theirs in the result would fail it.
  for (const wchar_t* own : {L"DWG_XDATUM", L"PEXO", L"PexoAnnotative"}) attach(line, own, {{1070, std::int16_t{1}}});
  EXPECT_EQ(onlyOf<KyDbLine>(comeBack()).extendedData(), data);
}

TEST_F(AttachedData, BracesThatDoNotMatchCostAllDataOfTheEntity) {
  const KyDbXDataItem open{1002, KyString(L"{")}, close{1002, KyString(L"}")};
  // The first case ends one level deep. The second has as many closing as opening braces but
  // closes before it opens, so comparing the two counts would not find it.
  for (const KyDbXData& braces : {KyDbXData{open, open, close}, KyDbXData{close, open}}) {
    const KyDbObjectId line = addLine(0);
    // This section is sound in itself, yet it is expected to be lost together with the one that
    // has the bad braces.
    attach(line, L"NOTES", {{1070, std::int16_t{1}}});
    attach(line, L"NESTED", braces);
  }
  const auto lines = comeBack();
  // Both lines still have to arrive: the fault costs the data, not the entity.
  ASSERT_EQ(lines.size(), 2u);
  for (const KyDbEntity* line : lines) EXPECT_TRUE(line->extendedData().empty());
}

TEST_F(AttachedData, HandlesNameTheNewEntitiesWhateverTheirOrder) {
  const KyDbObjectId first = addLine(0), second = addLine(1), third = addLine(2);
  // One handle points forward to an entity that is added later, the other to the entity that
  // carries it. The next call points backward, from the third line to the second.
  attach(first, L"LINKS", {handleOf(third), handleOf(first)});
  attach(third, L"LINKS", {handleOf(second)});
  attach(second, L"LINKS", {handleOf(drawing.database.groupDictionaryId())});  // which no element stands for
  const KyDbXData notes = attach(second, L"NOTES", {{1000, KyString(L"stays")}});

  const auto lines = comeBack();
  ASSERT_EQ(lines.size(), 3u);
  const KyDbXDataItem links{1001, KyString(L"LINKS")};
  // Expected handles are built from the ids of the arrived lines, because the old handles mean
  // nothing in the new drawing. This relies on the lines arriving in the order in which they were
  // added.
  EXPECT_EQ(lines[0]->extendedData(L"LINKS"),
            (KyDbXData{links, handleOf(lines[2]->objectId()), handleOf(lines[0]->objectId())}));
  EXPECT_EQ(lines[2]->extendedData(L"LINKS"), (KyDbXData{links, handleOf(lines[1]->objectId())}));
  // Comparing all data of this line shows that the LINKS section is gone with its 1001 item, while
  // NOTES beside it is untouched.
  EXPECT_EQ(lines[1]->extendedData(), notes);
}

TEST_F(AttachedData, HandlesWithinABlockNameItsNewEntities) {
  const KyDbObjectId block = drawing.addBlock(L"Pair");
  const KyDbObjectId first = addLine(0, block), second = addLine(1, block);
  attach(first, L"LINKS", {handleOf(second)});
  attach(second, L"LINKS", {handleOf(first)});
  drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(5, 5, 0), block));

  // The lines are not in model space, so the test reaches them through the block of the one
  // reference that came back.
  const auto lines = entitiesOf(onlyOf<KyDbBlockReference>(comeBack()).block());
  ASSERT_EQ(lines.size(), 2u);
  for (int i : {0, 1}) {
    EXPECT_EQ(lines[i]->extendedData(L"LINKS"),
              (KyDbXData{{1001, KyString(L"LINKS")}, handleOf(lines[1 - i]->objectId())}));
  }
}

TEST_F(AttachedData, AHandleWithinABlockNamesWhatComesLater) {
  const KyDbObjectId early = drawing.addBlock(L"A"), late = drawing.addBlock(L"B");
  // Elements of a braced list are evaluated from left to right, so targets[0] is the line in block
  // B and targets[1] the line outside the blocks. Both are added after the line that will name
  // them.
  const KyDbObjectId first = addLine(0, early), targets[] = {addLine(1, late), addLine(2)};
  attach(first, L"LINKS", {handleOf(targets[0]), handleOf(targets[1])});
  for (const KyDbObjectId block : {early, late}) {
    drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(5, 5, 0), block));
  }
  // Outside the blocks the line was added first, then the reference to A, then the one to B. So
  // all[0] is the target line, while all[1] and all[2] lead into the two blocks.
  const auto all = comeBack();
  const auto lineOf = [](const KyDbEntity* reference) {
    // The cast to a reference and at(0) throw when the entity is no block reference or its block
    // is empty, so the test fails there instead of reading through a bad pointer.
    return entitiesOf(dynamic_cast<const KyDbBlockReference&>(*reference).block()).at(0);
  };
  ASSERT_EQ(all.size(), 3u);
  EXPECT_EQ(
      lineOf(all[1])->extendedData(L"LINKS"),
      (KyDbXData{{1001, KyString(L"LINKS")}, handleOf(lineOf(all[2])->objectId()), handleOf(all[0]->objectId())}));
}

TEST_F(AttachedData, DataThatIsTooLongCostsOnlyItself) {
  const KyDbObjectId line = addLine(0);
  // The round brackets make 70 copies of one item, which comes to 70 * 1000 = 70000 bytes for a
  // single application.
  attach(line, L"SCAN", KyDbXData(70, {1004, std::vector<std::uint8_t>(1000, 7)}));
  const KyDbXData notes = attach(line, L"NOTES", {{1000, KyString(L"stays")}});
  // The trip runs inside the callback so that its messages are caught. Comparing the whole list
  // also rules out a second message, and the count of 1 shows that the 70 items are reported as
  // one loss.
  EXPECT_EQ(notesOf([&] { EXPECT_EQ(onlyOf<KyDbLine>(comeBack()).extendedData(), notes); }),
            std::vector<KyString>{L"Extended data that is too long for a design file was left out: 1 (SCAN)."});
}

TEST_F(AttachedData, HyperlinksComeBack) {
  // The second link is a relative path with an empty description, which must come back empty and
  // not filled in from the name.
  const std::vector<KyDbHyperlink> links{{L"https://example.org/a", L"Data sheet"}, {L"plans\\b.pdf", L""}};
  ASSERT_EQ(KyDbEntityHyperlinkPE::setHyperlinks(Drawing::write<KyDbEntity>(addLine(0)).get(), links), Status::Ok);
  std::vector<KyDbHyperlink> arrived;
  ASSERT_EQ(KyDbEntityHyperlinkPE::hyperlinks(&onlyOf<KyDbLine>(comeBack()), arrived), Status::Ok);
  EXPECT_EQ(arrived, links);
}

TEST_F(AttachedData, DatabaseLinkagesReachTheFileAndAreCollectedFromIt) {
  V8Design design;
  const auto written = MsElement::createFromElement(design.line({0, 0, 0}, {100, 0, 0}));
  written->addDatabaseLinkage({12, -34});
  // The second number needs more than 32 bits, so a linkage that kept only the lower half would
  // return 0 here.
  written->addDatabaseLinkage({56, 1LL << 40});
  const MsFeatureRecord feature{70000, 1, 2, 3, 4};
  written->setDatabaseLink(feature);
  EditElementHandle element;
  ASSERT_EQ(written->buildElement(element, *design.model()), Status::Ok);
  design.add(element);
  design.save(path(L"design.dgn"));

  MsDatabase file;
  ASSERT_EQ(file.open(path(L"design.dgn")), Status::Ok);
  // Hidden models are counted too, so index 0 is the first model of the file whether or not it is
  // shown.
  MsModel* model = file.getModels().getAt(HiddenModels::Included, 0);
  MsTransContext context(&drawing.database, &file, TransDirection::Import, model);
  file.setActiveModel(model);
  // The element is fetched by its id from the file that was opened again, so the linkages compared
  // below come from disk and not from the object that wrote them.
  const auto read = MsElement::createFromElement(ElementHandle(element.GetElementId(), model->getDgnModel()));
  EXPECT_TRUE(std::ranges::equal(read->getDatabaseLinkages(), written->getDatabaseLinkages()));
  EXPECT_EQ(*read->getDatabaseLink(), feature);
  const std::vector<MsCollectedLinkage> collected = collectDatabaseLinkages(*read);
  ASSERT_EQ(collected.size(), 3u);
  // The feature is collected after the two plain linkages. Its body is little-endian: 70000 is
  // 0x00011170 and gives 70 11 01 00, then the last member of the record, 4, comes before 1, 2 and
  // 3, two bytes each.
  EXPECT_EQ(collected[2].body, (std::vector<std::uint8_t>{0x70, 0x11, 1, 0, 4, 0, 1, 0, 2, 0, 3, 0}));
}

TEST_F(AttachedData, AGroupComesBackWithItsMembersInOrder) {
  // The comma expression adds a middle line and drops its id. That line belongs to no group, so a
  // group that took in everything would be noticed.
  const KyDbObjectId first = addLine(0), third = (addLine(1), addLine(2));
  // The two groups differ in name and accessibility alone. Pair must arrive and Secret must not,
  // so the flag decides.
  for (const bool isAccessible : {true, false}) {
    const auto group = Drawing::write<KyDbDictionary>(drawing.database.groupDictionaryId())
                           ->setAt(isAccessible ? L"Pair" : L"Secret", std::make_unique<KyDbGroup>());
    group->setIsAccessible(isAccessible);
    group->setIsSelectable(false);
    group->setDescription(KyString(500, L'd'));
    // Members are appended against the order of drawing, so sorting them by position in the file
    // would give a different list.
    for (KyDbObjectId member : {third, first}) group->appendMember(member);
  }
  const auto lines = comeBack();
  const KyDbGroup* pair = groupOf(*back, L"Pair");
  ASSERT_TRUE(pair && lines.size() == 3);
  EXPECT_EQ(pair->members(), (std::vector{lines[2]->objectId(), lines[0]->objectId()}));
  // Of the 500 characters the first 448 are expected back: a long description is cut, and the
  // group is kept.
  EXPECT_EQ(pair->description(), KyString(448, L'd'));
  EXPECT_FALSE(pair->isSelectable());
  EXPECT_FALSE(groupOf(*back, L"Secret"));
}

TEST_F(AttachedData, AGroupHasAllTextsOfAMemberInColumns) {
  auto text = std::make_unique<KyDbMText>();
  // Four paragraphs in two columns make one entity here, but it returns as more than one.
  text->setContents(L"one\\Ptwo\\Pthree\\Pfour");
  text->setTextHeight(1);
  text->setColumnType(1);
  text->setColumnCount(2);
  const KyDbObjectId circle = addLine(0), columns = drawing.add(std::move(text));
  {
    const auto group = Drawing::write<KyDbDictionary>(drawing.database.groupDictionaryId())
                           ->setAt(L"Plate", std::make_unique<KyDbGroup>());
    for (KyDbObjectId member : {circle, columns}) group->appendMember(member);
  }
  const std::size_t returned = comeBack().size();
  // This shows that the text really was divided. With just two entities the comparison after it
  // would hold for a group that knows one piece of each member.
  EXPECT_GT(returned, 2u);
  EXPECT_EQ(groupOf(*back, L"Plate")->members().size(), returned);
}

TEST_F(AttachedData, AGroupGoesToTheModelOfItsMembers) {
  const KyDbObjectId paper = record<KyDbBlockTableRecord>(SymbolTable::Block, L"*Paper_Space")->objectId();
  // Both lines are added while the list is built, before the loop body runs: the first goes to the
  // default place, the second to paper space. Each group then gets one of them.
  for (const auto& [name, line] : {std::pair(L"Drawn", addLine(0)), std::pair(L"Framed", addLine(1, paper))}) {
    const auto groups = Drawing::write<KyDbDictionary>(drawing.database.groupDictionaryId());
    groups->setAt(name, std::make_unique<KyDbGroup>())->appendMember(line);
  }
  ASSERT_EQ(exportDrawing(), Status::Ok);

  // The design file is read directly, because the model that holds a group can be seen there and
  // not in a drawing that was imported again.
  const std::shared_ptr<DgnFile> file = readDgnFile(target());
  ASSERT_TRUE(file);
  std::vector<KyString> names;
  for (const DgnModelIndexEntry& model : file->GetModelIndexCollection()) {
    const auto own = NamedGroup::GetAll(file->LoadRootModelById(model.id));
    // One group for each model means that none was written twice or put in the wrong place. A
    // further model without a group would fail here as well.
    ASSERT_EQ(own.size(), 1u);
    EXPECT_EQ(own[0]->GetMemberCount(), 1u);
    names.push_back(own[0]->GetName());
  }
  EXPECT_EQ(names, (std::vector<KyString>{L"Drawn", L"Framed"}));
}

TEST_F(AttachedData, GroupsThatHoldEachOtherBothGetAllMembers) {
  V8Design design;
  std::shared_ptr<NamedGroup> groups[2];
  for (int i : {0, 1}) {
    ASSERT_EQ(NamedGroup::Create(groups[i], i ? L"B" : L"A", L"", {}, design.model()), DgnLibraryStatus::Ok);
    groups[i]->AddMember(design.add(design.line({0, 1e4 * i, 0}, {1e4, 0, 0})));
    groups[i]->AddMember(999999);  // names nothing
    ASSERT_EQ(groups[i]->WriteToFile(), DgnLibraryStatus::Ok);
  }
  // The cycle takes a second pass: while the first group is built, the other does not exist yet
  // and has no element id to name.
  for (int i : {0, 1}) {
    groups[i]->AddMember(groups[1 - i]->GetElementId());
    ASSERT_EQ(groups[i]->WriteToFile(), DgnLibraryStatus::Ok);
  }
  ASSERT_EQ(import(design), Status::Ok);
  const auto lines = entities();
  ASSERT_TRUE(lines.size() == 2 && groupOf(drawing, L"A") && groupOf(drawing, L"B"));
  // A group inside a group is replaced by its members, after the group's own line. The cycle ends
  // without listing a line twice, and the id that names nothing leaves no entry.
  EXPECT_EQ(groupOf(drawing, L"A")->members(), (std::vector{lines[0]->objectId(), lines[1]->objectId()}));
  EXPECT_EQ(groupOf(drawing, L"B")->members(), (std::vector{lines[1]->objectId(), lines[0]->objectId()}));
}

TEST_F(AttachedData, ACoordinateSystemComesBack) {
  // Both axes have length 1 (0.36 + 0.64 = 1) and are perpendicular, so they can return unchanged.
  // The y axis points straight up, which is why the trip below is made in 3D.
  const KyGeVector3d x(0.6, 0.8, 0), y(0, 0, 1);
  {
    const auto system = addRecord<KyDbUCSTableRecord>(drawing, SymbolTable::Ucs, L"Facade");
    system->setOrigin({3, 4, 5});
    system->setXAxis(x);
    system->setYAxis(y);
  }
  addLine(0);
  comeBack(Dimension::In3D);
  const auto* system = recordOf<KyDbUCSTableRecord>(*back, SymbolTable::Ucs, L"Facade");
  ASSERT_TRUE(system);
  EXPECT_TRUE(isNear(system->origin(), KyGePoint3d(3, 4, 5), 1e-6));
  EXPECT_TRUE(isNear(system->xAxis(), x));
  EXPECT_TRUE(isNear(system->yAxis(), y));
}

TEST_F(AttachedData, ACoordinateSystemThatTheFileRefusesIsTold) {
  const double none = std::numeric_limits<double>::quiet_NaN();
  // An origin that is not a number is what the file refuses. This system comes before the sound
  // one, so the test also shows that the work goes on after a refusal.
  addRecord<KyDbUCSTableRecord>(drawing, SymbolTable::Ucs, L"Nowhere")->setOrigin({none, 0, 0});
  addRecord<KyDbUCSTableRecord>(drawing, SymbolTable::Ucs, L"Site")->setOrigin({1, 2, 0});
  addLine(0);
  const auto notes = notesOf([&] { comeBack(); });
  EXPECT_EQ(notes.size(), 1u);
  EXPECT_FALSE(recordOf<KyDbUCSTableRecord>(*back, SymbolTable::Ucs, L"Nowhere"));
  EXPECT_TRUE(recordOf<KyDbUCSTableRecord>(*back, SymbolTable::Ucs, L"Site"));
}

TEST_F(AttachedData, CoordinateSystemsNeedAxesButNoName) {
  V8Design design;
  IAuxCoordSys nameless, skewed;
  // This is a quarter turn scaled by 2. The first row (0, 2, 0) brought to length 1 is (0, 1, 0),
  // the x axis expected at the end.
  nameless.SetRotation(rotMatrix{{0, 2, 0, -2, 0, 0, 0, 0, 2}});
  skewed.SetName(L"Skewed");
  // The first two rows, (1, 0, 0) and (1, 1, 0), meet at 45 degrees, so they are no axes of a
  // rectangular system and the record is left out.
  skewed.SetRotation(rotMatrix{{1, 0, 0, 1, 1, 0, 0, 0, 1}});
  for (IAuxCoordSys* system : {&skewed, &nameless}) {
    ASSERT_EQ(IACSManager::SaveACS(*system, design.model()), DgnLibraryStatus::Ok);
  }
  ASSERT_EQ(import(design), Status::Ok);
  EXPECT_FALSE(record<KyDbUCSTableRecord>(SymbolTable::Ucs, L"Skewed"));
  const auto* system = record<KyDbUCSTableRecord>(SymbolTable::Ucs, L"AnonymousAcs");
  ASSERT_TRUE(system);
  EXPECT_TRUE(isNear(system->xAxis(), KyGeVector3d::kUnitY));
}

TEST_F(AttachedData, EntitiesOfEveryKindKeepTheirDataTheirLinksAndTheirGroup) {
  useOwnSupportFolder(folder());
  loadImageModule();
  setImageModuleLoaded(true);
  setImageModuleAvailable(true);
  fillWithEveryKind(drawing, {});
  // The list is taken before the last line is added, so that line is not among the entities
  // checked. It is the target of their links and comes after them all.
  const std::vector<const KyDbEntity*> sent = entities();
  const KyDbObjectId last = addLine(-5);
  {
    const auto group = Drawing::write<KyDbDictionary>(drawing.database.groupDictionaryId())
                           ->setAt(L"All", std::make_unique<KyDbGroup>());
    for (std::size_t i = 0; i < sent.size(); ++i) {
      const KyDbObjectId id = sent[i]->objectId();
      // The index serves as a label in the extended data and in the hyperlink. The hyperlink is
      // how an arrived entity is later matched with the one that was sent.
      const KyString number = std::to_wstring(i);
      attach(id, L"LINKS", {{1000, number}, handleOf(last)});
      ASSERT_EQ(KyDbEntityHyperlinkPE::setHyperlinks(Drawing::write<KyDbEntity>(id).get(), {{number, {}}}), Status::Ok);
      group->appendMember(id);
    }
  }
  const auto arrived = comeBack(Dimension::In3D);
  const auto isLine = [](const KyDbEntity* entity) { return KyDbLine::cast(entity) != nullptr; };
  const auto lastLine = std::find_if(arrived.rbegin(), arrived.rend(), isLine);  // fills on others come later
  ASSERT_TRUE(lastLine != arrived.rend() && groupOf(*back, L"All"));
  const std::vector<KyDbObjectId> members = groupOf(*back, L"All")->members();
  for (std::size_t i = 0; i < sent.size(); ++i) {
    if (!v8::takes(*sent[i])) continue;
    SCOPED_TRACE(testing::Message() << sent[i]->isA()->name() << " " << i);
    const KyString number = std::to_wstring(i);
    int found = 0;
    // One entity may return as several, so the search does not stop at the first match. All pieces
    // with the label must have the data and be in the group.
    for (const KyDbEntity* entity : arrived) {
      std::vector<KyDbHyperlink> links;
      if (failed(KyDbEntityHyperlinkPE::hyperlinks(entity, links)) || links.empty() || links[0].name != number)
        continue;
      ++found;
      // A count of 1 rules out both a piece missing from the group and one listed twice.
      EXPECT_EQ(std::ranges::count(members, entity->objectId()), 1);
      if (KyDbDimension::cast(entity) || KyDbLeader::cast(entity)) continue;  // their elements hold no extended data
      EXPECT_EQ(entity->extendedData(L"LINKS"),
                (KyDbXData{{1001, KyString(L"LINKS")}, {1000, number}, handleOf((*lastLine)->objectId())}));
    }
    EXPECT_GT(found, 0);
  }
}

TEST_F(AttachedData, AnApplicationIsFoundInAnyLetterCase) {
  addRecord<KyDbRegAppTableRecord>(drawing, SymbolTable::RegApp, L"SURVEY");
  attach(addLine(0), L"Survey", {{1070, std::int16_t{1}}});
  // The two items are the 1001 item with the name and the one value. The data was attached as
  // "Survey" while the table already held "SURVEY".
  EXPECT_EQ(onlyOf<KyDbLine>(comeBack()).extendedData(L"SURVEY").size(), 2u);
}

TEST_F(AttachedData, DataThatWaitsForAHandleReachesAllEntitiesOfItsElement) {
  auto note = std::make_unique<KyDbMText>();
  note->setContents(L"one\\Ptwo");
  const KyDbObjectId text = drawing.add(std::move(note));
  // The line is created inside the argument, after the text. When the text is read, the handle
  // therefore points to something not yet made, and its data has to wait.
  attach(text, L"LINKS", {handleOf(addLine(0))});
  ASSERT_EQ(exportDrawing(), Status::Ok);
  MsDgnImportOptions options;
  // With this option the two paragraphs become two entities. The file is imported by hand because
  // the option has to be passed along.
  options.explodeTextNode = 1;
  Drawing exploded;
  ASSERT_EQ(importFile(target(), exploded, options), Status::Ok);
  const auto parts = entitiesOf(exploded.database.modelSpaceId());
  ASSERT_EQ(parts.size(), 3u);
  // Entities 0 and 1 are the pieces of the text and entity 2 is the line. Both pieces must have
  // the data, not just the first one made.
  for (int i : {0, 1}) {
    EXPECT_EQ(parts[i]->extendedData(L"LINKS"),
              (KyDbXData{{1001, KyString(L"LINKS")}, handleOf(parts[2]->objectId())}));
  }
}

}  // namespace
