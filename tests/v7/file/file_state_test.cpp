// What a design file knows during a conversion: elements by id, names, styles.
#include "core/session/trans_context.h"
#include "data/drawing.h"
#include "tests/support/host_fixture.h"
#include "v7/file/database.h"
#include "v7/geometry/line.h"

namespace {

using Side = MsV7Database::NameSide;

class V7FileState : public HostFixture {
 protected:
  // The two lines serve only as carriers of ids. A parent of 0 means that the outer element has no
  // id at all.
  void recordParent(std::uint32_t component, std::uint32_t parent) {
    MsV7Line2D inner, outer;
    inner.setLinkage7D2F(MsV7IdState::Stored, component);
    if (parent) outer.setLinkage7D2F(MsV7IdState::Stored, parent);
    file.recordComponentParent(inner, outer);
  }

  MsV7Database file;
  Drawing drawing;
};

}  // namespace

TEST_F(V7FileState, ComponentsLeadToTheirOutermostParent) {
  recordParent(1, 2);
  recordParent(2, 3);
  recordParent(5, 5);  // copied cells repeat their ids
  recordParent(7, 8);
  recordParent(8, 7);
  recordParent(9, 0);
  std::uint32_t id = 0;
  // From 1 the way goes over 2 to 3. A loop must end as well: 5 leads to itself, and 7 stops at 8
  // before it would come round to 7 again.
  for (auto [component, outermost] : {std::pair(1u, 3u), {2u, 3u}, {5u, 5u}, {7u, 8u}}) {
    EXPECT_TRUE(file.resolveIdChain(component, id));
    EXPECT_EQ(id, outermost) << component;
  }
  // 3 is known only as a parent, and 9 was recorded with a parent that has no id, so neither leads
  // anywhere.
  EXPECT_FALSE(file.resolveIdChain(3, id));
  EXPECT_FALSE(file.resolveIdChain(9, id));
}

TEST_F(V7FileState, NamesAreLegalAndNewOnTheirSide) {
  EXPECT_EQ(file.makeV7Name(L"my-cel", Side::V7), L"MY_CEL");
  // The blank turns into an underscore, which gives MY_CEL, a name handed out one line above. As
  // six characters are already full, the last one is dropped to make the name new.
  EXPECT_EQ(file.makeV7Name(L"MY CEL", Side::V7), L"MY_CE");  // full names lose a character before they get a number
  EXPECT_EQ(file.makeViewName(L"a b", Side::V7), L"A B");
  EXPECT_EQ(file.makeUcsName(L"a b", Side::V7), L"A_B");
  EXPECT_EQ(file.makeLayerName(L" a/b ", Side::Host), L"a b");
  EXPECT_EQ(file.makeLayerName(L" a/b ", Side::V7), L" a/b ");
  EXPECT_EQ(file.makeMLineStyleName(L"a+b.c", Side::Host), L"a b c");
  EXPECT_EQ(file.makeTextStyleName(L"x", Side::V7), L"");
  EXPECT_EQ(file.makeReferenceName(L"a:b"), L"a:b");

  const KyDbObjectId block = drawing.addBlock(L"Door");
  ASSERT_FALSE(block.isNull());
  // Makes the names in the drawing known as taken. The comparison ignores case, so the block Door
  // forces DOOR to become DOOR$1 below.
  ASSERT_EQ(file.collectDwgSymbolNames(drawing.database), Status::Ok);
  EXPECT_EQ(file.makeV7Name(L"DOOR", Side::Host), L"DOOR$1");
  EXPECT_EQ(file.makeV7Name(L"SOCKET", Side::Host), L"SOCKET");
  EXPECT_EQ(file.makeV7Name(L"SOCKET", Side::Host), L"SOCKET$1") << "which the way back keeps whole";
  EXPECT_EQ(file.makeTextStyleName(L"Standard", Side::Host), L"Standard") << "every drawing has it already";
  EXPECT_FALSE(file.getStandardTextStyleId().isNull());
  EXPECT_EQ(file.getDimStyleId(), drawing.database.dimstyle());
}

TEST_F(V7FileState, FontsGetTextStylesByDirection) {
  KyDbObjectId level, upright, known;
  // Text styles are made in the drawing of the running conversion, and without a context there is
  // none. The context in the next line has to exist before the calls that succeed.
  EXPECT_EQ(file.createTextStyleForFont(3, false, level), Status::Busy);
  MsTransContext context(&drawing.database, &file, TransDirection::Import, file.getActiveModel());
  ASSERT_EQ(file.createTextStyleForFont(3, false, level), Status::Ok);
  ASSERT_EQ(file.createTextStyleForFont(3, true, upright), Status::Ok);
  EXPECT_TRUE(file.findTextStyleForFont(3, true, known));
  EXPECT_EQ(known, upright);
  EXPECT_FALSE(file.findTextStyleForFont(4, true, known));
  const auto *first = kydbPeek<KyDbTextStyleTableRecord>(level), *second = kydbPeek<KyDbTextStyleTableRecord>(upright);
  EXPECT_EQ(first->name(), L"dgn003");
  // Both directions use the same font file, but a style has one direction, so the vertical one is
  // a record of its own under a name of its own.
  EXPECT_EQ(second->name(), L"dgn0031");
  EXPECT_EQ(second->fileName(), L"dgn003.shx");
  EXPECT_TRUE(second->isVertical());
}

TEST_F(V7FileState, NewNameKeysLieBelowThoseOfTheFile) {
  EXPECT_EQ(file.allocateNameMapKey(L"a"), 0xFFFFFFFF);
  auto names = std::make_unique<MsV7NameMaps>();
  ASSERT_TRUE(names->addName(100, L"b"));
  MsV7NameMaps& listed = *file.addElement(std::move(names));
  // Keys are given out downwards: one below the lowest key of the map, 100, gives 99. Without a
  // map in the file they start at the top, as with the first name.
  EXPECT_EQ(file.allocateNameMapKey(L"c"), 99u);
  KyString name;
  // The new name is put into the map that the file already has, so it is found there as well as
  // through the line style lookup.
  EXPECT_TRUE(listed.findName(99, name));
  EXPECT_TRUE(file.getLineStyleName(99, name));
  EXPECT_EQ(name, L"c");
}
