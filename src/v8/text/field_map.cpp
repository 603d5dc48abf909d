/*
 * Answers from an XML table which drawing field matches a design file's field, and translates the
 * format switches both ways. Towards a drawing, the property gives the evaluator and variable, and
 * the format settings are joined into one quoted string of switches. From a drawing,
 * parseDwgFieldCode cuts the code into a variable and switches, which findDgnProperty and
 * readSwitches then look up. The table is loaded once per root context and is not changed by the
 * lookups.
 */
#include "v8/text/field_map.h"

#include <algorithm>

#include "core/session/trans_context.h"

namespace {

// The included file has to consist of string literals, since it is the initializer itself.
constexpr std::string_view kFieldMap =
#include "field_map.inc"
    ;

constexpr const char *kStringCase = "StringCaseFormat", *kDateTime = "DateTimeFormat", *kFileName = "FileNameFormat",
                     *kFileSize = "FileSizeFormat";
constexpr unsigned kFolderBit = 1, kNameBit = 2, kExtensionBit = 4;
constexpr std::size_t kSwitchLength = 4;  // of those that have a prefix

KyString textOf(pugi::xml_attribute attribute) { return KyString::fromUtf8(attribute.value()); }
KyString textOf(pugi::xml_node element) { return KyString::fromUtf8(element.child_value()); }
KyString decimal(unsigned number) { return std::to_wstring(number); }

// Serves both directions: from names the attribute to compare and to the one to return. The first
// match is taken, an entry without the target attribute is passed over, and a missing prefix adds
// nothing.
KyString mapFormat(pugi::xml_node type, const char* from, const KyString& value, const char* prefix, const char* to) {
  for (pugi::xml_node format : type.children("Format")) {
    if (format.attribute(to) && textOf(format.attribute(from)) == value) {
      return textOf(format.attribute(prefix)) + textOf(format.attribute(to));
    }
  }
  return {};
}

bool isPrefix(pugi::xml_node type, const KyString& code) {  // a switch that means nothing without the next
  return std::ranges::any_of(type.children("Format"), [&](pugi::xml_node format) {
    return format.attribute("KyPrefix") && textOf(format.attribute("KyPrefix")) == code;
  });
}

}  // namespace

const MsFieldMap* MsFieldMap::current() {
  MsTransContext* root = MsTransContext::root();
  if (!root) return nullptr;
  std::shared_ptr<void>& held = root->fieldMapDocument();
  // Loaded at first use and then held by the root context. A map that failed to load is held as
  // well, so loading is not tried again and lookups find nothing.
  if (!held) {
    auto map = std::make_shared<MsFieldMap>();
    map->load();
    held = std::move(map);
  }
  // The holder is untyped, so this cast must name the very type that was stored above.
  return static_cast<const MsFieldMap*>(held.get());
}

bool MsFieldMap::load() { return load(kFieldMap); }

bool MsFieldMap::load(std::string_view xml) {
  // The nodes are handles into m_document and must not outlive its old content, so they are
  // emptied before the new text is loaded. On failure they stay empty.
  m_globalFields = m_formatTypes = {};
  if (!m_document.load_buffer(xml.data(), xml.size())) return false;
  const pugi::xml_node root = m_document.child("DGNIO");
  if (!root.child("GlobalFields") || !root.child("ObjectFields") || !root.child("FormatTypes")) return false;
  m_globalFields = root.child("GlobalFields");
  m_formatTypes = root.child("FormatTypes");
  return true;
}

KyString MsFieldMap::mapFormatToDwg(const char* type, const KyString& value) const {
  return mapFormat(m_formatTypes.child(type), "MsValue", value, "KyPrefix", "KyCode");
}

KyString MsFieldMap::mapFormatToDgn(const char* type, const KyString& code) const {
  return mapFormat(m_formatTypes.child(type), "KyCode", code, "MsPrefix", "MsValue");
}

KyString MsFieldMap::getCodePrefix(const char* type) const {
  return textOf(m_formatTypes.child(type).attribute("KyCodePrefix"));
}

// ---- To a drawing.

Status MsFieldMap::buildDwgFieldCode(const MsFieldRecord& field, KyString& code) const {
  const KyString variable = findDwgFieldCode(field.property);
  if (variable.isEmpty()) return Status::NothingMade;
  code = L"%<" + variable + buildDwgFormat(field.format) + L">%";
  return Status::Ok;
}

KyString MsFieldMap::findDwgFieldCode(const KyString& property) const {
  for (pugi::xml_node field : m_globalFields.children("Field")) {
    const pugi::xml_node code = field.child("KyCode");
    // An entry without an evaluator cannot be written to a drawing, though findDgnProperty still
    // recognizes its variable.
    if (code.attribute("EvalId") && textOf(field.child("MsAccess")) == property) {
      return textOf(code.attribute("EvalId")) + L" " + textOf(code);
    }
  }
  return {};
}

