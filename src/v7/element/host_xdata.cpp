// The extended data that an export kept in tags, and links to databases, on the host entities that an import makes.
#include "common/drawing/host_xdata.h"

#include "core/session/losses.h"
#include "core/values/names.h"
#include "v7/element/graphic_element.h"
#include "v7/file/database.h"

namespace {

// Adds one group to restored. The first item must exist and names the application. A group that
// cannot be used is skipped with Ok, so that it does not cost the entity its other groups; only a
// failed registration, other than for an unusable name, is passed on.
Status restoreGroup(std::span<const KyDbXDataItem> items, KyDbXData& restored, MsV7Database& file) {
  const auto* stored = std::get_if<KyString>(&items.front().value);
  KyString application = stored ? *stored : KyString();
  cleanBlockName(application);
  if (application.isEmpty() || application.equalsNoCase(kAnnotationApplication)) return Status::Ok;
  KyDbXData group{{items.front().code, application}};
  for (const KyDbXDataItem& item : items.subspan(1)) {
    if (item.code == xdatacode::kBrace || isPlainXDataCode(item.code)) group.push_back(item);
  }
  // Tested after the filter, on exactly the items that would be stored.
  if (!hasMatchingBraces(group)) return Status::Ok;
  // An application must be registered before extended data can carry its name. The file remembers
  // the names, so each is registered once.
  if (!file.hasRegAppName(application)) {
    const Status known = registerApplication(application);
    if (failed(known)) return known == Status::UnusableName ? Status::Ok : known;
    file.addRegAppName(application);
  }
  restored.insert(restored.end(), group.begin(), group.end());
  return Status::Ok;
}

}  // namespace

void MsV7GrElement::recordLostLinks() const {
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    if (!linksToRows(getChild(i)->getDatabaseLinkages()).empty()) recordLoss(MsLoss::DatabaseLink);
  }
}

Status MsV7GrElement::setDwgProperties(KyDbObject& object) {
  // The links come before the early return, since they do not depend on the id under which the
  // tags are found.
  keepLinksAsXData(linksToRows(getDatabaseLinkages()), object);
  MsV7Database* file = currentV7Database();
  std::uint32_t id = 0;
  if (!file || getLinkage7D2F(id) == MsV7IdState::None) return Status::Ok;
  KyDbXData restored;
  for (const KyDbXData& items : file->collectTagXDataItems(id)) {
    const auto groups = splitXDataGroups(std::span(items));
    if (groups.empty()) break;
    for (const std::span<const KyDbXDataItem> group : groups) {
      if (Status status = restoreGroup(group, restored, *file); failed(status)) return status;
    }
  }
  return object.setExtendedData(restored);
}
