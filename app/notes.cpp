#include "notes.h"

#include <cstdio>
#include <set>
#include <sstream>

#include "messages.h"
#include "platform/host/runtime/rx.h"
#include "stopping.h"

namespace {
void tell(const std::string& source, const KyString& text) {
  printToUser((source.empty() ? KyString() : KyString::fromUtf8(source + ": ")) + text + L"\n");
}
}  // namespace

Notes::~Notes() {
  if (isStopping()) return;
  try {
    for (const KyString& text : m_texts) tell(m_source, text);
  } catch (const std::bad_alloc&) {  // the run ends with it anyway
  }
}

// The one question that the module asks is whether the file for a reference may replace one that is there.
std::uint8_t Notes::take(MsReportRecord* record, void* notes) {
  constexpr std::uint8_t kGoOn = 1;
  std::vector<KyString>& texts = static_cast<Notes*>(notes)->m_texts;
  using enum MsReportRecord::Kind;  // of the element limit the status tells
  if (record->kind == Note || record->kind == NoteOnce) texts.push_back(record->text);
  if (record->kind == Question) {
    texts.push_back(record->text + L" was kept as it was; --overwrite replaces it and any changes in it.");
    record->reply = MsReportRecord::Reply::No;
  }
  return kGoOn;
}

void tellPrintedMessages(const std::string& source) try {
  std::istringstream lines(takePrintedMessages().toUtf8());
  std::set<std::string> told;
  bool hasUnresolved = false;
  for (std::string line; std::getline(lines, line);) {
    if (line.empty() || !told.insert(line).second) continue;
    hasUnresolved |= line.ends_with("cannot be resolved.");
    tell(source, KyString::fromUtf8(line));
  }
  if (hasUnresolved) {
    tell(
        source,
        L"These lines are solid. Linetypes of the same names in support/defaultiso.lin beside dgnio, or in default.lin "
        L"for designs in feet and inches, give them their dashes.");
  }
} catch (const std::bad_alloc&) {  // the files are done
  std::fputs("dgnio: there is no memory left to tell everything\n", stderr);
}
