// The files and models that attachments name, and the notes about those that cannot be taken along.
#pragma once

#include <cstdint>

#include "core/session/reference_files.h"
#include "platform/host/runtime/ky_string.h"
#include "platform/host/runtime/status.h"

class MsDatabaseBase;
class MsModelBase;
struct MsUnitsInfo;

// It stays open until the conversion ends. Null, with Ok, for a file that is missing or no design file.
[[nodiscard]] Status openAttachedFile(const KyString& path, MsDatabaseBase*& file);
MsUnitsInfo* findReferenceModelRecord(MsModelBase& model);  // null without a conversion

// Where a file that was not found would lie: a relative name counts from the master's folder.
KyString expectedReferencePath(const KyString& name, const KyString& masterPath);
KyString makeDefinitionBaseName(const KyString& path);  // without folder, extension and what stands before a colon
bool hasExtension(const KyString& path, const wchar_t* extension);
bool isNamedAlike(const KyString& path, const KyString& other);  // whatever their folders and extensions are
// References that an import has made are named by the way there, so that they are found wherever the project moves; but
// not where drawings are made elsewhere than beside the target, to be bound from there.
void nameReferencesByTheWay(KyDbDatabase& drawing, const KyString& drawingPath, const MsDgnImportOptions& options,
                            const MsReferenceBlocks& usersReferences = {});

bool isCopyOf(const KyString& path, const KyString& other);  // or the file itself
// A reference takes the file of its name that lies beside the master, where its own path leads nowhere. That is told,
// unless the folder there is called like the one in its path: then the project has only moved.
void reportOtherFile(const KyString& wanted, const KyString& found, const KyString& masterPath);
// Where each folder has a plan of one name, one that is missing elsewhere is not the master itself, nor the drawing
// that it became or was made of. Full paths don't tell that from a project that has moved.
bool isMistakenForMaster(const KyString& found, const KyString& name, const KyString& masterPath);
// By both names that a version 8 attachment has. Empty where there is no such file.
KyString findAttachedFile(const KyString& masterPath, const KyString& fullFileSpec, const KyString& attachName);
void reportMissingReference(const KyString& path);
void reportUnreadableReference(const KyString& path);
void reportMissingModel(const KyString& path, const KyString& modelName);
void reportSkippedReference(const KyString& path, const KyString& modelName = {});
