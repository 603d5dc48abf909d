/*
 * Checks how the files that a design refers to are listed and how their stored names are changed.
 * Small helpers build the elements word by word, and most tests save them as master.dgn, read them
 * back with listV7ReferenceFiles and rename them with changeV7ReferencePaths. The element id ties
 * the two calls together: the listing reports it and the change takes it. The design has to be
 * saved at m_path before list() or change() has anything to work on. The last test does the same
 * through an open file handle, for both versions, and imports the result.
 */
#include "api/reference_listing.h"

#include <gtest/gtest.h>

#include "core/session/module_state.h"
#include "data/v7_design.h"
#include "platform/system/system.h"
#include "tests/support/attached_plans.h"
#include "tests/support/conversion_fixture.h"
#include "tests/support/test_folder.h"
#include "v7/file/referenced_files.h"

namespace {

using v7words::Words;

// An attachment of another design; the words behind the name make room for a longer one.
Words attachment(const Words& name, int bytes, std::size_t words = 40) {
  // The byte count is stored as given and need not match the name behind it, which is how a test
  // makes an element that claims too much.
  Words body{0, 0, 0, 0, static_cast<std::uint16_t>(bytes)};  // word 14 on
  body.insert(body.end(), name.begin(), name.end());
  // The body only grows: a name longer than the wanted size stays whole, and the added words are
  // zero.
  body.resize(std::max(words, body.size()));
  return v7words::plainElement(5, 9, body);
}
Words attachment(const std::string& name) {
  return attachment(v7words::ansi(name, name.size()), static_cast<int>(name.size()));
}
// Unlike an attachment, this element stores no byte count in front of the name.
Words raster(const std::string& name, std::size_t words = 50) {
  Words body(7);
  Words text = v7words::ansi(name, name.size());
  body.insert(body.end(), text.begin(), text.end());
  body.resize(std::max(words, body.size()));
  return v7words::plainElement(90, 1, body);
}

// Owns the records: the listing leaves plain pointers in m_records, which are deleted by the next
// list() and by the destructor. A record taken from list() must not be used after another call of
// it.
class References : public testing::Test {
 protected:
  ~References() override {
    for (MsDgnReferenceRecord* record : m_records) delete record;
  }
  const KyArray<MsDgnReferenceRecord*>& list() {
    for (MsDgnReferenceRecord* record : m_records) delete record;
    // Emptied before the new listing, so that no deleted pointer stays behind to be deleted again.
    m_records.setLength(0);
    listV7ReferenceFiles(m_path, m_records);
    return m_records;
  }
  Status change(std::uint64_t id, const KyString& name) {
    return changeV7ReferencePaths(m_path, KyArray<std::uint64_t>({id}), KyArray<KyString>({name}));
  }

