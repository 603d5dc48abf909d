// Symbol tables and their records. Names compare without regard to case; the order of a table is that of adding.
#pragma once

#include <unordered_map>

#include "platform/host/annotation/db_dim_settings.h"
#include "platform/host/database/db_object.h"

class KyDbEntity;
class KyDbSortentsTable;

enum class SymbolTable : std::uint8_t { Block, Layer, Linetype, TextStyle, DimStyle, View, Viewport, Ucs, RegApp };
constexpr int kSymbolTableCount = 9;

enum class WalkFrom : std::uint8_t { Start, End };
enum class Erased : std::uint8_t { Skip, Include };

// Walks ids in order. What is appended during a walk is met too.
class KyDbIdIterator {
 public:
  KyDbIdIterator(const std::vector<KyDbObjectId>& ids, WalkFrom from, Erased erased);
  bool done() const;
  void step();
  KyDbObjectId id() const;
  template <class T>
  Status open(T*& object, OpenMode mode) const {
    return kydbOpenObject(object, id(), mode, m_erased == Erased::Include);
  }

 private:
  void skipErased();
  const std::vector<KyDbObjectId>& m_ids;
  std::size_t m_at = 0;
  WalkFrom m_from;
  Erased m_erased;
};

class KyDbSymbolTableIterator : public KyDbIdIterator {
 public:
  using KyDbIdIterator::KyDbIdIterator;
  KyDbObjectId recordId() const { return id(); }
  template <class T>
  Status record(T*& record, OpenMode mode) const {
    return open(record, mode);
  }
};

class KyDbBlockIterator : public KyDbIdIterator {
 public:
  using KyDbIdIterator::KyDbIdIterator;
  KyDbObjectId entityId() const { return id(); }
  template <class T>
  Status entity(T*& entity, OpenMode mode) const {
    return open(entity, mode);
  }
};

class KyDbSymbolTableRecord : public KyDbObject {
  KYRX_CLASS(KyDbSymbolTableRecord, KyDbObject)
  const KyString& name() const { return m_name; }
  Status getName(KyString& name) const { return name = m_name, Status::Ok; }
  [[nodiscard]] Status setName(
      const KyString& name);  // InvalidInput: empty; DuplicateRecordName: another record of the table has it
  // Came with an external reference and is named "xref|name"; resolved while that reference is loaded.
  bool isDependent() const { return !m_xrefBlock.isNull(); }
  bool isResolved() const;
  KyDbObjectId xrefBlock() const { return m_xrefBlock; }
  void setXrefBlock(KyDbObjectId id) { m_xrefBlock = id; }
  void visitFields(KyDbFields& fields) override;

 protected:
  bool mayReturn() const override;

 private:
  KyString m_name;
  KyDbObjectId m_xrefBlock;
};

class KyDbSymbolTable : public KyDbObject {
  KYRX_CLASS(KyDbSymbolTable, KyDbObject)
  Status getAt(const KyString& name, KyDbObjectId& id) const;  // KeyNotFound
  template <class T>
  requires std::derived_from<T, KyDbObject> Status getAt(const KyString& name, T*& record, OpenMode mode)
  const {
    KyDbObjectId id;
    record = nullptr;
    Status status = getAt(name, id);
    return failed(status) ? status : kydbOpenObject(record, id, mode);
  }
  bool has(const KyString& name) const;

  // Ok: the record belongs to the database and is open for write; release() it and close it. DuplicateRecordName.
  Status add(KyDbSymbolTableRecord* record, KyDbObjectId& id);
  Status add(KyDbSymbolTableRecord* record);
  // The same for a record that nobody needs when it is refused: it closes itself or is deleted.
  template <class T>
  KyDbOpened<T> add(std::unique_ptr<T> record) {
    Status status = add(record.get());
    return failed(status) ? KyDbOpened<T>(status) : KyDbOpened<T>(record.release());
  }

  std::unique_ptr<KyDbSymbolTableIterator> newIterator(WalkFrom from = WalkFrom::Start,
                                                       Erased erased = Erased::Skip) const;
  const std::vector<KyDbObjectId>& recordIds() const { return m_records; }  // erased ones too
  bool isContainer() const override { return true; }
  virtual SymbolTable kind() const = 0;

 protected:
  virtual const KyRxClass* recordClass() const = 0;
  virtual bool allowsDuplicates() const { return false; }
  Status adopt(KyDbObject& object) override;

 private:
  friend class KyDbSymbolTableRecord;
  KyDbSymbolTableRecord* find(const KyString& name) const;

  std::vector<KyDbObjectId> m_records;
  std::unordered_map<KyString, KyDbObjectId, KyStringNoCaseHash, KyStringNoCaseEqual> m_byName;
};

