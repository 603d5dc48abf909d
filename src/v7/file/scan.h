// Looks through the raw words of a V7 file for what would convert, without making a design file of it.
#pragma once

#include "platform/host/runtime/ky_string.h"
#include "platform/host/runtime/status.h"

struct MsScanModelRecord;

// Counts elements and lists the references to files that exist. A file that ends early gives what was found until then.
[[nodiscard]] Status scanV7File(const KyString& path, MsScanModelRecord& model);
