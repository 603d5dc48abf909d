// A project by chance, as it grows: two houses of plans that attach each other are delivered again and again, imported
// through `dgnio`, some by name and not always with --overwrite, and the office works on them.
#pragma once

#include <filesystem>
#include <set>
#include <string>
#include <vector>

#include "tests/support/chance/chance.h"

class ProjectPlay {
 public:
  ProjectPlay(std::uint64_t seed, bool isV8, std::filesystem::path folder);
  // Each plan shows its own line and those of the plans that it attaches, of this delivery, the office's own sheets
  // show the same, and what somebody has drawn stays. -> the first that doesn't; empty: all do
  std::string play();
  const std::string& calls() const { return m_calls; }  // of dgnio, and what it told

 private:
  struct Sheet {
    std::string house, name;
    std::vector<std::size_t> attached;
    bool isByName = false;  // imported so; the others only come as references
  };
  using Height = std::pair<int, int>;  // of a line, which tells the plan; its length tells the month

  std::string source(const Sheet& sheet) const;
  std::string target(const Sheet& sheet) const;
  std::string plot(const Sheet& site) const;  // the office's own, which attaches what the site does
  void run(const std::string& arguments);
  void deliver();
  void import(bool onlySites);
  void drawByHand(const std::string& file, const Height& line) const;
  void plotByHand(const Sheet& site) const;
  std::set<Height> shownBy(const std::string& file) const;
  std::set<std::size_t> reachOf(std::size_t sheet, bool isDeep) const;
  std::string findWrong() const;

  Chance m_chance;
  bool m_isV8, m_isForeign, m_isNewFolder, m_isFlat, m_isAtOnce;
  bool m_isReplacing = true;  // with --overwrite, in this month
  std::filesystem::path m_folder;
  std::vector<Sheet> m_sheets;
  int m_month = 0;
  std::string m_calls;
};
