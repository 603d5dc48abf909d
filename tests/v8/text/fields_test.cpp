// Fields, and the map that knows their codes.
#include "platform/host/annotation/db_field.h"
#include "platform/host/entities/db_block_reference.h"
#include "tests/support/geometry.h"
#include "tests/v8/text/letters.h"
#include "text/text_conversion.h"
#include "v8/text/field_map.h"

namespace {

class V8Fields : public V8Letters {
 protected:
  // The text must be open for writing. The field is evaluated before it is attached, so it already
  // has a value when the text is exported.
  void giveField(KyDbObject& text, const KyString& code) {
    auto field = std::make_unique<KyDbField>(code);
    (void)field->evaluate(0, &drawing.database);
    ASSERT_EQ(text.setField(L"TEXT", field), Status::Ok);
  }
  // Gives an empty string for a text without a field, so comparing with an expected code fails
  // cleanly instead of reading through null.
  static KyString codeOf(const KyDbEntity& text) {
    const KyDbOpened<KyDbField> field = openTextField(text);
    return field ? field->getFieldCode(KyDbField::kCodes) : L"";
  }
};

}  // namespace

TEST_F(V8Fields, EachComesBackWithItsFormat) {
  const wchar_t* fields[] = {L"Author \\f \"%tc1\"",           L"Filename \\f \"%tc1%fn2\"",
                             L"Filename \\f \"%fn7\"",         L"Filesize \\f \"%.2f%by2\"",
                             L"Filesize \\f \"%ld%by1\"",      L"CreateDate \\f \"dddd, MMMM dd, yyyy\"",
                             L"SaveDate \\f \"%tc1d-MMM-yy\"", L"PlotDate \\f \"%#x\""};
  const auto contents = [](const wchar_t* field) { return L"by %<\\KyVar " + KyString(field) + L">% here"; };
  // The paragraph is closed at the end of the statement, when the temporary that holds it open is
  // gone.
  for (const wchar_t* field : fields) giveField(*paragraph(L"####"), contents(field));
  std::unique_ptr<Drawing> from;
  for (int trip : {1, 2}) {
    const auto after = comeBack(Dimension::In2D, from ? *from : drawing);
    ASSERT_EQ(after.size(), std::size(fields));
    for (std::size_t i = 0; i < after.size(); ++i) {
      // Compares the end only, as the code of a text may have more in front of what was put in.
      EXPECT_TRUE(codeOf(*after[i]).endsWith(contents(fields[i]))) << trip << codeOf(*after[i]).toUtf8();
    }
    from = std::make_unique<Drawing>();  // the second way starts on disk
    // Replaces the database that Drawing made for itself by an empty one in the same place, ready
    // for readDwgFile. The old one has to be destroyed first, because construct_at does not do
    // that.
    std::destroy_at(&from->database);
    std::construct_at(&from->database, KyDbDatabase::Contents::Empty);
    // Has to be saved before the next comeBack, which brings another drawing.
    ASSERT_EQ(back->database.saveAs(path(L"back.dwg")), Status::Ok);
    ASSERT_EQ(from->database.readDwgFile(path(L"back.dwg")), Status::Ok);
  }
}

TEST_F(V8Fields, OneThatIsWrappedStaysOne) {
  const KyString field = L"%<\\KyVar SaveDate \\f \"dddd, MMMM dd, yyyy\">%";
  {
    // The inner block closes the text before the drawing is exported.
    const KyDbOpened<KyDbMText> text = paragraph(L"####");
    // Too narrow for the long date, so the text wraps inside the field; the code must still come
    // back in one piece, without a break in it.
    text->setWidth(10.0);
    giveField(*text, field + L" signed");
  }
  EXPECT_EQ(codeOf(onlyOf<KyDbMText>(comeBack())).toUtf8(), (field + L" signed").toUtf8());
}

TEST_F(V8Fields, ThoseThatAFileLacksBecomeTheirValue) {
  const wchar_t* fields[] = {L"Weather \\f \"%tc1\"", L"CreateDate \\f \"d. MMMM yyyy\"", L"Author \\f \"%tc4\""};
  for (const wchar_t* field : fields) giveField(*paragraph(L"####"), L"a %<\\KyVar " + KyString(field) + L">%");
  const auto after = comeBack();
  ASSERT_EQ(after.size(), std::size(fields));
  for (const KyDbEntity* text : after) {
    EXPECT_FALSE(text->hasFields());
    EXPECT_FALSE(wordsOf(*text).contains(L"/")) << wordsOf(*text).toUtf8();  // no date in another format
  }
}

