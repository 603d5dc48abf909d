/*
 * Holds document properties in three maps, two keyed by numeric id for the standard sets and one
 * keyed by name for the rest. Reading fills the maps from a compound file's property sets; writing
 * lays the standard values over the sets already in the file, but builds the user-defined set
 * anew. The exchange with a drawing's summary info goes through the same maps: the shared texts
 * pass through getProperty and setProperty, which choose the map by name, while custom entries go
 * straight to and from the user-defined one.
 */
#include "v8/file/doc_properties.h"

#include <algorithm>

#include "platform/host/database/db_summary.h"
#include "platform/system/clock.h"

namespace {

// The standard properties, in the order of their ids.
constexpr std::uint32_t kFirstId = 2;
// The position gives the id, so an entry must not be moved or dropped: Title is 2, Author 4 and
// Security, at index 17, is 19.
constexpr std::wstring_view kSummaryNames[] = {
    L"Title",      L"Subject",        L"Author",        L"Keywords",    L"Comments",    L"Template",
    L"LastAuthor", L"RevisionNumber", L"TotalEditTime", L"LastPrinted", L"CreatedDate", L"LastSaveDate",
    L"PageCount",  L"WordCount",      L"CharCount",     L"Thumbnail",   L"AppName",     L"Security"};
// Numbered by position as well, again from 2: Category is 2 and Company, at index 13, is 15. The
// ids overlap those of the first set, which is why the two sets have separate maps.
constexpr std::wstring_view kDocSummaryNames[] = {L"Category",     L"PresentationTarget",
                                                  L"Bytes",        L"Lines",
                                                  L"Paragraphs",   L"Slides",
                                                  L"Notes",        L"HiddenSlides",
                                                  L"MMClips",      L"ScaleCrop",
                                                  L"HeadingPairs", L"TitlesofParts",
                                                  L"Manager",      L"Company",
                                                  L"LinksUpToDate"};
using Names = std::span<const std::wstring_view>;

// Ids begin at 2, so 0 is free to mean "not found" and callers can test the result as a condition.
// The comparison is exact: "title" is no standard name.
std::uint32_t idOf(const KyString& name, Names names) {  // 0: none of these
  const auto found = std::ranges::find(names, name.view());
  return found == names.end() ? 0 : kFirstId + static_cast<std::uint32_t>(found - names.begin());
}

// What a drawing says about itself too.
struct SharedText {
  const wchar_t* name;
  KyString (*get)(const KyDbSummaryInfo&);
  Status (*set)(KyDbSummaryInfo&, const KyString&);
};

// The lambdas capture nothing and so convert to plain function pointers; that lets the table below
// be constexpr.
template <auto Get, auto Set>
constexpr SharedText shared(const wchar_t* name) {
  return {name, [](const KyDbSummaryInfo& info) -> KyString { return (info.*Get)(); },
          [](KyDbSummaryInfo& info, const KyString& text) { return (info.*Set)(text); }};
}

using Info = KyDbSummaryInfo;
// Each name here must also stand in kSummaryNames, or setProperty would file the text as a
// user-defined property.
constexpr SharedText kSharedTexts[] = {
    shared<&Info::title, &Info::setTitle>(L"Title"),
    shared<&Info::subject, &Info::setSubject>(L"Subject"),
    shared<&Info::author, &Info::setAuthor>(L"Author"),
    shared<&Info::keywords, &Info::setKeywords>(L"Keywords"),
    shared<&Info::comments, &Info::setComments>(L"Comments"),
    shared<&Info::lastSavedBy, &Info::setLastSavedBy>(L"LastAuthor"),
    shared<&Info::revisionNumber, &Info::setRevisionNumber>(L"RevisionNumber"),
};

template <class Set>
void readSet(const IStorage& file, const ClassId& format, Names names, Set& values) {
  const std::optional<PropertySet> set = readPropertySet(file, format);
  if (!set) return;
  // For the 18 summary names this asks for ids 2 to 19. An id that the set lacks leaves the map as
  // it was, and ids beyond the range are not loaded.
  for (std::uint32_t id = kFirstId; id < kFirstId + names.size(); ++id) {
    if (const PropVariant* value = set->read(id)) values[id] = *value;
  }
}

template <class Set>
bool writeSet(IStorage& file, const ClassId& format, const Set& values) {
  // Starts from the set as the file has it, so that properties that the map does not hold survive
  // the write. Without such a set there is nothing to merge into, and the write fails.
  std::optional<PropertySet> set = readPropertySet(file, format);
  if (!set) return false;
  for (const auto& [id, value] : values) set->write(id, value);
  return writePropertySet(file, format, *set);
}

template <class Map>
const PropVariant* find(const Map& values, const typename Map::key_type& key) {
  const auto found = values.find(key);
  return found == values.end() ? nullptr : &found->second;
}

}  // namespace

