/*
 * Keeps one table of function pointers into the translator module for the whole program and
 * forwards each call through it. lsTransLoadEntryPoints fills the table; until then its pointers
 * are null, so the functions below can be called at any time. Calls that report an outcome turn a
 * null pointer into NotAvailable, and the two file notices do nothing then.
 */
#include "core/values/line_style_bridge.h"

#include "platform/host/runtime/rx.h"

namespace {

// What the translator exports. An entry point that it does not have stays null.
struct Translator {
  bool loadedHere = false;
  bool (*definitionExists)(const KyString&, const KyString&) = nullptr;
  int (*extractDefinition)(const KyString&, KyDbDatabase*, KyDbObjectId&) = nullptr;
  void (*setLoadedFile)(const KyString&) = nullptr;
  void (*setClosedFile)(const KyString&) = nullptr;
  int (*extractPredefined)(int, const KyString&, KyDbDatabase*, KyDbObjectId&, double, std::uint8_t) = nullptr;
  int (*getNameById)(const KyString&, std::uint32_t, KyString&) = nullptr;
  void* (*getHost)() = nullptr;
};
Translator translator;

// The pointer type comes from the field of Translator, so the compiler can't compare it with the
// export. A field's signature has to match the module's function exactly.
template <class Function>
void fetch(Function*& function, void* module, const char* name) {
  function = reinterpret_cast<Function*>(exportedSymbol(module, name));
}

// The translator's int is cast to Status as it is, so both sides have to number their results
// alike.
template <class Function, class... Arguments>
Status call(Function* function, Arguments&&... arguments) {
  return function ? static_cast<Status>(function(std::forward<Arguments>(arguments)...)) : Status::NotAvailable;
}

}  // namespace

void lsTransLoadEntryPoints(bool loadedHere, void* module) {
  // Starting from an empty table drops the pointers of an earlier module. A null module thus
  // clears every entry point, while loadedHere keeps what the caller said.
  translator = Translator();
  translator.loadedHere = loadedHere;
  if (!module) return;
  fetch(translator.definitionExists, module, "LSTRANSLSDefExists");
  fetch(translator.extractDefinition, module, "LSTRANSExtractLSDef");
  fetch(translator.setLoadedFile, module, "LSTRANSSetLoadedDgnFile");
  fetch(translator.setClosedFile, module, "LSTRANSSetClosedDgnFile");
  fetch(translator.extractPredefined, module, "LSTRANSExtractPredefLS");
  fetch(translator.getNameById, module, "LSTRANSGetLSNameById");
  fetch(translator.getHost, module, "LSTRANSGetHost");
}

bool lsTransLoadedHere() { return translator.loadedHere; }

Status lsTransLSDefExists(const KyString& lineStyle, const KyString& dgnFile) {
  // This export answers with a bool, not with a status number, so it can't go through call().
  if (!translator.definitionExists) return Status::NotAvailable;
  return translator.definitionExists(lineStyle, dgnFile) ? Status::Ok : Status::UnknownDefinition;
}
Status lsTransExtractLSDef(const KyString& lineStyle, KyDbDatabase* database, KyDbObjectId& linetype) {
  return call(translator.extractDefinition, lineStyle, database, linetype);
}
Status lsTransExtractPredefLS(int number, const KyString& linetypeName, KyDbDatabase* database, KyDbObjectId& linetype,
                              double scale, std::uint8_t flag) {
  return call(translator.extractPredefined, number, linetypeName, database, linetype, scale, flag);
}
Status lsTransGetLSNameById(const KyString& dgnFile, std::uint32_t id, KyString& lineStyle) {
  return call(translator.getNameById, dgnFile, id, lineStyle);
}
void lsTransSetLoadedDgnFile(const KyString& dgnFile) {
  if (translator.setLoadedFile) translator.setLoadedFile(dgnFile);
}
void lsTransSetClosedDgnFile(const KyString& dgnFile) {
  if (translator.setClosedFile) translator.setClosedFile(dgnFile);
}
void* lsTransGetHost() { return translator.getHost ? translator.getHost() : nullptr; }
