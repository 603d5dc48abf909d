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

// What a file tells of its source. One that the user has named himself tells also where its source lay before: when the
// project comes from another folder now, what its references became is found from there.
struct ToldSource {
  KyString path{};                // empty: nothing
  std::int64_t unit = 0;          // nanometres, which no locale spells otherwise; 0: not known
  bool keepsMasterUnits = false;  // see MsReferenceSource
  KyString model{};
  bool showsNested = false;  // the references of its source, too
  KyString formerPath{};     // of the user's own
  KyString replacedPath{};   // likewise, when its references were last replaced; empty: as now
  KyString originPath{};     // what the source itself was made of then
  bool isRenamed = false;    // it was made under another name
  bool isUnread = false;     // there is a file, which nobody could read

  bool isUsers() const { return !formerPath.isEmpty(); }
};

std::int64_t inNanometres(double unit) { return std::llround(unit * 1e9); }

bool isNamedAlike(const KyString& path, const KyString& other) {
  return splitPath(path).name.equalsNoCase(splitPath(other).name);
}

// ---- As text: each field behind the number of its letters, since a way can hold any letter.

KyString describe(const ToldSource& told, const KyString& madeFile) {
  const auto wayTo = [&](const KyString& path) { return makeRelativePath(path, madeFile); };
  const auto number = [](auto value) { return KyString(std::to_wstring(value)); };
  KyString text;
  for (const KyString& field : {splitPath(madeFile).name, number(told.unit), number(told.keepsMasterUnits), told.model,
                                number(told.showsNested), wayTo(told.path), wayTo(told.formerPath),
                                wayTo(told.replacedPath), wayTo(told.originPath)})
    text += number(field.length()) + L"|" + field;
  return text;
}

KyString cutOff(KyString& rest, std::size_t length) {
  const KyString first = rest.left(std::min(length, rest.length()));
  rest = rest.mid(first.length());
  return first;
}

ToldSource parse(KyString rest, const KyString& madeFile) {
  const auto toNumber = [](const KyString& text) { return std::wcstoll(text.c_str(), nullptr, 10); };
  const auto next = [&] {
    const std::int64_t length = toNumber(cutOff(rest, rest.find(L"|")));
    (void)cutOff(rest, 1);
    return cutOff(rest, static_cast<std::size_t>(length));
  };
  const auto nextPath = [&] {
    const KyString way = next();
    return way.isEmpty() ? way : expectedReferencePath(way, madeFile);
  };
  ToldSource told;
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
  const auto* text = items.empty() ? nullptr : std::get_if<KyString>(&items[0].value);
  return text ? *text : KyString();
}

std::optional<KyString> readText(const KyString& madeFile) {  // none: nobody can read the file
  if (!hasExtension(madeFile, L".dwg")) return openFiles()->readSourceDrawing(madeFile);
  KyDbDatabase drawing(KyDbDatabase::Contents::Empty);
  if (drawing.readDwgFile(madeFile) == Status::FileNotFound) return std::nullopt;
  return textIn(drawing);
}

ToldSource askForSource(const KyString& madeFile) {
  if (!fileExists(madeFile)) return {};
  FileMap<std::optional<KyString>>& known = activeNameMaps()->toldSources();
  const std::optional<KyString>* text = known.find(madeFile);
  if (!text) text = &(known[madeFile] = readText(madeFile));
  return *text ? parse(**text, madeFile) : ToldSource{.isUnread = true};
}

// Who saves the drawing of a reference under another name goes on from there: no import has made this one, whatever it
// still tells. But a copy, OG--1, can take the place of the user's own. What he has imported by name is his anyway, and
// scripts give that its name when it is whole.
ToldSource askHowMade(const KyString& path) {
  const ToldSource told = askForSource(path);
  const bool isSavedAs = told.isRenamed && !told.isUsers() && !isNamedAlike(path, told.path);
  return isSavedAs && hasExtension(path, L".dwg") ? ToldSource() : told;
}

// Where the source lay before this time. What references became without leave to replace it can be older still.
KyString findFormerPath(const KyString& source, const KyString& target) {
  const ToldSource before = askForSource(target);
  const bool isAllNew = activeConversionMode() == ConversionMode::All && !isSameFile(before.path, source);
  const KyString& former = isAllNew || !before.isUsers() ? before.path : before.formerPath;
  return isNamedAlike(former, source) ? former : source;
}

