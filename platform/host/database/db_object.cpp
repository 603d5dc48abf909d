// Opening, closing and erasing objects; what any object can carry beside its own data.
#include "platform/host/database/db_object.h"

#include <span>
#include <unordered_map>

#include "platform/host/annotation/db_field.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/object_state.h"

namespace {

// What the whole process shares. The flag decides whether checkOpenRule refuses a forbidden open
// or only prints it. The loose count covers objects without an id. The change number goes up when
// an object turns resident, when writing ends and when an object is erased or brought back, so a
// caller that kept an earlier number can tell that something may have changed.
bool g_openRulesEnforced = true;
int g_looseObjects = 0;
std::uint64_t g_changes = 1;

KyString describe(const KyDbObject& object) {
  return KyString::fromUtf8(object.isA()->name()) + L" " + object.handleText();
}

// Ok, or why the object may not be opened now.
Status checkOpenRule(const KyDbObject& object, bool isWritten, int readers, OpenMode mode) {
  // One writer shuts out everyone, while readers shut out only a writer: with two readers a third
  // read is Ok and a write gets WasOpenForRead.
  Status status = isWritten                                ? Status::WasOpenForWrite
                  : readers > 0 && mode == OpenMode::Write ? Status::WasOpenForRead
                                                           : Status::Ok;
  if (succeeded(status) || g_openRulesEnforced) return status;
  kyutPrintf(L"\n%s is open already.", describe(object).c_str());
  return Status::Ok;
}

}  // namespace

void setOpenRulesEnforced(bool enforced) { g_openRulesEnforced = enforced; }
int looseObjectCount() { return g_looseObjects; }
// Takes an object out of the loose count once it has an id. The destructor subtracts only objects
// without one, so a resident object that was not taken off here would stay counted.
void countLooseObject(int change) {
  g_looseObjects += change;
  ++g_changes;  // objects become resident here
}
std::uint64_t hostChanges() { return g_changes; }

KyDbPart::KyDbPart() = default;
KyDbPart::KyDbPart(std::unique_ptr<KyDbObject> part) : object(std::move(part)) {}
KyDbPart::KyDbPart(KyDbPart&&) noexcept = default;
KyDbPart& KyDbPart::operator=(KyDbPart&&) noexcept = default;
KyDbPart::~KyDbPart() = default;
// Goes through get(), so a resident part known only by its id is copied too. The copy holds its
// own object and a null id; an absent or erased part gives an empty copy.
KyDbPart::KyDbPart(const KyDbPart& other) {
  if (const KyDbObject* part = other.get()) object = part->copy();
}

KyDbObject* KyDbPart::get() const { return object ? object.get() : kydbPeek<KyDbObject>(id); }

// Objects outside of drawings come and go without changing any.
KyDbObject::KyDbObject() { ++g_looseObjects; }

// Id, owner, open state and erased flag start afresh. Reactors and the extension dictionary stay
// behind because they refer to objects tied to the original. Extras are allocated only if there is
// extended data or a living field to carry over.
KyDbObject::KyDbObject(const KyDbObject& other) : KyGiDrawable(other) {
  ++g_looseObjects;
  if (!other.m_extras || (other.m_extras->xdata.empty() && !other.m_extras->field.get())) return;
  extras().xdata = other.m_extras->xdata;
  extras().field = KyDbPart(other.m_extras->field);
}

KyDbObject::~KyDbObject() {
  if (!isResident()) --g_looseObjects;
}

KyDbObject::Extras& KyDbObject::extras() {
  if (!m_extras) m_extras = std::make_unique<Extras>();
  return *m_extras;
}

// Only the low 40 bits of the id go in, so the database's number does not show: handle 255 gives
// "FF", without leading zeros.
KyString KyDbObject::handleText() const {
  KyString text;
  text.format(L"%llX", static_cast<unsigned long long>(m_id.handle()));
  return text;
}

