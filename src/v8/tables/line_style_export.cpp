// A linetype becomes a definition of the file: it is built in the temporary resource file and imported from there.
// Lengths of a definition are master units.
#include "core/session/trans_context.h"
#include "core/values/units.h"
#include "platform/dgn/file/dgn_file.h"
#include "platform/dgn/tables/line_styles.h"
#include "platform/host/database/db_database.h"
#include "v8/file/database.h"
#include "v8/tables/line_style.h"
#include "v8/tables/line_style_def.h"

namespace {

// With "LC-" or "PL-" in front this makes 63 characters, the same limit that makeDgnLineStyleName
// cuts to.
constexpr std::size_t kLongestStem = 60;  // of a component's name, behind its three letters
constexpr std::uint32_t kFullWidth = 3, kFlatCap = 0;

double masterUnitsPerDrawingUnit(MsDatabase& file) {
  MsModel* model = file.getActiveModel();
  const MsModelSettings* settings = model ? model->getSettings() : nullptr;
  if (!settings) return 1.0;
  const KyDbDatabase* drawing = currentDwgDatabase();
  if (drawing && countsInInches(drawing->lunits())) {
    return kMetresPerInch / settings->getMasterUnitRatio();
  }
  return usesMasterUnits() ? 1.0 : settings->getSubUnitRatio() / settings->getMasterUnitRatio();
}

// Null when a stroke is refused.
std::shared_ptr<LsStrokePatternComponent> buildStrokeComponent(const KyDbLinetypeTableRecord& linetype, double scale,
                                                               const KyString& name) {
  auto pattern = LsResourceFileMap::CreateStrokePatternComponent(name);
  pattern->SetCenterPhaseMode();
  pattern->SetIterationMode(0);
  auto insert = [&](const MsLineStroke& stroke) {
    LsStroke* inserted = pattern->InsertStroke(stroke.length, 0.0, 0.0, kFullWidth, kFlatCap);
    if (inserted) inserted->SetIsDash(stroke.isDash);
    return inserted != nullptr;
  };
  // A linetype without dashes still needs a stroke to draw, so it gets one dash of length 1.
  // fromDwgEntity marks the same case as continuous.
  if (linetype.numDashes() == 0 && !insert({1.0, true})) return nullptr;
  for (int i = 0; i < linetype.numDashes(); ++i) {
    // Scaling comes before fromDash, so that a dot gets its fixed length in master units; scaled
    // afterwards, it could no longer be known by that length.
    if (!insert(MsLineStroke::fromDash(linetype.dashLengthAt(i) * scale))) return nullptr;
  }
  return pattern;
}

// Draws the text at the size of its style and leaves out the shape scale, which the caller stores
// on the symbol. A size of 2 with a factor of 25.4 is drawn 50.8 high and wide.
Status drawText(LsSymbolComponent& symbol, const KyString& text, const KyDbTextStyleTableRecord& style, double scale) {
  KyString typeface;
  bool bold = false, italic = false;
  int charset = 0, pitch = 0, family = 0;
  if (Status status = style.font(typeface, bold, italic, charset, pitch, family); failed(status)) return status;
  // A style without a typeface names font files instead, and then a big font may come with it. A
  // missing big font is accepted, but a missing main font fails the export of the whole linetype.
  const DgnFont* font = DgnFontManager::FindSystemFont(typeface.isEmpty() ? style.fileName() : typeface);
  const DgnFont* bigFont = typeface.isEmpty() ? DgnFontManager::FindSystemFont(style.bigFontFileName()) : nullptr;
  if (!font) return Status::NullHandle;
  const double size = symbolTextSize(style) * scale;
  const TextString string = TextString::Create(text, {}, {}, TextStringProperties::Create(*font, bigFont, size, size));
  return succeeded(symbol.GetGraphicsCreator().ProcessTextString(string)) ? Status::Ok : Status::NullHandle;
}

// A shape is the character of its number.
Status appendSymbol(LsPointComponent& points, const KyDbLinetypeTableRecord& linetype, int dash, double scale) {
  KyString text = linetype.textAt(dash);
  // The text wins over the shape number; number 65 becomes "A". A dash with neither is a plain one
  // and gets no symbol.
  if (text.isEmpty() && linetype.shapeNumberAt(dash) != 0) text += static_cast<wchar_t>(linetype.shapeNumberAt(dash));
  if (text.isEmpty()) return Status::Ok;
  const KyDbOpened<KyDbTextStyleTableRecord> style(linetype.shapeStyleAt(dash), OpenMode::Read);
  if (!style) return style.status();

  auto symbol = LsResourceFileMap::CreateSymbolComponent({});
  // Holds the reciprocal of the shape scale. Applying the scale to the text size as well would
  // count it twice.
  symbol->SetStoredUnitScale(symbolUnitScale(linetype, dash));
  if (Status status = drawText(*symbol, text, *style, scale); failed(status)) return status;
  // Offsets are lengths and need the factor; the rotation is an angle and goes over as it is.
  const KyGeVector2d offset = linetype.shapeOffsetAt(dash) * scale;
  LsSymbolReference* reference = points.AppendSymbolForStroke(symbol, static_cast<std::uint32_t>(dash), offset.x,
                                                              offset.y, linetype.shapeRotationAt(dash));
  if (!reference) return Status::NullHandle;
  // Start is the place for which applySymbol shifts nothing, so the linetype's offset can be used
  // unchanged.
  reference->SetJustification(static_cast<std::uint32_t>(MsLineSymbol::Place::Start));
  reference->SetStretchable(false);
  return Status::Ok;
}

Status buildComponent(LsDefinition& definition, const KyDbLinetypeTableRecord& linetype, double scale) {
  const bool isCompound = hasSymbols(linetype);
  const KyString stem = definition.name.left(kLongestStem);
  // Strokes come first, since the points refer to them. Each dash has become exactly one stroke,
  // so the dash index passed to appendSymbol finds the right one.
  const auto strokes = buildStrokeComponent(linetype, scale, isCompound ? L"LC-" + stem : KyString());
  if (!strokes) return Status::OutOfMemory;
  if (!isCompound) {
    definition.SetComponent(strokes);
    return Status::Ok;
  }
  const auto points = LsResourceFileMap::CreatePointComponent(L"PL-" + stem);
  points->SetStrokeComponent(strokes);
  for (int dash = 0; dash < linetype.numDashes(); ++dash) {
    if (Status status = appendSymbol(*points, linetype, dash, scale); failed(status)) return status;
  }
  const auto compound = LsResourceFileMap::CreateCompoundComponent({});
  // The compound holds the same stroke component that the points sit on, not a second copy, so
  // symbols and dashes share one pattern.
  if (failed(compound->AppendComponent(strokes, 0.0)) || failed(compound->AppendComponent(points, 0.0))) {
    return Status::NullHandle;
  }
  definition.SetComponent(compound);
  return Status::Ok;
}

}  // namespace

