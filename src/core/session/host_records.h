// The records that pass between the host and a conversion: options, reports.
#pragma once

#include <cstdint>
#include <optional>

#include "platform/host/geometry/ge.h"
#include "platform/host/runtime/ky_string.h"

enum class TransDirection : std::uint8_t { Import, Export };  // design file to drawing; drawing to design file

struct MsDgnImportOptions {
  std::uint32_t firstWord = 0;          // the option argument of DGNConvertItem
  std::uint32_t translationOption = 2;  // "TranslationOption"
  std::uint64_t conversionMode = 2;     // "ExistingXRefOperation": 0 convert no reference, 1 all, 2 ask
  KyString mappingSetupName;            // "MappingSetupName"; empty: the standard setup
  std::uint8_t explodeTextNode = 0;     // "ExplodeTextNode"
  std::uint8_t cellOption = 0;          // read by cells, shared cells and tags
  std::uint8_t chainOption = 0;         // read by complex chains and shapes
  std::uint8_t referenceOption = 0;     // read by reference attachments
  std::uint32_t optionWord = 0;         // 2: references are bound
  KyString secondString;
};

struct MsDgnExportOptions {
  std::uint32_t translationOption = 2;  // 1: external references are bound into the design file
  std::uint32_t conversionMode = 2;     // "ExistingXRefOperation", as above
  std::uint8_t optionByte = 0;
  KyString mappingSetupName;
};

// Where an export puts the drawing in the design plane.
struct MsDgnExportOrigin {
  bool automaticFit = true;              // fit the drawing's extents into the plane; the rest does not count then
  bool moveToOrigin = false;             // shift the drawing so that the base point lands on the origin
  std::optional<KyGePoint3d> basePoint;  // none: the centre of the extents
};

// An entity that a V7 export left out.
struct MsDgnSkippedEntity {
  enum class Reason : std::uint32_t { OutsideDesignPlane = 0, ClassNotExported = 1 };
  std::uint64_t objectId = 0;
  Reason reason = Reason::OutsideDesignPlane;
};

struct MsReportRecord {
  enum class Kind : std::uint32_t { NoteOnce = 0, Note = 1, Question = 2, ElementLimit = 3 };
  // The answer to a question, written by the callback.
  enum class Reply : std::uint32_t { NoToAll = 0, Yes = 1, YesToAll = 2, No = 3 };
  Kind kind = Kind::NoteOnce;
  Reply reply = Reply::No;
  KyString text;
};
using MsReportCallback = std::uint8_t (*)(MsReportRecord* record, void* data);  // -> 0: stop converting

// Why opening or making a design file failed: the module's last error code, which a host finds as the thread's.
enum class DgnError : std::int32_t {
  None = 0,
  Damaged = -2,     // or no design file at all
  CannotOpen = -3,  // for reading or writing
  LoadFailed = -4,
  Refused = -5,
  UnsupportedForm = -6,  // also: a 2D seed for a 3D drawing
  SeedUnreadable = -7,
  OpenFailed = -9,
};
