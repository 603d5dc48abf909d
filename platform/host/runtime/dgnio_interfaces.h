// What the host declares and the module implements: how the database reaches design files without linking to the
// module. The order of the operations is fixed and the destructor comes last. What is handed out stays the module's.
#pragma once

#include <cstdint>

#include "platform/host/geometry/ge.h"
#include "platform/host/runtime/ky_array.h"
#include "platform/host/runtime/ky_string.h"
#include "platform/host/runtime/status.h"

class KyDbDatabase;
class KyDbObjectId;
struct MsDgnConvertItemOptions;
struct MsDgnReferenceRecord;
struct MsReportRecord;

using DgnFileHandle = void*;  // null and all ones are no handles
using DgnItemHandle = void*;
using DgnMessageCallback = std::uint8_t (*)(MsReportRecord* record, void* data);

class IKyDbDgnIO {
 public:
  virtual bool isAvailable() = 0;  // true
  virtual DgnFileHandle loadFile(const wchar_t* path, const wchar_t* secondPath, std::uint32_t accessMode,
                                 std::uint32_t shareMode) = 0;
  virtual std::uint32_t closeFile(DgnFileHandle file) = 0;
  virtual std::uint32_t getItemCount(DgnFileHandle file) = 0;
  virtual void getReferenceFiles(DgnFileHandle file, KyArray<MsDgnReferenceRecord*>& records) = 0;
  virtual DgnItemHandle getItem(DgnFileHandle file, std::int32_t index) = 0;
  virtual Status changeRefFilePaths(DgnFileHandle file, const KyArray<std::uint64_t>& ids,
                                    const KyArray<KyString>& newPaths) = 0;
  virtual Status getItemName(DgnItemHandle item, KyString& name) = 0;
  virtual Status closeItem(DgnItemHandle item) = 0;
  virtual Status convertItem(DgnItemHandle item, std::uint32_t option, KyDbDatabase* database) = 0;
  virtual Status convertItem2(DgnItemHandle item, std::uint32_t option, KyDbDatabase* database,
                              MsDgnConvertItemOptions* options, DgnMessageCallback callback, void* data) = 0;
  virtual Status scanDgnEx(DgnItemHandle item, std::uint32_t flags, std::uint32_t& result) = 0;
  virtual Status getItemUnits(DgnItemHandle item, std::uint8_t master, std::uint32_t& units) = 0;
  virtual Status getItemExtents(DgnItemHandle item, std::uint8_t master, KyDbExtents& extents) = 0;
  virtual ~IKyDbDgnIO() = default;
};

// The slot is there before any constructor of the module runs.
class KyDbDgnIOServices {
 public:
  static void setDgnIOHost(IKyDbDgnIO* host) { s_host = host; }
  static IKyDbDgnIO* dgnIOHost() { return s_host; }

 private:
  static inline constinit IKyDbDgnIO* s_host = nullptr;
};

class HSLAttributes {  // of the design element behind the current batch
 public:
  virtual bool isReserved1() = 0;  // false
  virtual bool getDouble(const wchar_t* name, double& value) = 0;
  virtual bool getUnsigned(const wchar_t* name, std::uint32_t& value) = 0;
  virtual bool getInteger(const wchar_t* name, std::uint32_t& value) = 0;
  virtual bool isReserved2() = 0;  // false
  virtual std::uint32_t getTagSetCountForElement() = 0;
  virtual bool getDoubleTagValue(const wchar_t* set, const wchar_t* tag, double& value) = 0;
  virtual bool getUIntTagValue(const wchar_t* set, const wchar_t* tag, std::uint32_t& value) = 0;
  virtual bool getTagValue(const wchar_t* set, const wchar_t* tag, const wchar_t*& value) = 0;
  virtual std::uint32_t getLinkageCount() = 0;
  virtual std::uint64_t getLinkValue(std::int32_t index) = 0;
  virtual std::uint32_t getEntityNumber(std::int32_t index) = 0;
  virtual ~HSLAttributes() = default;
};

class DgnLevel {
 public:
  virtual const wchar_t* getName() = 0;
  virtual std::uint32_t getNumber() = 0;
  virtual std::uint32_t getLevelId() = 0;
  virtual ~DgnLevel() = default;
};

class DgnColumn {
 public:
  virtual const wchar_t* getName() = 0;
  virtual std::uint32_t getType() = 0;  // 1 integer, 3 floating point, 4 text, 5 any other
  virtual ~DgnColumn() = default;
};

class DgnTagSet {
 public:
  virtual const wchar_t* getName() = 0;
  virtual std::uint32_t getColumnCount() = 0;
  virtual bool getColumn(DgnColumn*& column, std::int32_t index) = 0;
  virtual ~DgnTagSet() = default;
};

class DgnTagSets {
 public:
  virtual std::uint32_t getCount() = 0;
  virtual bool getAt(DgnTagSet*& set, std::int32_t index) = 0;
  virtual ~DgnTagSets() = default;
};

class DgnFiler {  // hands over the entities of a design, one element's batch at a time
 public:
  virtual std::uint32_t getLevelCount() = 0;
  virtual bool getLevel(DgnLevel*& level, std::uint32_t index) = 0;
  virtual std::uint32_t getTagSetCount() = 0;
  virtual bool getTagSet(DgnTagSet*& set, std::int32_t index) = 0;
  virtual double getUnitsRatio() = 0;
  virtual bool getUnitLabels(const wchar_t*& master, const wchar_t*& sub) = 0;
  virtual bool setTranslationOptions(std::int32_t unitsChoice, std::uint8_t keepHostLinearUnits) = 0;
  // The attributes are given when the pointer isn't null before the call.
  virtual bool nextEntities(KyArray<KyDbObjectId>& ids, std::uint32_t& level, HSLAttributes*& attributes) = 0;
  virtual bool isAvailable() = 0;  // true
  virtual ~DgnFiler() = default;
};
