// What the library keeps of a design through a file, and what it makes of a damaged one.

#include "data/v8_design.h"
#include "platform/dgn/element/cells.h"
#include "platform/dgn/element/properties.h"
#include "platform/dgn/file/attachment.h"
#include "platform/dgn/file/design_stream.h"
#include "platform/dgn/tables/color_map.h"
#include "platform/dgn/tables/dimension_style.h"
#include "platform/dgn/text/text_element.h"
#include "platform/host/geometry/ge.h"
#include "platform/host/geometry/nurbs.h"
#include "platform/system/storage.h"
#include "platform/system/system.h"
#include "tests/support/host_fixture.h"

namespace {

class DgnDesign : public HostFixture {
 protected:
  // Saves the design and reads it from the file again, so that the tests see what was stored and
  // not what is still in memory.
  V8Design reopened() const {
    design.save(file);
    return V8Design::open(file);
  }
  DgnLibraryStatus load() const {
    return DgnFile::Create(DgnDocument::CreateForLocalFile(file), DgnOpenMode::Read, nullptr)->LoadDgnFile();
  }
  // Puts the bytes as they are into an otherwise proper storage, so that the reader of the design
  // stream has to judge them.
  DgnLibraryStatus loadWith(Bytes stream) const {
    const auto storage = IStorage::create();
    storage->createStream(kDesignStreamName)->setBytes(std::move(stream));
    EXPECT_TRUE(storage->save(file));
    return load();
  }

  V8Design design;
  const KyString file = path(L"plan.dgn");
};

// Low x and y, then high x and y, as whole units from the element's header; z is left out.
std::array<std::int64_t, 4> flatRange(const ElementHandle& element) {
  const DgnDisplayHeader& header = element.GetElementData()->display;
  return {header.rangeLow[0], header.rangeLow[1], header.rangeHigh[0], header.rangeHigh[1]};
}

}  // namespace

TEST_F(DgnDesign, LargeObjectsAreCutAndComeBackWhole) {
  const std::vector<KyGePoint3d> outline{{10, 20, 0}, {40, 20, 0}, {40, 30, 0}, {10, 30, 0}, {10, 20, 0}};
  // Up to 130,870 bytes the outline is the only component, and each further 130,870 begun adds
  // one. 261,740 is exactly twice that and needs two; 300,000 has 38,260 more and needs three.
  const std::pair<std::size_t, std::size_t> cases[] = {{9, 1}, {130'870, 1}, {130'871, 2}, {261'740, 2}, {300'000, 3}};
  std::vector<DgnElementId> ids;
  const auto bytesOf = [](std::size_t size) {
    Bytes bytes(size);
    // The pattern repeats after 16,384 bytes, which does not divide the length of a piece, so
    // pieces in the wrong order would show.
    for (std::size_t i = 0; i < size; ++i) bytes[i] = static_cast<std::uint8_t>(i * i >> 7);
    return bytes;
  };
  for (const auto& [size, pieces] : cases) {
    EditElementHandle made;
    ASSERT_TRUE(succeeded(OleCellHeaderHandler::CreateOleElement(made, {.drawAspect = 4}, L"Sheet", outline,
                                                                 bytesOf(size), false, design.model())));
    ids.push_back(design.add(made));
  }
  const V8Design back = reopened();
  for (std::size_t i = 0; i < ids.size(); ++i) {
    const auto& [size, pieces] = cases[i];
    const ElementHandle found(ids[i], back.model());
    Bytes bytes;
    ASSERT_TRUE(succeeded(OleCellHeaderHandler::ExtractOleData(found, bytes))) << size;
    EXPECT_TRUE(bytes == bytesOf(size)) << size;
    EXPECT_EQ(found.GetDescriptor()->GetComponents().size(), pieces) << size;  // the outline is one of them
    EXPECT_EQ(flatRange(found), (std::array<std::int64_t, 4>{10, 20, 40, 30})) << size;
  }
}

