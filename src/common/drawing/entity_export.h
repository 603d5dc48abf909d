// The steps that every entity takes into a design file: in parts or whole, with the further places of an array, its
// attributes, and what is attached above it. A version says what an entity becomes and what ties the two.
#pragma once

#include "common/drawing/entity_filters.h"
#include "common/references/nested_attachments.h"
#include "core/session/losses.h"
#include "platform/host/annotation/db_text.h"

template <class Element>
class MsEntityExport {
 protected:
  ~MsEntityExport() = default;

  // Null, with Ok, for what has no place in a design file.
  [[nodiscard]] virtual Status convert(const KyDbEntity& entity, std::unique_ptr<Element>& element) = 0;
  virtual Element& append(std::unique_ptr<Element> element) = 0;
  // The id is that of the entity in the drawing; a further place of an array has none of its own.
  virtual void tie(const KyDbEntity& entity, KyDbObjectId id, Element& element) = 0;
  [[nodiscard]] virtual Status exportAttributes(const KyDbEntity& entity, Element& element) = 0;
  virtual void exportData(const KyDbEntity& entity, Element& element) = 0;
  virtual void exportAttachmentsAbove() = 0;
  virtual void recordLost(const KyDbEntity& entity) const = 0;  // one that gave no element

  [[nodiscard]] Status exportEntity(const KyDbEntity& entity) {
    if (entity.isA() == KyDbMText::desc()) {
      std::vector<MsTextPart> parts;
      if (succeeded(explodeMTextColumns(KyDbMText::cast(&entity), parts)) && parts.size() > 1) {
        return exportParts(entity, parts);
      }
    }
    if (Status status = exportWhole(entity, entity.objectId()); failed(status)) return status;
    for (const auto& place : furtherPlacesOfReference(entity)) {
      if (Status status = exportWhole(*place, entity.objectId()); failed(status)) return status;
    }
    return Status::Ok;
  }

 private:
  // The first of them, which is text, bears the data of the whole.
  Status exportParts(const KyDbEntity& text, const std::vector<MsTextPart>& parts) {
    bool hasData = false;
    for (const MsTextPart& part : parts) {
      std::unique_ptr<Element> converted;
      if (Status status = convert(*part.entity, converted); failed(status)) return status;
      if (!converted) {
        recordLost(*part.entity);
        continue;
      }
      Element& element = append(std::move(converted));
      tie(text, text.objectId(), element);
      if (!std::exchange(hasData, true)) exportData(text, element);
    }
    return Status::Ok;
  }

  Status exportWhole(const KyDbEntity& entity, KyDbObjectId id) {
    std::unique_ptr<Element> converted;
    if (Status status = convert(entity, converted); failed(status)) return status;
    if (!converted) {
      recordLost(entity);
      exportAttachmentsAbove();
      return Status::Ok;
    }
    Element& element = append(std::move(converted));
    tie(entity, id, element);
    exportAttachmentsAbove();
    if (failed(exportAttributes(entity, element))) return recordLoss(MsLoss::LostAttribute, entity), Status::Ok;
    exportData(entity, element);
    return Status::Ok;
  }
};
