/*
 * Breaks a paragraph text into pieces of one format, gathers them into lines and places them
 * relative to the text's location. The constructor sets the starting format and runs interpret,
 * which fills the open line through show, interpretStack and toNextTab; endLine closes the last
 * line, and place or placeColumns turns positions along a line into final ones. A line knows only
 * its first piece and reaches to the first of the next line, so pieces are added and removed only
 * at the end of the open line.
 */
#include "platform/host/annotation/mtext_layout.h"

#include "platform/host/annotation/text_codes.h"

namespace {

constexpr double kLineDistance = 5.0 / 3.0;  // between baselines, in letter heights, before the spacing factor
constexpr double kDescent = 0.33;            // room for letters below the baseline of a text that hangs on its bottom
constexpr double kTabWidth = 4.0;            // letter heights between tab stops that nobody set
constexpr double kStackHeight = KyDbMText::kStackHeight;
constexpr double kStackGap = 0.2;

// The numbers also serve as factors: half of them times the size is how far the text is moved.
// Attachment 6 gives column 2 and row 1, the right middle.
struct Attached {
  int column;  // 0 left, 1 centre, 2 right
  int row;     // 0 top, 1 middle, 2 bottom
  explicit Attached(TextAttachment attachment)
      : column((static_cast<int>(attachment) - 1) % 3), row((static_cast<int>(attachment) - 1) / 3) {}
};

}  // namespace

MTextLayout::MTextLayout(const KyDbMText& text, std::wstring_view contents)
    : m_textHeight(text.textHeight()),
      m_wrapWidth(text.width()),
      m_isSpacingExact(text.lineSpacingStyle() == LineSpacing::Exactly) {
  m_paragraph.spacing = text.lineSpacingFactor();
  m_format.height = m_textHeight;
  m_format.color = KyCmEntityColor(text.color().color());
  // The style replaces font, width, tracking and slant, but height and colour stay those of the
  // text. It has to come before interpret, whose codes start from m_format.
  if (!text.textStyle().isNull()) {
    KyGiTextStyle style;
    (void)style.fromKyDbTextStyle(text.textStyle());  // a missing style leaves plain letters
    int charset, pitch, family;
    (void)style.font(m_format.typeface, m_format.isBold, m_format.isItalic, charset, pitch, family);
    m_format.fontName = style.fileName();
    m_format.bigFontName = style.bigFontFileName();
    m_format.widthFactor = style.xScale();
    m_format.tracking = style.trackingPercent();
    m_format.oblique = style.obliquingAngle();
    m_isVertical = text.flowDirection() == TextFlow::ByStyle && style.isVertical();
  }
  if (text.flowDirection() == TextFlow::TopToBottom) m_isVertical = true;
  interpret(contents);
  // Nothing in the contents closes the last line. This also makes sure of at least one line, which
  // place needs when it asks for the last.
  endLine();
  if (m_pieces.empty()) return;
  m_isVertical ? placeColumns(text) : place(text);
}

double MTextLayout::cellWidth() const {
  return m_isVertical ? m_format.height : hostTextWidth(1, m_format.height, m_format.widthFactor, m_format.tracking);
}

// The piece copies the format when it is opened, so whoever changes m_format or jumps with m_x has
// to clear m_isPieceOpen. The reference holds only until m_pieces grows again.
MTextLayout::Piece& MTextLayout::openPiece() {
  if (m_isPieceOpen) return m_pieces.back();
  m_isPieceOpen = true;
  Piece& piece = m_pieces.emplace_back();
  piece.x = m_x;
  KyDbMTextFragment& fragment = piece.fragment;
  fragment.fontName = m_format.fontName;
  fragment.bigFontName = m_format.bigFontName;
  fragment.typeface = m_format.typeface;
  fragment.bold = m_format.isBold;
  fragment.italic = m_format.isItalic;
  fragment.extents.y = m_format.height;
  fragment.height = m_format.height;
  fragment.widthFactor = m_format.widthFactor;
  fragment.obliqueAngle = m_format.oblique;
  fragment.trackingFactor = m_format.tracking;
  fragment.color = m_format.color;
  fragment.isUnderlined = m_format.isUnderlined;
  fragment.isOverlined = m_format.isOverlined;
  m_line.height = std::max(m_line.height, m_format.height);
  return piece;
}

void MTextLayout::show(std::wstring_view characters, std::size_t cells) {
  double width = static_cast<double>(cells) * cellWidth();
  bool isBlank = characters == L" ";
  // A blank may stand beyond the edge, as a break trims it. A word with no break place in front
  // runs over the width. The break comes before openPiece because it rebuilds the pieces and moves
  // m_x.
  if (!isBlank && m_wrapWidth > 0.0 && m_x + width > m_wrapWidth * (1.0 + 1e-9) && m_break.isPossible) breakLine();
  Piece& piece = openPiece();
  piece.fragment.text.append(characters);
  piece.fragment.extents.x += width;
  m_x += width;
  // Blanks at the start of a line are no place to break it: nothing would stay in front of them.
  bool hasLetters = m_break.isPossible || m_pieces.size() > m_line.firstPiece + 1 ||
                    piece.fragment.text.str().find_first_not_of(L' ') != std::wstring::npos;
  if (isBlank && hasLetters) m_break = {m_pieces.size() - 1, piece.fragment.text.length(), m_x, true};
}

