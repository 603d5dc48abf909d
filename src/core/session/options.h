// The options of the running import or export that element converters ask for; false or 0 without one.
#pragma once

#include <cstdint>

#include "platform/host/runtime/ky_string.h"

class KyDbDatabase;

bool isExplodeTextNodeOption();
std::uint8_t getCellImportOption();   // not 0: tags become texts, no attributes
std::uint8_t getChainImportOption();  // not 0: chains and shapes become their single pieces
bool isReferenceBindMode();           // cells become points
std::uint8_t getExportOptionFlag();   // not 0: a straight entity becomes a line, else a line string

KyString getDatabaseFileName(KyDbDatabase& database);
KyString modelLayoutName();
