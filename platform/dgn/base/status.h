// What the calls of the DGN library answer, and how a test makes them fail.
#pragma once

#include <cstdint>

enum class DgnLibraryStatus : std::uint32_t {
  Ok = 0,
  Refused = 0x8000,  // every failure that has no value of its own
  CannotRead = 0x13004,
  CannotWrite = 0x13005,
  NotADesignFile = 0x13007,  // or a damaged one
  NotAttached = 0x13011,     // an attachment is refused, and that is no error
  NewerVersion = 0x13018,    // a form that this library cannot read: a later one, or that of another program
};

constexpr bool failed(DgnLibraryStatus status) { return status != DgnLibraryStatus::Ok; }
constexpr bool succeeded(DgnLibraryStatus status) { return status == DgnLibraryStatus::Ok; }
constexpr DgnLibraryStatus refusedUnless(bool done) { return done ? DgnLibraryStatus::Ok : DgnLibraryStatus::Refused; }

enum class DgnFormat : std::uint32_t { Unknown = 0, V7 = 1, V8 = 2 };

using DgnElementId = std::uint64_t;  // below 2^32; 0: none
using DgnModelId = std::int32_t;
using DgnLevelId = std::uint32_t;
