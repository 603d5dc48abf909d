// Tags of other programs in a drawing, and how attributes look after the way there and back.
#include "api/filer/filer_attributes.h"
#include "common/drawing/map_xdata.h"
#include "platform/dgn/element/tags.h"
#include "platform/dgn/file/dgn_file.h"
#include "tests/v8/cells/cell_fixture.h"

namespace {

// Checks tags and block attributes in both directions: tags made with the DGN library have to
// arrive as attributes or texts, and attributes of a drawing have to survive export and import.
// The constructor puts the tag set DOORS into the design first, because addTag makes its tags from
// that set by name. Tests that begin with a design fill it and call import, which fills the
// drawing. The others fill the drawing themselves, send it through a file and compare what returns
// with entities(), the originals, by position in the list.
class V8Tags : public V8CellFixture {
 protected:
  V8Tags() {
    // The default value gives each tag its kind, text for NAME and a double for SIZE. The values
    // that addTag is given in the tests below are of the same kinds.
    const DgnTagDefinition definitions[] = {{.name = L"NAME", .prompt = L"Which", .value = text("")},
                                            {.name = L"SIZE", .prompt = {}, .value = number(0)}};
    EditElementHandle set;
    EXPECT_TRUE(succeeded(TagSetHandler::Create(set, definitions, L"DOORS", design.file())));
    EXPECT_TRUE(succeeded(set.AddToModel()));
  }
  static DgnTagValue text(const std::string& value) { return {DgnTagValue::kText, value}; }
  // The double is the fourth member, so an empty text and a zero have to stand before it; Extract
  // hands it back as value.real.
  static DgnTagValue number(double value) { return {DgnTagValue::kDouble, {}, 0, value}; }
  // One metre to the right of its target.
  void addTag(const KyString& name, const DgnTagValue& value, DgnElementId target) {
    const auto style = DgnTextStyle::GetSettings(design.file());
    style->SetDouble(TextStyleProperty::Width, 2000);
    style->SetDouble(TextStyleProperty::Height, 2000);
    auto data = ITagCreateData::Create(name, L"DOORS", *style, design.file());
    data->SetAttributeValue(value);
    // This handle is made for target 0 too, but then a null pointer is passed on instead and the
    // tag belongs to no element. Its place then counts from the origin of the design.
    const ElementHandle on(target, design.model());
    EditElementHandle tag;
    ASSERT_TRUE(succeeded(
        TagElementHandler::Create(tag, *data, design.model(), false, metres(1, 0), {}, target ? &on : nullptr)));
    design.add(tag);
  }

  V8Design design;
};

}  // namespace

// Tags on a shared cell or an ordinary cell are expected as attributes of the block reference. The
// tag on a line and the one without a target have nothing to carry them and become texts.
TEST_F(V8Tags, BecomeAttributesOfReferencesAndTextsElsewhere) {
  design.addDefinition(L"DOOR", {design.line({}, metres(1, 0))});
  for (const int i : {1, 2}) {
    const DgnElementId door = design.add(design.sharedCell(L"DOOR", metres(10 * i, 0)));
    addTag(L"NAME", text("D" + std::to_string(i)), door);
  }
  addTag(L"SIZE", number(2.5), design.add(design.cell(L"GATE", metres(30, 0), {design.line({}, metres(1, 0))})));
  addTag(L"SIZE", number(3), design.add(design.line(metres(40, 0), metres(41, 0))));
  addTag(L"NAME", text("nobody's"), 0);
  ASSERT_EQ(import(design), Status::Ok);
  std::vector<std::string> attributes;
  for (const KyDbEntity* entity : entities()) {
    if (KyDbBlockReference::cast(entity)) attributes.push_back(attributesOf(entity));
  }
  EXPECT_EQ(attributes, (std::vector<std::string>{"NAME=D1", "NAME=D2", "SIZE=2.5"}));
  std::vector<std::string> words;
  for (const auto& [word, place] : shownTexts(drawing))
    words.push_back(word + "@" + std::to_string(std::lround(place.x)));
  // Sorted by word, not by creation. Each place is that of the target plus the metre from addTag:
  // the cell at 30 gives 31, the line at 40 gives 41, the doors at 10 and 20 give 11 and 21, and
  // no target gives 1.
  EXPECT_EQ(words, (std::vector<std::string>{"2.5@31", "3@41", "D1@11", "D2@21", "nobody's@1"}));
  // The block holds the line and one definition, although two references use it. The definition
  // lies in block coordinates: the door stands at 10 and its tag at 11, which leaves 1.
  const auto inBlock = entitiesOf(reference(0).block());
  ASSERT_EQ(inBlock.size(), 2u);
  EXPECT_TRUE(isNear(KyDbAttributeDefinition::cast(inBlock[1])->alignmentPoint(), {1, 0, 0}));

  Drawing withTexts;
  MsDgnImportOptions options;
  // Reads the same design.dgn again. With this option the reference has no attributes, yet the
  // same words have to show at the same places.
  options.cellOption = 1;
  ASSERT_EQ(importFile(path(L"design.dgn"), withTexts, options), Status::Ok);
  EXPECT_EQ(attributesOf(entitiesOf(withTexts.database.modelSpaceId()).at(0)), "");
  expectSame(shownTexts(withTexts), shownTexts(drawing));
}

