// Base of the tests that touch host, system or files: each starts afresh, in a folder of its own, and fails when the
// code under test leaves files behind, objects open, or new objects without an owner. Drawings belong into members of
// the derived fixture or into the test, so that they are gone by then.
#pragma once

#include <gtest/gtest.h>

#include "platform/host/runtime/rx.h"
#include "platform/system/system.h"

inline void PrintTo(const KyString& text, std::ostream* out) { *out << '"' << text.toUtf8() << '"'; }

class HostFixture : public testing::Test {
 protected:
  HostFixture();
  ~HostFixture() override;

  // The test's own folder: what lies in it at the end is the test's affair, but for temporary files.
  const std::string& folder() const { return m_work; }
  KyString path(const KyString& name) const;  // of a file in it, as the library takes it

  void writeFile(const KyString& name, std::string_view content) const;
  std::string readFile(const KyString& name) const;  // fails the test when there is no such file

 private:
  void expectNothingLeft() const;

  int m_looseObjects = 0;
  std::string m_root;
  std::string m_work;
};
