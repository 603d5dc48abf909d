// Embedded OLE objects travel through a design file in pieces.
#include "platform/system/ole.h"
#include "tests/support/host_fixture.h"
#include "v7/element/application.h"
#include "v7/file/database.h"

namespace {

class V7Ole : public HostFixture {
 protected:
  // An object with a single stream of equal bytes, whose length decides how many pieces it takes.
  std::shared_ptr<IStorage> object(std::size_t size) {
    auto storage = IStorage::create();
    storage->createStream(L"CONTENTS")->setBytes(Bytes(size, 0x5A));
    return storage;
  }
};

}  // namespace

TEST_F(V7Ole, ObjectsComeBackByTheirNumbers) {
  std::uint16_t first = 0, second = 0;
  {
    // The writing database ends with this block, so whatever the second one finds below can only
    // come from the file.
    MsV7Database file;
    file.addElement(std::make_unique<MsV7DgnFileHeader>());
    ASSERT_EQ(file.writeOleStorageToDesign(), Status::Ok);
    EXPECT_EQ(file.model().getElementCount(), 1u) << "a design without objects holds nothing for them";
    const auto large = object(70000), refused = object(1);
    // Objects of this class are stored like others and get a number. They are refused only when
    // they are loaded.
    refused->setClassId(makeClassId(0x7AABBB95, 0x79BE, 0x4C0F, {0x80, 0x24, 0xEB, 0x6A, 0xF2, 0x71, 0x23, 0x1C}));
    ASSERT_EQ(file.createOleStorageName(first, *large), Status::Ok);
    ASSERT_EQ(file.createOleStorageName(second, *refused), Status::Ok);
    ASSERT_EQ(file.writeOleStorageToDesign(), Status::Ok);
    // 70000 / 1468 is 47 with a remainder, so the large object alone needs at least 48 pieces of
    // 1468 bytes.
    EXPECT_GT(file.model().getElementCount(), 70000u / 1468u);
    ASSERT_EQ(file.writeFile(path(L"a.dgn")), Status::Ok);
  }
  EXPECT_EQ(first, 1);
  EXPECT_EQ(second, 2);

  MsV7Database file;
  ASSERT_EQ(file.readFile(path(L"a.dgn")), Status::Ok);
  COleClientItem item;
  // Only 1 and 2 were given out, and a number without an object is told apart from an object that
  // is refused.
  EXPECT_EQ(file.loadOleItem(3, item), Status::InvalidInput);
  EXPECT_EQ(file.loadOleItem(second, item), Status::RefusedOleClass);
  // A refusal must leave the item empty, so that no caller gets at the object in spite of the
  // status.
  EXPECT_EQ(item.storage(), nullptr);
  ASSERT_EQ(file.loadOleItem(first, item), Status::Ok);
  EXPECT_EQ(item.storage()->openStream(L"CONTENTS")->bytes(), Bytes(70000, 0x5A));
}

TEST_F(V7Ole, PiecesThatMakeNoCompoundFileHoldNoObject) {
  MsV7Database file;
  auto piece = std::make_unique<MsV7ApplicationInfo>(MsV7ApplicationInfo::kStorage, MsV7ApplicationInfo::Part::Data);
  // The piece has the full length and its part is Data, so it is found and collected. It fails
  // only because its bytes do not form a compound file, which counts as no object at all.
  piece->setData(Bytes(1468, 1));
  file.addElement(std::move(piece));
  COleClientItem item;
  EXPECT_EQ(file.loadOleItem(1, item), Status::MissingObject);
}
