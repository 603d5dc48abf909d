// Tags in a file: a value, and a text block that shows it.
#include "v8/cells/tag.h"

#include "common/blocks/attributes.h"
#include "common/drawing/host_xdata.h"
#include "core/session/first_failure.h"
#include "core/values/byte_stream.h"
#include "core/values/v7_numbers.h"
#include "platform/dgn/element/tags.h"
#include "platform/dgn/file/dgn_file.h"
#include "platform/dgn/file/model.h"
#include "platform/host/annotation/db_attribute.h"
#include "platform/system/code_pages.h"
#include "v8/element/dependency.h"
#include "v8/element/xdata.h"
#include "v8/file/database.h"
#include "v8/tables/reg_app.h"
#include "v8/text/font.h"
#include "v8/text/style_conversion.h"
#include "v8/text/text_node.h"

namespace {

// The name under which keepDefinitionFlags files its record and restoreDefinitionFlags looks for
// it.
constexpr wchar_t kDefinitionMark[] = L"AttributeDefinition";
constexpr std::uint16_t kTargetDependency = 7;  // the value of the generic dependency that names the target
constexpr double kUnderlineOffset = 0.25;       // of the height

struct TagsWithoutTarget : std::vector<std::pair<EditElementHandle, std::uint64_t>> {};  // and what they hang on

}  // namespace

std::uint64_t findOwnApplicationId(const MsDatabase& file) {
  const MsRegAppTable* applications = file.getRegAppHeader();
  // Zero stands both for a missing table and for an application that is not registered in it.
  return applications ? applications->findElementIdByName(kDgnApplication) : 0;
}

bool opensOwnXData(const MsXDataValue& item, const MsDatabase& file) {
  const auto* id = std::get_if<std::uint64_t>(&item.value);
  // The test against zero matters: findOwnApplicationId returns zero when the application is
  // missing, and an item with id zero would then pass for our own.
  return item.code == xdatacode::kApplication && id && *id != 0 && *id == findOwnApplicationId(file);
}

void MsTag::getRange() {
  // An estimate that gives each letter the full width of the look. Four letters of width 2 and
  // height 3 take 8 by 3 along a line; down a column they take 2 by 12, and the box goes down from
  // the origin, hence the minus sign.
  const auto letters = static_cast<double>(getDisplayText().length());
  const KyGeVector3d along = m_place.along() * (m_look.isVertical ? m_look.width : m_look.width * letters);
  const KyGeVector3d up = m_place.up() * (m_look.isVertical ? -m_look.height * letters : m_look.height);
  const KyGePoint3d& origin = m_place.origin;
  const KyGePoint3d corners[] = {origin, origin + along, origin + up, origin + along + up};
  setRange(MsElementRange::around(corners));
}

// What the translation itself keeps of a tag under that name, from the name on; empty without it.
std::span<const MsXDataValue> MsTag::findOwnXData(const KyString& name) const {
  const MsDatabase* file = currentV8Database();
  const std::span<const MsXDataValue> items = getXDataItems();
  // Looks for an application item directly followed by the name. The bound i + 1 keeps the second
  // access inside the list, and the result starts at the name, so the first kept value has index
  // 1.
  for (std::size_t i = 0; file && i + 1 < items.size(); ++i) {
    const auto* text = items[i + 1].code == xdatacode::kText ? std::get_if<KyString>(&items[i + 1].value) : nullptr;
    if (text && *text == name && opensOwnXData(items[i], *file)) return items.subspan(i + 1);
  }
  return {};
}

bool MsTag::hasMapXDataMarker() const { return !findOwnXData(L"MapXData").empty(); }

// ---- What only an attribute definition knows. Most of them need no record: a reader takes them for constant or not by
// the looks of their tag.

