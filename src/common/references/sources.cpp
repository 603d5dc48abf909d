/*
 * Writes into a made drawing or design a text that names its source, and reads it back to tell
 * what an existing file was made of. describe and parse are the two ends of one format. Texts are
 * remembered in the name maps, so askForSource goes on giving what a file told before the user's
 * own result replaces it, while for a reference the new text is put there at once. Only what the
 * user converts by name gets a formerPath, and isUsers rests on that alone.
 */
#include "common/references/sources.h"

#include <optional>

#include "common/drawing/xrecords.h"
#include "common/references/attached_files.h"
#include "common/references/reference_units.h"
#include "core/design/database_base.h"
#include "core/design/open_files.h"
#include "core/session/losses.h"
#include "core/session/options.h"
#include "core/session/reference_files.h"
#include "core/session/report.h"
#include "core/session/session.h"
#include "core/session/support_files.h"
#include "core/session/trans_context.h"
#include "core/session/trans_setup.h"
#include "core/values/text_helpers.h"
#include "core/values/units.h"
#include "platform/host/database/db_database.h"
#include "platform/system/file_lock.h"
#include "platform/system/files.h"
#include "platform/system/folders.h"
#include "platform/system/paths.h"

namespace {

constexpr wchar_t kSourceEntry[] = L"DGN_SOURCE";  // of the dictionary of named objects

// Whole numbers compare exactly and survive the way through text: an inch of 0.0254 becomes
// 25400000.
std::int64_t inNanometres(double unit) { return std::llround(unit * 1e9); }

// As text: each field behind the number of its letters, since a way can hold any letter.

KyString describe(const MsToldSource& told, const KyString& madeFile) {
  const auto wayTo = [&](const KyString& path) { return makeRelativePath(path, madeFile); };
  const auto number = [](auto value) { return KyString(std::to_wstring(value)); };
  KyString text;
  // parse takes the fields in this very order, so a new one belongs at the end of both. A model
  // called plan becomes 4|plan, and an empty field 0|.
  for (const KyString& field : {splitPath(madeFile).name, number(told.unit), number(told.keepsMasterUnits), told.model,
                                number(told.showsNested), wayTo(told.path), wayTo(told.formerPath),
                                wayTo(told.replacedPath), wayTo(told.originPath)})
    text += number(field.length()) + L"|" + field;
  return text;
}

KyString cutOff(KyString& rest, std::size_t length) {
  // Asking for more than is left gives what is left, so a text that ends early yields empty fields
  // instead of failing.
  const KyString first = rest.left(std::min(length, rest.length()));
  rest = rest.mid(first.length());
  return first;
}

MsToldSource parse(KyString rest, const KyString& madeFile) {
  const auto toNumber = [](const KyString& text) { return std::wcstoll(text.c_str(), nullptr, 10); };
  const auto next = [&] {
    const std::int64_t length = toNumber(cutOff(rest, rest.find(L"|")));
    (void)cutOff(rest, 1);
    return cutOff(rest, static_cast<std::size_t>(length));
  };
  const auto nextPath = [&] {
    const KyString way = next();
    // An empty way must stay empty and not be resolved to some path: an empty path means that
    // nothing is told, and an empty formerPath that the file is not the user's.
    return way.isEmpty() ? way : expectedReferencePath(way, madeFile);
  };
  MsToldSource told;
  // A text without any fields comes out as renamed too, so this flag says something only beside a
  // path.
  told.isRenamed = !next().equalsNoCase(splitPath(madeFile).name);
  told.unit = toNumber(next());
  told.keepsMasterUnits = toNumber(next()) != 0;
  told.model = next();
  told.showsNested = toNumber(next()) != 0;
  told.path = nextPath();
  told.formerPath = nextPath();
  told.replacedPath = nextPath();
  told.originPath = nextPath();
  return told;
}

KyString textIn(const KyDbDatabase& drawing) {
  const std::vector<KyDbXrecordItem> items = readXrecord(drawing.namedObjectsId(), kSourceEntry);
  // A missing entry, or one that holds no text, counts as telling nothing.
  const auto* text = items.empty() ? nullptr : std::get_if<KyString>(&items[0].value);
  return text ? *text : KyString();
}

std::optional<KyString> readText(const KyString& madeFile) {  // none: nobody can read the file
  // The extension alone decides: whatever is not .dwg is read as a design.
  if (!hasExtension(madeFile, L".dwg")) return openFiles()->readSourceDrawing(madeFile);
  KyDbDatabase drawing(KyDbDatabase::Contents::Empty);
  if (drawing.readDwgFile(madeFile) == Status::FileNotFound) return std::nullopt;
  return textIn(drawing);
}

// Where the source lay before this time. What references became without leave to replace it can be older still.
KyString findFormerPath(const KyString& source, const KyString& target) {
  const MsToldSource before = askForSource(target);
  // If the target was made of old/plan.dgn and all is now made anew from new/plan.dgn, the former
  // path is old/plan.dgn. At the next run from new/plan.dgn the paths agree, so the formerPath
  // that was told then is handed on. A former path with another file name is dropped in favour of
  // the source itself.
  const bool isAllNew = activeConversionMode() == ConversionMode::All && !isSameFile(before.path, source);
  const KyString& former = isAllNew || !before.isUsers() ? before.path : before.formerPath;
  return isNamedAlike(former, source) ? former : source;
}

MsToldSource toldOfReference(const MsReferenceSource& source) {
  // formerPath stays empty, which marks the file as a reference. The origin lies one step further
  // back: what the source tells of its own source.
  return {.path = source.path,
          .unit = inNanometres(source.unit),
          .keepsMasterUnits = source.keepsMasterUnits,
          .model = source.model,
          .originPath = askForSource(source.path).path};
}

MsToldSource toldOfUsers(const MsReferenceSource& source, const KyString& madeFile, bool hasReferences) {
  MsToldSource told = toldOfReference(source);
  // Without references no older place is needed, but the field is filled all the same, since it
  // marks the file as the user's.
  told.formerPath = hasReferences ? findFormerPath(source.path, madeFile) : source.path;
  // Where existing references may stay, the place that they came from is carried along: the first
  // time it is the path told before, later the replacedPath, unchanged.
  if (hasReferences && activeConversionMode() != ConversionMode::All) {
    const MsToldSource before = askForSource(madeFile);
    told.replacedPath = before.replacedPath.isEmpty() ? before.path : before.replacedPath;
  }
  return told;
}

void tellOfShownReferences(const MsToldSource& told, const KyString& drawingPath) {
  const MsDatabaseBase* design = currentDgnDatabase();
  if (!told.showsNested || !design || !design->isV7()) return;
  const MsToldSource before = askForSource(drawingPath);
  // The message is only for a drawing that was made as a reference of this same source and now
  // becomes the user's own import.
  if (before.isUsers() || !isSameFile(before.path, told.path)) return;
  reportMessage(moduleState().losses.prefix() +
                L"Sheets and sites that attach this drawing now show its references too; version 7 does not.");
}

// Who says --sub-units on one way only gets a thousand times as many units, or a thousandth.
void tellOfOtherSize(const MsToldSource& told, const KyString& drawingPath) {
  if (!fileExists(drawingPath)) return;
  const MsToldSource replaced = askForSource(drawingPath);
  // A replaced drawing that tells no unit is taken to count in the one that the source was drawn
  // in.
  const std::int64_t drawn = askForSource(told.path).unit, before = replaced.unit != 0 ? replaced.unit : drawn;
  // Only a factor of exactly 1000 is told. A drawing in millimetres has 1000000, and one in metres
  // that replaces it 1000000000, so the message names --sub-units. If the source was itself drawn
  // in the new unit, nothing is said.
  if (drawn == told.unit || (before != 1000 * told.unit && told.unit != 1000 * before)) return;
  reportMessage(moduleState().losses.prefix() + L"The drawing counts in another unit than the one that it replaces: " +
                L"drawings that attach it show it in another size. " +
                (before < told.unit ? L"--sub-units keeps the unit." : L"Without --sub-units it keeps the unit."));
}

bool hasUsersSeed() {
  const MsTransSetupBase* setup = currentTransSetup();
  const KyString seed = setup ? setup->getSeedFileName() : KyString();
  // A seed from the module's own folder does not count as the user's.
  return !seed.isEmpty() && !seed.startsWith(moduleFolder());
}

}  // namespace