ToldSource toldOfReference(const MsReferenceSource& source) {
  return {.path = source.path,
          .unit = inNanometres(source.unit),
          .keepsMasterUnits = source.keepsMasterUnits,
          .model = source.model,
          .originPath = askForSource(source.path).path};
}

ToldSource toldOfUsers(const MsReferenceSource& source, const KyString& madeFile, bool hasReferences) {
  ToldSource told = toldOfReference(source);
  told.formerPath = hasReferences ? findFormerPath(source.path, madeFile) : source.path;
  if (hasReferences && activeConversionMode() != ConversionMode::All) {
    const ToldSource before = askForSource(madeFile);
    told.replacedPath = before.replacedPath.isEmpty() ? before.path : before.replacedPath;
  }
  return told;
}

void tellOfShownReferences(const ToldSource& told, const KyString& drawingPath) {
  const MsDatabaseBase* design = currentDgnDatabase();
  if (!told.showsNested || !design || !design->isV7()) return;
  const ToldSource before = askForSource(drawingPath);
  if (before.isUsers() || !isSameFile(before.path, told.path)) return;
  reportMessage(moduleState().losses.prefix() +
                L"Sheets and sites that attach this drawing now show its references too; version 7 does not.");
}

// Who says --sub-units on one way only gets a thousand times as many units, or a thousandth.
void tellOfOtherSize(const ToldSource& told, const KyString& drawingPath) {
  if (!fileExists(drawingPath)) return;
  const ToldSource replaced = askForSource(drawingPath);
  const std::int64_t drawn = askForSource(told.path).unit, before = replaced.unit != 0 ? replaced.unit : drawn;
  if (drawn == told.unit || (before != 1000 * told.unit && told.unit != 1000 * before)) return;
  reportMessage(moduleState().losses.prefix() + L"The drawing counts in another unit than the one that it replaces: " +
                L"drawings that attach it show it in another size. " +
                (before < told.unit ? L"--sub-units keeps the unit." : L"Without --sub-units it keeps the unit."));
}

bool hasUsersSeed() {
  const MsTransSetupBase* setup = currentTransSetup();
  const KyString seed = setup ? setup->getSeedFileName() : KyString();
  return !seed.isEmpty() && !seed.startsWith(moduleFolder());
}

// ---- The choice, as the table in sources.h says.

class ReferenceFileChoice {
 public:
  explicit ReferenceFileChoice(const MsReferenceWish& wish) : m_wish(wish), m_isImport(root().isImport()) {
    const KyString drawing = root().dwgDatabase() ? getDatabaseFileName(*root().dwgDatabase()) : KyString();
    const KyString design = root().dgnDatabase()->getFileName();
    m_users = m_isImport ? design : drawing;
    m_target = m_isImport ? drawing : design;
  }

  MsReferenceFile choose(const std::function<KyString(int)>& nameOf) const {
    std::shared_ptr<FileLock>& lock = root().dgnDatabase()->conversionData<std::shared_ptr<FileLock>>();
    for (int i = 0;; ++i) {
      const KyString place = nameOf(i), path = place + madeExtension();
      if (activeNameMaps()->getReservedFiles().contains(path)) continue;
      if (!fileExists(path)) {
        if (awaitsAnother(place)) continue;
        // Runs side by side take new names in turn: it can be there now.
        if (!lock) lock = lockFolder(splitPath(path).folderPath());
      }
      if (const std::optional<MsReferenceUse> use = findUse(path)) {
        tellOfOwnDrawing(path);
        return {path, *use};
      }
    }
  }

  KyString findUsers() const {
    const KyString way = makeRelativePath(m_wish.source.path, m_users);
    if (m_target.isEmpty() || !isRelativePath(way)) return {};
    const KyString beside = resolveRelativePath(way, m_target);
    const PathParts parts = splitPath(beside);
    const KyString path = parts.folderPath() + parts.name + madeExtension();
    if (isSameFile(path, m_target)) return {};
    const ToldSource told = askForSource(path);
    return told.isUsers() && countsAlike(told) && isMadeOfSource(told) && fits(told) ? path : KyString();
  }

