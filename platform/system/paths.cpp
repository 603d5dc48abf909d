/*
 * Translates file names in both directions between Windows text and Linux paths. ParsedPath splits
 * the text, startFolder looks its drive or share up in systemState(), and toLinuxPath hangs the
 * components below that folder. If the result does not exist as written, it goes down folder by
 * folder and asks findEntry, which uses names that keptNames holds in the same shared state.
 * toWindowsPath picks the drive whose folder covers most of the path, which relies on setDrive
 * storing folders in the form that joined() gives.
 */
#include "platform/system/paths.h"

#include <dirent.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <ctime>
#include <cwchar>
#include <filesystem>

#include "platform/system/state.h"

namespace {

bool isSeparator(wchar_t character) { return character == L'\\' || character == L'/'; }
bool isLetter(wchar_t character) {
  // Folding can turn a character beyond ASCII into a plain letter, as the Kelvin sign into "k", so
  // the character itself is tested too.
  return foldCase(character) >= L'a' && foldCase(character) <= L'z' && character < 128;
}

// Adds the components of a path; ".." never leaves the folder that the list starts in.
template <class Text>
void addComponents(std::vector<Text>& components, Text path, Text separators) {
  while (!path.empty()) {
    std::size_t end = std::min(path.find_first_of(separators), path.size());
    Text component = path.substr(0, end);
    path.remove_prefix(std::min(end + 1, path.size()));
    if (component.size() == 2 && component[0] == '.' && component[1] == '.') {
      if (!components.empty()) components.pop_back();
    } else if (!component.empty() && !(component.size() == 1 && component[0] == '.')) {
      // The list holds views into the caller's text, so that text must outlive it.
      components.push_back(component);
    }
  }
}

constexpr std::wstring_view kSeparators = L"\\/";

std::string joined(const std::vector<std::string_view>& components) {
  std::string path;
  for (std::string_view component : components) path.append("/").append(component);
  return path.empty() ? "/" : path;
}

std::string workingFolder() {
  std::error_code error;
  return std::filesystem::current_path(error).string();
}

enum class Start { None, Drive, Share, WorkingFolder };

// What a Windows path starts from, and its components below that, as text.
struct ParsedPath {
  Start start = Start::None;
  wchar_t drive = 0;
  std::wstring_view computer;
  std::wstring_view share;
  std::vector<std::wstring_view> components;

  // "d:a" is read like "d:\a"; there is no working folder for each drive.
  explicit ParsedPath(std::wstring_view path) {
    if (path.empty()) return;
    if (path.size() >= 2 && isLetter(path[0]) && path[1] == L':') {
      start = Start::Drive;
      drive = path[0];
      path.remove_prefix(2);
    } else if (path.size() >= 2 && isSeparator(path[0]) && isSeparator(path[1])) {
      std::wstring_view rest = path.substr(2);
      computer = takeName(rest);
      share = takeName(rest);
      if (computer.empty() || share.empty()) return;
      start = Start::Share;
      path = rest;
    } else if (isSeparator(path[0])) {
      start = Start::Drive;
      drive = L'Z';
    } else {
      start = Start::WorkingFolder;
    }
    // For a relative path this loses a leading "..": "..\b" leaves just "b". toLinuxPath and
    // fullPath therefore go back to the whole text in that case.
    addComponents(components, path, kSeparators);
  }

  // The same start with these components below it.
  template <class Components>
  KyString withComponents(const Components& below) const {
    KyString result = start == Start::Share ? L"\\\\" + KyString(computer) + L"\\" + share : KyString(1, drive) + L":";
    for (const auto& component : below) (result += L'\\') += component;
    return start == Start::Drive && below.empty() ? result + L"\\" : result;
  }