// A register of poles: they are one symbol, and reports add up what its set says of them.
TEST_F(V8Tags, OfCellsThatShareABlockGoBackIntoTheirSet) {
  for (const int i : {1, 2, 3}) {
    // Foot and top are turned about the foot by the same angle that the cell gets below. Seen from
    // its own cell the line is therefore the same for all three poles, which lets them share one
    // block.
    const KyGePoint3d foot = metres(10 * i, 0), top = foot + metres(2, 0).transformBy(turned(i)).toVector();
    const rotMatrix turn = rotMatrix::FromMatrix(turned(i));
    const DgnElementId pole = design.add(design.cell(L"POLE", foot, {design.line(foot, top)}, turn));
    addTag(L"NAME", text("P" + std::to_string(i)), pole);
    addTag(L"SIZE", number(2.5 * i), pole);
    // A second NAME on one pole. It has to survive as a value of its own, yet adds no third
    // definition to the shared block.
    if (i == 3) addTag(L"NAME", text("spare"), pole);
  }
  ASSERT_EQ(import(design), Status::Ok);
  EXPECT_EQ(blockNames(drawing), std::vector<std::string>{"POLE"});
  EXPECT_EQ(entitiesOf(reference(0).block()).size(), 3u);  // the line, two definitions
  // SIZE is defined as a double and "5 m" is not a number, so this value has to go out as a text
  // tag while the other two sizes stay doubles.
  ASSERT_EQ(Drawing::write<KyDbText>(reference(1).attributeIds().at(1))->setTextString(L"5 m"), Status::Ok);
  for (const int trip : {1, 2}) {
    // The first trip exports the original drawing, as back is still null; the second exports what
    // the first brought home. So back may be replaced only at the end of the loop, after its
    // database has been written.
    ASSERT_EQ(DGNExport(target().c_str(), {}, back ? &back->database : &drawing.database, nullptr, true), Status::Ok);
    V8Design returned = V8Design::open(target());
    EXPECT_TRUE(TagSetHandler::GetByName(L"DOORS", returned.file()).IsValid()) << trip;
    // The attributes return to the set they came from; none may be made under the name of the
    // block.
    EXPECT_FALSE(TagSetHandler::GetByName(L"POLE", returned.file()).IsValid()) << trip;
    std::string values;
    for (const ElementHandle& element : returned.elements()) {
      DgnTagDefinition tag;
      if (succeeded(TagElementHandler::Extract(element, tag)))
        values += tag.value.type == DgnTagValue::kText ? tag.value.text + " " : std::to_string(tag.value.real) + " ";
    }
    EXPECT_EQ(values, "P1 2.500000 P2 5 m P3 7.500000 spare ") << trip;
    back = std::make_unique<Drawing>();
    ASSERT_EQ(importFile(target(), *back), Status::Ok);
  }
}

