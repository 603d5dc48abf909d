// A folder of its own for a test that needs files; gone with everything in it at the end.
#pragma once

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

#include "platform/host/runtime/ky_string.h"
#include "platform/system/paths.h"

// Creates a uniquely named directory under the system's temporary one and deletes it with its
// contents on destruction. Tests put files in and read them back by plain name, and get Windows
// paths to hand to the code under test. It cannot be copied, as two owners would remove the same
// directory.
class TestFolder {
 public:
  TestFolder() {
    // mkdtemp replaces the six X in place, so it needs a buffer that it may change.
    std::string name = (std::filesystem::temp_directory_path() / "dgnio-XXXXXX").string();
    m_path = mkdtemp(name.data());
  }
  ~TestFolder() { std::filesystem::remove_all(m_path); }
  TestFolder(const TestFolder&) = delete;
  TestFolder& operator=(const TestFolder&) = delete;

  const std::filesystem::path& linuxPath() const { return m_path; }
  KyString windowsPath() const { return toWindowsPath(m_path.string()); }
  KyString path(const KyString& name) const { return windowsPath() + L"\\" + name; }

  KyString write(const std::string& name, std::string_view bytes) const {
    // The temporary stream closes at the end of this statement, so the bytes are written out
    // before the path is returned.
    std::ofstream(m_path / name, std::ios::binary).write(bytes.data(), static_cast<std::streamsize>(bytes.size()));
    return path(KyString::fromUtf8(name));
  }
  std::string read(const std::string& name) const {
    std::ifstream file(m_path / name, std::ios::binary);
    // A file that cannot be opened reads as an empty string.
    return {std::istreambuf_iterator<char>(file), {}};
  }

 private:
  std::filesystem::path m_path;
};
