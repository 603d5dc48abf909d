/*
 * Gives a V7 model its settings and its list of elements. The settings store little themselves:
 * they read and write through to the file header given to initFromHeader, and fall back to fixed
 * values or do nothing without one. The model owns its elements in file order, numbers them on
 * request, and writes each with its linkages and components, filling in the word counts once the
 * sizes are known.
 */
#include "v7/file/model.h"

#include "core/values/byte_stream.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "v7/file/database.h"

Status MsV7ModelSettings::initFromHeader(MsV7DgnFileHeader* header) {
  if (!header) return Status::InvalidInput;
  // Only the pointer is kept, so the caller must keep the header alive as long as the settings. It
  // is set before the units are checked, so after NothingMade the getters already use this header.
  m_header = header;
  MsV7Unit master;
  MsV7Unit sub;
  header->getUnitDefinitions(master, sub);
  if (std::abs(master.numerator) < kTiny) return Status::NothingMade;
  m_master = master;
  if (std::abs(sub.numerator) < kTiny) return Status::NothingMade;
  m_sub = sub;
  return Status::Ok;
}

KyString MsV7ModelSettings::getMasterUnitLabel() const { return m_header ? m_header->getMasterUnitName() : KyString(); }
KyString MsV7ModelSettings::getSubUnitLabel() const { return m_header ? m_header->getSubUnitName() : KyString(); }

double MsV7ModelSettings::getUorPerStorage() const {
  // Agrees with the fallbacks of the two methods below: 10 sub units of 1000 each.
  if (!m_header) return 10000.0;
  // A thousand sub units with a billion UORs each do not fit 32 bits.
  return usableUorPerStorage(static_cast<double>(m_header->getSubUnitsPerMaster()) * m_header->getUorPerSubUnit());
}

std::int32_t MsV7ModelSettings::getSubUnitsPerMaster() const {
  return m_header ? static_cast<std::int32_t>(m_header->getSubUnitsPerMaster()) : 10;
}

std::int32_t MsV7ModelSettings::getUorsPerSubUnit() const {
  return m_header ? static_cast<std::int32_t>(m_header->getUorPerSubUnit()) : 1000;
}

void MsV7ModelSettings::setUorsPerSubUnit(std::uint32_t count) {
  if (m_header) m_header->setUorPerSubUnit(count);
}

KyGePoint3d MsV7ModelSettings::getGlobalOrigin() const {
  KyGePoint3d origin = m_header ? m_header->getGlobalOrigin() : KyGePoint3d();
  if (!is3D()) origin.z = 0.0;  // elements of a 2D file have no heights that it could count for
  return origin;
}

void MsV7ModelSettings::setGlobalOrigin(const KyGePoint3d& origin) {
  if (m_header) m_header->setGlobalOrigin(origin);
}

void MsV7ModelSettings::getRange(KyGePoint3d& low, KyGePoint3d& high) const {
  if (!m_header) return;
  low = m_header->getDesignRangeLow();
  high = m_header->getDesignRangeHigh();
}

void MsV7ModelSettings::setRange(const KyGePoint3d& low, const KyGePoint3d& high) {
  if (!m_header) return;
  // The points come in as drawing coordinates and are converted here, while getRange hands out the
  // stored design values as they are.
  m_header->setDesignRangeLow(convertPointDwg2Dgn(low, GlobalOrigin::Add));
  m_header->setDesignRangeHigh(convertPointDwg2Dgn(high, GlobalOrigin::Add));
}

MsV7Model::MsV7Model(MsV7Database& database) : m_database(database) { m_settings.attachDgnModel(this); }
MsV7Model::~MsV7Model() = default;

MsDatabaseBase* MsV7Model::getDatabase() const { return &m_database; }

MsV7Element* MsV7Model::appendElement(std::unique_ptr<MsV7Element> element, Ids ids) {
  if (!element) return nullptr;
  if (ids == Ids::Register) registerIds(*element);
  // The pointer stays good while the list grows or is reordered, as each element has its own
  // allocation.
  return m_elements.emplace_back(std::move(element)).get();
}

void MsV7Model::moveToEnd(const std::unordered_set<const MsV7Element*>& elements) {
  // A stable partition, so both the elements that stay and those that move keep their order among
  // themselves.
  std::ranges::stable_partition(m_elements, [&](const auto& element) { return !elements.contains(element.get()); });
}

void MsV7Model::registerIds(MsV7Element& element) {  // components first
  for (std::size_t i = 0; i < element.getChildCount(); ++i) {
    if (MsV7Element* component = element.getChild(i)) registerIds(*component);
  }
  std::uint32_t id = 0;
  (void)element.getLinkage7D2F(id);  // only the value tells; a state without one counts as none
  // An element that has an id keeps it, so registering twice does no harm. Because of the
  // recursion above, new components get lower numbers than the element that holds them.
  if (id == 0) element.setLinkage7D2F(MsV7IdState::InMemory, m_database.nextSequenceNumber());
}

bool MsV7Model::showsSomething() const {
  return std::ranges::any_of(m_elements, [](const auto& element) { return element->isDrawn(); });
}

void MsV7Model::splitOversizedElements() {
  // The old list is moved out and replaced by the result, so pointers from appendElement should
  // not be relied on afterwards.
  m_elements = MsV7Element::splitEach(std::exchange(m_elements, {}), m_database, nullptr);
}

Status MsV7Model::writeElement(MsByteStream& stream, MsV7Element& element) {
  const std::uint32_t start = stream.tell();
  if (Status status = element.write(stream); failed(status)) return status;
  const std::uint32_t linkages = stream.tell();
  if (Status status = element.writeLinkages(stream); failed(status)) return status;
  const std::uint32_t end = stream.tell();
  // Components must start at an even distance from the start. With the body ending at 90 and
  // linkages at 101, one byte is added and components begin at 102, but the counts below are given
  // 101 and 11 without it.
  if ((end - start) & 1) {
    if (Status status = stream.writeByte(0); failed(status)) return status;
  }
  const std::uint32_t components = stream.tell();
  for (std::size_t i = 0; i < element.getChildCount(); ++i) {
    MsV7Element* component = element.getChild(i);
    if (!component) continue;
    // Each component fills in its own counts before it returns and leaves the stream at its end,
    // where the next one begins.
    if (Status status = writeElement(stream, *component); failed(status)) return status;
  }
  const std::uint32_t next = stream.tell();
  stream.seek(start);
  if (Status status = element.fixWordCounts(stream, end - start, end - linkages, next - components); failed(status)) {
    return status;
  }
  // The counts were patched near the start; without this jump the next element would overwrite the
  // present one.
  stream.seek(next);
  return Status::Ok;
}
