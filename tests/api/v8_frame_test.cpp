// V8 files at the entries that look into a design: the filer, the scanner, the list of references.
#include "api/database_list.h"
#include "data/v8_design.h"
#include "platform/dgn/element/raster.h"
#include "platform/dgn/element/tags.h"
#include "platform/dgn/file/attachment.h"
#include "platform/host/runtime/services.h"
#include "platform/system/system.h"
#include "tests/support/own_support_folder.h"
#include "tests/support/rich_drawing.h"
#include "tests/support/v8_round_trip.h"

namespace {

// Separate bits that a test joins to write. With kRead alone, DGNChangeRefFilePaths refuses.
constexpr std::uint32_t kRead = 0x80000000, kWrite = 0x40000000;

// Builds a design in memory, saves it as plan.dgn and looks into it through the entries that a
// host calls. Tests change design first and then call open or findings, which save it anew, so
// what an entry changes in the file stays out of the design in memory. One file is open at a time
// through open, and the fixture closes it.
class V8Frame : public V8RoundTrip {
 protected:
  ~V8Frame() override { (void)DGNCloseFile(m_file); }
  // The handle of an earlier call is closed first and must not be used any more. Since the design
  // is saved over plan.dgn each time, changes made through that handle are gone, and each call
  // starts from the design in memory.
  DgnFileHandle open(std::uint32_t access = kRead) {
    (void)DGNCloseFile(m_file);
    design.save(plan);
    return m_file = DGNLoadFile(plan, {}, access, 1);
  }
  // Returned so that a test can set more on it, such as its scale or model, before the design is
  // saved.
  std::shared_ptr<DgnAttachment> attach(const KyString& file) const {
    std::shared_ptr<DgnAttachment> attachment;
    EXPECT_EQ(design.model()->CreateDgnAttachment(attachment, *DgnDocumentMoniker::CreateFromFileName(file), {}),
              DgnLibraryStatus::Ok);
    EXPECT_EQ(attachment->Write(), DgnLibraryStatus::Ok);
    return attachment;
  }
  // The definition is looked for in the set Room of the design's file, so a test adds that set
  // first. A deleted tag is marked before it is added and so gets into the file as a deleted
  // element.
  void addTag(const ElementHandle& target, const KyString& name, const DgnTagValue& value, bool deleted = false) {
    auto data = ITagCreateData::Create(name, L"Room", *DgnTextStyle::GetSettings(design.file()), design.file());
    data->SetAttributeValue(value);
    EditElementHandle tag;
    ASSERT_EQ(TagElementHandler::Create(tag, *data, design.model(), false, {}, {}, &target), DgnLibraryStatus::Ok);
    if (deleted) tag.GetElementDataP()->flags |= DgnElementData::kDeleted;
    design.add(tag);
  }
  // Saves first, so the scan sees what the test has added so far. An empty name asks for the
  // default model.
  std::uint32_t findings(const KyString& model = {}) {
    design.save(plan);
    std::uint32_t found = 0;
    EXPECT_EQ(DGNScanDgn(plan, nullptr, model, 1, found), Status::Ok);
    return found;
  }

  V8Design design;
  const KyString plan = path(L"plan.dgn");

 private:
  DgnFileHandle m_file = nullptr;
};

}  // namespace