Status kydbOpenAnyObject(KyDbObject*& object, KyDbObjectId id, OpenMode mode, bool openErased,
                         const KyRxClass* required) {
  object = nullptr;
  KyDbDatabase* database = id.database();
  KyDbObject* found = database ? database->objectAt(id.handle()) : nullptr;
  if (!found) return Status::UnknownObject;
  // Tested before the class, so an erased object of another class answers ObjectErased.
  if (found->isErased() && !openErased) return Status::ObjectErased;
  if (!found->isA()->isDerivedFrom(required)) return Status::OtherClass;
  if (Status status = found->open(mode); failed(status)) return status;
  object = found;
  return Status::Ok;
}

KyDbObject* kydbPeekObject(KyDbObjectId id, const KyRxClass* required) {
  KyDbDatabase* database = id.database();
  KyDbObject* found = database ? database->objectAt(id.handle()) : nullptr;
  return found && !found->isErased() && found->isA()->isDerivedFrom(required) ? found : nullptr;
}

Status KyDbObject::open(OpenMode mode) {
  if (Status status = checkOpenRule(*this, m_isWritten, m_readers, mode); failed(status)) return status;
  // With the rules relaxed, a second write open lands in the other branch and counts as a reader.
  // Two opens then still need two closes: the first ends the writing, the second takes off the
  // reader.
  if (mode == OpenMode::Write && !m_isWritten) {
    m_isWritten = true;
  } else {
    ++m_readers;
  }
  return Status::Ok;
}

void KyDbObject::endWriting() {
  // Runs while the object still counts as open for write, so an override may use setters that
  // demand this.
  closing();
  m_isWritten = false;
  ++g_changes;
}

Status KyDbObject::close() {
  if (!isResident()) return Status::Ok;
  // A writer goes before readers; an object that nobody has open answers Refused.
  if (m_isWritten) {
    endWriting();
  } else if (m_readers > 0) {
    --m_readers;
  } else {
    return Status::Refused;
  }
  return Status::Ok;
}

Status KyDbObject::downgradeToRead() {
  if (!m_isWritten) return isResident() ? Status::NotOpenForWrite : Status::Ok;
  // The closing hook runs now, not at the later close, which only takes the reader off again.
  endWriting();
  ++m_readers;
  return Status::Ok;
}

Status KyDbObject::erase(bool erasing) {
  if (!isResident()) return Status::NotInDatabase;
  if (!m_isWritten) return Status::NotOpenForWrite;
  if (m_erased == erasing) return Status::Ok;
  // Asked before anything changes, so a refused return leaves the object erased as it was.
  if (!erasing && !mayReturn()) return Status::DuplicateRecordName;
  // Set before the hook, so an override of erased() already sees the new state. The object itself
  // stays in memory, and its id can still be opened with openErased.
  m_erased = erasing;
  ++g_changes;
  erased(erasing);
  return Status::Ok;
}

Status KyDbObject::adopt(KyDbObject& object) {
  // These are the two kinds that extensionDictionaryId and setField add with this object as owner.
  // Both must be accepted when a drawing is loaded; a container that owns other kinds has to
  // override this.
  return KyDbDictionary::cast(&object) || KyDbField::cast(&object) ? Status::Ok : Status::Refused;
}

Status KyDbObject::addReactorId(KyDbObjectId id) {
  if (isResident() && !m_isWritten) return Status::NotOpenForWrite;
  std::vector<KyDbObjectId>& reactors = extras().reactors;
  if (std::ranges::find(reactors, id) == reactors.end()) reactors.push_back(id);
  return Status::Ok;
}

const std::vector<KyDbObjectId>& KyDbObject::reactorIds() const {
  // Gives callers a reference that stays valid for objects without extras, and spares those the
  // allocation.
  static const std::vector<KyDbObjectId> none;
  return m_extras ? m_extras->reactors : none;
}

