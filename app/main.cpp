// dgnio, a small host for the command line. It loads the module as any host does and calls its exported functions;
// every command is a few of these calls.
#include <unistd.h>

#include <cstdio>
#include <filesystem>
#include <optional>
#include <stdexcept>
#include <vector>

#include "api/dgnio.h"
#include "messages.h"
#include "platform/dgn/companion/line_style_translator.h"
#include "platform/host/database/db_database.h"
#include "platform/host/runtime/module_loader.h"
#include "platform/host/runtime/services.h"
#include "platform/system/paths.h"

namespace fs = std::filesystem;

namespace {

constexpr const char* kUsage =
    "dgnio import DESIGN DRAWING [--model NAME]   turns a design file into a drawing\n"
    "dgnio export DRAWING DESIGN [--v7 | --v8]    turns a drawing into a design file\n"
    "dgnio info DESIGN                            models, units, levels, line styles, colours, references\n"
    "dgnio scan DESIGN                            whether there is anything to convert\n"
    "  --set NAME=VALUE                           a host system variable, such as DGNIMPORTMAX=1000\n";

struct Failure : std::runtime_error {
  using std::runtime_error::runtime_error;
};

struct Arguments {
  std::vector<std::string> words;  // command and files
  KyString model;
  bool writeV8 = false;
};

// An exported function by its name: DGN(DGNLoadFile)(...).
const KyRxModuleLoader* s_module = nullptr;
template <class Function>
Function& exported(const char* name) {
  Function* function = s_module->function<Function>(name);
  if (!function) throw Failure(std::string("the module does not export ") + name);
  return *function;
}
#define DGN(name) exported<decltype(name)>(#name)

KyString windowsPath(const std::string& path) {
  KyString text = toWindowsPath(path);
  if (text.isEmpty()) throw Failure(path + ": this name cannot be used");
  return text;
}

void require(Status status, const std::string& what) {
  if (failed(status)) throw Failure(what + ": " + describe(status));
}

// What the module would refuse without telling why.
void requireFile(const std::string& path) {
  std::error_code error;
  const auto state = fs::status(path, error);
  const char* wrong = !fs::exists(state)                  ? "there is no such file"
                      : fs::is_directory(state)           ? "it is a folder"
                      : ::access(path.c_str(), R_OK) != 0 ? "it may not be read"
                      : fs::is_empty(path)                ? "it is empty"
                                                          : nullptr;
  if (wrong)
    throw Failure(path + ": " + wrong + " (status " + std::to_string(statusNumber(Status::FileNotFound)) + ")");
}

bool isWriteProtected(const std::string& path) {  // for the superuser too
  std::error_code error;
  const fs::file_status state = fs::status(path, error);
  return fs::exists(state) && (state.permissions() & fs::perms::owner_write) == fs::perms::none;
}

void requireTarget(const std::string& path) {
  std::error_code error;
  const fs::path folder = fs::absolute(path).parent_path();
  const char* wrong = fs::is_directory(path, error)         ? "it is a folder"
                      : !fs::is_directory(folder, error)    ? "its folder does not exist"
                      : ::access(folder.c_str(), W_OK) != 0 ? "its folder cannot be written"
                      : isWriteProtected(path)              ? "it is write-protected"
                                                            : nullptr;
  if (wrong) throw Failure(path + ": " + wrong + " (status " + std::to_string(statusNumber(Status::WriteFailed)) + ")");
}

class DesignFile {
 public:
  explicit DesignFile(const std::string& path) : m_path(path) {
    requireFile(path);
    constexpr std::uint32_t kRead = 0x80000000, kShareAll = 3;
    m_file = DGN(DGNLoadFile)(windowsPath(path), KyString(), kRead, kShareAll);
    if (m_file != kInvalidDgnHandle) return;
    throw Failure(path + ": " + describeLastError());
  }
  ~DesignFile() { DGN(DGNCloseFile)(m_file); }
  DesignFile(const DesignFile&) = delete;
  DesignFile& operator=(const DesignFile&) = delete;
  DgnFileHandle handle() const { return m_file; }
  const std::string& path() const { return m_path; }

 private:
  std::string m_path;
  DgnFileHandle m_file;
};

class Item {  // one model of a design file
 public:
  Item(const DesignFile& file, std::int32_t index) : m_item(DGN(DGNGetItem)(file.handle(), index)) {
    if (m_item == kInvalidDgnHandle) throw Failure(file.path() + ": it has no model to convert");
    require(DGN(DGNGetItemInfo)(m_item, m_info), file.path());
  }
  ~Item() { (void)DGN(DGNCloseItem)(m_item); }  // it is open
  Item(const Item&) = delete;
  Item& operator=(const Item&) = delete;
  DgnItemHandle handle() const { return m_item; }
  const MsDgnItemInfo& info() const { return m_info; }

