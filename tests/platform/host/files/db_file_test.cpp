/*
 * Saves drawings as text files, reads them into empty databases and checks that contents,
 * identities and error statuses come out right. Most tests build a database, save it to a.dwg and
 * either load that file again or write an altered copy of its text first. A common measure is that
 * a drawing read and saved once more gives the same text, byte for byte. Ids belong to one
 * database, so a test follows an object from one drawing to the next by its handle. The file names
 * are shared between helpers and tests, so the order of saves and loads matters.
 */
#include <limits>

#include "platform/host/database/db_database.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_polyline.h"
#include "tests/support/host_fixture.h"

namespace {

class DbFile : public HostFixture {
 protected:
  // Returns the text just written, so that a caller can compare it or spoil a copy of it. The file
  // stays in place under the given name, where load() finds it.
  std::string save(KyDbDatabase& database, const wchar_t* name = L"a.dwg") {
    EXPECT_EQ(database.saveAs(path(name)), Status::Ok);
    return readFile(name);
  }

  // The target is made without contents because readDwgFile refuses a database that already holds
  // something. When reading fails, the messages printed on the way are added to the test's output.
  std::unique_ptr<KyDbDatabase> load(const wchar_t* name = L"a.dwg") {
    auto database = std::make_unique<KyDbDatabase>(KyDbDatabase::Contents::Empty);
    EXPECT_EQ(database->readDwgFile(path(name)), Status::Ok) << takePrintedMessages().toUtf8();
    return database;
  }

  // What the file says is what a second drawing says after reading it.
  void expectSameAgain(KyDbDatabase& database) {
    // The first save leaves its text in a.dwg, which load() reads by default, and the second goes
    // to b.dwg. After this check a.dwg still holds the drawing as first saved, so tests go on with
    // a plain load().
    const std::string first = save(database);
    EXPECT_EQ(save(*load(), L"b.dwg"), first);
  }

  template <class Entity>
  KyDbObjectId append(KyDbDatabase& database, std::unique_ptr<Entity> entity) {
    // Model space is opened just for this statement. Callers get the id and not the pointer, since
    // an id can be opened again later and gives the handle needed to find the object in another
    // drawing.
    return KyDbOpened<KyDbBlockTableRecord>(database.modelSpaceId(), OpenMode::Write)
        ->append(std::move(entity))
        ->objectId();
  }
};

// Changes every field that it is shown: a reader that finds something new behind every name.
class Filler : public KyDbFields {
 public:
  explicit Filler(KyDbObjectId id) : m_id(id) {}
  std::set<std::string> refused;  // fields that take no other value

  using KyDbFields::field;
  // Posing as a reader makes visitFields take the changed values into the object.
  bool isReading() const override { return true; }
  void field(const char* name, bool& value) override { change(name, value, !value); }
  void field(const char* name, std::int64_t& value) override { change(name, value, value + 1); }
  // The growing count keeps fields apart that start out equal: two zeros visited first become 0.1
  // and 0.2. Dividing by three gives values with long fractions, which show up digits lost in the
  // file. The count also grows for a refused field, because the new value is worked out before
  // change() looks at the name.
  void field(const char* name, double& value) override { change(name, value, value / 3.0 + 0.1 * ++m_count); }
  // Puts characters in front that a line-based text format has to escape: quotes, a backslash, a
  // line break and a tab, then one character beyond 16 bits. The old text stays behind them.
  void field(const char* name, KyString& value) override { change(name, value, L"a \"b\" \\ \n\t\x1F600 " + value); }
  void field(const char* name, std::vector<std::uint8_t>& value) override { change(name, value, {0, 0x7F, 0xFF}); }
  void field(const char* name, KyGePoint2d& value) override {
    // Coordinates pass through the overload for double, so x and y get different values. They
    // share one name, so a refusal of that name holds for the whole point.
    field(name, value.x);
    field(name, value.y);
  }
  void field(const char* name, KyGePoint3d& value) override {
    field(name, value.x);
    field(name, value.y);
    field(name, value.z);
  }
  // One id serves for whatever kind of object a field refers to. A field that can't point there
  // has to say so through refuse().
  void field(const char* name, KyDbObjectId& value) override { change(name, value, m_id); }
  void field(const char* name, KyCmColor& value) override { change(name, value, KyCmColor::fromRgb(1, 2, 3)); }
  void field(const char*, KyDbPart&) override {}
  // Leaves optional parts as the object has them: they are neither added nor dropped.
  bool present(const char*, bool isPresent) override { return isPresent; }
  // The comma expression sets the number and returns the same number as text, so the two forms
  // agree.
  const char* groupCode(std::int16_t& code) override { return code = 1000, "1000"; }
  void refuse(const char* name) override { refused.insert(name); }

