/*
 * Tests whether two paths name one file, how paths change between drives and shares, and the
 * caches behind this. The fixture lays out folders, then puts drives and shares over them and
 * installs a probe that records which computers are asked. Tests compare paths in both directions
 * and look at that record to see that nobody was asked needlessly. Moving the tick count makes
 * cache entries age without waiting.
 */
#include "util/same_file.h"

#include <filesystem>

#include "platform/system/paths.h"
#include "tests/support/host_fixture.h"
#include "util/util_state.h"

namespace {

namespace fs = std::filesystem;

// This computer is HERE; it shares three folders of its drive D:. SRV answers and is drive N:, DEAD does not answer.
class Network : public HostFixture {
 protected:
  Network() {
    resetUtilState();
    for (const char* name : {"/d/Site", "/d/Site2", "/d/data", "/d/old", "/srv/sub", "/dead"})
      fs::create_directories(folder() + name);
    for (const wchar_t* name : {L"d/Site/Plan.dgn", L"srv/Plan.dgn", L"dead/Plan.dgn"}) writeFile(name, "plan");
    setComputerName(L"HERE");
    setDrive(L'D', folder() + "/d");
    setDrive(L'N', folder() + "/srv", LR"(\\SRV\plans)");
    setShare(LR"(\\HERE\site)", folder() + "/d/Site");
    // A share listed without its folder needs a separate question for it, which the test of
    // untellable folders makes fail.
    setShare(LR"(\\HERE\data)", folder() + "/d/data", ShareListing::WithoutFolder);
    setShare(LR"(\\HERE\data.old)", folder() + "/d/old", ShareListing::WithoutFolder);
    setShare(LR"(\\SRV\plans)", folder() + "/srv");
    setShare(LR"(\\DEAD\plans)", folder() + "/dead");
    setTickCount(5000);
    // Names are compared in lower case although the paths write SRV. Zero means an answer; 16
    // means there is no right to ask, which still counts as reachable.
    setProbe([this](const KyString& computer) {
      probed.push_back(computer);
      return computer == L"srv" ? 0u : computer == L"guarded" ? 16u : 4u;
    });
  }

