/*
 * Tests whether cells look the same as their parts drawn singly. Symbols makes twelve cells by
 * chance, with their geometry already in its final place; write hands the same ones to two
 * writers, one that keeps them as cells and one that gets them taken apart; the program imports
 * both designs, and the two drawings are compared. Unless they are unnamed, the cells share three
 * names while some differ in contents, so an import that goes by the name alone would show as a
 * difference. V7Writer and V8Writer offer the same add and save, and both bring metres to the same
 * steps.
 */
#include "tests/support/chance/symbols.h"

#include <numbers>

#include "data/v8_design.h"
#include "platform/dgn/element/area_fill.h"
#include "platform/dgn/element/cells.h"
#include "platform/dgn/text/text_body.h"
#include "platform/system/paths.h"
#include "tests/support/chance/chance.h"
#include "tests/support/dgnio_program.h"
#include "tests/support/shown_drawing.h"
#include "tests/support/v7_cells.h"

namespace {

constexpr double kStepsPerMetre = 1e4, kStep = 1 / kStepsPerMetre;  // of both versions
constexpr double kTolerance = 0.02;                                 // curves show as chords, which blocks enlarge
constexpr double kRightAngle = std::numbers::pi / 2;
constexpr int kBackground = 255;  // as a colour

struct Part {
  enum Kind { Line, Area, Arc, Ellipse, Text, Cell } kind = Line;
  int color = 1;
  bool isMask = false;                // of areas and ellipses: they are filled in the colour of the background
  std::vector<KyGePoint3d> points{};  // of what is round, and of texts: the place, and the ends of both axes
  std::string name{};                 // and what stands below are those of a cell
  KyGeMatrix3d matrix{};
  std::vector<Part> parts{};

  // Moves the points themselves, down through nested cells, so that they hold final coordinates;
  // matrix just collects the moves on the way. A later move goes on the left, as it acts after the
  // earlier ones.
  void place(const KyGeMatrix3d& by) {
    for (KyGePoint3d& point : points) point.transformBy(by);
    matrix = by * matrix;
    for (Part& part : parts) part.place(by);
  }
  // A mask counts before the kind: an ellipse that is one gives 255, another ellipse 0, and a
  // plain area its own colour.
  int fill() const { return isMask ? kBackground : kind == Area ? color : 0; }  // 0: none
  KyGeVector3d x() const { return points[1] - points[0]; }
  KyGeVector3d y() const { return points[2] - points[0]; }
};

KyGeMatrix3d turnedAbout(const KyGeVector3d& axis, double angle) { return KyGeMatrix3d::rotation(angle, axis); }

class Symbols {
 public:
  // is3D is declared first and so initialised before m_chance, which is why it draws from a Chance
  // of its own. The settings below are drawn from m_chance in the order of their declaration,
  // before this body runs.
  Symbols(std::uint64_t seed, bool isV8) : is3D(Chance(seed).branch("3D").happens(0.5)), m_isV8(isV8), m_chance(seed) {
    std::vector<std::vector<Part>> symbols(3);
    for (auto& symbol : symbols)
      while (symbol.empty() || m_chance.happens(0.5)) symbol.push_back(anyPart(0));
    for (int i = 0; i < 12; ++i) {
      Part cell{.kind = Part::Cell, .points = {{}}, .name = "SYM" + std::to_string(m_chance.below(3))};
      // SYM2 takes the parts of symbols[2], as a copy. In a quarter of the cases that copy is
      // changed, so the name SYM2 may stand for more than one content.
      cell.parts = symbols[static_cast<std::size_t>(cell.name.back() - '0')];
      if (m_chance.happens(0.25)) change(cell.parts[0]);
      // Four in a row, 4 * m_size apart, in three rows. The offset of up to 98 steps, 0.0098
      // metres, keeps the cells off an even grid.
      const KyGeVector3d at{4 * m_size * (i % 4) + m_chance.below(99) * kStep, 4 * m_size * (i / 4),
                            is3D ? 7.0 * (i % 2) : 0.0};
      // Turned about its own origin first and then moved; the other order would swing the cell
      // about the origin of the design.
      cell.place(KyGeMatrix3d::translation(m_corner + at) * anyTurn());
      cells.push_back(cell);
      if (m_areGroups) cells.back().name.clear(), cells.back().matrix = {};  // says nothing of the turn
    }
  }

