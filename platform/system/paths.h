// Windows paths and the Linux files behind them.
//
// Drives and shares stand for Linux folders. "Z:" is always "/" and the current drive. Names are found without regard
// to letter case, an exact match first; ".." never leaves the drive or share.
#pragma once

#include <cstdint>
#include <string>

#include "platform/host/runtime/ky_string.h"

enum class Spelling : std::uint8_t { AnyCase, AsWritten };  // of the last component, which is then not searched for
// Empty: names no file. Only the last component may be missing.
std::string toLinuxPath(const KyString& windowsPath, Spelling spelling = Spelling::AnyCase);
KyString toWindowsPath(const std::string& linuxPath);  // empty when the name cannot be said in Windows text

// Text only, the disk is not asked.
struct PathParts {
  KyString drive;   // "D:", or empty
  KyString folder;  // with its last separator
  KyString name;
  KyString extension;  // with the dot

  KyString folderPath() const { return drive + folder; }
  KyString fileName() const { return name + extension; }
};
PathParts splitPath(const KyString& path);
KyString fullPath(const KyString& path);      // absolute, without "." and "..", spelling kept
KyString safeFileName(const KyString& text);  // characters that a file name cannot hold become "_"

KyString longPath(const KyString& path);  // spelled as on the disk; empty when there is no such file or folder

// An empty folder takes the drive or share away. A drive with a universal name ("\\server\share") is a network drive.
void setDrive(wchar_t letter, const std::string& linuxFolder, const KyString& universalName = KyString());
enum class ShareListing : std::uint8_t { WithFolder, WithoutFolder };  // whether localShares() tells the folder
void setShare(const KyString& share, const std::string& linuxFolder, ShareListing listing = ShareListing::WithFolder);
