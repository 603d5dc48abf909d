#include "core/values/name_rules.h"

#include "platform/system/code_pages.h"

namespace {

bool fitsCodePage(std::wstring_view text) {
  bool isLost = false;
  (void)wideToBytes(text, kProcessPage, std::string::npos, &isLost);
  return !isLost;
}

}  // namespace

KyString toCodePageLetters(const KyString& name) {
  if (fitsCodePage(name.view())) return name;
  std::wstring letters;
  for (const wchar_t letter : name.view()) letters += fitsCodePage({&letter, 1}) ? letter : L'_';
  return letters;
}