  const bool is3D;
  std::vector<Part> cells;
  KyGePoint3d originOf(const Part& cell) const { return m_haveOrigins ? cell.points[0] : KyGePoint3d(); }

 private:
  KyGePoint3d anyPoint() {
    const double x = m_chance.between(-m_size, m_size), y = m_chance.between(-m_size, m_size);
    return {x, y, m_lean == Lean::Much ? m_chance.between(0, m_size) : 0.0};
  }
  KyGeMatrix3d anyLean() {
    // A hair is the angle that lifts a point at the distance m_size by up to 3 steps: 2 steps of
    // 0.0001 at a size of 0.5 make 0.0004 radians. The draws are made whatever m_lean is, which
    // keeps the later ones in step.
    const double hair = m_chance.pick({0, 1, 2, -3}) * kStep / m_size, much = m_chance.pick({0.0, 0.7, 2.2});
    const double over = m_chance.happens(0.3) ? 2 * kRightAngle : 0.0;
    return m_lean == Lean::None ? KyGeMatrix3d() : turnedAbout({1, 0, 0}, over + (m_lean == Lean::Hair ? hair : much));
  }
  Part anyPart(int depth) {
    Part part{
        .kind = m_chance.pick({Part::Line, Part::Area, Part::Area, Part::Cell, Part::Arc, Part::Ellipse, Part::Text}),
        .color = 1 + m_chance.below(5)};
    // Cells occur at the depths 0 and 1; at depth 2 one becomes a line, which ends the recursion.
    if (part.kind == Part::Cell && depth == 2) part.kind = Part::Line;
    // Relies on the order of Kind: behind Area come Arc, Ellipse and Text, and Cell, which is
    // excepted.
    if (part.kind != Part::Cell && part.kind > Part::Area && is3D && !m_isV8)
      part.kind = Part::Area;  // need their plane
    part.isMask = (part.kind == Part::Area || part.kind == Part::Ellipse) && m_masks.happens(0.3);
    const double r = m_chance.between(0.2, 1) * m_size;
    if (part.kind == Part::Line)
      for (int i = m_chance.pick({2, 2, 5}); i > 0; --i) part.points.push_back(anyPoint());
    else if (part.kind == Part::Area)
      part.points = {{0, 0, 0}, {r, 0, 0}, {r, 0.6 * m_size, 0}, {0, 0.4 * m_size, 0}};
    else if (part.kind == Part::Cell)
      part.points = {{}}, part.name = m_chance.pick({"", "IN"}), part.parts = {anyPart(depth + 1), anyPart(depth + 1)};
    else
      part.points = {{}, {r, 0, 0}, {0, part.kind == Part::Ellipse ? 0.4 * r : r, 0}};
    const KyGeMatrix3d turn = turnedAbout({0, 0, 1}, m_chance.pick({0.0, kRightAngle, 0.5}));
    part.place(KyGeMatrix3d::translation(anyPoint().toVector()) * anyLean() * turn);
    return part;
  }
  // Into another thing of that name.
  void change(Part& part) {
    // A cell passes the change down to its first part that is no cell. Colour 5 becomes 1 and the
    // others go up by one, so the colour does differ. The smaller shift of 0.05, in a cell scaled
    // by 0.5, is still 0.025 and above kTolerance.
    if (part.kind == Part::Cell) return change(part.parts[0]);
    if (m_chance.happens(0.5))
      part.color = part.color % 5 + 1;
    else
      part.place(KyGeMatrix3d::translation({m_chance.pick({0.05, 1.0}), 0, 0}));
  }
  KyGeMatrix3d anyTurn() {
    const double free = m_chance.between(0, 6), scale = m_chance.pick({1.0, 1.0, 1.0, 2.0, 0.5, 5.0});
    KyGeMatrix3d mirror;
    if (m_chance.happens(0.25)) mirror(1, 1) = -1;
    const KyGeMatrix3d turn = turnedAbout({0, 0, 1}, m_chance.pick({0.0, kRightAngle, 2 * kRightAngle, free, free}));
    const KyGeMatrix3d lean = m_lean == Lean::Much ? anyLean() : KyGeMatrix3d();
    // Read from the right: mirror, then scale, lean and turn. The draws above are made even when
    // the cell is left unturned.
    return m_isTurned ? turn * lean * KyGeMatrix3d::scaling(scale) * mirror : KyGeMatrix3d();
  }

