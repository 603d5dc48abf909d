// The drawing database: all objects by handle, the header variables, the symbol tables and the root dictionary.
#pragma once

#include <array>

#include "platform/host/database/db_dictionary.h"
#include "platform/host/database/db_header.h"
#include "platform/host/database/db_tables.h"

class KyDbDatabase : public KyDbHeader {
 public:
  enum class Contents { Default, Empty };  // Empty: to read a file into
  explicit KyDbDatabase(Contents contents = Contents::Default);
  KyDbDatabase(const KyDbDatabase&) = delete;
  KyDbDatabase& operator=(const KyDbDatabase&) = delete;
  ~KyDbDatabase();
  void disableUndoRecording() {}  // there is none

  // Symbol tables and dictionaries.
  KyDbObjectId symbolTableId(SymbolTable kind) const { return m_tables[static_cast<std::size_t>(kind)]; }
  template <class T>
  Status getSymbolTable(T*& table, OpenMode mode) const {
    return kydbOpenObject(table, symbolTableId(T::kKind), mode);
  }
  KyDbObjectId namedObjectsId() const { return m_namedObjects; }
  KyDbObjectId groupDictionaryId() const { return m_groups; }
  KyDbObjectId mlineStyleDictionaryId() const { return m_mlineStyles; }
  KyDbObjectId layoutDictionaryId() const { return m_layouts; }
  Status namedObjects(KyDbDictionary*& dictionary, OpenMode mode) const;
  Status groupDictionary(KyDbDictionary*& dictionary, OpenMode mode) const;
  Status getMLStyleDictionary(KyDbDictionary*& dictionary, OpenMode mode) const;
  Status layoutDictionary(KyDbDictionary*& dictionary, OpenMode mode) const;

  KyDbObjectId layerZeroId() const { return m_layerZero; }
  KyDbObjectId byLayerLinetypeId() const { return m_byLayer; }
  KyDbObjectId byBlockLinetypeId() const { return m_byBlock; }
  KyDbObjectId continuousLinetypeId() const { return m_continuous; }
  KyDbObjectId modelSpaceId() const { return m_modelSpace; }
  KyDbObjectId currentSpaceId() const { return m_currentSpace; }
  [[nodiscard]] Status setCurrentSpace(KyDbObjectId blockId);

  // Objects. addObject serves containers (which name themselves as owner) and objects that no container holds.
  // Ok: the object belongs to the database and is open for write; release() it and close it.
  Status addObject(KyDbObject* object, KyDbObjectId& id, KyDbObjectId owner = KyDbObjectId());
  // The same for a container, which enters the object into its lists. When that throws, the object is its maker's
  // again.
  template <class Enter>
  Status addObject(KyDbObject* object, KyDbObjectId& id, KyDbObjectId owner, Enter enter) {
    if (Status status = addObject(object, id, owner); failed(status)) return status;
    try {
      return enter();
    } catch (...) {
      takeBack(object);
      throw;
    }
  }
  Status getKyDbObjectId(KyDbObjectId& id, bool create, const KyString& handleText) const;  // UnknownObject
  KyDbObject* objectAt(std::uint64_t handle) const {  // without opening it, erased ones too; null for none
    std::size_t page = handle / kPageSize;
    return page < m_pages.size() && m_pages[page] ? (*m_pages[page])[handle % kPageSize].get() : nullptr;
  }
  KyDbObjectId idOf(std::uint64_t handle) const {
    return handle == 0 ? KyDbObjectId() : KyDbObjectId::fromU64(m_number << KyDbObjectId::kHandleBits | handle);
  }
  int objectCount() const { return m_objectCount; }          // erased ones too
  std::uint64_t nextHandle() const { return m_nextHandle; }  // that a new object gets

  const std::vector<KyDbObjectId>& referencesTo(KyDbObjectId block) const;  // block references, in order

  // EXTMIN and EXTMAX from the entities of model space; 0 when none has extents.
  Status updateExt(bool bestFit = false);
  // Reads one definition of a ".lin" text file into the linetype table. KeyNotFound, FileNotFound, DuplicateRecordName.
  Status loadLineTypeFile(const KyString& linetypeName, const KyString& path);

  // Drawing files. Saving replaces the target when it is complete; the database keeps its own file name.
  Status saveAs(const KyString& path, bool backup = false, int version = 31);
  // Only into an empty database, which stays empty on failure. What is damaged is also printed, with its line.
  Status readDwgFile(const KyString& path, int openMode = 3, bool convertCodePage = false);
  Status getFilename(KyString& path) const;  // NotApplicable without a file
  void setFilename(const KyString& path) { m_filename = path; }
  const wchar_t* originalFileName() const;  // null without a file

 private:
  struct Registered {};
  explicit KyDbDatabase(Registered);
  friend class KyDbDrawingReader;
  friend class KyDbDrawingWriter;
  friend std::vector<KyDbObjectId> openObjects();
  static constexpr std::size_t kPageSize = 1024;
  using Page = std::array<std::unique_ptr<KyDbObject>, kPageSize>;

  void makeContents();      // of a new drawing
  void completeContents();  // what no drawing lacks
  void collectOpenObjects(std::vector<KyDbObjectId>& ids) const;
  template <class Action>
  void forEachObject(Action action) const {  // in the order of the handles, erased ones too
    for (const std::unique_ptr<Page>& page : m_pages) {
      if (!page) continue;
      for (const std::unique_ptr<KyDbObject>& object : *page)
        if (object) action(*object);
    }
  }
  void makeResident(KyDbObject* object, std::uint64_t handle, KyDbObjectId owner);
  void makePartsResident(KyDbObject* object);
  void takeBack(KyDbObject* object) noexcept;  // out of the database, with its parts
  void clear();
  void visitFile(KyDbFields& fields);  // the head of a drawing file

  std::uint64_t m_number = 0;  // the upper part of its ids
  std::uint64_t m_nextHandle = 1;
  std::vector<std::unique_ptr<Page>> m_pages;
  int m_objectCount = 0;

  struct References {  // made anew when something has changed since
    std::uint64_t state = 0;
    std::unordered_map<KyDbObjectId, std::vector<KyDbObjectId>> byBlock;
  };
  mutable References m_references;

  std::array<KyDbObjectId, kSymbolTableCount> m_tables;
  KyDbObjectId m_namedObjects, m_groups, m_mlineStyles, m_layouts;
  KyDbObjectId m_layerZero, m_byLayer, m_byBlock, m_continuous, m_modelSpace, m_currentSpace;
  KyString m_filename;
};
