// The names that a drawing uses already, so that names made later are new, and which of its layers show.
#pragma once

#include <functional>

#include "platform/host/database/db_object.h"

class KyDbDatabase;
class KyDbEntity;
class KyDbLayerTableRecord;

enum class HostSymbol : std::uint8_t {
  TextStyle,
  DimStyle,
  Layer,
  Linetype,
  MLineStyle,
  Group,
  Block,
  AttributeTag,
  View,
  Ucs,
  RegApp
};

// Kind by kind in the order above; the id is the symbol's, of a tag the attribute's. The first failure ends the walk.
using HostSymbolVisitor = std::function<void(HostSymbol kind, const KyString& name, KyDbObjectId id)>;
[[nodiscard]] Status visitDrawingSymbols(const KyDbDatabase& drawing, const HostSymbolVisitor& visit);

// Layer "0" and the styles named "Standard", which every drawing has.
bool isDefaultSymbol(HostSymbol kind, const KyString& name);

bool isHidden(const KyDbLayerTableRecord& layer);  // off or frozen
bool isOnHiddenLayer(const KyDbEntity& entity);

// The id, looked up in the drawing of the current context while it is still null.
KyDbObjectId cachedSymbolId(KyDbObjectId& id, KyDbObjectId (KyDbDatabase::*find)() const);
