// Multiline styles: the lines of a multiline with their distances, its caps and its fill.
#pragma once

#include <memory>
#include <vector>

#include "platform/dgn/base/record.h"
#include "platform/dgn/base/status.h"
#include "platform/host/geometry/ge.h"
#include "platform/host/runtime/ky_string.h"

class DgnFile;

// Shared by the three caps and, as a base, by each profile line. The use flags are stored apart
// from the values they belong to, so a colour or weight can be present while its flag is off.
struct MultilineSymbology {
  // Each of these lines declares a field with its getter and setter; a fifth argument, where
  // given, is the starting value. A new field must be named in DGN_FIELDS as well, as that list is
  // separate.
  DGN_PROPERTY(bool, UseCapLine, SetCapLine, capLine)
  DGN_PROPERTY(bool, UseCapInnerArc, SetCapInnerArc, capInnerArc)
  DGN_PROPERTY(bool, UseCapOuterArc, SetCapOuterArc, capOuterArc)
  DGN_PROPERTY(bool, UseCapColorFromSegment, SetCapColorFromSegment, capColorFromSegment)
  DGN_PROPERTY(bool, UsesLinestyle, SetUseLinestyle, useLineStyle)
  DGN_PROPERTY(bool, UsesWeight, SetUseWeight, useWeight)
  DGN_PROPERTY(bool, UsesColor, SetUseColor, useColor)
  DGN_PROPERTY(bool, UsesClass, SetUseClass, useClass)
  DGN_PROPERTY(std::uint32_t, GetClass, SetClass, elementClass)
  DGN_PROPERTY(std::uint32_t, GetColor, SetColor, color)
  DGN_PROPERTY(DgnLevelId, GetLevel, SetLevel, level)
  DGN_PROPERTY(std::int32_t, GetLinestyle, SetLinestyle, lineStyle)
  DGN_PROPERTY(std::uint32_t, GetWeight, SetWeight, weight)
  DGN_FIELDS(capLine, capInnerArc, capOuterArc, capColorFromSegment, useLineStyle, useWeight, useColor, useClass,
             elementClass, color, level, lineStyle, weight)
};

// Adds a distance to the symbology. The base is passed to DGN_FIELDS as one item ahead of the
// distance, so a field added to the base needs no change here.
struct MultilineProfile : MultilineSymbology {
  static MultilineProfile Create() { return {}; }
  DGN_PROPERTY(double, GetDistance, SetDistance, distance)
  DGN_FIELDS(static_cast<MultilineSymbology&>(*this), distance)
};

struct MultilineStyle {
  static constexpr std::uint32_t kMaxProfiles = 16;
  // The largest 32-bit value, far above any position a profile can have, so it cannot be confused
  // with a real index.
  static constexpr std::uint32_t kAtTheEnd = 0xFFFFFFFF;

  // Each answers a copy of its own, or null.
  static std::shared_ptr<MultilineStyle> Create(const KyString& name, DgnFile& file);  // not yet in the file
  static std::shared_ptr<MultilineStyle> GetByID(DgnElementId id, DgnFile& file);
  static std::shared_ptr<MultilineStyle> GetSettings(DgnFile& file);  // the active one

  [[nodiscard]] DgnLibraryStatus Add();  // a style of that name gives up its values and hands over its id
  DgnLibraryStatus ReplaceSettings() const;
  // Depends on the file pointer alone: a style that was merely default constructed is not valid,
  // whatever its other values are.
  bool IsValidStyle() const { return file != nullptr; }
  DgnElementId GetID() const { return id; }
  const KyString& GetName() const { return name; }

  DgnElementId id = 0;
  KyString name;
  // A plain pointer that does not own the file, so the file must outlive the use of it.
  DgnFile* file = nullptr;
  // Both angles are in radians and start at a right angle.
  DGN_PROPERTY(double, GetOrgAngle, SetOrgAngle, orgAngle, kPi / 2)
  DGN_PROPERTY(double, GetEndAngle, SetEndAngle, endAngle, kPi / 2)
  DGN_PROPERTY(bool, GetFilled, SetFilled, filled)
  DGN_PROPERTY(std::uint32_t, GetFillColor, SetFillColor, fillColor)
  DGN_PROPERTY(MultilineSymbology, GetOrgCap, SetOrgCap, orgCap)
  DGN_PROPERTY(MultilineSymbology, GetMidCap, SetMidCap, midCap)
  DGN_PROPERTY(MultilineSymbology, GetEndCap, SetEndCap, endCap)
  std::vector<MultilineProfile> profiles;

  std::uint32_t GetProfileLineCount() const { return static_cast<std::uint32_t>(profiles.size()); }
  // Null for a position at or past the count: with three profiles, 2 is the last that answers. The
  // pointer leads into the vector, so inserting a profile can invalidate it.
  const MultilineProfile* GetProfile(std::uint32_t at) const { return at < profiles.size() ? &profiles[at] : nullptr; }
  // Without an index the profile is meant for the end of the list. The status must be looked at,
  // since an insertion can be refused.
  [[nodiscard]] DgnLibraryStatus InsertProfile(const MultilineProfile& profile, std::uint32_t index = kAtTheEnd);
  DGN_FIELDS(id, name, file, orgAngle, endAngle, filled, fillColor, orgCap, midCap, endCap, profiles)
};

std::vector<std::shared_ptr<MultilineStyle>> MultilineStyleCollection(DgnFile& file);  // copies, in the file's order
