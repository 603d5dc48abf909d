// Runs the program `dgnio` as a user does, in the test's folder.
#pragma once

#include <sys/wait.h>

#include <cstdio>
#include <filesystem>
#include <string>
#include <utility>

inline std::string dgnioProgram() { return std::filesystem::read_symlink("/proc/self/exe").parent_path() / "dgnio"; }

// Its exit code and everything it prints. The variables come last, so that they can name another language.
inline std::pair<int, std::string> runDgnio(const std::string& folder, const std::string& arguments,
                                            const std::string& variables = {},
                                            const std::string& program = dgnioProgram()) {
  const std::string command =
      "cd " + folder + " && LC_ALL=C HOME=" + folder + " " + variables + program + " " + arguments + " 2>&1";
  std::FILE* output = ::popen(command.c_str(), "r");
  std::string text;
  for (int character; (character = std::fgetc(output)) != EOF;) text += static_cast<char>(character);
  return {WEXITSTATUS(::pclose(output)), text};
}
