/*
 * Trims names, takes off the prefix of bound references, finds models and counts the uses of a
 * design file, with one close for each use that a holder has.
 */
#include "core/values/text_helpers.h"

#include <utility>

#include "core/design/database_base.h"

bool trimBlanks(KyString& text, TrimSide side) {
  std::size_t first = text.view().find_first_not_of(L' ');
  if (first == KyString::npos) {
    bool changed = !text.isEmpty();
    text.clear();
    return changed;
  }
  // Both ends are found first, then the side that was not asked for is given back: Leading makes
  // "A " of " A ".
  std::size_t end = text.view().find_last_not_of(L' ') + 1;
  if (side == TrimSide::Leading) end = text.length();
  if (side == TrimSide::Trailing) first = 0;
  if (first == 0 && end == text.length()) return false;
  text = text.mid(first, end - first);
  return true;
}

KyString stripBoundXrefPrefix(const KyString& name) {
  std::wstring_view text = name.view();
  std::size_t last = text.rfind(L'$');
  // Digits must stand between the last two "$" and a name after them: "REF$0$WALL" gives "WALL",
  // but "A$$B" and "A$x$B" stay whole.
  if (last == text.npos || last < 2 || last + 1 == text.size()) return name;
  std::size_t before = text.rfind(L'$', last - 1);
  if (before == text.npos || before + 1 == last) return name;
  std::wstring_view number = text.substr(before + 1, last - before - 1);
  return number.find_first_not_of(L"0123456789") == number.npos ? name.mid(last + 1) : name;
}

MsModelBase* findModelByName(MsDatabaseBase* file, const KyString& name) {
  if (!file) return nullptr;
  MsModelsBase& models = file->getModels();
  if (file->isV7() || name.isEmpty()) return models.getAt(HiddenModels::Included, 0);
  // The first null ends the search.
  for (std::uint32_t i = 0; MsModelBase* model = models.getAt(HiddenModels::Included, i); ++i)
    if (model->getName().equalsNoCase(name)) return model;
  return nullptr;
}

MsDatabaseHolder::MsDatabaseHolder(MsDatabaseBase* file) : m_file(file) {
  if (file) file->addRef();
}

MsDatabaseHolder::~MsDatabaseHolder() { reset(); }

void MsDatabaseHolder::assignPointer(MsDatabaseBase* file) {
  if (file) file->addRef();  // first: the file held so far may be the same one, with its last use
  reset(file);
}

void MsDatabaseHolder::reset(MsDatabaseBase* file) {
  // The new pointer is in place before the old use ends.
  if (MsDatabaseBase* old = std::exchange(m_file, file)) old->close();
}
