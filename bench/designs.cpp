/*
 * Makes the design files that the benchmarks read, and lists them in one table with their names,
 * counts and writers. Plain elements are built straight into a V7Design or V8Design; tags, sheets,
 * the lake, dimensions and references are first drawn in a Drawing and then exported. Each writer
 * takes a path and a count, and derives position, name and looks from the running number, so that
 * equal counts give equal content. Writers that go through a Drawing answer false as soon as a
 * step fails.
 */
#include "bench/designs.h"

#include <numbers>

#include "api/dgnio.h"
#include "data/drawing.h"
#include "data/v7_design.h"
#include "data/v8_design.h"
#include "platform/dgn/tables/levels.h"
#include "platform/host/annotation/db_attribute.h"
#include "platform/host/annotation/db_dim_assoc.h"
#include "platform/host/annotation/db_dimension.h"
#include "platform/host/database/db_layout.h"
#include "platform/host/database/db_xref.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/geometry/ge.h"
#include "platform/system/paths.h"

namespace {

// In resolution units.
KyGePoint3d place(int number, double x = 0, double y = 0) {
  // Rows of 1000 places, 3000 apart within a row and 2000 from row to row: number 2500 lands on x
  // = 500 * 3000 = 1500000, y = 2 * 2000 = 4000. The division has to stay one of whole numbers, or
  // the rows would slant.
  return {number % 1000 * 3000.0 + x, number / 1000 * 2000.0 + y, 0};
}

KyString numbered(const wchar_t* stem, int number) { return KyString().format(L"%s%d", stem, number); }

// Of 20 elements 8 are lines, 5 line strings of ten vertices, 2 each shapes, arcs and texts, and one a cell of 4 lines.
// The maker has a function for each.
auto mixedElement(const auto& make, int number) {
  const auto at = [number](double x, double y) { return place(number, x, y); };
  // The remainder picks the kind, and each test below relies on those before it: 37 leaves 17,
  // which is past the arcs (15 and 16) and gives the text "Room 37".
  const int kind = number % 20;
  if (kind < 8) return make.line(at(0, 0), at(2500, 1000));
  if (kind < 13) {
    std::vector<KyGePoint3d> points;
    for (int i = 0; i < 10; ++i) points.push_back(at(250 * i, i % 2 * 900));
    return make.lineString(points);
  }
  if (kind < 15) return make.shape({at(0, 0), at(2500, 0), at(2500, 1500), at(0, 1500)});
  if (kind < 17) return make.arc(at(0, 0), 1200, 30 * kDegree, 200 * kDegree);
  if (kind < 19) return make.text(numbered(L"Room ", number % 10000), at(0, 0), 400);
  return make.cell(L"DOOR", at(0, 0),
                   {make.line(at(0, 0), at(900, 0)), make.line(at(900, 0), at(900, 900)),
                    make.line(at(900, 900), at(0, 900)), make.line(at(0, 900), at(0, 0))});
}

// The cycles differ in length, so looks vary from element to element: number 125 gets level 6,
// color 125, weight 5 and style 2. Levels run from 1 to 60, which addMixed relies on.
v7words::Header looksOf(int number) {
  return {.level = 1 + number % 60, .color = number % 250, .weight = number % 8, .style = number % 3};
}

// Offers the v7words functions under the same names and parameters as V8Design does, so that
// mixedElement can work with either. The header is bound here because it goes into the words as
// they are made, while addMixed sets the looks of a finished element.
struct V7Maker {
  using Words = v7words::Words;
  using Points = std::vector<KyGePoint3d>;
  v7words::Header header;