TEST_F(V8Frame, TheFilerHandsOverAnElementWithItsTagsAndLinks) {
  design.addLevel(7, L"Walls");
  const DgnTagDefinition definitions[] = {{L"Name", 0, {}, {DgnTagValue::kText, {}}},
                                          {L"Area", 0, {}, {DgnTagValue::kDouble, {}}}};
  EditElementHandle set, unknown;
  ASSERT_EQ(TagSetHandler::Create(set, definitions, L"Room", design.file()), DgnLibraryStatus::Ok);
  design.add(set);
  // An element of type 19 that the filer has nothing to make of. It stands before the wall, and
  // the first batch below has to be the wall all the same.
  ASSERT_EQ(Handler::CreateElement(unknown, 19, false, design.model()), DgnLibraryStatus::Ok);
  design.add(unknown);
  EditElementHandle wall = design.line({0, 0, 0}, {10000, 0, 0});
  wall.GetElementDataP()->display.color = 0xFFFFFFFF;
  wall.GetElementDataP()->display.weight = 4;
  const Bytes own{12, 0, 0x59, 1, 0, 0, 0, 0, 0, 0}, foreign{0x81, 0x0F, 13, 0, 9, 0, 0, 0, 0, 0, 0, 0};
  ASSERT_EQ(wall.AppendElementLinkage(0x1007, 0x5E62, own), DgnLibraryStatus::Ok);
  ASSERT_EQ(wall.AppendElementLinkage(0x1007, 6513, foreign), DgnLibraryStatus::Ok);
  design.add(wall, 7);
  addTag(wall, L"Name", {DgnTagValue::kText, "Hall"});
  // Has the name of a tag that is still there, so it would replace Hall or add a fourth id if
  // deleted elements were not passed over.
  addTag(wall, L"Name", {DgnTagValue::kText, "Old"}, true);
  addTag(wall, L"Area", {DgnTagValue::kDouble, {}, 0, 3e9});
  design.add(design.text(L"North", {}, 2500));

  const DgnItemHandle item = DGNGetItem(open(), 0);
  KyDbDatabase* target = &drawing.database;
  DgnFiler* filer = InitializeDgnFiler(item, {}, &target);
  // Closed before the walk on purpose: the filer has to go on without the item, while the file
  // stays open.
  ASSERT_EQ(DGNCloseItem(item), Status::Ok);
  ASSERT_NE(filer, nullptr);
  EXPECT_EQ(filer->getLevelCount(), 2u);
  EXPECT_EQ(filer->getTagSetCount(), 1u);

  KyArray<KyDbObjectId> ids;
  std::uint32_t level = 0, number = 0;
  // Starts as a pointer that is not null and not attributes, so the filer has to set it and cannot
  // take it for one of its own.
  auto* attributes = reinterpret_cast<HSLAttributes*>(this);
  ASSERT_TRUE(filer->nextEntities(ids, level, attributes));
  EXPECT_EQ(level, 7u);
  ASSERT_EQ(ids.length(), 3);  // the line, then its tags
  EXPECT_NE(kydbPeek<KyDbLine>(ids[0]), nullptr);
  EXPECT_TRUE(attributes->getInteger(L"IGDS_COLOR", number) && number == 0xFFFFFFFF);
  // Names of attributes are found in any case. The color with all bits set reads as such through
  // getInteger, while getUnsigned turns the negative value into 0.
  EXPECT_TRUE(attributes->getUnsigned(L"igds_color", number) && number == 0);
  EXPECT_TRUE(attributes->getInteger(L"igds_weight", number) && number == 4);
  const wchar_t* text = nullptr;
  ASSERT_TRUE(attributes->getTagValue(L"Room", L"Name", text));
  EXPECT_EQ(KyString(text), L"Hall");
  // Unlike those names, the name of a tag has to match in case.
  EXPECT_FALSE(attributes->getTagValue(L"Room", L"NAME", text));
  // 3e9 is more than a signed number of 32 bits holds, so it is cut to the largest, 2147483647.
  EXPECT_TRUE(attributes->getUIntTagValue(L"Room", L"Area", number) && number == 2147483647);
  ASSERT_EQ(attributes->getLinkageCount(), 2u);
  EXPECT_EQ(std::pair(attributes->getEntityNumber(0), attributes->getLinkValue(0)), std::pair(12u, 345ul));
  EXPECT_EQ(std::pair(attributes->getEntityNumber(1), attributes->getLinkValue(1)), std::pair(13u, 9ul));

  ASSERT_TRUE(filer->nextEntities(ids, level, attributes));
  EXPECT_TRUE(attributes->getInteger(L"igds_font", number));
  EXPECT_FALSE(filer->nextEntities(ids, level, attributes));
  EXPECT_EQ(attributes, nullptr);
  // Asking again after the end has to be harmless and give the same answer.
  EXPECT_FALSE(filer->nextEntities(ids, level, attributes));
  UninitializeDgnFiler(filer);
  // The line, its two tags and the text; neither the unknown element nor the deleted tag has left
  // anything.
  EXPECT_EQ(entities().size(), 4u);
}

TEST_F(V8Frame, TheScanLooksIntoModelsCellsAndReferences) {
  V8Design site;
  EditElementHandle solid;
  ASSERT_EQ(Handler::CreateElement(solid, 19, false, site.model()), DgnLibraryStatus::Ok);
  // Puts the solid into a cell of another file, so the scan has to go through both the reference
  // and the cell to find it.
  site.add(site.cell(L"Tank", {}, {solid}));
  site.save(path(L"site.dgn"));
  EXPECT_EQ(findings(), 0u);
  // The design refers to itself, then to a file that is not there. The scan has to come to an end
  // and still reach the third reference.
  attach(plan);
  attach(path(L"gone.dgn"));
  attach(path(L"site.dgn"));
  design.addModel(L"Roof");
  design.add(design.chain(false, {design.line({}, {1, 1, 0})}));
  // The solid comes from site.dgn; the chain in Roof does not count, since the default model is
  // asked for. Roof in turn, found in any case, gives its chain and not the solid.
  EXPECT_EQ(findings(), dgnscan::kSolids);
  EXPECT_EQ(findings(L"ROOF"), dgnscan::kConvertible);
  EXPECT_EQ(findings(L"Cellar"), dgnscan::kModelMissing);
}

