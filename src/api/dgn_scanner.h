// Looks into a design file before it is converted: are there elements that convert, solids, references to drawings?
// Every file is read at most once in a scan.
#pragma once

#include <cstdint>
#include <unordered_map>

#include "core/design/scan_records.h"
#include "platform/host/runtime/status.h"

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
