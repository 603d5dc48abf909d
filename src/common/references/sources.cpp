#include "common/references/sources.h"

#include <optional>

#include "common/drawing/xrecords.h"
#include "common/references/attached_files.h"
#include "common/references/reference_units.h"
#include "core/design/database_base.h"
#include "core/design/open_files.h"
#include "core/session/options.h"
#include "core/session/report.h"
#include "core/session/session.h"
#include "core/session/support_files.h"
#include "core/session/trans_context.h"
#include "core/values/text_helpers.h"
#include "platform/host/database/db_database.h"
#include "platform/system/files.h"
#include "platform/system/folder_lock.h"
#include "platform/system/paths.h"

namespace {

constexpr wchar_t kSourceEntry[] = L"DGN_SOURCE";  // of the dictionary of named objects

// What a file tells of its source. One that the user has named himself tells also where its source lay when its
// references were made anew last: when the project comes from another folder now, what they became is found from there.
struct ToldSource {
  KyString path{};        // empty: nothing
  std::int64_t unit = 0;  // nanometres, which no locale spells otherwise; 0: no reference looks for this file
  KyString model{};
  bool showsNested = false;  // the references of its source, too
  KyString formerPath{};     // of the user's own
  bool isUnread = false;     // there is a file, which nobody could read

  bool isUsers() const { return !formerPath.isEmpty(); }
};

std::int64_t inNanometres(double unit) { return std::llround(unit * 1e9); }

// ---- As text: "unit|whether nested references show|letters of the model|letters of the former way|", and behind it
// the model and both ways, which can hold any letter. Files of before say "way|unit|model".

KyString describe(const ToldSource& told, const KyString& madeFile) {
  const KyString former = told.isUsers() ? makeRelativePath(told.formerPath, madeFile) : KyString();
  KyString text;
  text.format(L"%lld|%d|%zu|%zu|", static_cast<long long>(told.unit), told.showsNested ? 1 : 0, told.model.length(),
              former.length());
  return text + told.model + former + makeRelativePath(told.path, madeFile);
}

KyString cutOff(KyString& rest, std::size_t length) {
  const KyString first = rest.left(std::min(length, rest.length()));
  rest = rest.mid(first.length());
  return first;
}

KyString cutOffField(KyString& rest) {  // with the bar behind it
  const KyString field = cutOff(rest, rest.find(L"|"));
  (void)cutOff(rest, 1);
  return field;
}

bool isNumber(const KyString& text) {
  return !text.isEmpty() && text.view().find_first_not_of(L"0123456789") == std::wstring_view::npos;
}

std::int64_t cutOffNumber(KyString& rest) { return std::wcstoll(cutOffField(rest).c_str(), nullptr, 10); }

ToldSource parse(KyString rest, const KyString& madeFile) {
  ToldSource told;
  if (rest.isEmpty()) return told;
  if (const KyString way = rest.left(std::min(rest.find(L"|"), rest.length())); !isNumber(way)) {
    (void)cutOffField(rest);
    told.path = expectedReferencePath(way, madeFile);
    told.unit = cutOffNumber(rest);
    told.model = rest;
    return told;
  }
  told.unit = cutOffNumber(rest);
  told.showsNested = cutOffNumber(rest) != 0;
  const auto model = static_cast<std::size_t>(cutOffNumber(rest)),
             former = static_cast<std::size_t>(cutOffNumber(rest));
  told.model = cutOff(rest, model);
  if (const KyString way = cutOff(rest, former); !way.isEmpty()) told.formerPath = expectedReferencePath(way, madeFile);
  told.path = expectedReferencePath(rest, madeFile);
  return told;
}

ToldSource readFromDrawing(const KyString& path) {
  KyDbDatabase drawing(KyDbDatabase::Contents::Empty);
  if (Status status = drawing.readDwgFile(path); failed(status)) return {.isUnread = status == Status::FileNotFound};
  const std::vector<KyDbXrecordItem> items = readXrecord(drawing.namedObjectsId(), kSourceEntry);
  const auto* text = items.empty() ? nullptr : std::get_if<KyString>(&items[0].value);
  return parse(text ? *text : KyString(), path);
}

ToldSource askForSource(const KyString& madeFile) {
  if (!fileExists(madeFile)) return {};
  if (hasExtension(madeFile, L".dwg")) return readFromDrawing(madeFile);
  const std::optional<KyString> told = openFiles()->readSourceDrawing(madeFile);
  return told ? parse(*told, madeFile) : ToldSource{.isUnread = true};
}

const KyString& formerSource(const KyString& source, const KyString& target) {
  std::optional<KyString>& former = activeNameMaps()->formerSource();
  if (!former) {
    const ToldSource told = askForSource(target);
    former = told.isUsers() ? told.formerPath : told.path;
  }
  if (!splitPath(*former).name.equalsNoCase(splitPath(source).name)) former = source;
  return *former;
}

// One that the user has named otherwise than its source is looked for by no reference.
ToldSource toldOfUsers(const MsReferenceSource& source, const KyString& madeFile) {
  const bool isNamedAlike = splitPath(madeFile).name.equalsNoCase(splitPath(source.path).name);
  const bool isAllNew = activeConversionMode() == ConversionMode::All;
  return {.path = source.path,
          .unit = isNamedAlike ? inNanometres(source.unit) : 0,
          .model = source.model,
          .formerPath = isAllNew ? source.path : formerSource(source.path, madeFile)};
}

ToldSource toldOfReference(const MsReferenceSource& source) {
  return {.path = source.path, .unit = inNanometres(source.unit), .model = source.model, .formerPath = {}};
}

// Drawings that attach what a reference became can't know that it shows more now.
void tellOfShownReferences(const ToldSource& told, const KyString& drawingPath) {
  const MsDatabaseBase* design = currentDgnDatabase();
  if (!told.showsNested || !design || !design->isV7()) return;
  const ToldSource before = askForSource(drawingPath);
  if (before.isUsers() || before.unit == 0 || !isSameFile(before.path, told.path)) return;
  reportMessage(moduleState().losses.prefix() +
                L"Drawings that attach this one show its references too, which version 7 does not, until their designs "
                L"are imported again.");
}

// ---- The choice.

class ReferenceFileChoice {
 public:
  explicit ReferenceFileChoice(const MsReferenceWish& wish) : m_wish(wish), m_isImport(root().isImport()) {
    const KyString drawing = root().dwgDatabase() ? getDatabaseFileName(*root().dwgDatabase()) : KyString();
    const KyString design = root().dgnDatabase()->getFileName();
    m_users = m_isImport ? design : drawing;
    m_target = m_isImport ? drawing : design;
  }