void MsTag::keepDefinitionFlags(const KyDbAttributeDefinition& definition, bool seemsConstant) {
  const MsDatabase* file = currentV8Database();
  const std::uint64_t application = file ? findOwnApplicationId(*file) : 0;
  // The order of the four flags must stay the same as in restoreDefinitionFlags, which unpacks
  // them by position.
  const std::uint16_t flags = packBits16(1, definition.isInvisible(), 1, definition.isConstant(), 1,
                                         definition.isPreset(), 1, definition.isVerifiable());
  // Plain means visible, neither preset nor verifiable, and constant exactly when the tag seems
  // so. A definition that is constant although its tag does not seem so gets a record; one that is
  // constant and seems so gets none.
  const bool isPlain = flags == packBits16(1, false, 1, seemsConstant);
  if (isPlain || application == 0) return;
  // findOwnXData relies on this sequence: the application, the name right after it, then the
  // value.
  addXDataItem({xdatacode::kApplication, application});
  addXDataItem({xdatacode::kText, KyString(kDefinitionMark)});
  addXDataItem({xdatacode::kShort, static_cast<std::int16_t>(flags)});
}

Status MsTag::restoreDefinitionFlags(KyDbAttributeDefinition& definition, bool seemsConstant) const {
  // The same values that keepDefinitionFlags takes for plain, so a missing record, or one without
  // a short in second place, restores a plain definition.
  bool invisible = false, constant = seemsConstant, preset = false, verifiable = false;
  const std::span<const MsXDataValue> kept = findOwnXData(kDefinitionMark);
  if (const auto* flags = kept.size() > 1 ? std::get_if<std::int16_t>(&kept[1].value) : nullptr) {
    unpackBits16(static_cast<std::uint16_t>(*flags), 1, &invisible, 1, &constant, 1, &preset, 1, &verifiable);
  }
  // A refused flag does not keep the others from being set; the first failure is returned.
  FirstFailure result;
  result.add(definition.setInvisible(invisible));
  result.add(definition.setConstant(constant));
  result.add(definition.setPreset(preset));
  result.add(definition.setVerifiable(verifiable));
  return result.status();
}

// ---- Reading.

Status MsTag::fromElement(const ElementHandle& handle) {
  if (!handle.IsValid()) return Status::MissingObject;
  if (Status status = MsGrElement::fromElement(handle); failed(status)) return status;
  DgnFile* file = handle.GetDgnFileP();
  if (!file) return Status::FileNotFound;
  // Tested before Extract, so that an element of another kind is told apart from a tag that cannot
  // be read.
  if (!handlerAs<TagElementHandler>(handle)) return Status::WrongObjectType;
  DgnTagDefinition definition;
  if (failed(TagElementHandler::Extract(handle, definition))) return Status::InvalidInput;
  m_definition.id = definition.id;
  m_definition.name = definition.name;
  m_definition.prompt = definition.prompt;
  // The text value is not taken here: readTextBlock collects it from the letters, and only for
  // tags of type text.
  m_definition.type = definition.value.type;
  m_definition.defaultInteger = definition.value.integer;  // their text has lost digits
  m_definition.defaultDouble = definition.value.real;
  m_setId = TagElementHandler::GetSetDefinitionID(handle);
  // Without a target that the library can find, m_targetId keeps the value it has.
  if (ElementHandle target; TagElementHandler::GetTargetElement(handle, target)) m_targetId = target.GetElementId();

  const std::vector<DgnTextPartId> parts = ITextQuery::GetTextPartIds(handle);
  const std::shared_ptr<TextBlock> block = parts.empty() ? nullptr : ITextQuery::GetTextPart(handle, parts.front());
  if (!block) return Status::InvalidInput;
  readTextBlock(*block, *file);
  return Status::Ok;
}

