/*
 * Reads, writes, replaces and deletes files under the Linux names that toLinuxPath gives. Whole
 * files are written through NewFile: the bytes go to a temporary file in the target's folder, and
 * only finish renames it to the target, so a failure before that leaves the old contents alone.
 * RawFile works on the file itself and throws FileError when reading, writing or closing fails.
 * Both write through writeAll, and systemState holds what the functions share: planned failures,
 * the last write error and the paths created by this program.
 */
#include "platform/system/files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>
#include <random>
#include <utility>

#include "platform/system/memory.h"
#include "platform/system/new_file.h"
#include "platform/system/state.h"

namespace fs = std::filesystem;

namespace {

constexpr mode_t kWriteBits = S_IWUSR | S_IWGRP | S_IWOTH;
constexpr std::uint64_t kNoPlannedFailure = ~std::uint64_t{0};

class Descriptor {
 public:
  explicit Descriptor(int value) : m_value(value) {}
  Descriptor(const Descriptor&) = delete;
  Descriptor& operator=(const Descriptor&) = delete;
  ~Descriptor() { (void)close(); }
  int get() const { return m_value; }
  bool isOpen() const { return m_value >= 0; }
  // The value is given up before the result is known, so the destructor doesn't close it again.
  // Closing what isn't open succeeds.
  bool close() { return m_value < 0 || ::close(std::exchange(m_value, -1)) == 0; }

 private:
  int m_value;
};

enum class Kind { Missing, File, Folder, Other };

struct Look {  // what stands under a name; links are followed
  std::string path;
  Kind kind = Kind::Missing;
  mode_t mode = 0;
  uid_t owner = 0;
  gid_t group = 0;
  FileAccess access() const { return {owner, group, mode}; }
  // The system refuses root nothing, and others what isn't theirs.
  bool isWritable() const { return (mode & kWriteBits) != 0 && ::access(path.c_str(), W_OK) == 0; }