TEST_F(V8Tags, AttributesKeepTheirLook) {
  auto style = std::make_unique<KyDbTextStyleTableRecord>();
  (void)style->setName(L"Column");
  style->setIsVertical(true);
  const KyDbObjectId column = Drawing::write<KyDbTextStyleTable>(drawing.database.symbolTableId(SymbolTable::TextStyle))
                                  ->add(std::move(style))
                                  ->objectId();
  // One entry for each placed door, in this order. They are held as std::function because the
  // lambdas have different types and one of them captures the id of the style Column.
  const std::function<void(KyDbAttribute&)> looks[] = {
      [](KyDbAttribute& text) { (void)text.setOblique(-0.3); },
      [](KyDbAttribute& text) { (void)text.setWidthFactor(0.6), text.setRotation(4); },
      [](KyDbAttribute& text) { (void)text.mirrorInY(true), (void)text.setColorIndex(3); },
      [](KyDbAttribute& text) { text.setTextString(L"%%u\u5317\u95E8 \u00E4%%u"); },
      [](KyDbAttribute& text) { text.setHorizontalMode(TextHorizontalMode::Center); },
      [](KyDbAttribute& text) { text.setVerticalMode(TextVerticalMode::Bottom); },
      [](KyDbAttribute& text) { text.setVerticalMode(TextVerticalMode::Top); },
      [](KyDbAttribute& text) { (void)text.mirrorInX(true), text.setRotation(1); },
      [](KyDbAttribute& text) { text.setHorizontalMode(TextHorizontalMode::Middle); },
      [](KyDbAttribute& text) {
        // Fit and Aligned text runs between two points, so the second is set as well. The
        // definition at (1, 2), scaled by 2 and moved by 5, puts the attribute at (7, 9). Fit to
        // (30, 9) is thus level, and Aligned to (30, 19) rises by 10 over 23.
        text.setHorizontalMode(TextHorizontalMode::Fit), text.setAlignmentPoint({30, 9, 0});
      },
      [](KyDbAttribute& text) {
        text.setHorizontalMode(TextHorizontalMode::Aligned), text.setAlignmentPoint({30, 19, 0});
      },
      [&](KyDbAttribute& text) { text.setTextStyle(column), (void)text.setWidthFactor(0.6); },
      [](KyDbAttribute& text) {
        text.setNormal(KyGeVector3d{0, -1, 0}), text.setRotation(1);
      }};
  const KyDbObjectId door = drawing.addBlock(L"DOOR");
  addAttributeDefinition(drawing, door, L"NAME", L"?", {1, 2, 0});
  const auto attributeOf = [](const KyDbEntity* placed) {
    return KyDbBlockReference::cast(placed)->attributeIds().at(0);
  };
  for (const auto& setLook : looks) {
    const KyDbObjectId id = placeBlock(drawing, door, moved(5, 5) * scaled(2, 2), {{L"NAME", L"Door"}});
    setLook(*Drawing::write<KyDbAttribute>(attributeOf(kydbPeek<KyDbEntity>(id))));
  }
  // The last look has the normal (0, -1, 0) and stands upright, which a flat design could not
  // hold.
  const auto all = comeBackTwice(Dimension::In3D);
  ASSERT_GE(all.size(), std::size(looks));
  for (std::size_t i = 0; i < std::size(looks); ++i) {
    SCOPED_TRACE(i);
    const auto &was = *kydbPeek<KyDbAttribute>(attributeOf(entities()[i])),
               &is = *kydbPeek<KyDbAttribute>(attributeOf(all[i]));
    EXPECT_EQ(is.textString(), was.textString());
    EXPECT_EQ(is.color().colorIndex(), was.color().colorIndex());
    EXPECT_NEAR(is.oblique(), was.oblique(), 1e-9);
    // Rotation, width factor and justification are not compared one by one. They may come back as
    // other settings, provided the text fills the same box to within 1e-6.
    KyDbExtents before, now;
    ASSERT_EQ(was.getGeomExtents(before), Status::Ok);
    ASSERT_EQ(is.getGeomExtents(now), Status::Ok);
    EXPECT_TRUE(isNear(now.minPoint(), before.minPoint(), 1e-6));
    EXPECT_TRUE(isNear(now.maxPoint(), before.maxPoint(), 1e-6));
  }
}

