// What a conversion tells or asks its host through the callback of the call that started it. Notes wait until the
// outermost call ends; questions and the element limit go to the innermost callback at once.
#pragma once

#include <cstdint>

#include "core/session/host_records.h"

class MsReportScope {  // one for each exported call that has a callback
 public:
  MsReportScope(MsReportCallback callback, void* data);
  ~MsReportScope();  // the outermost one delivers the waiting notes
  MsReportScope(const MsReportScope&) = delete;
  MsReportScope& operator=(const MsReportScope&) = delete;

  MsReportCallback callback() const { return m_callback; }
  std::uint8_t send(MsReportRecord& record) const { return m_callback(&record, m_data); }

 private:
  MsReportScope* m_previous;
  MsReportCallback m_callback;
  void* m_data;
};

// Outside a report scope nothing is reported.
void reportMessage(const KyString& text);
void reportUnwritten(const KyString& path, const KyString& what);  // "the file of this layout"
void reportMessageOnce(const KyString& text);  // unless a waiting note has this text, whatever its case
void flushReportMessages();

// Asks about one reference, unless the conversion mode answers for all. Without a host that could be asked, the answer
// stays as it is. False: the host wants the conversion to stop.
[[nodiscard]] bool askConversionQuestion(const KyString& text, ConversionMode& answer);

void sendElementLimitMessage(const KyString& fileName);
