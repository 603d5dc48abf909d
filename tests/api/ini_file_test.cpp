/*
 * Writes settings and reads them back, and reads texts set down byte by byte, to fix how IniFile
 * splits lines, trims them and encodes them. The helper value() turns a missing key into
 * "(missing)", so one comparison tells it from an empty value. Tests that touch the disk each work
 * in a folder of their own.
 */
#include "api/settings/ini_file.h"

#include <gtest/gtest.h>

#include "platform/system/system.h"
#include "tests/support/test_folder.h"

namespace {

KyString value(const IniFile& file, const wchar_t* section, const wchar_t* key) {
  KyString text;
  return file.getString(section, key, text) ? text : KyString(L"(missing)");
}

TEST(IniFile, ReadsWhatItWroteAsUtf16) {
  TestFolder folder;
  IniFile written;
  written.setString(L"B", L"Name", L"Straße = 12");
  written.setString(L"B", L"Empty", L"");
  written.setString(L"A", L"k", L"v");
  written.setString(L"", L"k", L"dropped");
  written.setString(L"A", L"", L"dropped");
  ASSERT_TRUE(written.write(folder.path(L"s.ini")));

  // Sections and keys come out sorted, whatever the order of the calls, and entries without a
  // section or key name are gone. A value may contain " = ", as a line is split at its first
  // equals sign.
  std::u16string expected = u"[A]\r\nk=v\r\n[B]\r\nEmpty=\r\nName=Straße = 12\r\n";
  std::string bytes = "\xFF\xFE";
  // Low byte first: ß, U+00DF, becomes DF 00.
  for (char16_t unit : expected) bytes += {static_cast<char>(unit & 0xFF), static_cast<char>(unit >> 8)};
  EXPECT_EQ(folder.read("s.ini"), bytes);

  IniFile read;
  ASSERT_TRUE(read.read(folder.path(L"s.ini")));
  EXPECT_EQ(read.sections(), written.sections());
}

TEST(IniFile, ReadsHandWrittenLines) {
  TestFolder folder;
  KyString path = folder.write("s.ini",
                               "early=1\r\n[S]\r\nlost=1\r\n[T]\r\n[S]\r\n  padded=x  \r\n\r\n   \r\nkey =  two\r\n"
                               "a=b=c\r\n=nothing\r\n; comment\r\n  [U] behind\r\n[no=section]\r\nlast=\xE4");
  IniFile file;
  ASSERT_TRUE(file.read(path));
  EXPECT_EQ(value(file, L"", L"early"), L"1");
  EXPECT_EQ(value(file, L"S", L"lost"), L"(missing)");  // a second header starts the section afresh
  EXPECT_EQ(value(file, L"S", L"padded"), L"x");
  // Only the ends of a line are trimmed. Blanks around the equals sign belong to key and value.
  EXPECT_EQ(value(file, L"S", L"key "), L"  two");
  EXPECT_EQ(value(file, L"S", L"a"), L"b=c");
  EXPECT_EQ(value(file, L"U", L"[no"), L"section]");
  EXPECT_EQ(value(file, L"U", L"last"), L"\u00E4");
  EXPECT_EQ(file.sections().size(), 4u);
}

TEST(IniFile, TakesALineEndOnlyAsCrLf) {
  TestFolder folder;
  IniFile file;
  ASSERT_TRUE(file.read(folder.write("s.ini", "[S]\na=1\nb=2")));
  // Without CrLf the whole file is one line, split at its first equals sign, and it lies before
  // any section.
  EXPECT_EQ(value(file, L"", L"[S]\na"), L"1\nb=2");
  EXPECT_FALSE(file.read(folder.path(L"missing.ini")));
  EXPECT_TRUE(file.read(folder.write("empty.ini", "")));
}

TEST(IniFile, ReadsNumbersLeniently) {
  IniFile file;
  file.setString(L"S", L"number", L" -12 metres");
  file.setString(L"S", L"empty", L"");
  file.setString(L"S", L"word", L"yes");
  struct {
    const wchar_t* key;
    bool found;
    int value;
  } cases[] = {{L"number", true, -12}, {L"empty", true, 0}, {L"word", true, 0}, {L"missing", false, 7}};
  for (const auto& c : cases) {
    // Starts at 1, which no case expects, so each call has to set it. The default 7 serves only a
    // missing key; an unreadable value gives 0.
    int number = 1;
    EXPECT_EQ(file.getInt(L"S", c.key, 7, number), c.found) << c.key;
    EXPECT_EQ(number, c.value) << c.key;
  }
}

TEST(IniFile, KeepsLineEndsInsideOneValue) {
  TestFolder folder;
  IniFile file;
  file.setString(L"A", L"Description", L"first\r\n[B]\nkey=other");
  file.setString(L"B", L"key", L"kept");
  ASSERT_TRUE(file.write(folder.path(L"s.ini")));
  IniFile read;
  ASSERT_TRUE(read.read(folder.path(L"s.ini")));
  // Each Cr and each Lf becomes one space, so the value cannot open section B or replace its key.
  EXPECT_EQ(value(read, L"A", L"Description"), L"first  [B] key=other");
  EXPECT_EQ(value(read, L"B", L"key"), L"kept");
}

TEST(IniFile, LeavesTheOldFileWhenWritingFails) {
  TestFolder folder;
  KyString path = folder.write("s.ini", "[S]\r\na=old");
  IniFile file;
  file.setString(L"S", L"a", L"new");
  failWrites(path, 10);
  EXPECT_FALSE(file.write(path));
  // The failure is set for the whole system layer and would outlast this test.
  resetSystem();
  EXPECT_EQ(folder.read("s.ini"), "[S]\r\na=old");
}

}  // namespace
