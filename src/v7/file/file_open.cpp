// Reading a design file, and its life in the list of open files.
#include "core/design/open_files.h"
#include "core/session/trans_context.h"
#include "core/values/names.h"
#include "platform/system/files.h"
#include "v7/annotation/tag.h"
#include "v7/cells/shared_cell.h"
#include "v7/file/element_reader.h"

namespace {

// Of settings and application elements the level tells what they are, not where they lie; images may have none.
bool liesOnLevel(const MsV7Element& element) {
  if (element.getType() == v7::type::kRasterReference) return element.getLevel() > 0;
  return element.isGraphic() && element.getType() != v7::type::kSettings && element.getType() != v7::type::kApplication;
}

// At least a header, and no more than offsets of 32 bits reach.
bool hasDesignSize(const KyString& path) {
  FileIdentity file;
  return fileIdentity(path, file) && file.size >= MsV7DgnFileHeader::kBytes && file.size <= UINT32_MAX;
}

// The extended data of the entities within a block stands among the components. Copies of a cell repeat it, ids and
// all.
void enterEntryListTags(const MsV7Element& parent, MsV7Database& file) {
  for (std::size_t i = 0; i < parent.getChildCount(); ++i) {
    MsV7Element* component = parent.getChild(i);
    if (!component || component->isDeleted()) continue;
    enterEntryListTags(*component, file);
    MsV7Tag* tag = MsV7Tag::cast(component);
    if (!tag || !tag->hasEntryListValue()) continue;
    const auto isAlike = [tag](const MsV7Tag* other) { return other->getEntryList() == tag->getEntryList(); };
    const std::uint32_t target = tag->getTargetElementId();
    if (std::ranges::none_of(file.getEntryListTagsOf(target), isAlike)) file.addEntryListTag(target, *tag);
  }
}

// Copies made byte by byte repeat an id: the last element of that id before the tag is meant. One that another program
// has written anew leaves its old form behind, marked as deleted.
bool findTarget(MsV7Tag& tag, const MsV7Database& file) {
  const MsV7Element* target = file.findElementById(tag.getTargetElementId());
  if (!target || target->isDeleted()) return false;
  tag.setTarget(*target);
  return true;
}

bool readStart(const KyString& path, std::span<std::uint8_t> bytes) {
  RawFile file;
  try {
    return file.open(path, RawFile::Mode::Read) && file.readSome(bytes) == bytes.size();
  } catch (const FileError&) {
    return false;
  }
}

}  // namespace

MsV7Database* currentV7Database() { return static_cast<MsV7Database*>(currentDgnDatabase(DgnFormat::V7)); }

MsV7Database::MsV7Database(MsOpenFilesBase* owner)
    : m_owner(owner), m_models(*this), m_state(std::make_unique<MsV7TransState>()) {}

MsV7Database::~MsV7Database() = default;

bool MsV7Database::canRelease() const { return !m_models.getAt(HiddenModels::Included, 0)->isInUse(); }

void MsV7Database::close() {
  if (m_owner) {
    m_owner->releaseDatabase(this);
  } else {
    delete this;
  }
}

MsV7Level* MsV7Database::getLevel(std::uint32_t index) const {
  return index < m_levels.size() ? m_levels[index].get() : nullptr;
}

MsV7ColorTable* MsV7Database::getColorTable() {
  return m_colorTable ? m_colorTable : addElement(std::make_unique<MsV7ColorTable>());
}

bool MsV7Database::getHeaderOption() const { return !m_header || m_header->isDecimalReadout(); }

Status MsV7Database::readImage(const KyString& path, std::vector<std::uint8_t>& image) {
  return hasDesignSize(path) && readWholeFile(path, image) && image.size() >= MsV7DgnFileHeader::kBytes
             ? Status::Ok
             : Status::NotADesignFile;
}

Status MsV7Database::readFile(const KyString& path, Load load) {
  m_path = path;
  std::vector<std::uint8_t> image;
  if (Status status = readImage(path, image); failed(status)) return status;
  if (!MsV7DgnFileHeader::isAtStartOf(image)) return Status::NotADesignFile;
  if (Status status = loadElements(image, load); failed(status)) return status;
  nameLevels();
  return m_header ? Status::Ok : Status::NotADesignFile;
}

