// Which field of a drawing shows what a field of a design file shows, and in which format. The answers stand in
// data/field_map.xml, which the build puts into the module.
#pragma once

#include <optional>
#include <pugixml.hpp>
#include <vector>

#include "platform/host/runtime/ky_string.h"
#include "platform/host/runtime/status.h"

struct MsFieldFormat {
  std::uint8_t stringCase = 0;  // 1 capitals, 2 small letters, 3 and 4 capitals at the start; 0 as it is
  KyString dateFormat;
  KyString fileSizeFormat;
  bool hasFileNameFormat = false;
  bool withFolder = true;
  bool withExtension = true;
};

struct MsFieldRecord {
  KyString property;  // of the design file: "Author", "FileName" ...
  MsFieldFormat format;
};

class MsFieldMap {
 public:
  static const MsFieldMap* current();  // of the running conversion; null without one
  bool load();
  bool load(std::string_view xml);  // false when it is no field map: no field is known then

  // The whole code with its marks. NothingMade: the drawing has no such field.
  [[nodiscard]] Status buildDwgFieldCode(const MsFieldRecord& field, KyString& code) const;

  static bool parseDwgFieldCode(const KyString& code, KyString& variable, std::vector<KyString>& switches);
  KyString findDgnProperty(const KyString& variable) const;                                // empty for an unknown one
  std::optional<MsFieldFormat> readSwitches(const std::vector<KyString>& switches) const;  // none for an unknown one

 private:
  KyString findDwgFieldCode(const KyString& property) const;
  KyString buildDwgFormat(const MsFieldFormat& format) const;
  // Each is empty when the type of format has no such entry.
  KyString mapFormatToDwg(const char* type, const KyString& value) const;
  KyString mapFormatToDgn(const char* type, const KyString& code) const;
  KyString getCodePrefix(const char* type) const;

  pugi::xml_document m_document;
  pugi::xml_node m_globalFields;
  pugi::xml_node m_formatTypes;
};
