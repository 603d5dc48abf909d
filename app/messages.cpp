/*
 * Puts the module's statuses and error numbers into sentences, and prints text with paths in Linux
 * form. The sentences keep the number at their end, so that a rare case can still be told apart.
 * describeLastError and describeSeedError read the last error when they are called, so they have
 * to be called before another failure replaces it.
 */
#include "messages.h"

#include <algorithm>
#include <array>
#include <cstdio>

#include "api/dgnio.h"
#include "platform/system/clock.h"
#include "platform/system/files.h"

// "Z:\home\a.dgn" becomes "/home/a.dgn": the drive goes, its backslash stays, and all backslashes
// from there to the end of the line are turned.
void printToUser(const KyString& text) {
  constexpr std::string_view kRoot = "Z:\\";
  std::string shown = text.toUtf8();
  // The order matters: starting with the first path would turn the backslash of a second one on
  // the same line, and "Z:/" would no longer be found. Each round removes one "Z:", so the loop
  // ends.
  for (std::size_t at; (at = shown.rfind(kRoot)) != std::string::npos;) {  // from the last of a line to its first
    shown.erase(at, 2);
    const std::size_t end = std::min(shown.find('\n', at), shown.size());
    std::replace(shown.begin() + static_cast<std::ptrdiff_t>(at), shown.begin() + static_cast<std::ptrdiff_t>(end),
                 '\\', '/');
  }
  std::fputs(shown.c_str(), stderr);
}

// A status without a case of its own keeps the general text, and its number tells which it was.
std::string describe(Status status) {
  std::string text = "the conversion failed";
  switch (status) {
    case Status::Ok:
      text = "all went well";
      break;
    case Status::InvalidInput:
      text = "the file or the settings cannot be used";
      break;
    case Status::OutOfMemory:
      text = "not enough memory";
      break;
    case Status::NotADesignFile:
      text = "it is no design file, or a damaged one";
      break;
    case Status::FileNotFound:
      text = "the file was not found or cannot be written";
      break;
    case Status::LimitReached:
      text = "the limit of elements (DGNIMPORTMAX) was reached";
      break;
    case Status::Busy:
      text = "another conversion runs";
      break;
    case Status::DamagedFile:
      text = "the drawing is damaged";
      break;
    case Status::NotADrawing:
      text = "it is no drawing";
      break;
    case Status::ExceptionInExport:
      text = "the export broke off";
      break;
    case Status::TargetIsOpen:
      text = "the conversion reads this file";
      break;
    case Status::WriteFailed:
      text = "it could not be written to the end";
      break;
    default:
      break;
  }
  // Only a failed write has a reason to look up. When that is empty, the colon is left out as
  // well.
  const std::string reason = status == Status::WriteFailed ? whyWriteFailed() : std::string();
  return text + (reason.empty() ? "" : ": " + reason) + " (status " + std::to_string(statusNumber(status)) + ")";
}

namespace {
std::string withStatus(const char* text, std::int64_t status) {
  return std::string(text) + " (status " + std::to_string(status) + ")";
}
}  // namespace

// Lack of memory gets the same words as the status for it. When no error was recorded, the number
// is that of InvalidInput; otherwise it is the module's own error number.
std::string describeLastError(bool isDrawing) {
  const auto error = static_cast<DgnError>(getLastError());
  if (error == DgnError::OutOfMemory) return describe(Status::OutOfMemory);
  const char* text =
      isDrawing ? "it is a drawing, which dgnio export turns into a design" : "it is no design file, or a damaged one";
  if (error == DgnError::None) return withStatus(text, statusNumber(Status::InvalidInput));
  if (error == DgnError::CannotOpen) text = "the file cannot be opened";
  if (error == DgnError::UnsupportedForm)
    text = "it is a version 8 file of another program, which cannot be read; ask for one of version 7";
  return withStatus(text, static_cast<std::int32_t>(error));
}

// SeedUnreadable and Damaged share the first text, UnsupportedForm has its own, and any other
// error gives an empty string, so that the caller can tell that the seed was not to blame.
std::string describeSeedError() {
  const auto error = static_cast<DgnError>(getLastError());
  const char* text = "it is no seed for this version";
  if (error == DgnError::UnsupportedForm) {
    text = "this seed is 2D and the drawing is not, or it has a form that cannot be read";
  } else if (error != DgnError::SeedUnreadable && error != DgnError::Damaged) {
    return {};
  }
  return withStatus(text, static_cast<std::int32_t>(error));
}

// The code is the index, so the order of the names must stay: 4 gives "millimetres" and 6
// "metres". Code 0 and those from 21 on give an empty string.
std::string unitName(std::uint32_t insunitsCode) {
  static constexpr std::array kNames{
      "",           "inches",      "feet",        "miles",      "millimetres",        "centimetres", "metres",
      "kilometres", "microinches", "mils",        "yards",      "angstroms",          "nanometres",  "microns",
      "decimetres", "dekametres",  "hectometres", "gigametres", "astronomical units", "light years", "parsecs"};
  return insunitsCode < kNames.size() ? kNames[insunitsCode] : "";
}
