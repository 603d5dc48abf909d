// Fills a reference attachment from a viewport of a layout: the sheet attaches the default model of its own file.
#pragma once

#include "v8/element/element.h"

class KyDbViewport;
class MsDatabase;
class MsReferenceAttachment;

class MsViewToReference final : public MsElement {
 public:
  explicit MsViewToReference(MsReferenceAttachment& attachment)
      : MsElement(dgntype::kReference), m_attachment(attachment) {}

  // Not handled: the first viewport of a layout, which shows the sheet itself, and one without size or scale.
  [[nodiscard]] Status fromDwgEntity(const KyDbObject* viewport, bool& handled) override;
  [[nodiscard]] Status resolveDependencies() override;  // frozen layers and the clip entity

 private:
  void place(const KyDbViewport& viewport);
  void clip(const KyDbViewport& viewport, MsDatabase& file);
  [[nodiscard]] Status takeSymbology(const KyDbViewport& viewport, MsDatabase& file);

  MsReferenceAttachment& m_attachment;
};
