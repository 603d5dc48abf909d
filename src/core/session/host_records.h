// The records that pass between the host and a conversion: options, reports.
#pragma once

#include <cstdint>
#include <optional>

#include "platform/host/geometry/ge.h"
#include "platform/host/runtime/ky_string.h"

enum class TransDirection : std::uint8_t { Import, Export };  // design file to drawing; drawing to design file

// What becomes of drawings and designs that conversions of references would write and that are there already.
enum class ConversionMode : std::int32_t { None = 0, All = 1, Ask = 2 };  // kept; made anew; the host is asked

namespace referencemode {  // of an import: what attached designs become
// Only those of the design's own file are taken; underlays; drawings of their own; the same, without the design's
// sheets.
constexpr std::uint32_t kOwnFileOnly = 0, kUnderlays = 1, kDrawings = 2, kDrawingsWithoutSheets = 11;
constexpr std::uint32_t kModeBits = 0xF;
constexpr std::uint32_t kInsideSelfAttachment = 16, kNone = 32;  // flags beside them
// No mode but a limit for the whole word, so that the flags count too: from here on a design's sheets stay out, and a
// model isn't converted into itself.
constexpr std::uint32_t kFirstWithoutSheets = 7;
}  // namespace referencemode

namespace exportmode {  // of an export: external references are left out, become part of the design, or stay references
constexpr std::uint32_t kSkip = 0, kBind = 1, kAttach = 2;
}  // namespace exportmode

struct MsDgnImportOptions {
  std::uint32_t drawingUse = 0;  // the option argument of DGNConvertItem: kIntoUsedDrawing, or 0
  std::uint32_t translationOption = referencemode::kDrawings;  // "TranslationOption"
  std::uint64_t conversionMode = 2;  // "ExistingXRefOperation", a ConversionMode: the host is asked
  KyString mappingSetupName;         // "MappingSetupName"; empty: the standard setup
  std::uint8_t explodeTextNode = 0;  // "ExplodeTextNode"; not 0: text nodes become single lines of text
  std::uint8_t cellOption = 0;       // not 0: tags of cells become texts, no attributes
  std::uint8_t chainOption = 0;      // not 0: complex chains and shapes become their single pieces
  std::uint8_t referenceOption = 0;  // not 0: references are followed two levels deep at most
  std::uint32_t optionWord = 0;      // kCellsAsPoints, or 0
  KyString drawingFolder;            // of references; empty: beside the attached design

  // The drawing is in use already, so its layers, styles and current settings stay, no sheets come along, and
  // references and images that are missing leave nothing behind.
  static constexpr std::uint32_t kIntoUsedDrawing = 1;
  static constexpr std::uint32_t kCellsAsPoints = 2;  // for a host that binds the references itself
};

struct MsDgnExportOptions {
  std::uint32_t translationOption = exportmode::kAttach;  // "TranslationOption"
  std::uint32_t conversionMode = 2;                       // "ExistingXRefOperation", as above
  std::uint8_t optionByte = 0;  // not 0: a straight entity becomes a line, else a line string (version 7)
  KyString mappingSetupName;    // "MappingSetupName"; empty: the standard setup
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

// The references that a scan of a drawing looks at: to drawings, to design files.
enum MsBlockScanFlags : std::uint32_t { kScanExternalReferences = 1, kScanDgnReferences = 2 };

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
