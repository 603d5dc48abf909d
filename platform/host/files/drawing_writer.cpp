/*
 * Turns a drawing's database into lines of text by having each object visit its own fields. A
 * field call ends in save, which compares the value with what a new object of the same class holds
 * and writes a line if they differ. Those reference values come from the same field calls, made on
 * a fresh object while m_recording is set; in that state values are noted and no text is written.
 * A stack of scopes carries the defaults, the place reached in them and the indent of the object,
 * list or item being visited. Text gathers in m_text and goes to the file in pieces.
 */
#include "platform/host/files/drawing_writer.h"

#include <bit>
#include <charconv>
#include <cstring>

#include "platform/host/runtime/utf8.h"

namespace {

// To the last bit: a file keeps -0.0 and what lies within a tolerance.
bool isSame(double a, double b) { return std::bit_cast<std::uint64_t>(a) == std::bit_cast<std::uint64_t>(b); }
bool isSame(const KyGePoint2d& a, const KyGePoint2d& b) { return isSame(a.x, b.x) && isSame(a.y, b.y); }
bool isSame(const KyGePoint3d& a, const KyGePoint3d& b) {
  return isSame(a.x, b.x) && isSame(a.y, b.y) && isSame(a.z, b.z);
}
// Doubles and points take the exact overloads above, since a plain function wins over a template
// on an equal match; other types are compared with their own ==.
template <class T>
bool isSame(const T& a, const T& b) {
  return a == b;
}

// Characters that would end the line or are none: "\{1F}".
bool needsCode(char32_t c) { return c < 0x20 || c == 0x7F || (c >= 0xD800 && c <= 0xDFFF) || c > 0x10FFFF; }

// A quote or backslash gets a backslash and then goes through the last branch itself. A tab, code
// 9, becomes \{9}, so a text stays on one line whatever it holds.
void appendQuoted(std::string& out, const KyString& text) {
  out += '"';
  for (wchar_t wide : text) {
    const auto c = static_cast<char32_t>(wide);
    if (c == '"' || c == '\\') out += '\\';
    if (c == '\n') {
      out += "\\n";
    } else if (needsCode(c)) {
      char digits[8];
      // 32 bits need at most eight hex digits, so the buffer suffices; no terminator is needed
      // because the end pointer is used.
      const auto end = std::to_chars(digits, std::end(digits), static_cast<std::uint32_t>(c), 16).ptr;
      out.append("\\{").append(digits, end) += '}';
    } else {
      appendUtf8(out, c);
    }
  }
  out += '"';
}

template <class Number>
void appendNumber(std::string& out, Number value) {
  char digits[32];
  out.append(digits, std::to_chars(digits, std::end(digits), value).ptr);
}

}  // namespace

// The drawing --------------------------------------------------------------------------------------------------------

void KyDbDrawingWriter::write(NewFile& file) {
  // 262144 bytes. The size is looked at between objects, so memory holds about one piece plus the
  // last object written.
  constexpr std::size_t kPieceBytes = std::size_t{1} << 18;
  const auto passOn = [&] {
    file.write({reinterpret_cast<const std::uint8_t*>(m_text.data()), m_text.size()});
    m_text.clear();
  };
  writeHeader();
  m_database.forEachObject([&](KyDbObject& object) {
    const Owner& owner = ownerOf(object);
    if (object.isErased() || !owner.isThere) return;
    // A dictionary gets an entry of its own even when its owner is no container.
    if (owner.isContainer || KyDbDictionary::cast(&object)) writeObject(object);  // parts stand inside their owner
    if (m_text.size() >= kPieceBytes) passOn();
  });
  m_text.append(drawing_form::kEnd) += ' ';
  appendNumber(m_text, m_objectCount);
  m_text += '\n';
  passOn();
}

void KyDbDrawingWriter::writeHeader() {
  m_text.append(drawing_form::kHeaderClass) += ' ';
  appendNumber(m_text, drawing_form::kForm);
  m_text += '\n';
  // The defaults are those of a new header, recorded through visitHeader. What visitFile names
  // beyond them finds no default and is written. The scope points to this local, so it must be
  // popped before the function returns.
  Defaults fresh;
  m_recording = &fresh;
  KyDbHeader().visitHeader(*this);
  m_recording = nullptr;
  m_scopes.push_back({&fresh, 0, 2});
  m_database.visitFile(*this);
  m_scopes.pop_back();
}

void KyDbDrawingWriter::writeObject(KyDbObject& object) {
  // Parts reach writeFields through field and are not counted, so the closing number is that of
  // the entries at the outermost level.
  ++m_objectCount;
  m_text.append(object.isA()->name()) += ' ';
  putHandle(object.objectId().handle());
  m_text += '\n';
  if (!object.ownerId().isNull()) {
    m_text += "  owner ";
    putHandle(object.ownerId().handle());
    m_text += '\n';
  }
  writeFields(object, 2);
}

void KyDbDrawingWriter::writeFields(KyDbObject& object, int indent) {
  m_scopes.push_back({&defaultsOf(object.isA()), 0, indent});
  object.visitFields(*this);
  m_scopes.pop_back();
}

