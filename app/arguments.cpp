/*
 * Turns the words of the command line into an Arguments value that the commands work from.
 * parseArguments looks options up in the table kOptions, -h apart, and calls the function stored
 * with each, which fills in a field or, for --set, changes a system variable of the host at once.
 * Whether an option fits the command is checked after the last word, as the command may stand
 * behind its options. Wrong input ends in a WrongUse, and variables set before it stay set.
 */
#include "arguments.h"

#include <algorithm>
#include <charconv>
#include <map>

#include "messages.h"
#include "platform/host/runtime/services.h"

// A const at this level would be local to the file; the extern declaration in arguments.h is what
// lets other files use it. The raw string is kept with its line breaks and indentation as typed.
const char* const kUsage = R"(dgnio import DESIGN DRAWING    turns a design file into a drawing
  --model NAME                 another model than the first
  --references convert|bind|underlay|skip
                               attached designs become drawings of their own, blocks, underlays, or nothing
  --explode-text               text nodes become single lines of text
dgnio export DRAWING DESIGN    turns a drawing into a design file; with version 7 every layout on paper goes to a
                               file of its own beside it, "DESIGN - LAYOUT.dgn"
  --v7 | --v8                  its version; without these that of the design that it replaces, else 7
  --references convert|bind|skip
                               external references become designs of their own, cells, or nothing
  --seed DESIGN                gives the new design its units, its origin and its levels, in place of the design that
                               it replaces; in version 8 all that the seed holds stays in the new design
for both:
  --sub-units                  lengths in sub units instead of master units
  --mapping NAME               a mapping setup of the settings file
  --overwrite                  also replaces
                               - files beside the target that an earlier run made of references and layouts
                               - a drawing with texts or lines on its sheets, when the design is of version 7
                               - a design with solids, surfaces or several models
                               - a version 8 design that is damaged or of another program
dgnio info DESIGN              models, units, levels, line styles, references, colours
dgnio scan DESIGN              whether there is anything to convert
  --model NAME                 in another model than the first
for all:
  --set DGNIMPORTMAX=1000      stop an import at this number of entities
  --set DGNIMPORTUNITCONVERSION=0
                               a version 8 design becomes a drawing in millimetres or inches, whatever its unit
  --set DGNMAPPINGPATH=FOLDER  where the settings file lies
)";

