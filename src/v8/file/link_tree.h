// The hyperlinks and text fields that an export collects for the elements of one model.
#pragma once

#include <cstdint>
#include <memory>
#include <unordered_map>
#include <vector>

#include "platform/host/runtime/ky_string.h"

class MsFieldLink;

struct MsLinkTreeNode {
  static constexpr const wchar_t* kFolder = L"LinkFolder";
  static constexpr const wchar_t* kUrl = L"URLLink";
  static constexpr const wchar_t* kFile = L"FileLink";

  KyString kind;
  KyString target;
};

class MsLinkTree {
 public:
  explicit MsLinkTree(std::uint64_t elementId) : m_elementId(elementId), m_nodes{{MsLinkTreeNode::kFolder, {}}} {}

  std::uint64_t getElementId() const { return m_elementId; }
  void addNode(MsLinkTreeNode node) { m_nodes.push_back(std::move(node)); }
  const std::vector<MsLinkTreeNode>& getNodes() const { return m_nodes; }  // the folder first, then its links

 private:
  std::uint64_t m_elementId;
  std::vector<MsLinkTreeNode> m_nodes;
};

class MsLinkTreeCache {
 public:
  MsLinkTree& findOrCreate(std::uint64_t elementId);
  const MsLinkTree* find(std::uint64_t elementId) const;
  const std::vector<std::uint64_t>& getElementIds() const { return m_elementIds; }  // in the order of their trees

  // In place of the element's record so far. Kept for callers, no conversion reads it.
  void setFieldRecord(std::uint64_t elementId, std::shared_ptr<MsFieldLink> record);

 private:
  std::unordered_map<std::uint64_t, MsLinkTree> m_trees;
  std::vector<std::uint64_t> m_elementIds;
  std::unordered_map<std::uint64_t, std::shared_ptr<MsFieldLink>> m_fieldRecords;
};
