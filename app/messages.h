// What the numbers that the module answers mean to the person at the command line.
#pragma once

#include <string>

#include "platform/host/runtime/status.h"

std::string describe(Status status);               // "the file was not found (status 72)"
std::string describeLastError();                   // why a design file was refused
std::string unitName(std::uint32_t insunitsCode);  // "metres"; empty for an unknown unit