namespace {

// Takes NAME=VALUE. The map is both the list of accepted names, in exact letter case, and the
// choice of type: true passes the value on as a number, false as text.
void setVariable(const std::string& setting) {
  static const std::map<std::string, bool> kIsNumber{
      {"DGNIMPORTMAX", true}, {"DGNIMPORTUNITCONVERSION", true}, {"DGNMAPPINGPATH", false}};
  // Without a '=' find gives npos, which min brings down to the length: the whole setting is then
  // the name and the value is empty. With DGNIMPORTMAX=1000 equals is 12 and the value starts at
  // 13.
  const std::size_t equals = std::min(setting.find('='), setting.size());
  const auto known = kIsNumber.find(setting.substr(0, equals));
  if (known == kIsNumber.end()) throw WrongUse("--set " + setting + ": there is no such variable");
  const std::string value = setting.substr(std::min(equals + 1, setting.size()));
  const KyString name = KyString::fromUtf8(known->first);
  if (!known->second) return hostServices().setSystemVariable(name, KyString::fromUtf8(value));
  std::int32_t number = 0;
  const auto [end, error] = std::from_chars(value.data(), value.data() + value.size(), number);
  // from_chars stops at the first character that doesn't fit, so "12x" leaves end short of the
  // last one and is refused. 2147483648 is refused through error, as it exceeds a signed 32-bit
  // number.
  if (value.empty() || error != std::errc() || end != value.data() + value.size() || number < 0) {
    throw WrongUse("--set " + setting + ": a whole number is needed");
  }
  hostServices().setSystemVariable(name, number);
}

References referencesNamed(const std::string& name) {
  static const std::map<std::string, References> kNames{{"convert", References::Convert},
                                                        {"bind", References::Bind},
                                                        {"underlay", References::Underlay},
                                                        {"skip", References::Skip}};
  if (!kNames.contains(name)) throw WrongUse("--references " + name + ": convert, bind, underlay or skip is needed");
  return kNames.at(name);
}

// Saying the same version twice is fine, only a contradiction throws. writeV8 is false both by
// default and after --v7, so saysVersion is what tells exportDrawing not to take the version from
// the design being replaced.
void setVersion(Arguments& all, bool isV8) {
  if (all.saysVersion && all.writeV8 != isV8) throw WrongUse("--v7 and --v8 exclude each other");
  all.writeV8 = isV8;
  all.saysVersion = true;
}

// apply is a plain function pointer, so the lambdas in the table can't capture anything: all that
// they change has to come in through the parameters or be global.
struct Option {
  std::string_view name;
  std::string_view commands;  // that know it; empty: all
  bool hasValue;
  void (*apply)(Arguments& arguments, const std::string& value);
};

constexpr std::string_view kConversions = "import export";
const Option kOptions[] = {
    {"--model", "import scan", true, [](Arguments& all, const std::string& v) { all.model = KyString::fromUtf8(v); }},
    {"--references", kConversions, true,
     [](Arguments& all, const std::string& value) { all.references = referencesNamed(value); }},
    {"--explode-text", "import", false, [](Arguments& all, const std::string&) { all.explodeText = true; }},
    {"--v7", "export", false, [](Arguments& all, const std::string&) { setVersion(all, false); }},
    {"--v8", "export", false, [](Arguments& all, const std::string&) { setVersion(all, true); }},
    {"--seed", "export", true, [](Arguments& all, const std::string& value) { all.seed = value; }},
    {"--sub-units", kConversions, false, [](Arguments& all, const std::string&) { all.subUnits = true; }},
    {"--mapping", kConversions, true,
     [](Arguments& all, const std::string& value) { all.mapping = KyString::fromUtf8(value); }},
    {"--overwrite", kConversions, false, [](Arguments& all, const std::string&) { all.overwrite = true; }},
    {"--set", "", true, [](Arguments&, const std::string& value) { setVariable(value); }},
    {"--help", "", false, [](Arguments& all, const std::string&) { all.help = true; }},
};

}  // namespace

// The number of files isn't checked here, while the commands index files directly. When a plain
// option such as --model is repeated, the last value stays.
Arguments parseArguments(int count, char** texts) {
  // This has to come before the loop, so that a --set of the same variable runs later and wins.
  hostServices().setSystemVariable(L"DGNIMPORTUNITCONVERSION", 1);  // drawings say the unit that they are in
  Arguments arguments;
  std::vector<const Option*> used;
  for (int i = 1; i < count; ++i) {
    const std::string text = texts[i];
    if (text == "-h") {
      arguments.help = true;
    } else if (text.size() > 1 && text.starts_with('-')) {
      // The whole word is compared, so "--model=NAME" is unknown: a value has to be a word of its
      // own.
      const Option* option = std::ranges::find(kOptions, text, &Option::name);
      if (option == std::end(kOptions)) throw WrongUse("unknown option " + text);
      // The increment moves on to the value, which is taken as it stands, even with a '-' in
      // front. After an option that is the last word i equals count, and the throw keeps texts[i]
      // from being read.
      if (option->hasValue && ++i == count) throw WrongUse(text + " needs a value");
      option->apply(arguments, option->hasValue ? texts[i] : "");
      used.push_back(option);
    } else if (arguments.command.empty()) {
      arguments.command = text;
    } else {
      arguments.files.push_back(text);
    }
  }
  for (const Option* option : used) {
    // An empty command is found at position 0 of every text, so options given without a command
    // pass this check.
    if (!option->commands.empty() && option->commands.find(arguments.command) == std::string_view::npos)
      throw WrongUse(arguments.command + " has no option " + std::string(option->name));
  }
  return arguments;
}
