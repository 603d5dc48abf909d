// Text blocks: paragraphs of runs, each with its properties, at a place and in a plane. What is appended takes the
// properties that are set "for add" then; a paragraph takes them with its first run.
#pragma once

#include <optional>
#include <variant>

#include "platform/dgn/base/geometry.h"
#include "platform/dgn/tables/text_style.h"
#include "platform/system/memory.h"

// Pointers and references to the model are all that is needed here, so the declaration will do.
class DgnModelRef;

// What holds for the block as a whole. DgnTextBody::addToRange() and the drawing of characters
// read the flags from here, not from the runs.
struct TextBlockProperties {
  static TextBlockProperties Create(const DgnTextStyle& style);
  DGN_PROPERTY(bool, IsVertical, SetIsVertical, vertical)
  DGN_PROPERTY(bool, IsUpsideDown, SetIsUpsideDown, upsideDown)
  DGN_PROPERTY(bool, IsBackwards, SetIsBackwards, backwards)
  DGN_PROPERTY(bool, IsViewIndependent, SetIsViewIndependent, viewIndependent)
  DGN_PROPERTY(double, GetDocumentWidth, SetDocumentWidth, documentWidth)   // where lines wrap; 0: nowhere
  DGN_PROPERTY(std::uint32_t, GetTextStyleId, SetTextStyleId, textStyleId)  // 0: none
  DGN_FIELDS(vertical, upsideDown, backwards, viewIndependent, documentWidth, textStyleId)
};

struct IndentationData {
  static IndentationData Create() { return {}; }
  DGN_PROPERTY(double, GetFirstLineIndent, SetFirstLineIndent, firstLineIndent)
  DGN_PROPERTY(double, GetParagraphIndent, SetParagraphIndent, paragraphIndent)
  DGN_PROPERTY(std::vector<double>, GetTabStops, SetTabStops, tabStops)
  DGN_FIELDS(firstLineIndent, paragraphIndent, tabStops)
};

// Line spacing is optional, so that a value that was set can be told from one that was not.
struct ParagraphProperties {
  // Neither value is 0, which GetLineSpacingType() answers when no type is set.
  enum LineSpacingType : std::uint32_t { kExact = 2, kFactor = 3 };
  // Takes a style like the other two Create() functions, but reads nothing from it.
  static ParagraphProperties Create(const DgnTextStyle&) { return {}; }
  DGN_PROPERTY(std::uint32_t, GetJustification, SetJustification, justification)  // 0 to 24
  DGN_PROPERTY(IndentationData, GetIndentation, SetIndentation, indentation)
  std::optional<std::uint32_t> lineSpacingType;
  std::optional<double> lineSpacingValue;

  std::uint32_t GetLineSpacingType() const { return lineSpacingType.value_or(0); }
  void SetLineSpacingType(std::uint32_t type) { lineSpacingType = type; }
  // True once a type is set, whichever it is; a spacing value alone does not count. A single text
  // with a type set is stored as a text node, as isSingleText() asks for this.
  bool IsLineSpacingTypeOverridden() const { return lineSpacingType.has_value(); }
  double GetLineSpacingValue() const { return lineSpacingValue.value_or(0.0); }
  void SetLineSpacingValue(double value) { lineSpacingValue = value; }
  DGN_FIELDS(justification, indentation, lineSpacingType, lineSpacingValue)
};

// Kept in the run beside its useBackground flag, so switching the flag off does not lose the
// colours and the gap.
struct DgnTextBackground {
  std::uint32_t fillColor = 0;
  std::uint32_t borderColor = 0;
  std::int32_t borderLineStyle = 0;
  std::uint32_t borderWeight = 0;
  KyGeVector2d borderGap;
  DGN_FIELDS(fillColor, borderColor, borderLineStyle, borderWeight, borderGap)
};

// Each run has its own copy, taken when it is appended, so changing the properties for adding
// leaves earlier runs alone. TextStringProperties builds on this type and takes over the whole
// part in one assignment.
struct RunProperties {
  static RunProperties Create(const DgnTextStyle& style);  // with its fonts, size, slant and flags

  // The fonts are not owned; copies of the properties point to the same ones, which must outlive
  // them.
  const DgnFont* font = nullptr;
  const DgnFont* bigFont = nullptr;
  // Falls back to the default font, so there is a font to use even when none is set. The big font
  // has no such fallback and may be null.
  const DgnFont& GetFont() const { return font ? *font : DgnFontManager::GetDefaultTrueTypeFont(); }
  // Keeps the address of the font, so a temporary must not be passed.
  void SetFont(const DgnFont& value) { font = &value; }
  const DgnFont* GetBigFontCP() const { return bigFont; }
  void SetBigFont(const DgnFont* value) { bigFont = value; }