TEST_F(V8Tags, AnAttributeKeepsItsTagWhateverItsBlockDefines) {
  const KyDbObjectId door = drawing.addBlock(L"DOOR");
  for (const wchar_t* tag : {L"A", L"B"}) addAttributeDefinition(drawing, door, tag, L"?", {});
  const KyDbObjectId id = placeBlock(drawing, door, {});
  // Only B has a definition in the block, and the defined A gets no attribute. Each value is the
  // tag in lower case, so a tag that was swapped for another would show in the result.
  for (const KyString tag : {L"B", L"RENAMED", L"STRAY", L"GONE"}) {
    auto attribute = std::make_unique<KyDbAttribute>(KyGePoint3d(), tag.toLower(), tag);
    attribute->setInvisible(tag == L"B");
    if (tag == L"GONE") (void)attribute->setVisibility(Visibility::Invisible);  // as any entity, whatever ATTMODE says
    // The pointer is released only after the append has succeeded; if it fails, the test ends here
    // and the unique_ptr still frees the attribute.
    ASSERT_EQ(Drawing::write<KyDbBlockReference>(id)->appendAttribute(attribute.get()), Status::Ok);
    (void)attribute.release()->close();
  }
  // Parentheses mark what is hidden. Mode 0 hides all attributes, 1 hides those that are invisible
  // themselves, here B, and 2 shows even these. GONE is hidden as an entity and so stays in
  // parentheses in all three.
  for (const auto& [attmode, attributes] : {std::pair{0, "(B=b) (RENAMED=renamed) (STRAY=stray) (GONE=gone)"},
                                            {1, "(B=b) RENAMED=renamed STRAY=stray (GONE=gone)"},
                                            {2, "B=b RENAMED=renamed STRAY=stray (GONE=gone)"}}) {
    ASSERT_EQ(drawing.database.setAttmode(attmode), Status::Ok);
    EXPECT_EQ(attributesOf(comeBack().at(0)), attributes);
  }
}

TEST_F(V8Tags, AttributeDefinitionsComeBackAsTheyWere) {
  const KyDbObjectId door = drawing.addBlock(L"DOOR", {3, 2, 0});
  addLine({}, {1, 0, 0}, door);
  // The four bits run through all 16 combinations of the properties. For example 5 is 1 + 4, so
  // T105 is invisible and preset but neither constant nor verifiable.
  for (int flags = 0; flags < 16; ++flags) {
    const KyDbObjectId id =
        addAttributeDefinition(drawing, door, L"T" + std::to_wstring(100 + flags), L"text", {1, 2.0 * flags, 0});
    const auto definition = Drawing::write<KyDbAttributeDefinition>(id);
    definition->setInvisible(flags & 1);
    definition->setConstant(flags & 2);
    definition->setPreset(flags & 4);
    definition->setVerifiable(flags & 8);
  }
  addAttributeDefinition(drawing, door, L"NOTE", L"", {1, 50, 0}, Attribute::MultiLine);
  placeBlock(drawing, door, {}, {{L"NOTE", L""}});
  const auto definitionsOf = [](const KyDbEntity* placed) {
    // Keyed by tag, so the comparison does not depend on the order in which the definitions
    // return.
    std::map<KyString, std::array<bool, 4>> all;
    for (const KyDbEntity* entity : entitiesOf(dynamic_cast<const KyDbBlockReference&>(*placed).block())) {
      if (const auto* made = KyDbAttributeDefinition::cast(entity))
        all[made->tag()] = {made->isInvisible(), made->isConstant(), made->isPreset(), made->isVerifiable()};
    }
    return all;
  };
  const auto returned = comeBackTwice();
  EXPECT_EQ(definitionsOf(returned.at(0)), definitionsOf(entities().at(0)));
  EXPECT_EQ(attributesOf(returned.at(0)), "NOTE=");
}