// A tag has one look, that of its last run; an empty one has the look that a run would get.
void MsTag::readTextBlock(const TextBlock& block, DgnFile& file) {
  m_place.origin = block.GetUserOrigin();
  m_place.setOrientationFromMatrix(block.GetOrientation());
  const TextBlockProperties& properties = block.GetProperties();
  m_look.isVertical = properties.IsVertical();
  m_look.isBackwards = properties.IsBackwards();
  m_look.isUpsideDown = properties.IsUpsideDown();
  m_look.dgnStyleId = properties.GetTextStyleId();
  // Holds for a block without paragraphs. With paragraphs the loop overwrites it each time, so the
  // last one decides.
  m_look.justification = block.GetParagraphPropertiesForAdd().GetJustification();
  const RunProperties* look = &block.GetRunPropertiesForAdd();
  KyString value;
  for (const DgnTextParagraph& paragraph : ParagraphRange(block)) {
    m_look.justification = paragraph.GetProperties().GetJustification();
    for (const DgnTextRun& run : paragraph.runs) {
      // Leaves the loop over the runs, not the one over the paragraphs: letters of a following
      // paragraph are still added, with nothing between them.
      if (run.as<ParagraphBreak>() || run.as<Tab>() || run.as<LineBreak>()) break;
      // Set for runs without letters too, as the look does not depend on what a run holds.
      look = &run.GetProperties();
      if (const auto* letters = run.as<CharStream>()) {
        value += MsTextNode::mapFractionChar(letters->GetString(), look->GetFont());
      }
    }
  }
  readRunProperties(*look, file);
  // Tags with numbers keep what fromElement took from the value; the letters that show them are
  // dropped.
  if (m_definition.type == MsTagDefinition::Text) m_definition.defaultText = std::move(value);
}

void MsTag::readRunProperties(const RunProperties& run, DgnFile& file) {
  m_look.width = run.GetFontSize().x;
  m_look.height = run.GetFontSize().y;
  m_look.slant = run.GetCustomSlantAngle();
  m_look.isBold = run.IsBold();
  m_look.isItalic = run.IsItalic();
  m_look.isUnderlined = run.IsUnderlined();
  m_look.isOverlined = run.IsOverlined();
  // A run without a colour of its own leaves the one that the tag has.
  if (run.HasColor()) setColor(run.GetColor());
  if (std::uint32_t font; findDgnFontNumber(file, run.GetFont(), font)) m_look.font = font;
  // Comes second, so a big font that is found replaces the ordinary font. When neither is found,
  // m_look.font stays as it was.
  if (std::uint32_t font; run.GetBigFontCP() && findDgnFontNumber(file, *run.GetBigFontCP(), font)) m_look.font = font;
}

Status MsTag::readExtraData(MsByteStream& stream, std::uint16_t linkageId) {
  // Other linkages go to the base class. A dependency is read here, since it can name the target.
  if (linkageId != dgnlinkage::kDependency) return MsGrElement::readExtraData(stream, linkageId);
  std::uint16_t application = 0, value = 0;
  if (failed(stream.readUInt16(application)) || failed(stream.readUInt16(value))) return Status::Ok;  // names nothing
  stream.skip(4);
  // Takes only a root stored under the value that finishTagTargets writes. Other dependencies are
  // passed over without a failure.
  if (application == dependencyapp::kGeneric && value == kTargetDependency) (void)stream.readUInt64(m_dependencyRootId);
  // Only for a component, and only as a substitute: a target that is known already is kept.
  if (m_targetId == 0 && isComponent()) m_targetId = m_dependencyRootId;
  return Status::Ok;
}

// ---- Writing.

// With the size of the tag. Down a column the height of the letters counts across it.
std::shared_ptr<DgnTextStyle> MsTag::findDgnTextStyle(DgnFile& file) const {
  // The tag's own style comes first, and the settings of the file stand in when there is none or
  // it is not found.
  std::shared_ptr<DgnTextStyle> style = m_look.style ? ::findDgnTextStyle(m_look.style, file) : nullptr;
  if (!style) style = DgnTextStyle::GetSettings(file);
  // A tag of width 2 and height 3 gives a style of 2 by 3 along a line, and of 3 by 2 down a
  // column.
  style->SetDouble(TextStyleProperty::Width, m_look.isVertical ? m_look.height : m_look.width);
  style->SetDouble(TextStyleProperty::Height, m_look.isVertical ? m_look.width : m_look.height);
  return style;
}

