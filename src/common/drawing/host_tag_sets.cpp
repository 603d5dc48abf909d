/*
 * Copies the host's tag sets into the current V8 design file and builds a lookup from set name and
 * tag name to index and type. describeTagSet reads the columns of a set, and the resulting
 * definition serves both the lookup and the file.
 */
#include "common/drawing/host_tag_sets.h"

#include "core/design/database_base.h"
#include "core/session/trans_context.h"
#include "platform/host/runtime/dgnio_interfaces.h"

namespace {

std::uint16_t tagTypeOfColumn(std::uint32_t columnType) {
  switch (columnType) {
    case 1:
      return 3;  // integer
    case 3:
      return 4;  // floating point
    default:
      return 1;  // text
  }
}

}  // namespace

MsTagSetDefinition describeTagSet(DgnTagSet& set) {
  MsTagSetDefinition definition{.name = set.getName(), .tags = {}};
  for (std::uint32_t i = 0; i < set.getColumnCount(); ++i) {
    DgnColumn* column = nullptr;
    if (!set.getColumn(column, static_cast<std::int32_t>(i)) || !column) continue;
    definition.tags.push_back({column->getName(), static_cast<std::uint16_t>(i), tagTypeOfColumn(column->getType())});
  }
  return definition;
}

Status exportTagSetDefinitions(DgnTagSets* sets, MsExportedTagSets& exported) {
  // Null sets give an empty list and Ok.
  exported.clear();
  Status firstFailure = Status::Ok;
  for (std::uint32_t i = 0; sets && i < sets->getCount(); ++i) {
    DgnTagSet* set = nullptr;
    // A set that cannot be read ends the export at once; entries made before it stay in the list.
    if (!sets->getAt(set, static_cast<std::int32_t>(i)) || !set) return Status::NothingMade;
    MsTagSetDefinition definition = describeTagSet(*set);
    MsExportedTagSet& entry = exported[definition.name];
    // Of two sets with the same name the later one replaces the tags and id of the earlier.
    entry = {};
    for (const MsTagSetDefinition::Tag& tag : definition.tags) entry.tags[tag.name] = {tag.index, tag.type};

    MsDatabaseBase* file = currentDgnDatabase(DgnFormat::V8);
    std::uint64_t id = 0;
    Status status = file ? file->addTagSetDefinition(definition, id) : Status::MissingObject;
    if (succeeded(status)) {
      entry.elementId = id;
    } else if (succeeded(firstFailure)) {
      // The loop goes on after a failed write, and that set stays listed with element id 0.
      firstFailure = status;
    }
  }
  return firstFailure;
}