TEST_F(V8Frame, ReferencesAreListedAndGetNewPaths) {
  V8Design().save(path(L"site.dgn"));
  V8Design().save(path(L"new.dgn"));
  attach(plan);
  // The old folder does not exist, so the list has to give the file of that name beside the
  // design.
  attach(L"Q:\\old\\site.dgn")->scale = 2.5;
  attach(L"base.DWG");
  EditElementHandle raster;
  ASSERT_EQ(IRasterAttachmentEdit::CreateRasterAttachment(raster, L"scan.tif", {}, {}, {1, 1}, design.model()),
            DgnLibraryStatus::Ok);
  design.add(raster);

  KyArray<MsDgnReferenceRecord*> listed;
  DGNGetReferenceFiles(open(), listed);
  // The list hands its records over to the caller, who has to delete them. There are three, as the
  // reference of the design to itself is left out.
  const std::vector<std::unique_ptr<MsDgnReferenceRecord>> records(listed.begin(), listed.end());
  ASSERT_EQ(records.size(), 3u);
  using enum MsDgnReferenceRecord::Kind;
  EXPECT_EQ(std::tuple(records[0]->kind, records[0]->path), std::tuple(DesignFile, path(L"site.dgn")));
  EXPECT_EQ(std::tuple(records[1]->kind, records[1]->name), std::tuple(Drawing, KyString(L"base")));
  EXPECT_EQ(std::tuple(records[2]->kind, records[2]->name), std::tuple(Raster, KyString(L"scan.tif")));

  const KyArray<std::uint64_t> ids({records[0]->id, records[1]->id, records[2]->id});
  // The first file exists, the second does not, and the image has not been put on the disk either.
  const KyArray<KyString> paths({path(L"new.dgn"), path(L"none.dgn"), path(L"moved\\scan.tif")});
  EXPECT_EQ(DGNChangeRefFilePaths(open(), ids, paths), Status::FileNotFound);
  ASSERT_EQ(DGNChangeRefFilePaths(open(kRead | kWrite), ids, paths), Status::Ok);
  const V8Design changed = V8Design::open(plan);
  const DgnAttachmentList& attachments = *changed.model()->GetDgnAttachmentsP();
  ASSERT_EQ(attachments.size(), 3u);
  // Entry 0 is the design's reference to itself, so records are one further on here. The new path
  // leaves the scale of 2.5 as it was.
  EXPECT_EQ(std::pair(attachments[1]->fullFileSpec, attachments[1]->scale), std::pair(path(L"new.dgn"), 2.5));
  // The drawing keeps its old path because none.dgn does not exist, though the call as a whole
  // succeeds. The image below takes its new path without its file being there.
  EXPECT_EQ(attachments[2]->fullFileSpec, L"base.DWG");
  const DgnRasterFrame* image = IRasterAttachmentQuery::GetFrame({records[2]->id, changed.model()});
  ASSERT_TRUE(image);
  EXPECT_EQ(std::pair(image->GetFilespec(), image->GetFilename()), std::pair(paths[2], KyString(L"moved\\scan.tif")));

  // A missing file and one that is no drawing leave base.DWG in place; a real drawing replaces it.
  // Since open saves the design anew, each turn starts from base.DWG.
  for (const auto& [file, expected] : {std::pair(L"gone.dwg", KyString(L"base.DWG")),
                                       {L"letter.dwg", L"base.DWG"},
                                       {L"door.DWG", path(L"door.DWG")}}) {
    writeFile(L"letter.dwg", "Dear Sirs");
    ASSERT_EQ(KyDbDatabase().saveAs(path(L"door.DWG")), Status::Ok);
    ASSERT_EQ(DGNChangeRefFilePaths(open(kRead | kWrite), KyArray<std::uint64_t>({records[1]->id}),
                                    KyArray<KyString>({path(file)})),
              Status::Ok);
    EXPECT_EQ(V8Design::open(plan).model()->GetDgnAttachmentsP()->at(2)->fullFileSpec, expected);
  }

  const DgnFileHandle file = open(kRead | kWrite);
  // Set after open, which has to write the file itself.
  failWrites(plan, 100);
  EXPECT_EQ(DGNChangeRefFilePaths(file, ids, paths), Status::FileNotFound);
}

