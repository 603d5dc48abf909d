/*
 * Tests functions that work on the text of paths: joining and normalizing, taking apart, and
 * checking syntax. Each test runs one table of inputs and wanted results, and no files are
 * created.
 */
#include "util/path_text.h"

#include <gtest/gtest.h>

namespace {

TEST(PathText, Normalizes) {
  const struct {
    const wchar_t *folder, *file;
    const char* path;
  } kCases[] = {
      {L"C:/a/", L"b/c.dgn", R"(C:\a\b\c.dgn)"},
      {L"C:\\a", L"b\\", R"(C:\a\b)"},
      {L"C:/", nullptr, R"(C:\)"},
      {nullptr, L"//srv/Plans/", R"(\\srv\Plans)"},
      {L"file:///C:/a", L"b.dgn", R"(C:\a\b.dgn)"},
      {L"HTTP://srv/a.dgn", nullptr, "HTTP://srv/a.dgn"},
      {nullptr, nullptr, ""},
  };
  for (const auto& row : kCases) EXPECT_EQ(normalizePath(row.folder, row.file).toAnsi(), row.path);
}

// Only the last extension goes, so c.d.dgn has the base c.d. A closing .. counts as part of the
// folder and leaves no name.
TEST(PathText, TakesPathsApart) {
  const struct {
    const wchar_t* path;
    const char *root, *folder, *name, *base;
  } kCases[] = {
      {LR"(C:\a.b\c.d.dgn)", "C:", R"(C:\a.b)", "c.d.dgn", "c.d"},
      {LR"(C:\c)", "C:", R"(C:\)", "c", "c"},
      {L"C:plan.dgn", "C:", R"(C:\)", "plan.dgn", "plan"},
      {L"C:", "C:", "C:", "", ""},
      {LR"(\\srv\plans\a\)", R"(\\srv\plans)", R"(\\srv\plans\a\)", "", ""},
      {LR"(\\srv\data.old)", R"(\\srv\data.old)", R"(\\srv)", "data.old", "data"},
      {L"a/b.dgn", "", "a", "b.dgn", "b"},
      {LR"(a\..)", "", R"(a\..)", "", ""},
      {L"..", "", "..", "", ""},
      {L"b.dgn", "", "", "b.dgn", "b"},
  };
  for (const auto& row : kCases) {
    SCOPED_TRACE(ZlString(row.path).toAnsi());
    EXPECT_EQ(getPathRoot(row.path).toAnsi(), row.root);
    EXPECT_EQ(getParentFolder(row.path).toAnsi(), row.folder);
    EXPECT_EQ(getFileNamePart(row.path).toAnsi(), row.name);
    EXPECT_EQ(getBaseName(row.path).toAnsi(), row.base);
  }
}

// Length is judged first: 260 characters give 4 even when all are asterisks. A forbidden character
// outranks a misplaced colon, so ab:| gives 2 but ab: gives 3.
TEST(PathText, ChecksSyntax) {
  const std::pair<ZlString, int> kCases[] = {
      {LR"(C:\a)", 0},
      {LR"(\\srv\a)", 0},
      {KyString(259, L'a'), 0},
      {KyString(260, L'*'), 4},
      {L"ab:|", 2},
      {L"ab:", 3},
      {L":a", 3},
      {L"C::", 3},
      {LR"(C:\a\\b)", 3},
      {LR"(\\\a)", 3},
  };
  for (const auto& [path, code] : kCases) EXPECT_EQ(static_cast<int>(checkPathSyntax(path)), code) << path.toAnsi();
}

}  // namespace
