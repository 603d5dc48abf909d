/*
 * Builds the objects of a database from the text of a drawing. read() checks the header, then
 * makes one object after the other and lets its visitFields() ask for fields by name; these are
 * looked up among the lines of the innermost scope and go through the parsers. Objects, lists and
 * items each open a scope that must be closed again, and lines of an object or item left unread
 * are an error. connect() joins objects to their owners only when all have been read. The first
 * problem is kept in m_problem, and no further object is read after it.
 */
#include "platform/host/files/drawing_reader.h"

#include <charconv>
#include <ranges>

namespace {

constexpr std::uint64_t kMaxHandle = std::uint64_t{1} << 32;  // what a page table of reasonable size can hold

// Values: each parser takes the whole text or answers false.

template <class Number, class... Base>
bool takeNumber(std::string_view& text, Number& value, Base... base) {
  // A number that the type cannot hold is refused too, such as 256 for a byte of a colour. What
  // stands behind the number is left to the caller.
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value, base...);
  if (error != std::errc()) return false;
  text.remove_prefix(static_cast<std::size_t>(end - text.data()));
  return true;
}

bool takeBlank(std::string_view& text) {
  if (!text.starts_with(' ')) return false;
  text.remove_prefix(1);
  return true;
}

bool parse(std::string_view text, bool& value) {
  value = text == "yes";
  return value || text == "no";
}

bool parse(std::string_view text, std::int64_t& value) { return takeNumber(text, value) && text.empty(); }
bool parse(std::string_view text, double& value) { return takeNumber(text, value) && text.empty(); }

bool parse(std::string_view text, KyGePoint2d& value) {
  return takeNumber(text, value.x) && takeBlank(text) && takeNumber(text, value.y) && text.empty();
}

bool parse(std::string_view text, KyGePoint3d& value) {
  return takeNumber(text, value.x) && takeBlank(text) && takeNumber(text, value.y) && takeBlank(text) &&
         takeNumber(text, value.z) && text.empty();
}

int hexDigit(char c) {
  if (c >= '0' && c <= '9') return c - '0';
  if (c >= 'A' && c <= 'F') return c - 'A' + 10;
  return c >= 'a' && c <= 'f' ? c - 'a' + 10 : -1;
}

// 0AFF gives 10 and 255; an empty text is a valid value of no bytes.
bool parse(std::string_view text, std::vector<std::uint8_t>& value) {
  value.clear();
  if (text.size() % 2 != 0) return false;
  value.reserve(text.size() / 2);
  for (std::size_t i = 0; i < text.size(); i += 2) {
    const int high = hexDigit(text[i]), low = hexDigit(text[i + 1]);
    if (high < 0 || low < 0) return false;
    value.push_back(static_cast<std::uint8_t>(high << 4 | low));
  }
  return true;
}

// One escaped character behind a backslash.
bool takeEscape(std::string_view& text, std::wstring& out) {
  if (text.starts_with('{')) {
    text.remove_prefix(1);
    std::uint32_t code = 0;
    if (!takeNumber(text, code, 16) || !text.starts_with('}')) return false;
    out += static_cast<wchar_t>(code);
  } else if (text.starts_with('n')) {
    out += L'\n';
  } else if (text.starts_with('"') || text.starts_with('\\')) {
    out += static_cast<wchar_t>(text.front());
  } else {
    return false;
  }
  // Takes off the last character of whichever form it was: the closing brace, the n, the quote or
  // the backslash. So \{41} gives A.
  text.remove_prefix(1);
  return true;
}

// A quoted text at the beginning.
bool takeText(std::string_view& text, KyString& value) {
  if (!text.starts_with('"')) return false;
  text.remove_prefix(1);
  std::wstring out;
  for (;;) {
    // The bytes of a quote or backslash never occur inside a longer UTF-8 character, so the text
    // can be cut at them before it is decoded.
    const std::size_t plain = text.find_first_of("\"\\");
    if (plain == std::string_view::npos) return false;
    if (plain > 0) out += KyString::fromUtf8(text.substr(0, plain)).str();
    const bool isEnd = text[plain] == '"';
    text.remove_prefix(plain + 1);
    if (isEnd) break;
    if (!takeEscape(text, out)) return false;
  }
  value = KyString(std::move(out));
  return true;
}

bool parse(std::string_view text, KyString& value) { return takeText(text, value) && text.empty(); }

bool takeWord(std::string_view& text, std::string_view word) {
  if (!text.starts_with(word)) return false;
  text.remove_prefix(word.size());
  return true;
}

