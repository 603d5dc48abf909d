// The options of the running import or export that element converters ask for; false or 0 without one.
#pragma once

#include <cstdint>

#include "platform/host/runtime/ky_string.h"

class KyDbDatabase;

bool isExplodeTextNodeOption();
std::uint8_t getCellImportOption();
std::uint8_t getChainImportOption();
bool isReferenceBindMode();
std::uint8_t getExportOptionFlag();

KyString getDatabaseFileName(KyDbDatabase& database);
KyString modelLayoutName();
