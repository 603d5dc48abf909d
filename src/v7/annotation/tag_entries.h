// The value of a tag that keeps extended data of a drawing: its items one behind the other, each with its code and
// size.
#pragma once

#include <span>

#include "core/values/byte_stream.h"
#include "platform/host/database/db_object.h"

KyDbXData readTagEntries(std::span<const std::uint8_t> value);  // ends at the first item that does not fit
// Items of other codes are left out. Nothing is written of a list that is too long for a tag.
[[nodiscard]] Status writeTagEntries(const KyDbXData& entries, MsByteStream& stream);
bool fitsTagEntries(const KyDbXData& entries);  // nothing is left out
