// The way to the line-style translator, an optional module of the host that turns line-style definitions of design
// files into linetypes. Without it, or without one of its entry points, every call answers NotAvailable or null.
#pragma once

#include <cstdint>

#include "platform/host/database/db_object.h"

void lsTransLoadEntryPoints(bool loadedHere, void* module);
bool lsTransLoadedHere();

[[nodiscard]] Status lsTransLSDefExists(const KyString& lineStyle, const KyString& dgnFile);  // UnknownDefinition = no
[[nodiscard]] Status lsTransExtractLSDef(const KyString& lineStyle, KyDbDatabase* database, KyDbObjectId& linetype);
[[nodiscard]] Status lsTransExtractPredefLS(int number, const KyString& linetypeName, KyDbDatabase* database,
                                            KyDbObjectId& linetype, double scale, std::uint8_t flag);
[[nodiscard]] Status lsTransGetLSNameById(const KyString& dgnFile, std::uint32_t id, KyString& lineStyle);
void lsTransSetLoadedDgnFile(const KyString& dgnFile);
void lsTransSetClosedDgnFile(const KyString& dgnFile);
void* lsTransGetHost();

class MsLoadedDgnFileScope {  // the translator reads definitions from the file meanwhile
 public:
  explicit MsLoadedDgnFileScope(const KyString& path) : m_path(path) { lsTransSetLoadedDgnFile(m_path); }
  ~MsLoadedDgnFileScope() { lsTransSetClosedDgnFile(m_path); }
  MsLoadedDgnFileScope(const MsLoadedDgnFileScope&) = delete;
  MsLoadedDgnFileScope& operator=(const MsLoadedDgnFileScope&) = delete;

 private:
  KyString m_path;
};
