/*
 * Answers questions about the line styles of design files through functions that are offered as
 * symbols of a module. The caller announces a file, asks, and closes it again; announcements nest,
 * and a definition is extracted from the innermost one. Files come from one shared translator,
 * which is also the library host and so can reuse what its caller has loaded. Extraction turns the
 * strokes of a style into the dashes of a host linetype.
 */
#include "platform/dgn/companion/line_style_translator.h"

#include <cmath>

#include "platform/dgn/file/dgn_file.h"
#include "platform/dgn/file/library_host.h"
#include "platform/dgn/tables/line_styles.h"
#include "platform/host/database/db_tables.h"

namespace {

constexpr wchar_t kModule[] = L"KyDgnLsTrans.qmx";
constexpr double kDot = 0.0001;  // master units; a dash of exactly this length

// A file that its caller has loaded with this as its host is not loaded a second time.
class Translator : public DgnLibraryHost {
 public:
  void OnFileCreated(const std::shared_ptr<DgnFile>& file) override {
    // Only weak references are held, so this list keeps no file open; dead ones are swept out at
    // each new file.
    std::erase_if(m_callersFiles, [](const auto& known) { return known.expired(); });
    m_callersFiles.push_back(file);
  }

  void announce(const KyString& path) { m_announced.push_back({path, nullptr}); }
  void close(const KyString& path) {
    const auto last = std::ranges::find(m_announced.rbegin(), m_announced.rend(), path, &Announced::path);
    // Takes out the latest announcement of the path, so nested ones of the same file close from
    // the inside. The step by next is needed because base() of a reverse iterator points one past
    // its element.
    if (last != m_announced.rend()) m_announced.erase(std::next(last).base());
  }

  // Null when it cannot be loaded.
  std::shared_ptr<DgnFile> file(const KyString& path) {
    const auto announced = std::ranges::find(m_announced, path, &Announced::path);
    // A file that was not announced is looked up or loaded for this one question and not kept
    // here.
    if (announced == m_announced.end()) return load(path);
    // A load that failed leaves null, so the next question tries again.
    if (!announced->file) announced->file = load(path);
    return announced->file;
  }
  std::shared_ptr<DgnFile> currentFile() { return m_announced.empty() ? nullptr : file(m_announced.back().path); }

 private:
  std::shared_ptr<DgnFile> load(const KyString& path) const {
    // Searches from the newest, and passes over files that are gone or not loaded yet.
    for (auto known = m_callersFiles.rbegin(); known != m_callersFiles.rend(); ++known) {
      if (auto file = known->lock(); file && file->IsLoaded() && file->GetFileName() == path) return file;
    }
    auto file = DgnFile::Create(DgnDocument::CreateForLocalFile(path), DgnOpenMode::Read, nullptr);
    return file && succeeded(file->LoadDgnFile()) ? file : nullptr;
  }

