/*
 * Carries hyperlinks between host entities and elements. On export each link goes both into the
 * link tree of the active model, under the id of the element, and onto the list of the caller. On
 * import the whole list is set on the entity in one call.
 */
#include "v8/element/hyperlinks.h"

#include "platform/host/database/db_hyperlink.h"
#include "platform/host/runtime/services.h"
#include "v8/file/database.h"
#include "v8/file/link_tree.h"

Status copyHyperlinksToDgn(const KyDbObject& source, std::uint64_t elementId, MsDatabase& file,
                           std::vector<DgnLink>& links) {
  const KyDbEntity* entity = KyDbEntity::cast(&source);
  if (!entity) return Status::Ok;
  std::vector<KyDbHyperlink> hostLinks;
  if (Status status = KyDbEntityHyperlinkPE::hyperlinks(entity, hostLinks); failed(status)) return status;
  for (const KyDbHyperlink& link : hostLinks) {
    MsModel* model = file.getActiveModel();
    // Asked for within the loop, so an entity without links succeeds even when no model is active.
    if (!model) return Status::MissingObject;
    const KyDbHostApplicationServices* host = kydbHostApplicationServices();
    // Without host services a link counts as a file.
    const wchar_t* kind = host && host->isUrl(link.name) ? MsLinkTreeNode::kUrl : MsLinkTreeNode::kFile;
    model->getLinkTreeCache().findOrCreate(elementId).addNode({kind, link.name});
    links.push_back({kind, link.name, link.description});
  }
  return Status::Ok;
}

Status applyHyperlinksToDwg(std::span<const DgnLink> links, KyDbObject& object) {
  KyDbEntity* entity = KyDbEntity::cast(&object);
  // An empty list leaves the links that the entity has as they are.
  if (links.empty() || !entity || entity->objectId().isNull()) return Status::Ok;
  std::vector<KyDbHyperlink> hostLinks;
  for (const DgnLink& link : links) hostLinks.push_back({link.target, link.description});
  return KyDbEntityHyperlinkPE::setHyperlinks(entity, hostLinks);
}
