/*
 * Translates fields that show file properties between the text runs of a design file and the field
 * codes of a drawing. Reading gives a record with the property's name and the format settings that
 * apply to it. Writing parses the drawing's code, looks up its variable and switches in the field
 * map of the running conversion, and appends the matching field to the block. Both directions rely
 * on the order of kProperties.
 */
#include "v8/text/field.h"

#include "platform/dgn/text/text_block.h"
#include "v8/text/field_map.h"

namespace {

// By the library's number, from 1.
constexpr std::wstring_view kProperties[] = {L"Author",     L"FileName", L"FileSize",
                                             L"CreateDate", L"PlotDate", L"SaveDate"};
constexpr std::uint8_t kCapitals = 1;  // the one case that both sides mean alike

}  // namespace

std::shared_ptr<const MsFieldRecord> readDgnFieldRun(const DgnTextRun& run) {
  const DgnTextField* field = FieldReaderV0::GetFieldProperty(run);
  // The library counts from 1, so 2 is FileName at index 1. Without the lower bound, 0 would index
  // before the array.
  if (!field || field->property < 1 || field->property > std::size(kProperties)) return nullptr;
  auto record = std::make_shared<MsFieldRecord>();
  record->property = KyString(kProperties[field->property - 1]);
  MsFieldFormat& format = record->format;
  // Cases other than capitals are left at 0, and a file size takes no case.
  if (field->textCase == kCapitals && field->property != DgnTextField::kFileSize) format.stringCase = kCapitals;
  if (field->property == DgnTextField::kFileName) {
    format.hasFileNameFormat = true;
    format.withFolder = field->fileNameParts[0];
    format.withExtension = field->fileNameParts[2];
  } else if (field->property == DgnTextField::kFileSize) {
    format.fileSizeFormat = field->sizeFormat;
  } else if (field->property != DgnTextField::kAuthor) {
    // Author and the two file properties are ruled out by now, so this is one of the three dates.
    format.dateFormat = field->dateFormat;
  }
  return record;
}

bool appendDgnField(TextBlock& block, const KyString& dwgFieldCode, const KyString& value) {
  const MsFieldMap* map = MsFieldMap::current();
  KyString variable;
  std::vector<KyString> switches;
  if (!map || !MsFieldMap::parseDwgFieldCode(dwgFieldCode, variable, switches) || switches.empty()) return false;
  const std::optional<MsFieldFormat> known = map->readSwitches(switches);
  if (!known || known->stringCase > kCapitals) return false;  // no field of the file shows that
  const MsFieldFormat& format = *known;
  // Turns the position back into the library's number: CreateDate stands at index 3 and gives 4.
  // An unknown variable has an empty property, which is not in the list, so the result is 6 + 1 =
  // 7 and the default case refuses it.
  switch (std::ranges::find(kProperties, map->findDgnProperty(variable).view()) - kProperties + 1) {
    case DgnTextField::kAuthor:
      FieldWriterV0::AppendAuthorField(block, value, format.stringCase);
      return true;
    case DgnTextField::kFileName:
      FieldWriterV0::AppendFileNameField(block, value, {format.withFolder, format.withFolder, format.withExtension},
                                         format.stringCase);
      return true;
    case DgnTextField::kFileSize:
      FieldWriterV0::AppendFileSizeField(block, value, format.fileSizeFormat);
      return true;
    case DgnTextField::kCreateDate:
      FieldWriterV0::AppendDateCreatedField(block, value, format.dateFormat, format.stringCase);
      return true;
    case DgnTextField::kPlotDate:
      FieldWriterV0::AppendDatePlottedField(block, value, format.dateFormat, format.stringCase);
      return true;
    case DgnTextField::kSaveDate:
      FieldWriterV0::AppendDateSavedField(block, value, format.dateFormat, format.stringCase);
      return true;
    default:
      return false;
  }
}
