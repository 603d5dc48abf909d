// Elements that belong to an application and draw nothing. One kind is of use: the order in which a model and its
// reference attachments are drawn.
#pragma once

#include "v8/element/dependency.h"
#include "v8/element/element.h"

class MsApplication final : public MsElement {
 public:
  static constexpr std::uint16_t kDrawOrder = 0, kRastersFirst = 1, kUnknown = 255;  // a kind, a sub kind, either
  struct OrderEntry {
    std::uint64_t elementId = 0;  // the translator's; 0 stands for the model itself
    std::int32_t order = 0;
    bool operator==(const OrderEntry&) const = default;
  };

  MsApplication() : MsElement(dgntype::kApplication) {}

  std::uint16_t getKind() const { return m_kind; }
  void setKind(std::uint16_t kind) { m_kind = kind; }
  std::uint16_t getSubKind() const { return m_subKind; }
  void setSubKind(std::uint16_t kind) { m_subKind = kind; }  // for callers, no conversion sets it

  const std::vector<OrderEntry>& getOrderEntries() const { return m_entries; }  // sorted by order
  void insertOrderEntry(std::uint64_t elementId, std::int32_t order);           // behind those of the same order
  void recordReferenceOrder(std::uint64_t referenceId);

  const MsAttrDependencyMgr& getDependencies() const { return m_dependencies; }
  [[nodiscard]] Status readExtraData(MsByteStream& stream, std::uint16_t linkageId) override;

 private:
  std::vector<OrderEntry> m_entries;
  std::uint16_t m_kind = kUnknown;
  std::uint16_t m_subKind = kUnknown;
  MsAttrDependencyMgr m_dependencies;
};

// Of a facilities-management application: carried, never converted.
class MsFrammeEle final : public MsElement {
 public:
  MsFrammeEle() : MsElement(dgntype::kFacility) {}
};
