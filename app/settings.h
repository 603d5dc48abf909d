// The settings of one run: those of the user's file "DgnSetups.ini", changed by the command line. The module reads them
// from a copy in the run's own folder, so the user's file stays as it is.
#pragma once

#include "api/dgnio.h"
#include "arguments.h"

class Settings {
 public:
  Settings(const Arguments& arguments, TransDirection direction);
  const IDgnTransSetup* operator->() const { return m_setup.get(); }
  const IDgnTransSetup& operator*() const { return *m_setup; }

 private:
  void loadUsersFile();
  void apply(const Arguments& arguments, TransDirection direction);

  DgnOwned<IDgnTransSetup> m_setup;
};
