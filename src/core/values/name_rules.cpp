#include "core/values/name_rules.h"

#include "platform/system/code_pages.h"

KyString nameInDrawing(const KyString& symbol) {
  MsNameRegistry noOthers;
  return makeUniqueName(symbol, hostNameRules(), noOthers);
}

KyString toCodePageLetters(const KyString& name, std::size_t longest) {
  std::wstring letters(name.view());
  if (!fitsCodePage(letters)) {
    for (wchar_t& letter : letters) letter = fitsCodePage({&letter, 1}) ? letter : L'_';
  }
  if (longest == KyString::npos || wideToBytes(letters).size() <= longest) return letters;
  return bytesToWide(wideToBytes(letters, kProcessPage, longest));
}