KyDbObjectId KyDbObject::extensionDictionaryId() const {
  // An erased dictionary counts as none, so the creating overload makes a new one and puts its id
  // in place of the old.
  const bool hasOne = m_extras && kydbPeek<KyDbDictionary>(m_extras->extensionDictionary);
  return hasOne ? m_extras->extensionDictionary : KyDbObjectId();
}

KyDbObjectId KyDbObject::extensionDictionaryId(bool createWhenMissing) {
  const KyDbObjectId known = std::as_const(*this).extensionDictionaryId();
  // An object outside a database never gets a dictionary, as there is nothing to add it to.
  if (!known.isNull() || !createWhenMissing || !isResident()) return known;
  auto dictionary = std::make_unique<KyDbDictionary>();
  // The dictionary is released only after addObject answered Ok; on failure the unique_ptr still
  // owns and deletes it.
  if (failed(database()->addObject(dictionary.get(), extras().extensionDictionary, m_id))) return KyDbObjectId();
  (void)dictionary.release()->close();  // just added, so it is open
  return m_extras->extensionDictionary;
}

// Extended data ------------------------------------------------------------------------------------------------------

namespace {

constexpr std::int16_t kApplicationName = 1001;

bool isApplicationName(const KyDbXDataItem& item) { return item.code == kApplicationName; }

// The end of the group that begins here.
KyDbXData::const_iterator groupEnd(KyDbXData::const_iterator group, KyDbXData::const_iterator end) {
  // The search starts behind the group's own name, which would otherwise end the group at once.
  // The group must therefore not be the end iterator.
  return std::find_if(std::next(group), end, isApplicationName);
}

const KyString* applicationOf(const KyDbXDataItem& item) {  // null for another item than a name
  return isApplicationName(item) ? std::get_if<KyString>(&item.value) : nullptr;
}

KyDbXData::const_iterator findGroup(const KyDbXData& data, const KyString& application) {
  return std::ranges::find_if(data, [&](const KyDbXDataItem& item) {
    const KyString* name = applicationOf(item);
    return name && name->equalsNoCase(application);
  });
}

// Each group takes the place of the one that its application had; a name alone only takes that away.
void replaceGroups(KyDbXData& all, const KyDbXData& data) {
  // The spans point into both inputs, so neither may change until the result is complete.
  std::vector<std::span<const KyDbXDataItem>> groups;
  std::unordered_map<KyString, std::size_t, KyStringNoCaseHash, KyStringNoCaseEqual> places;
  const auto take = [&](const KyDbXData& from) {
    for (auto group = from.begin(); group != from.end();) {
      const auto end = groupEnd(group, from.end());
      const KyString* name = applicationOf(*group);
      // An application keeps the place where it was first met, whatever the case of its name. With
      // A and B there and B and C coming in, the result is A, the new B, C. If one name comes
      // twice, the later group wins.
      const auto [place, isNew] = places.try_emplace(name ? *name : KyString(), groups.size());
      if (isNew) groups.emplace_back();
      // A name with nothing behind it leaves an empty span, which adds no items below: the old
      // group disappears, its name included.
      groups[place->second] = std::next(group) == end ? std::span<const KyDbXDataItem>() : std::span(group, end);
      group = end;
    }
  };
  take(all);
  take(data);
  KyDbXData result;
  for (const auto& group : groups) result.insert(result.end(), group.begin(), group.end());
  all = std::move(result);
}

}  // namespace

void KyDbXDataItem::visitFields(KyDbFields& fields) {
  // The code comes first because on reading it decides which type the value must have.
  const char* name = fields.groupCode(code);
  if (fields.isReading()) {
    // On reading, the variant must hold the right type before the visit below, which fills
    // whatever type it finds. 1004 is tested ahead of the range 1000 to 1005, which would make it
    // text.
    if (code == 1004)
      value = std::vector<std::uint8_t>();
    else if (code >= 1010 && code <= 1013)
      value = KyGePoint3d();
    else if (code >= 1040 && code <= 1042)
      value = 0.0;
    else if (code == 1070)
      value = std::int16_t{0};
    else if (code == 1071)
      value = std::int32_t{0};
    else if (code >= 1000 && code <= 1005)
      value = KyString();
    else
      fields.refuse(name);
  }
  std::visit([&](auto& held) { fields.field(name, held); }, value);
}

