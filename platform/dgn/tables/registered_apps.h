// The applications whose extended data a file may hold.
#pragma once

#include "platform/dgn/base/record_table.h"
#include "platform/dgn/base/status.h"

class DgnFile;

struct RegisteredApp {
  DgnElementId id = 0;
  KyString name;
  DgnElementId GetElementId() const { return id; }
  const KyString& GetName() const { return name; }
  DGN_FIELDS(id, name)
};

// Shows what the file holds; what is added gets there, and gets its id, with WriteToFile.
class RegisteredAppCollection {
 public:
  static RegisteredAppCollection Create(DgnFile& file) { return RegisteredAppCollection(file); }
  DgnRecordTable<RegisteredApp>::Records::const_iterator begin() const;  // shared pointers to the applications
  DgnRecordTable<RegisteredApp>::Records::const_iterator end() const;
  const RegisteredApp* FindByName(const KyString& name) const;
  void AddRegisteredApp(const KyString& name) { m_added.push_back(name); }  // never a second one of a name
  DgnLibraryStatus WriteToFile();

 private:
  explicit RegisteredAppCollection(DgnFile& file) : m_file(&file) {}
  DgnFile* m_file;
  std::vector<KyString> m_added;
};
