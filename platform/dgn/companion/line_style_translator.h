// The companion module "KyDgnLsTrans.qmx", as far as it is needed: it turns the stroke pattern of a line style that a
// version 8 file defines into the dashes of a linetype. Symbols are not drawn, and built-in styles are left as they
// are.
#pragma once

// The module's DGNConvertLengthDgn2Dwg: only the running conversion knows how long a master unit is in its drawing.
using DgnLengthConversion = double (*)(double length, bool inMasterUnits);

// It is absent until a host offers it, which must be before the module is initialised.
void offerLineStyleTranslator(DgnLengthConversion conversion);