  // What the other program is used to.
  enum class Lean { None, Hair, Much };
  const bool m_isV8;
  Chance m_chance, m_masks = m_chance.branch("masks");
  const bool m_haveOrigins = m_chance.happens(0.7), m_areGroups = m_chance.happens(0.4),
             m_isTurned = m_chance.happens(0.8);
  const double m_size = m_chance.pick({0.5, 3.0, 12.0});
  const Lean m_lean = is3D ? m_chance.pick({Lean::None, Lean::Hair, Lean::Hair, Lean::Much}) : Lean::None;
  const KyGeVector3d m_corner = m_chance.pick({KyGeVector3d(), KyGeVector3d{168300, 124700, 0}});
};

class V7Writer {
 public:
  explicit V7Writer(const Symbols& symbols)
      : m_symbols(symbols), m_design(symbols.is3D, {.uorPerSub = static_cast<int>(kStepsPerMetre) / 1000}) {}
  void add(const Part& part) { m_design.add(make(part)); }
  void save(const KyString& path) const { m_design.save(path); }

 private:
  v7words::Words make(const Part& part) const {
    const v7words::Header header{.level = part.color, .color = part.color};
    const bool is3D = m_symbols.is3D;
    if (part.kind == Part::Cell) {
      std::vector<v7words::Words> parts;
      // Parts carry final coordinates, so a nested cell is made by the same call; the matrix is
      // handed to the cell as a statement of its turn and moves no point here.
      for (const Part& one : part.parts) parts.push_back(make(one));
      const KyGePoint3d origin = KyGePoint3d() + m_symbols.originOf(part).toVector() * kStepsPerMetre;
      return v7words::cell({}, {part.name, origin, part.matrix, is3D}, parts);
    }
    std::vector<KyGePoint3d> points;
    for (const KyGePoint3d& point : part.points) points.push_back(KyGePoint3d() + point.toVector() * kStepsPerMetre);
    if (part.kind == Part::Line) return v7words::lineString(header, points, is3D);
    if (part.kind == Part::Area) return fill(v7words::shape(header, points, is3D), part);
    const double x = part.x().length() * kStepsPerMetre, y = part.y().length() * kStepsPerMetre;
    // In degrees from 0 up to 360: an axis pointing down gives -90 + 360 = 270, and one pointing
    // up 90 + 360 = 450, which fmod brings back to 90.
    const double angle = std::fmod(std::atan2(part.x().y, part.x().x) / kRightAngle * 90 + 360, 360);
    if (part.kind == Part::Ellipse) return fill(v7words::ellipse(header, points[0], x, y, angle), part);
    if (part.kind == Part::Text) return v7words::text(header, points[0], 0.2 * x, "900", angle);
    // In a mirrored cell the second axis lies clockwise of the first, so the quarter runs by -90
    // instead of 90.
    return v7words::arc(header, points[0], x, angle, part.x().crossProduct(part.y()).z < 0 ? -90 : 90);
  }
  static v7words::Words fill(const v7words::Words& outline, const Part& part) {
    const auto color = static_cast<std::uint16_t>(part.fill());
    if (color == 0) return outline;
    return v7words::withLinkages(outline, {v7words::linkage(0x41, {0x0802, 0, color, 0, 0, 0})});
  }

  const Symbols& m_symbols;
  V7Design m_design;
};

class V8Writer {
 public:
  // Parts have colours from 1 to 5 and lie on the level of the same number, so these levels are
  // added before any part.
  explicit V8Writer(const Symbols& symbols) : m_symbols(symbols), m_design(symbols.is3D) {
    for (DgnLevelId level = 1; level <= 5; ++level) m_design.addLevel(level, L"Level " + std::to_wstring(level));
  }
  void add(const Part& part) { m_design.add(make(part), static_cast<DgnLevelId>(part.color)); }
  void save(const KyString& path) const { m_design.save(path); }