#define KYDB_SYMBOL_TABLE(Class, Record, Kind)              \
  class Class : public KyDbSymbolTable {                    \
    KYDB_OBJECT(Class, KyDbSymbolTable)                     \
    static constexpr SymbolTable kKind = SymbolTable::Kind; \
    SymbolTable kind() const override { return kKind; }     \
                                                            \
   protected:                                               \
    const KyRxClass* recordClass() const override;          \
  };

KYDB_SYMBOL_TABLE(KyDbBlockTable, KyDbBlockTableRecord, Block)
KYDB_SYMBOL_TABLE(KyDbLayerTable, KyDbLayerTableRecord, Layer)
KYDB_SYMBOL_TABLE(KyDbLinetypeTable, KyDbLinetypeTableRecord, Linetype)
KYDB_SYMBOL_TABLE(KyDbTextStyleTable, KyDbTextStyleTableRecord, TextStyle)
KYDB_SYMBOL_TABLE(KyDbDimStyleTable, KyDbDimStyleTableRecord, DimStyle)
KYDB_SYMBOL_TABLE(KyDbViewTable, KyDbViewTableRecord, View)
KYDB_SYMBOL_TABLE(KyDbUCSTable, KyDbUCSTableRecord, Ucs)
KYDB_SYMBOL_TABLE(KyDbRegAppTable, KyDbRegAppTableRecord, RegApp)

class KyDbViewportTable : public KyDbSymbolTable {  // takes any number of records of one name
  KYDB_OBJECT(KyDbViewportTable, KyDbSymbolTable)
  static constexpr SymbolTable kKind = SymbolTable::Viewport;
  SymbolTable kind() const override { return kKind; }

 protected:
  const KyRxClass* recordClass() const override;
  bool allowsDuplicates() const override { return true; }
};

class KyDbLayerTableRecord : public KyDbSymbolTableRecord {
  KYDB_OBJECT(KyDbLayerTableRecord, KyDbSymbolTableRecord)
  KYDB_PROPERTIES((bool, isOff, setIsOff, false), (bool, isLocked, setIsLocked, false),
                  (bool, isPlottable, setIsPlottable, true), (KyCmColor, color, setColor, KyCmColor::fromIndex(7)),
                  (std::int16_t, lineWeight, setLineWeight, -3), (KyString, description, setDescription))
  bool isFrozen() const { return m_isFrozen; }
  [[nodiscard]] Status setIsFrozen(bool frozen);      // Refused for the current layer
  KyDbObjectId linetype() const;                      // "Continuous" until set
  [[nodiscard]] Status setLinetype(KyDbObjectId id);  // a null id is refused and the old one kept
  void visitFields(KyDbFields& fields) override;

 private:
  bool m_isFrozen = false;
  KyDbObjectId m_linetype;
};

class KyDbLinetypeTableRecord : public KyDbSymbolTableRecord {
  KYDB_OBJECT(KyDbLinetypeTableRecord, KyDbSymbolTableRecord)
  KYDB_PROPERTIES((KyString, comments, setComments), (bool, isScaledToFit, setIsScaledToFit, false),
                  (double, patternLength, setPatternLength, 0.0))
  // A positive length is a dash, a negative one a gap, 0 a dot. A null shape style: no symbol.
  int numDashes() const { return static_cast<int>(m_dashes.size()); }
  [[nodiscard]] Status setNumDashes(int count);
  double dashLengthAt(int index) const { return at(index).length; }
  [[nodiscard]] Status setDashLengthAt(int index, double length);
  KyDbObjectId shapeStyleAt(int index) const { return at(index).shapeStyle; }
  [[nodiscard]] Status setShapeStyleAt(int index, KyDbObjectId style);
  int shapeNumberAt(int index) const { return at(index).shapeNumber; }
  KyGeVector2d shapeOffsetAt(int index) const { return at(index).offset; }
  [[nodiscard]] Status setShapeOffsetAt(int index, const KyGeVector2d& offset);
  double shapeScaleAt(int index) const { return at(index).scale; }
  [[nodiscard]] Status setShapeScaleAt(int index, double scale);
  double shapeRotationAt(int index) const { return at(index).rotation; }  // radians
  [[nodiscard]] Status setShapeRotationAt(int index, double rotation);
  const KyString& textAt(int index) const { return at(index).text; }  // empty for a shape
  [[nodiscard]] Status setTextAt(int index, const KyString& text);
  void visitFields(KyDbFields& fields) override;

 private:
  struct Dash {
    double length = 0.0;
    KyDbObjectId shapeStyle;
    int shapeNumber = 0;
    KyGeVector2d offset;
    double scale = 1.0;
    double rotation = 0.0;
    KyString text;
    void visitFields(KyDbFields& fields);
  };
  const Dash& at(int index) const;  // an empty one out of range
  template <class T>
  Status set(int index, T Dash::*member, const T& value);
  std::vector<Dash> m_dashes;
};