  struct Announced {
    KyString path;
    std::shared_ptr<DgnFile> file;  // from the first question on
  };
  std::vector<Announced> m_announced;  // the innermost last
  std::vector<std::weak_ptr<DgnFile>> m_callersFiles;
};
Translator translator;
DgnLengthConversion convertLength = nullptr;

struct PatternOf {  // of a compound the first
  using Pattern = const LsStrokePatternComponent*;
  Pattern operator()(std::monostate) const { return nullptr; }
  Pattern operator()(const std::shared_ptr<LsStrokePatternComponent>& pattern) const { return pattern.get(); }
  Pattern operator()(const std::shared_ptr<LsPointComponent>& points) const {
    return points ? points->GetStrokeComponent().get() : nullptr;
  }
  Pattern operator()(const std::shared_ptr<LsCompoundComponent>& compound) const {
    return compound && !compound->parts.empty() ? std::visit(*this, compound->parts.front().component) : nullptr;
  }
};

const LsDefinition* findDefinition(DgnFile* file, const KyString& name) {
  const LsMapEntry* entry = file ? file->GetLineStyleMapP()->Find(name) : nullptr;
  // Requiring a stroke pattern here means that extractDefinition can use the visited pattern
  // without a null check.
  const bool hasPattern = entry && entry->definition && std::visit(PatternOf(), entry->definition->GetComponent());
  // Points into the tables of the file, so the caller must hold the file while using it.
  return hasPattern ? &*entry->definition : nullptr;
}

bool definitionExists(const KyString& name, const KyString& path) {
  return findDefinition(translator.file(path).get(), name) != nullptr;
}

int extractDefinition(const KyString& name, KyDbDatabase*, KyDbObjectId& id) {
  const auto file = translator.currentFile();
  const LsDefinition* definition = findDefinition(file.get(), name);
  if (!definition) return static_cast<int>(Status::UnknownDefinition);
  // The factor is asked for once and applied to each stroke.
  const double scale = convertLength(1.0, true);
  std::vector<double> dashes;
  for (const LsStroke& stroke : std::visit(PatternOf(), definition->GetComponent())->strokes) {
    const double length = stroke.length * scale;
    // Refused before the linetype is opened, so a bad pattern leaves the record untouched.
    if (!std::isfinite(length) || length < 0.0) return static_cast<int>(Status::InvalidInput);
    // Gaps become negative and dots 0. At a scale of 1000, a dash of 0.5, a gap of 0.25 and a dot
    // become 500, -250 and 0, with a pattern length of 750. The dot is compared unscaled, as kDot
    // is in master units.
    dashes.push_back(!stroke.IsDash() ? -length : stroke.length == kDot ? 0.0 : length);
  }
  // A continuous style ends up with no dashes and a pattern length of 0.
  if (definition->IsContinuous()) dashes.clear();

  const KyDbOpened<KyDbLinetypeTableRecord> linetype(id, OpenMode::Write);
  if (!linetype) return static_cast<int>(linetype.status());
  if (Status status = linetype->setNumDashes(static_cast<int>(dashes.size())); failed(status)) {
    return static_cast<int>(status);
  }
  double patternLength = 0.0;
  for (int i = 0; const double dash : dashes) {
    (void)linetype->setDashLengthAt(i++, dash);
    patternLength += std::abs(dash);
  }
  return static_cast<int>(linetype->setPatternLength(patternLength));
}

int getNameById(const KyString& path, std::uint32_t number, KyString& name) {
  const auto file = translator.file(path);
  // Numbers are looked up as signed, so 0xFFFFFFFF asks for style -1. On failure name stays as it
  // was.
  const LsMapEntry* entry = file ? file->GetLineStyleMapP()->Find(static_cast<std::int32_t>(number)) : nullptr;
  if (!entry || entry->name.isEmpty()) return static_cast<int>(Status::UnknownDefinition);
  name = entry->name;
  return static_cast<int>(Status::Ok);
}

void setLoadedFile(const KyString& path) { translator.announce(path); }
void setClosedFile(const KyString& path) { translator.close(path); }
// Cast to the base first, since a void pointer must be turned back into the very type it came
// from: the receiver has to read it as DgnLibraryHost*.
void* getHost() { return static_cast<DgnLibraryHost*>(&translator); }

}  // namespace

void offerLineStyleTranslator(DgnLengthConversion conversion) {
  // Set before anything is offered, because extractDefinition calls it without asking whether it
  // is there.
  convertLength = conversion;
  const auto offer = [](const char* name, auto* function) {
    // The cast drops the signature, so a change of parameters in any of these functions must be
    // matched by whoever looks up the symbol.
    setExportedSymbol(kModule, name, reinterpret_cast<void*>(function));
  };
  offer("LSTRANSLSDefExists", definitionExists);
  offer("LSTRANSExtractLSDef", extractDefinition);
  offer("LSTRANSSetLoadedDgnFile", setLoadedFile);
  offer("LSTRANSSetClosedDgnFile", setClosedFile);
  offer("LSTRANSGetLSNameById", getNameById);
  offer("LSTRANSGetHost", getHost);
}
