// What a conversion leaves out or changes. Every room records a loss at the place where it happens; when the
// outermost call ends, each kind of loss gives one note with its count, the first names, and the way out if there is
// one. Cheap enough to be called for every element.
#pragma once

#include <cstdint>

#include "core/session/loss_record.h"

class KyDbObject;
struct MsNameRules;

// Each has its text in losses.cpp, in the same order.
enum class MsLoss : std::uint8_t {
  // Left out whole
  UnreadElement,       // the file's element cannot be read
  FailedElement,       // an element that makes no entity
  FailedEntity,        // an entity that makes no element
  NoCounterpart,       // an entity of a kind that design files lack
  OutsideDesignPlane,  // an entity
  EmptyViewport,       // it has no size or scale
  FurtherView,         // of model space, which a drawing divides among four at most
  LostInBlock,         // an entity that doesn't reach its block's cell
  LostComponent,       // a component that doesn't reach its cell's block
  LostAttribute,       // of a block reference
  NestedAttributes,    // of a block reference that shows more in nested blocks than any file can hold
  DeepCell,            // a cell or a block
  InvisibleEntity,     // version 7 cannot hide one
  SolidElement,        // a solid or a surface of a design
  CutOffDesign,        // a file that ends within an element
  UnsizedLayout,       // it has entities, but no paper size
  TiltedUcs,           // that a 2D design of version 7 cannot hold
  FarUcs,              // whose origin lies outside the design plane
  UndefinedCell,       // the file lacks its definition
  UnshownImage,        // of a kind that drawings have no images of
  EmbeddedImage,       // that lies in the design itself
  FlatImage,           // without width or height
  LongFileName,        // of an image or a reference
  NestedAttachments,   // images and references, more than any file can hold
  ShearedAttachment,   // an image or a reference whose block shears or flattens it
  AttachedToLeader,    // an image or a reference in the block that a leader points from, by its file
  Group,               // its members arrive
  DatabaseLink,        // of an element
  // Parts of what arrives
  Thickness,        // of an entity; version 7 has none
  Transparency,     // an entity's own; images keep theirs
  LongXData,        // one application's extended data, longer than an element can hold
  StrayXData,       // one application's, with a handle to what isn't there
  PlainXData,       // one application's, of which version 7 takes short texts and numbers only
  MapXData,         // of the mapping application, by a key that design files have no place for
  HatchLines,       // of one pattern
  LongFill,         // of outlines that version 7 cuts into pieces
  SwitchedOffClip,  // of a block reference
  ThinnedClip,      // of an image or a reference, by its file
  UnmeasuredClip,   // of an image whose file is missing
  ClipDepth,        // of a viewport or a reference
  LostClip,         // of a reference in version 7, by its file
  // Changed
  TiltedImage,       // in version 7, by its file
  UprightClip,       // of a reference that slopes, likewise
  ImageFade,         // likewise
  NearColor,         // in its place: the nearest that version 7 has
  ShrunkText,        // too high or wide for version 7, by the text
  CutDimensionText,  // beside a dimension's value
  DimensionSetting,  // by its name; the graphics have it until the dimension is drawn anew
  DimensionStar,     // a sign of its own, where a design file has the mark of the value
  PatternAsSolid,    // of a hatch, by the pattern's name
  GradientFill,      // became a fill of one colour
  HatchTie,          // it no longer follows its outline
  ChangedName,       // of a layer, a line style or a file
  AdaptedName,       // one that a user knows, with signs that the other format does not take
  SharedLevel,       // of a layer that has no level of its own
  LayerSetting,      // a lock, or that a layer isn't plotted
  LineStyleDashes,   // of an entity, whose line style is only a name
  LongSpline,        // became lines
  ShownLayer,        // a hidden one, on a level that shows
  LostLetters,       // "?" or a letter like it in a text of a version 7 file, by the text
  LostFont,          // of texts of version 7, by the font
  LostLook,          // of a text of version 7, by what it was
  LetterSpacing,     // of a line that a drawing holds as a single one, by the text
  TextMask,          // likewise
  StruckOutWords,    // no longer have their line, by the words
  FixedField,        // of a text, by its value
  LoneDefinition,    // of an attribute, outside of blocks of version 7
  FlattenedOrder,    // a reference or an image that lay between the entities of its drawing, by its file
  // In the file, but not all of its looks
  UnwrittenTable,
  SolidLineStyle,   // a linetype that could not be written
  CutAffix,         // of a dimension style
  DashWidth,        // of a line in one of the standard dashes
  DashScale,        // likewise
  DashesOnPaper,    // of a drawing, in the views of a sheet of version 7, by the sheet
  ViewCategory,     // of a saved view
  TiltedThickness,  // of a line, which has one only along Z
  LineStyleSymbol,  // texts and shapes, which the translator does not draw
  // References
  SkippedReference,       // by the user's wish, or because nothing can show it
  MissingReference,       // its file
  UnreadableReference,    // its file
  MissingModel,           // that the file of the reference lacks
  MovedReference,         // its place lies outside the design plane
  MovedPlane,             // of a design, by its file: those that attach it show it elsewhere or in another size
  NestedOrder,            // of an image or a reference in a block, by its file
  ThawedInBlock,          // a layer of blocks with parts that have a layer of their own
  HiddenNestedReference,  // a version 7 design doesn't show the references of its references
  ReferenceLooks,         // of its layers, in version 7: those of its own drawing
  LostReferenceFolder,    // the path is too long for the element
  OtherReferenceFile,     // a file of the same name beside the design shows instead
  ProtectedReference,     // the drawing that was there may not be written, and was used
  ThawedLayer,            // of a reference, which a viewport freezes
  ThawedOnPaper,          // a layer that is off, which a sheet freezes
  ShownLevel,             // of a reference, which its attachment hides
  CutReferenceRing,       // drawings that attach each other at ever deeper levels
  MissingImage,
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

// The name stands for what was lost: a class, a layer, a file. Empty: only the count is told.
void recordLoss(MsLoss kind, const KyString& name = {}, std::uint32_t count = 1);
void recordLoss(MsLoss kind, const KyDbObject& object);  // by its class
void recordLossOnce(MsLoss kind, const KyString& name);  // the name counts once, in any letter case
// When the rules of the side that gets the name don't take it as it is; a number behind one that is taken is no loss.
void recordAdaptedName(const KyString& name, const MsNameRules& rules);
// For a single line of a drawing: by how much its letters were wider apart. Nothing for what can't be seen.
void recordLostSpacing(const KyString& text, double factor);
void recordTextLoss(MsLoss kind, const KyString& text);  // by the start of the text
void recordLostLetters(const KyString& text);  // for what version 7 files hold; nothing when its code page has them all