 private:
  static const MsTransContext& root() { return *MsTransContext::root(); }
  const wchar_t* madeExtension() const { return m_isImport ? L".dwg" : L".dgn"; }
  const wchar_t* sourceExtension() const { return m_isImport ? L".dgn" : L".dwg"; }

  // A plan that comes back over its own drawing attaches copies of what the user has drawn. His drawings lie to the
  // target as those that the designs were made of lie to each other.
  void tellOfOwnDrawing(const KyString& path) const {
    if (!m_isImport) return;
    const KyString former = askForSource(m_users).path, origin = askForSource(m_wish.source.path).path;
    const auto liesBeside = [&](const KyString& other) {
      return isSameFile(splitPath(path).folderPath(), splitPath(other).folderPath());
    };
    if (!liesBeside(m_target) && !liesBeside(m_wish.source.path)) return;  // only made to be bound
    if (former.isEmpty() || origin.isEmpty() || !isNamedAlike(former, m_target)) return;
    const KyString own = resolveRelativePath(makeRelativePath(origin, former), m_target);
    if (isSameFile(own, path) || isSameFile(own, m_target)) return;
    if (fileExists(m_target) && fileExists(own) && isDrawnByHand(askHowMade(own)))
      recordLossOnce(MsLoss::CopiedDrawing, own);
  }

  std::optional<MsReferenceUse> findUse(const KyString& path) const {  // none: the file belongs to something else
    if (!fileExists(path)) return MsReferenceUse::Make;
    const ToldSource told = askHowMade(path);
    if (told.isUnread || !countsAlike(told)) return {};
    if (belongsToSource(path, told)) return isUsersOwn(told) ? MsReferenceUse::Keep : askForLeave(path);
    if (!isOfFormerSource(told)) return {};
    const MsReferenceUse use = askForLeave(path);
    const bool isKept = use == MsReferenceUse::Keep ||
                        (use == MsReferenceUse::KeepProtected && activeConversionMode() != ConversionMode::All);
    return isKept ? std::nullopt : std::optional(use);  // it shows what was delivered before
  }

  MsReferenceUse askForLeave(const KyString& path) const {
    if (m_isImport && activeConversionMode() != ConversionMode::None && isReadOnlyFile(path))
      return MsReferenceUse::KeepProtected;
    bool replaces = false;
    if (!shouldReconvertReference(path, m_wish.existingFileOperation, replaces)) return MsReferenceUse::LeaveOut;
    return replaces ? MsReferenceUse::Make : MsReferenceUse::Keep;
  }

  bool isUsersOwn(const ToldSource& told) const { return m_isImport && told.isUsers(); }

  bool isDrawnByHand(const ToldSource& told) const { return m_isImport && told.path.isEmpty(); }

  bool belongsToSource(const KyString& path, const ToldSource& told) const {
    return fits(told) && (isMadeOfSource(told) || (!isDrawnByHand(told) && isOriginOfSource(path)));
  }

  // Another file of that name, there or beside the user's own, will become this one.
  bool awaitsAnother(const KyString& place) const {
    const auto isAnother = [&](const KyString& other) {
      return fileExists(other) && !isSameFile(other, m_wish.source.path);
    };
    // The host would show this one in the place of a drawing that is missing.
    const auto isAlike = [&](const KyString& missing) { return isNamedAlike(missing, place + L".dwg"); };
    if (m_isImport && std::ranges::any_of(missingDrawings(), isAlike)) return true;
    const KyString source = place + sourceExtension();  // the place can have a dot in its name
    return isAnother(source) || isAnother(expectedReferencePath(splitPath(source).name + sourceExtension(), m_users));
  }

  static const std::vector<KyString>& missingDrawings() {  // of those that the user's own design attaches
    auto& known = root().dgnDatabase()->conversionData<std::optional<std::vector<KyString>>>();
    if (known) return *known;
    known.emplace();
    for (const MsAttachedFile& attached : root().dgnDatabase()->getAttachedFiles())
      if (hasExtension(attached.path, L".dwg") && !fileExists(attached.path)) known->push_back(attached.path);
    return *known;
  }

  bool countsAlike(const ToldSource& told) const {
    return told.unit == 0 || told.unit == inNanometres(m_wish.source.unit) ||
           (told.keepsMasterUnits && m_wish.source.keepsMasterUnits);
  }

