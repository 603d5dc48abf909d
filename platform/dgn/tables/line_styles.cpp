/*
 * Builds line style definitions, stores them in resource files and brings them into a file's map
 * under a number. A definition is made by LsResourceFileMap, filled by the caller with components,
 * written by Commit and read again by OpenFile. ImportFromResourceFile looks it up by name and
 * puts a deep copy into the map, so later changes to the resource's definition do not reach the
 * file.
 */
#include "platform/dgn/tables/line_styles.h"

#include "platform/dgn/base/archive.h"
#include "platform/dgn/file/dgn_file.h"

namespace {

// A resource file is this mark, then one definition after the other.
constexpr std::array<std::uint8_t, 8> kMark{'K', 'y', 'L', 'i', 'n', 'e', 's', '1'};

// The common part of the Create functions: a record with default values and the given name, owned
// by the caller through the shared pointer.
template <class Record>
std::shared_ptr<Record> named(const KyString& name) {
  auto record = std::make_shared<Record>();
  record->name = name;
  return record;
}

// With components of its own.
LsDefinition deepCopy(LsDefinition& definition) {
  // Components are held by shared pointers, so a plain copy would share them with the source.
  // Writing the definition to bytes and reading it back creates new ones.
  Bytes bytes;
  DgnArchive{bytes}(definition);
  LsDefinition copy;
  DgnArchive{bytes, nullptr}(copy);
  return copy;
}

}  // namespace

LsStroke* LsStrokePatternComponent::InsertStroke(double length, double startWidth, double endWidth,
                                                 std::uint32_t widthMode, std::uint32_t capMode) {
  // Written as a negation so that a length that is not a number is refused along with the negative
  // ones; zero is allowed.
  if (!(length >= 0.0)) return nullptr;
  strokes.push_back({length, startWidth, endWidth, widthMode, capMode});
  return &strokes.back();
}

DgnLibraryStatus LsSymbolGraphicsCreator::ProcessTextString(const TextString& text) {
  texts.push_back(text);
  return DgnLibraryStatus::Ok;
}

LsSymbolReference* LsPointComponent::AppendSymbolForStroke(std::shared_ptr<LsSymbolComponent> symbol,
                                                           std::uint32_t stroke, double x, double y, double rotation) {
  if (!symbol) return nullptr;
  symbols.push_back({std::move(symbol), stroke, x, y, rotation});
  return &symbols.back();
}

DgnLibraryStatus LsCompoundComponent::AppendComponent(Component component, double offset) {
  // Whichever kind of component the variant holds, its pointer must not be null.
  if (std::visit([](const auto& held) { return !held; }, component)) return DgnLibraryStatus::Refused;
  parts.push_back({std::move(component), offset});
  return DgnLibraryStatus::Ok;
}

DgnLibraryStatus LsResourceFileMap::CreateNewFile(const KyString& path) {
  // A new file holds the mark alone, which OpenFile accepts as a file without definitions.
  return writeWholeFile(path, kMark) ? DgnLibraryStatus::Ok : DgnLibraryStatus::CannotWrite;
}

std::shared_ptr<LsResourceFileMap> LsResourceFileMap::OpenFile(const KyString& path) {
  Bytes bytes;
  if (!readWholeFile(path, bytes)) return nullptr;
  auto map = std::make_shared<LsResourceFileMap>();
  map->m_path = path;
  DgnArchive io(bytes, nullptr);
  std::array<std::uint8_t, 8> mark{};
  io(mark);
  // With a wrong mark the loop is not entered, and the test at the end answers null.
  while (mark == kMark && !io.atEnd()) {
    std::shared_ptr<LsDefinition> definition;
    io(definition);
    // Commit only appends, so a name can occur more than once in a file; the last definition read
    // wins.
    map->m_definitions[definition->name] = definition;
  }
  return mark == kMark && !io.hasFailed() ? map : nullptr;
}

DgnLibraryStatus LsResourceFileMap::Commit() {
  Bytes bytes;
  // Definitions are turned into bytes here and not when they are created, so what the caller set
  // in the meantime is included.
  for (auto& definition : m_uncommitted) DgnArchive{bytes}(definition);
  try {
    RawFile file;
    if (!file.open(m_path, RawFile::Mode::Write)) return DgnLibraryStatus::CannotWrite;
    // New definitions go behind the mark and those already in the file.
    file.seek(file.length());
    file.write(bytes);
    file.close();
  } catch (const FileError&) {
    return DgnLibraryStatus::CannotWrite;
  }
  // Reached only after the file was written and closed. A failed commit keeps its definitions in
  // the list for another attempt.
  m_uncommitted.clear();
  return DgnLibraryStatus::Ok;
}

std::shared_ptr<LsDefinition> LsResourceFileMap::CreateLineStyleDefinition(const KyString& name) {
  // Both containers hold the same object, so FindDefinition shows the caller's changes at once,
  // before any commit.
  return m_definitions[name] = m_uncommitted.emplace_back(named<LsDefinition>(name));
}

std::shared_ptr<LsDefinition> LsResourceFileMap::FindDefinition(const KyString& name) const {
  const auto found = m_definitions.find(name);
  return found == m_definitions.end() ? nullptr : found->second;
}

std::shared_ptr<LsStrokePatternComponent> LsResourceFileMap::CreateStrokePatternComponent(const KyString& name) {
  return named<LsStrokePatternComponent>(name);
}
std::shared_ptr<LsCompoundComponent> LsResourceFileMap::CreateCompoundComponent(const KyString& name) {
  return named<LsCompoundComponent>(name);
}
std::shared_ptr<LsPointComponent> LsResourceFileMap::CreatePointComponent(const KyString& name) {
  return named<LsPointComponent>(name);
}
std::shared_ptr<LsSymbolComponent> LsResourceFileMap::CreateSymbolComponent(const KyString& name) {
  return named<LsSymbolComponent>(name);
}

DgnLibraryStatus LsMap::AddEntry(LsMapEntry entry) {
  if (Find(entry.id)) return DgnLibraryStatus::Refused;
  m_entries.add(std::move(entry));
  return DgnLibraryStatus::Ok;
}

DgnLibraryStatus LsMap::ImportFromResourceFile(const KyString& name, const LsResourceFileMap& resources) {
  const std::shared_ptr<LsDefinition> definition = resources.FindDefinition(name);
  if (!definition) return DgnLibraryStatus::Refused;
  if (LsMapEntry* old = m_entries.find(name)) {
    // The entry keeps its number, so elements that refer to the style by number take on the new
    // definition.
    old->definition = deepCopy(*definition);
    return DgnLibraryStatus::Ok;
  }
  while (Find(m_firstFree)) ++m_firstFree;
  // With 8, 9 and 11 taken, the new entry gets 10. The counter is not advanced here; the loop
  // above steps over the taken number on the next import.
  return AddEntry({m_firstFree, name, deepCopy(*definition)});
}

LsMap* LineStyleManager::GetLineStyleMapP(DgnFile& file) { return file.GetLineStyleMapP(); }

std::int32_t LineStyleManager::GetNumberFromName(const KyString& name, DgnFile& file) {
  const LsMapEntry* entry = file.GetLineStyleMapP()->Find(name);
  // A name without an entry in the map yields kUnknownStyle, not a number that could be mistaken
  // for a style.
  return entry ? entry->id : kUnknownStyle;
}
