// Fields: texts that show a property of the drawing, by a code like "%<\KyVar Author \f "%tc1">%".
#pragma once

#include "platform/host/database/db_object.h"

class KyDbField : public KyDbObject {
  KYDB_OBJECT(KyDbField, KyDbObject)
  KyDbField() = default;
  explicit KyDbField(const KyString& code);  // the whole contents of a text, codes inside

  // Variables: CreateDate, SaveDate, PlotDate, Author, Filename, Filesize. Others keep their last value.
  Status evaluate(int option, KyDbDatabase* database);
  static constexpr int kCodes = 17;              // getFieldCode: the codes as they were given
  static constexpr int kValues = 18;             // the evaluated text, each value as "%<value>%"
  const wchar_t* getFieldCode(int flags) const;  // null for other flags; stays until the next evaluate
  void visitFields(KyDbFields& fields) override;

 private:
  KyString m_code;
  KyString m_values;
};
