// Wrappers and elements of the library, without a conversion.
#include "core/values/byte_stream.h"
#include "data/v8_design.h"
#include "platform/dgn/base/failures.h"
#include "platform/dgn/element/cells.h"
#include "platform/dgn/views/coordinate_systems.h"
#include "tests/support/host_fixture.h"
#include "v8/element/application.h"
#include "v8/element/element_source.h"
#include "v8/element/graphic_element.h"
#include "v8/element/linkage.h"
#include "v8/element/xdata.h"
#include "v8/file/database.h"

namespace {

using Body = std::vector<std::uint8_t>;

class Wrappers : public HostFixture {
 protected:
  // Each line spans 100 in x from its start, which the range checks rely on.
  EditElementHandle line(double from = 0) const { return design.line({from, 0, 0}, {from + 100, 50, 0}); }
  EditElementHandle unknown(std::uint16_t type) const {
    EditElementHandle element;
    Handler::CreateElement(element, type, false, design.model());
    return element;
  }
  // Passes the status of the wrapper's own append through, so tests can see refusals as well as
  // successes.
  static Status append(EditElementHandle& element, std::uint16_t id, const Body& bytes) {
    MsByteStream body(MsByteStream::Read, bytes);
    return MsElement::appendUserDataLinkage(element, id, body);
  }
  V8Design design;
};

// The container of type 18 gets no wrapper, so its inner line moves up to the chain. The line
// without the graphic flag is left out, which leaves two children: the inner line and the nested
// chain.
TEST_F(Wrappers, ComponentsOfAContainerWithoutWrapperBecomeDirectChildren) {
  EditElementHandle container = unknown(18), inner = line(100), hidden = line(900);
  ASSERT_EQ(Handler::AddChildElement(container, inner), DgnLibraryStatus::Ok);
  hidden.GetElementDataP()->flags &= ~DgnElementData::kGraphic;
  EditElementHandle chain = design.chain(false, {container, hidden, design.chain(false, {line(200), line(300)})});
  design.add(chain);

  const auto wrapper = MsElement::createFromElement(chain);
  ASSERT_TRUE(wrapper);
  ASSERT_EQ(wrapper->getChildCount(), 2u);
  EXPECT_EQ(wrapper->getChild(0)->getDgnElementId(), inner.GetElementId());
  EXPECT_TRUE(wrapper->getChild(1)->isComplexHeader());
  // Components are counted through all levels: the inner line, the nested chain and its two lines.
  EXPECT_EQ(wrapper->getComponentCount(), 4u);
  MsGrElement& graphic = *MsGrElement::cast(wrapper.get());
  graphic.getRange();
  EXPECT_EQ(graphic.range().low[0], 100);
  // The lines start at 100, 200 and 300 and the last ends at 400, so the extent is 300. The hidden
  // line at 900 would have stretched it to 900.
  EXPECT_EQ(graphic.getRangeExtentX(), 300);
}

TEST_F(Wrappers, AChildThatCannotBeBuiltCostsOnlyItselfAndTheOthersLearnTheirIds) {
  const auto chain = MsElement::createFromElement(design.chain(false, {line(0), line(100), line(200)}));
  // Releasing hands over ownership, so the lines can be added back with a child that cannot be
  // built behind each of them.
  MsElements lines = chain->releaseChildren();
  for (auto& child : lines) {
    chain->addChild(std::move(child));
    chain->addChild(std::make_unique<MsFrammeEle>());
  }
  EditElementHandle written;
  ASSERT_EQ(chain->buildElement(written, *design.model()), Status::Ok);
  design.add(written);
  // Ids are recorded after the chain has been added to the design, and are compared with those the
  // written components carry then.
  chain->recordWrittenIds(written);

  std::size_t index = 0;
  for (const ElementHandle component : ChildElemIter(written)) {
    EXPECT_EQ(chain->getChild(index++)->getDgnElementId(), component.GetElementId());
    // The children that were not built keep the id 0 and still hold their places. Matching by bare
    // position would give the second line's id to the first of them.
    EXPECT_EQ(chain->getChild(index++)->getDgnElementId(), 0u);
  }
  EXPECT_EQ(index, 6u);
}

TEST_F(Wrappers, AHeaderIsReadAsItStandsInAFile) {
  DgnElementData data;
  data.type = dgntype::kLine;
  data.flags = DgnElementData::kGraphic | DgnElementData::kComponent | DgnElementData::kDeleted;
  data.level = 7;
  // Wider than 32 bits, so a reader that keeps just the lower half of the id fails.
  data.id = 0x123456789A;
  data.display.properties = DgnDisplayHeader::k3d;
  const Body bytes(data.bytes().begin(), data.bytes().end());
  MsByteStream stream(MsByteStream::Read, bytes);
  const auto line = MsElement::createForType(dgntype::kLine, false);
  ASSERT_EQ(line->readHeader(stream), Status::Ok);
  EXPECT_EQ(line->getLevelId(), 7u);
  EXPECT_EQ(line->getElementId(), 0x123456789Au);
  EXPECT_TRUE(line->isGraphic() && line->isComponent() && line->getHeaderFlag31() && !line->isComplexHeader());
  EXPECT_TRUE(MsGrElement::cast(line.get())->is3d());

  // A header cut to 31 bytes must end in a status, not in a read past the data.
  MsByteStream cut(MsByteStream::Read, Body(bytes.begin(), bytes.begin() + 31));
  EXPECT_EQ(MsFrammeEle().readHeader(cut), Status::EndOfStream);
}

TEST_F(Wrappers, ChildrenAreRemovedByTheirIdOrAsTheyAre) {
  const auto chain = MsElement::createForType(dgntype::kComplexChain, false);
  for (std::uint64_t id : {5, 6, 6, 7}) {
    auto child = std::make_unique<MsFrammeEle>();
    child->setElementId(id);
    chain->addChild(std::move(child));
  }
  const MsElement* second = chain->getChild(2);
  // Of two children with the same id the first goes, and the one from index 2 moves up to index 1.
  EXPECT_TRUE(chain->removeChildById(6));
  EXPECT_EQ(chain->getChild(1), second);
  // Removal by reference goes by identity, not by id. Afterwards no 6 is left, and the chain is
  // not a child of itself, so both further calls answer false.
  EXPECT_TRUE(chain->removeChild(*second));
  EXPECT_FALSE(chain->removeChildById(6));
  EXPECT_FALSE(chain->removeChild(*chain));
  ASSERT_EQ(chain->getChildCount(), 2u);
  EXPECT_EQ(chain->getChild(1)->getElementId(), 7u);
}

TEST_F(Wrappers, LongLinkagesTakeTheScaledHead) {
  // In short linkages the low byte counts the words behind the head: 504 bytes and the id make
  // 253, 0xFD. In long ones it is scaled by a power of two and counts the head too: 0x5180 is 0x80
  // * 2 = 256 words, or 512 bytes, of which 508 are body. The body is padded to fit.
  const struct {
    std::size_t written;
    std::uint16_t head;
    std::size_t read;
  } cases[] = {{1, 0x1002, 2}, {504, 0x10FD, 504}, {505, 0x5180, 508}, {1016, 0x5280, 1020}, {65530, 0x5880, 65532}};
  for (const auto& one : cases) {
    EditElementHandle element = line();
    ASSERT_EQ(append(element, 7, Body(one.written, 0xAB)), Status::Ok);
    const DgnLinkage linkage = *element.BeginElementLinkages();
    EXPECT_EQ(linkage.head, one.head);
    EXPECT_EQ(linkage.body.size(), one.read);
  }
  EditElementHandle element = line();
  // The limit holds for the bytes handed in: 65530 pass and are padded to 65532, but 65532 are
  // refused, as is an empty body.
  EXPECT_EQ(append(element, 7, Body(65532)), Status::InvalidInput);
  EXPECT_EQ(append(element, 7, {}), Status::InvalidInput);
  // Makes the library's own call fail, to see that its failure is passed on as a status of its
  // own.
  failDgnCall(DgnCall::AppendElementLinkage);
  EXPECT_EQ(append(element, 7, {1}), Status::LinkageRefused);
}

TEST_F(Wrappers, TaggedRecordsAreReadAsTheyStandAndNeverPastTheirLinkage) {
  // Each record has 8 bytes before its data, so 4 + 16 + 12 + 10 + 10 = 52. The application number
  // has its high byte first, while the last value has its low byte first: 0xFE, 0xFF is -2. The
  // unknown code still counts as an item.
  const Body records{52,   0, 0, 0,                                                     // the total
                     0xE9, 3, 8, 0, 0, 0, 0, 0, 0,    0,    0,    0,    0, 0, 4, 0xD2,  // application 1234
                     0xE8, 3, 4, 0, 0, 0, 0, 0, 0xFF, 0xFD, 0xA9, 0x03,                 // a wide text
                     0x1A, 4, 2, 0, 0, 0, 0, 0, 9,    9,                                // an unknown code
                     0x2E, 4, 2, 0, 0, 0, 0, 0, 0xFE, 0xFF};
  EditElementHandle element = line();
  ASSERT_EQ(append(element, dgnlinkage::kTaggedData, records), Status::Ok);
  const auto wrapper = MsElement::createFromElement(element);
  ASSERT_EQ(wrapper->getXDataItems().size(), 4u);
  EXPECT_EQ(std::get<std::uint64_t>(wrapper->getXDataItems()[0].value), 1234u);
  EXPECT_EQ(std::get<KyString>(wrapper->getXDataItems()[1].value), L"\u03A9");
  EXPECT_EQ(std::get<std::int16_t>(wrapper->getXDataItems()[3].value), -2);

  EditElementHandle cut = line();
  // The total still says 52 but two bytes are gone, so the last record would reach past the
  // linkage.
  ASSERT_EQ(append(cut, dgnlinkage::kTaggedData, Body(records.begin(), records.end() - 2)), Status::Ok);
  EXPECT_EQ(MsApplication().readUserDataLinkages(cut), Status::EndOfStream);
}

TEST_F(Wrappers, CodedStringsKeepEveryCharacter) {
  for (const KyString text : {L"", L"BRICK", L"Ziegel \u00E4\u03A9"}) {
    MsByteStream stream(MsByteStream::ReadWrite);
    ASSERT_EQ(writeCodedString(stream, text, 38), Status::Ok);
    stream.seek(0);
    // Filled beforehand so that reading an empty string has to clear it. Nothing may remain in the
    // stream either, or whatever follows a string would be read from the wrong place.
    KyString read = L"stale";
    std::uint32_t code = 0;
    ASSERT_EQ(readCodedString(stream, read, code), Status::Ok);
    EXPECT_EQ(read, text);
    EXPECT_EQ(code, 38u);
    EXPECT_EQ(stream.remaining(), 0u);
  }
}

TEST_F(Wrappers, ManyRootsAndTheLinkageBehindThemComeBackWhole) {
  MsAttrDependencyMgr written;
  std::vector<MsAttrDepGenericEntryIDValue> roots(20);
  for (std::uint8_t i = 0; i < roots.size(); ++i) {
    roots[i] = {.assocType = 3, .assocKey = i, .assocElementId = 1000u + i, .assocPointIndex = i};
    // Sevenths have no exact binary form, so the equality check below fails if the parameter loses
    // any precision on its way.
    roots[i].setParameter(i / 7.0);
    ASSERT_TRUE(written.addGenericRoot(roots[i], 1));
  }
  written.setDimCellRoot(5, MsAttrDependencyMgr::kProxyCell);
  // The second call replaces the first, so 77 is the id to be found.
  written.setDimCellRoot(77, MsAttrDependencyMgr::kProxyCell);
  EditElementHandle element = unknown(dgntype::kApplication);
  ASSERT_EQ(written.writeAll(element), Status::Ok);

  MsApplication wrapper;
  ASSERT_EQ(wrapper.readUserDataLinkages(element), Status::Ok);
  const MsAttrDependencyBase* generic = wrapper.getDependencies().findGenericByAppValue(1);
  ASSERT_TRUE(generic);
  ASSERT_EQ(generic->getRootCount(), roots.size());
  for (std::size_t i = 0; i < roots.size(); ++i) EXPECT_EQ(*generic->getRoot(i), roots[i]);
  std::uint64_t cell = 0;
  EXPECT_TRUE(wrapper.getDependencies().getDimCellElementId(cell));
  EXPECT_EQ(cell, 77u);
}

TEST(Dependencies, TheApplicationTellsTheFormOfTheRoots) {
  // With 16 bytes of roots, the count at which a row runs out shows the size of one root. For
  // 10002 with 0x1100 one fits and two do not, so a root takes more than 8 bytes; with 0x0100 two
  // fit.
  const struct {
    std::uint16_t application, value, rootData, count;
    Status status;
    int roots;  // -1: no dependency
  } cases[] = {
      {10001, 0, 0, 2, Status::Ok, -1},     {10000, 5, 0, 2, Status::Ok, 0},
      {10000, 4, 0, 2, Status::Ok, 2},      {10000, 1, 0, 1, Status::EndOfStream, -1},
      {10002, 0, 0x1100, 1, Status::Ok, 1}, {10002, 0, 0x1100, 2, Status::EndOfStream, -1},
      {10002, 0, 0x0100, 2, Status::Ok, 2}, {10003, 7, 0, 1000, Status::EndOfStream, -1},
      {48900, 5, 0, 2, Status::Ok, 0},
  };
  for (const auto& one : cases) {
    const std::uint16_t words[12] = {one.application, one.value, one.rootData, one.count};  // and 16 bytes of roots
    MsByteStream body(MsByteStream::Read, {reinterpret_cast<const std::uint8_t*>(words), sizeof words});
    MsAttrDependencyMgr dependencies;
    EXPECT_EQ(dependencies.parse(body), one.status) << one.application;
    const MsAttrDependencyBase* first = dependencies.getAt(0);
    // -1 keeps a missing dependency apart from one that was read but has no roots.
    EXPECT_EQ(first ? static_cast<int>(first->getRootCount()) : -1, one.roots) << one.application;
  }
}

TEST(OrderElement, KeepsItsEntriesSortedAndEqualOnesInTheOrderOfRecording) {
  MsApplication order;
  // An entry goes behind those of equal position: 0 comes after 11, both at 5. The id 0 is
  // recorded like the others.
  for (const auto& [id, position] : {std::pair{11, 5}, {12, 2}, {0, 5}, {13, 9}}) order.insertOrderEntry(id, position);
  EXPECT_EQ(order.getOrderEntries(), (std::vector<MsApplication::OrderEntry>{{12, 2}, {11, 5}, {0, 5}, {13, 9}}));
}

TEST_F(Wrappers, TheSourceGoesOnBehindAnElementWithoutWrapper) {
  auto system = IACSManager::CreateACS();
  system->SetName(L"Site");
  ASSERT_EQ(IACSManager::SaveACS(*system, design.model()), DgnLibraryStatus::Ok);
  design.add(unknown(18));
  const DgnElementId last = design.add(line());
  design.save(path(L"design.dgn"));
  MsDatabase file;
  ASSERT_EQ(file.open(path(L"design.dgn")), Status::Ok);

  MsElementSource source;
  source.start(file, *file.getModels().getAt(HiddenModels::Included, 0)->getDgnModel());
  std::uint64_t place = 99;
  const auto first = source.next(place);
  EXPECT_TRUE(place == 0 && first->getType() == dgntype::kGroupData);
  // No wrapper is not the end: the place still advances to 1 and the source goes on. A loop over
  // it must therefore ask isAtEnd instead of stopping at null.
  EXPECT_FALSE(source.next(place));
  EXPECT_TRUE(place == 1 && !source.isAtEnd());
  const auto third = source.next(place);
  EXPECT_EQ(place, 2u);
  // The file can find the wrapper by the element's id, and gets the very object that next
  // returned.
  EXPECT_EQ(file.findElement(file.findDependencyTarget(last)), third.get());
  EXPECT_TRUE(source.isAtEnd());
}

}  // namespace