class KyDbTextStyleTableRecord : public KyDbSymbolTableRecord {
  KYDB_OBJECT(KyDbTextStyleTableRecord, KyDbSymbolTableRecord)
  KYDB_PROPERTIES((KyString, bigFontFileName, setBigFontFileName), (double, obliquingAngle, setObliquingAngle, 0.0),
                  (double, trackingPercent, setTrackingPercent, 1.0), (bool, isBackward, setIsBackward, false),
                  (bool, isUpsideDown, setIsUpsideDown, false), (bool, isVertical, setIsVertical, false),
                  (bool, isUnderlined, setIsUnderlined, false), (bool, isOverlined, setIsOverlined, false),
                  (bool, isShapeFile, setIsShapeFile, false))
  KYDB_RANGED_PROPERTIES((double, textSize, setTextSize, 0.0, 0.0, 1e300),  // 0 = not fixed
                         (double, xScale, setXScale, 1.0, 0.01, 100.0))
  const KyString& fileName() const { return m_fileName; }
  Status setFileName(const KyString& name);  // clears the typeface
  Status font(KyString& typeface, bool& bold, bool& italic, int& charset, int& pitch, int& family) const;
  Status setFont(const KyString& typeface, bool bold, bool italic, int charset, int pitch,
                 int family);  // clears the file
  void visitFields(KyDbFields& fields) override;

 private:
  KyString m_fileName = L"txt";
  KyString m_typeface;
  bool m_isBold = false;
  bool m_isItalic = false;
  int m_charset = 0;
  int m_pitch = 0;
  int m_family = 0;
};

class KyDbDimStyleTableRecord : public KyDbSymbolTableRecord, public KyDbDimSettings {
  KYDB_OBJECT(KyDbDimStyleTableRecord, KyDbSymbolTableRecord)
  void visitFields(KyDbFields& fields) override;

 protected:
  KyDbDatabase* settingsDatabase() const override { return database(); }
};

class KyDbRegAppTableRecord : public KyDbSymbolTableRecord {
  KYDB_OBJECT(KyDbRegAppTableRecord, KyDbSymbolTableRecord)
};

class KyDbUCSTableRecord : public KyDbSymbolTableRecord {
  KYDB_OBJECT(KyDbUCSTableRecord, KyDbSymbolTableRecord)
  KYDB_ONLY_PROPERTIES((KyGePoint3d, origin, setOrigin), (KyGeVector3d, xAxis, setXAxis, 1.0, 0.0, 0.0),
                       (KyGeVector3d, yAxis, setYAxis, 0.0, 1.0, 0.0))
};

class KyDbAbstractViewTableRecord : public KyDbSymbolTableRecord {  // clip distances count from the target
  KYRX_CLASS(KyDbAbstractViewTableRecord, KyDbSymbolTableRecord)
  KYDB_ONLY_PROPERTIES((KyGePoint2d, centerPoint, setCenterPoint), (double, width, setWidth, 1.0),
                       (double, height, setHeight, 1.0), (KyGePoint3d, target, setTarget),
                       (KyGeVector3d, viewDirection, setViewDirection, 0.0, 0.0, 1.0),
                       (double, viewTwist, setViewTwist, 0.0), (double, lensLength, setLensLength, 50.0),
                       (bool, frontClipEnabled, setFrontClipEnabled, false),
                       (double, frontClipDistance, setFrontClipDistance, 0.0),
                       (bool, backClipEnabled, setBackClipEnabled, false),
                       (double, backClipDistance, setBackClipDistance, 0.0))
};

class KyDbViewTableRecord : public KyDbAbstractViewTableRecord {
  KYDB_OBJECT(KyDbViewTableRecord, KyDbAbstractViewTableRecord)
  KYDB_PROPERTIES((KyString, categoryName, setCategoryName))
  Status getUcs(KyGePoint3d& origin, KyGeVector3d& xAxis, KyGeVector3d& yAxis) const;  // NotApplicable without one
  Status setUcs(const KyGePoint3d& origin, const KyGeVector3d& xAxis, const KyGeVector3d& yAxis);
  Status setUcsToWorld();
  void visitFields(KyDbFields& fields) override;

 private:
  bool m_hasUcs = false;
  KyGePoint3d m_ucsOrigin;
  KyGeVector3d m_ucsXAxis{1.0, 0.0, 0.0};
  KyGeVector3d m_ucsYAxis{0.0, 1.0, 0.0};
};

