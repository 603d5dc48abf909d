// One open design file, whatever its version, as the rest of the module holds it.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "core/design/color_table.h"
#include "core/design/conversion_data.h"
#include "core/design/level_base.h"
#include "core/design/model_base.h"
#include "core/session/host_records.h"
#include "core/session/module_state.h"
#include "platform/host/database/db_object.h"

class MsPostedElement;

// What a conversion has learnt about a file (which host object came from which element, which names are taken), put
// aside while a nested conversion of the same file runs. Each kind of file derives its own.
class MsTransStateSnapshot {
 public:
  virtual ~MsTransStateSnapshot() = default;
};

// A reference attachment of a file, as far as it names another file.
struct MsReferenceNames {
  KyString fullFileSpec;
  KyString attachName;
  KyString modelName;          // empty: the first model
  bool isSameDgnFile = false;  // attached to itself
};

// A file that shows in the design through an attachment, where it lies or would lie.
struct MsAttachedFile {
  KyString path;
  std::int32_t nestDepth = 99;  // how many levels of its own references show
};

struct MsLineStyleNumber {
  KyString name;
  std::uint32_t number = 0;
};

struct MsTagSetDefinition {
  struct Tag {
    KyString name;
    std::uint16_t index = 0;
    std::uint16_t type = 0;  // 1 text, 3 integer, 4 floating point
  };
  KyString name;
  std::vector<Tag> tags;
};

enum class PostForm : std::uint8_t { Single, List };

class MsDatabaseBase {
 public:
  using NameMap = std::map<KyString, KyString>;

  virtual ~MsDatabaseBase() = default;
  virtual DgnFormat getFormatVersion() const = 0;
  bool isV7() const { return getFormatVersion() == DgnFormat::V7; }
  virtual const KyString& getFileName() const = 0;

  virtual std::uint32_t addRef() = 0;
  virtual std::uint32_t getRefCount() const = 0;
  virtual std::uint32_t release() = 0;  // lowers the use count, never deletes
  virtual bool canRelease() const = 0;  // no model is in use
  [[nodiscard]] virtual Status save() = 0;
  virtual void close() = 0;    // gives one use back; afterwards the object may be gone
  std::uint32_t hostUses = 0;  // among all uses: a host can't give back those that the module itself has

  virtual MsModelsBase& getModels() = 0;
  virtual MsModelBase* getActiveModel() = 0;
  virtual void setActiveModel(MsModelBase* model) = 0;
  virtual std::uint32_t getLevelCount() const = 0;
  virtual MsLevelbase* getLevel(std::uint32_t index) const = 0;  // null past the last
  // Layers of the drawing before that share a level with the one that named it: the codes of these levels.
  virtual std::vector<std::pair<KyString, std::uint32_t>> getFurtherLayers() const { return {}; }
  virtual MsColorTableBase* getColorTable() = 0;
  virtual MsColorBookCacheBase* getColorBookCache() { return nullptr; }
  virtual std::vector<MsAttachedFile> getAttachedFiles() { return {}; }  // without the design itself
  virtual bool getHeaderOption() const = 0;                              // the file shows lengths as decimal numbers

  // What the design tells of the drawing that it is made of, in the words of common/references/sources.h. Nothing shows
  // it; MsOpenFilesBase::readSourceDrawing finds it without opening the file.
  [[nodiscard]] virtual Status setSourceDrawing(const KyString& told) = 0;  // of a new one
  virtual KyString getSourceDrawing() = 0;

  // The translation state. A snapshot is a copy of it; only the elements that wait for others move there.
  virtual void resetTransState() = 0;
  virtual std::unique_ptr<MsTransStateSnapshot> snapshotTransState() = 0;
  virtual void restoreTransState(std::unique_ptr<MsTransStateSnapshot> snapshot) = 0;

  // Kept for the conversions, not read here.
  virtual const MsDgnImportOptions& getSettingsRecord() const = 0;
  virtual void setSettingsRecord(const MsDgnImportOptions& options) = 0;
  virtual const MsDgnExportOptions& getTransOptions() const = 0;
  virtual void setTransOptions(const MsDgnExportOptions& options) = 0;
  virtual std::uint16_t getOptionWord() const = 0;  // flagA and, above it, flagB of MsDgnConvertItemOptions
  virtual void setOptionWord(std::uint16_t word) = 0;

  // ---- What a conversion records in the translation state.
  template <class T>
  T& conversionData() {  // a cache of a single source
    return allConversionData().of<T>();
  }
  [[nodiscard]] virtual Status collectDwgSymbolNames(KyDbDatabase& drawing) = 0;  // the names that are taken there
  virtual std::uint64_t getPostedCount() const = 0;  // host objects made so far, for the element limit
  virtual void setPostedCount(std::uint64_t count) = 0;
  virtual void recordPostedObject(MsPostedElement& element, KyDbObjectId id, PostForm form) = 0;
  virtual void addImportedText(KyDbObjectId id) = 0;  // texts, whose alignment the import adjusts at its end
  virtual const KyDbObjectIdArray& getImportedTexts() const = 0;
  virtual void setLineStyleForLinetype(KyDbObjectId linetype, std::uint32_t lineStyle) = 0;  // export
  virtual void setLinetypeForLineStyle(std::uint32_t lineStyle, KyDbObjectId linetype) = 0;  // import
  virtual std::optional<std::uint32_t> getLineStyleForLinetype(KyDbObjectId linetype) const = 0;

  // Of the drawing that is being converted, looked up once; null ids without one.
  virtual KyDbObjectId getLayerZeroId() = 0;
  virtual KyDbObjectId getByLayerLinetypeId() = 0;
  virtual KyDbObjectId getByBlockLinetypeId() = 0;
  virtual KyDbObjectId getContinuousLinetypeId() = 0;

  // ---- Version 7 only: what the layer export recorded. Elements of such a file carry no "by level".
  virtual std::uint8_t getLayerColor(KyDbObjectId) const { return 0; }
  virtual std::uint8_t getLayerWeight(KyDbObjectId) const { return 0; }
  virtual std::optional<KyDbObjectId> getLayerLinetype(KyDbObjectId) const { return std::nullopt; }

  // ---- Version 8 only: names that the tables got on the other side, line styles, references, tag sets.
  virtual NameMap getLevelNameMap(TransDirection) const {
    return {};
  }                                                                    // import: level to layer; export: layer to level
  virtual NameMap getNameMapCopy(TransDirection) const { return {}; }  // the same for line styles and linetypes
  virtual std::vector<MsLineStyleNumber> getLineStyleNumbers() const { return {}; }
  virtual std::optional<MsReferenceNames> findReference(std::uint64_t) const { return std::nullopt; }
  [[nodiscard]] virtual Status addTagSetDefinition(const MsTagSetDefinition&, std::uint64_t&) {
    return Status::MissingObject;
  }

 private:
  virtual MsConversionData& allConversionData() = 0;
};
