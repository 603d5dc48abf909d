/*
 * Makes a temporary folder on construction and deletes it on destruction, if there is one.
 */
#include "core/session/temporary_folder.h"

#include "core/session/guarded.h"
#include "platform/system/files.h"

MsTemporaryFolder::MsTemporaryFolder() : m_path(temporarySubfolder(L"KyDgn")) {}

MsTemporaryFolder::~MsTemporaryFolder() {
  if (!m_path.isEmpty()) cleanUp([this] { deleteFolder(m_path); });
}
