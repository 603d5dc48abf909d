// What becomes of each element of a model, and in which order the new entities lie.
#include "v8/translate/import_space.h"

#include "core/session/scopes.h"
#include "core/session/session.h"
#include "core/session/trans_context.h"
#include "core/values/xdata_value.h"
#include "data/v8_design.h"
#include "platform/dgn/element/area_fill.h"
#include "platform/dgn/file/attachment.h"
#include "platform/host/runtime/services.h"
#include "tests/support/v8_round_trip.h"
#include "v8/element/application.h"
#include "v8/file/database.h"
#include "v8/reference/reference_attachment.h"

namespace {

// Feeds elements to the import of a single model one at a time, to check what each turns into,
// which fate is reported for it and where its entities lie in the draw order. A test first
// completes the design, then calls begin(), which saves the design, opens the saved file and sets
// up the context and the import. After that convert() hands over one element and leaves the answer
// in the shared fate. drawOrder() ends and closes the space, so it has to be the last step.
constexpr std::uint32_t kLostLevel = 13;

class SpaceImport : public V8RoundTrip {
 protected:
  // Has to run before begin(), because the attachments get into the file only when the design is
  // saved there. The empty site.dgn gives them a file to refer to.
  void attachSites(int count) {
    V8Design().save(path(L"site.dgn"));
    for (int i = 0; i < count; ++i) {
      std::shared_ptr<DgnAttachment> made;
      ASSERT_TRUE(succeeded(
          design.model()->CreateDgnAttachment(made, *DgnDocumentMoniker::CreateFromFileName(L"site.dgn"), {})));
      ASSERT_TRUE(succeeded(made->Write()));
    }
  }
  // The steps build on each other: the file must be open before its model can be taken, the
  // context must know the model before it is activated, and the import needs both the model and
  // the opened block. A failed ASSERT leaves only this method, not the test.
  void begin() {
    design.save(path(L"design.dgn"));
    ASSERT_EQ(file.open(path(L"design.dgn")), Status::Ok);
    MsDgnImportOptions options;
    options.translationOption = referencemode::kUnderlays;
    file.setSettingsRecord(options);
    // Stands in for a level whose import has failed, without the need for a damaged file.
    file.markLevelFailed(kLostLevel);
    model = file.getModels().getAt(HiddenModels::Skipped, 0);
    context.emplace(&drawing.database, &file, TransDirection::Import, model);
    context->activateModel(model);
    space = KyDbOpened<KyDbBlockTableRecord>(drawing.database.modelSpaceId(), OpenMode::Write);
    import.emplace(*model, *space);
  }

  std::unique_ptr<MsElement> wrap(const EditElementHandle& element) {
    std::unique_ptr<MsElement> wrapper = MsElement::createFromElement(element);
    file.registerWrapperTree(*wrapper);
    return wrapper;
  }
  // The flags are added to those that the element already has, so a test can mark a line as
  // deleted and leave the rest as it is.
  EditElementHandle line(DgnLevelId level = 64, std::uint16_t flags = 0) const {
    EditElementHandle line = design.line({0, 0, 0}, {1e4, 0, 0});
    line.GetElementDataP()->level = level;
    line.GetElementDataP()->flags |= flags;
    return line;
  }
  Status convert(MsElement& element, MsWalkSource source = MsWalkSource::File, std::uint64_t place = 0) {
    return import->convertModelElement(element, source, place, fate);
  }
  KyDbObjectId objectOf(const MsElement& element) const {
    KyDbObjectId id;
    EXPECT_TRUE(file.findDwgIdForElement(element.getElementId(), id));
    return id;
  }
  // The block is open for writing during the import, so it is closed before its order is read. The
  // lowest entity comes first in the result.
  std::vector<KyDbObjectId> drawOrder() {
    EXPECT_EQ(import->endSpace(), Status::Ok);
    space.close();
    std::vector<KyDbObjectId> ids;
    for (const KyDbEntity* entity : drawOrderOf(drawing.database.modelSpaceId())) ids.push_back(entity->objectId());
    return ids;
  }

