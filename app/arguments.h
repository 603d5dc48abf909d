// The command line of dgnio.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/host/runtime/ky_string.h"

enum class References { Convert, Bind, Underlay, Skip };

struct Arguments {
  std::string command;
  std::vector<std::string> files;
  KyString model;
  std::optional<References> references;  // none: as the settings file says, like the mapping
  KyString mapping;
  std::string seed;
  bool writeV8 = false;
  bool saysVersion = false;  // else a design that is replaced keeps its own
  bool subUnits = false;
  bool explodeText = false;
  bool overwrite = false;
  bool help = false;
};

extern const char* const kUsage;

// Sets the system variables that it meets. Throws WrongUse for an option that the command doesn't know.
Arguments parseArguments(int count, char** texts);
