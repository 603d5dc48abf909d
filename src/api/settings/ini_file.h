// A text file of sections with keys and values, in memory. It knows nothing about what they mean.
#pragma once

#include <map>

#include "platform/host/runtime/ky_string.h"

class IniFile {
 public:
  using Section = std::map<KyString, KyString>;

  bool read(const KyString& path);         // merges into what is here; false and no change when it cannot be read
  bool write(const KyString& path) const;  // replaces the whole file or leaves it as it was

  bool getString(const KyString& section, const KyString& key, KyString& value) const;  // empty when missing
  // A value that is no number reads as 0; the default stands for a missing key only.
  bool getInt(const KyString& section, const KyString& key, int defaultValue, int& value) const;
  void setString(const KyString& section, const KyString& key, const KyString& value);

  const std::map<KyString, Section>& sections() const { return m_sections; }

 private:
  void parse(const KyString& text);

  std::map<KyString, Section> m_sections;
};
