// The embedded object of an OLE cell: the bytes of its compound file, and the frame in which it shows.
#pragma once

#include "platform/dgn/element/cells.h"
#include "v8/element/element.h"

class MsDgnStoreComponent final : public MsElement {
 public:
  MsDgnStoreComponent() : MsElement(dgntype::kStoreComponent) {}

  [[nodiscard]] Status fromElement(const ElementHandle& cell) override;
  // NothingMade for bytes that are no object.
  [[nodiscard]] Status toDwgOleFrame(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) const;

  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;  // takes no empty frame
  [[nodiscard]] Status createElement(EditElementHandle& handle, DgnModelRef& model) override;

 private:
  std::vector<std::uint8_t> m_data;
  DgnOleInfo m_info;
  KyString m_userType;
  std::vector<KyGePoint3d> m_outline;  // UORs: from the lower left corner along the lower edge, and closed
};
