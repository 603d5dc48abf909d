// Styles of texts, multilines and dimensions, and registered applications, as far as they reach into their file.
#include <cstring>

#include "platform/dgn/file/contents.h"

namespace {

// The four unit labels have numbers in a row, 1049 to 1052, so a range check finds them and the
// distance from the first one picks the unit.
constexpr DimStyleProp kDimName = 306, kPrimaryUnits = 1048, kFirstUnitLabel = 1049, kLastUnitLabel = 1052;
// Indexes into m_units, which holds the primary master and sub unit at 0 and 1 and the second pair
// at 2 and 3. Label 1050 is at distance 1 and belongs to m_units[2]; 1052 is at distance 3 and
// belongs to m_units[1].
constexpr std::size_t kUnitOfLabel[] = {0, 2, 3, 1};  // that of the primary sub unit comes last

// The style keeps a bare pointer to the file, so the file must outlive it. No table knows the
// style until Add().
template <class Style>
std::shared_ptr<Style> newStyle(const KyString& name, DgnFile& file) {
  auto style = std::make_shared<Style>();
  style->name = name;
  style->file = &file;
  return style;
}

// The table comes as a pointer to member, so one function serves the three kinds of style. It is
// looked up in the style's own file, which is why a missing file is refused before the first
// access, as is an empty name.
template <class Style>
DgnLibraryStatus addStyle(DgnStyleTable<Style> DgnFileContents::*table, Style& style) {
  if (!style.file || style.name.isEmpty()) return DgnLibraryStatus::Refused;
  style.file->contents().store(style.file->contents().*table, style);
  return DgnLibraryStatus::Ok;
}

// Copies the style over the active one of the table, so later changes to the style do not reach
// the settings. With a null file nothing is written, and the pointer itself decides the status.
template <class Style>
DgnLibraryStatus activate(DgnStyleTable<Style> DgnFileContents::*table, const Style& style, DgnFile* file) {
  if (file) (file->contents().*table).active = style;
  return refusedUnless(file);
}

// The key is an id or a name. The caller gets a copy and may change it; the table stays as it is
// until the style is added or replaced.
template <class Style, class Key>
std::shared_ptr<Style> copyFrom(const DgnStyleTable<Style>& table, const Key& key) {
  return table.copyOf(table.find(key));
}

// Above the numbers of all properties.
std::uint32_t templateFlagNumber(std::uint32_t kind, DimStyleProp number) { return (kind + 1) << 16 | number; }

}  // namespace

std::shared_ptr<DgnTextStyle> DgnTextStyle::Create(const KyString& name, DgnFile& file) {
  return newStyle<DgnTextStyle>(name, file);
}
std::shared_ptr<DgnTextStyle> DgnTextStyle::GetByID(DgnElementId id, DgnFile& file) {
  return copyFrom(file.contents().textStyles, id);
}
std::shared_ptr<DgnTextStyle> DgnTextStyle::GetByName(const KyString& name, DgnFile& file) {
  return copyFrom(file.contents().textStyles, name);
}
std::shared_ptr<DgnTextStyle> DgnTextStyle::GetSettings(DgnFile& file) {
  return std::make_shared<DgnTextStyle>(file.contents().textStyles.active);
}
DgnLibraryStatus DgnTextStyle::Add() { return addStyle(&DgnFileContents::textStyles, *this); }
// The active text style is kept twice, as an id in the settings block and as a copy in the table.
// Both are written here so that they agree.
DgnLibraryStatus DgnTextStyle::ReplaceSettings() const {
  constexpr std::size_t kActiveTextStyleAt = 504;  // in the settings block, 32 bits
  // The block has 32 bits for the id, so a larger one would be cut. A style fresh from Create()
  // has id 0, and then 0 is written.
  const auto active = static_cast<std::uint32_t>(GetID());
  if (file) std::memcpy(&file->contents().settings[kActiveTextStyleAt], &active, sizeof active);
  return activate(&DgnFileContents::textStyles, *this, file);
}
std::vector<std::shared_ptr<DgnTextStyle>> TextStyleCollection(DgnFile& file) {
  return file.contents().textStyles.copies();
}

std::shared_ptr<MultilineStyle> MultilineStyle::Create(const KyString& name, DgnFile& file) {
  return newStyle<MultilineStyle>(name, file);
}
std::shared_ptr<MultilineStyle> MultilineStyle::GetByID(DgnElementId id, DgnFile& file) {
  return copyFrom(file.contents().multilineStyles, id);
}
std::shared_ptr<MultilineStyle> MultilineStyle::GetSettings(DgnFile& file) {
  return std::make_shared<MultilineStyle>(file.contents().multilineStyles.active);
}
DgnLibraryStatus MultilineStyle::Add() { return addStyle(&DgnFileContents::multilineStyles, *this); }
DgnLibraryStatus MultilineStyle::ReplaceSettings() const {
  return activate(&DgnFileContents::multilineStyles, *this, file);
}
std::vector<std::shared_ptr<MultilineStyle>> MultilineStyleCollection(DgnFile& file) {
  return file.contents().multilineStyles.copies();
}

// An index beyond the count is taken down to it, which appends: with a count of 3, index 7 inserts
// at 3. A full style is refused and stays unchanged.
DgnLibraryStatus MultilineStyle::InsertProfile(const MultilineProfile& profile, std::uint32_t index) {
  if (profiles.size() >= kMaxProfiles) return DgnLibraryStatus::Refused;
  profiles.insert(profiles.begin() + std::min(index, GetProfileLineCount()), profile);
  return DgnLibraryStatus::Ok;
}