 private:
  static std::wstring_view takeName(std::wstring_view& rest) {
    std::size_t end = std::min(rest.find_first_of(kSeparators), rest.size());
    std::wstring_view name = rest.substr(0, end);
    rest.remove_prefix(std::min(end + 1, rest.size()));
    return name;
  }
};

std::string startFolder(const ParsedPath& path) {
  SystemState& state = systemState();
  if (path.start == Start::Drive) return state.drive(path.drive)->folder;
  if (path.start == Start::Share) {
    for (const SystemState::Share& share : state.shares)
      if (share.computer.equalsNoCase(path.computer) && share.name.equalsNoCase(path.share)) return share.folder;
  }
  return std::string();
}

template <class Visit>
void forEachEntry(const std::string& folder, Visit visit) {
  // A folder that cannot be opened is visited as if empty. The name handed on lies in readdir's
  // buffer, so a visitor must copy what it keeps.
  std::unique_ptr<DIR, int (*)(DIR*)> entries(opendir(folder.c_str()), closedir);
  while (const dirent* entry = entries ? readdir(entries.get()) : nullptr) visit(std::string_view(entry->d_name));
}

using FolderNames = SystemState::FolderNames;

// A folder is read once for many questions, and again when its time has changed. Some disks count that in steps of two
// seconds, so what is read sooner after a change may miss the next one, and is not kept: null.
const FolderNames* keptNames(const std::string& folder) {
  constexpr std::int64_t kSecond = 1'000'000'000, kCoarsestStep = 2 * kSecond;
  const auto nanoseconds = [](const timespec& time) { return time.tv_sec * kSecond + time.tv_nsec; };
  struct stat status {};
  timespec now{};
  if (::stat(folder.c_str(), &status) != 0) return nullptr;
  const std::int64_t changed = nanoseconds(status.st_mtim);
  FolderNames& known = systemState().folderNames[folder];
  if (known.changed == changed) return &known;
  known = {};
  clock_gettime(CLOCK_REALTIME, &now);
  // Changed at 10.0 s and asked at 11.5 s is too soon, so findEntry reads the folder itself. From
  // just over 12 s on, the names are kept.
  if (nanoseconds(now) - changed <= kCoarsestStep) return nullptr;
  forEachEntry(folder, [&](std::string_view name) {
    // The order of readdir is arbitrary, so of names that share a key the first in byte order
    // stays, as in findEntry's own search.
    const auto [entry, isNew] = known.entries.try_emplace(KyString::fromUtf8(name), name);
    if (!isNew && name < entry->second) entry->second = name;
  });
  // The folder's time was asked before its names were read, so a change during the reading makes
  // the next call read again.
  known.changed = changed;
  return &known;
}

bool isPlain(std::string_view name) {
  return std::ranges::all_of(name, [](char letter) { return static_cast<unsigned char>(letter) < 0x80; });
}
char plainLower(char letter) { return letter >= 'A' && letter <= 'Z' ? static_cast<char>(letter + 32) : letter; }

// The entry that is equal without regard to letter case; of several the first in byte order. Empty: there is none.
std::string findEntry(const std::string& folder, const KyString& name) {
  if (const FolderNames* names = keptNames(folder)) {
    const auto found = names->entries.find(name);
    return found == names->entries.end() ? std::string() : found->second;
  }
  std::string found;
  const std::string wanted = name.toUtf8();
  const bool isWantedPlain = isPlain(wanted);
  const auto isEqual = [&](std::string_view entry) {  // large folders are full of plain names
    // Comparing bytes is enough when both names are ASCII. Otherwise both are compared as wide
    // text, since folding may still make them equal.
    if (!isWantedPlain || !isPlain(entry)) return KyString::fromUtf8(entry).equalsNoCase(name);
    return std::ranges::equal(entry, wanted, {}, plainLower, plainLower);
  };
  forEachEntry(folder, [&](std::string_view entry) {
    // With "readme" and "README" on the disk, "ReadMe" finds "README", as "R" (0x52) sorts before
    // "r" (0x72).
    if ((found.empty() || entry < found) && isEqual(entry)) found = entry;
  });
  return found;
}

bool existsExactly(const std::string& path) {
  struct stat status;
  // lstat does not follow links, so a link whose target is missing still counts as existing.
  return lstat(path.c_str(), &status) == 0;
}

}  // namespace

