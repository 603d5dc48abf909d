#include "platform/dgn/element/properties.h"

#include "platform/dgn/element/bodies.h"

namespace {

void storeLineStyleParams(ElementRefBase& element, const LineStyleParams& params) {
  element.lineStyleModifiers = params.modifiers;
  LineStyleParams defaults;
  defaults.modifiers = params.modifiers;
  if (params != defaults) {
    element.ensureExtras().lineStyleParams = {params};
  } else if (element.extras) {
    element.extras->lineStyleParams.clear();
  }
}

void tellProperties(const ElementRefBase& element, IQueryProperties& query) {
  const DgnDisplayHeader& header = element.data.display;
  const DgnElementExtras* extras = element.extras.get();
  EachLineStyleArg lineStyle;
  lineStyle.value = header.lineStyle;
  if (extras && !extras->lineStyleParams.empty()) lineStyle.params = extras->lineStyleParams.front();
  lineStyle.params.modifiers = element.lineStyleModifiers;

  query.EachLevelCallback({{}, element.data.level});
  query.EachColorCallback({{}, header.color});
  query.EachLineStyleCallback(lineStyle);
  query.EachWeightCallback({{}, header.weight});
  query.EachElementClassCallback({{}, static_cast<std::uint32_t>(header.properties & DgnDisplayHeader::kClassMask)});
  if (extras && extras->thickness) query.EachThicknessCallback({{}, *extras->thickness});
  query.EachDisplayPriorityCallback({{}, header.priority});
  for (const ElementRefPtr& child : element.GetComponents()) tellProperties(*child, query);
}

}  // namespace

void ElementPropertiesSetter::SetLineStyle(std::int32_t style, const LineStyleParams* params) {
  m_lineStyle = style;
  m_params = params ? *params : LineStyleParams();
}

bool ElementPropertiesSetter::Apply(EditElementHandle& handle) const {
  ElementRefBase* element = handle.GetDescriptor();
  if (!element) return false;
  DgnDisplayHeader& header = element->data.display;
  element->data.level = m_level.value_or(element->data.level);
  header.color = m_color.value_or(header.color);
  header.weight = m_weight.value_or(header.weight);
  header.priority = m_priority.value_or(header.priority);
  header.lineStyle = m_lineStyle.value_or(header.lineStyle);
  if (m_lineStyle) storeLineStyleParams(*element, m_params);
  if (m_thickness) element->ensureExtras().thickness = m_thickness;
  return true;
}

void PropertyContext::QueryElementProperties(const ElementHandle& handle, IQueryProperties& query) {
  if (handle.IsValid()) tellProperties(*handle.GetDescriptor(), query);
}