 private:
  DgnItemHandle m_item;
  MsDgnItemInfo m_info;
};

std::unique_ptr<Item> findItem(const DesignFile& file, const KyString& name) {
  auto count = static_cast<std::int32_t>(DGN(DGNGetItemCount)(file.handle()));
  for (std::int32_t i = 0; i < count; ++i) {
    auto item = std::make_unique<Item>(file, i);
    if (name.isEmpty() || item->info().name.equalsNoCase(name)) return item;
  }
  throw Failure(file.path() + ": there is no model " + name.toUtf8());
}

std::uint8_t printNote(MsReportRecord* record, void*) {
  constexpr std::uint8_t kGoOn = 1;
  using enum MsReportRecord::Kind;  // of the element limit the status tells
  if (record->kind == Note || record->kind == NoteOnce) std::fprintf(stderr, "%s\n", record->text.toUtf8().c_str());
  return kGoOn;
}

void importDesign(const Arguments& arguments) {
  const std::string &source = arguments.words[1], &target = arguments.words[2];
  DesignFile file(source);
  requireTarget(target);
  std::unique_ptr<Item> item = findItem(file, arguments.model);
  KyDbDatabase drawing;
  MsDgnImportOptions options;
  require(DGN(DGNConvertItemEx2)(item->handle(), &options, &drawing, &printNote, nullptr), source);
  require(drawing.saveAs(windowsPath(target)), target);
}

void exportDrawing(const Arguments& arguments) {
  const std::string &source = arguments.words[1], &target = arguments.words[2];
  requireFile(source);
  requireTarget(target);
  KyDbDatabase drawing(KyDbDatabase::Contents::Empty);
  if (Status status = drawing.readDwgFile(windowsPath(source)); failed(status)) {
    std::string place = takePrintedMessages().toUtf8();  // "...: line 12: ..." of a damaged one
    place = place.substr(std::min(place.find("line "), place.size()));
    throw Failure(source + ": " + describe(status) + (place.empty() ? "" : ": " + place.substr(0, place.find('\n'))));
  }
  require(DGN(DGNExport2)(windowsPath(target).c_str(), MsDgnExportOptions(), &drawing, nullptr, arguments.writeV8,
                          &printNote, nullptr),
          target);
}

void printItem(const Item& item) {
  const MsDgnItemInfo& info = item.info();
  std::printf("model %s, %s\n", info.name.toUtf8().c_str(), info.is3d ? "3D" : "2D");
  for (bool master : {true, false}) {
    std::uint32_t unit = 0;
    require(DGN(DGNGetItemUnits)(item.handle(), master, unit), info.name.toUtf8());
    std::printf("  %s unit %.10g m%s%s\n", master ? "master" : "sub", master ? info.masterRatio : info.subRatio,
                unit ? ", " : "", unitName(unit).c_str());
  }
  std::printf("  resolution 1/%u of %.10g m\n", info.uorPerStorage, info.storageRatio);
  KyDbExtents extents;
  require(DGN(DGNGetItemExtents)(item.handle(), true, extents), info.name.toUtf8());
  const KyGePoint3d &low = extents.minPoint(), &high = extents.maxPoint();
  std::printf("  range %.10g %.10g %.10g to %.10g %.10g %.10g\n", low.x, low.y, low.z, high.x, high.y, high.z);
}

void printReferences(const DesignFile& file) {
  KyArray<MsDgnReferenceRecord*> records;
  DGN(DGNGetReferenceFiles)(file.handle(), records);
  for (MsDgnReferenceRecord* listed : records) {
    std::unique_ptr<MsDgnReferenceRecord> record(listed);
    static constexpr const char* kKinds[] = {"", "design", "drawing", "raster", "other"};
    std::printf("reference %s %s%s\n", kKinds[static_cast<int>(record->kind)], record->name.toUtf8().c_str(),
                record->path.isEmpty() ? " (not found)" : "");
  }
}

void printColors(const DesignFile& file) {
  std::uint32_t count = DGN(DGNGetColorTableSize)(file.handle());
  for (std::uint32_t i = 0; i < count; ++i) {
    if (i % 16 == 0) std::printf("%scolours %3u", i ? "\n" : "", i);
    std::uint32_t color = DGN(DGNGetColorTableItem)(file.handle(), i);
    std::printf(" %02x%02x%02x", color & 0xFF, color >> 8 & 0xFF, color >> 16 & 0xFF);
  }
  std::printf("\n");
}

void printInfo(const Arguments& arguments) {
  DesignFile file(arguments.words[1]);
  std::printf("version %d\n", DGN(DGNGetVersion)(file.handle()) == DgnVersion::V7 ? 7 : 8);
  auto count = static_cast<std::int32_t>(DGN(DGNGetItemCount)(file.handle()));
  for (std::int32_t i = 0; i < count; ++i) printItem(Item(file, i));
  for (std::uint32_t i = 0; i < DGN(DGNGetLevelCount)(file.handle()); ++i) {
    KyString name;
    require(DGN(DGNGetLevelName)(DGN(DGNGetLevel)(file.handle(), i), name), file.path());
    std::printf("level %s\n", name.toUtf8().c_str());
  }
  KyArray<KyString> lineStyles;
  DGN(DGNGetLineStyleNames)(file.handle(), lineStyles);
  for (const KyString& name : lineStyles) std::printf("line style %s\n", name.toUtf8().c_str());
  printReferences(file);
  printColors(file);
}

void scanDesign(const Arguments& arguments) {
  const std::string& design = arguments.words[1];
  requireFile(design);
  if (!DGN(DGNIsDgnFile)(windowsPath(design))) throw Failure(design + ": " + describe(Status::NotADesignFile));
  std::uint32_t findings = 0;
  require(DGN(DGNScanDgn)(windowsPath(arguments.words[1]), nullptr, arguments.model, 1, findings), arguments.words[1]);
  if ((findings & dgnscan::kModelMissing) == dgnscan::kModelMissing)
    throw Failure(arguments.words[1] + ": there is no model " + arguments.model.toUtf8());
  std::printf("elements to convert: %s\n", findings & dgnscan::kConvertible ? "yes" : "no");
  std::printf("solids or surfaces: %s\n", findings & dgnscan::kSolids ? "yes" : "no");
  if ((findings & dgnscan::kUnreadable) == dgnscan::kUnreadable) std::printf("a reference cannot be read\n");
}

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

// Where the module keeps its settings. Without a home that can be written they last as long as the program.
class SettingsFolder {
 public:
  SettingsFolder() {
    const char* config = std::getenv("XDG_CONFIG_HOME");
    const char* home = std::getenv("HOME");
    fs::path folder = config ? fs::path(config) : home ? fs::path(home) / ".config" : fs::path();
    std::error_code error;
    if (!folder.empty()) fs::create_directories(folder /= "dgnio", error);
    if (folder.empty() || error || ::access(folder.c_str(), W_OK) != 0) {
      std::string name = (fs::temp_directory_path() / "dgnio-XXXXXX").string();
      if (!::mkdtemp(name.data())) throw Failure(name + ": no folder can be made for the settings");
      folder = m_temporary = name;
    }
    hostServices().setSystemVariable(L"DGNMAPPINGPATH", windowsPath(folder.string()));
  }
  ~SettingsFolder() {
    std::error_code ignored;
    if (!m_temporary.empty()) fs::remove_all(m_temporary, ignored);
  }
  SettingsFolder(const SettingsFolder&) = delete;
  SettingsFolder& operator=(const SettingsFolder&) = delete;

