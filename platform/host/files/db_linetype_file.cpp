// Linetype definitions in text files: "*NAME,description", on the next line "A," and the dashes.
#include <charconv>

#include "platform/host/database/db_database.h"
#include "platform/system/code_pages.h"
#include "platform/system/files.h"

namespace {

std::vector<KyString> splitLines(const KyString& text) {
  std::vector<KyString> lines;
  for (std::size_t at = 0; at < text.length();) {
    const std::size_t end = std::min(text.find(L"\n", at), text.length());
    lines.push_back(text.mid(at, end - at).trimmed());
    at = end + 1;
  }
  return lines;
}

// The numbers behind the alignment letter; what stands in brackets (shapes and texts) is passed over.
bool parseDashes(const KyString& line, std::vector<double>& lengths) {
  if (!line.startsWith(L"A") && !line.startsWith(L"a")) return false;
  std::string rest = line.toUtf8().substr(1);
  for (std::size_t open; (open = rest.find('[')) != std::string::npos;) {
    const std::size_t close = rest.find(']', open);
    if (close == std::string::npos) return false;
    const std::size_t comma = rest.rfind(',', open);
    const std::size_t from = comma == std::string::npos ? open : comma;
    rest.erase(from, close + 1 - from);
  }
  while (!rest.empty()) {
    if (rest.front() != ',') return false;
    rest.erase(0, std::min(rest.find_first_not_of(" \t", 1), rest.size()));
    double length = 0.0;
    auto [end, error] = std::from_chars(rest.data(), rest.data() + rest.size(), length);
    if (error != std::errc()) return false;
    lengths.push_back(length);
    rest.erase(0, static_cast<std::size_t>(end - rest.data()));
    rest.erase(0, std::min(rest.find_first_not_of(" \t"), rest.size()));
  }
  return !lengths.empty();
}

// Who asks for one linetype after the other has the same file read each time; what it says is decoded once.
const std::vector<KyString>& linesOf(Bytes bytes) {
  static Bytes lastBytes;
  static std::vector<KyString> lines;
  if (bytes != lastBytes) {
    lines = splitLines(editedTextToWide(bytes));
    lastBytes = std::move(bytes);
  }
  return lines;
}

}  // namespace

Status KyDbDatabase::loadLineTypeFile(const KyString& linetypeName, const KyString& path) {
  Bytes bytes;
  if (!readWholeFile(path, bytes)) return Status::FileNotFound;
  const std::vector<KyString>& lines = linesOf(std::move(bytes));
  for (std::size_t i = 0; i + 1 < lines.size(); ++i) {
    if (!lines[i].startsWith(L"*")) continue;
    const std::size_t comma = std::min(lines[i].find(L","), lines[i].length());
    const KyString name = lines[i].mid(1, comma - 1).trimmed();
    if (!name.equalsNoCase(linetypeName)) continue;

    std::vector<double> lengths;
    if (!parseDashes(lines[i + 1], lengths)) return Status::DamagedFile;
    auto record = std::make_unique<KyDbLinetypeTableRecord>();
    (void)record->setName(name);
    record->setComments(lines[i].mid(comma + 1).trimmed());
    (void)record->setNumDashes(static_cast<int>(lengths.size()));
    double patternLength = 0.0;
    for (std::size_t dash = 0; dash < lengths.size(); ++dash) {
      (void)record->setDashLengthAt(static_cast<int>(dash), lengths[dash]);
      patternLength += std::abs(lengths[dash]);
    }
    record->setPatternLength(patternLength);
    KyDbOpened<KyDbLinetypeTable> table(symbolTableId(SymbolTable::Linetype), OpenMode::Write);
    return table ? table->add(std::move(record)).status() : table.status();
  }
  return Status::KeyNotFound;
}