std::string toLinuxPath(const KyString& windowsPath, Spelling spelling) {
  // The system calls take text that ends at the first 0 and would see a shorter path, so such a
  // name is refused.
  if (windowsPath.find(std::wstring_view(L"\0", 1)) != KyString::npos) return std::string();
  ParsedPath path(windowsPath);
  std::vector<std::wstring_view> components = path.components;
  std::string at;
  KyString working;  // the components refer to it
  if (path.start == Start::WorkingFolder) {
    working = KyString::fromUtf8(workingFolder());
    // Starts over from the whole text, so that ".." can climb out of the working folder: /home/a
    // and "..\b" give /home/b. The working folder is split at "/" alone, because a Linux name may
    // hold a backslash.
    components.clear();
    addComponents(components, working.view(), std::wstring_view(L"/"));
    addComponents(components, windowsPath.view(), kSeparators);
    at = "/";
  } else {
    at = startFolder(path);
  }
  if (at.empty()) return at;
  std::string asWritten = at;
  for (const std::wstring_view component : components)
    asWritten.append(asWritten.ends_with('/') ? "" : "/").append(KyString(component).toUtf8());
  if (existsExactly(asWritten)) return asWritten;  // nearly always, and one question to the disk
  for (std::size_t i = 0; i < components.size(); ++i) {
    KyString name(components[i]);
    std::string folder = at.ends_with('/') ? at : at + '/';
    at = folder + name.toUtf8();
    const bool isLast = i + 1 == components.size();
    // An exact name wins over the search. With AsWritten the last name stays as given, but the
    // folders in front of it are still searched.
    if ((isLast && spelling == Spelling::AsWritten) || existsExactly(at)) continue;
    // A match replaces the written name for the steps below it. Without one, a missing last
    // component stays as written and a missing folder ends in an empty result.
    std::string entry = findEntry(folder, name);
    if (!entry.empty())
      at = folder + entry;
    else if (!isLast)
      return std::string();
  }
  return at;
}

KyString toWindowsPath(const std::string& linuxPath) {
  if (linuxPath.empty()) return KyString();
  std::vector<std::string_view> components;
  std::string working = linuxPath[0] == '/' ? std::string() : workingFolder();
  addComponents(components, std::string_view(working), std::string_view("/"));
  addComponents(components, std::string_view(linuxPath), std::string_view("/"));
  std::string path = joined(components);

  const SystemState::Drive* best = nullptr;
  auto& drives = systemState().drives;
  for (const SystemState::Drive& drive : drives) {
    // The "/" behind the folder matters: a drive on /home/a must not cover /home/ab.
    bool covers = drive.folder == "/" || path == drive.folder ||
                  (!drive.folder.empty() && path.starts_with(drive.folder) && path[drive.folder.size()] == '/');
    // With D: on /home and E: on /home/a, /home/a/x becomes "E:\x". If two drives share a folder,
    // the first letter wins.
    if (covers && (!best || drive.folder.size() > best->folder.size())) best = &drive;
  }
  std::string rest = path.substr(best->folder == "/" ? 0 : best->folder.size());
  KyString text = KyString::fromUtf8(rest);
  // A backslash in a Linux name would read as a separator, and bytes that do not survive the way
  // to wide text and back could not be found again.
  if (text.contains(L"\\") || text.toUtf8() != rest) return KyString();
  text.replace(L"/", L"\\");
  wchar_t letter = static_cast<wchar_t>(L'A' + (best - drives.data()));
  return KyString(1, letter) + L":" + (text.isEmpty() ? std::wstring_view(L"\\") : text.view());
}

