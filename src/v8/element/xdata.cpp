// Extended data between host objects and wrappers, and the waiting that handles need: one can only be translated when
// the object that it names exists.
#include "v8/element/xdata.h"

#include <algorithm>

#include "common/drawing/host_xdata.h"
#include "common/drawing/symbol_tables.h"
#include "core/session/first_failure.h"
#include "core/session/losses.h"
#include "core/session/trans_context.h"
#include "v8/element/element_extras.h"
#include "v8/element/hyperlinks.h"
#include "v8/file/database.h"
#include "v8/tables/reg_app.h"

// An element without extras gives an empty span, so callers can test and loop over the items
// without looking at m_extras.
std::span<const MsXDataValue> MsElement::getXDataItems() const {
  return m_extras ? m_extras->xdata : std::span<const MsXDataValue>();
}
void MsElement::addXDataItem(MsXDataValue item) { extras().xdata.push_back(std::move(item)); }

// ---- Export

namespace {

// A drawing takes the name of an application in any letter case.
KyString registeredSpelling(const KyString& application) {
  const KyDbDatabase* drawing = currentDwgDatabase();
  // Without a current drawing, or when the drawing does not register the name, the record does not
  // open and the given spelling comes back unchanged.
  const KyDbOpened<KyDbSymbolTableRecord> record(
      drawing ? findRecord(*drawing, SymbolTable::RegApp, application) : KyDbObjectId(), OpenMode::Read);
  return record ? record->name() : application;
}

// Turns each group of the host data into one application item followed by its values. A group has
// to open with a name, and those of the bookkeeping and map applications are passed over. The name
// is looked up as given, then in the spelling of the drawing's own record, and at last replaced by
// the anonymous application, so data of an unlisted application still gets an owner.
void copyXDataToDgn(const KyDbXData& data, const MsRegAppTable& applications, MsElement& element) {
  for (const std::span<const KyDbXDataItem> group : splitXDataGroups(std::span(data))) {
    const auto* name = std::get_if<KyString>(&group.front().value);
    if (!name || *name == kBookkeepingApplication || *name == kMapApplication) continue;
    std::uint64_t application = applications.findElementIdByName(*name);
    if (!application) application = applications.findElementIdByName(registeredSpelling(*name));
    if (!application) application = applications.findElementIdByName(kAnonymousApplication);
    if (!application) return;
    element.addXDataItem({xdatacode::kApplication, application});
    for (const KyDbXDataItem& item : group.subspan(1)) {
      const auto code = static_cast<std::uint16_t>(item.code);
      if (!isPlainXDataCode(code) && code != xdatacode::kBrace && code != xdatacode::kHandle) continue;
      // A handle is copied as the host's text. It becomes a DGN id only in withFileIds, when the
      // linkage is written.
      std::visit([&](const auto& value) { element.addXDataItem({code, value}); }, item.value);
    }
  }
}

}  // namespace

// Pulls extended data and hyperlinks from the host object that the element was made from, then
// does the same for the children. An element with no recorded host object ends here with Ok, and
// its children are not visited.
Status MsElement::resolveDependencies() {
  MsDatabase* file = currentV8Database();
  KyDbObjectId source;
  if (!file || !file->findDwgIdForElement(m_elementId, source)) return Status::Ok;
  KyDbOpened<KyDbObject> object(source, OpenMode::Read);
  if (!object) return object.status();
  if (const KyDbXData data = object->extendedData(); !data.empty()) {
    if (const MsRegAppTable* applications = file->getRegAppHeader()) copyXDataToDgn(data, *applications, *this);
  }
  std::vector<DgnLink> links;
  if (Status status = copyHyperlinksToDgn(*object, m_elementId, *file, links); failed(status)) return status;
  if (!links.empty()) extras().hyperlinks = std::move(links);
  // Closed before the recursion, so that no parent stays open while the children open their own
  // objects.
  object.close();
  for (const auto& child : m_children) {
    if (Status status = child->resolveDependencies(); failed(status)) return status;
  }
  return Status::Ok;
}

// ---- Import

