// The linkages that ask for the area of a closed element to be filled, and how they become host hatches.
#pragma once

#include "v7/element/element.h"

class KyDbHatch;
class MsV7GrElement;
class MsV7HatchLoops;

class MsV7HatchBase {
 public:
  virtual ~MsV7HatchBase() = default;

  void setOwner(MsV7GrElement* owner) { m_owner = owner; }  // the element that carries the linkage and owns this object
  MsV7GrElement* getOwner() const { return m_owner; }

  virtual bool isSolidFill() const = 0;
  virtual bool isMask() const { return false; }  // a fill in the colour of the background
  // What follows the linkage id, that many bytes.
  [[nodiscard]] virtual Status read(std::uint32_t size, MsByteStream& stream) = 0;
  [[nodiscard]] virtual Status write(MsByteStream& stream) = 0;  // the whole linkage; nothing for a pattern
  virtual std::uint32_t getSizeInWords() const = 0;
  // Makes the host hatch and adds its id to those that the owner has become so far: behind them, or before them when it
  // must not cover the outline. The reference point, in UORs, gives the hatch its elevation and the pattern its origin.
  [[nodiscard]] Status toDwgHatch(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids, const KyGePoint3d& reference);

 protected:
  const MsV7GrElement& getOutline() const;                      // whose looks count: of a grouped hole the first member
  virtual bool getHatchNormal(KyGeVector3d& normal) const = 0;  // false: there is nothing to fill, or to fill it with
  // Colour and pattern; the plane is set.
  [[nodiscard]] virtual Status fillHatch(KyDbHatch& hatch, const KyGePoint3d& reference) const = 0;
  [[nodiscard]] virtual Status collectLoops(MsV7HatchLoops& loops, KyDbHatch& hatch) const;  // the owner's
  virtual bool goesBelowOutline() const { return false; }

 private:
  [[nodiscard]] Status buildHatch(KyDbHatch& hatch, const KyGeVector3d& normal, const KyGePoint3d& reference,
                                  const KyDbObjectIdArray& made) const;
  [[nodiscard]] Status addBoundary(KyDbHatch& hatch, const KyDbObjectIdArray& made) const;
  static bool associateBoundary(KyDbHatch& hatch, KyDbObjectIdArray made);

  MsV7GrElement* m_owner = nullptr;
};
