// The drawing's summary information.
#include "platform/host/database/db_summary.h"

#include "platform/host/database/db_database.h"

// Carries a drawing's summary between the database and a copy held by the caller.
// kydbGetSummaryInfo marks the copy with its database, so kydbPutSummaryInfo can find the way back
// when given none. Custom entries keep the order of adding and are read by index from 0.
Status KyDbSummaryInfo::customAt(int index, KyString& name, KyString& value) const {
  if (index < 0 || index >= numCustom()) return Status::IndexOutOfRange;
  const Custom& custom = m_custom[static_cast<std::size_t>(index)];
  name = custom.name;
  value = custom.value;
  return Status::Ok;
}

Status KyDbSummaryInfo::addCustom(const KyString& name, const KyString& value) {
  if (name.isEmpty()) return Status::InvalidInput;
  // Case does not count: "Client" is refused once "CLIENT" is there.
  const bool isTaken = std::ranges::any_of(m_custom, [&](const Custom& c) { return c.name.equalsNoCase(name); });
  if (isTaken) return Status::DuplicateKey;
  m_custom.push_back({name, value});
  return Status::Ok;
}

void KyDbSummaryInfo::Custom::visitFields(KyDbFields& fields) {
  fields.field("name", name);
  fields.field("value", value);
}

void KyDbSummaryInfo::visitFields(KyDbFields& fields) {
  visitProperties(fields);
  fields.list("custom", m_custom);
}

Status kydbGetSummaryInfo(KyDbDatabase* database, KyDbSummaryInfo& info) {
  if (!database) return Status::InvalidInput;
  info = database->summaryInfo();
  // Must follow the assignment, which overwrites m_database too.
  info.setDatabase(database);
  return Status::Ok;
}

Status kydbPutSummaryInfo(const KyDbSummaryInfo& info, KyDbDatabase* database) {
  if (!database) database = info.database();
  if (!database) return Status::InvalidInput;
  database->setSummaryInfo(info);
  return Status::Ok;
}
