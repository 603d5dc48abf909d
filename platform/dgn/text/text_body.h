// The bodies that hold text blocks: texts and tags with one, dimensions with one for each segment. For the library's
// own sources.
#pragma once

#include "platform/dgn/element/body.h"
#include "platform/dgn/text/text_element.h"

class DgnTextCarrier : public DgnElementBody {
 public:
  virtual std::vector<DgnTextPartId> partIds() const = 0;
  virtual const TextBlock* part(DgnTextPartId id) const = 0;
  virtual bool setPart(DgnTextPartId id, const TextBlock& block) = 0;
};

struct DgnTextBody : DgnTextCarrier {
  TextBlock block;

  DgnBodyKind kind() const override { return DgnBodyKind::Text; }
  void archive(DgnArchive& io) override;
  void addToRange(KyDbExtents& range) const override;
  KyGePoint3d transformOrigin() const override { return block.GetUserOrigin(); }
  rotMatrix orientation() const override { return block.GetOrientation(); }
  std::vector<DgnTextPartId> partIds() const override { return {{}}; }
  const TextBlock* part(DgnTextPartId id) const override { return id.segment == 0 ? &block : nullptr; }
  bool setPart(DgnTextPartId id, const TextBlock& newBlock) override;
};
