/*
 * Holds the line styles of a file and turns them into linetypes. A style joins a name entry, which
 * has the name, the number and the id of a definition, with the definition itself if there is one.
 * The table is filled either from the file's style map, with names and numbers alone, or from the
 * two table headers, where names are read first and definitions are then handed to the styles that
 * refer to them. It also owns a temporary resource file, made on first demand and deleted with the
 * table.
 */
#include "v8/tables/line_style.h"

#include <algorithm>
#include <limits>

#include "common/drawing/symbol_tables.h"
#include "core/session/guarded.h"
#include "core/values/line_style_bridge.h"
#include "core/values/line_styles.h"
#include "platform/dgn/file/dgn_file.h"
#include "platform/dgn/views/string_module.h"
#include "platform/host/database/db_tables.h"
#include "platform/system/files.h"
#include "platform/system/folders.h"
#include "v8/file/database.h"
#include "v8/tables/line_style_def.h"

namespace {

constexpr int kCableTele = 12;
// Only the translator can draw these, and it is not asked for a linetype that stands in no drawing yet.
constexpr int kDescribedAsSolid[] = {14, 16, 19, 21, 23, 24, 25, 26};

}  // namespace

int MsLineStyleName::getBuiltInIndex() const {
  constexpr int kCurtain = 14;
  const int index = ::getBuiltInIndex(getName());
  // The name alone does not make this one built in: with a definition of its own it counts as 0,
  // not built in.
  return index == kCurtain && definitionId != 0 ? 0 : index;
}

Status MsLineStyleName::toDwgEntity(std::unique_ptr<KyDbObject>& object) {
  const int index = getBuiltInIndex();
  auto linetype = std::make_unique<KyDbLinetypeTableRecord>();
  double unit = 1.0;
  // Only the pattern is replaced. The index itself stays as it was, because the name below depends
  // on it.
  const int pattern = std::ranges::count(kDescribedAsSolid, index) ? 0 : index;
  if (Status status = fillBuiltInLinetype(*linetype, pattern, DgnFileKind::V8, unit); failed(status)) return status;

  MsDatabase& file = *currentV8Database();
  const KyString name = file.legalizeLineStyleName(index == kCableTele ? L"{ Cable Tele }" : getName(), NameSide::Host);
  Status status = linetype->setName(name);
  // A name that the host still refuses is replaced by a generated one, so that the linetype is not
  // lost. Other failures are returned.
  if (status == Status::InvalidInput) status = linetype->setName(file.nextAnonymousName());
  if (succeeded(status)) object = std::move(linetype);
  return status;
}

MsLineStyle::MsLineStyle() : MsTableEntry(dgntype::kTableEntry) {}
MsLineStyle::MsLineStyle(const KyString& name) : MsLineStyle() {
  setNameEntry(std::make_unique<MsLineStyleName>(name));
}
MsLineStyle::~MsLineStyle() = default;

const KyString& MsLineStyle::getName() const {
  // The name entry comes first, then the definition, then the base class. setName writes to all
  // three, so the answer does not change when one of them is taken away.
  return m_nameEntry ? m_nameEntry->getName() : m_definition ? m_definition->getName() : MsTableEntry::getName();
}

void MsLineStyle::setName(const KyString& name) {
  if (m_nameEntry) m_nameEntry->setName(name);
  if (m_definition) m_definition->setName(name);
  MsTableEntry::setName(name);
}

void MsLineStyle::setDwgName(const KyString& description) {
  if (m_definition) m_definition->setDwgName(description);
  MsTableEntry::setDwgName(description);
}

void MsLineStyle::setStyleNumber(std::int32_t number) {
  m_number = number;
  // The entry has a copy of the number, and setNameEntry reads it back from there, so the two must
  // agree.
  if (m_nameEntry) m_nameEntry->styleNumber = number;
}

void MsLineStyle::setTranslatorId(std::uint64_t id) {
  setElementId(id);
  if (m_nameEntry) m_nameEntry->setElementId(id);
}

void MsLineStyle::setNameEntry(std::unique_ptr<MsLineStyleName> entry) {
  m_nameEntry = std::move(entry);
  // The entry's number replaces the one that the style had. A null entry leaves it alone.
  if (m_nameEntry) m_number = m_nameEntry->styleNumber;
}

void MsLineStyle::setDefinition(std::unique_ptr<MsLineStyleDef> definition) { m_definition = std::move(definition); }

Status MsLineStyle::toDwgEntity(std::unique_ptr<KyDbObject>& linetype) {
  // A style without a name entry yields no linetype, which is no failure: the pointer stays as it
  // was.
  if (!m_nameEntry) return Status::Ok;
  return m_definition ? m_definition->toDwgEntity(linetype) : m_nameEntry->toDwgEntity(linetype);
}

Status MsLineStyle::finishDwgObject(KyDbObject& object) {
  auto* linetype = KyDbLinetypeTableRecord::cast(&object);
  return linetype ? linetype->setComments(getDwgName()) : Status::OutOfMemory;
}

MsLineStyles::~MsLineStyles() {
  // The map has the file open, so it goes before the file is deleted.
  m_resourceFileMap.reset();
  if (!m_resourceFilePath.isEmpty()) cleanUp([&] { deleteFile(m_resourceFilePath); });
}