  // Runs side by side take new names one after another.
  MsReferenceFile choose(const std::function<KyString(int)>& nameOf) const {
    const MsReferenceFile file = findFile(nameOf);
    std::shared_ptr<FolderLock>& lock = root().dgnDatabase()->conversionData<std::shared_ptr<FolderLock>>();
    if (lock || fileExists(file.path)) return file;
    lock = lockFolder(folderOf(file.path));
    return fileExists(file.path) ? findFile(nameOf) : file;  // another run may have taken the name meanwhile
  }

  KyString findUsers() const {
    const KyString way = makeRelativePath(m_wish.source.path, m_users);
    if (m_target.isEmpty() || !isRelativePath(way)) return {};
    const KyString beside = resolveRelativePath(way, m_target);
    const KyString path = folderOf(beside) + splitPath(beside).name + madeExtension();
    if (isSameFile(path, m_target)) return {};
    const ToldSource told = askForSource(path);
    return told.isUsers() && isMadeOfSource(told) && fits(told) ? path : KyString();
  }

 private:
  static const MsTransContext& root() { return *MsTransContext::root(); }
  const wchar_t* madeExtension() const { return m_isImport ? L".dwg" : L".dgn"; }
  const wchar_t* sourceExtension() const { return m_isImport ? L".dgn" : L".dwg"; }

  MsReferenceFile findFile(const std::function<KyString(int)>& nameOf) const {
    for (int i = 0;; ++i) {
      const KyString place = nameOf(i);
      if (activeNameMaps()->getUniqueNames().contains(place + madeExtension())) continue;
      if (const std::optional<MsReferenceFile> file = take(place)) return *file;
    }
  }

