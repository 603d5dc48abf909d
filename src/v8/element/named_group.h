// Named groups of a model, which are the groups of a drawing. Groups within groups are flattened on the way there.
#pragma once

#include "v8/element/element.h"

class KyDbGroup;
class MsModel;
struct NamedGroup;

class MsNamedGroupHeader final : public MsElement {
 public:
  MsNamedGroupHeader() : MsElement(dgntype::kNamedGroup) {}

  const KyString& getName() const { return m_name; }
  const MsModel* getModel() const { return m_model; }  // that it is made for; null for one that was read
  void setModel(const MsModel& model) { m_model = &model; }

  void readGroup(const NamedGroup& group);
  [[nodiscard]] Status createGroup(DgnModelRef& model);

  // The members have to be written already: only then do they have their ids.
  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;
  [[nodiscard]] Status finishDwgObject(KyDbObject& object) override;  // a group that is in the drawing

 private:
  [[nodiscard]] Status appendMembers(KyDbGroup& group) const;

  const MsModel* m_model = nullptr;
  std::vector<std::uint64_t> m_members;
  bool m_isSelectable = false;
  bool m_containsGroups = false;
  KyString m_name;
  KyString m_description;
};
