#include "common/references/file_choice.h"

#include <optional>

#include "common/references/attached_files.h"
#include "core/design/database_base.h"
#include "core/session/losses.h"
#include "core/session/name_maps.h"
#include "core/session/options.h"
#include "core/session/support_files.h"
#include "core/session/trans_context.h"
#include "platform/host/database/db_database.h"
#include "platform/system/file_lock.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"

namespace {

// Who saves the drawing of a reference under another name goes on from there: no import has made this one, whatever it
// still tells. But a copy, OG--1, can take the place of the user's own. What he has imported by name is his anyway, and
// scripts give that its name when it is whole.
MsToldSource askHowMade(const KyString& path) {
  const MsToldSource told = askForSource(path);
  const bool isSavedAs = told.isRenamed && !told.isUsers() && !isNamedAlike(path, told.path);
  return isSavedAs && hasExtension(path, L".dwg") ? MsToldSource() : told;
}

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
    const MsToldSource told = askForSource(path);
    return told.isUsers() && told.countsAs(m_wish.source) && isMadeOfSource(told) && fits(told) ? path : KyString();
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
    const MsToldSource told = askHowMade(path);
    if (told.isUnread || !told.countsAs(m_wish.source)) return {};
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

  bool isUsersOwn(const MsToldSource& told) const { return m_isImport && told.isUsers(); }

  bool isDrawnByHand(const MsToldSource& told) const { return m_isImport && told.path.isEmpty(); }

  bool belongsToSource(const KyString& path, const MsToldSource& told) const {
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

  bool isMadeOfSource(const MsToldSource& told) const {
    return told.model == m_wish.source.model && isSameFile(told.path, m_wish.source.path);
  }

  // The source was made of it, or of what it is a copy of, and that is still what it was: another one can lie there
  // now. The next house in a row can have begun as a copy, too: then what lies beside the user's own design is nearer.
  bool isOriginOfSource(const KyString& path) const {
    const MsToldSource source = askForSource(m_wish.source.path), origin = askForSource(source.path);
    const bool isAnother = !origin.path.isEmpty() && !isSameFile(origin.path, source.originPath);
    const KyString own = askForSource(m_users).path;
    const KyString nearer = own.isEmpty() ? own : resolveRelativePath(splitPath(path).fileName(), own);
    const bool belongsToNearer = !isSameFile(nearer, source.path) && isCopyOf(path, nearer);
    return !isAnother && (isSameFile(path, source.path) || (isCopyOf(path, source.path) && !belongsToNearer));
  }

  // What the user has imported shows the references of its design, as he sees them there.
  bool fits(const MsToldSource& told) const { return !told.isUsers() || !told.showsNested || m_wish.showsNested; }

  // The source lies to the user's own as the one that it was made of did before.
  bool isOfFormerSource(const MsToldSource& told) const {
    if (isUsersOwn(told) || told.model != m_wish.source.model) return false;
    const KyString way = makeRelativePath(m_wish.source.path, m_users);
    const auto layBeside = [&](const KyString& users) {
      return isNamedAlike(users, m_users) && isSameFile(told.path, resolveRelativePath(way, users));
    };
    const MsToldSource before = askForSource(m_target);
    return layBeside(before.path) || layBeside(before.formerPath) || layBeside(before.replacedPath);
  }

  const MsReferenceWish& m_wish;
  bool m_isImport;
  KyString m_users;   // which he converts
  KyString m_target;  // what it becomes; empty: the host hasn't named it
};

}  // namespace

MsReferenceFile chooseReferenceFile(const MsReferenceWish& wish, const std::function<KyString(int)>& nameOf) {
  return ReferenceFileChoice(wish).choose(nameOf);
}

KyString furtherNumber(int number) {
  if (number == 0) return {};
  return L"--" + std::to_wstring(number);
}

KyString findUsersDrawing(const MsReferenceWish& wish) { return ReferenceFileChoice(wish).findUsers(); }
