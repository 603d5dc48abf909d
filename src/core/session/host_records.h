// The records that pass between the host and a conversion: options, reports.
#pragma once

#include <cstdint>
#include <optional>

#include "platform/host/geometry/ge.h"
#include "platform/host/runtime/ky_string.h"

enum class TransDirection : std::uint8_t { Import, Export };  // design file to drawing; drawing to design file

struct MsDgnImportOptions {
  std::uint32_t firstWord = 0;  // the option argument of DGNConvertItem: kIntoUsedDrawing, or 0
  // "TranslationOption", what attached designs become. 0: only those of the design's own file are taken; 1: underlays;
  // 2: drawings of their own; 11: the same, without the design's sheets.
  std::uint32_t translationOption = 2;
  std::uint64_t conversionMode = 2;  // "ExistingXRefOperation", drawings that are there: 0 kept, 1 made anew, 2 ask
  KyString mappingSetupName;         // "MappingSetupName"; empty: the standard setup
  std::uint8_t explodeTextNode = 0;  // "ExplodeTextNode"; not 0: text nodes become single lines of text
  std::uint8_t cellOption = 0;       // not 0: tags of cells become texts, no attributes
  std::uint8_t chainOption = 0;      // not 0: complex chains and shapes become their single pieces
  std::uint8_t referenceOption = 0;  // not 0: references are followed two levels deep at most
  std::uint32_t optionWord = 0;      // kCellsAsPoints, or 0
  KyString secondString;             // the folder for the drawings of references; empty: beside the attached design

  // The drawing is in use already, so its current layer stays, no sheets come along, and references and images that are
  // missing leave nothing behind.
  static constexpr std::uint32_t kIntoUsedDrawing = 1;
  static constexpr std::uint32_t kCellsAsPoints = 2;  // for a host that binds the references itself
};

struct MsDgnExportOptions {
  // "TranslationOption", what external references become. 0: nothing; 1: cells of the design; 2: designs of their own.
  std::uint32_t translationOption = 2;
  std::uint32_t conversionMode = 2;  // "ExistingXRefOperation", designs that are there, as above
  std::uint8_t optionByte = 0;       // not 0: a straight entity becomes a line, else a line string (version 7)
  KyString mappingSetupName;         // "MappingSetupName"; empty: the standard setup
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
  OutOfMemory = 6,  // as the status
};
