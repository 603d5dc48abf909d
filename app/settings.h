// The settings of one run: those of the user's file "DgnSetups.ini", changed by the command line. The module reads them
// from a copy in a temporary folder, so the user's file stays as it is.
#pragma once

#include <filesystem>

#include "api/dgnio.h"
#include "arguments.h"

class Settings {
 public:
  Settings(const Arguments& arguments, TransDirection direction);
  const IDgnTransSetup* operator->() const { return m_setup.get(); }
  KyString temporaryFolder() const;  // gone with the settings

 private:
  struct TemporaryFolder {
    TemporaryFolder();
    ~TemporaryFolder();
    std::filesystem::path path;
  };

  void loadUsersFile();
  void apply(const Arguments& arguments, TransDirection direction);

  TemporaryFolder m_folder;
  DgnOwned<IDgnTransSetup> m_setup;
};
