/*
 * Checks how long nested conversion sessions keep what they hold, and how reports and questions
 * reach a host's callback. Sessions stack up as scoped objects, and the free functions find the
 * active one by themselves. Open files and name records last until the outermost session ends,
 * while temporary files go with the session that registered them. The callback runs within an
 * MsReportScope and answers by writing a reply into the record.
 */
#include "core/session/session.h"

#include <gtest/gtest.h>
#include <array>

#include "core/session/report.h"
#include "platform/host/database/db_database.h"
#include "platform/host/runtime/services.h"
#include "platform/system/files.h"
#include "tests/support/fake_design_file.h"
#include "tests/support/module_fixture.h"

namespace {

struct SessionTest : ModuleFixture {};

TEST_F(SessionTest, TheOutermostSessionReadsTheElementLimit) {
  // -1 has to become the largest 64-bit number, not the 32-bit 4294967295. 500 is read alike under
  // both type codes.
  struct {
    std::int32_t value;
    int type;
    std::uint64_t limit;
  } cases[] = {{500, 5010, 500}, {500, 5003, 500}, {-1, 5003, ~std::uint64_t{0}}, {0, 5010, 0}};
  for (const auto& c : cases) {
    hostServices().setSystemVariable(L"DGNIMPORTMAX", c.value, c.type);
    MsTransSession outermost;
    EXPECT_EQ(moduleState().importElementLimit, c.limit);
    // Changed while the outermost session lives: the nested one must not read it again.
    hostServices().setSystemVariable(L"DGNIMPORTMAX", 3);
    MsTransSession nested;
    EXPECT_EQ(moduleState().importElementLimit, c.limit);
  }
  hostServices().removeSystemVariable(L"DGNIMPORTMAX");
  MsTransSession session;
  // A variable that does not exist reads as 0.
  EXPECT_EQ(moduleState().importElementLimit, 0u);
}

TEST_F(SessionTest, FilesStayOpenUntilTheOutermostSessionEnds) {
  FakeDesignFile reference;
  FakeOpenFiles list;
  list.files.push_back(&reference);
  FakeModel& model = reference.addModel(L"Plan");
  {
    MsTransSession outermost;
    {
      MsTransSession nested;
      reference.addRef();
      registerOpenedDgnFile(&reference);
      model.setRefTreeIndex(4);
    }
    // Registered inside the nested session, yet the end of that session neither closes the file
    // nor resets the model's index. Both wait for the outermost one, which sets the index back to
    // -1.
    EXPECT_EQ(reference.closeCount, 0);
    EXPECT_EQ(model.getRefTreeIndex(), 4);
    EXPECT_EQ(MsTransSession::innermost(), &outermost);
  }
  EXPECT_EQ(reference.closeCount, 1);
  EXPECT_EQ(model.getRefTreeIndex(), -1);
  EXPECT_EQ(activeSession(), nullptr);
}

TEST_F(SessionTest, AFilerSessionTakesTheOutermostSessionsPlace) {
  struct Filer : MsSessionBase {
  } filer;
  FakeDesignFile reference;
  moduleState().filerSession = &filer;
  {
    MsTransSession session;
    setConversionOptionValue(3);
    setCurrentConversionMode(ConversionMode::All);
    registerOpenedDgnFile(&reference);
    // The setters were called while this session was alive, but its own values are still the
    // defaults: they went to the filer session.
    EXPECT_EQ(session.conversionOptionValue, -1);
    EXPECT_EQ(session.nameMaps().getConversionMode(), ConversionMode::Ask);
  }
  // The file was registered with the filer, so the end of the ordinary session does not close it.
  EXPECT_EQ(reference.closeCount, 0);
  EXPECT_EQ(getConversionOptionValue(), 3);
  EXPECT_EQ(activeConversionMode(), ConversionMode::All);
  // Also drops the pointer to filer, which is a local object of this test.
  resetModuleState();
  EXPECT_EQ(getConversionOptionValue(), -1);
  EXPECT_EQ(activeConversionMode(), ConversionMode::Ask);
}

TEST_F(SessionTest, WhatANestedConversionLearnsIsKeptUntilTheOutermostEnds) {
  const KyString drawing = L"C:\\out\\a.dwg", design = L"C:\\in\\a.dgn";
  {
    MsTransSession outermost;
    {
      MsTransSession nested;
      recordExportedReferenceFile(drawing, design);
      addHandledReferencePath(design);
    }
    EXPECT_EQ(lookupExportedDrawingPath(design), drawing);
    EXPECT_EQ(lookupNameForReferenceFile(drawing), design);
    EXPECT_TRUE(isHandledReferencePath(design));
  }
  // Without a session there is nowhere to keep the path, so the call has no effect.
  addHandledReferencePath(design);
  EXPECT_FALSE(isHandledReferencePath(design));
  EXPECT_EQ(lookupExportedDrawingPath(design), L"");
  EXPECT_EQ(getReferenceFileLevels(design), nullptr);
}

TEST_F(SessionTest, EverySessionDeletesItsTemporaryFilesAndNobodyElses) {
  KyString folder = temporarySubfolder(L"session");
  KyString nestedFile = folder + L"nested.dwg", kept = folder + L"kept.dwg";
  ASSERT_TRUE(createEmptyFile(nestedFile) && createEmptyFile(kept));
  MsTransSession outermost;
  {
    MsTransSession nested;
    nested.addTemporaryFile(nestedFile);
    // A registered file that does not exist when the session ends is no error.
    nested.addTemporaryFile(folder + L"never made.dwg");
    // Registered while still empty and then overwritten with one byte. The change since
    // registration is what saves it from deletion.
    nested.addTemporaryFile(kept);
    ASSERT_TRUE(writeWholeFile(kept, std::array<std::uint8_t, 1>{7}));  // as another program does
  }
  // Checked while outermost is still alive: the nested session deletes its file at its own end.
  EXPECT_FALSE(fileExists(nestedFile));
  EXPECT_TRUE(fileExists(kept));
  deleteFolder(folder);
}

TEST_F(SessionTest, AnAbortedCallsSessionIsForgotten) {
  // Held by pointer so that it can outlive the reset and be destroyed after fresh has begun, out
  // of the usual nesting order.
  auto stale = std::make_unique<MsTransSession>();
  resetConversionSessions();
  MsTransSession fresh;
  EXPECT_EQ(fresh.parent(), nullptr);
  // The late destructor must not disturb the new stack, in which fresh is both ends.
  stale.reset();
  EXPECT_EQ(MsTransSession::outermost(), &fresh);
  EXPECT_EQ(MsTransSession::innermost(), &fresh);
}

// ---- Reports

struct Host {
  std::vector<MsReportRecord> records;
  MsReportRecord::Reply reply = MsReportRecord::Reply::No;
  std::uint8_t goOn = 1;
  static std::uint8_t answer(MsReportRecord* record, void* data) {
    auto& host = *static_cast<Host*>(data);
    // Copied before the reply is written, so the stored records show what arrived and not what was
    // answered.
    host.records.push_back(*record);
    record->reply = host.reply;
    return host.goOn;
  }
};

TEST_F(SessionTest, NotesArriveInOrderWhenTheOutermostCallEnds) {
  Host host, nestedHost;
  // No scope is open yet, so this message is dropped and is missing from the count of 3 below.
  reportMessage(L"nobody listens");
  {
    MsReportScope outermost(Host::answer, &host);
    reportMessageOnce(L"Missing: a.dgn");
    {
      MsReportScope nested(Host::answer, &nestedHost);
      // Goes to the outermost host in its turn; nestedHost gets nothing.
      reportMessage(L"nested");
    }
    // The same text in another case is a repeat and is dropped, while the plain reportMessage
    // after it repeats "nested" and is kept. That leaves three notes.
    reportMessageOnce(L"MISSING: A.DGN");
    reportMessage(L"nested");
    EXPECT_TRUE(host.records.empty());
  }
  ASSERT_EQ(host.records.size(), 3u);
  EXPECT_EQ(host.records[0].text, L"Missing: a.dgn");
  EXPECT_EQ(host.records[2].text, L"nested");
  EXPECT_TRUE(nestedHost.records.empty());
}

TEST_F(SessionTest, AnAnswerForAllEndsTheQuestions) {
  using Reply = MsReportRecord::Reply;
  struct {
    Reply reply;
    ConversionMode answer, modeAfterwards;
  } cases[] = {{Reply::NoToAll, ConversionMode::None, ConversionMode::None},
               {Reply::Yes, ConversionMode::All, ConversionMode::Ask},
               {Reply::YesToAll, ConversionMode::All, ConversionMode::All},
               {Reply::No, ConversionMode::None, ConversionMode::Ask}};
  for (const auto& c : cases) {
    // A new session in each round, so the mode starts at Ask again.
    MsTransSession session;
    ConversionMode answer = ConversionMode::Ask;
    // With nobody listening the conversion goes on and the answer stays as it was.
    EXPECT_TRUE(askConversionQuestion(L"nobody there", answer));
    EXPECT_EQ(answer, ConversionMode::Ask);

    Host host;
    host.reply = c.reply;
    // A zero from the callback makes the question return false, but the reply still sets the
    // answer.
    host.goOn = 0;
    MsReportScope scope(Host::answer, &host);
    EXPECT_FALSE(askConversionQuestion(L"a.dgn", answer));
    EXPECT_EQ(answer, c.answer);
    EXPECT_EQ(activeConversionMode(), c.modeAfterwards);
    (void)askConversionQuestion(L"b.dgn", answer);
    EXPECT_EQ(answer, c.answer);
    // After a reply for all, b.dgn is answered from the remembered mode and the host sees one
    // question. After a plain Yes or No it is asked again, which makes two.
    EXPECT_EQ(host.records.size(), c.modeAfterwards == ConversionMode::Ask ? 2u : 1u);
  }
}

}  // namespace
