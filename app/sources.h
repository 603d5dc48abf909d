// A conversion never replaces a file that it reads, under whatever name. All of it throws a Failure when it would.
#pragma once

#include "host.h"

void requireNoSource(const std::string& target, const std::string& source);
void requireNoReference(const std::string& target, const DesignFile& file);
void requireNoReference(const std::string& target, const KyDbDatabase& drawing);  // its references are resolved