// Add() calls this as well, so the defaults set here are also what a newly added style starts with
// in the file.
std::shared_ptr<DimensionStyle> DimensionStyle::Create(const KyString& name, DgnFile& file) {
  std::shared_ptr<DimensionStyle> style = newStyle<DimensionStyle>(name, file);
  for (const DimStyleProp textSize : {809, 826}) style->SetDoubleProp(2500.0, textSize);
  for (const DimStyleProp scale : {304, 507, 832}) style->SetDoubleProp(1.0, scale);
  // The units of a default ModelInfo go in twice, as the primary and as the second pair, in the
  // order that GetUnitsProp() and kUnitOfLabel count on.
  const ModelInfo metric;
  style->m_units = {metric.masterUnit, metric.subUnit, metric.masterUnit, metric.subUnit};
  return style;
}
std::shared_ptr<DimensionStyle> DimensionStyle::GetByID(DgnElementId id, DgnFile& file) {
  return copyFrom(file.contents().dimensionStyles, id);
}
std::shared_ptr<DimensionStyle> DimensionStyle::GetSettings(DgnFile& file) {
  return std::make_shared<DimensionStyle>(file.contents().dimensionStyles.active);
}
// The file is a parameter here, so the style's own file pointer has no say in where the settings
// go.
DgnLibraryStatus DimensionStyle::ReplaceSettings(const DimensionStyle& style, DgnFile& file) {
  return activate(&DgnFileContents::dimensionStyles, style, &file);
}
std::vector<std::shared_ptr<DimensionStyle>> DimStyleCollection(DgnFile& file) {
  return file.contents().dimensionStyles.copies();
}

// Stores a fresh style that shares just the name with this one. The values set on this style get
// into the file with Replace(), which has to come after.
DgnLibraryStatus DimensionStyle::Add() {
  if (!file) return DgnLibraryStatus::Refused;
  const std::shared_ptr<DimensionStyle> fresh = Create(name, *file);
  const DgnLibraryStatus status = addStyle(&DgnFileContents::dimensionStyles, *fresh);
  // Replace() finds the stored style by this id.
  id = fresh->id;
  return status;
}

// Overwrites the stored style of the same id. Without a file, or with an id that the table does
// not hold, nothing is written and the call is refused.
DgnLibraryStatus DimensionStyle::Replace() const {
  DimensionStyle* stored = file ? file->contents().dimensionStyles.find(id) : nullptr;
  if (stored) *stored = *this;
  return refusedUnless(stored);
}

// Strings come from three places: the labels from the units, the name from its own field and the
// others from m_strings. Number 1052 reads m_units[1].label.
KyString DimensionStyle::GetStringProp(DimStyleProp number) const {
  if (number >= kFirstUnitLabel && number <= kLastUnitLabel)
    return m_units[kUnitOfLabel[number - kFirstUnitLabel]].label;
  return number == kDimName ? name : m_strings.get(number);
}

// The number of the name is passed over without a word, so the name stays as it is.
void DimensionStyle::SetStringProp(const KyString& value, DimStyleProp number) {
  if (number >= kFirstUnitLabel && number <= kLastUnitLabel) {
    m_units[kUnitOfLabel[number - kFirstUnitLabel]].label = value;
  } else if (number != kDimName) {
    m_strings.set(number, value);
  }
}

std::shared_ptr<DgnTextStyle> DimensionStyle::GetTextStyleProp() const {
  return m_textStyle ? std::make_shared<DgnTextStyle>(*m_textStyle) : nullptr;
}

// A number other than kPrimaryUnits reads the second pair.
void DimensionStyle::GetUnitsProp(UnitDefinition& master, UnitDefinition& sub, DimStyleProp number) const {
  const std::size_t first = number == kPrimaryUnits ? 0 : 2;
  master = m_units[first];
  sub = m_units[first + 1];
}

// The labels are part of the units, so this replaces them too; a label of its own has to be set
// with SetStringProp() afterwards.
void DimensionStyle::SetUnitsProp(const UnitDefinition& master, const UnitDefinition& sub, DimStyleProp number) {
  const std::size_t first = number == kPrimaryUnits ? 0 : 2;
  m_units[first] = master;
  m_units[first + 1] = sub;
}

// Template flags share m_integers with the plain properties. The kind plus one goes above the
// lower 16 bits: kind 0 with number 1048 is kept under 65536 + 1048 = 66584, and so does not meet
// the plain 1048.
std::uint16_t DimensionStyle::GetTemplateFlagProp(std::uint32_t kind, DimStyleProp number) const {
  return static_cast<std::uint16_t>(m_integers.get(templateFlagNumber(kind, number)));
}

void DimensionStyle::SetTemplateFlagProp(std::uint16_t value, std::uint32_t kind, DimStyleProp number) {
  m_integers.set(templateFlagNumber(kind, number), value);
}

// Reads the table of the file, so names that still wait in m_added are not among the records.
DgnRecordTable<RegisteredApp>::Records::const_iterator RegisteredAppCollection::begin() const {
  return m_file->contents().applications.all().begin();
}
DgnRecordTable<RegisteredApp>::Records::const_iterator RegisteredAppCollection::end() const {
  return m_file->contents().applications.all().end();
}

const RegisteredApp* RegisteredAppCollection::FindByName(const KyString& name) const {
  return m_file->contents().applications.find(name);
}

// The waiting names are moved out first, so a second call does not go through them again. Each is
// looked up right before it is added: of a name that waits twice, the second finds the record of
// the first and takes no new id.
DgnLibraryStatus RegisteredAppCollection::WriteToFile() {
  for (const KyString& name : std::exchange(m_added, {})) {
    if (!FindByName(name)) m_file->contents().applications.add({m_file->contents().newId(), name});
  }
  return DgnLibraryStatus::Ok;
}