bool MsToldSource::countsAs(const MsReferenceSource& source) const {
  // An unknown unit fits any source. Two exports that both keep master units fit each other even
  // if the numbers differ.
  return unit == 0 || unit == inNanometres(source.unit) || (keepsMasterUnits && source.keepsMasterUnits);
}

MsToldSource askForSource(const KyString& madeFile) {
  // That a file is missing is not remembered, so one that is made later is still read.
  if (!fileExists(madeFile)) return {};
  FileMap<std::optional<KyString>>& known = activeNameMaps()->toldSources();
  const std::optional<KyString>* text = known.find(madeFile);
  if (!text) text = &(known[madeFile] = readText(madeFile));
  // A file that could not be read is remembered as such, and is not tried again.
  return *text ? parse(**text, madeFile) : MsToldSource{.isUnread = true};
}

MsReferenceSource sourceOfImport(MsModelBase& model, const KyString& path, const KyString& modelName) {
  // Put there before anyone asks, so that askForSource need not open the design again.
  activeNameMaps()->toldSources()[path] = model.getDatabase()->getSourceDrawing();  // which is open already
  return {.path = path, .unit = computeReferenceUnits(&model).unit, .model = modelName};
}

MsReferenceSource sourceOfExport(KyDbDatabase& drawing, MsDatabaseBase& design) {
  MsReferenceSource source{.path = getDatabaseFileName(drawing)};
  MsModelBase* model = findModelByName(&design, {});
  const MsModelSettingsBase* settings = model ? model->getSettings() : nullptr;
  if (settings) source.unit = computeExportedUnits(*settings, drawing.lunits()).unit;
  source.keepsMasterUnits = usesMasterUnits() && !countsInInches(drawing.lunits()) && !hasUsersSeed();
  if (!source.path.isEmpty()) activeNameMaps()->toldSources()[source.path] = textIn(drawing);  // likewise
  return source;
}

