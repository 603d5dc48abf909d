// Everything the runtime remembers between calls.
#pragma once

#include <map>

#include "platform/host/runtime/cm.h"
#include "platform/host/runtime/rx.h"

struct CompanionModule {
  KyString name;
  int loads = 0;
  std::unordered_map<std::string, void*> symbols;
};

struct RuntimeState {
  RuntimeState();

  KyRxDictionary registry;
  std::vector<std::unique_ptr<CompanionModule>> modules;  // a handful; a handle is the address of one
  std::vector<void*> applications;
  KyString printed;
  bool printToStandardError = true;
  int ansiPage = 1252;
  std::unordered_map<KyString, KyCmColor, KyStringNoCaseHash, KyStringNoCaseEqual> colorBook;  // "book|:name"

  CompanionModule* findModule(const KyString& name);
  CompanionModule& makeModule(const KyString& name);
};

RuntimeState& runtimeState();