// A half of a fraction. Both are always there, empty ones too: readers look for pairs.
void MTextLayout::showStackHalf(std::wstring_view text, bool isTop, double x, double lift) {
  // openPiece and cellWidth read m_format, so the smaller height is set there and taken back at
  // the end. m_x stays as it is; interpretStack moves it once for both halves.
  Format format = m_format;
  m_format.height *= kStackHeight;
  m_isPieceOpen = false;
  Piece& piece = openPiece();
  piece.x = x;
  piece.y = lift;
  piece.fragment.text = KyString(text);
  piece.fragment.extents.x = static_cast<double>(text.size()) * cellWidth();
  piece.fragment.isStackTop = isTop;
  piece.fragment.isStackBottom = !isTop;
  m_isPieceOpen = false;
  m_format = std::move(format);
}

std::size_t MTextLayout::interpretStack(std::wstring_view contents, std::size_t at) {
  const TextStack stack = textStackAt(contents, at);
  if (!stack.separator) {
    show(L"\\");
    show(L"S");
    return stack.end;
  }
  const std::wstring_view top = stack.numerator, bottom = stack.denominator;
  double cell = cellWidth() * kStackHeight;
  double width = static_cast<double>(std::max(top.size(), bottom.size())) * cell;
  if (m_wrapWidth > 0.0 && m_x + width > m_wrapWidth && m_break.isPossible) breakLine();

  double height = m_format.height, stackHeight = (2.0 * kStackHeight + kStackGap) * height;
  // With alignment 0 the lower half stands on the baseline, with 2 the top of the upper half is
  // level with the top of the letters, and with 1 the fraction is centred on them.
  double lift = m_format.stackAlignment * 0.5 * (height - stackHeight);
  auto centred = [&](std::wstring_view half) { return m_x + 0.5 * (width - static_cast<double>(half.size()) * cell); };
  showStackHalf(top, true, centred(top), lift + (kStackHeight + kStackGap) * height);
  showStackHalf(bottom, false, centred(bottom), lift);
  m_x += width;
  m_line.height = std::max(m_line.height, height);
  return stack.end;
}

void MTextLayout::toNextTab() {
  // Goes strictly past the present place: with a text height of 2.5 the stops are 10 apart, and
  // both 10 and 12 lead to 20. The small addend keeps rounding from finding the same stop again.
  double stop = kTabWidth * m_textHeight * (std::floor(m_x / (kTabWidth * m_textHeight) + 1e-9) + 1.0);
  for (double tab : m_paragraph.tabs) {
    if (tab <= m_x) continue;
    stop = tab;
    break;
  }
  if (m_x < m_paragraph.indent) {  // a first line that hangs out stops where the other lines begin
    // With an indent of 6, a stop set at 4 is used, while an unset one at 10 gives way to 6.
    const bool isSet = std::ranges::find(m_paragraph.tabs, stop) != m_paragraph.tabs.end();
    stop = isSet ? std::min(stop, m_paragraph.indent) : m_paragraph.indent;
  }
  m_x = stop;
  m_isPieceOpen = false;
}

// Takes the blanks away that stand at the end of the line's pieces before the given one.
void MTextLayout::trimBlanks(std::size_t end) {
  for (std::size_t i = end; i-- > m_line.firstPiece;) {
    KyDbMTextFragment& fragment = m_pieces[i].fragment;
    if (fragment.isStackTop || fragment.isStackBottom) return;
    // For blanks alone the search gives npos, and npos + 1 is 0: the piece is then erased and the
    // one before it is looked at.
    std::size_t letters = fragment.text.str().find_last_not_of(L' ') + 1;
    std::size_t blanks = fragment.text.length() - letters;
    fragment.extents.x -=
        static_cast<double>(blanks) * hostTextWidth(1, fragment.height, m_isVertical ? 1.0 : fragment.widthFactor,
                                                    m_isVertical ? 1.0 : fragment.trackingFactor);
    fragment.text.erase(letters);
    if (letters > 0) return;
    m_pieces.erase(m_pieces.begin() + static_cast<std::ptrdiff_t>(i));
  }
}

void MTextLayout::endLine() {
  // The end comes from the pieces and not from m_x, so a tab or hard blank behind the last letter
  // does not count. Blanks have to be trimmed before this, and callers that go on set m_x
  // themselves.
  for (std::size_t i = m_line.firstPiece; i < m_pieces.size(); ++i)
    m_line.end = std::max(m_line.end, m_pieces[i].x + m_pieces[i].fragment.extents.x);
  m_line.spacing = m_paragraph.spacing;
  m_line.alignment = m_paragraph.alignment;
  if (m_line.height == 0.0) m_line.height = m_textHeight;
  m_lines.push_back(m_line);
  m_line = Line{.firstPiece = m_pieces.size()};
  m_break.isPossible = false;
  m_isPieceOpen = false;
}