  // Has to stay above m_path, which is initialized from it; members are initialized in the order
  // of their declaration.
  TestFolder m_folder;
  KyString m_path = m_folder.path(L"master.dgn");
  KyArray<MsDgnReferenceRecord*> m_records;
};

TEST_F(References, AreListedWithTheirPositions) {
  using Kind = MsDgnReferenceRecord::Kind;
  V7Design().save(m_folder.path(L"site.dgn"));
  m_folder.write("plan.dwg", "no design");
  m_folder.write("map.tif", "");
  // The name with one letter to a word behind a leading 0xFDFF. With the closing zero that makes
  // ten words, the 20 bytes given below.
  Words wide = {0xFDFF, 'S', 'i', 't', 'e', '.', 'd', 'g', 'n', 0};
  V7Design()
      .add(attachment("REFDIR:site.dgn  "))
      .add(v7words::deleted(attachment("gone.dgn")))
      .add(attachment("c:\\elsewhere\\plan.dwg"))
      .add(attachment(wide, 20))
      .add(attachment("master.dgn"))
      .add(attachment("lost.txt"))
      .add(raster(" map.tif "))
      .save(m_path);

  // Ids count on from 2 over all elements, listed or not: the deleted gone.dgn uses up 3, and
  // master.dgn, which is the design itself, uses up 6. The prefix REFDIR: and the blanks around a
  // name are dropped. plan.dwg is found beside the design although another folder is stored for
  // it, while lost.txt is nowhere and gets an empty path.
  struct {
    Kind kind;
    const wchar_t* name;
    const wchar_t* file;
    std::uint64_t id;
  } expected[] = {{Kind::DesignFile, L"site", L"site.dgn", 2},
                  {Kind::Drawing, L"plan", L"plan.dwg", 4},
                  {Kind::DesignFile, L"Site", L"Site.dgn", 5},
                  {Kind::Other, L"lost", L"", 7},
                  {Kind::Raster, L"map.tif", L"map.tif", 8}};
  const auto& records = list();
  ASSERT_EQ(records.length(), static_cast<int>(std::size(expected)));
  for (int i = 0; i < records.length(); ++i) {
    const auto& wanted = expected[i];
    EXPECT_EQ(records[i]->kind, wanted.kind) << i;
    EXPECT_EQ(records[i]->name, wanted.name) << i;
    EXPECT_EQ(records[i]->path, *wanted.file ? m_folder.path(wanted.file) : KyString()) << i;
    EXPECT_EQ(records[i]->id, wanted.id) << i;
  }
}

TEST_F(References, GetNewNamesInPlace) {
  V7Design()
      .add(attachment("old.dgn"))
      .add(raster("old.tif"))
      .add(v7words::line({}, {0, 0, 0}, {1, 1, 0}))
      .save(m_path);
  std::string before = m_folder.read("master.dgn");
  // Id 4 is a line and 99 belongs to no element. Both are passed over without failing the call.
  KyArray<std::uint64_t> ids({2, 3, 4, 99, 2});
  KyArray<KyString> names({L"first.dgn", L"new.tif", L"line", L"nobody", L"Straße.dgn"});
  ASSERT_EQ(changeV7ReferencePaths(m_path, ids, names), Status::Ok);
  ASSERT_EQ(list().length(), 2);
  EXPECT_EQ(m_records[0]->name, L"Straße") << "the last name for an id counts";
  EXPECT_EQ(m_records[1]->name, L"new.tif");

  // There are five ids but two names, so only the first two pairs count. The bytes must match the
  // first file exactly, which means that nothing of the longer names may remain behind the old
  // ones.
  ASSERT_EQ(changeV7ReferencePaths(m_path, ids, KyArray<KyString>({L"old.dgn", L"old.tif"})), Status::Ok);
  EXPECT_EQ(m_folder.read("master.dgn"), before);
}

TEST_F(References, AreLeftAloneWhenANameDoesNotFit) {
  V7Design().add(attachment("old.dgn")).save(m_path);
  std::string before = m_folder.read("master.dgn");
  EXPECT_EQ(change(2, KyString(66, L'x')), Status::InvalidInput);
  EXPECT_EQ(change(2, L"план.dgn"), Status::InvalidInput) << "letters that the file cannot hold";
  // A name without an id changes nothing and is no error.
  EXPECT_EQ(changeV7ReferencePaths(m_path, {}, KyArray<KyString>({L"x"})), Status::Ok);
  failWrites(m_path, 100);
  EXPECT_EQ(change(2, L"new.dgn"), Status::FileNotFound);
  resetSystem();
  EXPECT_EQ(m_folder.read("master.dgn"), before);
  // A missing file gives the same status as the failed write above; the last error code adds that
  // it could not be opened.
  m_path = m_folder.path(L"missing.dgn");
  EXPECT_EQ(change(2, L"new.dgn"), Status::FileNotFound);
  EXPECT_EQ(getLastErrorCode(), static_cast<std::uint32_t>(DgnError::CannotOpen));
}

// Lengths in the file may say anything: what is read and written stays inside the element.
TEST_F(References, StayInsideTheirElements) {
  Words name = v7words::ansi("abcdef", 6);
  Words next = attachment("next.dgn");
  V7Design design;
  // The first element claims 65535 bytes of name but has only nine words of body, so reading must
  // stop at its end and not run on into next.dgn. The raster has a single word left for its name.
  design.add(attachment(name, 0xFFFF, 9)).add(next).add(raster("r", 8));
  design.withoutEnd().save(m_path);
  std::string before = m_folder.read("master.dgn");
  ASSERT_EQ(list().length(), 3);
  EXPECT_EQ(m_records[0]->name, L"abcdef");
  EXPECT_EQ(m_records[1]->name, L"next");
  EXPECT_EQ(m_records[2]->name, L"r");
  // Ok doesn't mean here that a name was written: the bytes of the file stay the same.
  EXPECT_EQ(change(2, L"short.dgn"), Status::Ok);
  EXPECT_EQ(change(4, L"short.tif"), Status::Ok);
  EXPECT_EQ(m_folder.read("master.dgn"), before);

  // Cuts the file shorter by one byte each time, so the end falls at every place within the
  // elements. How many records are left depends on the cut and isn't checked; the calls only have
  // to come back, and the change still has to report Ok.
  for (std::size_t length = before.size(); length > 1536; --length) {
    m_folder.write("master.dgn", before.substr(0, length));
    list();
    EXPECT_EQ(change(3, L"other.dgn"), Status::Ok);
  }
  m_folder.write("master.dgn", before.substr(0, 1535));
  EXPECT_EQ(list().length(), 0);
  EXPECT_EQ(change(2, L"x"), Status::InvalidInput);
}

class OpenDesign : public ConversionFixture {};

}  // namespace

