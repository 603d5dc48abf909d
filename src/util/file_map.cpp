#include "util/file_map.h"

#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "util/path_text.h"
#include "util/same_file.h"
#include "util/util_state.h"

namespace {

KyString nameOf(const KyString& path) { return splitPath(path).fileName().toLower(); }

}  // namespace

std::optional<FileIndex::Identity> FileIndex::identityOf(const KyString& path) {
  FileIdentity file;
  const bool mayOpen = !isUncPath(path.c_str()) || utilState().computers.isReachable(path.c_str());
  if (path.isEmpty() || !mayOpen || !fileIdentity(path, file)) return std::nullopt;
  return Identity(file.device, file.inode, file.size, file.created);
}

std::optional<std::size_t> FileIndex::find(const KyString& path) const {
  if (const auto named = m_byName.find(nameOf(path)); named != m_byName.end()) {
    for (std::size_t number : named->second) {
      if (isSameFileW(m_paths[number].c_str(), path.c_str())) return number;
    }
  }
  const std::optional<Identity> identity = m_byIdentity.empty() ? std::nullopt : identityOf(path);
  const auto known = identity ? m_byIdentity.find(*identity) : m_byIdentity.end();
  return known == m_byIdentity.end() ? std::nullopt : std::optional(known->second);
}

std::size_t FileIndex::add(const KyString& path) {
  if (const std::optional<std::size_t> known = find(path)) return *known;
  const std::size_t number = m_paths.size();
  m_paths.push_back(path);
  m_byName[nameOf(path)].push_back(number);
  if (const std::optional<Identity> identity = identityOf(path)) m_byIdentity.insert_or_assign(*identity, number);
  return number;
}

void FileIndex::remove(std::size_t number) noexcept {
  for (auto& [name, numbers] : m_byName) std::erase(numbers, number);
  std::erase_if(m_byIdentity, [number](const auto& entry) { return entry.second == number; });
  m_paths[number].clear();
}

void FileIndex::clear() noexcept {
  m_paths.clear();
  m_byName.clear();
  m_byIdentity.clear();
}
