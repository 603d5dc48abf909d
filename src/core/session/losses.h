// What a conversion leaves out or changes. Every room records a loss at the place where it happens; when the
// outermost call ends, each kind of loss gives one note with its count, the first names, and the way out if there is
// one. Cheap enough to be called for every element.
#pragma once

#include <cstdint>

#include "core/session/loss_record.h"

class KyDbObject;
struct MsNameRules;

// Each has its text in losses.cpp, in the same order, which is that of the notes: what matters most comes first.
enum class MsLoss : std::uint8_t {
  // What is missing
  MissingReference,       // its file
  UnreadableReference,    // its file
  MissingModel,           // that the file of the reference lacks
  HiddenNestedReference,  // in version 7, by its name
  SkippedReference,       // by the user's wish, or because nothing can show it
  CutReferenceRing,       // drawings that attach each other at ever deeper levels
  MissingImage,           // its file
  CutOffDesign,           // a file that ends within an element
  UnreadElement,          // the file's element cannot be read
  FailedElement,          // an element that makes no entity
  SolidElement,           // a solid or a surface of a design
  ReplacedSolid,          // likewise, of a version 7 design that an export replaces, by its file
  FailedEntity,           // an entity that makes no element
  NoCounterpart,          // an entity of a kind that design files lack
  OutsideDesignPlane,     // an entity
  InvisibleEntity,        // version 7 cannot hide one
  LostInBlock,            // an entity that doesn't reach its block's cell
  LostComponent,          // a component that doesn't reach its cell's block
  UndefinedCell,          // the file lacks its definition
  DeepCell,               // a cell or a block
  LongFill,               // of outlines that version 7 cuts into pieces
  HatchLines,             // of one pattern
  LostAttribute,          // of a block reference
  NestedAttributes,       // of a block reference that shows more in nested blocks than any file can hold
  UnshownImage,           // of a kind that drawings have no images of
  EmbeddedImage,          // that lies in the design itself
  FlatImage,              // without width or height
  LongFileName,           // of an image or a reference
  NestedAttachments,      // images and references, more than any file can hold
  ShearedAttachment,      // an image or a reference whose block shears or flattens it
  AttachedToLeader,       // an image or a reference in the block that a leader points from, by its file
  UnsizedLayout,          // it has entities, but no paper size
  EmptyViewport,          // it has no size or scale
  FurtherView,            // of model space, which a drawing divides among four at most
  TiltedUcs,              // that a 2D design of version 7 cannot hold
  FarUcs,                 // whose origin lies outside the design plane
  // What shows wrongly: size and place, hidden things, what covers what
  SeedContents,        // of version 8: elements that stay in the design that begins as it
  UnknownUnit,         // of a design of version 7, by its name
  OtherSize,           // of a reference's design by itself, by its file
  ShrunkText,          // too high or wide for version 7, by the text
  MovedPlane,          // of a design, by its file: those that attach it show it elsewhere or in another size
  MovedReference,      // its place lies outside the design plane
  OtherReferenceFile,  // a file of the same name beside the design shows instead
  CopiedDrawing,       // of a reference that the user has drawn himself, by his drawing
  ProtectedReference,  // the drawing that was there may not be written, and was used
  TiltedImage,         // in version 7, by its file
  LostClip,            // of a reference in version 7, by its file
  UprightClip,         // of a reference that slopes, likewise
  UnmeasuredClip,      // of an image whose file is missing
  ThinnedClip,         // of an image or a reference, by its file, or of a block reference
  ClipDepth,           // of a viewport or a reference
  SwitchedOffClip,     // of a block reference
  ShownLayer,          // a hidden one, on a level that shows
  ShownLevel,          // of a reference or a sheet's view, which hides it
  ThawedLayer,         // of a reference, which a viewport freezes
  ThawedInBlock,       // a layer of blocks with parts that have a layer of their own
  ThawedOnPaper,       // a layer that is off, which a sheet freezes
  FlattenedOrder,      // a reference or an image that lay between the entities of its drawing, by its file
  NestedOrder,         // of an image or a reference in a block, by its file
  Transparency,        // an entity's own; images keep theirs
  // Looks
  ReferenceLooks,    // of its layers, in version 7: those of its own drawing
  LineStyleDashes,   // of an entity, whose line style is only a name
  SolidLineStyle,    // a linetype that could not be written
  LineStyleSymbol,   // texts and shapes, which the translator does not draw
  DashesOnPaper,     // of a drawing, in the views of a sheet of version 7, by the sheet
  DashWidth,         // of a line in one of the standard dashes
  DashScale,         // likewise
  PatternAsSolid,    // of a hatch, by the pattern's name
  DenseHatch,        // became its outlines
  GradientFill,      // became a fill of one colour
  NearColor,         // in its place: the nearest that version 7 has
  ImageFade,         // of an image in version 7, by its file
  Thickness,         // of an entity; version 7 has none
  TiltedThickness,   // of a line, which has one only along Z
  LostLetters,       // "?" or a letter like it in a text of a version 7 file, by the text
  LostLook,          // of a text of version 7, by what it was
  LetterSpacing,     // of a line that a drawing holds as a single one, by the text
  TextMask,          // likewise
  StruckOutWords,    // no longer have their line, by the words
  CutDimensionText,  // beside a dimension's value
  DimensionStar,     // a sign of its own, where a design file has the mark of the value
  UnwrittenTable,    // which the looks of elements hang on
  // What can no longer be edited as before, or changes then
  DrawnOut,          // a dimension or a pattern hatch in version 7
  LongSpline,        // became lines
  DimensionSetting,  // by its name; the graphics have it until the dimension is drawn anew
  CutAffix,          // of a dimension style
  HatchTie,          // it no longer follows its outline
  FixedField,        // of a text, by its value
  LoneDefinition,    // of an attribute, outside of blocks of version 7
  Group,             // its members arrive
  LayerSetting,      // a lock, or that a layer isn't plotted
  SharedLevel,       // of a layer that has no level of its own
  ReusedLevel,       // of a layer that took the number of another one
  Hyperlink,         // of an entity in version 7
  DatabaseLink,      // of an element
  LongXData,         // one application's extended data, longer than an element can hold
  StrayXData,        // one application's, with a handle to what isn't there
  PlainXData,        // one application's, of which version 7 takes short texts and numbers only
  MapXData,          // of the mapping application, by a key that design files have no place for
  ViewCategory,      // of a saved view
  // Names, told with the new one
  ChangedLayer,         // of version 7
  ChangedBlock,         // likewise
  ChangedName,          // of an attribute, a linetype or a reference, likewise
  AdaptedName,          // one that a user knows, with signs that the other format does not take
  LostReferenceFolder,  // the path is too long for the element
  // Fonts
  LostFont,  // of texts of version 7, by the font
  Count
};