KyDbXData KyDbObject::extendedData(const KyString& application) const {
  if (!m_extras) return {};
  const KyDbXData& all = m_extras->xdata;
  if (application.isEmpty()) return all;
  auto group = findGroup(all, application);
  // The group comes with its opening 1001 item, so it can be handed to setExtendedData as it is.
  return group == all.end() ? KyDbXData() : KyDbXData(group, groupEnd(group, all.end()));
}

Status KyDbObject::setExtendedData(const KyDbXData& data) {
  if (isResident() && !m_isWritten) return Status::NotOpenForWrite;
  // Empty data changes nothing. To remove a group, pass its name alone.
  if (data.empty()) return Status::Ok;
  if (!isApplicationName(data.front())) return Status::InvalidInput;
  for (const KyDbXDataItem& item : data) {
    if (!isApplicationName(item)) continue;
    const KyString* name = std::get_if<KyString>(&item.value);
    if (!name) return Status::InvalidInput;
    // Without a database there is no table of applications to ask, so only the form of the data is
    // checked.
    if (!isResident()) continue;
    const auto* applications = kydbPeek<KyDbRegAppTable>(database()->symbolTableId(SymbolTable::RegApp));
    if (!applications || !applications->has(*name)) return Status::UnknownApplication;
  }
  // Reached only when every name has passed, so a refused call leaves the old groups whole.
  replaceGroups(extras().xdata, data);
  return Status::Ok;
}

// Fields -------------------------------------------------------------------------------------------------------------

bool KyDbObject::hasFields() const { return m_extras && m_extras->field.get(); }

Status KyDbObject::getField(const wchar_t* name, KyDbField*& field, OpenMode mode) const {
  field = nullptr;
  if (!hasFields() || KyString(name) != L"TEXT") return Status::NotApplicable;
  const KyDbPart& part = m_extras->field;
  // A resident field is opened in the mode asked for and must be closed. One still held by its
  // owner is handed out directly; close() on it does nothing and answers Ok, so callers can treat
  // both alike.
  if (!part.object) return kydbOpenObject(field, part.id, mode);
  field = KyDbField::cast(part.object.get());
  return Status::Ok;
}

Status KyDbObject::setField(const wchar_t* name, std::unique_ptr<KyDbField>& field) {
  if (!field) return Status::InvalidInput;
  if (KyString(name) != L"TEXT") return Status::NotApplicable;
  if (isResident() && !m_isWritten) return Status::NotOpenForWrite;
  KyDbPart part;
  if (isResident()) {
    // Until this succeeds the field stays with the caller, and the object keeps the field it had.
    if (Status status = database()->addObject(field.get(), part.id, m_id); failed(status)) return status;
    (void)field.release()->close();  // just added, so it is open
  } else {
    part.object = std::move(field);
  }
  extras().field = std::move(part);
  return Status::Ok;
}

void KyDbObject::visitFields(KyDbFields& fields) {
  const bool reading = fields.isReading();
  if (!m_extras && !reading) return;
  // On writing, the object says whether an entry exists; on reading, the stored data does. Extras
  // are thus allocated only for an entry that is there, and an erased dictionary or field is not
  // written.
  auto has = [&](const char* name, bool isThere) { return reading ? fields.present(name, false) : isThere; };
  if (has("reactors", m_extras && !m_extras->reactors.empty())) fields.list("reactors", extras().reactors);
  if (has("extendedData", m_extras && !m_extras->xdata.empty())) fields.list("extendedData", extras().xdata);
  if (has("extensionDictionary", m_extras && kydbPeek<KyDbDictionary>(m_extras->extensionDictionary)))
    fields.field("extensionDictionary", extras().extensionDictionary);
  if (has("field", hasFields())) fields.field("field", extras().field);
}