PathParts splitPath(const KyString& path) {
  PathParts parts;
  std::wstring_view rest = path;
  if (rest.size() >= 2 && rest[1] == L':') {
    parts.drive = path.left(2);
    rest.remove_prefix(2);
  }
  std::size_t separator = rest.find_last_of(kSeparators);
  std::size_t folder = separator == std::wstring_view::npos ? 0 : separator + 1;
  parts.folder = KyString(rest.substr(0, folder));
  rest.remove_prefix(folder);
  // "a.tar.gz" splits into "a.tar" and ".gz"; ".profile" has an empty name and is all extension.
  std::size_t dot = std::min(rest.rfind(L'.'), rest.size());
  parts.name = KyString(rest.substr(0, dot));
  parts.extension = KyString(rest.substr(dot));
  return parts;
}

KyString fullPath(const KyString& path) {
  ParsedPath parsed(path);
  if (parsed.start == Start::None) return path;  // nothing, or the beginning of a share's name
  if (parsed.start == Start::WorkingFolder) {
    KyString relative = path;
    relative.replace(L"\\", L"/");
    // Goes through the Linux form to learn which drive covers the working folder: in /home/a/x,
    // with D: on /home/a, "..\b" becomes "D:\b".
    return toWindowsPath(workingFolder() + "/" + relative.toUtf8());
  }
  return parsed.withComponents(parsed.components);
}

KyString safeFileName(const KyString& text) {
  KyString result = text;
  for (std::size_t i = 0; i < result.length(); ++i)
    if (result[i] < 32 || std::wcschr(L"\\/:*?\"<>|", result[i])) result[i] = L'_';
  return result;
}

KyString longPath(const KyString& path) {
  KyString full = fullPath(path);
  std::string file = toLinuxPath(full);
  // toLinuxPath also gives a path when just the last component is missing, hence the second test.
  if (file.empty() || !existsExactly(file)) return KyString();
  ParsedPath parsed(full);
  std::vector<std::string_view> onDisk;
  addComponents(onDisk, std::string_view(file), std::string_view("/"));
  std::vector<KyString> spelled;  // the drive's or share's own folder is not part of the path
  // toLinuxPath adds one name per component, so both lists match at their ends. With D: on
  // /home/a, "D:\docs\x" has four names on the disk and two components, so the loop starts at
  // index 2.
  for (std::size_t i = onDisk.size() - parsed.components.size(); i < onDisk.size(); ++i)
    spelled.push_back(KyString::fromUtf8(onDisk[i]));
  return parsed.withComponents(spelled);
}

namespace {

std::string normalFolder(const std::string& folder) {
  std::vector<std::string_view> components;
  std::string working = folder.starts_with('/') ? std::string() : workingFolder();
  addComponents(components, std::string_view(working), std::string_view("/"));
  addComponents(components, std::string_view(folder), std::string_view("/"));
  return joined(components);
}

}  // namespace

void setDrive(wchar_t letter, const std::string& linuxFolder, const KyString& universalName) {
  SystemState::Drive* drive = systemState().drive(letter);
  // Z: cannot be changed, as toWindowsPath counts on it to cover a path that no other drive does.
  if (!drive || foldCase(letter) == L'z') return;
  *drive = {linuxFolder.empty() ? std::string() : normalFolder(linuxFolder), universalName, 0};
}

void setShare(const KyString& share, const std::string& linuxFolder, ShareListing listing) {
  ParsedPath path(share);
  if (path.start != Start::Share) return;
  auto& shares = systemState().shares;
  // The old entry goes first, so a name stands in the list at most once and an empty folder simply
  // removes it.
  std::erase_if(shares, [&](const SystemState::Share& known) {
    return known.computer.equalsNoCase(path.computer) && known.name.equalsNoCase(path.share);
  });
  if (linuxFolder.empty()) return;
  shares.push_back({KyString(path.computer), KyString(path.share), normalFolder(linuxFolder), listing});
}
