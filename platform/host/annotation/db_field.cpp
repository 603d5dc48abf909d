/*
 * Evaluates the fields in a text, written "%<" code ">%", and keeps the text with the values
 * beside the one with the codes. replaceFields() finds the innermost fields, valueOf() reads the
 * variable and its format switches, and the format functions write the value. The marks stay
 * around each value. Evaluation starts from m_code each time, so m_values can be made again at
 * will.
 */
#include "platform/host/annotation/db_field.h"

#include <ctime>

#include "platform/host/database/db_database.h"
#include "platform/host/runtime/services.h"
#include "platform/system/clock.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"

namespace {

constexpr std::wstring_view kOpen = L"%<", kClose = L">%";
constexpr std::wstring_view kVariable = L"\\KyVar ";

// Calls with the inside of every innermost field and puts the answer in its place.
template <class Replace>
KyString replaceFields(std::wstring_view text, Replace replace) {
  KyString result;
  while (true) {
    // The first closing mark and the last opening mark before it enclose an innermost field. In
    // "%<a %<b>% c>%" just "b" is replaced; the rest, with the outer closing mark, has no opening
    // mark left and is copied as it is.
    std::size_t close = text.find(kClose);
    std::size_t open = close == text.npos ? text.npos : text.substr(0, close).rfind(kOpen);
    if (open == text.npos) {
      std::size_t end = close == text.npos ? text.size() : close + kClose.size();
      result += text.substr(0, end);
      text.remove_prefix(end);
      if (text.empty()) return result;
      continue;
    }
    result += text.substr(0, open + kOpen.size());
    result += replace(text.substr(open + kOpen.size(), close - open - kOpen.size()));
    result += kClose;
    text.remove_prefix(close + kClose.size());
  }
}

// "%tc1%fn2" is two switches, anything that does not begin with "%" one.
std::vector<KyString> switchesOf(std::wstring_view format) {
  std::vector<KyString> switches;
  while (!format.empty()) {
    std::size_t end = format.front() == L'%' ? std::min(format.find(L'%', 1), format.size()) : format.size();
    // Cuts after the digit, so "%tc1M/d/yyyy" gives "%tc1" and "M/d/yyyy". Without this the date
    // would be lost in the switch.
    if (format.starts_with(L"%tc")) end = std::min<std::size_t>(end, 4);  // a date may follow
    switches.emplace_back(format.substr(0, end));
    format.remove_prefix(end);
  }
  return switches;
}

KyString inCase(const KyString& text, int kind) {
  if (kind == 1) return text.toUpper();
  if (kind == 2) return text.toLower();
  // Kind 3 leaves the other letters alone, kind 4 lowers them first: "john DOE" becomes "John DOE"
  // with 3 and "John Doe" with 4. Only a space begins a new word.
  KyString changed = kind == 3 ? text : text.toLower();
  bool isStart = true;
  for (std::size_t i = 0; i < changed.length(); ++i) {  // 3: only the first letter, 4: every word's
    if (isStart) changed[i] = KyString(1, changed[i]).toUpper()[0];
    isStart = kind == 4 && changed[i] == L' ';
  }
  return changed;
}

KyString formatDate(std::int64_t seconds, const KyString& format) {
  std::time_t time = static_cast<std::time_t>(seconds);
  std::tm parts{};
  // The parts are in local time.
  localtime_r(&time, &parts);
  static constexpr const wchar_t* kDays[] = {L"Sunday",   L"Monday", L"Tuesday", L"Wednesday",
                                             L"Thursday", L"Friday", L"Saturday"};
  static constexpr const wchar_t* kMonths[] = {L"January",   L"February", L"March",    L"April",
                                               L"May",       L"June",     L"July",     L"August",
                                               L"September", L"October",  L"November", L"December"};
  std::wstring_view pattern = format;
  // The short forms are written out as patterns here, so the loop below has just letters to deal
  // with; no format at all means the short date.
  if (pattern.empty() || pattern == L"%x") pattern = L"M/d/yyyy";
  if (pattern == L"%X") pattern = L"h:mm:ss tt";
  if (pattern == L"%c") pattern = L"M/d/yyyy h:mm:ss tt";
  if (pattern == L"%#x") pattern = L"dddd, MMMM dd, yyyy";
  if (pattern == L"%#c") pattern = L"dddd, MMMM dd, yyyy h:mm:ss tt";

  KyString text;
  auto number = [&](int value, std::size_t digits) {
    // Fills up with zeros but cuts nothing off: 7 in two digits is "07", 12 in one digit is still
    // "12".
    std::wstring plain = std::to_wstring(value);
    text += std::wstring(digits > plain.size() ? digits - plain.size() : 0, L'0') + plain;
  };
  auto name = [&](const wchar_t* full, std::size_t letters) {
    // Three letters give the short name, "Mon", and more give the full one.
    text += letters == 3 ? std::wstring_view(full).substr(0, 3) : std::wstring_view(full);
  };
  // Midnight and noon are both 12, and 15 is 3.
  int hour12 = parts.tm_hour % 12 == 0 ? 12 : parts.tm_hour % 12;
  for (std::size_t at = 0; at < pattern.size();) {
    wchar_t letter = pattern[at];
    // Length of the run of one letter, which picks the form: "d" is the day's number, "dddd" its
    // full name.
    std::size_t count = std::min(pattern.find_first_not_of(letter, at), pattern.size()) - at;
    at += count;
    switch (letter) {
      case L'd':
        count > 2 ? name(kDays[parts.tm_wday], count) : number(parts.tm_mday, count);
        break;
      case L'M':
        count > 2 ? name(kMonths[parts.tm_mon], count) : number(parts.tm_mon + 1, count);
        break;
      case L'y':
        // One or two letters give the last two digits, so 2007 is "07"; more give the full year.
        count > 2 ? number(parts.tm_year + 1900, 4) : number(parts.tm_year % 100, 2);
        break;
      case L'h':
        number(hour12, count);
        break;
      case L'H':
        number(parts.tm_hour, count);
        break;
      case L'm':
        number(parts.tm_min, count);
        break;
      case L's':
        number(parts.tm_sec, count);
        break;
      case L't':
        text += parts.tm_hour < 12 ? L"AM" : L"PM";
        break;
      default:
        text += KyString(count, letter);
    }
  }
  return text;
}

// The bits add up: 6 is name and extension, 7 the whole path, and 0 gives an empty text.
KyString formatFileName(const KyString& path, int parts) {  // bits: 1 folder, 2 name, 4 extension
  PathParts split = splitPath(path);
  KyString text;
  if (parts & 1) text += split.folderPath();
  if (parts & 2) text += split.name;
  if (parts & 4) text += split.extension;
  return text;
}

KyString formatFileSize(const KyString& path, int unit, bool hasDecimals) {  // 1 bytes, 2 KB, 3 MB
  FileIdentity file;
  if (path.isEmpty() || !fileIdentity(path, file)) return L"0";
  // Unit 1 divides by 1, 2 by 1024 and 3 by 1024 twice: 2560 bytes in unit 2 are 2.5, shown as
  // "2.50" with decimals.
  double size = static_cast<double>(file.size) / std::pow(1024.0, unit - 1);
  KyString text;
  return hasDecimals ? text.format(L"%.2f", size) : text.format(L"%.0f", size);
}

// "Author \f "%tc1"" -> its value; none for what is no variable.
std::optional<KyString> valueOf(std::wstring_view code, const KyDbDatabase* database) {
  if (!code.starts_with(kVariable)) return std::nullopt;
  code.remove_prefix(kVariable.size());
  KyString variable(code.substr(0, code.find(L' ')));
  std::vector<KyString> switches;
  // The format lies between the quote after \f and the last quote of the code. The opening mark is
  // 4 characters long; a missing closing quote or an empty format fails the test and leaves no
  // switches.
  std::size_t start = code.find(L"\\f \""), end = code.rfind(L'"');
  if (start != code.npos && end > start + 4) switches = switchesOf(code.substr(start + 4, end - start - 4));

  // What holds without switches: case unchanged, name with extension, size in bytes without
  // decimals.
  int letterCase = 0, nameParts = 6, sizeUnit = 1;
  bool hasDecimals = false;
  KyString dateFormat;
  for (const KyString& one : switches) {
    // The digit is the fourth character, as in "%tc1"; a switch without one gives 0.
    int digit = one.length() > 3 ? one[3] - L'0' : 0;
    if (one.startsWith(L"%tc")) {
      letterCase = digit;
    } else if (one.startsWith(L"%fn")) {
      nameParts = digit;
    } else if (one.startsWith(L"%by")) {
      sizeUnit = std::clamp(digit, 1, 3);
    } else if (one == L"%.2f") {
      hasDecimals = true;
    } else if (one != L"%ld") {
      // What is no known switch is taken as the date format, and the last one counts.
      dateFormat = one;
    }
  }

  KyString path, value;
  if (database) (void)database->getFilename(path);  // a new drawing has none
  if (variable == L"Author") {
    if (database) value = database->summaryInfo().author();
    // The drawing's author goes first; the host's stands in when there is no drawing or it names
    // none.
    if (value.isEmpty()) value = hostServices().author();
  } else if (variable == L"Filename") {
    value = formatFileName(path, nameParts);
  } else if (variable == L"Filesize") {
    value = formatFileSize(path, sizeUnit, hasDecimals);
  } else if (variable == L"CreateDate" || variable == L"SaveDate" || variable == L"PlotDate") {
    value = formatDate(secondsSince1970(), dateFormat);
  } else {
    // An unknown variable has no value, which evaluate() shows as "####" and reports; a known one
    // that is empty shows "----" and counts as evaluated.
    return std::nullopt;
  }
  if (value.isEmpty()) return L"----";  // a field always shows
  return letterCase >= 1 && letterCase <= 4 ? inCase(value, letterCase) : value;
}

}  // namespace

KyDbField::KyDbField(const KyString& code)
    : m_code(code), m_values(replaceFields(code, [](std::wstring_view) { return L"####"; })) {}

Status KyDbField::evaluate(int, KyDbDatabase* database) {
  bool isComplete = true;
  m_values = replaceFields(m_code, [&](std::wstring_view code) {
    std::optional<KyString> value = valueOf(code, database);
    // One failure marks the whole result, but the other fields still get their values, and
    // m_values is replaced in either case.
    isComplete = isComplete && value;
    return value.value_or(L"####");
  });
  return isComplete ? Status::Ok : Status::UnknownDefinition;
}

const wchar_t* KyDbField::getFieldCode(int flags) const {
  // The flags are compared whole, not bit by bit; other values give null. The pointer leads into
  // the member, so don't keep it across evaluate().
  return flags == kCodes ? m_code.c_str() : flags == kValues ? m_values.c_str() : nullptr;
}

void KyDbField::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  fields.field("code", m_code);
  // Stored beside the code, so the last values can be shown without evaluating again.
  fields.field("values", m_values);
}
