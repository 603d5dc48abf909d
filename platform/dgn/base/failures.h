// Lets tests make calls of the DGN library fail.
#pragma once

#include "platform/dgn/base/status.h"

enum class DgnCall : std::uint8_t { LoadDgnFile, AddToModel, AppendElementLinkage, CreateDgnAttachment, CreateElement };

void failDgnCall(DgnCall call, DgnLibraryStatus status = DgnLibraryStatus::Refused, int times = 1);  // the next ones
void resetDgnFailures();

DgnLibraryStatus plannedFailure(DgnCall call);  // for the library: counts one down; Ok when none is left
