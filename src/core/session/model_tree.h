// The models that take part in one conversion and which of them references which, so that no model is converted inside
// itself and every reference knows how deep it lies.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/host/runtime/ky_string.h"

class MsModelBase;

struct MsModelTreeNode {
  static constexpr std::int32_t kNone = -1;
  std::int32_t depth = 0;  // how many levels of references this model allows below it
  std::int32_t parent = kNone;
  std::int32_t firstChild = kNone;  // children stand in the order in which they were added
  std::int32_t nextSibling = kNone;
  KyString fileName;
  KyString logicalName;  // of the attachment
  KyString modelName;
};

class MsModelTree {
 public:
  static constexpr std::int32_t kNone = MsModelTreeNode::kNone;

  std::int32_t addNode(MsModelBase* model);
  std::int32_t addRoot(MsModelBase* model);
  // kNone when the parent has no node. A node beyond the nest depth is made too, but the child doesn't learn of it.
  std::int32_t registerReference(MsModelBase* parent, MsModelBase* child, std::int32_t depth, const KyString& modelName,
                                 const KyString& logicalName);
  std::int32_t find(MsModelBase* model) const;
  bool isBeyondNestDepth(std::int32_t index) const;
  void setLogicalName(std::int32_t index, const KyString& name);

  const MsModelTreeNode* getNode(std::int32_t index) const { return isNode(index) ? &m_nodes[index] : nullptr; }
  std::int32_t getCount() const { return static_cast<std::int32_t>(m_nodes.size()); }
  void clear() { m_nodes.clear(); }

 private:
  bool isNode(std::int32_t index) const { return index >= 0 && index < getCount(); }

  std::vector<MsModelTreeNode> m_nodes;
};