// The text of an attribute, whose definition takes numbers, unless the number would show otherwise.
MsTagDefinition MsTag::valueAs(std::uint16_t type) const {
  // Changes only a copy; the tag keeps its text.
  MsTagDefinition value = m_definition;
  if (value.type != MsTagDefinition::Text) return value;
  value.type = type;
  value.setValue(m_definition.defaultText);
  // The number counts only if it shows exactly the same letters. If the attribute reads 012 and
  // the number would show as 12, the text is returned as it is.
  return value.showValue() == m_definition.defaultText ? value : m_definition;
}

Status MsTag::createElement(EditElementHandle& handle, DgnModelRef& model) {
  DgnFile* dgnFile = model.GetDgnFileP();
  if (!dgnFile) return Status::InvalidInput;
  MsDatabase* file = currentV8Database();
  MsElement* found = file ? file->findElement(m_setId) : nullptr;
  if (!found) return Status::MissingObject;
  // The cast below is unchecked, so the type has to be tested first.
  if (found->getType() != dgntype::kStoreHeader) return Status::WrongObjectType;
  auto& set = static_cast<MsDgnStoreHeader&>(*found);
  const MsTagDefinition* definition = set.getTagDefinition(m_definition.id);
  if (!definition) return Status::DgnLibraryFailed;
  // An id of zero means that the set has not been written yet. It goes into the dictionary model
  // before the tag that belongs to it is made.
  if (set.getDgnElementId() == 0) {
    if (Status status = set.addToModel(dgnFile->GetDictionaryModel()); failed(status)) return status;
  }
  const bool isText = m_definition.type == MsTagDefinition::Text;
  KyString& text = m_definition.defaultText;
  // Changes the member itself, so writeTextBlock later appends the same blank.
  if (isText && text.isEmpty() && !definition->defaultText.isEmpty()) text = L" ";  // or the default would show

  auto data = ITagCreateData::Create(definition->name, set.getSetName(), *findDgnTextStyle(*dgnFile), *dgnFile);
  if (!data) return Status::DgnLibraryFailed;
  // The number type of the set's definition is tried here, because a tag that came from an
  // attribute has only text.
  const MsTagDefinition value = valueAs(definition->type);
  data->SetAttributeValue(
      {value.type, wideToBytes(text.view(), kVersion8Page), value.defaultInteger, value.defaultDouble});

  // A target is known only once it is in the file. Without one the tag stands by itself, at the same place.
  const ElementHandle target(file->findMappedId(m_targetId), &model);
  KyGePoint3d point = m_place.origin;
  // With a target the library gets an offset instead of a place. A tag at (110, 60, 0) whose
  // target has its origin at (100, 50, 0) is given (10, 10, 0), unless m_offset holds a value,
  // which then counts.
  if (target.IsValid()) point = KyGePoint3d() + m_offset.value_or(point - DisplayHandler::GetTransformOrigin(target));
  const rotMatrix axes = rotMatrix::FromColumns(m_place.along(), m_place.up(), m_place.normal());
  // Has to come before Create, which is given is3d().
  if (model.Is3d()) set3d(true);
  const DgnLibraryStatus status =
      TagElementHandler::Create(handle, *data, &model, is3d(), point, axes, target.IsValid() ? &target : nullptr);
  if (failed(status)) return Status::DgnLibraryFailed;
  if (m_targetId != 0 && !target.IsValid()) {
    // The element exists already, so finishTagTargets can add the dependency once the target has
    // an id in the file.
    file->conversionData<TagsWithoutTarget>().emplace_back(handle, m_targetId);
  }
  return Status::Ok;
}