void MTextLayout::endParagraph() {
  trimBlanks(m_pieces.size());
  endLine();
  m_x = lineStart(true);
}

// What stands behind the last blank moves to a new line.
void MTextLayout::breakLine() {
  // With a width of 10 and cells of 1, "hello world" breaks when the "d" arrives. The noted break
  // is character 6 at x = 6, so "worl" becomes a piece of its own, is shifted by -6 to 0, and m_x
  // goes from 10 to 4. "hello " is trimmed to a width of 5.
  std::vector<Piece> moved(std::make_move_iterator(m_pieces.begin() + static_cast<std::ptrdiff_t>(m_break.piece) + 1),
                           std::make_move_iterator(m_pieces.end()));
  m_pieces.resize(m_break.piece + 1);
  Piece& split = m_pieces.back();
  if (m_break.character < split.fragment.text.length()) {
    Piece rest = split;
    rest.fragment.text = split.fragment.text.mid(m_break.character);
    rest.fragment.extents.x = split.x + split.fragment.extents.x - m_break.x;
    rest.x = m_break.x;
    split.fragment.text.erase(m_break.character);
    split.fragment.extents.x -= rest.fragment.extents.x;
    moved.insert(moved.begin(), std::move(rest));
  }
  // With nothing moved the last piece belongs to the closed line, and further characters must not
  // be added to it.
  bool wasOpen = m_isPieceOpen && !moved.empty();
  double shift = lineStart(false) - m_break.x;

  trimBlanks(m_pieces.size());
  endLine();
  for (Piece& piece : moved) {
    piece.x += shift;
    m_line.height = std::max(m_line.height, piece.fragment.height);
    m_pieces.push_back(std::move(piece));
  }
  m_isPieceOpen = wasOpen;
  m_x += shift;
}

void MTextLayout::place(const KyDbMText& text) {
  Attached attached(text.attachment());
  double columnWidth = m_wrapWidth;
  if (columnWidth <= 0.0)
    for (const Line& line : m_lines) columnWidth = std::max(columnWidth, line.end);
  double columnLeft = -0.5 * attached.column * columnWidth;

  std::vector<double> baselines;
  double baseline = 0.0;
  for (const Line& line : m_lines) {
    double letters = m_isSpacingExact ? m_textHeight : std::max(line.height, m_textHeight);
    // The first baseline lies one line height below the top, the others 5/3 letter heights times
    // the spacing below the one before: two lines of height 3 give -3 and -8.
    baseline -= baselines.empty() ? line.height : kLineDistance * letters * line.spacing;
    baselines.push_back(baseline);
  }
  // Row 2 puts the last baseline at the location, then lifts the text by the room for descenders.
  double top = -0.5 * attached.row * baseline;
  if (attached.row == 2) top += kDescent * m_lines.back().height;

  m_box = {1e300, -1e300, baseline + top, top};
  for (std::size_t i = 0; i < m_lines.size(); ++i) {
    const Line& line = m_lines[i];
    std::size_t end = i + 1 < m_lines.size() ? m_lines[i + 1].firstPiece : m_pieces.size();
    if (end == line.firstPiece) continue;
    int alignment = line.alignment == L'l'   ? 0
                    : line.alignment == L'c' ? 1
                    : line.alignment == L'r' ? 2
                                             : attached.column;
    // A column of 12 and a line of 8 leave 4, so a centred line starts 2 further in.
    double left = columnLeft + 0.5 * alignment * (columnWidth - line.end);
    m_box.left = std::min(m_box.left, left + m_pieces[line.firstPiece].x);
    m_box.right = std::max(m_box.right, left + line.end);
    for (std::size_t piece = line.firstPiece; piece < end; ++piece) {
      // Added, not set: x holds the place within the line and y the lift of a fraction's half.
      m_pieces[piece].x += left;
      m_pieces[piece].y += baselines[i] + top;
    }
  }
}

// Vertical text: letters below one another, each line a column to the right of the one before.
void MTextLayout::placeColumns(const KyDbMText& text) {
  Attached attached(text.attachment());
  double length = 0.0, across = 0.0;
  std::vector<double> columns;
  for (const Line& line : m_lines) {
    length = std::max(length, line.end);
    if (!columns.empty())
      across += kLineDistance * (m_isSpacingExact ? m_textHeight : std::max(line.height, m_textHeight)) * line.spacing;
    columns.push_back(across);
  }
  double left = -0.5 * attached.column * across, top = 0.5 * attached.row * length;
  double halfLetter = 0.5 * m_textHeight;
  m_box = {left - halfLetter, left + across + halfLetter, top - length, top};
  for (std::size_t i = 0; i < m_lines.size(); ++i) {
    std::size_t end = i + 1 < m_lines.size() ? m_lines[i + 1].firstPiece : m_pieces.size();
    for (std::size_t piece = m_lines[i].firstPiece; piece < end; ++piece) {
      // y has to be taken first, as the next statement overwrites the x it is made from.
      m_pieces[piece].y = top - m_pieces[piece].x;
      m_pieces[piece].x = left + columns[i];
    }
  }
}