  std::vector<KyString> probed;
};

struct PathPair {
  ZlString first, second;
  bool isSame;
};

// Sameness must not depend on the order of the two paths, so each pair is asked both ways.
void expectSameness(std::initializer_list<PathPair> pairs) {
  for (const auto& [first, second, isSame] : pairs) {
    EXPECT_EQ(isSameFileW(first.c_str(), second.c_str()), isSame) << first.toAnsi() << " and " << second.toAnsi();
    EXPECT_EQ(isSameFileW(second.c_str(), first.c_str()), isSame) << second.toAnsi() << " and " << first.toAnsi();
  }
}

TEST_F(Network, SpellingsOfOnePathAreTheSameWithoutAskingAnybody) {
  // The variable leads to the computer that does not answer. The pair still has to match, by its
  // text alone after expansion.
  setenv("DGN_TEST_PLANS", R"(\\dead\plans)", 1);
  expectSameness({
      {L"//dead/plans/A.dgn", LR"(\\DEAD\Plans\a.DGN)", true},
      {LR"(%DGN_TEST_PLANS%\a.dgn)", LR"(\\dead\plans\x\..\.\a.dgn)", true},
      {L"file:///Q:/a/b.dgn", LR"(q:\a\b.dgn)", true},
      {L"nowhere.dgn", fullPath(L"nowhere.dgn"), true},
      {L"", L"", false},
  });
  EXPECT_FALSE(isSameFileW(nullptr, L"a.dgn"));
  EXPECT_TRUE(probed.empty());
}

TEST_F(Network, FilesThatOpenAreComparedByIdentity) {
  // The hard link gives one file two names in two shares, so only its identity can show the match.
  fs::create_hard_link(folder() + "/d/Site/Plan.dgn", folder() + "/srv/Link.dgn");
  expectSameness({
      {LR"(D:\Site\Plan.dgn)", LR"(\\SRV\plans\Link.dgn)", true},
      {LR"(D:\Site\Plan.dgn)", LR"(\\here\site\plan.dgn)", true},
      {LR"(D:\Site\Plan.dgn)", LR"(N:\Plan.dgn)", false},             // equal in name and content
      {path(L"dead\\Plan.dgn"), LR"(\\DEAD\plans\Plan.dgn)", false},  // not opened: its computer does not answer
  });
  // Each computer is asked once although the pairs run in both directions, and HERE is not asked
  // at all.
  EXPECT_EQ(probed, (std::vector<KyString>{L"srv", L"dead"}));
}

// A file that is not there has no identity to compare, so shares and drives are resolved first and
// the resulting texts decide. Data and data.old check that a share matches by its whole name, not
// by its beginning.
TEST_F(Network, MissingFilesAreComparedByTheirCanonicalPaths) {
  expectSameness({
      {LR"(D:\site\new.dgn)", LR"(\\here\SITE\new.dgn)", true},
      {LR"(D:\Site2\new.dgn)", LR"(\\HERE\site2\new.dgn)", false},
      {LR"(D:\old\new.dgn)", LR"(\\HERE\data.old\new.dgn)", true},
      {LR"(D:\data\new.dgn)", LR"(\\HERE\data.old\new.dgn)", false},
      {LR"(N:\sub\new.dgn)", LR"(\\srv\plans\sub\new.dgn)", true},
      {LR"(N:\Plan.dgn)", LR"(\\srv\plans\new.dgn)", false},
  });
  // Shares of this computer become local paths, while drives that stand for shares become network
  // paths. Both take upper and lower case from the disk.
  EXPECT_EQ(canonicalPath(L"//here/site/PLAN.DGN").toAnsi(), R"(D:\Site\Plan.dgn)");
  EXPECT_EQ(canonicalPath(L"n:/plan.dgn").toAnsi(), R"(\\SRV\plans\Plan.dgn)");
}

TEST_F(Network, LongPathsAreNeitherConvertedNorCut) {
  setenv("DGN_TEST_DRIVE", "D:", 1);
  // With 260 characters in the name, variables and shares are left unresolved, so the first two
  // pairs differ although they lead to the same place. The deep paths differ only at their very
  // end: cutting them to a shorter buffer would make a.dgn and b.dgn equal.
  const ZlString name = KyString(260, L'n'), deep = LR"(D:\)" + KyString(1100, L'f');
  expectSameness({
      {LR"(%DGN_TEST_DRIVE%\)" + name, LR"(D:\)" + name, false},
      {LR"(\\HERE\site\)" + name, LR"(D:\Site\)" + name, false},
      {deep + LR"(\a.dgn)", deep + LR"(\b.dgn)", false},
      {deep + LR"(\a.dgn)", deep + L"/a.dgn", true},
  });
}

TEST_F(Network, PathsGoFromDrivesToSharesAndBack) {
  using enum PathResult;
  // P: lies inside the share of N:, so a file in sub could be written with either drive.
  setDrive(L'P', folder() + "/srv/sub", LR"(\\SRV\plans\sub)");
  const struct {
    decltype(&toUncPath) convert;
    const wchar_t* path;
    PathResult result;
    const char* converted = "";
  } kCases[] = {
      {toUncPath, L"d:/site/a/b.dgn", Ok, R"(\\HERE\site\a\b.dgn)"},
      {toUncPath, LR"(D:\old)", Ok, R"(\\HERE\data.old)"},
      {toUncPath, LR"(N:\b.dgn)", Ok, R"(\\SRV\plans\b.dgn)"},
      {toUncPath, LR"(\\any\where\b.dgn)", Ok, R"(\\any\where\b.dgn)"},
      {toUncPath, LR"(D:\Site2\b.dgn)", NotShared},
      {toUncPath, LR"(Q:\b.dgn)", NoSuchDrive},
      {toUncPath, LR"(D:\Site\*.dgn)", BadPath},
      {toUncPath, L"", BadPath},
      {toLocalPath, L"//here/site/a/b.dgn", Ok, R"(D:\Site\a\b.dgn)"},
      {toLocalPath, LR"(\\srv\plans)", Ok, R"(N:\)"},
      {toLocalPath, LR"(\\srv\plans\sub\b.dgn)", Ok, R"(P:\b.dgn)"},  // the last drive first
      {toLocalPath, L"D:", Ok, R"(D:\)"},
      {toLocalPath, LR"(\\HERE\sites\b.dgn)", NetworkFailure},
      {toLocalPath, LR"(\\SRV\other\b.dgn)", NetworkFailure},
      {toLocalPath, L"b.dgn", BadPath},
  };
  for (const auto& row : kCases) {
    // Old text in the result shows that a failed conversion empties it.
    ZlString converted = L"left over";
    EXPECT_EQ(row.convert(row.path, converted), row.result) << ZlString(row.path).toAnsi();
    EXPECT_EQ(converted.toAnsi(), row.converted);
  }

  const std::pair<std::uint32_t, PathResult> kErrors[] = {{1200, BadPath},   {1201, NoNetwork}, {1203, NoNetwork},
                                                          {1222, NoNetwork}, {2250, NoNetwork}, {53, NetworkFailure}};
  for (const auto& [error, result] : kErrors) {
    // The path would also fit N:, as N:\b.dgn, but P: is asked earlier and its error ends the
    // search. The canonical path then falls back to the path as given.
    setUniversalNameError(L'P', error);
    ZlString converted;
    EXPECT_EQ(toLocalPath(LR"(\\srv\plans\b.dgn)", converted), result) << error;
    EXPECT_EQ(canonicalPath(LR"(P:\b.dgn)").toAnsi(), R"(P:\b.dgn)");
  }
}

TEST_F(Network, SharesWhoseFoldersCannotBeToldArePassedOver) {
  static constexpr wchar_t kLibrary[] = L"netapi32.dll";
  static constexpr decltype(&netShareGetInfo) kDenies = [](auto, auto, auto, auto) { return 5u; };
  const std::pair<void (*)(), PathResult> kCases[] = {
      {[] { setModuleAvailable(kLibrary, false); }, PathResult::NoShareFunction},
      {[] { setExportedSymbol(kLibrary, "NetShareGetInfo", nullptr); }, PathResult::NoShareFunction},
      {[] { setExportedSymbol(kLibrary, "NetApiBufferFree", nullptr); }, PathResult::NoShareFunction},
      {[] { setExportedSymbol(kLibrary, "NetShareGetInfo", reinterpret_cast<void*>(kDenies)); },
       PathResult::AccessDenied},
      {[] { setShare(LR"(\\HERE\data)", ""); }, PathResult::NetworkFailure},
  };
  // This share is added after data, so the search has to get past the one whose folder is unknown
  // to find it.
  setShare(LR"(\\HERE\last)", folder() + "/d/Site2");
  for (const auto& [spoil, result] : kCases) {
    // Both resets come before the spoiling, or one case would carry over into the next. Drives and
    // shares have to outlast them, since the loop does not set them again.
    resetRuntime();
    resetUtilState();
    spoil();
    ZlString found;
    EXPECT_EQ(getShareLocalPath(LR"(\\HERE\data)", found), result);
    expectSameness({{LR"(D:\data\new.dgn)", LR"(\\HERE\data\new.dgn)", false},
                    {LR"(D:\Site2\new.dgn)", LR"(\\HERE\last\new.dgn)", true}});
  }
}

TEST_F(Network, ComputersAreProbedOnceInTenSeconds) {
  NetComputerCache cache;
  EXPECT_TRUE(cache.isReachable(LR"(\\Here\site)"));
  EXPECT_TRUE(probed.empty());
  EXPECT_TRUE(cache.isReachable(LR"(guarded\a)"));  // no right to ask

  // The second start lies 256 ticks before the 32-bit count wraps to zero, so ages must come from
  // an unsigned difference.
  for (const std::uint32_t start : {5000u, 0xFFFFFF00u}) {
    probed.clear();
    // An answer holds for 10000 ticks inclusive. The probe at 0 serves up to 10000, 10001 asks
    // again, and 20001 is just 10000 after that. Odd times use another spelling of the same
    // computer, which must share the entry.
    for (const auto& [later, probes] : {std::pair{0u, 1u}, {10, 1}, {10000, 1}, {10001, 2}, {20001, 2}}) {
      setTickCount(start + later);
      EXPECT_FALSE(cache.isReachable(later % 2 ? LR"(\\DEAD\a)" : LR"(\\dead)"));
      EXPECT_EQ(probed.size(), probes) << start << " + " << later;
    }
  }
}

TEST_F(Network, OldEntriesGoOnlyBeyondFifty) {
  NetComputerCache cache;
  int next = 0;
  const auto sizeAfterAdding = [&](int count) {
    for (; count > 0; --count) cache.isReachable(KyString(std::to_wstring(next++)));
    return cache.size();
  };
  sizeAfterAdding(40);
  // The first 40 entries are now 10001 ticks old but stay while there are no more than 50. The
  // 51st drives them out, leaving 10 + 1 = 11. The next 49 make 60, since nothing is old enough to
  // go.
  setTickCount(15001);
  EXPECT_EQ(sizeAfterAdding(10), 50u);
  EXPECT_EQ(sizeAfterAdding(1), 11u);
  EXPECT_EQ(sizeAfterAdding(49), 60u);
}

TEST_F(Network, SpellingsAreRememberedForAMinute) {
  LongPathCache cache;
  const auto spelled = [&](std::uint32_t ticks) {
    setTickCount(ticks);
    ZlString path = LR"(D:\site\new.dgn)";
    cache.getLongPath(path);
    return path.toAnsi();
  };
  EXPECT_EQ(spelled(0), R"(D:\site\new.dgn)");
  // The file appears after its spelling was remembered, so the old text is returned up to 60000
  // ticks and the disk is read again at 60001.
  writeFile(L"d/Site/NEW.dgn", "");
  EXPECT_EQ(spelled(60000), R"(D:\site\new.dgn)");
  EXPECT_EQ(spelled(60001), R"(D:\Site\NEW.dgn)");
}

}  // namespace
