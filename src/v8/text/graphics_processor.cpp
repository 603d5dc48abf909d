/*
 * Turns a text that runs along an element into separate texts of the drawing. The library
 * processes the element and hands each string to a callback, which collects a text with the
 * string's look and place. The collected texts are converted only when the library is done, and
 * live no longer than the one call.
 */
#include "v8/text/graphics_processor.h"

#include "common/drawing/symbol_tables.h"

Status TextNodeGraphicsProcessor::explodeAlongElement(const MsTextNode& node, MsDwgEntities& entities) {
  // A node without an id or a model is an error, but an id that leads to no valid element gives Ok
  // and no entities.
  if (node.getDgnElementId() == 0 || !node.getModel()) return Status::MissingObject;
  const ElementHandle handle(node.getDgnElementId(), node.getModel());
  if (!handle.IsValid() || !handle.GetDgnFileP()) return Status::Ok;
  TextNodeGraphicsProcessor processor(node, *handle.GetDgnFileP());
  ElementGraphicsOutput::Process(handle, processor);
  return processor.convertTexts(entities);
}

DgnLibraryStatus TextNodeGraphicsProcessor::ProcessTextString(const TextString& string) {
  const TextStringProperties& properties = string.GetProperties();
  MsText& text = *m_texts.emplace_back(MsText::create(properties.Is3d()));
  text.readRunProperties(properties, m_file);
  copySymbology(text);
  text.place().origin = string.ComputeUserOrigin();
  text.place().setOrientationFromMatrix(string.GetRotMatrix());
  text.setJustification(static_cast<std::uint16_t>(properties.GetJustification()));
  text.setText(MsTextNode::mapFractionChar(string.GetString(), properties.GetFont()));
  MsTextParams& params = text.params();
  // Set for upright strings too, whereas readRunProperties keeps an angle only for italic ones.
  params.slant = properties.GetCustomSlantAngle();
  params.vertical = properties.IsVertical();
  params.backwards = properties.IsBackwards();
  params.upsideDown = properties.IsUpsideDown();
  // Where there is a big font, it takes the place of the font itself.
  if (params.bigFont) text.setFont(*params.bigFont);
  return DgnLibraryStatus::Ok;
}

// A letter that fails is left out; only the last one's status is told.
Status TextNodeGraphicsProcessor::convertTexts(MsDwgEntities& entities) const {
  Status status = Status::Ok;
  for (const std::unique_ptr<MsText>& text : m_texts) {
    std::unique_ptr<KyDbObject> object;
    status = text->toDwgEntity(object);
    if (auto entity = takeAs<KyDbEntity>(std::move(object))) entities.push_back(std::move(entity));
  }
  return status;
}