  bool isMadeOfSource(const ToldSource& told) const {
    return told.model == m_wish.source.model && isSameFile(told.path, m_wish.source.path);
  }

  // The source was made of it, or of what it is a copy of, and that is still what it was: another one can lie there
  // now. The next house in a row can have begun as a copy, too: then what lies beside the user's own design is nearer.
  bool isOriginOfSource(const KyString& path) const {
    const ToldSource source = askForSource(m_wish.source.path), origin = askForSource(source.path);
    const bool isAnother = !origin.path.isEmpty() && !isSameFile(origin.path, source.originPath);
    const KyString own = askForSource(m_users).path;
    const KyString nearer = own.isEmpty() ? own : resolveRelativePath(splitPath(path).fileName(), own);
    const bool belongsToNearer = !isSameFile(nearer, source.path) && isCopyOf(path, nearer);
    return !isAnother && (isSameFile(path, source.path) || (isCopyOf(path, source.path) && !belongsToNearer));
  }

  // What the user has imported shows the references of its design, as he sees them there.
  bool fits(const ToldSource& told) const { return !told.isUsers() || !told.showsNested || m_wish.showsNested; }

  // The source lies to the user's own as the one that it was made of did before.
  bool isOfFormerSource(const ToldSource& told) const {
    if (isUsersOwn(told) || told.model != m_wish.source.model) return false;
    const KyString way = makeRelativePath(m_wish.source.path, m_users);
    const auto layBeside = [&](const KyString& users) {
      return isNamedAlike(users, m_users) && isSameFile(told.path, resolveRelativePath(way, users));
    };
    const ToldSource before = askForSource(m_target);
    return layBeside(before.path) || layBeside(before.formerPath) || layBeside(before.replacedPath);
  }

  const MsReferenceWish& m_wish;
  bool m_isImport;
  KyString m_users;   // which he converts
  KyString m_target;  // what it becomes; empty: the host hasn't named it
};

}  // namespace

MsReferenceSource sourceOfImport(MsModelBase& model, const KyString& path, const KyString& modelName) {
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
  if (source.path.isEmpty()) return (void)design.setSourceDrawing({});
  const bool isUsers = MsTransSession::innermost()->isOutermost();
  const KyString& path = design.getFileName();
  const ToldSource told =
      isUsers ? toldOfUsers(source, path, !findReferenceBlocks(drawing).empty()) : toldOfReference(source);
  const KyString text = describe(told, path);
  if (!isUsers) activeNameMaps()->toldSources()[path] = text;  // of the user's, what it told before is asked for
  (void)design.setSourceDrawing(text);                         // or it tells nothing
}

void tellSource(KyDbDatabase& drawing, const KyString& drawingPath, const MsReferenceSource& source, bool showsNested) {
  if (drawingPath.isEmpty()) return;
  const bool isUsers = MsTransContext::root()->dwgDatabase() == &drawing;
  ToldSource told = isUsers ? toldOfUsers(source, drawingPath, showsNested) : toldOfReference(source);
  told.showsNested = showsNested;
  if (isUsers) {
    tellOfShownReferences(told, drawingPath);
    tellOfOtherSize(told, drawingPath);
  }
  const KyString text = describe(told, drawingPath);
  if (!isUsers) activeNameMaps()->toldSources()[drawingPath] = text;
  addXrecord(drawing.namedObjectsId(), kSourceEntry, {{xrecordcode::kText, text}});
}

bool isMadeOf(const KyString& madeFile, const KyString& source) {
  const std::optional<KyString> text = readText(madeFile);
  return text && isSameFile(parse(*text, madeFile).path, source);
}

MsReferenceFile chooseReferenceFile(const MsReferenceWish& wish, const std::function<KyString(int)>& nameOf) {
  return ReferenceFileChoice(wish).choose(nameOf);
}

KyString furtherNumber(int number) {
  if (number == 0) return {};
  return L"--" + std::to_wstring(number);
}

KyString findUsersDrawing(const MsReferenceWish& wish) { return ReferenceFileChoice(wish).findUsers(); }

Status saveReferenceDrawing(KyDbDatabase& drawing, const KyString& path, const KyString& source) {
  const FileLock turn(source);
  const bool isUsers = fileExists(path) && parse(readText(path).value_or(KyString()), path).isUsers();
  return isUsers ? Status::Ok : drawing.saveAs(path);
}
