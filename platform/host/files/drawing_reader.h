// Reads drawing files; their form is told in drawing_writer.h. It expects the fields in the writer's order, which costs
// one comparison a field, and searches by name for those that a person has moved.
#pragma once

#include "platform/host/files/drawing_lines.h"
#include "platform/host/files/drawing_writer.h"
#include "platform/host/runtime/utf8.h"

class KyDbDrawingReader : public KyDbFields {
 public:
  KyDbDrawingReader(KyDbDatabase& database, std::string_view text)
      : m_database(database), m_lines(text.substr(text.starts_with(kUtf8Mark) ? kUtf8Mark.size() : 0)) {}
  Status read();  // into an empty database, which is left as it is then: the caller clears it after a failure
  const std::string& problem() const { return m_problem; }  // what is wrong, and in which line

  using KyDbFields::field;
  bool isReading() const override { return true; }
  void field(const char* name, bool& value) override { load(name, value); }
  void field(const char* name, std::int64_t& value) override { load(name, value); }
  void field(const char* name, double& value) override { load(name, value); }
  void field(const char* name, KyString& value) override { load(name, value); }
  void field(const char* name, std::vector<std::uint8_t>& value) override { load(name, value); }
  void field(const char* name, KyGePoint2d& value) override { load(name, value); }
  void field(const char* name, KyGePoint3d& value) override { load(name, value); }
  void field(const char* name, KyDbObjectId& value) override { load(name, value); }
  void field(const char* name, KyCmColor& value) override { load(name, value); }
  void field(const char* name, KyDbPart& part) override;
  bool present(const char* name, bool isPresent) override;
  const char* groupCode(std::int16_t& code) override;
  void refuse(const char* name) override;

 protected:
  bool beginList(const char* name, std::size_t& count) override;
  void beginItem() override;
  void endItem() override;
  void endList() override;

 private:
  struct Scope {  // the lines of one object, list or item
    std::uint32_t first = 0;
    std::uint32_t at = 0;  // where the next field is expected
    std::uint32_t end = 0;
    bool hasSkipped = false;
  };

  void readHeader();
  void readObject();
  void readEnd();
  const KyRxClass* findClass(const DrawingLine& line, std::string_view name);
  KyDbObject* makeObject(DrawingLine& line, std::string_view className, std::string_view handle, KyDbObjectId owner);
  void readFields(KyDbObject& object, std::uint32_t first, std::uint32_t end);
  void connect();
  void fail(std::uint32_t line, std::string_view problem);
  bool hasFailed() const { return !m_problem.empty(); }

  DrawingLine* find(const char* name);  // null when there is none
  DrawingLine* take(const char* name);
  void openScope(std::uint32_t first, std::uint32_t end) { m_scopes.push_back({first, first, end, false}); }
  void closeScope();  // every line must have been read

  template <class T>
  void load(const char* name, T& value);
  bool parse(std::string_view text, KyDbObjectId& value) const;

  KyDbDatabase& m_database;
  DrawingLines m_lines;
  std::vector<Scope> m_scopes;
  std::vector<std::pair<KyDbObject*, std::uint32_t>> m_objects;  // those that are no parts, with their lines
  std::vector<KyDbObjectId> m_owners;                            // of the parts being read
  std::pair<std::string_view, const KyRxClass*> m_lastClass;
  std::uint32_t m_lastLine = 0;  // of the field read last
  char m_groupCode[8] = {};
  bool m_isWhole = false;
  std::string m_problem;
};
