/*
 * Keeps models and their references as a tree whose nodes lie in one vector and are linked by
 * index. addRoot enters a converted model, registerReference hangs further ones below it. Models
 * carry the index of their node, by which registerReference finds the parent, so a parent must be
 * entered before its children.
 */
#include "core/session/model_tree.h"

#include "core/design/database_base.h"
#include "core/session/support_files.h"
#include "core/session/trans_context.h"

std::int32_t MsModelTree::addNode(MsModelBase* model) {
  if (!model) return kNone;
  MsModelTreeNode node;
  if (MsDatabaseBase* file = model->getDatabase()) node.fileName = file->getFileName();
  node.modelName = model->getName();
  m_nodes.push_back(std::move(node));
  return getCount() - 1;
}

std::int32_t MsModelTree::addRoot(MsModelBase* model) {
  // isBeyondNestDepth compares this with the levels in between, so a root cuts nothing off before
  // a thousand of them.
  constexpr std::int32_t kUnlimitedDepth = 1000;
  std::int32_t index = addNode(model);
  if (index == kNone) return 0;
  m_nodes[index].depth = kUnlimitedDepth;

  // Converted inside another conversion: it hangs below the model that is active there.
  if (MsTransContext* context = MsTransContext::current(); context && context != MsTransContext::root()) {
    MsDatabaseBase* file = context->previous() ? context->previous()->dgnDatabase() : nullptr;
    // Only an earlier node can become the parent, so this link cannot close a ring. The parent's
    // list of children stays as it is.
    if (MsModelBase* active = file ? file->getActiveModel() : nullptr)
      if (std::int32_t parent = active->getRefTreeIndex(); parent < index) m_nodes[index].parent = parent;
  }
  model->setRefTreeIndex(index);
  return index;
}

std::int32_t MsModelTree::find(MsModelBase* model) const {
  MsDatabaseBase* file = model ? model->getDatabase() : nullptr;
  if (!file) return kNone;
  KyString name = model->getName();
  // Searches backwards, so the newest of several nodes for the same model is found.
  for (std::int32_t i = getCount() - 1; i >= 0; --i)
    if (m_nodes[i].modelName.equalsNoCase(name) && isSameFile(m_nodes[i].fileName, file->getFileName())) return i;
  return kNone;
}

std::int32_t MsModelTree::registerReference(MsModelBase* parent, MsModelBase* child, std::int32_t depth,
                                            const KyString& modelName, const KyString& logicalName) {
  std::int32_t parentIndex = parent ? parent->getRefTreeIndex() : kNone;
  if (!isNode(parentIndex) || !child) return kNone;

  std::int32_t index = addNode(child);
  m_nodes[index].modelName = modelName;
  m_nodes[index].parent = parentIndex;
  m_nodes[index].depth = depth;
  // Points to the link itself, so first and later children are appended alike, in order. addNode
  // must come before, as its push_back may move the nodes.
  std::int32_t* link = &m_nodes[parentIndex].firstChild;
  while (*link != kNone) link = &m_nodes[*link].nextSibling;
  *link = index;

  // Too deep a node stays in the tree, but the child isn't told its index.
  if (isBeyondNestDepth(index)) return index;
  if (child != parent) {
    child->setRefTreeIndex(index);
  } else {
    // A model that refers to itself keeps its index; otherwise its further references would hang
    // below this node.
    MsDatabaseBase* file = currentDgnDatabase();
    if (!file) return index;
    if (file->getSettingsRecord().translationOption < referencemode::kFirstWithoutSheets)
      child->setSelfRefTreeIndex(index);
  }
  m_nodes[index].logicalName = logicalName;
  return index;
}

bool MsModelTree::isBeyondNestDepth(std::int32_t index) const {
  if (!isNode(index)) return true;
  // An ancestor of depth 1 allows one level in between: its grandchildren pass (1 < 1 is false),
  // their children don't (1 < 2).
  std::int32_t levelsBetween = 0;
  for (std::int32_t at = m_nodes[index].parent; at != kNone; at = m_nodes[at].parent)
    if (m_nodes[at].depth < levelsBetween++) return true;
  return false;
}

void MsModelTree::setLogicalName(std::int32_t index, const KyString& name) {
  if (isNode(index)) m_nodes[index].logicalName = name;
}