// What is lost while this lives was told before.
class MsToldLossesScope {
 public:
  MsToldLossesScope();
  ~MsToldLossesScope();
  MsToldLossesScope(const MsToldLossesScope&) = delete;
  MsToldLossesScope& operator=(const MsToldLossesScope&) = delete;

 private:
  MsLosses m_told;
};

// What is lost while this lives belongs to a reference, whose name stands before the note.
class MsReferenceLossesScope {
 public:
  explicit MsReferenceLossesScope(const KyString& path);
  ~MsReferenceLossesScope();
  MsReferenceLossesScope(const MsReferenceLossesScope&) = delete;
  MsReferenceLossesScope& operator=(const MsReferenceLossesScope&) = delete;

 private:
  KyString m_previous;
};

// The name stands for what was lost: a layer, a file. Empty: only the count is told.
void recordLoss(MsLoss kind, const KyString& name = {}, std::uint32_t count = 1);
void recordLoss(MsLoss kind, const KyDbObject& object);
// The name counts once, in any letter case.
void recordLossOnce(MsLoss kind, const KyString& name);
void recordLossOnce(MsLoss kind, const KyString& name, const KyString& description);
// For what has no name: "bold", "on layer Walls". With a count of 0 it is told beside what was counted.
void recordLossOf(MsLoss kind, const KyString& description, std::uint32_t count = 1);
KyString toldObject(const KyDbObject& object);           // "line on layer Walls"
KyString toldName(const KyString& name);                 // in quotes where one wouldn't see where it ends
void recordFileLoss(MsLoss kind, const KyString& path);  // by the file's name, without its folder
void recordChangedName(MsLoss kind, const KyString& name, const KyString& given);
// When the rules of the side that gets the name don't take it as it is; a number behind one that is taken is no loss.
void recordAdaptedName(const KyString& name, const KyString& given, const MsNameRules& rules);
// For a single line of a drawing: by how much its letters were wider apart. Nothing for what can't be seen.
void recordLostSpacing(const KyString& text, double factor);
void recordTextLoss(MsLoss kind, const KyString& text);  // by the start of the text
void recordLostLetters(const KyString& text);  // for what version 7 files hold; nothing when its code page has them all