// Leaves what follows the value, such as names, to parse(). A bare number is an index and gets its
// method in the top byte, hence the limit of 24 bits; a number behind "packed" brings its own top
// byte.
bool takeColorValue(std::string_view& text, KyCmColor& value) {
  std::uint32_t packed = 0;
  if (takeWord(text, "byLayer")) return succeeded(value.setColorMethod(ColorMethod::ByLayer));
  if (takeWord(text, "byBlock")) return succeeded(value.setColorMethod(ColorMethod::ByBlock));
  if (takeWord(text, "rgb ")) {
    std::uint8_t red = 0, green = 0, blue = 0;
    if (!takeNumber(text, red) || !takeBlank(text) || !takeNumber(text, green) || !takeBlank(text)) return false;
    if (!takeNumber(text, blue)) return false;
    value = KyCmColor::fromRgb(red, green, blue);
    return true;
  }
  if (takeWord(text, "packed ")) {
    if (!takeNumber(text, packed)) return false;
  } else {
    if (!takeNumber(text, packed) || packed > 0xFFFFFFu) return false;
    packed |= static_cast<std::uint32_t>(ColorMethod::Index) << 24;
  }
  value.setPacked(packed);
  return true;
}

bool parse(std::string_view text, KyCmColor& value) {
  value = KyCmColor();
  if (!takeColorValue(text, value)) return false;
  if (text.empty()) return true;
  KyString color, book;
  if (!takeBlank(text) || !takeText(text, color)) return false;
  const bool hasBook = !text.empty();
  if (hasBook && (!takeBlank(text) || !takeText(text, book) || !text.empty())) return false;
  return succeeded(value.setNames(color, hasBook ? &book : nullptr));
}

}  // namespace

bool KyDbDrawingReader::parse(std::string_view text, KyDbObjectId& value) const {
  std::uint64_t handle = 0;
  // A quoted name may follow the handle and is ignored: 2F "Walls" gives handle 47. Whether an
  // object has this handle is not asked here, so a field can point to one that comes later in the
  // file.
  if (!takeNumber(text, handle, 16) || handle >= kMaxHandle || !(text.empty() || text.starts_with(" \""))) return false;
  value = m_database.idOf(handle);
  return true;
}

// The drawing --------------------------------------------------------------------------------------------------------

Status KyDbDrawingReader::read() {
  if (!m_lines.nextObject() || m_lines[0].name != drawing_form::kHeaderClass) {
    m_problem = "no drawing";
    return Status::NotADrawing;
  }
  readHeader();
  while (!hasFailed() && m_lines.nextObject()) readObject();
  // Either the header of the older form or the end line has set m_isWhole; with neither, the text
  // was cut off. An earlier problem stays the one reported.
  if (!m_isWhole) fail(m_lines.number(), "it breaks off here");
  if (!hasFailed()) connect();
  return hasFailed() ? Status::DamagedFile : Status::Ok;
}

void KyDbDrawingReader::readHeader() {
  m_isWhole = m_lines[0].value == "1";  // the older form doesn't tell where it ends
  if (!m_isWhole && m_lines[0].value != std::to_string(drawing_form::kForm))
    fail(1, "a form of drawing that is not known");
  openScope(1, m_lines.count());
  m_database.visitFile(*this);
  closeScope();
}

void KyDbDrawingReader::readObject() {
  DrawingLine& head = m_lines[0];
  if (head.name == drawing_form::kEnd) return readEnd();
  KyDbObjectId owner;
  std::uint32_t first = 1;
  // The owner is looked for only directly below the head, because makeObject() needs it before the
  // object reads its fields.
  if (first < m_lines.count() && m_lines[first].name == "owner") {
    if (!parse(m_lines[first].value, owner)) return fail(m_lines[first].number, "no handle");
    ++first;
  }
  KyDbObject* object = makeObject(head, head.name, head.value, owner);
  if (!object) return;
  // Parts made in field() are not entered here, so they neither count in readEnd() nor pass
  // through connect().
  m_objects.emplace_back(object, head.number);
  readFields(*object, first, m_lines.count());
}

void KyDbDrawingReader::readEnd() {
  std::size_t written = 0;
  const std::string_view text = m_lines[0].value;
  // With 120 on the end line, 121 objects will do and 118 will not.
  m_isWhole = std::from_chars(text.data(), text.data() + text.size(), written).ec == std::errc() &&
              m_objects.size() >= written;  // somebody can have added some by hand
  if (!m_isWhole) fail(m_lines[0].number, "fewer objects than it says");
}

