#include "platform/dgn/element/tags.h"

#include "platform/dgn/base/archive.h"
#include "platform/dgn/element/bodies.h"
#include "platform/dgn/file/contents.h"
#include "platform/dgn/text/text_body.h"
#include "platform/system/code_pages.h"

namespace {

struct TagSetBody final : DgnElementBody {
  static constexpr DgnBodyKind kKind = DgnBodyKind::TagSet;
  KyString name;
  std::vector<DgnTagDefinition> definitions;

  DgnBodyKind kind() const override { return kKind; }
  void archive(DgnArchive& io) override { io(name, definitions); }

  const DgnTagDefinition* find(const KyString& definitionName) const {
    if (m_places.size() < definitions.size()) {
      for (std::size_t i = 0; i < definitions.size(); ++i) m_places.emplace(definitions[i].name, i);
    }
    const auto place = m_places.find(definitionName);
    return place == m_places.end() ? nullptr : &definitions[place->second];
  }

 private:
  mutable std::unordered_map<KyString, std::size_t> m_places;  // of the first definition of each name
};

struct TagBody final : DgnTextBody {
  static constexpr DgnBodyKind kKind = DgnBodyKind::Tag;
  DgnElementId setId = 0;
  DgnElementId targetId = 0;
  DgnTagDefinition definition;  // with the tag's own value

  DgnBodyKind kind() const override { return kKind; }
  void archive(DgnArchive& io) override { io(block, setId, targetId, definition); }
};

KyString shownValue(const DgnTagValue& value) {
  switch (value.type) {
    case DgnTagValue::kShort:
    case DgnTagValue::kInteger:
      return KyString().format(L"%d", value.integer);
    case DgnTagValue::kDouble:
      return KyString().format(L"%f", value.real);
    default:
      return bytesToWide(value.text, kVersion8Page);
  }
}

DgnLibraryStatus appendTargetLinkage(EditElementHandle& tag, DgnElementId target) {
  constexpr std::uint16_t kHead = 0x1009, kDependencies = 0x56D0;
  std::array<std::uint16_t, 4> start{10000, 7, 0, 1};  // application, kind, flags, number of roots
  Bytes body;
  DgnArchive{body}(start, target);
  return tag.AppendElementLinkage(kHead, kDependencies, body);
}

}  // namespace

std::unique_ptr<DgnElementBody> makeTagBody() { return std::make_unique<TagBody>(); }
std::unique_ptr<DgnElementBody> makeTagSetBody() { return std::make_unique<TagSetBody>(); }

const KyString* tagSetName(const ElementRefBase& element) {
  const TagSetBody* body = bodyOf<TagSetBody>(&element);
  return body ? &body->name : nullptr;
}

DgnLibraryStatus TagSetHandler::Create(EditElementHandle& out, std::span<const DgnTagDefinition> definitions,
                                       const KyString& setName, DgnFile& file) {
  auto body = std::make_unique<TagSetBody>();
  body->name = setName;
  body->definitions.assign(definitions.begin(), definitions.end());
  std::uint16_t id = 0;
  for (DgnTagDefinition& definition : body->definitions) definition.id = ++id;
  const DgnLibraryStatus status =
      createDgnElement(out, dgnelement::kTagSet, std::move(body), false, &file.GetDictionaryModel());
  if (succeeded(status)) out.GetElementDataP()->flags &= ~DgnElementData::kGraphic;
  return status;
}

ElementHandle TagSetHandler::GetByName(const KyString& setName, DgnFile& file) {
  const auto found = file.contents().tagSets.find(setName);
  return found == file.contents().tagSets.end() ? ElementHandle() : ElementHandle(found->second, found->second->model);
}

DgnLibraryStatus TagSetHandler::ExtractTagDefs(const ElementHandle& handle,
                                               std::vector<DgnTagDefinition>& definitions) {
  const TagSetBody* body = bodyOf<TagSetBody>(handle);
  if (body) definitions = body->definitions;
  return refusedUnless(body);
}

DgnLibraryStatus TagSetHandler::GetSetName(const ElementHandle& handle, KyString& name) {
  const TagSetBody* body = bodyOf<TagSetBody>(handle);
  if (body) name = body->name;
  return refusedUnless(body);
}

std::optional<ITagCreateData> ITagCreateData::Create(const KyString& definitionName, const KyString& setName,
                                                     const DgnTextStyle& style, DgnFile& file) {
  const ElementHandle set = TagSetHandler::GetByName(setName, file);
  const TagSetBody* body = bodyOf<TagSetBody>(set);
  if (!body) return std::nullopt;
  const DgnTagDefinition* definition = body->find(definitionName);
  if (!definition) return std::nullopt;
  ITagCreateData data;
  data.m_setId = set.GetElementId();
  data.m_definition = *definition;
  data.m_style = style;
  return data;
}

DgnLibraryStatus TagElementHandler::Create(EditElementHandle& out, const ITagCreateData& data, DgnModelRef* model,
                                           bool is3d, const KyGePoint3d& point, const rotMatrix& matrix,
                                           const ElementHandle* target) {
  out = {};
  if (!model || (target && !target->GetElementRef())) return DgnLibraryStatus::Refused;
  auto body = std::make_unique<TagBody>();
  body->setId = data.m_setId;
  body->targetId = target ? target->GetElementId() : 0;
  body->definition = data.m_definition;
  body->block = *TextBlock::Create(data.m_style, model);
  body->block.origin = target ? GetTransformOrigin(*target) + point.toVector() : point;
  body->block.orientation = matrix;
  body->block.AppendText(shownValue(data.m_definition.value));

  DgnLibraryStatus status = createDgnElement(out, dgnelement::kTag, std::move(body), is3d, model);
  if (succeeded(status) && !data.m_visible) out.GetElementDataP()->display.properties |= DgnDisplayHeader::kInvisible;
  if (succeeded(status) && target) status = appendTargetLinkage(out, target->GetElementId());
  if (failed(status)) out = {};
  return status;
}

DgnLibraryStatus TagElementHandler::Extract(const ElementHandle& handle, DgnTagSpec& spec) {
  const TagBody* body = bodyOf<TagBody>(handle);
  if (!body) return DgnLibraryStatus::Refused;
  const TagSetBody* set = bodyOf<TagSetBody>(ElementHandle(body->setId, handle.GetDgnModelP()));
  spec = {set ? set->name : KyString(), body->definition.name};
  return DgnLibraryStatus::Ok;
}

DgnLibraryStatus TagElementHandler::Extract(const ElementHandle& handle, DgnTagDefinition& definition) {
  const TagBody* body = bodyOf<TagBody>(handle);
  if (body) definition = body->definition;
  return refusedUnless(body);
}

DgnElementId TagElementHandler::GetSetDefinitionID(const ElementHandle& handle) {
  const TagBody* body = bodyOf<TagBody>(handle);
  return body ? body->setId : 0;
}

bool TagElementHandler::GetTargetElement(const ElementHandle& handle, ElementHandle& target) {
  const TagBody* body = bodyOf<TagBody>(handle);
  target = body && body->targetId ? ElementHandle(body->targetId, handle.GetDgnModelP()) : ElementHandle();
  return target.IsValid();
}