// Each line of a paragraph has a definition of its own, also where other definitions have such names.
TEST_F(V8Tags, LinesOfAParagraphHaveNamesOfTheirOwn) {
  const KyDbObjectId door = drawing.addBlock(L"DOOR");
  addAttributeDefinition(drawing, door, L"NOTE", L"opens\\Pinwards\\Ponly", {1, 9, 0}, Attribute::MultiLine);
  addAttributeDefinition(drawing, door, L"NOTE1", L"?", {1, 2, 0});
  placeBlock(drawing, door, {}, {{L"NOTE1", L"steel"}});
  std::vector<std::string> tags;
  for (const KyDbEntity* entity : entitiesOf(dynamic_cast<const KyDbBlockReference&>(*comeBack().at(0)).block()))
    if (const auto* made = KyDbAttributeDefinition::cast(entity)) tags.push_back(made->tag().toUtf8());
  // The text has three lines. The first keeps NOTE; NOTE1 is taken by the other definition, so the
  // next two become NOTE2 and NOTE3. NOTE1 keeps its name and its place after them.
  EXPECT_EQ(tags, (std::vector<std::string>{"NOTE", "NOTE2", "NOTE3", "NOTE1"}));
}

TEST_F(V8Tags, ALongNameIsTheSameInAllSets) {
  for (const wchar_t* name : {L"DOOR", L"GATE"}) {
    const KyDbObjectId block = drawing.addBlock(name);
    std::map<KyString, KyString> values;
    for (const wchar_t* part : {L"OF_THE_DOOR", L"OF_THE_FRAME"}) {
      // The tags have 39 and 40 characters and come back with their last 31, so 8 and 9 are lost
      // at the front. Their first 31 characters are equal, up to "OF_", and a cut at the end would
      // make one name of two.
      const KyString tag = KyString(L"MANUFACTURER_ARTICLE_NUMBER_") + part;
      addAttributeDefinition(drawing, block, tag, L"", {1, 0, 0});
      values[tag] = part;
    }
    placeBlock(drawing, block, {}, values);
  }
  for (const KyDbEntity* placed : comeBack())
    EXPECT_EQ(attributesOf(placed),
              "URER_ARTICLE_NUMBER_OF_THE_DOOR=OF_THE_DOOR RER_ARTICLE_NUMBER_OF_THE_FRAME=OF_THE_FRAME");
}

TEST_F(V8Tags, AnotherSetOfTheSameNameKeepsNoAttributeOut) {
  V8Design seed;
  const DgnTagDefinition ofSeed[] = {{.name = L"A", .prompt = {}, .value = text("")}};
  EditElementHandle set;
  ASSERT_TRUE(succeeded(TagSetHandler::Create(set, ofSeed, L"TITLE", seed.file())) && succeeded(set.AddToModel()));
  seed.save(path(L"seed.dgn"));
  const KyString stem(std::wstring(26, L'N'));  // longer names are cut to so many letters and a number
  // Each name invites a clash: TITLE with the set of the seed, the shortened stem_AND_MORE with
  // stem_0, and DgnStrHdr_0 with the kind of name that a set for definitions outside of blocks
  // gets, such as LOOSE below. The second tag differs from block to block, so attributes that
  // landed in a wrong set would be noticed.
  for (const KyString& name : {KyString(L"TITLE"), stem + L"_0", stem + L"_AND_MORE", KyString(L"DgnStrHdr_0")}) {
    const KyDbObjectId block = drawing.addBlock(name);
    for (const KyString& tag : {KyString(L"A"), name.right(8)}) addAttributeDefinition(drawing, block, tag, L"?", {});
    placeBlock(drawing, block, {}, {{L"A", L"1"}, {name.right(8), L"2"}});
  }
  addAttributeDefinition(drawing, {}, L"LOOSE", L"", {1, 5, 0});
  ASSERT_EQ(DGNExport(target().c_str(), {}, &drawing.database, path(L"seed.dgn").c_str(), true), Status::Ok);
  Drawing returned;
  ASSERT_EQ(importFile(target(), returned), Status::Ok);
  const auto all = entitiesOf(returned.database.modelSpaceId());
  // Four references and the loose definition, which comes last and has no attributes to compare.
  ASSERT_EQ(all.size(), 5u);
  for (std::size_t i = 0; i < 4; ++i) EXPECT_EQ(attributesOf(all[i]), attributesOf(entities()[i])) << i;
}

