// A paragraph text that belongs to one entity alone, not to the drawing.
#pragma once

#include "platform/host/annotation/db_text.h"

// Whoever visits may change it, a copy into another drawing its text style.
inline void visitInnerText(KyDbFields& fields, const char* name, std::shared_ptr<const KyDbMText>& text) {
  KyDbPart part;
  if (text) part.object = text->copy();
  fields.field(name, part);
  const KyDbMText* visited = KyDbMText::cast(part.get());
  if (visited) text = std::make_shared<const KyDbMText>(*visited);
  if (part.get() && !visited) fields.refuse(name);
}
