// What surrounds the import of a model of any version: its options, context and origin before it; behind it the
// steps that make whole what the drawing got, whatever became of the elements.
#pragma once

#include "core/session/drivers.h"

// Runs within the context of the model, and tells whether it attached external references.
using MsModelImport = std::function<Status(bool& attachedReferences)>;

// Whether the drawing was in use before, as the host says: what the user has set there stays. Those made for references
// are new.
bool fillsUsedDrawing(const MsDatabaseBase& file);
// What the drawing calls an image or a design that the file shows. Those of the project move with the drawing, so they
// are named by the way there; what lies farther off, such as the office's logo, stays where it is.
KyString nameByTheWay(const KyString& path, const KyString& drawingPath, const MsDatabaseBase& file);

// Whether the drawing had the external reference, by its block, before the running import: it stays as it is.
bool isUsersReference(KyDbObjectId block);
// Whether the import may show it in further places. What it binds afterwards gets blocks of its own.
bool mayShareReference(KyDbObjectId block);

[[nodiscard]] Status runModelImport(MsModelBase& model, const MsDgnImportOptions& options, std::uint16_t optionWord,
                                    KyDbDatabase& drawing, BindReferences bind, const MsModelImport& import);

// The element limit, a user's break, a lack of memory or of room on the disk. Any other failure costs only the element
// that it came from.
constexpr bool endsImport(Status status) {
  return status == Status::LimitReached || status == Status::OutOfMemory || status == Status::Busy ||
         status == Status::WriteFailed;
}
