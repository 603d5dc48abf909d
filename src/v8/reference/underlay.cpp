/*
 * Turns an underlay of a drawing into the reference attachment that it was constructed with. An
 * object of another kind, or an underlay without a path, returns Ok with handled false. Otherwise
 * file, model and flags are set first, and the placement decides the status.
 */
#include "v8/reference/underlay.h"

#include "common/references/underlays.h"
#include "platform/host/entities/db_underlay.h"
#include "v8/file/database.h"
#include "v8/reference/reference_attachment.h"

Status MsUnderlay::fromDwgEntity(const KyDbObject* object, bool& handled) {
  handled = false;
  const KyDbDgnReference* underlay = KyDbDgnReference::cast(object);
  if (!underlay) return Status::Ok;
  const MsDatabase* file = currentV8Database();
  if (!file) return Status::MissingObject;
  MsUnderlaySource source;
  if (Status status = findUnderlaySource(*underlay, source); failed(status)) return status;
  if (source.path.isEmpty()) return Status::Ok;
  m_attachment.setFile(source.path);
  m_attachment.setModelName(source.modelName);
  // A negative depth keeps the attachment's own; 70000 becomes 65535.
  if (source.nestDepth >= 0) m_attachment.setNestDepth(static_cast<std::uint16_t>(std::min(source.nestDepth, 0xFFFF)));
  MsReferenceFlags flags = m_attachment.getFlags();
  flags.displayed = showsUnderlay(*underlay);
  flags.clipFrameShown = underlay->showsClipFrame();
  m_attachment.setFlags(flags);
  handled = true;
  return m_attachment.placeLike(*underlay, underlay->transform(), underlay->scaleFactors().x, source.units, *file);
}