// Though its old file, or another of that name, still lies beside the design.
TEST_F(V8Frame, AReferenceToAMovedFileShowsWhatItShowed) {
  V8Design site, roof;
  site.addLevel(1, L"Walls");
  site.addModel(L"Details");
  site.save(path(L"site.dgn"));
  std::filesystem::create_directory(folder() + "/moved");
  site.save(path(L"moved\\site.dgn"));
  ModelInfo info = roof.model()->GetModelInfo();
  info.name = L"Roof";
  ASSERT_EQ(roof.model()->SetModelInfo(info), DgnLibraryStatus::Ok);
  roof.save(path(L"roof.dgn"));

  const std::shared_ptr<DgnAttachment> details = attach(path(L"site.dgn"));
  details->modelName = L"Details";
  // Hides a level in this reference alone; Write stores that with the attachment, and the new path
  // has to keep it.
  details->GetFileLevelCacheR().GetLevel(1)->SetDisplay(false);
  details->GetFileLevelCacheR().Write();
  const KyArray<std::uint64_t> ids({details->GetElementId()});
  // The moved file has the model Details, which stays. roof.dgn has none of that name, so the
  // reference goes over to its model Roof.
  for (const auto& [file, model] : {std::pair(L"moved\\site.dgn", L"Details"), {L"roof.dgn", L"Roof"}}) {
    const DgnFileHandle opened = open(kRead | kWrite);
    ASSERT_EQ(DGNChangeRefFilePaths(opened, ids, KyArray<KyString>({path(file)})), Status::Ok);
    KyArray<MsDgnReferenceRecord*> listed;
    // Asks the same handle again, so the list has to show the new path without the file being
    // opened anew.
    DGNGetReferenceFiles(opened, listed);
    ASSERT_EQ(listed.length(), 1);
    const std::unique_ptr<MsDgnReferenceRecord> record(listed[0]);
    EXPECT_EQ(std::pair(record->path, record->id), std::pair(path(file), ids[0]));
    const V8Design changed = V8Design::open(plan);
    DgnAttachment& attachment = *changed.model()->GetDgnAttachmentsP()->at(0);
    EXPECT_EQ(attachment.modelName, model);
    EXPECT_FALSE(attachment.GetFileLevelCacheR().GetLevel(1)->GetDisplay());
  }
}

TEST_F(V8Frame, ANewDesignIsOnTheDiskWhenItIsSaved) {
  MsDatabaseBase* made = nullptr;
  ASSERT_EQ(getDatabaseList()->createDatabase(plan, moduleFolder(), false, made), Status::Ok);
  EXPECT_FALSE(fileExists(plan));
  EXPECT_EQ(DGNSaveDatabase(made), Status::Ok);
  EXPECT_TRUE(V8Design::open(plan).elements().empty());
  const std::string saved = readFile(L"plan.dgn");
  // The save that fails must leave the file as the first save wrote it, which is why its content
  // was kept.
  failWrites(plan, 100);
  EXPECT_EQ(DGNSaveDatabase(made), Status::FileNotFound);
  EXPECT_EQ(readFile(L"plan.dgn"), saved);
  EXPECT_EQ(DGNCloseFile(made), Status::Ok);
}

TEST_F(V8Frame, TheFilerMakesWhatAnImportMakesAlsoAfterAWalkThatWasBrokenOff) {
  useOwnSupportFolder(folder());
  fillWithEveryKind(drawing, {});
  const auto classesOf = [](const std::vector<const KyDbEntity*>& all) {
    std::map<std::string, int> counts;
    for (const KyDbEntity* entity : all) ++counts[entity->isA()->name()];
    return counts;
  };
  ASSERT_EQ(exportDrawing(), Status::Ok);
  Drawing imported, brokenOff, whole;
  ASSERT_EQ(importFile(target(), imported), Status::Ok);

  // Becomes the design of the fixture, so that open saves it as plan.dgn and loads it from there.
  design = V8Design::open(target());
  const DgnItemHandle item = DGNGetItem(open(), 0);
  // The first walk stops after 30 batches, the second runs on the same item to its end; 10000 is a
  // bound against a walk without end. Both values are copies, as the filer gets the address of the
  // pointer and the count runs down.
  for (auto [into, batches] : {std::pair(&brokenOff.database, 30), std::pair(&whole.database, 10000)}) {
    DgnFiler* filer = InitializeDgnFiler(item, {}, &into);
    ASSERT_NE(filer, nullptr);
    KyArray<KyDbObjectId> ids;
    std::uint32_t level = 0;
    HSLAttributes* attributes = nullptr;
    while (batches-- > 0 && filer->nextEntities(ids, level, attributes)) EXPECT_FALSE(ids.isEmpty());
    UninitializeDgnFiler(filer);
  }
  EXPECT_EQ(DGNCloseItem(item), Status::Ok);
  // Compares how many entities of each class there are, so order and handles may differ from those
  // of the import.
  EXPECT_EQ(classesOf(entitiesOf(whole.database.modelSpaceId())),
            classesOf(entitiesOf(imported.database.modelSpaceId())));
}
