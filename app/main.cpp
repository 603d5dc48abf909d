// dgnio, a small host for the command line. It loads the module as any host does and calls its exported functions.
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <string_view>

#include "commands.h"
#include "host.h"
#include "notes.h"
#include "platform/host/runtime/rx.h"
#include "platform/system/code_pages.h"
#include "stopping.h"

namespace {

// The number in files is exact, neither a least nor a most, and needs is the phrase that
// findCommand puts after "needs" in its complaint.
struct Command {
  std::string_view name;
  std::size_t files;
  std::string_view needs;
  void (*run)(const Arguments&);
};
constexpr Command kCommands[] = {{"import", 2, "a design and a drawing", importDesign},
                                 {"export", 2, "a drawing and a design", exportDrawing},
                                 {"info", 1, "a design", printInfo},
                                 {"scan", 1, "a design", scanDesign}};

// The result refers into kCommands, so it stays valid after the call. Two names for info give
// "info needs a design, not 2 names: ...", while too few give the short form without a number.
const Command& findCommand(const Arguments& arguments) {
  const Command* command = std::ranges::find(kCommands, arguments.command, &Command::name);
  if (command == std::end(kCommands)) throw WrongUse("there is no command " + arguments.command);
  const std::size_t count = arguments.files.size();
  const std::string needs = arguments.command + " needs " + std::string(command->needs);
  if (count > command->files) {
    throw WrongUse(needs + ", not " + std::to_string(count) +
                   " names: it takes one file at a time, and a name with blanks needs quotes");
  }
  // An empty name counts as a missing one. As each command takes at least one file, run can rely
  // on files[0] after this check.
  if (count < command->files || std::ranges::count(arguments.files, std::string()) != 0) throw WrongUse(needs);
  return *command;
}

// Version 7 designs hold their letters in the code page of the machine that they are made on.
int codePageOfUser() {
  // This is the C library's own precedence. A variable that is set but empty passes the question
  // on to the next.
  for (const char* name : {"LC_ALL", "LC_CTYPE", "LANG"}) {
    if (const char* locale = std::getenv(name); locale && *locale) return codePageOfLocale(locale);
  }
  return codePageOfLocale({});
}

// Some small installations come without their code pages.
void tellMissingCodePage() {
  if (!missesAnsiPage()) return;
  std::fprintf(stderr,
               "This system lacks code page %d, in which version 7 designs hold the letters of your language; they "
               "were taken for those of page 1252. Install the code pages of the C library.\n",
               ansiPage());
}

void run(const Arguments& arguments) {
  const Command& command = findCommand(arguments);
  setAnsiPage(codePageOfUser());
  setPrintToStandardError(false);  // told at the end, in the user's words
  try {
    // It must live as long as the command runs, since Settings reaches it through
    // LoadedModule::current().
    const LoadedModule module;
    command.run(arguments);
  } catch (const std::bad_alloc&) {
    // As a Failure it reaches the last handler in main, which also cleans up after a stop; the
    // handler for bad_alloc there does not.
    throw Failure(arguments.files[0] + ": " + describe(Status::OutOfMemory));
  }
  // Buffered output may fail only when it is flushed, and ferror remembers earlier failures. A
  // reader that went away, as head does, is no failure.
  const bool isPrinted = std::fflush(stdout) == 0 && !std::ferror(stdout);
  if (!isPrinted && !isReaderGone()) throw Failure("the output cannot be written");
  tellMissingCodePage();
}

}  // namespace

int main(int count, char** texts) {
  constexpr int kFailed = 1, kWrongUse = 2;
  int code = 0;
  std::string source;
  try {
    const Arguments arguments = parseArguments(count, texts);
    if (!arguments.files.empty()) source = arguments.files[0];
    if (arguments.help || count == 1) {
      std::fputs(kUsage, arguments.help ? stdout : stderr);
      return arguments.help ? 0 : kWrongUse;
    }
    stopInOrder();
    run(arguments);
  } catch (const WrongUse& error) {
    // WrongUse is a std::exception too, so its handler has to stand before the general one.
    std::fprintf(stderr, "dgnio: %s; dgnio --help tells how it is used\n", error.what());
    return kWrongUse;
  } catch (const std::bad_alloc&) {
    std::fprintf(stderr, "dgnio: %s\n", describe(Status::OutOfMemory).c_str());
    return kFailed;
  } catch (const std::exception& error) {
    // After a stop, the files go first, because endBySignal then ends the process and the message
    // below is not printed. Without a signal both calls do nothing.
    deleteNewFiles();
    endBySignal();
    std::fprintf(stderr, "dgnio: %s\n", error.what());
    code = kFailed;
  }
  tellPrintedMessages(source);
  return code;
}
