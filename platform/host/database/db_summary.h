// The drawing's summary information: what a person wrote about it.
#pragma once

#include "platform/host/database/db_fields.h"

class KyDbDatabase;

class KyDbSummaryInfo {
  KYDB_PROPERTIES((KyString, title, setTitle), (KyString, subject, setSubject), (KyString, author, setAuthor),
                  (KyString, keywords, setKeywords), (KyString, comments, setComments),
                  (KyString, lastSavedBy, setLastSavedBy), (KyString, revisionNumber, setRevisionNumber))
  int numCustom() const { return static_cast<int>(m_custom.size()); }
  Status customAt(int index, KyString& name, KyString& value) const;  // IndexOutOfRange past the last
  Status addCustom(const KyString& name, const KyString& value);      // DuplicateKey
  void visitFields(KyDbFields& fields);

  KyDbDatabase* database() const { return m_database; }  // the one it was read from
  void setDatabase(KyDbDatabase* database) { m_database = database; }

 private:
  struct Custom {
    KyString name;
    KyString value;
    void visitFields(KyDbFields& fields);
  };
  std::vector<Custom> m_custom;
  KyDbDatabase* m_database = nullptr;
};

Status kydbGetSummaryInfo(KyDbDatabase* database, KyDbSummaryInfo& info);
Status kydbPutSummaryInfo(const KyDbSummaryInfo& info, KyDbDatabase* database = nullptr);  // null: where it came from
