// An embedded object: its data, never a running program.
#pragma once

#include "platform/system/storage.h"

class COleClientItem {
 public:
  // A private copy: nothing that happens to the source reaches the item.
  [[nodiscard]] bool setStorage(const IStorage& storage);
  const std::shared_ptr<const IStorage>& storage() const { return m_storage; }  // null for an empty item

  std::uint32_t drawAspect() const { return m_drawAspect; }  // 1 content, 2 thumbnail, 4 icon, 8 print
  void setDrawAspect(std::uint32_t aspect) { m_drawAspect = aspect; }
  std::uint32_t itemType() const { return m_itemType; }  // 1 link, 2 embedded, 3 static
  void setItemType(std::uint32_t type) { m_itemType = type; }
  const KyString& userType() const { return m_userType; }
  void setUserType(const KyString& userType) { m_userType = userType; }

  struct Extent {  // hundredths of a millimetre; 0 and 0 when unknown
    std::int32_t width = 0;
    std::int32_t height = 0;
  };
  Extent extent(std::uint32_t) const { return m_extent; }  // one for all aspects
  void setExtent(Extent extent) { m_extent = extent; }

 private:
  std::shared_ptr<const IStorage> m_storage;
  std::uint32_t m_drawAspect = 1;
  std::uint32_t m_itemType = 2;
  Extent m_extent;
  KyString m_userType;
};

[[nodiscard]] bool loadOleObject(const IStorage& storage, COleClientItem& item);
[[nodiscard]] bool saveOleObject(const COleClientItem& item, IStorage& storage);
