// Looks into a design file before it is converted: are there elements that convert, solids, references to drawings?
// Every file is read at most once in a scan.
#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

#include "platform/host/ky_string.h"
#include "platform/host/status.h"

struct MsScanReference {
  KyString path;       // of a file that exists
  KyString modelName;  // empty: the file's default model
};

struct MsScanModelRecord {
  KyString name;
  bool isSheet = false;
  bool is3d = false;
  std::uint32_t convertibleCount = 0;
  std::uint32_t solidCount = 0;  // solids and surfaces
  std::vector<MsScanReference> references;
};

struct MsScanFileRecord {
  KyString defaultModelName;
  std::unordered_map<KyString, MsScanModelRecord> models;  // by lower-case name
};

class MsDgnScanner {
 public:
  enum class Follow : std::uint8_t { ThisModelOnly, References };
  // The findings are the flags of dgnscan.
  [[nodiscard]] Status scan(const KyString& path, const KyString& modelName, Follow follow, std::uint32_t& findings);

 private:
  [[nodiscard]] Status scanModel(const KyString& path, const KyString& modelName, Follow follow,
                                 std::uint32_t& findings);
  void scanReference(const MsScanReference& reference, std::uint32_t& findings);
  [[nodiscard]] Status loadFile(const KyString& path);

  std::unordered_map<KyString, MsScanFileRecord> m_files;  // by lower-case path
};