KyString MsFieldMap::buildDwgFormat(const MsFieldFormat& format) const {
  KyString switches = mapFormatToDwg(kStringCase, decimal(format.stringCase));
  if (format.hasFileNameFormat) {
    // The name's bit is set in either case: an extension without a folder gives 2 | 4 = 6, both
    // together give 7.
    const unsigned parts = kNameBit | (format.withFolder ? kFolderBit : 0) | (format.withExtension ? kExtensionBit : 0);
    switches += mapFormatToDwg(kFileName, decimal(parts));
  }
  switches += mapFormatToDwg(kDateTime, format.dateFormat);
  // The table lists the value without its prefix, so just the last four characters are looked up.
  switches += mapFormatToDwg(kFileSize, format.fileSizeFormat.right(kSwitchLength));
  if (switches.endsWith(L" ")) switches.erase(switches.length() - 1);
  return switches.isEmpty() ? switches : L" \\f \"" + switches + L"\"";
}

// ---- From a drawing.

bool MsFieldMap::parseDwgFieldCode(const KyString& code, KyString& variable, std::vector<KyString>& switches) {
  // Example: %<\Ev Author \f "%ab1">% loses its marks, then the evaluator \Ev; the variable
  // becomes Author, and the format without its quotes leaves the one switch %ab1.
  variable.clear();
  switches.clear();
  KyString rest = code.startsWith(L"%<") ? code.left(code.length() - 2).mid(2) : code;
  // Returns the text up to the next blank and moves rest behind that blank; without a blank the
  // word is the whole rest.
  const auto takeWord = [&] {
    const std::size_t end = std::min(rest.find(L" "), rest.length());
    return std::exchange(rest, rest.mid(end + 1)).left(end);
  };
  takeWord();  // the evaluator
  if (rest.isEmpty()) return false;
  variable = takeWord();
  constexpr std::wstring_view kFormat = L"\\f ";
  // Too short for a format. The code still counts as parsed, with no switches.
  if (rest.length() <= kFormat.size()) return true;
  if (!rest.startsWith(kFormat)) return false;
  rest = rest.left(rest.length() - 1).mid(kFormat.size() + 1);  // without the quotes
  if (rest.isEmpty()) return false;
  while (!rest.isEmpty()) {
    // A piece that starts with a percent sign ends before the next one, so %ab1%cd2 gives %ab1 and
    // %cd2. Text after a switch stays attached to it: %ab1MMM is one piece.
    const std::size_t end = rest[0] == L'%' ? std::min(rest.find(L"%", 1), rest.length()) : rest.length();
    switches.push_back(std::exchange(rest, rest.mid(end)).left(end));
  }
  return true;
}

KyString MsFieldMap::findDgnProperty(const KyString& variable) const {
  for (pugi::xml_node field : m_globalFields.children("Field")) {
    if (textOf(field.child("KyCode")) == variable) return textOf(field.child("MsAccess"));
  }
  return {};
}

std::optional<MsFieldFormat> MsFieldMap::readSwitches(const std::vector<KyString>& switches) const {
  MsFieldFormat format;
  // Taken by value, because the case switch is cut off the front below.
  for (KyString code : switches) {
    if (code.left(3) == getCodePrefix(kStringCase)) {  // a date follows it without a mark of its own
      // From %ab1MMM, with %ab as the prefix, %ab1 gives the case and MMM goes on to the lookups
      // below. A case of 0 means that the table does not know the switch.
      format.stringCase = static_cast<std::uint8_t>(mapFormatToDgn(kStringCase, code.left(kSwitchLength)).asUDeci());
      if (format.stringCase == 0) return std::nullopt;
      code = code.mid(kSwitchLength);
      if (code.isEmpty()) continue;
    }
    if (const KyString size = mapFormatToDgn(kFileSize, code); !size.isEmpty()) {
      format.fileSizeFormat = size;
    } else if (const KyString parts = mapFormatToDgn(kFileName, code); !parts.isEmpty()) {
      // The value is a sum of bits: 6 has no 1 in it, so there is no folder, but it has the 4 for
      // the extension.
      format.withFolder = parts.asUDeci() & kFolderBit;
      format.withExtension = parts.asUDeci() & kExtensionBit;
    } else if (const KyString date = mapFormatToDgn(kDateTime, code); !date.isEmpty()) {
      format.dateFormat = date;
    } else if (!isPrefix(m_formatTypes.child(kFileSize), code)) {
      return std::nullopt;
    }
  }
  return format;
}