namespace {

// Made before the targets of their handles. An element can make several, and not all of them take its data. The data
// stands here too, since few elements live as long as it waits.
struct WaitingObjects {
  // Holds the id and not a pointer, because the object is closed in the meantime and applyWaiting
  // opens it again.
  struct Object {
    KyDbObjectId id;
    std::vector<MsXDataValue> items;
  };
  void addUnresolvedHandleElement(std::uint64_t id) { unresolved.insert(id); }
  bool hasUnresolvedHandle(std::uint64_t id) const { return unresolved.contains(id); }

  std::unordered_map<std::uint64_t, std::vector<Object>> ofElement;
  std::unordered_set<std::uint64_t> unresolved;  // elements that had to wait, also when they no longer do
};

// Goes from the hexadecimal text to a DGN id, from there to a translator id, and on to the host
// object: "1F" is looked up as DGN id 31. A value that is not text counts as id 0. False means
// that no host object is recorded for the target, at least not yet.
bool findObjectOfHandle(const MsXDataValue& item, const MsDatabase& file, KyDbObjectId& object) {
  const auto* text = std::get_if<KyString>(&item.value);
  const std::uint64_t dgnId = text ? std::wcstoull(std::wstring(text->view()).c_str(), nullptr, 16) : 0;
  return file.findDwgIdForElement(file.findDependencyTarget(dgnId), object);
}

// Empty for an application whose data stays out of the drawing.
KyString applicationToRestore(const MsXDataValue& item, const MsDatabase& file) {
  const auto* id = std::get_if<std::uint64_t>(&item.value);
  const MsRegApp* entry = id ? file.getRegAppHeader()->findById(*id) : nullptr;
  if (!entry || !file.hasRegAppName(entry->getName())) return {};
  for (const wchar_t* own : {kDgnApplication, kHostApplication, kAnnotationApplication}) {
    if (entry->getName().equalsNoCase(own)) return {};
  }
  return entry->getName();
}

struct HostValue {
  using Value = decltype(KyDbXDataItem::value);
  // std::visit needs a result for every alternative, and this overload supplies one for ids. It is
  // not a template, so it wins over the generic one.
  Value operator()(std::uint64_t) const { return {}; }  // of an application, which no group holds
  Value operator()(const auto& value) const { return value; }
};

// Decides between applying now and waiting. Items without handles, or no items, never wait.
bool hasUnresolvedHandle(std::span<const MsXDataValue> items, const MsDatabase& file) {
  return std::ranges::any_of(items, [&file](const MsXDataValue& item) {
    KyDbObjectId named;
    return item.code == xdatacode::kHandle && !findObjectOfHandle(item, file, named);
  });
}

// Empty when a handle names nothing that is in the drawing.
KyDbXData groupToDwg(const KyString& application, std::span<const MsXDataValue> items, const MsDatabase& file) {
  KyDbXData group{{xdatacode::kApplication, application}};
  for (const MsXDataValue& item : items) {
    if (item.code == xdatacode::kHandle) {
      KyDbObjectId object;
      if (!findObjectOfHandle(item, file, object)) return {};
      KyString handle;
      // Here the id becomes the host's own handle, again as hexadecimal text: a handle of 31 is
      // written as "1F".
      handle.format(L"%llX", static_cast<unsigned long long>(object.handle()));
      group.push_back({xdatacode::kHandle, handle});
    } else if (item.code == xdatacode::kBrace || isPlainXDataCode(item.code)) {
      group.push_back({static_cast<std::int16_t>(item.code), std::visit(HostValue(), item.value)});
    }
  }
  return group;
}

// The common end of both ways, at once or after waiting. It collects the converted groups of all
// applications first and hands them to the object in a single call. Items without a group succeed
// even without a current file; with groups, a missing file gives Busy.
Status applyItems(std::span<const MsXDataValue> items, KyDbObject& object) {
  const auto groups = splitXDataGroups(items);
  if (groups.empty()) return Status::Ok;
  const MsDatabase* file = currentV8Database();
  if (!file) return Status::Busy;
  if (!file->getRegAppHeader()) return Status::Ok;
  KyDbXData data;
  for (const std::span<const MsXDataValue> group : groups) {
    const KyString application = applicationToRestore(group.front(), *file);
    if (application.isEmpty()) continue;
    const KyDbXData converted = groupToDwg(application, group.subspan(1), *file);
    if (converted.empty()) recordLoss(MsLoss::StrayXData, application);
    if (!hasMatchingBraces(converted)) return Status::Ok;
    data.insert(data.end(), converted.begin(), converted.end());
  }
  if (!data.empty()) (void)object.setExtendedData(data);  // the object is worth more than what the host refuses of it
  return Status::Ok;
}

// Opens each object for writing and applies the items kept for it. The first failure ends the list
// of this one element.
Status applyWaiting(const std::vector<WaitingObjects::Object>& objects) {
  for (const auto& [id, items] : objects) {
    const KyDbOpened<KyDbObject> object(id, OpenMode::Write);
    if (Status status = object ? applyItems(items, *object) : object.status(); failed(status)) return status;
  }
  return Status::Ok;
}

}  // namespace

