/*
 * Fits symbol names to what the receiving file can hold, by the character rules of a drawing or by
 * the letters and bytes of a code page.
 */
#include "core/values/name_rules.h"

#include "platform/system/code_pages.h"

KyString nameInDrawing(const KyString& symbol) {
  // With an empty registry no number is added, but a name that cleans to nothing becomes "1".
  MsNameRegistry noOthers;
  return makeUniqueName(symbol, hostNameRules(), noOthers);
}

KyString toCodePageLetters(const KyString& name, std::size_t longest) {
  std::wstring letters(name.view());
  if (!fitsCodePage(letters)) {
    for (wchar_t& letter : letters) letter = fitsCodePage({&letter, 1}) ? letter : L'_';
  }
  if (longest == KyString::npos || wideToBytes(letters).size() <= longest) return letters;
  const KyString cut = bytesToWide(wideToBytes(letters, kProcessPage, longest));
  return cut.left(cut.view().find_last_not_of(L' ') + 1);
}