  std::optional<MsReferenceFile> take(const KyString& place) const {
    const KyString path = place + madeExtension();
    const ToldSource told = askForSource(path);
    if (told.isUnread) return {};
    if (told.path.isEmpty() || told.unit == 0) {
      const bool isFree = !isUsersOwn(place) && !awaitsAnother(place);
      return isFree ? std::optional(MsReferenceFile{path}) : std::nullopt;
    }
    if (told.unit != inNanometres(m_wish.source.unit)) return {};
    if (isMadeOfSource(told) || isSourceMadeOf(path))
      return fits(told) ? std::optional(MsReferenceFile{path, m_isImport && told.isUsers()}) : std::nullopt;
    return isOfFormerSource(told) && mayReplace(path) ? std::optional(MsReferenceFile{path, false, true})
                                                      : std::nullopt;
  }

  // The user's own drawings tell nothing, nor did those of early imports, whose names say the model.
  bool isUsersOwn(const KyString& place) const {
    return m_isImport && fileExists(place + madeExtension()) && !place.endsWith(L"-" + m_wish.source.model);
  }

  // Another file of that name, there or beside the user's own, will become this one, unless it was made of it.
  bool awaitsAnother(const KyString& place) const {
    const KyString path = place + madeExtension();
    const auto isAnother = [&](const KyString& other) {
      return fileExists(other) && !isSameFile(other, m_wish.source.path) &&
             !(fileExists(path) && isSameFile(askForSource(other).path, path));
    };
    return isAnother(place + sourceExtension()) ||
           isAnother(expectedReferencePath(splitPath(path).name + sourceExtension(), m_users));
  }

  bool isMadeOfSource(const ToldSource& told) const {
    return told.unit == inNanometres(m_wish.source.unit) && told.model == m_wish.source.model &&
           isSameFile(told.path, m_wish.source.path);
  }

  bool isSourceMadeOf(const KyString& path) const {
    const ToldSource told = askForSource(m_wish.source.path);
    return !told.path.isEmpty() && isSameFile(path, told.path);
  }

  // What the user has imported shows the references of its design, as he sees them there.
  bool fits(const ToldSource& told) const { return !told.isUsers() || !told.showsNested || m_wish.showsNested; }

  bool isOfFormerSource(const ToldSource& told) const {
    const KyString former =
        resolveRelativePath(makeRelativePath(m_wish.source.path, m_users), formerSource(m_users, m_target));
    return !(m_isImport && told.isUsers()) && told.model == m_wish.source.model && isSameFile(told.path, former);
  }

  bool mayReplace(const KyString& path) const {
    bool replaces = false;
    return shouldReconvertReference(path, m_wish.existingFileOperation, replaces) && replaces;
  }

  const MsReferenceWish& m_wish;
  bool m_isImport;
  KyString m_users;   // which he converts
  KyString m_target;  // what it becomes; empty: the host hasn't named it
};

}  // namespace

MsReferenceSource sourceOfExport(KyDbDatabase& drawing, MsDatabaseBase& design) {
  MsReferenceSource source{.path = getDatabaseFileName(drawing)};
  MsModelBase* model = findModelByName(&design, {});
  const MsModelSettingsBase* settings = model ? model->getSettings() : nullptr;
  if (settings) source.unit = computeExportedUnits(*settings, drawing.lunits()).unit;
  return source;
}

void tellSource(MsDatabaseBase& design, KyDbDatabase& drawing) {
  const MsReferenceSource source = sourceOfExport(drawing, design);
  const bool isUsers = MsTransSession::innermost()->isOutermost();
  const ToldSource told = isUsers ? toldOfUsers(source, design.getFileName()) : toldOfReference(source);
  const bool isSaved = !source.path.isEmpty();
  (void)design.setSourceDrawing(isSaved ? describe(told, design.getFileName()) : KyString());  // or it tells nothing
}

void tellSource(KyDbDatabase& drawing, const KyString& drawingPath, const MsReferenceSource& source, bool showsNested) {
  if (drawingPath.isEmpty()) return;
  const bool isUsers = MsTransContext::root()->dwgDatabase() == &drawing;
  ToldSource told = isUsers ? toldOfUsers(source, drawingPath) : toldOfReference(source);
  told.showsNested = showsNested;
  if (isUsers) tellOfShownReferences(told, drawingPath);
  addXrecord(drawing.namedObjectsId(), kSourceEntry, {{xrecordcode::kText, describe(told, drawingPath)}});
}

MsReferenceFile chooseReferenceFile(const MsReferenceWish& wish, const std::function<KyString(int)>& nameOf) {
  return ReferenceFileChoice(wish).choose(nameOf);
}

KyString findUsersDrawing(const MsReferenceWish& wish) { return ReferenceFileChoice(wish).findUsers(); }