 private:
  fs::path m_temporary;
};

struct Command {
  const char* name;
  std::size_t files;
  void (*run)(const Arguments&);
};
constexpr Command kCommands[] = {
    {"import", 2, importDesign}, {"export", 2, exportDrawing}, {"info", 1, printInfo}, {"scan", 1, scanDesign}};

const Command* parse(int count, char** texts, Arguments& arguments) {
  for (int i = 1; i < count; ++i) {
    std::string text = texts[i];
    auto next = [&] {
      if (++i == count) throw Failure(text + " needs a value");
      return std::string(texts[i]);
    };
    if (text == "--set")
      setVariable(next());
    else if (text == "--model")
      arguments.model = KyString::fromUtf8(next());
    else if (text == "--v7" || text == "--v8")
      arguments.writeV8 = text == "--v8";
    else if (text.starts_with("--"))
      throw Failure("unknown option " + text);
    else
      arguments.words.push_back(text);
  }
  for (const Command& command : kCommands)
    if (!arguments.words.empty() && arguments.words[0] == command.name && arguments.words.size() == command.files + 1)
      return &command;
  return nullptr;
}

std::string modulePath() {
  std::string name = DGNIO_MODULE;
  return name.empty() ? name : (fs::read_symlink("/proc/self/exe").parent_path() / name).string();
}

}  // namespace

int main(int count, char** texts) {
  constexpr int kFailed = 1, kWrongUse = 2;
  try {
    const SettingsFolder settings;
    Arguments arguments;
    const Command* command = parse(count, texts, arguments);
    if (!command) {
      std::fputs(kUsage, stderr);
      return kWrongUse;
    }
    setPrintToStandardError(false);  // the module announces companion modules that it works without
    offerLineStyleTranslator();
    KyRxModuleLoader module(modulePath());
    if (!module.isLoaded()) throw Failure("the module cannot be loaded: " + module.error());
    (void)takePrintedMessages();
    s_module = &module;
    command->run(arguments);
    std::fputs(takePrintedMessages().toUtf8().c_str(), stderr);
    return 0;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "dgnio: %s\n", error.what());
    return kFailed;
  }
}
