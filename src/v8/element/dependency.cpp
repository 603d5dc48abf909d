/*
 * Reads, holds and writes the dependency linkages of an element. The manager's parse takes the
 * application id from the body and leaves the rest to MsAttrDependencyBase::read, while write puts
 * the id in front itself. Application, value and root data together choose one root form for a
 * whole linkage, so they must be known before its first root is read. New roots go through
 * findOrAdd and addRoot, which keep the roots of one dependency under one value.
 */
#include "v8/element/dependency.h"

#include <algorithm>
#include <optional>

#include "v8/element/element.h"
#include "v8/element/linkage_fields.h"

namespace {

struct Application {
  std::uint16_t id;
  std::uint16_t value;  // these two: of a new dependency
  std::uint16_t rootData;
  bool hasTrailer;
};

// The ids listed here are also the ones that parse keeps; a linkage with another id is passed
// over.
constexpr Application kApplications[] = {
    {dependencyapp::kGeneric, 1, 0x0D02, false},      {dependencyapp::kAssocRegion, 0, 0x0100, true},
    {dependencyapp::kDimCell, 5, 0x0200, true},       {dependencyapp::kPatCell, 0, 0x0200, true},
    {dependencyapp::kSharedCellDef, 0, 0x0200, true}, {dependencyapp::kJoint, 5, 0, false},
};

const Application* findApplication(std::uint16_t id) {
  const auto found = std::ranges::find(kApplications, id, &Application::id);
  return found == std::end(kApplications) ? nullptr : found;
}

// An empty root of the form that the linkage holds; none where its roots are not read.
std::optional<MsAttrDepRoot> rootForm(std::uint16_t appId, std::uint16_t appValue, std::uint16_t rootData) {
  // For a region only the bit 0x1000 counts: root data 0x1100 gives the form with a reference,
  // 0x0100 the single id. For a generic dependency the value decides, 1 or 2 for the 48-byte form
  // and 4 for the single id. Without a form, read stops after the count and adds no roots.
  constexpr std::uint16_t kRootsWithReference = 0x1000;
  constexpr std::uint16_t kIdAndValue = 1, kPoint = 2, kSingleId = 4;
  switch (appId) {
    case dependencyapp::kGeneric:
      if (appValue == kIdAndValue || appValue == kPoint) return MsAttrDepGenericEntryIDValue();
      if (appValue == kSingleId) return MsAttrDepGenericEntrySigleId();
      return std::nullopt;
    case dependencyapp::kAssocRegion:
      if (rootData & kRootsWithReference) return MsAttrDepGenericEntryIdWithRef();
      return MsAttrDepGenericEntrySigleId();
    case dependencyapp::kJoint:
      return std::nullopt;
    default:
      return MsAttrDepGenericEntrySigleId();
  }
}

// The entries lie in memory as they do in the linkage.
static_assert(sizeof(MsAttrDepGenericEntrySigleId) == 8 && sizeof(MsAttrDepGenericEntryIdWithRef) == 16 &&
              sizeof(MsAttrDepGenericEntryIDValue) == 48);

}  // namespace

MsAttrDependencyBase::MsAttrDependencyBase(std::uint16_t appId) : m_appId(appId) {
  if (const Application* application = findApplication(appId)) {
    m_appValue = application->value;
    m_rootData = application->rootData;
  }
}

Status MsAttrDependencyBase::addRoot(const MsAttrDepRoot& root, std::uint16_t appValue) {
  // An empty dependency takes on the value of its first root. Once it holds roots of value 1, one
  // of value 4 is refused.
  if (!m_roots.empty() && appValue != m_appValue) return Status::InvalidInput;
  m_roots.push_back(root);
  m_appValue = appValue;
  return Status::Ok;
}

Status MsAttrDependencyBase::read(MsByteStream& stream) {
  MsLinkageReader reader(stream);
  std::uint16_t count = 0;
  reader(m_appValue, m_rootData, count);
  const std::optional<MsAttrDepRoot> form = rootForm(m_appId, m_appValue, m_rootData);
  // Each root is added as an empty copy of the form, which tells the reader what to read, and is
  // then filled in place. std::ref keeps all reads on one reader, so its status ends the loop at
  // the first failure.
  for (; form && count > 0 && succeeded(reader.status()); --count)
    std::visit(std::ref(reader), m_roots.emplace_back(*form));
  return reader.status();
}