// An object is there if the whole chain of owners above it is. The recursion overwrites
// m_lastOwner on its way up, but its answer is used before the entry for this id is stored. The
// result refers to that one entry and changes with the next call.
const KyDbDrawingWriter::Owner& KyDbDrawingWriter::ownerOf(const KyDbObject& object) {
  const KyDbObjectId id = object.ownerId();
  if (m_lastOwner.id == id) return m_lastOwner;
  const KyDbObject* owner = kydbPeek<KyDbObject>(id);
  // A null id counts as there and as a container, which is also what the initial cache entry says.
  // An id that leads to no object counts as gone, and everything below it is left out.
  const bool isThere = id.isNull() || (owner && ownerOf(*owner).isThere);
  return m_lastOwner = {id, isThere, !owner || owner->isContainer()};
}

// What a new object holds --------------------------------------------------------------------------------------------

KyDbDrawingWriter::Defaults& KyDbDrawingWriter::defaultsOf(const KyRxClass* described) {
  if (m_lastDefaults.first == described) return *m_lastDefaults.second;
  // References into an unordered_map survive its growth, so scopes and m_lastDefaults may keep
  // pointing to this entry while other classes are added.
  Defaults& defaults = m_defaults[described];
  if (!defaults.isComplete) {
    std::unique_ptr<KyRxObjectBase> fresh(described->create());
    Defaults* outer = std::exchange(m_recording, &defaults);
    // A class that yields no KyDbObject leaves the list empty, and then its fields are written in
    // full.
    if (auto* object = KyDbObject::cast(fresh.get())) object->visitFields(*this);
    m_recording = outer;
    defaults.isComplete = true;
  }
  m_lastDefaults = {described, &defaults};
  return defaults;
}

// Fields usually come in the recorded order, so the next entry fits without a search. With a, b,
// c, d recorded and a visit of a, c, d, the name c misses b, is found at 2 and sets next to 3,
// where d fits at once.
KyDbDrawingWriter::Default* KyDbDrawingWriter::findDefault(const char* name) {
  Scope& scope = m_scopes.back();
  if (!scope.defaults) return nullptr;
  std::vector<Default>& values = scope.defaults->values;
  if (scope.next >= values.size() || values[scope.next].name != name) {  // a visit that depends on the object's state
    auto at = std::ranges::find(values, name, &Default::name);
    if (at == values.end()) return nullptr;
    scope.next = static_cast<std::size_t>(at - values.begin());
  }
  return &values[scope.next++];
}

// Works on the scope that beginList has pushed. True means that recording is now on and the values
// of a new item are expected until endDefaults; false means they are known, not wanted, or that a
// recording is already running.
bool KyDbDrawingWriter::beginDefaults() {
  if (m_recording) return false;
  Scope& scope = m_scopes.back();
  if (!scope.defaults || scope.defaults->isComplete) return false;
  m_recording = scope.defaults;
  return true;
}

void KyDbDrawingWriter::endDefaults() {
  m_recording->isComplete = true;
  m_recording = nullptr;
}

bool KyDbDrawingWriter::present(const char*, bool isPresent) {
  // Makes the next save or beginList write its line even if the value equals the default, so that
  // the line itself shows the presence.
  m_isForced = isPresent && !m_recording;
  return isPresent;
}

// Lines --------------------------------------------------------------------------------------------------------------

template <class T>
void KyDbDrawingWriter::save(const char* name, T& value) {
  if (m_recording) {
    m_recording->values.push_back({name, value, nullptr});
    return;
  }
  const Default* known = findDefault(name);
  // A default of the same name but another type gives null here, and the field is written.
  const T* same = known ? std::get_if<T>(&known->value) : nullptr;
  // The exchange stands first so that the flag is cleared whichever way the rest turns out;
  // otherwise it would force a later field.
  if (!std::exchange(m_isForced, false) && same && isSame(*same, value)) return;
  beginLine(name);
  m_text += ' ';
  put(value);
  m_text += '\n';
}

void KyDbDrawingWriter::beginLine(const char* name) {
  const auto indent = static_cast<std::size_t>(m_scopes.back().indent);
  if (std::exchange(m_hasDash, false)) {
    // The dash takes the last two places of the indent: at indent 6 it is four blanks and "- ", so
    // the name lines up with the item's further fields.
    m_text.append(indent - 2, ' ').append("- ");
  } else {
    m_text.append(indent, ' ');
  }
  m_text += name;
}

const char* KyDbDrawingWriter::groupCode(std::int16_t& code) {
  *std::to_chars(m_groupCode, std::end(m_groupCode) - 1, code).ptr = '\0';
  // The buffer is reused by the next call. Recording copies the name into a string and writing
  // copies it into m_text, so neither depends on it later.
  return m_groupCode;
}

