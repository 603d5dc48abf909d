// The tags of V7 elements, as the filer tells them.
#include "api/filer.h"
#include "v7/annotation/tag.h"
#include "v7/file/database.h"

namespace {

MsFilerTagValue valueOf(const MsV7Tag& tag) {
  switch (tag.getValueType()) {
    case MsTagType::Text:
      return tag.getValueText();
    case MsTagType::Integer:
      return tag.getIntegerValue();
    case MsTagType::Double:
      return tag.getDoubleValue();
    default:
      return std::monostate();
  }
}

// The columns keep the definitions' own ids as numbers, the same ids under which collectTagValues
// files the values.
CDgnTagSet describeTagSet(const MsV7TagSet& set, std::uint64_t id) {
  std::vector<CDgnColumn> columns;
  for (const MsV7TagDefinition& definition : set.getDefinitions())
    columns.emplace_back(definition.name, definition.id, 0);
  return {set.getName(), id, std::move(columns)};
}

}  // namespace

// Called from initialize, before any element is converted, so an element's tags are known even
// when they stand behind it in the file.
void MsFilerSession::collectTagValues(MsV7Database& file) {
  for (std::size_t i = 0; i < file.model().getElementCount(); ++i) {
    const MsV7Tag* tag = MsV7Tag::cast(file.model().getElementAt(i));
    if (!tag || tag->hasEntryListValue()) continue;
    // The missing levels of the map are created on the way. A second tag with the same target, set
    // and definition replaces the first.
    m_tagValues[tag->getTargetElementId()][tag->getSetId()][tag->getDefinitionId()] = valueOf(*tag);
  }
}

// The tag sets of a file become known as the walk meets elements with their tags. False: a tag names no set.
bool CDgnFiler::gatherTagSets(const MsV7Element& element) {
  std::uint32_t id = 0;
  // An element without an id cannot be the target of a tag, so there is nothing to gather and that
  // is no failure.
  if (element.getType() == v7::type::kTag || element.getLinkage7D2F(id) == MsV7IdState::None) return true;
  const auto values = m_session->tagValues().find(id);
  if (values == m_session->tagValues().end()) return true;
  const auto& open = static_cast<const MsV7Database&>(*file());
  for (const auto& [setId, tags] : values->second) {
    const MsV7TagSet* set = MsV7TagSet::cast(open.findElementById(static_cast<std::uint32_t>(setId)));
    if (!set) return false;
    // Sets are told apart by name: one already known is not described again when further elements
    // use it.
    if (!m_tagSets.find(set->getName())) m_tagSets.add(describeTagSet(*set, setId));
  }
  return true;
}
