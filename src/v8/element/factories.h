// What the factory by host class needs of the one that knows all wrapper classes.
#pragma once

#include "core/values/element_kinds.h"
#include "v8/element/element.h"

namespace v8 {
bool is(std::uint32_t type, MsElementTrait trait);
bool takes(const KyDbEntity& entity);  // whether there is an element, or a cell, for its class
}  // namespace v8

// A text that is written from one host text. Those that are read are text nodes, whatever their type.
std::unique_ptr<MsElement> createSingleLineText(bool is3d);