Status finishWaitingXData(MsDatabase& file) {
  FirstFailure result;  // one that cannot be opened costs only itself
  // The exchange empties the store before the work starts, so a second call finds nothing to apply
  // twice. Handles that still have no target now cost their group, which applyItems records as a
  // loss.
  for (const auto& [element, objects] : std::exchange(file.conversionData<WaitingObjects>().ofElement, {})) {
    result.add(applyWaiting(objects));
  }
  return result.status();
}

Status MsElement::finishDwgObject(KyDbObject& object) { return applyXDataOrWait(object); }

// Hyperlinks and database linkages go to the object at once; only the extended data can be put
// off. It waits as a whole when a single handle has no target yet, and otherwise is applied
// directly. The object must already have its id here, because that is all that is kept to find it
// again.
Status MsElement::applyXDataOrWait(KyDbObject& object) const {
  if (!m_extras) return Status::Ok;
  if (Status status = applyHyperlinksToDwg(m_extras->hyperlinks, object); failed(status))
    return status;  // they never wait
  keepLinksAsXData(linksToRows(m_extras->databaseLinkages), object);
  MsDatabase* file = currentV8Database();
  if (!file || !hasUnresolvedHandle(getXDataItems(), *file)) return applyXDataToDwg(object);
  auto& waiting = file->conversionData<WaitingObjects>();
  // The mark outlasts the waiting data: ids are entered here and not taken out one by one, so
  // dependenciesResolvable keeps answering false for this element after its data has been applied.
  waiting.addUnresolvedHandleElement(m_elementId);
  // An element that makes several objects adds one entry for each, all under its own id.
  waiting.ofElement[m_elementId].push_back({object.objectId(), m_extras->xdata});
  return Status::Ok;
}

// False as soon as the element or one of its descendants had to wait for a handle. Elements
// without extended data are asked only about their children.
bool MsElement::dependenciesResolvable() {
  if (!getXDataItems().empty()) {
    MsDatabase* file = currentV8Database();
    if (file && file->conversionData<WaitingObjects>().hasUnresolvedHandle(m_elementId)) return false;
  }
  return std::ranges::all_of(m_children, [](const auto& child) { return child->dependenciesResolvable(); });
}

// A handle can name what a later block or layout holds: its data waits on.
Status MsElement::postProcessDependencies() {
  if (!getXDataItems().empty()) {
    MsDatabase* file = currentV8Database();
    if (!file) return Status::MissingObject;
    // Entries stay in the store while one handle is still open, for a later pass or for
    // finishWaitingXData.
    auto& waiting = file->conversionData<WaitingObjects>().ofElement;
    if (const auto own = waiting.find(m_elementId);
        own != waiting.end() && !hasUnresolvedHandle(getXDataItems(), *file)) {
      // Taking the entry out first keeps finishWaitingXData from applying it again. The extracted
      // node lives until the call returns, so the reference to its objects stays valid.
      if (Status status = applyWaiting(waiting.extract(own).mapped()); failed(status)) return status;
    }
  }
  for (const auto& child : m_children) {
    if (Status status = child->postProcessDependencies(); failed(status)) return status;
  }
  return Status::Ok;
}

// Applies without waiting: a group with a handle that has no target by now is lost.
Status MsElement::applyXDataToDwg(KyDbObject& object) const { return applyItems(getXDataItems(), object); }