  // Members are destroyed in reverse order, so the import goes before the block, the context and
  // the file that it works with, and the session and its setup go after them.
  V8Design design;
  const MsTransSetupScope setup;
  const MsTransSession session;
  MsDatabase file;
  MsModel* model = nullptr;
  std::optional<MsTransContext> context;
  // Only a placeholder until begin() opens the model space.
  KyDbOpened<KyDbBlockTableRecord> space{Status::Ok};
  std::optional<MsSpaceImport> import;
  MsElementFate fate{};
};

TEST_F(SpaceImport, DecidesWhatIsConvertedNowLaterOrNever) {
  attachSites(2);
  begin();
  EditElementHandle cell = design.cell(L"Tree", {}, {line()});
  // Only the cell itself is on the lost level; the line in it is on level 64, so the cell is still
  // converted.
  cell.GetElementDataP()->level = kLostLevel;
  // Given up with release() in the table, since an element whose fate is Pending is still needed
  // after the call.
  std::unique_ptr<MsElement> waiting = wrap(line());
  // Refers by handle to something that has not been converted here, so the import has to come back
  // to this line later.
  waiting->addXDataItem({xdatacode::kHandle, std::uint64_t{77}});
  const std::unique_ptr<MsElement> elements[] = {wrap(line()), wrap(line(64, DgnElementData::kDeleted)),
                                                 wrap(line(kLostLevel)), wrap(cell),
                                                 MsElement::createForType(dgntype::kNamedGroup, false)};
  ASSERT_EQ(model->getReferenceCount(), 2u);
  MsElement &reference = *model->getReferenceAt(0), &clipped = *model->getReferenceAt(1);
  // A clip element that is not there yet makes the reference wait: it is converted, but its fate
  // is Pending.
  MsReferenceAttachment::cast(&clipped)->setClipElementId(1);

  using enum MsWalkSource;
  using enum MsElementFate;
  // The same reference is passed over when it is read from the file and converted when it comes
  // from the list. The mark in the file is expected for the two elements that are dropped for
  // good, not for those that were converted.
  const struct {
    const char* what;
    MsElement& element;
    MsWalkSource source;
    bool converts, isMarked;
    MsElementFate fate;
  } cases[] = {{"a line", *elements[0], File, true, false, Release},
               {"deleted", *elements[1], File, false, true, Release},
               {"on a lost level", *elements[2], File, false, true, Release},
               {"a cell on a lost level", *elements[3], File, true, false, Release},
               {"a named group", *elements[4], File, false, false, Keep},
               {"a reference, read", reference, File, false, false, Release},
               {"a reference, listed", reference, List, true, false, Release},
               {"a clipped reference", clipped, List, true, false, Pending},
               {"waiting for another", *waiting.release(), File, true, false, Pending}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    // Entities pile up from case to case, so each case compares with the count just before it.
    const std::size_t before = entities().size();
    EXPECT_EQ(convert(one.element, one.source), Status::Ok);
    EXPECT_EQ(entities().size() > before, one.converts);
    EXPECT_EQ(file.isConverted(one.element.getElementId()), one.isMarked);
    EXPECT_EQ(fate, one.fate);
  }
  // The clipped reference and the line that waits for a handle.
  EXPECT_EQ(file.getPendingElementCount(), 2u);
}

TEST_F(SpaceImport, EveryEntityLiesInThePlaceOfItsElement) {
  begin();
  EditElementHandle shape = design.shape({{0, 0, 0}, {1e4, 0, 0}, {0, 1e4, 0}});
  ASSERT_TRUE(IAreaFillPropertiesEdit::AddSolidFill(shape, 3));
  const std::unique_ptr<MsElement> above = wrap(line()), filled = wrap(shape), below = wrap(line());
  // Converted in the order 7, 3, 2, so that the place and not the time of conversion has to
  // decide.
  ASSERT_EQ(convert(*above, MsWalkSource::File, 7), Status::Ok);
  ASSERT_EQ(convert(*filled, MsWalkSource::File, 3), Status::Ok);
  ASSERT_EQ(convert(*below, MsWalkSource::File, 2), Status::Ok);
  const std::vector<KyDbObjectId> drawn = drawOrder();
  // One entity for each line and two for the filled shape, its fill and its outline. Both must lie
  // between the lines.
  ASSERT_EQ(drawn.size(), 4u);
  EXPECT_EQ(drawn.front(), objectOf(*below));
  EXPECT_EQ(drawn.back(), objectOf(*above));
}

TEST_F(SpaceImport, TheModelsDrawOrderPlacesReferencesAroundItsOwnElements) {
  attachSites(3);
  begin();
  const std::unique_ptr<MsElement> own = wrap(line()), raster = wrap(line());
  raster->setType(dgntype::kRasterReference);  // which no element of a file comes with
  std::vector<MsReferenceAttachment*> references;
  for (std::uint32_t i = 0; i < model->getReferenceCount(); ++i)
    references.push_back(MsReferenceAttachment::cast(model->getReferenceAt(i)));
  ASSERT_EQ(references.size(), 3u);
  const auto [above, below, lowest] = std::tuple(references[0], references[1], references[2]);
  auto order = std::make_unique<MsApplication>();
  order->setKind(MsApplication::kDrawOrder);
  order->setSubKind(MsApplication::kRastersFirst);
  // The id 0 stands for the model's own elements. The order thus reads: below at place 0, own
  // elements at 1, above at 2.
  for (int place = 0; std::uint64_t id : {below->getElementId(), std::uint64_t{0}, above->getElementId()})
    order->insertOrderEntry(id, place++);
  model->addReference(std::move(order));
  // The ordinal decides between references that share a place, and a high one puts this reference
  // over the lowest.
  below->setAttachmentOrdinal(9);  // the lowest has no place in the order, so these two share one

  // Converted nearly from top to bottom, so the expected order cannot come about by chance.
  for (MsElement* element : std::initializer_list<MsElement*>{above, below, lowest, own.get(), raster.get()})
    ASSERT_EQ(convert(*element, MsWalkSource::List), Status::Ok);
  EXPECT_EQ(drawOrder(),
            (std::vector{objectOf(*raster), objectOf(*lowest), objectOf(*below), objectOf(*own), objectOf(*above)}));
}

TEST_F(SpaceImport, StopsBeforeConvertingAtTheElementLimitOrWhenTheUserAsksTo) {
  begin();
  const std::unique_ptr<MsElement> element = wrap(line());
  setImportElementLimit(5);
  file.setPostedCount(6);
  EXPECT_EQ(convert(*element), Status::LimitReached);
  // The count of 6 stays as it is, so 0 must mean that there is no limit. It also leaves the
  // user's break as the only reason for the next refusal.
  setImportElementLimit(0);
  hostServices().setUserBreak(1);
  EXPECT_EQ(convert(*element), Status::LimitReached);
  EXPECT_TRUE(entities().empty());
  hostServices().setUserBreak(0);
  EXPECT_EQ(convert(*element), Status::Ok);
}

}  // namespace
