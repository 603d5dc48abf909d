// What a conversion tells its user beside the result: one line for each note, behind the name of the file that he
// converts.
#pragma once

#include <string>
#include <vector>

#include "api/dgnio.h"

class Notes {
 public:
  explicit Notes(std::string source) : m_source(std::move(source)) {}
  ~Notes();  // tells them, also those of a conversion that failed
  Notes(const Notes&) = delete;
  Notes& operator=(const Notes&) = delete;

  void add(const std::string& text) { m_texts.push_back(KyString::fromUtf8(text)); }
  void addFirst(const std::string& text) { m_texts.insert(m_texts.begin(), KyString::fromUtf8(text)); }
  // The callback for the module; the data are the notes.
  static std::uint8_t take(MsReportRecord* record, void* notes);

 private:
  std::string m_source;
  std::vector<KyString> m_texts;
};

// What the module printed by itself, each line once. The source is empty when there is none.
void tellPrintedMessages(const std::string& source);
