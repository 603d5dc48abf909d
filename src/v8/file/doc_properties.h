// The document properties of a V8 file: title, author, thumbnail, what the user added. They stand in the compound file
// beside the design, and the DGN library knows nothing of them.
#pragma once

#include <map>

#include "platform/host/runtime/status.h"
#include "platform/system/property_sets.h"

class DgnFile;
class KyDbSummaryInfo;

class MsDocProperties {
 public:
  void readFromFile(const IStorage& file);               // a set that is missing or damaged stays empty
  [[nodiscard]] bool writeToFile(IStorage& file) const;  // it has the two standard sets already

  // By the exact name of a standard property ("Title", "Company" ...); any other name is a user-defined one.
  const PropVariant* getProperty(const KyString& name) const;
  void setProperty(const KyString& name, PropVariant value);
  static KyString getValueText(const PropVariant& value);

  [[nodiscard]] Status applyToHostSummaryInfo(KyDbSummaryInfo& info) const;
  void fromHostSummaryInfo(const KyDbSummaryInfo& info);  // and the present time as that of making and saving

 private:
  using Set = std::map<std::uint32_t, PropVariant>;

  Set m_summary;
  Set m_docSummary;
  std::map<KyString, PropVariant> m_userDefined;
};

// The highest number that a level of the design has, or had before another export over it. Those of levels that are
// gone stay free, since others may still hide them.
std::uint32_t lastLevelOf(DgnFile& design);
void setLastLevel(std::uint32_t level, MsDocProperties& properties);
