// What the library takes from the operating system. Paths are Windows text everywhere above this room: only paths.h
// knows the Linux files behind them, and every file is opened, tested and deleted through files.h.
//
//   paths.h        Windows paths, the drives and shares behind them, path text
//   files.h        whole files, file tests, temporary files, the file class that V7 files are written with
//   code_pages.h   text in a code page
//   profile.h      sections and keys of settings files
//   clock.h        time, tick count, the thread's last error
//   folders.h      module, temporary and documents folder, resources
//   network.h      computer name, shares, drive types, the reachability probe
//   memory.h       the pool for objects that come by the million
//   storage.h      compound files; property_sets.h and ole.h: what they carry
//   images.h       packed bitmaps, sizes of image files
//
// Nothing here throws except RawFile, and std::bad_alloc whatever runs out of memory. All state lives in one object;
// this header is for hosts and tests that set it up.
#pragma once

#include "platform/system/files.h"

void resetSystem();  // drives, shares, folders, clock, probe and planned failures as at the start of a program

// From now on writing any file fails, so that whoever writes takes back what is unfinished. May be called by a signal.
void stopWrites();

void failWrites(const KyString& path, std::uint64_t afterBytes);  // writing this file fails behind that many bytes

void failReads(const KyString& path);  // it can be opened, but not read

enum class StorageCall : std::uint8_t { Open, CreateStream, CreateStorage, Write, Copy, Save };
void failStorage(StorageCall call, int times = 1);  // the next calls of this kind, to any storage, fail

// Files and folders that this room created and that are still there, by their Linux paths. Not those that took the
// place of older ones, nor what another program has put in their place.
std::vector<std::string> createdFiles();