Status MsAttrDependencyBase::write(MsByteStream& stream) const {
  MsLinkageWriter writer(stream);
  writer(m_appId, m_appValue, m_rootData, static_cast<std::uint16_t>(m_roots.size()));
  for (const MsAttrDepRoot& root : m_roots) std::visit(std::ref(writer), root);
  if (const Application* application = findApplication(m_appId); application && application->hasTrailer) {
    writer(std::uint32_t{0});
  }
  return writer.status();
}

Status MsAttrDependencyMgr::parse(MsByteStream& body) {
  std::uint16_t appId = 0;
  // An unknown application returns here too, with the Ok of the successful read.
  if (Status status = body.readUInt16(appId); failed(status) || !findApplication(appId)) return status;
  MsAttrDependencyBase dependency(appId);
  // A dependency joins the list only when its read succeeded, so a linkage that is cut short
  // leaves none behind.
  if (Status status = dependency.read(body); failed(status)) return status;
  m_dependencies.push_back(std::move(dependency));
  return Status::Ok;
}

Status MsAttrDependencyMgr::writeAll(EditElementHandle& handle) const {
  for (const MsAttrDependencyBase& dependency : m_dependencies) {
    MsByteStream body(MsByteStream::Write);
    if (Status status = dependency.write(body); failed(status)) return status;
    if (Status status = MsElement::appendUserDataLinkage(handle, dgnlinkage::kDependency, body); failed(status)) {
      return status;
    }
  }
  return Status::Ok;
}

MsAttrDependencyBase* MsAttrDependencyMgr::getAt(std::size_t index) {
  return index < m_dependencies.size() ? &m_dependencies[index] : nullptr;
}

const MsAttrDependencyBase* MsAttrDependencyMgr::getAt(std::size_t index) const {
  return index < m_dependencies.size() ? &m_dependencies[index] : nullptr;
}

const MsAttrDependencyBase* MsAttrDependencyMgr::find(std::uint16_t appId, std::uint16_t appValue) const {
  const auto found = std::ranges::find_if(m_dependencies, [=](const MsAttrDependencyBase& dependency) {
    return dependency.getAppId() == appId && dependency.getAppValue() == appValue;
  });
  return found == m_dependencies.end() ? nullptr : &*found;
}

MsAttrDependencyBase& MsAttrDependencyMgr::findOrAdd(std::uint16_t appId, std::uint16_t appValue) {
  const MsAttrDependencyBase* found = find(appId, appValue);
  // A new dependency starts with the value of the table, not with appValue: asked for a dimension
  // cell of value 7, it holds 5 until addRoot sets 7. Callers therefore add a root at once. The
  // cast only takes back the const that find put on.
  return found ? const_cast<MsAttrDependencyBase&>(*found) : m_dependencies.emplace_back(appId);
}

const MsAttrDependencyBase* MsAttrDependencyMgr::findGenericByAppValue(std::uint16_t appValue) const {
  return find(dependencyapp::kGeneric, appValue);
}

const MsAttrDependencyBase* MsAttrDependencyMgr::findDimCell(std::uint16_t appValue) const {
  return find(dependencyapp::kDimCell, appValue);
}

bool MsAttrDependencyMgr::getDimCellElementId(std::uint64_t& elementId, std::uint16_t appValue) const {
  const MsAttrDependencyBase* dependency = findDimCell(appValue);
  if (!dependency) return false;
  const auto* root = dependency->getRoot<MsAttrDepGenericEntrySigleId>(0);
  elementId = root && dependency->getRootCount() == 1 ? root->elementId : 0;
  return true;
}

void MsAttrDependencyMgr::setDimCellRoot(std::uint64_t elementId, std::uint16_t appValue) {
  MsAttrDependencyBase& dependency = findOrAdd(dependencyapp::kDimCell, appValue);
  auto* root = dependency.getRoot<MsAttrDepGenericEntrySigleId>(0);
  // A dependency with several roots, or with one root of another form, is left unchanged.
  if (dependency.getRootCount() == 0) {
    (void)dependency.addRoot(MsAttrDepGenericEntrySigleId{elementId}, appValue);  // the first is never refused
  } else if (root && dependency.getRootCount() == 1) {
    root->elementId = elementId;
  }
}

bool MsAttrDependencyMgr::addGenericRoot(const MsAttrDepRoot& root, std::uint16_t appValue) {
  // findOrAdd gives either a dependency of the same value or an empty one, and addRoot refuses
  // neither.
  return succeeded(findOrAdd(dependencyapp::kGeneric, appValue).addRoot(root, appValue));
}