Status MsLineStyles::collectStyleNumbers(DgnFile& file) {
  const LsMap* map = LineStyleManager::GetLineStyleMapP(file);
  if (!map) return Status::InvalidInput;
  for (const auto& entry : *map) {
    const KyString& name = KyDgnMsStr::getDgnLineStyleName(*entry);
    if (name.isEmpty()) continue;
    auto style = std::make_unique<MsLineStyle>(name);
    style->setStyleNumber(entry->GetStyleNumber());
    // Names are not compared here. If a name comes twice, the second style is refused by name but
    // can still be found by its number.
    addLineStyle(std::move(style));
  }
  return Status::Ok;
}

Status MsLineStyles::loadFromHeaders(MsLineStyleNameHeader* names, MsLineStyleDefHeader* definitions) {
  if (!names || !getDatabase()) return Status::InvalidInput;
  for (auto& child : names->releaseChildren()) {
    auto style = std::make_unique<MsLineStyle>();
    style->setNameEntry(takeAs<MsLineStyleName>(std::move(child)));
    // The first style of a name wins; a later one is dropped together with its entry.
    if (findByName(style->getName())) continue;
    MsLineStyle* added = addLineStyle(std::move(style));
    // Without a known definition the style stays, and toDwgEntity falls back on its name entry.
    if (failed(lsTransLSDefExists(added->getName(), getDatabase()->getFileName()))) continue;
    auto definition = std::make_unique<MsLineStyleDef>();
    definition->setName(added->getName());
    definition->setDwgName(added->getNameEntry()->getDwgName());
    added->setDefinition(std::move(definition));
  }
  // The definitions come second, because giveToItsStyle searches the styles that the loop above
  // has added.
  MsElements parts = definitions ? definitions->releaseChildren() : MsElements();
  for (auto& child : parts) {
    auto definition = takeAs<MsLineStyleDef>(std::move(child));
    if (definition) giveToItsStyle(std::move(definition));  // the others are cells that draw a symbol
  }
  return Status::Ok;
}

void MsLineStyles::giveToItsStyle(std::unique_ptr<MsLineStyleDef> definition) {
  for (MsLineStyle* style : m_styles) {
    // An id of 0 means that the style refers to no definition, so it must not match an element
    // without an id.
    if (style->getDefinitionId() == 0 || style->getDefinitionId() != definition->getElementId()) continue;
    definition->setName(style->getName());
    definition->setDwgName(style->getDwgName());
    const Status known = lsTransLSDefExists(style->getName(), getDatabase()->getFileName());
    // The first fitting style takes the definition, and the loop has to end there, since the
    // pointer is empty afterwards. One that is unknown under this name is tried on the next style;
    // if none takes it, it is destroyed.
    if (known != Status::UnknownDefinition) return style->setDefinition(std::move(definition));
  }
}

MsLineStyle* MsLineStyles::addLineStyle(std::unique_ptr<MsLineStyle> style) {
  // The counter has 64 bits, so it can pass the lowest 32-bit number without wrapping. After that,
  // styles without a number keep 0.
  const bool hasNumberLeft = m_nextNegativeNumber >= std::numeric_limits<std::int32_t>::min();
  if (style->getStyleNumber() == 0 && !style->getName().isEmpty() && hasNumberLeft) {
    style->setStyleNumber(static_cast<std::int32_t>(m_nextNegativeNumber));
  }
  // Keeps the counter below the numbers in use: after a style with -5 it is -6 or lower, while a
  // style with 7 does not raise it.
  m_nextNegativeNumber = std::min(m_nextNegativeNumber, std::int64_t{style->getStyleNumber()} - 1);
  giveTranslatorId(*style);
  // Passes the id on to the name entry, which giveTranslatorId does not reach.
  style->setTranslatorId(style->getElementId());
  add(*style);  // one that is refused is still found by its number
  MsLineStyle* added = m_styles.emplace_back(style.get());
  // When two styles have the same number, the first keeps it.
  m_styleOfNumber.try_emplace(added->getStyleNumber(), added);
  keep(std::move(style));
  return added;
}

MsLineStyle* MsLineStyles::getAt(std::uint32_t index) const {
  // An index beyond the end gives the first style, so null means that the table is empty.
  return m_styles.empty() ? nullptr : m_styles[index < m_styles.size() ? index : 0];
}

MsLineStyle* MsLineStyles::findByNumber(std::int32_t number) const {
  const auto found = m_styleOfNumber.find(number);
  return found == m_styleOfNumber.end() ? nullptr : found->second;
}

LsResourceFileMap* MsLineStyles::getResourceFileMap() {
  // The table keeps ownership of the map, and later calls return the same one. Null means that the
  // file could not be made or opened.
  if (m_resourceFileMap) return m_resourceFileMap.get();
  if (m_resourceFilePath.isEmpty()) {
    const KyString folder = temporaryFolder();
    if (!folder.isEmpty()) m_resourceFilePath = temporaryFile(folder, L"KyD");
    if (m_resourceFilePath.isEmpty() || failed(LsResourceFileMap::CreateNewFile(m_resourceFilePath))) return nullptr;
  }
  m_resourceFileMap = LsResourceFileMap::OpenFile(m_resourceFilePath);
  return m_resourceFileMap.get();
}