  explicit Look(std::string name) : path(std::move(name)) {
    struct stat status;
    // Any failure of stat leaves Missing and a mode of 0, so such a name isn't writable either.
    if (path.empty() || ::stat(path.c_str(), &status) != 0) return;
    mode = status.st_mode;
    owner = status.st_uid;
    group = status.st_gid;
    kind = S_ISREG(mode) ? Kind::File : S_ISDIR(mode) ? Kind::Folder : Kind::Other;
  }
};

std::string folderOf(const std::string& path) {
  std::string folder = fs::path(path).parent_path().string();
  return folder.empty() ? "/" : folder;
}

bool mayCreateIn(const std::string& folder) {
  Look look(folder);
  return look.kind == Kind::Folder && look.isWritable();
}

// Whether a file of that name may be written: an existing one for itself, a new one by its folder.
bool mayWrite(const std::string& path) {
  Look look(path);
  if (look.kind == Kind::Missing) return !path.empty() && mayCreateIn(folderOf(path));
  return look.kind == Kind::File && look.isWritable();
}

// Where a name leads through links, also when no file is there yet: links stay links.
std::string behindLinks(std::string path) {
  constexpr int kMostLinks = 40;
  std::error_code error;
  for (int i = 0; i < kMostLinks && fs::is_symlink(path, error); ++i) {
    // A relative link counts from the folder it stands in: /a/b with the link ../c leads to
    // /a/../c. An absolute one replaces the whole path. The limit on rounds ends links that lead
    // in a ring.
    path = (fs::path(path).parent_path() / fs::read_symlink(path, error)).string();
  }
  return path;
}

// Keeps the error for whyWriteFailed and answers false, so that callers can return it directly.
bool refusedWrite(int error) {
  systemState().writeError = error;
  return false;
}

std::uint64_t writesLeft(const std::string& path) {
  const auto& failing = systemState().failingWrites;
  auto planned = failing.find(path);
  return planned == failing.end() ? kNoPlannedFailure : planned->second;
}

// Writes everything or answers false; `left` is what a planned failure still lets through.
bool writeAll(int descriptor, std::span<const std::uint8_t> bytes, std::uint64_t at, std::uint64_t& left) {
  if (systemState().writesStopped) return false;
  // With 100 bytes left and 150 to write, the first 100 still go to the file, `left` falls to 0
  // and the answer is false, like a disk that fills up midway.
  bool planned = bytes.size() > left;
  if (planned) bytes = bytes.first(static_cast<std::size_t>(left));
  if (left != kNoPlannedFailure) left -= bytes.size();
  while (!bytes.empty()) {
    // May write less than asked, hence the loop. The place is given with each call, so rewriting
    // earlier bytes moves no file position.
    ssize_t written = ::pwrite(descriptor, bytes.data(), bytes.size(), static_cast<off_t>(at));
    if (written < 0 && errno == EINTR) continue;
    if (written <= 0) return refusedWrite(written < 0 ? errno : ENOSPC);
    bytes = bytes.subspan(static_cast<std::size_t>(written));
    at += static_cast<std::uint64_t>(written);
  }
  return !planned;
}

// Fewer than asked at the end of the file, none when the file cannot be read.
std::optional<std::size_t> readUpTo(int descriptor, std::span<std::uint8_t> bytes, std::uint64_t at) {
  std::size_t done = 0;
  while (done < bytes.size()) {
    // May also give less than asked before the end; only a count of 0 means the end.
    ssize_t count = ::pread(descriptor, bytes.data() + done, bytes.size() - done, static_cast<off_t>(at + done));
    if (count < 0 && errno == EINTR) continue;
    if (count < 0) return std::nullopt;
    if (count == 0) break;
    done += static_cast<std::size_t>(count);
  }
  return done;
}

// A name must not reach the disk before the contents behind it, or a power cut leaves an empty file under it. Some file
// systems can't be asked for that.
bool reachesDisk(int descriptor) { return ::fsync(descriptor) == 0 || errno == EINVAL; }

// Before a file takes the name of another, and its owner, group and mode where that can be: on some shares nobody is a
// file's owner, and only root gives files away, or to a group that he isn't in.
bool readyToReplace(int descriptor, const FileAccess& old) {
  // An owner of -1 stays as it is, so the second try changes only the group. Neither this nor the
  // mode decides the result; only the sync does.
  const auto giveTo = [&](uid_t owner) { return ::fchown(descriptor, owner, old.group) == 0; };
  (void)(giveTo(old.owner) || giveTo(static_cast<uid_t>(-1)));  // takes bits of the mode away
  (void)::fchmod(descriptor, old.mode & 07777);
  return reachesDisk(descriptor);
}

void rememberCreated(const std::string& path) {
  struct stat status;
  if (::stat(path.c_str(), &status) != 0) return;
  try {
    systemState().createdFiles[path] = status.st_ino;
  } catch (const std::bad_alloc&) {  // the file is there all the same
  }
}
void forgetCreated(const std::string& path) { systemState().createdFiles.erase(path); }
bool isCreated(const std::string& path) { return systemState().createdFiles.contains(path); }

std::string randomName(const std::string& prefix) {
  static std::mt19937_64 random{std::random_device{}()};
  char digits[17];
  // The shift leaves 48 bits, which are exactly 12 hexadecimal digits.
  std::snprintf(digits, sizeof digits, "%012llx", static_cast<unsigned long long>(random() >> 16));
  return prefix + digits;
}

// A new file of a name that no other file has. Its own folder, so that it can be renamed over another one.
int createUnique(const std::string& folder, const std::string& prefix, std::string& name) {
  int descriptor;
  do {
    name = randomName(prefix) + ".tmp";
    // O_EXCL makes the system refuse a name that exists, so no other program can get the same
    // file. Only that refusal leads to another try with a new name.
    descriptor = ::open((folder + "/" + name).c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
  } while (descriptor < 0 && errno == EEXIST);
  return descriptor;
}

KyString withSeparator(const KyString& folder) {
  return folder.endsWith(L"\\") || folder.endsWith(L"/") ? folder : folder + L"\\";
}

}  // namespace

bool fileExists(const KyString& path) {
  Kind kind = Look(toLinuxPath(path)).kind;
  // Devices, pipes and the like count as existing files; folders don't.
  return kind == Kind::File || kind == Kind::Other;
}

bool readWholeFile(const KyString& path, Bytes& bytes) {
  bytes.clear();
  std::string name = toLinuxPath(path);
  // Checked before opening, because opening a pipe could wait for a writer.
  if (Look(name).kind != Kind::File) return false;
  Descriptor file(::open(name.c_str(), O_RDONLY | O_CLOEXEC));
  struct stat status;
  if (!file.isOpen() || ::fstat(file.get(), &status) != 0) return false;
  try {
    const auto size = static_cast<std::size_t>(status.st_size);
    bytes.reserve(size);
    // Stands between reserve and resize: the memory is already the final one, and resize is what
    // first fills it.
    prepareToFill(bytes.data(), size);
    bytes.resize(size);
  } catch (const std::length_error&) {  // larger than any memory
    throw std::bad_alloc();
  }
  const bool isFailing = systemState().failingReads.contains(name);
  // A file that has become shorter since it was measured gives fewer bytes and counts as
  // unreadable. What was added since is left out.
  if (!isFailing && readUpTo(file.get(), bytes, 0) == bytes.size()) return true;
  bytes.clear();
  return false;
}

bool writeWholeFile(const KyString& path, std::span<const std::uint8_t> bytes) {
  NewFile file(path);
  file.write(bytes);
  return file.finish();
}

bool copyFile(const KyString& from, const KyString& to) {
  Bytes bytes;
  if (!readWholeFile(from, bytes) || !writeWholeFile(to, bytes)) return false;
  std::error_code error;
  // Set after the write, which gives the copy a new date. A date that can't be read or set doesn't
  // make the copy fail.
  const fs::file_time_type date = fs::last_write_time(toLinuxPath(from), error);
  if (!error) fs::last_write_time(toLinuxPath(to), date, error);  // some shares keep none
  return true;
}

void MemoryTarget::write(std::span<const std::uint8_t> bytes) {
  m_bytes.insert(m_bytes.end(), bytes.begin(), bytes.end());
  m_position = m_bytes.size();
}

// Replaces bytes that are already there and never makes the contents longer, so the whole range
// must have been written before.
void MemoryTarget::rewrite(std::uint64_t position, std::span<const std::uint8_t> bytes) {
  std::ranges::copy(bytes, m_bytes.begin() + static_cast<std::ptrdiff_t>(position));
}

NewFile::NewFile(const KyString& path, Spelling spelling) {
  const std::string named = toLinuxPath(path, spelling);
  const Look old(named);
  // The rename has to replace the file at the end of the links and not the link itself.
  m_target = behindLinks(named);
  // Both are asked, because a rename needs only the folder's permission and would replace a
  // read-only file as well.
  if (!mayWrite(m_target) || !mayCreateIn(folderOf(m_target))) return;
  m_descriptor = createUnique(folderOf(m_target), "~", m_temporary);
  if (m_descriptor < 0) refusedWrite(errno);
  m_temporary = folderOf(m_target) + "/" + m_temporary;
  if (old.kind == Kind::File) m_old = old.access();
  // Planned failures go by the name as asked for, before links are followed.
  m_writesLeft = writesLeft(named);
  m_isSound = m_descriptor >= 0;
}

NewFile::~NewFile() {
  // finish gives up the descriptor before it renames, so only an unfinished file is deleted here.
  if (m_descriptor < 0) return;
  ::close(m_descriptor);
  ::unlink(m_temporary.c_str());
}

// After one failure nothing more is written, though the position still moves on. Callers may
// therefore write everything without checks and learn the result from finish.
void NewFile::write(std::span<const std::uint8_t> bytes) {
  m_isSound = m_isSound && writeAll(m_descriptor, bytes, m_position, m_writesLeft);
  m_position += bytes.size();
}

void NewFile::rewrite(std::uint64_t position, std::span<const std::uint8_t> bytes) {
  std::uint64_t left = kNoPlannedFailure;  // the room is there
  m_isSound = m_isSound && writeAll(m_descriptor, bytes, position, left);
}

bool NewFile::finish() {
  if (!m_isSound) return false;
  // Owner, mode and contents have to be settled while the descriptor is open and before the new
  // file becomes visible under the old name.
  if (m_old && !readyToReplace(m_descriptor, *m_old)) return false;
  // From here on the destructor leaves the temporary file alone, so a failure has to delete it in
  // this function.
  const bool isClosed = ::close(std::exchange(m_descriptor, -1)) == 0;
  if (!isClosed || ::rename(m_temporary.c_str(), m_target.c_str()) != 0) {
    refusedWrite(errno);
    ::unlink(m_temporary.c_str());
    return false;
  }
  // The rename brings a new inode, so the record of a file made by this program is renewed. A file
  // that others had made before stays unrecorded.
  if (!m_old || isCreated(m_target)) rememberCreated(m_target);
  return true;
}

FolderFiles::FolderFiles(const KyString& folder) : m_folder(withSeparator(folder)) {
  std::error_code error;
  // A folder that can't be read gives no names rather than an error.
  for (fs::directory_iterator entry(toLinuxPath(folder), error); entry != fs::directory_iterator();
       entry.increment(error))
    m_names.insert(KyString::fromUtf8(entry->path().filename().string()).toUpper());
}

// The set knows the names from the start and those written since, in upper case. The disk is asked
// for files that came from elsewhere in the meantime.
bool FolderFiles::isKnown(const KyString& name) const {
  return m_names.contains(name.toUpper()) ||
         Look(toLinuxPath(m_folder + name, Spelling::AsWritten)).kind != Kind::Missing;
}

bool FolderFiles::read(const KyString& name, Bytes& bytes) const {
  return isKnown(name) && readWholeFile(m_folder + name, bytes);
}

bool FolderFiles::write(const KyString& name, std::span<const std::uint8_t> bytes) {
  // The spelling depends on whether the name is known before the write. It joins the set only when
  // finish has succeeded.
  NewFile file(m_folder + name, isKnown(name) ? Spelling::AnyCase : Spelling::AsWritten);
  file.write(bytes);
  if (!file.finish()) return false;
  m_names.insert(name.toUpper());
  return true;
}

// A file that exists is emptied, since Mode::Create truncates it.
bool createEmptyFile(const KyString& path) {
  try {
    RawFile file;
    bool opened = file.open(path, RawFile::Mode::Create);
    file.close();
    return opened;
  } catch (const FileError&) {
    return false;
  }
}

bool replaceFile(const KyString& newFile, const KyString& oldFile) {
  std::string from = toLinuxPath(newFile);
  std::string to = behindLinks(toLinuxPath(oldFile));
  if (Look(from).kind != Kind::File || !mayWrite(to)) return false;
  const Look old(to);
  const bool isNew = old.kind == Kind::Missing;
  if (!isNew) {
    const Descriptor file(::open(from.c_str(), O_RDONLY | O_CLOEXEC));
    // The new file takes over the old one's owner, group and mode, and must have reached the disk
    // before it takes the name.
    if (!readyToReplace(file.get(), old.access())) return false;
  }
  if (::rename(from.c_str(), to.c_str()) != 0) {
    // A rename can't cross file systems. The contents are copied then, and the source is deleted
    // only after the copy has succeeded.
    if (errno != EXDEV) return refusedWrite(errno);
    if (!copyFile(newFile, oldFile)) return false;  // a link may lead to another file system
    ::unlink(from.c_str());
  }
  forgetCreated(from);
  // The target counts as created here if nothing stood there or if this program had made what
  // stood there.
  if (isNew || isCreated(to)) rememberCreated(to);
  return true;
}

bool deleteFile(const KyString& path) {
  std::string name = toLinuxPath(path);
  Look look(name);
  // A file that isn't there counts as deleted.
  if (look.kind == Kind::Missing) return true;
  // The file's own write permission is asked for, as unlink alone would go by the folder and
  // remove read-only files too.
  if (look.kind == Kind::Folder || !look.isWritable() || ::unlink(name.c_str()) != 0) return false;
  forgetCreated(name);
  return true;
}

std::string whyWriteFailed() {
  const int error = systemState().writeError;
  return error ? std::generic_category().message(error) : std::string();
}

// A missing file counts as read-only too, because its mode stays 0.
bool isReadOnlyFile(const KyString& path) { return !Look(toLinuxPath(path)).isWritable(); }

bool isNameTooLong(const KyString& path) {
  struct stat status;
  // The system is asked, since the limit depends on the file system.
  return ::stat(toLinuxPath(path, Spelling::AsWritten).c_str(), &status) != 0 && errno == ENAMETOOLONG;
}

bool isWritableFolder(const KyString& path) {
  std::string folder = toLinuxPath(path);
  if (!mayCreateIn(folder)) return false;
  std::string probe;
  // Permissions alone don't prove that a file can be made, so one is created and deleted again.
  Descriptor file(createUnique(folder, "DGN", probe));
  return file.isOpen() && ::unlink((folder + "/" + probe).c_str()) == 0;
}

bool fileIdentity(const KyString& path, FileIdentity& identity) {
  std::string name = toLinuxPath(path);
  struct statx status;
  if (name.empty() || ::statx(AT_FDCWD, name.c_str(), 0, STATX_BASIC_STATS | STATX_BTIME, &status) != 0) return false;
  if (S_ISDIR(status.stx_mode)) return false;
  // Major number in the upper half, minor in the lower: 8 and 1 give 0x800000001.
  identity.device = std::uint64_t{status.stx_dev_major} << 32 | status.stx_dev_minor;
  identity.inode = status.stx_ino;
  identity.size = status.stx_size;
  bool hasTime = (status.stx_mask & STATX_BTIME) != 0;
  // Nanoseconds since 1970, or 0 where the file system keeps no time of creation.
  identity.created = hasTime ? status.stx_btime.tv_sec * 1'000'000'000 + status.stx_btime.tv_nsec : 0;
  return true;
}

// The empty file stays in place and so keeps its name taken. An empty result means that none could
// be made.
KyString temporaryFile(const KyString& folder, const KyString& prefix) {
  std::string place = toLinuxPath(folder);
  if (!mayCreateIn(place)) return KyString();
  std::string name;
  Descriptor file(createUnique(place, safeFileName(prefix).toUtf8(), name));
  if (!file.isOpen()) return KyString();
  try {
    rememberCreated(place + "/" + name);
    return withSeparator(folder) + KyString::fromUtf8(name);
  } catch (const std::bad_alloc&) {  // nobody else would delete it
    ::unlink((place + "/" + name).c_str());
    throw;
  }
}

KyString temporarySubfolder(const KyString& prefix) {
  KyString folder = temporaryFolder();
  std::string place = toLinuxPath(folder);
  if (!mayCreateIn(place)) return KyString();
  std::string name;
  do {
    name = randomName(safeFileName(prefix).toUtf8());
    // mkdir itself fails on a name that exists, so no separate check is needed. Only the owner
    // gets access.
    if (::mkdir((place + "/" + name).c_str(), 0700) == 0) {
      rememberCreated(place + "/" + name);
      return folder + KyString::fromUtf8(name) + L"\\";
    }
  } while (errno == EEXIST);
  return KyString();
}

bool deleteFolder(const KyString& path) {
  std::string folder = toLinuxPath(path);
  // Only a folder recorded as created by this program is deleted with all it holds.
  if (!isCreated(folder)) return false;
  std::error_code error;
  fs::remove_all(folder, error);
  if (error) return false;
  // Forgets the folder and what was made below it. The added slash keeps /t/ab in the record when
  // /t/a is deleted.
  std::erase_if(systemState().createdFiles,
                [&](const auto& made) { return made.first == folder || made.first.starts_with(folder + "/"); });
  return true;
}

RawFile::~RawFile() {
  if (isOpen()) ::close(m_descriptor);
}

bool RawFile::open(const KyString& path, Mode mode) {
  if (isOpen()) close();
  std::string name = toLinuxPath(path);
  Look look(name);
  bool creates = mode == Mode::Create;
  if (!creates && look.kind != Kind::File) return false;
  if (mode != Mode::Read && !mayWrite(name)) return false;
  int flags = mode == Mode::Read ? O_RDONLY : mode == Mode::Write ? O_WRONLY : O_RDWR;
  m_descriptor = ::open(name.c_str(), flags | O_CLOEXEC | (creates ? O_CREAT | O_TRUNC : 0), 0666);
  if (!isOpen()) return false;
  // Judged by the look taken before opening: a file that was only truncated isn't recorded as
  // created.
  if (look.kind == Kind::Missing) rememberCreated(name);
  m_position = 0;
  m_writesLeft = writesLeft(name);
  m_name = name;
  return true;
}

std::uint64_t RawFile::length() const {
  struct stat status;
  if (!isOpen() || ::fstat(m_descriptor, &status) != 0) throw FileError("cannot measure " + m_name);
  return static_cast<std::uint64_t>(status.st_size);
}

// Returns fewer bytes at the end of the file, 0 when nothing is left, and moves on by what was
// read.
std::size_t RawFile::readSome(std::span<std::uint8_t> bytes) {
  std::optional<std::size_t> count = readUpTo(m_descriptor, bytes, m_position);
  if (!count || systemState().failingReads.contains(m_name)) throw FileError("cannot read " + m_name);
  m_position += *count;
  return *count;
}

void RawFile::read(std::span<std::uint8_t> bytes) {
  if (readSome(bytes) != bytes.size()) throw FileError(m_name + " ends too early");
}

void RawFile::write(std::span<const std::uint8_t> bytes) {
  // The position stays where it was after a failure, even if some of the bytes have reached the
  // file.
  if (!writeAll(m_descriptor, bytes, m_position, m_writesLeft)) throw FileError("cannot write " + m_name);
  m_position += bytes.size();
}

void RawFile::close() {
  // The descriptor is given up even when closing fails, so the destructor doesn't close it twice.
  // The destructor itself reports nothing, so whoever needs to know calls this first.
  if (isOpen() && ::close(std::exchange(m_descriptor, -1)) != 0) throw FileError("cannot finish " + m_name);
}