TEST_F(DgnDesign, ElementsKeepIdsLinkagesAndTheirPlaceInCells) {
  EditElementHandle line = design.line({0, 0, 7}, {10, 20, 7});
  const Bytes body{1, 2, 3};
  // The low byte counts the words after the first, so this linkage has four: two for the header
  // and the id and two for the body. The three bytes are filled up with a zero.
  ASSERT_EQ(line.AppendElementLinkage(0x1003, 77, body), DgnLibraryStatus::Ok);
  ASSERT_EQ(line.AppendElementLinkage(0x5102, 78, body), DgnLibraryStatus::Ok);  // 2 x 2^1 words
  EXPECT_NE(line.AppendElementLinkage(0x1001, 79, body), DgnLibraryStatus::Ok);  // no room for a body
  const DgnElementId cell = design.add(design.cell(L"Door", {}, {design.chain(false, {line})}));

  const V8Design back = reopened();
  // Ids are given from the outside in: the cell has the first, the chain the next and the line the
  // one after.
  const ElementHandle found(cell + 2, back.model());
  ASSERT_EQ(found.GetElementType(), 3);
  EXPECT_TRUE(found.GetElementData()->flags & DgnElementData::kComponent);
  // The line was drawn at a height of 7, which a flat design does not keep.
  EXPECT_EQ(ICurvePathQuery::ElementToCurveVector(found)->front()->GetPoints()[1], (KyGePoint3d{10, 20, 0}));
  std::vector<int> ids;
  for (const DgnLinkage& linkage : found.BeginElementLinkages()) {
    ids.push_back(linkage.id);
    EXPECT_EQ(Bytes(linkage.body.begin(), linkage.body.end()), (Bytes{1, 2, 3, 0}));
  }
  EXPECT_EQ(ids, (std::vector{77, 78}));
  V8Design more = back;
  // New ids must go on above those that were read, also above those of components, or two elements
  // would share one.
  EXPECT_GT(more.add(more.line({}, {})), cell + 2);
}

TEST_F(DgnDesign, SplinesOfAFlatDesignLieInItsPlane) {
  MSInterpolationCurve interpolated;
  MSBsplineCurve spline;
  // Both kinds of curve get the same points, with heights of 7 and -7, so that a height left in
  // shows.
  interpolated.fitPoints = spline.poles = {{0, 0, 7}, {10, 20, 7}, {30, 0, -7}};
  for (const bool is3d : {false, true}) {
    EditElementHandle through, poles;
    ASSERT_TRUE(succeeded(BSplineCurveHandler::CreateBSplineCurveElement(through, interpolated, is3d, design.model())));
    ASSERT_TRUE(succeeded(BSplineCurveHandler::CreateBSplineCurveElement(poles, spline, is3d, design.model())));
    // A flat curve has its heights set to zero; one in space keeps its -7.
    const KyGePoint3d last{30, 0, is3d ? -7.0 : 0.0};
    EXPECT_EQ(ICurvePathQuery::ElementToCurveVector(through)->front()->GetInterpolationCurveCP()->fitPoints[2], last);
    EXPECT_EQ(ICurvePathQuery::ElementToCurveVector(poles)->front()->GetBsplineCurveCP()->poles[2], last);
  }
}

TEST_F(DgnDesign, RangesFollowArcsAndDefinitionsThatComeLater) {
  // Runs from 135 back to 45 degrees, over the top of the circle. The ends lie at 70.36 in x and
  // y, the top at 99.5, and the range is widened to whole units: -71, 70, 71, 100. From the ends
  // alone its upper edge would be too low.
  design.add(design.arc({0, 0, 0}, 99.5, kPi * 3 / 4, -kPi / 2));
  // Placed before its definition exists, so its range can only be found once that is known.
  // Doubled and turned by 90 degrees, the point 10, 5 comes to -10, 20 from the origin at 1000, 0.
  design.add(design.sharedCell(L"Tree", {1000, 0, 0}, rotMatrix::FromColumns({0, 2, 0}, {-2, 0, 0}, {0, 0, 1})));
  design.addDefinition(L"Tree", {design.line({0, 0, 0}, {10, 5, 0})});
  const V8Design back = reopened();
  EXPECT_EQ(flatRange(back.elements()[0]), (std::array<std::int64_t, 4>{-71, 70, 71, 100}));
  EXPECT_EQ(flatRange(back.elements()[1]), (std::array<std::int64_t, 4>{990, 0, 1000, 20}));
}

