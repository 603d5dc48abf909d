// What the numbers that the module answers mean to the person at the command line.
#pragma once

#include <stdexcept>
#include <string>

#include "platform/host/runtime/ky_string.h"
#include "platform/host/runtime/status.h"

struct Failure : std::runtime_error {  // ends the program with its one line
  using std::runtime_error::runtime_error;
};
struct WrongUse : Failure {  // of the command line
  using Failure::Failure;
};

void printToUser(const KyString& text);         // on standard error, with the names of files as this system writes them
std::string describe(Status status);            // "the file was not found (status 72)"
std::string describeLastError(bool isDrawing);  // why a file was refused as a design
std::string unitName(std::uint32_t insunitsCode);  // "metres"; empty for an unknown unit
std::string describeSeedError();                   // after a failed export; empty when the seed was not the reason
