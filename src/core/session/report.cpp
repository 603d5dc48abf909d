/*
 * Collects notes while a conversion runs and carries questions to the host. The open scopes form a
 * stack in the module state: rootReport is the first one opened, innermostReport the newest. Notes
 * and losses gather in the module state, and the root scope's destructor sends them through its
 * own callback. Scopes must therefore end in the reverse order of their making.
 */
#include "core/session/report.h"

#include "core/session/guarded.h"
#include "core/session/module_state.h"
#include "core/session/name_maps.h"
#include "platform/host/runtime/rx.h"
#include "platform/system/files.h"

MsReportScope::MsReportScope(MsReportCallback callback, void* data)
    : m_previous(moduleState().innermostReport), m_callback(callback), m_data(data) {
  ModuleState& state = moduleState();
  // Only a new root empties the queue and the losses, so that notes left from an earlier call
  // aren't delivered with this one. A nested scope adds to what is waiting.
  if (!state.rootReport) {
    state.rootReport = this;
    state.reportQueue.clear();
    state.losses = {};
  }
  state.innermostReport = this;
}

MsReportScope::~MsReportScope() {
  ModuleState& state = moduleState();
  try {
    // Must run while rootReport still points here, because the flush sends through it.
    if (state.rootReport == this) flushReportMessages();
  } catch (...) {  // of the host's callback, with nobody to take it
  }
  if (state.rootReport == this) state.rootReport = nullptr;
  state.innermostReport = m_previous;
}

namespace {

// The root's callback alone decides. If it is null, notes are dropped even when a nested scope has
// a callback.
bool isReporting() {
  const MsReportScope* root = moduleState().rootReport;
  return root && root->callback();
}

// Does not look further out: an innermost scope without a callback means that nobody is asked.
const MsReportScope* innermostListener() {
  const MsReportScope* scope = moduleState().innermostReport;
  return scope && scope->callback() ? scope : nullptr;
}

}  // namespace

void reportMessage(const KyString& text) {
  if (isReporting()) moduleState().reportQueue.push_back({MsReportRecord::Kind::Note, {}, text});
}

void reportUnwritten(const KyString& path, const KyString& what) {
  const bool isProtected = fileExists(path) && isReadOnlyFile(path);
  reportMessage(path + L": " + what + L" could not be written" + (isProtected ? L": it is write-protected." : L"."));
}

// Compares with waiting notes only, so a text that has been flushed can be queued again.
void reportMessageOnce(const KyString& text) {
  if (!isReporting()) return;
  std::vector<MsReportRecord>& queue = moduleState().reportQueue;
  for (const MsReportRecord& record : queue)
    if (record.text.equalsNoCase(text)) return;
  queue.push_back({MsReportRecord::Kind::NoteOnce, {}, text});
}

void flushReportMessages() {
  // Taken out first: the host may start calls of its own from within the callback.
  std::vector<MsReportRecord> queue = std::exchange(moduleState().reportQueue, {});
  // Taken out before the test for a listener, so the losses are gone afterwards even if nobody
  // hears of them. Their notes follow the queued ones.
  const std::vector<KyString> losses = std::exchange(moduleState().losses, {}).takeNotes();
  if (!isReporting()) return;
  for (const KyString& note : losses) queue.push_back({MsReportRecord::Kind::Note, {}, note});
  for (MsReportRecord& record : queue) moduleState().rootReport->send(record);
}

bool askConversionQuestion(const KyString& text, ConversionMode& answer) {
  const MsReportScope* scope = innermostListener();
  if (!scope) return true;
  answer = activeConversionMode();
  if (answer != ConversionMode::Ask) return true;

  using Reply = MsReportRecord::Reply;
  // The reply starts as No, so a host that returns without setting one gets ConversionMode::None.
  MsReportRecord question{MsReportRecord::Kind::Question, Reply::No, text};
  bool goOn = scope->send(question) != 0;
  switch (question.reply) {
    case Reply::NoToAll:
    case Reply::No:
      answer = ConversionMode::None;
      break;
    case Reply::Yes:
    case Reply::YesToAll:
      answer = ConversionMode::All;
      break;
  }
  // Only the two replies for all are stored as the current mode. A plain Yes gives the same
  // answer, All, but for this question alone.
  if (question.reply == Reply::NoToAll || question.reply == Reply::YesToAll) setCurrentConversionMode(answer);
  return goOn;
}

void sendElementLimitMessage(const KyString& fileName) {
  const MsReportScope* scope = innermostListener();
  if (!scope) return;
  MsReportRecord record{MsReportRecord::Kind::ElementLimit, {}, fileName};
  scope->send(record);
}

// Prints directly instead of queueing a note, so the text appears without a report scope too. It
// has to be UTF-8.
void printException(const char* text) {
  kyutPrintf(L"The conversion broke off: %s.\n", KyString::fromUtf8(text).c_str());
}
