/*
 * Carries embedded OLE objects between drawings and designs and compares their storages byte for
 * byte. One test exports a frame, writes and reads a design file and imports the cell again;
 * another starts from a design with numbered storages and goes through a drawing. Both put the
 * storages into the design before writing the file, and both rebuild the expected storage with the
 * helper that made the original.
 */
#include "platform/host/entities/db_ole.h"
#include "platform/system/ole.h"
#include "tests/support/geometry.h"
#include "tests/support/v7_conversion.h"
#include "tests/support/v7_export.h"
#include "v7/annotation/text.h"
#include "v7/cells/cell.h"

namespace {

// The content depends on the size alone, so a second call with the same size gives the storage to
// compare with.
std::shared_ptr<IStorage> worksheet(std::size_t size) {
  auto storage = IStorage::create();
  storage->setClassId(makeClassId(0x00020820, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}));
  Bytes cells(size);
  for (std::size_t i = 0; i < cells.size(); ++i) cells[i] = static_cast<std::uint8_t>(i * i);
  storage->createStream(L"Workbook")->setBytes(cells);
  storage->createStorage(L"Inner")->createStream(L"Notes")->setBytes({1, 2, 3});
  return storage;
}

Bytes bytesOf(const IStorage& storage) {
  Bytes bytes;
  EXPECT_TRUE(storage.toBytes(bytes));
  return bytes;
}

// GoogleTest wants one fixture class per suite, and the test through a whole drawing builds on
// V7Export rather than V7Conversion, hence a second suite.
class V7OleFrames : public V7Export {};

class V7OleFrame : public V7Conversion {
 protected:
  static KyDbOpened<KyDbOle2Frame> addFrame(Drawing& drawing, bool withObject) {
    auto made = std::make_unique<KyDbOle2Frame>();
    // The corners run upper left, upper right, lower left, lower right, so the frame is 6 wide and
    // 3 high.
    EXPECT_EQ(made->setPosition({{10, 8, 0}, {16, 8, 0}, {10, 5, 0}, {16, 5, 0}}), Status::Ok);
    EXPECT_EQ(made->setColorIndex(3), Status::Ok);
    EXPECT_EQ(made->setLineWeight(25), Status::Ok);
    auto frame = Drawing::write<KyDbOle2Frame>(drawing.add(std::move(made)));
    if (!withObject) return frame;
    COleClientItem item;
    EXPECT_TRUE(item.setStorage(*worksheet(5000)));
    EXPECT_EQ(frame->setOleClientItem(item), Status::Ok);
    return frame;
  }
};

}  // namespace

TEST_F(V7OleFrame, ObjectsComeBackByteForByteWhereTheyWere) {
  for (bool is3D : {false, true}) {
    useFile(is3D, {70000, -30, 5});
    {
      // Source and frame end with this block, before the file is written, so the write can't lean
      // on the open drawing.
      Drawing source;
      const auto frame = addFrame(source, true);
      for (int number : {1, 2}) {
        std::unique_ptr<MsV7Element> cell = exported(*frame);
        ASSERT_TRUE(cell);
        EXPECT_EQ(static_cast<const MsV7Cell&>(*cell).getGraphicGroup(), number);
        file().model().appendElement(std::move(cell), MsV7Model::Ids::Keep);
      }
    }
    ASSERT_EQ(file().writeOleStorageToDesign(), Status::Ok);
    ASSERT_EQ(file().writeFile(path(L"frames.dgn")), Status::Ok);

    useFile(is3D);
    ASSERT_EQ(file().readFile(path(L"frames.dgn")), Status::Ok);
    MsV7Element* cell = nullptr;
    for (std::size_t i = 0; !cell; ++i) {
      MsV7Element* element = file().model().getElementAt(i);
      if (element->getType() == v7::type::kCell) cell = element;
    }
    auto frame = imported<KyDbOle2Frame>(*cell);
    const KyDbOleRectangle& place = frame->position();
    EXPECT_TRUE(isNear(place.upperLeft, {10, 8, 0}, 1e-2));
    EXPECT_TRUE(isNear(place.lowerRight, {16, 5, 0}, 1e-2));
    ASSERT_TRUE(frame->getOleClientItem());
    EXPECT_EQ(bytesOf(*frame->getOleClientItem()->storage()), bytesOf(*worksheet(5000)));
  }
}

TEST_F(V7OleFrames, ObjectsOfADesignPassThroughADrawing) {
  {
    MsV7Database made;
    made.addElement(std::make_unique<MsV7DgnFileHeader>());
    // The number also sets the size of the workbook stream, 1000 or 2000 bytes, so swapped
    // storages would show in the comparison.
    for (std::uint16_t number : {1, 2}) {
      ASSERT_EQ(made.createOleStorageName(number, *worksheet(1000 * number)), Status::Ok);
      auto cell = std::make_unique<MsV7Cell2D>();
      cell->setOleItem(number);
      cell->setLevel(7);
      cell->addChild(MsV7Text::create(false));
      made.model().appendElement(std::move(cell), MsV7Model::Ids::Keep);
    }
    ASSERT_EQ(made.writeOleStorageToDesign(), Status::Ok);
    ASSERT_EQ(made.writeFile(path(L"made.dgn")), Status::Ok);
  }
  ASSERT_EQ(importFile(path(L"made.dgn"), drawing), Status::Ok);
  ASSERT_EQ(entities().size(), 2u);
  ASSERT_EQ(exportDrawing(), Status::Ok);
  for (const MsV7Element* cell : elements(v7::type::kCell)) EXPECT_EQ(cell->getLevel(), 7);
  for (std::uint16_t number : {1, 2}) {
    COleClientItem item;
    ASSERT_EQ(design->loadOleItem(number, item), Status::Ok);
    EXPECT_EQ(bytesOf(*item.storage()), bytesOf(*worksheet(1000 * number)));
  }
}

TEST_F(V7OleFrame, AnEmptyFrameIsLeftOut) {
  Drawing source;
  // The temporary handle lives to the end of the expression, so the frame stays open during the
  // export; without an object the result is null.
  EXPECT_FALSE(exported(*addFrame(source, false)));
}