void MsDocProperties::readFromFile(const IStorage& file) {
  readSet(file, kSummaryInformation, kSummaryNames, m_summary);
  readSet(file, kDocumentSummaryInformation, kDocSummaryNames, m_docSummary);
  if (const std::optional<PropertySet> set = readPropertySet(file, kUserDefinedProperties)) {
    for (const auto& [id, entry] : set->entries()) {
      // The name is the key here, so an entry without one cannot be kept; of two with the same
      // name the later one wins.
      if (!entry.name.isEmpty()) m_userDefined[entry.name] = entry.value;
    }
  }
}

bool MsDocProperties::writeToFile(IStorage& file) const {
  PropertySet userDefined;
  // User-defined ids are given out afresh in the order of the map, 2, 3, 4 and so on, whatever
  // they were when read. The value and its name must go under the same id, so the number moves on
  // only after both.
  std::uint32_t nextId = kFirstId;
  for (const auto& [name, value] : m_userDefined) {
    userDefined.write(nextId, value);
    userDefined.setName(nextId++, name);
  }
  // The first failure ends the chain, and the sets before it have been written to the storage by
  // then.
  return writeSet(file, kSummaryInformation, m_summary) && writeSet(file, kDocumentSummaryInformation, m_docSummary) &&
         writePropertySet(file, kUserDefinedProperties, userDefined);
}

// The pointer leads into the map, so a later setProperty of the same name changes what it points
// to. Null means that the property is not set.
const PropVariant* MsDocProperties::getProperty(const KyString& name) const {
  if (const std::uint32_t id = idOf(name, kSummaryNames)) return find(m_summary, id);
  if (const std::uint32_t id = idOf(name, kDocSummaryNames)) return find(m_docSummary, id);
  return find(m_userDefined, name);
}

void MsDocProperties::setProperty(const KyString& name, PropVariant value) {
  if (const std::uint32_t id = idOf(name, kSummaryNames)) {
    m_summary[id] = std::move(value);
  } else if (const std::uint32_t docId = idOf(name == L"Client" ? L"Category" : name, kDocSummaryNames)) {
    m_docSummary[docId] = std::move(value);
  } else {
    m_userDefined[name] = std::move(value);
  }
}

// Numbers become decimal text, and a flag is true only with all 16 bits set. A value of another
// type gives an empty text.
KyString MsDocProperties::getValueText(const PropVariant& value) {
  constexpr std::uint16_t kTrue = 0xFFFF;
  if (const auto* text = std::get_if<KyString>(&value.value)) return *text;
  if (const auto* number = std::get_if<std::int32_t>(&value.value)) return std::to_wstring(*number);
  if (const auto* flag = std::get_if<std::uint16_t>(&value.value)) return *flag == kTrue ? L"True" : L"False";
  return {};
}

Status MsDocProperties::applyToHostSummaryInfo(KyDbSummaryInfo& info) const {
  for (const SharedText& field : kSharedTexts) {
    const PropVariant* value = getProperty(field.name);
    const KyString* text = value ? std::get_if<KyString>(&value->value) : nullptr;
    // A property that is missing or is not text leaves the drawing's own value alone.
    if (!text) continue;
    if (Status status = field.set(info, *text); failed(status)) return status;
  }
  for (const auto& [name, value] : m_userDefined) {
    // A property that the drawing has already, perhaps from an earlier import of this file, keeps its value.
    const Status status = info.addCustom(name, getValueText(value));
    if (failed(status) && status != Status::DuplicateKey) return status;
  }
  return Status::Ok;
}

void MsDocProperties::fromHostSummaryInfo(const KyDbSummaryInfo& info) {
  // Empty texts are copied too, so they replace what the properties held before.
  for (const SharedText& field : kSharedTexts) setProperty(field.name, PropVariant::fromText(field.get(info)));
  if (!getProperty(L"Template")) setProperty(L"Template", PropVariant::fromText({}));
  const PropVariant now = PropVariant::fromFileTime(fileTimeNow());
  setProperty(L"CreatedDate", now);
  setProperty(L"LastSaveDate", now);
  KyString name, text;
  // Goes straight to the user-defined map: through setProperty, a custom entry called "Title"
  // would overwrite the standard title. The loop ends at the first index for which customAt fails.
  for (int i = 0; succeeded(info.customAt(i, name, text)); ++i) m_userDefined[name] = PropVariant::fromText(text);
}