TEST_F(DgnDesign, RangesOfTextsFollowTheirJustification) {
  const struct {
    std::uint32_t justification;
    std::array<std::int64_t, 4> range;
    // The text is 30 wide and 10 high. Justified by its middle (7), it reaches 15 and 5 to each
    // side of 100, 200; written backwards, it runs to the left of its origin instead of the right.
    bool backwards = false, upsideDown = false;
  } cases[] = {{0, {100, 190, 130, 200}},      {2, {100, 200, 130, 210}},
               {7, {85, 195, 115, 205}},       {14, {70, 200, 100, 210}},
               {20, {85, 200, 115, 210}},      {24, {70, 200, 100, 210}},
               {2, {70, 200, 100, 210}, true}, {2, {100, 180, 130, 200}, false, true}};
  for (const auto& c : cases) {
    EditElementHandle text = design.text(L"", {100, 200, 0}, 10);
    const std::shared_ptr<TextBlock> block = ITextQuery::GetTextPart(text, {});
    // Set before the text is appended, as it belongs to the paragraph that the text is added to.
    block->paragraphForAdd.SetJustification(c.justification);
    block->properties.SetIsBackwards(c.backwards), block->properties.SetIsUpsideDown(c.upsideDown);
    block->AppendText(L"Abc");
    // The block is edited apart from the element; the range follows only when it is put back.
    ASSERT_EQ(ITextEdit::ReplaceTextPart(text, {}, *block), DgnLibraryStatus::Ok);
    design.add(text);
    EXPECT_EQ(flatRange(design.elements().back()), c.range) << c.justification;
  }
}

TEST_F(DgnDesign, TheRangeOfAModelLeavesOutDeletedElements) {
  design.add(design.line({0, 0, 0}, {10, 5, 0}));
  design.add(design.line({-700, 0, 0}, {900, 800, 0}));
  KyGePoint3d low, high;
  ASSERT_TRUE(design.model()->GetRange(low, high));
  EXPECT_EQ(high, (KyGePoint3d{900, 800, 0}));
  // Only the flag is set and the element stays in the list, so the range must skip it each time it
  // is asked for.
  design.elements()[1].GetElementRef()->data.flags |= DgnElementData::kDeleted;
  ASSERT_TRUE(design.model()->GetRange(low, high));
  EXPECT_EQ(low, KyGePoint3d());
  EXPECT_EQ(high, (KyGePoint3d{10, 5, 0}));
}

TEST_F(DgnDesign, ASheetCountsAsTheModelThatItIsMadeFrom) {
  ModelInfo info = design.model()->GetModelInfo();
  info.globalOrigin = {1, 2, 3};
  info.uorPerStorage = 8000;
  // 3048/10000 of a metre is a foot, and 254/10000 an inch. The values differ from what a new
  // design has, so that defaults cannot pass for copied ones.
  info.masterUnit = {1, 1, 10000, 3048, L"ft"};
  info.subUnit = {1, 1, 10000, 254, L"in"};
  info.storageUnit = info.subUnit;
  ASSERT_EQ(design.model()->SetModelInfo(info), DgnLibraryStatus::Ok);
  // The sheet takes its units over when it is added, so the model's must be set before.
  const ModelInfo& sheet = design.addModel(L"Sheet", DgnModelType::Sheet).GetModelInfo();
  EXPECT_EQ(sheet.globalOrigin, info.globalOrigin);
  EXPECT_EQ(sheet.uorPerStorage, info.uorPerStorage);
  EXPECT_EQ(sheet.masterUnit, info.masterUnit);
  EXPECT_EQ(sheet.subUnit, info.subUnit);
  EXPECT_EQ(sheet.storageUnit, info.storageUnit);
  EXPECT_EQ(sheet.sheet.value().units, info.masterUnit);
}