TEST_F(References, AListOfImagesNamesItsSettingsFileAndEachImage) {
  // The line "heading" is no image and is skipped. Scan.bmp and SCAN.BMP differ only in case and
  // count once, so the settings file and two images make three records.
  const std::string settings = "[ImageManager]\nImages=\nheading\n1,Scan.bmp,0,1,\n2,SCAN.BMP,0,1,\n1,gone.bmp,1,0,\n";
  ASSERT_TRUE(writeWholeFile(m_folder.path(L"images.ini"), Bytes(settings.begin(), settings.end())));
  const Words body = v7words::join({{0x5642}, Words(6), v7words::ansi(" images.ini", 12)});
  V7Design().add(v7words::element(66, {.level = 20}, body)).save(m_path);
  ASSERT_EQ(list().length(), 3);
  EXPECT_EQ(m_records[0]->path, m_folder.path(L"images.ini"));
  EXPECT_LT(m_records[0]->id, 10u);
  EXPECT_EQ(m_records[2]->name, L"gone.bmp");
  // An image comes from the settings file and has no element of its own, so its id has all bits
  // set; the settings file has the id of a real element.
  EXPECT_EQ(m_records[2]->id, ~std::uint64_t{0});
  EXPECT_EQ(m_records[2]->kind, MsDgnReferenceRecord::Kind::Raster);
}

TEST_F(OpenDesign, ShowsAReferenceThatWasGivenItsNewPath) {
  constexpr std::uint32_t kReadAndWrite = 0xC0000000;
  for (const bool isV8 : {false, true}) {
    SCOPED_TRACE(isV8 ? "version 8" : "version 7");
    Plan{.lines = {{{1, 2, 0}, {4, 2, 0}}}}.save(path(L"found.dgn"), isV8);
    // Neither attached file exists. Only the second is given a path that does, so the import
    // should show the line of found.dgn and nothing else.
    Plan{.lines = {}, .attachments = {{.file = "gone.dgn"}, {.file = "lost.dgn"}}}.save(path(L"plan.dgn"), isV8);
    const DgnFileHandle file = DGNLoadFile(path(L"plan.dgn"), {}, kReadAndWrite, 1);
    KyArray<MsDgnReferenceRecord*> listed;
    DGNGetReferenceFiles(file, listed);
    // The caller owns the listed records. Holding them here frees them even when an assertion ends
    // the test early.
    const std::vector<std::unique_ptr<MsDgnReferenceRecord>> records(listed.begin(), listed.end());
    ASSERT_EQ(records.size(), 2u);
    ASSERT_EQ(
        DGNChangeRefFilePaths(file, KyArray<std::uint64_t>({records[1]->id}), KyArray<KyString>({path(L"found.dgn")})),
        Status::Ok);
    Drawing imported;
    // Taken from the same open handle, so the conversion has to know the new path without the file
    // being loaded again.
    const DgnItemHandle item = DGNGetItem(file, 0);
    const MsDgnImportOptions options;
    EXPECT_EQ(DGNConvertItemEx(item, &options, &imported.database), Status::Ok);
    const std::vector<ShownLine> lines = visibleLines(imported.database);
    EXPECT_TRUE(lines.size() == 1 && shows(lines, {1, 2, 0}, {4, 2, 0}));
    EXPECT_EQ(DGNCloseItem(item), Status::Ok);
    EXPECT_EQ(DGNCloseFile(file), Status::Ok);
  }
}
