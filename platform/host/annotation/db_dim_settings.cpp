/*
 * Resolves settings that were not set locally through the style, and copies, saves and loads them
 * by walking the one settings table. A value counts as set by its bit, not by differing from the
 * default, so copying and loading both mark what they store. Arrow names become blocks of the
 * owner's drawing.
 */
#include "platform/host/annotation/db_dim_settings.h"

#include "platform/host/annotation/dim_arrows.h"
#include "platform/host/database/db_database.h"

const KyDbDimSettings::Values& KyDbDimSettings::styleValues(Setting setting) const {
  // A style that cannot be opened leaves m_values, which still holds the default for a setting
  // never set.
  const KyDbDimSettings* style = kydbPeek<KyDbDimStyleTableRecord>(m_style);
  return style ? style->valuesFor(setting) : m_values;
}

KyDbDimSettings KyDbDimSettings::effectiveSettings() const {
  KyDbDimSettings all;
// The copy has no style, so it needs all values set to stand alone.
#define KYDB_DIM_COPY(Type, name, setter, ...) (void)all.setter(name());
  KYDB_DIM_SETTINGS(KYDB_DIM_COPY, KYDB_DIM_COPY)
#undef KYDB_DIM_COPY
  return all;
}

void KyDbDimSettings::visitSettings(KyDbFields& fields) {
#define KYDB_DIM_VISIT(Type, name, setter, ...)         \
  if (fields.present(#name, isSet(Setting::name))) {    \
    fields.field(#name, m_values.name);                 \
    m_set.set(static_cast<std::size_t>(Setting::name)); \
  }
  KYDB_DIM_SETTINGS(KYDB_DIM_VISIT, KYDB_DIM_VISIT)
#undef KYDB_DIM_VISIT
}

Status KyDbDimSettings::findArrowBlock(const wchar_t* name, KyDbObjectId& block) const {
  block = KyDbObjectId();
  if (!name) return Status::InvalidInput;
  if (!*name) return Status::Ok;  // the filled arrow has no block
  KyDbDatabase* database = settingsDatabase();
  return database ? kydbArrowBlock(*database, name, block) : Status::NotInDatabase;
}
