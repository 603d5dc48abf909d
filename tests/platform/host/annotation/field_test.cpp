/*
 * Evaluates fields against a drawing and compares what they show with the codes they came from.
 * One table of variables and formats runs against a single database with an author, a file name
 * and a set clock. A second test mixes codes that give no value with stray markers.
 */
#include "platform/host/annotation/db_field.h"

#include <gtest/gtest.h>

#include "platform/host/database/db_database.h"
#include "platform/system/clock.h"

TEST(Field, EvaluatesItsVariablesInTheirFormats) {
  KyDbDatabase database;
  database.setFilename(L"C:\\Plans\\site one.kwg");
  KyDbSummaryInfo info;
  info.setAuthor(L"ann LEE");
  database.setSummaryInfo(info);
  // The database is made before the clock is set, yet its dates read 2001, so a date must not be
  // taken from the clock at construction.
  setClock(981173106);  // 3 February 2001, 04:05:06
  const std::pair<const wchar_t*, const char*> cases[] = {
      {L"Author", "ann LEE"},
      {L"Author \\f \"%tc1\"", "ANN LEE"},
      {L"Author \\f \"%tc2\"", "ann lee"},
      {L"Author \\f \"%tc3\"", "Ann LEE"},
      {L"Author \\f \"%tc4\"", "Ann Lee"},
      {L"Filename", "site one.kwg"},
      {L"Filename \\f \"%tc4%fn2\"", "Site One"},
      {L"Filename \\f \"%fn7\"", "C:\\Plans\\site one.kwg"},
      {L"Filename \\f \"%fn1\"", "C:\\Plans\\"},
      {L"Filesize \\f \"%.2f%by2\"", "0"},  // the file is not there
      {L"SaveDate", "2/3/2001"},
      {L"SaveDate \\f \"dddd, MMMM dd, yyyy\"", "Saturday, February 03, 2001"},
      {L"PlotDate \\f \"d-MMM-yy\"", "3-Feb-01"},
      {L"CreateDate \\f \"M/d/yyyy h:mm:ss tt\"", "2/3/2001 4:05:06 AM"},
      {L"CreateDate \\f \"HH:mm\"", "04:05"},
      {L"CreateDate \\f \"%X\"", "4:05:06 AM"}};
  for (auto [code, value] : cases) {
    KyString whole = KyString(L"%<\\KyVar ") + code + L">%";
    KyDbField field(L"[" + whole + L"]");
    EXPECT_EQ(field.evaluate(63, &database), Status::Ok);
    EXPECT_EQ(KyString(field.getFieldCode(KyDbField::kValues)).toUtf8(), "[%<" + std::string(value) + ">%]");
    EXPECT_EQ(KyString(field.getFieldCode(KyDbField::kCodes)), L"[" + whole + L"]");
  }
}

TEST(Field, KeepsWhatItCannotEvaluateInItsPlace) {
  KyDbDatabase database;
  KyDbField field(L"a %<\\KyExpr 1+1>% b %<\\KyVar Author>% 5 >% 4 %<");
  EXPECT_NE(field.evaluate(63, &database), Status::Ok);
  // A failed expression shows ####, an author that was not set shows ----, and markers without a
  // partner stay as plain text.
  EXPECT_EQ(KyString(field.getFieldCode(KyDbField::kValues)), L"a %<####>% b %<---->% 5 >% 4 %<");
  EXPECT_EQ(field.getFieldCode(1), nullptr);
}