// False tells the caller to skip the items. An empty list is left out if a new object's is empty
// too; one with items is written even if its length is the usual one.
bool KyDbDrawingWriter::beginList(const char* name, std::size_t& count) {
  if (m_recording) {
    m_recording->values.push_back({name, count, nullptr});
    return false;
  }
  Default* known = findDefault(name);
  const std::size_t* usual = known ? std::get_if<std::size_t>(&known->value) : nullptr;
  if (!std::exchange(m_isForced, false) && count == 0 && usual && *usual == 0) return false;
  beginLine(name);
  m_text += ' ';
  appendNumber(m_text, count);
  m_text += '\n';
  if (known && !known->items) known->items = std::make_unique<Defaults>();
  // Without a known default the items get no defaults either and are written in full.
  m_scopes.push_back({known ? known->items.get() : nullptr, 0, m_scopes.back().indent + 2});
  return true;
}

void KyDbDrawingWriter::beginItem() {
  Scope& list = m_scopes.back();
  // Items share the list's defaults, and each starts again at the first of them.
  m_scopes.push_back({list.defaults, 0, list.indent + 2});
  m_hasDash = true;
}

void KyDbDrawingWriter::endItem() {
  m_scopes.pop_back();
  // The dash is still waiting if no field was written, so an item equal to a new one becomes a
  // lone dash and the dashes still match the count.
  if (std::exchange(m_hasDash, false)) m_text.append(static_cast<std::size_t>(m_scopes.back().indent), ' ') += "-\n";
}

void KyDbDrawingWriter::endList() { m_scopes.pop_back(); }

void KyDbDrawingWriter::field(const char* name, KyDbPart& part) {
  KyDbObject* object = part.get();
  // An absent part leaves no line, and a new object's parts are not recorded.
  if (m_recording || !object) return;
  beginLine(name);
  m_text.append(" ").append(object->isA()->name()) += ' ';
  putHandle(object->objectId().handle());
  m_text += '\n';
  writeFields(*object, m_scopes.back().indent + 2);
}

// Values -------------------------------------------------------------------------------------------------------------

void KyDbDrawingWriter::put(bool value) { m_text += value ? "yes" : "no"; }
void KyDbDrawingWriter::put(std::int64_t value) { appendNumber(m_text, value); }
void KyDbDrawingWriter::put(double value) { appendNumber(m_text, value); }  // the shortest form that reads back exactly
void KyDbDrawingWriter::put(const KyString& value) { appendQuoted(m_text, value); }

void KyDbDrawingWriter::put(const std::vector<std::uint8_t>& value) {
  static constexpr char kDigits[] = "0123456789ABCDEF";
  // High half first, without blanks: the bytes 10 and 255 give 0AFF.
  for (std::uint8_t byte : value) m_text += {kDigits[byte >> 4], kDigits[byte & 15]};
}

void KyDbDrawingWriter::put(const KyGePoint2d& value) {
  put(value.x);
  m_text += ' ';
  put(value.y);
}

void KyDbDrawingWriter::put(const KyGePoint3d& value) {
  put(value.x);
  m_text += ' ';
  put(value.y);
  m_text += ' ';
  put(value.z);
}

void KyDbDrawingWriter::putHandle(std::uint64_t handle) {
  char digits[16];
  const char* end = std::to_chars(digits, std::end(digits), handle, 16).ptr;
  // to_chars writes small letters; handle 47 comes as 2f and is written as 2F.
  for (const char* at = digits; at != end; ++at) m_text += static_cast<char>(*at >= 'a' ? *at - 'a' + 'A' : *at);
}

void KyDbDrawingWriter::put(KyDbObjectId value) {
  const bool isOwn = value.isNull() || value.database() == &m_database;  // no other drawing's object can be meant
  putHandle(isOwn ? value.handle() : 0);
  if (isOwn) m_text += nameBehind(value);
}

const std::string& KyDbDrawingWriter::nameBehind(KyDbObjectId id) {
  // One slot per remainder: handles 16 and 80 both fall into slot 16 and displace each other. The
  // full id is kept beside the name, so such a clash costs a lookup and gives no wrong name.
  auto& [known, name] = m_names[id.handle() % m_names.size()];
  if (known == id) return name;
  known = id;
  name.clear();
  const auto* record = kydbPeek<KyDbSymbolTableRecord>(id);
  if (record) appendQuoted(name += ' ', record->name());
  return name;
}

void KyDbDrawingWriter::put(const KyCmColor& value) {
  switch (value.colorMethod()) {
    case ColorMethod::ByLayer:
      m_text += "byLayer";
      break;
    case ColorMethod::ByBlock:
      m_text += "byBlock";
      break;
    case ColorMethod::Index:
      // The low 24 bits hold the index; the default case below writes the number whole.
      appendNumber(m_text, value.color() & 0xFFFFFFu);
      break;
    case ColorMethod::TrueColor:
      m_text += "rgb";
      for (std::uint8_t part : {value.red(), value.green(), value.blue()}) appendNumber(m_text += ' ', part);
      break;
    default:
      appendNumber(m_text += "packed ", value.color());
  }
  if (const KyString* name = value.colorName()) appendQuoted(m_text += ' ', *name);
  if (const KyString* book = value.bookName()) appendQuoted(m_text += ' ', *book);
}