Status finishTagTargets(MsDatabase& file) {
  // The list is taken out of the file first, so a second call finds it empty.
  for (auto& [tag, targetId] : std::exchange(file.conversionData<TagsWithoutTarget>(), {})) {
    const std::uint64_t written = file.findMappedId(targetId);
    // A target that was never written costs only the link; its tag stays as it stands.
    if (written == 0) continue;
    MsAttrDependencyMgr dependency;
    (void)dependency.addGenericRoot(MsAttrDepGenericEntrySigleId{written}, kTargetDependency);  // the first is taken
    if (Status status = dependency.writeAll(tag); failed(status)) return status;
  }
  return Status::Ok;
}

Status MsTag::toElement(EditElementHandle& handle) {
  const Status status = MsGrElement::toElement(handle);
  // The block is replaced after the base class has made the element, as it needs the one that the
  // library put in. Tags with numbers keep the library's block.
  return failed(status) || m_definition.type != MsTagDefinition::Text ? status : writeTextBlock(handle);
}

// The one that the library made has only the look of the style.
Status MsTag::writeTextBlock(EditElementHandle& handle) const {
  const MsDatabase* file = currentV8Database();
  if (!file || !file->getFontHeader() || !handle.GetDgnFileP()) return Status::MissingObject;
  const std::vector<DgnTextPartId> parts = ITextQuery::GetTextPartIds(handle);
  const std::shared_ptr<TextBlock> old = parts.empty() ? nullptr : ITextQuery::GetTextPart(handle, parts.front());
  // There must be a block to replace: its id is used at the end, and its place below.
  if (!old) return Status::WrongObjectType;
  const std::shared_ptr<DgnTextStyle> style = findDgnTextStyle(*handle.GetDgnFileP());
  const std::shared_ptr<TextBlock> block = TextBlock::Create(*style, handle.GetDgnModelP());
  if (!block) return Status::DgnLibraryFailed;

  TextBlockProperties properties = TextBlockProperties::Create(*style);
  properties.SetIsVertical(m_look.isVertical);
  properties.SetIsBackwards(m_look.isBackwards);
  properties.SetIsUpsideDown(m_look.isUpsideDown);
  properties.SetDocumentWidth(m_look.width);
  block->SetProperties(properties);
  // The place is taken from the library's block and not from m_place, since createElement may have
  // placed the tag by its offset from the target.
  block->SetUserOrigin(old->GetUserOrigin());
  block->SetOrientation(old->GetOrientation());
  ParagraphProperties paragraph = ParagraphProperties::Create(*style);
  paragraph.SetJustification(m_look.justification);
  // Set before AppendText, like the run properties below, because new text takes the properties
  // that the block holds for additions.
  block->SetParagraphPropertiesForAdd(paragraph);

  RunProperties run = block->GetRunPropertiesForAdd();  // has the size
  // When the number leads to no font, the run keeps the one that came from the style.
  if (const DgnFont* font = file->getFontHeader()->findDgnFont(m_look.font)) run.SetFont(*font);
  run.SetIsBold(m_look.isBold);
  run.SetIsItalic(m_look.isItalic);
  run.SetCustomSlantAngle(m_look.slant);
  run.SetIsUnderlined(m_look.isUnderlined);
  // Follows the height of the letters: a height of 4 puts the line at an offset of 1. Without an
  // underline the offset is zero.
  run.SetUnderlineOffset(m_look.isUnderlined ? kUnderlineOffset * m_look.height : 0.0);
  run.SetIsOverlined(m_look.isOverlined);
  block->SetRunPropertiesForAdd(run);
  block->AppendText(m_definition.defaultText);
  return failed(ITextEdit::ReplaceTextPart(handle, parts.front(), *block)) ? Status::DgnLibraryFailed : Status::Ok;
}

// Only what the translation itself keeps: that it is object data of a map, or what its attribute definition was.
Status MsTag::writeExtraData(EditElementHandle& handle) {
  // Either mark is enough, and the extra data is then written by MsElement, past MsGrElement. A
  // tag without a mark writes none and succeeds.
  const bool hasMark = hasMapXDataMarker() || !findOwnXData(kDefinitionMark).empty();
  return hasMark ? MsElement::writeExtraData(handle) : Status::Ok;
}