TEST_F(V8Fields, ALineWithOneKeepsItsPlaceAndItsBackslashes) {
  // In a single line, \P and braces are ordinary letters, whereas in a paragraph they would be a
  // break and a group. They have to survive even if the line becomes a paragraph on the way.
  const KyString code = L"C:\\P{x} %<\\KyVar Author \\f \"%tc1\">%";
  for (bool isUpsideDown : {false, true}) {
    const KyDbOpened<KyDbText> text = line(L"####");
    text->setRotation(0.5), (void)text->mirrorInY(isUpsideDown);
    giveField(*text, code);
  }
  const auto after = comeBack();
  ASSERT_EQ(after.size(), 2u);
  for (std::size_t i = 0; i < 2; ++i) {
    EXPECT_TRUE(wordsOf(*after[i]).startsWith(L"C:\\P{x}")) << wordsOf(*after[i]).toUtf8();
    // Only the part from the field's opening mark onwards is compared; the letters in front were
    // checked above.
    EXPECT_TRUE(codeOf(*after[i]).endsWith(code.mid(code.find(L"%<"))));
    // The first letter stands for the whole line: its place shows a shift, and its up vector shows
    // a lost mirroring.
    const Letter now = lettersOf(*after[i]).at(0), before = lettersOf(*entities()[i]).at(0);
    EXPECT_TRUE(isNear(now.place, before.place, 1e-6));
    EXPECT_TRUE(isNear(now.up, before.up, 1e-6));
  }
}

TEST_F(V8Fields, ALineWithOneKeepsItsUnderline) {
  // The marks switch on and off: underlining starts before b and ends before c, overlining starts
  // before the field and is not ended. The last mark directly follows the field's closing sign.
  // With the field showing 0, b0 is underlined and 0c overlined.
  giveField(*line(L"####"), L"a%%ub%%O%<\\KyVar Filesize \\f \"%ld%by1\">%%%Uc");
  KyString underlined, overlined;
  const KyDbMText& text = onlyOf<KyDbMText>(comeBack());
  for (const Letter& letter : lettersOf(text)) {
    if (letter.isUnderlined) underlined += letter.character;
    if (letter.isOverlined) overlined += letter.character;
  }
  EXPECT_EQ(wordsOf(text).toUtf8(), "ab0c");
  EXPECT_EQ(underlined.toUtf8() + " " + overlined.toUtf8(), "b0 0c");
}

// What a block with a base point holds is moved on the way, as a copy.
TEST_F(V8Fields, ThoseInABlockStayFields) {
  const KyString code = L"by %<\\KyVar Author \\f \"%tc1\">% here";
  // The base point away from the origin is what forces the contents to be moved.
  const KyDbObjectId stamp = drawing.addBlock(L"Stamp", {1, 2, 0});
  auto single = std::make_unique<KyDbText>(KyGePoint3d(), L"####");
  auto several = std::make_unique<KyDbMText>();
  several->setContents(L"####");
  giveField(*Drawing::write<KyDbText>(drawing.add(std::move(single), stamp)), code);
  giveField(*Drawing::write<KyDbMText>(drawing.add(std::move(several), stamp)), code);
  drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), stamp));
  const auto texts = entitiesOf(onlyOf<KyDbBlockReference>(comeBack()).block());
  ASSERT_EQ(texts.size(), 2u);
  for (const KyDbEntity* text : texts) EXPECT_TRUE(codeOf(*text).endsWith(code)) << codeOf(*text).toUtf8();
}

TEST(FieldMap, CodesAreTakenApart) {
  struct Case {
    const wchar_t* code;
    bool isOne;
    std::vector<KyString> switches;
  };
  // The marks around a code are optional. "%tc1%fn2" comes apart into two switches, while "M/d %y"
  // stays whole despite its percent sign. An unknown option, a missing variable or an opening mark
  // alone is refused.
  const Case cases[] = {{L"%<\\KyVar Filename \\f \"%tc1%fn2\">%", true, {L"%tc1", L"%fn2"}},
                        {L"\\KyVar Filename \\f \"M/d %y\"", true, {L"M/d %y"}},
                        {L"\\KyVar Filename", true, {}},
                        {L"\\KyVar Filename \\g \"x\"", false, {}},
                        {L"\\KyVar", false, {}},
                        {L"%<", false, {}}};
  for (const Case& one : cases) {
    KyString variable;
    std::vector<KyString> switches;
    ASSERT_EQ(MsFieldMap::parseDwgFieldCode(one.code, variable, switches), one.isOne) << KyString(one.code).toUtf8();
    // Holds for refused codes as well: they must leave no switches behind.
    EXPECT_EQ(switches, one.switches);
    EXPECT_TRUE(!one.isOne || variable == L"Filename");
  }
}

TEST(FieldMap, OneThatLacksASectionKnowsNoField) {
  MsFieldMap map;
  KyString code;
  ASSERT_TRUE(map.load());
  // Shows that the map knows Author after the good load, so the same question below fails because
  // of the second load.
  EXPECT_EQ(map.buildDwgFieldCode({L"Author", {}}, code), Status::Ok);
  EXPECT_FALSE(
      map.load("<DGNIO><GlobalFields><Field><KyCode EvalId='x'>A</KyCode><MsAccess>Author</MsAccess></Field>"
               "</GlobalFields><FormatTypes/></DGNIO>"));
  // A failed load must not leave the earlier fields in place.
  EXPECT_EQ(map.buildDwgFieldCode({L"Author", {}}, code), Status::NothingMade);
}
