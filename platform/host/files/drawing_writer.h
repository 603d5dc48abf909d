// Drawing files are text, so that a person can read, search and compare them:
//
//   KyDbDatabase 2                 the header, with the number of this form
//     nextHandle 31
//     clayer 10 "Walls"
//   KyDbLine 2F                    class and handle, in the order of the handles
//     owner 1F                     hexadecimal; a name behind a handle is for the reader only
//     layer 10 "Walls"
//     endPoint 12.5 4 0            numbers read back exactly
//   KyDb2dPolyline 30
//     owner 1F
//     vertices 2                   items of a list stand indented, each behind a dash
//       - KyDb2dVertex 31
//       - KyDb2dVertex 32
//         position 3 4 0
//   KyDbMLeader 33
//     owner 1F
//     text KyDbMText 0             an object inside another, which nobody else can name
//       contents "Door\\P900"    a backslash stands twice
//   objects 3                      the last line, which a copy that broke off lacks; form 1 has none
//
// What equals a new object's is left out. Who is in a block or a table says the owner line, and the order there is that
// of the handles.
#pragma once

#include "platform/host/database/db_database.h"
#include "platform/system/new_file.h"

namespace drawing_form {
constexpr std::string_view kHeaderClass = "KyDbDatabase";
constexpr int kForm = 2;
constexpr std::string_view kEnd = "objects";
}  // namespace drawing_form

class KyDbDrawingWriter : public KyDbFields {
 public:
  explicit KyDbDrawingWriter(KyDbDatabase& database) : m_database(database) {}
  void write(NewFile& file);  // whether that worked, the file tells

  using KyDbFields::field;
  bool isReading() const override { return false; }
  void field(const char* name, bool& value) override { save(name, value); }
  void field(const char* name, std::int64_t& value) override { save(name, value); }
  void field(const char* name, double& value) override { save(name, value); }
  void field(const char* name, KyString& value) override { save(name, value); }
  void field(const char* name, std::vector<std::uint8_t>& value) override { save(name, value); }
  void field(const char* name, KyGePoint2d& value) override { save(name, value); }
  void field(const char* name, KyGePoint3d& value) override { save(name, value); }
  void field(const char* name, KyDbObjectId& value) override { save(name, value); }
  void field(const char* name, KyCmColor& value) override { save(name, value); }
  void field(const char* name, KyDbPart& part) override;
  bool present(const char* name, bool isPresent) override;
  const char* groupCode(std::int16_t& code) override;
  void refuse(const char*) override {}

 protected:
  bool beginList(const char* name, std::size_t& count) override;
  void beginItem() override;
  void endItem() override;
  void endList() override;
  bool beginDefaults() override;
  void endDefaults() override;

 private:
  struct Defaults;
  using Value = std::variant<bool, std::int64_t, double, KyString, std::vector<std::uint8_t>, KyGePoint2d, KyGePoint3d,
                             KyDbObjectId, KyCmColor, std::size_t>;  // the last one: the length of a list
  struct Default {
    std::string name;
    Value value;
    std::unique_ptr<Defaults> items;  // of a list: what a new item holds
  };
  struct Defaults {  // what a new object holds, in the order of its visit
    std::vector<Default> values;
    bool isComplete = false;
  };
  struct Scope {
    Defaults* defaults = nullptr;  // null: everything is written
    std::size_t next = 0;
    int indent = 0;
  };
  struct Owner {
    KyDbObjectId id;
    bool isThere = true;  // neither it nor anything above it is erased
    bool isContainer = true;
  };

  void writeHeader();
  void writeObject(KyDbObject& object);
  void writeFields(KyDbObject& object, int indent);
  const Owner& ownerOf(const KyDbObject& object);
  Defaults& defaultsOf(const KyRxClass* described);
  Default* findDefault(const char* name);

  template <class T>
  void save(const char* name, T& value);
  void beginLine(const char* name);
  void put(bool value);
  void put(std::int64_t value);
  void put(double value);
  void put(const KyString& value);
  void put(const std::vector<std::uint8_t>& value);
  void put(const KyGePoint2d& value);
  void put(const KyGePoint3d& value);
  void put(KyDbObjectId value);
  void put(const KyCmColor& value);
  void putHandle(std::uint64_t handle);
  const std::string& nameBehind(KyDbObjectId id);

  KyDbDatabase& m_database;
  std::string m_text;  // what the file does not have yet
  std::size_t m_objectCount = 0;
  std::vector<Scope> m_scopes;
  Defaults* m_recording = nullptr;  // a new object is being visited
  bool m_isForced = false;          // the next field is written whatever it holds
  bool m_hasDash = false;           // the next line opens an item
  char m_groupCode[8] = {};

  std::unordered_map<const KyRxClass*, Defaults> m_defaults;
  std::pair<const KyRxClass*, Defaults*> m_lastDefaults;
  Owner m_lastOwner;
  std::array<std::pair<KyDbObjectId, std::string>, 64> m_names;  // of the ids met last
};