const KyRxClass* KyDbDrawingReader::findClass(const DrawingLine& line, std::string_view name) {
  // A run of objects of one class is looked up once.
  if (m_lastClass.first != name) {
    const KyRxClass* found = kydbFindClass(name);
    if (!found) return fail(line.number, "unknown class " + std::string(name)), nullptr;
    m_lastClass = {found->name(), found};
  }
  return m_lastClass.second;
}

KyDbObject* KyDbDrawingReader::makeObject(DrawingLine& line, std::string_view className, std::string_view handleText,
                                          KyDbObjectId owner) {
  const KyRxClass* described = findClass(line, className);
  if (!described) return nullptr;
  KyDbObjectId id;
  if (!parse(handleText, id) || id.isNull()) return fail(line.number, "no handle"), nullptr;
  // All checks come before create(), so a refused line leaves no object behind.
  if (m_database.objectAt(id.handle())) return fail(line.number, "a handle that another object has"), nullptr;
  auto* object = static_cast<KyDbObject*>(described->create());
  m_database.makeResident(object, id.handle(), owner);
  return object;
}

void KyDbDrawingReader::readFields(KyDbObject& object, std::uint32_t first, std::uint32_t end) {
  openScope(first, end);
  // While this object reads its fields, a part among them takes the last entry as its owner, so a
  // part within a part gets the nearer one.
  m_owners.push_back(object.objectId());
  object.visitFields(*this);
  m_owners.pop_back();
  closeScope();
}

// Everything is there: puts objects into their containers.
void KyDbDrawingReader::connect() {
  auto handle = [](const auto& entry) { return entry.first->objectId(); };
  // Owners must have smaller handles than what they own, so in this order an owner from the list
  // has been dealt with before anything is put into it.
  if (!std::ranges::is_sorted(m_objects, {}, handle)) std::ranges::sort(m_objects, {}, handle);
  for (auto [object, line] : m_objects) {
    if (object->ownerId().isNull()) {
      const auto* table = KyDbSymbolTable::cast(object);
      if (!table) continue;
      KyDbObjectId& known = m_database.m_tables[static_cast<std::size_t>(table->kind())];
      if (!known.isNull()) return fail(line, "a second table of its kind");
      known = table->objectId();
      continue;
    }
    // An owner is older than what it owns, so no chain of owners is a ring.
    auto* owner = object->ownerId() < object->objectId() ? kydbPeek<KyDbObject>(object->ownerId()) : nullptr;
    if (!owner) return fail(line, "an owner that is not there before it");
    if (failed(owner->adopt(*object))) return fail(line, "an owner that does not take it");
  }
}

void KyDbDrawingReader::fail(std::uint32_t line, std::string_view problem) {
  // Callers may go on after a failure, so later problems can be mere results of the first and are
  // dropped.
  if (!hasFailed()) m_problem.append("line ").append(std::to_string(line)).append(": ").append(problem);
}

// Names the line of the field taken last, so it must be called before another field is read.
void KyDbDrawingReader::refuse(const char* name) { fail(m_lastLine, "no valid value for " + std::string(name)); }

// Fields -------------------------------------------------------------------------------------------------------------

DrawingLine* KyDbDrawingReader::find(const char* name) {
  Scope& scope = m_scopes.back();
  const std::string_view wanted(name);
  // Starts where the last field ended and steps from neighbour to neighbour, past what is indented
  // below them.
  for (std::uint32_t at = scope.at; at < scope.end; at = m_lines[at].next) {
    if (m_lines[at].name != wanted || m_lines[at].isRead) continue;
    if (at != scope.at) scope.hasSkipped = true;
    scope.at = at;
    return &m_lines[at];
  }
  if (!scope.hasSkipped) return nullptr;
  // With b, a, c in the file and a, b, c asked for, a is found past b, which sets hasSkipped; b is
  // then found here, from the start. Without a skip nothing unread lies before scope.at, so the
  // search for a missing field ends above.
  for (std::uint32_t at = scope.first; at < scope.at; at = m_lines[at].next)
    if (m_lines[at].name == wanted && !m_lines[at].isRead) return scope.at = at, &m_lines[at];
  return nullptr;
}

DrawingLine* KyDbDrawingReader::take(const char* name) {
  DrawingLine* line = find(name);
  if (!line) return nullptr;
  line->isRead = true;
  m_lastLine = line->number;
  m_scopes.back().at = line->next;
  return line;
}

