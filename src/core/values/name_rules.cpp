#include "core/values/name_rules.h"

#include "platform/system/code_pages.h"

KyString toCodePageLetters(const KyString& name) {
  if (fitsCodePage(name.view())) return name;
  std::wstring letters;
  for (const wchar_t letter : name.view()) letters += fitsCodePage({&letter, 1}) ? letter : L'_';
  return letters;
}