  Words line(const KyGePoint3d& start, const KyGePoint3d& end) const { return v7words::line(header, start, end); }
  Words lineString(const Points& points) const { return v7words::lineString(header, points); }
  Words shape(const Points& corners) const { return v7words::shape(header, corners); }
  Words arc(const KyGePoint3d& centre, double radius, double start, double sweep) const {
    // mixedElement gives angles in radians, but v7words takes degrees: 30 * kDegree turns back
    // into 30.
    return v7words::arc(header, centre, radius, start * 180 / std::numbers::pi, sweep * 180 / std::numbers::pi);
  }
  Words text(const KyString& words, const KyGePoint3d& origin, double height) const {
    return v7words::text(header, origin, height, words.toUtf8());
  }
  Words cell(const KyString& name, const KyGePoint3d& origin, const std::vector<Words>& components) const {
    return v7words::cell(header, name.toUtf8(), origin, components);
  }
};

bool writeV7Mix(const KyString& path, int count) {
  V7Design design;
  for (int i = 0; i < count; ++i) design.add(mixedElement(V7Maker{looksOf(i)}, i));
  design.save(path);
  return true;
}

// The function is a template argument rather than a parameter, so that each instance fits the
// plain function pointer in BenchDesign.
template <void (*add)(V8Design&, int)>
bool writeV8(const KyString& path, int count) {
  V8Design design;
  for (int i = 0; i < count; ++i) add(design, i);
  design.save(path);
  return true;
}

EditElementHandle lineAt(const V8Design& design, int number) { return design.line(place(number), place(number, 900)); }

void addMixed(V8Design& design, int number) {
  const v7words::Header looks = looksOf(number);
  // Numbers 0 to 59 go through levels 1 to 60 once, so each level is added just before its first
  // element and not again. Whoever changes the cycle of levels in looksOf has to change this bound
  // too.
  if (number < 60) design.addLevel(looks.level, numbered(L"", looks.level));
  EditElementHandle element = mixedElement(design, number);
  DgnDisplayHeader& header = element.GetElementDataP()->display;
  header.color = looks.color;
  header.weight = looks.weight;
  header.lineStyle = looks.style;
  design.add(element, looks.level);
}

void addLevel(V8Design& design, int number) {
  // One new level for each line, with ids from 100 on; the element goes on the id that addLevel
  // answers with.
  design.add(lineAt(design, number), design.addLevel(100 + number, numbered(L"Level ", number)).id);
}

void addCell(V8Design& design, int number) {  // of one name, and no two alike
  // The end lies as many units up in y as the number says, so each cell holds a line of another
  // slope.
  design.add(design.cell(L"Part", place(number), {design.line(place(number), place(number, 900, number))}));
}

void addDefinition(V8Design& design, int number) {
  // The line in the definition stays at place 0 for all of them; the position is given to the
  // shared cell instead.
  design.addDefinition(numbered(L"Part ", number), {lineAt(design, 0)});
  design.add(design.sharedCell(numbered(L"Part ", number), place(number)));
}

void addFilledShape(V8Design& design, int number) {
  EditElementHandle shape = design.shape({place(number), place(number, 900), place(number, 900, 900)});
  IAreaFillPropertiesEdit::AddSolidFill(shape, 3);
  design.add(shape);
}

// Fills a triangle with two sets of lines at right angles. The spacing goes into both sets and
// into the dashes of the second, so callers decide with this one value whether patterns share
// their measures.
void addHatched(V8Design& design, int number, double spacing) {
  EditElementHandle shape = design.shape({place(number), place(number, 900), place(number, 900, 900)});
  PatternParams pattern;
  pattern.modifiers = PatternParams::kDefinitionLines;
  const KyGePoint3d corner = place(number);
  pattern.lines.push_back({0.0, {corner.x, corner.y}, {0.0, spacing}, {}});
  pattern.lines.push_back({kPi / 2, {corner.x + 10, corner.y}, {spacing, 0.0}, {spacing, -spacing}});
  IAreaFillPropertiesEdit::AddPattern(shape, pattern);
  design.add(shape);
}

void addHatch(V8Design& design, int number) { addHatched(design, number, 250); }
// Number 100 gets a spacing of 251, where addHatch would give 250.
void addPattern(V8Design& design, int number) { addHatched(design, number, 250 + 0.01 * number); }  // no two alike

// What takes more than the library to make comes from a drawing.
bool exportV8(Drawing& drawing, const KyString& path) {
  // The last argument chooses the version: true for V8, false for V7.
  return succeeded(DGNExport(path.c_str(), {}, &drawing.database, nullptr, true));
}

// Draws one block with a line and an attribute definition, then refers to it count times, each
// reference with a tag text of its own: D0, D1 and so on. A null storey puts the references into
// model space, since Drawing::add reads a null block that way.
bool addDoors(Drawing& drawing, int count, KyDbObjectId storey = {}) {
  const KyDbObjectId block = drawing.addBlock(L"Door");
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{900, 0, 0}), block);
  drawing.add(std::make_unique<KyDbAttributeDefinition>(KyGePoint3d(), L"", L"NUMBER", L""), block);
  for (int i = 0; i < count; ++i) {
    const KyDbObjectId door = drawing.add(std::make_unique<KyDbBlockReference>(place(i), block), storey);
    const KyDbOpened<KyDbAttribute> attribute(new KyDbAttribute(place(i), numbered(L"D", i), L"NUMBER"));
    if (failed(Drawing::write<KyDbBlockReference>(door)->appendAttribute(attribute.get()))) return false;
  }
  return true;
}

bool writeTags(const KyString& path, int count) {
  Drawing drawing;
  return addDoors(drawing, count) && exportV8(drawing, path);
}

// All doors of a storey in one block, whose reference gets all their tags.
bool writeStorey(const KyString& path, int count) {
  Drawing drawing;
  const KyDbObjectId storey = drawing.addBlock(L"Storey");
  // The only reference to the storey can come before the doors, because it holds the id of the
  // block and not its content.
  drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), storey));
  return addDoors(drawing, count, storey) && succeeded(DGNExport(path.c_str(), {}, &drawing.database, nullptr, false));
}