 private:
  EditElementHandle make(const Part& part) const {
    if (part.kind == Part::Cell) {
      const KyGePoint3d origin = KyGePoint3d() + m_symbols.originOf(part).toVector() * kStepsPerMetre;
      EditElementHandle cell =
          m_design.cell(KyString::fromUtf8(part.name.c_str()), origin, {}, rotMatrix::FromMatrix(part.matrix));
      for (const Part& one : part.parts) {
        EditElementHandle component = make(one);
        if (failed(Handler::AddChildElement(cell, component))) throw std::runtime_error("no component");
      }
      return cell;
    }
    EditElementHandle made = makeBare(part);
    // Set here and not just in add, because the parts of a cell come through make alone and need
    // their own level too.
    made.GetElementDataP()->level = static_cast<DgnLevelId>(part.color);
    made.GetElementDataP()->display.color = static_cast<std::uint32_t>(part.color);
    if (part.fill() != 0) (void)IAreaFillPropertiesEdit::AddSolidFill(made, part.fill());
    return made;
  }
  EditElementHandle makeBare(const Part& part) const {
    std::vector<KyGePoint3d> points;
    for (const KyGePoint3d& point : part.points) points.push_back(KyGePoint3d() + point.toVector() * kStepsPerMetre);
    if (part.kind == Part::Line) return m_design.lineString(points);
    if (part.kind == Part::Area) return m_design.shape(points);
    // The axes are cut to length 1 for the frame, and their lengths go into width and height, so
    // that a scale isn't counted twice.
    const KyGeVector3d x = part.x().normal(), y = part.y().normal();
    const rotMatrix frame = rotMatrix::FromColumns(x, y, x.crossProduct(y));  // a mirrored one is seen from behind
    const double width = part.x().length() * kStepsPerMetre, height = part.y().length() * kStepsPerMetre;
    if (part.kind == Part::Ellipse) return m_design.ellipse(points[0], width, height, frame);
    EditElementHandle made;
    if (part.kind == Part::Arc) {
      (void)ArcHandler::CreateArcElement(made, points[0], width, height, frame, 0, kRightAngle, m_design.is3d(),
                                         m_design.model());
      return made;
    }
    const auto text = TextBlock::Create(*DgnTextStyle::GetSettings(m_design.file()), m_design.model());
    text->SetUserOrigin(points[0]);
    text->SetOrientation(frame);
    text->runForAdd.SetFontSize({0.1 * width, 0.2 * width});
    text->AppendText(L"900");
    (void)TextHandlerBase::CreateElement(made, *text);
    return made;
  }

  const Symbols& m_symbols;
  V8Design m_design;
};

// Takes cells apart down to the innermost and adds what is left; nothing has to be moved, as the
// points are final.
void addAlone(auto& writer, const Part& part) {
  if (part.kind != Part::Cell) return writer.add(part);
  for (const Part& one : part.parts) addAlone(writer, one);
}

template <class Writer>
void write(const Symbols& symbols, const std::filesystem::path& folder) {
  Writer cells(symbols), alone(symbols);
  for (const Part& cell : symbols.cells) cells.add(cell), addAlone(alone, cell);
  cells.save(toWindowsPath(folder / "cells.dgn"));
  alone.save(toWindowsPath(folder / "alone.dgn"));
}

}  // namespace

std::vector<Difference> findDifferencesOfCells(std::uint64_t seed, bool isV8, const std::filesystem::path& folder) {
  std::filesystem::create_directories(folder);
  const Symbols symbols(seed, isV8);
  isV8 ? write<V8Writer>(symbols, folder) : write<V7Writer>(symbols, folder);
  for (const std::string name : {"cells", "alone"}) {
    const auto [code, text] = runDgnio(folder, "import " + name + ".dgn " + name + ".dwg");
    if (code != 0) return {{"failed: " + text, {}}};
  }
  std::vector<Difference> found;
  // The parts drawn singly are the measure, so "lost" means that the cells lack something. The
  // opened drawings live until the end of this statement, and so through the comparison.
  addDifferences(found, "", ShownDrawing(*openDrawing(folder / "alone.dwg")),
                 ShownDrawing(*openDrawing(folder / "cells.dwg")), kTolerance);
  return found;
}
