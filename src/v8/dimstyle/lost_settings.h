// What a design file has no place for among the settings of dimensions. The graphics of a dimension still show it,
// until the host draws them anew.
#pragma once

class KyDbDimension;
class KyDbDimSettings;

void recordLostSettings(const KyDbDimSettings& style);
void recordLostSettings(const KyDbDimension& dimension);  // with what only single dimensions have
