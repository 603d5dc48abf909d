// The wrappers of one model, one by one, for a caller that converts them at its own pace: first the coordinate systems
// and reference attachments, then the graphic elements in their order.
#pragma once

#include <deque>

#include "v8/element/element.h"

class DgnModel;
class MsDatabase;

class MsElementSource {
 public:
  MsElementSource() = default;
  MsElementSource(const MsElementSource&) = delete;
  MsElementSource& operator=(const MsElementSource&) = delete;
  ~MsElementSource();  // before the file

  void start(MsDatabase& file, DgnModel& model);
  bool isAtEnd() const;
  // Read and registered with the file: whoever deletes one unregisters it first. Null at the end, and once for each
  // element that has no wrapper or cannot be read. The place is the element's in the draw order of the model.
  std::unique_ptr<MsElement> next(std::uint64_t& place);
  std::uint64_t placeOf(std::size_t index) const { return m_listed + index; }  // of a graphic element

 private:
  void dropPending();

  MsDatabase* m_file = nullptr;
  DgnModel* m_model = nullptr;
  std::uint64_t m_listed = 0;  // coordinate systems and attachments
  std::size_t m_nextIndex = 0;
  std::deque<std::unique_ptr<MsElement>> m_pending;
};
