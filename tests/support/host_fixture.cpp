/*
 * Gives a test freshly reset services and a folder tree of its own, and checks at the end what the
 * test left. The constructor makes work, temporary and documents below one root and points two
 * system folders at the last two, while path, writeFile and readFile stay within work. The
 * destructor checks before it resets anything or removes the root, because the checks look into
 * folders below it.
 */
#include "tests/support/host_fixture.h"

#include <stdlib.h>

#include <filesystem>
#include <fstream>
#include <sstream>

#include "platform/dgn/base/failures.h"
#include "platform/host/database/db_object.h"
#include "platform/host/runtime/services.h"
#include "platform/system/folders.h"
#include "platform/system/network.h"
#include "platform/system/paths.h"

namespace fs = std::filesystem;

HostFixture::HostFixture() {
  resetSystem();
  resetRuntime();
  resetHostServices();
  resetDgnFailures();
  setPrintToStandardError(false);
  // Counted after the resets, so that the end compares with what was there already and not with
  // zero.
  m_looseObjects = looseObjectCount();
  setProbe([](const KyString&) { return 4u; });  // no other computer answers, and no network is asked

  // mkdtemp replaces the six X in place, so it gets the string's own buffer.
  m_root = (fs::temp_directory_path() / "dgnio-test-XXXXXX").string();
  if (!::mkdtemp(m_root.data())) throw std::runtime_error("no folder for the test");
  m_work = m_root + "/work";
  fs::create_directory(m_work);
  const std::pair<SystemFolder, const char*> kFolders[] = {{SystemFolder::Temporary, "/temporary"},
                                                           {SystemFolder::Documents, "/documents"}};
  for (auto [kind, name] : kFolders) {
    fs::create_directory(m_root + name);
    setFolder(kind, toWindowsPath(m_root + name));
  }
}

HostFixture::~HostFixture() {
  expectNothingLeft();
  resetSystem();
  resetRuntime();
  resetHostServices();
  std::error_code ignored;
  fs::remove_all(m_root, ignored);
}

void HostFixture::expectNothingLeft() const {
  for (KyDbObjectId id : openObjects()) {
    const KyDbObject* object = kydbPeek<KyDbObject>(id);  // null when its drawing is gone
    ADD_FAILURE() << "left open: " << (object ? object->isA()->name() : "object") << " " << std::hex << id.handle();
  }
  EXPECT_EQ(looseObjectCount(), m_looseObjects) << "objects neither added to a drawing nor deleted";
  // Only a plain file below work may stay: a directory or a .tmp file there fails, and so does
  // whatever was created in documents.
  for (const std::string& file : createdFiles()) {
    bool isTemporary = file.ends_with(".tmp") || fs::is_directory(file);
    EXPECT_TRUE(file.starts_with(m_work + "/") && !isTemporary) << "left behind: " << file;
  }
  // The message runs only on failure, when the folder has a first entry to name.
  EXPECT_TRUE(fs::is_empty(m_root + "/temporary"))
      << "left behind: " << fs::directory_iterator(m_root + "/temporary")->path();
}

KyString HostFixture::path(const KyString& name) const { return toWindowsPath(m_work) + L"\\" + name; }

void HostFixture::writeFile(const KyString& name, std::string_view content) const {
  std::ofstream(m_work + "/" + name.toUtf8(), std::ios::binary) << content;
}

std::string HostFixture::readFile(const KyString& name) const {
  std::ifstream file(m_work + "/" + name.toUtf8(), std::ios::binary);
  EXPECT_TRUE(file.is_open()) << name.toUtf8();
  std::ostringstream content;
  content << file.rdbuf();
  return content.str();
}