// Name, description and number change only after the import has succeeded, so a failed call leaves
// the style as it was, with handled false.
Status MsLineStyle::fromDwgEntity(const KyDbObject* object, bool& handled) {
  handled = false;
  MsDatabase* file = currentV8Database();
  const auto* linetype = KyDbLinetypeTableRecord::cast(object);
  if (!file || !file->getDgnFile() || !file->getLineStyles() || !linetype) return Status::MissingObject;
  LsResourceFileMap* resources = file->getLineStyles()->getResourceFileMap();
  if (!resources) return Status::OutOfMemory;

  // A style that has a name already is defined under that one.
  const KyString name = makeDgnLineStyleName(getName().isEmpty() ? linetype->name() : getName(), *file);
  const auto definition = resources->CreateLineStyleDefinition(name);
  if (!definition) return Status::OutOfMemory;
  definition->SetUnitsDefinition(1.0);
  definition->SetUnitsType(0);
  definition->SetIsPhysical(false);
  definition->SetIsSnappable(true);
  definition->SetIsSCScaleIndependent(true);
  definition->SetIsContinuous(linetype->numDashes() == 0);
  // A failure here returns before the commit and the import, so this call brings no half-built
  // definition into the design file.
  if (Status status = buildComponent(*definition, *linetype, masterUnitsPerDrawingUnit(*file)); failed(status)) {
    return status;
  }

  DgnFile& target = *file->getDgnFile();
  // The import reads what the commit has written, so the order matters; if the commit fails, the
  // import is not tried.
  if (failed(resources->Commit()) || failed(target.GetLineStyleMapP()->ImportFromResourceFile(name, *resources))) {
    return Status::NotADesignFile;
  }
  setName(name);
  setDwgName(limitLineStyleDescription(linetype->comments(), NameSide::Dgn));
  // The number is looked up by name in the target file, which knows the style only once the import
  // is done.
  setStyleNumber(LineStyleManager::GetNumberFromName(name, target));
  handled = true;
  return Status::Ok;
}
