// Which entities and elements convert, and how some are prepared for it.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "core/session/host_records.h"
#include "platform/host/database/db_object.h"

class KyDbBlockTableRecord;
class KyDbEntity;
class KyDbMText;

// Whether the design files of a version have a place for an entity: v7::takes, v8::takes.
using MsTakesEntity = bool (*)(const KyDbEntity& entity);
// Of the classes that a version has no rule for all but solids, surfaces, meshes, lights and cameras become cells of
// what they draw.
bool canBecomeCell(const KyDbEntity& entity);
// For an entity that gave no element. Images, references and viewports tell for themselves, with their file.
void recordLostEntity(const KyDbEntity& entity, MsTakesEntity takes);
bool isSeenThrough(const KyDbEntity& entity);  // by a transparency of its own
// For every entity that gets an element.
void recordLostTransparency(const KyDbObject& object);
// Hands on what the conversion of an entity answered, and remembers the entity whose failure ends the export. Of those
// that lie within each other the innermost counts.
[[nodiscard]] Status rememberFailedEntity(KyDbObjectId entity, Status status);

// Whether a block becomes a shared cell: no layout, no external reference, no picture of a dimension or table.
bool isExportableBlock(const KyDbBlockTableRecord& block);

struct MsBlockScan {
  bool empty = true;
  bool allSkipped = false;
  bool someSkipped = false;
};
[[nodiscard]] Status scanBlockForExport(const KyDbBlockTableRecord* block, std::uint32_t flags, MsTakesEntity takes,
                                        MsBlockScan& scan);

bool exceedsDgnRange(const KyDbEntity& entity);  // what it shows leaves the 32-bit design plane

// A text as it converts: whole, or as its parts when it has columns or a frame. The parts are new entities of the
// caller's, the text itself is not.
struct MsTextPart {
  const KyDbEntity* entity = nullptr;
  std::unique_ptr<KyDbEntity> owner;  // null for the text itself
};
[[nodiscard]] Status explodeMTextColumns(const KyDbMText* text, std::vector<MsTextPart>& parts);
// Visits these parts, and any other entity itself. A text that cannot be taken apart is passed over.
[[nodiscard]] Status forEachTextPart(const KyDbEntity& entity, const std::function<Status(const KyDbEntity&)>& visit);
