// Saving a drawing and reading it back.
#include "platform/host/annotation/db_dimension.h"
#include "platform/host/files/drawing_reader.h"
#include "platform/host/files/drawing_writer.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"

void KyDbDatabase::visitFile(KyDbFields& fields) {
  KyDbObjectId next = idOf(m_nextHandle);  // so that no handle is ever given out twice
  fields.field("nextHandle", next);
  m_nextHandle = std::max<std::uint64_t>(next.handle(), 1);
  fields.field("namedObjects", m_namedObjects);
  fields.field("currentSpace", m_currentSpace);
  visitHeader(fields);
}

Status KyDbDatabase::saveAs(const KyString& path, bool /*backup*/, int /*version*/) {
  NewFile file(path);
  KyDbDrawingWriter(*this).write(file);
  return file.finish() ? Status::Ok : Status::WriteFailed;
}

Status KyDbDatabase::readDwgFile(const KyString& path, int /*openMode*/, bool /*convertCodePage*/) {
  if (m_objectCount > 0) return Status::Refused;
  Bytes bytes;
  if (!readWholeFile(path, bytes)) return Status::FileNotFound;
  KyDbDrawingReader reader(*this, {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
  if (Status status = reader.read(); failed(status)) {
    if (status == Status::DamagedFile)  // of what is no drawing the status says enough
      kyutPrintf(L"\n%s: %s.", fullPath(path).c_str(), KyString::fromUtf8(reader.problem()).c_str());
    clear();
    return status;
  }
  completeContents();
  KyDbObjectIdArray undrawn;  // dimensions of which the file has no picture
  forEachObject([&](KyDbObject& object) {
    object.loaded();
    object.m_isWritten = false;
    const KyDbDimension* dimension = KyDbDimension::cast(&object);
    if (dimension && dimension->block().isNull()) undrawn.append(object.objectId());
  });
  for (KyDbObjectId id : undrawn) KyDbOpened<KyDbDimension>(id, OpenMode::Write).close();  // draws it
  m_filename = path;
  return Status::Ok;
}
