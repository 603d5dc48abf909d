/*
 * Answers questions about the options of the running import or export, fetching them anew on each
 * call and falling back to false or 0 when there are none.
 */
#include "core/session/options.h"

#include "core/session/session.h"
#include "platform/host/database/db_database.h"

bool isExplodeTextNodeOption() {
  const MsDgnImportOptions* options = getCurrentImportOptions();
  return options && options->explodeTextNode != 0;
}

std::uint8_t getCellImportOption() {
  const MsDgnImportOptions* options = getCurrentImportOptions();
  return options ? options->cellOption : 0;
}

std::uint8_t getChainImportOption() {
  const MsDgnImportOptions* options = getCurrentImportOptions();
  return options ? options->chainOption : 0;
}

bool isReferenceBindMode() {
  const MsDgnImportOptions* options = getCurrentImportOptions();
  // The whole word is compared, not a single bit: a word that holds anything besides this value
  // doesn't count.
  return options && options->optionWord == MsDgnImportOptions::kCellsAsPoints;
}

std::uint8_t getExportOptionFlag() {
  const MsDgnExportOptions* options = getSessionExportOptions();
  return options ? options->optionByte : 0;
}

KyString getDatabaseFileName(KyDbDatabase& database) {
  KyString name;
  // The original name serves only when the call fails; a name that was obtained is returned as it
  // is.
  return succeeded(database.getFilename(name)) ? name : KyString(database.originalFileName());
}

KyString modelLayoutName() { return L"Model"; }
