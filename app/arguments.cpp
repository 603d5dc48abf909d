#include "arguments.h"

#include <map>

#include "messages.h"
#include "platform/host/runtime/services.h"

const char* const kUsage = R"(dgnio import DESIGN DRAWING    turns a design file into a drawing
  --model NAME                 another model than the first
  --references convert|bind|underlay|skip
                               attached designs become drawings of their own, blocks, underlays, or nothing
  --explode-text               text nodes become single lines of text
dgnio export DRAWING DESIGN    turns a drawing into a design file
  --v7 | --v8                  its version; 7 unless you say 8
  --references convert|bind|skip
                               external references become designs of their own, cells, or nothing
  --seed DESIGN                the design that the new one begins as, with its units and origin
for both:
  --sub-units                  lengths in sub units instead of master units
  --mapping NAME               a mapping setup of the settings file
  --overwrite                  files made for references may replace existing ones; without it these are kept
dgnio info DESIGN              models, units, levels, line styles, references, colours
dgnio scan DESIGN              whether there is anything to convert
for all:
  --set NAME=VALUE             a host system variable, such as DGNIMPORTMAX=1000
)";

namespace {

void setVariable(const std::string& setting) {
  std::size_t equals = setting.find('=');
  if (equals == std::string::npos || equals == 0) throw Failure("--set " + setting + ": NAME=VALUE is needed");
  KyString name = KyString::fromUtf8(setting.substr(0, equals)), value = KyString::fromUtf8(setting.substr(equals + 1));
  bool isNumber = !value.isEmpty() && value.asUDeci(2) != ~0u;
  if (isNumber)
    hostServices().setSystemVariable(name, static_cast<std::int32_t>(value.asUDeci(2)));
  else
    hostServices().setSystemVariable(name, value);
}

References referencesNamed(const std::string& name) {
  static const std::map<std::string, References> kNames{{"convert", References::Convert},
                                                        {"bind", References::Bind},
                                                        {"underlay", References::Underlay},
                                                        {"skip", References::Skip}};
  if (!kNames.contains(name)) throw Failure("--references " + name + ": convert, bind, underlay or skip is needed");
  return kNames.at(name);
}

}  // namespace

Arguments parseArguments(int count, char** texts) {
  static const std::map<std::string, bool Arguments::*> kSwitches{{"--sub-units", &Arguments::subUnits},
                                                                  {"--explode-text", &Arguments::explodeText},
                                                                  {"--overwrite", &Arguments::overwrite},
                                                                  {"--help", &Arguments::help}};
  Arguments arguments;
  for (int i = 1; i < count; ++i) {
    const std::string text = texts[i];
    const auto value = [&] {
      if (++i == count) throw Failure(text + " needs a value");
      return std::string(texts[i]);
    };
    if (kSwitches.contains(text)) {
      arguments.*kSwitches.at(text) = true;
    } else if (text == "--v7" || text == "--v8") {
      arguments.writeV8 = text == "--v8";
    } else if (text == "--set") {
      setVariable(value());
    } else if (text == "--model") {
      arguments.model = KyString::fromUtf8(value());
    } else if (text == "--mapping") {
      arguments.mapping = KyString::fromUtf8(value());
    } else if (text == "--seed") {
      arguments.seed = value();
    } else if (text == "--references") {
      arguments.references = referencesNamed(value());
    } else if (text.starts_with("--")) {
      throw Failure("unknown option " + text);
    } else if (arguments.command.empty()) {
      arguments.command = text;
    } else {
      arguments.files.push_back(text);
    }
  }
  return arguments;
}
