// What lies behind one use of the filer: the conversion of a model element by element. While a filer session is open it
// stands in for a conversion session everywhere.
#pragma once

#include <map>
#include <unordered_map>
#include <variant>

#include "core/session/scopes.h"
#include "core/session/session.h"

class MsV7Database;
class MsV7Element;

// The value of one tag. Nothing stands for a type that the filer does not carry.
using MsFilerTagValue = std::variant<std::monostate, std::int32_t, double, KyString>;
using MsFilerTagSet = std::map<std::uint16_t, MsFilerTagValue>;              // by tag number
using MsFilerTagSets = std::map<std::uint64_t, MsFilerTagSet>;               // by the set's element id
using MsFilerTagValues = std::unordered_map<std::uint64_t, MsFilerTagSets>;  // by the id of the element that has them

class MsFilerSession final : public MsSessionBase {
 public:
  explicit MsFilerSession(const MsDgnImportOptions& options);
  ~MsFilerSession();

  [[nodiscard]] Status initialize(MsModelBase* model, KyDbDatabase* drawing);
  // Converts elements until one yields host objects; null at the end of the model or when a conversion fails.
  const MsV7Element* nextV7Element(KyDbObjectIdArray& ids);

  const MsFilerTagValues& tagValues() const { return m_tagValues; }
  void clearTagValues() { m_tagValues.clear(); }

 private:
  [[nodiscard]] Status importTables(MsV7Database& file);
  void collectTagValues(MsV7Database& file);

  MsConversionScope m_running;
  std::unique_ptr<MsTransContext> m_context;
  MsFilerTagValues m_tagValues;
  std::size_t m_nextElement = 0;
  bool m_tablesImported = false;
  KyDbObjectId m_target;  // the block that everything is converted into
  KyDbObjectId m_blockTable;
};
