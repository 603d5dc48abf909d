// What the factory by host class needs of the one that knows all wrapper classes.
#pragma once

#include "v8/element/element.h"

// A text that is written from one host text. Those that are read are text nodes, whatever their type.
std::unique_ptr<MsElement> createSingleLineText(bool is3d);
