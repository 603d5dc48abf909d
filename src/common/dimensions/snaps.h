// Ties between host dimensions and the objects that they measure. What cannot be tied stays where it is; that is no
// failure.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "platform/host/annotation/db_dim_assoc.h"

// What a design says about the point of an element that a dimension follows.
struct DimSnap {
  enum class Kind : std::uint8_t {
    Segment,  // a fraction of a segment; the host follows only its ends and its middle
    OnCurve,  // any other point of the curve, its ends too
    Centre,
    Insertion,
    Node,
    Intersection
  };
  Kind kind = Kind::OnCurve;
  int edge = 0;                      // counted from 1 in the element, which may be only a part of the host's polyline
  std::optional<double> fraction{};  // of that segment, or the parameter on the curve
};

// A reference from a point of the drawing to the object at the end of the path. Null when that object has the point
// elsewhere: it would take the dimension away from what the design measures.
std::unique_ptr<KyDbOsnapPointRef> makePointReference(const KyGePoint3d& point, const DimSnap& snap,
                                                      KyDbObjectPath path, KyDbObjectPath crossing = {});

struct DimTie {
  std::size_t point;  // of the element
  int index;          // in the association
};
// The points that the host dimension of one segment can follow. The segment bears the number of its last point.
std::vector<DimTie> findDimTies(std::uint8_t kind, std::size_t segment, bool isStacked, bool isExchanged);

// Gives a dimension or leader its association, unless it has one or none of its points gets a reference.
void tieDimension(KyDbObjectId id, const std::vector<DimTie>& ties,
                  const std::function<std::unique_ptr<KyDbOsnapPointRef>(std::size_t point)>& makeReference);

// From the coordinates of the object at the end of a path to those of the drawing.
KyGeMatrix3d pathTransform(const KyDbObjectPath& path);
