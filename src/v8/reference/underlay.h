// Fills a reference attachment from an underlay: its design file is attached as it is.
#pragma once

#include "v8/element/element.h"

class MsReferenceAttachment;

class MsUnderlay final : public MsElement {
 public:
  explicit MsUnderlay(MsReferenceAttachment& attachment) : MsElement(dgntype::kReference), m_attachment(attachment) {}
  [[nodiscard]] Status fromDwgEntity(const KyDbObject* underlay, bool& handled) override;

 private:
  MsReferenceAttachment& m_attachment;
};
