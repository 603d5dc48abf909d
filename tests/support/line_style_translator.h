// While one of these lives the module has the line-style translator, as it has under a host that offers it.
#pragma once

#include "api/dgnio.h"
#include "core/values/line_style_bridge.h"
#include "platform/dgn/companion/line_style_translator.h"

struct WithLineStyleTranslator {
  WithLineStyleTranslator() {
    constexpr wchar_t kModule[] = L"KyDgnLsTrans.qmx";
    offerLineStyleTranslator(DGNConvertLengthDgn2Dwg);
    KyRxDynamicLinker::cast(kyrxSysRegistry()->at(L"DynamicLinker"))->loadModule(kModule, false, false);
    lsTransLoadEntryPoints(true, moduleHandle(kModule));
  }
  ~WithLineStyleTranslator() { lsTransLoadEntryPoints(false, nullptr); }
};
