// What is made of a reference tells of which file, by the way there, which stays right when the project moves. Files of
// one name in several folders all want the same name for it, and only so each finds its own again.
#pragma once

#include "platform/host/runtime/ky_string.h"

class KyDbDatabase;
class MsDatabaseBase;

struct MsReferenceSource {
  KyString path;
  double unit = 1.0;  // metres in one unit of the drawing on either side: the user chooses it for each trip
  KyString model{};   // of a design
};

// The drawing as the source of that design, or of one with the same units.
MsReferenceSource sourceOfExport(KyDbDatabase& drawing, MsDatabaseBase& design);

// Of a design that an export makes. One that the user has named otherwise than its drawing tells nothing: no reference
// to that drawing would look for it.
void tellSource(MsDatabaseBase& design, KyDbDatabase& drawing);
// Of the drawing that a reference became, before it is saved there.
void tellSource(KyDbDatabase& drawing, const KyString& drawingPath, const MsReferenceSource& source);

// What the design or drawing at that path says, if there is one, about being made of this source.
enum class ToldSource : std::uint8_t { Nothing, This, Another };
ToldSource askForSource(const KyString& path, const MsReferenceSource& source);