// A second line of the same name stays unread unless it is asked for again, so it is reported just
// like a misspelt one.
void KyDbDrawingReader::closeScope() {
  const Scope scope = m_scopes.back();
  m_scopes.pop_back();
  for (std::uint32_t at = scope.first; at < scope.end; at = m_lines[at].next)
    if (!m_lines[at].isRead) return fail(m_lines[at].number, "unknown or repeated " + std::string(m_lines[at].name));
}

// A missing line leaves the value as it was, so the caller's default holds. A plain value must
// have nothing indented below it, that is, its next is its own index + 1; closeScope() would step
// past such lines without noticing them.
template <class T>
void KyDbDrawingReader::load(const char* name, T& value) {
  DrawingLine* line = take(name);
  if (!line) return;
  bool isUnderstood = false;
  if constexpr (std::is_same_v<T, KyDbObjectId>) {
    isUnderstood = parse(line->value, value);
  } else {
    isUnderstood = ::parse(line->value, value);
  }
  const bool isAlone = line->next == static_cast<std::uint32_t>(line - &m_lines[0]) + 1;
  if (!isUnderstood || !isAlone) refuse(name);
}

// Only looks and marks nothing as read, so the field can still be taken afterwards. The answer
// comes from the file, not from the bool passed in.
bool KyDbDrawingReader::present(const char* name, bool) { return find(name) != nullptr; }

const char* KyDbDrawingReader::groupCode(std::int16_t& code) {
  // Reads the name of the next line as a number but leaves the line to be taken as a field. At the
  // end of the scope the code is 0. The returned text is overwritten by the next call.
  const Scope& scope = m_scopes.back();
  code = 0;
  if (scope.at < scope.end) {
    std::string_view name = m_lines[scope.at].name;
    if (!takeNumber(name, code) || !name.empty()) fail(m_lines[scope.at].number, "no group code");
  }
  *std::to_chars(m_groupCode, std::end(m_groupCode) - 1, code).ptr = '\0';
  return m_groupCode;
}

// A scope is opened only when the answer is true, so endList() belongs to that case alone. The
// count is that of the items found; "points 3" with two items below gives 2 and a failure.
bool KyDbDrawingReader::beginList(const char* name, std::size_t& count) {
  DrawingLine* line = take(name);
  if (!line) return false;
  const std::uint32_t first = static_cast<std::uint32_t>(line - &m_lines[0]) + 1, end = line->next;
  count = 0;
  for (std::uint32_t at = first; at < end; at = m_lines[at].next) {
    if (m_lines[at].name != "-") fail(m_lines[at].number, "no item of a list");
    ++count;
  }
  if (line->value != std::to_string(count)) fail(line->number, "another number of items than it says");
  openScope(first, end);
  return true;
}

void KyDbDrawingReader::beginItem() {
  DrawingLine* line = take("-");
  // An empty scope is opened all the same, so that endItem() closes it and not the scope of the
  // list.
  if (!line) return openScope(0, 0);  // the list was damaged, which is known already
  // The end is fetched before unwrapItem() changes next. With "- x 5" the scope starts at this
  // very line, now field x; with a bare "-" it starts one line below.
  const std::uint32_t index = static_cast<std::uint32_t>(line - &m_lines[0]), end = line->next;
  openScope(m_lines.unwrapItem(index) ? index : index + 1, end);
}

void KyDbDrawingReader::endItem() { closeScope(); }
// The check in closeScope() would go astray here: unwrapItem() has turned items into their first
// fields, whose next can lie inside the item.
void KyDbDrawingReader::endList() { m_scopes.pop_back(); }  // its items were counted

// The value is a class and a handle. With handle 0 the new object belongs to part.object alone;
// with another it becomes resident under the object being read, and the part gets its id. In a
// list, 0 is refused by makeObject(). Resident parts need an entry in m_owners, so they can be
// read only within readFields().
void KyDbDrawingReader::field(const char* name, KyDbPart& part) {
  DrawingLine* line = take(name);
  if (!line) return;
  const std::uint32_t first = static_cast<std::uint32_t>(line - &m_lines[0]) + 1, end = line->next;
  const std::size_t blank = std::min(line->value.find(' '), line->value.size());
  const std::string_view handle = line->value.substr(std::min(blank + 1, line->value.size()));
  const std::string_view className = line->value.substr(0, blank);
  KyDbObject* object = nullptr;
  if (handle == "0" && line->name != "-") {  // of its owner alone, not resident
    if (const KyRxClass* described = findClass(*line, className))
      part.object.reset(object = static_cast<KyDbObject*>(described->create()));
  } else if ((object = makeObject(*line, className, handle, m_owners.back()))) {
    part.id = object->objectId();
  }
  if (!object) return;
  readFields(*object, first, end);
}
