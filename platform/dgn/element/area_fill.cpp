/*
 * Reads and writes the fills that an element keeps in its optional extras, where an element
 * without extras counts as one without fills. The getters copy a stored value out, and the setters
 * first ask the element's handler whether it can be filled.
 */
#include "platform/dgn/element/area_fill.h"

#include "platform/dgn/element/bodies.h"

namespace {

const DgnElementExtras* extrasOf(const ElementHandle& handle) {
  return handle.IsValid() ? handle.GetDescriptor()->extras.get() : nullptr;
}

template <class Fill>
bool getFill(const ElementHandle& handle, std::vector<Fill> DgnElementExtras::*kind, Fill& fill) {
  const DgnElementExtras* extras = extrasOf(handle);
  // Without a stored value the caller's fill stays as it was.
  if (!extras || (extras->*kind).empty()) return false;
  fill = (extras->*kind).front();
  return true;
}

template <class Stored>
bool setFill(EditElementHandle& handle, Stored DgnElementExtras::*kind, Stored fill) {
  // The check comes before ensureExtras, so a refused element gets no extras.
  if (!handlerAs<IAreaFillPropertiesEdit>(handle)) return false;
  // Assigning the whole member replaces an earlier fill, which keeps the vectors at one entry at
  // most.
  handle.GetDescriptor()->ensureExtras().*kind = std::move(fill);
  return true;
}

}  // namespace

bool IAreaFillPropertiesQuery::GetSolidFill(const ElementHandle& handle, std::uint32_t& color) {
  const DgnElementExtras* extras = extrasOf(handle);
  // The optional tells a fill of colour 0 from no fill.
  if (!extras || !extras->solidFill) return false;
  color = *extras->solidFill;
  return true;
}

bool IAreaFillPropertiesQuery::GetGradientFill(const ElementHandle& handle, GradientSymb& gradient) {
  return getFill(handle, &DgnElementExtras::gradient, gradient);
}

bool IAreaFillPropertiesQuery::GetPattern(const ElementHandle& handle, PatternParams& pattern) {
  return getFill(handle, &DgnElementExtras::pattern, pattern);
}

bool IAreaFillPropertiesEdit::AddSolidFill(EditElementHandle& handle, std::uint32_t color) {
  return setFill(handle, &DgnElementExtras::solidFill, {color});
}

bool IAreaFillPropertiesEdit::AddGradientFill(EditElementHandle& handle, const GradientSymb& gradient) {
  return setFill(handle, &DgnElementExtras::gradient, {gradient});
}

bool IAreaFillPropertiesEdit::AddPattern(EditElementHandle& handle, const PatternParams& pattern) {
  return setFill(handle, &DgnElementExtras::pattern, {pattern});
}