TEST_F(DgnDesign, AMirroredCellSplitsIntoARotationAndAScale) {
  const EditElementHandle cell = design.sharedCell(L"A", {}, rotMatrix::FromColumns({-2, 0, 0}, {0, 3, 0}, {0, 0, 4}));
  KyGeVector3d scale;
  ASSERT_EQ(ICellQuery::ExtractScale(cell, scale), DgnLibraryStatus::Ok);
  // A mirroring cannot be a rotation, so one factor has to be negative, and it is the third. The
  // turn with -1, 1, -1 times the scale 2, 3, -4 gives the matrix -2, 3, 4 again.
  EXPECT_TRUE(scale.isEqualTo({2, 3, -4}));
  EXPECT_EQ(DisplayHandler::GetOrientation(cell), rotMatrix::FromColumns({-1, 0, 0}, {0, 1, 0}, {0, 0, -1}));
}

TEST(DgnGeometry, RotationsComeBackFromQuaternionsAndAngles) {
  for (const double angle : {0.3, -2.0, kPi}) {
    const KyGeMatrix3d turn = KyGeMatrix3d::rotation(angle, {1, -2, 3});
    const auto [w, x, y, z] = rotMatrix::FromMatrix(turn).GetQuaternion();
    rotMatrix transposed;
    transposed.InitFromQuaternion(w, x, y, z);
    // Going through a quaternion gives the transposed matrix, so whoever needs the turn itself
    // must transpose once more.
    EXPECT_TRUE(transposed.ToMatrix().isEqualTo(turn.transpose())) << angle;
    KyGeVector3d axis;
    const double found = rotMatrix::FromMatrix(turn).GetRotationAngleAndVector(axis);
    // Axis and angle may both come back with the other sign, which is the same turn; hence the
    // matrices are compared and not the numbers. At kPi the sine is zero, so the axis cannot be
    // taken from it.
    EXPECT_TRUE(KyGeMatrix3d::rotation(found, axis).isEqualTo(turn)) << angle;
  }
}

TEST(DgnGeometry, AnAkimaCurvePassesThroughItsOwnPoints) {
  const std::vector<KyGePoint3d> points{{-2, 0, 0}, {-1, 0, 0}, {0, 0, 0}, {3, 4, 0},
                                        {9, 1, 0},  {10, 1, 0}, {11, 1, 0}};
  MSBsplineCurve spline;
  ASSERT_EQ(spline.InitAkima(points), DgnLibraryStatus::Ok);
  const NurbsCurve curve(3, spline.poles, {}, spline.knots, false);
  // The first two and last two points only shape the directions at the ends. The curve itself runs
  // from the third point at 0 to the fifth at 1.
  EXPECT_EQ(curve.pointAt(0), points[2]);
  // Four equal knots start a cubic, so the fifth is the first inner one, where the curve passes
  // the point between its ends.
  EXPECT_EQ(curve.pointAt(spline.knots[4]), points[3]);
  EXPECT_EQ(curve.pointAt(1), points[4]);
  // These knots climb to 4 and then fall back to 0, and must be refused.
  EXPECT_NE(spline.Populate(points, {}, std::vector<double>{0, 0, 1, 2, 3, 4, 0, 0, 0}, 2, false),
            DgnLibraryStatus::Ok);
}

TEST_F(DgnDesign, TablesKeepWhatWasStoredAndNoMore) {
  design.addLevel(1, L"Wände").SetFrozen(true);
  const std::uint32_t color = DgnColorMap::CreateElementColor({1, 2, 3}, L"Book", L"Ink", design.file());
  const auto style = DimensionStyle::Create(L"Plan", design.file());
  // The value comes first and the property second.
  style->SetIntegerProp(-5, 101);
  ASSERT_EQ(style->Add(), DgnLibraryStatus::Ok);
  // Add makes the style known but not the value set before; only Replace stores that.
  EXPECT_EQ(DimensionStyle::GetByID(style->GetID(), design.file())->GetIntegerProp(101), 0);
  ASSERT_EQ(style->Replace(), DgnLibraryStatus::Ok);

  const V8Design back = reopened();
  LevelCache& levels = back.file().GetLevelCacheR();
  EXPECT_TRUE(levels.GetLevelByName(L"Wände")->GetFrozen());
  EXPECT_EQ(levels.GetLevels().back()->id, kDefaultDgnLevel);
  // The default level stands last in the list and must not be removable.
  EXPECT_NE(levels.RemoveLevel(levels.GetLevels().back()), DgnLibraryStatus::Ok);
  // Asking for the same colour again must find the stored entry and not make a second one.
  EXPECT_EQ(DgnColorMap::CreateElementColor({1, 2, 3}, L"Book", L"Ink", back.file()), color);
  EXPECT_EQ(DimensionStyle::GetByID(style->GetID(), back.file())->GetIntegerProp(101), -5);
}