void tellSource(MsDatabaseBase& design, KyDbDatabase& drawing) {
  const MsReferenceSource source = sourceOfExport(drawing, design);
  // A drawing without a file name gives no way to tell, so the design is made to tell nothing.
  if (source.path.isEmpty()) return (void)design.setSourceDrawing({});
  const bool isUsers = MsTransSession::innermost()->isOutermost();
  const KyString& path = design.getFileName();
  const MsToldSource told =
      isUsers ? toldOfUsers(source, path, !findReferenceBlocks(drawing).empty()) : toldOfReference(source);
  const KyString text = describe(told, path);
  if (!isUsers) activeNameMaps()->toldSources()[path] = text;  // of the user's, what it told before is asked for
  (void)design.setSourceDrawing(text);                         // or it tells nothing
}

void tellSource(KyDbDatabase& drawing, const KyString& drawingPath, const MsReferenceSource& source, bool showsNested) {
  if (drawingPath.isEmpty()) return;
  // The root context holds the drawing that the user asked for. Any other drawing is made for a
  // reference.
  const bool isUsers = MsTransContext::root()->dwgDatabase() == &drawing;
  MsToldSource told = isUsers ? toldOfUsers(source, drawingPath, showsNested) : toldOfReference(source);
  told.showsNested = showsNested;
  if (isUsers) {
    // Both messages compare with what the file at this path told before, so they have to come
    // before it is saved over.
    tellOfShownReferences(told, drawingPath);
    tellOfOtherSize(told, drawingPath);
  }
  const KyString text = describe(told, drawingPath);
  if (!isUsers) activeNameMaps()->toldSources()[drawingPath] = text;
  addXrecord(drawing.namedObjectsId(), kSourceEntry, {{xrecordcode::kText, text}});
}

bool isMadeOf(const KyString& madeFile, const KyString& source) {
  // Reads the file itself and not the remembered text, so it sees what was saved there since.
  const std::optional<KyString> text = readText(madeFile);
  return text && isSameFile(parse(*text, madeFile).path, source);
}

Status saveReferenceDrawing(KyDbDatabase& drawing, const KyString& path, const KyString& source) {
  // Held until the return, so that no other run that locks the same source can save between the
  // check and the save here.
  const FileLock turn(source);
  // Reads past the remembered text, as another run may have put the user's drawing there
  // meanwhile. That one is left alone, and the result is still Ok.
  const bool isUsers = fileExists(path) && parse(readText(path).value_or(KyString()), path).isUsers();
  return isUsers ? Status::Ok : drawing.saveAs(path);
}