TEST_F(V8Tags, ADefinitionOutsideOfBlocksShowsItsTagAndComesBack) {
  // A null block id puts the definition straight into model space.
  addAttributeDefinition(drawing, {}, L"KIND", L"%%uoak%%u", {1, 2, 0});
  addAttributeDefinition(drawing, {}, L"FIRM", L"ACME", {1, 5, 0}, Attribute::Constant);
  addAttributeDefinition(drawing, {}, L"SCALE", L"", {1, 8, 0}, Attribute::Invisible);
  const auto returned = comeBackTwice();
  ASSERT_EQ(returned.size(), 3u);
  for (std::size_t i = 0; i < returned.size(); ++i) {
    const auto* now = KyDbAttributeDefinition::cast(returned[i]);
    const auto& before = dynamic_cast<const KyDbAttributeDefinition&>(*entities()[i]);
    ASSERT_TRUE(now) << i;
    EXPECT_EQ(now->tag(), before.tag());
    EXPECT_EQ(now->prompt(), before.prompt());
    EXPECT_EQ(now->textString(), before.textString());
    EXPECT_EQ(now->isConstant(), before.isConstant()) << i;
    EXPECT_EQ(now->isInvisible(), before.isInvisible()) << i;
    EXPECT_TRUE(isNear(now->position(), before.position(), 1e-6)) << i;
  }
  V8Design file = V8Design::open(target());
  EXPECT_TRUE(TagSetHandler::GetByName(L"DgnStrHdr_1", file.file()).IsValid());
}

TEST_F(V8Tags, TheObjectDataOfMapsHangsOnItsElementAndStaysOutOfDrawings) {
  auto application = std::make_unique<KyDbRegAppTableRecord>();
  (void)application->setName(kMapApplication);
  (void)Drawing::write<KyDbRegAppTable>(drawing.database.symbolTableId(SymbolTable::RegApp))
      ->add(std::move(application));
  // After the application name come pairs of a field name and its value. WIDTH is a real, as the
  // set below declares it; NAME is declared as text but is followed by a real.
  const KyDbXData data{{1001, KyString(kMapApplication)},
                       {1000, KyString(L"WALLS.WIDTH")},
                       {1040, 0.2400001},
                       {1000, KyString(L"WALLS.NAME")},
                       {1040, 1.0}};  // no text
  ASSERT_EQ(Drawing::write<KyDbLine>(addLine({}, {10, 0, 0}))->setExtendedData(data), Status::Ok);
  constexpr std::uint16_t kText = 1, kDouble = 4;
  CDgnTagSets sets;
  sets.add(CDgnTagSet(L"WALLS", 1, {{L"NAME", 1, kText}, {L"WIDTH", 2, kDouble}}, CDgnTagSet::Names::InAnyCase));
  ASSERT_EQ(DGNSaveDatabaseEx(target().c_str(), nullptr, nullptr, &drawing.database, true, &sets, nullptr,
                              DgnUnitsChoice::Master, {}, nullptr),
            Status::Ok);
  const V8Design written = V8Design::open(target());
  const std::vector<ElementHandle> elements = written.elements();
  // The line and a single tag, for WIDTH. NAME yields none, as its value does not fit the declared
  // kind.
  ASSERT_EQ(elements.size(), 2u);
  DgnTagDefinition value;
  ElementHandle on;
  ASSERT_TRUE(succeeded(TagElementHandler::Extract(elements[1], value)));
  EXPECT_EQ(value.name, L"WIDTH");
  EXPECT_EQ(value.value.real, 0.2400001);
  ASSERT_TRUE(TagElementHandler::GetTargetElement(elements[1], on));
  EXPECT_EQ(on.GetElementId(), elements[0].GetElementId());

  Drawing returned;
  ASSERT_EQ(importFile(target(), returned), Status::Ok);
  // Only the line comes back. Unlike the tag on a line in the first test, this one must not turn
  // into a text.
  EXPECT_EQ(entitiesOf(returned.database.modelSpaceId()).size(), 1u);
}