  DGN_PROPERTY(KyGeVector2d, GetFontSize, SetFontSize, size)  // width and height
  DGN_PROPERTY(double, GetCustomSlantAngle, SetCustomSlantAngle, slant)
  DGN_PROPERTY(double, GetUnderlineOffset, SetUnderlineOffset, underlineOffset)
  DGN_PROPERTY(double, GetOverlineOffset, SetOverlineOffset, overlineOffset)
  DGN_PROPERTY(double, GetCharacterSpacingValue, SetCharacterSpacingValue, spacingValue)
  DGN_PROPERTY(std::uint32_t, GetCharacterSpacingType, SetCharacterSpacingType, spacingType)  // 2: times the height
  DGN_PROPERTY(std::uint32_t, GetTextStyleId, SetTextStyleId, textStyleId)
  DGN_PROPERTY(bool, IsBold, SetIsBold, bold)
  DGN_PROPERTY(bool, IsItalic, SetIsItalic, italic)
  DGN_PROPERTY(bool, IsUnderlined, SetIsUnderlined, underlined)
  DGN_PROPERTY(bool, IsOverlined, SetIsOverlined, overlined)
  DGN_PROPERTY(bool, ShouldUseBackground, SetShouldUseBackground, useBackground)
  DGN_PROPERTY(DgnTextBackground, GetBackgroundStyle, SetBackgroundStyle, background)
  std::optional<std::uint32_t> color;

  bool HasTextStyle() const { return textStyleId != 0; }
  bool HasColor() const { return color.has_value(); }
  // 0 can also be a colour that was set; HasColor() tells the two apart.
  std::uint32_t GetColor() const { return color.value_or(0); }
  void SetColor(std::uint32_t value) { color = value; }
  DGN_FIELDS(font, bigFont, size, slant, underlineOffset, overlineOffset, spacingValue, spacingType, textStyleId, bold,
             italic, underlined, overlined, useBackground, background, color)
};

// What makes a run a field: a property of the file, with the switches that shape its text.
struct DgnTextField {
  // Counts on from 1, so kSaveDate is 6, and a new value in the middle would renumber those after
  // it. The default property of 0 is none of them.
  enum Property : std::uint32_t { kAuthor = 1, kFileName, kFileSize, kCreateDate, kPlotDate, kSaveDate };
  // FieldWriterV0 fills these members by name in a braced list, which C++ accepts just in the
  // order of their declaration. Moving one can break those calls.
  std::uint32_t property = 0;
  std::uint32_t textCase = 0;  // 0 to 4
  std::array<bool, 3> fileNameParts{};
  KyString sizeFormat{};
  KyString dateFormat{};
  DGN_FIELDS(property, textCase, fileNameParts, sizeFormat, dateFormat)
};

// Serves both as the content of a run, plain or field, and as either part of a fraction.
struct CharStream {
  KyString text;
  const KyString& GetString() const { return text; }
  DGN_FIELDS(text)
};

// Bar type and alignment are kept as the numbers that AppendStackedFraction() is given, without a
// check of their range.
struct Fraction {
  enum BarType : std::uint32_t { kNoBar = 1, kDiagonal = 2, kHorizontal = 3 };
  CharStream numerator;
  CharStream denominator;
  std::uint32_t barType = kHorizontal;
  std::uint32_t alignment = 0;  // 0 to 2
  // An empty part is answered as null, so test the pointer before reading the text.
  const CharStream* GetNumerator() const { return numerator.text.isEmpty() ? nullptr : &numerator; }
  const CharStream* GetDenominator() const { return denominator.text.isEmpty() ? nullptr : &denominator; }
  DGN_FIELDS(numerator, denominator, barType, alignment)
};

struct ParagraphBreak {};  // the last run of its paragraph
// The breaks and the tab carry no data: which type the variant holds says it all. Their size is in
// the properties of the run.
struct Tab {};
struct LineBreak {};

// TextBlock::append() builds this from a braced list in the order of the members, so content,
// properties and field must stay in this order.
struct DgnTextRun {
  using Content = std::variant<CharStream, Fraction, ParagraphBreak, Tab, LineBreak>;
  Content content;
  RunProperties properties;
  std::vector<DgnTextField> field;  // at most one; a vector, so that other runs stay small

  template <class Kind>
  const Kind* as() const {
    // Null for another kind, so one call both tests and fetches. The pointer leads into this run
    // and lives no longer than its content.
    return std::get_if<Kind>(&content);
  }
  const RunProperties& GetProperties() const { return properties; }
  DGN_FIELDS(content, properties, field)
};

