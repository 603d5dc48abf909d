// What the host application offers beside its database: system variables, folders, file search, unit factors.
#pragma once

#include <csignal>
#include <map>
#include <memory>
#include <variant>

#include "platform/host/database/db_layout.h"

class KyDbDatabase;
struct KnownHatchPatterns;

struct KyDbSystemVariable {
  int type = 0;  // 5003 i16, 5005 text, 5010 i32
  std::variant<std::int32_t, KyString> value;
};
constexpr int kSystemVariableFound = 5100;

class KyDbHostApplicationServices {
 public:
  int userBreak(bool updatePrompt = true) const;                              // exactly 1: the user asked to stop
  int systemVariable(const wchar_t* name, KyDbSystemVariable& result) const;  // kSystemVariableFound, or anything else
  Status rootFolder(KyString& folder) const;  // has a subfolder "support"; the module's folder until set
  Status secondRootFolder(KyString& folder) const;
  const KyString& programName() const { return m_programName; }  // begins the names of linetype and pattern files
  // The full path of a file: as given, beside the working drawing, in the support folders. FileNotFound.
  Status findFile(const KyString& name, int option, KyString& path) const;
  KyDbDatabase* workingDatabase() const { return m_workingDatabase; }
  std::int16_t defaultLineWeight() const { return m_defaultLineWeight; }
  int systemCodePage() const;  // the host's own number: 30 = 1252
  KyDbLayoutManager* layoutManager() const { return &m_layoutManager; }
  KyDbPlotSettingsValidator* plotSettingsService() const;  // may be null
  KyString modelTabName() const;                           // the name of the layout of model space
  bool isUrl(const KyString& text) const;
  KyString author() const { return m_author; }
  KnownHatchPatterns& knownHatchPatterns() const;  // until files may be found elsewhere

  // What a host or a test sets. A system variable without a value is removed.
  void setSystemVariable(const KyString& name, std::int32_t value, int type = 5010);
  void setSystemVariable(const KyString& name, const KyString& value);
  void removeSystemVariable(const KyString& name);
  void setUserBreak(int answer) { m_userBreak = answer; }
  void setRootFolders(const KyString& first, const KyString& second);
  void setProgramName(const KyString& name) { m_programName = name; }
  void setWorkingDatabase(KyDbDatabase* database);
  void setDefaultLineWeight(std::int16_t weight) { m_defaultLineWeight = weight; }
  void setAuthor(const KyString& author) { m_author = author; }

 private:
  std::map<KyString, KyDbSystemVariable> m_variables;
  KyString m_rootFolder, m_secondRootFolder;
  KyString m_programName = L"default";
  KyString m_author;
  KyDbDatabase* m_workingDatabase = nullptr;
  std::int16_t m_defaultLineWeight = 25;
  volatile std::sig_atomic_t m_userBreak = 0;  // a signal may set it
  mutable std::shared_ptr<KnownHatchPatterns> m_knownHatchPatterns;
  mutable KyDbLayoutManager m_layoutManager;
  mutable KyDbPlotSettingsValidator m_plotSettings;
};

KyDbHostApplicationServices* kydbHostApplicationServices();  // may be null: every caller has a fallback
KyDbHostApplicationServices& hostServices();                 // for the host and for tests: always there
void resetHostServices();                                    // as at the start of the program

// INSUNITS codes 1 to 20; every other is refused. 1 to 6 gives 0.0254.
Status kydbGetUnitsConversion(int from, int to, double& factor);
KyString kydbGetReservedString(const KyString& entry, bool localized);  // "standard": the built-in mapping setup
void applyCurDwgLayerTableChanges();  // after an import into the drawing that the user works on