class KyDbViewportTableRecord
    : public KyDbAbstractViewTableRecord {  // a tile of model space; corners in the unit square
  KYDB_OBJECT(KyDbViewportTableRecord, KyDbAbstractViewTableRecord)
  KYDB_PROPERTIES((KyGePoint2d, lowerLeftCorner, setLowerLeftCorner, 0.0, 0.0),
                  (KyGePoint2d, upperRightCorner, setUpperRightCorner, 1.0, 1.0),
                  (bool, gridEnabled, setGridEnabled, false),
                  (KyGePoint2d, gridIncrements, setGridIncrements, 10.0, 10.0),
                  (std::int16_t, gridMajor, setGridMajor, 5), (bool, iconEnabled, setIconEnabled, true),
                  (bool, iconAtOrigin, setIconAtOrigin, true), (bool, ucsFollowMode, setUcsFollowMode, false),
                  (KyDbObjectId, ucsName, setUcsName))
  Status getUcs(KyGePoint3d& origin, KyGeVector3d& xAxis, KyGeVector3d& yAxis) const;
  Status setUcs(const KyGePoint3d& origin, const KyGeVector3d& xAxis, const KyGeVector3d& yAxis);
  void visitFields(KyDbFields& fields) override;

 private:
  KyGePoint3d m_ucsOrigin;
  KyGeVector3d m_ucsXAxis{1.0, 0.0, 0.0};
  KyGeVector3d m_ucsYAxis{0.0, 1.0, 0.0};
};

enum class XrefStatus : std::uint8_t { NotAnXref = 0, Resolved = 1, Unloaded = 2, FileNotFound = 4, Unresolved = 5 };

class KyDbBlockTableRecord : public KyDbSymbolTableRecord {  // its entities stand in the order of appending
  KYDB_OBJECT(KyDbBlockTableRecord, KyDbSymbolTableRecord)
  KYDB_PROPERTIES((KyGePoint3d, origin, setOrigin), (KyString, comments, setComments),
                  (int, blockScaling, setBlockScaling, 0), (bool, isExplodable, setExplodable, true),
                  (KyDbObjectId, layout, setLayout))
  KyDbBlockTableRecord();
  KyDbBlockTableRecord(const KyDbBlockTableRecord& other);  // without entities
  ~KyDbBlockTableRecord() override;

  // Only into a record that is in the block table and open for write. Ok: the entity belongs to the database and is
  // open for write; release() it and close it.
  Status appendKyDbEntity(KyDbObjectId& id, KyDbEntity* entity);
  Status appendKyDbEntity(KyDbEntity* entity);
  // The same for an entity that nobody needs when it is refused: it closes itself or is deleted.
  template <class T>
  KyDbOpened<T> append(std::unique_ptr<T> entity) {
    Status status = appendKyDbEntity(entity.get());
    return failed(status) ? KyDbOpened<T>(status) : KyDbOpened<T>(entity.release());
  }
  std::unique_ptr<KyDbBlockIterator> newIterator(WalkFrom from = WalkFrom::Start, Erased erased = Erased::Skip) const;
  const std::vector<KyDbObjectId>& entityIds() const { return m_entities; }  // erased ones too
  Status getGeomExtents(KyDbExtents& extents) const;                         // NoExtents: no entity has any

  bool isLayout() const { return !m_layout.isNull(); }
  bool isAnonymous() const { return name().startsWith(L"*"); }
  bool hasAttributeDefinitions() const;
  // The inserts that show this block, in order of creation; direct: not those that reach it through other blocks.
  Status getBlockReferenceIds(KyDbObjectIdArray& ids, bool directOnly = true, bool forceValid = false) const;
  // Fails for reading when there is none.
  Status getSortentsTable(KyDbSortentsTable*& table, OpenMode mode, bool createWhenMissing = false);

  // External references: a drawing file that stands in for the block's contents. A record that has a path is one.
  bool isFromExternalReference() const { return !m_path.isEmpty() && !m_isOverlay; }
  bool isFromOverlayReference() const { return !m_path.isEmpty() && m_isOverlay; }
  XrefStatus xrefStatus() const;
  KyDbDatabase* xrefDatabase() const { return m_xrefDatabase.get(); }  // null when not loaded
  const KyString& path() const { return m_path; }
  Status pathName(KyString& path) const;  // NotApplicable: no external reference
  [[nodiscard]] Status setPathName(const KyString& path);
  bool isOverlay() const { return m_isOverlay; }
  void setIsOverlay(bool overlay) { m_isOverlay = overlay; }
  bool isUnloaded() const { return m_isUnloaded; }
  void releaseXref();     // unresolved until it is loaded again
  void clearXrefFlags();  // an ordinary block again
  void visitFields(KyDbFields& fields) override;
  bool isContainer() const override { return true; }

 protected:
  Status adopt(KyDbObject& object) override;

 private:
  friend class KyDbXrefLoader;
  std::vector<KyDbObjectId> m_entities;
  KyString m_path;
  bool m_isOverlay = false;
  bool m_isUnloaded = false;
  bool m_wasNotFound = false;
  std::unique_ptr<KyDbDatabase> m_xrefDatabase;
};
