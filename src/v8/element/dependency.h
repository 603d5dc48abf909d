// Dependency linkages: what an element hangs on. A dimension names the elements that it measures, a region its
// boundary. Each linkage belongs to an application and has a value, which together tell the form of its roots.
#pragma once

#include <bit>
#include <cstdint>
#include <variant>
#include <vector>

#include "platform/host/runtime/status.h"

class EditElementHandle;
class MsByteStream;

struct MsAttrDepGenericEntrySigleId {
  std::uint64_t elementId = 0;
};

struct MsAttrDepGenericEntryIdWithRef {
  std::uint64_t elementId = 0;
  std::uint64_t referenceId = 0;
};

// A point on an element. What the fields mean depends on the type.
struct MsAttrDepGenericEntryIDValue {
  std::uint8_t assocType = 0;
  std::uint8_t assocSegCount1 = 0;
  std::uint8_t assocKey = 0;
  std::uint8_t assocSegCount2 = 0;
  std::uint16_t assocWord1 = 0;
  std::uint16_t assocWord2 = 0;
  std::uint64_t assocElementId = 0;
  std::uint64_t assocElementId2 = 0;
  std::uint64_t assocParameter = 0;  // a count, an element id, or the bits of a double
  std::uint64_t assocReferenceId2 = 0;
  std::uint64_t assocPointIndex = 0;

  double parameter() const { return std::bit_cast<double>(assocParameter); }
  void setParameter(double value) { assocParameter = std::bit_cast<std::uint64_t>(value); }
  bool operator==(const MsAttrDepGenericEntryIDValue&) const = default;
};

using MsAttrDepRoot =
    std::variant<MsAttrDepGenericEntrySigleId, MsAttrDepGenericEntryIdWithRef, MsAttrDepGenericEntryIDValue>;

namespace dependencyapp {
constexpr std::uint16_t kGeneric = 10000, kAssocRegion = 10002, kDimCell = 10003, kPatCell = 10004,
                        kSharedCellDef = 10006, kJoint = 48900;
}

class MsAttrDependencyBase {
 public:
  explicit MsAttrDependencyBase(std::uint16_t appId);

  std::uint16_t getAppId() const { return m_appId; }
  std::uint16_t getAppValue() const { return m_appValue; }
  std::size_t getRootCount() const { return m_roots.size(); }
  // Null past the last, and for a root of another form.
  template <class Entry = MsAttrDepGenericEntryIDValue>
  Entry* getRoot(std::size_t index) {
    return index < m_roots.size() ? std::get_if<Entry>(&m_roots[index]) : nullptr;
  }
  template <class Entry = MsAttrDepGenericEntryIDValue>
  const Entry* getRoot(std::size_t index) const {
    return index < m_roots.size() ? std::get_if<Entry>(&m_roots[index]) : nullptr;
  }
  // InvalidInput: it has roots of another value.
  [[nodiscard]] Status addRoot(const MsAttrDepRoot& root, std::uint16_t appValue);

  // The body of the linkage, behind the application id.
  [[nodiscard]] Status read(MsByteStream& stream);
  [[nodiscard]] Status write(MsByteStream& stream) const;  // all of the body

 private:
  std::uint16_t m_appId;
  std::uint16_t m_appValue = 0;
  std::uint16_t m_rootData = 0;
  std::vector<MsAttrDepRoot> m_roots;
};

class MsAttrDependencyMgr {
 public:
  [[nodiscard]] Status parse(MsByteStream& body);  // of a linkage; those of other applications are passed over
  [[nodiscard]] Status writeAll(EditElementHandle& handle) const;  // one linkage for each

  std::size_t getCount() const { return m_dependencies.size(); }
  // The pointers are good until a dependency is added; null when there is none.
  MsAttrDependencyBase* getAt(std::size_t index);
  const MsAttrDependencyBase* getAt(std::size_t index) const;
  const MsAttrDependencyBase* findGenericByAppValue(std::uint16_t appValue) const;
  const MsAttrDependencyBase* findDimCell(std::uint16_t appValue) const;

  static constexpr std::uint16_t kProxyCell = 7;  // the value of the cell that stands in for a whole dimension
  // False without such a dependency; the id is 0 unless it has exactly one root.
  bool getDimCellElementId(std::uint64_t& elementId, std::uint16_t appValue = kProxyCell) const;
  void setDimCellRoot(std::uint64_t elementId, std::uint16_t appValue);
  bool addGenericRoot(const MsAttrDepRoot& root, std::uint16_t appValue);

 private:
  const MsAttrDependencyBase* find(std::uint16_t appId, std::uint16_t appValue) const;
  MsAttrDependencyBase& findOrAdd(std::uint16_t appId, std::uint16_t appValue);

  std::vector<MsAttrDependencyBase> m_dependencies;
};
