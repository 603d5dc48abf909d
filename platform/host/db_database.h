// The drawing database: all objects by handle, the header variables, the symbol tables and the root dictionary.
#pragma once

#include <array>

#include "platform/host/db_dictionary.h"
#include "platform/host/db_dim_settings.h"
#include "platform/host/db_object.h"
#include "platform/host/db_summary.h"
#include "platform/host/db_tables.h"

struct KyDbAnnotationScale {
  double factor = 1.0;
};

class KyDbDatabase {
 public:
  enum class Contents { Default, Empty };  // Empty: to read a file into
  explicit KyDbDatabase(Contents contents = Contents::Default);
  KyDbDatabase(const KyDbDatabase&) = delete;
  KyDbDatabase& operator=(const KyDbDatabase&) = delete;
  ~KyDbDatabase();
  void disableUndoRecording() {}  // there is none

  // Header variables. A setter answers InvalidInput for a value out of range.
  KYDB_RANGED_PROPERTIES((std::int16_t, lunits, setLunits, 2, 1, 5),  // 3 and 4 mean feet and inches
                         (std::int16_t, luprec, setLuprec, 4, 0, 8), (std::int16_t, aunits, setAunits, 0, 0, 4),
                         (std::int16_t, auprec, setAuprec, 0, 0, 8), (std::int16_t, insunits, setInsunits, 4, 0, 24),
                         (std::int16_t, measurement, setMeasurement, 1, 0, 1),  // 0 imperial, 1 metric
                         (double, ltscale, setLtscale, 1.0, 1e-300, 1e300),
                         (double, celtscale, setCeltscale, 1.0, 1e-300, 1e300),
                         (std::int16_t, celweight, setCelweight, -1, -3, 211),
                         (std::int16_t, attmode, setAttmode, 1, 0,
                          2),  // 0 no attributes, 1 each by its own flag, 2 all
                         (std::int16_t, pdmode, setPdmode, 0, 0, 100), (double, pdsize, setPdsize, 0.0, -1e300, 1e300),
                         (int, isolines, setIsolines, 4, 0, 2047))
  KYDB_PROPERTIES((KyGePoint3d, extmin, setExtmin), (KyGePoint3d, extmax, setExtmax),
                  (KyGePoint2d, plimmin, setPlimmin), (KyGePoint2d, plimmax, setPlimmax, 420.0, 297.0),
                  (KyDbObjectId, clayer, setClayer), (KyDbObjectId, celtype, setCeltype),
                  (KyCmColor, cecolor, setCecolor), (KyDbObjectId, textstyle, setTextstyle),
                  (KyDbObjectId, dimstyle, setDimstyle), (KyDbObjectId, cmlstyleID, setCmlstyleID),
                  (bool, psltscale, setPsltscale, false), (bool, msltscale, setMsltscale, false),
                  (bool, splframe, setSplframe, false), (bool, fillmode, setFillmode, true),
                  (bool, lineWeightDisplay, setLineWeightDisplay, false), (int, xclipFrame, setXclipFrame, 0),
                  (bool, cameraDisplay, setCameraDisplay, false))
  const KyDbDimSettings& dimSettings() const { return m_dimSettings; }
  KyDbDimSettings& dimSettings() { return m_dimSettings; }
  Status setDimstyleData(const KyDbDimStyleTableRecord* style);  // the header's dimension settings become the style's
  Status setDimstyleData(KyDbObjectId styleId);
  const KyDbAnnotationScale* annotationScale() const {
    return m_annotationScale ? &*m_annotationScale : nullptr;
  }  // null while none is set
  void setAnnotationScale(const KyDbAnnotationScale* scale);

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
  Status setCurrentSpace(KyDbObjectId blockId);

  // Objects. addObject serves containers (which name themselves as owner) and objects that no container holds.
  // Ok: the object belongs to the database and is open for write; release() it and close it.
  Status addObject(KyDbObject* object, KyDbObjectId& id, KyDbObjectId owner = KyDbObjectId());
  Status getKyDbObjectId(KyDbObjectId& id, bool create, const KyString& handleText) const;  // UnknownObject
  KyDbObject* objectAt(std::uint64_t handle) const {  // without opening it, erased ones too; null for none
    std::size_t page = handle / kPageSize;
    return page < m_pages.size() && m_pages[page] ? (*m_pages[page])[handle % kPageSize].get() : nullptr;
  }
  std::uint64_t handleEnd() const { return m_nextHandle; }  // above every handle that was ever given out
  int objectCount() const { return m_objectCount; }         // erased ones too

  const std::vector<KyDbObjectId>& referencesTo(KyDbObjectId block) const;  // block references, in order

  Status updateExt(
      bool bestFit = false);  // EXTMIN and EXTMAX from the entities of model space; 0 when none has extents
  // Reads one definition of a ".lin" text file into the linetype table. KeyNotFound, FileNotFound, DuplicateRecordName.
  Status loadLineTypeFile(const KyString& linetypeName, const KyString& path);

  // Drawing files. Saving replaces the target when it is complete; the database keeps its own file name.
  Status saveAs(const KyString& path, bool backup = false, int version = 31);
  // Only into an empty database, which stays empty on failure. What is damaged is also printed, with its line.
  Status readDwgFile(const KyString& path, int openMode = 3, bool convertCodePage = false);
  Status getFilename(KyString& path) const;  // NotApplicable without a file
  void setFilename(const KyString& path) { m_filename = path; }
  const wchar_t* originalFileName() const;  // null without a file
  const KyDbSummaryInfo& summaryInfo() const { return m_summary; }
  void setSummaryInfo(const KyDbSummaryInfo& info) { m_summary = info; }
  // A device-independent bitmap: header, palette, pixels. Empty = none.
  const std::vector<std::uint8_t>& thumbnailBitmap() const { return m_thumbnail; }
  Status setThumbnailBitmap(std::vector<std::uint8_t> bitmap) { return m_thumbnail = std::move(bitmap), Status::Ok; }

 private:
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
  void clear();
  void visitHeader(KyDbFields& fields);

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
  KyDbDimSettings m_dimSettings;
  std::optional<KyDbAnnotationScale> m_annotationScale;
  KyString m_filename;
  std::vector<std::uint8_t> m_thumbnail;
  KyDbSummaryInfo m_summary;
};