// Built by append() from a braced list as well, properties first.
struct DgnTextParagraph {
  ParagraphProperties properties;
  PooledVector<DgnTextRun> runs;
  const ParagraphProperties& GetProperties() const { return properties; }
  DGN_FIELDS(properties, runs)
};

// Set the properties for adding first, then append. The paragraphs are private and change through
// append(), Clear() and loading; readers go through ParagraphRange().
class TextBlock {
 public:
  static std::shared_ptr<TextBlock> Create(const DgnTextStyle& style, DgnModelRef* model);  // null without a model
  // Needs a model. A block from Create() or ITextQuery::GetTextPart() has one; one made by the
  // default constructor has null.
  DgnModelRef& GetDgnModelR() const { return *model; }

  DGN_PROPERTY(TextBlockProperties, GetProperties, SetProperties, properties)
  DGN_PROPERTY(KyGePoint3d, GetUserOrigin, SetUserOrigin, origin)
  DGN_PROPERTY(rotMatrix, GetOrientation, SetOrientation, orientation)
  DGN_PROPERTY(ParagraphProperties, GetParagraphPropertiesForAdd, SetParagraphPropertiesForAdd, paragraphForAdd)
  DGN_PROPERTY(RunProperties, GetRunPropertiesForAdd, SetRunPropertiesForAdd, runForAdd)
  DGN_PROPERTY(bool, IsAlongElement, SetIsAlongElement, alongElement)

  void AppendText(const KyString& text);  // nothing for an empty one
  void AppendTab() { append(Tab()); }
  void AppendLineBreak() { append(LineBreak()); }
  // Does not open a paragraph itself. Two breaks after a text give one paragraph of text and
  // break, and a second that holds just a break.
  void AppendParagraphBreak() { append(ParagraphBreak()); }
  void AppendStackedFraction(const KyString& numerator, const KyString& denominator, std::uint32_t barType,
                             std::uint32_t alignment);
  void AppendField(const KyString& shown, DgnTextField field);
  // Origin, model and the properties for adding stay, so the block can be filled again at once.
  void Clear() { m_paragraphs.clear(); }

  // Lines times their height, down from the origin, by characters times their width; empty without a run.
  KyDbExtents GetNominalRange() const;

  // Not owned, and not among the fields below: a loaded block has no model until it is given one,
  // as GetTextPart() does for its copy.
  DgnModelRef* model = nullptr;
  // The span looks into the block itself, so it must not be used after a further append or
  // Clear().
  friend std::span<const DgnTextParagraph> ParagraphRange(const TextBlock& block) { return block.m_paragraphs; }

  // A block that is loaded goes on as its last run was written.
  template <class Io>
  void fields(Io& io) {
    // The paragraphs have to go through before the test below. When loading they are known by
    // then, so reading takes the same branch as writing did.
    io(properties, origin, orientation, alongElement, m_paragraphs);
    if (m_paragraphs.empty()) {
      // An empty block has no run to take these from, so they are stored just in this case.
      io(paragraphForAdd, runForAdd);
    } else if (io.isLoading()) {
      paragraphForAdd = m_paragraphs.back().properties;
      // The last paragraph may be without runs, and back() of an empty vector is undefined.
      if (!m_paragraphs.back().runs.empty()) runForAdd = m_paragraphs.back().runs.back().properties;
    }
  }

 private:
  // Answers the new run, so that AppendField() can put its field on it.
  DgnTextRun& append(DgnTextRun::Content content);
  PooledVector<DgnTextParagraph> m_paragraphs;
};

struct FieldReaderV0 {
  static bool IsPartOfField(const DgnTextRun& run) { return !run.field.empty(); }
  // The pointer leads into the run and is good as long as its field is not changed.
  static const DgnTextField* GetFieldProperty(const DgnTextRun& run) {  // with its switches; null: no field
    return run.field.empty() ? nullptr : &run.field.front();
  }
};

// Builds on TextBlock::AppendField(), so a field takes the current properties for adding like
// other runs.
struct FieldWriterV0 {
  static void AppendAuthorField(TextBlock& block, const KyString& value, std::uint32_t textCase);
  static void AppendFileNameField(TextBlock& block, const KyString& value, std::array<bool, 3> parts,
                                  std::uint32_t textCase);
  static void AppendFileSizeField(TextBlock& block, const KyString& value, const KyString& format);
  static void AppendDateCreatedField(TextBlock& block, const KyString& value, const KyString& format,
                                     std::uint32_t textCase);
  static void AppendDatePlottedField(TextBlock& block, const KyString& value, const KyString& format,
                                     std::uint32_t textCase);
  static void AppendDateSavedField(TextBlock& block, const KyString& value, const KyString& format,
                                   std::uint32_t textCase);
};