bool writeSheets(const KyString& path, int count) {
  Drawing drawing;
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{900, 0, 0}));
  for (int i = 0; i < count; ++i) {
    KyDbObjectId layout, sheet;
    if (failed(KyDbLayoutManager().createLayout(numbered(L"Sheet ", i), layout, sheet, &drawing.database)) ||
        failed(kydbSetPaperSize(Drawing::write<KyDbLayout>(layout).get(), 420, 297)))
      return false;
    for (int view = 0; view < 2; ++view) drawing.add(std::make_unique<KyDbViewport>(), sheet);  // the sheet's own first
  }
  return exportV8(drawing, path);
}

// One hatch with an outline of so many edges.
bool writeLake(const KyString& path, int count) {
  std::vector<KyGePoint2d> shore;
  for (int i = 0; i < count; ++i) {
    // The radius alternates between 900 and 901, which keeps the outline jagged. With 10000
    // vertices they are some 0.57 apart along the shore and 1 across it, so edges do not merge
    // into a smooth circle.
    const double angle = 2 * kPi * i / count, radius = 900 + i % 2;
    shore.push_back({radius * std::cos(angle), radius * std::sin(angle)});
  }
  auto lake = std::make_unique<KyDbHatch>();
  if (failed(lake->appendLoop(hatchloop::kExternal, shore, std::vector<double>(shore.size())))) return false;
  Drawing drawing;
  drawing.add(std::move(lake));
  return exportV8(drawing, path);
}

bool writeDimensions(const KyString& path, int count) {
  Drawing drawing;
  for (int i = 0; i < count; ++i) {
    const KyGePoint3d start = place(i), end = place(i, 900);
    auto tie = std::make_unique<KyDbOsnapPointRef>(start);
    tie->setSnapType(SnapType::Start);
    // The line is added to the drawing here, since the tie refers to it by id.
    tie->setMainPath({{drawing.add(std::make_unique<KyDbLine>(start, end))}});
    const KyDbObjectId dimension = drawing.add(std::make_unique<KyDbAlignedDimension>(start, end, place(i, 0, 300)));
    // Ties only point 0 of the dimension to its line. This is posted last, as it needs the id that
    // the dimension got on being added.
    const KyDbOpened<KyDbDimAssoc> ties(new KyDbDimAssoc);
    KyDbObjectId id;
    if (failed(ties->setPointRef(0, tie)) || failed(kydbPostDimAssoc(dimension, ties.get(), id))) return false;
  }
  return exportV8(drawing, path);
}

// A design for each part, beside the one that attaches them all.
template <bool isV8>
bool writeReferences(const KyString& path, int count) {
  Drawing drawing;
  for (int i = 0; i < count; ++i) {
    // The parts go beside the design, as part0.dwg, part1.dwg and so on, so the caller should give
    // a path in a folder that it deletes as a whole.
    const KyString name = numbered(L"part", i), file = splitPath(path).folderPath() + name + L".dwg";
    Drawing part;
    part.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{900, 0, 0}));
    KyDbObjectId block;
    // The part has to be on disk before it is attached, because attaching goes by its file name.
    if (failed(part.database.saveAs(file)) || failed(attachXref(&drawing.database, file, name, block))) return false;
    drawing.add(std::make_unique<KyDbBlockReference>(place(i), block));
  }
  return succeeded(DGNExport(path.c_str(), {}, &drawing.database, nullptr, isV8));
}

// Without a fifth value a design returns in the version it came in; the sheets are V8 but go back
// as V7. Names must be literals, as bench_road prints them through data() and needs the closing
// zero. One with a space has to be quoted on the command line.
constexpr BenchDesign kDesigns[] = {{"v7", false, 100000, writeV7Mix},
                                    {"v8", true, 100000, writeV8<addMixed>},
                                    {"levels", true, 10000, writeV8<addLevel>},
                                    {"cells", true, 10000, writeV8<addCell>},
                                    {"definitions", true, 10000, writeV8<addDefinition>},
                                    {"tags", true, 10000, writeTags},
                                    {"fills", true, 10000, writeV8<addFilledShape>},
                                    {"hatches", true, 1000, writeV8<addHatch>},
                                    {"patterns", true, 1000, writeV8<addPattern>},
                                    {"v7 storey", false, 4000, writeStorey},
                                    {"sheets", true, 40, writeSheets, false},
                                    {"lake", true, 10000, writeLake},
                                    {"dimensions", true, 10000, writeDimensions},
                                    {"references", true, 100, writeReferences<true>},
                                    {"v7 refs", false, 100, writeReferences<false>}};

}  // namespace

// The span stays valid for the whole run, since the table is static.
std::span<const BenchDesign> benchDesigns() { return kDesigns; }
