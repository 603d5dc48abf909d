// The linkages that ask for the area of a closed element to be filled: solid, or with a pattern.
#pragma once

#include "v7/file/element.h"

class MsV7GrElement;

class MsV7HatchBase {
 public:
  virtual ~MsV7HatchBase() = default;

  void setOwner(MsV7GrElement* owner) { m_owner = owner; }  // the element that carries the linkage and owns this object
  MsV7GrElement* getOwner() const { return m_owner; }

  virtual bool isSolidFill() const = 0;
  [[nodiscard]] virtual Status read(MsByteStream& stream) = 0;   // what follows the linkage id
  [[nodiscard]] virtual Status write(MsByteStream& stream) = 0;  // the whole linkage; nothing for a pattern
  virtual std::uint32_t getSizeInWords() const = 0;
  // Makes the host hatch. The reference point, in UORs, gives its elevation and the pattern's origin.
  [[nodiscard]] virtual Status toDwgHatch(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids,
                                          const KyGePoint3d& reference) = 0;

 private:
  MsV7GrElement* m_owner = nullptr;
};
