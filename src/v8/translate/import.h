// The import of a V8 model. Hosts and references enter it through convertModel, which serves both versions.
#pragma once

#include "core/session/drivers.h"

class MsDatabase;
class MsNamedGroupHeader;

[[nodiscard]] Status importV8Model(MsModelBase* model, const MsDgnImportOptions& options, std::uint16_t optionWord,
                                   KyDbDatabase* drawing, BindReferences bind);

// Two steps behind the last element of a model, for those who walk it themselves: the elements that waited for others
// get their ties, and a group gets the entities of its members.
[[nodiscard]] Status finishPendingElements(MsDatabase& file);
[[nodiscard]] Status importNamedGroup(MsNamedGroupHeader& header, MsDatabase& file, KyDbDatabase& drawing,
                                      KyDbObjectId& group);