 protected:
  // The count is left alone, so lists keep their length, and an empty list isn't entered.
  bool beginList(const char*, std::size_t& count) override { return count > 0; }
  void beginItem() override {}
  void endItem() override {}
  void endList() override {}

 private:
  template <class T>
  void change(const char* name, T& value, T changed) {
    // A field refused in an earlier pass keeps the value the object was created with.
    if (!refused.contains(name)) value = std::move(changed);
  }
  KyDbObjectId m_id;
  int m_count = 0;
};

// Adds an object where its class belongs.
KyDbObjectId addAnywhere(KyDbDatabase& database, std::unique_ptr<KyDbObject> object) {
  KyDbObjectId id;
  if (auto* record = KyDbSymbolTableRecord::cast(object.get())) {
    // The table is found by trial: the first one whose add succeeds fills in the id and ends the
    // search. If none takes the record, the id stays null.
    for (int kind = 0; kind < kSymbolTableCount; ++kind) {
      KyDbOpened<KyDbSymbolTable> table(database.symbolTableId(static_cast<SymbolTable>(kind)), OpenMode::Write);
      if (succeeded(table->add(record, id))) break;
    }
  } else if (auto* entity = KyDbEntity::cast(object.get())) {
    (void)KyDbOpened<KyDbBlockTableRecord>(database.modelSpaceId(), OpenMode::Write)->appendKyDbEntity(id, entity);
  } else {
    (void)KyDbOpened<KyDbDictionary>(database.namedObjectsId(), OpenMode::Write)
        ->setAt(KyString::fromUtf8(object->isA()->name()), object.get(), id);
  }
  // Once the database has the object, the unique_ptr must let go of it or it would be deleted
  // twice. With a null id nobody took it, and the unique_ptr deletes it on return.
  if (!id.isNull()) (void)object.release()->close();
  return id;
}

TEST_F(DbFile, OneObjectOfEveryClassComesBackWithAllItsFields) {
  KyDbDatabase database;
  int added = 0;
  for (const KyRxClass* described : kydbClasses()) {
    if (described->isDerivedFrom(KyDbSymbolTable::desc())) continue;  // every drawing has them
    std::set<std::string> refused;
    for (bool isSettled = false; !isSettled;) {  // until no field is refused any more
      std::unique_ptr<KyDbObject> object(KyDbObject::cast(described->create()));
      ASSERT_TRUE(object) << described->name();
      // A fresh object is created for each pass, so nothing remains of a value refused in the pass
      // before.
      Filler filler(database.layerZeroId());
      filler.refused = refused;
      object->visitFields(filler);
      // Settled means that this pass met no new refusal. If a class refuses one field, the first
      // pass goes from an empty set to that name and is thrown away; the second starts with the
      // name, adds nothing and its object is stored.
      isSettled = filler.refused == refused;
      refused = filler.refused;
      if (!isSettled) continue;
      if (auto* record = KyDbSymbolTableRecord::cast(object.get())) (void)record->setName(L"filled");
      if (auto* block = KyDbBlockTableRecord::cast(object.get())) block->setLayout({});  // no layout shows it
      added += addAnywhere(database, std::move(object)).isNull() ? 0 : 1;
    }
  }
  // Objects that found no place are passed over silently above, so this floor keeps the test from
  // succeeding with an almost empty drawing.
  EXPECT_GT(added, 50);
  expectSameAgain(database);
}

TEST_F(DbFile, NumbersTextsAndIdsReadBackExactly) {
  KyDbDatabase database;
  // One third has no finite decimal form, and denorm_min is the smallest double above zero. Both
  // come back equal only if the file carries enough digits and reading doesn't round to zero.
  const double third = 1.0 / 3.0, tiny = std::numeric_limits<double>::denorm_min();
  const KyDbObjectId line = append(
      database, std::make_unique<KyDbLine>(KyGePoint3d{third, -0.0, tiny}, KyGePoint3d{1e300, 5e-9, 1234567.891}));
  // Erased below, but still named as a reactor of the first line, so the file has to carry a
  // reference to an object that is gone.
  const KyDbObjectId erased = append(database, std::make_unique<KyDbLine>());
  (void)KyDbOpened<KyDbObject>(erased, OpenMode::Write)->erase();
  (void)KyDbOpened<KyDbObject>(line, OpenMode::Write)->addReactorId(erased);
  // Mixes a letter outside ASCII, a character beyond 16 bits, quotes, a line end and a control
  // character. The last unit is half of a surrogate pair, which has no valid UTF-8 form and still
  // has to survive.
  const KyString name = KyString(L"ä\x1F600 \"x\"\r\n\x01") + KyString(std::wstring(1, static_cast<wchar_t>(0xD800)));
  (void)KyDbOpened<KyDbLayerTableRecord>(database.layerZeroId(), OpenMode::Write)->setDescription(name);
  save(database);

  auto again = load();
  KyDbOpened<KyDbLine> read(again->idOf(line.handle()), OpenMode::Read);
  ASSERT_TRUE(read);
  const KyGePoint3d start = read->startPoint(), end = read->endPoint();
  // Minus zero compares equal to 0.0, so the sign needs a check of its own.
  EXPECT_TRUE(start.x == third && start.y == 0.0 && std::signbit(start.y) && start.z == tiny);
  EXPECT_TRUE(end.x == 1e300 && end.y == 5e-9 && end.z == 1234567.891);
  // The erased object's handle still gives an id in the new drawing, so the reference is kept,
  // although objectAt finds no object there.
  EXPECT_EQ(read->reactorIds(), std::vector{again->idOf(erased.handle())});
  EXPECT_EQ(KyDbOpened<KyDbLayerTableRecord>(again->layerZeroId(), OpenMode::Read)->description(), name);
  EXPECT_EQ(again->objectAt(erased.handle()), nullptr);
  EXPECT_GT(append(*again, std::make_unique<KyDbLine>()).handle(), erased.handle());  // no handle is given out twice
}

TEST_F(DbFile, KeepsWhatObjectsCarry) {
  KyDbDatabase database;
  KyDbOpened<KyDbRegAppTable> applications(database.symbolTableId(SymbolTable::RegApp), OpenMode::Write);
  auto application = std::make_unique<KyDbRegAppTableRecord>();
  (void)application->setName(L"TEST");
  (void)applications->add(std::move(application));
  // Closed by hand, because the variable lives until the end of the test and would otherwise keep
  // the table open for writing during the save.
  applications.close();
  // Covers the different value types: text, bytes, a point, a double and a whole number. The
  // number -70000 doesn't fit into 16 bits, so a narrower type on the way would change it.
  const KyDbXData data = {{1001, KyString(L"TEST")},
                          {1002, KyString(L"{")},
                          {1004, std::vector<std::uint8_t>{1, 2, 255}},
                          {1010, KyGePoint3d{1.5, 2.0, 3.0}},
                          {1040, 0.1},
                          {1071, std::int32_t{-70000}},
                          {1000, KyString()}};
  const KyDbObjectId id = append(database, std::make_unique<KyDbLine>());
  {
    // The inner block ends the write access to the line, its dictionary and model space before the
    // drawing is saved.
    KyDbOpened<KyDbObject> line(id, OpenMode::Write);
    ASSERT_EQ(line->setExtendedData(data), Status::Ok);
    KyDbOpened<KyDbDictionary> own(line->extensionDictionaryId(true), OpenMode::Write);
    auto record = own->setAt(L"STATE", std::make_unique<KyDbXrecord>());
    ASSERT_EQ(record->setItems({{1, KyString(L"on")}, {330, id}, {280, std::int8_t{-1}}, {0, KyString()}}), Status::Ok);
    KyDbOpened<KyDbBlockTableRecord> model(database.modelSpaceId(), OpenMode::Write);
    const KyDbObjectId second = model->append(std::make_unique<KyDbLine>())->objectId();
    KyDbSortentsTable* table = nullptr;
    ASSERT_EQ(model->getSortentsTable(table, OpenMode::Write, true), Status::Ok);
    (void)table->setRelativeDrawOrder(KyDbObjectIdArray({second, id}));
    (void)table->close();
  }
  database.setThumbnailBitmap({1, 2, 3});
  KyDbAnnotationScale scale{1.0};
  database.setAnnotationScale(&scale);
  KyDbSummaryInfo info;
  info.setTitle(L"Plan");
  (void)info.addCustom(L"Site", L"North");
  (void)kydbPutSummaryInfo(info, &database);
  expectSameAgain(database);

  auto again = load();
  KyDbOpened<KyDbObject> line(again->idOf(id.handle()), OpenMode::Write);
  EXPECT_EQ(line->extendedData(L"TEST"), data);
  KyDbOpened<KyDbDictionary> own(line->extensionDictionaryId(), OpenMode::Read);
  KyDbXrecord* record = nullptr;
  ASSERT_EQ(own->getAt(L"STATE", record, OpenMode::Read), Status::Ok);
  // The second item pointed to the line that carries the record. It has to name the line of the
  // new drawing now, not the id from the old one.
  EXPECT_EQ(std::get<KyDbObjectId>(record->items()[1].value), line->objectId());
  (void)record->close();
  KyDbSortentsTable* table = nullptr;
  ASSERT_EQ(
      KyDbOpened<KyDbBlockTableRecord>(again->modelSpaceId(), OpenMode::Write)->getSortentsTable(table, OpenMode::Read),
      Status::Ok);
  KyDbObjectIdArray order;
  EXPECT_EQ(table->getFullDrawOrder(order), Status::Ok);
  // The line was added first and would stand at index 0 by age. The stored order put the second
  // line before it, so finding it at index 1 shows that the table was read.
  EXPECT_EQ(order[1], line->objectId());
  (void)table->close();
  EXPECT_EQ(again->thumbnailBitmap(), (std::vector<std::uint8_t>{1, 2, 3}));
  ASSERT_TRUE(again->annotationScale());
  (void)kydbGetSummaryInfo(again.get(), info);
  KyString name, value;
  EXPECT_EQ(info.customAt(0, name, value), Status::Ok);
  EXPECT_EQ(value, L"North");
}

TEST_F(DbFile, KeepsTheParagraphInsideALeaderAndAnAttribute) {
  KyDbDatabase database;
  auto style = std::make_unique<KyDbTextStyleTableRecord>();
  (void)style->setName(L"Notes");
  // A style made for this test, so that a paragraph which came back with some other style fails
  // the name check below.
  const KyDbObjectId notes =
      KyDbOpened<KyDbTextStyleTable>(database.symbolTableId(SymbolTable::TextStyle), OpenMode::Write)
          ->add(std::move(style))
          ->objectId();
  KyDbMText paragraph;
  paragraph.setContents(L"one\\Ptwo");
  paragraph.setTextStyle(notes);
  auto leader = std::make_unique<KyDbMLeader>();
  leader->appendLeaderLine({{0, 0, 0}, {5, 5, 0}});
  leader->setText(&paragraph);
  auto definition = std::make_unique<KyDbAttributeDefinition>();
  definition->setMultiLineText(&paragraph);
  auto attribute = std::make_unique<KyDbAttribute>();
  attribute->setMultiLineText(&paragraph);
  auto reference = std::make_unique<KyDbBlockReference>();
  // On success the reference owns the attribute, so the unique_ptr gives it up. On failure it
  // still deletes it.
  if (succeeded(reference->appendAttribute(attribute.get()))) (void)attribute.release();
  // Items in braces are evaluated from left to right, so the indices below are fixed: 0 is the
  // leader, 1 the definition and 2 the block reference.
  const KyDbObjectId ids[] = {append(database, std::move(leader)), append(database, std::move(definition)),
                              append(database, std::move(reference))};
  expectSameAgain(database);

  const auto expectParagraphs = [](const KyDbMText* const(&texts)[3]) {
    for (const KyDbMText* text : texts) {
      // Inside the lambda a failed ASSERT leaves only the lambda, which protects the two uses of
      // the pointer that follow.
      ASSERT_TRUE(text);
      EXPECT_EQ(text->contentsText(), L"one\\Ptwo");
      const auto* used = kydbPeek<KyDbTextStyleTableRecord>(text->textStyle());
      EXPECT_TRUE(used && used->name() == L"Notes");
    }
  };
  const auto read = load();
  std::vector<KyDbObjectId> attributes = kydbPeek<KyDbBlockReference>(read->idOf(ids[2].handle()))->attributeIds();
  // Must hold before attributes[0] is used below.
  ASSERT_EQ(attributes.size(), 1u);
  expectParagraphs({kydbPeek<KyDbMLeader>(read->idOf(ids[0].handle()))->text(),
                    kydbPeek<KyDbAttributeDefinition>(read->idOf(ids[1].handle()))->multiLineText(),
                    kydbPeek<KyDbAttribute>(attributes[0])->multiLineText()});
}

TEST_F(DbFile, KeepsTheTextsOfALinetypeAsTheyStand) {
  KyDbDatabase database;
  auto gas = std::make_unique<KyDbLinetypeTableRecord>();
  // The dash count is set first so that index 1 exists for the calls after it. Operands of && run
  // from left to right.
  ASSERT_TRUE(succeeded(gas->setName(L"Gas")) && succeeded(gas->setNumDashes(2)));
  ASSERT_TRUE(succeeded(gas->setDashLengthAt(1, -0.25)) && succeeded(gas->setTextAt(1, L"GAS")));
  ASSERT_TRUE(succeeded(gas->setShapeOffsetAt(1, {-0.1, -0.05})) && succeeded(gas->setShapeScaleAt(1, 0.2)));
  ASSERT_TRUE(succeeded(gas->setShapeRotationAt(1, 1.5)) && succeeded(gas->setShapeStyleAt(1, database.textstyle())));
  const KyDbObjectId id = KyDbOpened<KyDbLinetypeTable>(database.symbolTableId(SymbolTable::Linetype), OpenMode::Write)
                              ->add(std::move(gas))
                              ->objectId();
  save(database);
  const auto again = load();
  const auto& read = *kydbPeek<KyDbLinetypeTableRecord>(again->idOf(id.handle()));
  EXPECT_EQ(read.numDashes(), 2);
  // These comparisons are exact on purpose. Values such as 0.2 have no exact binary form, yet the
  // double read back has to be the same one.
  EXPECT_EQ(read.dashLengthAt(1), -0.25);
  EXPECT_EQ(read.textAt(1), L"GAS");
  EXPECT_EQ(read.shapeOffsetAt(1).x, -0.1);
  EXPECT_EQ(read.shapeOffsetAt(1).y, -0.05);
  EXPECT_EQ(read.shapeScaleAt(1), 0.2);
  EXPECT_EQ(read.shapeRotationAt(1), 1.5);
  EXPECT_EQ(read.shapeStyleAt(1), again->textstyle());
}

TEST_F(DbFile, SomethingElseUnderTheNameOfAStandardDictionaryIsKeptBesideIt) {
  KyDbDatabase database;
  const std::string good = save(database);
  // The two handles put in below belong to objects that exist but are wrong for the entry: a
  // layout, and the dictionary of named objects itself, which then contains itself.
  const KyString layout =
      kydbPeek<KyDbObject>(kydbPeek<KyDbBlockTableRecord>(database.modelSpaceId())->layout())->handleText();
  for (const KyString& other : {layout, kydbPeek<KyDbObject>(database.namedObjectsId())->handleText()}) {
    for (const std::string name : {"Groups", "MlineStyles", "Layouts"}) {
      const std::string entry = "name \"" + name + "\"\n      id ";
      // Starts from the undamaged text in each of the six rounds, so one entry at a time is wrong.
      std::string text = good;
      const std::size_t at = text.find(entry) + entry.size();
      ASSERT_LT(at, text.size());
      // Replaces up to the end of the line, so the new handle may be longer or shorter than the
      // old one.
      text.replace(at, text.find('\n', at) - at, other.toUtf8());
      writeFile(L"a.dwg", text);
      KyDbDatabase read(KyDbDatabase::Contents::Empty);
      ASSERT_EQ(read.readDwgFile(path(L"a.dwg")), Status::Ok) << takePrintedMessages().toUtf8();
      expectSameAgain(read);
    }
  }
}

TEST_F(DbFile, OnlyWhatALayoutShowsIsItsBlock) {
  KyDbDatabase database;
  auto made = std::make_unique<KyDbBlockTableRecord>();
  ASSERT_EQ(made->setName(L"Door"), Status::Ok);
  const KyDbObjectId door = KyDbOpened<KyDbBlockTable>(database.symbolTableId(SymbolTable::Block), OpenMode::Write)
                                ->add(std::move(made))
                                ->objectId();
  const KyDbObjectId model = kydbPeek<KyDbBlockTableRecord>(database.modelSpaceId())->layout();
  // Three wrong claims for the door: a layout that already shows model space, an object that is no
  // layout, and a handle that this test gave to nothing.
  for (const KyDbObjectId named : {model, database.modelSpaceId(), database.idOf(0xFFFF)}) {
    kydbPeek<KyDbBlockTableRecord>(door)->setLayout(named);
    save(database);
    const auto read = load();
    EXPECT_FALSE(kydbPeek<KyDbBlockTableRecord>(read->idOf(door.handle()))->isLayout());
    // In the first round two blocks name the same layout, and model space has to keep it.
    EXPECT_EQ(kydbPeek<KyDbBlockTableRecord>(read->modelSpaceId())->layout().handle(), model.handle());
  }
}

TEST_F(DbFile, ReadsWhatAPersonHasMoved) {
  KyDbDatabase database;
  const KyDbObjectId id = append(database, std::make_unique<KyDbLine>(KyGePoint3d{1, 2, 3}, KyGePoint3d{4, 5, 6}));
  std::string text = save(database);
  const std::string start = "  startPoint 1 2 3\n", end = "  endPoint 4 5 6\n";
  // Searching for both lines together proves that they stand next to each other in this order, so
  // the swap below really changes something.
  const std::size_t at = text.find(start + end);
  ASSERT_NE(at, std::string::npos) << text;
  // The end point now comes before the start point, with an empty line ended by CR LF in front of
  // them. Neither may matter to the reader.
  writeFile(L"a.dwg", text.replace(at, start.size() + end.size(), "\r\n" + end + start));
  auto again = load();
  EXPECT_TRUE(KyDbOpened<KyDbLine>(again->idOf(id.handle()), OpenMode::Read)->endPoint().isEqualTo({4, 5, 6}));
}

TEST_F(DbFile, ReadsOlderDrawingsAndThoseWithAMarkOfTheirLetters) {
  KyDbDatabase database;
  append(database, std::make_unique<KyDbLine>(KyGePoint3d{1, 2, 3}, KyGePoint3d{4, 5, 6}));
  const std::string text = save(database);
  ASSERT_TRUE(text.starts_with("KyDbDatabase 2\n"));
  // The first line without its line end has 14 characters. The rest is taken from there up to the
  // last "objects", so the older form has version 1 and lacks that closing line.
  const std::string older = "KyDbDatabase 1" + text.substr(14, text.rfind("objects") - 14);
  // The three bytes are the UTF-8 byte order mark.
  for (const std::string& other : {older, "\xEF\xBB\xBF" + text}) {
    writeFile(L"other.dwg", other);
    EXPECT_EQ(save(*load(L"other.dwg"), L"b.dwg"), text);
  }
}

TEST_F(DbFile, DamageIsToldWithItsLineAndLeavesNothing) {
  KyDbDatabase database;
  auto polyline = std::make_unique<KyDbPolyline>();
  // The vertices (0, 7) and (1, 7) supply the "points 2" and " 1 7" that the damages below look
  // for.
  for (double x : {0.0, 1.0}) (void)polyline->addVertexAt(polyline->numVerts(), {x, 7.0});
  const KyDbObjectId id = append(database, std::move(polyline));
  const std::string good = save(database);
  const std::string head = "KyDbPolyline " + KyDbOpened<KyDbObject>(id, OpenMode::Read)->handleText().toUtf8();
  // Pairs of a text in the good file and what replaces its first occurrence. They spoil in turn
  // the head line of an object, the coordinates of a vertex, the name and count of a list, a
  // value's range and the closing line. For example, "points 3" promises one vertex more than
  // follows.
  const std::pair<std::string, std::string> kDamages[] = {{head, "KyDbPolylin 99"},
                                                          {head, "KyDbPolyline 1"},
                                                          {head, "KyDbPolyline FFFFFFFFFFFF"},
                                                          {head, "KyDbPolyline x"},
                                                          {head, "  " + head},
                                                          {" 1 7", " 1 7 8"},
                                                          {" 1 7", " 1"},
                                                          {" 1 7", " one 7"},
                                                          {"points 2", "points 3"},
                                                          {"points 2", "poinds 2"},
                                                          {"points 2", "points 2\n  points 0"},
                                                          {"  clayer ", "  ltscale -1\n  clayer "},
                                                          {"objects ", "objects 1"}};
  for (const auto& [from, to] : kDamages) {
    const std::size_t at = good.find(from);
    ASSERT_NE(at, std::string::npos) << from;
    writeFile(L"bad.dwg", std::string(good).replace(at, from.size(), to));
    KyDbDatabase other(KyDbDatabase::Contents::Empty);
    EXPECT_EQ(other.readDwgFile(path(L"bad.dwg")), Status::DamagedFile) << to;
    EXPECT_EQ(other.objectCount(), 0) << to;
    const auto line = 1 + std::count(good.begin(), good.begin() + static_cast<std::ptrdiff_t>(at), '\n');
    const std::string message = takePrintedMessages().toUtf8();
    // If the message has no "line ", find gives npos and min picks size - 5, so substr starts at
    // the very end and atoi answers 0 for the empty text.
    const auto named = std::atoi(message.substr(std::min(message.find("line "), message.size() - 5) + 5).c_str());
    EXPECT_LE(std::abs(named - line), 1) << to << message;
    // The same database can be used again after a failure. This also shows that it was left empty,
    // since one with contents would be refused.
    EXPECT_EQ(other.readDwgFile(path(L"a.dwg")), Status::Ok) << to;
  }

  KyDbDatabase other(KyDbDatabase::Contents::Empty);
  EXPECT_EQ(other.readDwgFile(path(L"none.dwg")), Status::FileNotFound);
  writeFile(L"bad.dwg", "something else\n");
  EXPECT_EQ(other.readDwgFile(path(L"bad.dwg")), Status::NotADrawing);
  EXPECT_EQ(database.readDwgFile(path(L"a.dwg")), Status::Refused);  // it isn't empty
}

TEST_F(DbFile, NoFlippedByteDoesHarmAndEveryCutIsNoticed) {
  KyDbDatabase database;
  append(database, std::make_unique<KyDbLine>(KyGePoint3d{1, 2, 3}, KyGePoint3d{4, 5, 6}));
  const std::string good = save(database);
  // Steps of 7 reach each of the eight bits in turn, as 7 and 8 have no common factor: offset 0
  // flips bit 0, offset 7 bit 7 and offset 14 bit 6.
  for (std::size_t at = 0; at < good.size(); at += 7) {
    std::string flipped = good;
    flipped[at] = static_cast<char>(flipped[at] ^ (1 << at % 8));
    for (const std::string& text : {good.substr(0, at), flipped}) {
      writeFile(L"bad.dwg", text);
      KyDbDatabase other(KyDbDatabase::Contents::Empty);
      const bool isRead = succeeded(other.readDwgFile(path(L"bad.dwg")));
      // There is no halfway state: a drawing that was read has objects, and one that failed has
      // none.
      EXPECT_EQ(isRead, other.objectCount() > 0);
      // Only the cut text is as long as the offset, so this rules out success for cuts. A flipped
      // byte may still read well, for instance when one digit becomes another.
      EXPECT_FALSE(isRead && text.size() == at) << at;
    }
  }
}

TEST_F(DbFile, FailingWriteKeepsTheOldDrawing) {
  KyDbDatabase database;
  const std::string old = save(database);
  // Makes the text long enough that it isn't written in one go, so the failures below can strike
  // between pieces.
  for (int i = 0; i < 10'000; ++i) append(database, std::make_unique<KyDbLine>());
  const std::string whole = save(database, L"b.dwg");
  // The limits come from a complete save of the same contents: an early stop, one halfway, and one
  // a single byte before the end.
  for (const std::size_t written : {std::size_t{100}, whole.size() / 2, whole.size() - 1}) {  // it goes there in pieces
    failWrites(path(L"a.dwg"), written);
    EXPECT_EQ(database.saveAs(path(L"a.dwg")), Status::WriteFailed);
    EXPECT_EQ(readFile(L"a.dwg"), old);
  }
}

}  // namespace