TEST_F(DgnDesign, AnAttachmentShowsTheLevelsOfItsFileUntilItHasItsOwn) {
  V8Design site;
  site.addLevel(3, L"Roads");
  site.save(path(L"site.dgn"));
  for (const bool changed : {false, true}) {
    std::shared_ptr<DgnAttachment> attachment;
    // The folder in this name does not exist here, so the file has to be found by its name beside
    // the design.
    const auto moniker = DgnDocumentMoniker::CreateFromFileName(L"Q:\\elsewhere\\site.dgn");
    ASSERT_EQ(design.model()->CreateDgnAttachment(attachment, *moniker, {}), DgnLibraryStatus::Ok);
    ASSERT_EQ(attachment->Write(), DgnLibraryStatus::Ok);
    // The first attachment stores no levels of its own. The second writes level 3 switched off,
    // and only there may this hide it.
    if (!changed) continue;
    attachment->GetFileLevelCacheR().CreateLevel(L"Roads", 3, 3)->SetDisplay(false);
    attachment->GetFileLevelCacheR().Write();
  }
  const V8Design back = reopened();
  const DgnAttachmentList& attachments = *back.model()->GetDgnAttachmentsP();
  // The level can only come from site.dgn, as nothing about it was written with this attachment.
  EXPECT_TRUE(attachments[0]->GetFileLevelCacheR().GetLevel(3)->GetDisplay());
  EXPECT_FALSE(attachments[1]->GetFileLevelCacheR().GetLevel(3)->GetDisplay());
}

TEST_F(DgnDesign, NoChangedOrCutStreamPassesForADesign) {
  design.add(design.cell(L"Door", {}, {design.line({}, {1, 1, 0}), design.text(L"A", {}, 5)}));
  Bytes whole;
  MemoryTarget target(whole);
  DesignStream(design.file()).write(target);
  // The untouched stream must load by the same way, or the refusals below would prove nothing.
  ASSERT_EQ(loadWith(whole), DgnLibraryStatus::Ok);
  // Steps of 97 bytes try places all through the stream without loading it once for each byte. The
  // first cut is an empty stream.
  for (std::size_t at = 0; at < whole.size(); at += 97) {
    Bytes changed = whole, cut(whole.begin(), whole.begin() + static_cast<std::ptrdiff_t>(at));
    // Changes a single bit and leaves the seal as it was.
    changed[at] ^= 0x10;
    EXPECT_EQ(loadWith(changed), DgnLibraryStatus::NotADesignFile) << at;
    sealDesignStream(cut);  // so that the reader itself must notice
    EXPECT_EQ(loadWith(cut), DgnLibraryStatus::NotADesignFile) << at;
  }
}

TEST_F(DgnDesign, AFailedWriteLeavesTheOldFile) {
  design.save(file);
  const std::string old = readFile(L"plan.dgn");
  // Makes the new file longer than 400,000 bytes, so that the second limit is reached in the
  // middle of writing.
  for (int i = 0; i < 3'000; ++i) design.add(design.line({}, {1.0 * i, 1, 0}));
  for (const std::uint64_t written : {1'000, 400'000}) {  // it goes there in pieces
    failWrites(file, written);
    EXPECT_EQ(design.file().DoSaveAs(*DgnDocument::CreateForLocalFile(file)), DgnLibraryStatus::CannotWrite);
    // The old file must be whole after a failure early on as well as after one late in the
    // writing.
    EXPECT_EQ(readFile(L"plan.dgn"), old);
  }
  // Lifts the limit again. The design in memory must have come through both failures with all its
  // lines.
  failWrites(file, UINT64_MAX);
  design.save(file);
  EXPECT_EQ(reopened().elements().size(), 3'000u);
}
