// The named groups of a model: lists of the ids of elements and of other groups.
#pragma once

#include <memory>
#include <vector>

#include "platform/dgn/base/record.h"
#include "platform/dgn/base/status.h"
#include "platform/host/runtime/ky_string.h"

class DgnModel;
class DgnModelRef;

struct NamedGroupFlags {
  static constexpr std::uint32_t kSelectable = 0x10;
  std::uint32_t bits = 0;
  DGN_FIELDS(bits)
};

struct NamedGroup {
  [[nodiscard]] static DgnLibraryStatus Create(std::shared_ptr<NamedGroup>& out, const KyString& name,
                                               const KyString& description, NamedGroupFlags flags, DgnModelRef* model);
  static std::vector<std::shared_ptr<NamedGroup>> GetAll(DgnModelRef* model);  // copies, in order

  void AddMember(DgnElementId member) { members.push_back(member); }
  [[nodiscard]] DgnLibraryStatus WriteToFile();  // gives it its id; written again, it keeps that

  DgnElementId GetElementId() const { return id; }
  const KyString& GetName() const { return name; }
  const KyString& GetDescription() const { return description; }
  NamedGroupFlags GetFlags() const { return flags; }
  bool ContainsGroups() const;
  std::size_t GetMemberCount() const { return members.size(); }
  DgnElementId GetMember(std::size_t index) const { return index < members.size() ? members[index] : 0; }

  DgnElementId id = 0;
  KyString name;
  KyString description;
  NamedGroupFlags flags;
  std::vector<DgnElementId> members;
  DgnModel* model = nullptr;
  DGN_FIELDS(id, name, description, flags, members)
};
