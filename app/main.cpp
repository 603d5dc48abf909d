// dgnio, a small host for the command line. It loads the module as any host does and calls its exported functions.
#include <algorithm>
#include <cstdio>

#include "commands.h"
#include "host.h"
#include "platform/host/runtime/rx.h"

namespace {

struct Command {
  const char* name;
  std::size_t files;
  void (*run)(const Arguments&);
};
constexpr Command kCommands[] = {
    {"import", 2, importDesign}, {"export", 2, exportDrawing}, {"info", 1, printInfo}, {"scan", 1, scanDesign}};

const Command* findCommand(const Arguments& arguments) {
  const Command* command = std::ranges::find(kCommands, arguments.command, &Command::name);
  return command != std::end(kCommands) && arguments.files.size() == command->files ? command : nullptr;
}

}  // namespace

int main(int count, char** texts) {
  constexpr int kFailed = 1, kWrongUse = 2;
  try {
    const Arguments arguments = parseArguments(count, texts);
    const Command* command = findCommand(arguments);
    if (arguments.help || !command) {
      std::fputs(kUsage, arguments.help ? stdout : stderr);
      return arguments.help ? 0 : kWrongUse;
    }
    setPrintToStandardError(false);  // after a failure only its one line is printed
    const LoadedModule module;
    command->run(arguments);
    std::fputs(takePrintedMessages().toUtf8().c_str(), stderr);
    return 0;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "dgnio: %s\n", error.what());
    return kFailed;
  }
}