Status MsV7Database::readHeaderOnly(const KyString& path) {
  std::array<std::uint8_t, MsV7DgnFileHeader::kBytes> image;
  if (!hasDesignSize(path) || !readStart(path, image)) return Status::NotADesignFile;
  if (!MsV7DgnFileHeader::isAtStartOf(image)) return Status::NothingMade;
  MsV7ElementReader reader(image, *this, Load::Settings);
  return model().appendElement(reader.readNextElement(), MsV7Model::Ids::Keep) ? Status::Ok : Status::NothingMade;
}

Status MsV7Database::loadElements(std::span<const std::uint8_t> image, Load load) {
  MsV7ElementReader reader(image, *this, load);
  const MsV7Element* mlineStyle = nullptr;
  std::vector<const MsV7Tag*> earlyTags;    // that stand before their targets
  std::vector<const MsV7Element*> visited;  // of one element after the other
  while (MsV7Element* element = model().appendElement(reader.readNextElement(), MsV7Model::Ids::Keep)) {
    if (liesOnLevel(*element)) noteLevelsAndLineStyles(*element, visited);
    if (element->isDeleted()) continue;  // files keep these until they are compressed
    noteDrawnRange(*element);
    if (Status status = element->registerWith(*this); failed(status)) return status;
    enterEntryListTags(*element, *this);
    if (MsV7Tag* tag = MsV7Tag::cast(element); tag && !findTarget(*tag, *this)) earlyTags.push_back(tag);
    if (element->getType() == v7::type::kApplication && element->getLevel() == v7::application::kMLineStyle)
      mlineStyle = element;
  }
  // It takes numbers from the line-style settings, which may stand anywhere in the file.
  if (mlineStyle) mlineStyle->collectLineStyles(m_lineStyles, m_lineStyleSettings);
  putBehindCells(earlyTags);
  return Status::Ok;
}

// An element that grew was written anew at the end of the file, behind its tags. Those of a cell become attributes of
// what the cell became, so it must come first.
void MsV7Database::putBehindCells(const std::vector<const MsV7Tag*>& tags) {
  std::unordered_set<const MsV7Element*> ofCells;
  for (const MsV7Tag* tag : tags) {
    const MsV7Element* target = findElementById(tag->getTargetElementId());
    if (target && (target->getType() == v7::type::kCell || target->getType() == v7::type::kSharedCell))
      ofCells.insert(tag);
  }
  if (!ofCells.empty()) model().moveToEnd(ofCells);
}

// Level by level of nesting, which gives the file's list of levels its order.
void MsV7Database::noteLevelsAndLineStyles(const MsV7Element& top, std::vector<const MsV7Element*>& visited) {
  visited.assign(1, &top);
  for (std::size_t next = 0; next < visited.size(); ++next) {
    const MsV7Element& element = *visited[next];
    const std::uint8_t number = element.getLevel();
    if (!m_levelOfNumber[number] && !element.isDeleted() && element.getType() != v7::type::kSharedCellDef) {
      m_levelOfNumber[number] = m_levels.emplace_back(std::make_unique<MsV7Level>(this, number)).get();
    }
    element.collectLineStyles(m_lineStyles, m_lineStyleSettings);
    for (std::size_t i = 0; i < element.getChildCount(); ++i) {
      const MsV7Element* component = element.getChild(i);
      if (component && component->isGraphic()) visited.push_back(component);
    }
  }
}

void MsV7Database::noteDrawnRange(const MsV7Element& element) {
  // Lines without an end reach the edge of the design plane, and so do ranges that nobody has set. Others are left
  // empty, and those of points may lie far from all that has dashes.
  constexpr double kLowest = -2147483648.0, kHighest = 2147483647.0;
  const KyGePoint3d low = element.getRangeLow(), high = element.getRangeHigh();
  const bool isEmpty = low.x >= high.x && low.y >= high.y;
  if (!element.isDrawn() || isEmpty || std::min(low.x, low.y) <= kLowest || std::max(high.x, high.y) >= kHighest)
    return;
  m_drawnWidth.add(low.x, high.x);
}

void MsV7Database::nameLevels() {
  for (const MsV7NamedLevel* element : m_namedLevels) {
    for (std::size_t i = 0; i < element->getEntryCount(); ++i) {
      const std::uint8_t number = element->getEntryLevel(i);
      MsV7Level* level = number < m_levelOfNumber.size() ? m_levelOfNumber[number] : nullptr;
      // The first entry that has a name counts; one may hold only a description.
      const KyString name = element->getLevelName(i);
      if (level && !level->isNamed() && !name.isEmpty()) level->setName(name);
    }
  }
}
